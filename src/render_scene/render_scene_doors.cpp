#include "render_scene/render_scene_doors.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

constexpr float LEAF_HALF = 7;       // half the thickness of a sliding leaf
constexpr float PATTERN_TOP = 2048;  // keeps the texture of a sinking panel above 0

using Corners = std::array<Vec3, 4>;
using Uvs = std::array<Vec2, 4>;

enum Side : uint32_t { PLUS_X, MINUS_X, PLUS_Y, MINUS_Y, PLUS_Z, MINUS_Z };

constexpr uint32_t bits_of(uint32_t side, int layer) {
    return side | uint32_t(layer) << 3;
}

// Doors and slabs are built along their run; this lays them into the world.
struct DoorFrame {
    bool along_z = false;

    Vec3 point(float along, float y, float across) const {
        return along_z ? Vec3{across, y, along} : Vec3{along, y, across};
    }
    // The side that looks along the run, or across it.
    uint32_t side_along(bool plus) const {
        return along_z ? (plus ? PLUS_Z : MINUS_Z) : (plus ? PLUS_X : MINUS_X);
    }
    uint32_t side_across(bool plus) const {
        return along_z ? (plus ? PLUS_X : MINUS_X) : (plus ? PLUS_Z : MINUS_Z);
    }
};

// --- Doors whose leaves slide into the walls ---

struct Leaf {
    float start = 0;  // along the door
    float end = 0;
    float slide = 0;       // how far its picture has moved with it
    bool is_first = true;  // its inner edge looks up the run
};

struct LeafBox {
    DoorFrame frame{};
    float run_start = 0;
    float across = 0;
    float bottom = 0;
    float top = 0;
    std::array<float, 2> span{};
    int layer = 0;
    int edge_layer = 0;
};

void leaf_push(std::vector<WorldVertex>& out, const LeafBox& box, const Leaf& leaf) {
    if (leaf.end - leaf.start < 0.5f) return;
    const float u0 = leaf.start - box.run_start + leaf.slide;
    const float u1 = leaf.end - box.run_start + leaf.slide;
    for (const bool plus : {false, true}) {
        const float across = box.across + (plus ? LEAF_HALF : -LEAF_HALF);
        const Corners corners{box.frame.point(leaf.start, box.bottom, across),
                              box.frame.point(leaf.end, box.bottom, across),
                              box.frame.point(leaf.end, box.top, across),
                              box.frame.point(leaf.start, box.top, across)};
        const Uvs uvs{
            {{u0, 64}, {u1, 64}, {u1, 0}, {u0, 0}}
        };
        world_quad_push(out, corners, uvs, box.span,
                        bits_of(box.frame.side_across(plus), box.layer));
    }
    const float inner = leaf.is_first ? leaf.end : leaf.start;
    const float height = box.top - box.bottom;
    const Corners edge{box.frame.point(inner, box.bottom, box.across - LEAF_HALF),
                       box.frame.point(inner, box.bottom, box.across + LEAF_HALF),
                       box.frame.point(inner, box.top, box.across + LEAF_HALF),
                       box.frame.point(inner, box.top, box.across - LEAF_HALF)};
    const Uvs uvs{
        {{0, height}, {14, height}, {14, 0}, {0, 0}}
    };
    world_quad_push(out, edge, uvs, box.span,
                    bits_of(box.frame.side_along(leaf.is_first), box.edge_layer));
}

void sliding_door_push(std::vector<WorldVertex>& out, const Level& level, const WallLayers& layers,
                       const Door& door) {
    const DoorSpan run = door_span(door);
    const float floor = world_floor_at(level, door.cells[0]);
    const float ceiling = world_ceiling_at(level, door.cells[0]);
    const bool is_narrow = door.cells.size() == 1 && !door.locked;
    const LeafBox box{
        .frame = {door.axis == 1},
        .run_start = run.start,
        .across = run.centre,
        .bottom = floor,
        .top = floor + clamp(ceiling - floor, 32, 128),
        .span = { floor - 60,  ceiling + 60},
        .layer = is_narrow ? layers.door2 : layers.door1,
        .edge_layer = layers.special + 2
    };
    const float half = (run.end - run.start) / 2;
    const float slide = door.openness * half;
    leaf_push(out, box, {run.start, run.start + half - slide, slide, true});
    leaf_push(out, box, {run.start + half + slide, run.end, -slide, false});
}

// --- Doors that sink into the floor, or pass for a wall ---

struct Panel {
    DoorFrame frame{};
    Cell cell{};
    float floor = 0;
    float ceiling = 0;
    float sink = 0;
};

// One face of the panel from u0 to u1 along the cell, `proud` before its border.
void panel_face_push(std::vector<WorldVertex>& out, const Panel& panel, bool plus, float u0,
                     float u1, float proud, const std::array<float, 2>& v, int layer) {
    const bool along_z = panel.frame.along_z;
    const float start = float(along_z ? panel.cell.z : panel.cell.x) * CELL_SIZE;
    const float border = float((along_z ? panel.cell.x : panel.cell.z) + plus) * CELL_SIZE;
    const float across = border + (plus ? proud : -proud);
    const float top = panel.ceiling - panel.sink;
    const Corners corners{panel.frame.point(start + u0, panel.floor, across),
                          panel.frame.point(start + u1, panel.floor, across),
                          panel.frame.point(start + u1, top, across),
                          panel.frame.point(start + u0, top, across)};
    const Uvs uvs{
        {{u0, v[0]}, {u1, v[0]}, {u1, v[1]}, {u0, v[1]}}
    };
    world_quad_push(out, corners, uvs, {panel.floor - 60, panel.ceiling + 60},
                    bits_of(panel.frame.side_across(plus), layer));
}

int wall_layer_beside(const Level& level, const WallLayers& layers, const Panel& panel, bool plus) {
    const int step = plus ? 1 : -1;
    const Cell beside = panel.frame.along_z ? Cell{panel.cell.x + step, panel.cell.z}
                                            : Cell{panel.cell.x, panel.cell.z + step};
    const uint8_t style =
        world_has_cell(level, beside) ? level.style[world_index(level, beside)] : 0;
    return layers.wall + style % 9;
}

void sinking_door_push(std::vector<WorldVertex>& out, const Level& level, const WallLayers& layers,
                       const Door& door, size_t number) {
    for (const Cell cell : door.cells) {
        const float floor = world_floor_at(level, cell), ceiling = world_ceiling_at(level, cell);
        const float height = ceiling - floor;
        if ((1 - door.openness) * height < 0.5f) continue;
        const Panel panel{{door.axis == 1}, cell, floor, ceiling, door.openness * height};
        const std::array<float, 2> wall_v{PATTERN_TOP - (floor + panel.sink),
                                          PATTERN_TOP - ceiling};
        const std::array<float, 2> picture_v{64 * (1 - panel.sink / std::max(height, 1.0f)), 0};
        for (const bool plus : {false, true}) {
            if (door.closet) {
                panel_face_push(out, panel, plus, 0, 64, 0, wall_v,
                                wall_layer_beside(level, layers, panel, plus));
                continue;
            }
            panel_face_push(out, panel, plus, 0, 64, 0, picture_v, layers.panel + int(number % 4));
            panel_face_push(out, panel, plus, 0, 5, 2.5f, wall_v, layers.special + 2);
            panel_face_push(out, panel, plus, 59, 64, 2.5f, wall_v, layers.special + 2);
        }
    }
}

// --- Bridges: rocks that rise out of the deep, one after the other ---

// A number from 0 to 1 for each rock and purpose.
float rock_draw(size_t set, size_t cell, uint32_t salt) {
    uint32_t x = (uint32_t(set) * 0x9E3779B9 ^ uint32_t(cell) * 0x85EBCA6B) ^ salt;
    x = (x ^ x >> 15) * 0x2C1B3C6D;
    return float((x ^ x >> 13) & 0xFFFF) / 65535;
}

struct RockPose {
    Vec3 centre{};  // of its top
    Vec3 tilt{};
    float lowered = 0;

    Vec3 place(Vec3 p) const {
        const float cx = cosine(tilt.x), sx = sine(tilt.x), cz = cosine(tilt.z), sz = sine(tilt.z);
        const Vec3 a{p.x, p.y * cx - p.z * sx, p.y * sx + p.z * cx};
        return centre + Vec3{a.x * cz - a.y * sz, a.x * sz + a.y * cz, a.z};
    }
};

RockPose rock_pose(const CellSet& set, size_t number, size_t i) {
    const float done =
        set.state < 0 ? 0
                      : clamp((set.state - BRIDGE_CELL_DELAY * float(i)) / BRIDGE_CELL_TIME, 0, 1);
    const float away = (1 - done) * (1 - done) * (1 - done);
    const auto draw = [&](uint32_t salt) { return rock_draw(number, i, salt); };
    const Vec2 centre = cell_centre(set.cells[i]);
    const float lowered = (300 + 140 * draw(0xC2B2AE35)) * away;
    return {
        .centre = {centre.x + 70 * (draw(0x85655C6A) - 0.5f) * away, set.height - lowered,
                   centre.z + 70 * (draw(0x48180A9F) - 0.5f) * away},
        .tilt = {(draw(0xCD7D6709) - 0.5f) * 0.7f * away,          0,
                   (draw(0x0ACAB8D4) - 0.5f) * 0.7f * away         },
        .lowered = lowered
    };
}

// A ring of four corners at a height, each a little off.
Corners rock_ring(size_t set, size_t cell, float half, float y, float rough, uint32_t salt) {
    Corners ring{
        Vec3{-half, y, -half},
        {half,  y, -half},
        {half,  y, half },
        {-half, y, half }
    };
    for (uint32_t i = 0; i < ring.size(); ++i) {
        ring[i].x += rough * (rock_draw(set, cell, salt + 3 * i) - 0.5f);
        ring[i].z += rough * (rock_draw(set, cell, salt + 3 * i + 1) - 0.5f);
    }
    return ring;
}

void bridge_push(std::vector<WorldVertex>& out, const WallLayers& layers, const CellSet& set,
                 size_t number) {
    constexpr std::array<uint32_t, 4> SIDES{MINUS_Z, PLUS_X, PLUS_Z, MINUS_X};
    const std::array<float, 2> span{set.height - 400, set.height + 200};
    const int stone = layers.wall + set.style % 9, floor = layers.floor + set.style % 9;
    for (size_t i = 0; i < set.cells.size(); ++i) {
        const RockPose pose = rock_pose(set, number, i);
        const float thickness = 22 + 6 * (rock_draw(number, i, 0x9030153E) - 0.5f);
        const Corners top = rock_ring(number, i, 30, 0, 3, 0x1000);
        const Corners rim = rock_ring(number, i, 30, -thickness, 3, 0x2000);
        const Corners foot = rock_ring(number, i, 16, -thickness - 38, 18, 0x3000);
        const Corners tip = rock_ring(number, i, 2, -thickness - 70, 8, 0x4000);
        const auto face = [&](const Corners& corners, uint32_t side, int layer) {
            Corners placed{};
            Uvs uvs{};
            for (size_t k = 0; k < corners.size(); ++k) {
                placed[k] = pose.place(corners[k]);
                const float along = side == PLUS_X || side == MINUS_X ? corners[k].z : corners[k].x;
                uvs[k] = side == PLUS_Y
                             ? Vec2{corners[k].x + 32, corners[k].z + 32}
                             : Vec2{along + 32, PATTERN_TOP - (set.height + corners[k].y)};
            }
            world_quad_push(out, placed, uvs, span, bits_of(side, layer));
        };
        face(top, PLUS_Y, floor);
        for (const auto& [upper, lower] : {
                 std::pair{&top,  &rim },
                 {&rim,  &foot},
                 {&foot, &tip }
        }) {
            for (size_t k = 0; k < SIDES.size(); ++k) {
                const size_t next = (k + 1) % SIDES.size();
                face({(*lower)[k], (*lower)[next], (*upper)[next], (*upper)[k]}, SIDES[k], stone);
            }
        }
    }
}

// --- Slabs: plates that fall across a gap like a drawbridge ---

// The side that a turned face looks to, for its light.
uint32_t side_of(Vec3 normal) {
    if (std::abs(normal.y) > 0.7f) return normal.y > 0 ? PLUS_Y : MINUS_Y;
    if (std::abs(normal.x) >= std::abs(normal.z)) return normal.x > 0 ? PLUS_X : MINUS_X;
    return normal.z > 0 ? PLUS_Z : MINUS_Z;
}

void slab_push(std::vector<WorldVertex>& out, const WallLayers& layers, const CellSet& set) {
    const auto hinge = slab_hinge(set);
    if (!hinge) return;
    const float length_whole = float(set.cells.size()) * CELL_SIZE + 10;
    const std::array<float, 2> span{set.height - 400, set.height + length_whole + 60};
    const Vec3 ahead{hinge->direction.x * cosine(hinge->angle), sine(hinge->angle),
                     hinge->direction.z * cosine(hinge->angle)};
    const Vec3 aside{-hinge->direction.z, 0, hinge->direction.x};
    const Vec3 up = cross(aside, ahead) * (cross(aside, ahead).y < 0 ? -1.0f : 1.0f);
    const Vec3 origin = at_height(hinge->point, set.height);
    const auto at = [&](float along, float across, float depth) {
        return origin + ahead * along + aside * across - up * depth;
    };
    const auto face = [&](const Corners& corners, const Uvs& uvs, Vec3 normal, int layer) {
        world_quad_push(out, corners, uvs, span, bits_of(side_of(normal), layer));
    };

    const int stone = layers.wall + set.style % 9, floor = layers.floor + set.style % 9;
    const auto jag = [](size_t n) { return 20 + 6 * float(n % 11) / 11; };
    for (size_t row = 0; row < set.cells.size(); ++row) {
        const float a = float(row) * CELL_SIZE;
        const float b = row + 1 == set.cells.size() ? length_whole : a + CELL_SIZE;
        face(
            {
                at(a, -29, 0), at(b, -29, 0), at(b, 29, 0), at(a, 29, 0)
        },
            {{{a, 3}, {b, 3}, {b, 61}, {a, 61}}}, up, floor);
        for (const float side : {-1.0f, 1.0f}) {
            const size_t n = (side < 0 ? 13 : 26) + 7 * row;
            const float d0 = jag(n), d1 = jag(n + 7);
            face(
                {
                    at(a, 29 * side, 0), at(b, 29 * side, 0), at(b, 26 * side, d1),
                    at(a, 26 * side, d0)
            },
                {{{a, 0}, {b, 0}, {b, d1}, {a, d0}}}, aside * side, stone);
        }
        face(
            {
                at(a, -26, jag(13 + 7 * row)), at(b, -26, jag(20 + 7 * row)),
                at(b, 26, jag(33 + 7 * row)), at(a, 26, jag(26 + 7 * row))
        },
            {{{a, 6}, {b, 6}, {b, 58}, {a, 58}}}, -up, stone);
    }
    const float left = jag(13 + 7 * set.cells.size()), right = jag(26 + 7 * set.cells.size());
    face(
        {
            at(length_whole, -29, 0), at(length_whole, 29, 0), at(length_whole, 26, right),
            at(length_whole, -26, left)
    },
        {{{3, 0}, {61, 0}, {58, right}, {6, left}}}, ahead, stone);
}

}  // namespace

std::vector<WorldVertex> scene_build_doors_and_sets(const Level& level, const WallLayers& layers) {
    std::vector<WorldVertex> out;
    for (size_t i = 0; i < level.doors.size(); ++i) {
        const Door& door = level.doors[i];
        if (door.openness >= DOOR_GONE || door.cells.empty()) continue;
        if (door.secret || door.closet)
            sinking_door_push(out, level, layers, door, i);
        else
            sliding_door_push(out, level, layers, door);
    }
    for (size_t i = 0; i < level.cell_sets.size(); ++i) {
        const CellSet& set = level.cell_sets[i];
        if (set.kind == CellSetKind::bridge) bridge_push(out, layers, set, i);
        if (set.kind == CellSetKind::slab) slab_push(out, layers, set);
    }
    return out;
}
