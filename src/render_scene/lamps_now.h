#pragma once

#include <cstddef>

#include "base/vectors.h"

struct Game;
struct Level;

// How bright a lamp shines at the moment: its colour times this. It flickers, has power or not, and
// is switched on or off, which follows from the game and its clock alone.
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
