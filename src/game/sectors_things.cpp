/*
 * Turns the things of a level into machines and pickups, in the order in which the level lists
 * them. Machines get rank, form and strength by the cycle, and a serpent with a body is also laid
 * out in a coil. The order matters, as other code finds giants, caches and wardens by their place
 * in the list.
 */
#include <algorithm>
#include <array>
#include <limits>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/kinds.h"
#include "enemies/spine.h"
#include "game/sectors.h"
#include "levels/world.h"

namespace {

constexpr float PICKUP_PHASE_STEP = 1.3f;

// From health on in SpawnKind; slugs only lie in vaults and drops.
constexpr auto PICKUP_KINDS = std::to_array<PickupKind>({
    PickupKind::health,
    PickupKind::armour,
    PickupKind::shells,
    PickupKind::nails,
    PickupKind::rockets,
    PickupKind::cells,
    PickupKind::fuse,
    PickupKind::map,
});
// The table is read by distance from health, so a kind added between health and none without an
// entry here does not compile.
static_assert(PICKUP_KINDS.size() == size_t(SpawnKind::none) - size_t(SpawnKind::health));

constexpr float COIL_RADIUS = 360;
constexpr float COIL_STEP = 6;  // units of arc

// Lays a serpent in an arc round its home: it is led there step by step, so that its joints bend as
// they do when it moves.
void serpent_curl(Machine& serpent, const Level& level) {
    ChainBody& body = *serpent.body;
    const Vec2 centre = ground(serpent.pos);
    // The head lies one thickness above the floor at that very spot, so the coil follows uneven
    // ground.
    const auto head_at = [&](float angle) {
        const float x = centre.x + cosine(angle) * COIL_RADIUS;
        const float z = centre.z + sine(angle) * COIL_RADIUS;
        return Vec3{x, level_floor_at(level, {x, z}) + body.spine.thickness, z};
    };

    float body_length = 0;
    for (const float segment : body.spine.segment_lengths) body_length += segment;
    // The head goes 0.6 radians, or 216 units, further than the body is long, so that the tail too
    // leaves the straight line it starts on. A body of 1440 units gives an arc of 4.6 and 276
    // steps.
    const float arc = body_length / COIL_RADIUS + 0.6f;
    spine_lay_straight(body.spine, head_at(0), {0, 0, 1});
    const auto steps = truncate_to<uint32_t>(arc * COIL_RADIUS / COIL_STEP);
    for (uint32_t i = 0; i <= steps; ++i) {
        const float angle = float(i) * arc / float(steps);
        // A quarter turn ahead of the angle is the direction along the circle; at angle 0 it
        // matches the straight start.
        spine_follow_head(body.spine, head_at(angle), view_direction(angle + PI / 2, 0), level);
    }
    // Earlier and present values are made equal, here and for the joints, so that the coiling does
    // not show as movement.
    body.head_point = body.prev_head = head_at(arc);
    body.head_heading = arc + PI / 2;
    body.spine.prev_joints = body.spine.joints;
    body.head_pitch = body.head_speed = body.slither_phase = 0;
    machine_place_on_spine(serpent, body.spine.joints, level);
    // New ones wait under the ground.
    serpent.closed = false;
    serpent.state = MachineState::ready;
    serpent.state_time = serpent.state_length = 0;
}

Machine machine_of_thing(const Game& game, const Thing& thing, MachineKind kind, bool giant,
                         size_t count) {
    const MachineRank rank = rank_in_cycle(thing.rank, game.cycle);
    Machine machine = machine_new(kind, thing.pos, game);
    machine.form = machine_form_pick(kind, game.level.index, count, rank, game.cycle);
    machine_set_strength(machine, rank, giant, game.cycle);
    // Bosses are sealed from the start wherever the level has pylons.
    machine.sealed = is_boss_kind(kind) && !game.level.pylons.empty();
    if (kind == MachineKind::serpent && machine.body) serpent_curl(machine, game.level);
    return machine;
}

}  // namespace

MachineRank rank_in_cycle(MachineRank rank, uint32_t cycle) {
    // Cycles 0 and 1 add nothing, cycle 2 adds one rank, and cycle 3 and later add two. The sum
    // stops at 2, so rank 1 in cycle 3 becomes 2.
    const size_t higher = std::min(std::max(cycle, 1u) - 1, 2u);
    return MachineRank(std::min<size_t>(size_t(rank) + higher, 2));
}

void sector_place_things(Game& game) {
    const Level& level = game.level;
    std::array<size_t, MACHINE_KINDS> counts{};
    float phase = 0;
    for (size_t i = 0; i < level.things.size(); ++i) {
        const Thing& thing = level.things[i];
        // The place in SPAWN_KIND_OF is the machine's kind. A thing that is not in it gives the
        // table's length, which fails the test below.
        const auto kind =
            size_t(std::ranges::find(SPAWN_KIND_OF, thing.kind) - SPAWN_KIND_OF.begin());
        if (kind < MACHINE_KINDS) {
            // The first machine of each kind gets count 0, the next one 1.
            game.machines.push_back(machine_of_thing(game, thing, MachineKind(kind),
                                                     list_has(level.giants, i), counts[kind]++));
            continue;
        }
        if (thing.kind == SpawnKind::none) continue;
        // Noted before the pickup is added, when the size of the list is the place that it will
        // get.
        if (list_has(level.caches, i)) game.respawn_pickups.push_back({game.pickups.size()});
        game.pickups.push_back({
            .pos = thing.pos,
            .phase = phase,
            .life = std::numeric_limits<float>::infinity(),
            .kind = PICKUP_KINDS[size_t(thing.kind) - size_t(SpawnKind::health)],
        });
        phase += PICKUP_PHASE_STEP;
    }
}
