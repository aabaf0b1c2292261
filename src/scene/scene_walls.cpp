/*
 * Turns the wall spans on the sides of cells into textured quads and breaks up those of rock. Both
 * ways in for walls end in wall_push, which has the span cut into bands from the top down, steps
 * along the 64 units of the side and hands each piece to wall_quad_push. Passing a level or null
 * decides whether rock is displaced or stays flat. The displacement follows from the level and the
 * point alone, so walls and trims that ask about the same point get the same answer and stay
 * joined.
 */
#include "scene/scene_walls.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "base/numbers.h"
#include "levels/world.h"

namespace {

// Heights closer than this count as equal, so that rounding leaves no sliver of a band.
constexpr float HAIR = 0.01f;
constexpr float ROUGHNESS = 7;  // of rock in closed sectors
constexpr float CLIFF_ROUGHNESS = 11;
constexpr float CLIFF_LEAN = 24;  // cliffs lean back

// --- Bands ---

// Rock is laid out by its height, so that neighbours fit.
std::vector<WallBand> rock_bands(float bottom, float top) {
    std::vector<WallBand> bands;
    // Cuts fall on multiples of 32, where rock is displaced: from 70 down to 0 the bands are 70 to
    // 64, 64 to 32 and 32 to 0. Taking off 0.5 steps past a multiple on which y already stands,
    // and joins a rest of less than half a unit to the band below it.
    for (float y = top; y > bottom + HAIR;) {
        const float next = std::max(std::floor((y - 0.5f) / 32) * 32, bottom);
        bands.push_back({y, next, 2048 - y});
        y = next;
    }
    return bands;
}

// A height outside the bands, or within a hair of a border between them, changes nothing.
void bands_cut(std::vector<WallBand>& bands, float height) {
    const auto band = std::ranges::find_if(bands, [height](const WallBand& each) {
        return height > each.bottom + HAIR && height < each.top - HAIR;
    });
    if (band == bands.end()) return;
    // Made before the band is shortened, since it takes over the old bottom. Its texture goes on
    // where the upper part stops: a band from 128 with v 32, cut at 100, leaves a lower part with
    // v 60.
    const WallBand lower{height, band->bottom, band->v + band->top - height};
    band->bottom = height;
    bands.insert(band + 1, lower);
}

// After the cuts a band lies either wholly within the range of a column or wholly outside it, and
// column_covers can answer for the band as a whole.
std::vector<WallBand> wall_bands(const Wall& wall, bool rock) {
    std::vector<WallBand> bands =
        rock ? rock_bands(wall.bottom, wall.top) : scene_split_wall_span(wall.bottom, wall.top);
    for (const WallEnd& end : wall.ends) {
        if (!end.column) continue;
        bands_cut(bands, end.bottom);
        bands_cut(bands, end.top);
    }
    return bands;
}

bool column_covers(const WallEnd& end, const WallBand& band) {
    return end.column && band.bottom >= end.bottom - HAIR && band.top <= end.top + HAIR;
}

// --- Rock ---

float rough_random(Vec3 point, uint32_t seed) {
    uint32_t hash = seed;
    for (const float value : {point.x, point.y, point.z}) {
        // Fractions are dropped first, so tiny differences within the same whole unit do not
        // change the draw.
        hash = (hash ^ uint32_t(truncate_to<int32_t>(value))) * 16777619;
        hash ^= hash >> 15;
    }
    // The upper 16 bits, spread over -1 to 1.
    return float(hash * 0x85ebca6b >> 16) / 32767.5f - 1;
}

// What the cells around a point of a rock wall say about it.
struct Roughness {
    bool applies = true;
    Vec2 pull{};  // towards the solid cells
    int pulls = 0;
    bool ground = false;  // an open cell was seen
    float floor = std::numeric_limits<float>::lowest();
    float ceiling = std::numeric_limits<float>::max();
};

bool is_rock_style(uint8_t style) {
    return style == 7 || style == 8;
}

// Outside the grid counts as solid wall without rock: it pulls in closed sectors, but outdoors it
// stops the displacement.
void roughness_add(Roughness& rough, const Level& level, Cell cell, Vec3 point) {
    const bool inside = world_has_cell(level, cell);
    const size_t index = inside ? world_index(level, cell) : 0;
    const CellKind kind = inside ? level.kind[index] : CellKind::wall_1;
    const bool rock = inside && is_rock_style(level.style[index]);
    if (kind == CellKind::wall_1 && (rock || !level.outdoor)) {
        const Vec2 way = cell_centre(cell) - ground(point);
        // Seen from a corner of the grid a cell's centre is 32 away on both axes, which gives 1 or
        // -1 on each. From the middle of a side the part along the wall is 0.
        rough.pull += Vec2{clamp(way.x / 32, -1, 1), clamp(way.z / 32, -1, 1)};
        ++rough.pulls;
    } else if (kind == CellKind::open && rock && !level.liquid[index]) {
        rough.ground = true;
        rough.floor = std::max(rough.floor, world_floor_at(level, cell));
        if (!world_cell_is_under_sky(level, cell))
            rough.ceiling = std::min(rough.ceiling, level.ceil[index]);
    } else {
        // One cell that does not fit keeps the whole point in place, so that broken rock meets
        // other surfaces, and liquid, without a gap.
        rough.applies = false;
    }
}

Roughness roughness_at(const Level& level, Vec3 point) {
    Roughness rough;
    // At a corner of the grid the four samples fall into four cells; in the middle of a side they
    // find the two cells beside it, each twice.
    for (const float z : {point.z - 16, point.z + 16})
        for (const float x : {point.x - 16, point.x + 16})
            roughness_add(rough, level, world_cell_at({x, z}), point);
    return rough;
}

Vec3 wall_point(const WallSide& side, float along, float y) {
    return {side.start.x + (side.along_z ? 0 : along), y,
            side.start.z + (side.along_z ? along : 0)};
}

// Walls of rock are displaced at every 32 units, and straight between.
Vec3 rough_offset_along(const Level& level, const WallSide& side, float along, float y) {
    const auto offset = [&](float at) {
        return world_rough_offset_at(level, wall_point(side, at, y));
    };
    // A point at 8 gets a quarter of the way from the offset at 0 to that at 32, and so stays on
    // the straight line of its unnarrowed neighbours. Multiples of 32 return early, so the end at
    // 64 does not ask about 96, in the next cell.
    const float before = std::floor(along / 32) * 32;
    if (before == along) return offset(along);
    return mix(offset(before), offset(before + 32), (along - before) / 32);
}

// --- Faces ---

// The part of a band from a to b along the wall. `rough` is the level when the wall is broken.
void wall_quad_push(const Level* rough, const WallSide& side, const Wall& wall,
                    const WallBand& band, float a, float b, uint32_t bits,
                    std::vector<WorldVertex>& out) {
    // The inset changes evenly along the side, and the clamp keeps the slanted top within this
    // band.
    const auto top_at = [&](float along) {
        const float inset = mix(wall.ends[0].inset, wall.ends[1].inset, along / CELL_SIZE);
        return clamp(wall.top - inset, band.bottom, band.top);
    };
    const float top_a = top_at(a), top_b = top_at(b);
    // The inset has taken the whole band here. If one end is left, the quad tapers to nothing at
    // the other.
    if (std::max(top_a, top_b) <= band.bottom + HAIR) return;
    const std::pair<float, float> points[] = {
        {a, band.bottom},
        {b, band.bottom},
        {b, top_b      },
        {a, top_a      }
    };
    std::array<Vec3, 4> corners;
    std::array<Vec2, 4> uvs;
    for (size_t i = 0; i < 4; ++i) {
        const auto [along, y] = points[i];
        corners[i] = wall_point(side, along, y);
        // Taken before the corner is displaced, so the texture keeps its layout along the wall and
        // moves with the rock.
        uvs[i] = {side.along_z ? corners[i].z : corners[i].x, band.v + band.top - y};
        if (rough) corners[i] += rough_offset_along(*rough, side, along, y);
    }
    world_quad_push(out, corners, uvs, wall.span, bits);
}

void wall_push(const Level* rough, const WallSide& side, const Wall& wall, bool rock, uint32_t bits,
               std::vector<WorldVertex>& out) {
    if (wall.top - wall.bottom <= 0.5f) return;
    const auto& [start, end] = wall.ends;
    // Rock needs a vertex at 32 as well, because it bends there; other walls are one quad wide.
    const float step = rock ? 32 : CELL_SIZE;
    for (const WallBand& band : wall_bands(wall, rock)) {
        for (float a = 0; a < CELL_SIZE; a += step) {
            const float b = a + step;
            // Only the outermost pieces are narrowed, by 8 units, and just in the bands that the
            // column stands in front of.
            const bool narrow_a = a == 0 && column_covers(start, band);
            const bool narrow_b = b == CELL_SIZE && column_covers(end, band);
            wall_quad_push(rough, side, wall, band, narrow_a ? 8 : a, narrow_b ? 56 : b, bits, out);
        }
    }
}

}  // namespace

std::vector<WallBand> scene_split_wall_span(float bottom, float top) {
    constexpr float HEAD = 32, MIDDLE = 56, FOOT = 40;
    // Up to 128 units the texture runs through once from its head, and a shorter wall loses part
    // of the foot.
    if (top - bottom <= HEAD + MIDDLE + FOOT)
        return {
            {top, bottom, 0}
        };
    std::vector<WallBand> bands{
        {top, top - HEAD, 0}
    };
    const float foot = bottom + FOOT;
    // The last middle is cut short to end on the foot. A wall from 0 to 200 gets its head down to
    // 168, middles down to 112, 56 and 40, and its foot from 40 with v 88.
    for (float y = top - HEAD; y > foot + HAIR; y -= MIDDLE)
        bands.push_back({y, std::max(y - MIDDLE, foot), HEAD});
    bands.push_back({foot, bottom, HEAD + MIDDLE});
    return bands;
}

void scene_wall_face_quads(const WallLayers& layers, const WallSide& side, const Wall& wall,
                           std::vector<WorldVertex>& out) {
    const bool rock = layer_is_rock(layers, wall.layer);
    const uint32_t bits = side.bits | uint32_t(wall.layer) << 3 | (rock ? SMOOTH_ROCK_BIT : 0);
    // Null leaves rock undisplaced, though it keeps its bands and steps of 32.
    wall_push(nullptr, side, wall, rock, bits, out);
}

void scene_wall_strips(const Level& level, const WallLayers& layers, const WallSide& side,
                       const Wall& wall, std::vector<WorldVertex>& out) {
    const bool rock = layer_is_rock(layers, wall.layer);
    wall_push(rock ? &level : nullptr, side, wall, rock, side.bits | uint32_t(wall.layer) << 3,
              out);
}

// The bound for each axis on the ground: chance gives at most the roughness, and outdoors the lean
// adds at most its own limit.
float world_rough_reach(const Level& level) {
    return level.outdoor ? CLIFF_ROUGHNESS + CLIFF_LEAN : ROUGHNESS;
}

Vec3 world_rough_point(const Level& level, Vec3 point) {
    const Roughness rough = roughness_at(level, point);
    // The lowest and highest multiples of 32 within the opening stay put, so walls keep meeting
    // floor and ceiling: between 0 and 128 only the rows at 32, 64 and 96 move.
    const bool between =
        std::ceil(rough.floor / 32) * 32 < point.y && point.y < std::floor(rough.ceiling / 32) * 32;
    if (!rough.applies || !between) return point;

    const float amplitude = level.outdoor ? CLIFF_ROUGHNESS : ROUGHNESS;
    // Cliffs lean back.
    const float lean =
        level.outdoor && rough.ground ? std::min((point.y - rough.floor) * 0.16f, CLIFF_LEAN) : 0;
    // The average pull of the solid cells, so their number does not matter. The lean grows by 0.16
    // per unit of height and is full at 150 above the floor.
    const Vec2 pull = rough.pull * (lean / float(std::max(rough.pulls, 1)));
    return point + Vec3{amplitude * rough_random(point, 0) + pull.x,
                        0.7f * amplitude * rough_random(point, 0x9e3779b9),
                        amplitude * rough_random(point, 0x3c6ef372) + pull.z};
}

Vec3 world_rough_offset_at(const Level& level, Vec3 point) {
    const auto offset = [&](float height) {
        const Vec3 corner = at_height(point, height);
        return world_rough_point(level, corner) - corner;
    };
    // Between two rows of displaced points the offset is mixed, which keeps a cut at some other
    // height on the straight edge of the rock.
    const float below = std::floor(point.y / 32) * 32;
    return mix(offset(below), offset(below + 32), (point.y - below) / 32);
}
