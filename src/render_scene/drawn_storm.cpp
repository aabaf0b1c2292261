/*
 * Draws the sandstorm as large soft puffs. Outdoors, a wall of dust columns is laid out in three
 * rows behind the front, sorted and cut to the nearest ones. Where the eye itself is exposed, sand
 * also drifts through a box around it. The columns come from the storm's state and the sand from a
 * hash and the clock, so nothing is carried between frames.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "base/hashes.h"
#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"

// The sandstorm: its front stands over open ground like a wall, and sand blows past who is inside.

namespace {

constexpr float COLUMN_WIDTH = 340;
constexpr float ROW_DEPTH = 520;
constexpr int COLUMNS_ASIDE = 7;  // to either side of the eye
constexpr size_t MOST_COLUMNS = 24;
constexpr float NEAREST = 260;
constexpr float FARTHEST = 4200;

struct DustColumn {
    Vec3 foot{};
    float distance = 0;
    float strength = 0;
};

// Strongest where the storm hurts.
float strength_at(const Storm& storm, Vec2 at) {
    float most = 0;
    for (const DangerPoint& point : storm.points)
        most = std::max(most,
                        smooth(clamp((200 + point.radius - length(at - point.pos)) / 400, 0, 1)));
    return 0.6f + 0.4f * most;
}

// Only high and open ground has room for it.
bool has_room(const Level& level, Vec2 at) {
    const Cell cell = world_cell_at(at);
    return world_cell_is_open(level, cell) && world_ceiling_at(level, cell) >= 520;
}

// Three rows along the front, about the place that is nearest to the eye.
std::vector<DustColumn> columns_find(const Level& level, const Storm& storm, Vec2 eye) {
    const Vec2 ahead{std::cos(storm.heading), std::sin(storm.heading)}, aside{-ahead.z, ahead.x};
    std::vector<DustColumn> columns;
    for (int row = 0; row < 3; ++row) {
        const float line = storm_front_line(storm) - (ROW_DEPTH * float(row) + 90);
        const Vec2 middle = storm.centre + ahead * line;
        // Rounding to whole columns ties them to the storm and not to the eye, so they do not
        // slide along as the eye moves. An eye 800 aside gives 2.35, so 2, and the row runs from
        // column -5 to 9.
        const float nearest = std::round(dot(eye - middle, aside) / COLUMN_WIDTH);
        for (int i = -COLUMNS_ASIDE; i <= COLUMNS_ASIDE; ++i) {
            const Vec2 at = middle + aside * (COLUMN_WIDTH * (nearest + float(i)));
            const float distance = length(at - eye);
            if (distance < NEAREST || distance >= FARTHEST || !has_room(level, at)) continue;
            columns.push_back({at_height(at, level_floor_at(level, at)), distance,
                               strength_at(storm, at) * (row == 0 ? 1 : 0.7f)});
        }
    }
    return columns;
}

void puff_push(SpritePass& pass, Vec3 centre, float size, Vec4 light, float seed) {
    const auto detail = truncate_to<uint32_t>(remainder_of(seed, 50.0f));
    sprite_push(pass.out.smoke, pass.out.view, centre, size, light,
                sprite_kind(SpriteShape::puff, MARK_NONE, detail));
}

// Two puffs, one on the other.
void column_push(SpritePass& pass, const DustColumn& column) {
    const float size = 120 * column.strength + 260;
    // Thickness is zero at NEAREST and full 500 beyond it, so a column fades out before
    // columns_find drops it.
    const float thickness = clamp((column.distance - NEAREST) / 500, 0, 1);
    const Vec4 light = lit({0.3f, 0.2f, 0.12f}, thickness * (0.4f * column.strength + 0.35f));
    const float seed = 0.07f * column.foot.x + 0.11f * column.foot.z;
    puff_push(pass, raised(column.foot, 0.55f * size), size, light, seed + 3.85f);
    puff_push(pass, raised(column.foot, 1.45f * size), 0.85f * size, light, seed + 10.15f);
}

void wall_push(SpritePass& pass, const Storm& storm) {
    std::vector<DustColumn> columns =
        columns_find(pass.game.level, storm, ground(pass.out.view.eye));
    // Farthest first, because the puffs cover each other; the surplus cut from the front of the
    // list is then the farthest columns.
    std::ranges::stable_sort(columns, std::greater{}, &DustColumn::distance);
    // The inner min keeps the unsigned difference from wrapping when there are few columns. With
    // 30 of them the surplus is 6, with 20 it is 0.
    const size_t surplus = columns.size() - std::min(columns.size(), MOST_COLUMNS);
    for (size_t i = surplus; i < columns.size(); ++i) column_push(pass, columns[i]);
}

// Blows with the storm through a box around the eye.
void sand_push(SpritePass& pass, const Storm& storm, float exposure) {
    const Vec2 ahead{std::cos(storm.heading), std::sin(storm.heading)}, aside{-ahead.z, ahead.x};
    const Vec3 eye = pass.out.view.eye;
    for (uint32_t i = 0; i < 24; ++i) {
        const uint64_t hash = stable_hash(std::string_view("sand"), i);
        // Each bit offset picks a byte as a share from 0 to 1. The one at 16 sets speed, height
        // and size together, so higher puffs are also larger and faster.
        const auto share = [hash](int bit) { return float(hash >> bit & 255) / 255; };
        const float turns = share(0) + (0.6f + 0.5f * share(16)) * pass.game.clock;
        const float phase = turns - std::floor(turns);
        const Vec2 off = ahead * ((phase - 0.5f) * 700) + aside * ((share(8) - 0.5f) * 520);
        sprite_push(pass.out.smoke, pass.out.view, eye + at_height(off, 90 * share(16) - 40),
                    26 + 40 * share(16),
                    lit({0.36f, 0.24f, 0.144f}, 0.45f * exposure * 4 * phase * (1 - phase)),
                    sprite_kind(SpriteShape::puff, MARK_NONE, 7 * i));
    }
}

}  // namespace

void drawn_storm(SpritePass& pass) {
    const Level& level = pass.game.level;
    // A negative front means that there is no storm to draw yet or any more.
    if (!level.storm || level.storm->front < 0) return;
    if (level.outdoor) wall_push(pass, *level.storm);
    const float exposure = world_storm_exposure_at(level, ground(pass.out.view.eye)).exposure;
    if (exposure > 0.05f) sand_push(pass, *level.storm, exposure);
}
