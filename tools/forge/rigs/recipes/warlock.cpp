/*
 * Builds the warlock rig in three ranks on one shared frame. The frame lays out parts from the
 * chassis outwards; a shape goes to the part named last, and its coordinates are those of the
 * whole rig, with x ahead, y up and z to the side. The rank then decides what is added: clips for
 * the common one, plates or a crest for the others. Poses and clips find parts by name, so a part
 * renamed in the frame must be renamed in their strings too.
 */
#include "../kit.h"

// WARLOCK, the engineer of the packs: a thin upright figure with a long mask before a copper hoop,
// claws that hold light between them.
static void warlock_frame(Rig& r) {
    // The root of the rig. The legs hang on it directly, while head, arms and chest plate hang on
    // the body, so a body turn in a clip leaves the feet alone.
    part(r, "chassis", "-", {0, 32, 0});
    drum(r, {.from = {0, 28.4, 0},
             .to = {0, 35.4, 0},
             .shape = {{0, 4}, {0.4, 6}, {1, 4.8}},
             .sides = 6,
             .skin = IRON});
    slab(r, {.side = {{3.4, 35}, {6.6, 34}, {7.4, 24}, {5.4, 12.5}, {3.6, 16}},
             .across = {-3, 3}});  // apron
    slab(r, {.side = {{-3.4, 35}, {-6, 34}, {-8.8, 22}, {-8.6, 9}, {-5.6, 16}},
             .across = {-3.6, 3.6},
             .skin = TRIM});  // tail

    part(r, "body", "chassis", {0, 36, 0});
    drum(r, {.from = {0, 33.5, 0},
             .to = {-0.6, 43, 0},
             .shape = {{0, 3.2}, {1, 3}},
             .sides = 6,
             .skin = RUBBER,
             .open = true});  // waist
    slab(r,
         {.side = {{-5.4, 58}, {0, 61}, {6, 59}, {7, 53}, {2.4, 44}, {0, 40}, {-3.4, 41}, {-5, 49}},
          .across = {-5.4, 5.4},
          .bevel = 1.6,
          .slope = 2});
    beam(r, {.from = {1, 57, 4},
             .to = {2, 56, 13},
             .shape = {{0, 5, 4}, {1, 3.4, 3}},
             .skin = IRON,
             .both = true});  // collar bones
    box(r, {.x = {-11, -4},
            .y = {43, 55},
            .z = {-4.6, 4.6},
            .top = {.x = {-10, -4}, .z = {-3.6, 3.6}},
            .skin = TRIM});  // cell pack
    beam(r, {.from = {-7.4, 50, 0},
             .to = {-7.4, 79, 0},
             .shape = {{0, 3}, {1, 1.8}},
             .skin = IRON});  // mast
    beam(r, {.from = {-7.4, 65, -14},
             .to = {-7.4, 65, 14},
             .shape = {{0, 1.8}, {1, 1.8}},
             .skin = IRON});
    // Centre and radius match the two bars before it: the mast ends at 65 + 14 = 79 and the
    // crossbar at z 14 on either side, so all three meet on the hoop. Change one and the others
    // must follow.
    ring(r, {.at = {-7.4, 65, 0},
             .axis = {1, 0, 0},
             .radius = 14,
             .wide = 2.4,
             .deep = 3,
             .sides = 12,
             .skin = RUST});  // copper hoop
    // Comes after the mast and hoop because it recolours what is already there, here just the top
    // from y 73.5 up.
    paint(r, {.skin = BRASS, .x = {-11, -6}, .y = {73.5, 82}, .z = {-20, 20}});

    part(r, "weak", "body", {2, 47, 0});
    // The core is three drums in steps, each starting behind the front of the one before: brass to
    // 6.6, a glowing ring from 6.2 to 7, a narrower light from 6.6 to 7.5. The overlap closes the
    // gaps and the steps keep every front visible.
    drum(r, {.from = {1.4, 47, 0},
             .to = {6.6, 47, 0},
             .shape = {{0, 4.4}, {1, 5}},
             .sides = 7,
             .skin = BRASS});
    drum(r, {.from = {6.2, 47, 0},
             .to = {7, 47, 0},
             .shape = {{0, 4.3}, {1, 4.1}},
             .sides = 7,
             .glow = 0xFF991F});
    drum(r, {.from = {6.6, 47, 0},
             .to = {7.5, 47, 0},
             .shape = {{0, 3.2}, {1, 2.6}},
             .sides = 7,
             .glow = 0xB050FF});
    part(r, "armor_1", "body", {7, 58, 0});
    // The back of the plate at 7.7 clears the core's foremost face at 7.5 by 0.2, so the shut
    // plate covers the core without cutting into it.
    slab(r, {.face = {{-4, 59.4},
                      {4, 59.4},
                      {6.6, 55},
                      {5.6, 45},
                      {2.6, 41.4},
                      {-2.6, 41.4},
                      {-5.6, 45},
                      {-6.6, 55}},
             .across = {7.7, 11.2},
             .bevel = 1.5});

    part(r, "head", "body", {3, 60, 0}, 0.08);
    beam(r, {.from = {2.6, 58, 0},
             .to = {6, 65, 0},
             .shape = {{0, 3.4, 3.4}, {1, 3.4, 3.4}},
             .skin = RUBBER});
    slab(r, {.side = {{2.6, 62}, {2, 68}, {4.6, 71}, {9, 71}, {9, 61}},
             .across = {-3.2, 3.2},
             .skin = IRON});
    slab(r, {.face = {{-2.6, 72.4},
                      {2.6, 72.4},
                      {4.4, 68.6},
                      {3.4, 62},
                      {1.2, 57},
                      {-1.2, 57},
                      {-3.4, 62},
                      {-4.4, 68.6}},
             .across = {8, 12.4},
             .bevel = 1.4,
             .slope = 2});  // mask
    // Set 0.06 ahead of the mask's front at 12.4, so that the two faces do not lie in one plane.
    lamp(r, {.at = {12.46, 66.2, 0}, .wide = 2.6, .high = 5.8, .glow = 0xFF7A50, .frame = 0.7});

    // A pair names both sides, but only the one at positive z is drawn here; the other is its
    // mirror image. Shapes that follow therefore belong to both arms.
    pair(r, "arm1", "arm-1", "body", {2, 56, 12});
    beam(r, {.from = {2, 57, 12},
             .to = {2, 45, 15},
             .shape = {{0, 2.8, 3}, {1, 2.4, 2.6}},
             .skin = IRON});
    beam(r, {.from = {2, 60.4, 12},
             .to = {2, 48.6, 15},
             .shape = {{0, 4, 5}, {0.3, 5.6, 8}, {1, 3.4, 4.4}}});
    pair(r, "elbow1", "elbow-1", "arm1", {2, 45, 15}, 0.03);
    beam(r, {.from = {-1, 45.4, 15.2},
             .to = {14.6, 44.1, 13.2},
             .shape = {{0, 3, 3}, {0.3, 5, 6}, {1, 4.2, 4.8}}});  // sleeve
    paint(r, {.skin = AMBER, .x = {11.4, 16}});
    pair(r, "gun_r", "gun_l", "elbow1", {16, 44, 13});
    beam(r,
         {.from = {14, 44, 13}, .to = {18.6, 44, 12.6}, .shape = {{0, 3}, {1, 4.4}}, .skin = IRON});
    // The angles are in radians, about 90, 210 and 330 degrees, so the fingers stand evenly round
    // the wrist with the first on top. For that one y is 1: its root is at 45.6, its knuckle at
    // 48.4 and the tip back in at 45.8, which makes the claw close forwards.
    for (float turn : {1.57f, 3.67f, 5.76f}) {  // three fingers
        float y = sine(turn), z = cosine(turn);
        hose(r, {.along = {{17.4, 44 + 1.6f * y, 12.6f + 1.6f * z},
                           {23.4, 44 + 4.4f * y, 12 + 4.4f * z}},
                 .radius = 0.9,
                 .sides = 3,
                 .skin = STEEL});
        // Starts at x 22.8, behind the finger's end at 23.4, so that no gap shows at the knuckle.
        beam(r, {.from = {22.8, 44 + 4.6f * y, 12 + 4.6f * z},
                 .to = {28, 44 + 1.8f * y, 11.6f + 1.8f * z},
                 .shape = {{0, 1.7}, {1, 0.7}},
                 .glow = 0xB868FF});
    }
    // Has no shape of its own. It marks a point on the middle line between the two claws, and
    // since it hangs on the body it stays there when a hand moves alone.
    part(r, "muzzle", "body", {22, 48, 0});

    pair(r, "leg1", "leg-1", "chassis", {0, 32, 7});
    beam(r, {.from = {0, 32, 4}, .to = {0, 32, 9.4}, .shape = {{0, 4.6}, {1, 4.6}}, .skin = IRON});
    beam(r, {.from = {-1.4, 34, 7.6},
             .to = {9, 19, 8},
             .shape = {{0, 3, 3.4}, {0.3, 4.8, 6}, {1, 2.6, 2.8}}});
    pair(r, "leg1_shin", "leg-1_shin", "leg1", {9, 19, 8});
    drum(r, {.from = {9, 19, 6}, .to = {9, 19, 10}, .shape = {{0, 2.1}, {1, 2.1}}, .sides = 5});
    beam(r,
         {.from = {9, 19, 8}, .to = {-2, 5, 8}, .shape = {{0, 2, 2.2}, {1, 1.8, 2}}, .skin = IRON});
    beam(r, {.from = {11.6, 21.4, 8},
             .to = {1, 7.6, 8},
             .shape = {{0, 1.6, 1.4}, {0.25, 4.2, 3.4}, {1, 2.4, 2}}});
    pair(r, "leg1_foot", "leg-1_foot", "leg1_shin", {-2, 5, 8});
    slab(r, {.side = {{-5, 0.2}, {-4, 5}, {-1, 7}, {1.6, 4.6}, {11.4, 0.2}},
             .across = {6.2, 9.8},
             .skin = TRIM});  // pointed

    // Ties thigh, shin and foot into one chain, and likewise arm, elbow and hand. The poses below
    // place feet and hands and do not name shin or elbow, so these joints depend on the chains.
    limb(r, "leg1", "leg1_shin", "leg1_foot");
    limb(r, "arm1", "elbow1", "gun_r", "body");
    limb(r, "arm-1", "elbow-1", "gun_l", "body");
}

// Armoured: a second mask, shoulder boards, thigh guards, a shell over the cell pack.
static void warlock_plates(Rig& r) {
    r.hull = 0x5E5270;
    // The plates are numbered 0 to 5 without a gap, and a pair uses up two numbers: plate2 is the
    // mirror of plate1, plate4 of plate3. Each is a part of its own under the limb it guards, so
    // it moves along with it.
    part(r, "plate0", "head", {10, 67, 0});
    // The brow juts out to x 14, ahead of the mask at 12.4, but its front edge ends at y 70. The
    // eye reaches up to 66.2 + 2.9 = 69.1 and so stays in view.
    slab(
        r,
        {.side = {{0, 62}, {1, 73}, {8, 75.6}, {13.6, 72.6}, {14, 70}, {8, 70.6}, {5, 67}, {4, 61}},
         .across = {-5.4, 5.4}});
    pair(r, "plate1", "plate2", "arm1", {2, 55, 15});
    box(r, {.x = {-5.4, 9},
            .y = {47.4, 62.6},
            .z = {12.6, 18.8},
            .top = {.z = {11, 17.4}},
            .out = {.x = {-3.4, 7}, .y = {50, 61}}});
    pair(r, "plate3", "plate4", "leg1", {6, 27, 8});
    beam(
        r,
        {.from = {2.4, 35.4, 8.4}, .to = {11.6, 22.4, 8.6}, .shape = {{0, 8.4, 3}, {1, 6.4, 2.6}}});
    part(r, "plate5", "body", {-10, 50, 0});
    // Overlaps the cell pack by 0.8, from -11 to -10.2, and is wider than it, so the pack's back
    // is covered with no slit between.
    box(r, {.x = {-15.4, -10.2},
            .y = {43, 54},
            .z = {-5, 5},
            .front = {.y = {40, 57}, .z = {-7.6, 7.6}}});
    paint(r, {.skin = HAZARD, .x = {-17, -10}, .y = {53.6, 58}, .z = {-8, 8}});
}

// Champion: a second hoop within the first, three points on the outer one, a light at its top.
static void warlock_crest(Rig& r) {
    r.hull = 0x5A4E6C;
    r.rust = 0.1;
    // Goes back to the body, since the frame ended on the foot and the shapes below would
    // otherwise be added there.
    on(r, "body");
    ring(r, {.at = {-7.4, 65, 0},
             .axis = {1, 0, 0},
             .radius = 9.4,
             .wide = 1.4,
             .deep = 1.8,
             .sides = 8,
             .skin = BRASS});
    // The points are rooted inside the outer hoop's radius of 14, this one 12 above the centre and
    // the side ones about 13 from it, so they seem to grow out of the metal.
    beam(r, {.from = {-8.4, 77, 0},
             .to = {-10.4, 90, 0},
             .shape = {{0, 3, 2.4}, {1, 0.6}},
             .skin = STEEL});
    beam(r, {.from = {-8.4, 74, 9.4},
             .to = {-10, 83, 16.4},
             .shape = {{0, 2.8, 2.2}, {1, 0.6}},
             .skin = STEEL,
             .both = true});
    // Height 79 is the hoop's centre plus its radius, 65 + 14, so the lamp sits right on the top
    // of the hoop.
    lamp(r, {.at = {-6.8, 79, 0}, .wide = 4, .high = 3, .glow = 0xFFB040, .frame = 0.7});
}

static void warlock_clips(Rig& r) {
    // Lifts the chest plate just clear of the core: its lower edge goes from 41.4 to 52, and the
    // core, 5 wide about y 47, ends at 52. A smaller lift would leave the core partly covered.
    // Poses that begin with open keep it bare throughout.
    pose(r, "open", "armor_1 x-0.4 y10.6");
    pose(r, "mending",
         "open; chassis x-1 y-1 yaw-14; body yaw-20 nod4; head yaw30; gun_r x6 y10 z7; gun_l x-4 "
         "y3 z9 yaw60; leg1_foot x5; leg-1_foot x-6 z1");
    // There is no part called gun, arm or leg_foot in this rig. A name without its side stands for
    // both, here gun_r and gun_l, while a full name moves one side alone.
    pose(r, "raised",
         "open; chassis y1 nod2; body nod3; head nod-2; gun x-8 y32 z11 nod60; arm roll-30; "
         "leg1_foot "
         "x5 z3; leg-1_foot x-6 z3");
    pose(r, "gathered",
         "open; chassis y-2.4 x-1; body nod3; head nod-6; gun x3 y6 z-6.4 yaw-20; arm roll-70; "
         "leg1_foot x5 z3; leg-1_foot x-6 z3");
    pose(r, "wide",
         "open; chassis x-8 y-11 nod8; body nod14; head nod-14; gun x-14 y16 z9 yaw30 nod50; "
         "leg1_foot x4 y0.8 z2; leg-1_foot x-5 y0.8 z2");
    // Leaves out open, unlike wide before it, so the chest plate drops shut as the claws come
    // together.
    pose(r, "clapped",
         "chassis x7 y-6 nod-8; body nod-16; head nod14; gun x8 y2 z-8.4 yaw-14; leg1_foot x12; "
         "leg-1_foot x-4");
    pose(r, "folded",
         "chassis x6 y-24 nod-62 ride1; body nod-34; head nod-10; gun x-9 y-2 z-5 nod-50; leg_foot "
         "x3 y6");

    // Equal neighbouring rows hold the head still: it looks one way until 0.8, turns by 1.1, stays
    // until 1.7 and has the rest of the two seconds to swing back to the first row for the loop.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-10"},
                      {0.8, "head yaw-10"},
                      {1.1, "head yaw14 nod-5", SETTLE},
                      {1.7, "head yaw14 nod-5"}},
             .waves = {{"gun_r y3; gun_l y-3"},
                       {"gun_r x2.6; gun_l x-2.6", 1, 0.25},
                       {"gun_r nod10; gun_l nod-10", 1, 0.1},
                       {"chassis y-0.5", 2},
                       {"body nod1", 1, 0.2}}});
    // The second foot runs half a cycle behind the first, so the step events lie at 0 and at half
    // of 1.4 seconds, 0.7. A new length means moving the second event too. With each foot planted
    // for 0.6 of the cycle, both are on the ground for a short while at each change.
    clip(r, {.name = "walk",
             .seconds = 1.4,
             .loop = true,
             .keys = 18,
             .rows = {{0, "chassis y-1.6 nod-2; gun x-2 y-2"}},
             .waves = {{"chassis y0.5", 2, 0.5},
                       {"chassis yaw-5; body yaw6", 1, 0.25},
                       {"gun_r x3; gun_l x-3", 1, 0.75},
                       {"chassis z-1 roll-1"}},
             .events = {{0, "step"}, {0.7, "step"}},
             .gait = {.ground = 46,
                      .planted = 0.6,
                      .lift = 9,
                      .toe = 26,
                      .feet = {{"leg1_foot", 0}, {"leg-1_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .rows = {
                 {0, ""},
                 {0.22, "chassis y1.5; body nod6; head yaw24 roll8; gun x-2 y5 z11 yaw30", SETTLE},
                 {0.45, "chassis y1; body nod4; head yaw16 roll5; gun x-2 y4 z9 yaw24"}}});
    // Ends in exactly the pose that attack_mend starts and finishes with, so the one runs into the
    // other without a jump.
    clip(r, {.name = "windup_mend",
             .seconds = 0.6,
             .rows = {{0, ""}, {0.25, "mending", SETTLE}, {0.6, "mending; gun_r x1"}}});
    clip(r, {.name = "attack_mend",
             .seconds = 2,
             .keys = 16,
             .rows = {{0, "mending; gun_r x1"}, {2, "mending; gun_r x1"}},
             .waves = {{"gun_r y0.7; body nod0.6", 4}, {"gun_r z0.6; head roll1", 3}}});
    clip(r, {.name = "windup",
             .seconds = 0.6,
             .keys = 11,
             .rows = {{0, ""},
                      {0.15, "raised", BRAKE},
                      {0.44, "raised; gun y1 z1"},
                      {0.6, "gathered; gun x-1 z-0.6; body nod2", STRIKE}}});
    // The first row repeats the last of windup and has to stay equal to it. Three throws follow,
    // 0.25 apart: left hand, both hands, right hand. Each fire event shares its time with a STRIKE
    // row, so moving a throw means changing both. The last row drops gathered, and with it open,
    // so the chest plate closes.
    clip(r, {.name = "attack",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, "gathered; gun x-1 z-0.6; body nod2"},
                      {0.15, "gathered; body yaw14 nod-6; gun_l x9 z3 y2; gun_r x-3", STRIKE},
                      {0.28, "gathered; gun x-2"},
                      {0.4, "gathered; chassis x2; body nod-9; gun x9 z2 y2", STRIKE},
                      {0.53, "gathered; gun x-2"},
                      {0.65, "gathered; body yaw-14 nod-6; gun_r x9 z3 y2; gun_l x-3", STRIKE},
                      {0.78, "gathered; gun x-2 y-2"},
                      {1, "chassis y-1; gun y-2"}},
             .events = {{0.15, "fire"}, {0.4, "fire"}, {0.65, "fire"}}});
    // The hit falls at 0.61, where the claws reach clapped. The row at 0.44 only nudges the wide
    // pose, which keeps the figure alive while the blow is held back.
    clip(r, {.name = "melee",
             .seconds = 1.05,
             .keys = 16,
             .rows = {{0, ""},
                      {0.2, "wide", BRAKE},
                      {0.44, "wide; body nod2; gun z1"},
                      {0.61, "clapped", STRIKE},
                      {0.72, "clapped; chassis x1 y-1; gun x-2"},
                      {1.05, ""}},
             .events = {{0.61, "hit"}}});
    // The head turns to one hand and then to the other while that hand rolls over; the lock event
    // comes with the sharp rise at 1.
    clip(r, {.name = "reload",
             .seconds = 1.2,
             .rows = {{0, ""},
                      {0.25, "chassis y-2; body nod-8; head nod-14; gun x-7 y-11 nod-40", SETTLE},
                      {0.5,
                       "chassis y-2; body nod-8; head nod-14 yaw10; gun_r x-7 y-10 nod-40 roll70; "
                       "gun_l x-7 y-11 nod-40"},
                      {0.75,
                       "chassis y-2; body nod-8; head nod-14 yaw-10; gun_r x-7 y-11 nod-40; gun_l "
                       "x-7 y-10 nod-40 roll70"},
                      {1, "chassis y1; gun x1 y2", STRIKE},
                      {1.2, "", SETTLE}},
             .events = {{1, "lock"}}});
    hurt(r);
    // Ends in folded and does not return to rest. The row at 1.05 tips the figure a little out of
    // that pose and the last one lets it sink back, as a small bounce.
    clip(r,
         {.name = "death",
          .seconds = 1.3,
          .keys = 16,
          .rows = {{0, ""},
                   {0.2, "chassis x-3 y-2 nod6; body nod16; head nod18; gun x-6 y14 z10", BRAKE},
                   {0.6,
                    "chassis x2 y-14 nod-12; body nod-34; head nod-18; gun x-6 z-5; leg_foot x-4",
                    STRIKE},
                   {0.95, "folded; leg_foot y1", STRIKE},
                   {1.05, "folded; chassis nod4; head nod6", BRAKE},
                   {1.3, "folded"}},
          .floor = TOUCH});
}

// The frame must come first, because plates, crest and clips refer to parts it makes. Just one of
// the three branches runs for a rank, so the armoured and champion rigs get no clips here.
static Rig warlock(Rank rank) {
    Rig r{.name = "warlock", .hull = 0x605472, .rust = 0.15};
    warlock_frame(r);
    if (rank == ARMOURED) warlock_plates(r);
    if (rank == CHAMPION) warlock_crest(r);
    if (rank == COMMON) warlock_clips(r);
    return r;
}

void make_warlock(Maker& make) {
    make("warlock", warlock(COMMON));
    make("warlock_armoured", warlock(ARMOURED));
    make("warlock_champion", warlock(CHAMPION));
}
