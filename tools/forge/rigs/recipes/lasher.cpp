/*
 * Builds the lasher's model in three ranks and hands each to the Maker under its own name.
 * lasher() starts a Rig, lasher_frame() gives it the parts, shapes, leg chain and ropes, and the
 * rank then decides whether plates, a crest or the animation clips are added on top. All of them
 * write into the same Rig, where shapes join the part opened or selected last, so the order of
 * calls matters. Clips go into the common rank alone, and the parts they move all come from the
 * frame that the three ranks share.
 */
#include "../kit.h"

// LASHER, a hunter with a harpoon for an arm: tall, bent and lopsided, a winch drum on the right
// hip, the hook almost on the floor.
static void lasher_fluke(Rig& r, Vec tip, Vec shank, float turn,
                         float wide) {  // curls back from the tip of a shank
    // a and b are two directions square to the shank and to each other, so out walks a circle
    // around it as turn grows, in radians. The shank must have unit length, or out comes out
    // stretched, and it must not be vertical: its cross product with the y axis would be zero and
    // leave unit() no direction.
    Vec a = unit(cross(shank, {0, 1, 0})), b = cross(shank, a),
        out = a * cosine(turn) + b * sine(turn);
    // With wide at 3.8 the knee lies 3.8 out from the tip and 0.38 back along the shank.
    Vec knee = tip + out * wide - shank * (wide * 0.1f);
    beam(r, {.from = tip - shank, .to = knee, .shape = {{0, 1.8}, {1, 1.5}}, .skin = STEEL});
    // The barb starts 0.5 ahead of the knee, so it overlaps the first beam and leaves no gap at
    // the bend. At wide 3.8 it ends about 4.26 out and 4.18 behind the tip, thinning from 1.7 to
    // 0.3.
    beam(r, {.from = knee + shank * 0.5f,
             .to = knee + out * (wide * 0.12f) - shank * wide,
             .shape = {{0, 1.7}, {1, 0.3}},
             .skin = STEEL});
}

// Pivots and shapes share one set of model coordinates, with x forward, y up and positive z on the
// right. A pivot is therefore not an offset from its parent: fore1 turns about {-9, 38, 14},
// exactly where the upper arm's beam ends. Move one and the other has to follow. Parents are
// declared ahead of their children.
static void lasher_frame(Rig& r) {
    part(r, "chassis", "-", {0, 36, 0});
    box(r, {.x = {-4.4, 3.6},
            .y = {32, 39},
            .z = {-4.4, 4.4},
            .top = {.z = {-5.6, 5.6}},
            .skin = IRON});
    slab(r, {.side = {{2.6, 38}, {6, 37}, {5, 28}, {2.6, 29}}, .across = {-3, 3}, .skin = TRIM});

    part(r, "body", "chassis", {0, 39, 0});
    drum(r, {.from = {-0.6, 37, 0},
             .to = {-2, 46, 0},
             .shape = {{0, 3.6}, {1, 3.4}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    slab(r, {.side = {{-9, 60}, {-4, 65}, {3.4, 62.6}, {6, 56}, {2, 48.6}, {-2, 43.4}, {-6.4, 46}},
             .across = {-6.8, 6.8},
             .bevel = 1.9,
             .slope = 2.4});
    slab(r, {.side = {{-5, 52}, {-13, 50}, {-17.6, 57}, {-16.6, 68}, {-10, 73}, {-5, 67}},
             .across = {-5, 5},
             .bevel = 1.8,
             .slope = 2.2,
             .skin = TRIM});  // hunch
    beam(r, {.from = {-4, 56, 0}, .to = {-12, 60, 0}, .shape = {{0, 8}, {1, 7}}, .skin = IRON});
    beam(r, {.from = {-1, 58, 4},
             .to = {0, 58, 12},
             .shape = {{0, 6, 5}, {1, 4, 3.4}},
             .skin = IRON,
             .both = true});
    beam(r, {.from = {-1, 44, 2},
             .to = {3.4, 38.4, 11},
             .shape = {{0, 4}, {1, 3}},
             .skin = IRON});  // arm of the drum

    part(r, "weak", "body", {4, 38, 10});
    // Shape entries pair a place along the length with a size. The jump from 4.6 to 6.4 between
    // 0.8 and 0.81 takes only 0.12 of the 12 units, which gives a square flange instead of a cone.
    drum(r, {.from = {4, 38, 10},
             .to = {4, 38, 22},
             .shape = {{0, 4.6}, {0.8, 4.6}, {0.81, 6.4}, {1, 6.4}},
             .sides = 7,
             .skin = BRASS});
    // The drum's axis runs through the part's pivot at x 4, y 38, so nod spins it in place; these
    // two crossed bars make the turning visible in the pull clip.
    beam(r, {.from = {-1, 35, 21.8},
             .to = {9, 41, 21.8},
             .shape = {{0, 1.8}, {1, 1.8}},
             .glow = 0xFF991F});  // spokes
    beam(r, {.from = {1, 43, 21.7},
             .to = {7, 33, 21.7},
             .shape = {{0, 1.8}, {1, 1.8}},
             .glow = 0xFF991F});
    // A part of its own, so that the braced pose can swing it open while the drum stays put. Its
    // front slab starts at z 22.8, just beyond the drum's end at 22.
    part(r, "cover", "body", {4, 46, 12});
    slab(r, {.side = {{-4, 42.3},
                      {-0.3, 47},
                      {8.3, 47},
                      {12.6, 42.3},
                      {12.6, 33.1},
                      {8.3, 29.4},
                      {-0.3, 29.4},
                      {-4, 33.7}},
             .across = {22.8, 24.6}});
    slab(r, {.side = {{-3.4, 42},
                      {0, 46.4},
                      {8, 46.4},
                      {12, 42},
                      {12, 33},
                      {10.6, 33},
                      {10.6, 41.4},
                      {7.4, 45},
                      {0.6, 45},
                      {-2.4, 41}},
             .across = {9.8, 23.4},
             .skin = TRIM});
    paint(r, {.skin = HAZARD, .y = {29, 46}, .z = {20.4, 22.8}});
    stencil(r, {.text = "27", .at = {-2.6, 43, 24.6}, .size = 1.9});
    // Has no shapes: it marks the point on the drum where the first chain is tied.
    part(r, "winch", "body", {8, 36, 16});

    part(r, "head", "body", {3, 65, 0}, 0.06);
    beam(r, {.from = {-1, 61, 0}, .to = {5, 69, 0}, .shape = {{0, 4}, {1, 3.4}}, .skin = RUBBER});
    slab(r, {.side = {{0, 66},
                      {0.6, 72},
                      {6, 76.4},
                      {12, 74.6},
                      {15.4, 68},
                      {14.6, 61.6},
                      {12.4, 66.4},
                      {6, 66}},
             .across = {-4.6, 4.6},
             .bevel = 1.3,
             .slope = 2});  // hooked hood
    // The hood's face drops 6.6 while it runs 3.4 forward, a slope of about 27 degrees, and nod 26
    // lays the lamp along it. Change the hood's outline and this angle must change too.
    lamp(r, {.at = {13.86, 70.4, 0},
             .wide = 4.6,
             .high = 3,
             .glow = 0xFF6440,
             .nod = 26,
             .frame = 0.7});

    // The upper arms are mirror images, so one set of shapes at positive z serves both. The
    // forearms differ, a tube on the right and a clamp on the left, so fore1 and fore-1 are
    // separate parts, and the left one is written out with negative z.
    pair(r, "arm1", "arm-1", "body", {0, 58, 11});
    beam(r, {.from = {0, 59, 11.6}, .to = {-9, 38, 14}, .shape = {{0, 3}, {1, 2.6}}, .skin = IRON});
    beam(r, {.from = {1.4, 62.4, 12},
             .to = {-6.4, 43.6, 13.8},
             .shape = {{0, 4, 5}, {0.3, 6, 8.6}, {1, 3.6, 4}}});
    part(r, "fore1", "arm1", {-9, 38, 14}, 0.03);
    drum(r,
         {.from = {-9, 38, 11.6}, .to = {-9, 38, 16.4}, .shape = {{0, 2.6}, {1, 2.6}}, .sides = 5});
    beam(r, {.from = {-10.6, 39.6, 14.1},
             .to = {4, 25, 13},
             .shape = {{0, 3.6}, {1, 4.4}},
             .skin = IRON});
    drum(r, {.from = {1.4, 27.6, 13.1},
             .to = {16, 13, 12},
             .shape = {{0, 3.4}, {0.16, 5.2}, {0.9, 5.2}, {1, 5.6}},
             .sides = 7,
             .skin = TRIM});  // the tube
    drum(r, {.from = {12, 17, 12.2},
             .to = {16.5, 12.5, 12},
             .shape = {{0, 4.3}, {1, 4.3}},
             .sides = 7,
             .skin = IRON});
    paint(r, {.skin = AMBER, .x = {12.4, 22}, .y = {8, 17.4}});
    part(r, "fore-1", "arm-1", {-9, 38, -14}, 0.03);
    drum(r, {.from = {-9, 38, -16.4},
             .to = {-9, 38, -11.6},
             .shape = {{0, 2.6}, {1, 2.6}},
             .sides = 5});
    beam(r, {.from = {-11, 39.6, -14},
             .to = {3.6, 27.4, -13},
             .shape = {{0, 3, 3}, {0.3, 5.4, 6.4}, {1, 3.6, 4.4}}});
    // One pass makes the lower finger and one the upper. Their centre lines part from 2.8 at the
    // wrist to 6.8 at the tips.
    for (float s : {-1.f, 1.f})
        beam(r, {.from = {2.6, 28 + s * 1.4f, -13},
                 .to = {9.4, 22 + s * 3.4f, -12.6},
                 .shape = {{0, 2.6, 2.2}, {1, 1.6, 1}},
                 .skin = STEEL});  // clamp

    // eye is where the chain meets the hook, and also the hook's pivot. shank is the direction the
    // hook hangs in at rest; it is of unit length, so the multiples below are plain distances
    // along it.
    const Vec eye{20, 11, 12}, shank{0.727f, -0.613f, -0.309f};
    part(r, "hook", "fore1", eye);
    ring(r, {.at = eye + shank * 0.4f,
             .axis = {0.3, 0, 1},
             .radius = 1.7,
             .wide = 1.1,
             .deep = 1.3,
             .sides = 4,
             .skin = STEEL});
    beam(r, {.from = eye + shank * 1.6f,
             .to = eye + shank * 12,
             .shape = {{0, 1.8}, {1, 2.2}},
             .skin = STEEL});
    // The flukes get their own part, pivoted about 10 units down the shank. Their turns are about
    // 2.09 apart, a third of a circle, and they grow from 11.4, short of the shank's end at 12, so
    // that they are rooted in the steel.
    part(r, "fold", "hook", {27, 5, 9});
    for (float turn : {-1.57f, 0.52f, 2.62f}) lasher_fluke(r, eye + shank * 11.4, shank, turn, 3.8);

    pair(r, "hip1", "hip-1", "chassis", {0, 36, 6});
    beam(r, {.from = {-2, 39, 6.6},
             .to = {9, 21, 7},
             .shape = {{0, 3, 3.4}, {0.3, 4.8, 6.6}, {1, 2.6, 3}}});
    pair(r, "hip1_shin", "hip-1_shin", "hip1", {9, 21, 7});
    drum(r, {.from = {9, 21, 5}, .to = {9, 21, 9}, .shape = {{0, 2.2}, {1, 2.2}}, .sides = 5});
    beam(r,
         {.from = {9, 21, 7}, .to = {-5, 5, 7}, .shape = {{0, 2, 2.2}, {1, 1.8, 2}}, .skin = IRON});
    beam(r, {.from = {11.6, 23.4, 7},
             .to = {-1.4, 8, 7},
             .shape = {{0, 1.8, 1.6}, {0.25, 4, 3.6}, {1, 2.4, 2}}});
    pair(r, "hip1_foot", "hip-1_foot", "hip1_shin", {-5, 5, 7});
    box(r, {.x = {-8.6, -1.6},
            .y = {0.2, 6.6},
            .z = {4.8, 9.2},
            .top = {.x = {-6.6, -3.4}, .z = {5.8, 8.2}},
            .skin = IRON});
    box(r, {.x = {-4, 9},
            .y = {0.2, 4},
            .z = {5.2, 8.8},
            .front = {.y = {0.2, 1}, .z = {6.2, 7.8}},
            .skin = TRIM});  // one long toe

    // Ties hip, shin and foot into one leg. The poses and clips below place the feet and never
    // name a hip or shin, so this chain has to match the part names exactly.
    limb(r, "hip1", "hip1_shin", "hip1_foot");
    // The ends are about 12.3 apart at rest and the chain is 16 long, which leaves slack for the
    // arm to move.
    rope(r, {.chain = true,
             .part = "winch",
             .at = {8, 36, 16},
             .length = 16,
             .links = 4,
             .thick = 3,
             .to = "fore1",
             .end = {-4, 34, 14}});
    // At rest the hook hangs only about 4.5 from the tube's mouth. The length of 24 is for the
    // spin clip, which carries the hook round at a distance of 22.
    rope(r, {.chain = true,
             .part = "fore1",
             .at = {16, 13, 12},
             .length = 24,
             .links = 6,
             .thick = 3,
             .to = "hook",
             .end = eye});
}

// Armoured: boards over hood, hunch, left arm, belly and thighs. The right arm stays bare: it
// throws.
static void lasher_plates(Rig& r) {
    // Replaces the hull value that lasher() set; the rust of 0.4 stays.
    r.hull = 0x7C6652;
    part(r, "plate0", "head", {7, 72, 0});
    slab(r, {.side = {{-2, 67},
                      {-1, 75},
                      {5.6, 79.4},
                      {13, 77.8},
                      {15.6, 74},
                      {13.6, 73},
                      {10.6, 75},
                      {5, 75}},
             .across = {-5.8, 5.8}});
    part(r, "plate1", "body", {-15, 61, 0});
    box(r, {.x = {-21, -15},
            .y = {51, 69},
            .z = {-5, 5},
            .front = {.y = {46, 73.6}, .z = {-7.4, 7.4}}});
    // Hung on arm-1 and not on the body, so that it swings with the arm it covers. The same holds
    // for the board on the head and the pair on the hips.
    part(r, "plate2", "arm-1", {-1, 56, -13});
    box(r, {.x = {-8, 7.6},
            .y = {45, 65},
            .z = {-18, -12.4},
            .front = {.y = {50, 66}, .z = {-16.4, -11}}});
    part(r, "plate3", "body", {4, 52, 0});
    slab(r,
         {.face = {{-6, 60}, {6, 60}, {8, 55}, {5, 44}, {-5, 44}, {-8, 55}}, .across = {5, 9.4}});
    paint(r, {.skin = HAZARD, .x = {5, 11}, .y = {56.6, 62}, .z = {-9, 9}});
    pair(r, "plate4", "plate5", "hip1", {2, 31, 9});
    box(r, {.x = {-5.6, 9},
            .y = {22, 41},
            .z = {8, 12.6},
            .top = {.x = {-6, 4}},
            .out = {.x = {-3.6, 7}, .y = {25, 39}}});
}

// Champion: three spare hooks fan out of the hunch, a light burns in the hub of the drum.
static void lasher_crest(Rig& r) {
    r.hull = 0x745E4C;
    r.rust = 0.1;
    // Goes back to the body, which the frame already made, so the three spars and their hooks
    // become part of it. Without this they would land on whichever part was opened last.
    on(r, "body");
    for (float z : {-8.f, 0.f, 8.f}) {
        // The middle spar tops out at {-19, 87, 0}; the outer two lean apart from z 2.4 to 8.8 and
        // stop lower, at x -17.4, y 81.4.
        Vec top{-19 + std::fabs(z) * 0.2f, 87 - std::fabs(z) * 0.7f, z * 1.1f};
        beam(r,
             {.from = {-11, 66, z * 0.3f}, .to = top, .shape = {{0, 2.2}, {1, 2}}, .skin = IRON});
        slab(r, {.side = {{top.x - 1.4f, top.y - 1},
                          {top.x + 1, top.y + 3},
                          {top.x + 7, top.y + 2.4f},
                          {top.x + 10, top.y - 5},
                          {top.x + 5.6f, top.y - 1}},
                 .across = {top.z - 0.8f, top.z + 0.8f},
                 .skin = STEEL});
    }
    // Catches the points of all three hooks, since z is left open. Starting at y 76 keeps it off
    // the hunch, which belongs to the same part and ends at 73.
    paint(r, {.skin = AMBER, .x = {-13, 0}, .y = {76, 95}});
    // A child of the cover, so the light swings away with it when the cover opens. It runs from z
    // 24 to 25.4 and stands 0.8 proud of the cover's face at 24.6.
    part(r, "hub", "cover", {4, 38, 24});
    drum(r, {.from = {4, 38, 24},
             .to = {4, 38, 25.4},
             .shape = {{0, 2.6}, {1, 2.2}},
             .sides = 6,
             .glow = 0xFFB040});
}

// Poses are named sets of offsets from the rest stance. A row can list several and add single
// terms, and offsets for the same part add up. An unsuffixed name such as arm or hip_foot means
// both sides.
static void lasher_clips(Rig& r) {
    // Moves the eye from {20, 11, 12} to {5.8, 23.2, 12.8}, a point on the tube's axis three
    // tenths of the way down. The turns then bring the shank in line with the tube: it hangs about
    // 38 degrees below level, and nod-7 makes that 45. Any change to the tube, eye or shank needs
    // new numbers here.
    pose(r, "reeled", "hook x-14.2 y12.2 z0.8 nod-7 yaw20");  // drawn up into the tube
    pose(r, "blow_told",
         "chassis x-6 y-12 nod4; body nod6 yaw-6; head nod-26; arm1 out88; fore1 nod-26 out88; "
         "arm-1 "
         "nod30 out20; fore-1 nod20; hip1_foot x-7 y1.2; hip-1_foot x5 y1.2");
    pose(r, "struck",
         "chassis x8 y-10 nod-14; body nod-30 yaw12; head nod34; arm1 nod66; fore1 nod4; arm-1 "
         "nod-40 out20; hip1_foot x13; hip-1_foot x-7");
    pose(r, "whirl",
         "chassis y-8; body nod2; head nod2; arm1 nod62 out14; fore1 nod78; arm-1 nod-20 out26; "
         "fore-1 nod20; hip1_foot x-6 z3; hip-1_foot x7 z3");
    pose(r, "thrown",
         "chassis x7 y-8 nod-10; body nod-20 yaw-16; head nod20 yaw12; arm1 nod74 out4; fore1 "
         "nod-8; arm-1 nod-44 out24; hip1_foot x10 z2; hip-1_foot x-9 z2");
    pose(r, "braced",
         "chassis x-6 y-10 nod6; body nod6; head nod-4; arm1 nod62 out4; fore1 nod-6; arm-1 nod50 "
         "out-14; fore-1 nod24; hip1_foot x11 z3; hip-1_foot x3 z4; cover out70");
    pose(r, "fallen",
         "chassis x4 y-28 nod-86 roll10 ride1; body nod-6; head nod14; arm1 nod22 out14; fore1 "
         "nod-58; arm-1 nod196 out24; fore-1 nod-60; hip1_foot x10 y-4; hip-1_foot x8 y-2 z3");

    // The head's yaw18 nod-6 is repeated through 1.3 to hold the look while fore1 bobs twice
    // beneath it. The waves are added on top of the rows.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-14; arm1 nod2"},
                      {0.5, "head yaw-14; fore1 nod-3"},
                      {0.62, "head yaw18 nod-6; fore1 nod5", SETTLE},
                      {0.9, "head yaw18 nod-6; fore1 nod-3", STRIKE},
                      {1.02, "head yaw18 nod-6; fore1 nod5", BRAKE},
                      {1.3, "head yaw18 nod-6; fore1 nod-3", STRIKE},
                      {1.45, "head yaw-14", SETTLE}},
             .waves = {{"chassis y-0.8"},
                       {"body nod2", 1, 0.1},
                       {"arm-1 nod4 out3", 1, 0.25},
                       {"fore-1 nod5", 1, 0.4}}});
    // The feet are half a cycle apart, so the step events fall at 0 and 0.65 of 1.3 seconds, and
    // the chassis bobs twice per cycle, once for each step. Each foot is planted for 0.6 of the
    // cycle, so for a fifth of it both are down.
    clip(r, {.name = "walk",
             .seconds = 1.3,
             .loop = true,
             .keys = 20,
             .rows = {{0, "chassis y-2 nod-4; body nod-6; head nod10; arm1 nod9; fore1 nod12"}},
             .waves = {{"chassis y1.2", 2, 0.5},
                       {"chassis yaw-5 roll2; body yaw7 roll-3", 1, 0.25},
                       {"arm1 nod-7; arm-1 nod14", 1, 0.25},
                       {"hook nod10 y1", 1, 0.4},
                       {"body nod2", 2, 0.2}},
             .events = {{0, "step"}, {0.65, "step"}},
             .gait = {.ground = 37,
                      .planted = 0.6,
                      .lift = 9,
                      .toe = 26,
                      .feet = {{"hip1_foot", 0}, {"hip-1_foot", 0.5}}}});
    // Planted for only 0.35 each, half a cycle apart, the feet leave three tenths of the cycle
    // with neither on the ground.
    clip(r, {.name = "run",
             .seconds = 0.6,
             .loop = true,
             .keys = 18,
             .rows = {{0,
                       "chassis y-7 nod-16; body nod-30; head nod42; arm1 nod-60 out14; fore1 "
                       "nod-6; arm-1 nod30 out10; fore-1 nod30"}},
             .waves = {{"chassis y3.4", 2, 0.5},
                       {"chassis yaw-8; body yaw12", 1, 0.25},
                       {"arm1 nod10; arm-1 nod26", 1, 0.25}},
             .events = {{0, "step"}, {0.3, "step"}},
             .gait = {.ground = 56,
                      .planted = 0.35,
                      .lift = 11,
                      .toe = 38,
                      .feet = {{"hip1_foot", 0}, {"hip-1_foot", 0.5}}}});
    clip(r,
         {.name = "alert",
          .seconds = 0.4,
          .rows = {
              {0, ""},
              {0.2, "chassis y1; body nod10; head yaw22 roll-8; arm1 nod44 out16; fore1 nod20",
               SETTLE},
              {0.4, "chassis y1; body nod7; head yaw16 roll-5; arm1 nod36 out12; fore1 nod16"}}});
    // The hit event shares its time, 0.49, with the struck row. Shift one and the blow lands
    // before or after the arm does.
    clip(r, {.name = "strike",
             .seconds = 0.84,
             .keys = 25,
             .rows = {{0, ""},
                      {0.16, "blow_told", BRAKE},
                      {0.37, "blow_told; body nod3; arm1 nod5"},
                      {0.49, "struck", STRIKE},
                      {0.58, "struck; chassis y1.5; body nod4"},
                      {0.84, ""}},
             .events = {{0.49, "hit"}}});
    // x-4 y2 puts the eye on the tube's mouth at {16, 13, 12}, and the two hook waves, a quarter
    // cycle apart, carry it round that point in a circle of 22. yaw goes from 18 to 378, one full
    // turn, so the end looks like the start; the last row sits just short of 0.6 so the loop
    // doesn't unwind the turn.
    clip(r, {.name = "spin",
             .seconds = 0.6,
             .loop = true,
             .keys = 18,
             .rows = {{0, "whirl; hook x-4 y2 nod40 yaw18", EVEN},
                      {0.5999, "whirl; hook x-4 y2 nod40 yaw378", EVEN}},
             .waves = {{"hook x22", 1, 0.25},
                       {"hook z22"},
                       {"chassis x-1.6; body nod3", 1, 0.25},
                       {"chassis z-1.6; body roll-3"},
                       {"arm1 nod5", 1, 0.25}}});
    // Picks the hook up where the spin loop begins: offset -4 plus the wave's 22 gives x18. At 0.2
    // the hook is reeled into the tube just as the launch event fires. The last row's cover out-70
    // cancels the out70 in braced, so the cover is still shut when the clip ends.
    clip(r, {.name = "throw",
             .seconds = 0.5,
             .keys = 25,
             .rows = {{0, "whirl; hook x18 y2 nod40 yaw18", EVEN},
                      {0.08, "whirl; body nod6; hook x10 y2 nod40 yaw18"},
                      {0.175, "thrown; chassis y1.4", STRIKE},
                      {0.2, "thrown; reeled", EVEN},
                      {0.3, "thrown; reeled; chassis x1 y-1; body nod3"},
                      {0.5, "braced; reeled; cover out-70; chassis x3"}},
             .events = {{0.2, "launch"}}});
    // Carries on from the end of the throw, braced with the hook reeled, but now with the cover
    // open. weak turns once per loop, and stopping just short of 0.8 keeps it from winding back.
    clip(r, {.name = "pull",
             .seconds = 0.8,
             .loop = true,
             .keys = 14,
             .rows = {{0, "braced; reeled; weak nod0", EVEN},
                      {0.7999, "braced; reeled; weak nod360", EVEN}},
             .waves = {{"chassis x-3 nod3; body nod8; arm1 nod-7", 2},
                       {"chassis y1", 2, 0.2},
                       {"head nod-6", 2, 0.05}}});
    hurt(r);
    // fallen holds no yaw, so the last three rows each add yaw180. Leave it out of one and the
    // body would swing round again on the ground.
    clip(r, {.name = "death",
             .seconds = 1.5,
             .keys = 27,
             .rows = {{0, ""},
                      {0.25,
                       "chassis y1 yaw70 roll-8; body yaw24 nod10; arm out50; hip-1_foot y12 x-8",
                       BRAKE},
                      {0.6,
                       "chassis y-8 yaw150 roll10 ride0.6; body nod-10; arm out60; arm1 nod-45; "
                       "hip_foot y4",
                       GLIDE},
                      {0.8,
                       "chassis y-16 yaw175 nod-40 roll12 ride1; body nod-8; arm1 nod-50 out40; "
                       "fore1 nod-30; arm-1 nod110 out40; fore-1 nod-40; hip_foot x4 y2"},
                      {1, "fallen; chassis yaw180", EVEN},
                      {1.12, "fallen; chassis yaw180 nod5; arm nod-12", BRAKE},
                      {1.5, "fallen; chassis yaw180"}},
             .floor = TOUCH});
}

// Plates and crest come after the frame because they attach to its parts and overwrite the hull
// value set here. ARMOURED and CHAMPION exclude each other: a champion wears no plates.
static Rig lasher(Rank rank) {
    Rig r{.name = "lasher", .hull = 0x7E6854, .rust = 0.4};
    lasher_frame(r);
    if (rank == ARMOURED) lasher_plates(r);
    if (rank == CHAMPION) lasher_crest(r);
    if (rank == COMMON) lasher_clips(r);
    return r;
}

// Builds a fresh Rig for each rank, so nothing added to one shows up in another.
void make_lasher(Maker& make) {
    make("lasher", lasher(COMMON));
    make("lasher_armoured", lasher(ARMOURED));
    make("lasher_champion", lasher(CHAMPION));
}
