#pragma once

#include "bot/bot.h"

// Against the beams of titans nothing helps but a corner, or being nearly below them.

// Whether the marine is out of sight of that point, or gets there. It sets out as late as it can:
// `seconds` are left.
bool bot_hide(const Game& game, const Player& marine, Vec3 from, float seconds, BotSteer& steer);

// Whatever the marine is about: away from a titan that takes aim at it.
void bot_evade_beams(const Game& game, const Player& marine, BotSteer& steer);
