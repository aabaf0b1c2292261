#pragma once

#include <optional>

#include "base/tables.h"
#include "game/game.h"

// From the second cycle on marines carry a weapon on the shoulder, each cycle another one.
enum class ShoulderKind : uint8_t { rockets, rail, tesla };
constexpr size_t SHOULDER_KINDS = ENUM_SIZE<ShoulderKind>;

// None in the first cycle, or when the players do without.
std::optional<ShoulderKind> shoulder_kind(const Game& game);

// `MarineGear::shoulder_time` of a shot, in seconds.
constexpr float SHOULDER_FIRST_SHOT = 0.32f;
constexpr float SHOULDER_SECOND_SHOT = 0.46f;  // only of the rockets
constexpr float SHOULDER_FIRING_TIME = 1.2f;

void shoulder_weapon_step(Game& game, size_t marine, bool trigger);

struct ShoulderMuzzle {
    Vec3 point{};
    bool clear = false;  // nothing between the eye and the muzzle
};
ShoulderMuzzle shoulder_muzzle(const Game& game, const Player& marine, float side);
