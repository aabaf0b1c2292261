#include <algorithm>
#include <array>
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

struct LoadBox {
    Vec3 centre{};
    Vec3 half{};
    Vec3 angles{};
    uint32_t colour = 0;
    Vec3 tint{};
};

void box_draw(ScenePass& pass, const LoadBox& box, uint64_t content, float radius = 0) {
    const uint32_t inst =
        scene_push_scaled_instance(pass.out, box.centre, box.half, box.angles, box.colour);
    pass.out.insts[inst].tint = box.tint;
    scene_draw_box(pass, inst, content, box.centre, radius);
}

// One of the level's loads, and how it hung before it was brought down.
struct SceneLoad {
    uint64_t number = 0;
    const DropLoad& now;
    DropLoad hung{};
    float yaw = 0;  // of its boxes
};

SceneLoad load_of(const Level& level, size_t number) {
    SceneLoad load{.number = number, .now = level.loads[number], .hung = level.loads[number]};
    load.hung.state = LoadState::still;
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
    if (!is_still(load) || load.now.broken >> support & 1) end = mix(top, end, SNAPPED_CABLE);
    const Vec3 way = end - top, middle = (top + end) * 0.5f, along = unit_vector(way);
    const Vec3 side = unit_vector(cross(along, {0, 0, 1}));
    const uint32_t inst = scene_push_scaled_instance(pass.out, middle, {1, 1, 1}, {}, 0x302820);
    inst_turn(pass.out.insts[inst], way * 0.5f, side * CABLE_HALF, cross(along, side) * CABLE_HALF);
    scene_draw_box(pass, inst,
                   stable_hash(std::string_view("rope"), load.number, uint64_t(support),
                               truncate_to<int32_t>(4 * middle.y)),
                   middle, 0.5f * length(way));
}

// --- Struts

// It lies beside its foot in two halves.
void broken_strut_draw(ScenePass& pass, const SceneLoad& load, size_t support,
                       const LoadStrut& strut, float yaw) {
    const float half = (strut.top.y - strut.foot.y) / 2;
    const Vec3 beside{-std::sin(yaw), 0, std::cos(yaw)};
    for (const size_t piece : {0, 1}) {
        const float off = 0.6f * half * (piece == 0 ? 0.35f : 1.15f);
        box_draw(pass,
                 {
                     .centre = at_height(strut.foot + beside * off, load.now.floor + 6),
                     .half = {0.32f * half, 5,                                5},
                     .angles = {0,            1.3f - yaw + 0.4f * float(piece), 0},
                     .colour = 0x342A22
        },
                 stable_hash(std::string_view("prop half"), load.number, uint64_t(support),
                             uint64_t(piece)));
    }
}

void strut_draw(ScenePass& pass, const SceneLoad& load, size_t support) {
    const auto rig = rig_index_by_name(pass.rigs, "decor_strut");
    if (!rig) return;
    const LoadStrut strut = load_strut_points(load.hung, support, pass.game.clock);
    const Vec3 way = strut.top - strut.foot;
    const float yaw = std::atan2(way.z, way.x);
    if (!is_still(load) || load.now.broken >> support & 1)
        return broken_strut_draw(pass, load, support, strut, yaw);
    const Rig& form = pass.rigs[*rig].rig;
    const float scale = std::max(way.y / STRUT_HEIGHT, 0.2f);
    const uint32_t inst =
        scene_push_idle_rig(pass.out, form, uint32_t(*rig), 0, strut.foot, yaw, scale);
    scene_draw_rig(pass, *rig, inst,
                   stable_hash(std::string_view("prop"), load.number, uint64_t(support)),
                   raised(strut.foot, way.y / 2), scale * form.radius);
}

// --- A chain that runs from an anchor on the floor over a sheave to the load

void sheave_draw(ScenePass& pass, const SceneLoad& load, Vec3 sheave) {
    const Vec3 anchor = load.now.anchor, way = anchor - sheave;
    const bool still = is_still(load);
    const auto content = [&](std::string_view part) {
        return stable_hash(part, load.number, uint8_t(still));
    };
    box_draw(pass,
             {
                 raised(sheave, 14), {4,   14, 10},
                   {  },
                   0x282A2E
    },
             content("yoke"));
    box_draw(pass,
             {
                 sheave, {11,                 11,     3     },
                  { 0, -std::atan2(way.z, way.x), 0.785f},
                  0x403A34
    },
             content("sheave"));
    box_draw(pass,
             {
                 raised(anchor, 6), {12, 6,    12},
                   {0,  0.3f, 0 },
                   0x303236
    },
             content("anchor"));
    box_draw(pass,
             {
                 .centre = raised(anchor, 15),
                 .half = {5,    still ? 4 : 1.5f, 3   },
                 .angles = {0,    0.3f,             0   },
                 .colour = 0xFFB040,
                 .tint = still ? Vec3{2.4f, 1.4f,             0.5f}
                   : Vec3{0.3f, 0.25f,            0.2f}
    },
             content("lug"));
}

size_t links_over(float distance) {
    return std::max(ceil_to<size_t>(distance / CHAIN.link), size_t{1});
}

void chain_draw(ScenePass& pass, const SceneLoad& load) {
    const Vec3 sheave = raised(load.now.pos, -40), lug = raised(load.now.anchor, 15);
    const Vec3 load_top = at_height(sheave, drop_load_underside(load.now) + LOAD_HEIGHT);
    const float fall =
        std::max(drop_load_underside(load.hung) - drop_load_underside(load.now), 0.0f);
    const size_t slack = links_over(1.06f * length(sheave - load.now.anchor));
    const size_t paid_out = is_still(load) ? 0 : truncate_to<size_t>((fall + 26) / CHAIN.link);
    sheave_draw(pass, load, sheave);

    FreeRope chain{.owner = RopeOwner::load,
                   .number = 2 * load.number,
                   .style = CHAIN,
                   .links = slack - std::min(paid_out, slack),
                   .start = sheave,
                   .end = lug,
                   .is_held = is_still(load),
                   .floor = level_floor_at(pass.game.level, ground(lug))};
    if (chain.links > 0) {
        scene_swing_rope(pass, chain);
        const size_t links = links_over(sheave.y - load_top.y);
        return scene_draw_rope(pass, CHAIN, points_between(sheave, load_top, links), 0);
    }
    // It has run out and falls upon the load.
    chain.number += 1;
    chain.links = slack + links_over(sheave.y - drop_load_underside(load.hung) - LOAD_HEIGHT);
    chain.start = load_top;
    chain.end = sheave;
    scene_swing_rope(pass, chain);
}

// --- The load itself

// With a band around it.
void body_draw(ScenePass& pass, const SceneLoad& load, const LoadBox& body, const LoadBox& band) {
    const uint64_t content = stable_hash(
        std::string_view("load"), load.number, uint8_t(load.now.state),
        truncate_to<int32_t>(2 * body.centre.y), truncate_to<int32_t>(500 * body.angles.x),
        truncate_to<int32_t>(500 * body.angles.z));
    box_draw(pass, body, content, length(Vec2{body.half.x, body.half.z}));
    box_draw(pass, band, content);
}

void hoisted_draw(ScenePass& pass, const SceneLoad& load, Vec3 centre) {
    const LoadLean lean = load_lean(load.now, pass.game.clock);
    const Vec3 angles{lean.across, load.yaw, lean.along};
    body_draw(pass, load,
              {
                  centre, LOAD_HALF, angles, 0x303236
    },
              {centre, {62.5f, 9.3f, 29.5f}, angles, 0x5A3A1C});
}

// The hook of a crane carries a magnet; its lamp goes out when the load is let go.
void magnet_draw(ScenePass& pass, const SceneLoad& load, Vec3 centre) {
    const Vec3 hook = raised(load.now.pos, -157), angles{0, load.yaw, 0};
    box_draw(pass,
             {
                 raised(hook, -4.5f), {34, 4.5f, 24},
                   angles, 0x282A2E
    },
             stable_hash(std::string_view("magnet"), load.number), 40);
    if (is_still(load)) {
        const Vec3 lamp = raised(hook, 8) + at_height(load.now.dir * 21, 0);
        box_draw(pass,
                 {
                     lamp, {12,   9,    12   },
                      angles, 0xFFB040, {2.6f, 1.6f, 0.55f}
        },
                 stable_hash(std::string_view("lock"), load.number));
    }
    const bool is_down = load.now.state == LoadState::down;
    const float skew = load.number % 2 == 0 ? 0.05f : -0.05f;
    const Vec3 lies = is_down ? Vec3{0.035f, load.yaw + skew, 0} : angles;
    body_draw(pass, load,
              {
                  centre, LOAD_HALF, lies, 0x5A3222
    },
              {centre, {37.82f, 32.5f, 29.5f}, lies, 0x402418});
}

void load_draw(ScenePass& pass, const SceneLoad& load) {
    if (load.now.kind != LoadKind::propped) crane_draw(pass, load);
    if (load.now.kind == LoadKind::chained) chain_draw(pass, load);
    for (size_t i = 0; i < load.now.supports; ++i) {
        if (load.now.kind == LoadKind::hoist) cable_draw(pass, load, i);
        if (load.now.kind == LoadKind::propped) strut_draw(pass, load, i);
    }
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
