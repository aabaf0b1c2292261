#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "base/matrix.h"
#include "base/vectors.h"
#include "gfx/view.h"
#include "render/shadow_faces.h"
#include "render/style_panel.h"
#include "render_scene/drawn.h"
#include "render_scene/frame_lights.h"
#include "render_scene/render_scene.h"
#include "scene/scene.h"

struct Game;
struct Level;
struct Renderer;

// What holds for the whole picture, as the shader reads it, 544 bytes. The names are the shader's,
// where each value is explained.
struct FrameUniform {
    Mat4 view_proj{};
    Mat4 inv_view_proj{};
    Vec3 eye{};
    float time = 0;
    Vec3 fog{};
    float outdoor = 0;
    Vec3 sun_dir{};
    float sun_on = 0;
    Vec3 sun_col{};
    float exposure = 1;
    Mat4 sun_proj{};
    std::array<uint32_t, 4> grid{};
    Vec4 atlas{};
    Vec4 flash{};
    Vec4 hurt{};
    std::array<uint32_t, 8> air{};
    Vec4 pixel{};
    Vec4 torch{};
    Vec4 edge{};
    Vec4 grade{};
    Vec4 pal{};
    Vec4 night{};
    Vec4 flow{};
    Vec4 haze{};
    Vec4 accent{};
    Vec4 sky{};
    Vec4 warp{};
    Vec4 quality{};
};
static_assert(sizeof(FrameUniform) == 544);

// The settings of this picture: the light set on its way to the dark one.
struct FrameLook {
    LookValues values{};
    Vec4 palette{};  // share and raster of the light palette, the same of the dark one
    float dark_share = 0;
};

// All that one picture draws, made on the processor and sent to the card in one go.
struct RenderFrame {
    SceneView view{};
    std::vector<uint8_t> in_sight{};  // by cell, 1 where nothing hides it
    std::vector<Light> lights{};      // the sector's lamps first
    SceneBuilder models{};
    std::vector<WorldVertex> panels{};  // doors and drains
    SpriteBuilder sprites{};
    ShadowFaces shadows{};
    FrameUniform uniform{};
    bool sun_is_new = false;  // its shadows have to be drawn again
    bool graded = false;      // the picture is drawn over once more
};

// Fills the frame of the renderer from the game and sends it to the card.
void render_frame_prepare(Renderer& renderer, View& view, const Game& game, const FrameLook& look);

// Sends the lists of the frame to the card, as far as it has room for them.
void render_frame_send(Renderer& renderer);

// The number of the sector that decides palette, textures and look.
uint32_t look_sector(const Level& level);
