/*
 * Triggers single blows, beams and births directly and compares the health that each marine loses
 * with exact numbers. melee puts a machine where the map's marine stood and spreads copies of that
 * marine around it. The tests then call the attack event themselves, without waiting for a windup,
 * and wound reads the result. Only the births also need machines_update between the events.
 */
#include <gtest/gtest.h>

#include <vector>

#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "small_game.h"

namespace {

constexpr const char* HALL =
    "################/#..............#/#..............#/#..............#/#.......M......#/"
    "#..............#/#..............#/#..............#/################";

// A machine in the middle that looks along x, and marines around it.
Game melee(MachineKind kind, uint8_t form, uint8_t attack, const std::vector<Vec3>& marines) {
    Game game = game_from_map(HALL);
    // This has to be a copy, because the list is cleared next and the marine still serves as the
    // pattern for all the others.
    const Player first = game.players[0];
    game.players.clear();
    for (const Vec3 offset : marines) {
        Player marine = first;
        marine.id = uint8_t(game.players.size());
        marine.pos.x += offset.x;
        marine.pos.y += offset.y;
        marine.pos.z += offset.z;
        game.players.push_back(marine);
    }
    // The machine takes the first marine's place, so every offset is measured from the machine and
    // a positive x is straight ahead.
    game.machines.push_back(machine_new(kind, ground(first.pos), game));
    game.machines[0].id = 1;
    game.machines[0].form = form;
    game.machines[0].closed = false;
    game.machines[0].attack.index = attack;
    return game;
}

int wound(const Game& game, size_t marine) {
    // Relies on marines that start with a health of 100.
    return 100 - game.players[marine].health;
}

}  // namespace

TEST(MachineBlows, StrikeWhoIsInTheirWay) {
    using enum MachineKind;
    struct Case {
        MachineKind kind;
        uint8_t attack;
        Vec3 marine;  // ahead, up, aside
        int wound;
    };
    // Neighbouring rows enclose the reach: a grey hits at 60 but not at 70 ahead, and at 20 but
    // not at 30 behind. The thrust of arsenal is long but narrow, since it hits at 400 straight
    // ahead and misses at 300 when the marine is 30 aside.
    const Case cases[] = {
        {grey,    0, {60, 0, 0},   9 },
        {grey,    0, {70, 0, 0},   0 },
        {grey,    0, {-20, 0, 0},  9 }, // right behind it
        {grey,    0, {-30, 0, 0},  0 },
        {grey,    0, {40, 60, 0},  0 }, // above its head
        {brute,   1, {-160, 0, 0}, 16}, // slams all around
        {brute,   1, {60, 40, 0},  0 }, // jumps over the wave
        {brute,   1, {10, 80, 0},  16}, // stands on it
        {arsenal, 1, {400, 0, 0},  32}, // thrusts
        {arsenal, 1, {300, 0, 30}, 0 },
    };
    for (const auto& [kind, attack, marine, expected] : cases) {
        Game game = melee(kind, 0, attack, {marine});
        machine_attack_event(game, 0, 0, 0);
        EXPECT_EQ(wound(game, 0), expected)
            << stats_of(kind).id << " " << marine.x << " " << marine.y << " " << marine.z;
    }
}

TEST(MachineBlows, DoNotPassAShutDoor) {
    for (const bool is_open : {false, true}) {
        Game game = game_from_map("#####/#M+g#/#####");
        const float door = cell_centre(game.level.doors.at(0).cells[0]).x;
        // The bool becomes 0 for shut or 1 for fully open.
        game.level.doors[0].openness = is_open;
        // 28 on each side makes 56 between them, within the 60 that a grey reaches, so only the
        // door can spare the marine.
        game.players[0].pos.x = door - 28;
        game.machines[0].pos.x = door + 28;
        game.machines[0].yaw = PI;
        machine_attack_event(game, 0, 0, 0);
        EXPECT_EQ(wound(game, 0), is_open ? 9 : 0);
    }
}

TEST(MachineBlows, LightningJumpsFromMarineToMarine) {
    const std::vector<Vec3> marines = {
        {100,  0, 0  },
        {200,  0, 0  },
        {200,  0, 200},
        {-100, 0, 200},
        {100,  0, 90 },
    };
    Game game = melee(MachineKind::warrior, 6, 0, marines);
    machine_attack_event(game, 0, 0, 0);
    // The first marine takes 20. From there marine 4 is 90 away and marine 1 is 100, so marine 4
    // takes 15. Next comes marine 1, about 135 away against 149 for marine 2, with 11, then marine
    // 2 with 8. Marine 3 is left over.
    const int wounds[] = {20, 11, 8, 0, 15};  // the nearest is next, and four are enough
    for (size_t i = 0; i < std::size(wounds); ++i) EXPECT_EQ(wound(game, i), wounds[i]) << i;
}

TEST(MachineBlows, BeamsWarnBeforeTheyBurn) {
    // Just below full strength the beam is drawn but does no harm; at exactly 1 it burns.
    const std::pair<float, int> cases[] = {
        {0.99f, 0 },
        {1.0f,  15},
    };
    for (const auto& [strength, expected] : cases) {
        Game game = melee(MachineKind::siege, 0, 1,
                          {
                              {300, 0, 15},
                              {300, 0, 60}
        });
        // Over 300 units this tilt shifts the beam's height by about 39.
        game.machines[0].pitch = -0.13f;
        run_machine_request(game, {
                                      .event = {.kind = StepEventKind::glow, .a = strength}
        });
        EXPECT_EQ(game.beams.size(), 1);
        EXPECT_EQ(wound(game, 0), expected);
        EXPECT_EQ(wound(game, 1), 0);
    }
}

TEST(MachineBlows, ABroodmotherBearsUpToFourChildren) {
    Game game = melee(MachineKind::boss_broodmother, 0, 1,
                      {
                          {300, 0, 0}
    });
    // Two events in each of three rounds ask for more children than the limit allows, so the later
    // ones must add nothing.
    for (int brood = 0; brood < 3; ++brood) {
        machine_attack_event(game, 0, 0, 0);
        machine_attack_event(game, 0, 0, 1);
        machines_update(game);
    }
    // The mother counts as well. The test stops here on a wrong size, because the loop below
    // indexes up to 4.
    ASSERT_EQ(game.machines.size(), 5);
    for (size_t i = 1; i < 5; ++i) {
        EXPECT_EQ(game.machines[i].kind, MachineKind::stalker);
        EXPECT_TRUE(game.machines[i].awake);
        EXPECT_EQ(game.machines[i].parent_id, 1);
    }
}
