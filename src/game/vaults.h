#pragma once

#include "game/game.h"

constexpr float VAULT_OPENING_TIME = 4;  // seconds

// Vaults open for a marine who comes near and sees them, and have their weapon for everybody.
// Weapons that lie in the sector are taken in passing.
void vaults_step(Game& game);

// The marine gets the weapon with its first rounds, and holds it if it is the better one.
void weapon_grant(Game& game, Player& marine, size_t slot);

// Announces a weapon to the marine of this process; `armed` when it is now in hand.
void weapon_acquired_banner(Game& game, size_t slot, bool armed);

// How far its doors stand open, 0 to 1; they shut once everybody has the weapon.
float vault_openness(const Vault& vault);

// What its rig does.
ActionRequest vault_action(const Vault& vault);
