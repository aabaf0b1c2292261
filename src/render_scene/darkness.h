#pragma once

#include <cstdint>

struct Game;
struct SectorScene;

// How dark it is where the marine stands. It follows with a delay, as eyes do.
struct Darkness {
    float share = 0;  // 0 lit, 1 dark
    float first_stage = 0;
    float light = 2;      // that was measured last
    float clock = -1;     // of the game, at that moment
    uint64_t sector = 0;  // the entry, at that moment
};

// Before each picture. From `gloom_at` percent of light down a place is dark.
void darkness_follow(Darkness& darkness, const Game& game, const SectorScene& sector,
                     float gloom_at);
