/*
 * Sets one machine against one marine in a closed hall and checks what the machine decides and
 * where its shots go. duel and sense_of prepare the game and the machine's view of the marine, and
 * the tests then ask the enemy code directly for its choice of attack or next state. attack plays
 * a whole attack with no time passing, and miss_distance follows each resulting projectile as if
 * there were no walls. Only the test with hanging machinery steps the projectiles in the game and
 * looks at the marine's health.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "enemies/attacks.h"
#include "enemies/brain.h"
#include "enemies/enemies.h"
#include "game/shots.h"
#include "levels/levels_parse.h"
#include "small_game.h"

namespace {

// Each slash ends a row of cells. The marine stands near the left wall, which leaves room for a
// machine up to 800 units to its right.
constexpr const char* HALL =
    "###################/#.................#/#.M...............#/#.................#/"
    "###################";

// One machine of that kind, awake and facing the marine, so far away from it along x.
Game duel(MachineKind kind, uint8_t form, float distance) {
    Game game = game_from_map(HALL);
    const Player& marine = game.players[0];
    Machine machine = machine_new(kind, {marine.pos.x + distance, marine.pos.z}, game);
    machine.id = 1;
    machine.form = form;
    machine.awake = true;
    machine.closed = false;
    // The machine stands on the positive x side of the marine, so PI makes it look back. Body and
    // legs get the same angle, so it starts without a twist.
    machine.yaw = machine.move_yaw = PI;
    machine.sight.last_seen = ground(marine.pos);
    machine.sight.aim_skill = 1;
    // With no waiting time left, the choice of attack depends on distance, parts and leave.
    machine.attack.ready_in = 0;
    machine.attack.still_time = 1;
    game.machines.push_back(std::move(machine));
    return game;
}

MachineSense sense_of(const Game& game) {
    const Player& marine = game.players[0];
    const Machine& machine = game.machines[0];
    const Vec2 offset = ground(marine.pos) - ground(machine.pos);
    // A marine's pos is at its eyes, so lowering it by EYE_HEIGHT gives the feet as the target.
    // The hall is flat, which is why the ground distance can serve as the eye distance too.
    return {.target = raised(marine.pos, -EYE_HEIGHT),
            .offset = offset,
            .ground_distance = length(offset),
            .eye_distance = length(offset),
            .sees = true,
            .same_level = true};
}

// Plays the events of one attack in order within a single instant, so all its projectiles exist
// together afterwards. The index has to be set first, because the number of events is read from
// the attack that it selects.
void attack(Game& game, uint8_t index) {
    game.machines[0].attack.index = index;
    const size_t events = machine_current_attack(game.machines[0]).event_times.size();
    for (uint8_t event = 0; event < events; ++event) machine_attack_event(game, 0, 0, event);
}

// How near the shot comes to the marine's middle when nothing is in its way.
float miss_distance(const Projectile& shot, const Player& marine) {
    // The flight is sampled once per TICK, starting point included, until the shot's life is over.
    // A fast shot can therefore seem to pass up to half a step farther away than it really does.
    const float speed = shot_row(shot.type).speed * shot.speed_scale;
    // A thrown_load falls even when its gravity flag is not set.
    const bool falls = shot.gravity || shot.type == ProjectileType::thrown_load;
    const Vec3 goal = raised(marine.pos, -20);
    Vec3 position = shot.pos;
    Vec3 velocity = shot.dir * speed;
    float nearest = length(position - goal);
    for (float time = 0; time < shot.life; time += TICK) {
        position += velocity * TICK;
        if (falls) velocity.y -= SHOT_GRAVITY * TICK;
        nearest = std::min(nearest, length(position - goal));
    }
    return nearest;
}

}  // namespace

TEST(MachineAttacks, DistanceDecidesWhatItDoes) {
    using enum MachineKind;
    struct Case {
        MachineKind kind;
        float distance;
        int chosen;  // entry of its list, -1 none
    };
    // The list is not sorted by range: a spitter takes entry 0 at 60, entry 2 at 100 and entry 1
    // at 300.
    const Case cases[] = {
        {grey,             40,  0 },
        {grey,             60,  -1},
        {warrior,          40,  0 }, // blows are for those without a gun
        {spitter,          60,  0 },
        {spitter,          300, 1 },
        {spitter,          100, 2 },
        {loader,           60,  0 },
        {loader,           300, 1 },
        {loader,           100, 2 },
        {boss_overlord,    80,  0 },
        {boss_overlord,    300, 1 },
        {boss_overlord,    200, 2 },
        {boss_broodmother, 180, 1 },
        {siege,            60,  0 },
        {siege,            500, 1 },
        {siege,            800, 2 },
        {arsenal,          150, 0 },
        {arsenal,          300, 1 },
        {arsenal,          800, 2 },
    };
    for (const auto& [kind, distance, chosen] : cases) {
        const Game game = duel(kind, 0, distance);
        const auto pick = machine_pick_ready_attack(game.machines[0], sense_of(game));
        // An empty pick becomes -1, as for a grey at 60, which is too far away for its blow.
        EXPECT_EQ(pick ? int(*pick) : -1, chosen) << stats_of(kind).id << " " << distance;
    }
}

TEST(MachineAttacks, AWarriorWithoutItsGunStrikesWithItsArm) {
    Game game = duel(MachineKind::warrior, 0, 40);
    // The gun is gone with this zone, which opens entry 1, the blow with the arm. Taking the token
    // away below must change nothing, since a blow needs no leave.
    game.machines[0].parts.broken_zones = 1;
    EXPECT_EQ(machine_pick_ready_attack(game.machines[0], sense_of(game)), 1);
    game.machines[0].tactic.has_token = false;
    EXPECT_EQ(machine_pick_ready_attack(game.machines[0], sense_of(game)), 1);
    // With the gun back the arm is ruled out again, and the gun itself lacks its token. The check
    // asks whether the optional is empty, so a pick of entry 0 would count as a pick and fail it.
    game.machines[0].parts.broken_zones = 0;
    EXPECT_FALSE(machine_pick_ready_attack(game.machines[0], sense_of(game)))
        << "shooting needs the squad's leave";
}

TEST(MachineAttacks, EveryShotFliesAtTheMarine) {
    using enum MachineKind;
    struct Case {
        MachineKind kind;
        uint8_t form;
        uint8_t attack;
        // Projectiles of all the attack's events together, compared exactly.
        size_t shots;
    };
    const Case cases[] = {
        {warrior,          0, 0, 1 },
        {warrior,          1, 0, 2 },
        {warrior,          2, 0, 10},
        {warrior,          4, 0, 2 },
        {spitter,          0, 1, 1 },
        {spitter,          0, 2, 1 },
        {wraith,           0, 0, 1 },
        {warlock,          0, 1, 3 },
        {boss_overlord,    0, 4, 3 },
        {boss_overlord,    3, 2, 2 },
        {boss_overlord,    3, 4, 34},
        {boss_broodmother, 0, 4, 3 },
        {loader,           0, 1, 1 },
        {loader,           0, 2, 1 },
        {gardener,         0, 1, 12},
        {driller,          0, 0, 7 },
        {siege,            0, 2, 1 },
        {arsenal,          0, 4, 48},
        {obelisk,          0, 0, 4 },
        {turret,           0, 1, 6 },
    };
    for (const auto& [kind, form, index, shots] : cases) {
        Game game = duel(kind, form, 300);
        attack(game, index);
        // Starts far above the limit, so an attack without any projectile fails the distance check
        // as well. Only the best shot has to come within 25, which leaves a volley such as the 48
        // of arsenal free to spread.
        float nearest = 1000;
        for (const Projectile& shot : game.projectiles)
            nearest = std::min(nearest, miss_distance(shot, game.players[0]));
        const std::string name = fmt::format("{} {} {}", stats_of(kind).id, form, index);
        EXPECT_EQ(game.projectiles.size(), shots) << name;
        EXPECT_LT(nearest, 25) << name;
    }
}

TEST(MachineAttacks, ShellsFallAroundTheMarineAndLandTogetherWithTheirWarning) {
    Game game = duel(MachineKind::boss_overlord, 0, 300);
    attack(game, 1);
    // Without shells the loop below would pass without having checked anything.
    ASSERT_FALSE(game.projectiles.empty());
    for (const Projectile& shell : game.projectiles) {
        // The time from the shell's height down to the floor at its own speed. The delay must fill
        // up the rest of 1.3 seconds: a shell that falls for 0.5 waits 0.8, one that falls for 0.3
        // waits 1.0.
        const float fall = shell.pos.y / shot_row(shell.type).speed;
        EXPECT_NEAR(shell.fall_delay + fall, 1.3f, 0.01f);
        EXPECT_LT(length(ground(shell.pos) - ground(game.players[0].pos)), 180);
    }
}

TEST(MachineAttacks, ShellsStrikeWhoStandsUnderHangingMachinery) {
    Game game = duel(MachineKind::boss_overlord, 0, 300);
    const Vec3 place = game.players[0].pos;
    game.level.kits.push_back({.name = "kit_truss", .pos = at_height(place, 150), .scale = 1});
    // The kit was added by hand, so the level has to be finished again before anything is tested
    // against it.
    ASSERT_TRUE(level_finish(game.level));
    attack(game, 1);
    // Nothing but projectiles moves here, so lost health can only come from the shells. The 120
    // ticks outlast their 1.3 seconds.
    for (int tick = 0; tick < 120; ++tick) projectiles_step(game);
    EXPECT_LT(game.players[0].health, 100);
}

TEST(MachineThinking, SituationsDecideTheNextState) {
    using enum MachineKind;
    using enum MachineState;
    struct Case {
        const char* situation;
        MachineKind kind;
        float distance;
        // Bends the machine from duel to fit the situation. The lambdas capture nothing, so they
        // convert to plain function pointers.
        void (*arrange)(Machine&);
        MachineState next;
    };
    // duel leaves closed false, so the rows about a buried driller have to set it themselves,
    // while the one that lost its target is above ground.
    const Case cases[] = {
        {"a buried driller comes up under its target", driller, 35,
         [](Machine& m) { m.closed = true; },                                                                        deploy },
        {"it digs on while it is far",                 driller, 300, [](Machine& m) { m.closed = true; },            ready  },
        {"it has dug long enough",                     driller, 300,
         [](Machine& m) { m.closed = true, m.state_time = 4; },                                                      deploy },
        {"it lost its target",                         driller, 300, [](Machine& m) { m.sight.unseen_time = 2.5f; },
         undeploy                                                                                                           },
        {"an obelisk rises",                           obelisk, 300, [](Machine&) {},                                deploy },
        {"a brute charges",                            brute,   300, [](Machine&) {},                                crouch },
        {"only if it is its turn",                     brute,   300, [](Machine& m) { m.tactic.rush_role = false; },
         ready                                                                                                              },
        {"a warrior reloads in cover",                 warrior, 300,
         [](Machine& m) {
             // Its cover point is where it already stands, so it has arrived and can refill a
             // magazine that is down to two.
             m.tactic.mode = TacticMode::to_cover;
             m.tactic.point = ground(m.pos);
             m.attack.mag_count = 2;
         },                                                                                                          recover},
        {"a warrior shoots",                           warrior, 300, [](Machine&) {},                                windup },
    };
    for (const Case& c : cases) {
        Game game = duel(c.kind, 0, c.distance);
        c.arrange(game.machines[0]);
        MachineSense sense = sense_of(game);
        // Sight follows from unseen_time, so a machine that lost its target does not see it at the
        // same time.
        sense.sees = game.machines[0].sight.unseen_time == 0;
        // A single thought must switch the state at once. A charge therefore shows up as crouch,
        // the state that comes before it.
        machine_think(game, game.machines[0], sense);
        EXPECT_EQ(game.machines[0].state, c.next) << c.situation;
    }
}
