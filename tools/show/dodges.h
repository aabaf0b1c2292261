#pragma once

#include "bot/bot.h"
#include "enemies/enemies.h"
#include "game/game.h"

// A moment of an attack in an empty hall, with a bot that has noticed the machine.
struct DodgeScene {
    Game game{};
    BotState bot{.rng = 1};
};

// By the first kind of machine that has such an attack. It looks along x. `progress` 0..1 of the
// wind-up, or of the attack itself.
DodgeScene dodge_scene(AttackKind attack, bool strikes, float progress);

// What the bot does at a place so far ahead of the machine and to its right, where it stood still.
BotSteer dodge_from(const DodgeScene& scene, Vec2 place);
