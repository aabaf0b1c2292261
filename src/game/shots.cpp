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
