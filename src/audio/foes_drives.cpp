/*
 * Gives voice to how a machine moves. machine_drives_heard takes the speed from the recorded
 * position, so it must run before the record is renewed; it then offers the loops of engine,
 * hovering and digging, plays the events its animation clip has passed, and lets the servos whir.
 * The clip, its time and the servo timer live in the machine's record but are written here, and
 * they carry over from tick to tick.
 */
#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "audio/foes_machine.h"
#include "base/numbers.h"

namespace {

constexpr float CLIP_EVENT_RANGE = 2600;

// Whom the listener does not see must be heard: light machines are up to three times as loud at its
// back as before its eyes.
float unseen_gain(const HeardMachine& m) {
    const Listener& ear = m.ears.listener;
    const Vec2 way = ground(m.now.pos - ear.pos);
    // The listener's right turned by a quarter, which points backward.
    const Vec2 back{-ear.right.z, ear.right.x};
    const float behind = dot(way, back) / std::max(length(way), 1.0f);
    // Straight ahead gives 1, at the side 2, and straight behind 3. The full 3 is already reached
    // once behind is 0.5, which is 60 degrees off the back.
    return 1 + 2 * clamp(0.5f + behind, 0, 1);
}

// --- Engines

void engine_heard(const HeardMachine& m) {
    if (!m.voice.engine || m.now.closed) return;
    // From 0 at full health to 1 at none; the floor of 1 keeps a max_health of 0 from dividing by
    // zero. At 25 of 100 the wear is 0.75, and the engine runs at gain 1.225 and pitch 1.09.
    const float wear = 1 - float(m.now.health) / float(std::max(m.now.max_health, 1));
    machine_loop(m, MachineLoop::engine, *m.voice.engine, machine_aim_point(m.now), 1 + 0.3f * wear,
                 1 + 0.12f * wear);
}

void hover_heard(const HeardMachine& m, float speed) {
    if (m.now.kind != MachineKind::wraith) return;
    machine_loop(m, MachineLoop::hover, Sound::hover_wraith, machine_aim_point(m.now),
                 unseen_gain(m), 0.94f + std::min(speed / 400, 0.25f));
}

// It grinds while it moves under the ground, and loudest as it comes up.
void digging_heard(const HeardMachine& m, float speed) {
    if (!machine_is_buried(m.now)) return;
    const bool comes_up = m.now.state == MachineState::deploy;
    const auto loop = [&](Vec3 place, float gain, float pitch) {
        machine_loop(m, MachineLoop::burrow, Sound::burrow_loop, place, gain, pitch);
    };
    // With a body it grinds even when still, and its pitch goes from 0.62 to 0.92 as it comes up.
    // Without one it must come up or move faster than 3 to be heard.
    if (m.now.body) {
        const float rise = comes_up ? 0.02f + 0.3f * machine_progress(m.now) : 0;
        loop(m.now.body->spine.joints[0], comes_up ? 2.2f : 1.4f, 0.6f + rise);
    } else if (comes_up || speed > 3) {
        loop(raised(m.now.pos, FEET_HEIGHT), comes_up ? 1.5f : 1, comes_up ? 1.2f : 1);
    }
}

// --- Moments that the clips of its rig name

// The clip went from one time to another in this tick; that of a walk also runs backward, and
// begins anew.
bool is_passed(float moment, float before, float now, const RigClip& clip) {
    // The start is left out and the end counted, so an event that lies on the border of two ticks
    // is heard once.
    if (!clip.looping) return moment > before && moment <= now;
    const float length = clip_length(clip);
    // The shortest way round the loop, with a sign for its direction. In a clip of length 1, going
    // from 0.9 to 0.1 is a step of 0.2, and an event at 0.05 lies 0.15 along it and is passed.
    // This holds while less than half the clip goes by in a tick.
    const float step = remainder_of(now - before + 0.5f * length, length) - 0.5f * length;
    const float way = remainder_of(step < 0 ? before - moment : moment - before, length);
    return way > 0 && way <= std::abs(step);
}

void step_heard(const HeardMachine& m) {
    using enum MachineState;
    const MachineState state = m.now.state;
    // These states make sounds of their own as they begin, so their footfalls are left out.
    if (state == roll || state == crouch || state == leap || state == dash) return;
    const float weight = machine_weight(m.now);
    // Only machines lighter than 1.6 grow louder behind the listener; from there on the gain is 1
    // and the step is the heavy one.
    const Playing by_weight{.gain = weight < 1.6f ? unseen_gain(m) : 1,
                            .pitch = weight_pitch(weight)};
    const Playing own{.pitch = m.voice.pitch};
    switch (m.voice.gait) {
        case Gait::none:
            return;
        case Gait::by_weight:
            return machine_emit_low(m,
                                    weight < 1.1f   ? Sound::step_claw
                                    : weight < 1.6f ? Sound::step_boot
                                                    : Sound::step_heavy,
                                    by_weight);
        case Gait::patter:
            return machine_emit_low(m, Sound::step_patter, by_weight);
        case Gait::siege:
            return machine_emit_low(m, Sound::step_siege, own);
        case Gait::boss:
            return machine_emit_low(m, Sound::step_boss, own);
    }
}

void clip_event_heard(const HeardMachine& m, std::string_view event) {
    if (event == "step") step_heard(m);
    if (event == "mag_out") machine_emit(m, Sound::mag_out, {.pitch = size_pitch(m.now)});
    if (event == "mag_in") machine_emit(m, Sound::mag_in, {.pitch = size_pitch(m.now)});
    if (event != "lock") return;
    if (m.voice.is_anchored)
        machine_emit_low(m, Sound::anchor_lock, {.pitch = m.voice.pitch});
    else
        machine_emit(m, Sound::lock_click);
}

void clip_events_heard(const HeardMachine& m) {
    const bool is_near =
        m.ears.listener.valid && length(m.now.pos - m.ears.listener.pos) < CLIP_EVENT_RANGE;
    const Rig* rig = is_near ? machine_rig(m.game, m.now) : nullptr;
    const ActionRequest& action = m.now.anim.clip;
    const auto moment =
        rig ? anim_resolve_action_clip(rig->clips, action.action, action.phase, action.marks)
            : std::nullopt;
    // Out of range or without a clip the memory is cleared, so the next clip counts as new.
    if (!moment) return m.was.clip.reset();
    const RigClip& clip = rig->clips[moment->clip];
    const bool is_new = std::exchange(m.was.clip, moment->clip) != moment->clip;
    const float before = std::exchange(m.was.clip_time, moment->time);
    // The old time belongs to another clip, so a loop is only noted in its first tick. A new clip
    // that does not loop is taken from 0 instead, and events it has already passed are heard.
    if (is_new && clip.looping) return;
    const bool steps_back = !is_new && !clip.looping && before - moment->time < 0.2f;
    // Keeps the later time when the clock slips: from 0.50 back to 0.45 leaves 0.50, and events
    // between are not repeated. A fall of 0.2 or more takes the lower time, so events can be heard
    // again.
    if (steps_back) m.was.clip_time = std::max(before, moment->time);
    for (const RigEvent& event : clip.events)
        if (is_passed(event.time, is_new ? 0 : before, moment->time, clip))
            clip_event_heard(m, event.name);
}

// --- Servos

struct Whir {
    Sound sound;
    float pause;  // seconds
};

Whir whir_of(const HeardMachine& m, bool works) {
    const BuildSounds& build = build_sounds(m.voice.build);
    if (m.now.kind != MachineKind::coil) return {build.servo, build.servo_pause};
    return {works ? Sound::step_patter : build.servo, 0.2f};
}

void servo_heard(const HeardMachine& m) {
    const bool turns = std::abs(angle_wrap(m.now.yaw - m.was.yaw)) > 1.0f / 150;
    const bool works = m.now.walk.moved || turns;
    // At rest the timer runs at 0.3 of its speed, so idle servos whir less often.
    m.was.servo_timer -= works ? TICK : 0.3f * TICK;
    const bool is_silent = m.now.kind == MachineKind::wraith || machine_is_buried(m.now);
    // While buried the timer still runs down but is not wound up again, so a machine can whir as
    // soon as it surfaces.
    if (m.was.servo_timer > 0 || is_silent) return;
    const Whir whir = whir_of(m, works);
    machine_emit(m, whir.sound, {.gain = works ? 1 : 0.7f, .pitch = body_pitch(m.now)});
    // The random part keeps the rhythm uneven: a pause of 2 with a draw of 0.5 gives 2.3.
    m.was.servo_timer = whir.pause * (0.6f + 1.1f * ears_random(m.ears));
}

}  // namespace

void machine_drives_heard(const HeardMachine& m) {
    const float speed = length(m.now.pos - m.was.pos) / TICK;
    engine_heard(m);
    hover_heard(m, speed);
    digging_heard(m, speed);
    clip_events_heard(m);
    servo_heard(m);
}
