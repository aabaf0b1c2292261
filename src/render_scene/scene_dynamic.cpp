/*
 * Builds the moving part of a frame by running its sections in a fixed order over one ScenePass.
 * They share the builder's lists, the result and the cache. Before they run, state of another
 * sector is dropped and the rope clock is set; the clock of the machine poses follows just before
 * the machines are drawn.
 */
#include "render_scene/scene_dynamic.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"

namespace {

constexpr uint32_t ROPE_SWEEP = 512;  // frames
constexpr uint32_t ROPE_LIFE = 60;    // frames without use

// What hangs moves with every picture, also with those between two ticks.
void ropes_begin(RopeCache& ropes, const Game& game, const SceneView& view) {
    // The picture lies between two ticks: at a blend of 0.25 its clock is 0.75 of a tick behind
    // the game's.
    const float clock = game.clock - (1 - view.tick_blend) * TICK;
    // A clock that jumps back gives 0, and a long gap counts as 0.1 at most, so the ropes never
    // get a larger step.
    ropes.seconds = clamp(clock - ropes.clock, 0, 0.1f);
    ropes.clock = clock;
    ++ropes.frame;
    ropes.view_point = view.eye;
    ropes.rope_vertices.clear();
    ropes.rope_draws.clear();
    if (ropes.frame % ROPE_SWEEP != 0) return;
    std::erase_if(ropes.rope_states, [&](const auto& entry) {
        return ropes.frame - entry.second.last_frame >= ROPE_LIFE;
    });
}

// In another sector the same number is another machine, rope or marine's body.
void scene_cache_forget(SceneCache& cache) {
    // Part radii and boxes stay, since they are keyed by rig and not by anything in the sector.
    cache.machines.poses.clear();
    cache.ropes.rope_states.clear();
    cache.feet.states.clear();
    cache.marines.clear();
}

// Drops the poses of machines that were not drawn for a second, all of them after a jump in time.
void machine_poses_keep(MachineDrawCache& cache, const Game& game, float step_rate) {
    const float clock = game.clock, step = clock - cache.last_clock;
    // Written as a negation so that a step that is not a number clears the poses too.
    if (!(step >= 0 && step < 1)) cache.poses.clear();
    const float seconds = step >= 0 ? std::min(step, 1.0f) : 0.0f;
    // At 14 steps a second, 0.05 seconds add 0.7. The wrap keeps the number small enough for a
    // float to hold such fractions.
    cache.step_phase = std::fmod(step_rate * seconds + cache.step_phase, 100000.0f);
    cache.last_clock = clock;
    std::erase_if(cache.poses,
                  [&](const auto& entry) { return !(clock - entry.second.last_seen < 1); });
}

}  // namespace

std::optional<size_t> rig_index_by_name(std::span<const NamedRig> rigs, std::string_view name) {
    const auto found = std::ranges::find(rigs, name, &NamedRig::name);
    if (found == rigs.end()) return {};
    return size_t(found - rigs.begin());
}

void scene_draw_rig(ScenePass& pass, size_t rig, uint32_t inst, uint64_t content, Vec3 centre,
                    float radius) {
    pass.out.draws.push_back({
        .mesh = {.kind = MeshKind::rig, .index = rig},
        .content = content,
        .inst = inst,
        .centre = centre,
        .radius = radius
    });
}

Inst& scene_draw_box(ScenePass& pass, Vec3 centre, Vec3 half, Vec3 angles, uint32_t colour,
                     uint64_t content, float radius) {
    const uint32_t inst = scene_push_scaled_instance(pass.out, centre, half, angles, colour);
    pass.out.draws.push_back(
        {.content = content, .inst = inst, .centre = centre, .radius = radius});
    // The reference points into the builder's list, so set what is needed on it before pushing
    // more.
    return pass.out.insts[inst];
}

DynamicSceneResult scene_build_dynamic(const Game& game, std::span<const NamedRig> rigs,
                                       SceneBuilder& builder, const SceneView& view,
                                       const SceneLook& look, float seconds, SceneCache& cache) {
    // Must come before any section looks up its state by number, or it would find that of the old
    // sector.
    if (sector_is_new(cache.sector, game)) scene_cache_forget(cache);
    ropes_begin(cache.ropes, game, view);
    ScenePass pass{game, rigs, builder, view, look, seconds, cache};
    scene_weapons(pass);
    scene_props(pass);
    scene_ragdolls(pass);
    scene_snakes(pass);
    // Must run before the machines, which then find stale poses gone and the step phase brought up
    // to this frame.
    machine_poses_keep(cache.machines, game, look.step_rate);
    scene_machines(pass);
    scene_winches(pass);
    scene_pads(pass);
    scene_titans(pass);
    scene_kits(pass);
    scene_loads(pass);
    scene_falling(pass);
    scene_projectiles(pass);
    scene_pickups(pass);
    scene_vaults(pass);
    scene_marines(pass);
    scene_particles(pass);
    scene_ropes(pass);  // last: it draws what the others have hung
    // A member of a local is not moved by itself; without this its vectors would be copied.
    return std::move(pass.result);
}
