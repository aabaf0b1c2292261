#include "game/shots.h"

float projectile_speed(const Projectile& shot) {
    switch (shot.type) {
        case ProjectileType::falling_shell:
        case ProjectileType::falling_acid:
            return shot.age >= shot.fall_delay ? PROJECTILE_SPEED[size_t(shot.type)] : 0;
        case ProjectileType::seeker:
            return (shot.from_marine ? 430 : PROJECTILE_SPEED[size_t(shot.type)]) *
                   shot.speed_scale;
        default:
            return PROJECTILE_SPEED[size_t(shot.type)] * shot.speed_scale;
    }
}

void projectiles_step(Game&) {}

void projectile_home(Game&, size_t) {}

ProjectileMove projectile_move(Game&, size_t) {
    return {};
}

ProjectileHits projectile_collide(Game&, size_t, bool, std::optional<ImpactPoint>&) {
    return {};
}

void implosion_pull_step(Game&, Vec3, float, float, bool) {}

float player_hitscan(Game&, size_t, float, float, int, float) {
    return {};
}

void railgun_fire(Game&, size_t, Vec3, Vec3, Vec3, int, uint8_t) {}

std::optional<HangingHit> ray_hit_hanging(const Game&, Vec3, Vec3, float) {
    return {};
}

std::vector<ProjectileRayHit> ray_hit_projectiles(const Game&, Vec3, Vec3, float) {
    return {};
}

void secret_door_shot(Game&, Vec3, Vec3) {}
