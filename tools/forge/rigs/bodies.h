#pragma once

#include <vector>

#include "kit.h"

constexpr uint32_t GLOWS = 0x01000000;  // in colours

// Gathers the faces of one body; corners closer than 0.01 are one vertex.
struct BodyMaker {
    Rig& rig;
    size_t first_vertex;
    Body body;
    uint32_t glow;
};

BodyMaker body_begin(Rig& rig, bool both, uint32_t glow = 0);
void body_face(BodyMaker& maker, const std::vector<Vec>& corners, Skin skin, bool rim = false);
void body_end(BodyMaker& maker, bool solid = true);

// Finds the bounds of a body, and turns its faces outward when it is a closed one.
void body_measure(Rig& rig, Body& body);

enum Ends {
    CAPPED,
    HOOP,    // ends where it began
    OPEN,    // looks outward
    HOLLOW,  // looks inward
};

using Loop = std::vector<Vec>;

// What a lofted body wears.
struct Cover {
    Skin skin = HULL;
    bool both = false;
    uint32_t glow = 0;
};

// Loops of equal count joined to a skin. `rims` marks the bands between two loops that are bevels;
// `cuts` are the convex pieces of the ends, when these are not convex themselves.
void loft(Rig& rig, const std::vector<Loop>& loops, const Cover& cover, Ends ends = CAPPED,
          const std::vector<bool>& rims = {}, const std::vector<std::vector<int>>& cuts = {});

// A closed body made ready to be asked often whether it holds a place.
struct Solid {
    struct Triangle {
        Vec corner{};
        Vec edge{};
        Vec other_edge{};
        Vec normal_to_ray{};
        float slant = 0;
    };

    int part = -1;
    Vec low{};
    Vec high{};
    std::vector<Triangle> triangles{};  // none when the body is open
};
Solid solid_of(const Rig& rig, const Body& body);
bool solid_holds(const Solid& solid, Vec place);

bool body_has_twin(const Rig& rig, const Body& body);

// Two directions at right angles to a line: `across` lies sideways, `deep` ahead or up.
struct Axes {
    Vec across{};
    Vec deep{};
};
Axes axes_of(Vec along);
