/*
 * Builds the loader's model in three ranks and hands each to the Maker under its own name.
 * loader() starts a Rig, loader_frame() fills in parts, shapes, legs and the fork's chain, and the
 * rank adds plates, a crest or the clips. The measurements of the frame and the poses depend on
 * each other: the whole figure folds into its container, and the skirt drops to the floor to close
 * it. Attacks are split into a windup clip and an attack clip that meet in the same stance.
 */
#include "../kit.h"

// LOADER, a freight box that stands up: a lifting fork for a right hand, a rivet gun on the left
// arm, a beacon under a roll bar.
static void loader_frame(Rig& r) {
    // The parent "-" makes the chassis the root. Shapes go to the part opened last, and all
    // coordinates are in model space, not relative to the parent.
    part(r, "chassis", "-", {0, 32, 0});
    box(r, {.x = {-7, 7},
            .y = {28, 35},
            .z = {-8, 8},
            .top = {.x = {-9, 9}, .z = {-10, 10}},
            .skin = IRON});

    part(r, "body", "chassis", {0, 39, 0});
    box(r, {.x = {-14, 14}, .y = {34, 67}, .z = {-17, 17}, .bevel = 1.4});            // container
    // Stands 0.3 outside the container's walls, so the faces don't coincide. The bands round the
    // skirt do the same by 0.2.
    box(r, {.x = {-14.3, 14.3}, .y = {33.4, 35}, .z = {-17.3, 17.3}, .skin = IRON});  // its floor
    // Two passes in x, each mirrored in z by both, give the four posts.
    for (float x : {-13.f, 13.f})
        box(r, {.x = {x - 1.8f, x + 1.8f},
                .y = {33.4, 67.6},
                .z = {14.4, 17.8},
                .skin = TRIM,
                .both = true});  // corner posts
    box(r, {.x = {12, 19.8},
            .y = {57, 67.2},
            .z = {11.6, 14.4},
            .front = {.y = {59, 65.4}, .z = {11.6, 14}},
            .skin = TRIM,
            .both = true});  // rails of the visor
    stencil(r, {.text = "80", .at = {-7, 62, 17}, .size = 2});
    stencil(r, {.text = "104", .at = {-14, 60, -12}, .size = 2, .side = BACK});
    part(r, "skirt", "body",
         {0, 50, 0});  // rests inside the container, comes down over the legs when it shuts
    // One unit smaller than the container on each side, so it can slide within the walls. Let it
    // grow past 14 in x or 17 in z and it would show through them.
    box(r, {.x = {-13, 13}, .y = {40.4, 64}, .z = {-16, 16}});
    box(r, {.x = {-13.2, 13.2}, .y = {40.2, 41.2}, .z = {-16.2, 16.2}, .skin = IRON});
    box(r, {.x = {-13.2, 13.2}, .y = {63, 64.2}, .z = {-16.2, 16.2}, .skin = IRON});

    part(r, "head", "body", {2, 67, 0}, 0.05);
    // The bar tops out at 78. The boxed pose lowers the head by 14 to 64, below the container's
    // roof at 67, so new parts on the head must stay under 81.
    box(r, {.x = {-2, 3},
            .y = {66, 77.6},
            .z = {10, 13},
            .top = {.x = {-1, 2.4}, .z = {8, 11}},
            .skin = TRIM,
            .both = true});  // roll bar
    box(r, {.x = {-1, 2.4}, .y = {75, 78}, .z = {-10, 10}, .skin = TRIM});
    drum(r, {.from = {0.6, 66, -3}, .to = {0.6, 69, -3}, .shape = {{0, 3}, {1, 3}}, .sides = 6});
    drum(r, {.from = {0.6, 68, -3},
             .to = {0.6, 73, -3},
             .shape = {{0, 2.4}, {0.8, 2.4}, {1, 1.4}},
             .sides = 6,
             .glow = 0xFFA028});  // beacon

    part(r, "weak", "body", {12, 61, 0});
    box(r, {.x = {13.4, 17}, .y = {58.6, 65.4}, .z = {-10.6, 10.6}, .skin = BRASS});
    // Set 0.06 in front of the brass face at x 17, so that the two surfaces don't coincide.
    lamp(r, {.at = {17.06, 62, 0}, .wide = 17, .high = 4, .glow = 0xFF8A20, .frame = 0.8});
    // Stands before the weak lamp, starting at x 17.5, and hides it until a clip lifts the visor.
    part(r, "visor", "body", {12, 66, 0});
    slab(r,
         {.side = {{17.5, 58.4}, {20.6, 59.8}, {19.8, 63}, {17.5, 66.8}}, .across = {-11.8, 11.8}});
    // Lies on the middle of the visor's face, which runs from {20.6, 59.8} to {19.8, 63}: the
    // midpoint is x 20.2, y 61.4, and the lamp is 0.06 in front. A slope of 0.8 over 3.2 is 14
    // degrees, hence the nod.
    lamp(r, {.at = {20.26, 61.4, 6},
             .wide = 5,
             .high = 2,
             .glow = 0xFF5A38,
             .nod = 14,
             .frame = 0,
             .both = true});
    // The pivot is at the door's lower edge, so a negative nod drops it forward and down like a
    // ramp.
    part(r, "armor_1", "body", {12, 43, 0});  // cargo door, hinged below
    slab(r, {.side = {{13.6, 58.2}, {16.2, 58.2}, {18.6, 54}, {18.2, 44.6}, {16.4, 42}, {13.6, 42}},
             .across = {-13, 13},
             .bevel = 0.9});
    paint(r, {.skin = HAZARD, .y = {41, 45.4}});

    pair(r, "arm1", "arm-1", "body", {0, 58, 18});
    drum(r, {.from = {0, 58, 16}, .to = {0, 58, 22}, .shape = {{0, 4.4}, {1, 4.4}}, .sides = 6});
    beam(r, {.from = {1.4, 63, 22.4},
             .to = {-4.4, 41, 24},
             .shape = {{0, 6, 7}, {0.3, 7.4, 10}, {1, 5, 6}},
             .skin = IRON});
    pair(r, "fore1", "fore-1", "arm1", {-4, 42, 24}, 0.03);
    drum(r,
         {.from = {-4, 42, 20.6}, .to = {-4, 42, 27.6}, .shape = {{0, 3.2}, {1, 3.2}}, .sides = 6});
    beam(r, {.from = {-7, 43, 24},
             .to = {11, 36, 24.4},
             .shape = {{0, 4, 4}, {0.3, 7, 8}, {1, 6, 6.4}},
             .skin = TRIM});
    // Fork and gun hang on different forearms, so they are single parts; the gun's coordinates
    // have negative z because it is on the left.
    part(r, "fork", "fore1", {9, 36.6, 24});
    box(r,
        {.x = {9, 12}, .y = {24.6, 43.6}, .z = {17, 31.4}, .top = {.z = {19, 29.4}}, .skin = TRIM});
    // With 1.8 to either side, the tines span z 17.6 to 30.8 and stay within the foot of the
    // upright, 17 to 31.4.
    for (float z : {19.4f, 29.f})
        box(r, {.x = {10, 32},
                .y = {24.4, 28},
                .z = {z - 1.8f, z + 1.8f},
                .front = {.y = {24.4, 25.6}, .z = {z - 1, z + 1}},
                .skin = STEEL});
    paint(r, {.skin = AMBER, .x = {24, 34}, .y = {20, 30}});
    part(r, "gun", "fore-1", {6, 40, -25});
    box(r, {.x = {7, 22}, .y = {33.6, 45}, .z = {-30.6, -19.4}, .bevel = 1.2});
    drum(r, {.from = {20, 39, -25},
             .to = {33, 39, -25},
             .shape = {{0, 3}, {0.7, 3}, {0.71, 3.9}, {1, 3.9}},
             .sides = 6,
             .skin = STEEL});
    // Separate from the gun so that the reload clip can lift it out.
    part(r, "mag", "gun", {14, 45, -25});
    drum(r, {.from = {14, 44, -25},
             .to = {14, 48.6, -25},
             .shape = {{0, 4.6}, {1, 4.6}},
             .sides = 7,
             .skin = BRASS});  // rivet drum
    // Has no shapes; it marks the end of the barrel at x 33 and moves with the gun.
    part(r, "muzzle", "gun", {33, 39, -25});

    pair(r, "leg1", "leg-1", "chassis", {0, 32, 9});
    drum(r, {.from = {0, 32, 5}, .to = {0, 32, 14.6}, .shape = {{0, 4.4}, {1, 4.4}}, .sides = 6});
    beam(r, {.from = {-1.6, 34.4, 10.6},
             .to = {10, 19, 10.4},
             .shape = {{0, 8, 8}, {0.4, 9.6, 11}, {1, 6.4, 7}}});
    pair(r, "leg1_shin", "leg-1_shin", "leg1", {10, 19, 10});
    drum(r, {.from = {10, 19, 5}, .to = {10, 19, 15}, .shape = {{0, 3.6}, {1, 3.6}}, .sides = 6});
    beam(r, {.from = {10, 19, 10}, .to = {-3, 5, 10}, .shape = {{0, 4.6}, {1, 4}}, .skin = IRON});
    beam(
        r,
        {.from = {13.6, 21, 10}, .to = {2, 6.4, 10}, .shape = {{0, 6, 3}, {0.3, 9, 6}, {1, 7, 4}}});
    pair(r, "leg1_foot", "leg-1_foot", "leg1_shin", {-3, 5, 10});
    box(r, {.x = {-9, 9.4},
            .y = {0.2, 6},
            .z = {4, 16},
            .top = {.x = {-7, 2}, .z = {5.8, 14.2}},
            .skin = TRIM});

    // Links thigh, shin and foot. The poses never name the shins; they move the feet, or the legs
    // as a whole.
    limb(r, "leg1", "leg1_shin", "leg1_foot");
    // Has no second anchor, so it hangs free from the fork.
    rope(r,
         {.chain = true, .part = "fork", .at = {11, 26, 24}, .length = 16, .links = 5, .thick = 3});
}

// Armoured: a ram before the box, boards over the shoulders, guards on the thighs.
static void loader_plates(Rig& r) {
    r.hull = 0x846C46;
    part(r, "plate0", "body", {14, 40, 0});
    box(r, {.x = {17.6, 22},
            .y = {33, 46},
            .z = {-17, 17},
            .top = {.x = {17.6, 21}, .z = {-14.4, 14.4}},
            .bevel = 1.4});
    paint(r, {.skin = HAZARD, .y = {42, 47}});
    // Parented to arm1 and mirrored, so the boards move with the shoulders.
    pair(r, "plate1", "plate2", "arm1", {0, 62, 20});
    box(r, {.x = {-10, 10}, .y = {55, 74}, .z = {17, 31}, .top = {.x = {-7, 7}, .z = {14, 25}}});
    part(r, "plate3", "body", {-16, 50, 0});
    box(r, {.x = {-19, -14.4}, .y = {37, 65}, .z = {-15, 15}, .bevel = 1.6});
    // Starts at x 4.4, clear of the roll bar and beacon, which reach no further than 3.6. The head
    // has to pass through the roof here when it sinks or rises.
    part(r, "plate4", "body", {8, 66, 0});
    box(r, {.x = {4.4, 14.6},
            .y = {66.6, 70.6},
            .z = {-13, 13},
            .top = {.x = {5.6, 13.4}, .z = {-11.6, 11.6}}});
    pair(r, "plate5", "plate6", "leg1", {7, 28, 11});
    beam(r, {.from = {2.6, 37.4, 11},
             .to = {13.6, 22.4, 11},
             .shape = {{0, 9, 3}, {0.3, 11, 4.4}, {1, 8, 3}}});
}

// Champion: a striped crane jib over the back with a second beacon at its end.
static void loader_crest(Rig& r) {
    r.hull = 0x7C6642;
    r.rust = 0.1;
    // A new part on the body, with its foot sunk into the container's back wall at x -14. It stays
    // up when the box is shut, since no pose folds it.
    part(r, "jib", "body", {-12, 62, 6});
    box(r, {.x = {-17, -12}, .y = {50, 70}, .z = {2, 10}, .skin = IRON});
    beam(
        r,
        {.from = {-14.4, 62, 6}, .to = {-8, 95, 6}, .shape = {{0, 4.4}, {1, 3.4}}, .skin = HAZARD});
    beam(r,
         {.from = {-9.6, 93, 6}, .to = {14, 90, 6}, .shape = {{0, 4}, {1, 2.4}}, .skin = HAZARD});
    drum(r, {.from = {-8.4, 94, 6},
             .to = {-8.4, 98, 6},
             .shape = {{0, 2.4}, {1, 1.6}},
             .sides = 6,
             .glow = 0xFFB040});
    rope(r,
         {.chain = true, .part = "jib", .at = {12, 89, 6}, .length = 14, .links = 4, .thick = 3});
}

static void loader_clips(Rig& r) {
    // skirt y-28.6 brings the skirt's top from 64.2 to 35.6, still above the container's lower
    // edge at 33.4, so no gap opens. Arms, forearms and legs are named without a side and move as
    // pairs; arm1 and arm-1 then add a small shift of their own.
    pose(r, "boxed",
         "skirt y-28.6; head y-14; arm z-14 y-14; arm1 x-2; arm-1 x-1; fore nod90; leg x-5 y11; "
         "leg_foot x-4 z-0.6");
    // Lowers the whole box so the skirt meets the ground: 40.2 - 28.6 - 11.4 leaves its lower edge
    // at 0.2, the height of the soles. Change the drop in either pose and the other has to make up
    // for it.
    pose(r, "shut", "boxed; chassis y-11.4");
    pose(r, "hammer_told",
         "chassis x-6 y-11 nod4 roll-4; body nod6 yaw-10; head yaw8; arm1 nod50 out20; fore1 "
         "nod80; arm-1 nod-26 out14; leg1_foot x-7 y1.3; leg-1_foot x6 y1.3");
    pose(r, "hammered",
         "chassis x8 y-8 nod-10 roll3; body nod-14 yaw12; head nod14; arm1 nod34 out-4; fore1 "
         "nod-24; arm-1 nod-40 out16; leg1_foot x13; leg-1_foot x-4");
    // out-8 is the same in stoop, throw_told and hurled, which keeps the hands equally far apart
    // from the grab to the release.
    pose(r, "stoop",
         "chassis x2 y-13 nod-12; body nod-20; head nod14; arm nod34 out-8; fore nod-10; leg_foot "
         "x2 z2");
    pose(r, "throw_told",
         "chassis x-9 y-11 nod6; body nod9; arm nod134 out-8; fore nod16; leg1_foot x-6 z2 y0.7; "
         "leg-1_foot x5 z2 y0.7");
    pose(r, "hurled",
         "chassis x8 y-6 nod-10; body nod-16; head nod12; arm nod76 out-8; fore nod4; leg1_foot "
         "x14; leg-1_foot x-6");
    pose(r, "rivets_told",
         "chassis y-12 yaw-5; body yaw5 roll5; arm-1 nod6 y10; fore-1 nod-4; arm1 nod70 out-30 "
         "yaw-34; fore1 nod-2 yaw-40; leg1_foot x-8 y0.7 z9; leg-1_foot x6 y0.7 z9");
    pose(r, "sat",
         "chassis x-8 y-20 nod16; body nod6 roll5; head nod-10 roll8; arm nod-10 out16; fore "
         "nod-24; armor_1 nod-84; leg1_foot x12 z5 nod20; leg-1_foot x8 z7 nod14; visor y3");

    // Rests in shut, the stance deploy starts from, so the box can open without a jump. Only the
    // visor lifts, by 0.4 once a second.
    clip(r, {.name = "closed",
             .seconds = 1,
             .loop = true,
             .keys = 6,
             .rows = {{0, "shut"}, {0.66, "shut"}, {0.83, "shut; visor y0.4"}}});
    // The order keeps parts from cutting through each other. The skirt goes up and the chassis
    // rises first, then the arms slide out sideways from z-14 to z2 before the forearms unfold,
    // and the head comes up last. The row at 0.5 repeats boxed without its skirt and legs, so a
    // change to the tucked arms or head belongs in both.
    clip(r, {.name = "deploy",
             .seconds = 1.2,
             .keys = 18,
             .rows = {{0, "shut"},
                      {0.12, "shut; chassis y-0.6", BRAKE},
                      {0.25, "boxed; chassis y-6; skirt y14", STRIKE},
                      {0.5, "chassis y2; head y-14; arm z-14 y-14; arm1 x-2; arm-1 x-1; fore nod90",
                       BRAKE},
                      {0.68, "chassis y1; head y-14; arm z2 y-2 out24; fore nod84", BRAKE},
                      {0.88, "chassis y-3; body nod-4; head y-14; arm out12; fore nod8", SETTLE},
                      {1, "head y1.6", STRIKE},
                      {1.2, "", SETTLE}},
             .events = {{0.25, "lock"}, {1, "lock"}}});
    // The head sweeps 40 degrees to either side once per loop, while the fork's tilt is keyed in
    // the rows and runs on its own timing.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "fork nod-5"},
                      {0.6, "fork nod-5"},
                      {0.85, "fork nod12", SETTLE},
                      {1.5, "fork nod12"},
                      {1.7, "fork nod-5", SETTLE}},
             .waves = {{"chassis y-0.8"},
                       {"body roll1 nod0.8", 1, 0.2},
                       {"head yaw40"},
                       {"arm nod2.4", 1, 0.3}}});
    // The step events at 0 and 0.7 match the feet, half of 1.4 seconds apart. The bob runs twice
    // per cycle and the sideways sway once, so the weight shifts from leg to leg.
    clip(r, {.name = "walk",
             .seconds = 1.4,
             .loop = true,
             .keys = 18,
             .rows = {{0, "chassis y-3.4 nod-3; body nod-2"}},
             .waves = {{"chassis y1.3", 2, 0.52},
                       {"chassis z-3 roll-4"},
                       {"body roll-3", 1, 0.1},
                       {"chassis yaw-5; body yaw6", 1, 0.25},
                       {"arm1 nod-12; arm-1 nod5", 1, 0.25},
                       {"fork nod4", 2, 0.3}},
             .events = {{0, "step"}, {0.7, "step"}},
             .gait = {.ground = 61.6,
                      .planted = 0.55,
                      .lift = 9,
                      .toe = 18,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .rows = {{0, ""},
                      {0.22, "chassis y2; body nod5; head y3; arm nod12 out26; fore nod14", SETTLE},
                      {0.45, "chassis y1; body nod3; head y2; arm nod9 out20; fore nod10"}}});
    // The last row must stay equal to the first row of attack_claw, or the arm jumps when one clip
    // follows the other. The same bond holds between windup_throw and attack_throw, and between
    // windup and attack.
    clip(r,
         {.name = "windup_claw",
          .seconds = 0.5,
          .keys = 10,
          .rows = {
              {0, ""}, {0.2, "hammer_told", BRAKE}, {0.5, "hammer_told; arm1 nod6; body nod2"}}});
    clip(r, {.name = "attack_claw",
             .seconds = 0.62,
             .keys = 18,
             .rows = {{0, "hammer_told; arm1 nod6; body nod2"},
                      {0.17, "hammered", STRIKE},
                      {0.26, "hammered; chassis y1.6; body nod4"},
                      {0.62, "chassis y-1"}},
             .events = {{0.17, "hit"}}});
    clip(r, {.name = "windup_throw",
             .seconds = 0.85,
             .keys = 14,
             .rows = {{0, ""},
                      {0.2, "stoop", BRAKE},
                      {0.45, "throw_told", SETTLE},
                      {0.85, "throw_told; body nod3; chassis x-1"}}});
    // launch fires at 0.225, while the arms are still swinging from nod134 towards nod76 and
    // before the hurled row at 0.35. In the row after it, x16 on top of hurled's x-6 brings the
    // left foot to x10, a step through with the throw.
    clip(r, {.name = "attack_throw",
             .seconds = 0.9,
             .keys = 16,
             .rows = {{0, "throw_told; body nod3; chassis x-1"},
                      {0.35, "hurled", STRIKE},
                      {0.52, "hurled; chassis x5 y-2; leg-1_foot x16"},
                      {0.9, ""}},
             .events = {{0.225, "launch"}}});
    clip(r,
         {.name = "windup",
          .seconds = 0.35,
          .keys = 7,
          .rows = {{0, ""}, {0.14, "rivets_told", BRAKE}, {0.35, "rivets_told; chassis y-0.6"}}});
    // The fire event shares 0.045 with the recoil row, so shot and kick come together. The slower
    // return to rivets_told takes the rest of the clip.
    clip(r, {.name = "attack",
             .seconds = 0.3,
             .keys = 20,
             .rows = {{0, "rivets_told; chassis y-0.6"},
                      {0.045, "rivets_told; chassis x-2; body yaw-4; arm-1 x-5 nod5", BRAKE},
                      {0.3, "rivets_told", SETTLE}},
             .events = {{0.045, "fire"}}});
    // visor y9 x0.4 is repeated from 0.3 to 1.35 to hold the visor up; its lower edge is then at
    // 67.4, above the weak lamp, which lies open meanwhile. The drum rises at mag_out, sinks by
    // y-9 to between 35 and 39.6, hidden inside the gun's housing, and comes up again to drop home
    // at mag_in.
    clip(r,
         {.name = "reload",
          .seconds = 1.6,
          .keys = 14,
          .rows =
              {{0, ""},
               {0.3, "chassis y-3; visor y9 x0.4; arm-1 nod8", SETTLE},
               {0.4, "chassis y-3; visor y9 x0.4; arm-1 nod10; mag y9", BRAKE},
               {0.65,
                "chassis y-3; visor y9 x0.4; arm-1 nod4; mag y-9; arm1 nod30 out-20; head yaw30"},
               {0.98,
                "chassis y-3; visor y9 x0.4; arm-1 nod4; mag y6; arm1 nod30 out-20; head yaw-30"},
               {1.1, "chassis y-4; visor y9 x0.4; arm-1 nod-4", STRIKE},
               {1.35, "chassis y-2; visor y9 x0.4", SETTLE},
               {1.6, "", STRIKE}},
          .events = {{0.4, "mag_out"}, {1.1, "mag_in"}}});
    hurt(r);
    // The door falls in stages because the added terms offset the nod-84 in sat: nod70 leaves it
    // at -14, nod40 at -44, and plain sat lets it drop all the way.
    clip(r, {.name = "death",
             .seconds = 1.2,
             .rows = {{0, ""},
                      {0.22, "chassis x-3 y1 nod6 roll-5; body nod6; arm out30; head y3", BRAKE},
                      {0.6, "sat; armor_1 nod70", STRIKE},
                      {0.72, "sat; chassis y3; armor_1 nod40; head nod12", BRAKE},
                      {0.9, "sat", STRIKE},
                      {1.2, "sat"}}});
}

// Plates and crest need the frame's parts, so they follow it. Only the common rank gets the clips,
// which name nothing but parts of the frame.
static Rig loader(Rank rank) {
    Rig r{.name = "loader", .hull = 0x866E48, .rust = 0.35};
    loader_frame(r);
    if (rank == ARMOURED) loader_plates(r);
    if (rank == CHAMPION) loader_crest(r);
    if (rank == COMMON) loader_clips(r);
    return r;
}

void make_loader(Maker& make) {
    make("loader", loader(COMMON));
    make("loader_armoured", loader(ARMOURED));
    make("loader_champion", loader(CHAMPION));
}
