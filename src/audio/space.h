#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Where the listener stands, what the room around is like, and which way a sound takes to the ear.

// Follows the local marine, and begins anew with a sector or a new life.
void listener_step(EarsState& ears, const Game& game);

// Feels for the walls and estimates echo and reverb.
void room_step(EarsState& ears, const Game& game);

// Straight, round corners through open doors, or through the wall.
SoundPath sound_path_find(PropagationField& field, const Game& game, const Listener& listener,
                          Vec3 source, uint32_t tick);

struct VirtualSource {
    Vec3 pos{};
    float distance = 0;
};
// Where a sound seems to come from that takes that way.
VirtualSource path_virtual_source(const SoundPath& path, const Listener& listener, Vec3 source);
