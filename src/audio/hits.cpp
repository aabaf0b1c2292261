/*
 * Turns the thuds, weak-spot marks and events of a game tick into sounds. hits_heard emits thuds
 * and marks at once; event_heard then sends each new event by its voice to notes, a blast or an
 * impact. Impacts are not emitted but gathered in ears.heard_hits, where close ones join, and
 * sound at the very end. Entries there with is_heard set have sounded already and silence impacts
 * near them, so marks must come before events. Splashes and small blasts are recognised from
 * ears.ended_flights, which is only read here and has to be filled before.
 */
#include "audio/hits.h"

#include <algorithm>
#include <array>
#include <optional>

#include "audio/ears.h"
#include "audio/event_sounds.h"
#include "audio/foes_voices.h"
#include "audio/place.h"
#include "base/lists.h"
#include "base/numbers.h"
#include "base/tables.h"
#include "enemies/parts.h"
#include "levels/world.h"

namespace {

// What a shot leaves at its end: a splash, or a blast.
struct ShotEnd {
    ProjectileType type;
    std::optional<Sound> splash;
    bool is_small;  // its blast
};
constexpr auto SHOT_ENDS = [] {
    using enum ProjectileType;
    // Found by the value of ProjectileType, so the order must match. A seeker makes a blast near
    // its end small, a rocket does not, and acid replaces the sound of an impact by its splash.
    return std::to_array<ShotEnd>({
        {bolt,            Sound::plasma_splash, false},
        {nail,            {},                   false},
        {rocket,          {},                   false},
        {acid,            Sound::acid_splash,   false},
        {void_orb,        Sound::void_splash,   false},
        {seeker,          {},                   true },
        {mine,            {},                   true },
        {rivet,           {},                   false},
        {thrown_load,     {},                   true },
        {implosion,       {},                   false},
        {implosion_field, {},                   false},
        {plasma,          Sound::plasma_splash, false},
        {bullet,          {},                   false},
        {siege_shell,     {},                   false},
        {pod,             {},                   true },
        {splitter,        {},                   true },
        {fragment,        {},                   true },
        {falling_shell,   {},                   false},
        {falling_acid,    {},                   true },
        {machine_rocket,  {},                   true },
        {hook,            {},                   false},
        {breath,          {},                   false},
    });
}();
static_assert(table_is_complete(SHOT_ENDS, &ShotEnd::type));

const ShotEnd& end_of(const EndedFlight& flight) {
    return SHOT_ENDS[size_t(flight.type)];
}

// --- Bodies

// Ragdolls weigh more than the machines do at a walk.
constexpr float BODY_WEIGHT = 0.6f;

void thud_heard(EarsState& ears, const Game& game, const Thud& thud) {
    const float weight = BODY_WEIGHT * thud.mass;
    // Impact is held to 0 .. 1, so the gain runs from 0.35 to 1.1; 0.4 gives 0.65. In liquid the
    // force does not matter.
    const float gain = thud.in_liquid ? 1 : 0.35f + 0.75f * clamp(thud.impact, 0, 1);
    ears_emit(ears, game, thud.in_liquid ? Sound::body_liquid : body_sound(weight), thud.point,
              {.gain = gain, .pitch = weight_pitch(weight)});
}

// --- Weak spots

// Later hits feed the same mark, which grows young again.
bool mark_is_known(const EarsState& ears, const MachineHitMark& mark) {
    return std::ranges::any_of(ears.hit_memory, [&](const MachineHitMemory& known) {
        // A mark that only grew older is known: remembered at 0.10, now 0.12. One that was fed
        // again is younger than remembered, say 0, and sounds anew.
        return known.machine == mark.machine_id && known.age <= mark.age;
    });
}

void mark_heard(EarsState& ears, const Game& game, const MachineHitMark& mark) {
    const auto machine = std::ranges::find(game.machines, mark.machine_id, &Machine::id);
    const float pitch = machine == game.machines.end() ? 1 : size_pitch(*machine);
    ears_emit(ears, game, Sound::hit_weak, mark.point,
              {.gain = 0.85f + 0.25f * mark.strength, .pitch = pitch});
    // Silences impacts within 40 of the mark when the events are heard.
    ears.heard_hits.push_back({.pos = mark.point, .sound = Sound::hit_weak, .is_heard = true});
}

void marks_heard(EarsState& ears, const Game& game) {
    for (const MachineHitMark& mark : game.machine_hits)
        if (!mark_is_known(ears, mark)) mark_heard(ears, game, mark);
    // Replaced after the loop, as the test needs the ages of the last tick.
    ears.hit_memory.clear();
    for (const MachineHitMark& mark : game.machine_hits)
        ears.hit_memory.push_back({mark.machine_id, mark.age});
}

// --- Blasts

bool blast_is_small(const EarsState& ears, const GameEvent& event) {
    if (event.kind == EventKind::burst && event.gain < 0.75f) return true;
    // The shot is found by place: any flight with a small end that ended within 60 of the blast
    // will do.
    return std::ranges::any_of(ears.ended_flights, [&](const EndedFlight& flight) {
        return end_of(flight).is_small && length(flight.point - event.pos) < 60;
    });
}

// One that is too near makes deaf for a moment, and the ears ring.
void blast_deafens(EarsState& ears, float distance, bool is_small) {
    const float closeness = nearness(distance, is_small ? 130 : 190);
    if (closeness == 0) return;
    // The strongest blast of the tick counts, they do not add up: closeness 0.5 gives 0.55.
    ears.deafen = std::max(ears.deafen, 0.25f + 0.6f * closeness);
    if (closeness <= 0.3f || ears.ring_cooldown > 0) return;
    ears.ring_cooldown = 4;
    ears_emit_own(ears, Sound::ear_ring,
                  {.gain = 0.5f + 0.5f * closeness, .delay = 0.1f, .reverb = 0});
}

float pitch_drawn(EarsState& ears, PitchRange range) {
    // Equal bounds give the low one and leave the random sequence untouched.
    return range.low < range.high ? mix(range.low, range.high, ears_random(ears)) : range.low;
}

void blast_heard(EarsState& ears, const Game& game, const GameEvent& event) {
    const EventSound& row = event_sound(event.kind);
    const bool is_small = blast_is_small(ears, event);
    const auto emit = [&](Sound sound, Playing how) {
        ears_emit(ears, game, sound, event.pos, how);
    };
    if (row.explodes)
        emit(is_small ? Sound::explosion_small : Sound::explosion_near,
             {.pitch = pitch_drawn(ears, row.pitch)});
    notes_emit(ears, game, event.pos, row.notes);

    const float distance = length(event.pos - ears.listener.pos);
    blast_deafens(ears, distance, is_small);
    // Nothing up to 450, full from 1150 on: at 800 it is 0.5. The far rumble is added to the near
    // sounds, not played instead of them.
    const float far = clamp((distance - 450) / 700, 0, 1);
    if (far > 0.05f)
        emit(Sound::explosion_far,
             {.gain = is_small ? 0.6f * far : far, .pitch = is_small ? 1.15f : 1});
    emit(Sound::debris, {.gain = is_small ? 0.6f : 1, .delay = 0.22f + 0.23f * ears_random(ears)});
}

// --- Impacts

struct ImpactSound {
    Sound sound = Sound::hit_metal;
    float pitch = 1;
};

bool touches(Vec3 point, Vec3 feet, float radius, float height) {
    // A cylinder with some slack, 10 below the feet and 14 above the top: for feet at 0 and a
    // height of 60 it reaches from -10 to 74.
    return length(ground(point - feet)) < radius && point.y > feet.y - 10 &&
           point.y < feet.y + height + 14;
}

std::optional<ImpactSound> splash_sound(const EarsState& ears, Vec3 point) {
    for (const EndedFlight& flight : ears.ended_flights)
        if (end_of(flight).splash && length(flight.point - point) < 48)
            return ImpactSound{*end_of(flight).splash};
    return {};
}

const Machine* machine_touched(const Game& game, Vec3 point) {
    // Takes the first in the list that fits, with 26 added to its radius; the pointer is good
    // while game.machines stays as it is.
    const auto machine = std::ranges::find_if(game.machines, [&](const Machine& candidate) {
        const float height = stats_of(candidate.kind).height * machine_scale(candidate);
        return touches(point, candidate.pos, machine_radius(candidate) + 26, height);
    });
    return machine == game.machines.end() ? nullptr : &*machine;
}

ImpactSound machine_sound(const Machine& machine, const GameEvent& event) {
    if (event.kind == EventKind::fist_hit) return {Sound::fist_hit};
    const bool on_shield =
        event.event_class == EventClass::other && obelisk_shields(machine, ground(event.pos));
    if (on_shield) return {Sound::hit_shield};
    return {Sound::hit_armor, size_pitch(machine)};
}

bool prop_is_touched(const Level& level, Vec3 point) {
    return std::ranges::any_of(level.props, [&](const Prop& prop) {
        const float floor = level_floor_at(level, prop.pos);
        // A radius of zero takes a prop out of the test, which the slack of 8 would otherwise let
        // in.
        return prop.radius > 0 &&
               touches(point, at_height(prop.pos, floor), prop.radius + 8, prop.height);
    });
}

Sound surface_sound(const Level& level, const GameEvent& event) {
    // An impact point can lie on the border of two cells; 8 back along the direction picks the one
    // that was struck.
    const Cell cell = world_cell_at(ground(event.pos - 8 * event.dir));  // behind the surface
    const bool on_floor = event.dir.y > 0.5f;
    if (on_floor && world_cell_is_wet(level, cell)) return Sound::hit_liquid;
    switch (on_floor ? floor_surface(level, cell) : wall_surface(level, cell)) {
        case Surface::concrete:
            return Sound::hit_concrete;
        case Surface::rock:
            return Sound::hit_rock;
        case Surface::dirt:
            return Sound::hit_dirt;
        case Surface::plate:
        case Surface::grate:
        case Surface::none:
            break;
    }
    return Sound::hit_metal;
}

// The order decides: a splash wins over the machine it lands on, a machine over a prop, and the
// surface of the level is left for what touched nothing else.
ImpactSound impact_sound(const EarsState& ears, const Game& game, const GameEvent& event) {
    // Bare metal: the ricochet stands for both of its sounds.
    if (event_sound(event.kind).voice == EventVoice::metal) return {Sound::ricochet};
    if (const auto splash = splash_sound(ears, event.pos)) return *splash;
    if (const Machine* machine = machine_touched(game, event.pos))
        return machine_sound(*machine, event);
    if (event.kind == EventKind::fist_hit) return {Sound::fist_hit, 1.08f};
    if (prop_is_touched(game.level, event.pos)) return {Sound::hit_metal};
    return {surface_sound(game.level, event)};
}

// Hits that lie together are one sound, and a louder one.
void hit_add(EarsState& ears, Vec3 point, const ImpactSound& impact) {
    // The first hit keeps its place and pitch, and others only raise the count, so a group cannot
    // wander. Entries with is_heard are left out, as a hit joined to them would be lost.
    const auto joined = std::ranges::find_if(ears.heard_hits, [&](const HeardHit& hit) {
        return hit.sound == impact.sound && !hit.is_heard && length(hit.pos - point) < 110;
    });
    if (joined != ears.heard_hits.end())
        ++joined->count;
    else
        ears.heard_hits.push_back({.pos = point, .sound = impact.sound, .pitch = impact.pitch});
}

void impact_heard(EarsState& ears, const Game& game, const GameEvent& event) {
    const bool is_drowned = std::ranges::any_of(ears.heard_hits, [&](const HeardHit& hit) {
        return hit.is_heard && length(hit.pos - event.pos) < 40;
    });
    if (!is_drowned) hit_add(ears, event.pos, impact_sound(ears, game, event));
}

void hit_heard(EarsState& ears, const Game& game, const HeardHit& hit) {
    const auto emit = [&](Sound sound, Playing how) { ears_emit(ears, game, sound, hit.pos, how); };
    // More than five sound no louder: the gain below goes from 0.97 for one hit to 1.45 for five.
    const auto count = float(std::min(hit.count, 5u));
    if (hit.sound == Sound::ricochet) {
        emit(Sound::hit_metal, {.gain = 1 + 0.1f * count, .pitch = 1.12f});
        const float pitch = 0.92f + 0.18f * ears_random(ears);
        // Leaves here, as the general case below would play the ricochet a second time.
        return emit(Sound::ricochet, {.gain = 1.5f, .pitch = pitch, .delay = 0.015f});
    }
    emit(hit.sound, {.gain = 0.85f + 0.12f * count, .pitch = hit.pitch});
    if (hit.sound == Sound::hit_metal && ears_random(ears) < 0.16f)
        emit(Sound::ricochet, {.delay = 0.04f});
}

// --- Events

// Armour that holds gives one ping, however many shots strike it.
void blocked_hit_heard(EarsState& ears, Vec3 point, const SoundNote& ping) {
    // The count stays as it is, so more blocked shots do not make the ping louder.
    const bool rings_already = std::ranges::any_of(ears.heard_hits, [&](const HeardHit& hit) {
        return hit.sound == ping.sound && length(hit.pos - point) < 160;
    });
    if (!rings_already)
        ears.heard_hits.push_back({.pos = point, .sound = ping.sound, .pitch = ping.pitch});
}

void event_heard(EarsState& ears, const Game& game, const GameEvent& event) {
    const EventSound& row = event_sound(event.kind);
    switch (row.voice) {
        case EventVoice::attacker:
            return;
        case EventVoice::notes:
            return notes_emit(ears, game, event.pos, row.notes);
        case EventVoice::drowns:
            notes_emit(ears, game, event.pos, row.notes);
            // Needs at least one note in the row. It silences impacts that follow it in the list
            // of events.
            ears.heard_hits.push_back(
                {.pos = event.pos, .sound = row.notes[0].sound, .is_heard = true});
            return;
        case EventVoice::hits:
            return blocked_hit_heard(ears, event.pos, row.notes[0]);
        case EventVoice::blast:
            return blast_heard(ears, game, event);
        case EventVoice::by_class:
        case EventVoice::metal:
            // The class goes before the voice: even an event of bare metal is a blast if its class
            // says so.
            return event.event_class == EventClass::blast ? blast_heard(ears, game, event)
                                                          : impact_heard(ears, game, event);
    }
}

}  // namespace

void hits_heard(EarsState& ears, const Game& game) {
    for (const Thud& thud : game.thuds) thud_heard(ears, game, thud);
    // Emptied before the marks, whose entries must last until the events have been heard.
    ears.heard_hits.clear();
    marks_heard(ears, game);
    for (const GameEvent& event : game.events)
        if (!list_has(ears.known_events, event.seq)) event_heard(ears, game, event);
    ears.known_events.clear();
    for (const GameEvent& event : game.events) ears.known_events.push_back(event.seq);
    // Waits for all events, since the count of a group is final only then.
    for (const HeardHit& hit : ears.heard_hits)
        if (!hit.is_heard) hit_heard(ears, game, hit);
}
