/*
 * Builds a plate by carrying a flat outline through a thickness, with optional bevelled rims. slab
 * picks the outline, makes it run counterclockwise, has convex_cuts split it into convex pieces
 * for the caps, and lofts through two to four loops. The pieces hold corner numbers instead of
 * places, so one set of cuts serves both the outline and its drawn-in copy, which must keep the
 * same corners in the same order. The turn tests and the direction of the bevel rely on the
 * counterclockwise order.
 */
#include <algorithm>

#include "bodies.h"
#include "parts.h"

namespace {

using Outline = std::vector<Spot>;
using Cut = std::vector<int>;  // corners of an outline

// The sign tells the direction: the unit square (0,0), (1,0), (1,1), (0,1) sums to 2 and gives 1,
// and the same corners reversed give -1.
float outline_area(const Outline& outline) {
    float area = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Spot p = outline[i], q = outline[(i + 1) % outline.size()];
        area += p.x * q.y - q.x * p.y;
    }
    return area / 2;
}

// Above 0 when one turns left on the way from a through b to c.
float turn_at(const Outline& outline, int a, int b, int c) {
    const Spot p = outline[size_t(a)], q = outline[size_t(b)], r = outline[size_t(c)];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
}

bool cut_is_convex(const Outline& outline, const Cut& cut) {
    const size_t count = cut.size();
    for (size_t i = 0; i < count; ++i) {
        const int a = cut[i], b = cut[(i + 1) % count], c = cut[(i + 2) % count];
        // The small tolerance lets corners on a straight edge pass, so such an outline isn't cut
        // up needlessly.
        if (turn_at(outline, a, b, c) <= -1e-4f) return false;
    }
    return true;
}

// An ear is a corner whose triangle holds no other one.
bool corner_is_ear(const Outline& outline, const Cut& left, int a, int b, int c) {
    // Corners that turn right or lie almost straight are refused, as their triangle would be
    // outside the outline or have no area.
    if (turn_at(outline, a, b, c) <= 1e-5f) return false;
    return std::ranges::none_of(left, [&](int k) {
        if (k == a || k == b || k == c) return false;
        // A corner exactly on the triangle's border counts as inside and spoils the ear.
        return turn_at(outline, a, b, k) >= 0 && turn_at(outline, b, c, k) >= 0 &&
               turn_at(outline, c, a, k) >= 0;
    });
}

// Clips one corner per round, so an outline of 6 corners ends as 4 triangles. It needs at least 3
// corners.
std::vector<Cut> ears_of(const Outline& outline, Cut left) {
    std::vector<Cut> ears;
    while (left.size() > 3) {
        const size_t count = left.size();
        auto triangle = [&](size_t i) {
            return Cut{left[(i + count - 1) % count], left[i], left[(i + 1) % count]};
        };
        // If no corner passes the test, corner 0 is clipped anyway; left must shrink each round
        // for the loop to end.
        size_t best = 0;
        for (size_t i = 0; i < count; ++i) {
            const Cut ear = triangle(i);
            if (!corner_is_ear(outline, left, ear[0], ear[1], ear[2])) continue;
            best = i;
            break;
        }
        ears.push_back(triangle(best));
        left.erase(left.begin() + long(best));
    }
    ears.push_back(left);
    return ears;
}

// Both pieces as one, when they share an edge and make a convex piece; else nothing.
Cut cuts_joined(const Outline& outline, const Cut& a, const Cut& b) {
    for (size_t k = 0; k < a.size(); ++k) {
        for (size_t l = 0; l < b.size(); ++l) {
            // Both pieces run counterclockwise, so a shared edge is walked in opposite directions:
            // from k to k + 1 in a, and from l to l + 1 in b.
            if (a[k] != b[(l + 1) % b.size()] || a[(k + 1) % a.size()] != b[l]) continue;
            Cut joined;
            // Starts behind the shared edge, takes all of a, then adds b without the two shared
            // corners. {0, 1, 2} and {0, 2, 3} share the edge 2 to 0 and give {0, 1, 2, 3}.
            for (size_t m = 0; m < a.size(); ++m) joined.push_back(a[(k + 1 + m) % a.size()]);
            for (size_t m = 2; m < b.size(); ++m) joined.push_back(b[(l + m) % b.size()]);
            if (cut_is_convex(outline, joined)) return joined;
        }
    }
    return {};
}

// Stops after one join because the list has changed; the caller repeats until nothing joins. Each
// join removes a piece, so that ends.
bool join_two(const Outline& outline, std::vector<Cut>& cuts) {
    for (size_t i = 0; i < cuts.size(); ++i) {
        for (size_t j = i + 1; j < cuts.size(); ++j) {
            const Cut joined = cuts_joined(outline, cuts[i], cuts[j]);
            if (joined.empty()) continue;
            cuts[i] = joined;
            cuts.erase(cuts.begin() + long(j));
            return true;
        }
    }
    return false;
}

std::vector<Cut> convex_cuts(const Outline& outline) {
    Cut whole;
    for (size_t i = 0; i < outline.size(); ++i) whole.push_back(int(i));
    if (cut_is_convex(outline, whole)) return {whole};
    std::vector<Cut> cuts = ears_of(outline, whole);
    while (join_two(outline, cuts)) {
    }
    return cuts;
}

// The same outline with its edges moved in; sharp corners are held back.
Outline drawn_in(const Outline& outline, float by) {
    const size_t count = outline.size();
    Outline inner;
    for (size_t i = 0; i < count; ++i) {
        const Spot a = outline[(i + count - 1) % count], b = outline[i];
        const Spot c = outline[(i + 1) % count];
        const Vec before = unit({b.x - a.x, b.y - a.y, 0}), after = unit({c.x - b.x, c.y - b.y, 0});
        const Vec inward{-before.y - after.y, before.x + after.x, 0};
        // The divisor is 1 plus the cosine of the turn, which moves both edges in by exactly the
        // wanted distance: 2 on a straight run, 1 at a right angle. The floor of 0.35 keeps the
        // corner of a narrow spike from shooting far inwards.
        const float k = by / std::max(0.35f, dot(inward, inward) / 2);
        inner.push_back({b.x + inward.x * k, b.y + inward.y * k});
    }
    return inner;
}

}  // namespace

void slab(Rig& rig, const Slab& slab) {
    Outline outline = !slab.side.empty() ? slab.side : !slab.face.empty() ? slab.face : slab.plan;
    if (outline.size() < 3) recipe_fault(rig, "a slab needs an outline");
    if (outline_area(outline) < 0) std::ranges::reverse(outline);

    // Side outlines are extruded along z, face outlines along x with their first coordinate on z,
    // and plans along y.
    auto loop = [&](const Outline& flat, float t) {
        Loop corners;
        for (const Spot p : flat)
            corners.push_back(!slab.side.empty()   ? Vec{p.x, p.y, t}
                              : !slab.face.empty() ? Vec{t, p.y, p.x}
                                                   : Vec{p.x, t, p.y});
        return corners;
    };
    const auto [near, far] = slab.across;
    const Cover cover{slab.skin, slab.both, slab.glow};
    const std::vector<Cut> cuts = convex_cuts(outline);
    if (slab.bevel <= 0) {
        loft(rig, {loop(outline, near), loop(outline, far)}, cover, CAPPED, {}, cuts);
        return;
    }

    const Outline inner = drawn_in(outline, slab.bevel);
    // The slope sets how deep a rim reaches, the bevel how far it draws in. Half the thickness is
    // the limit, so that two rims can't cross: a bevel of 0.3 on a plate 0.2 thick goes 0.1 deep.
    const float deep = std::min(slab.slope > 0 ? slab.slope : slab.bevel, (far - near) * 0.5f);
    const bool rim = slab.bevel < 1.6f;  // larger ones get a texture of their own
    const bool both_rims = !slab.side.empty() && near < 0 && far > 0;
    if (!both_rims) {
        // A plate has its rim on the side away from the middle, or above.
        if (slab.plan.empty() && far <= 0)
            loft(rig, {loop(inner, near), loop(outline, near + deep), loop(outline, far)}, cover,
                 CAPPED, {rim, false}, cuts);
        else
            loft(rig, {loop(outline, near), loop(outline, far - deep), loop(inner, far)}, cover,
                 CAPPED, {false, rim}, cuts);
    } else if (deep * 2 >= far - near - 0.01f) {
        // The rims meet in the middle, so one shared loop replaces two that would enclose a strip
        // of almost no width.
        loft(rig, {loop(inner, near), loop(outline, (near + far) / 2), loop(inner, far)}, cover,
             CAPPED, {rim, rim}, cuts);
    } else {
        // The rim flags go by strip, not by loop: four loops have three strips between them, and
        // the middle one is the plain wall.
        loft(rig,
             {loop(inner, near), loop(outline, near + deep), loop(outline, far - deep),
              loop(inner, far)},
             cover, CAPPED, {rim, false, rim}, cuts);
    }
}
