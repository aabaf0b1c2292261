#pragma once

#include "game/game.h"

// Hands, weapon change, charging and firing of one marine in this tick.
void player_weapon_step(Game& game, size_t marine, bool fire);

// Fires the weapon in hand when the button is held and the weapon is ready.
void player_fire_weapon(Game& game, size_t marine, bool fire);

// The common start of a shot: takes its ammunition and starts the interval. False when none goes.
bool weapon_try_fire(Player& marine);

// Out of ammunition: the next lower weapon that still shoots.
void weapon_fall_back(Player& marine);

void imploder_launch(Game& game, size_t marine);

// Machines nearby hear the shot.
void weapon_noise(Game& game, size_t marine);
