#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "game/game.h"

// How a host's map of what is explored reaches the others: in chunks of 2048 cells, one at a time.

// What the others have of a chunk.
struct FogChunkSent {
    uint64_t hash = 0;  // 0 nothing
    double at = 0;      // seconds on the clock of FogSync, like all times here
};

struct FogSync {
    uint64_t map = 0;  // the visit's; another one starts anew
    std::vector<FogChunkSent> chunks{};
    size_t next = 0;  // where the search for a chunk goes on
    double searched_at = -1;
    std::vector<double> resync_times{};  // when all chunks go out again
};

// The chunk whose turn it is at that time, ready to be sent; empty when there is nothing new.
std::vector<uint8_t> fog_chunk_due(FogSync& sync, const Game& game, double clock);
