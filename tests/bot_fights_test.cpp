#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "bot_scenes.h"
#include "enemies/kinds.h"
#include "small_game.h"

namespace {

// The machine looks along x, so "on" is away from it when the bot stands ahead.
std::string dodge_text(const BotSteer& steer) {
    const auto [x, z] = steer.move;
    std::string text = steer.move == Vec2{}        ? "stays"
                       : std::abs(x) > std::abs(z) ? (x > 0 ? "on" : "back")
                                                   : (z > 0 ? "right" : "left");
    return steer.second_button ? text + ", jumps" : text;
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
        const DodgeScene scene = dodge_scene(attack, strikes, progress);
        EXPECT_EQ(dodge_text(dodge_from(scene, place)), dodge)
            << "attack " << int(attack) << " at " << progress;
    }
}

TEST(BotFights, TheShotgunIsEnoughForEveryKindButTheBosses) {
    for (const auto& [kind, form] : fighters()) {
        if (is_boss_kind(kind)) continue;
        const BotDuel duel = bot_duel({.kind = kind, .form = form, .best_weapon = SHOTGUN});
        EXPECT_TRUE(duel.won && duel.hurt < 50)
            << stats_of(kind).id << " " << int(form) << " costs " << duel.hurt << " health in "
            << duel.seconds << " s";
    }
}
