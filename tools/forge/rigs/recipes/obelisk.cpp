/*
 * Builds the obelisk from one shared frame, to which the armoured rank adds plates and the
 * champion a crest, each with a darker hull. Only the common rank gets clips; the others keep all
 * the part names those clips use. The frame as modelled is the open, deployed stance, and an empty
 * row means exactly that. The closed stance is the pose shut, and the clips lead from one to the
 * other and back.
 */
#include "../kit.h"
// OBELISK, a watch pillar: blocks on a dark core, a needle, two blades before a blue eye.
static void obelisk_frame(Rig& r) {
    part(r, "chassis", "-", {0, 3, 0});
    slab(r, {.plan = {{-22, -12},
                      {-22, 12},
                      {-12, 22},
                      {12, 22},
                      {22, 12},
                      {22, -12},
                      {12, -22},
                      {-12, -22}},
             .across = {0.1, 6.4},
             .bevel = 4,
             .slope = 3});  // foot plate
    drum(r, {.from = {0, 4, 0},
             .to = {0, 13, 0},
             .shape = {{0, 15}, {1, 11}},
             .sides = 6,
             .skin = IRON});

    part(r, "body", "chassis", {0, 40, 0});
    // The lower block ends at y 37 and hangs on the chassis, the middle one starts at 40.6 and
    // turns with the body. The core reaches into both, so the gap shows iron at any angle.
    drum(r, {.from = {0, 33, 0},
             .to = {0, 46, 0},
             .shape = {{0, 8}, {1, 8}},
             .skin = IRON});  // core that hides the turn
    box(r, {.x = {-11.6, 11.6},
            .y = {40.6, 80},
            .z = {-11.4, 11.4},
            .top = {.x = {-9, 9}, .z = {-8.8, 8.8}},
            .bevel = 2.2});
    box(r,
        {.x = {-15, -9}, .y = {49, 70}, .z = {-5.4, 5.4}, .top = {.x = {-13, -9}}, .skin = GRILLE});
    box(r, {.x = {7, 12.4},
            .y = {44, 77},
            .z = {-6, 6},
            .top = {.x = {7, 10.4}},
            .skin = IRON});  // slot of the eye

    // The eye slides along x with this part. In shut it moves back by 13, which takes its front
    // from x 24 to 11, about flush with the slot at that height.
    part(r, "head", "body", {6, 67, 0}, 0.03);
    box(r, {.x = {2, 13.6}, .y = {60, 74}, .z = {-5, 5}, .skin = TRIM});  // slide of the eye
    part(r, "weak", "head", {10, 67, 0});
    drum(r, {.from = {12.6, 67, 0},
             .to = {23.4, 67, 0},
             .shape = {{0, 4.6}, {0.45, 7.6}, {0.86, 7.6}, {1, 6.4}},
             .sides = 8,
             .skin = BRASS});
    ring(r, {.at = {22.8, 67, 0},
             .axis = {1, 0, 0},
             .radius = 6.6,
             .wide = 1.4,
             .deep = 1.4,
             .sides = 8,
             .glow = 0xFF9A28});  // amber rim
    drum(r, {.from = {22, 67, 0},
             .to = {24, 67, 0},
             .shape = {{0, 5.4}, {0.6, 5.4}, {1, 3.6}},
             .sides = 8,
             .glow = 0x40E8FF});
    // A marker without a shape. It hangs on the body, so the recoil of the head leaves it in place
    // while a nod of the body moves it.
    part(r, "muzzle", "body", {32, 60, 0});

    part(r, "segment0", "chassis", {0, 34, 0});
    box(r, {.x = {-14.4, 14.4},
            .y = {9, 37},
            .z = {-14.4, 14.4},
            .top = {.x = {-12, 12}, .z = {-12, 12}},
            .bevel = 2.2});
    box(r, {.x = {-10, -2},
            .y = {8, 31},
            .z = {10, 16.8},
            .top = {.x = {-9, -3}, .z = {10, 15}},
            .skin = IRON});  // one conduit
    // Must fit inside the middle block, because shut sinks it by 20: the cap then spans y 62.6 to
    // 77, below the block's top at 80, and its half width of 8 passes the opening's 8.8. The
    // needle's tip still stands out at 93.
    part(r, "segment2", "body", {0, 80, 0}, 0.04);
    box(r, {.x = {-5, 5}, .y = {62, 86}, .z = {-5, 5}, .skin = IRON});
    box(r, {.x = {-8, 8},
            .y = {82.6, 97},
            .z = {-8, 8},
            .top = {.x = {-6, 5}, .z = {-5.6, 5.6}},
            .bevel = 1.5});
    beam(r, {.from = {-0.4, 95, 0},
             .to = {-2, 113, 0},
             .shape = {{0, 7}, {0.35, 5}, {1, 0.7}},
             .skin = STEEL});  // needle

    // Poses write carriage and armor for both sides at once, and armor_r or armor_l for a single
    // blade. The names of a pair must keep that common beginning.
    pair(r, "carriager", "carriagel", "body", {0, 58, 13});
    box(r, {.x = {-8, 4}, .y = {54.6, 61.4}, .z = {0.6, 17.4}, .skin = IRON});  // side rail
    pair(r, "armor_r", "armor_l", "carriager", {6, 60, 15});
    box(r, {.x = {10, 16},
            .y = {33, 58.6},
            .z = {15, 18.6},
            .top = {.x = {4, 28}},
            .front = {.z = {10.6, 13}},
            .bevel = 1.1});  // blade, bent inwards like a bow
    // Upper half of the blade. It starts with the same x and z ranges the lower half ends with and
    // overlaps it by 1 unit, so the bend shows no seam.
    box(r, {.x = {4, 28},
            .y = {57.6, 87},
            .z = {15, 18.6},
            .top = {.x = {9, 14}},
            .front = {.z = {10.6, 13}},
            .bevel = 1.1});
    paint(r, {.skin = STEEL, .x = {20, 30}});

    // The ends are about 30 apart, so a length of 36 lets the cable sag.
    rope(r,
         {.part = "body", .at = {-11.4, 46, 7}, .length = 36, .to = "body", .end = {-9.4, 76, 6}});
}

// Armoured: the lower block in four fields, the middle block and the point under slabs.
static void obelisk_plates(Rig& r) {
    r.hull = 0x21272C;
    // Each plate hangs on the block it covers and moves with it. The front of the middle block
    // stays bare, since the eye and the blades work there.
    part(r, "plate0", "segment0", {9, 24, 0});
    slab(r, {.face = {{-12, 9}, {-12, 32}, {-8, 38}, {8, 38}, {12, 32}, {12, 9}},
             .across = {13, 17.4},
             .bevel = 1.5});
    paint(r, {.skin = HAZARD, .y = {33, 39}});
    part(r, "plate1", "segment0", {-9, 24, 0});
    slab(r, {.face = {{-12, 9}, {-12, 32}, {-8, 38}, {8, 38}, {12, 32}, {12, 9}},
             .across = {-17.4, -13},
             .bevel = 1.5});
    pair(r, "plate2", "plate3", "segment0", {0, 24, 9});
    slab(r, {.side = {{-12, 9}, {-12, 32}, {-8, 38}, {8, 38}, {12, 32}, {12, 9}},
             .across = {13, 17.4},
             .bevel = 1.5});
    part(r, "plate4", "body", {-9, 60, 0});
    box(r, {.x = {-20, -15.8},
            .y = {45, 79},
            .z = {-10.6, 10.6},
            .top = {.x = {-15.6, -11.4}, .z = {-8, 8}},
            .bevel = 1.5});
    pair(r, "plate5", "plate6", "body", {0, 68, 8});
    slab(r, {.side = {{-9, 63.6}, {-9, 78}, {-5, 84}, {6, 84}, {8, 78}, {8, 63.6}},
             .across = {10.6, 13.8},
             .bevel = 1.2});
    part(r, "plate7", "segment2", {2, 88, 0});
    box(r, {.x = {9, 12.4},
            .y = {82.6, 99},
            .z = {-7.6, 7.6},
            .top = {.x = {5.6, 8.6}, .z = {-4.4, 4.4}},
            .bevel = 1.2});
}

// Champion: two more needles, a burning slot under them.
static void obelisk_crest(Rig& r) {
    r.hull = 0x1E2226;
    on(r, "segment2");
    beam(r, {.from = {-3, 84, 5},
             .to = {-9, 123, 9},
             .shape = {{0, 4.4, 6}, {0.4, 3.8, 4.8}, {1, 1.2, 1.4}},
             .skin = TRIM,
             .both = true});
    // The z range starts at 4 to spare the central needle, whose tip at y 113 and z 0 would
    // otherwise fall into the amber.
    paint(r, {.skin = AMBER, .y = {112, 125}, .z = {4, 12}});
    lamp(r, {.at = {5.6, 88.4, 0}, .wide = 2, .high = 8, .glow = 0xFFB040, .frame = 0.8});
    part(r, "barbs_r", "armor_r", {14, 78, 15});
    beam(r, {.from = {13, 79, 15.6},
             .to = {4, 96, 19},
             .shape = {{0, 2.6, 6}, {1, 0.6, 0.8}},
             .skin = STEEL});
    // Written out by hand as the mirror of barbs_r, with z negated; a change to one side has to be
    // made on the other.
    part(r, "barbs_l", "armor_l", {14, 78, -15});
    beam(r, {.from = {13, 79, -15.6},
             .to = {4, 96, -19},
             .shape = {{0, 2.6, 6}, {1, 0.6, 0.8}},
             .skin = STEEL});
}

static void obelisk_clips(Rig& r) {
    // A blade reaches 22 from its hinge and so swings past the middle when closed. The extra x3.9
    // on the right one exceeds the blade's thickness of 3.6, so the two lie one before the other
    // instead of crossing.
    pose(r, "shut", "segment2 y-20; head x-13; carriage x7 z2; armor yaw-78; armor_r x3.9");
    pose(r, "half", "head x-4; armor yaw-46; segment2 y-6");
    pose(r, "parted", "carriage z10; armor z0.4 yaw6; head x4; segment2 y5");
    pose(r, "aimed", "carriage z3 y7; armor z0.6 yaw13; segment2 y8; head x2");
    // The cap's pivot drops from y 80 to 12 and moves 31 forwards, beyond the foot plate's edge at
    // 22, so it comes to lie in front of the pillar.
    pose(r, "broken",
         "chassis nod-4 roll5; body nod-9 roll10; segment2 x31 y-68 z-13 roll96 yaw-12; head x-3 "
         "nod-16; armor_r nod-24 yaw30; armor_l nod-12 yaw10 y-9");

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 24,
             .rows = {{0, "shut"}, {1, "shut; segment2 yaw90"}, {2, "shut"}},
             .waves = {{"segment2 y0.8"}, {"body yaw2", 1, 0.2}, {"armor x0.3", 2, 0.3}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .keys = 9,
             .rows = {{0, "shut"},
                      {0.22, "shut; body yaw-14; segment2 y5 yaw60", BRAKE},
                      {0.45, "shut; segment2 y3 yaw90", SETTLE}}});
    // The order keeps the parts clear of each other: the cap rises first, the blades swing open
    // next, and only then does the eye come forward between them. The cap goes from -20 to 1 and
    // settles at 0, since y21 and y20 are added to shut. The row at 1.5 can therefore leave out
    // shut without a jump of the cap.
    clip(r, {.name = "deploy",
             .seconds = 2.2,
             .keys = 33,
             .rows = {{0, "shut"},
                      {0.2, "shut; segment2 y-2; carriage x-1"},
                      {0.7, "shut; segment2 y21", SETTLE},
                      {0.95, "shut; segment2 y20; carriage x6 z4"},
                      {1.5, "head x-13; carriage x4 z4; armor yaw8", SETTLE},
                      {1.9, "head x1", SETTLE},
                      {2.2, ""}},
             .events = {{0.7, "lock"}, {1.9, "lock"}}});
    // Without rows the waves play on the frame as modelled, which is where deploy ends.
    clip(r, {.name = "hold",
             .seconds = 1,
             .loop = true,
             .keys = 16,
             .waves = {{"armor_r z1", 4},
                       {"armor_l z1", 4, 0.3},
                       {"armor yaw1.5", 2},
                       {"segment2 y0.6 yaw3"},
                       {"head x0.6", 1, 0.3}}});
    clip(r, {.name = "windup",
             .seconds = 0.5,
             .keys = 10,
             .rows = {{0, ""},
                      {0.2, "parted", BRAKE},
                      {0.5, "parted; armor yaw3; carriage z0.6; head x0.6"}}});
    // The first row repeats the last one of windup, so the two join without a jump. Two shots kick
    // the eye: parted holds it at x4, and the rows bring it to -3, 3 and -4. The fire events share
    // the times of the two kicks and must move with them.
    clip(r, {.name = "attack",
             .seconds = 0.4,
             .keys = 20,
             .rows = {{0, "parted; armor yaw3; carriage z0.6; head x0.6"},
                      {0.08, "parted; head x-7; body nod3; segment2 y-4; armor yaw8", BRAKE},
                      {0.16, "parted; head x-1"},
                      {0.22, "parted; head x-8; body nod4; segment2 y-5; armor yaw10", BRAKE},
                      {0.4, "", SETTLE}},
             .events = {{0.08, "fire"}, {0.22, "fire"}}});
    clip(r, {.name = "aim",
             .seconds = 1,
             .rows = {{0, ""},
                      {0.15, "segment2 y-3; armor yaw-8", BRAKE},
                      {0.4, "aimed", SETTLE},
                      {1, "aimed; segment2 y1; carriage y1"}}});
    // Starts on the last row of aim; keep the two alike.
    clip(r,
         {.name = "beam",
          .seconds = 1.4,
          .keys = 35,
          .rows = {{0, "aimed; segment2 y1; carriage y1"},
                   {0.08, "aimed; body nod4; head x-3; armor yaw6", BRAKE},
                   {1.2, "aimed; body nod3; head x-2; armor yaw6"},
                   {1.4, "armor yaw4"}},
          .waves = {
              {"armor z0.5 yaw1", 14}, {"segment2 z0.4 x0.4", 10, 0.3}, {"head y0.3", 14, 0.5}}});
    // Ends with the head still at roll90 although other clips start at 0. The eye has eight sides
    // of 45 degrees each, so a quarter turn gives the same outline.
    clip(r, {.name = "reload",
             .seconds = 1.3,
             .rows = {{0, ""},
                      {0.3, "half", SETTLE},
                      {0.7, "half; head roll90"},
                      {0.95, "half; head roll90 x2"},
                      {1.1, "half; head roll90 x4", STRIKE},
                      {1.3, "head roll90", SETTLE}},
             .events = {{1.1, "lock"}}});
    // Deploy in reverse: the eye draws back before the blades close, and the cap sinks last. It
    // goes down to -21.6, then settles at -20.
    clip(r, {.name = "undeploy",
             .seconds = 1.8,
             .keys = 27,
             .rows = {{0, ""},
                      {0.3, "head x-9"},
                      {0.7, "head x-9; carriage x6 z4; armor yaw8"},
                      {1.15, "shut; segment2 y20", SETTLE},
                      {1.5, "shut; segment2 y-1.6", STRIKE},
                      {1.8, "shut", SETTLE}},
             .events = {{1.5, "lock"}}});
    hurt(r, 0.5);
    clip(r, {.name = "death",
             .seconds = 1.5,
             .keys = 24,
             .rows = {{0, ""},
                      {0.2, "body nod6 roll-5; segment2 y5 nod8", BRAKE},
                      {0.55, "body nod-4 roll6; segment2 x9 y1 nod-24 roll12; armor yaw14", STRIKE},
                      {1, "broken", STRIKE},
                      {1.12, "broken; segment2 y3; armor_l nod5", BRAKE},
                      {1.3, "broken", STRIKE}}});
}

static Rig obelisk(Rank rank) {
    Rig r{.name = "obelisk", .hull = 0x2C343A, .rust = 0};
    obelisk_frame(r);
    if (rank == ARMOURED) obelisk_plates(r);
    if (rank == CHAMPION) obelisk_crest(r);
    if (rank == COMMON) obelisk_clips(r);
    return r;
}

void make_obelisk(Maker& make) {
    make("obelisk", obelisk(COMMON));
    make("obelisk_armoured", obelisk(ARMOURED));
    make("obelisk_champion", obelisk(CHAMPION));
}
