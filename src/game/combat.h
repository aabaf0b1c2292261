#pragma once

#include <optional>
#include <string_view>

#include "game/game.h"
#include "game/shots.h"

// Damage to machines, blasts, and what machines do to marines.

// `source` is where the damage came from, `push` a ground vector as long as the hit is strong.
void machine_take_damage(Game& game, size_t machine, int amount, Vec2 source, Vec2 push);

// A hit that does nothing: sparks, and after a while a word why.
void immune_ping(Game& game, Vec3 point, Vec3 direction);

// Hurts all that the blast reaches. `impact` moves the event to where the shot struck.
void explosion_apply_damage(Game& game, Vec3 centre, const BlastParams& blast,
                            const std::optional<ImpactPoint>& impact = {});

// The same with flying debris.
void explosion_spawn(Game& game, Vec3 centre, const BlastParams& blast,
                     const std::optional<ImpactPoint>& impact = {});

// Blows debris and dead bodies away from a point, those that lie there the fastest.
void debris_blow(Game& game, Vec3 centre, float reach, float debris_speed, float body_speed);

void particles_burst(Game& game, Vec3 point, size_t count, uint32_t colour, float speed,
                     float size);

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
