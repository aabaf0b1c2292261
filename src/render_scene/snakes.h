#pragma once

#include <vector>

#include "game/game.h"
#include "render_scene/render_scene.h"

// The links of coils and serpents as they are seen.

// Whether some of it shows above the floor.
bool serpent_segment_shown(const Game& game, const ChainBody& body, size_t segment);

// Between two ticks; a dying body shakes.
std::vector<SegmentFrame> serpent_segment_points_shaken(const Game& game, const Machine& machine,
                                                        float tick_blend);
