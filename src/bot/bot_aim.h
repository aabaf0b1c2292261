#pragma once

#include "bot/bot.h"

// How a bot handles its weapons.

// The machine that it fights, and what it knows of it.
struct BotFocus {
    const ThreatEntry& threat;
    const Machine& machine;
    float distance = 0;  // over the ground, at least 1
};

// The GREAT ARSENAL takes more than all the rounds of a sector, but for those that strike its weak
// spot.
bool bot_saves_rounds(const Machine& machine);

// How far from its target the weapon in hand is best.
float weapon_wanted_distance(const Player& marine);

// Looks at the machine where a shot hurts it most, ahead of its way, and pulls the triggers.
void bot_aim_at_machine(const Game& game, const Player& marine, const BotFocus& focus,
                        BotSteer& steer);
