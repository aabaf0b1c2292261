/*
 * Turns the timed events of a coil's or serpent's attack into damage, shoves, projectiles and
 * particles. snake_attack_event picks the blow from the machine's kind and attack index, and the
 * blow measures from the joints of the spine, with the head at joint 0. Drill and tail share the
 * body's struck list, which keeps repeated events of one attack from hitting a marine twice; bite
 * and eruption do not consult it. serpent_break_through stands apart: it marks the hole in the
 * floor, and hurts marines only in the leap state.
 */
#include "enemies/snake_events.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/shots.h"
#include "levels/world.h"

namespace {

// Bites every living marine in range, not just the target, whose index is not passed in.
void coil_bite(Game& game, const Machine& machine) {
    const MachineAttack& attack = machine_current_attack(machine);
    const Vec3 head = machine.body->spine.joints[0];
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        // A marine's pos is at eye height, so this compares the head with their feet: it has to be
        // less than 10 below them and less than 40 above.
        const float rise = head.y - (marine.pos.y - EYE_HEIGHT);
        const float distance = length(ground(marine.pos) - ground(head));
        if (marine.alive && distance < attack.reach + 14 && rise > -10 && rise < 40)
            player_take_damage(game, i, attack.damage);
    }
}

// Where the drop of fire number `event` lands, seen from the head: they sweep from one side to the
// other, in turns a little to the left and short or to the right and far.
Vec2 breath_offset(Game& game, Vec2 way, uint8_t event, size_t events) {
    const float distance = std::max(length(way), 1.0f);
    // Runs from -0.5 for the first drop to 0.5 for the last: with 5 events, number 1 gets -0.25.
    // Counting at least 2 events keeps the divisor from being zero.
    const float sweep = float(event) / float(std::max(events, size_t(2)) - 1) - 0.5f;
    const float turn = event % 2 ? 0.5f : -0.5f;
    // With 5 events, drop 0 lies at -35 - 110 = -145 and drop 3 at 35 + 55 = 90, before the random
    // part.
    const float aside = 70 * turn + 220 * sweep + 40 * (random_unit(game.rng) - 0.5f);
    const float ahead = distance + 60 * turn + 50 * (random_unit(game.rng) - 0.5f);
    const Vec2 direction = way * (1 / distance);
    return direction * ahead + Vec2{-direction.z, direction.x} * aside;
}

void serpent_breathe(Game& game, const Machine& machine, const Player& marine, uint8_t event) {
    constexpr float SPEED = shot_row(ProjectileType::breath).speed;
    const Vec3 head = machine.body->spine.joints[0];
    // At an aim_skill of 1 this leads the marine by 0.4 seconds of their movement.
    const Vec2 lead = ground(marine.velocity) * (0.4f * machine.sight.aim_skill);
    const size_t events = machine_current_attack(machine).event_times.size();
    const Vec2 offset =
        breath_offset(game, ground(marine.pos) + lead - ground(head), event, events);
    const Vec2 goal = ground(head) + offset;
    const float floor = level_floor_at(game.level, goal);
    // Flight time grows with distance: 190 away takes 0.5 seconds, and from 608 on it stays at
    // 1.6, well within the projectile's life of 3.
    const float seconds = clamp(length(offset) / 380, 0.45f, 1.6f);
    const float speed_scale = 1 + 0.1f * float(machine.tier);
    // Not a unit vector: it is the lob's velocity divided by the shot's speed, so that dir times
    // SPEED times speed_scale gives that velocity back. Change speed_scale here and in the
    // projectile together.
    const Vec3 direction =
        lob_velocity(head, at_height(goal, floor + 4), seconds) * (1 / (SPEED * speed_scale));
    game.projectiles.push_back({.pos = head,
                                .dir = direction,
                                .life = 3,
                                .speed_scale = speed_scale,
                                .type = ProjectileType::breath,
                                .gravity = true});
}

// From the middle of a marine to a piece of the body.
float body_distance(const Player& marine, Vec3 a, Vec3 b) {
    const Vec3 middle = raised(marine.pos, -20);
    const Vec3 piece = b - a;
    // The share of the piece at which it comes nearest, held to its ends: for a piece 80 long and
    // a marine 100 along its line, 1.25 becomes 1 and the distance is 20. The tiny minimum lets a
    // piece of no length count as a point.
    const float along = clamp(dot(middle - a, piece) / std::max(dot(piece, piece), 1e-9f), 0, 1);
    return length(middle - a - piece * along);
}

// Each attack strikes a marine once, however long they touch.
bool can_be_struck(const Machine& machine, const Player& marine) {
    return marine.alive && std::ranges::count(machine.body->struck, marine.id) == 0;
}

// Callers ask can_be_struck first; noting the id here is what turns that answer to false for later
// events.
void serpent_strike(Game& game, Machine& machine, size_t index, Vec2 way, float strength,
                    float lift) {
    Player& marine = game.players[index];
    marine_shove(marine, way, strength, lift);
    player_take_damage(game, index, machine_current_attack(machine).damage);
    machine.body->struck.push_back(marine.id);
}

// Throws marines along the machine's heading, not away from the body.
void serpent_drill(Game& game, Machine& machine) {
    if (machine_current_attack(machine).kind != AttackKind::melee) return;
    const auto& joints = machine.body->spine.joints;
    for (size_t i = 0; i < game.players.size(); ++i)
        if (can_be_struck(machine, game.players[i]) &&
            body_distance(game.players[i], joints[0], joints[1]) < 90)
            serpent_strike(game, machine, i, heading_direction(machine.yaw), 340, 180);
}

// Needs at least five segments, or the unsigned start of the loop wraps around; serpent_lash_out
// checks that first. The last segment reads one joint past its own index, so there must be one
// more joint than segments.
bool tail_touches(const ChainBody& body, const Player& marine) {
    const auto& joints = body.spine.joints;
    const size_t segments = body.segment_kinds.size();
    for (size_t i = segments - 5; i < segments; ++i) {
        const float radius = body.segment_kinds[i] == SegmentKind::tail ? 58 : 72;
        if (body_distance(marine, joints[i], joints[i + 1]) < radius) return true;
    }
    return false;
}

void serpent_lash_out(Game& game, Machine& machine) {
    const ChainBody& body = *machine.body;
    const size_t segments = body.segment_kinds.size();
    if (machine_current_attack(machine).kind != AttackKind::sweep || segments < 5) return;
    // The tail beats outward from the joint where the third link from the end begins, so marines
    // fly away from there.
    const Vec2 root = ground(body.spine.joints[segments - 3]);
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        if (can_be_struck(machine, marine) && tail_touches(body, marine))
            serpent_strike(game, machine, i, way_to(root, ground(marine.pos)), 380, 200);
    }
}

// Throws everybody around the hole away.
void eruption_strike(Game& game, Vec3 hole) {
    constexpr float REACH = 150;
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const float distance = std::max(length(ground(marine.pos) - ground(hole)), 1.0f);
        const float rise = std::abs(marine.pos.y - EYE_HEIGHT - hole.y);
        if (!marine.alive || distance >= REACH || rise >= 60) continue;
        // Falls from 1 at the hole to 0.5 at the edge of REACH: at 75 it is 0.75, for a shove of
        // 225, a lift of 240 and 18 damage.
        const float force = 1 - 0.5f * distance / REACH;
        marine_shove(marine, way_to(ground(hole), ground(marine.pos)), 300 * force, 320 * force);
        player_take_damage(game, i, int(24 * force));
    }
}

}  // namespace

// The machine of a serpent needs a body here, and target must be a valid player index for attack
// 0, the only one that uses it.
void snake_attack_event(Game& game, size_t index, size_t target, uint8_t event) {
    Machine& machine = game.machines[index];
    if (machine.kind != MachineKind::serpent) return coil_bite(game, machine);
    switch (machine.attack.index) {
        case 0:
            return serpent_breathe(game, machine, game.players[target], event);
        case 1:
            return serpent_drill(game, machine);
        default:
            return serpent_lash_out(game, machine);
    }
}

void serpent_break_through(Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const ChainBody& body = *machine.body;
    // Without a surface point the latest surfacing serves as the place; with neither there is
    // nothing to show.
    if (!body.surface_point && body.recent_surfacings.empty()) return;
    const Vec3 place =
        body.surface_point ? *body.surface_point : body.recent_surfacings.back().point;
    const Vec3 hole = at_height(place, level_floor_at(game.level, ground(place)));
    const bool erupts = machine.state == MachineState::leap;
    particles_burst(game, hole + Vec3{0, 6, 0}, erupts ? 40 : 22, 0x584838, 320, 7);
    particles_burst(game, hole + Vec3{0, 4, 0}, 18, 0x3A3430, 200, 11);
    particles_burst(game, hole + Vec3{0, 10, 0}, 14, 0xFF8A30, 260, 1.6f);
    // Dust like that of a blast: nobody sees through it.
    game_append_event(game, EventClass::blast, EventKind::burst, hole + Vec3{0, 20, 0}, {0, 1, 0},
                      erupts ? 1.6f : 1, 0.5f);
    if (erupts) eruption_strike(game, hole);
}
