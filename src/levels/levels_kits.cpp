/*
 * Turns the meshes of kits into obstacles, upright round posts that follow their shape.
 * kit_columns spreads points over the faces, sorts them into squares on the ground and splits each
 * square by height. level_derive_lists does so once for each kit name, stands the posts up for
 * each kit and lists them by cell at the end, because the cells hold positions in the finished
 * list of obstacles.
 */
#include "levels/levels_kits.h"

#include <algorithm>
#include <limits>
#include <map>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

constexpr float SQUARE = 10;
// Half the diagonal of a square of 10 is about 7.07.
constexpr float POST_RADIUS = 7.1f;  // covers the corners of a square
constexpr float SPACING = 4;         // of the points on a face, at most
constexpr float GAP = 10;            // one sees and shoots through it

using Squares = std::map<std::pair<int32_t, int32_t>, std::vector<Vec3>>;  // points by their square

void point_add(Squares& squares, Vec3 point) {
    // Rounds down, not toward 0: -3 falls in square -1 and 3 in square 0. Otherwise the squares
    // around 0 would be twice as wide.
    const auto square_at = [](float place) { return floor_to<int32_t>(place / SQUARE); };
    squares[{square_at(point.x), square_at(point.z)}].push_back(point);
}

// Points all over a face.
void face_sample(Squares& squares, Vec3 a, Vec3 b, Vec3 c) {
    const float longest = std::max({length(a - b), length(a - c), length(b - c)});
    // A longest side of 30 gives 7.5, so 8 steps of 3.75. At least one step keeps the division
    // below valid; sides over 240 reach the limit of 60, and their points lie wider apart than
    // SPACING.
    const int steps = std::clamp(ceil_to<int>(longest / SPACING), 1, 60);
    const auto part = [steps](Vec3 side, int count) {
        const Vec3 all = side * float(count);
        return Vec3{all.x / float(steps), all.y / float(steps), all.z / float(steps)};
    };
    // k + m stays within steps, which keeps the points inside the triangle; 8 steps make 45
    // points.
    for (int k = 0; k <= steps; ++k)
        for (int m = 0; m <= steps - k; ++m)
            point_add(squares, a + part(b - a, k) + part(c - a, m));
}

// As thick as what the points show of its surface.
KitColumn column_around(std::span<const Vec3> points) {
    // Needs at least one point, and the points sorted by height, since the first gives the bottom
    // and the last the top.
    const auto [x0, x1] = std::ranges::minmax(points, {}, &Vec3::x);
    const auto [z0, z1] = std::ranges::minmax(points, {}, &Vec3::z);
    // Points spread over 6 by 8 have a diagonal of 10 and give a radius of 7; a lone point gives
    // 2.
    const Vec2 size{x1.x - x0.x, z1.z - z0.z};
    return {
        .pos = {(x0.x + x1.x) / 2, (z0.z + z1.z) / 2},
        .radius = std::min((length(size) + SPACING) / 2, POST_RADIUS),
        .low = points.front().y,
        .high = points.back().y
    };
}

void kit_stand(Level& level, const Kit& kit, const std::vector<KitColumn>& columns) {
    // One walks under the eye of a post, whatever hangs there.
    const float limit = kit.name == "kit_eye" ? 178 : std::numeric_limits<float>::max();
    const float c = cosine(kit.yaw), s = sine(kit.yaw);
    for (const KitColumn& column : columns) {
        // The limit is in the rig's own units, so it is applied before scaling. Columns wholly
        // above it are dropped, and those that cross it are cut off there.
        if (column.low >= limit) continue;
        level.obstacles.push_back({
            .pos = Vec2{kit.pos.x + (c * column.pos.x - s * column.pos.z) * kit.scale,
                        kit.pos.z + (s * column.pos.x + c * column.pos.z) * kit.scale},
            .radius = column.radius * kit.scale,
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
        // Takes the square around the post, so a cell at its corner may list a post that does not
        // quite touch it. Parts beyond the grid are cut off below.
        const Cell first = world_cell_at(post.pos - reach), last = world_cell_at(post.pos + reach);
        for (int z = std::max(first.z, 0); z <= std::min(last.z, int(level.height) - 1); ++z)
            for (int x = std::max(first.x, 0); x <= std::min(last.x, int(level.width) - 1); ++x)
                level.obstacle_cells[world_index(level, {x, z})].push_back(uint32_t(n));
    }
}

}  // namespace

std::vector<KitColumn> kit_columns(const Rig& rig) {
    Squares squares;
    for (const RigFace& face : rig.faces) {
        const auto [a, b, c] = face.vertex;
        face_sample(squares, rig.positions[a], rig.positions[b], rig.positions[c]);
    }
    std::vector<KitColumn> columns;
    for (auto& [square, points] : squares) {
        std::ranges::sort(points, {}, &Vec3::y);
        size_t first = 0;
        // Goes one past the last point, so that the topmost run is closed as well.
        for (size_t i = 1; i <= points.size(); ++i) {
            // Heights 0, 4, 8, 30 and 34 split at 30, which is more than 8 + GAP, into columns
            // from 0 to 8 and from 30 to 34.
            if (i < points.size() && points[i].y <= points[i - 1].y + GAP) continue;
            columns.push_back(column_around(std::span(points).subspan(first, i - first)));
            first = i;
        }
    }
    return columns;
}

void level_derive_lists(Level& level) {
    std::map<std::string_view, std::vector<KitColumn>> known;
    level.obstacles.clear();
    for (const Kit& kit : level.kits) {
        // The rig is looked up at the first kit of a name only. If none is found, the empty entry
        // stays and the kits of that name get no obstacles.
        const auto [entry, is_new] = known.try_emplace(kit.name);
        const Rig* const rig = is_new ? rig_find_loaded(rigs_shared(), kit.name) : nullptr;
        if (rig) entry->second = kit_columns(*rig);
        kit_stand(level, kit, entry->second);
    }
    cells_list(level);
}
