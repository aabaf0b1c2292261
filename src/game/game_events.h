#pragma once

#include <span>
#include <vector>

#include "game/game.h"

// What sound and light hear of a hit, a blast or a flash: it is put into the game's list of events,
// where it lives for a few ticks. `direction` is the way in which the effect faces. Beams and
// debris have lists of their own (Game::beams, Game::particles).

constexpr size_t MAX_EVENTS = 72;

// With the class and life that its kind has. Nothing happens while the list is full.
void game_push_sound_event(Game& game, Vec3 point, Vec3 direction, EventKind kind);
void game_push_sound_event_at(Game& game, EventKind kind, Vec3 point, Vec3 direction, float gain,
                              float life);

// For what must not be missed: also past the limit of the list.
void game_append_event(Game& game, EventClass event_class, EventKind kind, Vec3 point,
                       Vec3 direction, float gain, float life);

// A client numbers its own events with this bit. It notes what it has shown ahead of its host, to
// leave it out when the host tells of it.
constexpr uint16_t PREDICTED_EVENT = 0x8000;
uint64_t shown_note(uint8_t kind, uint16_t input_seq, float clock);
bool is_noted(std::span<const uint64_t> notes, uint8_t kind, uint16_t input_seq);
void notes_forget(std::vector<uint64_t>& notes, float clock);

EventClass event_class_of(EventKind kind);

// Ages the events and drops those that are over.
void events_step(Game& game);
