#pragma once

#include <cstdint>
#include <functional>

#include "app/main_options.h"
#include "game/snapshot.h"

// The same inputs have to give the same game, whenever and wherever they are played.

struct CheckResult {
    uint64_t hash = 0;  // of all snapshots, one a tick
    size_t machines_alive = 0;
    size_t marines = 0;
    int kills = 0;
    int machines_spawned = 0;
};

// Sees every snapshot before it is hashed.
using TickWatcher = std::function<void(uint64_t tick, const Snapshot& snapshot)>;

// Plays a new game for so many ticks, with a tape of inputs or with idle ones.
CheckResult game_determinism_run(uint64_t ticks, bool scripted, const TickWatcher& watcher = {});

// Plays the tape twice and prints what came of it, and how fast. Gives the exit code: 2 when the
// games differ.
int check_run(const LaunchOptions& options);
