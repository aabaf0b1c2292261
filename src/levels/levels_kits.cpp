#include "levels/levels_kits.h"

#include <algorithm>
#include <limits>
#include <map>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

constexpr float SQUARE = 10;
constexpr float POST_RADIUS = 7.1f;  // covers the corners of a square

constexpr float GAP = 10;  // one sees and shoots through it

using Columns = std::map<std::pair<int32_t, int32_t>, std::vector<float>>;  // heights by square

void column_raise(Columns& columns, Vec3 p) {
    const int32_t x = floor_to<int32_t>(p.x / SQUARE), z = floor_to<int32_t>(p.z / SQUARE);
    columns[{x, z}].push_back(p.y);
}

// Points all over a face, about 4 units apart.
void face_sample(Columns& columns, Vec3 a, Vec3 b, Vec3 c) {
    const float longest = std::max({length(a - b), length(a - c), length(b - c)});
    const int steps = std::clamp(ceil_to<int>(longest * 0.25f), 1, 60);
    const auto part = [steps](Vec3 side, int count) {
        const Vec3 all = side * float(count);
        return Vec3{all.x / float(steps), all.y / float(steps), all.z / float(steps)};
    };
    for (int k = 0; k <= steps; ++k)
        for (int m = 0; m <= steps - k; ++m)
            column_raise(columns, a + part(b - a, k) + part(c - a, m));
}

void kit_stand(Level& level, const Kit& kit, const std::vector<KitColumn>& columns) {
    // One walks under the eye of a post, whatever hangs there.
    const float limit = kit.name == "kit_eye" ? 178 : std::numeric_limits<float>::max();
    const float c = cosine(kit.yaw), s = sine(kit.yaw);
    for (const KitColumn& column : columns) {
        if (column.low >= limit) continue;
        level.obstacles.push_back({
            .pos = Vec2{kit.pos.x + (c * column.pos.x - s * column.pos.z) * kit.scale,
                        kit.pos.z + (s * column.pos.x + c * column.pos.z) * kit.scale},
            .radius = POST_RADIUS * kit.scale,
            .bottom = kit.pos.y + column.low * kit.scale,
            .top = kit.pos.y + std::min(column.high, limit) * kit.scale,
            .rail = kit.name == "kit_rail",
        });
    }
}

void cells_list(Level& level) {
    level.obstacle_cells.assign(level.width * level.height, {});
    for (size_t n = 0; n < level.obstacles.size(); ++n) {
        const KitObstacle& post = level.obstacles[n];
        const Vec2 reach{post.radius, post.radius};
        const Cell first = world_cell_at(post.pos - reach), last = world_cell_at(post.pos + reach);
        for (int z = std::max(first.z, 0); z <= std::min(last.z, int(level.height) - 1); ++z)
            for (int x = std::max(first.x, 0); x <= std::min(last.x, int(level.width) - 1); ++x)
                level.obstacle_cells[world_index(level, {x, z})].push_back(uint32_t(n));
    }
}

}  // namespace

std::vector<KitColumn> kit_columns(const Rig& rig) {
    Columns columns;
    for (const RigFace& face : rig.faces) {
        const auto [a, b, c] = face.vertex;
        face_sample(columns, rig.positions[a], rig.positions[b], rig.positions[c]);
    }
    std::vector<KitColumn> list;
    for (auto& [square, heights] : columns) {
        std::ranges::sort(heights);
        const Vec2 middle{(float(square.first) + 0.5f) * SQUARE,
                          (float(square.second) + 0.5f) * SQUARE};
        for (size_t i = 0; i < heights.size(); ++i) {
            if (i == 0 || heights[i] > heights[i - 1] + GAP)
                list.push_back({middle, heights[i], heights[i]});
            list.back().high = heights[i];
        }
    }
    return list;
}

void level_derive_lists(Level& level) {
    std::map<std::string_view, std::vector<KitColumn>> known;
    level.obstacles.clear();
    for (const Kit& kit : level.kits) {
        const auto [entry, is_new] = known.try_emplace(kit.name);
        const Rig* const rig = is_new ? rig_find_loaded(rigs_shared(), kit.name) : nullptr;
        if (rig) entry->second = kit_columns(*rig);
        kit_stand(level, kit, entry->second);
    }
    cells_list(level);
}
