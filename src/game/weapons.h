#pragma once

#include "game/game.h"

// The swarm fires its seekers one after the other.
constexpr int SWARM_SALVO = 4;
constexpr float SWARM_INTERVAL = 0.09f;  // seconds

// Hands, weapon change, charging and firing of one marine in this tick.
void player_weapon_step(Game& game, size_t marine, bool fire);

// Fires the weapon in hand when the button is held and the weapon is ready.
void player_fire_weapon(Game& game, size_t marine, bool fire);

// The common start of a shot: takes its ammunition and starts the interval. False when none goes.
bool weapon_try_fire(Player& marine);

// The marine has the weapon, with the rounds that lie with it.
void weapon_load(Player& marine, size_t slot);

// Out of ammunition: the next lower weapon that still shoots.
void weapon_fall_back(Player& marine);

void imploder_launch(Game& game, size_t marine);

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
