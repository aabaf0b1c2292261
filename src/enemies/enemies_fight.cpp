/*
 * Takes a machine's attack from choice to recovery. machine_pick_ready_attack tests the list in
 * order, and machine_choose_attack stores the index and enters the first state: wind-up, aim,
 * deploy, or a recovery spent changing weapons. An attack ends through attack_finish, or through
 * attack_give_up when the aim never settles; both set the waits that hold back later attacks.
 * recover_finish then leads on from recovery. The lash has its own path, where lash_state decides
 * when the attack may end, and the stored index ties all these steps to the same attack.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/brain.h"
#include "enemies/enemies.h"
#include "enemies/zones.h"

// How attacks are chosen, begun and ended.

namespace {

// Serves as both the attack index and the cooldown slot of the lash, so the lash must stay second
// in the list of a machine that uses it.
constexpr size_t LASH_SLOT = 1;
constexpr int BROOD_LIMIT = 4;

// Exactly half doesn't count: of 100 health, 49 is below and 50 is not.
bool is_below_half(const Machine& machine) {
    return 2 * machine.health < machine.max_health;
}

float wounded_factor(const Machine& machine) {
    return is_below_half(machine) ? timings_of(machine.kind).wounded_factor : 1;
}

float rank_factor(const Machine& machine) {
    return machine.rank == MachineRank::champion ? 0.82f : 1;
}

// Attacks past the last slot share it: with three slots, index 4 uses slot 2. attack_is_ready
// clamps in the same way, and the two must agree or a cooldown would be set in one slot and read
// from another.
float& current_cooldown(Machine& machine) {
    MachineFight& attack = machine.attack;
    return attack.cooldowns[std::min(size_t(attack.index), attack.cooldowns.size() - 1)];
}

// What the attack needs besides its gun.
bool attack_has_means(const Machine& machine, const MachineAttack& attack) {
    // Keeps the zones the attack depends on that are still unbroken. If it depends on zones 1 and
    // 2 and just zone 1 is broken, one bit remains and the attack stays; it is lost once both are
    // gone.
    const int whole = ~machine.parts.broken_zones & attack.lost_with;
    if (attack.lost_with != 0 && whole == 0) return false;
    if (attack.kind == AttackKind::brood) return machine.attack.brood_count < BROOD_LIMIT;
    // A mend target of 0 stands for none.
    return attack.kind != AttackKind::mend || machine.attack.mend_target != 0;
}

// Only close attacks go without the squad's leave to shoot.
bool attack_needs_token(AttackKind kind) {
    return kind != AttackKind::melee && kind != AttackKind::slam && kind != AttackKind::lash;
}

bool attack_is_in_range(const Machine& machine, const MachineSense& sense,
                        const MachineAttack& attack) {
    const bool close = attack.kind == AttackKind::melee;
    // Dividing by the scale lets one range table serve all sizes: at scale 1.5, a target 6 away is
    // tested as 4.
    const float distance =
        (close ? sense.ground_distance : sense.eye_distance) / machine_scale(machine);
    // The upper end is excluded, so of two attacks whose ranges meet at a distance, just the
    // farther one accepts it.
    return distance >= attack.min_range && distance < attack.max_range;
}

bool attack_is_aimed(const Machine& machine, const MachineSense& sense,
                     const MachineAttack& attack) {
    // Wrapping the difference measures the short way round, so yaws on either side of the wrap
    // point don't look a full turn apart.
    const float error = std::abs(angle_wrap(attack_aim_yaw(machine, sense, attack) - machine.yaw));
    // Who stands firm can still turn during the wind-up.
    const float turn =
        turning_of(machine.kind).turn_rate * 0.8f * clamp(attack.windup_time, 0.3f, 0.6f);
    const float allowance = machine.turn.sign == 0 ? turn : 0;
    return error <= attack_aim_tolerance(machine.kind, attack) + allowance;
}

bool attack_is_ready(const Machine& machine, const MachineSense& sense, uint8_t index) {
    const MachineFight& fight = machine.attack;
    const MachineAttack& attack = machine_attack_list(machine.kind, machine.form)[index];
    if (fight.cooldowns[std::min(size_t(index), fight.cooldowns.size() - 1)] > 0) return false;
    if (!attack_is_in_range(machine, sense, attack)) return false;
    if (attack.same_level && !sense.same_level) return false;
    if (!machine.tactic.has_token && attack_needs_token(attack.kind)) return false;
    if (!attack_usable(machine, index)) return false;
    // Such an attack needs a nonzero turn sign, which also takes away the turning allowance in
    // attack_is_aimed, so it has to be within the plain tolerance already.
    if (attack.needs_aim && !(fight.aim_time > 0.9f && machine.turn.sign != 0)) return false;
    return attack_is_aimed(machine, sense, attack);
}

bool counts_as_shot(const Machine& machine, AttackKind kind) {
    switch (kind) {
        case AttackKind::shot:
        case AttackKind::throw_:
        case AttackKind::lob:
            return true;
        case AttackKind::pods:
        case AttackKind::rail:
        case AttackKind::arc:
            // These kinds count as shots only from the first shoulder form on; in earlier forms
            // they neither use up peek shots nor lead to a request for cover.
            return machine.form >= FIRST_SHOULDER_FORM;
        default:
            return false;
    }
}

void shot_count(Machine& machine) {
    MachineFight& fight = machine.attack;
    MachineTactic& tactic = machine.tactic;
    if (has_trait(machine.kind, Trait::dashes)) {
        fight.dodge_request = fight.dash_after_attack = true;
        fight.dodge_cooldown = 0;
    }
    // Stops at 255, as wrapping round to 0 would lose the count.
    fight.shots_fired = uint8_t(std::min(fight.shots_fired + 1, 255));
    if (tactic.mode == TacticMode::peek && tactic.peek_shots > 0) tactic.peek_shots -= 1;
    const int limit = moves_of(machine.kind).shots_in_place;
    // Shots fired in a tactic or during its cooldown stay counted. With a limit of 3 and four
    // shots fired meanwhile, the next free shot asks for cover at once. A limit of 0 means the
    // kind never asks here.
    if (tactic.mode != TacticMode::none || tactic.cooldown > 0 || limit == 0) return;
    if (fight.shots_fired < limit) return;
    fight.shots_fired = 0;
    machine_ask_for_cover(machine);
}

// Whether the magazine is empty now.
bool magazine_count(Machine& machine, const MachineAttack& attack) {
    if (attack.reload_mark == 0) return false;
    // Adds one round for a champion's plain shots: a mark of 5 empties the magazine after 6.
    const bool larger = machine.rank == MachineRank::champion && attack.kind == AttackKind::shot;
    // Each call uses up a round, so this must run once per finished attack and not as a mere test.
    machine.attack.mag_count += 1;
    if (machine.attack.mag_count < attack.reload_mark + larger) return false;
    machine.attack.mag_count = 0;
    return true;
}

float windup_length(const Machine& machine, const MachineAttack& attack) {
    const float length = attack.windup_time * attack_speed_factor(machine);
    // Later cycles shorten it, but leave time to see it coming.
    return std::max(length / (1 + 0.05f * float(machine.tier)), std::min(length, 0.3f));
}

}  // namespace

// Multiplies times, not speeds, so a smaller value means faster attacks: a champion in good health
// takes 0.82 s over a wind-up of 1 s.
float attack_speed_factor(const Machine& machine) {
    return wounded_factor(machine) * rank_factor(machine);
}

// Bit i of the mask belongs to zone i in the kind's list. One unbroken weapon zone is enough for
// false, and a kind without weapon zones also gives false, so it never counts as disarmed.
bool gun_zones_broken(MachineKind kind, uint8_t broken_zones) {
    const auto zones = machine_zones(kind);
    bool has_gun = false;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (zones[i].zone_class != ZoneClass::weapon) continue;
        if (!(broken_zones >> i & 1)) return false;
        has_gun = true;
    }
    return has_gun;
}

bool machine_is_disarmed(const Machine& machine) {
    return gun_zones_broken(machine.kind, machine.parts.broken_zones);
}

bool attack_usable(const Machine& machine, uint8_t index) {
    const MachineAttack& attack = machine_attack_list(machine.kind, machine.form)[index];
    if (!attack_has_means(machine, attack)) return false;
    // Blows with the weapon arm are for those who have lost their gun.
    return machine_is_disarmed(machine) ? !attack.gun_part : !attack.shared_clip;
}

bool attack_is_shot(std::optional<uint8_t> index, uint8_t form, MachineKind kind) {
    // The empty index is ruled out before it is used; a given one must fit the list of this very
    // form.
    return index && machine_attack_list(kind, form)[*index].kind == AttackKind::shot;
}

std::optional<uint8_t> machine_pick_ready_attack(const Machine& machine,
                                                 const MachineSense& sense) {
    if (!sense.sees) return {};
    const auto count = uint8_t(machine_attack_list(machine.kind, machine.form).size());
    // The first ready attack wins, so the order of the list is the order of preference.
    for (uint8_t i = 0; i < count; ++i)
        if (attack_is_ready(machine, sense, i)) return i;
    return {};
}

void machine_choose_attack(Machine& machine, uint8_t index) {
    MachineFight& fight = machine.attack;
    // Stored first, so that the lookup below finds the new attack and not the last one.
    fight.index = index;
    const MachineAttack& attack = machine_current_attack(machine);
    const MachineTimings& timings = timings_of(machine.kind);
    if (machine.kind == MachineKind::arsenal && index != fight.equipped) {
        // Marked as equipped before the change is over, so when recover_finish calls this again
        // with the same index, it skips this branch and starts the attack itself.
        fight.equipped = index;
        fight.equip_started = true;
        fight.mag_count = 0;
        // Comes on top of any wounded factor already in attack_speed_factor.
        const float haste = is_below_half(machine) ? 0.6f : 1;
        machine_enter_state(machine, MachineState::recover,
                            attack.reload_time * haste * attack_speed_factor(machine) /
                                machine_tier_factor(machine));
    } else if (attack.kind != AttackKind::beam) {
        machine_enter_state(machine, MachineState::windup, windup_length(machine, attack));
    } else if (machine.deployed) {
        machine_enter_state(machine, MachineState::aim, timings.aim_length);
    } else {
        machine_enter_state(machine, MachineState::deploy, timings.deploy_length);
    }
}

// Returns true while the attack must wait, and also on the tick it gives up, when the state has
// already changed; the caller must not fire in either case. Pitch gets more room than yaw: a
// tolerance of 0.1 allows 0.25.
bool attack_hold_for_aim(Machine& machine, float tolerance) {
    const MachineTurn& turn = machine.turn;
    if (turn.error <= tolerance && turn.pitch_error <= 1.5f * tolerance + 0.1f) return false;
    // Pins the state at its end, while state_retry measures the waiting, up to 1.1 s.
    machine.state_time = machine.state_length;
    machine.state_retry += TICK;
    if (machine.state_retry > 1.1f) attack_give_up(machine);
    return true;
}

void attack_give_up(Machine& machine) {
    machine.attack.ready_in = 0.6f;
    machine.crouched = false;
    // Half the usual wait, as nothing was fired, but enough to let another attack have its turn.
    current_cooldown(machine) = 0.5f * machine_current_attack(machine).slot_cooldown;
    if (machine.deployed) {
        // A deployed machine stays deployed and holds for 40% of the usual length, at least 0.4 s:
        // 2 s gives 0.8, and 0.5 s gives 0.4.
        const float length = std::max(0.4f * timings_of(machine.kind).hold_length, 0.4f);
        machine_enter_state(machine, MachineState::hold, length);
    } else {
        machine_enter_state(machine, MachineState::ready, 0);
    }
}

void attack_finish(Game& game, Machine& machine) {
    MachineFight& fight = machine.attack;
    const MachineAttack& attack = machine_current_attack(machine);
    const float tier = machine_tier_factor(machine);
    // This draw comes before the one for the lead; swapping them would change the results for a
    // given seed.
    const float jitter = random_unit(game.rng);
    machine.sight.lead_factor = 0.65f + 0.55f * random_unit(game.rng);
    machine.crouched = false;
    // Poor aim lengthens the wait by up to 80%: skill 1 gives a factor of 1, skill 0.5 gives 1.4
    // and skill 0 gives 1.8.
    fight.ready_in = ((1 - machine.sight.aim_skill) * 0.8f + 1) *
                     (attack.cooldown + jitter * attack.cooldown_jitter) *
                     attack_speed_factor(machine) / tier;
    if (counts_as_shot(machine, attack.kind)) shot_count(machine);

    const bool rages = is_boss_kind(machine.kind) && is_below_half(machine);
    const bool flushes_out = machine.sight.target_camping &&
                             (attack.kind == AttackKind::throw_ || attack.kind == AttackKind::lob);
    // The reductions multiply: a slot of 8 s for a boss below half health, lobbing at a camping
    // target, becomes 8 * 0.65 * 0.5 = 2.6 s before the tier divides it.
    current_cooldown(machine) =
        attack.slot_cooldown * (rages ? 0.65f : 1) * (flushes_out ? 0.5f : 1) / tier;

    if (magazine_count(machine, attack)) {
        machine_enter_state(machine, MachineState::recover, attack.reload_time / tier);
    } else if (machine.deployed) {
        // A deployed machine repeats the same attack directly, without passing through ready or
        // testing the cooldown just set.
        machine_choose_attack(machine, fight.index);
    } else {
        machine_enter_state(machine, MachineState::ready, 0);
    }
}

void recover_finish(Machine& machine, bool sees, MachineStepEvent& event) {
    MachineFight& fight = machine.attack;
    const MachineTimings& timings = timings_of(machine.kind);
    event.kind = StepEventKind::none;
    if (fight.lash_state == LashState::reeling_in) {
        fight.lash_state = LashState::idle;
        // 255 stands for no marine held.
        fight.held_marine = 255;
    }
    // The flag is cleared even if the target is out of sight. The weapon is then already equipped,
    // so the next choice of it goes straight to its wind-up.
    if (std::exchange(fight.equip_started, false) && sees)
        return machine_choose_attack(machine, fight.index);
    if (machine.kind == MachineKind::driller) {
        event.kind = StepEventKind::mine;
        machine_enter_state(machine, MachineState::undeploy, timings.undeploy_length);
    } else if (!machine.deployed) {
        machine_enter_state(machine, MachineState::ready, 0);
    } else if (machine.kind == MachineKind::boss_voidtyrant) {
        machine_enter_state(machine, MachineState::undeploy, timings.undeploy_length);
    } else {
        machine_enter_state(machine, MachineState::hold, timings.hold_length);
    }
}

void lash_reel_in(Machine& machine) {
    MachineFight& fight = machine.attack;
    const float tier = machine_tier_factor(machine);
    fight.lash_state = LashState::reeling_in;
    fight.held_marine = 255;
    fight.cooldowns[LASH_SLOT] = 3.2f / tier;
    // Makes the recovery below belong to the lash, including its recovery clip, whatever attack
    // was current before.
    fight.index = LASH_SLOT;
    machine.crouched = false;
    // The lash is let go even by a dead machine, but that one must not enter a new state.
    if (machine.alive) machine_enter_state(machine, MachineState::recover, 0.9f / tier);
    fight.ready_in = std::max(fight.ready_in, 0.25f);
}

void lash_attack_step(Game& game, Machine& machine, const MachineSense& sense,
                      MachineStepEvent& event) {
    const auto& times = machine_current_attack(machine).event_times;
    event.kind = StepEventKind::none;
    // Until the lash is thrown, the machine keeps facing its target; events_fired then makes sure
    // the throw is reported once.
    if (machine.events_fired == 0) {
        machine_face_target(machine, sense, AT_ONCE);
        machine_pitch_toward(machine, sense, AT_ONCE);
        if (times.empty() || machine_progress(machine) < times[0]) return;
        machine.events_fired = 1;
        event = {.kind = StepEventKind::attack};
        return;
    }
    if (machine.state_time < machine.state_length) return;
    switch (machine.attack.lash_state) {
        case LashState::idle:
            return attack_finish(game, machine);
        case LashState::thrown:
            // While the lash is still out, the attack is held at its end for up to 1.2 s before it
            // is reeled in.
            machine.state_time = machine.state_length;
            machine.state_retry += TICK;
            if (machine.state_retry > 1.2f) lash_reel_in(machine);
            return;
        case LashState::caught:
        case LashState::reeling_in:
            // Nothing ends the attack from here while a marine is caught or the lash is coming
            // back.
            return;
    }
}

void lasher_hold_step(Machine& machine, bool ended) {
    const Vec2 line = ground(machine.attack.aim_point) - ground(machine.pos);
    // Within 1 unit the heading would swing wildly with small movements, and a line of no length
    // has none, so the machine keeps its yaw.
    if (length(line) > 1) machine_turn_to(machine, heading_of(line), AT_ONCE);
    if (ended) lash_reel_in(machine);
}

void machine_keep_spacing(Game& game, Machine& machine, const MachineSense& sense) {
    const AttackKind kind = machine_current_attack(machine).kind;
    const MachineTactic& tactic = machine.tactic;
    const bool on_its_way =
        tactic.mode == TacticMode::to_cover || tactic.mode == TacticMode::to_point;
    if ((kind == AttackKind::shot || kind == AttackKind::lob) && on_its_way && !machine.deployed) {
        const Vec2 way = tactic.point - ground(machine.pos);
        if (length(way) > 10) machine_move_to(game, machine, tactic.point, 1.2f);
        // Returns even within 10 units of the point, so a machine on its way to cover doesn't
        // start circling.
        return;
    }
    const MachineStats& stats = stats_of(machine.kind);
    if (stats.circle_factor == 0 || !sense.sees) return;
    float& side = machine.walk.side_sign;
    // A quarter turn from the line to the target, brought to unit length: an offset of (3, 4) at
    // distance 5 gives (-0.8, 0.6), and side picks the direction.
    const Vec2 along = Vec2{-sense.offset.z, sense.offset.x} * (side / sense.ground_distance);
    const float step =
        stats.circle_factor * stats.speed * TICK * machine_leg_factor(machine, along);
    // side refers to the machine's own field, so after a blocked step it circles the other way on
    // later ticks too.
    if (!machine_step_move(game, machine, along, step)) side = -side;
}
