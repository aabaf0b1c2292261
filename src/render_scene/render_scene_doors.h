#pragma once

#include <vector>

#include "levels/levels.h"
#include "scene/scene.h"

// Doors as far as they are shut, then bridges and slabs: what moves and is made of the station's
// own surfaces.
std::vector<WorldVertex> scene_build_doors_and_sets(const Level& level, const WallLayers& layers);
