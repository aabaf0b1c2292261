/*
 * Puts eight questions about a level behind one function signature, so that a timing loop can ask
 * them all in the same way. Four of them look at the first point alone, the other four at the line
 * between both. The pairs come from world_lines, which draws them from a random sequence with a
 * fixed start, so two runs over one level time the same work.
 */
#include "world_queries.h"

#include <array>

#include "base/random.h"
#include "levels/world.h"

namespace {

float floor_ask(const Level& level, Vec3 at, Vec3) {
    return level_floor_at(level, ground(at));
}
float blocked_ask(const Level& level, Vec3 at, Vec3) {
    return float(world_point_blocked(level, ground(at)));
}
float liquid_ask(const Level& level, Vec3 at, Vec3) {
    return world_liquid_at(level, ground(at)).surface;
}
// Takes off the 45 that world_lines puts on, so the circle is tried at the height of the floor
// below the eye.
float fits_ask(const Level& level, Vec3 at, Vec3) {
    return float(world_circle_fits(level, ground(at), 17, at.y - 45, false));
}
float sight_ask(const Level& level, Vec3 from, Vec3 to) {
    return float(world_line_of_sight(level, from, to));
}
float clear_ask(const Level& level, Vec3 from, Vec3 to) {
    return float(world_line_clear(level, from, to));
}
// The march wants a direction of length one and a reach, so the line is split into both. The
// points must differ, as the direction is divided by their distance.
float ray_ask(const Level& level, Vec3 from, Vec3 to) {
    const float distance = length(to - from);
    return world_ray_march(level, from, (to - from) * (1 / distance), distance).distance;
}
float camera_ask(const Level& level, Vec3 from, Vec3 to) {
    return world_follow_camera(level, from, to).x;
}

constexpr auto QUERIES = std::to_array<WorldQuery>({
    {"level_floor_at",      floor_ask  },
    {"world_point_blocked", blocked_ask},
    {"world_liquid_at",     liquid_ask },
    {"world_circle_fits",   fits_ask   },
    {"world_line_of_sight", sight_ask  },
    {"world_line_clear",    clear_ask  },
    {"world_ray_march",     ray_ask    },
    {"world_follow_camera", camera_ask },
});

}  // namespace

std::span<const WorldQuery> world_queries() {
    return QUERIES;
}

std::vector<WorldLine> world_lines(const Level& level, size_t count) {
    constexpr float REACH = 10 * CELL_SIZE;
    uint32_t state = 1;
    const auto between = [&](float low, float high) {
        return low + (high - low) * random_unit(state);
    };
    const auto eye_at = [&](float x, float z) {
        return Vec3{x, level_floor_at(level, {x, z}) + 45, z};
    };
    std::vector<WorldLine> lines;
    // Gives at most `count` lines, so an average must divide by the size of the result. A start in
    // a closed cell is dropped after two random numbers, before the two for the end are drawn. The
    // end itself is not tested: it may lie in a wall or beyond the edge.
    for (size_t i = 0; i < count; ++i) {
        const float x = between(0, float(level.width) * CELL_SIZE);
        const float z = between(0, float(level.height) * CELL_SIZE);
        if (!world_cell_is_open(level, world_cell_at({x, z}))) continue;
        const Vec3 to = eye_at(x + between(-REACH, REACH), z + between(-REACH, REACH));
        lines.push_back({eye_at(x, z), to});
    }
    return lines;
}
