#include "mesh_slits.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "levels/world.h"

namespace {

constexpr int SIDE = 480;      // pixels of a view, which is a right angle wide
constexpr int WIDEST = 3;      // pixels, half across a slit
constexpr float NEAR = 1;      // what is nearer than that is cut off
constexpr float FAR = 700;     // further away a pixel is wider than two units
constexpr float THROUGH = 24;  // units of matter on the way: rock may stand back a little

struct View {
    Vec3 right{};
    Vec3 up{};
    Vec3 forward{};
};
constexpr std::array<View, 5> VIEWS{
    {{{0, 0, 1}, {0, 1, 0}, {1, 0, 0}},
     {{0, 0, -1}, {0, 1, 0}, {-1, 0, 0}},
     {{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
     {{1, 0, 0}, {0, 1, 0}, {0, 0, -1}},
     {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}}
};

// --- What is drawn ---

// 1 / depth of the nearest surface, 0 where there is none.
struct Picture {
    std::vector<float> nearness = std::vector<float>(SIDE * SIDE);

    float& at(int x, int y) { return nearness[size_t(y) * SIDE + size_t(x)]; }
    float at(int x, int y) const { return nearness[size_t(y) * SIDE + size_t(x)]; }
};

// Trims and broken rock are seen from both sides.
bool is_drawn(const WorldVertex& vertex, Vec3 eye) {
    const bool rock = layer_is_rock(LEVEL_LAYER_BASES, int(vertex.bits >> 3 & 255));
    if (vertex.bits & TRIM_BIT || (rock && !(vertex.bits & SMOOTH_ROCK_BIT))) return true;
    return dot(world_side_normal(vertex.bits), eye - vertex.p) >= -0.01f;
}

// How far a point lies to the left of the way from a to b.
float turn(Vec3 a, Vec3 b, float x, float y) {
    return (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
}

// Corners in pixels and 1 / depth.
void triangle_draw(Picture& picture, Vec3 a, Vec3 b, Vec3 c) {
    const float area = turn(a, b, c.x, c.y);
    if (std::abs(area) < 1e-9f) return;
    const auto first = [](float low) { return std::max(int(std::ceil(low - 0.5f)), 0); };
    const auto last = [](float high) { return std::min(int(std::floor(high - 0.5f)), SIDE - 1); };
    const auto [x0, x1] = std::minmax({a.x, b.x, c.x});
    const auto [y0, y1] = std::minmax({a.y, b.y, c.y});
    for (int y = first(y0); y <= last(y1); ++y) {
        for (int x = first(x0); x <= last(x1); ++x) {
            const float at_b = turn(c, a, float(x) + 0.5f, float(y) + 0.5f) / area;
            const float at_c = turn(a, b, float(x) + 0.5f, float(y) + 0.5f) / area;
            if (std::min({at_b, at_c, 1 - at_b - at_c}) < -1e-5f) continue;
            float& nearest = picture.at(x, y);
            nearest = std::max(nearest, a.z + at_b * (b.z - a.z) + at_c * (c.z - a.z));
        }
    }
}

// Corners right, up and forward of the eye.
void clipped_draw(Picture& picture, const std::array<Vec3, 3>& corners) {
    std::vector<Vec3> seen;
    for (size_t i = 0; i < 3; ++i) {
        const Vec3 a = corners[i], b = corners[(i + 1) % 3];
        if (a.z >= NEAR) seen.push_back(a);
        if ((a.z >= NEAR) != (b.z >= NEAR)) seen.push_back(mix(a, b, (NEAR - a.z) / (b.z - a.z)));
    }
    for (Vec3& p : seen) p = {(p.x / p.z + 1) * SIDE / 2, (1 - p.y / p.z) * SIDE / 2, 1 / p.z};
    for (size_t i = 2; i < seen.size(); ++i) triangle_draw(picture, seen[0], seen[i - 1], seen[i]);
}

Picture picture_of(std::span<const WorldVertex> vertices, Vec3 eye, const View& view) {
    Picture picture;
    for (size_t i = 0; i + 2 < vertices.size(); i += 3) {
        if (!is_drawn(vertices[i], eye)) continue;
        std::array<Vec3, 3> corners;
        for (size_t k = 0; k < 3; ++k) {
            const Vec3 to = vertices[i + k].p - eye;
            corners[k] = {dot(to, view.right), dot(to, view.up), dot(to, view.forward)};
        }
        const auto all = [&](auto outside) { return std::ranges::all_of(corners, outside); };
        const bool hidden =
            all([](Vec3 p) { return p.z < NEAR; }) || all([](Vec3 p) { return p.x > p.z; }) ||
            all([](Vec3 p) { return p.x < -p.z; }) || all([](Vec3 p) { return p.y > p.z; }) ||
            all([](Vec3 p) { return p.y < -p.z; });
        if (!hidden) clipped_draw(picture, corners);
    }
    return picture;
}

// --- Slits in it ---

// Depth of the surfaces on both sides of a narrow place; 0 where it is none.
float depth_beside(const Picture& picture, int x, int y) {
    const auto nearest = [&](int dx, int dy) {
        float nearness = 0;
        for (int i = 1; i <= WIDEST; ++i)
            nearness = std::max(nearness, picture.at(x + i * dx, y + i * dy));
        return nearness;
    };
    const float across = std::min(nearest(1, 0), nearest(-1, 0));
    const float upright = std::min(nearest(0, 1), nearest(0, -1));
    const float beside = std::max(across, upright);
    return beside > 1 / FAR ? 1 / beside : 0;
}

// Nearer surfaces all round, not a notch in the line of the horizon.
bool is_enclosed(const Picture& picture, int x, int y, float depth) {
    constexpr size_t LARGEST = 600;
    std::vector<std::pair<int, int>> hole{
        {x, y}
    };
    for (size_t i = 0; i < hole.size(); ++i) {
        const auto [hx, hy] = hole[i];
        if (hole.size() > LARGEST || std::min(hx, hy) == 0 || std::max(hx, hy) == SIDE - 1)
            return false;
        for (const auto& next : {
                 std::pair{hx + 1, hy    },
                 std::pair{hx - 1, hy    },
                 std::pair{hx,     hy + 1},
                 std::pair{hx,     hy - 1}
        })
            if (picture.at(next.first, next.second) * depth < 1 &&
                std::ranges::find(hole, next) == hole.end())
                hole.push_back(next);
    }
    return true;
}

// --- The truth ---

bool is_matter(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    const bool open = world_cell_is_open(level, cell);
    if (open && point.y < world_floor_at(level, cell)) return true;
    if (world_cell_is_under_sky(level, cell)) return false;
    const float top = level.outdoor ? world_cell_ceiling_top(level, cell) : point.y + 1;
    return point.y < top && (!open || point.y > world_ceiling_at(level, cell));
}

// Pits have no ground: below their rims there is nothing.
bool is_in_abyss(const Level& level, Vec3 point) {
    const Cell cell = world_cell_at(ground(point));
    return world_has_cell(level, cell) && level.style[world_index(level, cell)] == ABYSS_STYLE &&
           point.y < level_drawn_floor(level, cell);
}

bool goes_through_matter(const Level& level, Vec3 from, Vec3 to) {
    constexpr float STEP = 2;
    const float distance = length(to - from);
    float matter = 0;
    for (float at = 0; at < distance; at += STEP) {
        const Vec3 point = mix(from, to, at / distance);
        if (is_in_abyss(level, point)) return false;
        if (is_matter(level, point)) matter += STEP;
    }
    return matter >= THROUGH;
}

}  // namespace

std::vector<Slit> mesh_slits(const Level& level, std::span<const WorldVertex> vertices, Vec3 eye) {
    constexpr float LOOKED_THROUGH = 200;  // no further: other things begin there
    std::vector<Slit> slits;
    for (const View& view : VIEWS) {
        const Picture picture = picture_of(vertices, eye, view);
        for (int y = WIDEST; y < SIDE - WIDEST; ++y) {
            for (int x = WIDEST; x < SIDE - WIDEST; ++x) {
                const float depth = depth_beside(picture, x, y);
                const float end =
                    std::min(1 / std::max(picture.at(x, y), 1e-9f), depth + LOOKED_THROUGH);
                if (depth == 0 || end < depth + THROUGH) continue;
                if (!is_enclosed(picture, x, y, depth + THROUGH / 2)) continue;
                const Vec3 way = view.forward + view.right * ((float(x) + 0.5f) / SIDE * 2 - 1) +
                                 view.up * (1 - (float(y) + 0.5f) / SIDE * 2);
                const Vec3 surface = eye + way * depth;
                if (goes_through_matter(level, surface, eye + way * end))
                    slits.push_back({eye, way * (1 / length(way)), surface});
            }
        }
    }
    return slits;
}
