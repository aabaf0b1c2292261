/*
 * Carries out a machine's attack at the moment it strikes. `machine_attack_event` looks up the
 * current attack and either settles it here, as with melee, spear and slam, or passes it on by
 * kind. The blows here ignore `target` and test every marine in the game, with the reach of the
 * attack scaled to the machine. Throws go through `marine_shove`, which adds to the marine's
 * velocity.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/combat.h"
#include "game/downed.h"
#include "levels/world.h"

// What a machine's attack does at its moment, and the blows among the attacks.

namespace {

float feet_above(const Player& marine, const Machine& machine) {
    // A marine's position is at its eyes and the machine's at its base, so the eye height comes
    // off first. Negative means the feet are lower than the machine.
    return marine.pos.y - EYE_HEIGHT - machine.pos.y;
}

// Thrown away from the machine, whichever way that is.
void shove_away(const Machine& machine, Player& marine, float strength, float lift) {
    marine_shove(marine, way_to(ground(machine.pos), ground(marine.pos)), strength, lift);
}

// A wide cone; who stands right against the machine is hit behind its back too, but nobody through
// a wall or a shut door.
bool blow_reaches(const Level& level, const Machine& machine, const Player& marine, float reach) {
    const Vec2 offset = ground(marine.pos) - ground(machine.pos);
    const float distance = length(offset);
    if (!marine.alive || distance > reach) return false;
    const float rise = feet_above(marine, machine);
    // Feet may be up to 45 below the machine, or anywhere up to its scaled height; a marine above
    // its top is missed.
    if (rise <= -45 || rise >= machine_scale(machine) * stats_of(machine.kind).height) return false;
    // About 63 degrees to either side. The wrap matters where headings jump: yaw 3.1 and heading
    // -3.1 are 0.08 apart, not 6.2.
    const bool is_ahead = std::abs(angle_wrap(heading_of(offset) - machine.yaw)) < 1.1f;
    // Standing within 26 replaces only the test of the angle; the clear line is needed in either
    // case.
    return (distance < 26 || is_ahead) &&
           world_line_clear(level, machine_aim_point(machine), marine.pos);
}

// A lasher's blow tears the marine off its rope.
void held_marine_release(Game& game, Machine& machine) {
    MachineFight& fight = machine.attack;
    // The id alone is not enough: the marine may have come loose, or be pulled by another machine,
    // and must not be thrown then.
    const auto is_held = [&](const Player& marine) {
        return marine.id == fight.held_marine && (marine.pull.active & 1) &&
               marine.pull.machine == machine.id;
    };
    const auto marine = std::ranges::find_if(game.players, is_held);
    if (marine != game.players.end()) {
        marine->pull.active = 0;
        shove_away(machine, *marine, 210, 150);
    }
    // Reset even if no such marine was found, so the lasher does not stay in the caught state with
    // nobody on the rope.
    fight.lash_state = LashState::idle;
    fight.held_marine = 255;
}

void machine_attack_melee(Game& game, size_t index) {
    Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    const float reach = attack.reach * machine_scale(machine);
    for (size_t i = 0; i < game.players.size(); ++i)
        if (blow_reaches(game.level, machine, game.players[i], reach))
            player_take_damage(game, i, attack.damage);
    // Comes after the damage, while the marine is still where the rope held it. The rope is let go
    // whether or not the blow reached anyone.
    if (machine.attack.lash_state == LashState::caught) held_marine_release(game, machine);
}

// A thrust straight ahead that ends a little within a wall.
void machine_attack_spear(Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    const float scale = machine_scale(machine);
    const Vec2 facing = heading_direction(machine.yaw);
    const Vec3 origin = raised(machine.pos, 40 * scale);
    const Vec3 direction = at_height(facing, 0);
    // The thrust stops at the first wall in its way and 14 beyond: with a wall 60 ahead the reach
    // is 74.
    const float reach =
        world_ray_march(game.level, origin, direction, attack.reach * scale).distance + 14;
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const Vec2 offset = ground(marine.pos) - ground(machine.pos);
        const float along = dot(offset, facing);
        // `facing` has length 1, so this is the distance from the line of the thrust. Facing (1,
        // 0) with the marine at offset (50, 10) gives 50 along and 10 across, which is within the
        // 24 of a machine of scale 1.
        const float across = std::abs(offset.z * facing.x - offset.x * facing.z);
        const float up = std::abs(feet_above(marine, machine));
        if (!marine.alive || along <= 0 || along >= reach) continue;
        if (across >= 24 * scale || up >= 60 * scale) continue;
        // The shove goes first, because it does nothing to a marine that is no longer in play, and
        // the damage may put it in that state.
        marine_shove(marine, facing, 260, 120);
        player_take_damage(game, i, attack.damage);
    }
}

}  // namespace

void marine_shove(Player& marine, Vec2 direction, float strength, float lift) {
    if (marine.state != IN_PLAY) return;
    // Added to what the marine has, so shoves in the same tick pile up. A zero direction leaves
    // just the lift.
    marine.velocity.x += direction.x * strength;
    marine.velocity.z += direction.z * strength;
    marine.velocity.y += lift;
    marine.on_ground = false;
}

void machine_slam(Game& game, size_t index, int damage, float radius) {
    const Machine& machine = game.machines[index];
    const float body = machine_radius(machine);
    particles_burst(game, raised(machine.pos, 3), radius > 60 ? 14 : 5, 0x4A4640, radius + 60,
                    0.12f * body);
    // Without damage a slam is only a burst of dust; nobody is thrown.
    if (damage <= 0) return;
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const float distance = std::max(length(ground(marine.pos) - ground(machine.pos)), 1.0f);
        // With radius 150 and a body of 30, feet at 10 are hit out to 150, but feet at 35 only
        // within 44 of the middle, which is on the machine or right at its edge.
        const float rise = feet_above(marine, machine);
        // Who stands on the machine feels it, who jumps over the wave does not.
        const float reach = rise < 30 ? radius : std::min(radius, body + 14);
        // Feet 30 or more below the machine are out of the wave's reach.
        if (!marine.alive || rise <= -30 || distance >= reach) continue;
        shove_away(machine, marine, 200, 130);
        player_take_damage(game, i, damage);
    }
}

void machine_attack_event(Game& game, size_t index, size_t target, uint8_t event) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    switch (attack.kind) {
        case AttackKind::melee:
            return machine_attack_melee(game, index);
        case AttackKind::spear:
            return machine_attack_spear(game, index);
        case AttackKind::slam:
            return machine_slam(game, index, attack.damage, attack.reach * machine_scale(machine));
        case AttackKind::shot:
            return machine_attack_shot(game, index, target, event);
        case AttackKind::volley:
            return machine_attack_volley(game, index, target, event);
        case AttackKind::throw_:
            return machine_attack_throw(game, index, target, event);
        case AttackKind::lob:
            return machine_attack_lob(game, index, target, event);
        case AttackKind::pods:
            return machine_attack_pods(game, index, target, event);
        case AttackKind::strikes:
            return machine_attack_strikes(game, index, target, event);
        case AttackKind::rail:
            return machine_attack_rail(game, index, target, event);
        case AttackKind::arc:
            return machine_attack_arc(game, index, target, event);
        case AttackKind::lash:
            return machine_attack_lash(game, index, target, event);
        case AttackKind::brood:
            // Even events bear on side 1 and odd ones on side -1, so successive events take turns.
            return machine_spawn_brood_child(game, index, target, event % 2 ? -1 : 1);
        case AttackKind::sweep:  // these go on for longer than a moment
        case AttackKind::beam:
        case AttackKind::mend:
        case AttackKind::cannon:
            return;
    }
}
