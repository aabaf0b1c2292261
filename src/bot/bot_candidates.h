#pragma once

#include "bot/bot.h"
#include "bot/bot_move.h"

// Everything that a marine could do now, each by its worth and its way; the best of it.
BotGoal bot_choose_goal(const BotState& bot, const Game& game, const Player& marine,
                        const DistanceField& field);

// A relay, or what lowers a bridge: they are shot from afar.
bool bot_is_switch(const Level& level, size_t prop);
