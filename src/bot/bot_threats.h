#pragma once

#include "bot/bot.h"

// What is dangerous, and how to get out of its way.

// Bends the way of the marine round attacks, shots, falling things and fire, and jumps over sweeps.
void bot_read_threats(const BotState& bot, const Game& game, const Player& marine, BotSteer& steer);
