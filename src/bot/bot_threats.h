#pragma once

#include <optional>

#include "bot/bot.h"

// What is dangerous, and how to get out of its way.

// Bends the way of the marine round attacks, shots, falling things and fire, and jumps over sweeps.
void bot_read_threats(const BotState& bot, const Game& game, const Player& marine, BotSteer& steer);

// A place nearby that the threat does not see, at about the height of that floor.
std::optional<Vec2> bot_find_cover(const Game& game, const Player& marine, Vec3 threat,
                                   float floor);
