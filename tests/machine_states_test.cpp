/*
 * Steps a single machine through noticing, its states and their ends, and checks what the whole
 * group shares: boss health, targets and ids. machine_make turns the map's machine into the wanted
 * kind, and a test then sets the fields that the situation needs before any time passes. Tests of
 * one machine call machine_step with a target and whether it is seen; those about several marines
 * use machines_update, which finds these out itself.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "small_game.h"

namespace {

constexpr const char* HALL =
    "###############/#.............#/#..g..M.......#/#.............#/###############";

// The only machine of the hall, as one of that kind.
Machine& machine_make(Game& game, MachineKind kind) {
    Machine& machine = game.machines[0];
    machine = machine_new(kind, ground(machine.pos), game);
    machine.id = 1;
    return machine;
}

}  // namespace

TEST(MachineStates, NoticeWhatIsNearAndBeforeTheirEyesFirst) {
    struct Case {
        float distance;
        float yaw;
        int ticks;  // 0 never
    };
    // At 760 the target is out of range for good, one unit beyond the last success. Turned away by
    // 2 radians, the machine needs about 1.8 times as long: 9 ticks in place of 5, and 85 in place
    // of 47.
    const Case cases[] = {
        {38,  0, 5 },
        {759, 0, 47},
        {760, 0, 0 },
        {38,  2, 9 },
        {759, 2, 85},
    };
    for (const auto& [distance, yaw, ticks] : cases) {
        Game game = game_from_map(HALL);
        Machine& grey = machine_make(game, MachineKind::grey);
        grey.pos.x = 80;
        const Vec3 target{grey.pos.x + distance, 0, grey.pos.z};
        int taken = 0;
        for (int tick = 1; tick <= 120 && taken == 0; ++tick) {
            // The angles are put back before each step, so the machine cannot turn towards the
            // target and notice it sooner.
            grey.yaw = grey.move_yaw = yaw;
            grey.head_yaw = 0;
            machine_step(game, grey, target, true);
            if (grey.awake) taken = tick;
        }
        EXPECT_EQ(taken, ticks) << distance << " " << yaw;
        // A machine that never noticed has no alert to check and nothing to forget.
        if (ticks == 0) continue;
        EXPECT_EQ(grey.state, MachineState::alert);
        EXPECT_EQ(grey.anim.clip.action, "alert");
        // The clip before is kept beside the new one, so it must still name the idle pose.
        EXPECT_EQ(grey.anim.prev_clip.action, "idle");
        // Eight seconds without sight must be enough to lose interest.
        for (int tick = 0; tick < 60 * 8; ++tick) machine_step(game, grey, target, false);
        EXPECT_FALSE(grey.awake) << "forgets";
    }
}

TEST(MachineStates, EachEndsInTimeAndLeadsToTheNext) {
    using enum MachineKind;
    using enum MachineState;
    struct Case {
        MachineKind kind;
        MachineState state;
        uint8_t attack;
        MachineState next;
    };
    // The attack can decide the way on: an obelisk leaves hold for aim with attack 0 and for
    // windup with attack 1. The rows of siege follow one attack through all its stages, from
    // deploy over aim, beam, recover and hold to undeploy.
    const Case cases[] = {
        {grey,     alert,    0, ready   },
        {grey,     windup,   0, attack  },
        {grey,     attack,   0, ready   },
        {spitter,  attack,   0, recover }, // a bite, then it swallows
        {warrior,  recover,  0, ready   },
        {gardener, deploy,   2, aim     },
        {siege,    deploy,   1, aim     },
        {obelisk,  deploy,   0, hold    },
        {loader,   deploy,   0, ready   },
        {obelisk,  hold,     0, aim     },
        {obelisk,  hold,     1, windup  },
        {siege,    hold,     1, undeploy},
        {lasher,   hold,     1, recover },
        {siege,    aim,      1, beam    },
        {siege,    beam,     1, recover },
        {siege,    recover,  1, hold    },
        {driller,  recover,  0, undeploy},
        {driller,  undeploy, 0, ready   },
        {warrior,  roll,     0, windup  }, // and shoots at once
        {brute,    crouch,   0, charge  },
        {grey,     crouch,   0, leap    },
        {warrior,  crouch,   0, leap    }, // not into the wall that it had in mind
        {grey,     leap,     0, land    },
        {grey,     land,     0, ready   },
        {warrior,  land,     0, roll    },
        {wraith,   dash,     0, ready   },
        {brute,    charge,   0, land    },
    };
    for (const auto& [kind, state, attack_index, next] : cases) {
        Game game = game_from_map(HALL);
        game.level.ceil.assign(game.level.ceil.size(), 400);
        Machine& machine = machine_make(game, kind);
        machine.awake = true;
        machine.closed = false;
        // These two kinds act from their deployed stance, so they start in it unless deploying is
        // the very state under test.
        machine.deployed = (kind == siege || kind == obelisk) && state != deploy;
        machine.attack.index = attack_index;
        // A leap under way lands where it started. For the other states the landing stays at the
        // map's corner, inside the wall, so a warrior that crouches has to find another place
        // before it jumps.
        machine.walk.leap = {.start = at_height(machine.pos, 0),
                             .landing = state == leap ? ground(machine.pos) : Vec2{},
                             .last_free = ground(machine.pos)};
        machine_enter_state(machine, state, 0.4f);
        int ticks = 0;
        for (; ticks < 200 && machine.state == state; ++ticks)
            machine_step(game, machine, marine_feet(game.players[0]), true);
        const std::string name = std::string(stats_of(kind).id) + " " + std::to_string(int(state));
        EXPECT_EQ(int(machine.state), int(next)) << name;
        // 0.4 seconds are 24 ticks, and no state but a charge may end sooner. The upper bound adds
        // 72 ticks, or 1.2 seconds, for states that finish a move first.
        EXPECT_GE(ticks, state == charge ? 10 : 24) << name;
        EXPECT_LE(ticks, 24 + 72) << name;
    }
}

TEST(MachineStates, BossesGrowWithTheNumberOfMarines) {
    Game game = game_from_map(HALL);
    Machine& boss = machine_make(game, MachineKind::boss_overlord);
    // Half health makes visible whether the share is kept when the maximum changes.
    boss.health = boss.max_health / 2;
    const Player marine = game.players[0];
    // Each marine beyond the first adds 60 percent of 1700: two make 2720 and three 3740. The row
    // then goes down again, so health must shrink as well as grow, and at half it reads 850, 1870,
    // 1360 and 850.
    for (const auto& [marines, health] : {
             std::pair{1, 1700},
             {3, 3740},
             {2, 2720},
             {1, 1700}
    }) {
        game.players.assign(size_t(marines), marine);
        machines_update(game);
        EXPECT_EQ(game.machines[0].max_health, health);
        EXPECT_EQ(game.machines[0].health, health / 2);
    }
}

TEST(MachineStates, ChooseTheNearestMarineWhoStands) {
    struct Case {
        float downed;  // distance
        float standing;
        uint8_t target;
    };
    // A downed marine counts as about twice as far away: at 100 he loses to one who stands at 190
    // but wins against one at 210.
    const Case cases[] = {
        {100, 190, 1},
        {100, 210, 0},
    };
    for (const auto& [downed, standing, target] : cases) {
        Game game = game_from_map(HALL);
        const Machine& grey = machine_make(game, MachineKind::grey);
        game.players.push_back(game.players[0]);
        // Equal heights leave the distance along x as the only difference.
        for (Player& marine : game.players) marine.pos.y = grey.pos.y;
        game.players[0].pos.x = grey.pos.x + downed;
        game.players[0].bleed_out = 5;
        game.players[1].pos.x = grey.pos.x + standing;
        machines_update(game);
        EXPECT_EQ(game.squad.machine_targets[0], target);
    }
}

TEST(MachineStates, IdsAreUniqueAndNeverThoseOfTitans) {
    Game game = game_from_map(HALL);
    game.machines[0].id = 1;
    // The next id is 231, the last one that may be given. After it the count starts over, finds 1
    // in use and gives 2.
    game.squad.last_machine_id = 230;
    for (int i = 0; i < 3; ++i)
        game.machines.push_back(machine_new(MachineKind::grey, {100, 100}, game));
    machines_give_ids(game);
    EXPECT_EQ(game.machines[1].id, 231);
    EXPECT_EQ(game.machines[2].id, 2);
    for (int i = 0; i < 240; ++i)
        game.machines.push_back(machine_new(MachineKind::grey, {100, 100}, game));
    machines_give_ids(game);
    // An id of 0 means none. With 244 machines and the ids from 1 to 231 all in use, 13 machines
    // have to go without.
    EXPECT_EQ(std::ranges::count(game.machines, 0, &Machine::id), 244 - 231);
}
