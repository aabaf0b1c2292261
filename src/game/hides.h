#pragma once

#include "game/game.h"

// What opens and what travels: doors, the closets that hold surprises, lifts, gates.

constexpr uint32_t FUSES_NEEDED = 3;
constexpr float DOOR_REACH = 1.9f * CELL_SIZE;  // a marine is at a door that near to its middle

// Near enough for the door to open, or to be asked why it does not.
bool is_at_door(const Door& door, Vec2 marine);

// Doors open for who comes near, and shut behind them. Those that hid something stay open.
void doors_step(Game& game);

// Whoever takes the bait opens the closets, and wakes what waits there.
void closets_step(Game& game);

// Where a sector goes on, nobody lies in wait once more for what has been taken or broken already.
void closets_disarm(Game& game);

// One that moves goes on for a tick.
void lift_travel(MovingFloor& lift);

// First they travel, then those who stand on one or beside it call it.
void lifts_step(Game& game);
void lifts_call_step(Game& game);

// A new press of the use button: lifts answer, or the marine hears why a door stays shut.
void lifts_and_gates_step(Game& game, size_t marine);
