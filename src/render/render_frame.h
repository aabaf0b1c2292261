#pragma once

#include <array>
#include <cstdint>

#include "base/matrix.h"
#include "base/vectors.h"
#include "render/shadow_faces.h"

struct Frame;
struct Renderer;

// What holds for the whole picture, as the shader reads it, 720 bytes. The names are the shader's,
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
    std::array<Vec4, 6> air_from{};
    std::array<Vec4, 6> air_col{};
    Vec4 pixel{};
    Vec4 torch{};
    Vec4 edge{};
    Vec4 grade{};
    Vec4 pal{};
    Vec4 night{};
    Vec4 flow{};
    Vec4 haze{};
    Vec4 accent{};
    Vec4 rim{};
    Vec4 sky{};
    Vec4 warp{};
    Vec4 quality{};
};
static_assert(sizeof(FrameUniform) == 720);

// Of the parts into which the sun's shadows are divided, those that this frame draws.
constexpr uint32_t SUN_PARTS = 8;
struct SunParts {
    uint32_t first = 0;
    uint32_t end = 0;
};

// What the card is told besides the lists of a frame.
struct Drawing {
    FrameUniform uniform{};
    ShadowFaces shadows{};
    SunParts sun{};
    bool graded = false;  // the picture is drawn over once more
};

// Works out the uniform and the shadows of the frame, and sends all of it to the card.
void render_frame_prepare(Renderer& renderer, Frame& frame);

// Sends the lists and the page of the frame to the card. What it has no room for leaves the frame.
void render_frame_send(const Renderer& renderer, Frame& frame);
