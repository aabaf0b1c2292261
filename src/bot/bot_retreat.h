#pragma once

#include "bot/bot_aim.h"

// A weak marine hides from a machine, and any marine from the heaviest attacks; but never for long.
void bot_retreat_step(BotState& bot, const Game& game, const Player& marine, const Machine& focus,
                      BotSteer& steer);
