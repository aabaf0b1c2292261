#pragma once

#include <span>

#include "base/vectors.h"
#include "levels/levels.h"
#include "scene/gloom.h"
#include "scene/scene.h"

constexpr float BRIGHT = 2;  // more light than that makes no difference

// How light it is about a place, up to BRIGHT: lamps at their strength now, what comes round
// corners, and the sky.
float light_around(const Level& level, const CellLights& lamps, const GloomMap& gloom,
                   std::span<const float> levels, Vec2 marine);
