/*
 * Puts a new stalker into the game beside a mother machine. The limits are checked first, then a
 * dry spot that fits is looked for, and only then is the child built, linked to the mother by id
 * and added to the list. A refusal at any of these points leaves the game unchanged.
 */
#include <algorithm>

#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "game/combat.h"
#include "game/parts.h"
#include "levels/world.h"

namespace {

constexpr size_t MACHINE_LIMIT = 60;
constexpr int CHILDREN_LIMIT = 4;

// Toward a free spot beside the mother, rather ahead of her than behind.
std::optional<float> birth_angle(const Game& game, const Machine& mother, float distance,
                                 float side) {
    // The first turn that fits wins; the sign of `side` mirrors them all.
    for (const float turn : {0.5f, 1.1f, 1.8f, 2.6f}) {
        const float angle = mother.yaw + side * turn;
        const Vec2 spot = ground(mother) + heading_direction(angle) * distance;
        if (world_circle_fits(game.level, spot.x, spot.z, 11, mother.y, false) &&
            !world_cell_is_wet(game.level, world_cell_at(spot.x, spot.z)))
            return angle;
    }
    return {};
}

}  // namespace

void machine_spawn_brood_child(Game& game, size_t parent, size_t target, float side) {
    const Machine& mother = game.machines[parent];
    if (game.machines.size() >= MACHINE_LIMIT) return;
    // The count is only read here; this function does not raise it.
    if (mother.attack.brood_count >= CHILDREN_LIMIT) return;
    const float distance = machine_radius(mother) + 18;
    const auto angle = birth_angle(game, mother, distance, side);
    if (!angle) return;

    const Vec2 spot = ground(mother) + heading_direction(*angle) * distance;
    Machine child = machine_new(MachineKind::stalker, spot.x, spot.z, game);
    machine_set_strength(child, MachineRank::common, false, game.cycle);
    machine_alert_toward(child, game.players[target].x, game.players[target].z);
    child.yaw = child.move_yaw = *angle;
    child.parent_id = mother.id;
    particles_burst(game, {spot.x, child.y + 20, spot.z}, 8, 0x5A6648, 90, 3);
    // May move the whole list in memory, so `mother` must not be read after this.
    game.machines.push_back(std::move(child));
    game.machines_spawned += 1;
    machines_give_ids(game);
}
