/*
 * Builds twelve standing props, one function to each, and hands them over by name at the end. Each
 * function starts a rig, opens the part chassis, adds shapes and returns the rig; those that move
 * open further parts and add a looping clip that names them. Shapes use the coordinates of the
 * whole prop, y up from a floor at 0, and many pieces run into one another so that their joints
 * show no gap. The recipes share no state, so none depends on another.
 */
#include "../kit.h"

// Things that break. Each fills an upright cylinder; what is up to 69 high is closed on top, for
// one can stand there.

// A cargo box: a sunk shell between four corner irons, braced, under a heavy lid.
static Rig crate() {
    Rig r{.name = "decor_crate", .hull = 0x5A5C50, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    // The shell stops at y 3 while the corner irons go down to 0, so the box stands on its irons.
    box(r, {.x = {-16, 16}, .y = {3, 38}, .z = {-16, 16}});
    box(r, {.x = {-17.4, 17.4}, .y = {36, 43}, .z = {-17.4, 17.4}, .bevel = 1.3});  // lid
    // Here x is a sign, not a position. The rails and clasps below use it on the z axis too, so
    // one loop makes the pairs on all four sides.
    for (float x : {-1.f, 1.f}) {
        for (float z : {-1.f, 1.f})
            box(r, {.x = {x * 16.2f - 2.4f, x * 16.2f + 2.4f},
                    .y = {0, 41.6},
                    .z = {z * 16.2f - 2.4f, z * 16.2f + 2.4f},
                    .skin = IRON});
        box(r, {.x = {-15, 15}, .y = {1, 6.4}, .z = {x * 17 - 1.2f, x * 17 + 1.2f}, .skin = TRIM});
        box(r, {.x = {x * 17 - 1.2f, x * 17 + 1.2f}, .y = {1, 6.4}, .z = {-15, 15}, .skin = TRIM});
        // The sign flips both ends, so the braces on opposite sides lean opposite ways: at x 16.3
        // from z 12.5 up to -12.5, at x -16.3 from -12.5 up to 12.5.
        beam(r, {.from = {x * 16.3f, 8, x * 12.5f},
                 .to = {x * 16.3f, 35, x * -12.5f},
                 .shape = {{0, 4, 1.8}, {1, 4, 1.8}},
                 .skin = TRIM});
        box(r, {.x = {-3, 3},
                .y = {31, 40},
                .z = {x * 17.4f - 1.2f, x * 17.4f + 1.2f},
                .skin = AMBER});  // clasps
    }
    box(r, {.x = {-9, 9}, .y = {11, 25}, .z = {15, 17}, .skin = IRON});
    stencil(r, {.text = "52", .at = {-7, 23, 17}, .size = 2});
    return r;
}

// A pressure drum with two hoops; its valve has burst.
static Rig barrel() {
    Rig r{.name = "decor_barrel", .hull = 0x5E3E2E, .texture = 128, .rust = 0.7};
    part(r, "chassis", "-", {0, 0, 0});
    // A shape entry is a fraction of the way between the ends, then the radius there. Here 0.06 of
    // 46 is about 2.8, so the drum widens from 14.6 to 16.4 within its lowest 2.8.
    drum(r, {.from = {0, 0, 0},
             .to = {0, 46, 0},
             .shape = {{0, 14.6}, {0.06, 16.4}, {0.9, 16.4}, {1, 13.6}},
             .sides = 10,
             .skin = HULL});
    for (float y : {12.f, 29.f})
        drum(r, {.from = {0, y, 0},
                 .to = {0, y + 5, 0},
                 .shape = {{0, 16}, {0.25, 18}, {0.75, 18}, {1, 16}},
                 .sides = 10,
                 .skin = TRIM});
    // The hoops cover 12 to 17 and 29 to 34, so this band lies between them and colours neither.
    paint(r, {.skin = HAZARD, .y = {18, 28}});
    // The entries at 0.5 and 0.52 lie almost in one place, which gives a sharp step from 3.4 to
    // 2.2 before the pipe flares to 4.
    drum(r, {.from = {13, 36.5, 5},
             .to = {18.6, 38.5, 7.4},
             .shape = {{0, 3.4}, {0.5, 3.4}, {0.52, 2.2}, {1, 4}},
             .sides = 6,
             .skin = IRON});  // burst valve
    return r;
}

// A desk with a slanted panel, one lit screen and a reel that turns.
static Rig console() {
    Rig r{.name = "decor_console", .hull = 0x506472, .texture = 128};
    part(r, "chassis", "-", {0, 0, 0});
    // The stretch from {13.6, 32} to {0, 38.6} is the slanted panel, and the one from there up to
    // 54 is the upright wall behind screen and reel.
    slab(r, {.side = {{-12.6, 0},
                      {8, 0},
                      {6, 25},
                      {13.6, 28.6},
                      {13.6, 32},
                      {0, 38.6},
                      {0, 54},
                      {-12.6, 54}},
             .across = {-14.4, 14.4},
             .bevel = 1});
    beam(r, {.from = {12, 33, 0},
             .to = {2, 37.8, 0},
             .shape = {{0, 23, 1.6}, {1, 23, 1.6}},
             .skin = GRILLE});  // keys
    slab(r, {.side = {{-13, 0}, {10, 0}, {10, 5}, {2, 30}, {2, 51}, {-2, 54}, {-13, 54}},
             .across = {13.8, 16.6},
             .skin = TRIM,
             .both = true});                                                    // cheeks
    box(r, {.x = {-1, 3}, .y = {50.6, 54}, .z = {-14.6, 14.6}, .skin = TRIM});  // brow
    box(r, {.x = {-0.5, 1.2}, .y = {39.4, 50.8}, .z = {3, 13.8}, .skin = SOOT});
    lamp(r, {.at = {0, 45, -5.4}, .wide = 13, .high = 8.4, .glow = 0xFFA838, .frame = 1.1});
    for (float z : {-7.f, 0.f, 7.f})
        box(r, {.x = {-14.6, -12},
                .y = {6, 44},
                .z = {z - 2, z + 2},
                .skin = IRON});  // ducts at the back
    // The pivot lies on the axis of the disc, at y 45 and z 8.4, so the roll turns the reel on the
    // spot. The dark box behind it belongs to chassis and stays still.
    part(r, "reel", "chassis", {2, 45, 8.4});
    drum(r, {.from = {0.8, 45, 8.4},
             .to = {2, 45, 8.4},
             .shape = {{0, 4.9}, {1, 4.9}},
             .sides = 8,
             .skin = RUST});  // tape on three spokes
    for (float a : {90.f, 210.f, 330.f}) {
        // A point on a level circle, in x and z. Its x is then used as a height, which stands the
        // circle upright, facing forward. The length of 4.6 keeps the spokes inside the disc's
        // 4.9.
        Vec c = around(4.6f, 0, a);
        beam(r, {.from = {2, 45, 8.4f},
                 .to = {2, 45 + c.x, 8.4f + c.z},
                 .shape = {{0, 1.7f, 1.2f}, {1, 1.7f, 1.2f}},
                 .skin = STEEL});
    }
    // Ends on 360 and not on 0: both look alike, so the loop has no seam, but two equal rows would
    // give no turn. The rotor and the valve's wheel do the same.
    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .keys = 16,
             .rows = {{0, "reel roll0"}, {4, "reel roll360", EVEN}},
             .floor = FREE});
    return r;
}

// Four risers through one block; the fourth ends below the others.
static Rig pipes() {
    Rig r{.name = "decor_pipes", .hull = 0x707C84, .texture = 64, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-14.4, 14.4},
            .y = {0, 4.6},
            .z = {-14.4, 14.4},
            .top = {.x = {-13, 13}, .z = {-13, 13}},
            .skin = IRON});
    // Hides the break in the risers: their lower pieces end at 31 and their upper ones start at
    // 44, both inside this block's 29 to 46.
    box(r, {.x = {-15, 15}, .y = {29, 46}, .z = {-15, 15}, .bevel = 2.2, .skin = TRIM});
    int n = 0;
    for (float x : {-8.6f, 8.6f})
        for (float z : {-8.6f, 8.6f}) {
            // The count goes up within this line. On the fourth pass n is 3 when compared, which
            // gives 62 in place of 80, and 4 afterwards. That is why the test for the amber collar
            // below reads n == 4 and still means the same riser.
            const float top = n++ == 3 ? 62 : 80;
            drum(r, {.from = {x, 3, z},
                     .to = {x, 31, z},
                     .shape = {{0, 4.6}, {1, 4.6}},
                     .sides = 6,
                     .skin = HULL});
            drum(r, {.from = {x, 44, z},
                     .to = {x, top, z},
                     .shape = {{0, 4.6}, {1, 4.6}},
                     .sides = 6,
                     .skin = HULL});
            drum(r, {.from = {x, top - 5, z},
                     .to = {x, top, z},
                     .shape = {{0, 6.8}, {1, 6.8}},
                     .sides = 6,
                     .skin = n == 4 ? AMBER : IRON});
        }
    drum(r, {.from = {13, 38, 0},
             .to = {18, 38, 0},
             .shape = {{0, 5.4}, {1, 5.4}},
             .skin = BRASS});  // gauge
    // The gauge's face is at x 18, with radius 5.4 round y 38. The range takes 3.8 to each side of
    // that centre, which leaves a brass rim round the glass.
    paint(r, {.skin = GLASS, .x = {17.8, 19}, .y = {34.2, 41.8}, .z = {-3.8, 3.8}});
    rope(r, {.part = "chassis", .at = {2, 30, 14}, .length = 20, .links = 4, .thick = 1.4});
    return r;
}

// A caged core between two heavy plates; shutters run round it.
static Rig reactor() {
    Rig r{.name = "decor_reactor", .hull = 0x50585E, .texture = 128};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 20, 0},
             .shape = {{0, 29.6}, {0.5, 29.6}, {0.74, 24}, {1, 10}},
             .skin = HULL});
    // Runs from the top down, so its fractions count from y 76: 0.62 of 21 is 13, and the plate
    // narrows from y 63 to a radius of 10 at 55.
    drum(r, {.from = {0, 76, 0},
             .to = {0, 55, 0},
             .shape = {{0, 25}, {0.2, 29.6}, {0.62, 29.6}, {1, 10}},
             .skin = HULL});
    // Comes before the core, which lies wholly within this range, with y 18 to 57 and radius 10.6.
    // At this point the range meets just the inner ends of the two plates.
    paint(r, {.skin = IRON, .x = {-15, 15}, .y = {16, 62}, .z = {-15, 15}});
    for (float x : {-1.f, 1.f})
        for (float z : {-1.f, 1.f})
            box(r, {.x = {x * 18.6f - 3.2f, x * 18.6f + 3.2f},
                    .y = {8, 68},
                    .z = {z * 18.6f - 3.2f, z * 18.6f + 3.2f},
                    .skin = TRIM});
    drum(r, {.from = {0, 18, 0},
             .to = {0, 57, 0},
             .shape = {{0, 7}, {0.3, 10.6}, {0.7, 10.6}, {1, 7}},
             .sides = 6,
             .glow = 0xFF8030});
    part(r, "rotor", "chassis", {0, 38, 0});
    // Each bar climbs from 20 to 56 while it goes 34 degrees round. A straight line between two
    // points at radius 14.4 comes as near to the axis as 14.4 x cos 17 = 13.8, so its middle line
    // keeps outside the core's 10.6 as the rotor turns.
    for (float a : {0.f, 120.f, 240.f})
        beam(r, {.from = around(14.4f, 20, a),
                 .to = around(14.4f, 56, a + 34),
                 .shape = {{0, 4.6, 4.6}, {1, 4.6, 4.6}},
                 .skin = STEEL});
    clip(r, {.name = "idle",
             .seconds = 1,
             .loop = true,
             .keys = 12,
             .rows = {{0, "rotor yaw0"}, {1, "rotor yaw360", EVEN}},
             .floor = FREE});
    return r;
}

// A sleeping capsule, its glass drawn down: a sleeper still stands inside.
static Rig pod() {
    Rig r{.name = "decor_pod", .hull = 0x38523F, .texture = 128};
    part(r, "chassis", "-", {0, 0, 0});
    // Seen from above this is a C: between z -7 and 7 the outline turns in to x 1, which leaves a
    // niche 11 deep, open to the front, where the sleeper stands.
    slab(r, {.plan = {{-14, -7},
                      {-14, 7},
                      {-7.5, 13.6},
                      {7, 13.6},
                      {12, 10},
                      {12, 7},
                      {1, 7},
                      {1, -7},
                      {12, -7},
                      {12, -10},
                      {7, -13.6},
                      {-7.5, -13.6}},
             .across = {6, 49}});
    slab(r, {.plan = {{-16, -7.5},
                      {-16, 7.5},
                      {-8, 15.5},
                      {8, 15.5},
                      {16, 8.5},
                      {16, -8.5},
                      {8, -15.5},
                      {-8, -15.5}},
             .across = {0, 8},
             .bevel = 1.5,
             .skin = TRIM});
    slab(r, {.plan = {{-15.4, -7.5},
                      {-15.4, 7.5},
                      {-8, 15},
                      {8, 15},
                      {15, 8},
                      {15, -8},
                      {8, -15},
                      {-8, -15}},
             .across = {46, 56},
             .bevel = 4.4,
             .slope = 6.5});
    // Reaches up to 23, so the sleeper's head, from 33.6 up, is above it. At 7.4 to each side it
    // enters the walls of the niche by 0.4, and the iron bar at 22 to 24.4 hides its upper edge.
    box(r, {.x = {9.6, 12}, .y = {7, 23}, .z = {-7.4, 7.4}, .skin = GLASS});
    slab(r, {.face = {{-5, 8}, {5, 8}, {6.4, 31}, {3, 34.6}, {-3, 34.6}, {-6.4, 31}},
             .across = {0, 6.4},
             .bevel = 1.5,
             .skin = CLOTH});  // the sleeper
    drum(r, {.from = {4.6, 33.6, -0.6},
             .to = {5.6, 43, 0.8},
             .shape = {{0, 2.6}, {0.35, 4}, {0.8, 3.8}, {1, 2}},
             .sides = 6,
             .skin = STEEL});
    box(r, {.x = {9, 12.8}, .y = {22, 24.4}, .z = {-8.4, 8.4}, .skin = IRON});
    lamp(r, {.at = {15.6, 3.8, 0}, .wide = 5, .high = 1.8, .glow = 0xFFB040, .frame = 0.7});
    return r;
}

// A machine's nest: scrap plates held by cable round something warm. It breathes.
static Rig cocoon() {
    Rig r{.name = "decor_cocoon", .hull = 0x4C444A, .texture = 128, .rust = 0.8};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {-1, 53, 1},
             .shape = {{0, 18}, {0.3, 17}, {0.7, 13}, {1, 6}},
             .sides = 6,
             .skin = SOOT});
    lamp(r, {.at = {14, 30, -1}, .wide = 6, .high = 10, .glow = 0xFF8038, .nod = 14, .frame = 0});
    beam(r, {.from = {2, 36, 10},
             .to = {9, 50, 18},
             .shape = {{0, 4}, {1, 3}},
             .skin = STEEL});  // a limb that it took
    beam(r,
         {.from = {9, 49, 18}, .to = {15, 37, 22}, .shape = {{0, 3.4}, {1, 1.4}}, .skin = STEEL});
    // With a radius of 23.4 the cable lies outside the low sheets, which reach out to 22.2. It
    // belongs to chassis, so it stays still while they move under it.
    ring(r, {.at = {0, 20, 0},
             .axis = {0.1f, 1, 0.06f},
             .radius = 23.4,
             .wide = 2.4,
             .deep = 3,
             .sides = 8,
             .skin = RUBBER});  // cables that bind it
    ring(r, {.at = {-0.6f, 38, 0},
             .axis = {-0.16f, 1, 0.1f},
             .radius = 18.2,
             .wide = 2.4,
             .deep = 3,
             .sides = 6,
             .skin = RUBBER});
    // The fields yaw, y and out place a sheet by angle, height and distance from the axis. The
    // lean raises its outer face and lowers its inner one by the same amount.
    struct Scrap {
        float yaw, y, out, wide, high, lean;
    };  // sheets round the lump, the upper ones over the lower
    static const std::vector<Scrap> scraps[3] = {
        {{40, 14, 20, 21, 25, 0.3}, {196, 36, 15, 17, 25, 2.6}},
        {{-44, 13, 20.4, 24, 21, 0.2}, {74, 37, 14.4, 19, 21, 2.4}},
        {{124, 13.4, 20.4, 25, 22, 0.3}, {-30, 40, 13.4, 15, 22, 2.4}}};
    for (int i = 0; i < 3; ++i) {
        part(r, "plate" + std::to_string(i), "chassis", {0, 24, 0});
        // The first sheet, {40, 14, 20, 21, 25, 0.3}, goes from radius 18 at y 13.7 to radius 21.8
        // at y 14.3, so it is about 3.8 thick. Its outer face is 2.4 smaller both ways, which
        // slants the edges.
        for (Scrap s : scraps[i])
            beam(r, {.from = around(s.out - 2, s.y - s.lean, s.yaw),
                     .to = around(s.out + 1.8f, s.y + s.lean, s.yaw + 2),
                     .shape = {{0, s.wide, s.high}, {1, s.wide - 2.4f, s.high - 2.4f}},
                     .skin = i == 1 ? RUST : HULL});
    }
    // Goes back to chassis, or the shapes that follow would join plate2 and breathe with it. The
    // sheet at 206 degrees closes the ring that the low ones at -44, 40 and 124 begin.
    on(r, "chassis");
    beam(r, {.from = around(18, 12.4f, 206),
             .to = around(23, 13.6f, 206),
             .shape = {{0, 24, 22}, {0.6, 24, 22}, {1, 20, 18}},
             .skin = TRIM});
    box(r, {.x = {-8, 6},
            .y = {45, 55},
            .z = {-6, 7},
            .top = {.x = {-6, 3}, .z = {-4, 5}},
            .skin = TRIM});  // lid
    // The second and third waves are shifted by 0.12 and 0.24, so the plates do not all lift at
    // once.
    clip(r, {.name = "idle",
             .seconds = 3,
             .loop = true,
             .waves = {{"plate0 x1.2 z1 y0.6 nod1.5"},
                       {"plate1 x0.8 z-1.4 y0.8 nod-1", 1, 0.12},
                       {"plate2 x-1 z0.8 y0.7 roll1.5", 1, 0.24}},
             .floor = FREE});
    return r;
}

// A pillar with a wheel of five spokes.
static Rig valve() {
    Rig r{.name = "decor_valve", .hull = 0x4C4A50, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-13, 0},
                      {12, 0},
                      {12, 5},
                      {4, 9},
                      {2.4, 30},
                      {4.4, 33},
                      {4.4, 47},
                      {0, 54},
                      {0, 64},
                      {-11, 64},
                      {-11, 9},
                      {-13, 5}},
             .across = {-7.4, 7.4},
             .bevel = 1.4});
    drum(r, {.from = {-4.4, 20, -13.4},
             .to = {-4.4, 20, 13.4},
             .shape = {{0, 6.4}, {1, 6.4}},
             .sides = 6});  // the pipe that it shuts
    drum(r, {.from = {3, 40, 0},
             .to = {9, 40, 0},
             .shape = {{0, 4}, {1, 2.4}},
             .sides = 6,
             .skin = STEEL});
    // The shapes from here to the clip belong to wheel, so hub and lamp turn with the rim, while
    // the shaft above stays on the pillar.
    part(r, "wheel", "chassis", {9, 40, 0});
    ring(r, {.at = {9, 40, 0},
             .axis = {1, 0, 0},
             .radius = 11.6,
             .wide = 2.8,
             .deep = 2.6,
             .sides = 10,
             .skin = AMBER});
    for (int i = 0; i < 5; ++i) {
        // Five spokes, 72 degrees apart, with the level circle stood upright by using c.x as a
        // height. They end at 11, within the thickness of the rim at 11.6.
        Vec c = around(11, 0, i * 72.f);
        beam(r, {.from = {9.6, 40, 0},
                 .to = {9, 40 + c.x, c.z},
                 .shape = {{0, 2.6, 2}, {1, 1.8, 1.6}},
                 .skin = IRON});
    }
    drum(r, {.from = {7.4, 40, 0}, .to = {11.4, 40, 0}, .shape = {{0, 3.6}, {1, 3.2}}, .sides = 5});
    lamp(r, {.at = {11.3, 40, 0}, .wide = 3, .high = 3, .glow = 0xFFA030, .frame = 0});
    clip(r, {.name = "turn",
             .seconds = 1,
             .loop = true,
             .keys = 12,
             .rows = {{0, "wheel roll0"}, {1, "wheel roll360", EVEN}},
             .floor = FREE});
    return r;
}

// Three blue shards in an iron clamp. Each has a light and a dark half, so that its edge is seen.
static Rig crystal() {
    Rig r{.name = "decor_crystal", .hull = 0x50585E, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 14, 0},
             .shape = {{0, 15}, {0.4, 15}, {0.6, 12}, {1, 11}},
             .sides = 6,
             .skin = HULL});
    // Each claw is two beams: one goes up and out to radius 14.6 at y 19, the other in to radius 7
    // at y 26. The second starts at y 17, below the first one's end, so the bend is closed.
    for (float a : {30.f, 150.f, 270.f}) {
        beam(r, {.from = around(13, 4, a),
                 .to = around(14.6f, 19, a),
                 .shape = {{0, 5}, {1, 4}},
                 .skin = IRON});
        beam(r, {.from = around(15, 17, a),
                 .to = around(7, 26, a),
                 .shape = {{0, 4}, {1, 2}},
                 .skin = IRON});  // claws
    }
    struct Shard {
        Vec foot, tip;
        float wide;
    };
    static const Shard shards[3] = {{{0.6, 11, 0.4}, {1.6, 58, -0.6}, 6.6},
                                    {{-4.4, 11.6, -3.6}, {-10, 43, -5.6}, 4.2},
                                    {{3, 11.6, 4.4}, {6.6, 37, 10.4}, 4.4}};
    for (int i = 0; i < 3; ++i) {
        const Shard& s = shards[i];
        // The pivot lies 0.4 of the way from foot to tip, so a yaw turns the shard about its own
        // body and not about the clamp. For the first that is y 11 + 0.4 x 47 = 29.8.
        part(r, "shard" + std::to_string(i), "chassis", mix(s.foot, s.tip, 0.4f));
        for (int half = 0; half < 2; ++half) {
            // Pushes the feet of the two halves to opposite sides, while both still meet at the
            // tip. With wide at 6.6 the factor is 2.24, so each foot moves 1.8 in x and 2.24 in z.
            const Vec aside = Vec{half ? 0.8f : -0.8f, 0, half ? 1.f : -1.f} * (s.wide * 0.34f);
            drum(r, {.from = s.foot + aside,
                     .to = s.tip,
                     .shape = {{0, s.wide * 0.6f},
                               {half ? 0.66f : 0.74f, s.wide * (half ? 0.86f : 0.8f)},
                               {1, 0.1}},
                     .sides = 4,
                     .glow = half ? 0x70C8FFu : 0x3E8CD0u});
        }
    }
    clip(r, {.name = "idle",
             .seconds = 6,
             .loop = true,
             .keys = 24,
             .waves = {{"shard0 y-0.5"},
                       {"shard1 y0.9 x-0.4 yaw3", 1, 0.3},
                       {"shard2 y1 z0.4 yaw-3", 1, 0.6}},
             .floor = FREE});
    return r;
}

// A floor winch; its hook, bent by the load, ends in the eye of the cable.
static Rig chain() {
    Rig r{.name = "decor_chain", .hull = 0x806A50, .texture = 64, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-11, 11},
            .y = {0, 4},
            .z = {-10, 10},
            .top = {.x = {-10, 10}, .z = {-9, 9}},
            .skin = IRON});
    slab(r, {.side = {{-10, 3}, {10, 3}, {7, 17}, {3, 22}, {-3, 22}, {-7, 17}},
             .across = {6, 9},
             .bevel = 0.9,
             .both = true});
    // Ends at z 6.6, inside the cheeks, which span 6 to 9, so its ends do not show. The amber caps
    // start at 8 and are sunk in from outside.
    drum(r, {.from = {0, 13, -6.6},
             .to = {0, 13, 6.6},
             .shape = {{0, 6.4}, {1, 6.4}},
             .skin = GRILLE});  // cable on its drum
    drum(r, {.from = {0, 13, 8},
             .to = {0, 13, 11.4},
             .shape = {{0, 3.4}, {1, 3.4}},
             .sides = 6,
             .skin = AMBER,
             .both = true});
    beam(r, {.from = {2, 15, 0},
             .to = {3.4, 24, 0},
             .shape = {{0, 5, 5}, {1, 4.4, 4.4}},
             .skin = STEEL});
    beam(r, {.from = {4, 22, 0},
             .to = {0.6, 29.6, 0},
             .shape = {{0, 4.4, 4.4}, {1, 4, 4}},
             .skin = STEEL});
    // The ring's centre line comes down to 34 - 6.2 = 27.8, below the hook's end at 29.6, so hook
    // and eye overlap.
    ring(r, {.at = {0, 34, 0},
             .axis = {0, 0, 1},
             .radius = 6.2,
             .wide = 3.4,
             .deep = 4,
             .sides = 8,
             .skin = STEEL});
    return r;
}

// Four blasting tubes in a frame, round an open middle where the warning light burns.
static Rig charge() {
    Rig r{.name = "decor_charge", .hull = 0x9A5430, .texture = 64, .rust = 0.1};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-8.6, 8.6}, .y = {8, 12.4}, .z = {-8.6, 8.6}, .skin = IRON});
    for (float x : {-1.f, 1.f}) {
        for (float z : {-1.f, 1.f}) {
            drum(r, {.from = {x * 7.6f, 5, z * 7.6f},
                     .to = {x * 7.6f, 40, z * 7.6f},
                     .shape = {{0, 3.4}, {0.86, 4.2}, {1, 2.8}},
                     .sides = 6,
                     .skin = HULL});
            // The middle of the foot stops 1.1 above the floor because the beam is still 2.4 thick
            // there; an end at 0 would sink into the ground.
            beam(r, {.from = {x * 6, 10, z * 6},
                     .to = {x * 9.9f, 1.1, z * 9.9f},
                     .shape = {{0, 2.6}, {1, 2.4}},
                     .skin = IRON});  // feet
        }
        box(r, {.x = {x * 10.8f - 1.4f, x * 10.8f + 1.4f},
                .y = {32, 35.4},
                .z = {-10.6, 10.6},
                .skin = IRON});  // clamp
        box(r, {.x = {-10.6, 10.6},
                .y = {32, 35.4},
                .z = {x * 10.8f - 1.4f, x * 10.8f + 1.4f},
                .skin = IRON});
    }
    // The plate ends at 12.4 and the clamp begins at 32, so the band falls on the tubes alone.
    paint(r, {.skin = BRASS, .y = {14, 18}});
    return r;
}

// A leaning iron prop; the worn clamp at its middle is what gives.
static Rig strut() {
    Rig r{.name = "decor_strut", .hull = 0x4A4038, .texture = 64, .rust = 0.8};
    part(r, "chassis", "-", {0, 0, 0});
    // The axis of the prop; the beams are placed as fractions of it, so they follow if top moves.
    // It is about 100 long, which makes 0.01 roughly one unit, and 13.9 over 99 is a lean of 8
    // degrees.
    const Vec foot{0, 0, 0}, top{13.9, 99, 0};
    // Does not follow the axis by itself: its upper face is shifted 0.5 in x by hand, because the
    // axis has moved about 0.56 by y 4.
    box(r, {.x = {-8, 8},
            .y = {0, 4},
            .z = {-7, 7},
            .top = {.x = {-5.6, 6.6}, .z = {-5.4, 5.4}},
            .skin = IRON});
    beam(r, {.from = mix(foot, top, 0.02f),
             .to = mix(foot, top, 0.97f),
             .shape = {{0, 4, 7}, {1, 4, 7}},
             .skin = IRON});
    // The prop leans in x and the offset is in z, so the two rails stay parallel to the core with
    // no correction.
    for (float z : {-3.4f, 3.4f})
        beam(r, {.from = mix(foot, top, 0.03f) + Vec{0, 0, z},
                 .to = mix(foot, top, 0.97f) + Vec{0, 0, z},
                 .shape = {{0, 2.4, 9}, {0.5, 2.4, 10.4}, {1, 2.4, 9}}});
    beam(r, {.from = mix(foot, top, 0.955f),
             .to = top,
             .shape = {{0, 10, 12}, {1, 12, 15}},
             .skin = IRON});
    beam(r, {.from = mix(foot, top, 0.42f),
             .to = mix(foot, top, 0.58f),
             .shape = {{0, 10.4, 13}, {0.2, 12, 14.6}, {0.8, 12, 14.6}, {1, 10.4, 13}},
             .skin = AMBER});
    // Wider than the clamp, 13.6 by 16.6 against 12 by 14.6, so it stands out as a band round the
    // clamp's middle.
    beam(r, {.from = mix(foot, top, 0.485f),
             .to = mix(foot, top, 0.515f),
             .shape = {{0, 13.6, 16.6}, {1, 13.6, 16.6}},
             .skin = IRON});
    return r;
}

// Each name is written here and again in the rig's own name field, and the two agree; rename both.
void make_decor(Maker& make) {
    make("decor_crate", crate());
    make("decor_barrel", barrel());
    make("decor_console", console());
    make("decor_pipes", pipes());
    make("decor_reactor", reactor());
    make("decor_pod", pod());
    make("decor_cocoon", cocoon());
    make("decor_valve", valve());
    make("decor_crystal", crystal());
    make("decor_chain", chain());
    make("decor_charge", charge());
    make("decor_strut", strut());
}
