/*
 * Decides which cells are worth drawing. Each cell gets a box round its vertices once, and a view
 * then tests the boxes against the four side planes of its matrix; distance is not tested. Cells
 * that pass are merged into runs, which works because they are visited in the order in which their
 * vertices lie.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "scene/scene.h"

namespace {

constexpr uint32_t JOINED_GAP = 3000;  // vertices drawn for nothing cost less than a further draw

// The four sides of what the matrix shows; a point is inside where all give 0 or more.
std::array<Vec4, 4> side_planes(const Mat4& m) {
    // The matrix is kept by columns, so its rows are gathered first. A point is on screen while x
    // and y lie between -w and w, which gives the planes w + x, w - x, w + y and w - y. They are
    // not scaled to length 1.
    const auto& [a, b, c, d] = m.columns;
    const Vec4 x{a.x, b.x, c.x, d.x}, y{a.y, b.y, c.y, d.y}, w{a.w, b.w, c.w, d.w};
    const auto plane = [w](Vec4 row, float sign) {
        return Vec4{w.x + sign * row.x, w.y + sign * row.y, w.z + sign * row.z, w.w + sign * row.w};
    };
    return {plane(x, 1), plane(x, -1), plane(y, 1), plane(y, -1)};
}

bool box_is_outside(const CellBox& box, Vec4 plane) {
    // Takes the corner that lies furthest along the plane's normal. If even that one is behind,
    // the whole box is.
    const float x = plane.x > 0 ? box.high.x : box.low.x;
    const float y = plane.y > 0 ? box.high.y : box.low.y;
    const float z = plane.z > 0 ? box.high.z : box.low.z;
    return plane.x * x + plane.y * y + plane.z * z + plane.w < 0;
}

// How far a range lies from 0.
float distance_of(float low, float high) {
    return low <= 0 && high >= 0 ? 0 : std::min(std::abs(low), std::abs(high));
}

}  // namespace

std::vector<CellBox> scene_cell_boxes(std::span<const WorldVertex> vertices,
                                      std::span<const CellMeshRange> cells) {
    std::vector<CellBox> out;
    // The last entry only closes the list, so there is one box fewer than entries.
    for (size_t cell = 0; cell + 1 < cells.size(); ++cell) {
        CellBox box;
        for (uint32_t i = cells[cell].first; i < cells[cell + 1].first; ++i) {
            const Vec3 p = vertices[i].p;
            box.low = {std::min(box.low.x, p.x), std::min(box.low.y, p.y),
                       std::min(box.low.z, p.z)};
            box.high = {std::max(box.high.x, p.x), std::max(box.high.y, p.y),
                        std::max(box.high.z, p.z)};
        }
        out.push_back(box);
    }
    return out;
}

bool scene_lamp_face_sees_cell(Vec3 lamp, size_t face, const CellBox& box) {
    if (box.low.y > box.high.y) return false;
    const Vec3 near = box.low - lamp, far = box.high - lamp;
    const std::array<float, 3> low{near.x, near.y, near.z}, high{far.x, far.y, far.z};
    // Face 2 gives axis 1, with b and c as 2 and 0. Even faces look to growing values, odd ones to
    // falling.
    const size_t axis = face / 2, b = (axis + 1) % 3, c = (axis + 2) % 3;
    // The furthest that the box reaches in the face's direction. A factor of 1 would fit a window
    // of exactly 90 degrees; this one is a little wider.
    const float depth = 1.07f * (face % 2 == 0 ? high[axis] : -low[axis]);
    return depth > 0 && distance_of(low[b], high[b]) <= depth &&
           distance_of(low[c], high[c]) <= depth;
}

void draw_run_push(std::vector<DrawRun>& runs, std::span<const CellMeshRange> cells, size_t cell) {
    const DrawRun run{cells[cell].first, cells[cell + 1].first};
    // A gap of 2999 is drawn along, one of 3000 starts a new run. A cell that lies before the last
    // run never joins it, so push them in rising order.
    const bool joins =
        !runs.empty() && run.first >= runs.back().end && run.first - runs.back().end < JOINED_GAP;
    if (joins) {
        runs.back().end = run.end;
    } else {
        runs.push_back(run);
    }
}

std::vector<DrawRun> scene_cull_cell_ranges(const Mat4& view_proj,
                                            std::span<const CellMeshRange> cells,
                                            std::span<const CellBox> boxes,
                                            std::span<const uint8_t> in_sight) {
    const std::array<Vec4, 4> planes = side_planes(view_proj);
    std::vector<DrawRun> runs;
    for (size_t cell = 0; cell < boxes.size(); ++cell) {
        const CellBox& box = boxes[cell];
        if (box.low.y > box.high.y) continue;
        if (!in_sight.empty() && !in_sight[cell]) continue;
        const auto outside = [&box](Vec4 plane) { return box_is_outside(box, plane); };
        if (std::ranges::none_of(planes, outside)) draw_run_push(runs, cells, cell);
    }
    return runs;
}

bool scene_ball_is_outside(const Mat4& view_proj, Vec3 centre, float radius) {
    return std::ranges::any_of(side_planes(view_proj), [centre, radius](Vec4 plane) {
        const Vec3 normal{plane.x, plane.y, plane.z};
        // The plane has no unit normal, so the radius is scaled by its length instead.
        return dot(normal, centre) + plane.w < -radius * length(normal);
    });
}
