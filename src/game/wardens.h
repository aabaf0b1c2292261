#pragma once

#include <optional>
#include <span>

#include "game/game.h"

// Gates open when all that hold them have fallen.
void wardens_step(Game& game);
void seals_step(Game& game);

// All its wardens have been beaten.
bool gate_is_won(const Door& gate);

// Before the last gate of the sector that is won, looking through it. There marines start again.
std::optional<RespawnPoint> won_gate_spot(const Game& game);

// Whether the machine holds the seals of the hall in which the marine stands.
bool machine_shuts_in(const Game& game, const Machine& machine, const Player& marine);

// Whether the machine or titan of that number still holds its doors.
bool warden_stands(const Game& game, uint8_t warden);

// The first of these machines that still stands, by position: alive, or not long dead.
std::optional<size_t> find_live_guard(const Game& game, std::span<const uint8_t> ids);
std::optional<size_t> door_find_live_guard(const Game& game, size_t door);

// How many doors of the sector have wardens; behind each lies a hall.
size_t warden_halls(const Level& level);
