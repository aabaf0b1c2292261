#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "gfx/view.h"

// Triangles on a canvas: clipped, textured, lit and fogged. All the software picture is made of
// them. Nothing is drawn behind what is there already.

// Four numbers that the processor handles as one.
using Float4 [[gnu::vector_size(16)]] = float;
using Int4 [[gnu::vector_size(16)]] = int32_t;

// A colour made lighter: blue, green and red to be added, 0 to 255.
uint32_t colour_add(uint32_t colour, Float4 light);

constexpr float NEAR_PLANE = 0.08f;

// Where a light of 1 / 2.4 shows a texel in its own colour, this one does.
constexpr float FULL_LIGHT = 0.41666667f;

// The place as the camera sees it; the rest of the vertex stays as it was.
void vertex_to_view(const FrameCamera& camera, Vec3 place, ViewVertex& vertex);

// Depth of a place before the camera.
float view_depth(const FrameCamera& camera, Vec3 place);

struct ScreenPoint {
    float x = 0;
    float y = 0;
};
ScreenPoint view_project(const FrameCamera& camera, const ViewVertex& vertex);

// May something of a ball be seen?
bool ball_in_picture(const Canvas& canvas, const FrameCamera& camera, Vec3 centre, float radius);

// A value over a triangle: at the centre of its box's first pixel, and its change from pixel to
// pixel.
template <class T>
struct Slope {
    T start{};
    T across{};
    T down{};

    T at(int x, int y) const { return start + across * float(x) + down * float(y); }
};

// A triangle on the screen. Everything but the weights is divided by the depth, so that it is even.
struct RasterTriangle {
    int x0 = 0;  // its box, both ends included
    int x1 = -1;
    int y0 = 0;
    int y1 = -1;
    Slope<float> nearness{};  // 1 / depth
    Slope<float> weight_1{};
    Slope<float> weight_2{};
    Slope<Float4> surface{};  // u, v, s, t
    Slope<Float4> light{};    // blue, green, red
    float mip = 0;            // how much smaller than its texture it is seen, in halvings
};
// None when nothing of it is on the canvas. `nearer` draws it in front of what lies so many times
// farther.
std::optional<RasterTriangle> raster_setup_triangle(const Canvas& canvas, const FrameCamera& camera,
                                                    const std::array<ViewVertex, 3>& corners,
                                                    float nearer = 1);

// Calls for every row that the triangle covers, with its first and last pixel.
void triangle_rows(const RasterTriangle& triangle, auto row) {
    for (int y = 0; y <= triangle.y1 - triangle.y0; ++y) {
        const float b1 = triangle.weight_1.at(0, y);
        const float b2 = triangle.weight_2.at(0, y);
        const float d1 = triangle.weight_1.across;
        const float d2 = triangle.weight_2.across;
        const int width = triangle.x1 - triangle.x0;
        float low = 0;
        float high = float(width);
        bool is_empty = false;
        const auto bound = [&](float weight, float slope) {
            if (slope > 1e-12f)
                low = std::max(low, -1 - weight / slope);
            else if (slope < -1e-12f)
                high = std::min(high, 1 - weight / slope);
            else
                is_empty = is_empty || weight < -0.001f;
        };
        bound(b1, d1);
        bound(b2, d2);
        bound(1 - b1 - b2, -d1 - d2);
        if (is_empty || high < low) continue;

        // Exact now: the range above is a pixel too wide.
        const auto is_covered = [&](int x) {
            const float w1 = b1 + d1 * float(x);
            const float w2 = b2 + d2 * float(x);
            return w1 >= 0 && w2 >= 0 && w1 + w2 <= 1;
        };
        int first = int(low);
        int last = std::min(int(high) + 1, width);
        while (first <= last && !is_covered(first)) ++first;
        while (last > first && !is_covered(last)) --last;
        if (first <= last) row(triangle.y0 + y, triangle.x0 + first, triangle.x0 + last);
    }
}

// Cuts away what is too near to be drawn: 0, 3 or 4 corners are left.
struct ClippedTriangle {
    std::array<ViewVertex, 4> corners{};
    size_t count = 0;
};
ClippedTriangle clip_triangle_near(const std::array<ViewVertex, 3>& triangle);

// The light of the lamps at a point of a surface. `behind` is the share that reaches one which is
// turned away from its lamp.
Vec3 lights_sum_at(std::span<const CanvasLight> lights, Vec3 point, Vec3 normal, float scale,
                   float behind = 0.3f);

constexpr int STRIP_ROWS = 128;  // of the pictures of walls

// A face of the sector.
struct QuadLook {
    const Texture& texture;
    float light = 1;
    bool is_strip = false;            // the texture does not repeat from top to bottom
    const LightGrid* grid = nullptr;  // its baked light; without one the lamps shine on its corners
};
// The corners bring their place in the world in `c`. Transparent texels are left out.
void canvas_draw_quad(Canvas& canvas, const FrameCamera& camera,
                      const std::array<ViewVertex, 4>& corners, const QuadLook& look);

// The corners bring their light in `c`, and their place before the camera.
void canvas_draw_flat_triangle(Canvas& canvas, const FrameCamera& camera,
                               const std::array<ViewVertex, 3>& corners, uint32_t colour);

// A texture that repeats. Texels with the glow bit shine by themselves, but not on the dead, whose
// colours pale.
struct Skin {
    std::span<const uint32_t> texels{};
    int width = 1;
    bool is_dead = false;
};
void canvas_draw_skin_triangle(Canvas& canvas, const FrameCamera& camera,
                               const std::array<ViewVertex, 3>& corners, const Skin& skin,
                               float nearer);
