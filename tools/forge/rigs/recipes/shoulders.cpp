/*
 * Builds three shoulder weapons on one common mount and gives them one common firing clip. The
 * mount supplies the root part, seat and hinge; each weapon then adds a "gun" part at the same
 * pivot and a "muzzle" at the same point, and ends by passing its own recoil rows to the clip. The
 * swing turns "gun" by name, so a further weapon needs that part, and the equal pivots let the
 * same angles serve them all.
 */
#include "../kit.h"

// The shoulder weapons rest as they fire, the barrel ahead. Their one clip swings them up from
// behind the shoulder, shoots and lays them back.
static void shot(Rig& r, const std::vector<Row>& between) {
    // Used for the first and the last row, so the clip ends where it began.
    const std::string back = "gun nod142";
    // The gun dips back to 148 before it swings, passes level by 5 and stands at rest from 0.28,
    // ready for the recoil.
    std::vector<Row> rows = {
        {0, back}, {0.06, "gun nod148"}, {0.22, "gun nod-5", BRAKE}, {0.28, ""}};
    rows.insert(rows.end(), between.begin(), between.end());
    rows.push_back({0.8, "gun nod-1"});
    rows.push_back({1.12, "gun nod150"});
    rows.push_back({1.2, back});
    // 60 keys in 1.2 seconds is about one each 0.02 seconds. Some recoil rows are just 0.02 to
    // 0.04 apart and would be lost with far fewer.
    clip(r, {.name = "idle", .seconds = 1.2, .keys = 60, .rows = rows, .floor = FREE});
}

// Leaves "chassis" open; the weapon opens "gun" before adding shapes, or they would stay behind
// when it swings.
static Rig base(const std::string& name, uint32_t hull) {
    Rig r{.name = name, .hull = hull, .texture = 128, .finest = 2.6, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-3.4, 3.4},
            .y = {0, 1.2},
            .z = {-2.4, 2.4},
            .top = {.x = {-2.6, 2.6}},
            .skin = IRON});                                                      // seat
    // Centred on z 1.2 and reaching past y 3, where the weapons put the pivot of "gun".
    box(r, {.x = {-1.4, 1.4}, .y = {0.8, 3.4}, .z = {0.6, 1.8}, .skin = IRON});  // ear of the hinge
    return r;
}

// Rockets: a box with two tubes under one flat lid.
static Rig rocket() {
    Rig r = base("shoulder_rocket", 0x6A5E4A);
    part(r, "gun", "chassis", {0, 3, 1.2});
    // Leads from the hinge side at z 2 out to z 4, the centre line of the weapon.
    beam(r, {.from = {-1, 3, 2}, .to = {4, 3, 4}, .shape = {{0, 2.2}, {1, 2.4}}, .skin = IRON});
    slab(r, {.side = {{2.4, 1.6}, {2.8, 5}, {5, 6.2}, {15.6, 6.2}, {13.6, 0.2}, {5, 0.2}},
             .across = {0.2, 7.8},
             .bevel = 0.6});  // box, cut back below
    slab(r, {.side = {{6, 5.6}, {6.6, 6.9}, {15.4, 6.9}, {17, 6}, {17, 5.4}},
             .across = {0.8, 7.2},
             .skin = HAZARD});  // lid over the mouths
    // Both tubes lie 1.62 from the centre line at z 4, so the single muzzle point is midway
    // between them.
    for (float z : {2.38f, 5.62f}) {
        drum(r, {.from = {2, 3, z},
                 .to = {20, 3, z},
                 .shape = {{0, 0.9}, {0.1, 1.4}, {0.9, 1.4}, {0.92, 1.7}, {1, 1.7}},
                 .sides = 8,
                 .skin = STEEL});
        // Ends 0.05 ahead of the tube so that the glow is not hidden by its end face.
        drum(r, {.from = {19.4, 3, z},
                 .to = {20.05, 3, z},
                 .shape = {{0, 0.9}, {1, 0.9}},
                 .sides = 6,
                 .glow = 0x5A3014});  // mouth
    }
    part(r, "muzzle", "gun", {20, 3, 4});
    // Two kicks, 0.14 seconds apart, one for each tube, with yaw to opposite sides. The second
    // starts before the gun is quite back at rest.
    shot(r, {{0.32, ""},
             {0.35, "gun x-1.8 nod5 yaw3", BRAKE},
             {0.46, "gun x-0.3 nod1"},
             {0.49, "gun x-2 nod6 yaw-3", BRAKE},
             {0.64, "", SETTLE}});
    return r;
}

// Rail: one long split rail, a counterweight behind the hinge.
static Rig rail() {
    Rig r = base("shoulder_rail", 0x626C70);
    part(r, "gun", "chassis", {0, 3, 1.2});
    beam(r, {.from = {-1, 3, 2}, .to = {4, 3, 4}, .shape = {{0, 2.2}, {1, 2.4}}, .skin = IRON});
    slab(r, {.side = {{2, 2}, {2.4, 4.6}, {6, 5.4}, {8, 4.8}, {8, 1.2}, {5, 0.6}},
             .across = {1.6, 6.4},
             .bevel = 0.8});  // breech
    // This half begins at y 3.7 and the lower one ends at 2.3, which leaves a slot of 1.4 about
    // the centre at y 3 for the glow.
    slab(r, {.side = {{6, 3.7}, {6.4, 5.2}, {17, 4.9}, {20, 4}, {19.6, 3.7}},
             .across = {2.6, 5.4},
             .bevel = 0.4,
             .skin = STEEL});
    slab(r, {.side = {{6, 2.3}, {19.6, 2.3}, {20, 2}, {17, 1.1}, {6.4, 0.8}},
             .across = {2.6, 5.4},
             .bevel = 0.4,
             .skin = STEEL});
    beam(r, {.from = {7, 3, 4},
             .to = {18, 3, 4},
             .shape = {{0, 1.4, 0.8}, {1, 1, 0.6}},
             .glow = 0x2C6450});  // gap
    for (float x : {9.f, 13.f})
        box(r, {.x = {x, x + 1.4f}, .y = {0.4, 5.6}, .z = {2.2, 5.8}, .skin = TRIM});
    drum(r, {.from = {-2.6, 3, 4},
             .to = {2.6, 3, 4},
             .shape = {{0, 1.6}, {0.1, 2.2}, {0.6, 2.2}, {0.64, 0.9}, {1, 0.9}},
             .sides = 6,
             .skin = TRIM});  // counterweight
    part(r, "muzzle", "gun", {20, 3, 4});
    // One heavy kick, nearly twice as far back as a rocket's, then 0.3 past rest before it
    // settles.
    shot(r, {{0.32, ""}, {0.36, "gun x-3.4 nod7", BRAKE}, {0.62, "gun x0.3", SETTLE}});
    return r;
}

// Tesla: a short mast with three rings and a ball at its end.
static Rig tesla() {
    Rig r = base("shoulder_tesla", 0x4E6070);
    part(r, "gun", "chassis", {0, 3, 1.2});
    beam(r, {.from = {-1, 3, 2}, .to = {4, 3, 4}, .shape = {{0, 2.2}, {1, 2.4}}, .skin = IRON});
    drum(r, {.from = {2, 3, 4},
             .to = {8, 3, 4},
             .shape = {{0, 1.8}, {0.2, 2.8}, {0.8, 2.8}, {1, 2}},
             .sides = 8,
             .skin = HULL});
    drum(r, {.from = {7, 3, 4},
             .to = {16, 3, 4},
             .shape = {{0, 1}, {1, 0.7}},
             .sides = 6,
             .skin = BRASS});  // mast
    // Rings at x 9, 11.4 and 13.8 with widths 2.8, 2.2 and 1.6, so they narrow towards the ball.
    for (int i = 0; i < 3; ++i)
        ring(r, {.at = {9 + 2.4f * float(i), 3, 4},
                 .axis = {1, 0, 0},
                 .radius = 0.8,
                 .wide = 2.8f - 0.6f * float(i),
                 .deep = 0.8,
                 .sides = 8,
                 .skin = STEEL});
    drum(r, {.from = {15, 3, 4},
             .to = {20, 3, 4},
             .shape = {{0, 0.9}, {0.3, 1.9}, {0.7, 1.9}, {1, 0.7}},
             .sides = 8,
             .glow = 0x1C4A5C});  // ball
    part(r, "muzzle", "gun", {20, 3, 4});
    // The roll changes sign and shrinks, 6, -5, 4, which reads as a shudder dying out.
    shot(r, {{0.32, ""},
             {0.34, "gun x-1.2 nod3 roll6", BRAKE},
             {0.38, "gun x-0.4 roll-5"},
             {0.42, "gun x-1 nod2 roll4"},
             {0.6, "", SETTLE}});
    return r;
}

void make_shoulders(Maker& make) {
    make("shoulder_rocket", rocket());
    make("shoulder_rail", rail());
    make("shoulder_tesla", tesla());
}
