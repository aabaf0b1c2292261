/*
 * Builds a gun on which a split ball, a ring and four iris blades move against a fixed body, and
 * the clips that drive them. A shape joins the part opened last, so the body is finished before
 * the muzzle and the moving parts come after it. The clips pose those parts by name: charge opens
 * the iris, fire holds it open and then shuts it, and inspect opens it once more.
 */
#include "hands.h"

// The imploder: a fat ring on a fork, an iris at its far side, a dark ball in its middle.
static Rig weapon_imploder() {
    Rig r{.name = "weapon_imploder", .hull = 0x5A5860, .finest = 4, .rust = 0};
    const uint32_t glow = 0x5C1C40;
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-6, 0},
                      {-6.2, 1.6},
                      {-3, 2.8},
                      {4, 3.4},
                      {7, 2.6},
                      {6, -0.8},
                      {3, -1.6},
                      {-2.4, -1}},
             .across = {-2.2, 2.2},
             .bevel = 0.8});  // receiver
    beam(r, {.from = {4, 0.6, 1.4},
             .to = {16, 2.4, 4.6},
             .shape = {{0, 1.8, 2}, {1, 1.3, 2}},
             .skin = TRIM,
             .both = true});  // fork
    gauge(r, {-1.8, 3, 0}, glow, 2, 2, 78);
    drum(r, {.from = {12, -1, 0},
             .to = {17, -1, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    slab(r, {.side = {{5, 1}, {17, 0.8}, {16, -0.8}, {5, -1}}, .across = {-1, 1}, .skin = IRON});
    grip(r);
    part(r, "muzzle", "chassis", {22, 4.7, 0});

    // The outlines below cover only z from 0 up, and pair supplies the other half. The clips pose
    // both under the one name ball, so ball z2.2 drives them apart.
    pair(r, "ball_r", "ball_l", "chassis",
         {16.6, 4.7, 0});  // two halves: the shot leaves between them
    slab(r, {.face = {{0, 6.6}, {1.3, 6}, {1.9, 4.7}, {1.3, 3.4}, {0, 2.8}},
             .across = {14.6, 18.6},
             .skin = SOOT});
    // Reaches 2.4 from the centre at y 4.7, where the dark half reaches 1.9, so a thin glowing
    // band stands out round it.
    slab(r, {.face = {{0, 7.1}, {1.7, 6.4}, {2.4, 4.7}, {1.7, 3}, {0, 2.3}},
             .across = {15.8, 17},
             .glow = glow});
    part(r, "ring", "chassis", {17.4, 4.7, 0});
    ring(r, {.at = {17.4, 4.7, 0},
             .axis = {1, 0, 0},
             .radius = 4,
             .wide = 1.2,
             .deep = 5,
             .sides = 10,
             .skin = STEEL});
    // These are 30, 150 and 270 degrees. A ring roll of 120 carries each bar to the place of the
    // next, so inspect can end on it without the bars seeming to jump.
    for (float a : {0.5235988f, 2.6179939f, 4.712389f})
        beam(r, {.from = {14.2, 4.7f + 4.5f * cosine(a), 4.5f * sine(a)},
                 .to = {20.4, 4.7f + 4.5f * cosine(a), 4.5f * sine(a)},
                 .shape = {{0, 1.3}, {1, 1.3}},
                 .skin = AMBER});
    for (int i = 0; i < 4; ++i) {  // iris
        const float a = float(i) * 1.5707963f;
        // Gives a point in the plane of the iris: out from the centre toward angle a, and along at
        // right angles to that. The Spot holds z first and y second, which is why the part below
        // takes hinge.y before hinge.x. For blade 0 the hinge is z 0, y 8.7, at the top.
        auto at = [&](float out, float along) {
            return Spot{out * sine(a) + along * cosine(a),
                        4.7f + out * cosine(a) - along * sine(a)};
        };
        const Spot hinge = at(4, 0);
        part(r, "blade" + std::to_string(i), "chassis", {19.4, hinge.y, hinge.x});
        // The corners at(3, 3) and at(3, -3) lie 45 degrees to either side, so each blade fills a
        // quarter and the four close the hole at rest.
        slab(r, {.face = {at(0, 0), at(3, 3), at(4.2, 0), at(3, -3)},
                 .across = {19.2, 19.7},
                 .skin = STEEL});
    }

    left_hand(r, {10.4, -3.2, -2.4});
    right_hand(r);

    // Blades 0 and 2 hinge at top and bottom and so nod; 1 and 3 hinge at the sides and so yaw,
    // with opposite signs across the hole. turn must not be negative, as a minus is already
    // written before it, and the leading semicolon means that a pose has to come first.
    auto iris = [](int turn) {
        const std::string t = std::to_string(turn);
        return "; blade0 nod" + t + "; blade1 yaw" + t + "; blade2 nod-" + t + "; blade3 yaw-" + t;
    };  // folds ahead
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"chassis y0.12"}, {"chassis x0.08 nod0.3", 1, 0.5}, {"ball z0.15", 2}},
             .floor = FREE});
    clip(r, {.name = "charge",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, ""},
                      {0.3, "chassis x-0.2; ring roll30" + iris(35)},
                      {0.55, "chassis x-0.4; ring roll130; ball z0.3" + iris(80), EVEN},
                      {0.8, "chassis x-0.7 y-0.5 nod0.3; ring roll330; ball z0.5" + iris(95), EVEN},
                      {1, "chassis x-1 y-0.7 nod0.6; ring roll630; ball z0.8" + iris(95), EVEN}},
             .floor = FREE});
    // The iris is held at 95 up to 0.85 and left out of the row at 1, so it snaps shut on the lock
    // event. The ring ends on a whole turn, which looks the same as rest.
    clip(r,
         {.name = "fire",
          .seconds = 1.25,
          .keys = 25,
          .rows = {{0, "chassis x-1.6 y-0.9 nod3.2; ball z2.2; index nod-30" + iris(95)},
                   {0.05,
                    "chassis x-1.75 y-0.9 nod3.8; ring roll40; ball z2.2; index nod-30" + iris(95),
                    BRAKE},
                   {0.35, "chassis x-0.4 y-0.8 nod1; ring roll240; ball z2.2" + iris(95), BRAKE},
                   {0.45, "chassis x-0.8 y-0.9 nod1.2 roll-3; ring roll290; ball z2.2" + iris(95),
                    BRAKE},
                   {0.85, "ring roll360" + iris(95)},
                   {1, "chassis x0.4 nod-1; ring roll360", STRIKE},
                   {1.25, "ring roll360", SETTLE}},
          .events = {{0.35, "vent"}, {1, "lock"}},
          .floor = FREE});
    drawn(r);
    const std::string looked = "chassis x-1 y-1.6 roll-20 yaw5 nod3";
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 16,
             .rows = {{0, ""},
                      {0.35, looked},
                      {0.6, looked + iris(70)},
                      {1, looked + "; ring roll120; chassis roll-2" + iris(70)},
                      {1.15, looked + "; ring roll120", STRIKE},
                      {1.6, "ring roll120", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_imploder(Maker& make) {
    make("weapon_imploder", weapon_imploder());
}
