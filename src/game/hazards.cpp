/*
 * Moves the sandstorm across the sector, finds machines that have sunk into deadly ground, and
 * keeps marines out of the bodies of serpents. The storm runs on one clock, its front, which is
 * negative during the pause and counts up from there. The collision treats a serpent as a chain of
 * thick segments and moves the marine directly, while the search for fallen machines only reports
 * them and changes nothing.
 */
#include "game/hazards.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/random.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/spine.h"
#include "game/game_messages.h"
#include "levels/world.h"

namespace {

constexpr float EIGHTH_TURN = PI / 4;
constexpr float PASSED = 2500;  // how far behind the sector the front ends

// After a pause it comes again, never from the same side.
void storm_turn(Storm& storm) {
    const auto draw = [&] {
        // The low bit is set before each draw, so the state handed on is never zero.
        storm.rng |= 1;
        return random_unit(storm.rng);
    };
    // The pause is a negative front: with draws from 0 to 1 it takes 24 to 36 seconds to reach
    // zero.
    storm.front = -(24 + 12 * draw());
    ++storm.passes;
    const int last = round_to<int>(storm.heading / EIGHTH_TURN) & 7;
    int next = truncate_to<int>(8 * draw());
    // Three eighths on cannot be the same side after wrapping: 6 becomes 9, and 9 & 7 is 1.
    if (next == last) next += 3;
    storm.heading = float(next & 7) * EIGHTH_TURN;
}

Vec3 nearest_on_line(Vec3 from, Vec3 to, Vec3 point) {
    const Vec3 way = to - from;
    // The lower bound keeps two joints in one place from dividing by zero; the result is then
    // `from`.
    const float along = dot(point - from, way) / std::max(dot(way, way), 0.000001f);
    return from + way * clamp(along, 0, 1);
}

// The marine stands on the segment or steps out of it. True if there is no room for that.
bool segment_blocks(const Level& level, Player& marine, Vec3 from, Vec3 to, float radius) {
    constexpr float STEP = 22;
    // Measured from half the eye height below the eyes, the middle of the body.
    const Vec3 point = nearest_on_line(from, to, raised(marine.pos, -EYE_HEIGHT / 2));
    const Vec2 offset = ground(marine.pos - point);
    const float distance = length(offset);
    const float reach = 0.92f * radius + MARINE_RADIUS;
    const float top = point.y + 0.85f * radius;
    const float feet = marine.pos.y - EYE_HEIGHT;
    if (distance >= reach || feet > top || marine.pos.y < point.y - radius) return false;
    // Feet at most STEP below the top, and not on the way up, are set on top. A rising marine is
    // pushed sideways instead, so a jump is not cut short.
    if (feet > top - STEP && marine.velocity.y <= 0) {
        marine.pos.y = top + EYE_HEIGHT;
        marine.velocity.y = 0;
        marine.on_ground = true;
        return false;
    }
    // On the axis itself there is no direction to push in, so +x is taken.
    const Vec2 out = distance > 0.1f ? offset * (1 / distance) : Vec2{1, 0};
    const Vec2 spot = ground(point) + out * reach;
    // The marine is left where it was when the spot does not fit; the caller learns of it as
    // blocked.
    if (!world_circle_fits(level, spot, MARINE_RADIUS, feet, false)) return true;
    marine.pos = at_height(spot, marine.pos.y);
    return false;
}

}  // namespace

std::string_view storm_origin(const Storm& storm) {
    // By the way in which the dust moves: index 0 along -x.
    constexpr auto ORIGINS = std::to_array<std::string_view>(
        {"EAST", "SOUTH-EAST", "SOUTH", "SOUTH-WEST", "WEST", "NORTH-WEST", "NORTH", "NORTH-EAST"});
    // Heading 0 gives PI / (PI / 4) = 4, "WEST"; heading PI gives 8, which the mask folds back to
    // 0, "EAST".
    return ORIGINS[size_t(round_to<int>((storm.heading + PI) / EIGHTH_TURN) & 7)];
}

void sandstorm_step(Game& game) {
    if (!game.level.storm) return;
    Storm& storm = *game.level.storm;
    // Read before the clock moves, so the warning is sent only in the tick in which the front
    // passes zero.
    const bool was_away = storm.front < 0;
    storm.front += TICK;
    if (storm_front_line(storm) > storm.reach + PASSED) storm_turn(storm);
    if (was_away && storm.front >= 0)
        game_post_hud_message(game, EVERYBODY,
                              fmt::format("SANDSTORM FROM THE {}", storm_origin(storm)), 4);
}

std::vector<size_t> machines_fallen(const Game& game) {
    constexpr float SUNK = 30;
    const auto has_fallen = [&](const Machine& machine) {
        if (!machine.alive || machine.state == MachineState::leap) return false;
        const Vec2 place = ground(machine.pos);
        const Liquid liquid = world_liquid_at(game.level, place);
        switch (liquid.kind) {
            case LiquidKind::abyss:
                // In an abyss a machine counts as fallen while it is still up to 900 above the
                // floor; in acid or melt it must be 30 below the surface.
                return machine.pos.y < level_floor_at(game.level, place) + 900;
            case LiquidKind::acid:
            case LiquidKind::melt:
                return machine.pos.y < liquid.surface - SUNK;
            case LiquidKind::chasm:
            case LiquidKind::none:
                return false;
        }
        return false;
    };
    std::vector<size_t> fallen;
    for (size_t i = 0; i < game.machines.size(); ++i)
        if (has_fallen(game.machines[i])) fallen.push_back(i);
    return fallen;
}

BodyContact player_collide_serpent_bodies(Game& game, size_t index) {
    Player& marine = game.players[index];
    BodyContact contact;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& serpent = game.machines[i];
        // A dead serpent goes on blocking until its dying time is over.
        if (!serpent.body || serpent.kind != MachineKind::serpent || machine_is_buried(serpent) ||
            (!serpent.alive && serpent.death_time >= dying_time(serpent.kind)))
            continue;
        const std::vector<Vec3>& joints = serpent.body->spine.joints;
        for (size_t j = 0; j + 1 < joints.size(); ++j) {
            const float radius = segment_radius(serpent.kind, serpent.body->segment_kinds[j]);
            // Each segment works on the position that the one before has left, so the order along
            // the body matters.
            if (segment_blocks(game.level, marine, joints[j], joints[j + 1], radius))
                contact = {.blocked = true, .machine = i};
        }
    }
    return contact;
}
