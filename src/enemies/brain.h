#pragma once

#include <optional>

#include "enemies/enemies.h"
#include "game/game.h"

// What a machine decides to do, and how it walks there. Directions are unit ground vectors.

// While it is ready: moves it, chooses attacks, leaps, hides.
void machine_think(Game& game, Machine& machine, const MachineSense& sense);

// Wraiths want to see from where they hide.
void machine_ask_for_cover(Machine& machine);

// Tells whether the tick is used up.
bool machine_kind_maneuver(Game& game, Machine& machine, const MachineSense& sense);

void machine_approach(Game& game, Machine& machine, const MachineSense& sense, Vec2 point);

// Keeps x and z apart, so that a body slides along a wall.
bool machine_slide(const Level& level, Machine& machine, Vec2 way);

// Steps of a given length, before the pace of the whole game; each tells whether the machine moved.
bool machine_step_move(Game& game, Machine& machine, Vec2 direction, float length);
bool machine_move_or_sidestep(Game& game, Machine& machine, Vec2 direction, float length);
bool machine_move_scaled(Game& game, Machine& machine, Vec2 direction, float length);

// Whether there is a way to the point.
bool machine_move_to(Game& game, Machine& machine, Vec2 point, float speed_factor);
std::optional<Vec2> machine_path_dir(Game& game, Machine& machine, Vec2 point, bool straight);

void machine_circle_target(Game& game, Machine& machine, const MachineSense& sense, float distance,
                           float speed_factor);

// For a body that is stuck, its feet at `y`: a short step toward the nearest place where it can
// stand. Nothing while it stands free.
std::optional<Vec2> find_free_spot_around(const Level& level, Vec2 point, float radius, float y,
                                          bool through_doors);

bool roll_path_clear(const Game& game, const Machine& machine, Vec2 direction);

// Whether it can walk straight on for that far, looking at every 26 units.
bool walk_path_clear(const Game& game, const Machine& machine, Vec2 direction, float length);

bool leap_point_clear(const Game& game, bool giant, MachineKind kind, Vec3 point, Vec2 facing);
std::optional<Vec3> leap_solve(const Game& game, const Machine& machine, Vec2 landing, float rise,
                               float seconds);
bool leap_plan(Game& game, Machine& machine, LeapStyle style, const MachineSense& sense);

constexpr float LEAP_GRAVITY = 820;  // units a second squared

// Where a leap is after so many seconds.
Vec3 leap_arc(Vec3 start, Vec3 velocity, float seconds);

// Readies the machine's leap to that point, if there is one.
bool leap_aim(const Game& game, Machine& machine, Vec2 landing, float rise, float seconds);
