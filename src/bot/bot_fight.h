#pragma once

#include <optional>

#include "bot/bot.h"

// Fights the machine that matters most. Without one, or to fetch health, it pursues the goal.
void bot_combat_step(BotState& bot, const Game& game, const Player& marine, BotSteer& steer);

// The place where the nearest shot that can be shot down comes to next, and how to do that.
std::optional<Vec3> bot_dangerous_shot(const Game& game, const Player& marine);
void bot_shoot_down(const Player& marine, Vec3 shot, BotSteer& steer);

// The weapon to take in hand now, if another one is clearly better.
std::optional<size_t> bot_weapon_choice(BotState& bot, const Game& game, const Player& marine);
