#pragma once

#include <vector>

#include "scene/scene.h"
#include "scene/wall_layers.h"

// Adds the liquid of the pools that can be drained. It sinks while its valve is open, and whirls
// into a funnel over the hole.
void scene_build_pool_surfaces(const Level& level, const WallLayers& layers,
                               std::vector<WorldVertex>& out);
