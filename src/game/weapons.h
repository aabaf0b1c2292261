#pragma once

#include "game/game.h"

// The swarm fires its seekers one after the other.
constexpr int SWARM_SALVO = 4;
constexpr float SWARM_INTERVAL = 0.09f;  // seconds

// The weapon in hand charges, locks on and fires, each in its own way.
void player_weapon_step(Game& game, size_t marine, bool fire);

// The marine has the weapon, with the rounds that lie with it.
void weapon_load(Player& marine, size_t slot);

// Machines nearby hear the shot.
void weapon_noise(Game& game, size_t marine);

// Where a marine's rays begin, and where they are seen to begin.
Vec3 shot_eye(const Player& marine);
Vec3 shot_muzzle(const Player& marine);

// How far, in radians, the marine's view is off a point that it sees from `eye`.
float aim_error(const Player& marine, Vec3 eye, Vec3 point);

// A shot of that marine, as it leaves.
Projectile marine_projectile(const Game& game, const Player& marine, ProjectileType type,
                             Vec3 start, Vec3 direction);

// Firing pushes a marine in play back.
void marine_recoil(Player& marine, Vec3 direction, float strength);
