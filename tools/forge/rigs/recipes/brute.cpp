/*
 * Builds a two-legged figure as a tree of named parts and hands it over in three ranks. The frame
 * comes first: a part call gives a name, a parent and a pivot, and the shapes after it belong to
 * that part until the next one is named. Coordinates are those of the whole figure, with x
 * forward, y up and z to the side. Plates or horns then hang on frame parts by name, and poses and
 * clips move parts by name too, so a renamed part must be renamed in those strings.
 */
#include "../kit.h"

// BRUTE, a living ram: a barrel of a trunk between two shoulder shields, a bucket for a head, block
// fists that hang to the floor.
static void brute_frame(Rig& r) {
    part(r, "chassis", "-", {0, 34, 0});
    box(r, {.x = {-9, 7},
            .y = {27, 37},
            .z = {-7, 7},
            .top = {.x = {-10, 8}, .z = {-11, 11}},
            .skin = IRON});
    // A face outline lists z and y with across as the span in x; a side outline lists x and y with
    // across in z; a plan outline lists x and z with across in y. This one is 14 wide at y 38 and
    // 5 thick.
    slab(r, {.face = {{-7, 38}, {7, 38}, {5.6, 28}, {2, 23}, {-2, 23}, {-5.6, 28}},
             .across = {5, 10},
             .bevel = 1.2,
             .skin = TRIM});  // apron

    part(r, "body", "chassis", {0, 39, 0});
    // Both ends are buried, the lower in the chassis, which rises to 37, and the upper in the
    // barrel, which begins at 40.6, so the open ends stay out of sight. The body's pivot at 39 is
    // the drum's middle.
    drum(r, {.from = {-1, 35, 0},
             .to = {-1, 43, 0},
             .shape = {{0, 9}, {1, 9.6}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    slab(r, {.side = {{-16, 62}, {-9, 71}, {5, 70}, {12, 62}, {9, 47}, {3, 40.6}, {-8, 41}},
             .across = {-16.4, 16.4},
             .bevel = 4,
             .slope = 5,
             .skin = TRIM});  // barrel
    drum(r, {.from = {-14.4, 55, -8.6},
             .to = {-14.4, 55, 8.6},
             .shape = {{0, 5.6}, {1, 5.6}},
             .sides = 6,
             .skin = TRIM});  // boiler
    drum(r, {.from = {-13, 60, 5},
             .to = {-22, 68, 6},
             .shape = {{0, 2.8}, {1, 3.6}},
             .sides = 6,
             .skin = SOOT});  // one stack
    beam(r, {.from = {0, 59, 9},
             .to = {1, 58, 23},
             .shape = {{0, 18, 17}, {1, 14, 13}},
             .skin = IRON,
             .both = true});  // yoke
    box(r, {.x = {-9, 0},
            .y = {54, 71},
            .z = {12, 27},
            .skin = IRON,
            .both = true});  // carries the shield, also when it is up

    // A single part at +z, where pair would make two. Its drum fills x 1 to 12.2, y 56.6 to 69.4
    // and z 16.6 to 29.4, all inside the block of armor_r, so it shows once that shield swings
    // away, as in the skid pose. After a change of size, check that the shield still covers it.
    part(r, "weak", "body", {2, 60, 16});
    drum(r, {.from = {1, 63, 23},
             .to = {12.2, 63, 23},
             .shape = {{0, 6.4}, {0.7, 6.4}, {1, 5}},
             .sides = 6,
             .skin = BRASS});
    // Stands 0.08 in front of the drum's end face, 12.28 against 12.2, since two faces in one
    // plane would flicker. The lamps of head and beacon keep the same gap.
    lamp(r, {.at = {12.28, 63, 23}, .wide = 6, .high = 5, .glow = 0xFF9A28, .frame = 0.6});
    part(r, "armor_chest", "body", {7, 58, 0});
    slab(r, {.plan = {{5, -13}, {5, 13}, {13, 10.4}, {18.4, 2.4}, {18.4, -2.4}, {13, -10.4}},
             .across = {47, 68},
             .bevel = 2.2,
             .slope = 4});  // ram
    paint(r, {.skin = HAZARD, .y = {47, 51.4}});
    // Two parts from one description: shapes, pivot and parent are written for the first name, at
    // +z, and mirrored for the second.
    pair(r, "armor_r", "armor_l", "body", {0, 62, 17});
    box(r, {.x = {-10, 18},
            .y = {48, 76},
            .z = {13.4, 33.6},
            .top = {.x = {-5.6, 13.6}, .z = {12.4, 30.4}},
            .bevel = 2.6,
            .skin = TRIM});
    paint(r, {.skin = STEEL, .y = {47, 54}});
    stencil(r, {.text = "8", .at = {0, 71, 33}, .size = 2.2});  // the same on both sides

    part(r, "head", "body", {5, 69, 0}, 0.08);
    slab(r, {.side = {{2.4, 69}, {3.6, 77.4}, {12, 78}, {15.4, 75.6}, {15.4, 68}, {10, 66}},
             .across = {-6.4, 6.4},
             .bevel = 1.6,
             .slope = 1.8});
    lamp(r, {.at = {15.48, 71.2, 0}, .wide = 10, .high = 2.8, .glow = 0xFF5A38, .frame = 0.7});
    box(r, {.x = {10, 17.6},
            .y = {73.4, 76.6},
            .z = {-6.8, 6.8},
            .front = {.y = {73.8, 75.4}, .z = {-5.6, 5.6}},
            .skin = TRIM});  // brow

    pair(r, "arm1", "arm-1", "body", {2, 56, 21}, 0.03);
    beam(
        r,
        {.from = {2, 60, 21}, .to = {-2, 37, 24}, .shape = {{0, 10, 11}, {1, 8, 8}}, .skin = IRON});
    beam(r, {.from = {1.4, 53, 22},
             .to = {-1.4, 41.6, 23.6},
             .shape = {{0, 12, 13}, {1, 10, 10}},
             .skin = TRIM});
    pair(r, "fore1", "fore-1", "arm1", {-2, 38, 24}, 0.04);
    // The elbow drum runs in z through the pivot of fore1, at x -2 and y 38, so it turns in place
    // when the forearm nods and no gap opens. The knee drum at 10, 20 keeps the same rule.
    drum(r,
         {.from = {-2, 38, 16.6}, .to = {-2, 38, 31.4}, .shape = {{0, 5.8}, {1, 5.8}}, .sides = 6});
    beam(r, {.from = {-5.6, 42, 24},
             .to = {10, 18, 23.4},
             .shape = {{0, 8, 8}, {0.25, 12.8, 13}, {1, 10, 9.6}}});
    box(r, {.x = {3.6, 23},
            .y = {5, 20},
            .z = {15.4, 31},
            .top = {.x = {5.6, 21}, .z = {17, 29.4}},
            .bevel = 2,
            .skin = TRIM});  // fist
    box(r, {.x = {19, 24.4},
            .y = {8, 15},
            .z = {17.4, 29},
            .front = {.y = {9, 14}, .z = {18, 28.4}},
            .skin = STEEL});  // knuckles

    pair(r, "leg1", "leg-1", "chassis", {-2, 34, 9});
    beam(r, {.from = {-5, 37.4, 11},
             .to = {10.4, 19.6, 10.4},
             .shape = {{0, 8, 9}, {0.35, 10.6, 13}, {1, 7, 7}}});
    pair(r, "leg1_shin", "leg-1_shin", "leg1", {10, 20, 10});
    drum(r, {.from = {10, 20, 5.4}, .to = {10, 20, 15}, .shape = {{0, 4.4}, {1, 4.4}}, .sides = 6});
    beam(r, {.from = {10, 20, 10.2},
             .to = {-4, 6, 10.2},
             .shape = {{0, 5, 5}, {1, 5, 5}},
             .skin = IRON});
    beam(r, {.from = {13, 23.4, 10.2},
             .to = {0.6, 8, 10.2},
             .shape = {{0, 7, 4}, {0.25, 10.6, 8.6}, {1, 8.6, 7}}});
    pair(r, "leg1_foot", "leg-1_foot", "leg1_shin", {-4, 6, 10});
    box(r, {.x = {-12, 2},
            .y = {0.2, 9},
            .z = {4.6, 16},
            .top = {.x = {-9, -0.6}, .z = {6, 14.6}},
            .skin = IRON});
    box(r, {.x = {-4, 10.4},
            .y = {0.2, 6},
            .z = {3.4, 17.2},
            .front = {.y = {0.2, 3}, .z = {4.4, 16.2}},
            .skin = TRIM});

    // Names the chain from hip to foot for the first side. The poses and gaits below place the
    // feet and do not name thigh or shin, so the bend of those two has to come from here.
    limb(r, "leg1", "leg1_shin", "leg1_foot");
    // A rope names its part itself, so it goes on body although the last part begun is a foot.
    for (float z : {-22.f, 22.f})
        rope(r, {.chain = true,
                 .part = "body",
                 .at = {-9, 54, z},
                 .length = 14,
                 .thick = 3,
                 .colour = 0x2A2C2E});
}

// Armoured: slabs on brow, back, forearms, thighs and belly.
static void brute_plates(Rig& r) {
    // Replaces the hull colour that brute() set. The plates take frame parts as parents, so
    // brute_frame must run first, and the clips carry the plates along without naming them.
    r.hull = 0x683A2C;
    part(r, "plate0", "head", {9, 75, 0});
    box(r, {.x = {0.6, 20},
            .y = {74, 81},
            .z = {-8, 8},
            .top = {.x = {2, 14}, .z = {-7, 7}},
            .front = {.y = {73, 78}, .z = {-7.4, 7.4}}});
    pair(r, "plate1", "plate2", "body", {-13, 58, 8});
    slab(r, {.face = {{1, 72}, {10, 72}, {15, 66}, {15, 48}, {10, 43}, {1, 43}},
             .across = {-24, -12}});
    pair(r, "plate3", "plate4", "fore1", {3, 30, 28});
    slab(r, {.side = {{-11, 41}, {-3, 48}, {3, 44}, {15, 23}, {9, 18}, {0, 24}},
             .across = {24, 33},
             .skin = STEEL});
    pair(r, "plate5", "plate6", "leg1", {5, 29, 13});
    slab(r, {.side = {{-6, 39}, {3, 41}, {14, 28}, {12, 19}, {-5, 31}},
             .across = {8, 16.6},
             .skin = TRIM});
    part(r, "plate7", "chassis", {8, 32, 0});
    slab(r, {.face = {{-11, 41}, {11, 41}, {9, 28}, {0, 20}, {-9, 28}}, .across = {8.4, 12.6}});
}

// Champion: two ram horns that reach ahead of the shields, a lamp between them.
static void brute_crest(Rig& r) {
    r.hull = 0x5C3226;
    r.rust = 0.1;
    // The horns hang on the shields and not on the head, so they swing out with them. Their tips
    // at x 30 lie 12 ahead of the shield's foremost edge at 18.
    pair(r, "horn_r", "horn_l", "armor_r", {4, 73, 24});
    beam(r, {.from = {0, 72, 25},
             .to = {10, 84, 27},
             .shape = {{0, 9, 9}, {1, 6.4, 6.4}},
             .skin = TRIM});
    beam(r, {.from = {8, 82.6, 26.8},
             .to = {30, 86, 23},
             .shape = {{0, 6, 6.6}, {0.5, 4.4, 4.8}, {1, 0.8, 0.8}},
             .skin = STEEL});
    paint(r, {.skin = AMBER, .x = {22, 31}});
    part(r, "beacon", "head", {9, 77, 0});
    box(r, {.x = {3, 14},
            .y = {76, 82},
            .z = {-3.6, 3.6},
            .top = {.x = {5, 14}, .z = {-3, 3}},
            .skin = TRIM});
    lamp(r, {.at = {14.08, 79.4, 0}, .wide = 4.4, .high = 2.4, .glow = 0xFFB040, .frame = 0.6});
}

// Poses come first, and the rows of the clips use them by name. An entry without a side, such as
// arm, fore or leg_foot, goes to both of a pair; skid names the sides apart because they differ
// there.
static void brute_clips(Rig& r) {
    pose(r, "rest", "chassis y-3 nod-3; body nod-5; head nod8; arm out6; fore nod11");
    pose(r, "charge_told",
         "chassis x-6 y-11 nod-8; body nod-20; head nod22; armor y5 nod-10; arm nod-42 out30; fore "
         "nod-6; leg_foot z5");
    pose(r, "smash_told",
         "chassis x-8 y-11 nod5; body nod10; head nod-10; armor out50 y2 z2; arm out40; fore "
         "out136; leg_foot z4 y1.2");
    pose(r, "smashed",
         "chassis x5 y-10 nod-10; body nod-28; head nod34; arm nod78.4 out-6; fore nod-8; "
         "leg1_foot x6 z3; leg-1_foot x-6 z3");
    pose(r, "ram",
         "chassis x3 y-7 nod-14; body nod-26; head nod30; armor nod-14; arm nod-30 out20; fore "
         "nod10");
    pose(r, "skid",
         "chassis x-4 y-13 nod8; body nod-22 roll-5; head nod16; armor_r out84 y9 z7; arm1 nod34 "
         "out50; fore1 nod20; arm-1 nod50 out34; fore-1 nod28; leg1_foot x14; leg-1_foot x-14 "
         "nod-40");
    pose(r, "fallen",
         "chassis x10 y-24 nod-84 ride1; body nod-4; head nod10; arm nod120 out30; fore nod20; "
         "leg_foot x5 y-2");

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 16,
             .rows = {{0, "rest; head yaw-10"},
                      {0.8, "rest; head yaw-10"},
                      {1.1, "rest; head yaw12", SETTLE},
                      {1.8, "rest; head yaw12"}},
             .waves = {{"chassis z1.6 roll2"},
                       {"body nod1.6 roll1.5", 1, 0.12},
                       {"chassis y-0.8", 2},
                       {"armor nod1.6", 2, 0.2},
                       {"arm nod3", 1, 0.25}}});
    // The feet are half a loop apart, and 0.5 of 1.6 s is 0.8 s, where the second step event
    // stands; if the length changes, the event must move too. With planted at 0.6 both feet are
    // down for 2 x 0.6 - 1 = 0.2 of the loop, or 0.32 s.
    clip(r, {.name = "walk",
             .seconds = 1.6,
             .loop = true,
             .keys = 22,
             .rows = {{0, "chassis y-3 nod-3; body nod-8; head nod10; arm nod8 out8; fore nod14"}},
             .waves = {{"chassis y1.6", 2, 0.55},
                       {"chassis z2.4 roll4"},
                       {"chassis yaw6; body yaw-12; head yaw6", 1, 0.25},
                       {"arm1 nod-22; arm-1 nod22", 1, 0.22},
                       {"armor nod2", 2, 0.45}},
             .events = {{0, "step"}, {0.8, "step"}},
             .gait = {.ground = 68.1,
                      .planted = 0.6,
                      .lift = 10,
                      .toe = 12,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    // Holds the ram pose and lets the waves stir it. Planted is under a half here, so for 1 - 2 x
    // 0.35 = 0.3 of the loop, 0.09 s, neither foot is down. The second step is again at half the
    // length.
    clip(r, {.name = "run",
             .seconds = 0.3,
             .loop = true,
             .keys = 12,
             .rows = {{0, "ram"}},
             .waves = {{"chassis y2", 2, 0.5},
                       {"chassis roll4 z1.5"},
                       {"body yaw-7; head yaw5", 1, 0.25},
                       {"arm1 nod-16; arm-1 nod16", 1, 0.22}},
             .events = {{0, "step"}, {0.15, "step"}},
             .gait = {.ground = 68.1,
                      .planted = 0.35,
                      .lift = 11,
                      .shift = -2,
                      .toe = 20,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    clip(r,
         {.name = "alert",
          .seconds = 0.6,
          .rows = {
              {0, "rest"},
              {0.24, "chassis y2; body nod10 roll-8; head nod4; arm1 nod90 out10; fore1 nod50",
               BRAKE},
              {0.36, "chassis y-6 roll4; body nod-14 roll6; head nod14; arm1 nod24; fore1 nod-16",
               STRIKE},
              {0.6, "rest", SETTLE}}});
    clip(r, {.name = "crouch",
             .seconds = 0.6,
             .keys = 18,
             .rows = {{0, "rest"},
                      {0.06, "rest; arm nod-16 out30; fore nod24", BRAKE},
                      {0.16, "charge_told", BRAKE},
                      {0.24, "charge_told; leg1_foot x10 y4"},
                      {0.32, "charge_told; leg1_foot x-14 y0.5", STRIKE},
                      {0.4, "charge_told; leg1_foot x8 y4"},
                      {0.5, "charge_told; leg1_foot x-14", STRIKE},
                      {0.6, "charge_told; leg1_foot x-14; chassis x-1"}}});
    // The last row is also the first row of attack, so the blow starts where this stops; edit the
    // two together.
    clip(r, {.name = "windup",
             .seconds = 0.6,
             .rows = {{0, "rest"},
                      {0.24, "smash_told", SETTLE},
                      {0.6, "smash_told; arm nod5; chassis x-1"}}});
    // The smashed row is reached at 0.175 and hit is sent at 0.21, after the fists are down; a
    // slower strike needs a later event. The clip ends on rest, where alert, crouch and windup
    // begin.
    clip(r, {.name = "attack",
             .seconds = 0.7,
             .keys = 20,
             .rows = {{0, "smash_told; arm nod5; chassis x-1"},
                      {0.175, "smashed", STRIKE},
                      {0.3, "smashed; chassis y2; body nod3"},
                      {0.5, "smashed; chassis x-3 y4; body nod10; arm nod-20"},
                      {0.7, "rest"}},
             .events = {{0.21, "hit"}}});
    // Opens on ram, the pose of run, with one shield already swinging out, and ends on a variant
    // of skid, not on rest.
    clip(r, {.name = "land",
             .seconds = 1,
             .keys = 16,
             .rows = {{0, "ram; armor_r out40"},
                      {0.16, "skid", STRIKE},
                      {0.3, "skid; chassis y2 nod3"},
                      {0.75, "skid; chassis x1; head nod-10"},
                      {1, "skid; chassis y8; body nod14"}}});
    hurt(r, 0.8);
    // Falls in two stages, down by 0.55 and over into fallen by 1.05, with a small bounce at 1.14.
    // The empty first row is the figure as built, not the rest pose.
    clip(r,
         {.name = "death",
          .seconds = 1.3,
          .keys = 26,
          .rows =
              {{0, ""},
               {0.2, "chassis x-4 y-2 nod6; body nod12; head nod14; arm nod20 out24", BRAKE},
               {0.55,
                "chassis x2 y-16 nod-10; body nod-10; head nod-14; arm nod10 out16; leg_foot x-6",
                STRIKE},
               {0.7,
                "chassis x2 y-15 nod-10; body nod-8; head nod-8; arm nod10 out16; leg_foot x-6"},
               {1.05, "fallen", STRIKE},
               {1.14, "fallen; chassis nod3", BRAKE},
               {1.3, "fallen"}},
          .floor = TOUCH});
}

// Each call builds a rig from the frame up. The tests are for equality, so a champion gets horns
// but no plates, and the clips go into the common rig alone; the others are returned without any.
static Rig brute(Rank rank) {
    Rig r{.name = "brute", .hull = 0x6E3C2E, .rust = 0.2};
    brute_frame(r);
    if (rank == ARMOURED) brute_plates(r);
    if (rank == CHAMPION) brute_crest(r);
    if (rank == COMMON) brute_clips(r);
    return r;
}

void make_brute(Maker& make) {
    make("brute", brute(COMMON));
    make("brute_armoured", brute(ARMOURED));
    make("brute_champion", brute(CHAMPION));
}
