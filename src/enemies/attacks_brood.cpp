/*
 * Puts a new stalker beside its mother and alerts it toward the target. All refusals, for too many
 * machines, too many children or no room, come before anything in the game is changed.
 */
#include <algorithm>

#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "enemies/squad.h"
#include "game/combat.h"
#include "levels/world.h"

namespace {

constexpr size_t MACHINE_LIMIT = 60;
constexpr int CHILDREN_LIMIT = 4;

// Toward a free spot beside the mother, rather ahead of her than behind.
std::optional<float> birth_angle(const Game& game, const Machine& mother, float distance,
                                 float side) {
    // In radians off her front: about 29, 63, 103 and 149 degrees, always on the given side. The
    // first spot that is dry and has room wins.
    for (const float turn : {0.5f, 1.1f, 1.8f, 2.6f}) {
        const float angle = mother.yaw + side * turn;
        const Vec2 spot = ground(mother.pos) + heading_direction(angle) * distance;
        if (world_circle_fits(game.level, spot, 11, mother.pos.y, false) &&
            !world_cell_is_wet(game.level, world_cell_at(spot)))
            return angle;
    }
    return {};
}

}  // namespace

void machine_spawn_brood_child(Game& game, size_t parent, size_t target, float side) {
    const Machine& mother = game.machines[parent];
    if (game.machines.size() >= MACHINE_LIMIT) return;
    if (mother.attack.brood_count >= CHILDREN_LIMIT) return;
    const float distance = machine_radius(mother) + 18;
    const auto angle = birth_angle(game, mother, distance, side);
    if (!angle) return;

    const Vec2 spot = ground(mother.pos) + heading_direction(*angle) * distance;
    Machine child = machine_new(MachineKind::stalker, spot, game);
    machine_set_strength(child, MachineRank::common, false, game.cycle);
    machine_alert_toward(child, ground(game.players[target].pos));
    // Set after the alert, so the child surely starts out facing away from its mother.
    child.yaw = child.move_yaw = *angle;
    child.parent_id = mother.id;
    particles_burst(game, at_height(spot, child.pos.y + 20), 8, 0x5A6648, 90, 3);
    // Growing the list may move the machines, so `mother` must not be used from here on.
    game.machines.push_back(std::move(child));
    game.machines_spawned += 1;
    machines_give_ids(game);
}
