/*
 * Puts a bot before one attack or hazard at a time and checks the steer it gives, then lets it
 * fight whole duels and checks how they end. A scene holds a game and a bot, dodge_from turns it
 * and a place into a steer, and dodge_text boils that down to a word or two that a table can list.
 * The hazard helpers put one thing at a spot on the floor, so that a single loop can try them in
 * turn.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "bot/bot_fight.h"
#include "bot_scenes.h"
#include "enemies/kinds.h"
#include "small_game.h"

namespace {

// The machine looks along x, so "on" is away from it when the bot stands ahead.
std::string dodge_text(const BotSteer& steer) {
    // The larger part of the move names it, so a slanting move such as (0.6, -0.7) reads "left".
    // Equal parts count as sideways.
    const auto [x, z] = steer.move;
    // No move has to be asked for first: with both parts zero, the tests after it would end at
    // "left".
    std::string text = steer.move == Vec2{}        ? "stays"
                       : std::abs(x) > std::abs(z) ? (x > 0 ? "on" : "back")
                                                   : (z > 0 ? "right" : "left");
    return steer.second_button ? text + ", jumps" : text;
}

// What may come to a place on the floor.
void add_mine(Game& game, Vec3 at) {
    game.projectiles.push_back({.pos = at, .type = ProjectileType::mine});
}
void add_shell(Game& game, Vec3 at) {
    // It starts 900 up, so the bot has to go by the place below it and not by its distance.
    game.projectiles.push_back({.pos = raised(at, 900), .type = ProjectileType::falling_shell});
}
void add_bolt(Game& game, Vec3 at) {
    // It sets out 100 short of the place and flies along z, so its path runs through the place and
    // past a bot that stands beside it in x.
    game.projectiles.push_back({
        .pos = at + Vec3{0, 20, -100},
            .dir = Vec3{0, 0,  1   }
    });
}
void add_meteor(Game& game, Vec3 at) {
    // emplace() starts a new set of meteors, as a level may hold none. Whatever was held before is
    // lost.
    game.level.meteors.emplace().rings.push_back({.pos = at, .size = 1});
}
void add_load(Game& game, Vec3 at) {
    game.level.loads.push_back({
        .dir = Vec2{0, 1},
          .pos = raised(at, 200), .state = LoadState::shaking
    });
}
void add_burning(Game& game, Vec3 at) {
    game.burning_pools.push_back({.pos = at, .age = 1});
}

}  // namespace

TEST(BotFights, EachAttackIsEvadedInItsOwnWay) {
    using enum AttackKind;
    struct Case {
        AttackKind attack;
        bool strikes;
        float progress;
        Vec2 place;  // ahead of the machine, and to its right
        const char* dodge;
    };
    // Neighbouring rows differ in one value, to pin where an answer changes. A melee blow is fled
    // at 80 but not at 110, a lash at 500 but not at 700, and a rail is left alone at 0.5 of its
    // windup but sidestepped at 0.7. Where the bot stands off the line, it goes further to the
    // side it is on: -5 gives "left", 20 gives "right".
    const Case cases[] = {
        {melee,  false, 0.5f, {80, 0},    "on"          },
        {melee,  false, 0.5f, {110, 0},   "stays"       },
        {shot,   true,  0.5f, {80, 0},    "stays"       },
        {sweep,  false, 0.5f, {200, 0},   "on"          },
        {sweep,  true,  0.1f, {200, 0},   "on"          },
        {sweep,  true,  0.5f, {200, 0},   "on, jumps"   },
        {sweep,  true,  0.8f, {200, 0},   "on"          }, // it is past
        {spear,  false, 0.5f, {300, -5},  "left"        },
        {beam,   false, 0.5f, {700, 20},  "right"       },
        {beam,   true,  0.5f, {700, -20}, "left"        },
        {slam,   true,  0.1f, {150, 0},   "on, jumps"   },
        {slam,   true,  0.5f, {150, 0},   "on"          },
        {rail,   false, 0.5f, {900, -20}, "stays"       },
        {rail,   false, 0.7f, {900, -20}, "left"        },
        {cannon, true,  0.4f, {600, 0},   "stays, jumps"},
        {cannon, true,  0.1f, {600, 0},   "stays"       },
        {lash,   false, 0.5f, {500, 20},  "right"       },
        {lash,   false, 0.5f, {700, 20},  "stays"       },
    };
    for (const auto& [attack, strikes, progress, place, dodge] : cases) {
        // A new scene for each row, so that no bot remembers the row before.
        const DodgeScene scene = dodge_scene(attack, strikes, progress);
        EXPECT_EQ(dodge_text(dodge_from(scene, place)), dodge)
            << "attack " << int(attack) << " at " << progress;
    }
}

TEST(BotFights, NobodyStaysWhereSomethingComesDownOrBurns) {
    const std::pair<const char*, void (*)(Game&, Vec3)> cases[] = {
        {"mine",    add_mine   },
        {"shell",   add_shell  },
        {"bolt",    add_bolt   },
        {"meteor",  add_meteor },
        {"load",    add_load   },
        {"burning", add_burning},
    };
    for (const auto& [name, put] : cases) {
        DodgeScene scene = dodge_scene(AttackKind::shot, false, 0);
        // Taken before the machines are cleared, since machines[0] is gone afterwards.
        const Vec3 middle = scene.game.machines[0].pos;
        scene.game.machines.clear();
        // Without a hazard the bot has to stand still, or the move checked below would prove
        // nothing.
        EXPECT_EQ(dodge_from(scene, {20, 0}).move, Vec2{}) << "nothing there";
        put(scene.game, middle);
        // The bot stands 20 along x from the middle, so the way out is along +x. 0.9 leaves room
        // for a slight slant.
        EXPECT_GT(dodge_from(scene, {20, 0}).move.x, 0.9f) << name;
    }
}

TEST(BotFights, TheShotgunIsEnoughForEveryKindButTheBosses) {
    for (const auto& [kind, form] : fighters()) {
        if (is_boss_kind(kind)) continue;
        // The bot may use nothing better than the shotgun. Winning is not enough, it must also
        // lose less than 50 health.
        const BotDuel duel = bot_duel({.kind = kind, .form = form, .best_weapon = SHOTGUN});
        EXPECT_TRUE(duel.won && duel.hurt < 50)
            << stats_of(kind).id << " " << int(form) << " costs " << duel.hurt << " health in "
            << duel.seconds << " s";
    }
}

// It would like rockets before an arsenal, but nobody gets at these.
TEST(BotFights, SuppliesOutOfReachKeepNobodyFromFighting) {
    auto [game, bot] = dodge_scene(AttackKind::shot, false, 0);
    game.machines[0].kind = MachineKind::arsenal;
    game.pickups = {
        {.pos = {1, 1}, .kind = PickupKind::rockets}
    };
    // The rockets lie at (1, 1), within the first cell. With a wall there, no way leads to them.
    game.level.kind[0] = CellKind::wall_1;
    game.players[0].gear.owned = ALL_WEAPONS;
    game.players[0].gear.ammo = AMMO_CAP;
    // Everything else is full, so rockets are the one supply it could still want.
    game.players[0].gear.ammo[ROCKETS] = 0;
    // One entry for each cell of the level, all unseen. It has to be sized before the step, as the
    // level is the scene's own.
    bot.seen_cells.assign(game.level.kind.size(), 0);
    BotSteer steer;
    bot_combat_step(bot, game, game.players[0], steer);
    EXPECT_TRUE(steer.fighting);
}

TEST(BotFights, OneBotIsEnoughForATitan) {
    for (const TitanStats& stats : TITAN_STATS) {
        if (stats.kind == TitanKind::herald) continue;
        const BotDuel duel = bot_titan_duel(stats.kind, 1);
        EXPECT_TRUE(duel.won) << stats.display << " has " << 100 * duel.left << " % left after "
                              << duel.seconds << " s";
    }
}
