#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "render_scene/sprites_build.h"

// Light that gathers where a machine's attack will come from, while it winds up.

namespace {

struct Charge {
    const Machine& machine;
    Vec3 place{};     // where the light gathers
    float power = 0;  // how far the wind-up has come, 0 to 1
    float clock = 0;
};

// What turns or jumps ever faster: its phase after `start` steps a second at first and `more` of
// them at the end. A rate that changes must not be multiplied by the clock: late in a game the
// phase would leap from picture to picture.
float growing_phase(const Charge& charge, float start, float more) {
    return (start + more / 2 * charge.power) * charge.machine.state_time;
}

void charge_glow(SpriteBuilder& out, Vec3 place, float size, Vec3 colour, float strength) {
    glow_push(out, place, size, colour, strength, MARK_FULL);
}

// It trembles before the shot.
void rail_push(SpriteBuilder& out, const Charge& charge) {
    const float c = charge.power;
    const float tremble = c < 0.75f ? 1 : 0.6f + 0.4f * std::abs(std::sin(40 * charge.clock));
    const float strength = (0.3f + 0.9f * c) * tremble;
    if (charge.machine.form < FIRST_SHOULDER_FORM)
        charge_glow(out, charge.place, 14 * c + 8, {0.8f, 0.35f, 1}, strength);
    else
        charge_glow(out, charge.place, 9 * c + 5, {1, 0.22f, 0.12f}, strength);
}

// One before each tube.
void rockets_push(SpritePass& pass, size_t index, const Charge& charge) {
    const float c = charge.power;
    const float tremble = c <= 0.7f ? 1 : 0.75f + 0.25f * std::sin(55 * charge.clock);
    const Vec2 ahead = heading_direction(charge.machine.yaw) * 2;
    for (const float side : {-1.0f, 1.0f}) {
        const Vec3 place = machine_muzzle_point(pass.game, index, side) + at_height(ahead, 0);
        charge_glow(pass.out, place, 12 * c + 6, {1, 0.45f, 0.15f}, (c + 0.35f) * tremble);
        charge_glow(pass.out, place, 4 * c + 2.5f, {1, 0.92f, 0.7f}, (0.3f + 0.7f * c) * tremble);
    }
}

// -1 to 1 from the lowest byte.
float swing(uint64_t hash) {
    return float(hash & 0xFF) / 127.5f - 1;
}

// Four sparks on a crooked line.
void arc_push(SpriteBuilder& out, const Charge& charge, uint64_t hash) {
    const float c = charge.power;
    const Vec3 way = unit({swing(hash), 0.8f * swing(hash >> 8), swing(hash >> 16)});
    const float reach = 6 + 20 * c * (0.5f + 0.5f * std::abs(swing(hash >> 24)));
    Vec3 point;
    for (int k = 1; k <= 4; ++k) {
        const uint64_t bits = hash >> (4 * k + 32);
        const Vec3 off{swing(bits), swing(bits >> 2), swing(bits >> 4)};
        point = charge.place + (way * reach + off * 2.5f) * (float(k) / 4);
        charge_glow(out, point, 1.8f + 1.4f * c, {0.7f, 0.9f, 1}, 0.6f + 0.5f * c);
    }
    charge_glow(out, point, 3 + 2 * c, {0.5f, 0.8f, 1}, 0.3f + 0.4f * c);
}

void arcs_push(SpriteBuilder& out, const Charge& charge) {
    const float c = charge.power;
    charge_glow(out, charge.place, 12 * c + 5, {0.45f, 0.8f, 1}, 0.35f + 0.9f * c);
    const auto step = truncate_to<uint64_t>(growing_phase(charge, 14, 26));
    const auto arcs = truncate_to<uint64_t>(6 * c) + 3;
    for (uint64_t arc = 0; arc < arcs; ++arc)
        arc_push(out, charge, stable_hash(charge.machine.id, step, arc));
}

// Three of them go round the muzzle.
void sparks_push(SpriteBuilder& out, const Charge& charge) {
    const float c = charge.power;
    for (const float start : {0.0f, 2.094f, 4.188f}) {
        const float turn = growing_phase(charge, 8, 40) + start;
        const Vec3 off{4 * c * std::cos(turn), 4 * c * std::sin(turn), 2 * std::cos(turn)};
        charge_glow(out, charge.place + off, 2 * c + 2, {1, 0.8f, 0.4f}, 0.6f * c);
    }
}

void shot_push(SpriteBuilder& out, const Charge& charge, ProjectileType shot) {
    const float c = charge.power;
    if (shot == ProjectileType::siege_shell)
        charge_glow(out, charge.place, 12 * c + 8, {1, 0.5f, 0.2f}, 0.2f + 0.6f * c);
    if (shot == ProjectileType::plasma)
        charge_glow(out, charge.place, 10 * c + 6, {1, 0.2f, 0.1f}, 0.3f + 0.9f * c);
    if (shot != ProjectileType::bullet) return;
    charge_glow(out, charge.place, 8 * c + 5, {1, 0.6f, 0.25f}, 0.25f + 0.7f * c);
    sparks_push(out, charge);
}

// Snakes breathe; all others have a muzzle.
Vec3 charge_place(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    if (machine.body) return machine.body->spine.joints.front();
    return machine_muzzle_point(game, index, 1);
}

void charge_push(SpritePass& pass, size_t index) {
    const Machine& machine = pass.game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    const float power =
        machine.state_length > 0 ? clamp(machine.state_time / machine.state_length, 0, 1) : 0;
    const Charge charge{machine, charge_place(pass.game, index), power, pass.game.clock};
    if (attack.kind == AttackKind::rail) rail_push(pass.out, charge);
    if (attack.kind == AttackKind::arc) arcs_push(pass.out, charge);
    if (attack.kind == AttackKind::shot) shot_push(pass.out, charge, attack.projectile);
    if (attack.kind == AttackKind::pods && attack.projectile == ProjectileType::machine_rocket)
        rockets_push(pass, index, charge);
}

}  // namespace

void drawn_charges(SpritePass& pass) {
    const auto& machines = pass.game.machines;
    for (size_t i = 0; i < machines.size(); ++i) {
        const bool winds_up = machines[i].alive && machines[i].state == MachineState::windup;
        if (winds_up) charge_push(pass, i);
    }
}
