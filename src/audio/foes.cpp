/*
 * Turns what changed since the last tick in machines, squad alerts and hostile beams into sounds.
 * For each machine machines_heard finds or makes a record in EarsState, lets machine_heard compare
 * it with the machine as it is now, and only then renews it; a record renewed too early would show
 * no change and make no sound. Alerts are told apart by their sequence numbers instead, and beams
 * keep no record: they offer their loops anew on each call.
 */
#include "audio/foes.h"

#include <algorithm>
#include <array>

#include "audio/foes_machine.h"
#include "base/lists.h"
#include "base/numbers.h"

namespace {

// Loops are known by emitter number. A machine takes 16 numbers, so the gap of 0x1000000 up to the
// beams has room for ids below 1048576.
constexpr uint32_t FIRST_MACHINE_EMITTER = 0x2000000;
constexpr uint32_t FIRST_BEAM_EMITTER = 0x3000000;
constexpr float JUST_NOW = 1.0f / 24;  // seconds, for hits of this tick or the last

// --- Wounds

void losses_heard(const HeardMachine& m) {
    const MachineParts& parts = m.now.parts;
    const float pitch = body_pitch(m.now);
    // The mask keeps only bits that are newly set: 0b0101 before and 0b0111 now leave 0b0010. A
    // plate that was already gone, or that comes back, makes no sound.
    if (parts.plates_lost & ~m.was.plates_lost)
        machine_emit(m, Sound::part_off, {.gain = 0.8f, .pitch = 1.18f * pitch});
    if (!(parts.broken_zones & ~m.was.broken_zones)) return;
    machine_emit(m, Sound::part_off, {.pitch = pitch});
    const float delay = 0.25f + 0.25f * ears_random(m.ears);
    machine_emit(m, Sound::spark, {.gain = 1.2f, .delay = delay});
    // wounds_heard runs after this in the same tick, so a machine that loses a zone along with
    // health cries out at once, however recent its last cry.
    m.was.pain_timer = 0;
}

// What struck it has a sound of its own.
bool hit_has_sound(const HeardMachine& m) {
    // A guest has heard its own shots strike before its host tells of the harm.
    if (!m.game.own_sound_notes.empty()) return true;
    const float reach = machine_radius(m.now) + 30;
    // A recent blast counts wherever it was; any other event must lie within reach on the ground
    // plane, so height does not matter.
    const auto covers = [&](const GameEvent& event) {
        return event.age < JUST_NOW && (event.event_class == EventClass::blast ||
                                        length(ground(event.pos - m.now.pos)) < reach);
    };
    const auto is_mark = [&](const MachineHitMark& mark) {
        return mark.age < JUST_NOW && mark.machine_id == m.now.id;
    };
    return std::ranges::any_of(m.game.events, covers) ||
           std::ranges::any_of(m.game.machine_hits, is_mark);
}

void wounds_heard(const HeardMachine& m) {
    // The pause between cries runs down even in ticks without harm. A loss of 15 health while 0.2
    // is still left on it can ring on the armour but brings no cry. Healing gives a negative loss
    // and ends here too.
    m.was.pain_timer -= TICK;
    const int lost = m.was.health - m.now.health;
    if (lost <= 0) return;
    if (lost >= 12 && !hit_has_sound(m))
        machine_emit(m, Sound::hit_armor, {.gain = 1.1f, .pitch = 0.94f * size_pitch(m.now)});
    if (m.was.pain_timer > 0) return;
    const BuildSounds& build = build_sounds(m.voice.build);
    machine_emit(m, build.pain, {.pitch = build.pain_pitch * body_pitch(m.now), .delay = 0.04f});
    m.was.pain_timer = build.pain_pause + 0.5f * ears_random(m.ears);
}

// --- Life and death

void waking_heard(const HeardMachine& m) {
    machine_emit(m, Sound::boss_wake, {.pitch = m.voice.pitch});
    machine_emit(m, m.voice.alert, {.pitch = m.voice.pitch, .delay = 1.4f});
}

// Runs in each tick in which the machine is dead, so both sounds hang on a change: the cry on
// was.alive, the fall on death_time crossing a mark. With a death_length of 2 the mark is 1.5, and
// a step from 1.48 to 1.52 is the one that sounds. A machine first met dead has no cry, since its
// new record is dead as well.
void death_heard(const HeardMachine& m) {
    const float pitch = body_pitch(m.now);
    if (m.was.alive) machine_emit(m, m.voice.death, {.pitch = clamp(pitch, 0.82f, 1.1f)});
    if (!m.now.body) return;  // others strike the ground as ragdolls
    const float fall = 0.75f * timings_of(m.now.kind).death_length;
    if (m.was.death_time < fall && m.now.death_time >= fall)
        machine_emit_low(m, body_sound(machine_weight(m.now)), {.pitch = pitch});
}

void machine_heard(const HeardMachine& m) {
    // Losses come before the checks below, so a part torn off by the killing blow, or from a
    // sealed machine, is still heard.
    losses_heard(m);
    if (!m.now.alive) return death_heard(m);
    if (m.now.sealed) return;
    if (m.was.sealed) waking_heard(m);
    wounds_heard(m);
    machine_actions_heard(m);
    machine_drives_heard(m);
}

// --- Records

void record_renew(MachineEarRecord& was, const Machine& now) {
    // The pain and servo timers, the clip and its time are left out on purpose: they are the ears'
    // own memory, kept by the code that listens, and must outlast the renewal.
    was.pos = now.pos;
    was.yaw = now.yaw;
    was.progress = machine_progress(now);
    was.health = now.health;
    was.death_time = now.death_time;
    was.plates_lost = now.parts.plates_lost;
    was.broken_zones = now.parts.broken_zones;
    was.attack = now.attack.index;
    was.state = now.state;
    was.lash = now.attack.lash_state;
    was.alive = now.alive;
    was.sealed = now.sealed;
    was.buried = machine_is_buried(now);
}

// A machine that is met as it begins something is heard beginning it.
MachineEarRecord record_new(EarsState& ears, const Machine& machine) {
    // The random servo timer keeps machines that are met together from whirring in step.
    MachineEarRecord record{.servo_timer = ears_random(ears), .id = machine.id};
    record_renew(record, machine);
    // A new record equals its machine, so nothing would count as a change. Early in a state it is
    // made to differ: a wind-up met at 0.1 is recorded as ready at 0 and so begins now, while one
    // met at 0.5 goes on without its opening sound.
    if (record.progress < 0.2f) {
        record.progress = 0;
        record.state = MachineState::ready;
    }
    return record;
}

// --- Calls

struct Call {
    SquadAlertKind kind;
    float gain;
    float pitch;
};
// alerts_heard uses the kind as the index, so the rows keep the order of SquadAlertKind. A gain of
// 0 means no call at all.
constexpr auto CALLS = std::to_array<Call>({
    {SquadAlertKind::target_spotted, 0.9f,  1    },
    {SquadAlertKind::target_lost,    0.45f, 0.84f},
    {SquadAlertKind::flanking,       0.6f,  1.12f},
    {SquadAlertKind::falling_back,   0.75f, 1.24f},
    {SquadAlertKind::machine_down,   0.8f,  0.9f },
    {SquadAlertKind::unseen_attack,  1,     1.06f},
    {SquadAlertKind::mending,        0.5f,  1.16f},
    {SquadAlertKind::none,           0,     1    },
});
static_assert(table_is_complete(CALLS, &Call::kind));

std::optional<Sound> beam_sound(BeamStyle style) {
    switch (style) {
        case BeamStyle::siege:
        case BeamStyle::cannon:
        case BeamStyle::titan:
            return Sound::beam_siege;
        case BeamStyle::obelisk:
            return Sound::beam_eye;
        case BeamStyle::tyrant:
            return Sound::beam_void;
        default:
            return {};  // over in a moment, or only a line of sight
    }
}

// Where a beam is loudest: beside the listener, but away from the end, which burns by itself.
Vec3 beam_near_point(const Beam& beam, const Listener& listener) {
    if (!listener.valid) return beam.start;
    const Vec3 way = beam.end - beam.start;
    // The listener's place along the beam, as a share of its length; the floor of 1 avoids
    // dividing by zero for a beam without length. Beside 0.6 of the way the sound sits at 0.45,
    // and from the end onward it stays at 0.75.
    const float at = dot(listener.pos - beam.start, way) / std::max(dot(way, way), 1.0f);
    return beam.start + way * (0.75f * clamp(at, 0, 1));
}

}  // namespace

void machine_emit(const HeardMachine& m, Sound sound, Playing how) {
    ears_emit(m.ears, m.game, sound, machine_aim_point(m.now), how);
}

void machine_emit_low(const HeardMachine& m, Sound sound, Playing how) {
    ears_emit(m.ears, m.game, sound, raised(m.now.pos, FEET_HEIGHT), how);
}

void machine_loop(const HeardMachine& m, MachineLoop loop, Sound sound, Vec3 place, float gain,
                  float pitch) {
    // The number must be the same in each tick for the loop to be known as the same one. Engine is
    // 7, so machine 3 gets 0x2000000 + 48 + 7. Values of MachineLoop must stay below 16, or they
    // would run into the next machine's numbers.
    const uint32_t emitter = FIRST_MACHINE_EMITTER + 16u * m.now.id + uint32_t(loop);
    ears_loop_candidate(m.ears, m.game, emitter, sound, place, gain, pitch);
}

void machines_heard(EarsState& ears, const Game& game) {
    // Records of machines that have left the game go first, so the list does not grow without end.
    std::erase_if(ears.machines, [&](const MachineEarRecord& record) {
        return std::ranges::find(game.machines, record.id, &Machine::id) == game.machines.end();
    });
    for (const Machine& machine : game.machines) {
        auto record = std::ranges::find(ears.machines, machine.id, &MachineEarRecord::id);
        if (record == ears.machines.end())
            record = ears.machines.insert(record, record_new(ears, machine));
        const HeardMachine heard{ears,
                                 game,
                                 machine,
                                 *record,
                                 machine_voice(machine.kind),
                                 machine_current_attack(machine)};
        machine_heard(heard);
        // Nothing is heard twice when a guest's clock steps back a little.
        const float progress = state_begins(heard) ? 0 : record->progress;
        // The progress above had to be taken before this line, because state_begins compares with
        // the old record. If the clock slips from 0.50 to 0.48 within one state, 0.50 is kept and
        // a blow at 0.49 is not repeated; a new state starts from 0 and takes its own progress.
        record_renew(*record, machine);
        record->progress = std::max(record->progress, progress);
    }
}

void alerts_heard(EarsState& ears, const Game& game) {
    for (const SquadAlert& alert : game.squad.alerts) {
        const auto caller = std::ranges::find(game.machines, alert.machine, &Machine::id);
        const bool is_known = list_has(ears.known_alerts, alert.seq);
        if (!alert.fresh || is_known || caller == game.machines.end()) continue;
        // Its state has the same voice.
        const bool is_heard =
            caller->state == MachineState::alert && alert.kind == SquadAlertKind::target_spotted;
        const auto [_, gain, pitch] = CALLS[size_t(alert.kind)];
        if (is_heard || gain == 0) continue;
        ears_emit(ears, game, machine_voice(caller->kind).alert, machine_aim_point(*caller),
                  {.gain = gain, .pitch = pitch});
    }
    // The whole list is replaced by the alerts that are there now, including those skipped above,
    // so an alert passed over once is not called later. Numbers of vanished alerts drop out by
    // themselves.
    ears.known_alerts.clear();
    for (const SquadAlert& alert : game.squad.alerts) ears.known_alerts.push_back(alert.seq);
}

void beams_heard(EarsState& ears, const Game& game) {
    for (const Beam& beam : game.beams) {
        const auto sound = beam_sound(beam.style);
        // A beam that is still building up or fading stays below 0.999 and is silent.
        if (!sound || !beam.hostile || beam.strength < 0.999f) continue;
        // Each owner has two numbers, one for the beam and the next for its burning end: owner 5
        // takes 10 and 11 above the base.
        const uint32_t emitter = FIRST_BEAM_EMITTER + 2u * beam.owner;
        ears_loop_candidate(ears, game, emitter, *sound, beam_near_point(beam, ears.listener));
        ears_loop_candidate(ears, game, emitter + 1, Sound::beam_burn, beam.end);
    }
}
