#include <algorithm>
#include <cmath>
#include <compare>

#include "render_scene/scene_dynamic.h"

namespace {

constexpr uint32_t LONGEST_ABSENCE = 10;  // frames, then a rope hangs anew
constexpr size_t LARGEST_BATCH = 256;     // a vertex names its rope in one byte

// --- Hanging

// What the ropes hang from: a posed rig in the world.
struct RopeCarrier {
    const Inst& inst;
    std::span<const Bone> bones;
    float scale = 1;
};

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
    return part < carrier.bones.size() && !bone_is_collapsed(carrier.bones[part]);
}

RopeCarrier carrier_of(const SceneBuilder& out, uint32_t number, size_t parts) {
    const Inst& inst = out.insts[number];
    const size_t first = inst.mats, end = std::min(first + parts, out.bones.size());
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
    const float sag =
        rope.end && slack > 0 && reach > 0.001f ? std::sqrt(3 * reach * slack / 8) : 0;
    std::vector<Vec3> points;
    for (size_t i = 0; i <= rope.links; ++i) {
        const float share = float(i) / float(rope.links);
        const Vec3 point = start + way * share - Vec3{0, 4 * sag * share * (1 - share), 0};
        points.push_back(inst_point(carrier.inst, point));
    }
    return points;
}

// Whether the rope of an earlier frame can go on from there.
bool rope_goes_on(const RopeState& state, const RigRope& rope, const RopeHold& hold, float reach,
                  uint32_t frame) {
    return state.points.size() == rope.links + 1 && frame - state.last_frame <= LONGEST_ABSENCE &&
           length(hold.anchor - state.anchor) <= reach &&
           state.end.has_value() == hold.end.has_value() &&
           (!hold.end || length(*hold.end - *state.end) <= reach) &&
           std::ranges::all_of(state.points, is_finite) &&
           std::ranges::all_of(state.previous, is_finite);
}

void rope_hang(RopeCache& cache, std::pair<uint64_t, uint64_t> key, const RigRope& rope,
               const RopeCarrier& carrier, float floor, float seconds) {
    const float length_now = carrier.scale * rope.length;
    RopeHold hold{.anchor = world_point(carrier, rope.part, rope.anchor),
                  .rest = length_now / float(rope.links),
                  .radius = carrier.scale * rope.thickness / 2,
                  .floor = floor};
    if (rope.end) hold.end = world_point(carrier, rope.end->part, rope.end->point);

    const Vec3 side = side_of(carrier, rope.part);
    RopeState& state = cache.rope_states[key];
    if (!rope_goes_on(state, rope, hold, std::max(2 * length_now, 96.0f), cache.frame))
        state = rope_state_new(points_at_rest(rope, carrier), hold, ground(side));
    state.last_frame = cache.frame;
    rope_integrate(state, hold, seconds);

    const float near = (0.02f * rope.length + 3 * rope.thickness) * carrier.scale * 40;
    const bool is_near = !cache.view_point || length(hold.anchor - *cache.view_point) < near;
    const size_t first = cache.rope_vertices.size();
    rope_mesh_build(rope, carrier.scale, state.points, side, is_near, cache.rope_vertices);
    cache.rope_draws.push_back(
        {first, cache.rope_vertices.size() - first, hold.anchor, carrier.inst.mark});
}

// --- Drawing

// One rope, in a bone of its own so that its corners stay small numbers.
void rope_push(SceneBuilder& out, const RopeCache& ropes, const RopeDraw& rope, uint32_t bone) {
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
    const uint64_t object = uint64_t(owner) << 32 | number;
    for (size_t i = 0; i < model.ropes.size(); ++i) {
        const RigRope& rope = model.ropes[i];
        if (carries(carrier, rope.part) && (!rope.end || carries(carrier, rope.end->part)))
            rope_hang(pass.cache.ropes, {object, i}, rope, carrier, floor, pass.seconds);
    }
}

// As few draws as can be: ropes of one mark go together.
void scene_ropes(ScenePass& pass) {
    RopeCache& ropes = pass.cache.ropes;
    std::ranges::stable_sort(ropes.rope_draws, {}, &RopeDraw::mark);
    const std::span<const RopeDraw> draws = ropes.rope_draws;
    for (size_t first = 0; first < draws.size();) {
        size_t end = first;
        while (end < draws.size() && end - first < LARGEST_BATCH &&
               draws[end].mark == draws[first].mark)
            ++end;
        batch_push(pass.out, ropes, draws.subspan(first, end - first));
        first = end;
    }
}
