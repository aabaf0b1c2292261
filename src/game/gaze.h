#pragma once

#include <optional>
#include <string>

#include "game/game.h"

// The citadel watches: eyes sweep and fire, and wake the sections that they belong to.
void eyes_step(Game& game);
void sections_step(Game& game);

// The name of its first hall.
std::string section_name(const Game& game, const Section& section);

constexpr float EYE_RADIUS = 26;
constexpr float EYE_CHARGE_TIME = 1.1f;  // seconds from the alarm to the beam
constexpr float EYE_SHUT_TIME = 20;      // of an eye that was shot at

// Whether the marine stands in its light. Walls do not count.
bool eye_lights(const Eye& eye, const Player& marine);

void eye_take_hit(Game& game, size_t eye, int damage, Vec3 point);

// A free place before a gate, on the side of its warden, looking through it.
std::optional<RespawnPoint> door_front_spot(const Game& game, size_t door);
