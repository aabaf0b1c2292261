#pragma once

#include <vector>

#include "levels/levels.h"
#include "scene/scene.h"

// Adds the doors as far as they are shut.
void scene_build_doors(const Level& level, const WallLayers& layers, std::vector<WorldVertex>& out);
