/*
 * Lays the trim along one side of a cell: lips and roof edges, feet of walls and rims of pits.
 * trim_place_family looks up the edge, builds a TrimRun and has run_push fill its 64 units with
 * strips and caps; a corner piece follows where the run ends in a corner. Pieces are modelled
 * straight, and frame_point carries each of their points into the sector, shaped by the values at
 * the two ends of the run. Chance for those ends is drawn from the corner and height, not from the
 * cell, so that neighbouring runs fit together.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"
#include "scene/trims.h"
#include "scene/trims_faces.h"

namespace {

// --- Bending ---

struct FrameEnd {
    // Scales the whole profile, outward as well as in height.
    float width = 1;
    // Applies in front of the edge only; what lies behind it follows the frame's `back`.
    float reach = 1;  // of what stands out
    float push = 0;   // outward
    float droop = 0;
    float retreat = 0;  // of the surface's corner, along the edge: trim stands on the next side too
};

// How a run of trim follows one side of a cell. Between its ends all changes evenly.
struct TrimFrame {
    Cell cell{};
    size_t side = 0;
    // The height at which z = 0 of a piece comes to lie.
    float base = 0;
    std::array<FrameEnd, 2> ends{};
    float stretch = 1;             // of what stands above the edge
    float back = 1;                // of what lies behind it
    float limit = 20;              // furthest out
    const Level* rough = nullptr;  // whose broken rock it follows
};

// Beyond the ends the shape of the end holds, so extended pieces do not grow or shrink further.
// Retreat is left at 0 here; rough_along reads it from the ends itself.
FrameEnd frame_at(const TrimFrame& frame, float along) {
    const auto& [a, b] = frame.ends;
    const float t = clamp(along, 0, CELL_SIZE) / CELL_SIZE;
    return {mix(a.width, b.width, t), mix(a.reach, b.reach, t), mix(a.push, b.push, t),
            mix(a.droop, b.droop, t)};
}

// The two edges at which a piece meets the plain faces stay where they are.
float looseness(float y, float z) {
    // 1 from the edge outward and upward, falling to 0 at 10 behind it or 16 below it. At y = -5
    // and z = 0 it is a half.
    return clamp((y + 10) / 10, 0, 1) * clamp((z + 16) / 16, 0, 1);
}

// Three stretches that join: in front `reach` scales, down to -6 `back` does, and from there a
// straight line leads to -10 whatever `back` is. With a `back` of 0.5, -6 comes to -3 while -10
// stays. The limit holds outward only.
float frame_across(const TrimFrame& frame, float along, float y, float z) {
    const FrameEnd end = frame_at(frame, along);
    const float across = y > 0    ? y * end.reach
                         : y > -6 ? y * frame.back
                                  : (y + 10) * 0.25f * (10 - 6 * frame.back) - 10;
    return std::min(end.width * (looseness(y, z) * end.push + across), frame.limit);
}

// Stretch affects only what stands above the edge. Droop is full at the front and gone where the
// piece meets the plain faces.
float frame_height(const TrimFrame& frame, float along, float y, float z) {
    const FrameEnd end = frame_at(frame, along);
    const float up = (z > 0 ? z * frame.stretch : z) - looseness(y, z) * end.droop;
    return up * end.width + frame.base;
}

// Which place of the broken edge moves a point. Where the surface behind the trim begins further
// along than the edge, its own end moves it: `behind` is 0 at the edge, 1 at that surface.
float rough_along(const TrimFrame& frame, float along, float behind) {
    // Each half of the side is measured from its own end, so one rule serves both.
    const bool starts = along < 32;
    const float from_end = starts ? along : CELL_SIZE - along;
    const float retreat = frame.ends[starts ? 0 : 1].retreat;
    if (retreat == 0) return along;
    const float past = from_end - retreat;
    // Spreads the rest of the surface over the full 32 units: with a retreat of 9.4, a point at
    // 9.4 moves as the corner does, one at 20.7 as the point at 16, and 32 stays. The retreat has
    // to stay below 32.
    const float on_surface = past < 0.7f ? 0 : past * 32 / (32 - retreat);  // trim overlaps by 0.6
    const float moved = mix(from_end, on_surface, behind);
    return starts ? moved : CELL_SIZE - moved;
}

// Asks only at 0, 32 and 64, where the rock wall itself bends, so the trim follows the same
// straight pieces.
Vec3 rough_offset(const TrimFrame& frame, float along, float height) {
    const auto offset = [&](float at) {
        const Vec2 point =
            corner_point(frame.cell, frame.side) + way_of(side_step(frame.side + 1)) * at;
        return world_rough_offset_at(*frame.rough, at_height(point, height));
    };
    // Before 0 and after 64 the share leaves the range 0 to 1, which carries the line on beyond
    // the end.
    const float before = along < 32 ? 0 : 32;  // what goes on beyond an end goes on straight
    return mix(offset(before), offset(before + 32), (along - before) / 32);
}

// Where a point of a piece, y out and z up, comes to lie. It has the run's shape at `shape_along`.
Vec3 frame_point(const TrimFrame& frame, float along, float shape_along, float y, float z) {
    // The shape is taken at `shape_along` but the point is put at `along`, so a piece can be drawn
    // out past its end without changing its profile.
    const float across = frame_across(frame, shape_along, y, z);
    const float height = frame_height(frame, shape_along, y, z);
    const Vec2 place = corner_point(frame.cell, frame.side) +
                       way_of(side_step(frame.side + 1)) * along +
                       way_of(side_step(frame.side)) * across;
    const Vec3 point = at_height(place, height);
    if (!frame.rough) return point;
    // The depth behind the edge, 0 to 10, becomes the share with which the surface's own end
    // counts.
    return point + rough_offset(frame, rough_along(frame, along, clamp(-y / 10, 0, 1)), height);
}

// --- Runs ---

// The trim of one side: what is laid along it, and how.
struct TrimRun {
    EdgeTrim trim{};
    TrimFrame frame{};
    TrimFaces faces{};
    TrimKind kind = TrimKind::lip;
    TrimMaterial material = TrimMaterial::rock;
    uint32_t hash = 0;
};

// Where a run ends at something higher it goes on into it: broken rock may stand back, and what
// droops would leave a slit under a step.
float end_extension(const TrimPlace& place, EdgeEnd end, size_t towards) {
    // Depends on the order of the EdgeEnd values, as the tests for strips in run_push do.
    if (end > EdgeEnd::rise) return 0;
    const Cell along = place.cell + side_step(towards);
    const Cell across = along + side_step(place.side);
    const auto kind_of = [&](Cell cell) {
        return world_has_cell(place.level, cell) ? place.level.kind[world_index(place.level, cell)]
                                                 : CellKind::wall_1;
    };
    // Nothing outside the grid is open, so it counts as wall. Solid wall diagonally ahead gets 9
    // units to cover rock that stands back, unless a door is next along the edge; elsewhere 2
    // close the slit.
    if (kind_of(across) == CellKind::wall_1 && kind_of(along) != CellKind::door) return 9;
    return 2;
}

// The side is filled in halves of 32. Different bits of the hash choose the pieces and their
// mirroring, so the two halves vary on their own.
void run_push(const TrimPlace& place, const TrimRun& run, std::vector<WorldVertex>& out) {
    const auto& [start, end] = run.trim.ends;
    const float before = end_extension(place, start, place.side + 3);
    const float after = end_extension(place, end, place.side + 1);
    const auto push = [&](TrimShape shape, float size, uint32_t hash, float offset, bool mirrored) {
        const float far_end = shape == TrimShape::cap ? offset : size + offset;
        const TrimPiece& piece = trims_pick(run.kind, run.material, shape, size, hash);
        const auto bend = [&](Vec3 p) {
            // A mirrored piece is counted back from its far end. For a cap that is its offset of
            // 32, so the one at the start runs from 32 down to 0.
            const float along = mirrored ? far_end - p.x : p.x + offset;
            // Only points right at an end are moved. With 9 units after the end, a point at 64
            // lies at 73 and keeps the shape of 64.
            const float longer = along <= 0.01f ? -before : along >= 63.99f ? after : 0;
            return frame_point(run.frame, along + longer, along, p.y, p.z);
        };
        trim_piece_push(place.layers, run.faces, piece, mirrored, bend, out);
    };
    const uint32_t hash = run.hash;
    if (start == EdgeEnd::open) push(TrimShape::cap, 32, hash >> 3, 32, true);
    if (end == EdgeEnd::open) push(TrimShape::cap, 32, hash >> 4, 32, false);
    const bool starts = start <= EdgeEnd::straight, ends = end <= EdgeEnd::straight;
    // Where both ends allow it, three of the four values of these two bits give one strip of 64
    // and the fourth two strips of 32.
    const bool whole = starts && ends && (hash >> 12 & 3) != 0;
    if (whole) return push(TrimShape::strip, 64, hash, 0, bit_of(hash, 8));
    // A half whose end fails the test gets no strip: an open end has its cap, and a corner piece
    // brings 32 units of both its arms.
    if (starts) push(TrimShape::strip, 32, hash, 0, bit_of(hash, 8));
    if (ends) push(TrimShape::strip, 32, hash >> 5, 32, bit_of(hash, 9));
}

// --- Corners of runs ---

// How far along its arm a point of a corner piece lies. Near the corner the other arm's rule for
// what stands out holds, so that both meet on the diagonal. `y` is across the other arm.
float arm_distance(const TrimFrame& other, float other_along, bool outer, float distance, float y,
                   float z) {
    // Up to here the other arm's profile decides, beyond it the distance is stretched evenly to
    // reach exactly 32, where the strip of the other half begins.
    const float near = outer ? 10 : 12;
    const float sign = outer ? -1 : 1;
    if (distance <= near) return sign * frame_across(other, other_along, y, z);
    const float edge = sign * frame_across(other, other_along, sign * near, z);
    return mix(edge, 32, (distance - near) / (32 - near));
}

// `before` ends at the corner, `after` starts there.
Vec3 corner_bend(const TrimFrame& before, const TrimFrame& after, bool outer, Vec3 p) {
    // In a corner piece x runs along the arm before the corner and y across it; for the arm after
    // it they change roles. A point belongs to the arm along which it lies further from the
    // corner, and the diagonal goes to `before`.
    const float to_before = -p.x, to_after = outer ? -p.y : p.y;
    const float distance = clamp(std::max(to_before, to_after), 0, 32);
    const float across_after = outer ? p.x : -p.x;
    // `before` has its corner at 64 and `after` at 0, so the same distance is counted from
    // opposite ends.
    const float end = CELL_SIZE - distance;
    if (to_before >= to_after) {
        const float along =
            CELL_SIZE - arm_distance(after, distance, outer, distance, across_after, p.z);
        return frame_point(before, along, end, p.y, p.z);
    }
    const float along = arm_distance(before, end, outer, distance, p.y, p.z);
    return frame_point(after, along, distance, across_after, p.z);
}

// Rock has no spikes where it stands out both ways.
Vec3 blunted(Vec3 p) {
    if (p.x <= 0 || p.y <= 0) return p;
    // Shrinks the point's distance from the corner to its larger coordinate: (4, 3), 5 away,
    // becomes (3.2, 2.4), 4 away. Points behind either edge stay as they are.
    const float share = std::max(p.x, p.y) / std::sqrt(p.x * p.x + p.y * p.y);
    return {p.x * share, p.y * share, p.z};
}

// `run` ends at the corner and gives piece, faces and chance; of the run that starts there only
// the frame is needed.
void corner_push(const TrimPlace& place, const TrimRun& run, const TrimFrame& after, bool outer,
                 std::vector<WorldVertex>& out) {
    const Cell first = side_step(place.side), second = side_step(after.side);
    TrimFaces faces = run.faces;
    // Both ways are needed here, so that each point is measured from the right one of the two
    // walls. The edge point of the run is already the shared corner.
    faces.outward = {first, second};
    faces.inner = !outer;
    // Feet get light from the room they stand in, lips and roofs from the ground behind the edge.
    // The sum of both steps opens two ways at once.
    const int back = run.kind == TrimKind::foot ? 1 : -1;
    faces.up_open = {back * (first.x + second.x), back * (first.z + second.z)};
    const TrimShape shape = outer ? TrimShape::outer : TrimShape::inner;
    const TrimPiece& piece = trims_pick(run.kind, run.material, shape, 32, run.hash >> 9);
    const bool mirrored = bit_of(run.hash, 20);
    const auto bend = [&](Vec3 p) {
        if (outer && run.material == TrimMaterial::rock) p = blunted(p);
        // Mirroring swaps the two arms. At an inner corner the second arm has the opposite sign,
        // hence the minus.
        if (mirrored) p = outer ? Vec3{p.y, p.x, p.z} : Vec3{-p.y, -p.x, p.z};
        return corner_bend(run.frame, after, outer, p);
    };
    trim_piece_push(place.layers, faces, piece, mirrored, bend, out);
}

// --- Lips and edges of roofs ---

const EdgeTable& table_of(const TrimEdges& edges, TrimFamily family) {
    switch (family) {
        case TrimFamily::lips:
            return edges.lips;
        case TrimFamily::roofs:
            return edges.roofs;
        case TrimFamily::feet:
            return edges.feet;
        case TrimFamily::rims:
            return edges.rims;
    }
    return edges.lips;
}

// Neighbouring edges draw the same for the corner that they share.
FrameEnd lip_end(const TrimPlace& place, const EdgeTrim& trim, size_t end, float more_reach) {
    const bool even = trim.material == TrimMaterial::steel || trim.material == TrimMaterial::stone;
    // Steel and stone keep a quarter of the variation and so look straighter.
    const float g = even ? 0.25f : 1;
    // Drawn from the corner and the height, without the side, because the next edge asks for the
    // same corner with its other end.
    const uint32_t hash =
        height_hash(place_hash(corner_of(place.cell, place.side + end)), trim.base);
    // In full, reach runs from about 0.6 to 1.5 before `more_reach`, push from -4.6 to 1.9 and
    // droop from 0 to 1.8.
    FrameEnd out{.width = trim.end_widths[end],
                 .reach = ((chance(hash, 1) - 0.45f) * 0.9f * g + 1) * more_reach,
                 .push = (chance(hash, 2) * 6.5f - 4.6f) * g,
                 .droop = chance(hash, 3) * 1.8f * g};
    switch (trim.ends[end]) {
        case EdgeEnd::open:
            // Reach, push and droop go back to neutral at an open end; only the width stays.
            return {.width = out.width};
        case EdgeEnd::inner:
            out.push = out.droop = 0;
            return out;
        case EdgeEnd::rise:
        case EdgeEnd::blocked:
            // Pulled back, the trim would leave a gap before what it ends against, so it may only
            // be pushed out.
            out.push = std::max(out.push, 0.0f);
            out.droop = 0;
            return out;
        case EdgeEnd::straight:
        case EdgeEnd::outer:
            return out;
    }
    return out;
}

TrimFrame lip_frame(const TrimPlace& place, TrimFamily family, const EdgeTrim& trim) {
    TrimFrame frame{.cell = place.cell, .side = place.side, .base = trim.base};
    float more_reach = 1;
    if (family == TrimFamily::roofs) {
        more_reach = 1.5f;
        frame.stretch = 3;
        frame.rough = &place.level;
    } else {
        frame.limit = 9.5f;
        const bool over_liquid = world_cell_is_wet(place.level, place.cell + side_step(place.side));
        // Over liquid a lip is flatter on both sides of the edge, unless it is torn.
        if (over_liquid && trim.material != TrimMaterial::torn) {
            more_reach = 0.6f;
            frame.back = 0.5f;
        }
    }
    for (const size_t end : {0, 1}) {
        frame.ends[end] = lip_end(place, trim, end, more_reach);
        // The sides before and after this one on the same cell; the end that touches ours is the
        // neighbour's opposite one.
        const EdgeTrim next = edge_trim_at(place.edges, table_of(place.edges, family), place.cell,
                                           place.side + (end == 0 ? 3 : 1));
        // Trim goes 10 units deep times its width, less an overlap of 0.6: a width of 1 gives 9.4.
        if (next.present) frame.ends[end].retreat = next.end_widths[1 - end] * 10 - 0.6f;
    }
    return frame;
}

// Higher ground beside a floor darkens it.
float floor_shade(const Level& level, Cell cell, float height, Vec3 point) {
    float shade = 1;
    for (size_t side = 0; side < 4; ++side) {
        const Cell beside = cell + side_step(side);
        // An open neighbour up to 8 units higher casts no shade; anything not open does.
        if (world_cell_is_open(level, beside) && world_floor_at(level, beside) <= height + 8)
            continue;
        const Vec2 way = way_of(side_step(side));
        shade *= edge_shade(dot(corner_point(cell, side) - ground(point), way));
    }
    return shade;
}

// What all runs have in common.
TrimFaces run_faces(const TrimPlace& place) {
    const Cell out = side_step(place.side);
    return {
        .up_open = {-out.x, -out.z},
        .edge = corner_point(place.cell, place.side + 1),
        .outward = {out,    out   }
    };
}

// Steps have worn the edge bright: just below the eye it tells the ledge from the floor before it.
constexpr float WORN_EDGE = 1.6f;

// The upper faces take the layer and the shade of the cell's floor, the front those of the riser,
// so the lip passes for part of both.
TrimFaces lip_faces(const TrimPlace& place, const EdgeTrim& trim) {
    const Level& level = place.level;
    const Cell cell = place.cell, below = cell + side_step(place.side);
    const float drawn = level_drawn_floor(level, below);
    TrimFaces faces = run_faces(place);
    faces.up_layer = place.layers.floor + level_wall_style(level, cell);
    faces.tone = WORN_EDGE;
    faces.side_layer = riser_layer(place.layers, level.style[world_index(level, cell)]);
    // The span over which texture_v lays out its bands. It goes down at least to the drawn floor
    // below.
    faces.wall = {std::min(drawn, std::max(world_floor_at(level, below), trim.base - 160)),
                  trim.base};
    // Grooves in the uppermost 6.5 units, scaled by the width, get no way to the light and so
    // stand out dark.
    if (trim.material == TrimMaterial::rock || trim.material == TrimMaterial::stone)
        faces.notches_above = trim.base - 6.5f * trim.width;
    // The function is kept in the faces and runs after this one has returned, so numbers are
    // copied. The level is held by reference and has to outlive the run.
    faces.shade = [&level, cell, drawn, base = trim.base](Vec3 point, bool up, float) {
        return up ? floor_shade(level, cell, base, point) : edge_shade(point.y - drawn);
    };
    return faces;
}

TrimFaces roof_faces(const TrimPlace& place, const EdgeTrim& trim) {
    const Level& level = place.level;
    const size_t index = world_index(level, place.cell);
    const int style = level.style[index] % 9;
    // An open cell has no rock on its roof, whatever its style.
    const bool rock = style_is_rock(style) && !world_cell_is_open(level, place.cell);
    const bool second_wall = level.kind[index] == CellKind::wall_2;
    const float below = level_roof_top(level, place.cell + side_step(place.side));
    TrimFaces faces = run_faces(place);
    faces.up_layer = (rock ? place.layers.wall : place.layers.floor) + style;
    faces.side_layer = second_wall ? place.layers.special + 1 : place.layers.wall + style;
    faces.wall = {below, trim.base};
    // Roofs are lit in full from above; only their fronts darken towards what lies below.
    faces.shade = [below](Vec3 point, bool up, float) {
        return up ? 1 : edge_shade(point.y - below);
    };
    return faces;
}

TrimRun lip_run(const TrimPlace& place, TrimFamily family, const EdgeTrim& trim) {
    // Narrow torn trim borrows the steel treads. The frame is still built from the trim itself, so
    // its ends vary as torn ones do.
    const bool torn_tread = trim.narrow && trim.material == TrimMaterial::torn;
    const uint32_t hash =
        height_hash(grid_hash(place_hash(place.cell), uint32_t(place.side)), trim.base);
    return {.trim = trim,
            .frame = lip_frame(place, family, trim),
            .faces = family == TrimFamily::lips ? lip_faces(place, trim) : roof_faces(place, trim),
            .kind = trim.narrow ? TrimKind::tread : TrimKind::lip,
            .material = torn_tread ? TrimMaterial::steel : trim.material,
            .hash = grid_hash_finish(hash)};
}

// --- Feet of walls ---

// Up to where the wall over a foot goes.
float foot_wall_top(const TrimPlace& place) {
    const Cell room = place.cell + side_step(place.side);
    return world_cell_is_under_sky(place.level, room)
               ? world_cell_ceiling_top(place.level, place.cell)
               : world_ceiling_at(place.level, room);
}

bool is_second_wall(const Level& level, Cell cell) {
    return world_has_cell(level, cell) && level.kind[world_index(level, cell)] == CellKind::wall_2;
}

TrimFrame foot_frame(const TrimPlace& place, const EdgeTrim& trim) {
    TrimFrame frame{.cell = place.cell, .side = place.side, .base = trim.base};
    // Rock feet vary in size from 0.75 to 1.25. The draw belongs to the corner, so feet that meet
    // there are equally large.
    if (trim.material == TrimMaterial::rock) {
        for (const size_t end : {0, 1}) {
            const Cell corner = corner_of(place.cell, place.side + end);
            const uint32_t hash = height_hash(place_hash(corner), trim.base);
            frame.ends[end].width = 0.75f + 0.5f * chance(hash, 7);
        }
    }
    const Cell room = place.cell + side_step(place.side);
    const bool rock = style_is_rock(level_wall_style_towards(place.level, place.cell, room));
    // Follows the displaced rock only where the wall behind is solid; risers of open cells and
    // second walls stay flat, and their feet with them.
    if (rock && !world_cell_is_open(place.level, place.cell) &&
        !is_second_wall(place.level, place.cell)) {
        frame.rough = &place.level;
    }
    return frame;
}

TrimFaces foot_faces(const TrimPlace& place, const EdgeTrim& trim) {
    const Level& level = place.level;
    const Cell cell = place.cell, room = cell + side_step(place.side);
    const WallLayers& layers = place.layers;
    const bool riser = world_cell_is_open(level, cell);
    TrimFaces faces = run_faces(place);
    // The reverse of lips: a foot reaches out into the room, so light comes from there and its
    // upper faces show the room's floor.
    faces.up_open = side_step(place.side);
    faces.up_layer = layers.floor + level_wall_style(level, room);
    faces.side_layer = riser ? riser_layer(layers, level.style[world_index(level, cell)])
                       : is_second_wall(level, cell)
                           ? layers.special + 1
                           : layers.wall + level_wall_style_towards(level, cell, room);
    // Runs over the full height of the wall or riser behind, so that the bands of the texture
    // match at the foot.
    faces.wall = {trim.base, riser ? world_floor_at(level, cell) : foot_wall_top(place)};
    faces.shade = [base = trim.base](Vec3 point, bool, float out) {
        // Height and distance out add up, so the shade eases off both ways. The 3 keeps the
        // innermost line at about 0.56 instead of 0.38.
        return edge_shade(std::max(point.y - base, 0.0f) + std::max(out, 0.0f) + 3);
    };
    return faces;
}

TrimRun foot_run(const TrimPlace& place, const EdgeTrim& trim) {
    const uint32_t hash =
        height_hash(grid_hash(place_hash(place.cell), uint32_t(place.side)), trim.base);
    return {.trim = trim,
            .frame = foot_frame(place, trim),
            .faces = foot_faces(place, trim),
            .kind = TrimKind::foot,
            .material = trim.material,
            .hash = grid_hash_finish(grid_hash(hash, 5))};
}

// --- Rims of pits ---

void rim_push(const TrimPlace& place, const EdgeTrim& trim, std::vector<WorldVertex>& out) {
    const Cell pit = place.cell + side_step(place.side);
    const uint32_t hash =
        grid_hash_finish(grid_hash(grid_hash(place_hash(place.cell), uint32_t(place.side)), 11));
    TrimFaces faces = run_faces(place);
    faces.up_open = {};
    faces.up_layer = faces.side_layer =
        riser_layer(place.layers, level_wall_style(place.level, pit));
    // A span of 72 fits into one band, so where the texture is laid out in bands v is 72 at the
    // edge and grows downwards.
    faces.wall = {trim.base, trim.base + 72};
    faces.shade = [](Vec3, bool, float) { return 1.0f; };
    const TrimFrame frame{.cell = place.cell, .side = place.side, .base = trim.base};
    const bool mirrored = bit_of(hash, 8);
    const auto bend = [&](Vec3 p) {
        // Turned end for end within the same 64 units; trim_piece_push restores the winding.
        const float along = mirrored ? CELL_SIZE - p.x : p.x;
        return frame_point(frame, along, along, p.y, p.z);
    };
    trim_piece_push(place.layers, faces,
                    trims_pick(TrimKind::under, trim.material, TrimShape::strip, 64, hash),
                    mirrored, bend, out);
}

}  // namespace

// An edge without trim adds nothing, and rims are done after their one strip. For the others the
// side itself comes first, then the corner at its end.
void trim_place_family(const TrimPlace& place, TrimFamily family, std::vector<WorldVertex>& out) {
    const EdgeTable& table = table_of(place.edges, family);
    const EdgeTrim trim = edge_trim_at(place.edges, table, place.cell, place.side);
    if (!trim.present) return;
    if (family == TrimFamily::rims) return rim_push(place, trim, out);
    const bool foot = family == TrimFamily::feet;
    const TrimRun run = foot ? foot_run(place, trim) : lip_run(place, family, trim);
    run_push(place, run, out);

    // Of the two runs that meet at a corner, the one that ends there lays the corner.
    const bool outer = trim.ends[1] == EdgeEnd::outer;
    // Only the end is looked at, never the start, so a corner shared by two runs is laid once.
    if (!outer && trim.ends[1] != EdgeEnd::inner) return;
    TrimPlace next = place;
    // Around an outer corner the edge goes on along the next side of the same cell. At an inner
    // one it goes on at the cell diagonally ahead, on the side before this one.
    next.side = place.side + (outer ? 1 : 3);
    if (!outer) next.cell = place.cell + side_step(place.side + 1) + side_step(place.side);
    const EdgeTrim after = edge_trim_at(place.edges, table, next.cell, next.side);
    // Built by the same rules as when that side is laid itself, so the corner's second arm fits
    // the strip that follows it.
    corner_push(place, run, foot ? foot_frame(next, after) : lip_frame(next, family, after), outer,
                out);
}
