/*
 * Puts a marine at chosen places around a straight serpent body, calls the collision once and
 * compares position and blocking. The serpent has one segment of 600 along z at x = 200, so the
 * marine at z = 32 is far from both ends and only x and the height of the feet matter.
 */
#include <gtest/gtest.h>

#include <memory>

#include "game/hazards.h"
#include "small_game.h"

namespace {

constexpr float RADIUS = 58;  // of a plain segment

// A marine, and a serpent that lies along z in its way, its middle at the height of the floor.
Game game_with_serpent(std::string_view map) {
    Game game = game_from_map(map);
    Machine& serpent = game.machines.emplace_back();
    serpent.kind = MachineKind::serpent;
    serpent.body = std::make_unique<ChainBody>();
    serpent.body->kind = MachineKind::serpent;
    serpent.body->segment_kinds = {SegmentKind::plain};
    serpent.body->spine.joints = {
        Vec3{200, 0, -300},
        Vec3{200, 0, 300 }
    };
    return game;
}

}  // namespace

TEST(Serpents, CarryMarinesOrKeepThemOut) {
    struct Case {
        const char* map;
        float x;
        float feet;
        float death_time;  // below 0 it lives
        bool blocked;
        float x_after;
        float feet_after;
    };
    // Feet at 40 over the middle are lifted to 0.85 * 58 = 49.3. From the side, the marine is
    // moved until its edge is 0.92 * 58 = 53.36 from the middle.
    const float top = 0.85f * RADIUS;
    const float beside = 200 - 0.92f * RADIUS - MARINE_RADIUS;
    // In the third row the wall fills x from 128 to 192, so there is no room to give way: the
    // marine stays and is told it is blocked. The last two rows bracket the moment when a dead
    // body stops being solid, between 2.7 and 2.9 seconds.
    for (const Case& c : {
             Case{"M......", 200, 40, -1,   false, 200,    top},
             Case{"M......", 160, 0,  -1,   false, beside, 0  },
             Case{"M.#....", 160, 0,  -1,   true,  160,    0  },
             Case{"M......", 100, 0,  -1,   false, 100,    0  },
             Case{"M......", 160, 0,  2.7f, false, beside, 0  },
             Case{"M......", 160, 0,  2.9f, false, 160,    0  },
    }) {
        Game game = game_with_serpent(c.map);
        Machine& serpent = game.machines[0];
        serpent.alive = c.death_time < 0;
        serpent.death_time = c.death_time;
        Player& marine = game.players[0];
        marine.pos = {c.x, c.feet + EYE_HEIGHT, 32};
        EXPECT_EQ(player_collide_serpent_bodies(game, 0).blocked, c.blocked);
        EXPECT_NEAR(marine.pos.x, c.x_after, 0.01f);
        EXPECT_NEAR(marine.pos.y - EYE_HEIGHT, c.feet_after, 0.01f);
    }
}
