#pragma once

#include <optional>
#include <string_view>

#include "game/game.h"

// What machines do to marines.

// A marine in play is thrown along a unit ground direction and up.
void marine_shove(Player& marine, Vec2 direction, float strength, float lift);

// A prop that is in a machine's way, if there is one. Machines spare their energy pylons.
void machine_hit_prop(Game& game, std::optional<size_t> prop, int damage);

// What the machine's current attack does at its moment number `event`.
void machine_attack_event(Game& game, size_t machine, size_t target, uint8_t event);

// `side` is 1 for the right and -1 for the left launcher; 1 where it does not matter.
Vec3 machine_muzzle_point(const Game& game, size_t machine, float side);

Vec3 machine_default_muzzle_point(const Machine& machine, float side);

// The point, or one inside the machine when it lies in a wall: no gun shoots from behind one.
Vec3 machine_point_before_walls(const Game& game, const Machine& machine, Vec3 point);

// A part of the posed rig in the world.
std::optional<Vec3> pose_named_point(const Rig& rig, const Machine& machine, std::string_view part);

// Strikes the ground around the machine.
void machine_slam(Game& game, size_t machine, int damage, float radius);

// The attacks that shoot.
void machine_attack_shot(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_pods(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_volley(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_throw(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_lob(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_strikes(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_rail(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_arc(Game& game, size_t machine, size_t target, uint8_t event);
void machine_attack_lash(Game& game, size_t machine, size_t target, uint8_t event);

// Beside a broodmother, on its left or right, when there is room.
void machine_spawn_brood_child(Game& game, size_t parent, size_t target, float side);
