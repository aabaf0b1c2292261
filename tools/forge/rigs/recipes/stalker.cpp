/*
 * Builds a long four-legged rig in three ranks and hands each to the maker under its own name. A
 * shared frame comes first; then one rank gets the poses and clips, one gets plates and one gets a
 * crest. All of them reach the frame's parts by name. The main secret of the frame is a hood that
 * covers a lamp and a pair of eyes until the bite pose swings it up. The clips are cut to follow
 * one another: crouch, leap and land share poses where they meet, and so do windup and attack.
 */
#include "../kit.h"

// STALKER, the ambusher: long and low, shears far ahead, a whip far behind, a ridge between.
static void stalker_frame(Rig& r) {
    part(r, "chassis", "-", {0, 29, 0});
    beam(r, {.from = {-20, 28, 0},
             .to = {16, 27.6, 0},
             .shape = {{0, 5, 4}, {0.5, 5, 5}, {1, 7, 5}},
             .skin = IRON});  // spine
    // The two crossbars stand at x 13 and -14, the same places as the front and rear hips, and
    // reach z 8 on either side, just past the hip pivots at 7.
    beam(r,
         {.from = {13, 28, -8}, .to = {13, 28, 8}, .shape = {{0, 4, 4}, {1, 4, 4}}, .skin = IRON});
    beam(
        r,
        {.from = {-14, 29, -8}, .to = {-14, 29, 8}, .shape = {{0, 4, 4}, {1, 4, 4}}, .skin = IRON});

    part(r, "body", "chassis", {0, 31, 0});
    slab(r,
         {.side =
              {{-22, 33}, {-17, 39}, {-5, 43.4}, {6, 42}, {12, 36}, {13, 30.6}, {4, 30}, {-16, 30}},
          .across = {-6.4, 6.4},
          .bevel = 2.4,
          .slope = 3.4});  // back
    // The blades' rear points follow a parabola with its peak at x -5, giving heights of about
    // 44.5, 46.5 and 46.1 from back to front. The list needs one type throughout, so each number
    // has to stay a float.
    for (float x : {-13.f, -7.f, -1.f})
        slab(r, {.side = {{x - 1, 38},
                          {x - 2.6f, 46.6f - (x + 5) * (x + 5) / 30},
                          {x + 1, 46 - (x + 5) * (x + 5) / 30},
                          {x + 5, 40}},
                 .across = {-1.2, 1.2},
                 .skin = TRIM});  // ridge
    beam(r, {.from = {10, 32, 0},
             .to = {26, 27.4, 0},
             .shape = {{0, 6.4, 6}, {1, 4.4, 4.6}},
             .skin = TRIM});  // neck

    part(r, "weak", "body", {10, 33, 0});
    slab(r, {.side = {{10.4, 29.6}, {10.4, 37.2}, {12.6, 37.2}, {19.8, 31.4}, {19.8, 29.6}},
             .across = {-4, 4},
             .skin = BRASS});
    // The lamp lies on the sloping face of the block below it. That face falls 5.8 over a run of
    // 7.2, so it looks up at about 51 degrees, hence the nod. Its middle is {16.2, 34.3}, and 34.4
    // lifts the lamp slightly clear of it.
    lamp(
        r,
        {.at = {16.2, 34.4, 0}, .wide = 6.4, .high = 7.4, .glow = 0xFF9A28, .nod = 51, .frame = 0});
    // The hood reaches beyond the lamp's block to the front and on both sides, so the lamp is
    // covered at rest. It is a part of its own so that a pose can open it.
    part(r, "armor_nape", "body", {8, 36, 0});
    slab(r, {.side = {{3, 39}, {6, 43.8}, {13, 41.8}, {21.4, 35}, {20.6, 29}, {8, 29}},
             .across = {-5.6, 5.6},
             .bevel = 1.7,
             .slope = 2,
             .skin = STEEL});
    // A nod of -90 faces the eyes straight down, just under the hood's lower edge at y 29. They
    // belong to the hood and turn with it.
    lamp(r, {.at = {15, 28.92, 2.8},
             .wide = 3,
             .high = 4.4,
             .glow = 0xFF6A48,
             .nod = -90,
             .frame = 0.5,
             .both = true});  // eyes under the hood, which shows them before it bites

    part(r, "head", "body", {20, 30, 0}, 0.04);
    slab(r, {.side = {{24, 28.6}, {27, 31.4}, {32, 31}, {33.6, 29.4}, {33.6, 24.6}, {25, 23}},
             .across = {-5.8, 5.8},
             .bevel = 1.2,
             .slope = 1.6});  // skull
    slab(r, {.side = {{30, 28.4}, {36, 27.8}, {52, 19.4}, {36, 20.6}, {30, 22}},
             .across = {-2.5, 2.5},
             .bevel = 0.9});  // beak
    lamp(r, {.at = {33.68, 27.1, 4.2},
             .wide = 2.8,
             .high = 1.9,
             .glow = 0xFF6A48,
             .frame = 0.5,
             .both = true});
    // The tips end at z 0.6, so the closed shears leave a gap of 1.2. They reach 26 ahead of the
    // pivot, which makes a small yaw count for much: the -3 of "bitten" carries each tip about 1.4
    // inward, past the middle.
    pair(r, "shear_r", "shear_l", "head", {28, 25, 3}, 0.02);
    slab(r, {.plan = {{25.6, 2}, {28, 6.6}, {39, 7.4}, {54, 0.6}, {39, 4.4}, {30, 2}},
             .across = {20.6, 24.6},
             .bevel = 1,
             .skin = STEEL});
    paint(r, {.skin = AMBER, .x = {25, 31}});

    // Hangs from the chassis, so a turn of the body does not move it. The first beam starts at x
    // -18, inside the spine that ends at -20, which keeps the joint covered when the tail swings.
    part(r, "tail", "chassis", {-20, 30, 0}, 0.06);
    beam(r, {.from = {-18, 30, 0},
             .to = {-31, 34.4, 0},
             .shape = {{0, 4.6, 4.6}, {1, 2.6, 2.6}},
             .skin = TRIM});
    beam(r, {.from = {-30, 34, 0},
             .to = {-42, 35.4, 0},
             .shape = {{0, 2.4, 2.4}, {1, 1.8, 1.8}},
             .skin = IRON});
    slab(r, {.side = {{-39, 35}, {-42, 37.6}, {-50, 35.4}, {-42, 33.6}},
             .across = {-0.8, 0.8},
             .skin = STEEL});

    // The first number in a leg's name is the side and the second is front (1) or rear (-1). Poses
    // that leave out the side, such as "leg_1_foot", move both front feet; "leg_-1_foot" moves
    // both rear feet.
    pair(r, "leg1_1", "leg-1_1", "chassis", {13, 28, 7});
    beam(r, {.from = {15, 31, 9},
             .to = {5.6, 16, 9.4},
             .shape = {{0, 3.4, 5}, {0.35, 4.4, 6.4}, {1, 3, 3}}});
    pair(r, "leg1_1_shin", "leg-1_1_shin", "leg1_1", {6, 17, 8});
    drum(r, {.from = {6, 17, 6.6}, .to = {6, 17, 11.4}, .shape = {{0, 2.2}, {1, 2.2}}, .sides = 6});
    beam(r, {.from = {5, 18, 9},
             .to = {14, 4, 8.4},
             .shape = {{0, 2.4, 2.4}, {0.3, 3.2, 4}, {1, 2, 2}},
             .skin = TRIM});
    pair(r, "leg1_1_foot", "leg-1_1_foot", "leg1_1_shin", {14, 4, 8});
    slab(r, {.side = {{11.6, 0.2}, {12, 5}, {15, 5.4}, {21, 1.4}, {22, 0.2}},
             .across = {6, 10.4},
             .skin = TRIM});
    // The rear knee lies ahead of its hip and the front knee behind its own, at x -6 and 6, so the
    // knees point at each other under the belly.
    pair(r, "leg1_-1", "leg-1_-1", "chassis", {-14, 29, 7});
    beam(r, {.from = {-17, 33, 9},
             .to = {-5.6, 17.4, 9.4},
             .shape = {{0, 4, 6}, {0.35, 5, 8}, {1, 3, 3}}});
    pair(r, "leg1_-1_shin", "leg-1_-1_shin", "leg1_-1", {-6, 18, 8});
    drum(r,
         {.from = {-6, 18, 6.6}, .to = {-6, 18, 11.4}, .shape = {{0, 2.2}, {1, 2.2}}, .sides = 6});
    beam(r, {.from = {-5, 19, 9},
             .to = {-17, 5, 8.4},
             .shape = {{0, 2.4, 2.4}, {0.3, 3.4, 4}, {1, 2, 2}},
             .skin = TRIM});
    pair(r, "leg1_-1_foot", "leg-1_-1_foot", "leg1_-1_shin", {-17, 5, 8});
    slab(r, {.side = {{-20, 0.2}, {-19, 6}, {-16, 6.4}, {-10, 1.4}, {-9, 0.2}},
             .across = {6, 10.4},
             .skin = TRIM});

    // One call for each mirrored pair. The clips place only the feet, so the hips and shins depend
    // on these chains.
    limb(r, "leg1_1", "leg1_1_shin", "leg1_1_foot");
    limb(r, "leg1_-1", "leg1_-1_shin", "leg1_-1_foot");
}

// Armoured: two arches over shoulders and rump, a fender on each flank: twice as broad as bare.
static void stalker_plates(Rig& r) {
    r.hull = 0x383C40;
    part(r, "plate0", "body", {2, 40, 0});
    // The top at 46.6 just clears the highest ridge blade, whose point is at about 46.5.
    slab(r, {.face = {{-13.4, 33}, {-12.6, 41}, {-7, 46.6}, {7, 46.6}, {12.6, 41}, {13.4, 33}},
             .across = {0, 8},
             .bevel = 1.2});
    part(r, "plate1", "body", {-17, 37, 0});
    slab(r, {.face = {{-10.6, 34}, {-9.6, 40}, {-5, 44}, {5, 44}, {9.6, 40}, {10.6, 34}},
             .across = {-24.6, -13},
             .bevel = 1.4});
    // The band starts one above the rump plate's side corners at y 40, so it takes in the crown of
    // that plate.
    paint(r, {.skin = HAZARD, .y = {41, 45}});
    pair(r, "plate2", "plate3", "body", {-7, 36, 7});
    box(r, {.x = {-12, 1}, .y = {27, 41}, .z = {6, 15.4}, .top = {.x = {-11, 0}, .z = {5, 10.6}}});
}

// Champion: a fan of five blades, a lamp at the tip of the tail.
static void stalker_crest(Rig& r) {
    r.hull = 0x2C3034;
    r.rust = 0.1;
    // Goes back to the body, since the frame ended on a rear foot.
    on(r, "body");
    // Each blade leans back by 8 and starts at three tenths of its final sideways reach, so the
    // fan opens toward the top: with 13 aside the foot is at z 3.9.
    auto blade = [&](float x, float aside, float high, bool both) {
        beam(r, {.from = {x, 38, 0.3f * aside},
                 .to = {x - 8, high, aside},
                 .shape = {{0, 4.4, 7}, {1, 0.8, 0.8}},
                 .skin = STEEL,
                 .both = both});
    };
    // The middle blade is not mirrored, because at z 0 its mirror image would be a second blade in
    // the same place.
    blade(2, 0, 58, false);
    blade(-4, 8, 56, true);
    blade(-11, 13, 51, true);
    paint(r, {.skin = AMBER, .y = {51, 59}});
    // Hangs from the tail, so it swings with each lash. The lamp is on the front of the box, at x
    // -37, and shines forward along the back.
    part(r, "beacon", "tail", {-40, 36, 0});
    box(r, {.x = {-43, -37}, .y = {34.4, 39}, .z = {-2, 2}, .skin = IRON});
    lamp(r, {.at = {-36.92, 36.8, 0}, .wide = 3, .high = 3, .glow = 0xFFB040, .frame = 0.4});
}

// Names of poses can be used only in the clips that follow. As a positive nod lifts the front of a
// part, a negative one raises the tail, which lies behind its pivot.
static void stalker_clips(Rig& r) {
    // With the chassis down by 21.6, the shears' underside at 20.6 would come to -1, below the
    // ground. The head's nod of 18 lifts it clear, to about 1.2 at the rear end of the shears.
    pose(r, "flat",
         "chassis y-21.6; head nod18; tail nod-14; leg_1_foot x-13 y0.6 z4; leg_-1_foot x15 y0.9 "
         "z4");
    // The hood's nod of 72 uncovers the lamp and brings the eyes round to the front: -90 plus 72,
    // with 8 from the body and 16 from the chassis, leaves them looking 6 upward.
    pose(r, "bite_told",
         "chassis x-5 y-1 nod16; body nod8; head x-5 y-3 nod-14; shear yaw42; armor_nape nod72 y3; "
         "tail nod-30; leg_1_foot z4");
    pose(r, "bitten", "chassis x8 y-4 nod-10; body nod-6; head x3 nod10; shear yaw-3; tail nod34");
    pose(r, "arc",
         "chassis y8 nod10 ride1; head nod6; shear yaw38; tail nod20; leg_1_foot x12 y8 nod20; "
         "leg_-1_foot x-12 y2 nod-40");
    pose(r, "fallen",
         "chassis y-20 roll82 ride1; body roll4; head nod-8 yaw10; tail yaw20; shear yaw16; "
         "leg_1_foot x4 y3; leg_-1_foot x5 y2");

    // The resting height is y -3, not 0. Idle and walk are built on it, alert, crouch and windup
    // start from it, and land and attack return to it, so a new height has to go into all of them.
    clip(
        r,
        {.name = "idle",
         .seconds = 2,
         .loop = true,
         .keys = 12,
         .rows = {{0, "chassis y-3; head yaw-22"},
                  {0.6, "chassis y-3; head yaw-22"},
                  {0.8, "chassis y-3; head yaw24", SETTLE},
                  {1.5, "chassis y-3; head yaw24"}},
         .waves = {
             {"chassis y-0.7"}, {"tail yaw16", 1, 0.2}, {"tail nod5", 2}, {"shear yaw4", 2, 0.3}}});
    // A trot: each front foot moves with the rear foot of the other side, and the two pairs are
    // half a cycle apart. Half of 0.6 seconds is 0.3, the time of the second "step". Each pair is
    // planted for 0.33 of the cycle, which leaves moments with no foot down.
    clip(r, {.name = "walk",
             .seconds = 0.6,
             .loop = true,
             .keys = 15,
             .rows = {{0, "chassis y-3; head nod4"}},
             .waves = {{"chassis y1", 2, 0.5},
                       {"chassis yaw3; head yaw-4", 1, 0.25},
                       {"body nod1.5", 2, 0.1},
                       {"tail yaw8", 1, 0.4}},
             .events = {{0, "step"}, {0.3, "step"}},
             .gait = {.ground = 64,
                      .planted = 0.33,
                      .lift = 7,
                      .toe = 24,
                      .feet = {{"leg1_1_foot", 0},
                               {"leg-1_-1_foot", 0},
                               {"leg-1_1_foot", 0.5},
                               {"leg1_-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.3,
             .rows = {{0, "chassis y-3"},
                      {0.14, "chassis y-5 nod-8; head nod-4; tail nod-60; shear yaw14", SETTLE},
                      {0.3, "chassis y-4 nod-6; head nod-2; tail nod-50; shear yaw8"}}});
    clip(r, {.name = "crouch",
             .seconds = 0.26,
             .keys = 12,
             .rows = {{0, "chassis y-3"}, {0.1, "flat", BRAKE}, {0.26, "flat"}}});
    // Begins on "flat", where "crouch" ends. At 0.1 the added terms hold the chassis at y 2
    // instead of 8 and double its nod to 20, so the nose is up before the body has risen.
    clip(r, {.name = "leap",
             .seconds = 0.5,
             .keys = 28,
             .rows = {{0, "flat"},
                      {0.1, "arc; chassis y-6 nod10; leg_-1_foot y6"},
                      {0.28, "arc"},
                      {0.5,
                       "chassis nod-14 ride1; head nod14; shear yaw30; tail nod-20; leg_1_foot x8 "
                       "y2; leg_-1_foot x-4 y8"}}});
    // Takes over the nods of chassis, head and tail from the last row of "leap", so the touchdown
    // carries on the dive.
    clip(r,
         {.name = "land",
          .seconds = 0.22,
          .keys = 7,
          .rows = {{0, "chassis nod-14; head nod14; tail nod-20; leg_1_foot x6"},
                   {0.07, "chassis x3 y-10 nod-14; head nod20; tail nod-70; leg_1_foot x6", STRIKE},
                   {0.22, "chassis y-3", SETTLE}}});
    clip(r,
         {.name = "windup",
          .seconds = 0.22,
          .keys = 9,
          .rows = {
              {0, "chassis y-3"}, {0.08, "bite_told", BRAKE}, {0.22, "bite_told; chassis x-1"}}});
    // Starts on the last row of "windup". Between the bites the head is thrown 24 to one side and
    // then to the other while the shears stay shut. The "hit" events come at or just after the two
    // strikes, at 0.07 against 0.067 and 0.42 against 0.4, so they have to move with those rows.
    clip(r, {.name = "attack",
             .seconds = 0.5,
             .keys = 20,
             .rows = {{0, "bite_told; chassis x-1"},
                      {0.067, "bitten", STRIKE},
                      {0.14, "bitten; head yaw24 roll20"},
                      {0.22, "bitten; head yaw-24 roll-20"},
                      {0.33, "bite_told; chassis x6 y-3", BRAKE},
                      {0.4, "bitten", STRIKE},
                      {0.5, "chassis y-3"}},
             .events = {{0.07, "hit"}, {0.42, "hit"}}});
    hurt(r);
    // It leans 8 the other way first, then falls onto its side: the roll goes through 40 to 82,
    // bounces to 74 and returns. "fallen" holds no x, so the added 6, 9 and 11 make the slide.
    clip(r, {.name = "death",
             .seconds = 1,
             .keys = 36,
             .rows = {{0, ""},
                      {0.14, "chassis y3 nod8 roll-8; head nod20; tail nod-40; shear yaw30", BRAKE},
                      {0.5, "chassis x5 y-14 nod-10 roll40; head nod-8; tail nod20; shear yaw20",
                       STRIKE},
                      {0.68, "fallen; chassis x6", STRIKE},
                      {0.78, "fallen; chassis x9 roll-8", BRAKE},
                      {1, "fallen; chassis x11"}},
             .floor = TOUCH});
}

// The frame has to come first, as the other steps hang parts from it or name them. The crest
// lowers the rust set here from 0.15 to 0.1.
static Rig stalker(Rank rank) {
    Rig r{.name = "stalker", .hull = 0x4A4E54, .rust = 0.15};
    stalker_frame(r);
    if (rank == ARMOURED) stalker_plates(r);
    if (rank == CHAMPION) stalker_crest(r);
    // The clips are written for the frame's parts alone; no pose names a plate or the beacon,
    // which move with their parents.
    if (rank == COMMON) stalker_clips(r);
    return r;
}

void make_stalker(Maker& make) {
    make("stalker", stalker(COMMON));
    make("stalker_armoured", stalker(ARMOURED));
    make("stalker_champion", stalker(CHAMPION));
}
