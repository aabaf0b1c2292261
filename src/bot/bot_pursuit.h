#pragma once

#include "bot/bot.h"

// Chooses a goal, goes there, shoots what has to be shot, and looks about on the way.
void bot_pursue_goal(BotState& bot, const Game& game, const Player& marine, BotSteer& steer);
