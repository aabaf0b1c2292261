/*
 * Compares each titan with what was remembered of it a tick ago and turns the differences into
 * sounds. titans_heard forgets titans that have left the list, stores new ones without a sound,
 * and hands the others to titan_heard together with their memory. The step, phase and volley parts
 * look for changes between the two, and the wave part offers a loop while a ring runs. Memory may
 * be overwritten only after all of them have run, or the changes are lost. Sounds come from tables
 * that are indexed by the value of an enum.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "audio/foes.h"
#include "audio/notes.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/herald_fight.h"

namespace {

// The id of a titan fills the low byte, so that a loop keeps its emitter from tick to tick: titan
// 3 has its guns at 0x200F003 and its wave at 0x200F103, which cannot clash.
constexpr uint32_t FIRST_GUN_EMITTER = 0x200F000;
constexpr uint32_t FIRST_WAVE_EMITTER = 0x200F100;

struct HeardTitan {
    EarsState& ears;
    const Game& game;
    const Titan& now;
    // Refers into ears.titans, so nothing may add to or erase from that list while a titan is
    // being heard.
    const TitanMemory& was;
};

// clang-format off
struct PhaseSounds {
    TitanPhase phase;
    Notes begins;
    Notes strikes;  // THE HERALD, in the midst of it
    Notes falls{};  // at the same moment, to its feet
};
constexpr auto PHASES = [] {
    using enum TitanPhase;
    using S = Sound;
    return std::to_array<PhaseSounds>({
        {idle,      {}, {}},
        {walk,      {}, {}},
        {charge,    {{S::windup_boss, 1.3f, 0.7f}}, {}},
        {fire,      {{S::beam_start, 1.4f, 0.7f}}, {}},
        {recover,   {{S::beam_end, 1.2f, 0.7f}}, {}},
        {open,      {{S::windup_boss, 1.3f, 0.7f}, {S::deploy_arsenal, 1.2f, 0.8f, 0.1f}}, {}},
        {salvo,     {{S::beam_start, 1.4f, 0.7f}}, {}},
        {close,     {{S::beam_end, 1.2f, 0.7f}}, {}},
        {dead,      {}, {}},
        {split,     {{S::boss_wake, 1.6f, 0.6f}, {S::servo_boss, 1.3f, 0.55f, 0.2f}, {S::deploy_tyrant, 1.4f, 0.6f, 0.5f}},
                    {{S::boss_slam, 1.7f, 0.5f}, {S::debris, 1.5f, 0.7f, 0.05f}, {S::break_glass, 1.3f, 0.45f, 0.1f}}, {{S::body_heavy, 1.4f, 0.5f, 0.25f}}},
        {shockwave, {{S::windup_boss, 1.4f, 0.75f}, {S::drum_turn, 1.2f, 0.6f, 0.1f}},
                    {{S::claw_swing, 1.6f, 0.45f}, {S::void_heavy, 1.3f, 0.6f, 0.02f}}},
        {slam,      {{S::windup_piston, 1.4f, 0.55f}},
                    {{S::boss_slam, 1.7f, 0.5f}, {S::explosion_far, 1.2f, 0.6f, 0.05f}}},
        {barrage,   {{S::windup_void, 1.4f, 0.6f}},
                    {{S::void_fire, 1.4f, 0.6f}, {S::shell_whistle, 1.2f, 0.7f, 0.15f}}},
    });
}();

struct VolleySounds {
    VolleyKind kind;
    Sound windup;
    Notes shot;
};
constexpr auto VOLLEYS = [] {
    using enum VolleyKind;
    using S = Sound;
    return std::to_array<VolleySounds>({
        {bolts,   S::windup_drum, {}},  // one long burst
        {shells,  S::windup_pods, {{S::shell_whistle, 1.2f, 0.8f}}},
        {seekers, S::windup_pods, {{S::missile_fire, 1.3f, 0.8f}}},
        {stomp,   S::windup_boss, {{S::boss_slam, 1.5f, 0.6f}, {S::land_heavy, 1.2f, 0.5f, 0.03f}}},
    });
}();

constexpr Notes FALL{{Sound::boss_slam, 1.6f, 0.55f}, {Sound::body_heavy, 1.5f, 0.5f, 0.08f}, {Sound::debris, 1.4f, 0.8f, 0.2f}};
// clang-format on
static_assert(table_is_complete(PHASES, &PhaseSounds::phase));
static_assert(table_is_complete(VOLLEYS, &VolleySounds::kind));

Vec3 body_of(const Titan& titan) {
    return raised(titan.pos, 200);
}

void titan_emit(const HeardTitan& t, Vec3 place, const Notes& notes) {
    notes_emit(t.ears, t.game, place, notes);
}

void titan_emit(const HeardTitan& t, Vec3 place, Sound sound, Playing how) {
    ears_emit(t.ears, t.game, sound, place, how);
}

void step_heard(const HeardTitan& t) {
    // Any difference counts, so a counter that wraps from 255 to 0 is still heard; two steps
    // within one tick make one sound.
    if (t.now.steps == t.was.steps) return;
    const float weight = TITAN_STATS[size_t(t.now.kind)].footfall_weight;
    // Heavier titans step deeper: a weight of 1 gives pitch 0.62, a weight of 4 gives 0.31. The
    // weight must be above zero.
    titan_emit(t, t.now.step_point, Sound::step_boss,
               {.gain = 1.4f, .pitch = 0.62f / std::sqrt(weight)});
    titan_emit(t, t.now.step_point, Sound::land_heavy,
               {.gain = 0.9f * weight, .pitch = 0.55f, .delay = 0.02f});
    titan_emit(t, body_of(t.now), Sound::servo_boss, {.gain = 0.7f, .pitch = 0.7f, .delay = 0.06f});
}

// Seconds of the phase at which the clip of THE HERALD strikes.
std::optional<float> strike_time(const TitanRig& form, const Titan& titan) {
    switch (titan.phase) {
        case TitanPhase::split:
            return form.stage_event_times[titan.splits < 2 ? 0 : 1];
        case TitanPhase::shockwave:
            return form.sweep_hit_time;
        case TitanPhase::slam:
            return form.slam_hit_time;
        case TitanPhase::barrage:
            return form.salvo_shot_time;
        default:
            return {};
    }
}

void phase_heard(const HeardTitan& t) {
    const PhaseSounds& phase = PHASES[size_t(t.now.phase)];
    // The remembered phase_time belongs to the old phase in this tick, so it must not reach the
    // comparison below.
    if (t.now.phase != t.was.phase) return titan_emit(t, body_of(t.now), phase.begins);
    const auto& forms = t.game.titan.rigs;
    const auto kind = size_t(t.now.kind);
    if (kind >= forms.size() || !forms[kind]) return;
    const auto time = strike_time(*forms[kind], t.now);
    // Goes on only in the tick that passes the time: for a strike at 1.0 the step from 0.98 to
    // 1.01 sounds, the one from 1.01 to 1.04 does not.
    if (!time || t.was.phase_time >= *time || t.now.phase_time < *time) return;
    const bool is_slam = t.now.phase == TitanPhase::slam;
    titan_emit(t, is_slam ? t.now.ring_origin : body_of(t.now), phase.strikes);
    titan_emit(t, t.now.pos, phase.falls);
}

void volley_heard(const HeardTitan& t) {
    // 0 stands for no volley, other values are a VolleyKind plus one; without this return the
    // index below would wrap round.
    if (t.now.volley == 0) return;
    const VolleySounds& volley = VOLLEYS[t.now.volley - 1];
    const Vec3 body = body_of(t.now);
    if (t.now.volley != t.was.volley)
        titan_emit(t, body, volley.windup, {.gain = 1.3f, .pitch = 0.7f});
    const bool is_stomp = volley.kind == VolleyKind::stomp;
    if (t.now.volleys != t.was.volleys) titan_emit(t, is_stomp ? t.now.pos : body, volley.shot);
    // The row of bolts has no shot notes; its fire is this loop, offered again each tick while the
    // clock is above 1.
    if (volley.kind == VolleyKind::bolts && t.now.volley_clock > 1)
        ears_loop_candidate(t.ears, t.game, FIRST_GUN_EMITTER | t.now.id, Sound::minigun_loop, body,
                            1.1f, 0.8f);
}

// The ground grinds where the wave of THE HERALD is nearest, deeper under one that is too tall to
// be jumped over.
void wave_heard(const HeardTitan& t) {
    const HeraldRing* ring = t.now.kind == TitanKind::herald ? herald_ring(t.now) : nullptr;
    if (!ring) return;
    const Vec2 way = ground(t.ears.listener.pos - t.now.ring_origin);
    // The nearest point of the arc: the angle to the listener, held within half of the arc to each
    // side. With a half of 0.5, a listener 0.8 aside hears the end at 0.5.
    const float aside =
        clamp(angle_wrap(heading_of(way) - t.now.ring_yaw), -ring->half, ring->half);
    const Vec2 front = heading_direction(t.now.ring_yaw + aside) * herald_ring_radius(t.now, *ring);
    const bool is_tall = ring->clearance > 24;
    ears_loop_candidate(t.ears, t.game, FIRST_WAVE_EMITTER | t.now.id, Sound::burrow_loop,
                        t.now.ring_origin + at_height(front, 20), 1.3f, is_tall ? 0.7f : 1.2f);
}

void titan_heard(const HeardTitan& t) {
    step_heard(t);
    phase_heard(t);
    volley_heard(t);
    wave_heard(t);
    // Death and fall are separate flags, so the cry comes when alive ends and the crash when
    // fallen begins, be it ticks later.
    if (t.was.alive && !t.now.alive)
        titan_emit(t, body_of(t.now), Sound::death_boss, {.gain = 1.4f, .pitch = 0.75f});
    if (t.now.fallen && !t.was.fallen) titan_emit(t, t.now.pos, FALL);
}

TitanMemory memory_of(const Titan& titan) {
    return {
        .phase_time = titan.phase_time,
        .id = titan.id,
        .steps = titan.steps,
        .volley = titan.volley,
        .volleys = titan.volleys,
        .phase = titan.phase,
        .alive = titan.alive,
        .fallen = titan.fallen,
    };
}

}  // namespace

void titans_heard(EarsState& ears, const Game& game) {
    // Without this an id used again later would be compared with the titan that had it before.
    std::erase_if(ears.titans, [&](const TitanMemory& was) {
        return std::ranges::find(game.titan.list, was.id, &Titan::id) == game.titan.list.end();
    });
    for (const Titan& titan : game.titan.list) {
        const auto was = std::ranges::find(ears.titans, titan.id, &TitanMemory::id);
        if (was == ears.titans.end()) {
            ears.titans.push_back(memory_of(titan));  // heard from the next tick on
            continue;
        }
        titan_heard({ears, game, titan, *was});
        *was = memory_of(titan);
    }
}
