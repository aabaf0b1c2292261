/*
 * Builds one gun turret in three ranks from a shared frame. The frame sets up a fixed chassis and
 * a body above it that carries head, gun, side armor, cooler and hatch; the higher ranks then add
 * their own parts to that same tree and change the hull colour. Solids and paint go to the part
 * declared last, so their order matters. The clips are written for the common rank only and move
 * nothing but parts of the shared frame.
 */
#include "../kit.h"
// GUN TURRET, a pot in a six-sided socket: twin barrel between two cheeks, a periscope, a cooler
// behind a flap.
static void turret_frame(Rig& r) {
    part(r, "chassis", "-", {0, 3, 0});
    drum(r, {.from = {0, 0.1, 0},
             .to = {0, 16, 0},
             .shape = {{0, 23}, {0.34, 23.4}, {0.62, 20.6}, {1, 19.6}},
             .sides = 6,
             .skin = TRIM});                     // socket
    // The angles are radians, a third of a circle apart. At 2.0944 the cosine is -0.5 and the sine
    // 0.866, so that claw runs from (-7.5, 13) out to (-12, 20.8) in x and z while it sinks from
    // 11 to 3.
    for (float turn : {0.f, 2.0944f, -2.0944f})  // three claws hold it to the floor
        beam(r, {.from = {15 * cosine(turn), 11, 15 * sine(turn)},
                 .to = {24 * cosine(turn), 3, 24 * sine(turn)},
                 .shape = {{0, 8, 5}, {1, 6.4, 3.4}},
                 .skin = IRON});
    paint(r, {.skin = HAZARD, .y = {10.2, 15.8}});
    // It reaches up to 21, past the body's underside at 18.6, so the seam stays covered while the
    // body turns.
    drum(r, {.from = {0, 14, 0},
             .to = {0, 21, 0},
             .shape = {{0, 16.6}, {1, 14.6}},
             .sides = 10,
             .skin = RUBBER,
             .open = true});  // ring that hides the turn

    part(r, "body", "chassis", {0, 33, 0});
    slab(r, {.side = {{-13, 22},
                      {-15.4, 30},
                      {-15, 42},
                      {-8, 51},
                      {3, 53},
                      {12, 48},
                      {13, 36},
                      {21, 27},
                      {19, 22},
                      {12, 18.6},
                      {-9, 18.6}},
             .across = {-13, 13},
             .bevel = 4.4,
             .slope = 4.6});  // pot, its lip ahead
    // The flanks start at 11, inside the pot's side at 13, so the two bodies merge without a slit;
    // both makes the left one.
    slab(r,
         {.side = {{-14, 25}, {-15.4, 36}, {-9, 45}, {1, 46.4}, {4.4, 36}, {3.4, 24}, {-6, 21.4}},
          .across = {11, 17},
          .bevel = 2.6,
          .slope = 2.6,
          .both = true});  // its flanks
    // The jambs leave a bay 8 to either side for the cooler, which is 7.6 and so just fits between
    // them.
    box(r, {.x = {-22.6, -12},
            .y = {21, 43},
            .z = {8, 11.6},
            .top = {.x = {-19.6, -12}},
            .skin = IRON,
            .both = true});  // jambs of the cooler
    box(r, {.x = {9, 20},
            .y = {34.4, 47.6},
            .z = {-8, 8},
            .front = {.y = {36.4, 44.6}, .z = {-7, 7}},
            .bevel = 1,
            .skin = TRIM});  // mantlet
    box(r, {.x = {-10, 3},
            .y = {25, 38},
            .z = {16, 21.6},
            .top = {.x = {-8, 2}, .z = {16, 20.6}},
            .skin = TRIM});  // one magazine, on the right
    hose(r, {.along = {{2, 34, 19}, {9, 30, 17}, {14, 34, 9}},
             .radius = 1.5,
             .skin = BRASS});  // its belt

    part(r, "head", "body", {-6, 48, 7}, 0.05);
    drum(r, {.from = {-6, 40, 7},
             .to = {-6, 64, 7},
             .shape = {{0, 3.4}, {1, 3}},
             .sides = 6,
             .skin = STEEL});  // periscope, off the middle
    box(r, {.x = {-10, 2.6},
            .y = {57.4, 66},
            .z = {3, 11},
            .top = {.x = {-9, 2.6}, .z = {4, 10}},
            .bevel = 0.9});
    lamp(r, {.at = {2.9, 61.4, 7}, .wide = 5.6, .high = 5, .glow = 0xFF5A38, .frame = 0});

    // Whatever hangs from the gun shares its recoil: the muzzle here and the champion's third
    // barrel.
    part(r, "gun", "body", {8, 41, 0});
    // Close stations such as 0.46 and 0.47 make hard steps. The thick sleeve ends at 10 + 0.46 *
    // 40.8 = 28.8, just ahead of the clamp, and the thick muzzle begins at 0.81, which is x 43.
    drum(r, {.from = {10, 41, 4},
             .to = {50.8, 41, 4},
             .shape = {{0, 3.8}, {0.46, 3.6}, {0.47, 2.4}, {0.8, 2.4}, {0.81, 3.9}, {1, 3.9}},
             .sides = 6,
             .skin = STEEL,
             .both = true});
    box(r, {.x = {23, 28}, .y = {36.4, 45.6}, .z = {-5, 5}, .skin = TRIM});  // clamp
    // The lower bound is where the thick muzzle starts; if the barrel's length or stations change,
    // both paint ranges must follow.
    paint(r, {.skin = AMBER, .x = {43, 50.2}});
    paint(r, {.skin = SOOT, .x = {50.6, 52}});  // bores
    // A bare point with no solid, just past the barrel ends at 50.8 and midway between them, that
    // moves with the gun.
    part(r, "muzzle", "gun", {51, 41, 0});

    // The plates begin at 8.6, outside the mantlet's side at 8, so the gun has room to move
    // between them.
    pair(r, "armor_r", "armor_l", "body", {6, 40, 7});
    slab(
        r,
        {.side = {{-2, 30}, {-2, 49}, {2, 53}, {12, 53}, {19.4, 45}, {19.4, 32}, {14, 27}, {2, 27}},
         .across = {8.6, 14},
         .bevel = 1.5,
         .slope = 1.6});
    box(r, {.x = {3, 10}, .y = {35, 43}, .z = {3.4, 9.4}, .skin = IRON});  // its strut

    part(r, "weak", "body", {-12, 30, 0});
    box(r, {.x = {-22, -13}, .y = {22.6, 37.4}, .z = {-7.6, 7.6}, .skin = BRASS});
    for (float y : {26.2f, 30.f, 33.8f})
        lamp(
            r,
            {.at = {-22, y, 0}, .wide = 12, .high = 2.2, .glow = 0xFF8A20, .yaw = 180, .frame = 0});
    // The pivot lies near the top edge, so a nod swings the lower end, some 22 below, and uncovers
    // the cooler. At 9.6 to either side the flap laps over the jambs.
    part(r, "hatch", "body", {-20, 44, 0});
    slab(r, {.side = {{-17, 44},
                      {-19, 46.6},
                      {-22, 45.4},
                      {-26, 34},
                      {-26.2, 21.6},
                      {-23.6, 20.6},
                      {-23.2, 33}},
             .across = {-9.6, 9.6},
             .bevel = 1.1});
    paint(r, {.skin = HAZARD, .y = {20, 25.6}});

    // The ends are about 18 apart, so a length of 21 leaves only a slight sag. Both ends sit on
    // the body and the span does not change as it turns.
    rope(r,
         {.part = "body", .at = {-9, 27, 19}, .length = 21, .to = "body", .end = {-18, 41, 11.6}});
}

// Armoured: a collar of slabs round the socket, a heavy cap over the pot.
static void turret_plates(Rig& r) {
    // Overrides the colour given in turret, so this must run after the rig is made; the rust stays
    // at 0.3.
    r.hull = 0x6E6052;
    part(r, "plate0", "chassis", {14, 7, 0});
    slab(r, {.face = {{-14.6, 1}, {-11.6, 12}, {11.6, 12}, {14.6, 1}},
             .across = {20.4, 26},
             .bevel = 1.5});
    // The collar hangs from the chassis and stays put, while the plates from plate3 on hang from
    // the body and turn with it.
    pair(r, "plate1", "plate2", "chassis", {-1, 7, 12});
    slab(r, {.side = {{-14.6, 1}, {-11.6, 12}, {9.6, 12}, {12.6, 1}},
             .across = {19.4, 25},
             .bevel = 1.5});
    part(r, "plate3", "body", {4, 46, 0});
    slab(r, {.side = {{-2, 54}, {10, 52.6}, {17.4, 46.6}, {15, 44}, {8, 47}, {-2, 50}},
             .across = {-11, 11},
             .bevel = 1.4});  // brow
    // The outer face at 22.4 is set by the magazine on the right, which sticks out to 21.6 and
    // must stay beneath the plate.
    pair(r, "plate4", "plate5", "body", {-3, 36, 13});
    slab(r, {.side = {{-14, 23}, {-15, 40}, {-10, 50}, {8, 51}, {12.6, 45}, {11, 27}, {7, 23}},
             .across = {15.6, 22.4},
             .bevel = 2.2});
    paint(r, {.skin = HAZARD, .y = {23, 27.4}});
    part(r, "plate6", "body", {-12, 46, 0});
    slab(r, {.side = {{-8, 50}, {-9, 54}, {-14, 53.6}, {-23, 48.4}, {-22.4, 45.6}, {-14, 48}},
             .across = {-10.4, 10.4},
             .bevel = 1.1});
}

// Champion: a third barrel, a comb of cooling fins, a second eye.
static void turret_crest(Rig& r) {
    r.hull = 0x685A4C;
    r.rust = 0.1;
    part(r, "third", "gun", {10, 49, 0});
    drum(r, {.from = {6, 48, 0},
             .to = {44, 48, 0},
             .shape = {{0, 3}, {0.8, 2.2}, {0.81, 3.2}, {1, 3.2}},
             .sides = 6,
             .skin = STEEL});
    paint(r, {.skin = SOOT, .x = {43.8, 45}});
    part(r, "comb", "body", {-11, 46, -4});
    // The fins step down towards the middle: z -12.4, -7.4, -2.4 with tops at 80, 73, 66. The last
    // one ends at z -1.3, clear of the head, which starts at 3.
    for (int i = 0; i < 3; ++i) {
        float z = -12.4f + 5 * i, up = 80.f - 7 * i;
        slab(r, {.side = {{-6, 45}, {-9, 60}, {-18, up}, {-21, up - 1}, {-16.6, 56}, {-16, 41}},
                 .across = {z - 1.1f, z + 1.1f},
                 .skin = TRIM});
    }
    // Starting at 66, the amber tips only the two taller fins, 14 and 7 deep; the third just
    // reaches that height.
    paint(r, {.skin = AMBER, .y = {66, 82}});
    // Hung from the head, so the second eye looks wherever the first one does.
    part(r, "second", "head", {-6, 54, 7});
    box(r, {.x = {-8, 0}, .y = {50.6, 56.4}, .z = {3.6, 10.4}, .skin = TRIM});
    lamp(r, {.at = {0.3, 53.4, 7}, .wide = 5, .high = 3, .glow = 0xFFB040, .frame = 0});
}

static void turret_clips(Rig& r) {
    // Named poses are shorthand for the rows below: a row can open with a pose and then add its
    // own changes. A plain armor stands for armor_r and armor_l.
    pose(r, "told", "body y-5; gun y4.8 x3.2; head y-11; armor x3 y2 z8 yaw30; hatch nod-4");
    pose(r, "open", "body nod-4; gun nod-9; hatch nod-75; head y1 nod8");
    pose(r, "tipped",
         "body x9 y-9 nod-40 roll24; gun nod-20; head nod-20 roll10; armor yaw16 z2; hatch nod-30");

    // The head holds, snaps to a new bearing and holds again. It is back at -28 by 1.8, the
    // bearing of the first row, so the loop closes without a jump.
    clip(r,
         {.name = "idle",
          .seconds = 2,
          .loop = true,
          .rows = {{0, "head yaw-28"},
                   {0.5, "head yaw-28"},
                   {0.62, "head yaw-4", SETTLE},
                   {0.95, "head yaw-4"},
                   {1.07, "head yaw30", SETTLE},
                   {1.6, "head yaw30"},
                   {1.8, "head yaw-28", SETTLE}},
          .waves = {
              {"body yaw6"}, {"gun nod1.4", 1, 0.2}, {"hatch nod-3", 2, 0.4}, {"body y0.3", 4}}});
    // The last row is not the rest pose: body and head stay slightly raised when the clip ends.
    clip(r, {.name = "alert",
             .seconds = 0.6,
             .keys = 12,
             .rows = {{0, "gun nod-5"},
                      {0.2, "body y-1; gun nod-8; head yaw14 y-2", BRAKE},
                      {0.4, "body y3; head y2", SETTLE},
                      {0.6, "body y2.4; head y1"}},
             .events = {{0.4, "lock"}}});
    // The turret is drawn in by 0.5 and then holds for a full second as a warning before the shot.
    clip(r, {.name = "windup",
             .seconds = 1.5,
             .rows = {{0, ""},
                      {0.22, "body y1.4; gun x-2; armor z2; head y1", BRAKE},
                      {0.5, "told", SETTLE},
                      {1.5, "told; armor yaw4; head y-0.8"}}});
    // The first row repeats the last row of windup word for word, so the shot follows without a
    // jolt; edit the two together. The fire event falls on the first recoil at 0.045, and a
    // second, weaker kick follows at 0.24.
    clip(r, {.name = "attack",
             .seconds = 0.9,
             .keys = 27,
             .rows = {{0, "told; armor yaw4; head y-0.8"},
                      {0.045, "told; gun x-9; body x-2 nod4; head nod6", BRAKE},
                      {0.16, "told; gun x-6; body x-1 nod1"},
                      {0.24, "told; gun x-8; body nod2", BRAKE},
                      {0.34, "told; gun x-4; armor yaw-10"},
                      {0.42, "body y-3; gun x-3 y2; head y-5; armor yaw12 z3"},
                      {0.9, "", SETTLE}},
             .events = {{0.045, "fire"}}});
    // The events are tied to rows: mag_out when the flap stands open at 0.3, mag_in when the gun
    // is rammed forward at 1.2.
    clip(r, {.name = "reload",
             .seconds = 1.6,
             .rows = {{0, ""},
                      {0.3, "open", SETTLE},
                      {0.7, "open; gun x-5; weak y0.4"},
                      {1.0, "open; gun x-5 nod-1"},
                      {1.2, "open; gun x1", STRIKE},
                      {1.34, "open; hatch nod5"},
                      {1.6, "", SETTLE}},
             .events = {{0.3, "mag_out"}, {1.2, "mag_in"}}});
    hurt(r, 0.55);
    // The last row at 1.45 is tipped again after a small bounce, and the wreck keeps that pose up
    // to 1.8.
    clip(r, {.name = "death",
             .seconds = 1.8,
             .rows = {{0, ""},
                      {0.25, "body y5 nod9 roll-6; gun nod14; head y3 nod14", BRAKE},
                      {0.6, "body y2 nod-8 roll8; gun nod-18; hatch nod-60", STRIKE},
                      {1.1, "tipped", STRIKE},
                      {1.24, "tipped; body y2 nod5; hatch nod-20", BRAKE},
                      {1.45, "tipped", STRIKE}}});
}

static Rig turret(Rank rank) {
    // These are the common rank's values; plates and crest overwrite some of them.
    Rig r{.name = "turret", .hull = 0x706254, .rust = 0.3};
    // The frame must come first, since the plates, the crest and the clips all refer to its parts
    // by name.
    turret_frame(r);
    if (rank == ARMOURED) turret_plates(r);
    if (rank == CHAMPION) turret_crest(r);
    if (rank == COMMON) turret_clips(r);
    return r;
}

void make_turret(Maker& make) {
    make("turret", turret(COMMON));
    make("turret_armoured", turret(ARMOURED));
    make("turret_champion", turret(CHAMPION));
}
