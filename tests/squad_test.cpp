/*
 * Plays small scenes on maps drawn as text, with a slash between rows, and checks how machines
 * share out shooting, rushing, flanking and hiding. A test builds a Game with game_from_map, sets
 * the fields that matter by hand and runs one kind of step: a squad or tactic step, the update of
 * the machines or the full game_step. The result is then read off the machines. Indices such as
 * machines[1] rely on the machines lying in the order in which the map names them.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "base/numbers.h"
#include "duties.h"
#include "enemies/squad.h"
#include "enemies/squad_roles.h"
#include "enemies/tactics.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "small_game.h"

namespace {

void machines_run(Game& game, int ticks, auto each) {
    for (int tick = 0; tick < ticks; ++tick) {
        machines_update(game);
        each();
    }
}

// A machine in its windup counts too, so the limit covers those about to fire.
bool is_shooting(const Machine& machine) {
    return machine.state == MachineState::windup || machine.state == MachineState::attack;
}

}  // namespace

TEST(Squad, OnlyAFewShootAtATime) {
    struct Case {
        uint32_t sector;
        size_t marines;
        long most;
    };
    // The limit grows with the sector and with the number of marines. The map holds nine machines,
    // more than any limit here, so it is the squad that holds them back.
    for (const auto& [sector, marines, most] : {
             Case{0, 1, 2},
             {4, 1, 5},
             {0, 3, 4}
    }) {
        Game game = game_from_map(
            "############/#w........w#/#..........#/#w........w#/#.....M....#/#w........w#/"
            "#..........#/#w...w....w#/############");
        game.level.index = sector;
        // The added marines are copies of the first one and stand in the same place.
        game.players.resize(marines, game.players[0]);
        for (Player& marine : game.players) marine.no_harm = true;
        long highest = 0;
        machines_run(game, 60 * 30, [&] {
            highest = std::max(highest, long(std::ranges::count_if(game.machines, is_shooting)));
        });
        // Equal, not at most: within the 1800 ticks the squad also has to use its limit to the
        // full.
        EXPECT_EQ(highest, most) << sector << " " << marines;
    }
}

TEST(Squad, SomeRushWhileOthersComeFromBehind) {
    Game game = game_from_map("##########/#g......g#/#.......g#/#...M...g#/#.......g#/##########");
    for (Machine& grey : game.machines) grey.in_view = true;
    game.squad.machines_tick = 5;
    for (Machine& grey : game.machines) grey.sight.time = 1;
    // A single update has to hand out both the roles and the angles, as they are read right after
    // it.
    machines_update(game);
    std::vector<float> ways;
    for (const Machine& grey : game.machines)
        if (!grey.tactic.rush_role) ways.push_back(grey.tactic.flank_angle);
    // Two of the five greys rush, and the other three get a way round.
    ASSERT_EQ(ways.size(), 3);
    // The first comes from straight behind, the next ones 0.9 to either side. Only the wrapped
    // difference can be compared, since the same direction may be stored a full turn away: PI +
    // 0.9 as about -2.24, which less PI is -5.38 and wraps to 0.9.
    EXPECT_NEAR(angle_wrap(ways[0] - PI), 0, 0.001f);
    EXPECT_NEAR(angle_wrap(ways[1] - PI), 0.9f, 0.001f);
    EXPECT_NEAR(angle_wrap(ways[2] - PI), -0.9f, 0.001f);
}

TEST(Squad, SleepersWakeWhenSomebodyNearCallsOut) {
    struct Case {
        const char* map;  // the first machine calls
        bool wakes;
    };
    const Case cases[] = {
        {"##########/#w...g...#/##########", true },
        {"##########/#w...#g..#/##########", false},
        {"##########/#w#g.....#/##########", true }, // near enough to be heard through walls
        {"##########/#w.......g/##########", false},
    };
    for (const auto& [map, wakes] : cases) {
        Game game = game_from_map(map);
        Machine& sleeper = game.machines[1];
        sleeper.awake = false;
        // A place no machine stands on. The sleeper can have a last_seen afterwards only if the
        // call passed one on.
        game.machines[0].sight.last_seen = Vec2{500, 96};
        squad_post_alert(game, 0, SquadAlertKind::target_spotted);
        // Fifty calls are enough for an alert to be heard or to run out. The list has to be empty
        // even where nobody woke.
        for (int tick = 0; tick < 50; ++tick) squad_hear_alerts(game);
        EXPECT_EQ(sleeper.awake, wakes) << map;
        EXPECT_EQ(sleeper.sight.last_seen.has_value(), wakes) << map;
        EXPECT_TRUE(game.squad.alert_positions.empty());
    }
}

TEST(Squad, WhoWalksUpUnseenIsNotCalledBackToWhereItCameFrom) {
    struct Case {
        float cooldown;
        bool in_view;
        bool is_sent;
    };
    // Only the two together spare the recruit: a cooldown still running and being out of view.
    // With the cooldown over, or once in view, it is sent to a flank point.
    for (const auto& [cooldown, in_view, is_sent] : {
             Case{2, false, false},
             {0, false, true },
             {2, true,  true }
    }) {
        Game game = game_from_map("##########/#w...w.M.#/##########");
        Machine& recruit = game.machines[1];
        recruit.tactic.cooldown = cooldown;
        recruit.in_view = in_view;
        squad_spotter_step(game);
        EXPECT_EQ(recruit.tactic.request == TacticRequest::flank_point, is_sent)
            << cooldown << " " << in_view;
    }
}

TEST(Squad, PlacesHideWhoTakesCoverAndShowTheTargetToWhoShoots) {
    struct Case {
        TacticRequest request;
        TacticMode mode;
        bool hidden;
    };
    const Case cases[] = {
        {TacticRequest::cover,        TacticMode::to_cover, true },
        {TacticRequest::peek_cover,   TacticMode::to_cover, true },
        {TacticRequest::flank_point,  TacticMode::to_point, true },
        {TacticRequest::firing_point, TacticMode::to_point, false},
        {TacticRequest::fall_back,    TacticMode::none,     false}, // nobody to go to
    };
    for (const auto& [request, mode, hidden] : cases) {
        Game game = game_from_map(
            "##############/#............#/#..#......#..#/#............#/#.w..#....M..#/"
            "#.w..........#/#..#......#..#/#............#/##############");
        // The cover is mapped before any place is asked for; game_from_map is not relied on to do
        // it.
        sector_map_cover(game);
        // Without a living companion there is nobody to fall back to, which is what the last case
        // needs.
        game.machines[1].health = 0;  // of no help
        game.squad.machine_targets = {0, 0};
        const Player& marine = game.players[0];
        MachineTactic& tactic = game.machines[0].tactic;
        game.machines[0].sight.last_seen = ground(marine.pos);
        tactic.request = request;
        tactic_request_step(game);
        EXPECT_EQ(int(tactic.mode), int(mode)) << int(request);
        // The request is used up even when no place was found, as in the last case.
        EXPECT_EQ(int(tactic.request), int(TacticRequest::none));
        const auto sees = [&](Vec2 place) {
            // The line runs from the marine at height 45 to the place at height 46, so low
            // obstacles may not block it.
            return world_line_clear(game.level, at_height(marine.pos, 45), at_height(place, 46));
        };
        if (mode == TacticMode::none) continue;
        EXPECT_EQ(sees(tactic.point), !hidden) << int(request);
        // Cover needs two places: one that hides the machine and a spot beside it from which the
        // target is seen.
        EXPECT_TRUE(mode != TacticMode::to_cover || sees(tactic.peek_spot));

        Machine& second = game.machines[1];
        second.sight.last_seen = ground(marine.pos);
        second.tactic.request = request;
        tactic_request_step(game);
        const float apart = length(second.tactic.point - tactic.point);
        // A second machine with the same wish may come away with nothing, and then its point means
        // nothing. If it does get a place, that lies at least 96 from the first.
        EXPECT_TRUE(second.tactic.mode == TacticMode::none || apart >= 96) << "each its own place";
    }
}

TEST(Squad, SixNeverAllDoTheSame) {
    struct Case {
        std::string_view six;
        std::set<Duty> duties;  // within half a minute
    };
    for (const auto& [six, duties] : {
             Case{"wwwwww", {Duty::hides, Duty::peeks, Duty::strikes}                            },
             {"ggggws", {Duty::rushes, Duty::flanks, Duty::hides, Duty::peeks, Duty::strikes}}
    }) {
        std::string map =
            "##############/#..#....#...1#/#..........2.#/#....#...#...#/#.M......3...#/"
            "#........4...#/#....#...#...#/#..........5.#/#..#....#...6#/##############";
        // The digits mark six starting places, the same for both groups. With "ggggws", 1 to 4
        // become g, 5 becomes w and 6 becomes s.
        for (char& letter : map)
            if (letter >= '1' && letter <= '6') letter = six[size_t(letter - '1')];
        Game game = game_from_map(map);
        sector_map_cover(game);
        std::ranges::fill(game.squad.cell_light, 1.0f);
        game.cheat.no_harm = true;
        // The first step goes unchecked; the rule has to hold from the second one on.
        game_step(game, {}, {});
        std::set<Duty> ever;
        for (int tick = 0; tick < 30 * 60; ++tick) {
            game_step(game, {}, {});
            std::set<Duty> now;
            for (const Machine& machine : game.machines) now.insert(duty_of(machine));
            // Stops at the first bad tick, or one mistake could be reported 1800 times.
            ASSERT_GT(now.size(), 1) << six << " " << tick << " " << duties_text(game);
            ever.merge(now);
        }
        // Both sets are sorted, as includes requires. Duties beyond the expected ones do no harm.
        EXPECT_TRUE(std::ranges::includes(ever, duties)) << six;
    }
}
