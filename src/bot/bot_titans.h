#pragma once

#include "bot/bot.h"

// Fights the titan, or does what `bot_combat_step` does while it cannot.
void bot_titan_fight(BotState& bot, const Game& game, const Player& marine, size_t titan,
                     BotSteer& steer);
