/*
 * Draws small smooth-edged shapes straight into a canvas's pixels. Except for the panel, which is
 * built from plain rectangles, the drawing functions hand shape_draw a coverage function and an
 * extent. shape_draw walks the pixels around the centre, within clip and canvas, and blends the
 * colour in by coverage times opacity. Coverage is mostly the depth inside the shape's edge in
 * pixels plus 0.5, so an edge through a pixel's centre covers half of it. Later shapes blend over
 * earlier ones, so the order of calls shows.
 */
#include "gfx/gfx_shapes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "gfx/gfx.h"

namespace {

// A share this small moves a colour channel by about one step of 255 at most, so such pixels are
// left alone.
constexpr float UNSEEN = 0.004f;  // opacity

// The top byte is transparency, which shrinks by the share: 128 at a share of 0.5 becomes 64, and
// a share of 1 makes the pixel opaque. The share must lie within 0 and 1.
uint32_t pixel_blend(uint32_t pixel, uint32_t colour, float share) {
    uint32_t blended = uint32_t((1 - share) * float(pixel >> 24)) << 24;
    for (int shift = 0; shift < 24; shift += 8) {
        const auto old = float(pixel >> shift & 255);
        const auto wanted = float(colour >> shift & 255);
        // The cap keeps a channel from spilling into its neighbour's byte.
        blended |= std::min(round_to<uint32_t>(mix(old, wanted, share)), 255u) << shift;
    }
    return blended;
}

// `coverage` tells how much of a pixel the shape covers, by the way from the shape's centre to the
// pixel's.
void shape_draw(const ShapePlace& at, float extent, uint32_t colour, float opacity,
                const auto& coverage) {
    if (opacity <= UNSEEN) return;
    Canvas& canvas = at.canvas;
    // Coverage reaches 0 half a pixel beyond the edge, so the box needs a margin or the soft rim
    // would be cut off.
    const float reach = extent + 1;
    // The clip may reach past the canvas, so both bound the box and keep the pixel index in range.
    // With extent 5 around x = 10 the columns run from 4 to 15. A box wholly outside leaves the
    // loops empty.
    const int left = std::max({floor_to<int>(at.centre.x - reach), at.clip.x0, 0});
    const int top = std::max({floor_to<int>(at.centre.z - reach), at.clip.y0, 0});
    const int right = std::min({ceil_to<int>(at.centre.x + reach), at.clip.x1, int(canvas.width)});
    const int bottom =
        std::min({ceil_to<int>(at.centre.z + reach), at.clip.y1, int(canvas.height)});
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            // Measured from the pixel's middle: a centre at 10.5 lies exactly on pixel 10.
            const Vec2 way = Vec2(float(x) + 0.5f, float(y) + 0.5f) - at.centre;
            // Deep inside, coverage is far above 1, so it is capped before opacity applies.
            // Outside it falls below 0, which the next test skips.
            const float share = std::min(coverage(way), 1.0f) * opacity;
            if (share <= UNSEEN) continue;
            uint32_t& pixel = canvas.pixels[size_t(y) * canvas.width + size_t(x)];
            pixel = pixel_blend(pixel, colour, std::min(share, 1.0f));
        }
    }
}

// As seen by somebody who looks along the angle.
Vec2 turned(Vec2 way, Vec2 direction) {
    // x becomes the way ahead and z the way to the side. Along (0, 1), the way (0, 5) turns into
    // (5, 0). The direction must have length 1, or distances would be scaled.
    return {way.x * direction.x + way.z * direction.z, way.z * direction.x - way.x * direction.z};
}

// Signed distance from the line through both ends, by the cross product: from (0, 0) to (10, 0),
// the point (3, 2) gives 20 / 10 = 2. The ends must differ, as their distance is the divisor.
float edge_distance(Vec2 point, Vec2 from, Vec2 to) {
    const Vec2 edge = to - from;
    return (edge.x * (point.z - from.z) - edge.z * (point.x - from.x)) / std::hypot(edge.x, edge.z);
}

using Corners = std::array<Vec2, 3>;

// From the nearest edge, above 0 inside. The corners go round in the sense from x to z.
float triangle_depth(Vec2 point, const Corners& corners) {
    const auto& [a, b, c] = corners;
    // Corners listed the other way round would turn the signs and leave nothing inside. Beyond a
    // corner this measures to the extended edges, so a shape that is grown keeps pointed corners.
    return std::min(
        {edge_distance(point, a, b), edge_distance(point, b, c), edge_distance(point, c, a)});
}

float ring_coverage(Vec2 way, float radius, float width) {
    return width / 2 - std::abs(std::hypot(way.x, way.z) - radius) + 0.5f;
}

// The factor 0.7071 turns the sum of both ways into a distance square to the slanted edge, which
// lies 0.85 sizes from the centre.
float diamond_coverage(Vec2 way, float size) {
    return 0.85f * size - 0.7071f * (std::abs(way.x) + std::abs(way.z)) + 0.5f;
}

// Length and thickness count from the middle, so the bar is twice as long and thick. Multiplying
// the two ramps softens the ends as well as the sides.
float bar_coverage(float along, float across, float length, float thickness) {
    return clamp(length - std::abs(along) + 0.5f, 0, 1) *
           clamp(thickness - std::abs(across) + 0.5f, 0, 1);
}

float boss_coverage(Vec2 way, float size) {
    const float hole = clamp(0.28f * size - std::hypot(way.x, way.z - 0.05f * size) + 0.5f, 0, 1);
    const float body = clamp((size - std::abs(way.x) - std::abs(way.z)) * 0.7071f + 0.5f, 0, 1);
    // Folding x to the right side lets one horn stand for both. It points up, as z grows downward.
    const Vec2 right{std::abs(way.x), way.z};
    const Corners horn{
        {{0.4f * size, -0.6f * size}, {1.2f * size, -1.3f * size}, {0.9f * size, -0.1f * size}}
    };
    return std::max(body * (1 - hole), triangle_depth(right, horn) + 0.5f);
}

}  // namespace

void canvas_draw_panel(Canvas& canvas, int x, int y, int width, int height, int corner,
                       uint8_t transparency) {
    canvas_fill_rect(canvas, x, y, width, height, 0x0A0C0Fu | uint32_t(transparency) << 24);
    canvas_outline_rect(canvas, x, y, width, height, 0x464C54);
    // A corner of 3 gives arms 12 pixels long. Below, `corner > 0` serves as their thickness, one
    // pixel or none.
    const int arm = 4 * corner;
    for (const int right : {0, 1}) {
        for (const int low : {0, 1}) {
            const int edge_x = right ? x + width - 1 : x;
            const int edge_y = low ? y + height - 1 : y;
            canvas_fill_rect(canvas, right ? x + width - arm : x, edge_y, arm, corner > 0,
                             0x98A0A8);
            canvas_fill_rect(canvas, edge_x, low ? y + height - arm : y, corner > 0, arm, 0x98A0A8);
        }
    }
}

void canvas_draw_disc(const ShapePlace& at, float radius, uint32_t colour, float opacity) {
    shape_draw(at, radius, colour, opacity,
               [&](Vec2 way) { return radius - std::hypot(way.x, way.z) + 0.5f; });
}

void canvas_draw_ring(const ShapePlace& at, float radius, float width, uint32_t colour,
                      float opacity) {
    shape_draw(at, radius + width, colour, opacity,
               [&](Vec2 way) { return ring_coverage(way, radius, width); });
}

void canvas_draw_arc(const ShapePlace& at, float radius, float width, uint32_t colour,
                     float opacity, float fraction) {
    const float end = clamp(fraction, 0, 1);
    // Pixels straight above the centre have a turn of exactly 0 and would pass the test below even
    // for an empty arc.
    if (end == 0) return;
    shape_draw(at, radius + width, colour, opacity, [&](Vec2 way) {
        // 0 is straight up and a quarter is to the right. The added TAU lifts the negative angles
        // of the left half, so that straight left gives 0.75 and not -0.25.
        const float turn = remainder_of(arc_tangent(way.x, -way.z) + TAU, TAU) / TAU;
        return turn <= end ? ring_coverage(way, radius, width) : 0;
    });
}

void canvas_draw_fill(const ShapePlace& at, float size, uint32_t colour, float opacity) {
    // Full coverage over the whole box: the result is a hard-edged square, cut by the clip.
    shape_draw(at, size, colour, opacity, [](Vec2) { return 1.0f; });
}

void canvas_draw_square(const ShapePlace& at, float size, uint32_t colour) {
    shape_draw(at, size, colour, 1,
               [&](Vec2 way) { return size - std::max(std::abs(way.x), std::abs(way.z)) + 0.5f; });
}

void canvas_draw_diamond(const ShapePlace& at, float size, uint32_t colour) {
    // The tips lie 0.85 / 0.7071 = 1.202 sizes out, so a smaller extent would clip them.
    shape_draw(at, 1.21f * size, colour, 1, [&](Vec2 way) { return diamond_coverage(way, size); });
}

void canvas_draw_cross(const ShapePlace& at, float arm, uint32_t colour, float opacity) {
    // The lower bound keeps tiny crosses from fading away: an arm of 1 would give only 0.38.
    const float thickness = std::max(0.38f * arm, 0.6f);
    shape_draw(at, arm, colour, opacity, [&](Vec2 way) {
        return std::max(bar_coverage(way.x, way.z, arm, thickness),
                        bar_coverage(way.z, way.x, arm, thickness));
    });
}

void canvas_draw_arrow(const ShapePlace& at, float angle, float size, uint32_t colour,
                       float opacity, float growth) {
    const Vec2 direction = heading_direction(angle);
    // The head is notched at its back, which one triangle cannot describe, so this is the half on
    // one side of its axis. The point and its mirror image are both tested against it.
    const Corners half{
        {{0.6f * size, 0}, {-0.45f * size, 0.48f * size}, {-0.15f * size, 0}}
    };
    shape_draw(at, size + growth, colour, opacity, [&](Vec2 way) {
        const Vec2 point = turned(way, direction);
        const float depth =
            std::max(triangle_depth(point, half), triangle_depth({point.x, -point.z}, half));
        return depth + growth + 0.5f;
    });
}

void canvas_draw_edge_arrow(const ShapePlace& at, float angle, float size, uint32_t colour,
                            float opacity) {
    const Vec2 direction = heading_direction(angle);
    // Slim, or one could not tell which of its corners is the tip.
    const Corners corners{
        {{0.75f * size, 0}, {-0.45f * size, 0.42f * size}, {-0.45f * size, -0.42f * size}}
    };
    const auto draw = [&](uint32_t with, float opaque, float growth) {
        shape_draw(at, size + 1, with, opaque, [&](Vec2 way) {
            return triangle_depth(turned(way, direction), corners) + growth + 0.5f;
        });
    };
    // The dark shape, a pixel wider all around, has to come first; the coloured one then leaves
    // only its rim in sight.
    draw(0x040404, 0.9f * opacity, 1);
    draw(colour, opacity, 0);
}

void canvas_draw_boss_icon(const ShapePlace& at, float size, float opacity) {
    // The horns reach 1.3 sizes up, so the extent must be larger than the body's.
    shape_draw(at, 1.4f * size, BOSS_COLOUR, opacity,
               [&](Vec2 way) { return boss_coverage(way, size); });
}

void canvas_draw_cone(const ShapePlace& at, float angle, float half, float radius, uint32_t colour,
                      float opacity) {
    const Vec2 direction = heading_direction(angle);
    shape_draw(at, radius, colour, opacity, [&](Vec2 way) {
        const float distance = std::hypot(way.x, way.z);
        // Close to the centre the angle means little, so the first half pixel stays empty.
        if (distance < 0.5f || distance > radius) return 0.0f;
        const Vec2 point = turned(way, direction);
        const float beside = std::abs(arc_tangent(point.z, point.x));
        // Angle times distance is a length in pixels, which keeps the sides equally soft near and
        // far. With radius 40, a pixel at distance 10 right on the side gets 0.75 * 0.5 = 0.375.
        return (1 - distance / radius) * clamp((half - beside) * distance + 0.5f, 0, 1);
    });
}
