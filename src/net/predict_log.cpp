/*
 * Prints one line of figures around the own marine, so that a correction can be held against a
 * machine, door or lift close by. It reads the game and changes nothing.
 */
#include "net/predict_log.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "enemies/enemies.h"
#include "game/hides.h"
#include "levels/world.h"

namespace {

// Measured to the machine's edge, so it is negative inside the radius. With no machine alive the
// largest float comes back.
float nearest_machine(const Game& game, Vec2 at) {
    float nearest = std::numeric_limits<float>::max();
    for (const Machine& machine : game.machines)
        if (machine.alive)
            nearest = std::min(nearest, length(ground(machine.pos) - at) - machine_radius(machine));
    return nearest;
}

bool is_in_door(const Level& level, Vec2 at) {
    return std::ranges::any_of(level.doors, [&](const Door& door) {
        return door.openness < 0.99f && std::ranges::any_of(door.cells, [&](Cell cell) {
                   return length(cell_centre(cell) - at) < DOOR_REACH;
               });
    });
}

bool is_at_lift(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    return std::ranges::any_of(level.lifts, [&](const MovingFloor& lift) {
        // The lift's own cell and the eight around it count.
        return std::abs(lift.cx - cell.x) <= 1 && std::abs(lift.cz - cell.z) <= 1;
    });
}

}  // namespace

// The place is that of the marine now, after the replay; speed, ground and health are the host's
// for the confirmed tick.
void predict_log(const Game& game, const SnapMarine& told, float error) {
    const Vec2 at = ground(game.players[game.local_index].pos);
    const Vec3 speed = told.velocity;
    fmt::print(
        "pred: fix {:.1f} units at {:.1f},{:.1f} ground {} speed {:.1f},{:.1f},{:.1f} "
        "nearest machine {:.1f} door {} lift {} health {} inputs {}\n",
        error, at.x, at.z, told.on_ground, speed.x, speed.y, speed.z, nearest_machine(game, at),
        is_in_door(game.level, at), is_at_lift(game.level, at), int16_t(told.health),
        game.predict.inputs.size());
}
