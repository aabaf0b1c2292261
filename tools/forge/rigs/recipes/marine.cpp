/*
 * Builds the marine as a tree of named parts that carry simple shapes, then moves those parts
 * through poses and clips. The uncoloured rig gets the clips, while the four coloured ones repeat
 * only the suit. Clips reach the parts by name, so a part renamed in the suit must be renamed in
 * the pose strings too. Front is towards +x, up is +y and the right hand lies at +z.
 */
#include "../kit.h"

// The marine, a heavy work suit: round helmet with a dark visor, square shoulders, square pack.
// Clean colour from head to knee, so that it is told from afar whose suit it is.
static void marine_suit(Rig& r) {
    // Shapes belong to the part declared last before them. Coordinates are those of the whole
    // standing rig, not offsets from the pivot: the head turns at y 53 and its drum runs from y 53
    // to 63.
    part(r, "chassis", "-", {0, 32, 0});
    box(r, {.x = {-5, 5},
            .y = {28, 34},
            .z = {-7, 7},
            .top = {.x = {-4.2, 4.4}, .z = {-6, 6}},
            .bevel = 1,
            .skin = TRIM});  // belt
    // The key word sets the plane of an outline: face lists z and y and gets its thickness along
    // x, side lists x and y with thickness along z, plan lists x and z with thickness along y.
    slab(r, {.face = {{-3, 31}, {3, 31}, {2, 24.5}, {-2, 24.5}},
             .across = {3.5, 6},
             .bevel = 0.7,
             .skin = TRIM});

    part(r, "body", "chassis", {0, 36, 0});
    // Reaches below the belt's top at y 34 and above the torso's lowest point at 38.5, so the
    // joint stays covered when the body turns.
    drum(r, {.from = {0, 33, 0},
             .to = {0, 40, 0},
             .shape = {{0, 4.8}, {1, 5}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    slab(r, {.side = {{-5, 52}, {3, 53}, {6.4, 49}, {5.4, 41.5}, {1, 38.5}, {-4.5, 39}},
             .across = {-8, 8},
             .bevel = 1.8,
             .slope = 2,
             .skin = CLOTH});
    slab(r, {.face = {{-6.6, 50.5}, {6.6, 50.5}, {5.4, 43.5}, {2.4, 41}, {-2.4, 41}, {-5.4, 43.5}},
             .across = {4, 7.8},
             .bevel = 1.2,
             .skin = CLEAN});  // chest
    drum(r, {.from = {0, 51, 0},
             .to = {0.5, 55, 0},
             .shape = {{0, 5.6}, {1, 4.8}},
             .skin = IRON,
             .open = true});  // collar
    box(r, {.x = {-13, -4.5},
            .y = {38, 54},
            .z = {-7.6, 8.8},
            .top = {.x = {-12, -4}},
            .bevel = 1.3,
            .skin = TRIM});  // pack, its top the weapon mount
    drum(r, {.from = {-9, 39, 4.4},
             .to = {-10, 33, 4.8},
             .shape = {{0, 1.8}, {0.4, 1.8}, {1, 2.7}},
             .sides = 6,
             .both = true});                                                    // jets
    paint(r, {.skin = CLEAN, .x = {-14, -5}, .y = {47.5, 51}, .z = {-9, 10}});  // band on the pack
    stencil(r, {.text = "07", .at = {-13, 46, -3}, .size = 0.85, .side = BACK});

    part(r, "head", "body", {0.5, 53, 0});
    drum(r, {.from = {0, 53, 0},
             .to = {0, 63, 0},
             .shape = {{0, 4.4}, {0.3, 6}, {0.68, 5.8}, {1, 3}},
             .skin = HULL});
    // Every corner lies outside the helmet's largest radius of 6, the nearest at about 6.2, or the
    // glass would sink into the shell.
    slab(r, {.plan = {{-1.5, 6}, {4, 5.4}, {6.9, 2.8}, {6.9, -2.8}, {4, -5.4}, {-1.5, -6}},
             .across = {55.4, 59.8},
             .bevel = 0.8,
             .skin = GLASS});  // visor
    slab(r, {.side = {{-6.6, 57},
                      {-5.6, 62},
                      {-1, 63.5},
                      {4.4, 62.4},
                      {7.4, 59.8},
                      {4.6, 59.6},
                      {-1, 61.4},
                      {-4.4, 57}},
             .across = {-2.8, 2.8},
             .skin = CLEAN});  // crest

    // A pair is modelled once, on the right, and its parent goes by the right-hand name as well.
    // The knee lies about 3 ahead of the line from hip to ankle, so the leg at rest already bends
    // forwards.
    pair(r, "thigh_r", "thigh_l", "chassis", {0.5, 31, 4.5});
    beam(r, {.from = {0.3, 32, 4.8},
             .to = {3.4, 17, 5.1},
             .shape = {{0, 6, 7}, {0.45, 6.6, 7.4}, {1, 4.6, 5}},
             .skin = CLOTH});
    slab(r, {.side = {{0.5, 29}, {5.4, 29}, {7, 22}, {4, 20}}, .across = {5.6, 9}, .skin = TRIM});
    pair(r, "shin_r", "shin_l", "thigh_r", {3.5, 17.5, 5});
    box(r, {.x = {2, 7.4},
            .y = {14.5, 20.5},
            .z = {2.4, 7.8},
            .front = {.y = {15.6, 19.4}, .z = {3.2, 7}},
            .skin = CLEAN});  // knee
    beam(r, {.from = {3.2, 17, 5},
             .to = {-0.3, 4.4, 5.5},
             .shape = {{0, 5, 5.4}, {0.4, 7, 8.4}, {1, 6, 7}},
             .cut = 0.4,
             .skin = TRIM});
    pair(r, "foot_r", "foot_l", "shin_r", {0, 3.8, 5.5});
    box(r, {.x = {-5, 8.6},
            .y = {0, 5},
            .z = {1.9, 9.3},
            .top = {.x = {-4.4, 3.6}, .z = {2.6, 8.6}},
            .bevel = 0.8});

    pair(r, "arm_r", "arm_l", "body", {0, 49.5, 9});
    beam(r, {.from = {0, 50, 9.4},
             .to = {-2.5, 37.4, 9.6},
             .shape = {{0, 5, 5.4}, {1, 4.2, 4.6}},
             .skin = CLOTH});
    box(r, {.x = {-5.8, 5.8},
            .y = {45, 54.6},
            .z = {7.4, 15},
            .top = {.x = {-5, 5}},
            .out = {.x = {-4.6, 4.6}, .y = {45.6, 52}},
            .bevel = 1.3,
            .skin = CLEAN});
    pair(r, "fore_r", "fore_l", "arm_r", {-2.5, 37.8, 9.5});
    beam(r, {.from = {-4.4, 37.2, 9.5},
             .to = {8, 40.2, 9.5},
             .shape = {{0, 4, 4}, {0.3, 5.8, 6}, {1, 5, 5.2}},
             .cut = 0.4});
    pair(r, "hand_r", "hand_l", "fore_r", {9, 40.5, 9.5});
    box(r, {.x = {7.6, 12.6}, .y = {38, 43}, .z = {7.4, 11.8}, .skin = RUBBER});
    part(r, "weapon", "hand_r", {10.5, 40.5, 9.5});
    // These two markers have no shape. Each lies 20 units from the weapon's pivot, one along x and
    // one along y, and so gives the mount a forward and an up direction.
    part(r, "weapon_x", "weapon", {30.5, 40.5, 9.5});
    part(r, "weapon_y", "weapon", {10.5, 60.5, 9.5});

    // Clips steer a limb by its last part, so the poses name feet and hands but no thighs, shins
    // or arms.
    limb(r, "thigh_r", "shin_r", "foot_r");
    limb(r, "arm_r", "fore_r", "hand_r", "body", {}, true);  // the right hand keeps the gun level
    limb(r, "arm_l", "fore_l", "hand_l", "weapon",
         {13.4, 39.6, 6.6});  // the left one lies on its slide
}

static void marine_clips(Rig& r) {
    // Turns add up along the tree: chassis yaw14, body yaw6 and head yaw-20 make 0, so the marine
    // stands side-on but looks straight ahead.
    pose(r, "stand",
         "chassis y-2.2 yaw14; body yaw6 nod-5; head yaw-20 nod5; hand_r x3.2 y2 z-6; hand_l "
         "roll50; foot_l x6 z-1; foot_r x-5 z1");
    // Negative nod tips forwards. The lowered chassis gives the legs room to step: thigh and shin
    // measure about 28 together and hip and ankle are 27.2 apart at rest, which would leave less
    // than 1 to spare.
    pose(r, "carry", "chassis y-2.6; body nod-8; head nod7; hand_r x1.5 y0.8 z-4; hand_l roll50");
    pose(r, "landed",
         "chassis x-1 y-15.5 nod-22; body nod-34 yaw10; head nod4; foot_l x9; foot_r x-13 nod-62; "
         "hand_l ride1 x8 y-37.5 z-1 nod-70; hand_r ride1 x-10 y-13 z8 nod-40");
    pose(r, "down",
         "chassis x-10 y-24 nod90 ride1; head nod-6; hand_r x6.7 y0.6 z-6.7 nod55; hand_l roll50; "
         "foot_l x-7 y11; foot_r x-7 y5");

    // The single row holds the pose and the waves move it. A wave has its offsets, its swings per
    // clip and a phase; in a loop the swings must be whole numbers, or the end would not meet the
    // start.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "stand"}},
             .waves = {{"chassis y-0.5"},
                       {"body nod1.2; hand_r y0.35", 1, 0.12},
                       {"head yaw5"},
                       {"chassis z0.5 roll0.6", 1, 0.25}}});
    // While planted, a foot sweeps back by ground times planted: 54 * 0.56 is about 30 units,
    // against 31.5 in the run and 28.8 in the back clip. A longer stride thus needs a smaller
    // planted share to stay within the leg's reach. Change ground and stride together.
    clip(r, {.name = "walk",
             .seconds = 1,
             .loop = true,
             .keys = 20,
             .rows = {{0, "carry"}},
             .waves = {{"chassis y0.9", 2, 0.55},
                       {"chassis yaw5; body yaw-6", 1, 0.25},
                       {"chassis z-0.9 roll-1.5"},
                       {"hand_r y0.5", 2, 0.4}},
             .gait = {.ground = 54,
                      .planted = 0.56,
                      .lift = 4.5,
                      .toe = 24,
                      .feet = {{"foot_l", 0}, {"foot_r", 0.5}}},
             .stride = 54});
    // Each foot is down for 0.21 of the cycle, half a cycle apart, so for 0.58 of it neither is.
    // In the walk 0.56 makes the steps overlap.
    clip(r, {.name = "run",
             .seconds = 0.7,
             .loop = true,
             .keys = 28,
             .rows = {{0, "carry; chassis x1 y-2.4 nod-5; body nod-6; head nod8"}},
             .waves = {{"chassis y2", 2, 0.52},
                       {"chassis yaw9; body yaw-12; head yaw3", 1, 0.25},
                       {"hand_r x0.6 y0.8", 2, 0.35}},
             .gait = {.ground = 150,
                      .planted = 0.21,
                      .lift = 11,
                      .shift = -1,
                      .toe = 38,
                      .feet = {{"foot_l", 0}, {"foot_r", 0.5}}},
             .stride = 150});
    clip(r, {.name = "back",
             .seconds = 0.8,
             .loop = true,
             .keys = 20,
             .rows = {{0, "carry; chassis y-1.6 nod3; body nod4"}},
             .waves = {{"chassis y1.2", 2, 0.52}, {"chassis yaw-5; body yaw6", 1, 0.25}},
             .gait = {.ground = 90,
                      .planted = 0.32,
                      .lift = 5,
                      .toe = 14,
                      .back = true,
                      .feet = {{"foot_l", 0}, {"foot_r", 0.5}}},
             .stride = 90});
    // The chassis never rises above its height in carry; only the feet are drawn up. The height of
    // the leap is not in these rows.
    clip(r,
         {.name = "jump",
          .seconds = 1,
          .rows = {{0, "carry; chassis y-6"},
                   {0.36, "carry; chassis nod-4; foot_l x7 y9 nod-20; foot_r x-7 y5 nod-38", BRAKE},
                   {0.48, "carry; foot_l x6 y11 nod-12; foot_r x-4 y9 nod-26"},
                   {0.6, "carry; chassis nod4; foot_l x5 y3 nod-16; foot_r x-3 y1 nod-24"},
                   {1, "carry; chassis y-7"}}});
    clip(r, {.name = "fire",
             .seconds = 0.4,
             .keys = 20,
             .rows = {{0, "stand"},
                      {0.04, "stand; body nod5 yaw4; head nod-3; hand_r x-3.4 y0.8 nod4", BRAKE},
                      {0.3, "stand", SETTLE}}});
    // Values after a pose name are added to that pose. With landed at chassis y-15.5 the first
    // rows give -13.5, then -17 as the knees take the fall, then -15.5.
    clip(r, {.name = "arrive",
             .seconds = 3.4,
             .keys = 42,
             .rows = {{0, "landed; chassis y2"},
                      {0.1, "landed; chassis y-1.5; body nod-6", STRIKE},
                      {0.6, "landed", SETTLE},
                      {1.15, "landed; head nod24; body nod4"},
                      {1.5,
                       "chassis x1 y-9 nod-14; body nod-16 yaw10; head nod22; foot_l x9; foot_r "
                       "x-10 nod-50; hand_r x-4 y-9 z-1 nod-30; hand_l ride0.6 x4 y-12 roll20"},
                      {1.72,
                       "chassis x2 y-5 nod-8; body nod-12 yaw12; head nod12; foot_l x10; foot_r "
                       "x-2; hand_r x-3 y-8 z-2 nod-32; hand_l roll50",
                       STRIKE},  // the boot stamps
                      {1.95, "stand; chassis y-2.5; body nod-5; hand_r x-2 y-7 nod-28; foot_l x1"},
                      {2.12, "stand; hand_r y1.4 nod4", BRAKE},
                      {2.7, "stand", SETTLE}}});
    // The pose down lays the marine on his back at nod90; the row at 0.84 lifts him to 85 for a
    // small bounce.
    clip(r, {.name = "die",
             .seconds = 1.2,
             .keys = 28,
             .rows = {{0, "stand"},
                      {0.25, "stand; chassis x-4 y-6 nod16; body nod14; foot_r x-4", BRAKE},
                      {0.7, "down", STRIKE},
                      {0.84, "down; chassis nod-5; head nod-10", BRAKE},
                      {1.2, "down"}},
             .floor = TOUCH});
}

static Rig marine(const std::string& colour) {
    static const std::map<std::string, uint32_t> CLEAN_COLOURS{
        {"green", 0x46B088}, {"red", 0xC85040}, {"yellow", 0xC0A838}, {"blue", 0x6078D8}};
    Rig r{.name = "marine", .hull = 0x525E68, .clean = 0x8E9CA6, .rust = 0};
    // An unknown colour makes at() throw, so a new one goes into this map and into the list in
    // make_marine.
    if (!colour.empty()) r.clean = CLEAN_COLOURS.at(colour);
    marine_suit(r);
    if (colour.empty()) marine_clips(r);
    return r;
}

void make_marine(Maker& make) {
    make("marine", marine(""));
    // With auto the loop variable would be a const char*, and joining it to "marine_" would not
    // compile.
    for (const std::string colour : {"green", "red", "yellow", "blue"})
        make("marine_" + colour, marine(colour));
}
