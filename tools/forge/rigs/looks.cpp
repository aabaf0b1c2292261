/*
 * Gathers what painting needs to know of the faces of all rigs that share a texture. The passes
 * build on each other: buried faces are hidden first, those left get axes, shade and outline, and
 * only then is each compared with earlier ones whose texels it could use. The looks point into the
 * rigs and shaders, so both must outlive them and the rigs' faces and bodies must stay where they
 * are.
 */
#include "looks.h"

#include <algorithm>

#include "parts.h"

namespace {

// Adds up the triangles of a fan from the first corner, so three corners in a line or a slightly
// bent face do no harm. The order of the corners decides which way it looks.
Vec face_normal(const FaceLook& look) {
    Vec area{};
    for (size_t i = 2; i < look.face->corners.size(); ++i)
        area += cross(corner_of(look, i - 1) - corner_of(look, 0),
                      corner_of(look, i) - corner_of(look, 0));
    return unit(area);
}

Vec face_middle(const FaceLook& look) {
    const size_t count = look.face->corners.size();
    Vec middle{};
    for (size_t k = 0; k < count; ++k) middle += corner_of(look, k) * (1.0f / float(count));
    return middle;
}

// `down` runs down walls and back on level faces. On slim faces one axis follows the longest edge,
// so that texels run along a limb and not across it in stairs.
void face_axes(FaceLook& look) {
    const Vec normal = look.normal;
    // On nearly level faces straight down would leave almost nothing in the plane, so back takes
    // its place.
    const Vec fall = std::abs(normal.y) < 0.8f ? Vec{0, -1, 0} : Vec{-1, 0, 0};
    look.down = unit(fall - normal * dot(fall, normal));
    look.across = cross(normal, look.down);

    const size_t count = look.face->corners.size();
    Vec longest{};
    for (size_t k = 0; k < count; ++k) {
        const Vec edge = corner_of(look, (k + 1) % count) - corner_of(look, k);
        if (length(edge) > length(longest)) longest = edge;
    }
    const Vec along = unit(longest), aside = cross(normal, along);
    float least = 1e9f, most = -1e9f;
    for (size_t k = 0; k < count; ++k) {
        least = std::min(least, dot(corner_of(look, k), aside));
        most = std::max(most, dot(corner_of(look, k), aside));
    }
    // Only slim faces go on: 10 by 4 does, as 10 is more than 6, while 10 by 8 keeps its axes.
    if (length(longest) <= 1.5f * (most - least)) return;

    const float down = dot(along, look.down), across = dot(along, look.across);
    // The long edge replaces the axis it is closer to, with its sign turned to match. The other
    // axis is rebuilt by a cross product whose order keeps the handedness, or the texels would be
    // mirrored.
    if (std::abs(down) > std::abs(across)) {
        look.down = down < 0 ? along * -1 : along;
        look.across = cross(normal, look.down);
    } else {
        look.across = across < 0 ? along * -1 : along;
        look.down = cross(look.across, normal);
    }
}

// Inside with its middle and all its corners?
bool face_is_buried(const FaceLook& look, const Solid& solid) {
    // Tested a little in front of the face, so that one flush with the other body's surface and
    // looking the same way stays visible.
    const Vec ahead = look.normal * 0.06f;
    if (!solid_holds(solid, look.middle + ahead)) return false;
    for (size_t k = 0; k < look.face->corners.size(); ++k) {
        // Drawn in by 4 percent, so that a corner right on the other body's surface does not
        // decide.
        const Vec near_corner = mix(corner_of(look, k), look.middle, 0.04f);
        if (!solid_holds(solid, near_corner + ahead)) return false;
    }
    return true;
}

void face_hide_if_buried(const FaceLook& look) {
    for (const Body& body : look.rig->bodies) {
        // Other parts can move away and bare the face, so only bodies of the same part hide it.
        if (&body == look.body || body.part != look.body->part) continue;
        // The casters are found by body number and must stand in the order of the rig's bodies.
        const size_t number = size_t(&body - look.rig->bodies.data());
        if (face_is_buried(look, look.shaders->casters[number].solid)) look.face->hidden = true;
    }
}

void face_look_round(FaceLook& look) {
    face_axes(look);
    look.shade = shade_at(*look.shaders, look.middle, look.normal);
    for (size_t k = 0; k < look.face->corners.size(); ++k) {
        const Vec corner = corner_of(look, k);
        const Vec off = corner - look.middle;
        look.outline.push_back({dot(off, look.across), dot(off, look.down)});
        // The outline needs every corner, so the loop goes on. For covered, a middle darker than
        // COVERED and one corner at 0.5 or more are enough.
        if (look.shade <= COVERED || look.covered) continue;
        const Vec near_corner = mix(corner, look.middle, 0.15f);
        look.covered = shade_at(*look.shaders, near_corner, look.normal) >= 0.5f;
    }
}

bool face_is_lettered(const FaceLook& look) {
    return std::ranges::any_of(look.rig->stencils, [&](const Stencil& stencil) {
        return stencil.part == look.body->part &&
               length(look.middle - stencil.at) < 16 * stencil.size;
    });
}

// Which corner of the other outline lies where each of mine does; `side` -1 asks its mirror
// picture.
std::vector<size_t> corners_matched(const std::vector<Spot>& mine, const std::vector<Spot>& other,
                                    float side) {
    std::vector<size_t> match;
    for (const Spot p : mine) {
        // The tolerance grows with distance from the middle: 0.12 there, 0.32 at 10 units.
        const float room = 0.12f + 0.02f * std::hypot(p.x, p.y);
        auto answers = [&](Spot q) { return std::hypot(p.x * side - q.x, p.y - q.y) < room; };
        const auto found = std::ranges::find_if(other, answers);
        // A corner without an answer is left out; the caller sees by the shorter list that the
        // outlines differ.
        if (found != other.end()) match.push_back(size_t(found - other.begin()));
    }
    return match;
}

// Compares corners by their number, so both faces need equally many; face_find_like checks that
// beforehand.
bool painted_alike(const FaceLook& a, const FaceLook& b) {
    for (size_t k = 0; k < a.face->corners.size(); ++k) {
        const Vec at_a = mix(corner_of(a, k), a.middle, 0.1f);
        const Vec at_b = mix(corner_of(b, k), b.middle, 0.1f);
        if (skin_at(a, at_a) != skin_at(b, at_b)) return false;
    }
    return true;
}

// Sides of drums, legs and toes: faces of the same form, also mirrored, share their texels.
void face_find_like(std::span<const FaceLook> earlier, FaceLook& look) {
    for (size_t i = 0; i < earlier.size(); ++i) {
        const FaceLook& other = earlier[i];
        // A face that borrows is no source itself, so `like` leads straight to the face that owns
        // the texels.
        if (!wears_skin(other) || other.face->rim || other.like >= 0) continue;
        if (other.face->skin != look.face->skin) continue;
        if (other.outline.size() != look.outline.size()) continue;
        // Texels carry their shading with them, so faces that differ much in tilt or shade do not
        // share.
        if (std::abs(look.normal.y - other.normal.y) > 0.3f) continue;
        if (std::abs(look.shade - other.shade) > 0.22f) continue;
        if (!painted_alike(look, other)) continue;
        for (const float side : {1.0f, -1.0f}) {
            look.match = corners_matched(look.outline, other.outline, side);
            if (look.match.size() != look.outline.size()) continue;
            look.like = int(i);
            return;
        }
    }
    // The last failed try may have left some corners in it.
    look.match.clear();
}

}  // namespace

std::vector<FaceLook> faces_look_at(std::vector<NamedRig>& rigs, std::span<const Shaders> shaders) {
    std::vector<FaceLook> looks;
    int first_body = 0;
    for (size_t i = 0; i < rigs.size(); ++i) {
        Rig& rig = rigs[i].rig;
        for (Face& face : rig.faces) {
            FaceLook look{.rig = &rig,
                          .face = &face,
                          .body = &rig.bodies[size_t(face.body)],
                          .shaders = &shaders[i],
                          .number = int(looks.size()),
                          .body_number = first_body + face.body};
            // Both are needed for all faces before the next pass, which tests them against other
            // bodies.
            look.normal = face_normal(look);
            look.middle = face_middle(look);
            looks.push_back(look);
        }
        // Numbers run on through the rigs: after one with 5 bodies, body 2 of the next is 7.
        first_body += int(rig.bodies.size());
    }
    for (const FaceLook& look : looks) face_hide_if_buried(look);
    for (FaceLook& look : looks)
        if (wears_skin(look)) face_look_round(look);
    for (size_t i = 0; i < looks.size(); ++i) {
        FaceLook& look = looks[i];
        if (!wears_skin(look) || look.face->rim || face_is_lettered(look)) continue;
        // Only earlier faces are offered, and these have already settled whether they borrow.
        face_find_like(std::span(looks).first(i), look);
    }
    return looks;
}

// Later paints win over earlier ones; iron, rubber and glass take none.
Skin skin_at(const FaceLook& look, Vec p) {
    Skin skin = look.face->skin;
    if (skin == IRON || skin == RUBBER || skin == GLASS) return skin;
    const bool even = std::abs(look.body->low.z + look.body->high.z) < 0.1f;  // about the middle
    auto within = [](Span span, float v) { return !span.set() || (v >= span.a && v <= span.b); };
    for (const Paint& paint : look.rig->paints) {
        if (paint.part != look.body->part) continue;
        if (!within(paint.x, p.x) || !within(paint.y, p.y)) continue;
        // On a body centred about z = 0, a paint from 2 to 4 also covers -4 to -2.
        if (within(paint.z, p.z) || (even && within(paint.z, -p.z))) skin = paint.skin;
    }
    return skin;
}

// Straight up gives 1, straight down -1.4; walls stay within 0.12 of zero, lighter ahead than
// behind.
float plane_level(Vec normal) {
    if (normal.y > 0.35f) return 0.55f + 0.45f * normal.y;
    if (normal.y < -0.35f) return -0.5f + 0.9f * normal.y;
    return 0.12f * normal.x;
}
