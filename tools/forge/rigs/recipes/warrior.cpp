/*
 * Builds the warrior rig in three ranks on one shared frame. The frame places parts from the
 * chassis up, with shapes in whole-rig coordinates going to the part named last; the rank then
 * adds clips, plates or a crest. The cannon is a part of its own on the left, at z -13, and its
 * power cell is a separate part behind it, which the reload clip pulls out and puts back. Poses
 * are named once and reused by the clips, several of which start in the pose another ends in, so
 * such rows must be changed in pairs.
 */
#include "../kit.h"

// WARRIOR, the line soldier: a square trunk on drilled legs, a cannon on the left shoulder, its
// power cell behind it.
static void warrior_frame(Rig& r) {
    part(r, "chassis", "-", {0, 30, 0});
    box(r, {.x = {-5, 5}, .y = {25, 33}, .z = {-5, 5}, .top = {.z = {-7.5, 7.5}}, .skin = IRON});
    slab(r, {.face = {{-4.8, 33.5}, {4.8, 33.5}, {4, 25}, {0, 21.5}, {-4, 25}},
             .across = {3.5, 7},
             .bevel = 0.9,
             .skin = TRIM});  // apron
    box(r,
        {.x = {-9, -4}, .y = {24, 33}, .z = {-5.4, 5.4}, .top = {.x = {-7.4, -4}}, .skin = TRIM});

    part(r, "body", "chassis", {0, 32, 0});
    drum(r, {.from = {0, 31, 0},
             .to = {0, 38, 0},
             .shape = {{0, 6}, {1, 6.6}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    slab(r, {.side = {{-7, 49}, {-4, 52.4}, {5, 52}, {7.4, 47}, {3, 35.6}, {-5, 36.4}},
             .across = {-9.6, 9.6},
             .bevel = 1.9,
             .slope = 2,
             .skin = TRIM});
    beam(r, {.from = {0.5, 48.4, 6},
             .to = {0.5, 48, 13},
             .shape = {{0, 7, 5}, {1, 5, 4}},
             .skin = IRON,
             .both = true});  // yoke
    box(r, {.x = {-11, -5},
            .y = {38, 49},
            .z = {-6, 6},
            .top = {.x = {-10, -5}},
            .skin = GRILLE});  // radiator
    box(r, {.x = {-7, 2},
            .y = {47.6, 52},
            .z = {-15.4, -6},
            .top = {.x = {-5.6, 0}},
            .skin = IRON});  // carries the cannon
    beam(r, {.from = {-6, 46, -7},
             .to = {-13.6, 53.4, -13},
             .shape = {{0, 5}, {1, 4.4}},
             .skin = IRON});
    // The outline is an arch, open below, 1.2 thick at the sides and 1 at the top. As it is drawn
    // out along x, front and back stay open too, which lets the cell slide out backwards.
    slab(r, {.face = {{-19.8, 52.4},
                      {-19.8, 66.6},
                      {-8.2, 66.6},
                      {-8.2, 52.4},
                      {-9.4, 52.4},
                      {-9.4, 65.6},
                      {-18.6, 65.6},
                      {-18.6, 52.4}},
             .across = {-17.4, -10.8},
             .skin = IRON});  // sleeve of the cell
    box(r, {.x = {-17, -11}, .y = {52, 54}, .z = {-19, -9}, .skin = IRON});

    part(r, "weak", "body", {2, 44, 0});
    // The core ends at x 8.8, inside the depth of the chest plate that follows, which runs from 5
    // to 10.8 and is both taller and wider. It stays hidden as long as that plate is on.
    drum(r, {.from = {3, 43.4, 0},
             .to = {8.8, 43.4, 0},
             .shape = {{0, 4.4}, {0.7, 4.4}, {1, 3.2}},
             .sides = 6,
             .skin = BRASS});
    lamp(r, {.at = {8.88, 43.4, 0}, .wide = 3.6, .high = 3.6, .glow = 0xFF9A28, .frame = 0});
    part(r, "armor_chest", "body", {4, 41, 0});
    slab(r, {.face = {{-9, 48.6}, {9, 48.6}, {8, 38.5}, {4.6, 33.5}, {-4.6, 33.5}, {-8, 38.5}},
             .across = {5, 10.8},
             .bevel = 1.9,
             .slope = 2});
    // Lies at x 10.8, right on the front of the chest plate; if the plate gets thicker, this has
    // to move with it.
    stencil(r, {.text = "31", .at = {10.8, 46, 5.4}, .size = 0.9, .side = FRONT});

    part(r, "head", "body", {3, 51, 0}, 0.06);
    drum(r, {.from = {3, 50, 0},
             .to = {4.4, 54, 0},
             .shape = {{0, 4}, {1, 4}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});
    slab(r, {.side = {{-1.6, 52.6}, {-1, 58.6}, {9, 60}, {15, 57.4}, {15, 51.6}, {11, 49.2}},
             .across = {-6, 6},
             .bevel = 1.6,
             .slope = 1.6,
             .skin = CLEAN});
    // The head's front is at x 15, and the extra 0.08 keeps the light from sharing its plane. The
    // lamp on the core is set off by the same amount.
    lamp(r, {.at = {15.08, 55, 0}, .wide = 8, .high = 2.6, .glow = 0xFF6A48, .frame = 0.8});

    part(r, "gun", "body", {-4, 57, -13}, 0.05);
    box(r, {.x = {-5.4, -0.6}, .y = {51, 57}, .z = {-15, -10}, .skin = IRON});
    drum(r, {.from = {-10, 61, -13},
             .to = {5, 60, -13},
             .shape = {{0, 5.6}, {0.7, 5.6}, {1, 3.4}},
             .sides = 8});  // breech
    // The barrels lie 2.2 to either side of the cannon's middle at z -13. With a radius of 2 they
    // leave a gap of 0.4, but the swollen ends, radius 2.5, run into each other. The swelling
    // begins at 0.82 of the length, 3 + 0.82 * 17 = 16.94, within the steel band painted below.
    for (const float z : {-15.2f, -10.8f})
        drum(r, {.from = {3, 60, z},
                 .to = {20, 60, z},
                 .shape = {{0, 2}, {0.8, 2}, {0.82, 2.5}, {1, 2.5}},
                 .sides = 6});  // slim twin barrels: nobody takes them for an eye
    paint(r, {.skin = STEEL, .x = {16.6, 19.6}});
    // Bridges the gap between the two barrels, so that they read as one weapon.
    box(r, {.x = {9, 11.4}, .y = {57.4, 62.6}, .z = {-18, -8}, .skin = STEEL});  // clamp
    // The point at the front end of the barrels, x 20, halfway between the two. It hangs on the
    // gun and so follows its aim and recoil.
    part(r, "muzzle", "gun", {20, 60, -13});
    // Hangs on the body and not on the gun, so the cell stays in its sleeve when the cannon turns
    // or kicks, and a clip can draw it out alone.
    part(r, "weak_2", "body", {-7, 58, -14});
    // Fits the sleeve with 0.2 to spare at the sides and on top: z -18.4 to -9.6 inside -18.6 to
    // -9.4, and y 65.4 under 65.6.
    box(r, {.x = {-17.2, -11}, .y = {54.2, 65.4}, .z = {-18.4, -9.6}, .skin = TRIM});
    // Shorter than the cell along x but 0.1 larger at the sides and top, so it shows as a glowing
    // band round the middle. It is still 0.1 short of the sleeve, so make neither box bigger
    // without widening the arch.
    box(r, {.x = {-15.6, -12}, .y = {54, 65.5}, .z = {-18.5, -9.5}, .glow = 0xFF9A28});
    // Reaches forward to x -3, past the breech's rear end at -10, so the joint between cell and
    // cannon is closed at rest.
    drum(r, {.from = {-12, 60, -14},
             .to = {-3, 60, -14},
             .shape = {{0, 2.6}, {1, 2.4}},
             .sides = 6});  // plug

    // As with the legs, just the side at positive z is drawn and the second name is its mirror.
    // The blade below is thus on both forearms.
    pair(r, "arm1", "arm-1", "body", {1, 48, 12}, 0.03);
    beam(r, {.from = {1, 48, 13},
             .to = {-2, 36.6, 14},
             .shape = {{0, 5, 5}, {1, 4.4, 4.6}},
             .skin = IRON});
    box(r, {.x = {-4.8, 6.4},
            .y = {41.4, 52},
            .z = {11.4, 17},
            .top = {.x = {-4, 5.4}, .z = {11.4, 15.6}},
            .bevel = 1.4});
    pair(r, "fore1", "fore-1", "arm1", {-2, 37, 14}, 0.04);
    drum(r,
         {.from = {-2, 37, 11.6}, .to = {-2, 37, 16.4}, .shape = {{0, 2.8}, {1, 2.8}}, .sides = 6});
    beam(r, {.from = {-4.6, 38, 14},
             .to = {9, 32, 13.6},
             .shape = {{0, 5, 5}, {0.3, 7.4, 7.6}, {1, 6, 6}}});
    slab(r, {.side = {{3, 36.4}, {10, 33.6}, {20, 27.6}, {3, 30.6}},
             .across = {15.6, 18},
             .skin = STEEL});  // blade
    // Stops at z 15.5, just short of the blade that begins at 15.6, so the rusty band goes round
    // the forearm and leaves the blade bare.
    paint(r, {.skin = RUST, .x = {6, 9.6}, .z = {9, 15.5}});

    pair(r, "leg1", "leg-1", "chassis", {0, 30, 6});
    beam(r, {.from = {-2.4, 33, 7.6},
             .to = {7.4, 20.2, 7.6},
             .shape = {{0, 5.4, 6}, {0.35, 7.4, 9}, {1, 4.6, 5}},
             .skin = TRIM});
    pair(r, "leg1_shin", "leg-1_shin", "leg1", {9, 18, 7});
    drum(r, {.from = {9, 18, 3.6}, .to = {9, 18, 11}, .shape = {{0, 3.6}, {1, 3.6}}, .sides = 6});
    beam(r,
         {.from = {9, 18, 7.2}, .to = {-2, 5, 7.2}, .shape = {{0, 4, 4}, {1, 4, 4}}, .skin = IRON});
    beam(r, {.from = {10, 17.2, 7.2},
             .to = {1.2, 7.4, 7.2},
             .shape = {{0, 4.4, 2.4}, {0.25, 7.4, 6}, {1, 6, 4.6}}});
    pair(r, "leg1_foot", "leg-1_foot", "leg1_shin", {-2, 5, 7});
    box(r, {.x = {-7, 1},
            .y = {0.2, 7},
            .z = {3.4, 11},
            .top = {.x = {-5.6, 0}, .z = {4.2, 10.2}},
            .skin = IRON});
    box(r, {.x = {-2, 9},
            .y = {0.2, 5},
            .z = {2.6, 11.8},
            .front = {.y = {0.2, 2.6}, .z = {3.4, 11}},
            .skin = TRIM});  // toe cap

    // The clips place the feet and leave the shins unnamed, so the knee depends on this chain. The
    // arms have none: their poses turn arm and fore joint by joint.
    limb(r, "leg1", "leg1_shin", "leg1_foot");
    // The ends are about 15.9 apart, so a length of 20 leaves the rope slack. Both ends are on the
    // body, which keeps that distance the same in every pose.
    rope(r,
         {.part = "body", .at = {-14, 52.4, -12}, .length = 20, .to = "body", .end = {-8, 39, -6}});
}

// Armoured: a brow, square shoulders, belly, back and a jacket round the cannon.
static void warrior_plates(Rig& r) {
    r.hull = 0x4E6E94;
    // Numbered 0 to 5 like any set with one pair in it: plate2 is the mirror of plate1, and the
    // rest are single. The parent decides what a plate follows, here the head.
    part(r, "plate0", "head", {6, 58, 0});
    box(r, {.x = {-2.4, 15},
            .y = {57.4, 62},
            .z = {-6.6, 6.6},
            .top = {.x = {-1.4, 10.6}, .z = {-5.8, 5.8}},
            .front = {.y = {57, 59.6}, .z = {-6, 6}}});
    pair(r, "plate1", "plate2", "arm1", {1, 47, 15});
    box(r,
        {.x = {-7, 8.4}, .y = {39, 54}, .z = {13, 20}, .top = {.x = {-5.6, 7}, .z = {13, 17.4}}});
    part(r, "plate3", "chassis", {7, 29, 0});
    // Begins at x 6, inside the apron that ends at 7, and reaches lower, to 18.5 against 21.5, so
    // the apron is covered from the front.
    slab(r, {.face = {{-7.4, 35}, {7.4, 35}, {7.4, 26}, {3.4, 18.5}, {-3.4, 18.5}, {-7.4, 26}},
             .across = {6, 10},
             .bevel = 1.3});
    paint(r, {.skin = HAZARD, .y = {31.4, 36}});
    part(r, "plate4", "body", {-11, 43, 0});
    // Lies over the radiator: it starts 2 inside the radiator's back at -11 and is wider and
    // taller on each side.
    slab(r, {.face = {{-7.4, 50}, {7.4, 50}, {8.4, 40}, {5, 35}, {-5, 35}, {-8.4, 40}},
             .across = {-15, -9},
             .bevel = 1.4});
    // A child of the gun, so the jacket turns with it. Its rear edge at -8.6 keeps 2.2 clear of
    // the cell's sleeve, which starts at -10.8 and does not turn along.
    part(r, "plate5", "gun", {2, 61, -13});
    box(r, {.x = {-8.6, 11},
            .y = {54, 67},
            .z = {-20, -12},
            .top = {.x = {-8.6, 7.6}, .z = {-18.6, -12}}});
}

// Champion: a mast with a pennant plate behind the cell, a shroud on the barrel, a lamp on the
// cannon.
static void warrior_crest(Rig& r) {
    r.hull = 0x48668A;
    r.rust = 0.1;
    part(r, "mast", "body", {-18, 54, -14}, 0.05);
    beam(r, {.from = {-16, 50, -12},
             .to = {-21, 80, -14},
             .shape = {{0, 3.6}, {1, 2.4}},
             .skin = IRON});
    slab(r, {.face = {{-13, 80}, {-13, 70}, {-22, 70}, {-27, 75.4}, {-24, 79}},
             .across = {-21, -19.2}});
    paint(r, {.skin = RUST, .z = {-28, -21}});
    part(r, "shroud", "gun", {8, 60, -13});
    box(r, {.x = {7, 19},
            .y = {61.4, 66},
            .z = {-17.4, -8.6},
            .front = {.y = {62, 65}, .z = {-16.4, -9.6}},
            .skin = TRIM});
    box(r,
        {.x = {-5, 6}, .y = {65, 69.6}, .z = {-15.4, -10.6}, .top = {.x = {-2, 6}}, .skin = TRIM});
    // The box behind it ends at x 6, so the lamp is 0.08 ahead of it, like the others on this rig.
    lamp(r, {.at = {6.08, 67.6, -13}, .wide = 3.8, .high = 2.4, .glow = 0xFFB040, .frame = 0.5});
    // Returns to a part made in the frame. Without this the spike would be added to the shroud and
    // move with the cannon.
    on(r, "fore1");
    beam(r, {.from = {-4, 37, 15},
             .to = {-11, 42, 15.6},
             .shape = {{0, 3, 3}, {1, 0.6, 0.6}},
             .skin = STEEL});
}

static void warrior_clips(Rig& r) {
    // In these strings arm, fore and leg_foot without a side move both limbs, while gun is here
    // one real part, the cannon. Kneel draws one foot back and tips it, and sets the other forward
    // to carry the weight.
    pose(r, "kneel",
         "chassis x-2 y-11.6 nod-4; body nod2; head nod2; leg1_foot x-14 nod-64; leg-1_foot x7 z1; "
         "arm1 nod14 out12; fore1 nod10; arm-1 nod30 out4; fore-1 nod20");
    pose(r, "shot_told",
         "chassis y-2; body yaw3; head yaw-3; leg_foot z9; arm-1 nod64 out-6; fore-1 nod10; "
         "arm1 nod52 out34; fore1 nod64 yaw-46; gun x-3");
    pose(r, "blow_told",
         "chassis x-3 y-2 yaw6; body yaw14 nod8; head yaw-20 nod-4; arm1 nod150 out-34; fore1 "
         "nod-30 yaw75; arm-1 nod50 out-10; leg-1_foot x7; leg1_foot x-7");
    pose(r, "cut",
         "chassis x7 y-6 yaw-14; body yaw-40 nod-12; head yaw36 nod10; arm1 nod84 out-16; fore1 "
         "nod16; arm-1 nod-40 out20; leg1_foot x12; leg-1_foot x-10 y1 nod-20");
    pose(r, "fallen",
         "chassis x-14 y-22 nod84 ride1; body nod6 yaw-8; head nod-10; gun nod-8; arm nod-6 out50; "
         "fore nod-10; leg_foot x-4 y3");

    // The cannon turns the same way as the head but by a third of the angle or less, 6 or 7
    // degrees against 20 or 22, so it seems to follow the gaze. Doubled rows hold each look before
    // the next turn.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 14,
             .rows = {{0, "head yaw-20; gun yaw-6"},
                      {0.7, "head yaw-20; gun yaw-6"},
                      {0.95, "head yaw22; gun yaw7", SETTLE},
                      {1.65, "head yaw22; gun yaw7"}},
             .waves = {{"chassis y-0.7"},
                       {"body nod1.2", 1, 0.12},
                       {"arm nod2.5 out1.5", 1, 0.25},
                       {"fore nod3", 1, 0.35}}});
    // The single row is a constant lean and crouch that the waves swing about. The feet are half a
    // cycle apart, so the second step event is at 0.65, half of the length; both change together.
    clip(r, {.name = "walk",
             .seconds = 1.3,
             .loop = true,
             .keys = 18,
             .rows = {{0, "chassis y-1.5; body nod-2"}},
             .waves = {{"chassis y1.2", 2, 0.55},
                       {"chassis yaw4; body yaw-7; head yaw3", 1, 0.25},
                       {"chassis z1 roll1.4"},
                       {"arm1 nod-14; arm-1 nod14", 1, 0.22},
                       {"gun nod1.6", 2, 0.5}},
             .events = {{0, "step"}, {0.65, "step"}},
             .gait = {.ground = 49.9,
                      .planted = 0.6,
                      .lift = 9,
                      .toe = 14,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .rows = {{0, ""},
                      {0.22, "chassis y2; body nod6; head nod4; gun nod16; arm out22; fore nod16",
                       SETTLE},
                      {0.45, "chassis y1; body nod2; gun nod2; arm out14; fore nod10"}}});
    // The nod keeps falling all the way, from -16 through -80 and -325 to -360, which makes one
    // full forward turn. The last row must say -360 although it looks like rest: with 0 there, the
    // figure would spin all the way back in the final 0.16 seconds.
    clip(r,
         {.name = "roll",
          .seconds = 0.9,
          .keys = 30,
          .rows = {{0, ""},
                   {0.12,
                    "chassis y-10 nod-16 yaw-20; body nod-24; head nod-20; arm nod50; fore nod40",
                    BRAKE},
                   {0.24,
                    "chassis y-12 nod-80 yaw-40 ride1; body nod-40; head nod-40; arm nod50; fore "
                    "nod60; leg_foot x6 y11"},
                   {0.62,
                    "chassis nod-325 yaw-40 ride1; body nod-44; head nod-40; arm nod60 out-6; fore "
                    "nod60; leg_foot x6 y12",
                    EVEN},
                   {0.74, "chassis y-9 nod-360 yaw-14 ride1; body nod-14; head nod14; arm nod20"},
                   {0.9, "chassis nod-360 ride1", SETTLE}},
          .floor = TOUCH});
    clip(r, {.name = "crouch",
             .seconds = 0.35,
             .keys = 12,
             .rows = {{0, ""}, {0.2, "kneel; chassis y-0.4", STRIKE}, {0.35, "kneel"}}});
    // Starts already low, at y -8, and not at rest, so it needs a crouched figure before it. It
    // ends with the feet ahead and the arms out, ready for the landing.
    clip(r,
         {.name = "leap",
          .seconds = 0.9,
          .rows = {
              {0, "chassis y-8; body nod-6; arm nod-20"},
              {0.14, "chassis y5 ride1; leg_foot x-6 y-3 nod-30; arm nod20 out30", BRAKE},
              {0.5, "chassis y3 nod-4 ride1; leg_foot x4 y9 nod-10; arm nod30 out40; fore nod20"},
              {0.9, "chassis nod4 ride1; leg_foot x5 y1; arm nod20 out30"}}});
    // Takes over the lean, foot and arm values from the end of leap, apart from the feet, which
    // come down from y 1 to the ground. The deep dip at 0.1 takes up the fall before the figure
    // rises to rest.
    clip(r, {.name = "land",
             .seconds = 0.35,
             .rows = {{0, "chassis nod4; leg_foot x5; arm nod20 out30"},
                      {0.1,
                       "chassis x-1 y-13 nod-10; body nod-28; head nod34; leg_foot x3 z3; arm1 "
                       "nod40 out10; fore1 nod-30; arm-1 nod-10 out44",
                       STRIKE},
                      {0.35, "", SETTLE}}});
    // The last row is also the first of attack, so the shot starts without a jump; keep the two
    // the same.
    clip(r, {.name = "windup",
             .seconds = 0.45,
             .rows = {{0, ""}, {0.17, "shot_told", BRAKE}, {0.45, "shot_told; arm1 out5"}}});
    // The shot falls at 0.05, together with the hardest kick: chassis and gun go back and the body
    // swings. The gun then runs forward past its told place at 0.13 and 0.2. The last row drops
    // shot_told and leaves the arms partly raised.
    clip(r,
         {.name = "attack",
          .seconds = 0.32,
          .keys = 16,
          .rows = {{0, "shot_told; arm1 out5"},
                   {0.05, "shot_told; chassis x-3 nod5; body nod7 yaw-8; gun x-2 nod8; head nod-6",
                    BRAKE},
                   {0.13, "shot_told; chassis x-1; gun x2; body nod-2"},
                   {0.2, "shot_told; gun x3; body nod1"},
                   {0.32, "chassis y-1; arm1 out30; arm-1 nod50"}},
          .events = {{0.05, "fire"}}});
    // The blade lands at 0.55, where cut is reached, and the hit event has the same time. The slow
    // turn up to 0.43 holds the threat, so the strike itself takes just 0.12 seconds.
    clip(r, {.name = "melee",
             .seconds = 0.95,
             .keys = 24,
             .rows = {{0, ""},
                      {0.2, "blow_told", BRAKE},
                      {0.43, "blow_told; body yaw4"},
                      {0.55, "cut", STRIKE},
                      {0.64, "cut; chassis y1.5; arm1 nod6"},
                      {0.95, ""}},
             .events = {{0.55, "hit"}}});
    // The cell is drawn 6 back by 0.3, when mag_out comes, and stays out until 0.7. The row at
    // 0.85 no longer names weak_2, so the cell slides home by then and mag_in falls on that
    // moment. Moving either row means moving its event.
    clip(
        r,
        {.name = "reload",
         .seconds = 1.2,
         .rows = {{0, ""},
                  {0.3,
                   "chassis y-4; body nod-12 yaw10; head nod6; gun nod-14; weak_2 x-6; arm-1 nod70",
                   SETTLE},
                  {0.7,
                   "chassis y-4; body nod-12 yaw10; head nod6 yaw-16; gun nod-14; weak_2 x-6; "
                   "arm-1 nod74"},
                  {0.85, "chassis y-2; body nod-4; gun nod4", STRIKE},
                  {1.2, "", SETTLE}},
         .events = {{0.3, "mag_out"}, {0.85, "mag_in"}}});
    hurt(r);
    // Does not return to rest: the figure lies in fallen from 0.72, lifts a little at 0.8 and
    // settles into the same pose at the end.
    clip(r,
         {.name = "death",
          .seconds = 1,
          .keys = 18,
          .rows =
              {{0, ""},
               {0.16, "chassis x2 y-3; body nod-12; head nod-14; arm nod20 out30", BRAKE},
               {0.45,
                "chassis x-6 y-9 nod30; body nod16 yaw-16; gun nod20; head nod16; arm nod60 out50",
                STRIKE},
               {0.72, "fallen", STRIKE},
               {0.8, "fallen; chassis nod-5; head nod10", BRAKE},
               {1, "fallen"}},
          .floor = TOUCH});
}

// Frame before rank, since plates and crest hang their parts on head, arms, body and gun, which
// must exist by then. Clips go to the common rank alone, and the rig's own name stays warrior for
// all three.
static Rig warrior(Rank rank) {
    Rig r{.name = "warrior", .hull = 0x445E80, .clean = 0x72828E, .rust = 0.25};
    warrior_frame(r);
    if (rank == ARMOURED) warrior_plates(r);
    if (rank == CHAMPION) warrior_crest(r);
    if (rank == COMMON) warrior_clips(r);
    return r;
}

// The three names differ here and not inside the rigs, so this is the place that tells the ranks
// apart.
void make_warrior(Maker& make) {
    make("warrior", warrior(COMMON));
    make("warrior_armoured", warrior(ARMOURED));
    make("warrior_champion", warrior(CHAMPION));
}
