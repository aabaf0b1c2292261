/*
 * Builds a four-legged gun in three ranks from one shared frame. The frame makes hull, turning
 * body, gun, cells, recoil arm and legs; the higher ranks then hang extra parts on it and change
 * its colour, so it has to be built first. The common rank alone receives the clips. Those are
 * written as named poses plus small additions, and many start on the exact row where another ends,
 * so such rows have to be edited in pairs.
 */
#include "../kit.h"
// SIEGE WALKER, a long gun on four legs, level as a table: cells behind a tailgate, a recoil arm
// folded under the belly.
static void siege_leg(Rig& r, const std::string& right, const std::string& left,
                      float s) {  // s: 1 front, -1 rear
    // s mirrors the leg from front to rear and pair mirrors it from right to left, so two calls
    // make four legs. With s -1 the hip is at x -18, the knee at -36 and the foot at -42.
    pair(r, right, left, "chassis", {18 * s, 50, 15});
    drum(r, {.from = {18 * s, 50, 9},
             .to = {18 * s, 50, 20},
             .shape = {{0, 5.6}, {1, 5.6}},
             .sides = 4});
    beam(r, {.from = {14 * s, 48.4f, 17},
             .to = {38 * s, 58, 19},
             .shape = {{0, 7, 9}, {0.4, 9, 12.4}, {1, 6, 7}}});
    // The knee is 7 higher than the hip, which gives the leg a fixed bend to fold from when the
    // hull sinks.
    pair(r, right + "_shin", left + "_shin", right, {36 * s, 57, 19});
    drum(r, {.from = {36 * s, 57, 13.6},
             .to = {36 * s, 57, 24.4},
             .shape = {{0, 4.8}, {1, 4.8}},
             .sides = 5});
    beam(r, {.from = {36 * s, 58, 19},
             .to = {42 * s, 7, 20},
             .shape = {{0, 5, 5}, {1, 4, 4}},
             .skin = IRON});
    // Set 2.6 further out than the shin at the top and 1.4 or so at the bottom, so it covers the
    // outer side.
    beam(r, {.from = {38.6f * s, 65, 19},
             .to = {43.4f * s, 20, 20},
             .shape = {{0, 7, 5}, {0.26, 11, 9.4}, {1, 6.4, 5}}});  // shin guard
    pair(r, right + "_foot", left + "_foot", right + "_shin", {42 * s, 8, 20});
    drum(r, {.from = {42 * s, 7.4f, 20},
             .to = {42 * s, 0.2f, 20},
             .shape = {{0, 5}, {0.3, 9.2}, {1, 10.4}},
             .sides = 6,
             .skin = TRIM});                   // pad
    // The pad's underside is at y 0.2, so this thin band reaches the sole and little more.
    paint(r, {.skin = AMBER, .y = {0, 0.5}});  // its sole
    // The clips move feet and leave hips and shins out, so the rig has to know which three joints
    // form a leg. They must exist before this call.
    limb(r, right, right + "_shin", right + "_foot");
}

static void siege_frame(Rig& r) {
    part(r, "chassis", "-", {0, 50, 0});
    box(r, {.x = {-24, 24}, .y = {45.4, 53}, .z = {-11, 11}, .skin = IRON});  // cradle

    // Everything hung on "body" turns above the legs, while cradle, recoil arm and legs stay with
    // "chassis".
    part(r, "body", "chassis", {0, 56, 0});
    // Runs from inside the cradle up into the gun house and so closes the gap between y 53 and the
    // house's underside at about 55.
    drum(r, {.from = {0, 46, 0},
             .to = {0, 58, 0},
             .shape = {{0, 10.4}, {1, 10.4}},
             .sides = 8,
             .skin = RUBBER,
             .open = true});  // ring that hides the turn
    slab(r, {.side = {{-40, 54.6}, {-41, 78}, {-6, 79}, {14, 74}, {15, 64}, {6, 55}},
             .across = {-12, 12},
             .bevel = 1.5});  // gun house
    // An upside-down U, open below and to the rear. The cell block is 9 wide to each side and 72.6
    // high, so it fits inside the 9.3 and 73 with little to spare.
    slab(r, {.face = {{-11.8, 54},
                      {-11.2, 78},
                      {11.2, 78},
                      {11.8, 54},
                      {9.3, 54},
                      {9.3, 73},
                      {-9.3, 73},
                      {-9.3, 54}},
             .across = {-51, -38},
             .skin = TRIM});  // hood of the cells
    box(r, {.x = {-34, -10},
            .y = {77, 82},
            .z = {-2, 9},
            .top = {.x = {-32, -13}, .z = {-0.6, 7.6}},
            .skin = GRILLE});  // radiator, off the middle

    // The lamps span y 66.5 to 71.5 and the shutters cover 65 to 73.4 in front of them. When
    // "kick_told" lifts the shutters by 10 their lower edge is at 75 and the eyes are bare.
    lamp(r, {.at = {14.6f, 69, 8.9f},
             .wide = 4.6,
             .high = 5,
             .glow = 0xFF5A38,
             .frame = 0,
             .both = true});  // eyes beside the gun
    pair(r, "shutter_r", "shutter_l", "body", {15, 69, 9});
    box(r, {.x = {14, 17}, .y = {65, 73.4f}, .z = {6, 12}, .skin = TRIM});  // before them

    part(r, "head", "body", {2, 80, 0}, 0.06);
    beam(r, {.from = {0, 75, -6}, .to = {0, 85, -6}, .shape = {{0, 4}, {1, 3.4}}, .skin = IRON});
    box(r, {.x = {-6, 6}, .y = {81, 88.4}, .z = {-11, -1}, .top = {.x = {-4.6, 6}}, .bevel = 1});
    box(r, {.x = {4, 6.8}, .y = {82, 87.6}, .z = {-10.2, -1.8}, .skin = IRON});
    lamp(r, {.at = {7, 84.8, -6}, .wide = 6.8, .high = 3.8, .glow = 0xFF5A38, .frame = 0});

    // The pivot is near the rear end of the barrel, so nod lifts the muzzle end. Slide, muzzle and
    // the champion's second barrel follow it.
    part(r, "gun", "body", {6, 70, 0});
    drum(r, {.from = {5, 70, 0},
             .to = {63, 70, 0},
             .shape = {{0, 3.6}, {0.84, 3.4}, {0.85, 6.4}, {1, 5.8}},
             .sides = 6,
             .skin = STEEL});  // barrel and brake
    paint(r, {.skin = SOOT, .x = {62.8, 64}, .y = {66, 74}, .z = {-4, 4}});
    paint(r, {.skin = AMBER, .x = {53, 56.4}});
    // Lies at x 32 to 38.4, under a slide that ends at 39. Moved back by 8 in "charged", the slide
    // ends at 31 and the whole coil shows.
    drum(r, {.from = {32, 70, 0},
             .to = {38.4, 70, 0},
             .shape = {{0, 4.4}, {1, 4.4}},
             .sides = 6,
             .glow = 0xFFB060});  // coil, bare when the slide goes back
    part(r, "muzzle", "gun", {63, 70, 0});
    part(r, "slide", "gun", {20, 70, 0});
    box(r, {.x = {10, 39},
            .y = {64, 76},
            .z = {-5.6, 5.6},
            .front = {.y = {65, 75}, .z = {-5, 5}},
            .skin = TRIM});  // recoil slide
    paint(r, {.skin = HAZARD, .x = {30, 40}});

    // The plates start at z 12.8 and the gun house ends at 12, so there is a thin gap that lets
    // them move outwards and turn.
    pair(r, "armor_r", "armor_l", "body", {-9, 66, 10});
    slab(
        r,
        {.side = {{-31, 58}, {-31, 72}, {-25, 79}, {4, 79}, {13, 72}, {11, 59}, {5, 54}, {-27, 54}},
         .across = {12.8, 22},
         .bevel = 3,
         .slope = 3.4});
    // Its own part, so that "reload" can pull the cells out to the rear while the gun house stays
    // whole.
    part(r, "weak", "body", {-36, 64, 0});
    box(r, {.x = {-47, -40}, .y = {55.4, 72.6}, .z = {-9, 9}, .skin = BRASS});
    // Lamps 4 wide at a spacing of 5.8 leave 1.8 between cells. They sit 0.2 behind the block and
    // face backwards.
    for (float z : {-5.8f, 0.f, 5.8f})
        lamp(r, {.at = {-47.2f, 64, z},
                 .wide = 4,
                 .high = 14,
                 .glow = 0xFF9A28,
                 .yaw = 180,
                 .frame = 0});  // cells
    // Hides the cells until it is tipped by about 80 degrees. Its pivot is at its front edge,
    // below the cells' middle.
    part(r, "armor_rear", "body", {-39, 56, 0});
    slab(r, {.side = {{-39, 46.6},
                      {-50, 47},
                      {-54.6, 52},
                      {-54.6, 70},
                      {-51.4, 71.6},
                      {-50.6, 54},
                      {-39, 51.6}},
             .across = {-11.4, 11.4},
             .bevel = 1.3});  // tailgate
    paint(r, {.skin = HAZARD, .x = {-56, -50}, .y = {66, 72}});

    // At rest the arm lies flat along the belly, with its pivot at the rear and the heel at the
    // far end. The heel is a part of its own so that it can be turned back level when the arm
    // swings down.
    part(r, "spade", "chassis", {-28, 44, 0});
    beam(r,
         {.from = {-29, 44, 0}, .to = {9, 42, 0}, .shape = {{0, 6, 6}, {1, 5, 4}}, .skin = STEEL});
    part(r, "heel", "spade", {9, 41, 0});
    box(r, {.x = {2, 16},
            .y = {41, 44},
            .z = {-9, 9},
            .top = {.x = {5, 13}, .z = {-6, 6}},
            .skin = AMBER});

    // The two name stems decide what the clips can address: "hip_f_foot" moves both front feet,
    // "hip_rf_foot" the right one alone.
    siege_leg(r, "hip_rf", "hip_lf", 1);
    siege_leg(r, "hip_rb", "hip_lb", -1);
    // The ends are about 19.8 apart, so a length of 25 leaves the cables some 5 units of slack to
    // hang in.
    for (float z : {-10.f, 10.f})
        rope(r, {.part = "body",
                 .at = {-50, 73, z},
                 .length = 25,
                 .to = "body",
                 .end = {-40, 56, 1.2f * z}});
}

// Armoured: a broad roof over the gun house, two cheeks ahead, a belly plate, a slab on each thigh.
static void siege_plates(Rig& r) {
    r.hull = 0x687076;
    // Covers the radiator, whose top is at y 82, and rides on "body", so it turns with the gun.
    part(r, "plate0", "body", {-22, 78, 0});
    box(r, {.x = {-39, -5},
            .y = {79.4f, 87},
            .z = {-25, 25},
            .top = {.x = {-35, -10}, .z = {-17, 17}}});
    pair(r, "plate1", "plate2", "body", {12, 66, 9});
    box(r, {.x = {14, 20}, .y = {55, 80}, .z = {12, 23}, .top = {.x = {11, 16}, .z = {12, 20}}});
    paint(r, {.skin = HAZARD, .y = {54, 60}});
    // Hung on "chassis" and not on "body": the belly plate keeps facing ahead when the gun turns.
    part(r, "plate3", "chassis", {22, 48, 0});
    box(r, {.x = {18, 25}, .y = {37, 55}, .z = {-7, 7}, .top = {.x = {24, 29}, .z = {-9, 9}}});
    // The parent named is the right hip; pair makes the mirrored plate for the left leg. Hung on
    // the hips, the plates swing with the thighs.
    pair(r, "plate4", "plate5", "hip_rf", {26, 53, 19});
    slab(r, {.side = {{17, 43}, {13, 57}, {31, 67}, {38, 54}}, .across = {23.6, 28.6}});
    pair(r, "plate6", "plate7", "hip_rb", {-26, 53, 19});
    slab(r, {.side = {{-17, 43}, {-13, 57}, {-31, 67}, {-38, 54}}, .across = {23.6, 28.6}});
}

// Champion: a second, shorter barrel, two raked stacks, an amber eye under the sight.
static void siege_crest(Rig& r) {
    r.hull = 0x626A70;
    r.rust = 0.1;
    // A child of "gun", so it takes part in aiming and recoil without any rows of its own.
    part(r, "second", "gun", {10, 79, 0});
    drum(r, {.from = {6, 79, 5},
             .to = {44, 79, 5},
             .shape = {{0, 3.4}, {0.8, 2.4}, {0.81, 4}, {1, 4}},
             .sides = 6,
             .skin = STEEL});
    paint(r, {.skin = SOOT, .x = {45.8, 47}});
    part(r, "stacks", "body", {-30, 78, 8});
    // z sets the place and also the height. The inner stack at 5 goes from x -26.5 to -40.5 and up
    // to y 104, the outer at 12 from -30 to -44 and up to 97.
    for (float z : {5.f, 12.f})
        drum(r, {.from = {-24 - z / 2, 76, z},
                 .to = {-38 - z / 2, 109 - z, z + 2},
                 .shape = {{0, 3}, {1, 3.8}},
                 .sides = 6,
                 .skin = SOOT});
    paint(r, {.skin = AMBER, .y = {96, 110}});
    // Hung on "head", so the extra eye looks where the sight looks.
    part(r, "bead", "head", {2, 80, -6});
    box(r, {.x = {-3, 6.4}, .y = {76, 82}, .z = {-9.4, -2.6}, .skin = TRIM});
    lamp(r, {.at = {6.6, 79, -6}, .wide = 5, .high = 2.4, .glow = 0xFFB040, .frame = 0});
}

static void siege_clips(Rig& r) {
    // Nod -102 brings the heel's pivot from y 41 to about 8.4, and the hull's drop of 8 leaves it
    // near 0.4, on the ground. Heel nod 102 cancels the arm's turn and keeps the plate flat.
    // Changing the hull's y, the angle or the arm's length breaks this contact.
    pose(r, "braced",
         "chassis y-8; body y4.4; hip_f_foot x6 z3; hip_b_foot x-6 z3; spade nod-102; heel nod102");
    // A pose may start from another, and values for the same part add up. In "loaded" below, body
    // y-4.4 takes back the 4.4 of "braced", so the body sits at its usual height above the hull.
    pose(r, "charged", "braced; gun x6; slide x-8; armor z9 x4 yaw52; head y2 nod3");
    pose(r, "vented", "braced; armor_rear nod82; armor z2 yaw5");
    pose(r, "loaded",
         "braced; gun nod11; slide x-10; body y-4.4; armor z6 y9 out34; head y-3 nod-4");
    pose(r, "coiled", "chassis x-3 y-16 nod8; body nod-4; gun nod-8; head y-3");
    // The right front foot is raised by 27 while the hull leans back and to -z, over the three
    // feet still standing. "kicked" throws that foot from x -18 to 34.
    pose(r, "kick_told",
         "chassis x-26 y-17 z-10 nod4; body nod10 yaw-4; gun nod38; shutter y10; hip_rf_foot x-18 "
         "y27 z-12 nod84; hip_lf_foot x2 z14; hip_b_foot x-24 z8");
    pose(r, "kicked",
         "chassis x1 y-5 nod-4 roll3; body yaw8; hip_rf_foot x34 y5 z-10 nod66; hip_lf_foot x2 z3; "
         "hip_b_foot x-14 z5");
    pose(r, "fallen",
         "chassis x-3 y-34 nod10 roll5; body nod3 yaw-5; gun nod7; head nod-12 roll8; armor_rear "
         "nod34; hip_f_foot x12 z9; hip_b_foot x-14 z11; spade nod4");

    // The head rests at each side and snaps across in under 0.2 seconds. The last row repeats the
    // first, so the loop closes.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-24"},
                      {0.45, "head yaw-24"},
                      {0.62, "head yaw26", SETTLE},
                      {1.3, "head yaw26"},
                      {1.5, "head yaw-24", SETTLE}},
             .waves = {
                 {"body y0.8 nod0.7 yaw1.4", 1, 0.15}, {"gun nod2", 1, 0.3}, {"slide x-0.6", 2}}});
    // The feet start at 0, 0.25, 0.5 and 0.75 of the cycle, which in 2.1 seconds gives the four
    // step events. A foot is down for 0.6 of the cycle, so at most two are in the air at once. A
    // new length means new event times.
    clip(r, {.name = "walk",
             .seconds = 2.1,
             .loop = true,
             .keys = 20,
             .rows = {{0, "chassis y-4"}},
             .waves = {{"chassis y1.2", 4, 0.6},
                       {"chassis z-2 roll-2"},
                       {"body roll1.4 yaw2", 1, 0.05},
                       {"chassis nod1.6", 2, 0.1},
                       {"body nod-1.5", 2, 0.13},
                       {"gun nod0.8", 4, 0.5}},
             .events = {{0, "step"}, {0.525, "step"}, {1.05, "step"}, {1.575, "step"}},
             .gait = {.ground = 66,
                      .planted = 0.6,
                      .lift = 15,
                      .toe = 10,
                      .feet = {{"hip_rf_foot", 0},
                               {"hip_lb_foot", 0.25},
                               {"hip_lf_foot", 0.5},
                               {"hip_rb_foot", 0.75}}}});
    // Stops in a raised stance and does not return to rest.
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .keys = 9,
             .rows = {{0, ""},
                      {0.2, "body y3 nod4; gun nod14; head y3", SETTLE},
                      {0.45, "body y2 nod3; gun nod10; head y2"}}});
    // The front feet step out first, then the rear ones, so two feet are down at any time. At 0.5
    // the added spade nod102 cancels the -102 of "braced" and holds the arm folded; it drops
    // between 0.5 and 0.9, with the hull kept 3 higher to make room.
    clip(r, {.name = "deploy",
             .seconds = 1.4,
             .keys = 11,
             .rows = {{0, ""},
                      {0.17, "chassis y1; hip_f_foot x3 y4 z1.5"},
                      {0.33, "chassis y-4; hip_f_foot x6 z3; hip_b_foot x-3 y4 z1.5"},
                      {0.5, "braced; chassis y3; body y-4; spade nod102; heel nod-102", STRIKE},
                      {0.9, "braced; chassis y3; body y-3", STRIKE},
                      {1, "braced; body y-3", STRIKE},
                      {1.1, "braced; body y1", BRAKE},
                      {1.4, "braced"}},
             .events = {{0.5, "lock"}, {1.1, "lock"}}});
    clip(r, {.name = "hold",
             .seconds = 1,
             .loop = true,
             .rows = {{0, "braced"}},
             .waves = {{"gun nod1.4"}, {"body yaw1.5", 1, 0.25}, {"head yaw8", 1, 0.4}}});
    // The last row is the first row of "beam"; change both together.
    clip(r, {.name = "aim",
             .seconds = 1.1,
             .rows = {{0, "braced"},
                      {0.12, "braced; gun x-2; slide x2"},
                      {0.4, "charged", SETTLE},
                      {1.1, "charged; slide x-1.4; armor yaw-3"}}});
    // The tailgate flies open at once and then trembles. 13, 11 and 12 cycles keep gun, gate and
    // head from shaking in step. It ends with the gate still 16 degrees open.
    clip(r, {.name = "beam",
             .seconds = 1.5,
             .keys = 26,
             .rows = {{0, "charged; slide x-1.4; armor yaw-3"},
                      {0.1, "charged; body x-3 nod1; gun x-4; armor_rear nod88", BRAKE},
                      {0.2, "charged; body x-2 nod0.6; gun x-3; armor_rear nod80"},
                      {1.3, "charged; body x-2 nod0.6; gun x-2; armor_rear nod80"},
                      {1.5, "braced; armor_rear nod16"}},
             .waves = {{"gun y0.4 z0.4", 13}, {"armor_rear nod2", 11, 0.3}, {"head nod2", 12}}});
    // At 0.24 the arm has come back from -102 to -62. By 0.65 "braced" is gone from the row, so
    // arm and feet are at rest while the hull is still 3 high.
    clip(r, {.name = "undeploy",
             .seconds = 1.1,
             .keys = 8,
             .rows = {{0, "braced"},
                      {0.1, "braced; chassis y3"},
                      {0.24, "braced; chassis y3; spade nod40; heel nod-40; body y-2", BRAKE},
                      {0.65, "chassis y3; gun nod3"},
                      {1.1, "", SETTLE}},
             .events = {{0.2, "lock"}}});
    // Runs into "leap", which starts on this last row, and "leap" into "land", whose first row has
    // the same tilt but the feet down at y 0.
    clip(r, {.name = "crouch",
             .seconds = 0.55,
             .keys = 6,
             .rows = {{0, ""}, {0.24, "coiled", SETTLE}, {0.55, "coiled; chassis y-1 nod1"}}});
    clip(r,
         {.name = "leap",
          .seconds = 0.8,
          .keys = 9,
          .rows = {{0, "coiled; chassis y-1 nod1"},
                   {0.12, "chassis y5 nod-6; gun nod8", BRAKE},
                   {0.4, "chassis y4 nod-9 ride1; hip_f_foot x6 y-2; hip_b_foot x14 y8; gun nod9"},
                   {0.8, "chassis nod5 ride1; hip_f_foot x3 y3; hip_b_foot x-6 y1; gun nod-6"}}});
    clip(r,
         {.name = "land",
          .seconds = 0.7,
          .keys = 7,
          .rows =
              {{0, "chassis nod5; hip_f_foot x3; hip_b_foot x-6; gun nod-6"},
               {0.1,
                "chassis x-7 y-15 nod-4; hip_f_foot x4 z4; hip_b_foot x-7 z4; gun nod-10; head y-2",
                STRIKE},
               {0.28, "chassis x-3 y-9 nod2; hip_f_foot x4 z4; hip_b_foot x-7 z4; gun nod6"},
               {0.7, "", SETTLE}},
          .events = {{0.1, "lock"}}});
    // The foot peels off the ground at 0.1 before the full pose, and the last row is where
    // "attack_claw" begins.
    clip(r, {.name = "windup_claw",
             .seconds = 0.6,
             .keys = 12,
             .rows = {{0, ""},
                      {0.1, "chassis x-12 y-7 z-5; hip_b_foot x-12; hip_rf_foot x-2 y20 nod46"},
                      {0.25, "kick_told", BRAKE},
                      {0.6, "kick_told; chassis x-1 nod1"}}});
    // The pose is held until 0.08, so the foot covers its 52 units in 0.115 seconds. The hit event
    // shares the time 0.195 with the row "kicked" and has to move with it.
    clip(r, {.name = "attack_claw",
             .seconds = 0.65,
             .keys = 14,
             .rows = {{0, "kick_told; chassis x-1 nod1"},
                      {0.08, "kick_told; chassis x1"},
                      {0.195, "kicked", STRIKE},
                      {0.27, "kicked; chassis x-1.5", BRAKE},
                      {0.5, "chassis y-2; hip_rf_foot x8 y6; hip_b_foot x-4 y1"},
                      {0.65, ""}},
             .events = {{0.195, "hit"}}});
    // The slide ends at -11.4, the -10 of "loaded" and 1.4 more, and "attack" takes over from
    // there.
    clip(r, {.name = "windup",
             .seconds = 1,
             .rows = {{0, "braced"},
                      {0.1, "braced; slide x2"},
                      {0.4, "loaded", BRAKE},
                      {1, "loaded; slide x-1.4"}}});
    // Slide x10 cancels the -10 of "loaded", so the slide is fully home at 0.15, the moment of the
    // fire event, as the gun jumps back by 18.
    clip(r, {.name = "attack",
             .seconds = 0.5,
             .keys = 16,
             .rows = {{0, "loaded; slide x-1.4"},
                      {0.1, "loaded; slide x8", STRIKE},
                      {0.15, "loaded; gun x-18 nod3; slide x10; body x-5 nod4; head nod10", BRAKE},
                      {0.24, "loaded; gun x-14 nod1; slide x10; body x-2 nod-1"},
                      {0.5, "braced", SETTLE}},
             .events = {{0.15, "fire"}}});
    // The gate is open before the cells move. They are 4 out at mag_out and back in place at
    // mag_in, and the gate closes after that, going 2 past shut before it settles.
    clip(r, {.name = "reload",
             .seconds = 1.6,
             .rows = {{0, "braced"},
                      {0.25, "vented", SETTLE},
                      {0.4, "vented; weak x-4; gun nod-4", BRAKE},
                      {0.85, "vented; weak x-4; slide x-8; gun nod-4"},
                      {1.1, "vented; slide x-8", STRIKE},
                      {1.3, "braced; armor_rear nod-2", STRIKE},
                      {1.6, "braced"}},
             .events = {{0.4, "mag_out"}, {1.1, "mag_in"}}});
    hurt(r, 0.7);
    // "fallen" is reached at 1.1, left by a small bounce at 1.2 and reached again at 1.36, so the
    // clip ends lying still.
    clip(
        r,
        {.name = "death",
         .seconds = 1.5,
         .keys = 9,
         .rows = {
             {0, ""},
             {0.2, "chassis y3 nod-4 roll-4; gun nod-10; head nod12", BRAKE},
             {0.55, "chassis x-5 y-16 nod17 roll3; gun nod20; hip_b_foot x-7 z7; armor_rear nod40",
              STRIKE},
             {0.75, "chassis x-5 y-15 nod16 roll3; gun nod17; hip_b_foot x-7 z7; armor_rear nod30"},
             {1.1, "fallen", STRIKE},
             {1.2, "fallen; chassis y2 nod-2; gun nod6", BRAKE},
             {1.36, "fallen", STRIKE}}});
}

// The three ranks share the name "siege" inside the rig; the rank shows in the name given to make.
// COMMON is the bare frame with the clips, the others are frame plus extra parts.
static Rig siege(Rank rank) {
    Rig r{.name = "siege", .hull = 0x6A7278, .rust = 0.3};
    siege_frame(r);
    if (rank == ARMOURED) siege_plates(r);
    if (rank == CHAMPION) siege_crest(r);
    if (rank == COMMON) siege_clips(r);
    return r;
}

void make_siege(Maker& make) {
    make("siege", siege(COMMON));
    make("siege_armoured", siege(ARMOURED));
    make("siege_champion", siege(CHAMPION));
}
