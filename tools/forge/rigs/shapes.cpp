/*
 * Turns short descriptions of shapes into vertices and faces of a rig. Box and lamp lay their
 * faces one by one between body_begin and body_end; beam, drum, hose, stalk and ring only work out
 * a row of cross-sections and leave the skin over them to loft. Faces must wind so that the cross
 * product of their first edges points outward, so several steps test this and turn a face round.
 * New bodies join the part that is current in the rig, and the lamp also looks at the bodies which
 * that part already has.
 */
#include <algorithm>
#include <array>

#include "bodies.h"
#include "parts.h"

namespace {

constexpr float DEGREE = 0.0174533f;

// Corners of a block by number: bit 0 ahead, bit 1 up, bit 2 right. Its sides name theirs in turn.
constexpr int SIDES[6][4] = {
    {0, 4, 6, 2},
    {1, 3, 7, 5},
    {0, 1, 5, 4},
    {2, 6, 7, 3},
    {0, 2, 3, 1},
    {4, 5, 7, 6},
};
using Corners = std::array<Vec, 8>;

// From the block's own range onto the one at its end, where one is given.
float moved(float v, Span from, Span to) {
    // Keeps the share of the way along: 3 in 0 to 4, sent onto 10 to 12, gives 11.5. A range that
    // is to be moved must have some width, since it is the divisor.
    return to.set() ? to.a + (v - from.a) / (from.b - from.a) * (to.b - to.a) : v;
}

// Top, front and outer side are applied in this order, each to what the one before left. With y
// from 0 to 10, a front of 2 to 8 and an outer side of 0 to 5, corner 7 goes from 10 to 8 and then
// to 4.
Corners box_corners(const Box& box) {
    Corners corners;
    for (int i = 0; i < 8; ++i) {
        Vec p{i & 1 ? box.x.b : box.x.a, i & 2 ? box.y.b : box.y.a, i & 4 ? box.z.b : box.z.a};
        if (i & 2) {
            p.x = moved(p.x, box.x, box.top.x);
            p.z = moved(p.z, box.z, box.top.z);
        }
        if (i & 1) {
            p.y = moved(p.y, box.y, box.front.y);
            p.z = moved(p.z, box.z, box.front.z);
        }
        if (i & 4) {
            p.x = moved(p.x, box.x, box.out.x);
            p.y = moved(p.y, box.y, box.out.y);
        }
        corners[size_t(i)] = p;
    }
    return corners;
}

// The sides of a bevelled block are drawn in, so each corner has three places.
struct DrawnIn {
    Vec at[6][8];  // by side and corner
};

DrawnIn sides_drawn_in(const Corners& corners, float bevel) {
    // A side fills only the four corners that it has; the other places stay zero and must not be
    // read.
    DrawnIn drawn{};
    for (int side = 0; side < 6; ++side) {
        for (int k = 0; k < 4; ++k) {
            const int* const names = SIDES[side];
            const Vec p = corners[size_t(names[k])];
            const Vec next = corners[size_t(names[(k + 1) % 4])] - p;
            const Vec before = corners[size_t(names[(k + 3) % 4])] - p;
            // Moves the corner inward along both of its edges, by 0.42 of an edge at most. An edge
            // of length 1 with a bevel of 0.7 thus keeps 0.16 in the middle, and the two ends
            // never cross.
            drawn.at[side][names[k]] = p + unit(next) * std::min(bevel, length(next) * 0.42f) +
                                       unit(before) * std::min(bevel, length(before) * 0.42f);
        }
    }
    return drawn;
}

bool side_has(int side, int corner) {
    return std::ranges::count(SIDES[side], corner) > 0;
}

// Fills the gap along each edge of the block. Of the 15 pairs of sides 3 lie opposite and share no
// corner; the other 12 share two, and a strip joins their drawn-in places.
void bevel_strips(BodyMaker& maker, const Corners& corners, const DrawnIn& in, Vec middle,
                  Skin skin) {
    for (int side = 0; side < 6; ++side) {
        for (int other = side + 1; other < 6; ++other) {
            std::vector<int> shared;
            for (const int corner : SIDES[side])
                if (side_has(other, corner)) shared.push_back(corner);
            if (shared.size() != 2) continue;  // they lie opposite
            const auto [a, b] = std::pair{shared[0], shared[1]};
            std::vector<Vec> strip{in.at[side][a], in.at[side][b], in.at[other][b],
                                   in.at[other][a]};
            // From the middle of the block to the middle of the edge: the way that the strip must
            // face.
            const Vec out = mix(corners[size_t(a)], corners[size_t(b)], 0.5f) - middle;
            if (dot(cross(strip[1] - strip[0], strip[2] - strip[0]), out) < 0)
                std::ranges::reverse(strip);
            body_face(maker, strip, skin, true);
        }
    }
}

// Closes the hole at each corner with a triangle, one point from each of the three sides that meet
// there.
void bevel_corners(BodyMaker& maker, const Corners& corners, const DrawnIn& in, Vec middle,
                   Skin skin) {
    for (int corner = 0; corner < 8; ++corner) {
        std::vector<Vec> cap;
        for (int side = 0; side < 6; ++side)
            if (side_has(side, corner)) cap.push_back(in.at[side][corner]);
        const Vec out = corners[size_t(corner)] - middle;
        if (dot(cross(cap[1] - cap[0], cap[2] - cap[0]), out) < 0) std::swap(cap[1], cap[2]);
        body_face(maker, cap, skin, true);
    }
}

// Corners of a beam's cross-section, as shares of its half width and half depth.
Loop beam_loop(Vec middle, const Axes& axes, const Station& station, float cut) {
    const float w = station.across / 2;
    // A station without a depth is as deep as it is across.
    const float h = (station.deep > 0 ? station.deep : station.across) / 2;
    // The cut is a share of the smaller half: 0.5 on a section of 12.4 by 17 takes 3.1 off each
    // corner.
    const float k = cut * std::min(w, h);
    std::vector<Spot> spots{
        {w,  h },
        {-w, h },
        {-w, -h},
        {w,  -h}
    };
    // Eight points in place of four, in the same turn. The cut is one value for the whole beam, so
    // stations of real width agree in their number of points.
    if (k > 0)
        spots = {
            {w,     h - k},
            {w - k, h    },
            {k - w, h    },
            {-w,    h - k},
            {-w,    k - h},
            {k - w, -h   },
            {w - k, -h   },
            {w,     k - h}
        };
    Loop loop;
    for (const Spot s : spots) loop.push_back(middle + axes.across * s.x + axes.deep * s.y);
    return loop;
}

Loop circle(Vec middle, const Axes& axes, float radius, int sides, float start = 0) {
    Loop loop;
    for (int i = 0; i < sides; ++i) {
        // The start is counted in steps between points. Drums pass 0.5, so with four sides the
        // first point is at 45 degrees and the flats lie square to the axes. The radius reaches to
        // the points, not to the flats.
        const float angle = (float(i) + start) * TAU / float(sides);
        loop.push_back(middle + axes.across * (cosine(angle) * radius) +
                       axes.deep * (sine(angle) * radius));
    }
    return loop;
}

// Two pieces between neighbouring points (one, if there are only two), on a Catmull-Rom curve.
std::vector<Vec> smooth_path(const std::vector<Vec>& along) {
    // Three given points become five. The curve goes through each given point, because at t 0 the
    // formula gives b itself.
    const size_t count = along.size();
    const int pieces = count == 2 ? 1 : 2;
    std::vector<Vec> path;
    for (size_t i = 0; i + 1 < count; ++i) {
        // At both ends the missing neighbour is replaced by the end point.
        const Vec a = along[i ? i - 1 : 0], b = along[i], c = along[i + 1];
        const Vec d = along[std::min(i + 2, count - 1)];
        for (int k = 0; k < pieces; ++k) {
            const float t = float(k) / float(pieces);
            path.push_back((b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) +
                            (b * 3 - a - c * 3 + d) * (t * t * t)) *
                           0.5f);
        }
    }
    // Each piece adds only its beginning, so the very last point is still to come.
    path.push_back(along.back());
    return path;
}

// Circles across a path, not twisted against each other. The last radius serves all further points.
std::vector<Loop> loops_along(const std::vector<Vec>& path, const std::vector<float>& radii,
                              int sides) {
    std::vector<Loop> loops;
    // Needs two points at least, and neighbours that do not coincide, since a direction is taken
    // from their difference.
    Axes axes = axes_of(path[1] - path[0]);
    for (size_t i = 0; i < path.size(); ++i) {
        const Vec line = unit(path[std::min(i + 1, path.size() - 1)] - path[i ? i - 1 : 0]);
        // Carries the axes over from the circle before and removes only what now points along the
        // path. Fresh axes for each circle could jump round and wring the skin.
        axes.across = unit(axes.across - line * dot(axes.across, line));
        axes.deep = cross(axes.across, line);
        loops.push_back(circle(path[i], axes, radii[std::min(i, radii.size() - 1)], sides));
    }
    return loops;
}

// The hose passes evenly from its own part to the one at its far end.
void hose_bind(Rig& rig, size_t first_vertex, const std::vector<Loop>& loops, int into) {
    for (size_t i = first_vertex; i < rig.vertices.size(); ++i) {
        Vertex& vertex = rig.vertices[i];
        for (size_t k = 0; k < loops.size(); ++k) {
            // Finds the circle of a vertex by its place, as the vertices were made by loft. If it
            // fits more than one circle, the last counts.
            auto here = [&](Vec p) { return length(p - vertex.place) < 0.011f; };
            if (!std::ranges::any_of(loops[k], here)) continue;
            vertex.into = into;
            // Grows evenly along the hose: with five circles 0, 0.25, 0.5, 0.75 and 1.
            vertex.share = float(k) / float(loops.size() - 1);
        }
    }
}

// A pane with its own right, up and ahead.
struct Pane {
    Vec middle{};
    Vec right{};
    Vec up{};
    Vec out{};
};

// Takes half the width and half the height, as they are measured from the middle. A negative ahead
// lies behind the pane.
Loop pane_corners(const Pane& pane, float wide, float high, float ahead) {
    const Vec right = pane.right * wide, up = pane.up * high, out = pane.out * ahead;
    return {pane.middle + right + up + out, pane.middle - right + up + out,
            pane.middle - right - up + out, pane.middle + right - up + out};
}

// Comes forward in small steps until no body of its part covers it.
void pane_surface(const Rig& rig, Pane& pane, float wide, float high) {
    std::vector<Solid> solids;
    // Only the current part counts; a body of another part may still cover the pane.
    for (const Body& body : rig.bodies)
        if (body.part == rig.now) solids.push_back(solid_of(rig, body));
    auto covered = [&](Vec p) {
        return std::ranges::any_of(solids, [&](const Solid& s) { return solid_holds(s, p); });
    };
    float ahead = 0;
    // Tests the four corners, not the area between them, and gives up after about 8 units even if
    // one is still covered.
    while (ahead < 8 && std::ranges::any_of(pane_corners(pane, wide, high, ahead), covered))
        ahead += 0.15f;
    pane.middle += pane.out * ahead;
}

void pane_frame(BodyMaker& maker, const Pane& pane, float wide, float high, float frame) {
    // The back is the larger loop and lies 0.6 behind the pane, the edge is smaller and 0.25
    // ahead, so the four sides slope towards the viewer.
    const Loop back = pane_corners(pane, wide + frame, high + frame, -0.6f);
    const Loop edge = pane_corners(pane, wide + frame * 0.6f, high + frame * 0.6f, 0.25f);
    for (size_t i = 0; i < 4; ++i) {
        const size_t next = (i + 1) % 4;
        body_face(maker, {back[next], back[i], edge[i], edge[next]}, IRON);
    }
    body_face(maker, edge, IRON);

    // A point within the frame, between its back and its front edge. Each face is turned to look
    // away from it.
    const Vec inside = pane.middle - pane.out * 0.4f;
    // Goes over all faces of this body so far, so the lit pane must be added after the frame.
    for (size_t i = size_t(maker.body.first); i < maker.rig.faces.size(); ++i) {
        std::vector<int>& corners = maker.rig.faces[i].corners;
        auto corner = [&](size_t k) { return maker.rig.vertices[size_t(corners[k])].place; };
        Vec middle{};
        for (size_t k = 0; k < corners.size(); ++k)
            middle += corner(k) * (1 / float(corners.size()));
        const Vec normal = cross(corner(1) - corner(0), corner(2) - corner(0));
        if (dot(normal, middle - inside) < 0) std::ranges::reverse(corners);
    }
}

}  // namespace

void box(Rig& rig, const Box& box) {
    const Corners corners = box_corners(box);
    BodyMaker maker = body_begin(rig, box.both, box.glow);
    if (box.bevel <= 0) {
        // The sides list their corners so that they already face outward, also in the bevelled
        // case below; only strips and caps need the test.
        for (const auto& [a, b, c, d] : SIDES)
            body_face(maker, {corners[a], corners[b], corners[c], corners[d]}, box.skin);
        body_end(maker);
        return;
    }
    Vec middle{};
    for (const Vec corner : corners) middle += corner * 0.125f;
    // From here on the block has 26 faces: 6 sides, 12 strips and 8 caps.
    const DrawnIn in = sides_drawn_in(corners, box.bevel);
    for (int side = 0; side < 6; ++side) {
        const auto& [a, b, c, d] = SIDES[side];
        body_face(maker, {in.at[side][a], in.at[side][b], in.at[side][c], in.at[side][d]},
                  box.skin);
    }
    bevel_strips(maker, corners, in, middle, box.skin);
    bevel_corners(maker, corners, in, middle, box.skin);
    body_end(maker);
}

void beam(Rig& rig, const Beam& beam) {
    const Axes axes = axes_of(beam.to - beam.from);
    std::vector<Loop> loops;
    // The station's t is its share of the way: 0 at from, 1 at to.
    for (const Station& station : beam.shape)
        loops.push_back(beam_loop(mix(beam.from, beam.to, station.t), axes, station, beam.cut));
    loft(rig, loops, {beam.skin, beam.both, beam.glow});
}

void drum(Rig& rig, const Drum& drum) {
    const Axes axes = axes_of(drum.to - drum.from);
    std::vector<Loop> loops;
    for (const Station& station : drum.shape)
        loops.push_back(
            circle(mix(drum.from, drum.to, station.t), axes, station.across, drum.sides, 0.5f));
    // If both are set, hollow wins over open.
    loft(rig, loops, {drum.skin, drum.both, drum.glow},
         drum.hollow ? HOLLOW
         : drum.open ? OPEN
                     : CAPPED);
}

void hose(Rig& rig, const Hose& hose) {
    const std::vector<Vec> path = smooth_path(hose.along);
    // Noted before loft adds vertices, so that hose_bind touches those of this hose alone.
    const size_t first_vertex = rig.vertices.size();
    const std::vector<Loop> loops = loops_along(path, {hose.radius}, hose.sides);
    loft(rig, loops, {hose.skin, hose.both, 0}, OPEN);
    if (!hose.into.empty()) hose_bind(rig, first_vertex, loops, part_named(rig, hose.into));
}

// Unlike a hose it is not smoothed: one circle stands at each given point, with the radius given
// there. It needs two points or more.
void stalk(Rig& rig, const Stalk& stalk) {
    std::vector<Vec> path;
    std::vector<float> radii;
    for (const auto& [at, radius] : stalk.along) {
        path.push_back(at);
        radii.push_back(radius);
    }
    loft(rig, loops_along(path, radii, stalk.sides), {stalk.skin, false, 0});
}

void ring(Rig& rig, const Ring& ring) {
    const Vec axis = unit(ring.axis);
    const Loop outward = circle({}, axes_of(axis), 1, ring.sides);
    std::vector<Loop> loops;
    // Goes one step past the end and so repeats the first section, which closes the hoop: eight
    // sides give nine loops.
    for (size_t i = 0; i <= outward.size(); ++i) {
        const Vec out = outward[i % outward.size()];
        // Wide is measured outward and deep along the axis. Radius 4.6 and wide 1 give a band from
        // 4.1 to 5.1.
        const Vec inner = ring.at + out * (ring.radius - ring.wide / 2);
        const Vec outer = ring.at + out * (ring.radius + ring.wide / 2);
        const Vec up = axis * (ring.deep / 2);
        loops.push_back({outer + up, inner + up, inner - up, outer - up});
    }
    loft(rig, loops, {ring.skin, ring.both, ring.glow}, HOOP);
}

void lamp(Rig& rig, const Lamp& lamp) {
    const float yaw = lamp.yaw * DEGREE, nod = lamp.nod * DEGREE;
    Pane pane{
        .middle = lamp.at,
        .right = {-sine(yaw),                0,         cosine(yaw)            },
        .out = {cosine(nod) * cosine(yaw), sine(nod), cosine(nod) * sine(yaw)}
    };
    // With yaw and nod at 0, right is along z and out along x, which makes up point along y. A
    // positive nod turns the lamp upward.
    pane.up = cross(pane.right, pane.out);
    const float wide = lamp.wide / 2, high = lamp.high / 2;
    // Before the lamp's own body begins, so that its frame cannot count as something that covers
    // it.
    pane_surface(rig, pane, wide, high);

    BodyMaker maker = body_begin(rig, lamp.both);
    if (lamp.frame > 0) pane_frame(maker, pane, wide, high, lamp.frame);
    // Half a unit ahead: nearer, and the rounded places of the text could meet those of the frame.
    Loop lit = pane_corners(pane, wide, high, 0.5f);
    if (dot(cross(lit[1] - lit[0], lit[2] - lit[0]), pane.out) < 0) std::ranges::reverse(lit);
    // Set after the frame is made, so only the pane glows. Faces are tested for a glow other than
    // zero, and the flag keeps a black lamp among the glowing ones.
    maker.glow = lamp.glow | GLOWS;
    body_face(maker, lit, IRON);
    body_end(maker, false);
}

// Lets the shapes be built in a plain position and then sends each new vertex through the given
// function. What was in the rig before stays where it is.
void placed(Rig& rig, const std::function<void()>& shapes, const std::function<Vec(Vec)>& place) {
    const size_t first_vertex = rig.vertices.size(), first_body = rig.bodies.size();
    shapes();
    for (size_t i = first_vertex; i < rig.vertices.size(); ++i)
        rig.vertices[i].place = place(rig.vertices[i].place);
    // The bodies were measured where they were built, so they are measured again at their new
    // places.
    for (size_t i = first_body; i < rig.bodies.size(); ++i) body_measure(rig, rig.bodies[i]);
}

// Degrees run from ahead to the right: 0 gives x, 90 gives z.
Vec around(float radius, float y, float degrees) {
    const float angle = degrees * DEGREE;
    return {radius * cosine(angle), y, radius * sine(angle)};
}

// Turns round the upright axis and keeps the height: a point at x 1 turned by 90 comes to z 1.
Vec turned(Vec p, float degrees) {
    const Vec ahead = around(1, 0, degrees);
    return {p.x * ahead.x - p.z * ahead.z, p.y, p.x * ahead.z + p.z * ahead.x};
}
