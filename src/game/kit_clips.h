#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "game/game.h"

// Machinery of the sector runs one clip for ever, and some clips have events: a press strikes, a
// torch sparks. Who hears or sees them asks once a tick or frame.

struct ClipEvent {
    std::string_view name{};  // "thud", "spark" ...
    size_t kit = 0;
    Vec3 point{};
};

// The events since the last call, of machinery near the point. None in a new sector, and after a
// jump of the clock. Everybody who asks keeps a cache of his own.
void prop_clip_events_near(std::vector<ClipEvent>& out, KitClipCache& cache, const Game& game,
                           Vec2 centre, float radius);
