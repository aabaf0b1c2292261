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

// A bot against one machine that has not noticed it yet, in the same hall.
struct BotDuel {
    bool won = false;
    bool died = false;
    float seconds = 0;
    int hurt = 0;    // health and armour lost
    float left = 0;  // share of its foes' health
};
struct DuelSetup {
    MachineKind kind = MachineKind::grey;
    uint8_t form = 0;
    MachineRank rank = MachineRank::common;
    size_t best_weapon = NAILGUN;  // the bot has it and all before it, with plenty of rounds
    uint32_t seed = 1;
};
BotDuel bot_duel(const DuelSetup& setup);

// A bot with all weapons against a titan in its arena. THE HERALD has none.
BotDuel bot_titan_duel(TitanKind kind, uint32_t seed);
