#pragma once

#include <span>
#include <vector>

#include "base/vectors.h"
#include "gfx/view.h"
#include "render_scene/render_scene.h"

struct Game;

// A light as the shader reads it, 48 bytes.
struct Light {
    Vec3 pos{};
    float radius = 0;
    Vec3 col{};              // linear, its size is the strength
    float slot = -1;         // of its shadow in the atlas, -1 none
    Vec4 aim{0, -1, 0, -2};  // direction, cosine of half the cone; below -1 it shines all round
};
static_assert(sizeof(Light) == 48);

// The lights of a frame: the sector's lamps in their order, the player's torch, then whatever else
// shines. A lamp's number is thus also its light's, and its slot in the shadow atlas. Of the
// `moving` ones up to `shadowed` throw shadows.
std::vector<Light> frame_lights(const Game& game, const SceneView& view,
                                std::span<const CanvasLight> moving, size_t shadowed);
