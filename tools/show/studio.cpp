/*
 * A small software renderer for rigs. `figure_of` poses a rig and `camera_for` or `camera_flat`
 * frames it; `studio_lit` and `studio_outline` turn figures into triangles with `figure_add`, and
 * `sight_of` finds for each pixel the nearest triangle and the shares of its corners there. Colour
 * is worked out afterwards from those hits, so hidden surfaces cost no shading. The lit picture
 * runs `sight_of` twice, first from the warm lamp for the shadows and then from the camera.
 * Colours stay linear until `picture_save` encodes them.
 */
#include "studio.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/trig.h"
#include "png.h"

namespace {

struct Corner {
    Vec3 place{};
    Vec3 normal{};
    TexelSpot uv{};
};
// Already in world space. Without a rig it is filled with `colour`, which can also carry
// `GLOW_BIT`. The rig is only pointed to and must outlive the triangle.
struct StudioTriangle {
    std::array<Corner, 3> corners{};
    const Rig* rig = nullptr;  // of a textured one
    uint32_t colour = 0;
};

// A vector of no length comes back as zero, where a plain division would give NaN.
Vec3 unit(Vec3 a) {
    return a * (1 / std::max(length(a), 1e-9f));
}

Vec3 linear_of(uint32_t colour) {
    auto part = [&](int shift) { return std::pow(float(colour >> shift & 255) / 255, 2.2f); };
    return {part(16), part(8), part(0)};
}

// Each corner is posed, turned, scaled and then moved, so `figure.place` itself is not scaled.
// Normals are only rotated, and `shaded` brings them to length 1.
void figure_add(std::vector<StudioTriangle>& triangles, const Figure& figure) {
    const Rig& rig = *figure.rig;
    const auto [x, z] = heading_direction(figure.yaw);
    const Mat3 turn{
        {x, 0, -z},
        {0, 1, 0 },
        {z, 0, x }
    };
    // A corner bound to two parts is placed by both and mixed: a weight of 0.25 takes a quarter
    // from `b`.
    auto posed = [&](const RigBinding& binding, auto place) {
        const Vec3 a = place(figure.pose[binding.a]);
        return binding.weight > 0 ? mix(a, place(figure.pose[binding.b]), binding.weight) : a;
    };
    for (const RigFace& face : rig.faces) {
        // The first corner's main part decides for the whole face, even if other corners hang on
        // different parts.
        const size_t part = rig.bindings[face.vertex[0]].a;
        if (!figure.hidden.empty() && figure.hidden[part]) continue;
        StudioTriangle triangle{.rig = face.fill ? nullptr : &rig, .colour = face.fill.value_or(0)};
        for (size_t k = 0; k < 3; ++k) {
            const RigBinding binding = rig.bindings[face.vertex[k]];
            const Vec3 rest = rig.positions[face.vertex[k]];
            const Vec3 normal = rig.corners[face.corner[k]].normal;
            const Vec3 place = posed(binding, [&](const PartMatrix& m) { return m * rest; });
            triangle.corners[k] = {
                turn * place * figure.scale + figure.place,
                turn * posed(binding, [&](const PartMatrix& m) { return m.rotation * normal; }),
                face.uv[k]};
        }
        triangles.push_back(triangle);
    }
}

void floor_add(std::vector<StudioTriangle>& triangles, float reach) {
    const Vec3 corners[] = {
        {-reach, 0, -reach},
        {-reach, 0, reach },
        {reach,  0, reach },
        {reach,  0, -reach}
    };
    // Fans out from corner 0: k = 1 gives corners 0, 1, 2 and k = 2 gives 0, 2, 3. Both run
    // counterclockwise seen from above, the side `triangle_see` keeps.
    for (const size_t k : {1, 2}) {
        StudioTriangle triangle{.colour = 0x3A3C3C};
        for (size_t i = 0; i < 3; ++i)
            triangle.corners[i] = {
                corners[i ? k + i - 1 : 0], {0,  1, 0},
                         { }
            };
        triangles.push_back(triangle);
    }
}

struct View {
    Vec3 eye{};
    Vec3 ahead{};
    Vec3 right{};
    Vec3 up{};
    float zoom = 1;
    bool flat = false;  // without perspective
};

// The line of sight must not be vertical: its cross product with the up axis would be zero and
// leave no direction for `right`.
View view_of(const StudioCamera& camera) {
    View view{.eye = camera.eye, .ahead = unit(camera.middle - camera.eye)};
    view.right = unit(cross(view.ahead, {0, 1, 0}));
    view.up = cross(view.right, view.ahead);
    view.flat = camera.height > 0;
    view.zoom = view.flat ? 2 / camera.height : camera.zoom;
    return view;
}

// What is seen through a pixel: a place of a triangle, by the shares of its corners.
struct Hit {
    float depth = std::numeric_limits<float>::max();
    int triangle = -1;
    Vec3 shares{};
};
struct Sight {
    int width = 0;
    int height = 0;
    std::vector<Hit> hits{};
};

// Pixel column and row, and the depth.
Vec3 projected(const View& view, const Sight& sight, Vec3 place) {
    const Vec3 off = place - view.eye;
    const float depth = dot(off, view.ahead);
    // A flat view 100 high in a picture of 400 rows gets 4 pixels a unit at any depth. Only the
    // picture's height sets the scale, so a wider one shows more at the sides.
    const float scale = (view.flat ? view.zoom : view.zoom / depth) * float(sight.height) / 2;
    return {float(sight.width) / 2 + dot(off, view.right) * scale,
            float(sight.height) / 2 - dot(off, view.up) * scale, depth};
}

void triangle_see(Sight& sight, const View& view, const StudioTriangle& triangle, int number) {
    std::array<Vec3, 3> p;
    for (size_t k = 0; k < 3; ++k) {
        p[k] = projected(view, sight, triangle.corners[k].place);
        // The division by depth has no use at or behind the eye. The triangle is dropped whole,
        // not cut, so one corner that is too near removes all of it.
        if (!view.flat && p[k].z < 1) return;
    }
    const auto [a, b, c] = p;
    const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
    // Rows count downwards, so a counterclockwise triangle has a negative area: (0, 10), (10, 10),
    // (10, 0) gives -100. Triangles seen edge-on go too, which keeps `area` from being zero in the
    // divisions below.
    if (area >= -1e-6f) return;  // seen from behind
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, foot] = std::minmax({a.y, b.y, c.y});
    for (int y = std::max(floor_to<int>(top), 0);
         y <= std::min(floor_to<int>(foot), sight.height - 1); ++y) {
        for (int x = std::max(floor_to<int>(left), 0);
             x <= std::min(floor_to<int>(right), sight.width - 1); ++x) {
            const float px = float(x) + 0.5f, py = float(y) + 0.5f;
            Vec3 shares;
            // A corner's share is the area that the pixel's centre spans with the other two
            // corners, over the whole area. A negative share means the centre lies outside.
            shares.x = ((b.x - px) * (c.y - py) - (c.x - px) * (b.y - py)) / area;
            shares.y = ((c.x - px) * (a.y - py) - (a.x - px) * (c.y - py)) / area;
            shares.z = 1 - shares.x - shares.y;
            if (shares.x < 0 || shares.y < 0 || shares.z < 0) continue;
            // Depth itself does not run evenly over the picture, its inverse does.
            if (!view.flat) {
                // Halfway on screen between depths 10 and 30, shares of 0.5 and 0.5 become 0.05
                // and 0.0167, then 0.75 and 0.25, which gives a depth of 15 and not 20.
                shares = {shares.x / a.z, shares.y / b.z, shares.z / c.z};
                shares *= 1 / (shares.x + shares.y + shares.z);
            }
            const float depth = dot(shares, {a.z, b.z, c.z});
            Hit& hit = sight.hits[size_t(y * sight.width + x)];
            // At equal depth the earlier triangle stays.
            if (depth < hit.depth) hit = {depth, number, shares};
        }
    }
}

// Hits refer to triangles by index, so the vector must not change until they are shaded.
Sight sight_of(const std::vector<StudioTriangle>& triangles, const View& view, int width,
               int height) {
    Sight sight{width, height, std::vector<Hit>(size_t(width * height))};
    for (size_t i = 0; i < triangles.size(); ++i) triangle_see(sight, view, triangles[i], int(i));
    return sight;
}

struct StudioLamp {
    Vec3 place{};
    Vec3 light{};
};

// What the warm lamp sees is lit by it.
struct Shadows {
    View view{};
    Sight sight{};
};

// Compares the place's depth from the lamp with the nearest one the lamp recorded in that pixel.
// What falls outside the lamp's picture counts as lit. The slack of 1 keeps a surface from
// shadowing itself when one pixel covers several depths.
bool in_shadow(const Shadows& shadows, Vec3 place) {
    const Vec3 at = projected(shadows.view, shadows.sight, place);
    const int x = floor_to<int>(at.x), y = floor_to<int>(at.y);
    if (x < 0 || y < 0 || x >= shadows.sight.width || y >= shadows.sight.height) return false;
    return shadows.sight.hits[size_t(y * shadows.sight.width + x)].depth < at.z - 1;
}

Vec3 surface_colour(const StudioTriangle& triangle, Vec3 shares) {
    if (!triangle.rig) return linear_of(triangle.colour);
    const auto& [a, b, c] = triangle.corners;
    const float u = dot(shares, {a.uv.u, b.uv.u, c.uv.u}),
                v = dot(shares, {a.uv.v, b.uv.v, c.uv.v});
    const int side = int(triangle.rig->tex_size);
    // Texture coordinates count texels, and those past the side wrap round, so the texture
    // repeats.
    const int x = remainder_of(floor_to<int>(u), side), y = remainder_of(floor_to<int>(v), side);
    return linear_of(triangle.rig->texels[size_t(y * side + x)]);
}

Vec3 times(Vec3 a, Vec3 b) {
    return {a.x * b.x, a.y * b.y, a.z * b.z};
}

Vec3 shaded(const StudioTriangle& triangle, Vec3 shares, std::span<const StudioLamp> lamps,
            const Shadows& shadows) {
    const Vec3 colour = surface_colour(triangle, shares);
    // Glowing fills ignore lamps and shadows. Textured triangles have colour 0 and so never take
    // this way.
    if (triangle.colour & GLOW_BIT) return colour * 2;
    const auto& [a, b, c] = triangle.corners;
    const Vec3 place = a.place * shares.x + b.place * shares.y + c.place * shares.z;
    const Vec3 normal = unit(a.normal * shares.x + b.normal * shares.y + c.normal * shares.z);
    // Light without a source, stronger from above: 1.6 times for a normal straight up, 0.4 times
    // for one straight down.
    Vec3 light = Vec3{0.16f, 0.18f, 0.22f} * (1 + 0.6f * normal.y);
    for (const StudioLamp& lamp : lamps) {
        const float facing = dot(normal, unit(lamp.place - place));
        // Only the first lamp has a shadow picture. It is recognised by its address, so the loop
        // must go by reference and the warm lamp must stay first.
        if (facing <= 0 || (&lamp == &lamps[0] && in_shadow(shadows, place + normal))) continue;
        light += lamp.light * facing;
    }
    return times(colour, light) * 2;
}

struct Extent {
    Vec3 low{};
    Vec3 high{};
    float reach = 0;  // half the side of the cube that holds it however it turns
};

// Measures the rig at rest, not in a pose, and needs at least one position.
Extent extent_of(const Rig& rig) {
    Extent extent{rig.positions[0], rig.positions[0]};
    for (const Vec3 p : rig.positions) {
        auto& [low, high, reach] = extent;
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    const bool hangs = extent.low.y < -1;  // then it is moved to the middle, see `figure_of`
    const Vec3 middle = hangs ? (extent.low + extent.high) * 0.5f : Vec3{};
    // Half the height above the floor after lifting: a rig from -20 to 30 gives 25. The loop below
    // widens it to the farthest point from the vertical axis.
    extent.reach = (extent.high.y - std::min(extent.low.y, 0.0f)) / 2;
    for (const Vec3 p : rig.positions)
        extent.reach = std::max(extent.reach, std::hypot(p.x - middle.x, p.z - middle.z));
    return extent;
}

// Averages blocks of 2 by 2 while the light is still linear. Both sides of the large picture must
// be even, as `studio_lit` makes them.
StudioPicture halved(const StudioPicture& large) {
    StudioPicture small = picture_new(large.width / 2, large.height / 2);
    for (int y = 0; y < small.height; ++y) {
        for (int x = 0; x < small.width; ++x) {
            const Vec3* const row = &large.pixels[size_t(2 * y * large.width + 2 * x)];
            const Vec3* const next = row + large.width;
            small.pixels[size_t(y * small.width + x)] =
                (row[0] + row[1] + next[0] + next[1]) * 0.25f;
        }
    }
    return small;
}

}  // namespace

StudioPicture picture_new(int width, int height, Vec3 colour) {
    return {width, height, std::vector<Vec3>(size_t(width * height), colour)};
}

// Parts that stick out are clipped: with `left` at -5, x starts at 5 and lands in column 0. At
// zoom 2, each source pixel fills 2 by 2.
void picture_paste(StudioPicture& onto, const StudioPicture& part, int left, int top, int zoom) {
    for (int y = std::max(0, -top); y < std::min(part.height * zoom, onto.height - top); ++y)
        for (int x = std::max(0, -left); x < std::min(part.width * zoom, onto.width - left); ++x)
            onto.pixels[size_t((top + y) * onto.width + left + x)] =
                part.pixels[size_t(y / zoom * part.width + x / zoom)];
}

void picture_save(const StudioPicture& picture, const std::string& path) {
    std::vector<uint32_t> pixels;
    for (const Vec3 p : picture.pixels) {
        uint32_t pixel = 0;
        // Light above 1 is clamped before the inverse of the curve in `linear_of`: 0.5 becomes
        // 186.
        for (const float part : {p.x, p.y, p.z})
            pixel = pixel << 8 | round_to<uint8_t>(std::pow(clamp(part, 0, 1), 1 / 2.2f) * 255);
        pixels.push_back(pixel);
    }
    png_write(path, pixels, picture.width, picture.height);
}

// Keeps a pointer to the rig, which must outlive the figure.
Figure figure_of(const Rig& rig, const std::vector<ClipLayer>& layers, float yaw) {
    Figure figure{.rig = &rig, .pose = rig_pose_evaluate(rig, layers, {}), .yaw = yaw};
    const auto [low, high, reach] = extent_of(rig);
    if (low.y >= -1) return figure;
    const Vec3 middle = (low + high) * 0.5f;
    const auto [c, s] = heading_direction(yaw);
    // The middle is turned as `figure_add` turns the corners, then taken away, so the rig spins
    // about its own middle. This fits a scale of 1; another scale needs `place` scaled as well.
    figure.place = {-(c * middle.x - s * middle.z), -low.y, -(s * middle.x + c * middle.z)};
    return figure;
}

// From 6 reaches away, a zoom of 4.6 shows about 2.6 reaches in height, which leaves a margin
// around the 2 that the rig can fill.
StudioCamera camera_for(const Rig& rig, float lift) {
    const auto [low, high, reach] = extent_of(rig);
    const Vec3 middle{0, (high.y - std::min(low.y, 0.0f)) * 0.47f, 0};
    return {
        .eye = middle + Vec3{-reach * 6, reach * lift, 0},
            .middle = middle, .zoom = 4.6f
    };
}

// Shows from 0.05 reaches below the floor to 2.05 above it.
StudioCamera camera_flat(const Rig& rig) {
    const float reach = extent_of(rig).reach;
    return {
        .eye = {-reach * 6, reach, 0},
          .middle = {0,          reach, 0},
          .height = reach * 2.1f
    };
}

StudioPicture studio_lit(const std::vector<Figure>& figures, const StudioCamera& camera, int width,
                         int height) {
    std::vector<StudioTriangle> triangles;
    float reach = 1;
    for (const Figure& figure : figures) {
        figure_add(triangles, figure);
        // Counts the distance from the origin too, so floor and lamps suit figures set apart.
        // Starting at 1 keeps it positive without figures.
        reach = std::max(reach, figure.rig->radius * figure.scale + length(figure.place));
    }
    floor_add(triangles, reach * 3);

    // Seen from the camera: one lamp over its right shoulder, one over its left.
    const View view = view_of(camera);
    // Flattened, so the lamps keep their height however steeply the camera looks.
    const Vec3 back = unit({-view.ahead.x, 0, -view.ahead.z}), middle{0, camera.middle.y, 0};
    const StudioLamp lamps[] = {
        {middle + (back * 1.4f + view.right * 1.3f + Vec3{0, 2.2f, 0}) * reach, {1.15f, 1, 0.78f}},
        {middle + (back * 1.5f - view.right * 1.6f + Vec3{0, 1.4f, 0}) * reach,
         {0.25f, 0.36f, 0.55f}                                                                   },
    };
    Shadows shadows{.view = view_of({.eye = lamps[0].place, .middle = middle, .zoom = 2})};
    shadows.sight = sight_of(triangles, shadows.view, 1024, 1024);

    // Drawn twice as large, which smooths its edges.
    const Sight sight = sight_of(triangles, view, width * 2, height * 2);
    StudioPicture picture = picture_new(width * 2, height * 2, {0.008f, 0.009f, 0.01f});
    // Each call writes only its own row and just reads the rest, so rows can run side by side.
    parallel_for(size_t(picture.height), [&](size_t y) {
        for (size_t i = y * size_t(picture.width); i < (y + 1) * size_t(picture.width); ++i) {
            const Hit& hit = sight.hits[i];
            if (hit.triangle >= 0)
                picture.pixels[i] =
                    shaded(triangles[size_t(hit.triangle)], hit.shares, lamps, shadows);
        }
    });
    return halved(picture);
}

// Draws no floor, which would otherwise fill part of the outline, and skips lamps and smoothing.
StudioPicture studio_outline(const std::vector<Figure>& figures, const StudioCamera& camera,
                             int width, int height) {
    std::vector<StudioTriangle> triangles;
    for (const Figure& figure : figures) figure_add(triangles, figure);
    const Sight sight = sight_of(triangles, view_of(camera), width, height);
    StudioPicture picture = picture_new(width, height, {0.35f, 0.35f, 0.34f});
    for (size_t i = 0; i < picture.pixels.size(); ++i)
        if (sight.hits[i].triangle >= 0) picture.pixels[i] = {0.003f, 0.003f, 0.004f};
    return picture;
}
