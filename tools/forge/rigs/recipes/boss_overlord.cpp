/*
 * Builds the four-legged boss as three rigs, one per rank, from named parts that each have a pivot
 * and solids hung on them. make_boss_overlord asks overlord for each rank; overlord starts a fresh
 * Rig, lets overlord_frame lay the parts common to all ranks, then adds that rank's extras or
 * clips. The Rig is the state they share, and new shapes join its current part, so the order of
 * calls matters. The frame must come first, because plates, crest and clips refer to its parts by
 * name. In the coordinates x runs forward, y up and z to the right.
 */
#include "../kit.h"

// OVERLORD, a fortress on four piles, missile boxes on its shoulders like a yoke, a small cap with
// three lamps.
static void overlord_leg(Rig& r, const std::string& right, const std::string& left,
                         float s) {  // s: 1 front, -1 rear
    // Only x is multiplied by s, so the rear leg is the front one mirrored fore and aft: the hip
    // sits at x 16 for s = 1 and at -16 for s = -1. Shapes are given for the right leg alone, on
    // the positive z side.
    pair(r, right, left, "chassis", {16 * s, 52, 20});
    drum(r, {.from = {16 * s, 52, 12},
             .to = {16 * s, 52, 28},
             .shape = {{0, 8.5}, {1, 8.5}},
             .sides = 6});
    // The thigh climbs from the hip at y 52 to a knee at y 60. It ends at x 36, past the knee
    // pivot at 34, so thigh and knee drum overlap.
    beam(r, {.from = {11 * s, 49, 22},
             .to = {36 * s, 61, 25.4},
             .shape = {{0, 10, 14}, {0.4, 14, 19}, {1, 9, 10}},
             .cut = 0.35});
    // Shin and foot name only the right-hand part as parent, though each call makes a left part as
    // well.
    pair(r, right + "_shin", left + "_shin", right, {34 * s, 60, 25});
    // Joint drums lie along z with the pivot in the middle: 16.4 to 33.6 centres on 25, so bending
    // the knee turns the drum about its own axis.
    drum(r, {.from = {34 * s, 60, 16.4},
             .to = {34 * s, 60, 33.6},
             .shape = {{0, 7}, {1, 7}},
             .sides = 7});
    beam(r, {.from = {34 * s, 62, 25},
             .to = {40 * s, 9, 26},
             .shape = {{0, 8, 8}, {1, 7.4, 7.4}},
             .skin = IRON});
    // The f on 42.4 keeps the product a float. Without it the product with s would be a double,
    // which brace initialisation refuses to narrow into a float.
    beam(r, {.from = {38 * s, 72, 25.2},
             .to = {42.4f * s, 17, 26},
             .shape = {{0, 12, 9}, {0.26, 15.5, 13.5}, {1, 11, 8}},
             .cut = 0.35});  // pile
    beam(r, {.from = {29 * s, 53, 25},
             .to = {36 * s, 13, 26},
             .shape = {{0, 3.4}, {1, 2.4}},
             .skin = STEEL});  // ram
    pair(r, right + "_foot", left + "_foot", right + "_shin", {40 * s, 11, 26});
    drum(r, {.from = {40 * s, 13.5, 26},
             .to = {40 * s, 1.5, 26},
             .shape = {{0, 5.4}, {0.35, 5.8}, {1, 9}},
             .sides = 6,
             .skin = TRIM});
    for (float turn : {-2.1f, 0.f, 2.1f}) {  // three toes, one of them ahead
        // The angles are radians, 2.1 being about 120 degrees. Since s flips x only, the toe at
        // turn 0 points forward on a front foot and backward on a rear one.
        float x = cosine(turn) * s, z = sine(turn);
        // Toes reach 12.5 along x but only 9.4 along z, so the foot is longer than it is wide. For
        // s = 1 the leading toe runs from x 44 to 52.5, and the two others end near x 33.7.
        beam(r, {.from = {40 * s + 4 * x, 3.5, 26 + 4 * z},
                 .to = {40 * s + 12.5f * x, 1.9, 26 + 9.4f * z},
                 .shape = {{0, 8, 7}, {1, 5, 3.4}},
                 .skin = AMBER});
    }
    // The clips move a leg by its _foot parts and never name thigh or shin. The three names must
    // match the parts made above, and renaming a foot means changing the poses and the gait as
    // well.
    limb(r, right, right + "_shin", right + "_foot");
}

static void overlord_frame(Rig& r) {
    // The parent "-" marks the root. Everything else hangs from the chassis directly or through
    // other parts, so a chassis offset in a pose carries the trunk, head and guns with it.
    part(r, "chassis", "-", {0, 52, 0});
    // A plan outline lists x and z, with across giving the range in y; side outlines below list x
    // and y, with across in z.
    slab(r,
         {.plan =
              {{-20, -14}, {-20, 14}, {-8, 10}, {8, 10}, {20, 14}, {20, -14}, {8, -10}, {-8, -10}},
          .across = {45, 55},
          .bevel = 2,
          .skin = IRON});
    drum(r, {.from = {0, 46, 0},
             .to = {0, 38, 0},
             .shape = {{0, 9}, {0.6, 8}, {1, 4.6}},
             .skin = TRIM});  // sump

    part(r, "body", "chassis", {0, 56, 0});
    // The chassis slab ends at y 55 and the trunk begins at y 57. The ring spans 53 to 59 and so
    // bridges that gap.
    drum(r, {.from = {0, 53, 0},
             .to = {0, 59, 0},
             .shape = {{0, 14}, {1, 14}},
             .sides = 10,
             .skin = RUBBER,
             .open = true});  // ring that hides the turn
    slab(r,
         {.side =
              {{-21, 88}, {-14, 96}, {10, 96}, {19, 88}, {14, 82}, {11, 58}, {-15, 57}, {-21, 67}},
          .across = {-17, 17},
          .bevel = 3,
          .slope = 4});
    // Starts at z 15 although the trunk reaches 17, so the flank is sunk 2 into it and no seam
    // opens between them.
    slab(r, {.side = {{-17, 84}, {-9, 90}, {8, 89}, {15, 80}, {12, 64}, {-12, 62}, {-17, 68}},
             .across = {15, 22},
             .bevel = 2.4,
             .slope = 3,
             .both = true});
    // Ends at z 24, while the missile boxes begin at z 22, so yoke and box overlap by 2.
    beam(r, {.from = {0, 90, 14},
             .to = {2, 92, 24},
             .shape = {{0, 18, 15}, {1, 13, 11}},
             .skin = IRON,
             .both = true});  // yoke
    box(r, {.x = {-27, -19},
            .y = {66, 90},
            .z = {-13, 13},
            .top = {.x = {-24, -18}},
            .skin = GRILLE});  // radiator
    drum(r, {.from = {-17, 90, 8},
             .to = {-21, 109, 9},
             .shape = {{0, 3.4}, {1, 4.4}},
             .sides = 6,
             .skin = SOOT,
             .both = true});  // stacks

    // The x range is a little wider than the trunk, which runs from -21 to 19, so the band takes
    // in both its ends. Widen it if the trunk outline grows.
    paint(r, {.skin = TRIM, .x = {-22, 20}, .y = {56, 66}});
    paint(r, {.skin = GRILLE, .x = {-12, 3}, .y = {75, 84}, .z = {20, 23}});
    paint(r, {.skin = RUST, .x = {-22, -13}, .y = {90, 97}});

    part(r, "weak", "body", {10, 66, 0});
    box(r, {.x = {10, 24},
            .y = {55, 77},
            .z = {-14, 14},
            .front = {.y = {56, 76}, .z = {-13, 13}},
            .skin = BRASS});  // furnace of the gun
    // The slits are 3.4 apart and 2.5 high, which leaves 0.9 of grate between them. They sit at x
    // 24, the front face of the furnace box.
    for (float y : {60.2f, 63.6f, 67.f})
        lamp(r, {.at = {24, y, 8.4},
                 .wide = 8,
                 .high = 2.5,
                 .glow = 0xFF8A20,
                 .frame = 0,
                 .both = true});  // slits of its grate
    paint(r, {.skin = SOOT, .x = {23.6, 25}, .z = {3, 13.4}});
    part(r, "barrel", "body", {12, 70, 0});
    // Each shape entry is a fraction of the length and a radius. The step from 0.78 to 0.8 of the
    // 27 units puts a thicker collar from about x 33.6 to the tip.
    drum(r, {.from = {12, 70, 0},
             .to = {39, 70, 0},
             .shape = {{0, 4}, {0.78, 4}, {0.8, 5.2}, {1, 5.2}},
             .sides = 6,
             .skin = STEEL});
    paint(r, {.skin = SOOT, .x = {38.9, 40}, .y = {66.5, 73.5}, .z = {-3.5, 3.5}});  // bore
    // Belongs to the barrel and slides with its recoil. At 4.6 either side it clears the armour
    // cheeks, which begin at z 4.8, by 0.2, and its top at y 76 passes under the bridge at 76.5.
    box(r, {.x = {24, 30},
            .y = {61, 76},
            .z = {-4.6, 4.6},
            .front = {.y = {63, 75}, .z = {-4, 4}},
            .skin = TRIM});  // fills the slot of the mantlet
    // Carries no shape and only marks a point at the barrel's tip. As a child of the barrel it
    // follows recoil and roll; move it whenever the barrel's length changes.
    part(r, "muzzle", "barrel", {39, 70, 0});
    // This hatch covers the furnace. The poses lift it by 16, which brings its lower edge from y
    // 55 to 71, above the top slit's upper edge at 68.25, so a smaller lift would leave slits
    // covered.
    part(r, "armor_1", "body", {14, 70, 0});
    box(r, {.x = {13, 30},
            .y = {55, 85},
            .z = {4.8, 16},
            .top = {.x = {13, 26}},
            .front = {.y = {58, 83}, .z = {4.8, 13}},
            .bevel = 1.6,
            .skin = STEEL,
            .both = true});
    box(r, {.x = {14, 31}, .y = {76.5, 85}, .z = {-6, 6}, .top = {.x = {14, 26}}, .skin = STEEL});
    paint(r, {.skin = HAZARD, .x = {20, 32}, .y = {80.5, 86}, .z = {-17, 17}});

    part(r, "head", "body", {7, 97, 0}, 0.1);
    drum(r, {.from = {12, 95, 0}, .to = {12, 99, 0}, .shape = {{0, 8}, {1, 7}}, .open = true});
    slab(r, {.side = {{3.6, 98}, {5, 108}, {14, 109}, {23, 104.5}, {24.4, 98.5}, {21, 97}},
             .across = {-9, 9},
             .bevel = 2.2,
             .slope = 3});
    lamp(
        r,
        {.at = {23, 101.3, 0}, .wide = 3.4, .high = 4.4, .glow = 0xFF5A38, .nod = 6, .frame = 0.7});
    // With the middle lamp spanning 1.7 each way and these starting at z 3.1, there is 1.4 between
    // neighbours.
    lamp(r, {.at = {23, 101.3, 4.7},
             .wide = 3.2,
             .high = 3,
             .glow = 0xFF5A38,
             .nod = 6,
             .frame = 0.7,
             .both = true});

    // The pivot is at z 22, on the inner wall of the box where the yoke meets it, so the box nods
    // about its mounting and not about its own middle.
    pair(r, "gun_r", "gun_l", "body", {0, 88, 22}, 0.06);
    box(r, {.x = {-8, 22},
            .y = {82, 105},
            .z = {22, 45},
            .top = {.x = {-6, 20}},
            .front = {.y = {84, 104}, .z = {23, 44}},
            .bevel = 2,
            .skin = TRIM});
    box(r, {.x = {18, 24}, .y = {83, 106}, .z = {21.5, 45.5}, .bevel = 1.4});  // collar
    // Two rows by two columns. The centres are at least 10.4 apart and a tube is 8.8 across at its
    // widest, so the tubes never touch.
    for (float y : {89.2f, 99.6f})
        for (float z : {28.2f, 38.8f})
            drum(r, {.from = {21, y, z},
                     .to = {24.9, y, z},
                     .shape = {{0, 4.4}, {1, 4.2}},
                     .sides = 6,
                     .skin = SOOT});  // tubes
    paint(r, {.skin = AMBER, .x = {17, 24.5}, .y = {80, 108}, .z = {42.5, 47}});
    stencil(r, {.text = "08", .at = {-1, 99, 46}, .size = 2});  // reads on both sides: 80 and 08
    // An empty marker in the middle of the four tubes, just ahead of the collar's face at x 24 or
    // level with it as the box nods.
    pair(r, "muzzle_pod_r", "muzzle_pod_l", "gun_r", {24, 94, 33});
    // The pivot lies at the rear edge of the lid, so the nod105 of the clips turns the whole lid
    // about that edge like a hinge.
    pair(r, "lid_r", "lid_l", "gun_r", {-4, 106, 33});
    box(r, {.x = {-4.6, 14},
            .y = {104.6, 107},
            .z = {25, 42},
            .top = {.x = {-3.6, 12.6}, .z = {26.4, 40.6}}});

    // The digit tells front from rear: 0 is the front pair and 1 the rear. Poses and gait rely on
    // it.
    overlord_leg(r, "legr0", "legl0", 1);
    overlord_leg(r, "legr1", "legl1", -1);
    // Four chains, one per corner of the trunk's underside. In the belly pose the chassis drops
    // 29, so a chain's anchor comes to y 29 and its 24 units still end 5 above the ground.
    for (float x : {-14.f, 10.f})
        for (float z : {-15.f, 15.f})
            rope(r, {.chain = true,
                     .part = "body",
                     .at = {x, 58, z},
                     .length = 24,
                     .links = 6,
                     .thick = 4,
                     .colour = 0x2A2C2E});
}

// What plates would hide: a belt round the trunk, the feeds of the missile boxes.
static void overlord_flanks(Rig& r) {
    // The frame leaves a foot as the current part. Without this switch the belt and hoses would
    // join that foot and walk with it.
    on(r, "body");
    box(r, {.x = {-15, 14},
            .y = {64, 71},
            .z = {20, 25.4},
            .out = {.x = {-13, 12}, .y = {65, 70}},
            .skin = TRIM,
            .both = true});
    hose(r, {.along = {{-14, 78, 20}, {-19, 84, 27}, {-7, 90, 30}},
             .radius = 1.8,
             .sides = 4,
             .both = true});
}

// Armoured: slabs over cap, trunk and thighs, cheeks on the missile boxes.
static void overlord_plates(Rig& r) {
    // Replaces the hull value that overlord set, so a change made there alone does not reach this
    // rank.
    r.hull = 0x523024;
    part(r, "plate0", "head", {14, 104, 0});
    slab(r,
         {.side =
              {{0, 104}, {3, 111.6}, {15, 112.4}, {27.6, 105.4}, {27, 103.6}, {14, 108}, {4, 107}},
          .across = {-11, 11}});
    // These begin at z 16.6 and the hatch ends at z 16, which leaves it room to rise past them.
    pair(r, "plate1", "plate2", "body", {16, 84, 16});
    box(r, {.x = {12, 23},
            .y = {73, 97},
            .z = {16.6, 24},
            .top = {.x = {8, 17}},
            .out = {.x = {10, 18}}});
    pair(r, "plate3", "plate4", "body", {-4, 76, 22});
    slab(r, {.side = {{-18, 88}, {8, 88}, {11, 80}, {9, 62}, {-15, 61}, {-20, 70}},
             .across = {22, 28}});
    paint(r, {.skin = HAZARD, .y = {60, 66}});
    part(r, "plate5", "body", {-20, 84, 0});
    box(r, {.x = {-33, -26},
            .y = {64, 95},
            .z = {-15, 15},
            .top = {.x = {-28, -19}, .z = {-12, 12}},
            .bevel = 1.6});
    // s = 1 gives plate6 and plate7 on the front thighs, s = -1 gives plate8 and plate9 on the
    // rear ones. Being children of the thighs, they follow each step.
    for (int s : {1, -1}) {
        pair(r, s > 0 ? "plate6" : "plate8", s > 0 ? "plate7" : "plate9", s > 0 ? "legr0" : "legr1",
             {25.f * s, 60, 24});
        beam(r, {.from = {12.f * s, 60, 24},
                 .to = {30.f * s, 68.4, 26},
                 .shape = {{0, 17, 5}, {1, 15, 5}}});
    }
    pair(r, "plate10", "plate11", "gun_r", {12, 94, 42});
    box(r, {.x = {-6, 25},
            .y = {80, 109},
            .z = {44, 50},
            .top = {.x = {-3, 22}},
            .out = {.x = {-2, 22}, .y = {84, 105}}});
    // The frame's number sits at z 46, inside this plate's 44 to 50, and so would be hidden; it is
    // repeated on the outer face.
    stencil(r, {.text = "08", .at = {1, 99, 50}, .size = 2});
}

// Champion, also the giant: spiked boxes, a mast with pennant plates, a second glow under the cap.
static void overlord_crest(Rig& r) {
    r.hull = 0x46302A;
    r.finest = 2;  // the giant is seen 1.8 times as large
    pair(r, "spikes_r", "spikes_l", "gun_r",
         {6, 103, 42});  // parts of their own: what joins a zone's part shifts its middle
    // The roots start at y 103, 2 below the box's top at 105, so they stay sunk in it. The tips
    // lean back by 5 and out by 8.
    for (float x : {0.f, 12.f})
        beam(r, {.from = {x, 103, 42},
                 .to = {x - 5, 120, 50},
                 .shape = {{0, 3.6, 5}, {1, 0.6, 0.8}},
                 .skin = STEEL});
    part(r, "mast", "head", {6, 106, 0});
    beam(r, {.from = {6, 106, 0}, .to = {1, 136, 0}, .shape = {{0, 2.6}, {1, 1}}, .skin = IRON});
    // The mast leans back 5 over a rise of 30, or 1 in 6, and the same slope moves each pennant.
    // At y 123 the shift is 10 / 6 = 1.67, putting the lower corner at x 2.73 where the mast's
    // axis is at 3.17.
    for (float y : {113.f, 123.f})
        slab(r, {.side = {{4.4f - (y - 113) / 6, y},
                          {2.8f - (y - 113) / 6, y + 8},
                          {-9, y + 5},
                          {-7, y + 1}},
                 .across = {-0.6, 0.6},
                 .skin = AMBER});
    // The mast left the head's part family current; this lamp must stay with the trunk when the
    // head turns.
    on(r, "body");
    lamp(r, {.at = {18, 92.4, 0}, .wide = 12, .high = 1.8, .glow = 0xFFB040, .frame = 0.8});
}

static void overlord_clips(Rig& r) {
    // A pose is a list of offsets per part. No part is called plain "gun", "lid" or "leg0_foot":
    // such a name addresses the right and left part together.
    pose(r, "squat", "chassis y-8; body nod10.5; gun nod24; head nod-11");
    // A pose may begin with one defined before it, and offsets add up: the gun nods 24 + 11 = 35
    // here. Changing squat therefore shifts launch_told and bared too.
    pose(r, "launch_told", "squat; gun nod11; lid nod105");
    pose(r, "bared", "launch_told; armor_1 x2 y16");
    pose(r, "belly", "chassis y-29; leg0_foot x11 z3; leg1_foot x-11 z3");
    pose(r, "leap_told", "belly; gun nod26; body nod-6; head nod14");
    // The right front foot is raised by 27 while the chassis moves 8 to the left, away from it, so
    // the weight appears to rest on the other three.
    pose(r, "stamp_told",
         "chassis x-26 y-26 z-8 nod4; body nod30 yaw-4; head nod-6; legr0_foot x-16 y27 z-12 "
         "nod84; legl0_foot x4 y1.3 z8; leg1_foot x-26 y1.3 z6");
    pose(r, "stamped",
         "chassis x9 y-9 nod-8 roll5; body nod-6 yaw8; head nod8; legr0_foot x18 y-0.4 z-12; "
         "leg1_foot x-14 y0.8 z4; legl0_foot y0.8");
    pose(r, "gun_told",
         "chassis y-2 nod-5; body nod6; barrel x3; gun nod-52; head nod-12; leg0_foot x5 z7; "
         "leg1_foot x-5 z7");
    pose(r, "broken",
         "chassis x8 y-34 nod-23 roll5; body nod-8 yaw-4; gun_r nod-42 roll10; gun_l nod-30; head "
         "nod-20; leg0_foot x20 y2 z10; leg1_foot x-8");

    // The first and last rows hold the same yaw, and each wave runs a whole number of times, so
    // the loop closes without a jump. Keep both true when editing.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-14"},
                      {0.5, "head yaw-14"},
                      {0.9, "head yaw18", SETTLE},
                      {1.5, "head yaw18"},
                      {1.9, "head yaw-14", SETTLE}},
             .waves = {{"chassis y-1.5"},
                       {"body nod0.8", 1, 0.2},
                       {"gun nod1.2", 1, 0.3},
                       {"lid_r nod5", 2},
                       {"lid_l nod5", 2, 0.3}}});
    // The step events sit at the feet's offsets times the length: 0.25 of 2.2 is 0.55. Change the
    // length or the order of feet and the events must move too. The chassis bobs 4 times a loop,
    // once per step.
    clip(r, {.name = "walk",
             .seconds = 2.2,
             .loop = true,
             .keys = 36,
             .rows = {{0, "chassis y-5"}},
             .waves = {{"chassis y1.6", 4, 0.6},
                       {"chassis z-2.6 roll-2.5"},
                       {"chassis nod1.6", 2, 0.1},
                       {"body yaw4", 1, 0.25},
                       {"gun nod1.6", 4, 0.5}},
             .events = {{0, "step"}, {0.55, "step"}, {1.1, "step"}, {1.65, "step"}},
             .gait = {.ground = 86,
                      .planted = 0.6,
                      .lift = 17,
                      .toe = 12,
                      .feet = {{"legr0_foot", 0},
                               {"legl1_foot", 0.25},
                               {"legl0_foot", 0.5},
                               {"legr1_foot", 0.75}}}});
    clip(r, {.name = "alert",
             .seconds = 0.9,
             .rows = {{0, "gun nod-10"},
                      {0.5, "chassis y5; body nod6; gun nod-8; head nod4", SETTLE},
                      {0.62, "chassis y6; body nod5; gun nod5", STRIKE},
                      {0.9, "chassis y5; body nod4", SETTLE}},
             .events = {{0.5, "lock"}}});
    // Ends in the very pose with which leap begins, so the two join without a jump.
    clip(r, {.name = "crouch",
             .seconds = 0.8,
             .rows = {{0, ""}, {0.42, "leap_told; chassis y1", SETTLE}, {0.8, "leap_told"}}});
    clip(
        r,
        {.name = "leap",
         .seconds = 1.1,
         .keys = 20,
         .rows = {
             {0, "leap_told"},
             {0.16, "chassis y4 nod10 ride1; leg0_foot x-8 y-6; leg1_foot x8 y-6; gun nod-14",
              BRAKE},
             {0.6, "chassis nod-2 ride1; leg0_foot x-10 y4; leg1_foot x10 y4; gun nod8"},
             {1.1, "chassis nod-6 ride1; leg0_foot x10 y2 z4; leg1_foot x-10 y2 z4; gun nod-12"}}});
    // On impact the chassis goes to -29 - 1 = -30, rebounds to -26, then rises.
    clip(r, {.name = "land",
             .seconds = 0.8,
             .rows = {{0, "chassis y-4; leg0_foot x10 z4; leg1_foot x-10 z4; gun nod-12"},
                      {0.12, "belly; chassis y-1; gun nod-20; body nod-8; head nod-12", STRIKE},
                      {0.3, "belly; chassis y3; gun nod10"},
                      {0.8, "", SETTLE}},
             .events = {{0.1, "lock"}}});
    // The last row equals the first row of attack_claw; change them together.
    clip(r, {.name = "windup_claw",
             .seconds = 0.7,
             .keys = 14,
             .rows = {{0, ""},
                      {0.12, "chassis x-12 y-8 z-4; leg1_foot x-12 y1; legr0_foot x-2 y20 nod46"},
                      {0.3, "stamp_told", BRAKE},
                      {0.7, "stamp_told; chassis x-1"}}});
    clip(r, {.name = "attack_claw",
             .seconds = 0.75,
             .keys = 22,
             .rows = {{0, "stamp_told; chassis x-1"},
                      {0.2, "stamped", STRIKE},
                      {0.32, "stamped; chassis y2"},
                      {0.75, ""}},
             .events = {{0.2, "hit"}}});
    // The right lid opens at 0.38 and the left only when launch_told is reached at 0.5, so they
    // open one after the other.
    clip(r, {.name = "windup",
             .seconds = 1.1,
             .rows = {{0, ""},
                      {0.28, "squat", SETTLE},
                      {0.38, "squat; gun nod11; lid_r nod105", SETTLE},
                      {0.5, "launch_told", SETTLE},
                      {1.1, "launch_told; chassis y-0.6"}}});
    // Each launch event shares its time with the backward kick of one box, right at 0.18 and left
    // at 0.54. The hatch is up from the first launch until 0.74, which leaves the furnace bare.
    clip(r, {.name = "attack",
             .seconds = 0.9,
             .keys = 15,
             .rows = {{0, "launch_told"},
                      {0.18, "bared; gun_r x-5 nod4; body yaw4 nod2", STRIKE},
                      {0.4, "bared; gun_r nod1"},
                      {0.54, "bared; gun_l x-5 nod4; body yaw-4 nod2", STRIKE},
                      {0.74, "squat; armor_1 x2 y16; gun_l nod1; lid nod60"},
                      {0.9, "chassis y-2; armor_1 y3", SETTLE}},
             .events = {{0.18, "launch"}, {0.54, "launch"}}});
    clip(r, {.name = "windup_gun",
             .seconds = 0.4,
             .rows = {{0, ""}, {0.18, "gun_told", SETTLE}, {0.4, "gun_told"}}});
    // The shot falls at 0.05, just before the recoil peaks at 0.06. With gun_told's 3 forward, the
    // barrel's x-11 comes to 8 behind rest.
    clip(r, {.name = "attack_gun",
             .seconds = 0.32,
             .keys = 16,
             .rows = {{0, "gun_told"},
                      {0.06, "gun_told; chassis x-3 nod3; barrel x-11; gun nod5", BRAKE},
                      {0.2, "gun_told; chassis x-1; barrel x-5"},
                      {0.32, "gun_told; barrel x-2", SETTLE}},
             .events = {{0.05, "fire"}}});
    // The hatch stays raised from mag_out to mag_in and then drops, so the furnace is bare during
    // a reload as well.
    clip(r, {.name = "reload",
             .seconds = 0.9,
             .rows = {{0, "chassis y-2"},
                      {0.2, "chassis y-5; armor_1 x2 y16; barrel x-5; body nod3", SETTLE},
                      {0.4, "chassis y-5; armor_1 x2 y16; barrel x-5 roll60; body nod3"},
                      {0.65, "chassis y-5; armor_1 x2 y16; barrel x-1 roll90; body nod2", SETTLE},
                      {0.9, "armor_1 y1; barrel roll90", STRIKE}},
             .events = {{0.2, "mag_out"}, {0.65, "mag_in"}}});
    hurt(r, 1.1);
    // The wreck strikes the ground, rebounds by 3 from -34 to -31, and drops into the same pose
    // again.
    clip(r,
         {.name = "death",
          .seconds = 1.8,
          .rows = {
              {0, ""},
              {0.25, "chassis x-5 y-4 nod9 roll4; body nod8 yaw10; gun nod20; head nod12", BRAKE},
              {0.6,
               "chassis x2 y-18 nod-10 roll-4; body nod-4; gun_r nod-14; gun_l nod10; leg0_foot "
               "x12 z6",
               STRIKE},
              {0.75, "chassis x2 y-16 nod-9 roll-4; body nod-4; gun_r nod-10; leg0_foot x12 z6"},
              {1.15, "broken", STRIKE},
              {1.28, "broken; chassis y3 nod3; gun nod8; head nod8", BRAKE},
              {1.5, "broken", STRIKE}}});
}

static Rig overlord(Rank rank) {
    Rig r{.name = "boss_overlord", .hull = 0x6E4030, .texture = 256, .finest = 1.25, .rust = 0.1};
    overlord_frame(r);
    // The armoured rank goes without the belt and hoses, since its side plates cover z 22 to 28
    // where the belt ends at 25.4.
    if (rank != ARMOURED) overlord_flanks(r);
    if (rank == ARMOURED) overlord_plates(r);
    if (rank == CHAMPION) overlord_crest(r);
    // Clips go into the common rig alone, yet all ranks share the frame's part names. Rename a
    // part in the frame and the clip strings have to follow.
    if (rank == COMMON) overlord_clips(r);
    return r;
}

void make_boss_overlord(Maker& make) {
    // Each rig carries the same name inside; only the string passed here tells the ranks apart.
    make("boss_overlord", overlord(COMMON));
    make("boss_overlord_armoured", overlord(ARMOURED));
    make("boss_overlord_champion", overlord(CHAMPION));
}
