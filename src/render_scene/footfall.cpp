/*
 * Finds where dust rises by comparing machines, wrecks and titans with what FootfallState kept
 * from the last picture. footfall_step returns nothing for a tick it has already handled;
 * otherwise it walks the three lists and gathers the dust in one DustPass. A machine or titan met
 * for the first time is only recorded, so steps and falls already over raise none. The poses must
 * be those of this picture, since footfalls are read from the bones.
 */
#include "render_scene/footfall.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/titans.h"
#include "levels/world.h"

namespace {

constexpr float MACHINE_SIGHT = 1100;  // on the ground, from the local marine
constexpr float TITAN_SIGHT = 2750;
constexpr uint32_t FORGOTTEN = 15;  // ticks without the machine

struct DustPass {
    FootfallState& state;
    const Game& game;
    uint32_t before = 0;  // tick of the last picture
    std::vector<DustRequest> out{};
};

// On the floor under the point; at least that light.
void dust_push(DustPass& pass, Vec2 at, float strength, float least_light) {
    const Level& level = pass.game.level;
    const float light = std::max(sky_exposure_at(level, at), least_light);
    pass.out.push_back({at_height(at, level_floor_at(level, at)), strength, light});
}

// --- Feet ---

std::vector<FootfallState::Foot> rig_feet(const Rig& rig) {
    std::vector<FootfallState::Foot> feet;
    for (size_t part = 0; part < rig.parts.size(); ++part) {
        if (!rig.parts[part].name.ends_with("_foot")) continue;
        FootfallState::Foot foot{
            .part = part, .sole = {0, 1e9f, 0}
        };
        // The lowest vertex bound to this part becomes the sole; a part with none keeps 1e9 and is
        // dropped.
        for (size_t i = 0; i < rig.positions.size(); ++i) {
            const bool lower = rig.positions[i].y < foot.sole.y;
            if (rig.bindings[i].a == part && lower) foot.sole = rig.positions[i];
        }
        if (foot.sole.y < 1e9f) feet.push_back(foot);
    }
    // feet_dust indexes Walker::down by foot without a check, so there may be no more feet than
    // its 6 places.
    feet.resize(std::min(feet.size(), FootfallState::Walker{}.down.size()));
    return feet;
}

Vec2 turned(Vec2 way, float yaw) {
    const float c = std::cos(yaw), s = std::sin(yaw);
    return {way.x * c - way.z * s, way.x * s + way.z * c};
}

void feet_dust(DustPass& pass, const Machine& machine, std::span<const FootfallState::Foot> feet,
               const MachineDrawEntry& pose, bool is_new, FootfallState::Walker& walker) {
    const float size = machine_weight(machine);
    for (size_t i = 0; i < feet.size(); ++i) {
        const Vec3 sole = bone_point(pose.bones[feet[i].part], feet[i].sole);
        const Vec2 place = ground(machine.pos) + turned(ground(sole), pose.yaw);
        // The sole's rest height is taken off, so a foot posed as at rest gives just the height of
        // machine.pos over the floor.
        const float height =
            machine.pos.y + sole.y - feet[i].sole.y - level_floor_at(pass.game.level, place);
        const bool was_down = walker.down[i];
        // A foot must rise further to count as lifted than it must sink to count as down, or small
        // movements near the floor would puff again and again. At weight 4 it lands below 2.2 and
        // lifts at 4.18.
        walker.down[i] = height < (was_down ? 2.09f : 1.1f) * std::sqrt(size);
        if (walker.down[i] && !was_down && !is_new) dust_push(pass, place, size, 0);
    }
}

// --- Bodies that slide, roll and land ---

bool drags_dust(const Machine& machine) {
    const float progress = machine_progress(machine);
    if (machine.state == MachineState::land) return progress < 0.7f;
    if (machine.state == MachineState::roll) return progress < 0.22f || progress > 0.62f;
    return machine.state == MachineState::dash;
}

void drag_dust(DustPass& pass, const Machine& machine) {
    constexpr float IN_THE_AIR = 14;
    // In every third tick, however many of them a picture shows.
    const auto thirds = [&](uint32_t tick) { return (machine.id + tick) / 3; };
    // With id 1, ticks 4 and 5 give 5 / 3 = 1 and 6 / 3 = 2, so a picture that goes from one to
    // the other may puff. The id keeps neighbouring ids from puffing in the same tick.
    if (thirds(pass.state.tick) == thirds(pass.before) || !drags_dust(machine)) return;
    const float floor = level_floor_at(pass.game.level, ground(machine.pos));
    if (machine.pos.y - floor >= IN_THE_AIR) return;
    const Vec2 behind =
        machine.walk.moved ? 0.5f * machine_radius(machine) * machine.walk.move_dir : Vec2{};
    dust_push(pass, ground(machine.pos) - behind, 0.7f * machine_weight(machine), 0.22f);
}

bool walks(const Machine& machine) {
    return machine.alive && !machine_is_buried(machine) && stats_of(machine.kind).speed > 0;
}

void machine_dust(DustPass& pass, const Machine& machine, std::span<const NamedRig> rigs,
                  const MachineDrawCache& poses) {
    FootfallState& state = pass.state;
    FootfallState::Walker& walker = state.machines[machine.id];
    // Ticks count from 1, so 0 means never seen. The subtraction is unsigned: should the tick run
    // back, it wraps to a huge number and the machine also counts as new.
    const bool is_new = walker.seen == 0 || state.tick - walker.seen > FORGOTTEN;
    walker.seen = state.tick;
    const auto pose = poses.poses.find({machine.id, machine.kind});
    const auto rig = rig_index_by_name(rigs, machine_rig_name(machine));
    if (rig && pose != poses.poses.end()) {
        const auto [feet, is_first] = state.feet.try_emplace(*rig);
        // Done once for each rig and kept under its index, even across sectors, so the rigs must
        // keep their order from call to call.
        if (is_first) feet->second = rig_feet(rigs[*rig].rig);
        feet_dust(pass, machine, feet->second, pose->second, is_new, walker);
    }
    // Only the change into landing counts, so this must be read before walker.state is updated.
    const bool lands = machine.state == MachineState::land && walker.state != machine.state;
    walker.state = machine.state;
    if (is_new) return;
    drag_dust(pass, machine);
    if (lands) dust_push(pass, ground(machine.pos), 2.2f * machine_weight(machine), 0.3f);
}

// --- Wrecks and titans ---

void ragdoll_dust(DustPass& pass, const Ragdoll& ragdoll) {
    // Its pause after an impact runs down until the next one, however many ticks a picture shows.
    float& pause = pass.state.wrecks[ragdoll.owner];
    // A pause that grew means a new impact: 0.1 then 0.3 is a strike, 0.3 then 0.28 is not. A
    // wreck not met before starts from 0, so a running pause counts at once.
    const bool struck = ragdoll.impact_cooldown > std::exchange(pause, ragdoll.impact_cooldown);
    if (!struck || ragdoll.impact_strength <= 0) return;
    float mass = 0;
    for (const RagdollBody& body : ragdoll.bodies) mass += 1 / std::max(body.inverse_mass, 1e-6f);
    dust_push(pass, ground(ragdoll.impact_point), ragdoll.impact_strength * mass / 16, 0.25f);
}

void titan_dust(DustPass& pass, const Titan& titan, float distance) {
    const auto [entry, is_new] = pass.state.titans.try_emplace(titan.id);
    const FootfallState::Giant before = entry->second;
    // Recorded before the distance is looked at, so steps taken far away are not made up for
    // later. Steps are compared for inequality only, so a count that wraps from 255 to 0 still
    // shows as a step.
    entry->second = {titan.steps, titan.fallen};
    if (is_new) return;
    const Vec2 place = ground(titan.pos);
    const auto circle = [&](float radius, int count, float strength) {
        dust_circle(pass.out, pass.game.level, place, radius, count, strength, float(titan.id));
    };
    if (titan.steps != before.steps && distance < TITAN_SIGHT) {
        const float strength = 1.2f * TITAN_STATS[size_t(titan.kind)].footfall_weight;
        circle(26, 3, strength);
        dust_push(pass, place, 4 * strength, 0.5f);
    }
    if (titan.fallen && !before.fallen) {
        circle(150, 10, 5);
        circle(60, 5, 5);
    }
}

}  // namespace

std::vector<DustRequest> footfall_step(FootfallState& state, const Game& game,
                                       std::span<const NamedRig> rigs,
                                       const MachineDrawCache& poses) {
    if (game.local_index >= game.players.size()) return {};
    const Player& marine = game.players[game.local_index];
    const Vec2 here = ground(marine.pos);
    const auto tick = round_to<uint32_t>(game.clock / TICK) + 1;
    // The feet stay, since they depend on the rigs and not on the sector. This test comes before
    // the one for a repeated tick, so a new sector is handled even within the same tick.
    if (sector_is_new(state.sector, game)) {
        state.machines.clear();
        state.titans.clear();
        state.wrecks.clear();
    } else if (tick == state.tick) {
        return {};  // the game stands still
    }
    DustPass pass{.state = state, .game = game, .before = std::exchange(state.tick, tick)};
    for (const Machine& machine : game.machines) {
        if (walks(machine) && length(ground(machine.pos) - here) < MACHINE_SIGHT)
            machine_dust(pass, machine, rigs, poses);
    }
    for (const Ragdoll& ragdoll : game.ragdolls) ragdoll_dust(pass, ragdoll);
    for (const Titan& titan : game.titan.list)
        titan_dust(pass, titan, length(ground(titan.pos) - here));
    return std::move(pass.out);
}
