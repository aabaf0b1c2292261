/*
 * Checks what the status display tells a player: the goals of the sector, whether a shot hit, and
 * where damage came from. Small games are set up by hand, with events and props written straight
 * into them, so that the expected text or strength follows from a few numbers. The boss bar has to
 * be stepped before and after the damage, since the hit marker relies on what it noticed.
 */
#include "hud/hud_status.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "game/game_messages.h"
#include "small_game.h"

TEST(HudStatus, TellsWhatTheSectorAsksFor) {
    Game game = game_from_map("M..");
    game.level.index = 3;
    EXPECT_EQ(objective_progress_lines(game), std::vector<std::string>{"SECTOR 3"});

    game.level.things.push_back({.kind = SpawnKind::fuse});
    game.level.fuse_word = "TRANSPONDER";
    // More fuses are held than the sector needs; the line stops at 3/3 instead of telling 5/3.
    game.fuses = 5;
    game.level.props.resize(2);
    game.level.props[0].standing = false;
    // The first number of a breaker is the index of its prop. Prop 0 has fallen and prop 1 stands,
    // hence RELAYS 1/2.
    game.level.breakers = {
        {0, 1},
        {1, 1}
    };
    // Doors with wardens count as halls, and an unlocked one is done. The third door is locked but
    // has no wardens, so it does not make the total 3.
    game.level.doors = {
        {.wardens = {1}, .locked = true},
        {.wardens = {2}             },
        {.locked = true}
    };
    const std::vector<std::string> lines{"TRANSPONDERS 3/3", "RELAYS 1/2", "HALLS 1/2"};
    EXPECT_EQ(objective_progress_lines(game), lines);
}

TEST(HudStatus, TheHitMarkerIsTheMarinesOwnAndFades) {
    Game game = game_from_map("M..");
    game.events = {
        {.age = 0.09f, .source = 0, .kind = EventKind::core_hit  },
        {.age = 0,     .source = 1, .kind = EventKind::core_hit  },
        {.age = 0,     .source = 0, .kind = EventKind::pellet_hit},
    };
    // The two fresh events are a mate's hit and a plain pellet hit. If either counted, the
    // strength would not be the half that belongs to an age of 0.09.
    EXPECT_NEAR(hud_hit_marker_strength(game), 0.5f, 1e-5f);
}

// Bosses lose little by a single shot, so that the bar alone does not tell it.
TEST(HudStatus, TheHitMarkerTellsThatAShotHurtTheBoss) {
    const struct {
        const char* what;
        int damage;
        Vec2 aside;  // of the shot, from the boss
        uint8_t shooter;
        bool is_marked;
    } cases[] = {
        {"hurts",            10, {20, 0},  0, true },
        {"does nothing",     0,  {20, 0},  0, false},
        {"strikes the wall", 10, {200, 0}, 0, false},
        {"is a mate's",      10, {20, 0},  1, false},
    };
    for (const auto& [what, damage, aside, shooter, is_marked] : cases) {
        Game game = game_from_map("M...g...");
        Machine& boss = game.machines[0];
        boss.kind = MachineKind::boss_overlord;
        // This first step records the full health, so that the second one can see a loss.
        boss_bar_step(game, TICK);
        boss.health -= damage;
        game.events = {
            {.pos = boss.pos + at_height(aside, 50),
             .source = shooter,
             .kind = EventKind::pellet_hit}
        };
        boss_bar_step(game, TICK);
        EXPECT_EQ(hud_hit_marker_strength(game) > 0, is_marked) << what;
    }
}

TEST(HudStatus, NamesOfAttackersInOneDirectionStandApart) {
    const Game game = game_from_map("M..");
    const auto dots = [&](const std::vector<HitMark>& hits) {
        Canvas page = canvas_new(320, 200);
        hud_draw_hurt_arrows(page, game.players[0], hits, 0);
        return std::ranges::count(page.pixels, 0xFF8070u);
    };
    for (const Vec2 way : {
             Vec2{300,  0   },
             Vec2{-300, 0   },
             Vec2{0,    300 },
             Vec2{0,    -300}
    }) {
        // The turret stands 20 units further along both axes, which turns it by only about four
        // degrees from the warrior as the marine sees them.
        const Vec2 at = ground(game.players[0].pos) + way;
        const HitMark warrior{
            at, 0, "WARRIOR"
        },
            turret{at + Vec2{20, 20}, 0, "TURRET"};
        // Without this the sum below could hold with no name drawn at all.
        EXPECT_GT(dots({turret}), 0);
        // Names lying over each other would share pixels and lower the count. The second warrior
        // must add none, as its name is already there.
        EXPECT_EQ(dots({warrior, turret, warrior}), dots({warrior}) + dots({turret}));
    }
}
