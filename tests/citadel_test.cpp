/*
 * Plays the parts of a guarded hall on maps of a single row: an eye that looks for marines, a hall
 * that locks its doors for a fight, gates held by wardens, and crossings that come down when props
 * break. game_with_eye builds the hall and citadel_step runs eyes, sections and seals together, as
 * the game clock goes on. The tests stop at chosen times just before and after a change, so they
 * pin the timing as well as the result.
 */
#include <gtest/gtest.h>

#include "game/gaze.h"
#include "game/hazards.h"
#include "game/wardens.h"
#include "small_game.h"

namespace {

// An eye over the last cell looks at the first one. The hall around it is section 1, with a door.
Game game_with_eye(std::string_view map) {
    Game game = game_from_map(map);
    Level& level = game.level;
    const int last = int(level.width) - 1;
    Eye& eye = level.eyes.emplace_back();
    // On a map of 7 cells the eye is 6 * 64 = 384 from the first cell. At a pitch of 0.2 its line
    // has come down from 120 to about 42 there.
    eye.pos = at_height(cell_centre({last, 0}), 120);
    eye.yaw = eye.aim_yaw = PI;
    eye.period = 8;
    eye.pitch = eye.aim_pitch = 0.2f;
    eye.cone = 0.3f;
    eye.range = 900;
    // Sections count from 1: this means sections[0], and so does the seal of each door below.
    eye.section = 1;
    Section& hall = level.sections.emplace_back();
    hall.halls.push_back({.x1 = last});
    // Two machines that aren't in the game yet. The hall brings them in once its fight has begun.
    for (const int x : {2, 3}) {
        WaveMachine& machine = hall.wave.emplace_back();
        machine.pos = cell_centre({x, 0});
        machine.kind = MachineKind::grey;
    }
    for (Door& door : level.doors) door.seal = 1;
    return game;
}

void citadel_step(Game& game, float seconds) {
    for (int tick = 0; tick < int(seconds * 60); ++tick) {
        game.clock += TICK;
        // Cleared before each tick, so that the list holds the beams of one tick and not of the
        // whole run.
        game.beams.clear();
        eyes_step(game);
        sections_step(game);
        seals_step(game);
    }
}

}  // namespace

TEST(Citadel, AnEyeBurnsWhoStaysInItsLight) {
    struct Case {
        const char* map;
        float seconds;
        EyeState state;
        bool hurts;
    };
    // One eye at four moments: it has found the marine by 1.1 s, charges by 2.6 s and burns by 3.7
    // s. Health is lost in the last of them, not before. With a wall between, it still sweeps at
    // 3.7 s.
    for (const auto& [map, seconds, state, hurts] : {
             Case{"M......", 0.9f, EyeState::sweep,  false},
             Case{"M......", 1.1f, EyeState::track,  false},
             Case{"M......", 2.6f, EyeState::charge, false},
             Case{"M......", 3.7f, EyeState::fire,   true },
             Case{"M..#...", 3.7f, EyeState::sweep,  false},
    }) {
        Game game = game_with_eye(map);
        citadel_step(game, seconds);
        EXPECT_EQ(game.level.eyes[0].state, state) << map << seconds;
        EXPECT_EQ(game.players[0].health < 100, hurts) << map << seconds;
    }
}

TEST(Citadel, AnEyeThatIsShotStaysShutForAWhile) {
    Game game = game_with_eye("M......");
    const Eye& eye = game.level.eyes[0];
    // Long enough for the eye to have left its sweep, so the hit has to break off what it was
    // doing.
    citadel_step(game, 2);
    eye_take_hit(game, 0, 12, eye.pos);
    // Shut at 19.9 s and sweeping again 0.2 s later, so it stays shut for about 20 s. It then has
    // its 12 hp back.
    citadel_step(game, 19.9f);
    EXPECT_EQ(eye.state, EyeState::closed);
    citadel_step(game, 0.2f);
    EXPECT_EQ(eye.state, EyeState::sweep);
    EXPECT_EQ(eye.hp, 12);
}

TEST(Citadel, AHallShutsUntilItsMachinesHaveFallen) {
    Game game = game_with_eye("M.....+");
    // These refer into the game's vectors, which must not grow while they are in use.
    const Door& door = game.level.doors[0];
    const Section& hall = game.level.sections[0];
    // The doors lock first. The machines come later, between 1.1 and 2.3 s.
    citadel_step(game, 1.1f);
    EXPECT_TRUE(door.locked);
    citadel_step(game, 1.2f);
    ASSERT_EQ(game.machines.size(), 2u);
    EXPECT_TRUE(game.machines[0].awake);

    // With nobody alive in it the hall lets go of its door, though its machines still stand. It
    // locks again as soon as the marine is back.
    game.players[0].alive = false;
    citadel_step(game, 0.1f);
    EXPECT_FALSE(door.locked) << "nobody fights in it";
    game.players[0].alive = true;
    // The door is checked before each machine falls, so it is still locked with one left. The
    // steps in here must not add machines, as that could move the list under the loop.
    for (Machine& machine : game.machines) {
        citadel_step(game, 0.1f);
        EXPECT_TRUE(door.locked);
        machine.alive = false;
    }
    citadel_step(game, 0.1f);
    EXPECT_FALSE(door.locked);
    EXPECT_EQ(hall.state, SectionState::cleared);
}

TEST(Citadel, GatesOpenOnceTheLastOfTheirWardensIsDown) {
    Game game = game_from_map("M.bg.+..+");
    std::vector<Door>& doors = game.level.doors;
    for (Door& door : doors) door.locked = true;
    // Wardens 1 and 2 are the machines b and g. The second door waits for g and for the first
    // titan, so g counts for both doors.
    doors[0].wardens = {1, 2};
    doors[1].wardens = {2, FIRST_TITAN_WARDEN};
    game.titan.list.resize(1);
    game.titan.list[0].alive = true;
    // Steps first, so that each look at the doors takes in what has fallen since the last one.
    const auto locked = [&] {
        wardens_step(game);
        return std::pair(doors[0].locked, doors[1].locked);
    };
    game.machines[0].alive = false;
    EXPECT_EQ(locked(), std::pair(true, true));
    game.machines[1].alive = false;
    EXPECT_EQ(locked(), std::pair(false, true));
    // The text tells of the door that opened and of the one warden the other still waits for.
    EXPECT_EQ(game.hud.text, "WARDEN DOWN, GATE OPEN - ONE LEFT: SHIP");
    game.titan.list[0].alive = false;
    EXPECT_EQ(locked(), std::pair(false, false));
}

TEST(Crossings, ComeDownWhenTheirPropsAreShot) {
    struct Case {
        CellSetKind kind;
        size_t broken;  // of two props
        float seconds;
        size_t floors;  // of three cells
    };
    // A bridge and a slab need both props broken, rubble needs one. A bridge comes down cell by
    // cell, 1 by 1.2 s and 3 by 1.6 s, while a slab falls at once between 1 and 1.1 s.
    for (const auto& [kind, broken, seconds, floors] : {
             Case{CellSetKind::bridge, 1, 9,    0},
             Case{CellSetKind::bridge, 2, 1.2f, 1},
             Case{CellSetKind::bridge, 2, 1.6f, 3},
             Case{CellSetKind::slab,   1, 9,    0},
             Case{CellSetKind::slab,   2, 1,    0},
             Case{CellSetKind::slab,   2, 1.1f, 3},
             Case{CellSetKind::rubble, 0, 9,    0},
             Case{CellSetKind::rubble, 1, 0.1f, 3},
    }) {
        Game game = game_from_map("MBB~~~.");
        CellSet& set = game.level.cell_sets.emplace_back();
        for (const int x : {3, 4, 5}) set.cells.push_back({x, 0});
        set.kind = kind;
        for (const size_t prop : {0, 1}) {
            // Ties each prop to cell set 1, the first, as sets count from 1 too.
            game.level.bridge_switches.push_back({prop, 1});
            game.level.props[prop].standing = prop >= broken;
        }
        size_t blasts = 0;
        for (int tick = 0; tick < int(seconds * 60) + 1; ++tick) {
            cell_sets_step(game);
            // The events are taken out at each tick, so none is counted twice.
            blasts += std::exchange(game.events, {}).size();
        }
        size_t dry = 0;
        for (const Cell cell : set.cells)
            dry += !world_cell_is_wet(game.level, cell) && world_floor_at(game.level, cell) == 0;
        EXPECT_EQ(dry, floors) << int(kind) << " " << seconds;
        // The comparison gives 1 or 0: one blast when a slab or rubble has come down, none for a
        // bridge or when nothing fell.
        EXPECT_EQ(blasts, floors > 0 && kind != CellSetKind::bridge);
    }
}
