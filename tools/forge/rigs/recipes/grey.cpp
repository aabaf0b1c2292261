/*
 * Builds three rigs of one runner: a shared frame of named parts, then, by rank, heavy plates, a
 * crest or the clips. Each part names its parent and pivot, and the shapes that follow belong to
 * it until the next part, pair or on() call. Pivots and shapes share one space, x ahead, y up and
 * z to the side, so shifting a joint means shifting both. Poses and clips are text that names
 * these parts, so a renamed part must be renamed there too. Only the COMMON rig gets clips; the
 * other two are shapes alone.
 */
#include "../kit.h"

// GREY, a cheap runner: a hunched block on spread legs, pry bars to the floor, a motor above the
// head.
static void grey_frame(Rig& r) {
    part(r, "chassis", "-", {0, 28, 0});
    box(r, {.x = {-5, 4}, .y = {23, 31}, .z = {-5, 5}, .top = {.z = {-7, 7}}, .skin = IRON});
    slab(r, {.side = {{2.5, 30.5}, {6.5, 29.5}, {5.5, 21.5}, {2.5, 22.5}},
             .across = {-4.4, 4.4},
             .bevel = 0.8});  // apron

    // The chassis block ends at y 31 and the waist drum starts at y 29, so the pivot at 30 lies
    // inside the overlap and the body bends where the two shapes cover each other.
    part(r, "body", "chassis", {0, 30, 0});
    drum(r, {.from = {-1, 29, 0},
             .to = {-2, 36, 0},
             .shape = {{0, 5.4}, {1, 6}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    box(r, {.x = {-4.5, 4},
            .y = {28.5, 38},
            .z = {-4.6, 4.6},
            .top = {.x = {-5, 3.4}, .z = {-6, 6}},
            .skin = TRIM});  // belly
    slab(r, {.side = {{-8, 50}, {-2, 52}, {4, 48}, {1, 42}, {-2, 33.5}, {-7, 36}},
             .across = {-8.4, 8.4},
             .bevel = 2.2,
             .slope = 2.6});  // hump
    // Written for +z only: .both gives the other flank the mirrored shape, so 4 to 11 here also
    // yields -4 to -11.
    beam(r, {.from = {0, 45.5, 4},
             .to = {0.5, 44.5, 11},
             .shape = {{0, 8, 6}, {1, 6, 5}},
             .skin = IRON,
             .both = true});  // yoke
    slab(r, {.side = {{-3, 35.5}, {3.5, 33}, {6.5, 37}, {3, 39.5}, {-2, 41}},
             .across = {3.4, 7.4},
             .skin = TRIM,
             .both = true});  // lower rib
    box(r, {.x = {-15, -7},
            .y = {36, 50},
            .z = {-7, 7},
            .top = {.x = {-11, -6}, .z = {-5.4, 5.4}},
            .bevel = 1.4,
            .skin = TRIM});  // motor
    drum(r, {.from = {-11, 40, -3},
             .to = {-18, 39, -3},
             .shape = {{0, 3}, {1, 2.6}},
             .sides = 6,
             .skin = SOOT});  // exhaust

    part(r, "weak", "body", {1, 42, 0});
    drum(r, {.from = {0.5, 42, 1},
             .to = {7, 42, 1},
             .shape = {{0, 4}, {0.6, 4}, {1, 2.6}},
             .sides = 6,
             .skin = BRASS});
    lamp(r, {.at = {7.1, 42, 1}, .wide = 2.8, .high = 2.8, .glow = 0xFF9A28, .frame = 0});
    // A .face outline is read as z and y, with .across along x. The plate reaches x 8.8 while the
    // lamp behind it sits at 7.1, so from ahead it covers the lamp for as long as it is there.
    part(r, "armor_chest", "body", {3, 43, 0});
    slab(r, {.face = {{-7.6, 45}, {-5, 48.5}, {5, 48.5}, {7.6, 45}, {4.5, 37}, {-4.5, 37}},
             .across = {4.6, 8.8},
             .bevel = 1.8,
             .slope = 1.6});

    part(r, "head", "body", {3, 47, 0}, 0.05);
    beam(r, {.from = {1, 46, 0},
             .to = {6, 49.5, 0},
             .shape = {{0, 5, 4}, {1, 4, 4}},
             .skin = RUBBER});  // thin neck: here it breaks
    hose(r, {.along = {{0, 47.5, 2.8}, {5, 51, 2.8}}, .radius = 0.7, .sides = 3, .both = true});
    slab(r, {.side = {{3, 49.5}, {6, 47}, {13, 45.6}, {13.6, 51}, {10.5, 54.6}, {4, 55}},
             .across = {-5, 5},
             .bevel = 1.2,
             .slope = 1.4,
             .skin = CLEAN});
    lamp(
        r,
        {.at = {13, 49.2, 0}, .wide = 5.4, .high = 2.6, .glow = 0xFF6A48, .nod = -6, .frame = 0.8});

    // One set of shapes serves both arms; the second name is the twin on -z. Clips may say "arm1"
    // or "arm-1" for one side, or plain "arm" for both.
    pair(r, "arm1", "arm-1", "body", {1, 44, 10}, 0.03);
    beam(r, {.from = {1, 45, 10.8},
             .to = {-3, 32, 13},
             .shape = {{0, 4.4, 5}, {1, 4, 4.4}},
             .skin = IRON});
    slab(r, {.side = {{-3, 49}, {3.6, 49.4}, {6, 44.5}, {2, 38.5}, {-2.5, 38.5}, {-4.6, 44}},
             .across = {9.6, 15},
             .bevel = 1.5,
             .slope = 1.2,
             .skin = RUST});
    pair(r, "fore1", "fore-1", "arm1", {-3, 33, 13}, 0.05);
    drum(r, {.from = {-3, 33, 10}, .to = {-3, 33, 16}, .shape = {{0, 3}, {1, 3}}, .sides = 6});
    beam(r, {.from = {-6.5, 37.5, 13},
             .to = {5, 20, 14.4},
             .shape = {{0, 4, 4}, {0.3, 7, 8}, {0.9, 5.6, 6}, {1, 4.4, 4.6}}});
    // Starts at y 22, above the forearm's end at y 20, so the bar is sunk into the arm and shows
    // no gap at the joint.
    beam(r, {.from = {3.5, 22, 14.3},
             .to = {10, 8.6, 15},
             .shape = {{0, 3.6, 4}, {1, 3.6, 4}},
             .skin = STEEL});  // pry bar
    slab(r, {.side = {{8.2, 10.4}, {11.4, 11.2}, {17.4, 8.6}, {13, 4.6}, {9.4, 5.8}},
             .across = {12.8, 17.2},
             .skin = STEEL});
    paint(r, {.skin = RUST, .y = {19, 24}, .z = {9, 18.4}});  // a band where the bar begins

    pair(r, "hip1", "hip-1", "chassis", {0, 28, 6});
    drum(r, {.from = {0, 28, 5}, .to = {0, 28, 9.4}, .shape = {{0, 3}, {1, 3}}, .sides = 6});
    beam(r, {.from = {-1.6, 30.4, 7.4},
             .to = {8.4, 16.5, 8.4},
             .shape = {{0, 5, 5}, {0.3, 7, 9}, {0.8, 6, 7}, {1, 4.4, 4.4}},
             .skin = TRIM});
    // The knee pivot lies at x 8, ahead of both the hip at 0 and the ankle at -4. That offset
    // gives the leg its forward bend.
    pair(r, "hip1_shin", "hip-1_shin", "hip1", {8, 17, 8});
    drum(r, {.from = {8, 17, 4.6}, .to = {8, 17, 11.8}, .shape = {{0, 2.8}, {1, 2.8}}, .sides = 6});
    beam(r, {.from = {8, 17, 8},
             .to = {-4, 4, 10},
             .shape = {{0, 3.4, 3.4}, {1, 3.2, 3.4}},
             .skin = IRON});
    beam(r, {.from = {10.4, 18.6, 8.2},
             .to = {-0.6, 6.4, 9.8},
             .shape = {{0, 4, 2.4}, {0.25, 6.6, 5.4}, {1, 4.8, 4}}});  // shin guard
    pair(r, "hip1_foot", "hip-1_foot", "hip1_shin", {-4, 4, 10});
    box(r, {.x = {-7.5, 0},
            .y = {0.2, 5.4},
            .z = {7.6, 12.4},
            .top = {.x = {-5.8, -2.2}, .z = {8.4, 11.6}},
            .skin = IRON});
    box(r, {.x = {-2.5, 6.5},
            .y = {0.2, 3.4},
            .z = {10.3, 13.4},
            .front = {.y = {0.2, 1}, .z = {11.6, 13.8}},
            .skin = TRIM});  // two toes
    box(r, {.x = {-2.5, 6.5},
            .y = {0.2, 3.4},
            .z = {6.6, 9.7},
            .front = {.y = {0.2, 1}, .z = {6.2, 8.4}},
            .skin = TRIM});

    // Ties thigh, shin and foot into one chain. The poses below move only the feet and never turn
    // a hip or shin by name, so the chain has to find those angles.
    limb(r, "hip1", "hip1_shin", "hip1_foot");
    // The ends lie about 12.7 apart at rest and the rope is 14.7 long, which leaves 2 units of
    // slack for the head to turn.
    rope(r, {.part = "body", .at = {-10, 46, 3}, .length = 14.7, .to = "head", .end = {2, 50, 2}});
}

// Armoured: heavy squares over the frame, each a body of its own.
static void grey_plates(Rig& r) {
    r.hull = 0x667A8E;
    part(r, "plate0", "head", {8, 52, 0});
    slab(r, {.side = {{2, 53}, {4, 57.2}, {12, 56}, {15.6, 51.6}, {14, 51.2}, {10, 53.8}},
             .across = {-5.4, 5.4}});
    // Wraps the motor from behind: x -17.6 to -8 against the motor's -15 to -7. The exhaust ends
    // at x -18, so its tip still shows by 0.4.
    part(r, "plate1", "body", {-12, 43, 0});
    slab(r,
         {.face =
              {{-6, 50}, {6, 50}, {7.4, 46}, {7.4, 38}, {5, 35}, {-5, 35}, {-7.4, 38}, {-7.4, 46}},
          .across = {-17.6, -8},
          .bevel = 1.6});
    // The pair takes two running numbers instead of 1 and -1, so the next single plate is plate4.
    // Keep the numbers unique when adding one.
    pair(r, "plate2", "plate3", "arm1", {1, 45, 13});
    slab(r, {.side = {{-4.6, 52}, {4.6, 52}, {7, 46}, {5.6, 37}, {-4, 37}, {-5.6, 44}},
             .across = {12, 16.6},
             .bevel = 1.6});
    part(r, "plate4", "chassis", {6, 26, 0});
    slab(r, {.face = {{-7, 31.5}, {7, 31.5}, {7, 24}, {3.6, 17.5}, {-3.6, 17.5}, {-7, 24}},
             .across = {5.5, 9},
             .bevel = 1.3});
    // The plate's top edge is at y 31.5, so this box marks its upper 3 units, over the full width.
    paint(r, {.skin = HAZARD, .x = {5, 10}, .y = {28.5, 32}, .z = {-9, 9}});
}

// Champion: a horn and the stump of another in the outline, a second lamp, hooked bars.
static void grey_crest(Rig& r) {
    r.hull = 0x5E7286;
    r.rust = 0.1;
    // Reopens a part made by grey_frame, so the horns and the second lamp move with the body. The
    // frame has to be built first.
    on(r, "body");
    beam(r, {.from = {-9, 46, 4},
             .to = {-17, 69, 12},
             .shape = {{0, 4, 5}, {0.55, 3.2, 3.8}, {1, 0.6, 0.8}},
             .skin = TRIM});
    beam(r, {.from = {-9, 46, -4},
             .to = {-14, 59, -9},
             .shape = {{0, 4, 5}, {0.9, 3.4, 4}, {1, 2, 2.4}},
             .skin = TRIM});  // the other one is broken off
    // The whole horn ends at y 69 and the stump at 59, so a band from 60 up colours the long tip
    // and leaves the stump and the hump below it alone.
    paint(r, {.skin = AMBER, .y = {60, 70}});
    lamp(r, {.at = {-5.5, 53, 0}, .wide = 4, .high = 2, .glow = 0xFFB040, .frame = 0.7});
    on(r, "fore1");
    // Shares the point {17.4, 8.6} with the bar's claw and is thinner than it, 1.6 against 4.4, so
    // the hook grows out of the claw without a step at its root.
    slab(r, {.side = {{13, 5}, {17.4, 8.6}, {20.5, 14.5}, {16, 10.5}},
             .across = {14.2, 15.8},
             .skin = STEEL});
    beam(r, {.from = {-5, 36, 13},
             .to = {-10.5, 41.5, 13},
             .shape = {{0, 2.4, 3}, {1, 0.6, 0.6}},
             .skin = STEEL});
}

static void grey_clips(Rig& r) {
    // Poses come first because the clips below call them by name. Nods add up along chassis, body
    // and head: here -8 - 18 + 26 = 0, so the crouched runner still looks level. Change one of the
    // three and the gaze tilts unless another makes up for it.
    pose(r, "low", "chassis x-1 y-9 nod-8; body nod-18; head nod26");
    pose(r, "pounce_told",
         "chassis x-4 y-13 nod-14; body nod-26; head nod42; arm nod-70 out18; fore nod-14");
    pose(r, "blow_told",
         "chassis x-4 y1 nod12; body nod22; head nod-16; arm nod160 out12; fore nod-6");
    pose(r, "struck",
         "chassis x7 y-8 nod-16; body nod-30; head nod34; arm nod34 out26; fore nod-8; hip1_foot "
         "x9; hip-1_foot x-4");
    pose(r, "flying",
         "chassis y8 nod-46 ride1; body nod-6; head nod46; arm nod112 out8; fore nod14; hip1_foot "
         "x-10 y2; hip-1_foot x-5 y8");
    pose(r, "fallen",
         "chassis x8 y-20 nod-86 ride1; body nod-4; head nod6; arm nod155 out28; fore nod14; "
         "hip_foot x5 y-2");

    // Two rows with the same text hold the head still between them; the turns take only 0.13 to
    // 0.15 s. After 1.7 the loop itself leads back to the first row. The waves start later from
    // chassis to body, arm and forearm, so the breath travels outward.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-16 nod-3"},
                      {0.55, "head yaw-16 nod-3"},
                      {0.7, "head yaw24 nod4 roll8", SETTLE},
                      {1.25, "head yaw24 nod4 roll8"},
                      {1.38, "head yaw2 nod-8", SETTLE},
                      {1.7, "head yaw2 nod-8"}},
             .waves = {{"chassis y-0.9", 2},
                       {"body nod2.5", 2, 0.1},
                       {"arm nod4 out3", 2, 0.3},
                       {"fore nod5", 2, 0.45}}});
    // The single row is a pose held all through; waves and gait supply the motion. The body bobs
    // twice per loop, once for each foot, and sways once. The feet are half a loop apart, which is
    // 0.7 s of 1.4 and matches the two "step" events, so change these together.
    clip(
        r,
        {.name = "walk",
         .seconds = 1.4,
         .loop = true,
         .keys = 24,
         .rows = {{0, "chassis y-2 nod-10; body nod-12; head nod20; arm nod-38 out10; fore nod16"}},
         .waves = {{"chassis y2.6", 2, 0.5},
                   {"chassis yaw-8; body yaw15; head yaw-7", 1, 0.25},
                   {"arm1 nod-20; arm-1 nod20", 1, 0.22},
                   {"body nod3", 2, 0.2}},
         .events = {{0, "step"}, {0.7, "step"}},
         .gait = {.ground = 113.2,
                  .planted = 0.3,
                  .lift = 9,
                  .shift = 2,
                  .toe = 40,
                  .feet = {{"hip1_foot", 0}, {"hip-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.35,
             .rows = {
                 {0, ""},
                 {0.2, "chassis y2.5; body nod20; head nod-6; arm nod30 out24; fore nod30", SETTLE},
                 {0.35, "chassis y2; body nod16; head nod-4; arm nod24 out20; fore nod24"}}});
    // The nod runs on to -360 and does not return to 0: both look the same at the end, but 0 would
    // unwind the roll backwards. The middle stretch is EVEN so that the 260 degrees from -70 to
    // -330 pass at one speed.
    clip(r, {.name = "roll",
             .seconds = 0.95,
             .keys = 34,
             .rows = {{0, ""},
                      {0.1, "low; arm nod40; fore nod30", BRAKE},
                      {0.22,
                       "chassis y-10 nod-70 ride1; body nod-56; head nod-30; arm nod50; fore "
                       "nod60; hip_foot x5 y11"},
                      {0.65,
                       "chassis nod-330 ride1; body nod-62; head nod-40; arm nod60 out-10; fore "
                       "nod70; hip_foot x6 y13",
                       EVEN},
                      {0.78, "chassis y-9 nod-360 ride1; body nod-20; head nod20; arm nod20"},
                      {0.95, "chassis nod-360 ride1", SETTLE}},
             .floor = TOUCH});
    clip(r,
         {.name = "crouch",
          .seconds = 0.32,
          .rows = {{0, ""}, {0.15, "pounce_told", BRAKE}, {0.32, "pounce_told; chassis x-1 y-1"}}});
    // Text after a pose name works as a change to that pose: flying holds the arms at 112, and
    // -170 brings them to -58, near the -70 of pounce_told where the leap began.
    clip(r,
         {.name = "leap",
          .seconds = 0.6,
          .keys = 26,
          .rows = {
              {0, "pounce_told"},
              {0.1, "flying; chassis y-5; arm nod-170; fore nod-20", BRAKE},
              {0.28, "flying"},  // the legs push first, then the bars come forward
              {0.45, "flying; chassis nod8; arm nod8"},
              {0.6,
               "chassis nod-18 ride1; body nod-10; head nod24; arm nod80 out8; hip_foot x6 y6"}}});
    // Starts with the chassis and body angles on which leap ends, -18 and -10, so the runner does
    // not jerk when one clip follows the other.
    clip(r, {.name = "land",
             .seconds = 0.3,
             .rows = {{0, "chassis nod-18; body nod-10; arm nod70 out8; hip_foot x5"},
                      {0.08,
                       "chassis x3 y-13 nod-20; body nod-26; head nod40; arm nod52 out16; fore "
                       "nod-6; hip_foot x5",
                       STRIKE},
                      {0.3, "", SETTLE}}});
    // Its last row is word for word the first row of attack. Edit both, or the arms will jump as
    // the blow starts.
    clip(r, {.name = "windup",
             .seconds = 0.3,
             .keys = 6,
             .rows = {{0, ""}, {0.12, "blow_told", BRAKE}, {0.3, "blow_told; arm nod6"}}});
    // The "hit" event and the struck row share the time 0.13; move them together so that the blow
    // counts when the bars arrive.
    clip(r, {.name = "attack",
             .seconds = 0.5,
             .keys = 12,
             .rows = {{0, "blow_told; arm nod6"},
                      {0.13, "struck", STRIKE},
                      {0.2, "struck; chassis y1.5; body nod4"},
                      {0.5, "low; arm nod10"}},
             .events = {{0.13, "hit"}}});
    hurt(r);
    // The body drops to fallen at 0.78, bounces up by 5 degrees at 0.86 and lies down again. The
    // last row is the pose it is left in, since the clip does not loop.
    clip(r,
         {.name = "death",
          .seconds = 1,
          .keys = 26,
          .rows =
              {{0, ""},
               {0.18, "chassis x-3 y-4; body nod18; head nod20; arm nod30 out30", BRAKE},
               {0.5,
                "chassis x2 y-14 nod-20; body nod-16; head nod-10; arm nod20 out20; hip_foot x-6",
                STRIKE},
               {0.78, "fallen", STRIKE},
               {0.86, "fallen; chassis nod5; head nod12", BRAKE},
               {1, "fallen"}},
          .floor = TOUCH});
}

// The frame always comes first, because plates and crest hang on its parts or reopen them. Each
// rank adds one thing only, so a champion has no plates and neither special rank has clips.
static Rig grey(Rank rank) {
    Rig r{.name = "grey", .hull = 0x627486, .clean = 0x6C7A82, .rust = 0.6};
    grey_frame(r);
    if (rank == ARMOURED) grey_plates(r);
    if (rank == CHAMPION) grey_crest(r);
    if (rank == COMMON) grey_clips(r);
    return r;
}

void make_grey(Maker& make) {
    make("grey", grey(COMMON));
    make("grey_armoured", grey(ARMOURED));
    make("grey_champion", grey(CHAMPION));
}
