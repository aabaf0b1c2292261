#pragma once

#include "bot/bot.h"

// How a bot handles its weapons.

// The machine that it fights, and what it knows of it.
struct BotFocus {
    const ThreatEntry& threat;
    const Machine& machine;
    float distance = 0;  // over the ground, at least 1
};

// An arsenal takes more than all the rounds of a sector, but for those that strike its weak spot.
bool bot_saves_rounds(const Machine& machine);

// The railgun charges while the trigger is held, and fires when it is let go.
bool bot_pulls_trigger(const Player& marine, bool on_target);

// How far from its target the weapon in hand is best.
float weapon_wanted_distance(const Player& marine);

// Looks at the machine where a shot hurts it most, ahead of its way, and pulls the triggers.
void bot_aim_at_machine(const Game& game, const Player& marine, const BotFocus& focus,
                        BotSteer& steer);
