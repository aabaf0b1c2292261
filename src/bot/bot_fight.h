#pragma once

#include <optional>

#include "bot/bot.h"

// Fights the machine that matters most. Without one, or to fetch health, it pursues the goal.
void bot_combat_step(BotState& bot, const Game& game, const Player& marine, BotSteer& steer);

// The weapon to take in hand now, if another one is clearly better.
std::optional<size_t> bot_weapon_choice(BotState& bot, const Game& game, const Player& marine);
