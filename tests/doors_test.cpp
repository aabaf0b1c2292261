/*
 * Tries doors, a trap and lifts on tiny maps drawn as text, where a cell is 64 wide and slashes
 * part the rows. Each test changes the level by hand after the map is read, lets ticks pass and
 * then looks at a door's openness or a lift's t, 0 at one end and 1 at the other. The marine is
 * moved by writing its position.
 */
#include <gtest/gtest.h>

#include "game/hides.h"
#include "levels/levels_parse.h"
#include "small_game.h"

namespace {

void ticks(Game& game, float seconds, const LocalInput& input = {}) {
    // Rounds to the nearest tick, so 1.5 seconds are 90 steps.
    for (int tick = 0; tick < int(seconds * 60 + 0.5f); ++tick) game_step(game, input, {});
}

}  // namespace

TEST(Doors, OpenForWhoIsNearUnlessSomethingHoldsThem) {
    struct Case {
        const char* map;
        Door door;
        uint32_t fuses;
        bool opens;
    };
    const char* const NEAR = "#######/#M+...#/#######";
    const char* const FAR = "#######/#M..+.#/#######";
    // Two fuses leave a locked door shut and three open it, unless it has a gate or is secret. The
    // last two rows open with nobody near.
    const Case cases[] = {
        {NEAR, {},                                0, true },
        {FAR,  {},                                0, false},
        {NEAR, {.locked = true},                  2, false},
        {NEAR, {.locked = true},                  3, true }, // the blast door
        {NEAR, {.locked = true, .gate = 1},       3, false},
        {NEAR, {.locked = true, .secret = true},  3, false},
        {FAR,  {.locked = false, .secret = true}, 0, true }, // found: it stays open
        {FAR,  {.wardens = {9}, .locked = false}, 0, true },
    };
    for (const Case& c : cases) {
        Game game = game_from_map(c.map);
        Door& door = game.level.doors[0];
        door.wardens = c.door.wardens;
        door.locked = c.door.locked;
        door.secret = c.door.secret;
        door.gate = c.door.gate;
        game.fuses = c.fuses;
        ticks(game, 1.5f);
        EXPECT_EQ(door.openness, c.opens ? 1 : 0) << &c - cases;
    }
}

TEST(Doors, ATrapWaitsUntilTheDoorwayIsFree) {
    Game game = game_from_map("#######/#M+.g.#/#######");
    Door& door = game.level.doors[0];
    door.openness = 1;
    door.closet = 4;
    door.rise = true;
    game.level.closets = {
        {.kind = ClosetKind::step, .pos = Vec2{160, 96}, .radius = 40, .number = 4}
    };
    Machine& guard = game.machines[0];
    guard.awake = false;
    game.players[0].pos.x = 160;  // steps into the doorway
    doors_step(game);
    // The marine at x 160 is within the closet's radius of 40, so the trap springs: the door locks
    // and the guard wakes, but for a full second nothing shuts on the marine.
    closets_step(game);
    for (int tick = 0; tick < 60; ++tick) doors_step(game);
    EXPECT_TRUE(door.locked);
    EXPECT_EQ(door.openness, 1);
    EXPECT_TRUE(guard.awake);
    // One cell on, the doorway is free, and 60 ticks are enough to shut it.
    game.players[0].pos.x = 224;
    for (int tick = 0; tick < 60; ++tick) doors_step(game);
    EXPECT_EQ(door.openness, 0);
}

TEST(Lifts, RideWithWhoStandsOnThemAndComeWhenCalled) {
    Game game = game_from_map("#####/#M..#/#...#/#####");
    game.level.lifts = {
        {.cx = 2, .cz = 1, .from = 0, .to = 96},
        {.cx = 2, .cz = 2, .from = 0, .to = 96}
    };
    level_finish(game.level);
    MovingFloor& lift = game.level.lifts[0];
    Player& marine = game.players[0];
    marine.pos.x = 160;
    // Half a second after the marine steps on, the lift still waits; after 3 seconds it is at the
    // top.
    ticks(game, 0.5f);
    EXPECT_EQ(lift.t, 0);
    ticks(game, 2.5f);
    EXPECT_EQ(lift.t, 1);
    EXPECT_NEAR(marine.pos.y, 96 + EYE_HEIGHT, 1) << "it carries the marine";
    ticks(game, 3);
    EXPECT_EQ(lift.t, 1) << "who rides one lift does not call the one beside it";

    marine.pos.x = 96;  // jumps off and stands beside it
    ticks(game, 3);
    EXPECT_EQ(lift.t, 0);

    lifts_and_gates_step(game, 0);
    EXPECT_FALSE(lift.moving) << "it is there already";
}
