/*
 * Turns corners in the world into pixels of the canvas. A corner is first brought before the
 * camera, polygons are cut at the near plane, and what is left is split into triangles; for each
 * of them the setup works out how nearness, surface and light change from pixel to pixel. A common
 * fill then walks the rows, tests depth, asks the caller's function for a texel and mixes in light
 * and fog. Colours are handled as blue, green, red, the order of a pixel's bytes in memory, and
 * depth is kept as 1 / distance, so greater means nearer.
 */
#include "plain/plain_raster.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "base/numbers.h"
#include "gfx/gfx.h"
#include "rigs/rig.h"

namespace {

constexpr float FOG_END = 870;       // nothing but fog from here on
constexpr float GLOW_CLEAR = 0.55f;  // of what glows, so much is seen through any fog

// By row and column: 2.4 x 256, a little brighter or darker from pixel to pixel.
constexpr float DITHER_4X4[4][4] = {
    {614.4f,   638.976f, 620.544f, 645.12f },
    {651.264f, 626.688f, 657.408f, 632.832f},
    {623.616f, 648.192f, 617.472f, 642.048f},
    {660.48f,  635.904f, 654.336f, 629.76f }
};

using Byte4 [[gnu::vector_size(4)]] = uint8_t;

Int4 channels_of(uint32_t colour) {
    Byte4 bytes;
    std::memcpy(&bytes, &colour, 4);
    return __builtin_convertvector(bytes, Int4);
}

// Only the upper end is held, so channels must not come in negative. The top byte is cleared: what
// marks a texel does not get into the picture.
uint32_t colour_of(Int4 channels) {
    const Int4 held = channels > 255 ? Int4{255, 255, 255, 255} : channels;
    const Byte4 bytes = __builtin_convertvector(held, Byte4);
    uint32_t colour = 0;
    std::memcpy(&colour, &bytes, 4);
    return colour & 0xFFFFFF;
}

// Blue first, to match the lanes that channels_of gives.
Float4 float4_of(Vec3 colour) {
    return Float4{colour.z, colour.y, colour.x, 0};
}

// What lies between the surface and the eye.
struct Air {
    Int4 fog{};
    float growth = 0;  // of the fog with the distance

    // In a full storm the growth is 2.5 times as great, so the fog closes at 348 units instead of
    // 870.
    explicit Air(const Canvas& canvas)
        : fog{round_to<int>(canvas.fog_colour.z), round_to<int>(canvas.fog_colour.y),
              round_to<int>(canvas.fog_colour.x), 0},
          growth{(1 + 1.5f * canvas.storm) / FOG_END} {}

    // In steps of 1/256. `dither` is that of the pixel.
    uint32_t shade(uint32_t texel, Float4 light, float depth, float dither) const {
        // The square keeps the near part clear: at half the way to full fog, 0.75 of the surface
        // still shows. The lower bound also keeps farther surfaces from getting a negative share.
        const float share = depth * growth;
        const float clear = std::max(1 - share * share, texel & GLOW_BIT ? GLOW_CLEAR : 0);
        Float4 factor = light * (clear * dither);
        // At most four times the texel's own brightness. This also keeps the conversion to whole
        // numbers within range, however strong the light.
        factor = factor > 1024.0f ? Float4{1024, 1024, 1024, 1024} : factor;
        const int thick = int((1 - clear) * 256);
        // Fog is added after the light, so a dark surface far away fades to the fog colour and not
        // to black.
        return colour_of((channels_of(texel) * __builtin_convertvector(factor, Int4) >> 8) +
                         (fog * thick >> 8));
    }
};

// Draws what the triangle covers and nothing hides. `texel_at` gives the colour for u, v, s, t, or
// TRANSPARENT, and may change the light.
template <class TexelAt>
void triangle_fill(Canvas& canvas, const RasterTriangle& triangle, TexelAt texel_at) {
    const Air air(canvas);
    triangle_rows(triangle, [&](int y, int first, int last) {
        const int column = first - triangle.x0;
        const int row = y - triangle.y0;
        // These values were divided by depth in the setup and so change evenly across the screen:
        // adding a step for each pixel is enough, and multiplying by the depth gives back the true
        // value without bending the texture.
        float nearness = triangle.nearness.at(column, row);
        Float4 surface = triangle.surface.at(column, row);
        Float4 light = triangle.light.at(column, row);
        uint32_t* pixels = canvas.pixels.data() + size_t(y) * canvas.width;
        float* depths = canvas.depth.data() + size_t(y) * canvas.width;
        const auto& dither = DITHER_4X4[y & 3];
        for (int x = first; x <= last; ++x) {
            // On equal nearness the pixel that was drawn first stays.
            if (nearness > depths[x]) {
                const float depth = 1 / nearness;
                // A copy, since texel_at may change it while `light` must go on in even steps.
                Float4 lit = light * depth;
                const uint32_t texel = texel_at(surface * depth, lit);
                // A transparent texel leaves the depth alone too, so things behind the hole can
                // still be drawn later.
                if (texel != TRANSPARENT) {
                    pixels[x] = air.shade(texel, lit, depth, dither[x & 3]);
                    depths[x] = nearness;
                }
            }
            // The steps are taken for hidden pixels as well, or the rest of the row would shift.
            nearness += triangle.nearness.across;
            surface += triangle.surface.across;
            light += triangle.light.across;
        }
    });
}

// Row and column must lie within the grid; light_grid_sample holds them there.
Float4 grid_sample_at(const LightGrid& grid, int row, int column) {
    Float4 sample;
    std::memcpy(&sample, &grid.samples[size_t(row * grid.width + column)], sizeof sample);
    return sample;
}

// Blends the four samples around the place: column 2.25 takes three quarters of column 2 and one
// quarter of column 3. Beyond the edge the outermost samples go on, and an empty grid gives no
// light.
Float4 light_grid_sample(const LightGrid& grid, float row, float column) {
    if (grid.samples.empty()) return Float4{};
    row = clamp(row, 0, float(grid.height - 1));
    column = clamp(column, 0, float(grid.width - 1));
    const int r0 = int(row);
    const int c0 = int(column);
    const int r1 = std::min(r0 + 1, grid.height - 1);
    const int c1 = std::min(c0 + 1, grid.width - 1);
    const float across = column - float(c0);
    const float down = row - float(r0);
    const Float4 upper =
        grid_sample_at(grid, r0, c0) * (1 - across) + grid_sample_at(grid, r0, c1) * across;
    const Float4 lower =
        grid_sample_at(grid, r1, c0) * (1 - across) + grid_sample_at(grid, r1, c1) * across;
    // Samples are red, green, blue; the swap puts them in the order of the pixels.
    return __builtin_shuffle(upper * (1 - down) + lower * down, Int4{2, 1, 0, 3});
}

// Straight mixing is right here because the corners are not yet projected; after the division by
// depth it would not be.
ViewVertex mix_vertices(const ViewVertex& a, const ViewVertex& b, float t) {
    return {.vx = mix(a.vx, b.vx, t),
            .vy = mix(a.vy, b.vy, t),
            .vz = mix(a.vz, b.vz, t),
            .u = mix(a.u, b.u, t),
            .v = mix(a.v, b.v, t),
            .c = mix(a.c, b.c, t),
            .s = mix(a.s, b.s, t),
            .t = mix(a.t, b.t, t)};
}

// The part of a polygon that is not too near. Gives the number of its corners.
size_t clip_near(std::span<const ViewVertex> corners, std::span<ViewVertex> out) {
    // Walks the edges in order, keeps the corners far enough away and adds one wherever an edge
    // crosses the plane. A convex polygon gains at most one corner, so `out` needs room for one
    // more than came in.
    size_t count = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const ViewVertex& from = corners[i];
        const ViewVertex& to = corners[(i + 1) % corners.size()];
        if (from.vz >= NEAR_PLANE) out[count++] = from;
        if ((from.vz >= NEAR_PLANE) == (to.vz >= NEAR_PLANE)) continue;
        // The ends lie on different sides, so the divisor is not 0. From 1 before the plane to 3
        // behind it, t is 0.25.
        out[count] = mix_vertices(from, to, (NEAR_PLANE - from.vz) / (to.vz - from.vz));
        // Set outright, as rounding in the mix could leave the corner a little too near.
        out[count++].vz = NEAR_PLANE;
    }
    return count < 3 ? 0 : count;
}

// A texture in the size in which it is seen.
struct Picture {
    const Texture* texture;
    float shrink = 1;
};
Picture picture_choose(const Texture& texture, float mip) {
    // A smaller copy is taken from a mip of 0.65 on, not 1. Enlarged textures have a negative mip
    // and stay at level 0; beyond the last copy the smallest one serves.
    const size_t level = std::min(size_t(std::max(mip + 0.35f, 0.0f)), texture.mips.size());
    if (level == 0) return {&texture};
    return {&texture.mips[level - 1], 1 / float(1u << level)};
}

// A quarter of the colour and three quarters of its grey, in which green counts double. Pure red,
// 255, has a grey of 63 and becomes 110, 47, 47. A channel reaches 254 at most, so none spills
// into its neighbour.
uint32_t texel_pale(uint32_t texel) {
    const uint32_t grey = ((texel >> 16 & 255) + 2 * (texel >> 8 & 255) + (texel & 255)) / 4;
    return (texel >> 2 & 0x3F3F3F) + (3 * grey / 4) * 0x010101;
}

void quad_triangle_fill(Canvas& canvas, RasterTriangle& triangle, const QuadLook& look) {
    const auto [texture, shrink] = picture_choose(look.texture, triangle.mip);
    // Shrinks u and v alone: s and t point into the light grid, whose size does not change with
    // the picture.
    const Float4 size{shrink, shrink, 1, 1};
    triangle.surface.start *= size;
    triangle.surface.across *= size;
    triangle.surface.down *= size;

    const uint32_t* texels = texture->texels.data();
    const int width = int(texture->width);
    const int height = int(texture->height());
    // Doors have lower pictures, which repeat both ways.
    const bool is_strip = look.is_strip && look.texture.height() >= size_t(STRIP_ROWS);
    const auto texel_at = [&](Float4 at) {
        const int u = int(at[0]);
        const int v = int(at[1]);
        // Strips hold their first or last row beyond the ends. Wrapping by mask needs sizes that
        // are powers of two; at a width of 64, u = 70 reads column 6 and u = -3 column 61.
        const int row = is_strip ? std::clamp(v, 0, height - 1) : v & (height - 1);
        return texels[row * width + (u & (width - 1))];
    };
    if (!look.grid)
        return triangle_fill(canvas, triangle, [&](Float4 at, Float4&) { return texel_at(at); });
    triangle_fill(canvas, triangle, [&](Float4 at, Float4& light) {
        // t is the row and s the column. Light from the grid is added for each pixel, on top of
        // what was mixed from the corners.
        light += light_grid_sample(*look.grid, at[3], at[2]);
        return texel_at(at);
    });
}

}  // namespace

// Bright channels stop at 255 instead of running over into the next one.
uint32_t colour_add(uint32_t colour, Float4 light) {
    return colour_of(__builtin_convertvector(
        __builtin_convertvector(channels_of(colour), Float4) + light, Int4));
}

// Sets the three view coordinates and leaves the rest of the vertex alone, so callers may fill in
// texture and light before or after. `forward` and `right` lie level; the pitch is worked in
// through the height and the way ahead.
void vertex_to_view(const FrameCamera& camera, Vec3 place, ViewVertex& vertex) {
    const Vec3 way = place - camera.eye;
    const float ahead = dot(ground(way), camera.forward);
    vertex.vx = dot(ground(way), camera.right);
    vertex.vy = way.y * camera.cos_pitch - ahead * camera.sin_pitch;
    vertex.vz = way.y * camera.sin_pitch + ahead * camera.cos_pitch;
}

// The same sum as `vz` above; the two must stay alike, or depths would not match.
float view_depth(const FrameCamera& camera, Vec3 place) {
    const Vec3 way = place - camera.eye;
    return way.y * camera.sin_pitch + dot(ground(way), camera.forward) * camera.cos_pitch;
}

// Divides by the depth, so the vertex must be in front of the eye: cut or test it first. Rows
// count downward, hence the minus; the kick shifts the whole picture.
ScreenPoint view_project(const FrameCamera& camera, const ViewVertex& vertex) {
    const float scale = camera.focal / vertex.vz;
    return {vertex.vx * scale + camera.centre_x, camera.centre_y - vertex.vy * scale + camera.kick};
}

bool ball_in_picture(const Canvas& canvas, const FrameCamera& camera, Vec3 centre, float radius) {
    ViewVertex vertex;
    vertex_to_view(camera, centre, vertex);
    if (vertex.vz + radius < NEAR_PLANE) return false;
    // The middle cannot be projected, but part of the ball may reach past the near plane, so it
    // counts as seen.
    if (vertex.vz <= NEAR_PLANE) return true;
    const auto [x, y] = view_project(camera, vertex);
    const float reach = radius * camera.focal / vertex.vz + 1;
    return x + reach >= 0 && x - reach <= float(canvas.width) && y + reach >= 0 &&
           y - reach <= float(canvas.height);
}

// Expects corners already cut at the near plane. Gives nothing if the triangle's box misses the
// canvas or its area is next to nothing.
std::optional<RasterTriangle> raster_setup_triangle(const Canvas& canvas, const FrameCamera& camera,
                                                    const std::array<ViewVertex, 3>& corners,
                                                    float nearer) {
    const ViewVertex* p = &corners[0];
    const ViewVertex* q = &corners[1];
    const ViewVertex* r = &corners[2];
    const ScreenPoint at = view_project(camera, *p);
    ScreenPoint to_q = view_project(camera, *q);
    ScreenPoint to_r = view_project(camera, *r);
    RasterTriangle out;
    const auto range = [](float a, float b, float c, size_t size, int& first, int& last) {
        first = std::max(floor_to<int>(std::min({a, b, c})), 0);
        last = std::min(ceil_to<int>(std::max({a, b, c})), int(size) - 1);
        return first <= last;
    };
    if (!range(at.x, to_q.x, to_r.x, canvas.width, out.x0, out.x1) ||
        !range(at.y, to_q.y, to_r.y, canvas.height, out.y0, out.y1))
        return {};
    to_q = {to_q.x - at.x, to_q.y - at.y};
    to_r = {to_r.x - at.x, to_r.y - at.y};
    float area = to_q.x * to_r.y - to_q.y * to_r.x;
    // Written as a negation so that an area that is not a number is dropped too.
    if (!(std::abs(area) >= 1e-4f)) return {};
    // Swapping two corners makes both windings look alike to the sums below. Triangles are
    // therefore drawn from either side, and callers leave out the backs themselves.
    if (area < 0) {
        std::swap(q, r);
        std::swap(to_q, to_r);
        area = -area;
    }
    // Both areas are doubled, so their ratio is texels per pixel; half its logarithm gives the
    // steps of halving. Four texels per pixel make a mip of 1. The bound keeps a triangle with a
    // single texture place from taking the logarithm of 0.
    const float texels = std::abs((r->u - p->u) * (q->v - p->v) - (r->v - p->v) * (q->u - p->u));
    out.mip = 0.5f * std::log2(std::max(texels / area, 1e-6f));

    // From the first corner to the middle of the box's first pixel, where all slopes start.
    const float x = float(out.x0) + 0.5f - at.x;
    const float y = float(out.y0) + 0.5f - at.y;
    // How much of q and r a pixel gets; p has the rest. With q at (4, 0) and r at (0, 4) from p,
    // the area is 16; the pixel whose middle is at (0.5, 0.5) gets 0.125 of each, and one pixel to
    // the right q gains 0.25.
    out.weight_1 = {(x * to_r.y - y * to_r.x) / area, to_r.y / area, -to_r.x / area};
    out.weight_2 = {(y * to_q.x - x * to_q.y) / area, -to_q.y / area, to_q.x / area};
    const auto slope = [&]<class T>(T a, T b, T c) {
        const T ab = b - a;
        const T ac = c - a;
        return Slope<T>{a + ab * out.weight_1.start + ac * out.weight_2.start,
                        ab * out.weight_1.across + ac * out.weight_2.across,
                        ab * out.weight_1.down + ac * out.weight_2.down};
    };
    // `nearer` scales nearness, surface and light alike, so it cancels out of texture and light
    // when the fill multiplies by depth. What remains is that the triangle wins against things a
    // little before it, and gets the fog of that lesser depth.
    const auto over_depth = [&](const ViewVertex& corner, Float4 value) {
        return value * (nearer / corner.vz);
    };
    const auto surface = [&](const ViewVertex& corner) {
        return over_depth(corner, Float4{corner.u, corner.v, corner.s, corner.t});
    };
    const auto light = [&](const ViewVertex& corner) {
        return over_depth(corner, float4_of(corner.c));
    };
    out.nearness = slope(nearer / p->vz, nearer / q->vz, nearer / r->vz);
    out.surface = slope(surface(*p), surface(*q), surface(*r));
    out.light = slope(light(*p), light(*q), light(*r));
    return out;
}

ClippedTriangle clip_triangle_near(const std::array<ViewVertex, 3>& triangle) {
    ClippedTriangle clipped;
    clipped.count = clip_near(triangle, clipped.corners);
    return clipped;
}

// With `behind` at 0 a light behind the surface gives nothing, at 1 the direction does not matter,
// and values between blend the two.
Vec3 lights_sum_at(std::span<const CanvasLight> lights, Vec3 point, Vec3 normal, float scale,
                   float behind) {
    Vec3 sum{};
    for (const CanvasLight& light : lights) {
        const Vec3 way = light.pos - point;
        const float squared = dot(way, way);
        // Also leaves out lights with a radius of 0, by which the falloff below would divide.
        if (squared >= light.radius * light.radius) continue;
        const float distance = std::sqrt(squared);
        // Right at the light there is no direction to speak of, so it counts as met head on.
        const float ahead = distance > 0.001f ? std::max(dot(way, normal) / distance, 0.0f) : 1;
        const float facing = (1 - behind) * ahead + behind;
        // Falls to 0 at the radius without an edge: at half the radius a quarter of the light is
        // left.
        const float near = 1 - distance / light.radius;
        sum += light.colour * (near * near * facing * scale);
    }
    return sum;
}

void canvas_draw_quad(Canvas& canvas, const FrameCamera& camera,
                      const std::array<ViewVertex, 4>& corners, const QuadLook& look) {
    std::array<ViewVertex, 4> lit = corners;
    // Left out before the lights are summed, which is the costly part.
    if (std::ranges::all_of(lit, [](const ViewVertex& corner) { return corner.vz < NEAR_PLANE; }))
        return;
    for (ViewVertex& corner : lit) {
        // On the way in `c` is a place in the world; from here on it is the light at that corner,
        // which the triangles mix across the quad.
        const Vec3 place = corner.c;
        corner.c = canvas.ambient * look.light +
                   lights_sum_at(canvas.lights, place, canvas.normal, look.light);
        // A grid already brings the light of the lamps, so adding them here would count them
        // twice.
        if (!look.grid)
            corner.c +=
                lamp_light_held(lights_sum_at(canvas.lamp_lights, place, canvas.normal, 1)) *
                look.light;
    }
    // Four corners make at most five after the cut.
    std::array<ViewVertex, 8> polygon;
    const size_t count = clip_near(lit, polygon);
    // Triangles fan out from the first corner; a count of 0 draws nothing.
    for (size_t i = 2; i < count; ++i)
        if (auto triangle =
                raster_setup_triangle(canvas, camera, {polygon[0], polygon[i - 1], polygon[i]}))
            quad_triangle_fill(canvas, *triangle, look);
}

// Here and for skins `c` must already hold light, unlike in canvas_draw_quad.
void canvas_draw_flat_triangle(Canvas& canvas, const FrameCamera& camera,
                               const std::array<ViewVertex, 3>& corners, uint32_t colour) {
    const ClippedTriangle clipped = clip_triangle_near(corners);
    for (size_t i = 2; i < clipped.count; ++i)
        if (const auto triangle = raster_setup_triangle(
                canvas, camera, {clipped.corners[0], clipped.corners[i - 1], clipped.corners[i]}))
            triangle_fill(canvas, *triangle, [&](Float4, Float4&) { return colour; });
}

void canvas_draw_skin_triangle(Canvas& canvas, const FrameCamera& camera,
                               const std::array<ViewVertex, 3>& corners, const Skin& skin,
                               float nearer) {
    const auto [texels, width, is_dead] = skin;
    // Width and height must be powers of two for the masks below. A skin of one texel has masks of
    // 0 and gives that texel everywhere.
    const int height = int(texels.size()) / width;
    const ClippedTriangle clipped = clip_triangle_near(corners);
    for (size_t i = 2; i < clipped.count; ++i) {
        const auto triangle = raster_setup_triangle(
            canvas, camera, {clipped.corners[0], clipped.corners[i - 1], clipped.corners[i]},
            nearer);
        if (!triangle) continue;
        triangle_fill(canvas, *triangle, [&](Float4 at, Float4& light) {
            const int row = int(at[1]) & (height - 1);
            const uint32_t texel = texels[size_t(row * width + (int(at[0]) & (width - 1)))];
            // Returns before the glow is looked at, so on the dead even glowing texels take the
            // light that falls on them.
            if (is_dead) return texel_pale(texel);
            if (texel & GLOW_BIT) light = Float4{FULL_LIGHT, FULL_LIGHT, FULL_LIGHT, 0};
            return texel;
        });
    }
}
