/*
 * Builds a hovering enemy in three ranks and hands them to the maker. The frame makes the parts
 * and shapes that all ranks share; the armoured rank then adds plates to them, the champion blades
 * and a ring. Only the common rank gets clips, and the others keep the rig name "wraith", by which
 * their texts point to those clips. So a part that a clip moves must be made in the frame and not
 * in an extra, and the extras hang from parts that the clips already move.
 */
#include "../kit.h"

// WRAITH, a cage that hovers: a hood before broad shoulders, steel sheets that hang like a torn
// coat, a fin where legs would be.
static void wraith_frame(Rig& r) {
    part(r, "chassis", "-", {0, 28, 0});
    ring(r, {.at = {0, 28, 0},
             .axis = {0, 1, 0},
             .radius = 5.4,
             .wide = 2.6,
             .deep = 3.6,
             .sides = 8,
             .skin = IRON});  // lift ring
    // Its ends at z 5 and -5 lie inside the band of the ring, which reaches from 4.1 to 6.7 out
    // from the middle, so the bar carries it without a gap.
    beam(r, {.from = {0, 28, -5}, .to = {0, 28, 5}, .shape = {{0, 2}, {1, 2}}, .skin = IRON});

    part(r, "body", "chassis", {0, 32, 0});
    beam(r, {.from = {-2, 27, 0},
             .to = {-4, 50, 0},
             .shape = {{0, 3, 3}, {1, 5, 4}},
             .skin = IRON});  // spine
    // Each of these two calls also draws its mirror picture, which gives the cage four bars.
    beam(r, {.from = {3, 28, 5},
             .to = {5, 47, 7.4},
             .shape = {{0, 1.4, 1.8}, {1, 1.4, 1.8}},
             .skin = IRON,
             .both = true});  // bars of the cage
    beam(r, {.from = {-3, 28, 5.4},
             .to = {-3, 47, 7.6},
             .shape = {{0, 1.4, 1.8}, {1, 1.4, 1.8}},
             .skin = IRON,
             .both = true});
    slab(r, {.side = {{-8, 52}, {-4, 56.5}, {3, 56}, {6, 51}, {4.4, 45}, {-4, 44}},
             .across = {-8.4, 8.4},
             .bevel = 2,
             .slope = 2.4,
             .skin = TRIM});  // yoke

    // A part of its own, so that the reload clip can roll it while the cage stays still.
    part(r, "weak", "body", {2, 38, 0});
    drum(r, {.from = {1.6, 39, 0},
             .to = {6.2, 39, 0},
             .shape = {{0, 4}, {0.4, 5.2}, {1, 5.2}},
             .skin = BRASS});
    // The three drums reach further ahead in turn, to x 6.2, 6.7 and 7.2, and get narrower in
    // turn, so each leaves a ring of the one behind it in sight.
    drum(r, {.from = {5.6, 39, 0},
             .to = {6.7, 39, 0},
             .shape = {{0, 4.4}, {1, 4.2}},
             .glow = 0xFF991F});
    drum(r,
         {.from = {6, 39, 0}, .to = {7.2, 39, 0}, .shape = {{0, 3.2}, {1, 2.6}}, .glow = 0xB050FF});
    pair(r, "armor_r", "armor_l", "body", {4, 50, 6}, 0.02);  // the veil
    // The sheet begins at x 7.3, just ahead of the core, whose front is at 7.2, and hangs before
    // it until a clip swings the armor out. Starting at z 0.3 leaves a slit of 0.6 between the
    // halves.
    slab(r,
         {.face = {{0.3, 54}, {5.5, 57}, {13.2, 54.6}, {12.8, 48.5}, {8, 39}, {5, 33.4}, {0.3, 35}},
          .across = {7.3, 9.8},
          .bevel = 1.4,
          .slope = 1.2,
          .skin = TRIM});

    part(r, "head", "body", {2, 54, 0}, 0.06);
    beam(r, {.from = {-0.4, 58.6, 0},
             .to = {8.4, 59.6, 0},
             .shape = {{0, 7, 9}, {0.35, 11.4, 15}, {1, 12.4, 17}},
             .cut = 0.5});  // cowl
    // Ends at x 8.9, half a unit ahead of the cowl, and is smaller across, so the hood looks like
    // a black hollow with a rim.
    beam(r, {.from = {4, 58.4, 0},
             .to = {8.9, 58.6, 0},
             .shape = {{0, 8.4, 14.4}, {1, 8.4, 14.4}},
             .cut = 0.5,
             .skin = SOOT});  // the dark in it
    // The outline starts and ends on the middle line at z 0, so the half and its mirror picture
    // join into one arch.
    slab(r, {.face = {{0, 68.6},
                      {3.6, 66.6},
                      {6.5, 61.4},
                      {6, 54.4},
                      {3.6, 50.6},
                      {3.7, 55},
                      {4, 60.4},
                      {2.2, 63.8},
                      {0, 65}},
             .across = {6.8, 11},
             .both = true});  // its hem
    // Set just ahead of the dark, which ends at x 8.9. The lamp moves further forward by itself if
    // a body of the head still covers it.
    lamp(r, {.at = {9, 58.6, 0}, .wide = 5.4, .high = 2, .glow = 0xC890FF, .frame = 0});

    pair(r, "linkr", "linkl", "body", {0, 52, 7});
    drum(r, {.from = {0, 52, 6}, .to = {0, 52, 13}, .shape = {{0, 2.8}, {1, 2.4}}, .sides = 6});
    // Clips say "mantle" for both sheets, and mantler or mantlel where the sides differ; the link,
    // train and armor pairs work the same way.
    pair(r, "mantler", "mantlel", "body", {-1, 52, 12}, 0.12);  // shoulder sheets
    beam(r, {.from = {0, 60, 12.6},
             .to = {-1.6, 28, 21},
             .shape = {{0, 5, 9}, {0.13, 9.4, 17}, {0.46, 4.4, 13.6}, {1, 0.7, 1.4}},
             .cut = 0.3});
    beam(r, {.from = {5, 50, 14},
             .to = {8, 35, 17},
             .shape = {{0, 1.6, 4}, {0.4, 2, 6}, {1, 0.5, 0.8}},
             .skin = TRIM});
    pair(r, "trainr", "trainl", "body", {-6, 36, 6}, 0.16);  // hem
    beam(r, {.from = {-4.6, 42, 6},
             .to = {-13, 12, 11},
             .shape = {{0, 5, 1.6}, {0.3, 8.4, 2.2}, {0.7, 5.6, 1.6}, {1, 0.8, 0.6}},
             .skin = TRIM});
    part(r, "back", "body", {-8, 50, 0}, 0.14);
    beam(r, {.from = {-6.6, 57, 0},
             .to = {-18, 20, 0},
             .shape = {{0, 8, 2}, {0.2, 14, 3}, {0.68, 10, 2.2}, {1, 1.4, 0.7}},
             .cut = 0.3});
    part(r, "keel", "body", {0, 30, 0}, 0.1);
    slab(r, {.side = {{-3, 29}, {3, 29}, {4.2, 23}, {1, 10}, {-1.4, 20}},
             .across = {-1, 1},
             .skin = TRIM});
    // Ahead of the veil, whose front is at x 9.8.
    part(r, "muzzle", "body", {12, 40, 0});

    // The ropes are written out for each side, with z turned round, each under the train of its
    // own side.
    rope(r, {.part = "trainr", .at = {-10, 25, 8}, .length = 9, .links = 4});
    rope(r, {.part = "trainl", .at = {-10, 25, -8}, .length = 9, .links = 4});
}

// Armoured: square slabs over hood, shoulders, back and lift ring.
static void wraith_plates(Rig& r) {
    r.hull = 0x5A6884;
    // Each plate hangs from the part that it covers. The clips below name no plate, so this parent
    // is what makes it move.
    part(r, "plate0", "head", {5, 64, 0});
    beam(r, {.from = {-2.4, 63, 0},
             .to = {7.2, 64, 0},
             .shape = {{0, 9, 9}, {0.35, 14, 12.6}, {1, 15, 13.4}},
             .cut = 0.5});
    pair(r, "plate1", "plate2", "mantler", {0, 48, 15});
    // Corners that lie both on top and outside are narrowed twice: x 10.4 becomes 9 by the top,
    // then 9 / 10.4 * 7.4, about 6.4, by the outer side.
    box(r, {.x = {-10.4, 10.4},
            .y = {37, 62},
            .z = {11, 20.6},
            .top = {.x = {-9, 9}, .z = {9.6, 18}},
            .out = {.x = {-7.4, 7.4}, .y = {41, 59}}});
    part(r, "plate3", "back", {-10, 44, 0});
    box(r, {.x = {-15, -9.4},
            .y = {34, 54},
            .z = {-5.6, 5.6},
            .front = {.y = {30, 58}, .z = {-8.4, 8.4}}});
    part(r, "plate4", "keel", {2, 25, 0});
    slab(r, {.side = {{-6.4, 30}, {9, 30}, {8.6, 22}, {3.6, 12}, {-3, 18}},
             .across = {-3, 3},
             .bevel = 1.2});
    // Limited by height alone: the slab ends at y 30, so this is a band of 2.6 at its upper edge.
    paint(r, {.skin = HAZARD, .y = {27.4, 32}});
}

// Champion: blades that rise from the shoulders, a burning ring round the keel.
static void wraith_crest(Rig& r) {
    r.hull = 0x56627E;
    r.rust = 0.1;
    // Goes back to a part that the frame made, so the blade moves with the shoulder sheet and
    // needs no clip of its own.
    on(r, "mantler");
    beam(r, {.from = {1, 54, 14},
             .to = {-8, 76, 17.6},
             .shape = {{0, 4, 8}, {0.5, 3.8, 5.6}, {1, 1.6, 1.4}},
             .skin = STEEL});
    // The shoulder sheet ends near y 60 and the blade rises to about 76, so only the tip of the
    // blade lies in this range.
    paint(r, {.skin = AMBER, .y = {68, 80}});
    on(r, "keel");
    ring(r, {.at = {1.4, 15, 0},
             .axis = {0.1, 1, 0},
             .radius = 4.6,
             .wide = 1,
             .deep = 1.2,
             .sides = 8,
             .glow = 0xFFB040});
    // Runs through the keel and ends at the middle of the band, 4.6 out, to hold the ring.
    beam(r, {.from = {1.4, 15, -4.6},
             .to = {1.4, 15, 4.6},
             .shape = {{0, 0.9}, {1, 0.9}},
             .skin = IRON});
}

static void wraith_clips(Rig& r) {
    // Named poses come before the clips, whose rows use them by name and may add moves after them.
    pose(r, "bare",
         "chassis y2 nod3; armor out50 z5 y1; mantle y5 out34; link out14; head nod-8; train "
         "out22; back nod-12; keel nod-8");
    pose(r, "curl",
         "chassis x-2 y1 nod-10; body nod-10; armor out50 z3; mantle y2 out12 nod16; head nod14; "
         "train nod34; back nod10; keel nod22");
    // The two sides get different values here, so that the wreck lies askew.
    pose(r, "heap",
         "chassis x-6 nod-70 roll8 ride1; body nod-8; head nod24 yaw14; armor_r out40 y-1; armor_l "
         "out24; mantler out66 nod-10; mantlel out44 nod14; "
         "trainr nod-6 out30; trainl nod-12 out16; back nod-4; keel nod-20");

    // The last row looks the same way as the first, so the loop closes without a jerk of the head.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-12"},
                      {0.7, "head yaw-12"},
                      {0.95, "head yaw16 nod-4", SETTLE},
                      {1.6, "head yaw16 nod-4"},
                      {1.8, "head yaw-12", SETTLE}},
             .waves = {{"chassis y3"},
                       {"mantle out5 nod2", 1, -0.2},
                       {"train nod9 out4", 1, -0.15},
                       {"back nod6", 1, -0.2},
                       {"keel nod6", 1, -0.3},
                       {"armor nod2", 1, -0.2}}});
    // One row holds the lean and the waves do all the moving. The head's nod15 takes back the
    // chassis' nod-15, so with the body's -4 the face stays nearly level.
    clip(r, {.name = "walk",
             .seconds = 1.3,
             .loop = true,
             .rows = {{0,
                       "chassis nod-15; body nod-4; head nod15; mantle nod-14 out6; train nod-26; "
                       "back nod-22; keel nod-20; armor nod-3"}},
             .waves = {{"chassis y1.6; head nod-2"},
                       {"chassis roll3", 1, 0.3},
                       {"mantle nod5 out4", 1, -0.2},
                       {"train nod8", 2, 0.1},
                       {"back nod5", 2, 0.2},
                       {"keel nod7", 1, 0.5}}});
    clip(r,
         {.name = "alert",
          .seconds = 0.45,
          .rows = {
              {0, ""},
              {0.2, "chassis y5 nod8; mantle out40 y3; train out24 nod-10; back nod-22; head nod12",
               SETTLE},
              {0.45, "chassis y3 nod4; mantle out26 y2; train out14; back nod-12; head nod6"}}});
    clip(r, {.name = "dash",
             .seconds = 0.2,
             .keys = 6,
             .rows = {{0, "chassis nod-8"},
                      {0.07,
                       "chassis nod-40; body nod-6; head nod34; mantle nod-34 out-4; train nod-40; "
                       "back nod-26; keel nod-36",
                       BRAKE},
                      {0.2,
                       "chassis nod-34; head nod30; mantle nod-28; train nod-36; back nod-22; keel "
                       "nod-30"}}});
    // Ends on the very row with which the attack begins, so the two join without a jump.
    clip(r, {.name = "windup",
             .seconds = 0.4,
             .keys = 8,
             .rows = {{0, ""}, {0.15, "bare", BRAKE}, {0.4, "bare; mantle y1 out4; armor out3"}}});
    // The event falls on the row where the body snaps from bare to curl. Both poses keep the armor
    // out50, so the veil is still open at the shot and closes towards the end.
    clip(r, {.name = "attack",
             .seconds = 0.4,
             .keys = 14,
             .rows = {{0, "bare; mantle y1 out4; armor out3"},
                      {0.06, "curl", STRIKE},
                      {0.14, "curl; chassis x-3 nod6; body nod5", BRAKE},
                      {0.3, "curl; chassis nod4"},
                      {0.4, "chassis nod-3; armor out8"}},
             .events = {{0.06, "fire"}}});
    // The core turns on through 100, 200 and 300 to 360, a full turn, so it ends as it began.
    clip(r,
         {.name = "reload",
          .seconds = 1.25,
          .rows = {{0, ""},
                   {0.35, "chassis y-6; body nod-8; head nod-16; mantle out-3 nod4; weak roll100",
                    SETTLE},
                   {0.6, "chassis y-6; body nod-8; head nod-16; mantle out-3 nod4; weak roll200"},
                   {0.9, "chassis y-5; body nod-6; head nod-10; mantle out-3; weak roll300"},
                   {1.25, "weak roll360"}}});
    hurt(r);
    // Hits the heap at 0.68, bounces a little at 0.78 and comes to lie in the same heap at 1.
    clip(r,
         {.name = "death",
          .seconds = 1,
          .keys = 22,
          .rows = {{0, ""},
                   {0.14, "chassis y4 nod10 roll-6; head nod16; mantle out30; armor out20", BRAKE},
                   {0.4,
                    "chassis y-10 nod-6 roll5; head nod-24; mantle out50; train out40 nod-20; back "
                    "nod-30; armor out34",
                    STRIKE},
                   {0.68, "heap", STRIKE},
                   {0.78, "heap; chassis nod6; mantle out10 nod6; head nod-8", BRAKE},
                   {1, "heap"}},
          .floor = TOUCH});
}

static Rig wraith(Rank rank) {
    Rig r{.name = "wraith", .hull = 0x5C6A86, .rust = 0.2};
    wraith_frame(r);
    // The extras need the frame's parts, so they come after it.
    if (rank == ARMOURED) wraith_plates(r);
    if (rank == CHAMPION) wraith_crest(r);
    if (rank == COMMON) wraith_clips(r);
    return r;
}

void make_wraith(Maker& make) {
    // The second and third names differ from the rig's own, "wraith", which makes rig_text write
    // "clips wraith" for them.
    make("wraith", wraith(COMMON));
    make("wraith_armoured", wraith(ARMOURED));
    make("wraith_champion", wraith(CHAMPION));
}
