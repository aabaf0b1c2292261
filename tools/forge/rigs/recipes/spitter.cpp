/*
 * Builds a two-legged rig in three ranks and hands each to the maker under its own name. Every
 * rank starts from the same frame; then one rank gets the poses and clips, one gets plates and one
 * gets a crest. Shapes and pivots are all written in one set of coordinates for the whole figure:
 * x runs forward, y up from the ground, z to the side. The parts form a tree by name, so the frame
 * has to be built before anything that hangs from it or moves it. The clips find parts by those
 * same names.
 */
#include "../kit.h"

// SPITTER, the packs' mortar: a round pot on two stilts, a shovel jaw before its sac, a pipe round
// the side to an upturned spout.
static void spitter_frame(Rig& r) {
    // Each part names its parent, and its point is the pivot it turns about. Pivots are places in
    // the whole figure, not offsets from the parent: the shin's {7, 17, 9} lies at the lower end
    // of the thigh beam, {7, 17, 10}.
    part(r, "chassis", "-", {-2, 27, 0});
    beam(r, {.from = {-2, 27, -9.4},
             .to = {-2, 27, 9.4},
             .shape = {{0, 5, 5}, {0.5, 8, 5}, {1, 5, 5}},
             .skin = IRON});
    part(r, "body", "chassis", {0, 30, 0});
    drum(r, {.from = {-2.4, 25.6, 0},
             .to = {-5.6, 50, 0},
             .shape = {{0, 5}, {0.2, 10.6}, {0.5, 12.8}, {0.8, 10.6}, {1, 5}},
             .skin = HULL});  // pot
    drum(
        r,
        {.from = {-3.8, 35.6, 0}, .to = {-4.1, 38.4, 0}, .shape = {{0, 13.8}, {1, 13.8}}});  // hoop
    drum(r, {.from = {-9, 46, -3},
             .to = {-10.4, 53, -3.4},
             .shape = {{0, 3}, {0.6, 3}, {0.61, 4}, {1, 4}},
             .sides = 6,
             .skin = TRIM});  // filler cap, off the middle
    beam(r, {.from = {-4, 43, 0},
             .to = {9, 47.6, 0},
             .shape = {{0, 11, 10}, {1, 8, 7}},
             .skin = RUBBER});  // neck

    part(r, "head", "body", {8, 44, 0}, 0.06);
    slab(r, {.side = {{3.6, 45}, {4.4, 53}, {12, 54}, {19, 50}, {19, 45.6}, {11, 42.4}},
             .across = {-6.6, 6.6},
             .bevel = 1.4,
             .slope = 2,
             .skin = CLEAN});  // skull
    // The skull's front face stands at x 19, so 19.08 holds the lamp just proud of it. At 19
    // exactly, the two surfaces would lie in one plane.
    lamp(r, {.at = {19.08, 47.6, 3.1},
             .wide = 3.8,
             .high = 2.6,
             .glow = 0xFF5A38,
             .frame = 0.6,
             .both = true});
    // The lower edge is a V that rises from 47.4 in the middle to 50.2 at the sides. The lamps
    // reach up to 48.9, so their inner upper corners fall behind it and the eyes look slanted.
    slab(r, {.face = {{-5, 52.4}, {5, 52.4}, {7, 50.2}, {0, 47.4}, {-7, 50.2}},
             .across = {15, 20.8},
             .skin = IRON});  // frown

    part(r, "weak", "body", {5, 38, 0});
    drum(r, {.from = {3, 37, 0},
             .to = {7, 37, 0},
             .shape = {{0, 6.8}, {1, 6.8}},
             .sides = 6,
             .skin = SOOT});
    drum(r, {.from = {6, 36.6, 0},
             .to = {10.6, 36.3, 0},
             .shape = {{0, 6.2}, {1, 5.2}},
             .sides = 6,
             .glow = 0x0C4418});  // glass sac, brighter toward its core
    drum(r, {.from = {10.6, 36.3, 0},
             .to = {14, 36, 0},
             .shape = {{0, 5.2}, {1, 3.6}},
             .sides = 6,
             .glow = 0x1C8030});
    drum(r, {.from = {13.4, 36, 0},
             .to = {15, 36, 0},
             .shape = {{0, 3}, {1, 2.2}},
             .sides = 6,
             .glow = 0xF0D040});
    // The jaw hangs from the body and not from the head, so a nod of the head leaves it where it
    // is. The poses have to turn the two separately.
    part(r, "jaw", "body", {4, 34, 0});
    // The cheeks start at z 6.8, the radius of the sac's widest drum, so the sac just fits between
    // them. A wider sac needs wider cheeks.
    slab(r, {.side = {{1.6, 42}, {1.6, 31}, {10, 28}, {19, 28.6}, {19, 39}, {12, 42.8}},
             .across = {6.8, 9.4},
             .skin = CLEAN,
             .both = true});
    // The point sits ahead of the middle of its base, which makes the fang lean forward: for x 8.4
    // the base runs from 6.6 to 10.2 and the tip from 9 to 9.6.
    for (const float x : {8.4f, 13.6f})
        box(r, {.x = {x - 1.8f, x + 1.8f},
                .y = {40, 47},
                .z = {6.9, 9},
                .top = {.x = {x + 0.6f, x + 1.2f}, .z = {7.6, 8.2}},
                .skin = STEEL,
                .both = true});  // fangs of the flanks
    box(r, {.x = {16.4, 18.4}, .y = {29, 42.6}, .z = {-8.6, 8.6}, .skin = IRON});
    // The upper edge goes up and down between 43.4 or 42.4 at the points and 37.4 in the notches,
    // so four teeth and the plate below them are one slab.
    slab(r, {.face = {{-7, 28},
                      {7, 28},
                      {10, 33},
                      {9.6, 43.4},
                      {7, 37.4},
                      {4.4, 42.4},
                      {2.2, 37.4},
                      {-2.2, 37.4},
                      {-4.4, 42.4},
                      {-7, 37.4},
                      {-9.6, 43.4},
                      {-10, 33}},
             .across = {18, 20.6}});  // fangs
    // The range begins at y 36.4, one below the notches, and its x range takes in the slab's 18 to
    // 20.6. Move the teeth and these bounds have to follow.
    paint(r, {.skin = STEEL, .x = {17.9, 21}, .y = {36.4, 44}});
    hose(r, {.along = {{1, 27, 5}, {8, 22.6, 5}, {15, 23, 3}, {20.4, 26.6, 0}},
             .radius = 2,
             .sides = 6,
             .skin = IRON});  // feeds the spout from below

    // The pivot lies 7 behind and 6 above the foot of the barrel, so a nod swings the whole spout
    // through an arc instead of tilting it on the spot.
    part(r, "gun", "body", {14, 33, 0});
    drum(r, {.from = {21, 27, 0},
             .to = {24, 43, 0},
             .shape = {{0, 2.6}, {0.8, 1.8}, {0.84, 2.7}, {1, 2.7}},
             .sides = 6});
    paint(r, {.skin = SOOT, .x = {21.6, 26.4}, .y = {42.6, 45}, .z = {-2.4, 2.4}});
    part(r, "muzzle", "gun", {24, 43, 0});

    // Only the side with positive z is written out; the second name is for its mirror image. The
    // same holds for the shin and the foot.
    pair(r, "leg1", "leg-1", "chassis", {-2, 27, 8});
    drum(r, {.from = {-2, 27, 7}, .to = {-2, 27, 12}, .shape = {{0, 3.4}, {1, 3.4}}, .sides = 6});
    beam(r, {.from = {-3, 28.6, 10.4},
             .to = {7, 17, 10},
             .shape = {{0, 5, 6}, {0.35, 7, 10}, {1, 4.6, 5}}});
    pair(r, "leg1_shin", "leg-1_shin", "leg1", {7, 17, 9});
    drum(r, {.from = {7, 17, 6.4}, .to = {7, 17, 13.4}, .shape = {{0, 3}, {1, 3}}, .sides = 6});
    beam(r, {.from = {7, 17, 10},
             .to = {-4, 4, 9.4},
             .shape = {{0, 3.6, 3.6}, {1, 3.4, 3.4}},
             .skin = IRON});
    beam(r, {.from = {8.4, 18, 10},
             .to = {-1.4, 7, 9.6},
             .shape = {{0, 4, 3}, {0.3, 6.6, 6}, {1, 4.6, 4.4}},
             .skin = TRIM});
    pair(r, "leg1_foot", "leg-1_foot", "leg1_shin", {-4, 5, 9});
    box(r, {.x = {-8, 0},
            .y = {0.2, 6.4},
            .z = {6, 12.4},
            .top = {.x = {-6.4, -1.6}, .z = {7, 11.4}},
            .skin = IRON});
    // Both claws leave the foot at z 9 and spread to 6.4 and 12.
    for (const float z : {6.4f, 12.f})
        beam(r, {.from = {-3, 3, 9},
                 .to = {7.6, 1, z},
                 .shape = {{0, 5, 4.4}, {1, 1.4, 1.2}},
                 .skin = STEEL});  // claws

    // Ties hip, shin and foot into one chain. The poses and the gait move the feet by name and
    // never a hip or a shin, so the bend of the leg rests on this call.
    limb(r, "leg1", "leg1_shin", "leg1_foot");
    // The ends lie about 25.7 apart at rest (25 along x, 6 along z), so a length of 28 leaves some
    // slack for the gun to move in. Dividing z by 4 brings the ropes together from 8 at the body
    // to 2 at the gun.
    for (float z : {-8.f, 8.f})
        rope(
            r,
            {.part = "body", .at = {-4, 28, z}, .length = 28, .to = "gun", .end = {21, 28, z / 4}});
}

// Armoured: three shells round the pot, a lid, a blade on the jaw.
static void spitter_plates(Rig& r) {
    r.hull = 0x6A7E4C;
    part(r, "plate0", "body", {-5, 48, 0});
    box(r, {.x = {-15, 4},
            .y = {45, 53},
            .z = {-9, 9},
            .top = {.x = {-11, 0}, .z = {-5.6, 5.6}},
            .bevel = 1.2});
    // The inner face at z 10.4 lies inside the pot's greatest radius of 12.8, so the shell is sunk
    // into the pot and no gap shows between them.
    pair(r, "plate1", "plate2", "body", {-4, 38, 11});
    slab(r, {.side = {{-12, 44}, {4, 45}, {6, 36}, {3, 30}, {-9, 30}, {-13, 37}},
             .across = {10.4, 15.4},
             .bevel = 1.6});
    part(r, "plate3", "body", {-15, 38, 0});
    slab(r, {.face = {{-8, 45}, {8, 45}, {9, 36}, {6, 30}, {-6, 30}, {-9, 36}},
             .across = {-19.4, -13},
             .bevel = 1.5});
    // A child of the jaw, so it drops with it. Its upper edge at 37.4 is level with the notches
    // between the fangs, which leaves the teeth in sight above it.
    part(r, "plate4", "jaw", {18, 36, 0});
    slab(r, {.face = {{-10.6, 37.4}, {10.6, 37.4}, {10.6, 31}, {5, 25.4}, {-5, 25.4}, {-10.6, 31}},
             .across = {19.4, 23},
             .bevel = 1});
    paint(r, {.skin = HAZARD, .y = {34.6, 38}});
}

// Champion: a row of spines on the pot, a second spout, a second pair of lamps.
static void spitter_crest(Rig& r) {
    r.hull = 0x667A4A;
    r.rust = 0.1;
    // The frame ended on the foot, so the body has to be chosen again, or the spines would be
    // added to the foot.
    on(r, "body");
    float side = 1;  // they lean to the right and the left in turn
    // The tips follow a parabola with its peak at x -3 and lean further back the further back they
    // start. For x 1 the tip is at {-7.7, 63.9}, for x -5 at {-15.5, 64.7}, for x -11 at {-23.3,
    // 60.4} and for x -16 at {-29.8, 52.9}.
    for (float x : {1.f, -5.f, -11.f, -16.f}) {
        beam(r, {.from = {x, 43, 3 * side},
                 .to = {x * 1.3f - 9, 65 - (x + 3) * (x + 3) / 14, 11 * side},
                 .shape = {{0, 3, 5.4}, {1, 0.8, 0.8}},
                 .skin = TRIM});
        side = -side;
    }
    // The first three tips reach into this range; the last one ends at 52.9, below it.
    paint(r, {.skin = AMBER, .y = {57, 66}});
    // Hangs from the gun, so whatever a pose does to the gun carries this spout along.
    part(r, "gun_2", "gun", {22, 32, 5});
    drum(r, {.from = {21.6, 28, 2},
             .to = {23, 38, 9},
             .shape = {{0, 1.4}, {0.8, 1.2}, {0.84, 1.9}, {1, 1.9}},
             .sides = 6,
             .skin = TRIM});
    part(r, "brow", "head", {12, 52, 0});
    box(r,
        {.x = {8, 18}, .y = {52.6, 57.4}, .z = {-4.4, 4.4}, .top = {.x = {11, 17}}, .skin = TRIM});
    // The front of the brow slopes from x 18 at its foot to 17 at its top. At y 55.6 it has come
    // back to about 17.375, so 17.4 sets the lamps just before it.
    lamp(r, {.at = {17.4, 55.6, 2},
             .wide = 2.4,
             .high = 1.6,
             .glow = 0xFFB040,
             .frame = 0.4,
             .both = true});
}

// Poses are defined first, and the clips then use them by name. Terms written after a pose's name
// add to it, as the sac in "reload" shows. A positive nod lifts the front of a part, so the jaw
// opens with a negative one.
static void spitter_clips(Rig& r) {
    // The sac's tip is at x 15 and the jaw's bar starts at 16.4. Pushing the sac forward by 2
    // would drive it through the bar if the jaw were not dropped as well.
    pose(r, "acid_told",
         "chassis x4 y-6; body nod13; head nod-4; gun nod6; jaw nod-62; weak x2; leg_foot x3 z8");
    pose(r, "spat",
         "chassis x4 y-2 nod-6; body nod-16; head nod12; jaw nod-30; weak x-3; leg1_foot x5; "
         "leg-1_foot x-4");
    // Nods add up down the tree: chassis 12 and body 32 tip the pot up by 44, and the head's -34
    // leaves it looking only 10 upward. The gun turns by the same -96 as the jaw, which takes the
    // spout out of the way of the bite.
    pose(r, "bite_told",
         "chassis x-8 y1 nod12; body nod32; head nod-34; jaw nod-96; gun nod-96 x-12 y-9; "
         "leg1_foot x2; "
         "leg-1_foot x-9");
    pose(r, "bitten",
         "chassis x7 y-5 nod-10; body nod-20; head nod16; jaw nod4; leg1_foot x12; leg-1_foot x-7 "
         "nod-20");
    pose(r, "empty", "chassis y-3; body nod-6; head nod-8; jaw nod-72; weak x-4");
    pose(r, "tipped",
         "chassis x-10 y-15 nod100 ride1; body nod6 roll14; head nod-12; jaw nod-50; leg1_foot x12 "
         "y3 nod-30; leg-1_foot x6 y8 nod-10");

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-14"},
                      {0.7, "head yaw-14"},
                      {0.9, "head yaw16", SETTLE},
                      {1.6, "head yaw16"}},
             .waves = {{"chassis y-1 z0.8"},
                       {"body roll2.5 nod1.5", 1, 0.15},
                       {"weak x0.8", 2},
                       {"jaw nod-3", 2, 0.1}}});
    // The feet are half a cycle apart, which is 0.8 of the 1.6 seconds, so the second "step"
    // belongs at 0.8. Change the length or the offsets and the events have to change too.
    clip(r, {.name = "walk",
             .seconds = 1.6,
             .loop = true,
             .keys = 28,
             .rows = {{0, "chassis y-2.4; body nod-3; head nod3"}},
             .waves = {{"chassis y1.6", 2, 0.55},
                       {"chassis z2.6 roll4"},
                       {"body roll-8", 1, 0.08},
                       {"chassis yaw5; body yaw-8; head yaw4", 1, 0.25},
                       {"jaw nod-4", 2, 0.6}},
             .events = {{0, "step"}, {0.8, "step"}},
             .gait = {.ground = 72.7,
                      .planted = 0.45,
                      .lift = 9,
                      .toe = 18,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .rows = {{0, "chassis y-3"},
                      {0.22, "chassis y4; body nod12; head nod6; jaw nod-14", SETTLE},
                      {0.45, "chassis y3; body nod8; head nod2"}}});
    clip(r,
         {.name = "windup_bite",
          .seconds = 0.38,
          .keys = 10,
          .rows = {
              {0, ""}, {0.15, "bite_told", BRAKE}, {0.38, "bite_told; chassis x-1; jaw nod-3"}}});
    // The first row repeats the last row of "windup_bite", so the two clips join without a jump.
    // Each "hit" shares its time with a row that strikes into "bitten". The feet change over
    // between the bites: the right goes from 12 to -2 and the left from -7 to 11, so each bite
    // lands on a new leading foot.
    clip(r, {.name = "attack_bite",
             .seconds = 0.8,
             .keys = 20,
             .rows = {{0, "bite_told; chassis x-1; jaw nod-3"},
                      {0.16, "bitten", STRIKE},
                      {0.22, "bitten; chassis y1.5"},
                      {0.38, "bite_told; chassis x8 y-3; jaw nod10; leg1_foot x-10; leg-1_foot x12",
                       BRAKE},
                      {0.52, "bitten; chassis x3; leg1_foot x-14; leg-1_foot x18", STRIKE},
                      {0.6, "bitten; chassis x2 y1.5; leg1_foot x-12; leg-1_foot x16"},
                      {0.8, ""}},
             .events = {{0.16, "hit"}, {0.52, "hit"}}});
    clip(r, {.name = "windup",
             .seconds = 0.65,
             .rows = {{0, ""},
                      {0.26, "acid_told", SETTLE},
                      {0.65, "acid_told; weak x1.5; chassis y-0.5"}}});
    // Starts on the last row of "windup". The sac goes from 3.5 forward to 3 back by 0.08, the
    // moment of "fire".
    clip(r, {.name = "attack",
             .seconds = 0.5,
             .keys = 19,
             .rows = {{0, "acid_told; weak x1.5; chassis y-0.5"},
                      {0.08, "spat", STRIKE},
                      {0.16, "spat; body nod4"},
                      {0.5, "jaw nod-8; weak x-2", SETTLE}},
             .events = {{0.08, "fire"}}});
    // Three strokes bring the sac back from -4 to its place: -2.4, -3, -1, -1.6, 0.4 and 0. The
    // jaw then goes 3 past shut at 1.2, together with "lock", and settles to rest.
    clip(r, {.name = "reload",
             .seconds = 1.4,
             .rows = {{0, ""},
                      {0.2, "empty", SETTLE},
                      {0.35, "empty; weak x1.6; body nod5", BRAKE},
                      {0.5, "empty; weak x1; body nod1"},
                      {0.65, "empty; weak x3; body nod5", BRAKE},
                      {0.8, "empty; weak x2.4; body nod1"},
                      {0.95, "empty; weak x4.4; body nod6", BRAKE},
                      {1.05, "empty; weak x4; body nod4"},
                      {1.2, "chassis y-1; body nod-3; jaw nod3", STRIKE},
                      {1.4, "", SETTLE}},
             .events = {{1.2, "lock"}}});
    hurt(r);
    // It falls over backward. The chassis reaches a nod of 100, rocks back to 91 and comes to lie
    // at 103.
    clip(r,
         {.name = "death",
          .seconds = 1,
          .keys = 24,
          .rows =
              {{0, ""},
               {0.16, "chassis x3 y-4 nod-8; body nod-10; head nod-10; jaw nod-30", BRAKE},
               {0.5,
                "chassis x-7 y-5 nod50 ride0.5; body nod8; head nod20; jaw nod-60; leg1_foot x5 y4",
                STRIKE},
               {0.7, "tipped", STRIKE},
               {0.78, "tipped; chassis nod-9; leg_foot x3", BRAKE},
               {1, "tipped; chassis nod3"}},
          .floor = TOUCH});
}

// The frame goes first because plates, crest and clips all refer to its parts. Just one of the
// three branches runs for a rank.
static Rig spitter(Rank rank) {
    Rig r{.name = "spitter", .hull = 0x667A4A, .clean = 0x74827C, .rust = 0.35};
    spitter_frame(r);
    if (rank == ARMOURED) spitter_plates(r);
    if (rank == CHAMPION) spitter_crest(r);
    // Only the common rig carries clips. A part renamed in the frame has to be renamed in the
    // poses as well.
    if (rank == COMMON) spitter_clips(r);
    return r;
}

// Each call builds a fresh rig, so the colour and rust changed for one rank do not reach the next.
void make_spitter(Maker& make) {
    make("spitter", spitter(COMMON));
    make("spitter_armoured", spitter(ARMOURED));
    make("spitter_champion", spitter(CHAMPION));
}
