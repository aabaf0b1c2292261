/*
 * Gives questions about the world's geometry one common form, and supplies lines to ask them
 * about. Each query takes a level and two places and answers with one number, so a caller can run
 * them all alike; yes or no becomes 1 or 0, and questions about a single place ignore the second.
 */
#include "world_queries.h"

#include "base/random.h"
#include "levels/world.h"

std::vector<WorldQuery> world_queries() {
    return {
        {"world_floor_at",
         [](const Level& level,                        Vec3 a, Vec3) { return level_floor_at(level, a.x, a.z); }         },
        {"world_point_blocked", [](const Level& level, Vec3 a,
         Vec3) { return float(world_point_blocked(level, a.x, a.z)); }                                                   },
        {"world_liquid_at",
         [](const Level& level,                        Vec3 a, Vec3) { return world_liquid_at(level, a.x, a.z).surface; }},
        {"world_circle_fits",
         [](const Level& level,                        Vec3 a, Vec3) {
             // Takes off the 45 that `world_lines` adds, which gives the height of the floor.
             return float(world_circle_fits(level, a.x, a.z, 17, a.y - 45, false));
         }                                                 },
        {"world_line_of_sight", [](const Level& level, Vec3 a,
         Vec3 b) { return float(world_line_of_sight(level, a, b)); }                                                     },
        {"world_line_clear",
         [](const Level& level,                        Vec3 a, Vec3 b) { return float(world_line_clear(level, a, b)); }  },
        {"world_ray_march",
         [](const Level& level,                        Vec3 a, Vec3 b) {
             const float distance = length(b - a);
             // The direction is brought to length 1, so the two places must differ.
             return world_ray_march(level, a, (b - a) * (1 / distance), distance).distance;
         }                                                 },
        {"world_follow_camera",
         [](const Level& level,                        Vec3 a, Vec3 b) { return world_follow_camera(level, a, b).x; }    },
    };
}

std::vector<WorldLine> world_lines(const Level& level, size_t count) {
    constexpr float REACH = 10 * CELL_SIZE;
    // A fixed seed, so the same level and count give the same lines.
    uint32_t state = 1;
    const auto between = [&](float low, float high) {
        return low + (high - low) * random_unit(state);
    };
    const auto eye_at = [&](float x, float z) {
        return Vec3{x, level_floor_at(level, x, z) + 45, z};
    };
    std::vector<WorldLine> lines;
    while (lines.size() < count) {
        const float x = between(0, float(level.width) * CELL_SIZE);
        const float z = between(0, float(level.height) * CELL_SIZE);
        // Only the start must be in an open cell; the end may lie in a closed one or past the
        // edge. Rejected starts are drawn again, so the level needs some open cell.
        if (!world_cell_is_open(level, world_cell_at(x, z))) continue;
        const Vec3 to = eye_at(x + between(-REACH, REACH), z + between(-REACH, REACH));
        lines.push_back({eye_at(x, z), to});
    }
    return lines;
}
