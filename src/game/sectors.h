#pragma once

#include <cstdint>
#include <optional>

#include "game/game.h"
#include "levels/levels.h"

constexpr uint32_t LAST_SECTOR = 10;  // of the campaign

// The sector of that number: 0 to 10 are the campaign, 11 to 89 are generated, 90 to 95 are arenas
// to try things in, and all beyond follow one of a few layouts.
Level level_build(uint32_t index);

// A sector drawn from a seed; deeper ones are harder.
Level level_generated(uint64_t seed, uint32_t depth);

// The same sector as it was before anybody came.
Level level_build_again(const Level& level);

// Where a warden of a door stood at first, if the level still has it: machine things count from 1,
// titans from FIRST_TITAN_WARDEN.
std::optional<Vec2> warden_spot(const Level& level, uint8_t warden);

// Makes it the game's sector and puts everything in its place. `keep_marines` leaves the marines
// with what they carry.
void sector_enter(Game& game, Level level, bool keep_marines);

// The next sector, with marines as they are.
void sector_advance(Game& game);

// The same sector once more. What marines have won for good in it stays won; those who start at a
// gate also have the weapons that they have found.
void sector_restart(Game& game);

// After the last sector: back to the first one, with weapons kept and machines a rank stronger.
void game_start_next_cycle(Game& game);

// Machines are a rank higher in each cycle.
MachineRank rank_in_cycle(MachineRank rank, uint32_t cycle);

// Three steps of the entry: the things of the level text become machines and pickups; the machines
// turn to where marines come from, and learn where cover and darkness are.
void sector_place_things(Game& game);
void machines_look_out(Game& game);
void sector_map_cover(Game& game);
