/*
 * Answers what each kind of event sounds like from one table built at compile time. Two static
 * assertions guard the table before event_sound can read it: one that no kind lacks its row, one
 * that no row is left without some way to be heard. The lookup uses the number of the kind as the
 * index, so the rows must stand in the order of EventKind. Nothing here plays a sound; the caller
 * gets a row and acts on its voice, explosion and notes.
 */
#include "audio/event_sounds.h"

#include <algorithm>

#include "base/tables.h"

namespace {

// clang-format off
constexpr auto EVENT_SOUNDS = [] {
    using enum EventKind;
    using enum EventVoice;
    using S = Sound;
    // Empty braces for the pitch leave the defaults of 1 and 1, so such an explosion has a fixed
    // pitch; burst alone varies, between 0.86 and 1.08.
    return std::to_array<EventSound>({
        // kind, voice, explodes, pitch, notes
        {fist_hit,             by_class, true,  {},             {}},
        {pellet_hit,           by_class, true,  {},             {}},
        {nail_hit,             by_class, true,  {},             {}},
        {rivet_hit,            by_class, true,  {},             {}},
        {arc_hit,              by_class, true,  {},             {}},
        {bolt_hit,             by_class, true,  {},             {}},
        {machine_bolt_hit,     by_class, true,  {},             {}},
        {acid_hit,             by_class, true,  {},             {}},
        {void_hit,             by_class, true,  {},             {}},
        {rocket_blast,         by_class, true,  {},             {}},
        {seeker_blast,         by_class, true,  {},             {}},
        {machine_seeker_blast, by_class, true,  {},             {}},
        {mine_blast,           by_class, true,  {},             {}},
        {load_blast,           by_class, true,  {},             {}},
        {slug_hit,             by_class, true,  {},             {}},
        {siege_burn,           by_class, true,  {},             {}},
        {obelisk_burn,         by_class, true,  {},             {}},
        {tyrant_burn,          by_class, true,  {},             {}},
        {machine_hurt,         by_class, true,  {},             {}},
        {spark_burst,          by_class, true,  {},             {}},
        {part_spark,           metal,    false, {},             {}},
        {implosion,            notes,    false, {},             {{S::orb_collapse, 1}}},
        {implosion_blast,      blast,    false, {},             {{S::imploder_blast, 1}}},
        {burst,                by_class, true,  {0.86f, 1.08f}, {}},
        {explosion,            by_class, false, {},             {{S::explosion_near, 1, 0.82f}, {S::boss_slam, 1, 0.8f, 0.05f}, {S::explosion_far, 1, 0.85f, 0.12f}}},
        {plasma_hit,           by_class, true,  {},             {}},
        {bullet_hit,           by_class, true,  {},             {}},
        {siege_blast,          by_class, true,  {},             {}},
        {pod_blast,            by_class, true,  {},             {}},
        {fragment_blast,       by_class, true,  {},             {}},
        {shell_blast,          by_class, true,  {},             {}},
        {acid_blast,           blast,    true,  {},             {{S::acid_splash, 1.3f, 0.9f}}},
        {rail_hit,             by_class, true,  {},             {}},
        {heavy_beam_hit,       by_class, true,  {},             {}},
        {attack_flash,         attacker, false, {},             {}},
        {blocked_hit,          hits,     false, {},             {{S::hit_metal, 1, 1.7f}}},
        {core_hit,             drowns,   false, {},             {{S::hit_weak, 1.3f, 0.72f}, {S::part_off, 0.8f, 0.8f, 0.02f}}},
        {breath_hit,           by_class, true,  {},             {}},
    });
}();
// clang-format on
static_assert(table_is_complete(EVENT_SOUNDS, &EventSound::kind));

// The voices attacker and metal find their sound without the row's help, so they pass by
// themselves; other rows must explode or bring notes. The row of explosion does not explode but
// passes by its three notes, while attack_flash has neither and passes by its voice.
constexpr bool is_heard(const EventSound& row) {
    return row.voice == EventVoice::attacker || row.voice == EventVoice::metal || row.explodes ||
           !row.notes.empty();
}
// A by_class row with false and empty notes would stop the build here.
static_assert(std::ranges::all_of(EVENT_SOUNDS, is_heard));

}  // namespace

const EventSound& event_sound(EventKind kind) {
    // There is no range check, so the kind must be a declared one. The row lives as long as the
    // program, and the reference may be kept.
    return EVENT_SOUNDS[size_t(kind)];
}
