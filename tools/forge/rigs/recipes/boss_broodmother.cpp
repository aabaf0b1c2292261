/*
 * Builds a six-legged boss as a rig of named parts and returns it in three ranks. A shared frame
 * is laid down first; by rank it then gains flank ports, bolted plates or a crest, and the common
 * rank also gets the poses and clips. The parts form a tree from chassis to body and legs, and
 * body carries the head, spout, hatch and lids. Later steps refer to those parts by name, so the
 * frame has to come first and a renamed part must be renamed in the plates, crest, pose text and
 * gait too. Coordinates share one space: x runs forward, y up from the ground, and the right side
 * has positive z.
 */
#include "../kit.h"

// BROODMOTHER, a carrier: a boiler of a belly on six thin legs, a flat little head hung low before
// it, a double hatch below.
static void mother_leg(Rig& r, const std::string& right, const std::string& left, Vec hip, Vec knee,
                       Vec ankle) {
    // Points the shin shell and the spike forward or back, the way the leg reaches. The front leg
    // goes from hip x 18 to ankle x 47 and gets 1; the middle leg goes from -2 to -14 and gets -1.
    const float s = ankle.x > hip.x ? 1 : -1;
    // Only right-hand coordinates are passed in, and each further joint names the right-hand part
    // as its parent. The left leg comes from the pair, so a change here alters both sides.
    pair(r, right, left, "chassis", hip);
    drum(r, {.from = hip - Vec{0, 0, 7},
             .to = hip + Vec{0, 0, 5},
             .shape = {{0, 6}, {1, 6}},
             .sides = 6});
    // The fractions run past both joints, so the thigh ends are buried in the hip and knee drums
    // and no gap opens when the leg bends.
    beam(r, {.from = mix(hip, knee, -0.1),
             .to = mix(hip, knee, 1.05),
             .shape = {{0, 7, 8}, {0.45, 9, 12}, {1, 6, 7}}});
    pair(r, right + "_shin", left + "_shin", right, knee);
    drum(r, {.from = knee - Vec{0, 0, 5.4},
             .to = knee + Vec{0, 0, 5.4},
             .shape = {{0, 5}, {1, 5}},
             .sides = 6});
    beam(r, {.from = knee, .to = ankle, .shape = {{0, 4.6, 5}, {1, 4, 4}}, .skin = IRON});
    // Starting at -0.2 puts the top of the shell above the knee. On the front leg the knee is at y
    // 64 and the ankle at y 10, so the shell spans about y 75 down to y 25 and leaves the lower
    // shin bare.
    beam(r, {.from = mix(knee, ankle, -0.2) + Vec{2.6f * s, 0, 0.6},
             .to = mix(knee, ankle, 0.72) + Vec{1.6f * s, 0, 0.3},
             .shape = {{0, 4, 3}, {0.32, 8.4, 9.4}, {1, 5, 4.6}},
             .cut = 0.3});  // shell with a peak over the knee
    pair(r, right + "_foot", left + "_foot", right + "_shin", ankle);
    // Begins 5 above the ankle to overlap the shin and tapers to a point at y 0.2, just clear of
    // the ground.
    beam(r, {.from = ankle + Vec{0, 5, 0},
             .to = {ankle.x + 2.4f * s, 0.2, ankle.z + 0.6f},
             .shape = {{0, 6, 6}, {0.35, 7.6, 8.4}, {1, 1.6, 1.8}},
             .skin = STEEL});  // spike
    paint(r, {.skin = AMBER, .y = {7.6, 12}});
    // Ties hip, shin and foot into one chain. The poses and the gait below name only the foot of
    // it, never the thigh or the shin.
    limb(r, right, right + "_shin", right + "_foot");
}

// Lays out the parts common to all ranks. Pieces go to the part opened last, so each part call
// must stay directly ahead of its own geometry. Legs hang from chassis and the belly from body,
// which lets a clip tilt the belly while the hips stay put.
static void mother_frame(Rig& r) {
    part(r, "chassis", "-", {0, 50, 0});
    slab(r,
         {.plan =
              {{-30, -9}, {-30, 9}, {-22, 15}, {20, 15}, {26, 9}, {26, -9}, {20, -15}, {-22, -15}},
          .across = {44, 54},
          .bevel = 2,
          .skin = IRON});  // keel

    part(r, "body", "chassis", {0, 54, 0});
    // A flexible waist between keel and belly. The keel ends at y 54 and the belly's underside is
    // near y 55, so this sleeve, from 51 to 62, hides the joint when body tilts.
    drum(r, {.from = {0, 51, 0},
             .to = {0, 62, 0},
             .shape = {{0, 14}, {1, 17}},
             .sides = 10,
             .skin = RUBBER,
             .open = true});
    // The three belly drums overlap along x: this one ends at -6 while the next starts at 4, and
    // that one ends at -26 while the last starts at -24. Moving one alone can open a seam.
    drum(r, {.from = {20, 83, 0},
             .to = {-6, 87, 0},
             .shape = {{0, 13}, {0.2, 21}, {1, 28.5}},
             .sides = 10,
             .skin = TRIM});  // three drums, one over the other
    drum(r, {.from = {4, 86, 0},
             .to = {-26, 86.6, 0},
             .shape = {{0, 29}, {0.12, 31.5}, {0.88, 31.5}, {1, 29}},
             .sides = 10,
             .skin = HULL});
    drum(r, {.from = {-24, 86, 0},
             .to = {-49, 82, 0},
             .shape = {{0, 28.5}, {0.5, 25}, {1, 12}},
             .sides = 10,
             .skin = HULL});
    paint(r, {.skin = RUST, .x = {-16, -9}, .y = {56, 74}});
    drum(r, {.from = {-15, 110, 14},
             .to = {-15, 117, 15},
             .shape = {{0, 9}, {1, 8}},
             .sides = 8,
             .skin = TRIM,
             .both = true});  // mortars
    // Each shape entry is a fraction of the length followed by a radius. Two entries almost on top
    // of each other, 0.8 and 0.81, make the radius jump from 4 to 5 and form a collar instead of a
    // taper.
    drum(r, {.from = {-46, 84, 6},
             .to = {-55, 101, 8},
             .shape = {{0, 4}, {0.8, 4}, {0.81, 5}, {1, 5}},
             .sides = 6,
             .skin = SOOT});  // one stack

    part(r, "weak", "body", {18, 46, 0});
    slab(r, {.plan = {{19, -15}, {19, 15}, {28, 13.6}, {36, 6}, {36, -6}, {28, -13.6}},
             .across = {37.5, 56.5},
             .bevel = 2,
             .skin = BRASS});  // brood chamber
    lamp(r, {.at = {36, 47.6, 0}, .wide = 8.4, .high = 12.6, .glow = 0xD8C838, .frame = 0});
    // Sits on the slanted front face of the chamber. That edge runs from (28, 13.6) to (36, 6), so
    // its middle is (32, 9.8) and its outward direction is atan(8 / 7.6), about 46.5 degrees.
    // Change the plan above and both values must be worked out again.
    lamp(r, {.at = {32, 47.6, 9.8},
             .wide = 7,
             .high = 13,
             .glow = 0xD8C838,
             .yaw = 46.5,
             .frame = 0,
             .both = true});
    // The pivot lies back at the side of the chamber, so a yaw swings the leaf outward like a
    // door.
    pair(r, "armor_r", "armor_l", "body", {20, 49, 12});
    // The inner edge stops at z 0.05, leaving a slit of 0.1 between the mirrored leaves so that
    // their faces don't coincide. The inside front at x 38 clears the chamber's front at x 36.
    slab(r, {.plan = {{41.5, 0.05},
                      {41.5, 9.4},
                      {32.5, 22},
                      {15, 34.4},
                      {12, 31.4},
                      {28, 19},
                      {38, 7.5},
                      {38, 0.05}},
             .across = {36.5, 62},
             .bevel = 1.4});  // leaf of the hatch
    paint(r, {.skin = HAZARD, .x = {30, 42}, .y = {56, 63}});
    paint(r, {.skin = TRIM, .x = {10, 30}});
    part(r, "spout", "body", {24, 34, 0});
    drum(r, {.from = {14, 37, 0},
             .to = {38, 33, 0},
             .shape = {{0, 5}, {1, 4.4}},
             .sides = 6,
             .skin = RUBBER});
    drum(r, {.from = {35, 32, 0},
             .to = {54, 41, 0},
             .shape = {{0, 5.4}, {0.7, 4}, {0.72, 5.2}, {1, 4.4}},
             .sides = 6,
             .skin = STEEL});
    // Carries no geometry; it marks the tip of the spout. Its position equals the end of the steel
    // barrel above, so the two must be moved together.
    part(r, "muzzle", "spout", {54, 41, 0});

    part(r, "head", "body", {16, 78, 0}, 0.1);
    slab(r, {.side = {{22, 89}, {25, 95.6}, {36, 97}, {47, 91}, {46, 85}, {28, 83.4}},
             .across = {-9, 9},
             .bevel = 1.8,
             .slope = 2.6});
    for (float y : {86.8f, 91.6f})
        lamp(r, {.at = {47, y, 0}, .wide = 3, .high = 2.8, .glow = 0xFF6A48, .frame = 0.5});
    lamp(r, {.at = {45.6, 90.4, 4.2},
             .wide = 2.8,
             .high = 2.6,
             .glow = 0xFF6A48,
             .frame = 0.5,
             .both = true});
    lamp(r, {.at = {44.46, 86.8, 6.8},
             .wide = 2.6,
             .high = 2.4,
             .glow = 0xFF6A48,
             .yaw = 20,
             .frame = 0.5,
             .both = true});

    // Shares the head's pivot and is its child, so it turns with the head about the base of the
    // neck. Its front end at x 28 is sunk into the head, which starts at x 22.
    part(r, "neck", "head", {16, 78, 0});
    drum(r, {.from = {9, 77, 0},
             .to = {28, 89.6, 0},
             .shape = {{0, 9}, {0.5, 6.6}, {1, 5.4}},
             .sides = 6,
             .skin = RUBBER});

    // Hinged at x -22, behind the mortar centre at x -15, so a nod tips the lid about its rear
    // edge.
    pair(r, "lid_r", "lid_l", "body", {-22, 116, 14});
    drum(r,
         {.from = {-15, 116, 15}, .to = {-15, 119, 15}, .shape = {{0, 8.6}, {1, 6.6}}, .sides = 8});

    // Hip, knee and ankle of the right leg in each pair. The ankles share y 10, which puts all the
    // spike tips at the same height; the middle pair stands widest, at z 42 against 36 and 35.
    mother_leg(r, "legr0", "legl0", {18, 52, 20}, {37, 64, 33}, {47, 10, 36});
    mother_leg(r, "legr1", "legl1", {-2, 52, 22}, {-20, 59, 36}, {-14, 10, 42});
    mother_leg(r, "legr2", "legl2", {-22, 52, 20}, {-41, 64, 31}, {-50, 10, 35});
    for (float x : {-34.f, -20.f, -6.f})
        for (float z : {-12.f, 12.f})
            rope(r, {.part = "body", .at = {x, 60, z}, .length = 18, .colour = 0x1C1E1E});
}

// Round ports on the flanks; the armoured one has them shut.
static void mother_ports(Rig& r) {
    // The frame ends on the last leg, so body has to be selected again or the ports would be
    // attached to a foot.
    on(r, "body");
    for (float x : {-18.f, -2.f})
        drum(r, {.from = {x, 84, 26},
                 .to = {x, 84, 33},
                 .shape = {{0, 6.6}, {0.9, 6.6}, {1, 4.6}},
                 .sides = 8,
                 .skin = TRIM,
                 .both = true});
    stencil(r, {.text = "08", .at = {-19, 101, 31}, .size = 2});
}

// Armoured: slabs bolted over the belly, caps on head, neck and thighs.
static void mother_plates(Rig& r) {
    // Replaces the hull colour given in broodmother(). The plates hang from head, body and the
    // first and last legs, so they follow those parts in motion.
    r.hull = 0x443C38;
    part(r, "plate0", "head", {34, 92, 0});
    slab(r, {.side = {{21, 93}, {25, 99}, {37, 100.4}, {50, 93.6}, {49, 91}, {36, 96}},
             .across = {-11, 11},
             .bevel = 1});
    part(r, "plate1", "body", {18, 84, 0});
    box(r, {.x = {15, 22},
            .y = {74, 92},
            .z = {-11, 11},
            .top = {.x = {12, 19}, .z = {-9, 9}},
            .bevel = 1.4});
    part(r, "plate2", "body", {6, 104, 0});
    beam(r,
         {.from = {-3, 118, 0}, .to = {17, 102, 0}, .shape = {{0, 30, 5}, {1, 22, 5}}, .cut = 0.5});
    part(r, "plate3", "body", {-20, 110, 0});
    // A T seen from above. The stem is about 5 wide to each side and passes between the mortars,
    // and the crossbar starts at x -26, behind their rear edge at x -24. Widening either would run
    // into the mortars or their lids.
    slab(r, {.plan = {{-4, -5},
                      {-4, 5},
                      {-26, 5.6},
                      {-27, 19},
                      {-37, 15},
                      {-37, -15},
                      {-27, -19},
                      {-26, -5.6}},
             .across = {110, 120.5},
             .bevel = 1.4});
    part(r, "plate4", "body", {-44, 84, 0});
    beam(
        r,
        {.from = {-41, 109, 0}, .to = {-52, 91, 0}, .shape = {{0, 30, 5}, {1, 22, 5}}, .cut = 0.5});
    pair(r, "plate5", "plate6", "body", {-12, 86, 26});
    // Covers the flank out to z 36, past the ports' outer end at z 33, which is why this rank is
    // built without them. The number therefore moves from z 31 to the plate's face at z 36.
    slab(
        r,
        {.side = {{-25, 103}, {1, 103}, {5, 96}, {5, 76}, {1, 69}, {-25, 69}, {-29, 76}, {-29, 96}},
         .across = {27, 36},
         .bevel = 2});
    stencil(r, {.text = "08", .at = {-19, 94, 36}, .size = 2});
    part(r, "plate7", "body", {-36, 66, 0});
    beam(r,
         {.from = {-31, 56, 0}, .to = {-50, 70, 0}, .shape = {{0, 30, 5}, {1, 22, 5}}, .cut = 0.5});
    // Lies along the front thigh, roughly 5 to 7 above the line from hip to knee. The rear thigh
    // gets the same below; the middle pair has no cap.
    pair(r, "plate8", "plate9", "legr0", {26, 58, 25});
    beam(r, {.from = {18, 59, 24}, .to = {34, 69, 34}, .shape = {{0, 12, 6}, {1, 12, 6}}});
    pair(r, "plate10", "plate11", "legr2", {-30, 58, 25});
    beam(r, {.from = {-22, 59, 24}, .to = {-38, 69, 33}, .shape = {{0, 12, 6}, {1, 12, 6}}});
}

// Champion, also the giant: a comb of blades along the back, ribs that hold it, a row of lights
// between them.
static void mother_crest(Rig& r) {
    r.hull = 0x3A3230;
    r.rust = 0.1;
    r.finest = 2;
    part(r, "comb", "body", {-14, 112, 0});
    for (int i = 0; i < 5; ++i) {
        // Blades step back by 11, from x 4 to x -40. Feet are at y 114, 115, 115, 115 and 108,
        // following the belly as it drops to the rear, and tops at 127, 134, 134, 127 and 119, so
        // the comb peaks at the second and third blade.
        const float x = 4 - 11.f * i, y = i == 4 ? 108 : 115 - (i == 0),
                    top = i == 1 || i == 2 ? 134
                          : i == 4         ? 119
                                           : 127;
        slab(r, {.side = {{x - 4, y}, {x + 4, y}, {x - 5, top}, {x - 8, top + 1}},
                 .across = {-1.2, 1.2},
                 .skin = STEEL});
    }
    // Tints just the tips. The last blade reaches only y 120 and stays plain steel.
    paint(r, {.skin = AMBER, .y = {125, 140}});
    pair(r, "rib_r", "rib_l", "body", {-14, 100, 24});
    for (float x : {4.f, -26.f}) {
        beam(r, {.from = {x, 116.4, 3},
                 .to = {x - 1, 103, 28},
                 .shape = {{0, 3.4, 4}, {1, 4.4, 4.6}},
                 .skin = TRIM});
        // Starts at y 105, above the end of the upper piece at y 103, so the two overlap at the
        // bend.
        beam(r, {.from = {x - 1, 105, 26},
                 .to = {x - 3, 70, 31},
                 .shape = {{0, 4.4, 4.6}, {1, 1.4, 1.6}},
                 .skin = TRIM});
        beam(r, {.from = {x - 1, 102, 26},
                 .to = {x - 9, 118, 40},
                 .shape = {{0, 4, 5}, {1, 0.6, 0.8}},
                 .skin = STEEL});
    }
    for (int i = 0; i < 3; ++i)
        lamp(r, {.at = {5.6f - 0.6f * i, 97.f - 8.5f * i, 27.4f + 1.2f * i},
                 .wide = 2.4,
                 .high = 4.4,
                 .glow = 0xFFB040,
                 .frame = 0.6});
}

// Defines named poses first, then clips that refer to them. Text is a list split by semicolons,
// each item being a pose name or a part with its offsets. Paired parts are written without their
// side: leg0_foot stands for legr0_foot and legl0_foot, armor for both leaves. An empty row is the
// rest pose. Each windup ends on exactly the row its attack starts with, so edit both together or
// the change of clip will jump.
static void mother_clips(Rig& r) {
    pose(r, "reared",
         "chassis x-30 y-24 nod4; body nod10; head nod-36; leg0_foot x-27 y36 z-8 nod76; leg1_foot "
         "x-4 y0.7 z10; leg2_foot x-26 y0.7 z6");
    pose(r, "driven",
         "chassis x9 y-12 nod-12; body nod-6; head nod16; leg0_foot x17 z-12; spout nod20 y6; "
         "leg1_foot y0.9 z6; leg2_foot x-14 y0.9 z4");
    pose(r, "spread", "leg0_foot x3 z5; leg1_foot z7; leg2_foot x-3 z5");
    pose(r, "open", "armor x-4 z15 yaw48");
    // Built from spread and open, so a change to either also changes this pose and the clips that
    // use it. The feet move outward while the chassis drops by 14.
    pose(r, "brooding", "spread; open; chassis y-14; body nod4; head nod22 y4; spout nod24 x5 y1");
    pose(r, "aiming",
         "spread; chassis x1 y-9 nod-5; body nod-9; head nod24 y-3; armor x-2 z10 yaw30; spout "
         "nod44 x12 y5; lid nod170");
    pose(r, "sunk",
         "chassis x3 y-27 nod-3 roll8; body nod-4 y-5 roll5 yaw-8; head nod-30 yaw14; spout y14 "
         "nod36 x-6; leg0_foot x16 z14; leg1_foot z20; leg2_foot x-14 z14; armor z5 y6 yaw15");

    // The last row repeats the first and is reached at 1.8 s, so the head is already back in place
    // when the loop restarts at 2 s.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, "head yaw-12 nod-10"},
                      {0.6, "head yaw-12 nod-10"},
                      {0.85, "head yaw16 nod-6", SETTLE},
                      {1.5, "head yaw16 nod-6"},
                      {1.8, "head yaw-12 nod-10", SETTLE}},
             .waves = {{"chassis y-1"},
                       {"body nod1.4 y0.8", 1, 0.15},
                       {"spout nod4", 1, 0.4},
                       {"lid nod6", 2, 0.3}}});
    clip(r, {.name = "walk",
             .seconds = 2.3,
             .loop = true,
             .keys = 34,
             .rows = {{0, "chassis y-3; head nod-4"}},
             .waves = {{"chassis y1.2", 2, 0.55},
                       {"chassis z-1.6 roll-1.6"},
                       {"body roll2 yaw2.5", 1, 0.2},
                       {"head nod4", 2, 0.4},
                       {"spout nod4", 2, 0.5}},
             .events = {{0, "step"}, {1.15, "step"}},
             .gait = {.ground = 80,
                      .planted = 0.5,
                      .lift = 15,
                      .toe = 14,
                      .feet = {{"legr0_foot", 0},
                               {"legl1_foot", 0},
                               {"legr2_foot", 0},
                               {"legl0_foot", 0.5},
                               {"legr1_foot", 0.5},
                               {"legl2_foot", 0.5}}}});
    clip(r, {.name = "alert",
             .seconds = 0.9,
             .rows = {{0, "head nod-14"},
                      {0.3, "chassis y-4; head nod-20 y-2"},
                      {0.6, "chassis y5; body nod5; head nod10 x3 y8; lid nod30", SETTLE},
                      {0.9, "chassis y4; body nod4; head nod6 x3 y8"}},
             .events = {{0.6, "lock"}}});
    clip(r, {.name = "windup_claw",
             .seconds = 0.75,
             .keys = 20,
             .rows = {{0, ""},
                      {0.1, "chassis x4 y-5"},
                      {0.3, "reared", BRAKE},
                      {0.75, "reared; chassis x-1; leg0_foot y2"}}});
    // The hit event shares its time with the driven row, the moment the claws arrive. Move one and
    // the other must follow.
    clip(r, {.name = "attack_claw",
             .seconds = 0.75,
             .keys = 26,
             .rows = {{0, "reared; chassis x-1; leg0_foot y2"},
                      {0.09, "reared; chassis x2; leg0_foot y5"},
                      {0.2, "driven", STRIKE},
                      {0.32, "driven; chassis y2"},
                      {0.75, ""}},
             .events = {{0.2, "hit"}}});
    clip(r, {.name = "windup",
             .seconds = 1.2,
             .rows = {{0, ""},
                      {0.26, "chassis y-13; spout nod22 x5 y1; armor x1", SETTLE},
                      {0.5, "brooding", SETTLE},
                      {1.2, "brooding; chassis y-1"}}});
    // Two launches, each on the peak of a lurch: first to one side at 0.21 s, then mirrored at
    // 0.385 s. The clip ends still in brooding, not at rest.
    clip(r, {.name = "attack",
             .seconds = 0.7,
             .keys = 16,
             .rows = {{0, "brooding; chassis y-1"},
                      {0.21, "brooding; chassis x4 y5 z4; body roll9 yaw12", STRIKE},
                      {0.28, "brooding; chassis x2 y2; body yaw3"},
                      {0.385, "brooding; chassis x4 y5 z-4; body roll-9 yaw-12", STRIKE},
                      {0.7, "brooding", SETTLE}},
             .events = {{0.21, "launch"}, {0.385, "launch"}}});
    clip(r, {.name = "windup_gun",
             .seconds = 0.65,
             .keys = 12,
             .rows = {{0, ""}, {0.28, "aiming", SETTLE}, {0.65, "aiming; body nod-1"}}});
    clip(r, {.name = "attack_gun",
             .seconds = 0.3,
             .keys = 12,
             .rows = {{0, "aiming; body nod-1"},
                      {0.05, "aiming; chassis x-3; spout x-7 nod5", BRAKE},
                      {0.15, "aiming; chassis x-1; spout x-1 nod-3"},
                      {0.3, "aiming", SETTLE}},
             .events = {{0.05, "fire"}}});
    // The leaves close in stages, yaw 24, 16, 10, then shut, and the lock event falls on the row
    // where they meet at 0.8 s.
    clip(r, {.name = "reload",
             .seconds = 1,
             .rows = {{0, "chassis y-4; armor x-2 z8 yaw24"},
                      {0.25, "chassis y2; body y2 nod4; armor x-2 z8 yaw24; spout nod-8"},
                      {0.45, "chassis y-4; armor x-1 z5 yaw16; spout nod-14"},
                      {0.62, "chassis y2; body y2 nod4; armor z4 yaw10; spout nod-8"},
                      {0.8, "chassis y-2; armor x0.5", STRIKE},
                      {1, ""}},
             .events = {{0.8, "lock"}}});
    hurt(r, 1.1);
    clip(r,
         {.name = "death",
          .seconds = 1.8,
          .rows = {{0, ""},
                   {0.25,
                    "chassis x-4 y6 nod8 roll-4; body nod6; head nod26; armor z10 yaw40; lid nod25",
                    BRAKE},
                   {0.55,
                    "spread; chassis y-12 roll4 nod-4; body roll-4; head nod-10; armor z5 yaw20; "
                    "spout nod20"},
                   {1.05, "sunk", STRIKE},
                   {1.2, "sunk; chassis y4 roll-3; head nod12", BRAKE},
                   {1.45, "sunk", STRIKE}}});
}

// Ports and plates exclude each other, the champion keeps the ports under its ribs, and only the
// common rig carries clips. Additions must follow mother_frame, whose parts they name as parents
// and whose colour settings they override.
static Rig broodmother(Rank rank) {
    Rig r{.name = "boss_broodmother",
          .hull = 0x5E5048,
          .texture = 256,
          .finest = 1.25,
          .rust = 0.4,
          .smooth = 34};
    mother_frame(r);
    if (rank != ARMOURED) mother_ports(r);
    if (rank == ARMOURED) mother_plates(r);
    if (rank == CHAMPION) mother_crest(r);
    if (rank == COMMON) mother_clips(r);
    return r;
}

// Every rig keeps the same internal name; the three results are told apart by the name passed to
// make.
void make_boss_broodmother(Maker& make) {
    make("boss_broodmother", broodmother(COMMON));
    make("boss_broodmother_armoured", broodmother(ARMOURED));
    make("boss_broodmother_champion", broodmother(CHAMPION));
}
