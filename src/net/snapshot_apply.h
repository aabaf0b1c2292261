#pragma once

#include <cmath>

#include "game/game.h"
#include "game/snapshot.h"

// What a host tells of the world becomes its guest's, a part at a time. Where the guest has more
// than is told, such as clips and debris, it goes on from what it had.

// The sector that the host plays; whether it had to be entered.
bool snapshot_apply_sector(Game& game, const Snapshot& snap);

// Counters, the pause between sectors, the ending, scores.
void snapshot_apply_counters(Game& game, const Snapshot& snap);

// After the world that they speak of: whether the task is still true decides if it comes back.
void snapshot_apply_messages(Game& game, const Snapshot& snap);

// How the sector has ended, once all else that was told stands on the screen.
void snapshot_tell_end(Game& game);

// All that was built into the sector, but for doors and lifts.
void snapshot_apply_works(Game& game, const Snapshot& snap, bool is_new_sector);

void snapshot_apply_pickups(Game& game, const Snapshot& snap);

void snapshot_apply_machines(Game& game, const Snapshot& snap);
void snapshot_apply_titans(Game& game, const Snapshot& snap, bool is_new_sector);

// They go on by themselves until the host tells more.
void told_machines_step(Game& game);
void told_titans_step(Game& game);
void told_works_step(Game& game);

// How far the own marine is ahead of what the host has told, in seconds.
inline float foreseen_time(const Game& game) {
    return float(game.predict.inputs.size()) * TICK;
}

// A clock that the host tells in steps runs on smoothly here, unless it is too far off.
inline float clock_follow(float own, float told, float tolerance) {
    return std::abs(own - told) < tolerance ? own : told;
}
