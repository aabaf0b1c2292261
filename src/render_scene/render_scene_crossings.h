#pragma once

#include <vector>

#include "levels/levels.h"
#include "scene/scene.h"

// Adds the bridges and slabs by which marines cross gaps, as far as they have come.
void scene_build_crossings(const Level& level, const WallLayers& layers,
                           std::vector<WorldVertex>& out);
