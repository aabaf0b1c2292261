/*
 * Keeps the game's list of short-lived effects: the push functions choose class and life and
 * respect the limit, the append numbers and stores, and events_step ages. In a predicted game the
 * append also leaves a note for what the local marine caused, which is_noted finds until
 * notes_forget drops it.
 */
#include "game/game_events.h"

#include <algorithm>
#include <bit>

#include "game/event_kinds.h"

namespace {

constexpr uint16_t LAST_EVENT_NUMBER = 32767;
constexpr float NOTE_LIFE = 3;

}  // namespace

// The upper half holds the bits of the clock, the lower half kind and input number: kind 3 with
// input 5 gives 0x00030005 there. is_noted compares the lower half alone, so the time never spoils
// a match.
uint64_t shown_note(uint8_t kind, uint16_t input_seq, float clock) {
    return uint64_t(std::bit_cast<uint32_t>(clock)) << 32 | uint32_t(kind << 16 | input_seq);
}

bool is_noted(std::span<const uint64_t> notes, uint8_t kind, uint16_t input_seq) {
    return std::ranges::any_of(
        notes, [&](uint64_t note) { return uint32_t(note) == uint32_t(kind << 16 | input_seq); });
}

void notes_forget(std::vector<uint64_t>& notes, float clock) {
    std::erase_if(notes, [&](uint64_t note) {
        return clock - std::bit_cast<float>(uint32_t(note >> 32)) >= NOTE_LIFE;
    });
}

EventClass event_class_of(EventKind kind) {
    using enum EventKind;
    const EffectStyle effect = event_look(kind).effect;
    if (effect == EffectStyle::blast) return EventClass::blast;
    const bool plain_sparks = kind == slug_hit || kind == spark_burst || kind == core_hit;
    // Sparks count as a flash, except for the three plain kinds.
    return effect != EffectStyle::sparks || plain_sparks ? EventClass::other : EventClass::flash;
}

void game_push_sound_event(Game& game, Vec3 point, Vec3 direction, EventKind kind) {
    const float life = event_class_of(kind) == EventClass::other ? 0.24f : 0.3f;
    game_push_sound_event_at(game, kind, point, direction, 1, life);
}

void game_push_sound_event_at(Game& game, EventKind kind, Vec3 point, Vec3 direction, float gain,
                              float life) {
    if (game.events.size() >= MAX_EVENTS) return;
    game_append_event(game, event_class_of(kind), kind, point, direction, gain, life);
}

void game_append_event(Game& game, EventClass event_class, EventKind kind, Vec3 point,
                       Vec3 direction, float gain, float life) {
    const HarmSource& harm = game.harm;
    const bool somebody_acts = harm.actor != 255;
    // Runs from 1 to 32767 and then begins at 1 again, as 32767 % 32767 + 1 = 1. That keeps the
    // top bit free for PREDICTED_EVENT, and 0 is never given.
    game.event_counter = game.event_counter % LAST_EVENT_NUMBER + 1;
    if (game.is_predicted && somebody_acts && harm.actor == game.local_id)
        game.own_sound_notes.push_back(shown_note(uint8_t(kind), harm.actor_input_seq, game.clock));
    game.events.push_back({
        .gain = gain,
        .pos = point,
        .dir = direction,
        .life = life,
        .seq = uint16_t(game.event_counter | (game.is_predicted ? PREDICTED_EVENT : 0)),
        .input_seq = somebody_acts ? harm.actor_input_seq : uint16_t(0),
        .source = harm.actor,
        .event_class = event_class,
        .kind = kind,
    });
}

void events_step(Game& game) {
    for (GameEvent& event : game.events) event.age += TICK;
    std::erase_if(game.events, [](const GameEvent& event) { return event.age >= event.life; });
}
