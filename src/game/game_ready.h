#pragma once

#include <span>

#include "game/game.h"

constexpr float READY_COUNTDOWN = 0.8f;  // seconds, once everybody is ready

// Marines get ready between two sectors; the sector waits until then.
void ready_up_begin(Game& game);
void ready_up_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs);

// Notes who holds the restart button, and tells whether somebody has pressed it just now.
bool restart_presses_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs);

// Everybody is down, or the cycle is over: a press goes on.
void restart_wait_step(Game& game, bool new_press);
