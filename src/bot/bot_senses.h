#pragma once

#include "bot/bot.h"

// What a bot sees and remembers.

// Machines are noticed after a moment in view, or when they make themselves felt.
void bot_track_machines(BotState& bot, const Game& game, const Player& marine);

// Marks the cells that it has looked at; the others are worth a visit.
void bot_see_cells(BotState& bot, const Level& level, const Player& marine);
