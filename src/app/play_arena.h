#pragma once

#include <cstdint>
#include <optional>

#include "app/play.h"

// The proving ground, where machines are tried one at a time. Another sector may take its place,
// with its own machines.
Game arena_game(std::optional<uint32_t> sector);

// N sets down the next machine, B clears the ground, K makes machines wait or fight.
void arena_step(App& app, const FrameInput& input);
