#include "hud/hud_status.h"

#include <gtest/gtest.h>

#include "small_game.h"

TEST(HudStatus, TellsWhatTheSectorAsksFor) {
    Game game = game_from_map("M..");
    game.level.index = 3;
    EXPECT_EQ(objective_progress_lines(game), std::vector<std::string>{"SECTOR 3"});

    game.level.things.push_back({.kind = SpawnKind::fuse});
    game.level.fuse_word = "TRANSPONDER";
    game.fuses = 5;
    game.level.props.resize(2);
    game.level.props[0].standing = false;
    game.level.breakers = {
        {0, 1},
        {1, 1}
    };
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
    EXPECT_NEAR(hud_hit_marker_strength(game), 0.5f, 1e-5f);
}
