/*
 * Turns the requests gathered from the machines' steps into damage, beams, mines and healing. One
 * switch sends each request to its effect, which works directly on the shared game state. A
 * lasting beam is built from the current attack, cut off at the first solid and shown, and only at
 * full strength does it also burn what it meets. Requests name machines and marines by index, so
 * the lists must keep their order between the asking and the carrying out.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/damage.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/snake_events.h"
#include "enemies/squad.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "levels/world.h"

// What the machines' steps have asked for, carried out after all of them have moved.

namespace {

// Ticks since the machine entered its state: what burns or heals goes by this clock.
uint32_t state_ticks(const Machine& machine) {
    // Rounded, because a quotient just below a whole number would otherwise be cut to the tick
    // before, and effects on every third or fifth tick could be skipped or doubled.
    return round_to<uint32_t>(machine.state_time / TICK);
}

// --- Beams that last

struct BeamLook {
    BeamStyle style;
    EventKind burn;  // where it burns
};
constexpr BeamLook SIEGE_BEAM{BeamStyle::siege, EventKind::siege_burn};
constexpr BeamLook OBELISK_BEAM{BeamStyle::obelisk, EventKind::obelisk_burn};
constexpr BeamLook TYRANT_BEAM{BeamStyle::tyrant, EventKind::tyrant_burn};
constexpr BeamLook CANNON_BEAM{BeamStyle::cannon, EventKind::heavy_beam_hit};
// These only show where it will strike.
constexpr BeamLook SIGHT{BeamStyle::sight, EventKind::siege_burn};
constexpr BeamLook RAIL_SIGHT{BeamStyle::rail_sight, EventKind::siege_burn};

// One tick's beam before it meets anything. Direction must have length 1, since distances along
// the beam are multiplied by it. Damage stays 0 for a beam that only warns.
struct MachineBeam {
    BeamLook look;
    Vec3 start{};
    Vec3 direction{};
    float reach = 0;
    int damage = 0;
};

const BeamLook& beam_look(MachineKind kind) {
    switch (kind) {
        case MachineKind::gardener:
        case MachineKind::siege:
            return SIEGE_BEAM;
        case MachineKind::obelisk:
            return OBELISK_BEAM;
        default:
            return TYRANT_BEAM;
    }
}

// Shows the beam for this tick and tells where it ends.
SolidHit beam_show(Game& game, const Machine& machine, const MachineBeam& beam, float strength) {
    // The returned end also limits the burning, so marines and shots behind a solid are spared.
    const SolidHit end = ray_meet_solids(game, beam.start, beam.direction, beam.reach);
    game.beams.push_back({.start = beam.start,
                          .end = beam.start + beam.direction * end.distance,
                          .strength = strength,
                          .style = beam.look.style,
                          .hostile = true,
                          .owner = machine.id});
    return end;
}

bool beam_touches(const Player& marine, const MachineBeam& beam, float length_now) {
    const Vec2 way = ground(beam.direction);
    // Works on the ground but yields the length along the slanted beam. If the ground part of the
    // direction is 0.8 and the marine stands 80 ahead, this gives 80 * 0.8 / 0.64 = 100. The small
    // bound covers a beam that points straight up or down.
    const float along =
        dot(ground(marine.pos) - ground(beam.start), way) / std::max(dot(way, way), 0.0001f);
    const Vec3 point = beam.start + beam.direction * along;
    // Height of the beam above the marine's feet, as pos lies at eye height. It hits from 4 below
    // the feet to 58 above them, so a marine can be over or under it.
    const float rise = point.y - (marine.pos.y - EYE_HEIGHT);
    return marine.alive && along > 0 && along < length_now + 14 && rise > -4 && rise < 58 &&
           length(ground(marine.pos) - ground(point)) < 20;
}

// Shots of marines that cross a beam burn out.
void beam_burn_shots(Game& game, const MachineBeam& beam, float length_now) {
    for (Projectile& shot : game.projectiles) {
        if (!shot.from_marine || shot.damage <= 0) continue;
        const Vec3 offset = shot.pos - beam.start;
        // Clamped to the beam, so a shot behind the muzzle or past the end is measured from that
        // end point.
        const float along = clamp(dot(offset, beam.direction), 0, length_now);
        // The shot stays in the list, because removing it here would upset the loop; without
        // damage the later beams pass over it.
        if (length(offset - beam.direction * along) < 20) shot.damage = 0;
    }
}

// Marines are hurt in every tick that the beam touches them, props only in every third, and the
// burning is reported in every fifth.
void beam_burn(Game& game, const Machine& machine, const MachineBeam& beam, const SolidHit& end) {
    for (size_t i = 0; i < game.players.size(); ++i)
        if (beam_touches(game.players[i], beam, end.distance))
            player_take_damage(game, i, beam.damage);
    beam_burn_shots(game, beam, end.distance);
    const uint32_t ticks = state_ticks(machine);
    if (ticks % 3 == 0) machine_hit_prop(game, end.prop, 1);
    if (ticks % 5 == 0)
        game_push_sound_event(game, beam.start + beam.direction * end.distance, end.normal,
                              beam.look.burn);
}

// The eyes look along the barrel, which lies elsewhere: both meet at the nearest marine.
Vec3 beam_direction(const Game& game, const Machine& machine, Vec3 muzzle, float reach) {
    const Vec3 view = view_direction(machine.yaw, machine.pitch);
    float nearest = reach;
    for (const Player& marine : game.players)
        if (marine.alive)
            nearest = std::min(nearest, length(ground(marine.pos) - ground(machine.pos)));
    // With no living marine in reach there is nothing to meet at, and the beam simply runs
    // parallel to the view.
    if (nearest >= reach) return view;
    const float height = stats_of(machine.kind).muzzle_height * machine_scale(machine);
    const Vec3 eyes = raised(machine.pos, height);
    // Turns the distance on the ground into one along the pitched view: 300 at a cosine of 0.5
    // becomes 600. The bound of 0.2 keeps it within five times the ground distance when the
    // machine looks steeply up or down.
    const float along = nearest / std::max(std::abs(cosine(machine.pitch)), 0.2f);
    return way_to(muzzle, eyes + view * along);
}

Vec3 cannon_direction(const Machine& machine, Vec3 muzzle, float yaw) {
    const Vec3 offset = machine.attack.aim_point - muzzle;
    // The ground distance counts as at least 60, so a close aim point does not tip the barrel too
    // far. With the point 60 lower and 20 away, the slope is 60 to 60, or 45 degrees, instead of
    // about 72.
    return view_direction(yaw, arc_tangent(offset.y, std::max(length(ground(offset)), 60.0f)));
}

// Runs level from the edge of the machine's body, 40 above its position, whatever its pitch.
MachineBeam spear_sight(const Machine& machine, float reach) {
    const Vec2 facing = heading_direction(machine.yaw);
    const Vec2 edge = ground(machine.pos) + facing * machine_radius(machine);
    return {SIGHT, at_height(edge, machine.pos.y + 40), at_height(facing, 0), reach};
}

// Empty for an attack without a beam, and machine_glow then does nothing.
std::optional<MachineBeam> beam_of(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const MachineAttack& attack = machine_current_attack(machine);
    const float reach = attack.reach * machine_scale(machine);
    const Vec3 muzzle = machine_muzzle_point(game, index, 1);
    switch (attack.kind) {
        case AttackKind::spear:
            return spear_sight(machine, reach);
        case AttackKind::beam:
            return MachineBeam{beam_look(machine.kind), muzzle,
                               beam_direction(game, machine, muzzle, reach), reach, attack.damage};
        case AttackKind::rail:
            // Reaches much further than the attack's own figures say and carries no damage, so
            // even at full strength it is only a sight.
            return MachineBeam{RAIL_SIGHT, muzzle, way_to(muzzle, machine.attack.aim_point),
                               3000 * machine_scale(machine)};
        case AttackKind::cannon: {
            const Vec3 way = cannon_direction(machine, muzzle, cannon_lead_yaw(machine));
            // One attack uses two beams: a harmless sight until the attack state begins, then the
            // beam that burns.
            if (machine.state != MachineState::attack)
                return MachineBeam{SIGHT, muzzle, way, reach};
            return MachineBeam{CANNON_BEAM, muzzle, way, reach, attack.damage};
        }
        default:
            return {};
    }
}

// The cannon will sweep from one sight line to the other.
void cannon_second_sight(Game& game, const Machine& machine, MachineBeam beam, float strength) {
    // The beam was passed by value, so turning it leaves the caller's first sight line as it was.
    // The second lies 1 radian beyond the strike angle.
    beam.direction = cannon_direction(machine, beam.start, machine.attack.strike_angle + 1);
    beam_show(game, machine, beam, 0.8f * strength);
}

// At full strength the beam burns, before that it warns.
void machine_glow(Game& game, size_t index, float strength) {
    const Machine& machine = game.machines[index];
    const auto beam = beam_of(game, index);
    if (!beam) return;
    const AttackKind kind = machine_current_attack(machine).kind;
    if (kind == AttackKind::cannon && machine.state == MachineState::windup)
        cannon_second_sight(game, machine, *beam, strength);
    const SolidHit end = beam_show(game, machine, *beam, strength);
    // Strength alone is not enough: sights have no damage and must not burn shots or props either.
    if (strength >= 1 && beam->damage > 0) beam_burn(game, machine, *beam, end);
}

// --- Blades

// This tick's part of a sweep, between two headings.
void machine_sweep(Game& game, const Machine& machine, float from, float to) {
    const MachineAttack& attack = machine_current_attack(machine);
    if (attack.kind != AttackKind::sweep) return;
    const float scale = machine_scale(machine);
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        const Vec2 offset = ground(marine.pos) - ground(machine.pos);
        const float rise = marine.pos.y - EYE_HEIGHT - machine.pos.y;
        // Measured from the start of this tick's part. From 1.0 to 1.1, a marine at heading 1.04
        // has a turn of 0.04 and is hit, one at 1.2 is not. The start must not be greater than the
        // end, or nobody can be hit.
        const float turn = angle_wrap(heading_of(offset) - from);
        // Judged by the marine's feet: those at 26 times the machine's scale or higher are above
        // the blade, those 45 or more below are under it.
        if (!marine.alive || rise <= -45 || rise >= 26 * scale) continue;
        if (turn >= 0 && turn <= to - from && length(offset) < attack.reach * scale)
            player_take_damage(game, i, attack.damage);
    }
}

// --- Drillers

void driller_surface(Game& game, const Machine& machine) {
    particles_burst(game, raised(machine.pos, 4), 22, 0x584838, 210, 4.5f);
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const float rise = std::abs(marine.pos.y - EYE_HEIGHT - machine.pos.y);
        const float distance = length(ground(marine.pos) - ground(machine.pos));
        // Within 66 on the ground and less than 34 up or down, so a marine on a ledge above is
        // left alone.
        if (!marine.alive || distance >= 66 || rise >= 34) continue;
        marine_shove(marine, way_to(ground(machine.pos), ground(marine.pos)), 170, 230);
        player_take_damage(game, i, 18);
    }
}

void mine_lay(Game& game, const Machine& machine) {
    constexpr int MINES = 4;  // in the whole sector
    const auto is_mine = [](const Projectile& shot) {
        return shot.type == ProjectileType::mine && !shot.from_marine;
    };
    // Counts the mines still lying there, whichever machine laid them; at the limit the request is
    // dropped.
    if (std::ranges::count_if(game.projectiles, is_mine) >= MINES) return;
    game.projectiles.push_back({.pos = raised(machine.pos, 4),
                                .dir = Vec3{1},
                                .life = 25,
                                .damage = 10,
                                .type = ProjectileType::mine});
}

// --- The others

void machine_mend(Game& game, size_t index) {
    Machine& mender = game.machines[index];
    const auto is_patient = [&](const Machine& machine) {
        return machine.id == mender.attack.mend_target && machine_can_be_hit(machine);
    };
    const auto patient = std::ranges::find_if(game.machines, is_patient);
    // The target was chosen some ticks ago and may be gone or no longer open to hits. Setting it
    // to 0 means none until mend_targets_step finds another.
    if (patient == game.machines.end()) {
        mender.attack.mend_target = 0;
        return;
    }
    game.beams.push_back({.start = machine_muzzle_point(game, index, 1),
                          .end = machine_aim_point(*patient),
                          .strength = 0.45f,
                          .style = TYRANT_BEAM.style,
                          .hostile = true,
                          .owner = mender.id});
    // One point on every third tick of the mender's state, never above full health. The beam shows
    // in every tick, even once nothing is left to heal.
    if (state_ticks(mender) % 3 == 0 && patient->health < patient->max_health) patient->health += 1;
}

// Acid swallows a machine that runs into it.
void machine_drown(Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const Vec2 facing = heading_direction(machine.yaw);
    // The damage is all the health it has left. The source lies 50 behind it and the push points
    // ahead, so both agree that it goes forward.
    machine_take_damage(game, index,
                        {.damage = machine.health,
                         .source = ground(machine.pos) - facing * 50,
                         .push = facing * 240});
}

}  // namespace

// The meaning of a, b and value depends on the kind: two headings for a sweep, the strength for a
// glow, the index of the prop for a rammed one. The switch has no default, so a new kind does
// nothing until it gets its own case.
void run_machine_request(Game& game, const MachineRequest& request) {
    const auto& [index, target, event] = request;
    const Machine& machine = game.machines[index];
    switch (event.kind) {
        case StepEventKind::none:
            return;
        case StepEventKind::attack:
            // A machine with a body takes the snake's path here, and again when it breaks through
            // the ground.
            if (machine.body) return snake_attack_event(game, index, target, event.index);
            return machine_attack_event(game, index, target, event.index);
        case StepEventKind::sweep:
            return machine_sweep(game, machine, event.a, event.b);
        case StepEventKind::glow:
            return machine_glow(game, index, event.a);
        case StepEventKind::broke_through:
            if (machine.body) return serpent_break_through(game, index);
            return driller_surface(game, machine);
        case StepEventKind::mine:
            return mine_lay(game, machine);
        case StepEventKind::impact:
            // Only the second number grows with the size of the machine.
            return machine_slam(game, index, int(event.a), event.b * machine_scale(machine));
        case StepEventKind::mend:
            return machine_mend(game, index);
        case StepEventKind::rammed_prop:
            machine_slam(game, index, 0, 0);
            return machine_hit_prop(game, event.value, 120);
        case StepEventKind::in_liquid:
            return machine_drown(game, index);
    }
}
