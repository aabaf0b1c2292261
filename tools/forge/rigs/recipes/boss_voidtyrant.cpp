/*
 * Builds the two-legged boss with the bladed shoulders as three rigs, one per rank.
 * make_boss_voidtyrant calls voidtyrant for each; it creates a Rig, fills it with tyrant_frame and
 * then adds plates, crest or clips according to the rank. The frame has to run first because the
 * other functions attach to its parts or move them by name. The six iris blades before the chest
 * lens are the main moving piece: the frame lays them closed, and the lens pose slides them apart
 * for aiming, firing and reloading.
 */
#include "../kit.h"

// VOID TYRANT, a giant without a face: a wedge of a trunk on a narrow waist, a shuttered lens in
// its chest, two blades as high as itself.
static void tyrant_frame(Rig& r) {
    // The root of the rig; the hips hang from it and the trunk turns on it, so a chassis offset
    // moves the entire figure.
    part(r, "chassis", "-", {0, 60, 0});
    drum(
        r,
        {.from = {0, 54, 0}, .to = {0, 63, 0}, .shape = {{0, 10}, {0.4, 14}, {1, 12}}, .sides = 8});
    // A face outline lists z and y, and across gives the range in x, here a plate standing in
    // front of the hips.
    slab(r, {.face = {{-9, 62}, {9, 62}, {6, 46}, {0, 41}, {-6, 46}},
             .across = {8, 15},
             .bevel = 1.6});  // apron
    beam(
        r,
        {.from = {-10, 61, 0}, .to = {-17, 44, 0}, .shape = {{0, 16, 5}, {1, 8, 3}}, .skin = TRIM});

    part(r, "body", "chassis", {0, 65, 0});
    // The waist runs from y 61, inside the hip drum that ends at 63, to 76, inside the trunk that
    // starts at 72. Both overlaps hide the joint when the body nods.
    drum(r, {.from = {0, 61, 0},
             .to = {0, 76, 0},
             .shape = {{0, 9}, {0.5, 8}, {1, 11}},
             .sides = 8,
             .skin = RUBBER,
             .open = true});
    slab(
        r,
        {.face =
             {{-18, 106}, {18, 106}, {25, 99}, {22, 88}, {12, 72}, {-12, 72}, {-22, 88}, {-25, 99}},
         .across = {-14, 9},
         .bevel = 3.4,
         .slope = 4});
    // Between y 73 and 95 the outline draws back to x 18 while its lips reach 31 above and 27
    // below. That notch is the room for socket, lens and iris.
    slab(r, {.side = {{-6, 104},
                      {8, 108},
                      {23, 105},
                      {31, 98.6},
                      {30, 96.4},
                      {18, 95},
                      {18, 73},
                      {27, 71},
                      {25, 66},
                      {8, 66},
                      {-8, 71}},
             .across = {-13, 13},
             .bevel = 2.4,
             .slope = 4});  // breast, a jaw round the lens
    slab(r, {.side = {{-20, 98}, {-14, 109}, {-4, 108}, {-4, 96}, {-8, 74}, {-14, 77}},
             .across = {-8, 8},
             .skin = GRILLE});  // spine
    drum(r, {.from = {14, 84, 0},
             .to = {27.4, 84, 0},
             .shape = {{0, 17.6}, {1, 13.8}},
             .sides = 8,
             .skin = TRIM});  // socket of the lens
    ring(r, {.at = {30.8, 84, 0},
             .axis = {1, 0, 0},
             .radius = 12.8,
             .wide = 4,
             .deep = 7.2,
             .sides = 10,
             .skin = STEEL});
    beam(r, {.from = {-4, 96, 20},
             .to = {-4, 97, 30},
             .shape = {{0, 14, 14}, {1, 10, 10}},
             .skin = IRON,
             .both = true});  // shoulders

    // The lens is a stack of glowing discs, each starting slightly inside the one behind: the
    // second at x 29 against 29.2, the third at 30.4 against 30.8. The front ends at x 31, just
    // where the iris blades begin.
    part(r, "weak", "body", {14, 84, 0});
    beam(r, {.from = {15.4, 84, 0}, .to = {29, 84, 0}, .shape = {{0, 2}, {1, 2}}, .skin = IRON});
    drum(r, {.from = {27, 84, 0},
             .to = {29.2, 84, 0},
             .shape = {{0, 11.6}, {1, 9.4}},
             .sides = 10,
             .glow = 0xFF991F});
    drum(r, {.from = {29, 84, 0},
             .to = {30.8, 84, 0},
             .shape = {{0, 9.2}, {0.3, 9.2}, {1, 3.4}},
             .sides = 10,
             .glow = 0xB050FF});
    drum(r, {.from = {30.4, 84, 0},
             .to = {31, 84, 0},
             .shape = {{0, 3.8}, {1, 3.4}},
             .sides = 6,
             .glow = 0xF4E4FF});
    // Six wedges of 60 degrees close the circle. The constants are radians: 1.0472 is 60 degrees
    // and 0.5236 is 30, so blade i is centred on 60 * i and reaches 30 to either side.
    for (int i = 0; i < 6; ++i) {
        const float a = 1.0472f * i, b = a + 0.5236f, c = a - 0.5236f;
        // Turns an angle and a distance into z and y about the lens centre at y 84. Angle 0 points
        // to the right along z, so iris_1 is the right-hand blade and iris_2 lies 60 degrees above
        // it.
        auto at = [](float w, float far) { return Spot{far * cosine(w), 84 + far * sine(w)}; };
        part(r, "iris_" + std::to_string(i + 1), "body", {26, 84, 0});
        // The inner corners stop at 3.4 from the centre, leaving a small hole through which the
        // brightest disc shows. Odd blades are 0.2 thicker, so neighbouring front faces never lie
        // in one plane.
        slab(r, {.face = {at(b, 3.4f), at(b, 14.4f), at(c, 14.4f), at(c, 3.4f)},
                 .across = {31, 32 + 0.2f * (i % 2)},
                 .skin = TRIM});
    }
    // An empty marker ahead of the closed iris, whose thickest blades end at x 32.2. It belongs to
    // the body, so it stays put when the blades slide.
    part(r, "muzzle", "body", {33, 84, 0});

    part(r, "head", "body", {2, 103, 0}, 0.08);
    drum(r, {.from = {3, 97.4, 0},
             .to = {4, 107, 0},
             .shape = {{0, 5}, {1, 4}},
             .sides = 6,
             .skin = RUBBER});
    // The thin outline spans only 3.4 either side of the middle; the mirrored cheeks below begin
    // at 2.6 and so are sunk 0.8 into it.
    slab(r, {.side = {{-3, 106}, {-2, 119}, {1, 120}, {9, 111}, {14.6, 101}, {8, 100}},
             .across = {-3.4, 3.4},
             .bevel = 1.4,
             .slope = 2});  // a blade where a face should be
    slab(r, {.side = {{-4, 107}, {-3, 115}, {3, 114.6}, {10, 108}, {9, 102}},
             .across = {2.6, 6.6},
             .bevel = 1,
             .skin = TRIM,
             .both = true});

    pair(r, "armor_r", "armor_l", "body", {0, 88, 12});
    beam(r,
         {.from = {2, 92, 14}, .to = {3, 92, 22}, .shape = {{0, 10, 8}, {1, 7, 6}}, .skin = IRON});
    // The blade is two boxes stacked. The top of this one has the same x and z ranges as the foot
    // of the next, and they overlap from y 95 to 96; change one edge and the other must follow.
    box(r, {.x = {6, 10},
            .y = {47, 96},
            .z = {21, 24},
            .top = {.x = {8, 13}, .z = {14.5, 34}},
            .out = {.x = {-4, 0}},
            .bevel = 1.2});  // blade, swept back on its outside
    box(r, {.x = {8, 13},
            .y = {95, 130},
            .z = {14.5, 34},
            .top = {.x = {5, 8}, .z = {19, 32}},
            .out = {.x = {-4, 0}, .y = {95, 119}},
            .bevel = 1.2});

    // The arm is a chain of bicep, elbow and fist, each the child of the one before, with pivots
    // stepping from y 96 to 74 to 56.
    pair(r, "bicep_r", "bicep_l", "body", {-4, 96, 28}, 0.04);
    drum(r, {.from = {-4, 97, 25},
             .to = {-4, 97, 37},
             .shape = {{0, 8.4}, {0.7, 9}, {1, 6}},
             .sides = 6,
             .skin = TRIM});
    beam(r, {.from = {-4, 95, 32},
             .to = {-10, 74, 34},
             .shape = {{0, 6, 6}, {1, 5.4, 5.4}},
             .skin = IRON});
    // A shell round the thinner bone above. It stops at y 79 while the bone goes on to 74, which
    // leaves the elbow drum uncovered.
    beam(r, {.from = {-5, 96, 33},
             .to = {-9.6, 79, 34.6},
             .shape = {{0, 9, 11}, {0.4, 10.5, 13}, {1, 7.6, 9}},
             .cut = 0.35});
    pair(r, "elbow_r", "elbow_l", "bicep_r", {-10, 74, 34}, 0.05);
    drum(r,
         {.from = {-10, 74, 29}, .to = {-10, 74, 39}, .shape = {{0, 5.4}, {1, 5.4}}, .sides = 6});
    // Starts behind and above the elbow pivot at x -10, y 74, so the forearm has a stub that
    // projects past the joint.
    beam(r, {.from = {-15, 79, 34},
             .to = {6, 58.5, 34},
             .shape = {{0, 8, 7}, {0.3, 13, 14}, {0.85, 11, 11}, {1, 8, 8}},
             .cut = 0.35});
    pair(r, "fist_r", "fist_l", "elbow_r", {8, 56, 34});
    box(r, {.x = {4, 15},
            .y = {50, 61},
            .z = {28, 40},
            .top = {.x = {3, 13}},
            .bevel = 1.4,
            .skin = TRIM});
    paint(r, {.skin = AMBER, .y = {56.5, 62}});
    // Three claws spaced 4.4 apart about z 34, the middle of the fist.
    for (float z : {29.6f, 34.f, 38.4f})
        beam(r, {.from = {13, 56, z},
                 .to = {15.6, 44, z},
                 .shape = {{0, 3.8, 5.4}, {1, 1, 1.4}},
                 .skin = STEEL});  // claws
    // A fourth claw, set back at x 5 against 13 for the others and on the inner side of the fist.
    beam(r, {.from = {5, 54, 31},
             .to = {7, 43, 29.6},
             .shape = {{0, 4, 5}, {1, 1, 1.4}},
             .skin = STEEL});
    // Arms are linked for both sides and with the body as a fourth name, whereas the leg below
    // gives only its right-hand chain. The clips place the fists and never name bicep or elbow.
    limb(r, "bicep_r", "elbow_r", "fist_r", "body");
    limb(r, "bicep_l", "elbow_l", "fist_l", "body");

    pair(r, "leg_r", "leg_l", "chassis", {0, 58, 14});
    drum(r, {.from = {0, 58, 8}, .to = {0, 58, 21}, .shape = {{0, 7.4}, {1, 7.4}}, .sides = 7});
    beam(r, {.from = {-4, 61, 15.4},
             .to = {19, 38.4, 16.4},
             .shape = {{0, 9, 10}, {0.35, 16, 19}, {1, 10, 11}},
             .cut = 0.35});
    // The knee stands forward at x 20 and the ankle back at -8, so the leg is bent even at rest.
    pair(r, "leg_r_shin", "leg_l_shin", "leg_r", {20, 37, 16});
    drum(r,
         {.from = {20, 37, 9.6}, .to = {20, 37, 22.4}, .shape = {{0, 5.8}, {1, 5.8}}, .sides = 6});
    beam(r,
         {.from = {19, 36, 16}, .to = {-8, 10, 16}, .shape = {{0, 6, 6}, {1, 6, 6}}, .skin = IRON});
    // Runs parallel to the shin but 7 further forward, so it guards the front and leaves the bone
    // visible from behind.
    beam(r, {.from = {26, 43, 16},
             .to = {-1, 14.6, 16},
             .shape = {{0, 6, 3}, {0.25, 14.6, 13}, {1, 9, 8}},
             .cut = 0.35});  // greave
    pair(r, "leg_r_foot", "leg_l_foot", "leg_r_shin", {-8, 10, 16});
    drum(r, {.from = {-8, 13, 16}, .to = {-5, 3, 16}, .shape = {{0, 5}, {1, 6.4}}, .sides = 6});
    // The two halves of the hoof cover z 17.2 to 23 and 9 to 14.8. The cleft between them is 2.4
    // wide and centred on the ankle at z 16.
    slab(r, {.side = {{-15, 0.2}, {-12, 7}, {-5, 11}, {4, 8}, {12, 0.2}},
             .across = {17.2, 23},
             .bevel = 1.4});  // cloven hoof
    slab(r, {.side = {{-15, 0.2}, {-12, 7}, {-5, 11}, {4, 8}, {12, 0.2}},
             .across = {9, 14.8},
             .bevel = 1.4});
    limb(r, "leg_r", "leg_r_shin", "leg_r_foot");
}

// Armoured: plates on crown, shoulders, back, forearms and hips; never before the lens.
static void tyrant_plates(Rig& r) {
    // Overrides the hull value given in voidtyrant for this rank alone.
    r.hull = 0x322E42;
    part(r, "plate0", "head", {4, 112, 0});
    slab(r, {.side = {{-6, 108}, {-5, 123}, {1, 124}, {12, 113}, {10, 110}, {0, 116}, {-1, 108}},
             .across = {-5.6, 5.6}});
    // Attached to the body and not to the bicep, so the shoulder plates stay level while the arms
    // swing beneath them.
    pair(r, "plate1", "plate2", "body", {-4, 106, 28});
    box(r, {.x = {-11, 9},
            .y = {100, 110},
            .z = {19, 44},
            .top = {.x = {-8, 6}, .z = {20, 38}},
            .bevel = 1.6});
    // Begins at x -25 and ends at -19, overlapping the back of the spine at -20 by 1. The next
    // plate ends at y 89 where this one starts at 91, so a strip of spine shows between.
    part(r, "plate3", "body", {-18, 100, 0});
    slab(r, {.face = {{-17, 109}, {17, 109}, {21, 101}, {14, 91}, {-14, 91}, {-21, 101}},
             .across = {-25, -19},
             .bevel = 1.6});
    part(r, "plate4", "body", {-14, 80, 0});
    slab(r, {.face = {{-13, 89}, {13, 89}, {9, 71}, {-9, 71}}, .across = {-21, -15}});
    // Hung on the elbow part, so it goes with the forearm; its slope copies the forearm's, set 4
    // further out.
    pair(r, "plate5", "plate6", "elbow_r", {-4, 70, 38});
    beam(r, {.from = {-16, 81, 38},
             .to = {5, 60, 38},
             .shape = {{0, 9, 12}, {0.3, 9, 17}, {1, 7, 12}},
             .skin = HULL});
    paint(r, {.skin = HAZARD, .x = {2, 12}});
    part(r, "plate7", "chassis", {0, 60, 0});
    slab(r,
         {.plan =
              {{-16, -9}, {-16, 9}, {-8, 17}, {10, 17}, {18, 10}, {18, -10}, {10, -17}, {-8, -17}},
          .across = {53, 64}});
}

// Champion, also the giant: each blade splits into three, a ring of light hangs in the crown.
static void tyrant_crest(Rig& r) {
    r.hull = 0x2C283A;
    r.finest = 2;
    // Children of the blade, so the extra points unfold with it and the armor poses need no change
    // for this rank.
    pair(r, "tip_r", "tip_l", "armor_r", {2, 112, 26});
    // The two added points part as they rise: this one ends at z 41 to 44, the next at 27 to 30.
    // Both reach y 142, above the main blade's 130.
    box(r, {.x = {-4, 1},
            .y = {102, 142},
            .z = {27, 39},
            .top = {.x = {-12, -8}, .z = {41, 44}},
            .skin = STEEL});
    box(r, {.x = {0, 5},
            .y = {110, 142},
            .z = {17, 27},
            .top = {.x = {-7, -3}, .z = {27, 30}},
            .skin = STEEL});
    // Starts at y 131, so just the last part of the added points gets the colour.
    paint(r, {.skin = AMBER, .y = {131, 144}});
    part(r, "band", "head", {3, 110, 0});
    // The axis leans forward by 0.35 to 1, about 19 degrees, which dips the front of the ring. At
    // radius 8.6 round x 3.4 it passes clear of the head's blade without touching it.
    ring(r, {.at = {3.4, 110, 0},
             .axis = {0.35, 1, 0},
             .radius = 8.6,
             .wide = 1.6,
             .deep = 2.6,
             .sides = 10,
             .glow = 0xFFB040});
}

static void tyrant_clips(Rig& r) {
    // Each blade slides 8 straight outward along its own angle. For iris_2 at 60 degrees that is 8
    // * 0.5 = 4 in z and 8 * 0.866 = 6.9 in y. Change the number or order of blades in the frame
    // and these offsets no longer fit.
    pose(r, "lens",
         "iris_1 z8; iris_2 z4 y6.9; iris_3 z-4 y6.9; iris_4 z-8; iris_5 z-4 y-6.9; iris_6 z4 "
         "y-6.9");
    // A name without a side moves both feet, and a sided name adds to it: the left foot ends at x
    // 2 - 6 = -4, the right one at 2, a staggered stance.
    pose(r, "planted", "chassis y-7; leg_foot z9 x2; leg_l_foot x-6");
    pose(r, "unfolded", "planted; body nod3; armor z12 y10 roll44 yaw14; fist x-8 y6 z10");
    // Repeats the armor offsets of unfolded exactly, so the blades hold still while the fists come
    // up and the iris opens. Alter one and the other must follow.
    pose(r, "cupped",
         "planted; lens; chassis x3 y-3 nod-4; body nod-3; armor z12 y10 roll44 yaw14; fist x20 "
         "y27 z-7 nod80 yaw-14");
    // Wound up to the rear, with body nod36 and the right fist raised by 34. The struck pose below
    // reverses it to body nod-30 and the fist at -2, and the gap between them gives the blow its
    // sweep.
    pose(r, "blow_told",
         "chassis x-16 y-30 roll-4; body nod36; head nod-10; fist_r x16 y34 z-4 nod130; fist_l x14 "
         "y14 z4 nod40; leg_l_foot x12 y0.6 z6; leg_r_foot x-10 y0.6 z6");
    pose(r, "struck",
         "chassis x8 y-16 nod-16 yaw-8; body nod-30 yaw-18; head nod22; fist_r x28 y-2 z-18 nod60; "
         "fist_l x-16 y16 z12; leg_l_foot x10 y0.6; leg_r_foot x-14 y0.6");
    // Includes lens, so the iris is open in each row that uses this pose.
    pose(r, "rail_told", "lens; chassis y-3; leg_foot z8; fist x-6 y32 z40 out86; armor z4 roll8");
    pose(r, "kneeling",
         "chassis x4 y-22 nod-6; body nod-12; head nod-14; leg_l_foot x14; leg_r_foot x-24 nod-40; "
         "fist x10 y-8");
    pose(r, "broken",
         "chassis x-14 y-33 nod-16; body nod-52 roll6; head nod-10 yaw16; leg_foot x-24 z4 nod-50; "
         "fist x12 y0 z12 nod20; armor_r z4 roll20; armor_l roll8");

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"armor roll3 z0.6"}, {"chassis y-0.6"}, {"head yaw2", 1, 0.2}}});
    // Each foot is planted for 0.55 of the loop, more than half, so both are down for 0.05 of it,
    // or 0.12 seconds, at each change. The steps fall at 0 and 1.2, matching the feet's offsets of
    // 0 and 0.5.
    clip(r, {.name = "walk",
             .seconds = 2.4,
             .loop = true,
             .keys = 36,
             .rows = {{0, "chassis y-5 nod-2; body nod-2; head nod4"}},
             .waves = {{"chassis y2", 2, 0.55},
                       {"chassis yaw6; body yaw-8; head yaw2", 1, 0.25},
                       {"chassis z2.4 roll2.5"},
                       {"armor roll1.5", 2, 0.6}},
             .events = {{0, "step"}, {1.2, "step"}},
             .gait = {.ground = 100,
                      .planted = 0.55,
                      .lift = 14,
                      .shift = 4,
                      .toe = 26,
                      .feet = {{"leg_r_foot", 0}, {"leg_l_foot", 0.5}}}});
    // The blades open to the same offsets as in unfolded, then snap shut at 0.6, where the lock
    // event falls.
    clip(r, {.name = "alert",
             .seconds = 1,
             .keys = 16,
             .rows = {{0, ""},
                      {0.22, "chassis y3; body nod4; armor z12 y10 roll44 yaw14; head nod6", BRAKE},
                      {0.45, "chassis y3; body nod4; armor z12 y10 roll42 yaw14; head nod6"},
                      {0.6, "chassis y-2; body nod-4; armor roll-3", STRIKE},
                      {1, ""}},
             .events = {{0.6, "lock"}}});
    // Ends on unfolded, the pose that hold loops on and that aim and undeploy start from. Keep
    // these four in step when that pose changes.
    clip(r, {.name = "deploy",
             .seconds = 0.9,
             .rows = {{0, ""},
                      {0.2, "chassis y3 x-2; leg_r_foot y8 z5"},
                      {0.38, "planted; chassis y-3", STRIKE},
                      {0.6, "unfolded", SETTLE},
                      {0.9, "unfolded"}},
             .events = {{0.6, "lock"}}});
    clip(r, {.name = "hold",
             .seconds = 1,
             .loop = true,
             .rows = {{0, "unfolded"}},
             .waves = {{"armor roll2"}, {"chassis y-0.6", 1, 0.2}}});
    // The iris opens within the first 0.34 seconds, since cupped includes lens and unfolded does
    // not.
    clip(r,
         {.name = "aim",
          .seconds = 1,
          .rows = {
              {0, "unfolded"}, {0.34, "cupped", SETTLE}, {1, "cupped; chassis x1; body nod-1"}}});
    // Opens on the last row of aim. The waves shake the body 13 times and the chassis 9 times,
    // uneven counts that keep the tremor from looking regular. With 36 keys there are under three
    // to a shake, so fewer would blur it.
    clip(r, {.name = "beam",
             .seconds = 1.8,
             .keys = 36,
             .rows = {{0, "cupped; chassis x1; body nod-1"},
                      {0.12, "cupped; chassis x-4 nod3; body nod4", BRAKE},
                      {1.6, "cupped; chassis x-3 nod2; body nod2"},
                      {1.8, "cupped; chassis x-1"}},
             .waves = {{"body yaw0.9; fist y0.5", 13}, {"chassis y0.5; armor roll1.6", 9, 0.2}}});
    clip(r, {.name = "undeploy",
             .seconds = 0.7,
             .rows = {{0, "unfolded"}, {0.35, "planted; armor roll-2", STRIKE}, {0.7, ""}}});
    // The closing row is also the opening row of attack_claw, down to the small yaw and fist
    // offsets.
    clip(r, {.name = "windup_claw",
             .seconds = 0.75,
             .keys = 30,
             .rows = {{0, ""},
                      {0.12, "chassis y-3; fist_r x22 y40 z8 nod70; fist_l x6 y6 nod16"},
                      {0.3, "blow_told", BRAKE},
                      {0.75, "blow_told; body yaw3; fist_r x-2 y1"}}});
    // The hit event shares its time with the struck row, so moving one means moving the other.
    clip(r, {.name = "attack_claw",
             .seconds = 0.75,
             .keys = 38,
             .rows = {{0, "blow_told; body yaw3; fist_r x-2 y1"},
                      {0.1, "blow_told; chassis x4; body nod-6 yaw-10; fist_r x14 y4"},
                      {0.2, "struck", STRIKE},
                      {0.3, "struck; chassis y1.6; body nod3"},
                      {0.75, ""}},
             .events = {{0.2, "hit"}}});
    // The iris is open from 0.2 on and the pose is held from 0.6 to 1.7, a long warning before the
    // shot.
    clip(r, {.name = "windup",
             .seconds = 1.7,
             .rows = {{0, ""},
                      {0.2, "lens; chassis y-2; fist x-2 y8 z10", BRAKE},
                      {0.6, "rail_told", SETTLE},
                      {1.7, "rail_told"}}});
    // The shot comes at 0.02, just before the kick peaks at 0.03. It starts and ends on rail_told,
    // so it follows windup without a jump.
    clip(r, {.name = "attack",
             .seconds = 0.4,
             .keys = 20,
             .rows = {{0, "rail_told"},
                      {0.03, "rail_told; chassis x-8 nod9; body nod8; fist x-7 y6; armor roll14",
                       BRAKE},
                      {0.16, "rail_told; chassis x-5 nod5; body nod3; armor roll6"},
                      {0.4, "rail_told", SETTLE}},
             .events = {{0.02, "fire"}}});
    // The rows up to 0.7 keep the iris open. At 0.9 lens is gone from the row, so the blades have
    // slid shut by the time of the lock event.
    clip(r, {.name = "reload",
             .seconds = 1.2,
             .rows = {{0, "lens; chassis y-3; fist z10 y6"},
                      {0.25,
                       "lens; chassis y-6 nod-3; body nod-8; head nod-8; armor z10 y4 yaw50 "
                       "roll12; fist y2 z6",
                       SETTLE},
                      {0.7,
                       "lens; chassis y-5 nod-3; body nod-6; head nod-6; armor z10 y4 yaw54 "
                       "roll12; fist y2 z6"},
                      {0.9, "chassis y1; body nod3; armor roll-2", STRIKE},
                      {1.2, ""}},
             .events = {{0.9, "lock"}}});
    hurt(r, 0.8);
    // The body first drops to its knees at 0.7, rises by 2, then falls into broken, rebounds by 3
    // and settles there. The iris opens in the row at 0.25 only.
    clip(r, {.name = "death",
             .seconds = 2,
             .keys = 36,
             .rows = {{0, ""},
                      {0.25,
                       "lens; chassis x-6 y2 nod6; body nod14 yaw-8; head nod16; fist x-10 y20 z24 "
                       "out40; armor z8 roll30",
                       BRAKE},
                      {0.7, "kneeling; armor roll10", STRIKE},
                      {0.95, "kneeling; chassis y2; body nod4 roll6; head nod8"},
                      {1.45, "broken", STRIKE},
                      {1.56, "broken; chassis y3 nod3; head nod10; fist y4", BRAKE},
                      {1.75, "broken", STRIKE}}});
}

static Rig voidtyrant(Rank rank) {
    Rig r{.name = "boss_voidtyrant", .hull = 0x46425A, .texture = 256, .finest = 1.25, .rust = 0};
    // Shared by all ranks and needed before the rest, because the extras name parts such as head,
    // armor_r and elbow_r as parents.
    tyrant_frame(r);
    if (rank == ARMOURED) tyrant_plates(r);
    if (rank == CHAMPION) tyrant_crest(r);
    // The common rig alone gets the clips; the other two have the same frame parts under the same
    // names.
    if (rank == COMMON) tyrant_clips(r);
    return r;
}

void make_boss_voidtyrant(Maker& make) {
    // The names differ only by suffix, while the rig inside keeps the plain name for each rank.
    make("boss_voidtyrant", voidtyrant(COMMON));
    make("boss_voidtyrant_armoured", voidtyrant(ARMOURED));
    make("boss_voidtyrant_champion", voidtyrant(CHAMPION));
}
