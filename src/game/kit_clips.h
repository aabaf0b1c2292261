#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "game/game.h"

struct KitClip {
    const Rig* rig = nullptr;
    size_t clip = 0;
};

// Where the idle clip of each kit is, so that its events are heard and seen once.
struct KitClipCache {
    std::vector<KitClip> clips{};
    uint64_t sector = 0;  // the entry that they were looked up for
    float clock = 0;
};

// Machinery of the sector runs one clip for ever, and some clips have events: a press strikes, a
// torch sparks. Who hears or sees them asks once a tick or frame.

// Machines of one kind do not move in step: the share of its clip by which one is ahead.
float kit_clip_shift(size_t kit);

struct ClipEvent {
    std::string_view name{};  // "thud", "spark" ...
    size_t kit = 0;
    Vec3 point{};
};

// The events since the last call, of machinery near the point. None in a new sector, and after a
// jump of the clock. Everybody who asks keeps a cache of his own.
void prop_clip_events_near(std::vector<ClipEvent>& out, KitClipCache& cache, const Game& game,
                           Vec2 centre, float radius);
