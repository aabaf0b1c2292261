#pragma once

#include <array>

#include "game/records.h"

// Shots in flight.

// Units a second by ProjectileType, before the projectile's own factor. Seekers of marines and what
// falls from the sky have their own rule in `projectile_speed`.
constexpr std::array<float, PROJECTILE_TYPES> PROJECTILE_SPEED{
    330, 720, 470, 290, 360, 230, 0,   520, 400, 230, 0,
    470, 900, 190, 430, 270, 300, 720, 720, 330, 820, 340};

// Units a second at the moment; 0 while a falling shot still waits above.
float projectile_speed(const Projectile& shot);
