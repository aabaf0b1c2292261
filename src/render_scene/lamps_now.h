#pragma once

#include <cstddef>

#include "base/vectors.h"

struct Game;
struct Level;

// How bright a lamp shines at the moment: its colour times all three. They follow from the game and
// its clock alone.

// Flicker, pulse and the moods of a citadel's eye.
struct LampGain {
    float gain = 1;
    float mean = 1;  // over a long time
};
LampGain light_flicker_gain(const Game& game, size_t lamp);

// 0 to 1: dimmed by a vault, dark until its door opens, gone with the power.
float light_power_factor(const Game& game, size_t lamp);

// 0 to 1, for lamps wired to a gate, to fuses, to a drain or to a relay.
float light_is_switched_on(const Game& game, size_t lamp);

// All three in one.
float light_brightness(const Game& game, size_t lamp);

// Where a spot shines now: beacons turn, eyes look about.
Vec3 light_direction(const Game& game, size_t lamp);

// White, and the redder the angrier the eye that the lamp belongs to.
Vec3 light_tint(const Game& game, size_t lamp);

// The light that a lamp gives, without its flicker.
float light_level(const Game& game, size_t lamp);

// The same for a lamp that nothing dims, whatever has happened before somebody comes: what bounced
// light is baked for. Never 0.
float light_baked_level(const Level& level, size_t lamp);
