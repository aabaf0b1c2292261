#include "game/game_events.h"

void game_push_sound_event(Game&, Vec3, Vec3, EventKind) {}

void game_push_sound_event_at(Game&, EventKind, Vec3, Vec3, float, float) {}

void game_append_event(Game&, EventClass, EventKind, Vec3, Vec3, float, float) {}

EventClass event_class_of(EventKind) {
    return {};
}

void events_step(Game&) {}
