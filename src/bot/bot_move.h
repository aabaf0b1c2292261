#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "bot/bot.h"

// How a marine finds its way over the cells of a sector.

// The cheapest ways from one place to all others. A cell of free ground costs 1.
struct DistanceField {
    std::vector<float> dist{};      // infinite where no way leads
    std::vector<int32_t> parent{};  // the cell before it, -1 none
    size_t width = 0;
};
DistanceField bot_distance_field(std::span<const CellNote> avoid, const Game& game, Vec2 from);

// Infinite outside of the grid too.
float bot_field_distance(const DistanceField& field, Vec2 to);

// The point, or the nearest of four beside it: machines and vaults stand where nobody walks.
Vec2 bot_reachable_near(const DistanceField& field, Vec2 to);

// The cells from the start, which is left out, to the point. Empty: no way, or there already.
std::vector<Vec2> bot_route_from_field(const DistanceField& field, Vec2 to);

// The direction to the next point of the route. Forgets what lies behind, and cuts corners where a
// straight way is free. None at the end.
std::optional<Vec2> bot_follow_route(BotState& bot, const Game& game, Vec2 at);

// The same toward something that moves: finds a new way twice a second.
std::optional<Vec2> bot_chase_replan(BotState& bot, const Game& game, Vec2 at, Vec2 chased);

// Can a marine walk straight from `a` to `b`, without a jump, a deep drop or wet feet?
bool path_segment_walkable(const Level& level, Vec2 a, Vec2 b);

// The wanted way if the next steps on it are free, else none. At most 1 long.
Vec2 bot_steer_probe(const Level& level, const Player& marine, Vec2 wanted);

// Notices that the marine does not get on: it waits for a door, steps aside, tries another way or
// gives up its goal.
void bot_unstick_step(BotState& bot, const Game& game, Vec2 at, BotSteer& steer);

// Runs and jumps to a shore across liquid, if one is near enough.
void bot_leap_ashore(const Level& level, const Player& marine, BotSteer& steer);

// Turns away from liquid ahead; in the air, toward the nearest dry place.
void bot_stay_dry(const Level& level, const Player& marine, BotSteer& steer);
