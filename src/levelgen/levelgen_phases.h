#pragma once

#include "levelgen/levelgen_state.h"

// The phases of an attempt, in their order. One that fails says why and ends the attempt.

// Up to this attempt the layout is as lively as it gets; later ones are plainer, so that some
// sector comes out of every seed.
constexpr uint32_t PLAIN_ROOMS_FROM = 32;   // without interiors
constexpr uint32_t PLAIN_LAYOUT_FROM = 48;  // no loops, no holes
constexpr uint32_t ONE_GATE_FROM = 64;

// Divides the map into slots, these into rooms, and joins the rooms by doors that have no cells
// yet.
GenResult levelgen_layout_slots(GenState& state);

void levelgen_carve_rooms(GenState& state);

// Doors that need not be and find no way are dropped.
GenResult levelgen_carve_corridors(GenState& state);

// Shelves, pools, pillars, galleries.
void levelgen_paint_rooms(GenState& state);

// Where marines, relays, fuses, the giant and the exit are.
GenResult levelgen_place_objectives(GenState& state);

// Machines, and what they have cost in pickups.
void levelgen_populate(GenState& state);

void place_guns(GenState& state);
void place_caches(GenState& state);

// Lamps, and all that stands and hangs about.
void levelgen_decorate(GenState& state);
void levelgen_furnish(GenState& state);

// Rock under the open sky rises away from the ways.
void raise_outdoor_relief(GenState& state);

// Title, briefing and the names of the rooms.
void name_sector(GenState& state);

// All phases. What it leaves can be played from start to exit.
GenResult levelgen_attempt(GenState& state);
