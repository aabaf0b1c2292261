/*
 * Checks how bots find a way over a small map, walk it, and give up a goal they can't get to. Each
 * game is the same map with another character in its middle, which either leaves the short way
 * open or forces the long one. A way is a distance field spread from a and then a route read from
 * it for b, and its length tells which way was taken.
 */
#include <gtest/gtest.h>

#include "bot/bot_move.h"
#include "small_level.h"

namespace {

// From a to b the short way leads over the x.
constexpr std::string_view MAP = "#####/#axb#/#...#/#####";

Game game_with(char between) {
    // A copy, so that MAP keeps its x and map_spot can still find the places by their letters.
    std::string map(MAP);
    map[map.find('x')] = between;
    Game game;
    game.level = level_from_map(map);
    return game;
}

std::vector<Vec2> way_found(const Game& game) {
    return bot_route_from_field(bot_distance_field({}, game, map_spot(MAP, 'a')),
                                map_spot(MAP, 'b'));
}

}  // namespace

TEST(BotWays, LeadRoundWhatNobodyWalksOver) {
    // The start isn't counted: straight on is x and b, 2 steps. Round it goes down, twice along
    // and up again, 4 steps, as no corner is cut.
    const std::pair<char, size_t> cases[] = {
        {'.', 2},
        {'1', 2},
        {'+', 2}, // it will open
        {'2', 4},
        {'~', 4},
        {'#', 4},
    };
    for (const auto& [between, steps] : cases)
        EXPECT_EQ(way_found(game_with(between)).size(), steps) << between;

    Game game = game_with('+');
    game.level.doors[0].locked = true;
    EXPECT_EQ(way_found(game).size(), 4) << "a locked door";
    game = game_with('.');
    game.level.props = {
        {.pos = map_spot(MAP, 'x'), .radius = 20, .height = 40}
    };
    EXPECT_EQ(way_found(game).size(), 4) << "a prop";
    // Now the prop stands on the goal itself, so there is no way at all, not even a long one.
    game.level.props.push_back({.pos = map_spot(MAP, 'b'), .radius = 20, .height = 40});
    EXPECT_TRUE(way_found(game).empty()) << "nobody stands in a prop";
}

TEST(BotWays, AreWalkedToTheirEnd) {
    const Game game = game_with('.');
    const Vec2 a = map_spot(MAP, 'a'), b = map_spot(MAP, 'b');
    BotState bot{.route = way_found(game)};
    // Two steps were left, but the bot sees its way clear to b and drops the one between.
    EXPECT_EQ(bot_follow_route(bot, game, a), Vec2(1, 0));
    EXPECT_EQ(bot.route.size(), 1) << "straight to the end";
    // At 19 from the end it counts as there, and no direction is given.
    EXPECT_FALSE(bot_follow_route(bot, game, b - Vec2{19, 0}));
}

TEST(BotWays, AGoalThatIsNeverReachedIsGivenUp) {
    const Game game = game_with('.');
    const Vec2 a = map_spot(MAP, 'a');
    BotState bot{
        .rng = 1, .goal = {.kind = GoalKind::exit, .pos = map_spot(MAP, 'b')}
    };
    // The place handed in below is this one at every tick, so the bot makes no progress however it
    // steers.
    bot.progress_pos = a;
    int asides = 0;
    for (int tick = 0; tick < 5 * 60 && bot.goal.kind == GoalKind::exit; ++tick) {
        BotSteer steer{.move = Vec2(1, 0)};
        bot_unstick_step(bot, game, a, steer);
        asides += steer.move != Vec2(1, 0);
    }
    EXPECT_EQ(bot.goal.kind, GoalKind::none);
    EXPECT_EQ(bot.banned_cells.size(), 1);
    // 0.35 s are 21 ticks. It steps aside twice before it gives up, 42 ticks in all.
    EXPECT_EQ(asides, 2 * 21) << "0.35 s each time";
}
