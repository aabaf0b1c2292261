/*
 * Draws the level's loads together with the gear that holds them or is left of it. For each load,
 * load_of pairs its present state with a copy that is marked as still hanging, and load_draw picks
 * the gear by kind before it draws the load. Cables and struts take their places from the copy, so
 * their remains stay where they were while the load falls. The chain compares both to tell how far
 * the load has dropped.
 */
#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "levels/world.h"
#include "levels/world_loads.h"
#include "render_scene/render_scene_rigs.h"
#include "render_scene/scene_dynamic.h"

// Loads that marines bring down, and what holds them: a crane's hook, cables, struts or a chain.

namespace {

constexpr RopeStyle CHAIN{.link = 9, .thickness = 6, .colour = 0x3A3430, .chain = true};
constexpr Vec3 LOAD_HALF{LOAD_HALF_LENGTH, LOAD_HEIGHT / 2, LOAD_HALF_WIDTH};
constexpr float STRUT_HEIGHT = 99;     // of the rig
constexpr float CABLE_HALF = 2.2f;     // thickness
constexpr float SNAPPED_CABLE = 0.3f;  // of its length that still hangs

// One of the level's loads, and how it hung before it was brought down.
struct SceneLoad {
    uint64_t number = 0;
    // A reference into the level, so a SceneLoad must not outlive the level's list of loads.
    const DropLoad& now;
    DropLoad hung{};
    float yaw = 0;  // of its boxes
};

SceneLoad load_of(const Level& level, size_t number) {
    // Only the state is set back in the copy; its other fields, such as the broken supports, are
    // those of now.
    SceneLoad load{.number = number, .now = level.loads[number], .hung = level.loads[number]};
    load.hung.state = LoadState::still;
    // Boxes turn the other way round than rigs do, hence the minus: strut_draw gives its rig a
    // plain atan2(z, x), while boxes here get the negated angle.
    load.yaw = std::atan2(-load.now.dir.z, load.now.dir.x);
    return load;
}

bool is_still(const SceneLoad& load) {
    return load.now.state == LoadState::still;
}

void crane_draw(ScenePass& pass, const SceneLoad& load) {
    const auto rig = rig_index_by_name(pass.rigs, "kit_crane");
    if (!rig) return;
    const Rig& crane = pass.rigs[*rig].rig;
    const uint32_t inst =
        scene_push_idle_rig(pass.out, crane, uint32_t(*rig), 0, load.now.pos, load.now.yaw, 1);
    scene_draw_rig(pass, *rig, inst, stable_hash(std::string_view("crane"), load.number),
                   load.now.pos - Vec3{0, 0.5f * crane.height, 0}, crane.radius);
}

// --- Cables

void cable_draw(ScenePass& pass, const SceneLoad& load, size_t support) {
    auto [top, end] = crane_hoist_pose(load.hung, support, pass.game.clock);
    // Bit number `support` of `broken` tells whether this one cable has snapped: with broken at 2,
    // cable 1 has and cable 0 has not. Once the load is let go, all its cables count as snapped. A
    // cable 100 long then keeps the upper 30.
    if (!is_still(load) || load.now.broken >> support & 1) end = mix(top, end, SNAPPED_CABLE);
    const Vec3 way = end - top, middle = (top + end) * 0.5f, along = unit_vector(way);
    // The two sides of the cable are built from its own direction and the z axis, so it must not
    // run along z, where this cross product is zero.
    const Vec3 side = unit_vector(cross(along, {0, 0, 1}));
    // The height goes in by quarters of a unit, so a sway smaller than that mostly leaves the key
    // as it was.
    const uint64_t content = stable_hash(std::string_view("rope"), load.number, uint64_t(support),
                                         truncate_to<int32_t>(4 * middle.y));
    Inst& cable =
        scene_draw_box(pass, middle, {1, 1, 1}, {}, 0x302820, content, 0.5f * length(way));
    // The box was made with unit extents; its three half axes are set here, the long one being
    // half the way, so that it reaches from top to end.
    inst_turn(cable, way * 0.5f, side * CABLE_HALF, cross(along, side) * CABLE_HALF);
}

// --- Struts

// It lies beside its foot in two halves.
void broken_strut_draw(ScenePass& pass, const SceneLoad& load, const LoadStrut& strut, float yaw) {
    const float half = (strut.top.y - strut.foot.y) / 2;
    // Level and at right angles to the strut's own heading, which is (cos yaw, 0, sin yaw).
    const Vec3 beside{-std::sin(yaw), 0, std::cos(yaw)};
    for (const float piece : {0.0f, 1.0f}) {
        // The halves lie at 0.21 and 0.69 of `half`. A strut 100 high has a `half` of 50, which
        // puts them 10.5 and 34.5 from the foot, each 32 long.
        const float off = 0.6f * half * (0.35f + 0.8f * piece);
        scene_draw_box(pass, at_height(strut.foot + beside * off, load.now.floor + 6),
                       {0.32f * half, 5, 5}, {0, 1.3f - yaw + 0.4f * piece, 0}, 0x342A22);
    }
}

void strut_draw(ScenePass& pass, const SceneLoad& load, size_t support) {
    const auto rig = rig_index_by_name(pass.rigs, "decor_strut");
    if (!rig) return;
    const LoadStrut strut = load_strut_points(load.hung, support, pass.game.clock);
    const Vec3 way = strut.top - strut.foot;
    const float yaw = std::atan2(way.z, way.x);
    if (!is_still(load) || load.now.broken >> support & 1)
        return broken_strut_draw(pass, load, strut, yaw);
    const Rig& form = pass.rigs[*rig].rig;
    // The rig is scaled to the height that the strut spans: 198 gives a scale of 2. The lower
    // bound keeps a strut that is nearly flat from shrinking to nothing or turning over.
    const float scale = std::max(way.y / STRUT_HEIGHT, 0.2f);
    const uint32_t inst =
        scene_push_idle_rig(pass.out, form, uint32_t(*rig), 0, strut.foot, yaw, scale);
    scene_draw_rig(pass, *rig, inst,
                   stable_hash(std::string_view("prop"), load.number, uint64_t(support)),
                   raised(strut.foot, way.y / 2), scale * form.radius);
}

// --- A chain that runs from an anchor on the floor over a sheave to the load

void sheave_draw(ScenePass& pass, const SceneLoad& load, Vec3 sheave) {
    constexpr Vec3 ASKEW{0, 0.3f, 0};
    const Vec3 anchor = load.now.anchor, way = anchor - sheave;
    const bool still = is_still(load);
    scene_draw_box(pass, raised(sheave, 14), {4, 14, 10}, {}, 0x282A2E);
    scene_draw_box(pass, sheave, {11, 11, 3}, {0, -std::atan2(way.z, way.x), 0.785f}, 0x403A34);
    scene_draw_box(pass, raised(anchor, 6), {12, 6, 12}, ASKEW, 0x303236);
    // The lug that holds the chain stands up and shines while the load hangs; afterwards it is
    // flat and dull.
    Inst& lug = scene_draw_box(pass, raised(anchor, 15), {5, still ? 4 : 1.5f, 3}, ASKEW, 0xFFB040);
    lug.tint = still ? Vec3{2.4f, 1.4f, 0.5f} : Vec3{0.3f, 0.25f, 0.2f};
}

size_t links_over(float distance) {
    // Rounded up, and at least one, so that a rope never has zero links: a distance of 0 gives 1
    // link, 10 gives 2.
    return std::max(ceil_to<size_t>(distance / CHAIN.link), size_t{1});
}

// Goes through three stages. While the load hangs, the chain is taut from lug to sheave to load.
// While it falls, the part between sheave and lug swings loose and loses links to the falling
// side. When no links are left there, the whole chain is one loose rope that ends on the load.
void chain_draw(ScenePass& pass, const SceneLoad& load) {
    const Vec3 sheave = raised(load.now.pos, -40), lug = raised(load.now.anchor, 15);
    const Vec3 load_top = at_height(sheave, drop_load_underside(load.now) + LOAD_HEIGHT);
    const float fall =
        std::max(drop_load_underside(load.hung) - drop_load_underside(load.now), 0.0f);
    const size_t held = links_over(length(sheave - lug));
    // With 26 added, some links are gone as soon as the load is let go: a fall of 0 gives 2, a
    // fall of 64 gives 10.
    const size_t paid_out = truncate_to<size_t>((fall + 26) / CHAIN.link);
    const auto taut_draw = [&](Vec3 from, Vec3 to) {
        scene_draw_rope(pass, CHAIN, points_between(from, to, links_over(length(to - from))), 0);
    };
    sheave_draw(pass, load, sheave);
    if (is_still(load)) {
        taut_draw(sheave, lug);
        return taut_draw(sheave, load_top);
    }

    // The links are unsigned, so the min keeps the difference from wrapping: 30 held and 40 paid
    // out leave 0, which leads on to the last stage. Each load owns two rope numbers, one for each
    // loose stage: load 3 has 6 and 7.
    LooseRope chain{.owner = RopeOwner::load,
                    .number = 2 * load.number,
                    .style = CHAIN,
                    .links = held - std::min(paid_out, held),
                    .start = sheave,
                    .end = lug,
                    .floor = level_floor_at(pass.game.level, ground(lug))};
    if (chain.links > 0) {
        scene_swing_rope(pass, chain);
        return taut_draw(sheave, load_top);
    }
    // It has run out and falls upon the load.
    chain.number += 1;
    // The full length of the chain: what ran from sheave to lug, and what spanned the gap between
    // the sheave and the top of the load as it hung.
    chain.links = held + links_over(sheave.y - drop_load_underside(load.hung) - LOAD_HEIGHT);
    chain.start = load_top;
    chain.end = sheave;
    scene_swing_rope(pass, chain);
}

// --- The load itself

void body_draw(ScenePass& pass, const SceneLoad& load, Vec3 centre, Vec3 angles, uint32_t colour) {
    // Height counts by halves of a unit and the angles by 1/500, so smaller movements mostly keep
    // the key.
    const uint64_t content =
        stable_hash(std::string_view("load"), load.number, uint8_t(load.now.state),
                    truncate_to<int32_t>(2 * centre.y), truncate_to<int32_t>(500 * angles.x),
                    truncate_to<int32_t>(500 * angles.z));
    scene_draw_box(pass, centre, LOAD_HALF, angles, colour, content, length(ground(LOAD_HALF)));
}

// With a band around it, like the other one.
void hoisted_draw(ScenePass& pass, const SceneLoad& load, Vec3 centre) {
    const LoadLean lean = load_lean(load.now, pass.game.clock);
    const Vec3 angles{lean.across, load.yaw, lean.along};
    body_draw(pass, load, centre, angles, 0x303236);
    scene_draw_box(pass, centre, {62.5f, 9.3f, 29.5f}, angles, 0x5A3A1C);
}

// The hook of a crane carries a magnet; its lamp goes out when the load is let go.
void magnet_draw(ScenePass& pass, const SceneLoad& load, Vec3 centre) {
    const Vec3 hook = raised(load.now.pos, -157), angles{0, load.yaw, 0};
    scene_draw_box(pass, raised(hook, -4.5f), {34, 4.5f, 24}, angles, 0x282A2E,
                   stable_hash(std::string_view("magnet"), load.number), 40);
    if (is_still(load)) {
        const Vec3 lamp = raised(hook, 8) + at_height(load.now.dir * 21, 0);
        scene_draw_box(pass, lamp, {12, 9, 12}, angles, 0xFFB040).tint = {2.6f, 1.6f, 0.55f};
    }
    // It comes to lie a little askew.
    const float skew = load.number % 2 == 0 ? 0.05f : -0.05f;
    // The sign of the skew goes by the load's number, so it is the same in every frame: load 2
    // turns by 0.05, load 3 by -0.05. While it hangs or falls the load stays level.
    const Vec3 lies = load.now.state == LoadState::down ? Vec3{0.035f, load.yaw + skew, 0} : angles;
    body_draw(pass, load, centre, lies, 0x5A3222);
    scene_draw_box(pass, centre, {37.82f, 32.5f, 29.5f}, lies, 0x402418);
}

// A propped load has struts and no crane; the other kinds hang from one.
void load_draw(ScenePass& pass, const SceneLoad& load) {
    if (load.now.kind != LoadKind::propped) crane_draw(pass, load);
    if (load.now.kind == LoadKind::chained) chain_draw(pass, load);
    for (size_t i = 0; i < load.now.supports; ++i) {
        if (load.now.kind == LoadKind::hoist) cable_draw(pass, load, i);
        if (load.now.kind == LoadKind::propped) strut_draw(pass, load, i);
    }
    // The height comes from the underside and not from pos.y, which is where the crane hangs.
    const Vec3 centre = at_height(load.now.pos, drop_load_underside(load.now) + LOAD_HEIGHT / 2);
    if (load.now.supports > 0)
        hoisted_draw(pass, load, centre);
    else
        magnet_draw(pass, load, centre);
}

}  // namespace

void scene_loads(ScenePass& pass) {
    const Level& level = pass.game.level;
    for (size_t i = 0; i < level.loads.size(); ++i) load_draw(pass, load_of(level, i));
}
