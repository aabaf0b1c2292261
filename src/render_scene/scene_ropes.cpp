/*
 * Keeps ropes swinging from frame to frame and turns them into batches of vertices. Ropes on a
 * posed rig and loose ropes each find their state in the cache by owner, number and rope index,
 * start from rest if that state cannot go on, and are then integrated. Every rope drawn appends
 * its mesh and a draw entry to the cache. The batches are built from those entries, so scene_ropes
 * has to run after all ropes of the frame have been added.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "render_scene/scene_dynamic.h"

namespace {

constexpr uint32_t LONGEST_ABSENCE = 10;  // frames, then a rope hangs anew
constexpr size_t LARGEST_BATCH = 256;     // a vertex names its rope in one byte

// The owner sits above the lower 32 bits, so numbers must fit into those: owner 2 with number 5
// gives 0x200000005.
uint64_t rope_object(RopeOwner owner, uint64_t number) {
    return uint64_t(owner) << 32 | number;
}

// --- Hanging

// What the ropes hang from: a posed rig in the world.
struct RopeCarrier {
    // This and the span point into the scene's own lists. Pushing instances or bones while a
    // carrier is in use could move them, so hanging a rope writes only to the cache.
    const Inst& inst;
    std::span<const Bone> bones;
    float scale = 1;
};

// Leaves out the instance's transform, so that a rest shape can be worked out in the units of the
// rig and then moved as a whole.
Vec3 model_point(const RopeCarrier& carrier, size_t part, Vec3 point) {
    return bone_point(carrier.bones[part], point);
}

Vec3 world_point(const RopeCarrier& carrier, size_t part, Vec3 point) {
    return inst_point(carrier.inst, model_point(carrier, part, point));
}

// Where the right side of the part looks.
Vec3 side_of(const RopeCarrier& carrier, size_t part) {
    return unit_vector(world_point(carrier, part, {0, 0, 1}) - world_point(carrier, part, {}));
}

// A part that was shot off is drawn as a point, and its ropes are gone.
bool carries(const RopeCarrier& carrier, size_t part) {
    // The carrier can have fewer bones than the rig has parts, so the index is checked before the
    // bone is read.
    return part < carrier.bones.size() && !bone_is_collapsed(carrier.bones[part]);
}

RopeCarrier carrier_of(const SceneBuilder& out, uint32_t number, size_t parts) {
    const Inst& inst = out.insts[number];
    const size_t first = inst.mats, end = std::min(first + parts, out.bones.size());
    // The length of the first column tells how long a unit along x becomes in the world, and that
    // is taken as the scale for every direction.
    return {.inst = inst,
            .bones = std::span(out.bones).subspan(first, end - first),
            .scale = length(Vec3{inst.r0.x, inst.r1.x, inst.r2.x})};
}

// As the rope hangs at rest, straight down or in a bow to its end.
std::vector<Vec3> points_at_rest(const RigRope& rope, const RopeCarrier& carrier) {
    const Vec3 start = model_point(carrier, rope.part, rope.anchor);
    const Vec3 way = rope.end ? model_point(carrier, rope.end->part, rope.end->point) - start
                              : Vec3{0, -rope.length, 0};
    const float reach = length(way), slack = rope.length - reach;
    // From the length of a shallow parabola, reach + 8 * sag² / (3 * reach). A rope 25 long across
    // a gap of 24 has a slack of 1 and sags by 3. A rope without an end, or one drawn tight, stays
    // straight.
    const float sag =
        rope.end && slack > 0 && reach > 0.001f ? std::sqrt(3 * reach * slack / 8) : 0;
    std::vector<Vec3> points;
    // Both ends get a point, so n links make n + 1 points. There must be at least one link, since
    // the share is divided by their number.
    for (size_t i = 0; i <= rope.links; ++i) {
        const float share = float(i) / float(rope.links);
        // The factor 4 * share * (1 - share) is 0 at both ends and 1 in the middle, so the bow
        // meets both holds and is deepest halfway.
        const Vec3 point = start + way * share - Vec3{0, 4 * sag * share * (1 - share), 0};
        points.push_back(inst_point(carrier.inst, point));
    }
    return points;
}

// Whether the rope was drawn lately, and can go on from there.
bool rope_is_whole(const RopeState& state, uint32_t frame) {
    // A state that the lookup has just created has no points and fails here, so new ropes and
    // stale ones take the same way. Values that are not finite also force a new start, or they
    // would be carried into every later step.
    return state.points.size() >= 2 && frame - state.last_frame <= LONGEST_ABSENCE &&
           std::ranges::all_of(state.points, is_finite) &&
           std::ranges::all_of(state.previous, is_finite);
}

// The same for one that hangs from a rig, and must not have jumped with it.
bool rope_goes_on(const RopeState& state, const RigRope& rope, const RopeHold& hold, float reach,
                  uint32_t frame) {
    return rope_is_whole(state, frame) && state.points.size() == rope.links + 1 &&
           length(hold.anchor - state.anchor) <= reach &&
           state.end.has_value() == hold.end.has_value() &&
           (!hold.end || length(*hold.end - *state.end) <= reach);
}

// `side` is where its first link turns its flat side.
void rope_draw(RopeCache& cache, const RigRope& rope, float scale, std::span<const Vec3> points,
               Vec3 side, float mark) {
    const Vec3 anchor = points.front();
    // Nearness grows with the size of the rope: at scale 1, a length of 100 and a thickness of 2
    // give 320. Without a view point every rope counts as near.
    const float near = (0.02f * rope.length + 3 * rope.thickness) * scale * 40;
    const bool is_near = !cache.view_point || length(anchor - *cache.view_point) < near;
    const size_t first = cache.rope_vertices.size();
    rope_mesh_build(rope, scale, points, side, is_near, cache.rope_vertices);
    // Kept as an offset and a count, because the shared vertex list may move in memory as further
    // ropes are added.
    cache.rope_draws.push_back({first, cache.rope_vertices.size() - first, anchor, mark});
}

void rope_hang(RopeCache& cache, std::pair<uint64_t, uint64_t> key, const RigRope& rope,
               const RopeCarrier& carrier, float floor) {
    const float length_now = carrier.scale * rope.length;
    // The hold is in world units: a rope of length 60 with 12 links on a carrier of scale 2 rests
    // at 10 for each link.
    RopeHold hold{.anchor = world_point(carrier, rope.part, rope.anchor),
                  .rest = length_now / float(rope.links),
                  .radius = carrier.scale * rope.thickness / 2,
                  .floor = floor};
    if (rope.end) hold.end = world_point(carrier, rope.end->part, rope.end->point);

    const Vec3 side = side_of(carrier, rope.part);
    RopeState& state = cache.rope_states[key];
    // A hold may move by twice the rope's length, but at least by 96: a rope 30 long goes on after
    // a move of 90, and one 100 long after 200. Beyond that the carrier has jumped, and the rope
    // hangs anew instead of being dragged across the level.
    if (!rope_goes_on(state, rope, hold, std::max(2 * length_now, 96.0f), cache.frame))
        state = rope_state_new(points_at_rest(rope, carrier), hold, ground(side));
    state.last_frame = cache.frame;
    rope_integrate(state, hold, cache.seconds);
    rope_draw(cache, rope, carrier.scale, state.points, side, carrier.inst.mark);
}

// The far part keeps its shape.
void rope_wind_up(RopeState& state, size_t links) {
    // Points are cut right behind the anchor, which itself stays. With 3 links wanted and 6 points
    // there, points 1 and 2 go, leaving 0, 3, 4 and 5. Both lists lose the same ones, so each
    // point keeps its own previous place.
    const size_t most = std::max(links, size_t{1}) + 1;
    if (state.points.size() <= most) return;
    const auto surplus = ptrdiff_t(state.points.size() - most);
    for (std::vector<Vec3>* points : {&state.points, &state.previous})
        points->erase(points->begin() + 1, points->begin() + 1 + surplus);
}

// --- Drawing

// One rope, in a bone of its own so that its corners stay small numbers.
void rope_push(SceneBuilder& out, const RopeCache& ropes, const RopeDraw& rope, uint32_t bone) {
    // Taken off every vertex below and added back by the translation of the bone.
    const Vec3 place = rope.position;
    out.bones.push_back({
        {1, 0, 0, place.x},
        {0, 1, 0, place.y},
        {0, 0, 1, place.z}
    });
    for (const RopeVertex& vertex : std::span(ropes.rope_vertices).subspan(rope.first, rope.count))
        out.vertices.push_back({.p = vertex.position - place,
                                .n = normal_pack(vertex.normal),
                                .bind = bone,
                                .color = vertex.colour});
}

void batch_push(SceneBuilder& out, const RopeCache& ropes, std::span<const RopeDraw> batch) {
    const auto first = uint32_t(out.vertices.size());
    // Must come before the ropes push their bones: `mats` marks where the first of them will
    // stand, and each vertex counts its bone from there.
    out.insts.push_back({.mats = uint32_t(out.bones.size()), .mark = batch[0].mark});
    for (size_t i = 0; i < batch.size(); ++i) rope_push(out, ropes, batch[i], uint32_t(i));
    out.draws.push_back({
        .mesh = {.kind = MeshKind::dynamic,
                 .first = first,
                 .count = uint32_t(out.vertices.size()) - first},
        .inst = uint32_t(out.insts.size() - 1)
    });
}

}  // namespace

void scene_hang_ropes(ScenePass& pass, RopeOwner owner, uint64_t number, size_t rig, uint32_t inst,
                      float floor) {
    const Rig& model = pass.rigs[rig].rig;
    const RopeCarrier carrier = carrier_of(pass.out, inst, model.parts.size());
    const uint64_t object = rope_object(owner, number);
    // The index counts ropes that are skipped too, so a rope keeps its state when a part that
    // carries another one is shot off.
    for (size_t i = 0; i < model.ropes.size(); ++i) {
        const RigRope& rope = model.ropes[i];
        if (carries(carrier, rope.part) && (!rope.end || carries(carrier, rope.end->part)))
            rope_hang(pass.cache.ropes, {object, i}, rope, carrier, floor);
    }
}

std::vector<Vec3> points_between(Vec3 from, Vec3 to, size_t links) {
    // Even with no links there are two points, the fewest that rope_is_whole accepts.
    const size_t last = std::max(links, size_t{1});
    std::vector<Vec3> points;
    for (size_t i = 0; i <= last; ++i) points.push_back(mix(from, to, float(i) / float(last)));
    return points;
}

void scene_swing_rope(ScenePass& pass, const LooseRope& rope) {
    RopeCache& ropes = pass.cache.ropes;
    if (!ropes.swings) return;
    const RopeHold hold{.anchor = rope.start,
                        .rest = rope.style.link,
                        .radius = rope.style.thickness / 2,
                        .floor = rope.floor};
    RopeState& state = ropes.rope_states[{rope_object(rope.owner, rope.number), 0}];
    // The number of points is not compared here, so a loose rope that has become shorter goes on
    // swinging and is then cut by rope_wind_up.
    if (!rope_is_whole(state, ropes.frame))
        state = rope_state_new(points_between(rope.start, rope.end, rope.links), hold, {1, 0});
    state.last_frame = ropes.frame;
    rope_wind_up(state, rope.links);
    rope_integrate(state, hold, ropes.seconds);
    scene_draw_rope(pass, rope.style, state.points, 0);
}

void scene_draw_rope(ScenePass& pass, const RopeStyle& style, std::span<const Vec3> points,
                     float mark) {
    // Links are the gaps between points, so at least two points are needed. The size is unsigned,
    // and an empty span would wrap around.
    const size_t links = points.size() - 1;
    const RigRope rope{.links = links,
                       .length = style.link * float(links),
                       .thickness = style.thickness,
                       .colour = style.colour,
                       .chain = style.chain};
    rope_draw(pass.cache.ropes, rope, 1, points, {0, 0, 1}, mark);
}

// As few draws as can be: ropes of one mark go together.
void scene_ropes(ScenePass& pass) {
    RopeCache& ropes = pass.cache.ropes;
    std::ranges::stable_sort(ropes.rope_draws, {}, &RopeDraw::mark);
    const std::span<const RopeDraw> draws = ropes.rope_draws;
    for (size_t first = 0; first < draws.size();) {
        size_t end = first;
        // A batch ends where the mark changes or at 256 ropes: 300 ropes of one mark make batches
        // of 256 and 44. Only the sorting above brings equal marks together.
        while (end < draws.size() && end - first < LARGEST_BATCH &&
               draws[end].mark == draws[first].mark)
            ++end;
        batch_push(pass.out, ropes, draws.subspan(first, end - first));
        first = end;
    }
}
