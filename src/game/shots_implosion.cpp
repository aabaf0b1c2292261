/*
 * Drags machines, particles and ragdolls towards a point by one tick's worth per call. The
 * settings travel in one Pull, and machines and particles only gain knockback or velocity here, so
 * the pull builds up over repeated calls. Its hold on them weakens with distance. Dust is stirred
 * up only while the implosion is in flight.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "game/shots.h"
#include "levels/world.h"

// The pull of an implosion.

namespace {

struct Pull {
    Vec3 point{};
    float radius = 0;
    float strength = 0;
    bool in_flight = false;
};

// As many times as heavy as a grey.
float machine_mass(const Machine& machine) {
    // Health counts by its root: 160 health at scale 1 and radius 13 gives sqrt(4) = 2.
    const float scale = machine_scale(machine);
    return std::sqrt(float(machine.max_health) / 40) * scale * stats_of(machine.kind).radius / 13;
}

void machine_pull(Machine& machine, const Pull& pull) {
    const Vec2 way = ground(pull.point) - ground(machine.pos);
    const float distance = length(way);
    const float middle =
        machine.pos.y + 0.5f * stats_of(machine.kind).height * machine_scale(machine);
    // Very near, dividing by the distance would give wild values; beyond the radius the push would
    // turn negative and repel.
    if (distance <= 10 || distance >= pull.radius ||
        std::abs(pull.point.y - middle) >= 0.6f * pull.radius)
        return;
    // The last division makes a unit vector of `way`. Halfway out, half the strength is left.
    const float push = (1 - distance / pull.radius) * pull.strength * TICK / distance;
    // The floor of 0.8 keeps light machines from getting more than 1.25 times the push.
    machine.walk.knockback += way * (push / std::max(machine_mass(machine), 0.8f));
}

void particle_pull(Particle& particle, const Pull& pull) {
    const float reach = 1.25f * pull.radius;
    const Vec3 way = pull.point - particle.pos;
    const float distance = length(way);
    if (distance < 2 || distance >= reach) return;
    const Vec3 direction = way * (1 / distance);
    const float top_speed = pull.in_flight ? 230 : 420;
    // With a top speed of 420, a particle closing in at 400 gains at most 20. One that is already
    // faster is not slowed.
    const float room = std::max(top_speed - dot(particle.vel, direction), 0.0f);
    const float push = 0.6f * pull.strength * (1 - distance / reach) * TICK;
    particle.vel += direction * std::min(push, room);
    if (particle.resting) particle.vel.y += 40;
    particle.resting = false;
}

// Dust rises from the floor below.
void dust_lift(Game& game, Vec3 point) {
    const float floor = level_floor_at(game.level, ground(point));
    // The height is tested first, so a point high above the floor draws no random number.
    if (point.y - floor >= 80 || random_unit(game.rng) >= 14 * TICK) return;
    const float angle = random_unit(game.rng) * TAU;
    const float distance = 30 + 40 * random_unit(game.rng);
    const Vec2 spot = ground(point) + heading_direction(angle) * distance;
    if (world_point_blocked(game.level, spot) ||
        std::abs(level_floor_at(game.level, spot) - floor) > 8)
        return;
    const auto shade = truncate_to<uint32_t>(24 * random_unit(game.rng));
    const float size = 1.2f + random_unit(game.rng);
    if (game.particles.size() >= MAX_PARTICLES) return;
    game.particles.push_back({
        .pos = at_height(spot, floor + 1),
        .vel = {2.2f * (point.x - spot.x), 60 + 2.2f * (point.y - floor),
                2.2f * (point.z - spot.z)},
        .size = size,
        .life = 2.4f,
        .colour = 0x302C2A + shade * 0x010101,
    });
}

}  // namespace

void implosion_pull_step(Game& game, Vec3 point, float radius, float strength, bool in_flight) {
    const Pull pull{point, radius, strength, in_flight};
    for (Machine& machine : game.machines) {
        if (machine_can_be_hit(machine) && !is_stationary_kind(machine.kind))
            machine_pull(machine, pull);
    }
    for (Particle& particle : game.particles) particle_pull(particle, pull);
    for (Ragdoll& ragdoll : game.ragdolls)
        ragdoll_pull(ragdoll, point, radius, strength * 0.12f * TICK, in_flight ? 45 : 90);
    if (in_flight) dust_lift(game, point);
}
