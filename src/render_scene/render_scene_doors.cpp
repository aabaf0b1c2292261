/*
 * Builds the doors of the level as textured quads, as far open as each one is. Secret doors and
 * closets sink into the floor, as a panel on both borders of each cell; the others part into two
 * leaves that slide along the run. The shapes are reckoned along and across the run, and DoorFrame
 * turns them into world axes, so one piece of code serves both directions. Quads are appended to
 * the caller's list.
 */
#include "render_scene/render_scene_doors.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "levels/world.h"

namespace {

constexpr float LEAF_HALF = 7;       // half the thickness of a sliding leaf
constexpr float PATTERN_TOP = 2048;  // keeps the texture of a sinking panel above 0

using enum FaceSide;
using Corners = std::array<Vec3, 4>;
using Uvs = std::array<Vec2, 4>;

// Doors are built along their run; this lays them into the world.
struct DoorFrame {
    // Whether the door runs along z; the callers set it from an axis of 1.
    bool along_z = false;

    Vec3 point(float along, float y, float across) const {
        return along_z ? Vec3{across, y, along} : Vec3{along, y, across};
    }
    // The side that looks along the run, or across it.
    FaceSide side_along(bool plus) const {
        return along_z ? (plus ? PLUS_Z : MINUS_Z) : (plus ? PLUS_X : MINUS_X);
    }
    FaceSide side_across(bool plus) const {
        return along_z ? (plus ? PLUS_X : MINUS_X) : (plus ? PLUS_Z : MINUS_Z);
    }
};

// --- Doors whose leaves slide into the walls ---

struct Leaf {
    float start = 0;  // along the door
    float end = 0;
    // Positive for the first leaf and negative for the second, since they move opposite ways.
    float slide = 0;       // how far its picture has moved with it
    bool is_first = true;  // its inner edge looks up the run
};

// What the two leaves of a door have in common.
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
    // A leaf that has all but vanished is left out, which also covers the fully open door.
    if (leaf.end - leaf.start < 0.5f) return;
    // Adding the slide makes the picture travel with the leaf. On a run of 64, half open, the
    // first leaf covers 0 to 16 and shows 16 to 32, so its inner edge still shows the middle of
    // the picture.
    const float u0 = leaf.start - box.run_start + leaf.slide;
    const float u1 = leaf.end - box.run_start + leaf.slide;
    for (const bool plus : {false, true}) {
        const float across = box.across + (plus ? LEAF_HALF : -LEAF_HALF);
        const Corners corners{box.frame.point(leaf.start, box.bottom, across),
                              box.frame.point(leaf.end, box.bottom, across),
                              box.frame.point(leaf.end, box.top, across),
                              box.frame.point(leaf.start, box.top, across)};
        // The picture is stretched once over the height, however tall the door is.
        const Uvs uvs{
            {{u0, 64}, {u1, 64}, {u1, 0}, {u0, 0}}
        };
        world_quad_push(out, corners, uvs, box.span,
                        face_bits(box.layer, box.frame.side_across(plus)));
    }
    // Just the edge toward the gap is drawn; the other end of the leaf stays at the end of the
    // run.
    const float inner = leaf.is_first ? leaf.end : leaf.start;
    const float height = box.top - box.bottom;
    const Corners edge{box.frame.point(inner, box.bottom, box.across - LEAF_HALF),
                       box.frame.point(inner, box.bottom, box.across + LEAF_HALF),
                       box.frame.point(inner, box.top, box.across + LEAF_HALF),
                       box.frame.point(inner, box.top, box.across - LEAF_HALF)};
    // Unlike the broad faces, the edge has its texture in world units: 14 is the whole thickness,
    // and v is the real height.
    const Uvs uvs{
        {{0, height}, {14, height}, {14, 0}, {0, 0}}
    };
    world_quad_push(out, edge, uvs, box.span,
                    face_bits(box.edge_layer, box.frame.side_along(leaf.is_first)));
}

void sliding_door_push(std::vector<WorldVertex>& out, const Level& level, const WallLayers& layers,
                       const Door& door) {
    const DoorSpan run = door_span(door);
    // The first cell gives floor and ceiling for the whole door, so the door must have at least
    // one cell.
    const float floor = world_floor_at(level, door.cells[0]);
    const float ceiling = world_ceiling_at(level, door.cells[0]);
    const bool is_narrow = door.cells.size() == 1 && !door.locked;
    // The leaves are 32 to 128 high whatever the ceiling: a room of 200 gets leaves of 128.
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
    // Each leaf covers half of the run and gives up `slide` of it at the inner edge; the outer
    // edges stay where they are.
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
    // How far the top has gone down from the ceiling.
    float sink = 0;
};

// One face of the panel from u0 to u1 along the cell, `proud` before its border.
void panel_face_push(std::vector<WorldVertex>& out, const Panel& panel, bool plus, float u0,
                     float u1, float proud, const std::array<float, 2>& v, int layer) {
    const bool along_z = panel.frame.along_z;
    // u0 and u1 count from the lower border of the cell.
    const float start = float(along_z ? panel.cell.z : panel.cell.x) * CELL_SIZE;
    // `plus` counts as 1, so for cell 5 the far face lies on border 6 and the near one on border
    // 5.
    const float border = float((along_z ? panel.cell.x : panel.cell.z) + plus) * CELL_SIZE;
    // Moves the face outward on either side, away from the panel.
    const float across = border + (plus ? proud : -proud);
    // Only the top comes down while the bottom stays on the floor, so the sunken part is simply
    // not drawn. A height of 100 with a sink of 25 leaves 75.
    const float top = panel.ceiling - panel.sink;
    const Corners corners{panel.frame.point(start + u0, panel.floor, across),
                          panel.frame.point(start + u1, panel.floor, across),
                          panel.frame.point(start + u1, top, across),
                          panel.frame.point(start + u0, top, across)};
    const Uvs uvs{
        {{u0, v[0]}, {u1, v[0]}, {u1, v[1]}, {u0, v[1]}}
    };
    world_quad_push(out, corners, uvs, {panel.floor - 60, panel.ceiling + 60},
                    face_bits(layer, panel.frame.side_across(plus)));
}

// A closet has to pass for the wall around it, so each face takes the style of the cell that it
// looks into. Beyond the level the style counts as 0, which also keeps the index within bounds.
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
        // Less than half a unit still stands: with a height of 128 this comes at an openness a
        // little above 0.996.
        if ((1 - door.openness) * height < 0.5f) continue;
        const Panel panel{{door.axis == 1}, cell, floor, ceiling, door.openness * height};
        // The wall's texture goes down with the panel. From 0 to 128 with a sink of 32, v runs
        // from 2016 at the floor to 1920 at the top: 96 units of texture on 96 of panel.
        const std::array<float, 2> wall_v{PATTERN_TOP - (floor + panel.sink),
                                          PATTERN_TOP - ceiling};
        // The picture spans the full height and loses its lower part first: a sink of 32 out of
        // 128 leaves 48 to 0.
        const std::array<float, 2> picture_v{64 * (1 - panel.sink / std::max(height, 1.0f)), 0};
        for (const bool plus : {false, true}) {
            if (door.closet) {
                panel_face_push(out, panel, plus, 0, 64, 0, wall_v,
                                wall_layer_beside(level, layers, panel, plus));
                continue;
            }
            // The door's number picks one of four pictures, the same for each of its cells and in
            // each call.
            panel_face_push(out, panel, plus, 0, 64, 0, picture_v, layers.panel + int(number % 4));
            // Two posts of width 5 frame the picture, set 2.5 before it so that they do not share
            // its plane.
            panel_face_push(out, panel, plus, 0, 5, 2.5f, wall_v, layers.special + 2);
            panel_face_push(out, panel, plus, 59, 64, 2.5f, wall_v, layers.special + 2);
        }
    }
}

}  // namespace

void scene_build_doors(const Level& level, const WallLayers& layers,
                       std::vector<WorldVertex>& out) {
    for (size_t i = 0; i < level.doors.size(); ++i) {
        const Door& door = level.doors[i];
        // The test for cells protects sliding_door_push, which reads the first one.
        if (door.openness >= DOOR_GONE || door.cells.empty()) continue;
        if (door.secret || door.closet)
            sinking_door_push(out, level, layers, door, i);
        else
            sliding_door_push(out, level, layers, door);
    }
}
