/*
 * Corrects a BotSteer near liquid, or steers across it on purpose. bot_leap_ashore looks in 16
 * directions for the shortest crossing and sets steer.leaps; bot_stay_dry honours that flag on the
 * ground, so it has to run after the leap has been decided. In the air it corrects a leap too, if
 * the predicted landing would be wet.
 */
#include <algorithm>
#include <cmath>
#include <optional>

#include "base/trig.h"
#include "bot/bot_move.h"
#include "game/player_move.h"
#include "levels/world.h"

namespace {

bool is_wet(const Level& level, Vec2 at) {
    return world_cell_is_wet(level, world_cell_at(at));
}

// Until a marine in the air is back at the height of the ground that it left.
float seconds_to_landing(const Level& level, const Player& marine) {
    const float rise = marine.velocity.y;
    const float height = marine.pos.y - EYE_HEIGHT - level_floor_at(level, marine.safe);
    // Solves height + rise * t - gravity * t * t / 2 = 0 for the later t. With a gravity of 800, a
    // rise of 200 at height 0 gives 400 / 800 = 0.5 seconds. The bound at 0 covers a marine too
    // far below that ground to reach it again.
    const float fall = std::sqrt(std::max(rise * rise + 2 * MARINE_GRAVITY * height, 0.0f));
    return std::max((rise + fall) / MARINE_GRAVITY, 0.3f);
}

// Within so many cells, in the nearest ring that has any.
std::optional<Vec2> nearest_dry_cell(const Level& level, Vec2 at) {
    constexpr int REACH = 4;
    const Cell own = world_cell_at(at);
    // Each ring scans the full square, including the own cell. The inner cells were already found
    // unfit in the round before, so only the new border can yield a result.
    for (int ring = 1; ring <= REACH; ++ring) {
        std::optional<Vec2> nearest;
        for (int z = own.z - ring; z <= own.z + ring; ++z) {
            for (int x = own.x - ring; x <= own.x + ring; ++x) {
                const Cell cell{x, z};
                if (!world_has_cell(level, cell)) continue;
                const size_t index = world_index(level, cell);
                if (level.kind[index] != CellKind::open || level.liquid[index]) continue;
                const Vec2 middle = cell_centre(cell);
                if (!nearest || length(middle - at) < length(*nearest - at)) nearest = middle;
            }
        }
        if (nearest) return nearest;
    }
    return {};
}

// How much liquid lies that way before the next shore; infinite where there is none.
float gap_that_way(const Level& level, Vec2 at, Vec2 way) {
    constexpr float STEP = 16, FARTHEST = 400;
    float wet = 0;
    for (float far = STEP; far < FARTHEST; far += STEP) {
        const Vec2 point = at + way * far;
        // A wall before the far shore ends the search with no gap found.
        if (!world_cell_is_open(level, world_cell_at(point))) break;
        if (is_wet(level, point))
            wet += STEP;
        else if (wet > 0)
            return wet;
    }
    return INFINITY;
}

}  // namespace

void bot_leap_ashore(const Level& level, const Player& marine, BotSteer& steer) {
    constexpr float LONGEST_LEAP = 190;
    const Vec2 at = ground(marine.pos);
    steer.leaps = true;
    // In the air the run-up direction is kept, since a new search from above the liquid could turn
    // the marine back.
    if (!marine.on_ground) {
        steer.move = way_to({}, ground(marine.velocity));
        return;
    }
    float narrowest = LONGEST_LEAP;
    for (int i = 0; i < 16; ++i) {
        const Vec2 way = heading_direction(TAU * float(i) / 16);
        const float gap = gap_that_way(level, at, way);
        // Starting from 190, this ignores wider gaps. If no gap is narrower, steer.move stays as
        // the caller left it.
        if (gap >= narrowest) continue;
        narrowest = gap;
        steer.move = way;
    }
    steer.aim = marine.pos + at_height(steer.move * 200, 0);
    // Presses the button only at the brink, when the point 24 units ahead is wet, so the run-up
    // uses the ground there is.
    steer.second_button = is_wet(level, at + steer.move * 24);
}

void bot_stay_dry(const Level& level, const Player& marine, BotSteer& steer) {
    const Vec2 at = ground(marine.pos), velocity = ground(marine.velocity);
    if (!marine.on_ground) {
        const Vec2 landing = at + velocity * seconds_to_landing(level, marine);
        const bool gets_wet = is_wet(level, at) || is_wet(level, landing);
        const auto dry = gets_wet ? nearest_dry_cell(level, landing) : std::nullopt;
        if (dry) {
            // Steers from the predicted landing, not from the present place, as that is the point
            // that has to shift.
            steer.move = way_to(landing, *dry);
            steer.second_button = false;
            return;
        }
    }
    if (steer.leaps) return;
    // Nearest moment first. The 14 units of wanted move count even at a standstill: at 300 units a
    // second, 0.16 seconds look 48 + 14 = 62 ahead.
    for (const float seconds : {0.08f, 0.16f, 0.26f}) {
        const Vec2 ahead = at + velocity * seconds + steer.move * 14;
        if (!is_wet(level, ahead)) continue;
        const Vec2 away = at - cell_centre(world_cell_at(ahead));
        // Leaves along the one axis on which the wet cell is farther off: an offset of (-30, 10)
        // from its middle gives a move of (-1, 0).
        const bool along_x = std::abs(away.x) > std::abs(away.z);
        steer.move = along_x ? Vec2{std::copysign(1.0f, away.x), 0.0f}
                             : Vec2{0.0f, std::copysign(1.0f, away.z)};
        steer.second_button = false;
        return;
    }
}
