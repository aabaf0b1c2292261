#pragma once

#include <array>
#include <optional>
#include <vector>

#include "game/game.h"
#include "levels/world.h"

// Shots that fly, and shots that strike at once. Directions are unit vectors.

// Units a second by ProjectileType, before the projectile's own factor. Seekers of marines and what
// falls from the sky have their own rule in `projectile_speed`.
constexpr std::array<float, PROJECTILE_TYPES> PROJECTILE_SPEED{
    330, 720, 470, 290, 360, 230, 0,   520, 400, 230, 0,
    470, 900, 190, 430, 270, 300, 720, 720, 330, 820, 340};

// Of shots that fall, in units a second squared.
constexpr float SHOT_GRAVITY = 620;

// The velocity with which a shot that falls comes from one point to another in that time.
constexpr Vec3 lob_velocity(Vec3 from, Vec3 to, float seconds) {
    return (to - from) * (1 / seconds) + Vec3{0, 0.5f * SHOT_GRAVITY * seconds, 0};
}

// Units a second at the moment; 0 while a falling shot still waits above.
float projectile_speed(const Projectile& shot);

// What it raises when it ends; it also colours the flash where it starts.
EventKind projectile_event(const Projectile& shot);

// By ProjectileType: how near they have to come.
constexpr std::array<float, PROJECTILE_TYPES> PROJECTILE_RADIUS{
    14, 8, 16, 15, 14, 11, 12, 9, 15, 18, 30, 8, 6, 16, 9, 13, 8, 12, 12, 11, 9, 15};

// All projectiles: they home, fly, strike and burst.
void projectiles_step(Game& game);

void projectile_home(Game& game, size_t projectile);

// Where a shot ends, and the way in which its effect faces.
struct ImpactPoint {
    Vec3 point{};
    Vec3 direction{};
};

// How far a projectile has come in this tick.
struct ProjectileMove {
    bool finished = false;
    std::optional<ImpactPoint> impact{};  // none where it has only run out
};
ProjectileMove projectile_move(Game& game, size_t projectile);

struct TitanHit {
    size_t titan = 0;
    TitanRayHit hit{};
};

// What a projectile touches, at most one of each; by position in their lists.
struct ProjectileHits {
    std::optional<size_t> projectile{};
    std::optional<size_t> machine{};
    std::optional<size_t> marine{};
    std::optional<size_t> prop{};
    std::optional<size_t> eye{};
    std::optional<uint64_t> support{};  // as for `drop_load_support_hit`
    std::optional<TitanHit> titan{};
};
// A touch finishes its flight and gives it an impact.
ProjectileHits projectile_collide(const Game& game, size_t projectile, ProjectileMove& move);

// Drags machines, marines, bodies and debris toward the point for one tick. `in_flight`: the shot
// itself pulls, not yet the field that it leaves.
void implosion_pull_step(Game& game, Vec3 point, float radius, float strength, bool in_flight);

// One ray from the marine's eye. Gives the distance at which it ended.
float player_hitscan(Game& game, size_t marine, float yaw, float pitch, int damage, float reach);

// The slug goes through machines. It starts at the eye and is seen from the muzzle.
void railgun_fire(Game& game, size_t marine, Vec3 eye, Vec3 direction, Vec3 muzzle, int damage,
                  uint8_t marine_id);

struct SolidHit {
    float distance = 0;
    Vec3 normal{};
    std::optional<size_t> prop{};  // that stands there
};
// Where a ray ends before it meets machines: at a wall, a titan or a prop.
SolidHit ray_meet_solids(const Game& game, Vec3 origin, Vec3 direction, float length);

struct HangingHit {
    float distance = 0;
    uint64_t value = 0;  // as for `drop_load_support_hit`
};
std::optional<HangingHit> ray_hit_hanging(const Game& game, Vec3 origin, Vec3 direction,
                                          float limit);

struct ProjectileRayHit {
    float distance = 0;
    size_t projectile = 0;
};
// Those that can be shot down, the nearest first.
std::vector<ProjectileRayHit> ray_hit_projectiles(const Game& game, Vec3 origin, Vec3 direction,
                                                  float limit);

// A shot at a wall that is a secret door opens it.
void secret_door_shot(Game& game, Vec3 point, Vec3 normal);
