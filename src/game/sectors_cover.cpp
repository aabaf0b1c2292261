/*
 * Works out how brightly each cell of a new sector is lit and which cells offer cover, and leaves
 * both in game.squad. A cell offers cover if a body fits there, something beside it shields it,
 * and there is a neighbouring spot to step out to. The rows are worked on in parallel: the level
 * is only read, each row writes its own cells and its own list, and the lists are joined in row
 * order, so the result does not depend on timing.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/trig.h"
#include "game/sectors.h"
#include "levels/world.h"

namespace {

constexpr float BODY_RADIUS = 18;
constexpr float TALLEST_STEP = 24;
// A neighbour that rises by 30 is too high to step onto and too low to hide behind, so it counts
// as neither.
constexpr float COVER_HEIGHT = 40;
constexpr float SIGHT_REACH = 900;

constexpr std::array<Cell, 8> AROUND{
    {
     {1, 0},
     {0, 1},
     {-1, 0},
     {0, -1},
     {1, 1},
     {-1, 1},
     {-1, -1},
     {1, -1},
     }
};

float lamp_share(const Lamp& lamp, Vec3 point) {
    const Vec3 way = point - lamp.pos;
    // At least 1, so that a point right at the lamp does not divide by zero below.
    const float distance = std::max(length(way), 1.0f);
    if (distance >= lamp.range) return 0;
    const Vec3 aim = lamp.aim;
    // For an aim of length 1 this is the cosine of the angle off the beam, so a larger cone value
    // means a narrower beam.
    if (lamp.beam != LampBeam::all_round && dot(way, aim) / distance <= lamp.cone) return 0;
    // At 100 units from a lamp with range 400 the nearness is 0.75, and 0.5625 of its strongest
    // colour arrives.
    const float nearness = 1 - distance / lamp.range;
    return std::max({lamp.colour.x, lamp.colour.y, lamp.colour.z}) * nearness * nearness;
}

// How brightly the lamps light a cell, 0 to 1.
float cell_light(const Level& level, Cell cell) {
    const size_t i = world_index(level, cell);
    if (level.kind[i] != CellKind::open) return 0;
    const Vec2 centre = cell_centre(cell);
    const Vec3 point = at_height(centre, world_floor_at(level, cell) + 40);
    // Under open sky a cell has 0.6 before any lamp is counted.
    float light = level.outdoor && level.ceil[i] >= OPEN_SKY ? 0.6f : 0.0f;
    for (const Lamp& lamp : level.lamps) {
        if (light >= 1) break;
        const float share = lamp_share(lamp, point);
        // The share is tested first, which spares the line check for lamps that add next to
        // nothing.
        if (share > 0.02f && world_line_clear(level, raised(lamp.pos, -4), point)) light += share;
    }
    return std::min(light, 1.0f);
}

bool has_tall_prop(const Level& level, Vec2 spot) {
    return std::ranges::any_of(level.props, [&](const Prop& prop) {
        return prop.standing && prop.height > 50 && length(prop.pos - spot) < 34;
    });
}

bool body_fits(const Level& level, Vec2 spot, float floor) {
    return world_circle_fits(level, spot, BODY_RADIUS, floor, false);
}

// How far one sees from the cell, over eight directions.
float cell_openness(const Level& level, Vec3 eye) {
    float sum = 0;
    for (int i = 0; i < 8; ++i) {
        const float angle = float(i) * PI / 4;
        sum += world_ray_march(level, eye, {cosine(angle), 0, sine(angle)}, SIGHT_REACH).distance;
    }
    // With four rays that run the full 900 and four that stop at 100, the mean is 500.
    return sum / 8;
}

// Fills the spots from which one can look out, and says whether anything gives cover.
bool cover_look_around(const Level& level, Cell cell, float floor, CoverPoint& cover) {
    bool is_covered = false;
    for (const Cell step : AROUND) {
        const Cell next{cell.x + step.x, cell.z + step.z};
        const Vec2 spot = cell_centre(next);
        const size_t i = world_index(level, next);
        const float rise = world_floor_at(level, next) - floor;
        const bool is_open = level.kind[i] == CellKind::open;
        // A closed-off cell shields, but a door does neither: it is no wall and no spot to step
        // out to.
        const bool is_wall = !is_open && level.kind[i] != CellKind::door;
        is_covered |= is_wall || rise > COVER_HEIGHT || has_tall_prop(level, spot);
        if (is_open && std::abs(rise) <= TALLEST_STEP && !level.liquid[i] &&
            body_fits(level, spot, floor))
            cover.peek_spots[cover.peek_count++] = spot;
    }
    return is_covered;
}

std::optional<CoverPoint> cover_at(const Level& level, Cell cell, float light) {
    const size_t i = world_index(level, cell);
    if (level.kind[i] != CellKind::open || level.liquid[i] || is_beside_lift(level, cell))
        return {};
    const float floor = level.floor[i];
    const Vec2 centre = cell_centre(cell);
    if (!body_fits(level, centre, floor)) return {};
    CoverPoint cover{.pos = at_height(centre, floor), .cell_light = light};
    // The call fills the spots, so it has to stand before the test of their count.
    if (!cover_look_around(level, cell, floor, cover) || cover.peek_count == 0) return {};
    // Eight rays are cast only for cells that have passed every other test.
    cover.openness = cell_openness(level, at_height(centre, floor + 50));
    return cover;
}

}  // namespace

void sector_map_cover(Game& game) {
    const Level& level = game.level;
    // Sized before the rows start, so that they can write side by side without the list moving.
    game.squad.cell_light.assign(level.kind.size(), 0);
    std::vector<std::vector<CoverPoint>> rows(level.height);
    parallel_for(level.height, [&](size_t z) {
        for (size_t x = 0; x < level.width; ++x) {
            const Cell cell{int(x), int(z)};
            float& light = game.squad.cell_light[world_index(level, cell)];
            light = cell_light(level, cell);
            // Cells on the edge get their light but no cover, as some of their neighbours would
            // lie outside the map.
            if (x == 0 || z == 0 || x + 1 >= level.width || z + 1 >= level.height) continue;
            if (const auto cover = cover_at(level, cell, light)) rows[z].push_back(*cover);
        }
    });
    for (const auto& row : rows)
        std::ranges::copy(row, std::back_inserter(game.squad.cover_points));
}
