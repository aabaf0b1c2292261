/*
 * Gives voice to what a machine does, by comparing its state, attack, progress and lash with the
 * record of the tick before. machine_actions_heard is the way in: it asks state_begins once and
 * hands the answer to the opening sounds, the blows and the lock-on warning, while surfacing and
 * ropes look for their own changes. Loops are different, being offered again in each tick for as
 * long as the state lasts. All of it must run before the record is renewed, or the changes are
 * gone.
 */
#include <cmath>

#include "audio/foes_machine.h"
#include "audio/place.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"

namespace {

using enum MachineState;

// Whether this beat, one every so many seconds of the state, falls into this tick.
bool beats_now(const Machine& machine, float every) {
    // The beat falls where the count of whole periods changes: with a period of 0.1, going from
    // 0.29 to 0.31 turns 2 into 3. At a state time of 0 the earlier count is -1, so a state opens
    // with a beat.
    return std::floor(machine.state_time / every) !=
           std::floor((machine.state_time - TICK) / every);
}

// --- A state begins

void windup_begins(const HeardMachine& m) {
    const auto sound = windup_sound(m.now, m.attack);
    if (!sound) return;
    // The claw follows the size of the machine; other wind-ups follow the pitch of its voice.
    const float pitch = *sound == Sound::windup_claw ? size_pitch(m.now) : m.voice.pitch;
    machine_emit(m, *sound, {.pitch = pitch});
}

// Just the sounds that belong to the very start of an attack. Those tied to moments within it come
// from blows_heard.
void attack_begins(const HeardMachine& m) {
    if (m.attack.kind == AttackKind::cannon)
        machine_emit(m, Sound::beam_start, {.pitch = m.voice.pitch});
    if (m.attack.kind == AttackKind::melee && m.voice.build == Build::light)
        machine_emit(m, Sound::claw_swing, {.pitch = size_pitch(m.now)});
}

void state_begins_heard(const HeardMachine& m) {
    const bool is_light = m.voice.build == Build::light;
    const Playing own{.pitch = m.voice.pitch};
    const Playing by_size{.pitch = size_pitch(m.now)};
    switch (m.now.state) {
        // These three have no opening sound, but aim has a loop in state_loops_heard, and hold can
        // have the shield hum and the clicks of a rope.
        case ready:
        case hold:
        case aim:
            return;
        case alert:
            return machine_emit(m, m.voice.alert, own);
        case windup:
            return windup_begins(m);
        case attack:
            return attack_begins(m);
        case recover:
            if (m.voice.reload) machine_emit(m, *m.voice.reload, own);
            return;
        case deploy:
            return notes_emit(m.ears, m.game, machine_aim_point(m.now), m.voice.deploy,
                              m.voice.pitch);
        case beam:
            return machine_emit(m, Sound::beam_start, own);
        case undeploy: {
            // A machine that rests buried digs itself in again instead of folding up.
            const bool digs = stats_of(m.now.kind).rest == MachineRest::buried;
            return machine_emit(m, digs ? Sound::burrow_in : Sound::undeploy, own);
        }
        case roll:
            return machine_emit(m, Sound::roll, own);
        case crouch:
            return machine_emit(m, is_light ? Sound::windup_claw : Sound::windup_piston,
                                {.gain = 0.8f, .pitch = is_light ? by_size.pitch : own.pitch});
        case leap:
            if (m.now.kind != MachineKind::serpent) machine_emit(m, Sound::leap_spring, by_size);
            return;
        case land:
            return is_light ? machine_emit(m, Sound::land_light, by_size)
                            : machine_emit(m, Sound::land_heavy, own);
        case dash:
            return machine_emit(m, Sound::dash, own);
        case charge:
            return machine_emit(m, Sound::alert_brute, own);
    }
}

// --- Blows

void blows_heard(const HeardMachine& m, bool begins) {
    // Hands over a span of attack progress, so each tick covers just the part that has passed
    // since the one before.
    const auto heard = [&](size_t index, AttackMoments moments) {
        attack_release_sounds(m.ears, m.game, m.now, index, moments, machine_aim_point(m.now),
                              m.voice.pitch);
    };
    // The last blows of an attack may fall into the tick in which it ends.
    if (m.was.state == attack && m.now.state != attack && m.was.progress > 0)
        heard(m.was.attack, {m.was.progress, 0.95f});
    if (m.now.state == attack)
        heard(m.now.attack.index, {begins ? -1 : m.was.progress, machine_progress(m.now)});
}

// --- Rockets and rails warn whom they are aimed at

struct LockOn {
    float progress;  // of the wind-up
    float pitch;
    float far_pitch;
};

// Only pods and rails warn: pods at 0.3 of the wind-up, rails late, at 0.75.
std::optional<LockOn> lock_on_of(AttackKind kind) {
    if (kind == AttackKind::pods) return LockOn{0.3f, 1, 1.2f};
    if (kind == AttackKind::rail) return LockOn{0.75f, 1.35f, 1.62f};
    return {};
}

void lock_on_heard(const HeardMachine& m, bool begins) {
    const auto lock = lock_on_of(m.attack.kind);
    if (!lock || m.now.state != windup || !m.ears.listener.valid) return;
    const float before = begins ? -1 : m.was.progress;
    // Lets through the one tick that crosses the mark. For a rail, 0.74 before and 0.76 now warns;
    // in the next tick 0.76 is already past 0.75 and nothing follows.
    if (before >= lock->progress || machine_progress(m.now) < lock->progress) return;
    const Vec2 way = ground(m.ears.listener.pos - m.now.pos);
    // The difference is wrapped so that headings just either side of the turn-over point count as
    // close. The listener must be within 0.3 of straight ahead.
    if (std::abs(angle_wrap(heading_of(way) - m.now.yaw)) >= 0.3f) return;
    // With a max_range of 1000, a listener nearer than 1300 gets the warning as a sound of its
    // own; one farther off hears a tick from the machine instead.
    if (length(way) < 1.3f * m.attack.max_range)
        ears_emit_own(m.ears, Sound::swarm_locked, {.pitch = lock->pitch});
    else
        machine_emit(m, Sound::mine_tick, {.gain = 1.4f, .pitch = lock->far_pitch});
}

// --- Diggers and ropes

void surfacing_heard(const HeardMachine& m) {
    // True only in the tick in which it comes out of the ground, since the record still says
    // buried.
    if (!m.was.buried || machine_is_buried(m.now)) return;
    if (m.now.kind != MachineKind::serpent) {
        machine_emit_low(m, Sound::erupt);
        machine_emit(m, Sound::alert_driller, {.delay = 0.45f});
        return;
    }
    const Vec3 feet = raised(m.now.pos, FEET_HEIGHT);
    // Without a body there is no spine to ask, so the sound falls back to the feet.
    const Vec3 place = m.now.body ? m.now.body->spine.joints.back() : feet;
    const auto emit = [&](Sound sound, Playing how) {
        ears_emit(m.ears, m.game, sound, place, how);
    };
    emit(Sound::erupt, {.gain = 1.6f, .pitch = 0.78f});
    emit(Sound::debris, {.gain = 1.3f, .pitch = 0.8f, .delay = 0.25f});
    emit(Sound::alert_driller, {.gain = 1.4f, .pitch = 0.72f, .delay = 0.35f});
}

void rope_heard(const HeardMachine& m) {
    const LashState lash = m.now.attack.lash_state;
    const bool reels = m.now.state == recover || m.now.state == hold;
    // While the lash is out, recover and hold click once in each 0.1 of state time, recover at the
    // higher pitch.
    if (reels && lash != LashState::idle && beats_now(m.now, 0.1f)) {
        const float pitch = m.now.state == recover ? 1.1f : 0.9f;
        machine_emit(m, Sound::lock_click, {.gain = 0.75f, .pitch = pitch});
    }
    const bool spins = m.now.state == windup && m.attack.kind == AttackKind::lash;
    if (spins && beats_now(m.now, 0.3f))
        ears_emit(m.ears, m.game, Sound::claw_swing, raised(machine_aim_point(m.now), 28),
                  {.gain = 1.1f, .pitch = 0.78f + 0.4f * machine_progress(m.now)});
    // Leaves unless the lash went from thrown to caught since the last tick, so anything unrelated
    // to the catch has to stand above this line.
    if (m.was.lash != LashState::thrown || lash != LashState::caught) return;
    const Vec3 hook = m.now.attack.aim_point;
    ears_emit(m.ears, m.game, Sound::hit_armor, hook, {.gain = 1.3f, .pitch = 0.9f});
    ears_emit(m.ears, m.game, Sound::anchor_lock, hook, {.pitch = 1.05f, .delay = 0.04f});
}

// --- What goes on for as long as the state

bool has_shields(const Machine& machine) {
    constexpr uint8_t BOTH = 0b11;
    return machine.kind == MachineKind::obelisk && machine.deployed &&
           (machine.parts.broken_zones & BOTH) != BOTH;
}

// Swells as the arc charges: gain from 0.35 to 1, pitch from 0.8 to 1.15.
void windup_loop_heard(const HeardMachine& m) {
    if (m.attack.kind != AttackKind::arc) return;
    const float progress = machine_progress(m.now);
    machine_loop(m, MachineLoop::attack, Sound::lightning_loop,
                 machine_default_muzzle_point(m.now, 1), 0.35f + 0.65f * progress,
                 0.8f + 0.35f * progress);
}

// The saw and the minigun can share one loop slot because an attack has a single kind, so both are
// never offered together.
void attack_loop_heard(const HeardMachine& m) {
    const Vec3 place = machine_aim_point(m.now);
    if (m.attack.kind == AttackKind::sweep && !m.now.body)
        machine_loop(m, MachineLoop::attack, Sound::saw_loop, place);
    const bool is_burst =
        m.attack.kind == AttackKind::shot && m.attack.projectile == ProjectileType::bullet;
    if (is_burst)
        machine_loop(m, MachineLoop::attack, Sound::minigun_loop, place, 1,
                     m.voice.build == Build::boss ? 0.85f : 1);
}

// Nothing here stops a loop. Once the state is left, its loop is simply no longer offered.
void state_loops_heard(const HeardMachine& m) {
    const Vec3 place = machine_aim_point(m.now);
    switch (m.now.state) {
        case windup:
            return windup_loop_heard(m);
        case attack:
            return attack_loop_heard(m);
        case hold:
            if (has_shields(m.now)) machine_loop(m, MachineLoop::shield, Sound::shield_hum, place);
            return;
        case aim:
            return machine_loop(m, MachineLoop::aim, Sound::aim_rise, place, 1, m.voice.pitch);
        case charge:
            return machine_loop(m, MachineLoop::charge, Sound::charge_run, place, 1, m.voice.pitch);
        default:
            return;
    }
}

}  // namespace

bool state_begins(const HeardMachine& m) {
    const float slack = m.game.is_predicted ? 0.3f : 0.04f;  // the host sets a guest's clock right
    // The same state begun again shows only as a fall in progress: 0.9 to 0.05 is a new start. The
    // slack forgives small corrections, so for a predicted game a fall from 0.5 to 0.3 is still
    // the same state, while otherwise it would count as a new one.
    return m.now.state != m.was.state || m.now.attack.index != m.was.attack ||
           machine_progress(m.now) < m.was.progress - slack;
}

void machine_actions_heard(const HeardMachine& m) {
    const bool begins = state_begins(m);
    // Does not depend on begins: the end of a beam is heard whatever state follows, and before
    // that state's own sound.
    if (m.was.state == beam && m.now.state != beam)
        machine_emit(m, Sound::beam_end, {.pitch = m.voice.pitch});
    if (begins) state_begins_heard(m);
    blows_heard(m, begins);
    lock_on_heard(m, begins);
    surfacing_heard(m);
    rope_heard(m);
    state_loops_heard(m);
}
