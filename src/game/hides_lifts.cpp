/*
 * Drives lifts between two heights and tells a marine why a door stays shut. lifts_call picks the
 * end a lift goes to and sets moving; lift_travel then brings t, 0 at from and 1 at to, nearer
 * tick by tick. Calls come from lifts_call_step, for marines who stand on a lift or beside it, and
 * from lifts_and_gates_step for the use button. ridden keeps a lift that has carried somebody from
 * setting off again by itself until nobody is on it.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "base/numbers.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "game/hides.h"
#include "game/task.h"
#include "levels/world.h"

namespace {

constexpr float LIFT_SPEED = 0.55f;  // of the whole way a second
constexpr float STAND_TIME = 0.6f;   // before a lift starts
constexpr float RIDING_HEIGHT = 10;  // feet that are nearer to the lift than this ride it

float lift_height(const MovingFloor& lift) {
    return mix(lift.from, lift.to, lift.t);
}

void lift_send(MovingFloor& lift, bool to_top) {
    lift.to_top = to_top;
    lift.moving = true;
}

// To the end that lies nearer to those feet. Whether it had to be called.
bool lift_fetch(MovingFloor& lift, float feet) {
    // With ends at 0 and 100, feet at 80 fetch the lift to the top; feet at exactly 50 fetch it to
    // from.
    const bool to_top = std::abs(feet - lift.to) < std::abs(feet - lift.from);
    const bool is_there = to_top ? lift.t >= 0.999f : lift.t <= 0.001f;
    if (!is_there) lift_send(lift, to_top);
    return !is_there;
}

// The lift under the feet goes to its other end, those around it come.
bool lifts_call(Level& level, Vec3 feet) {
    const Cell cell = world_cell_at(ground(feet));
    bool answered = false;
    for (MovingFloor& lift : level.lifts) {
        const int dx = std::abs(lift.cx - cell.x), dz = std::abs(lift.cz - cell.z);
        // The eight cells around count too, corners included, so one call can move several lifts.
        if (dx > 1 || dz > 1) continue;
        if (dx == 0 && dz == 0 && std::abs(lift_height(lift) - feet.y) < RIDING_HEIGHT) {
            lift.ridden = true;
            // Below half way it goes up, otherwise down. A call in mid-travel can therefore turn
            // it round: on its way up at 0.6, it goes back.
            lift_send(lift, lift.t < 0.5f);
            answered = true;
        } else {
            answered |= lift_fetch(lift, feet.y);
        }
    }
    return answered;
}

std::optional<Vec3> feet_on(const MovingFloor& lift, const std::vector<Vec3>& feet) {
    for (const Vec3& foot : feet) {
        const Cell cell = world_cell_at(ground(foot));
        if (cell == Cell{lift.cx, lift.cz} && std::abs(lift_height(lift) - foot.y) < 12)
            return foot;
    }
    return {};
}

// Somebody beside the lift who cannot just step onto it. Who rides the one next to it calls nobody.
std::optional<Vec3> feet_beside(const Level& level, const MovingFloor& lift,
                                const std::vector<Vec3>& feet) {
    for (const Vec3& foot : feet) {
        const Cell cell = world_cell_at(ground(foot));
        if (world_lift_at(level, cell)) continue;
        const int steps = std::abs(cell.x - lift.cx) + std::abs(cell.z - lift.cz);
        // Just the four cells that share a side count here, and a difference of 16 or less calls
        // nothing.
        if (steps == 1 && std::abs(lift_height(lift) - foot.y) > 16) return foot;
    }
    return {};
}

void lift_call_step(Level& level, MovingFloor& lift, const std::vector<Vec3>& feet) {
    if (const auto rider = feet_on(lift, feet)) {
        // A ride is one trip: without ridden, a lift that has arrived would go back after another
        // 0.6 seconds under the same feet.
        if (lift.moving || lift.ridden) return;
        lift.stand_time += TICK;
        if (lift.stand_time < STAND_TIME) return;
        lift.ridden = true;
        lift.stand_time = 0;
        lifts_call(level, *rider);
        return;
    }
    // Leaving the lift starts the wait afresh, so short visits do not add up.
    lift.ridden = false;
    lift.stand_time = 0;
    if (lift.moving) return;
    if (const auto caller = feet_beside(level, lift, feet)) lifts_call(level, *caller);
}

// Why the door before the marine stays shut; empty without one.
std::string shut_door_text(const Game& game, Vec2 marine) {
    const std::vector<Door>& doors = game.level.doors;
    for (size_t i = 0; i < doors.size(); ++i) {
        if (!doors[i].locked || doors[i].wardens.empty()) continue;
        // Measured from the middle of the door, so half its width is added: four cells give 2 +
        // 1.9 = 3.9 cells.
        const float reach = (float(doors[i].cells.size()) * 0.5f + 1.9f) * CELL_SIZE;
        if (length(marine - door_centre(doors[i])) < reach) return door_sealed_hint_text(game, i);
    }
    for (const Door& door : doors) {
        if (is_blast_door(door) && is_at_door(door, marine)) return fuse_door_text(game);
    }
    for (const Door& door : doors) {
        if (door.gate && door.locked && is_at_door(door, marine))
            return fmt::format("GATE SEALED - SHOOT ITS {} - THE AMBER LIGHT",
                               relay_name(game.level));
    }
    return {};
}

}  // namespace

void lift_travel(MovingFloor& lift) {
    if (!lift.moving) return;
    // to_top becomes 0 or 1, the two ends of t. A whole trip takes 1 / 0.55, about 1.8 seconds.
    const float goal = lift.to_top;
    lift.t = approach(lift.t, goal, LIFT_SPEED * TICK);
    if (std::abs(lift.t - goal) < 0.0001f) lift.moving = false;
}

void lifts_step(Game& game) {
    std::ranges::for_each(game.level.lifts, lift_travel);
}

void lifts_call_step(Game& game) {
    std::vector<Vec3> feet;
    for (const Player& marine : game.players)
        if (marine.alive) feet.push_back(marine_feet(marine));
    for (MovingFloor& lift : game.level.lifts) lift_call_step(game.level, lift, feet);
}

void lifts_and_gates_step(Game& game, size_t index) {
    const Player& marine = game.players[index];
    // Lifts come before doors. A lift next to the marine that already waits at the right end does
    // not answer, so the door can still be explained.
    if (lifts_call(game.level, marine_feet(marine)))
        return game_post_hud_message(game, marine.id, "LIFT CALLED", 1.2f);
    const std::string text = shut_door_text(game, ground(marine.pos));
    if (!text.empty()) game_post_hud_message(game, marine.id, text, 1.8f);
}
