/*
 * Builds a furnace on two legs, with its clips. The chassis carries the legs and the body, and the
 * body carries the hearth, the doors, the hood and the arms, so the upper half can lean and turn
 * apart from the hips. The trunk is built first because the hearth and the limbs name its parts as
 * parents; the clips come last and name parts in text. The hearth lies behind the doors, so the
 * clips that show it have to hold the pose open.
 */
#include "../kit.h"

// FORGE TITAN, a furnace that walks: one eye in a hood over two doors, bellows for a back, anvils
// for hands.
static void forge_trunk(Rig& r) {
    part(r, "chassis", "-", {0, 150, 0});
    beam(r, {.from = {0, 150, -58},
             .to = {0, 150, 58},
             .shape = {{0, 30, 26}, {0.25, 38, 34}, {0.75, 38, 34}, {1, 30, 26}},
             .cut = 0.4,
             .skin = TRIM});  // hip beam
    box(r, {.x = {-30, 26},
            .y = {112, 146},
            .z = {-26, 26},
            .top = {.x = {-38, 34}, .z = {-32, 32}},
            .bevel = 4});  // ash box
    for (float x : {-17.f, 0.f, 17.f})
        beam(r, {.from = {x, 112, -22},
                 .to = {x, 112, 22},
                 .shape = {{0, 8, 7}, {1, 8, 7}},
                 .skin = IRON});  // its grate, seen from below

    part(r, "body", "chassis", {0, 165, 0});
    drum(r, {.from = {-8, 158, 0},
             .to = {-8, 176, 0},
             .shape = {{0, 40}, {0.5, 36}, {1, 44}},
             .sides = 10,
             .skin = RUBBER});  // ring that hides the turn
    slab(r,
         {.side = {{-38, 168}, {-62, 204}, {-68, 252}, {-50, 290}, {-6, 298}, {14, 286}, {10, 170}},
          .across = {-60, 60},
          .bevel = 11,
          .slope = 16});  // furnace
    slab(r, {.side = {{-26, 186},
                      {-30, 256},
                      {-12, 276},
                      {34, 274},
                      {48, 258},
                      {47, 186},
                      {34, 172},
                      {-8, 172}},
             .across = {46, 74},
             .bevel = 7,
             .slope = 8,
             .both = true});  // jambs
    slab(r, {.side = {{4, 166}, {38, 164}, {62, 172}, {62, 178}, {40, 190}, {4, 192}},
             .across = {-44, 44},
             .bevel = 3,
             .skin = TRIM});  // sill
    beam(r, {.from = {44, 178, 0},
             .to = {72, 168, 0},
             .shape = {{0, 24, 15}, {1, 17, 9}},
             .skin = SOOT});  // spout
    for (float y : {200.f, 250.f})
        drum(r, {.from = {50, y - 8, 47},
                 .to = {50, y + 8, 47},
                 .shape = {{0, 5}, {1, 5}},
                 .sides = 6,
                 .both = true});  // hinges
    drum(r, {.from = {-44, 270, 40},
             .to = {-54, 324, 43},
             .shape = {{0, 10}, {0.82, 9}, {0.83, 13}, {1, 12}},
             .sides = 7,
             .skin = TRIM});  // two pipes, not alike
    drum(r, {.from = {-44, 270, -40},
             .to = {-60, 306, -43},
             .shape = {{0, 14}, {0.7, 13}, {0.71, 17}, {1, 16}},
             .sides = 7,
             .skin = TRIM});
    // The f on 194.f and 196.4f is needed: i is not constant, so a double sum would be a narrowing
    // conversion, which braces refuse. The rungs are on one side only and stand 3 out of the jamb,
    // whose face is at z 74.
    for (int i = 0; i < 6; ++i)
        box(r, {.x = {-24, -10},
                .y = {194.f + i * 11, 196.4f + i * 11},
                .z = {72, 77},
                .skin = STEEL});  // rungs

    part(r, "bellows", "body", {-62, 226, 0});
    // The radii swing between about 50 and 38 to make the folds. The front end at x -52 lies some
    // 13 inside the furnace's back, so when bellows x7 or x14 pushes the part forward it sinks
    // deeper and no gap opens.
    drum(r,
         {.from = {-52, 228, 0},
          .to = {-104, 218, 0},
          .shape = {{0, 50}, {0.18, 40}, {0.36, 50}, {0.54, 39}, {0.72, 47}, {0.86, 38}, {1, 40}},
          .sides = 8,
          .skin = RUBBER});
    slab(r, {.face = {{-30, 252}, {30, 252}, {42, 232}, {34, 188}, {-34, 188}, {-42, 232}},
             .across = {-112, -98},
             .bevel = 6,
             .skin = TRIM});
    drum(r, {.from = {-108, 220, 0}, .to = {-118, 218, 0}, .shape = {{0, 12}, {1, 9}}, .sides = 6});

    part(r, "stack", "body", {-55, 285, 0});
    drum(r, {.from = {-55, 272, 0},
             .to = {-55, 340, 0},
             .shape = {{0, 23}, {0.3, 20}, {0.31, 16}, {0.76, 16}, {0.77, 21}, {1, 21}},
             .sides = 10,
             .skin = TRIM});
    paint(r, {.skin = SOOT, .x = {-70, -40}, .y = {339, 341}, .z = {-14, 14}});
    paint(r, {.skin = BRASS, .y = {322, 329}});

    part(r, "brow", "body", {20, 280, 0});
    slab(r,
         {.side = {{-16, 270}, {30, 264}, {60, 262}, {66, 270}, {54, 296}, {34, 302}, {-10, 299}},
          .across = {-63, 63},
          .bevel = 9,
          .slope = 15});  // hood
    // The inner faces at z 18 just clear the barrel of the eye, which has a radius of 17.
    box(r, {.x = {30, 70},
            .y = {261, 303},
            .z = {18, 26},
            .front = {.y = {262, 284}},
            .skin = TRIM,
            .both = true});  // cheeks beside the eye
    for (float x : {-4.f, 6.f, 16.f, 26.f})
        box(r, {.x = {x, x + 5},
                .y = {279, 283},
                .z = {60, 63.8f},
                .skin = GLASS,
                .both = true});  // windows
    for (float x : {-6.f, 14.f, 34.f})
        beam(r, {.from = {x, 297, 46},
                 .to = {x, 311, 46},
                 .shape = {{0, 1.8}, {1, 1.8}},
                 .skin = STEEL});  // a rail for people
    beam(
        r,
        {.from = {-7, 311, 46}, .to = {35, 311, 46}, .shape = {{0, 1.8}, {1, 1.8}}, .skin = STEEL});

    // The eye looks out of the hood but hangs on the body, so brow alone would not move it;
    // forge_clips ties the two together. The drums shrink from radius 17 to 12.5 to 6 and reach
    // out to 64, 66 and 67, so the smaller ones stay visible in front of the larger.
    part(r, "emitter", "body", {52, 282, 0});
    drum(r, {.from = {44, 282, 0},
             .to = {64, 281, 0},
             .shape = {{0, 17}, {0.9, 17}, {1, 14.5}},
             .sides = 10});
    drum(r, {.from = {60, 281.2, 0},
             .to = {66, 280.9, 0},
             .shape = {{0, 12.5}, {0.75, 12.5}, {1, 8}},
             .sides = 10,
             .glow = 0xFFB070});
    drum(r, {.from = {64, 281, 0},
             .to = {67, 280.9, 0},
             .shape = {{0, 6}, {1, 5}},
             .sides = 8,
             .glow = 0xFFF0D8});

    // The pivot lies at z 46, beside the hinges on the jamb, so yaw swings the leaf like a door.
    // The leaf ends at z 0.5, which leaves a slit of 1 between it and its twin.
    pair(r, "door_r", "door_l", "body", {50, 225, 46});
    box(r, {.x = {46, 54}, .y = {190, 262}, .z = {0.5, 46}, .bevel = 3, .skin = STEEL});
    box(r, {.x = {52, 57},
            .y = {203, 249},
            .z = {9, 38},
            .front = {.y = {206, 246}, .z = {12, 35}},
            .skin = TRIM});
    for (float y : {198.f, 254.f})
        beam(r, {.from = {55, y, 2},
                 .to = {55, y, 48},
                 .shape = {{0, 6, 5}, {1, 9, 6}},
                 .skin = IRON});  // straps
    // A strip along the edge where the leaves meet. The height range goes 1 past the leaf at both
    // ends, so that its edges are not missed.
    paint(r, {.skin = HAZARD, .y = {189, 263}, .z = {0, 7}});
}

// The hearth: a dish with a fire behind a grate.
static void forge_core(Rig& r) {
    // The hearth fills x 17 to 40, behind the doors, which begin at 46. Its radius of 32 keeps it
    // clear of the jambs at z 46.
    part(r, "core", "body", {34, 225, 0});
    drum(r, {.from = {40, 225, 0},
             .to = {26, 225, 0},
             .shape = {{0, 32}, {1, 25}},
             .sides = 12,
             .skin = BRASS,
             .hollow = true});
    // Starts at x 26 with the radius of 25 on which the brass ring ends, and closes to a point at
    // 17.
    drum(r, {.from = {26, 225, 0},
             .to = {17, 225, 0},
             .shape = {{0, 25}, {1, 0}},
             .sides = 12,
             .hollow = true,
             .glow = 0xFF1219});
    part(r, "pulse", "core", {26, 225, 0});
    drum(r, {.from = {21, 225, 0},
             .to = {33, 225, 0},
             .shape = {{0, 12}, {0.5, 17}, {1, 10}},
             .sides = 8,
             .glow = 0xFFD8C0});
    // The bars stand at x 35, in front of the fire, which ends at 33, and still inside the mouth
    // of the dish at 40.
    for (float z : {-12.f, 0.f, 12.f})
        beam(r, {.from = {35, 247, z},
                 .to = {35, 203, z},
                 .shape = {{0, 3.4}, {1, 3.4}},
                 .skin = SOOT});
}

static void forge_limbs(Rig& r) {
    pair(r, "arm_r", "arm_l", "body", {0, 262, 80}, 0.1);
    drum(r, {.from = {0, 262, 64}, .to = {0, 262, 104}, .shape = {{0, 20}, {1, 20}}, .sides = 8});
    slab(r, {.side = {{-34, 264},
                      {-20, 287},
                      {16, 290},
                      {38, 272},
                      {30, 240},
                      {12, 226},
                      {-14, 226},
                      {-28, 240}},
             .across = {82, 118},
             .bevel = 9,
             .slope = 12});  // shoulder
    stencil(r, {.text = "08", .at = {-13, 272, 118}, .size = 4});
    beam(r, {.from = {0, 250, 94},
             .to = {0, 178, 94},
             .shape = {{0, 22, 24}, {1, 18, 20}},
             .skin = IRON});
    beam(r, {.from = {-18, 236, 94},
             .to = {-16, 184, 94},
             .shape = {{0, 8}, {0.5, 8}, {0.51, 5}, {1, 5}},
             .skin = STEEL});  // ram
    pair(r, "fist_r", "fist_l", "arm_r", {0, 180, 94}, 0.12);
    drum(r, {.from = {0, 180, 76}, .to = {0, 180, 112}, .shape = {{0, 16}, {1, 16}}, .sides = 8});
    beam(r, {.from = {-9, 202, 94},
             .to = {21, 130, 94},
             .shape = {{0, 22, 20}, {0.3, 36, 38}, {0.85, 30, 32}, {1, 22, 24}},
             .cut = 0.35});
    beam(r, {.from = {17, 140, 94},
             .to = {34, 99, 94},
             .shape = {{0, 34, 44}, {0.16, 46, 66}, {0.8, 46, 66}, {1, 38, 56}},
             .skin = STEEL});  // anvil
    beam(r, {.from = {11, 154, 94},
             .to = {16, 142, 94},
             .shape = {{0, 40, 42}, {1, 42, 46}},
             .skin = BRASS});

    // Thigh and shin are about 76 and 82 long for a hip 136 above the ankle. The bent knee holds
    // the other 22, which the legs need to reach forward and back in walk.
    pair(r, "leg_r", "leg_l", "chassis", {0, 150, 44});
    drum(r, {.from = {0, 150, 34}, .to = {0, 150, 72}, .shape = {{0, 21}, {1, 21}}, .sides = 8});
    beam(r, {.from = {0, 152, 50},
             .to = {38, 84, 50},
             .shape = {{0, 24, 24}, {0.3, 42, 48}, {0.8, 35, 38}, {1, 20, 20}},
             .cut = 0.35});
    pair(r, "shin_r", "shin_l", "leg_r", {38, 84, 50});
    drum(r, {.from = {38, 84, 31}, .to = {38, 84, 71}, .shape = {{0, 14}, {1, 14}}, .sides = 8});
    beam(r, {.from = {38, 84, 51},
             .to = {-4, 12, 54},
             .shape = {{0, 18, 18}, {1, 17, 17}},
             .skin = IRON});
    beam(r, {.from = {50, 94, 51},
             .to = {7, 23, 54},
             .shape = {{0, 26, 16}, {0.25, 40, 31}, {0.9, 34, 27}, {1, 26, 16}},
             .cut = 0.35});  // shin guard
    beam(r, {.from = {20, 78, 51},
             .to = {-14, 20, 54},
             .shape = {{0, 9}, {0.5, 9}, {0.51, 6}, {1, 6}},
             .skin = STEEL});  // ram
    pair(r, "foot_r", "foot_l", "shin_r", {-4, 14, 54});
    // The soles begin at 0.4, just above the ground at y 0, and the heel and the toes share that
    // height. Lowering one of them alone would make the foot stand on it.
    box(r, {.x = {-24, 20},
            .y = {0.4, 24},
            .z = {37, 71},
            .top = {.x = {-16, 9}, .z = {43, 65}},
            .bevel = 3,
            .skin = TRIM});
    box(r, {.x = {-36, -16},
            .y = {0.4, 10},
            .z = {44, 64},
            .top = {.x = {-30, -16}},
            .skin = IRON});  // heel
    // Two toes of 17.5, with a gap of 4 from z 52 to 56.
    for (float z : {34.5f, 56.f})
        box(r, {.x = {2, 36},
                .y = {0.4, 14},
                .z = {z, z + 17.5f},
                .top = {.x = {2, 28}},
                .front = {.y = {0.4, 7}},
                .bevel = 2});
    // The block of the foot ends at x 20, so from there on the range meets only the toes.
    paint(r, {.skin = BRASS, .x = {20, 40}});
    limb(r, "leg_r", "shin_r", "foot_r");

    // The ends are about 137 apart, on the body and on the chassis. The 13 of slack lets the body
    // lean and turn without stretching the rope.
    for (float z : {-46.f, 46.f})
        rope(r, {.part = "body",
                 .at = {-52, 284, z},
                 .length = 150,
                 .links = 8,
                 .thick = 3,
                 .to = "chassis",
                 .end = {-14, 152, z * 0.9f}});
    // No to and no end: these chains hang free from the front of the ash box.
    for (float z : {-20.f, 20.f})
        rope(r, {.chain = true,
                 .part = "chassis",
                 .at = {28, 122, z},
                 .length = 34,
                 .thick = 5,
                 .colour = 0x2A2C2E});
}

static void forge_clips(Rig& r) {
    // door stands for both leaves. spread and braced do not contain this pose, so a row that uses
    // them has to name open as well; sat brings it along.
    pose(r, "open", "door yaw100");
    // Comes before the poses that move the hood, so that brow y5 in spread lifts the eye with it.
    carry(r, "emitter", "brow");
    // The fist hangs on the arm, so their turns add up: out74 and out-62 leave it tilted by only
    // 12, with the arm held wide.
    pose(r, "spread", "chassis y-8; body nod5; arm out74 nod6; fist out-62 nod10; brow x2 y5");
    pose(r, "braced",
         "chassis x-7 y-17; body nod-3; arm out30 nod26; fist out-20 nod34; brow x-1 y3");
    // The anvils end at y 99, so a drop of 92 leaves them about 7 above the ground before the
    // leans are counted. A deeper drop would push them through it. The two sides get different
    // angles, which makes the slump uneven.
    pose(r, "sat",
         "chassis x-14 y-92 nod4; body nod-13 roll3; open; arm_r nod27 out9; arm_l nod20 out3; "
         "fist_r nod-33 out-5; fist_l nod-14 out-5; foot z4; bellows x14; brow x4 y-7");

    // There are no rows, so the waves swing around the rest pose. Their cycle counts are whole
    // numbers, up to 4 for the doors, so the end of the loop meets its start.
    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .waves = {{"chassis y-1.6"},
                       {"bellows x7 nod3", 2},
                       {"body nod1.3", 2, 0.1},
                       {"arm nod2 out1.5", 1, 0.2},
                       {"fist nod3", 1, 0.35},
                       {"door yaw1.2", 4},
                       {"brow y1.4", 2, 0.15}}});
    // The feet are half a loop apart, which puts the steps at 0 and 1.6 seconds. With 0.6 planted,
    // both are down for 0.1 of the loop at each change, 0.32 seconds, and there is no moment with
    // both in the air. The body yaws 9 against the chassis's -5, so the chest turns 4 the other
    // way. ground and stride share the 122 and have to change together.
    clip(r, {.name = "walk",
             .seconds = 3.2,
             .loop = true,
             .keys = 40,
             .rows = {{0, "chassis y-10; body nod-4"}},
             .waves = {{"chassis y3.5", 2, 0.62},
                       {"chassis z-7 roll-3", 1, 0.95},
                       {"chassis yaw-5; body yaw9", 1, 0.25},
                       {"arm_r nod-20; arm_l nod20", 1, 0.25},
                       {"fist_r nod-9; fist_l nod9", 1, 0.2},
                       {"bellows x6", 2}},
             .events = {{0, "step"}, {1.6, "step"}},
             .gait = {.ground = 122,
                      .planted = 0.6,
                      .lift = 34,
                      .toe = 16,
                      .feet = {{"foot_r", 0}, {"foot_l", 0.5}}},
             .stride = 122});
    // A list, because part of the rows is generated. They go in by rising time. A row describes
    // the pose from rest, so open is repeated from 0.52 to 3.84; a row without it would shut the
    // doors.
    std::vector<Row> rows = {{0, ""},
                             {0.3, "arm out8; fist out-8; chassis y-2"},
                             {0.52, "open; arm out30; fist out-24; chassis y-4"},
                             {1.1, "open; spread", SETTLE},
                             {1.5, "open; spread; arm out4"},
                             {1.62, "open; braced; chassis x-5", BRAKE}};
    // Nine rows from 1.8 to 1.8 + 8 * 0.2 = 3.4. Even i roll the body by -0.8 and odd i by 0.8, so
    // the shake begins and ends on the same side. More rows would run into the one at 3.84.
    for (int i = 0; i < 9; ++i)
        rows.push_back(
            {1.8f + i * 0.2f, i & 1 ? "open; braced; body roll0.8 nod1; chassis x1"
                                    : "open; braced; body roll-0.8; arm out3"});  // it shakes
    // The last row leaves out open, so the doors slam shut within 0.16 seconds.
    rows.insert(rows.end(), {{3.84, "open; chassis y-5; arm out10"}, {4, "chassis y-1", STRIKE}});
    clip(r, {.name = "beam", .seconds = 4, .keys = 100, .rows = rows});
    // The doors swing around their 100 degrees: 58, 108, 80 and back. These rows give the full
    // angle and leave out open, since the two would add up.
    clip(r, {.name = "hurt",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, "open"},
                      {0.1, "door yaw58; brow x-5 y4", BRAKE},
                      {0.3, "door yaw108; brow x2 y-2", STRIKE},
                      {0.45, "door yaw80; brow y1"},
                      {0.6, "open", STRIKE},
                      {1, "open"}}});  // it is hurt only when open
    // The doors start shut and creep to 30, 60 and 74 until sat opens them to the full 100. At
    // 3.55 its door yaw-8 counts on top of sat and gives 92, while the chassis bounces up by 5.
    // The thud has to stay on the row where sat is first reached.
    clip(
        r,
        {.name = "die",
         .seconds = 4,
         .keys = 60,
         .rows =
             {{0, ""},
              {0.5,
               "chassis x-6 y3; body nod9 roll-3; arm out40 nod20; fist nod30; door yaw30; brow y6",
               BRAKE},
              {1.3, "chassis x4 y-22; body nod-6 roll5; arm out14 nod10; door yaw60; bellows x10"},
              {2.3,
               "chassis x0 y-40; body nod3 roll-4; arm out18 nod20; fist nod24; door yaw74; "
               "bellows x4"},
              {3.4, "sat", STRIKE},
              {3.55, "sat; chassis y5; body nod4; arm nod8 out6; door yaw-8", BRAKE},
              {3.8, "sat", STRIKE},
              {4, "sat"}},
         .events = {{3.4, "thud"}}});
}

void make_titan_forge(Maker& make) {
    Rig r{.name = "titan_forge", .hull = 0x4E5359, .texture = 256, .finest = 1, .rust = 0.5};
    forge_trunk(r);
    forge_core(r);
    forge_limbs(r);
    forge_clips(r);
    make(r.name, r);
}
