/*
 * Moves debris and dead bodies, and keeps the places from which drawing starts between two ticks.
 * A particle falls, drifts round obstacles, bounces and at last rests, while ragdolls leave their
 * motion to ragdoll_step and are woken here when a lift carries them. The lists of earlier places
 * match their things by index, so the places must be saved before a tick moves or removes
 * anything. The sight test at the end belongs to no body; it works on points alone.
 */
#include <algorithm>
#include <cmath>

#include "enemies/parts.h"
#include "game/game_tick.h"
#include "levels/world.h"
#include "rigs/ragdoll.h"

// What flies about and falls: debris and dead bodies.

namespace {

constexpr float GRAVITY = 900;
constexpr float BOUNCE = -0.42f;
constexpr float HARD_LANDING = 45;  // below this speed nothing bounces
constexpr float FLOOR_DRAG = 53.0f / 60;
constexpr float LOWEST_BODY = -900;

std::vector<Vec3> places_of(const auto& list) {
    std::vector<Vec3> places;
    places.reserve(list.size());
    for (const auto& entry : list) places.push_back(entry.pos);
    return places;
}

void particle_land(Particle& particle, float ground) {
    particle.pos.y = ground;
    // A fall at 100 comes back up at 42, while one at 30 stops dead.
    particle.vel.y = particle.vel.y < -HARD_LANDING ? particle.vel.y * BOUNCE : 0;
    // The drag counts once per tick of contact and is not scaled by TICK, so a change of the tick
    // rate would change how far debris slides.
    particle.spins *= FLOOR_DRAG;
    particle.vel.x *= FLOOR_DRAG;
    particle.vel.z *= FLOOR_DRAG;
    // 49 is 7 squared: a particle rests once it is slower than 7 and hardly spins about x.
    // particles_step then no longer moves it, and just its life runs on.
    if (dot(particle.vel, particle.vel) >= 49 || std::abs(particle.spins.x) >= 0.2f) return;
    particle.vel = particle.spins = {};
    particle.resting = true;
}

// First along x, then along z, and back from what is in the way.
void particle_drift(const Level& level, Particle& particle) {
    constexpr float ROUNDING = 0.01f;
    Vec3& pos = particle.pos;
    Vec3& vel = particle.vel;
    const float x = pos.x + vel.x * TICK;
    const float z = pos.z + vel.z * TICK;
    const auto fits = [&](Vec2 at, float radius) {
        return world_circle_fits(level, at, radius, pos.y, false);
    };
    // Mostly one circle round both steps has room, and then each of them has.
    const float half = std::abs(z - pos.z) / 2;
    // The circle sits midway between the old and the new z and is wider by half the step, so it
    // covers both circles tested below. From z 10 to 14 with size 3 it reaches from 6.99 to 17.01.
    // One test then stands for two with the same result; if it fails, that proves nothing yet.
    if (fits({x, (pos.z + z) / 2}, particle.size + half + ROUNDING)) {
        pos.x = x;
        pos.z = z;
        return;
    }
    if (fits({x, pos.z}, particle.size)) {
        pos.x = x;
    } else {
        vel.x *= BOUNCE;
    }
    // Uses the x reached above, so a particle stopped along x can still slide along z, and none
    // cuts a corner.
    if (fits({pos.x, z}, particle.size)) {
        pos.z = z;
    } else {
        vel.z *= BOUNCE;
    }
}

void particle_fly(const Level& level, Particle& particle) {
    Vec3& pos = particle.pos;
    Vec3& vel = particle.vel;
    vel.y -= GRAVITY * TICK;
    particle_drift(level, particle);
    pos.y += vel.y * TICK;

    // Looked up after the drift, so floor and ceiling are those of the cell it has come to. Both
    // are moved in by the size, which keeps the particle's edge and not its middle on the surface.
    const Cell cell = world_cell_at(ground(pos));
    const float floor = world_floor_at(level, cell) + particle.size;
    const float ceiling = world_ceiling_at(level, cell) - particle.size;
    if (pos.y <= floor) {
        particle_land(particle, floor);
    } else if (pos.y >= ceiling) {
        pos.y = ceiling;
        // One that already falls keeps its speed; turning it would press it up against the ceiling
        // again.
        if (vel.y > 0) vel.y *= BOUNCE;
    }
    particle.angles += particle.spins * TICK;
}

bool has_fallen_out_of_the_world(const Ragdoll& ragdoll) {
    // There is no average of nothing, so a ragdoll without bodies stays.
    if (ragdoll.bodies.empty()) return false;
    float sum = 0;
    for (const RagdollBody& body : ragdoll.bodies) sum += body.position.y;
    // Written as "not above", so that a height that is not a number also counts as fallen and the
    // ragdoll goes.
    return !(sum / float(ragdoll.bodies.size()) > LOWEST_BODY);
}

// However long it has lain there, it rides with the lift.
bool is_carried(const Level& level, const Ragdoll& ragdoll) {
    return std::ranges::any_of(ragdoll.bodies, [&](const RagdollBody& body) {
        const Cell cell = world_cell_at(ground(body.position));
        const MovingFloor* const lift = world_lift_at(level, cell);
        return lift && lift->moving;
    });
}

}  // namespace

void game_save_previous_positions(Game& game) {
    PreviousState& previous = game.previous;
    // The assignment replaces the whole state, so the lists not named here start empty and the
    // loops below can append to them.
    previous = {.marines = places_of(game.players),
                .machines = places_of(game.machines),
                .projectiles = places_of(game.projectiles)};
    for (const Particle& particle : game.particles)
        previous.particles.push_back({particle.pos, particle.angles});
    for (const Door& door : game.level.doors) previous.doors.push_back(door.openness);
    for (const MovingFloor& lift : game.level.lifts) previous.lifts.push_back(lift.t);
}

void particles_step(Game& game) {
    for (Particle& particle : game.particles) {
        particle.life -= TICK;
        if (!particle.resting) particle_fly(game.level, particle);
    }
    erase_with_places(game.particles, game.previous.particles,
                      [](const Particle& particle) { return particle.life <= 0; });
}

void ragdolls_step(Game& game) {
    // Asked once for all, which spares looking up the cell of each body while the lifts stand
    // still.
    const bool lifts_move = std::ranges::any_of(game.level.lifts, &MovingFloor::moving);
    for (Ragdoll& ragdoll : game.ragdolls) {
        // Woken before its step, so that it moves with the lift in this very tick.
        if (lifts_move && ragdoll.frozen && is_carried(game.level, ragdoll)) ragdoll_wake(ragdoll);
        ragdoll_step(ragdoll, TICK, game.level);
        // 0 means that the fade has not begun, and this line does not begin it. Once above 0 it
        // grows by 0.01 a tick, so the ragdoll is gone after about 100 ticks.
        if (ragdoll.fade > 0) ragdoll.fade += 0.01f;
    }
    std::erase_if(game.ragdolls, [](const Ragdoll& ragdoll) {
        return ragdoll.fade >= 1 || has_fallen_out_of_the_world(ragdoll);
    });
}

bool game_point_visible_from(const Game& game, Vec3 from, Vec3 to) {
    constexpr float MARGIN = 6;  // off the floor and the ceiling
    const Level& level = game.level;
    if (world_point_blocked(level, ground(from))) return false;
    const Cell cell = world_cell_at(ground(from));
    // With the floor at 0 and the ceiling at 128, y must lie between 6 and 122. The cheap tests
    // come before the line through the level.
    if (!(from.y > world_floor_at(level, cell) + MARGIN)) return false;
    if (!(from.y < world_ceiling_at(level, cell) - MARGIN)) return false;
    return world_line_clear(level, from, to);
}
