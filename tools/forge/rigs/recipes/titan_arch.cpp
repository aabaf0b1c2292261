/*
 * Builds the shape and the motion of a walking bridge in one Rig and passes it to a Maker under
 * its name. part and pair open a named part with a parent and a pivot, and the shapes after that
 * call land in it, so the order of calls decides what moves with what. The frame comes first, then
 * the legs, then the ropes, since one rope ends on a rear leg. The clips follow and reach parts
 * through names written in text, so a renamed part has to be renamed there too.
 */
#include "../kit.h"
// ARCH TITAN, a bridge that walks: two blocks on four piers, a girder between them, a lens hung
// from a boom, the core under the span.
static void arch_leg(Rig& r, const std::string& end,
                     float s) {  // s: 1 front, -1 rear; the knees point away from the span
    const std::string leg = "leg_" + end, shin = "shin_" + end, foot = "foot_" + end;
    // x counts from the hip and s mirrors it: at(38) is 171 in front and -171 at the rear. The 133
    // must match the hip blocks in arch_frame.
    auto at = [&](float x) { return (133 + x) * s; };
    pair(r, leg + "r", leg + "l", "chassis", {at(0), 282, 58});
    drum(r, {.from = {at(0), 282, 40},
             .to = {at(0), 282, 94},
             .shape = {{0, 30}, {0.84, 30}, {1, 22}},
             .sides = 10});
    beam(r, {.from = {at(0), 282, 66},
             .to = {at(38), 146, 66},
             .shape = {{0, 20}, {1, 18}},
             .skin = IRON});
    beam(r, {.from = {at(4), 268, 69},
             .to = {at(31), 171, 68},
             .shape = {{0, 38, 42}, {0.1, 46, 52}, {0.88, 46, 52}, {1, 36, 40}},
             .cut = 0.25,
             .skin = CLEAN});  // sleeve
    // Thigh and shin measure about 141 and 137 for a hip 268 above the ankle, so the leg is almost
    // straight at rest, with some 10 to spare. Lifting the chassis by more than that would pull
    // the feet off the ground.
    pair(r, shin + "r", shin + "l", leg + "r", {at(38), 146, 66});
    drum(r, {.from = {at(38), 146, 42},
             .to = {at(38), 146, 92},
             .shape = {{0, 20}, {1, 20}},
             .sides = 8});
    beam(r, {.from = {at(38), 146, 67},
             .to = {at(0), 18, 70},
             .shape = {{0, 17}, {1, 15}},
             .skin = IRON});
    beam(r, {.from = {at(35), 128, 67},
             .to = {at(8), 40, 70},
             .shape = {{0, 34, 36}, {0.12, 42, 46}, {0.55, 42, 46}, {0.62, 32, 34}, {1, 30, 32}},
             .cut = 0.25,
             .skin = CLEAN});
    beam(r, {.from = {at(4), 130, 67},
             .to = {at(-18), 32, 70},
             .shape = {{0, 8}, {1, 5}},
             .skin = STEEL});  // ram
    pair(r, foot + "r", foot + "l", shin + "r", {at(0), 14, 70});
    drum(r, {.from = {at(0), 25, 70},
             .to = {at(0), 0.3, 70},
             .shape = {{0, 13}, {0.35, 17}, {0.62, 29}, {0.7, 34}, {1, 34}},
             .sides = 10,
             .skin = TRIM});
    // The foot narrows upward from a rim of radius 34 that starts at y 25 - 0.7 * 24.7 = 7.7, so a
    // range up to 8 takes in the rim and stops below the ankle.
    paint(r, {.skin = AMBER, .y = {-1, 8}});
    limb(r, leg + "r", shin + "r", foot + "r");
}

// Opens no part, so it has to be called while chassis is the open one. Pieces at z 52 are built
// once and repeated at -52 by both. The bay from -62 to 26 stays free of posts and braces for the
// shaft, which stands in its middle at x -18.
static void arch_girder(Rig& r) {
    // The blocks end at x -110 and 92, so the chords run 14 and 12 into them and their ends stay
    // hidden.
    for (float y : {283.f, 387.f})
        beam(r, {.from = {-124, y, 52},
                 .to = {104, y, 52},
                 .shape = {{0, 14, 18}, {1, 14, 18}},
                 .skin = TRIM,
                 .both = true});  // chords
    for (float x : {-108.f, -62.f, 26.f, 86.f})
        beam(r, {.from = {x, 285, 52},
                 .to = {x, 386, 52},
                 .shape = {{0, 8, 9}, {1, 8, 9}},
                 .skin = IRON,
                 .both = true});
    // The first entry spells out std::pair because a bare braced list has no type to deduce; the
    // second takes its type from the first.
    for (auto [a, b] : {std::pair{-108.f, -62.f}, {26.f, 86.f}}) {
        beam(r, {.from = {a, 286, 52},
                 .to = {b, 386, 52},
                 .shape = {{0, 5, 7}, {1, 5, 7}},
                 .skin = IRON,
                 .both = true});
        beam(r, {.from = {b, 286, 52},
                 .to = {a, 386, 52},
                 .shape = {{0, 4, 7}, {1, 4, 7}},
                 .skin = IRON,
                 .both = true});
    }
    box(r, {.x = {-118, 98}, .y = {383, 390}, .z = {-48, 48}, .skin = IRON});  // deck
    for (float x : {-106.f, -86.f, 30.f, 58.f, 86.f})
        beam(r, {.from = {x, 388, 57},
                 .to = {x, 403, 57},
                 .shape = {{0, 1.6}, {1, 1.6}},
                 .skin = STEEL,
                 .both = true});  // rail
    // Two bars leave the rail open from -84 to 28, where the turret stands. They overrun the outer
    // posts by 2: -106 - 2 = -108.
    for (auto [a, b] : {std::pair{-108.f, -84.f}, {28.f, 88.f}})
        beam(r, {.from = {a, 402, 57},
                 .to = {b, 402, 57},
                 .shape = {{0, 1.6}, {1, 1.6}},
                 .skin = STEEL,
                 .both = true});
    drum(r, {.from = {-18, 274, 0},
             .to = {-18, 388, 0},
             .shape = {{0, 48}, {0.16, 48}, {0.2, 38}, {0.8, 38}, {0.84, 44}, {1, 44}},
             .sides = 10,
             .skin = TRIM});  // shaft over the core
}

// Opens a parent before the parts that hang on it. The shaft, the rim, the turret's foot, the core
// and its pulse share the axis x -18, so moving one means moving the others.
static void arch_frame(Rig& r) {
    part(r, "chassis", "-", {0, 282, 0});
    slab(r, {.side = {{-205, 312},
                      {-205, 368},
                      {-186, 393},
                      {-120, 397},
                      {-110, 387},
                      {-110, 300},
                      {-122, 288},
                      {-190, 288}},
             .across = {-62, 62},
             .bevel = 8,
             .slope = 11,
             .skin = CLEAN});
    slab(r, {.side = {{92, 300},
                      {92, 387},
                      {102, 397},
                      {116, 393},
                      {200, 330},
                      {200, 306},
                      {188, 288},
                      {104, 288}},
             .across = {-62, 62},
             .bevel = 8,
             .slope = 11,
             .skin = CLEAN});
    stencil(r, {.text = "08", .at = {-183, 360, 63}, .size = 5.5});
    for (float x : {-133.f, 133.f})
        box(r, {.x = {x - 40, x + 40},
                .y = {262, 294},
                .z = {-46, 46},
                .top = {.x = {x - 62, x + 62}, .z = {-56, 56}},
                .skin = IRON});  // hip blocks
    for (float x : {-111.f, 93.f})
        box(r, {.x = {x - 4, x + 4},
                .y = {294, 391},
                .z = {-56, 56},
                .skin = IRON});  // bulkheads behind the girder
    box(r, {.x = {-212, -200}, .y = {306, 352}, .z = {-40, 40}, .skin = GRILLE});
    arch_girder(r);
    for (auto [a, b] : {std::pair{-112.f, -70.f}, {34.f, 94.f}})
        box(r, {.x = {a, b},
                .y = {256, 282},
                .z = {-50, 50},
                .top = {.z = {-56, 56}},
                .skin = IRON});  // belly trays
    ring(r, {.at = {-18, 264, 0},
             .axis = {0, 1, 0},
             .radius = 46,
             .wide = 13,
             .deep = 26,
             .sides = 12,
             .skin = BRASS});  // rim of the core
    // The boom is part of the chassis, not of the head, so it stays up when the head is let down.
    for (float z : {-34.f, 34.f})
        beam(r, {.from = {90, 392, z},
                 .to = {289, 362, z},
                 .shape = {{0, 9, 16}, {1, 7, 10}},
                 .skin = TRIM});  // boom
    box(r, {.x = {280, 291}, .y = {355, 370}, .z = {-40, 40}, .skin = TRIM});

    part(r, "turret", "chassis", {-18, 394, 0});
    drum(r, {.from = {-18, 388, 0},
             .to = {-18, 401, 0},
             .shape = {{0, 34}, {1, 32}},
             .sides = 12,
             .skin = TRIM});
    slab(r, {.side = {{-74, 404}, {-70, 420}, {-30, 424}, {6, 414}, {10, 400}, {-66, 398}},
             .across = {-26, 26},
             .bevel = 4,
             .skin = CLEAN});
    drum(r, {.from = {-6, 400, 0},
             .to = {0, 424, 0},
             .shape = {{0, 16}, {0.62, 16}, {0.64, 19}, {1, 19}},
             .sides = 10,
             .skin = STEEL});  // mortar
    paint(r, {.skin = SOOT, .x = {-14, 14}, .y = {418, 430}, .z = {-13, 13}});

    part(r, "cooler", "chassis", {-154, 380, 0},
         0.06);  // rises out of the rear block before the beam
    // At rest the box hides in the rear block, whose top is near 393 here. The pose braced lifts
    // it by 56, which brings its lower edge to 390, still inside the block, so no gap opens under
    // it. A higher lift would need a taller box.
    box(r, {.x = {-180, -126}, .y = {334, 398}, .z = {-44, 44}, .skin = GRILLE});
    // This band lies below the block's top at rest and comes into view when the cooler rises.
    paint(r, {.skin = AMBER, .y = {374, 386}});
    box(r, {.x = {-184, -122},
            .y = {394, 402},
            .z = {-48, 48},
            .top = {.x = {-180, -126}, .z = {-44, 44}},
            .skin = TRIM});
    for (float z : {-24.f, 10.f})
        drum(r, {.from = {-162, 398, z},
                 .to = {-170, 418, z},
                 .shape = {{0, 9}, {0.6, 9}, {0.62, 11}, {1, 11}},
                 .sides = 8,
                 .skin = SOOT});  // stacks

    part(r, "head", "chassis", {190, 325, 0}, 0.1);
    slab(r, {.side = {{207, 318},
                      {207, 342},
                      {215, 350},
                      {283, 350},
                      {291, 342},
                      {291, 320},
                      {263, 291},
                      {234, 291}},
             .across = {-30, 30},
             .bevel = 5,
             .slope = 7,
             .skin = CLEAN});
    // The jacks move with the head. Their tops stand about 24 and 32 above the boom's middle line,
    // so after the drop of 28 in braced they still end near it.
    for (float x : {224.f, 276.f})
        beam(r, {.from = {x, 340, 22},
                 .to = {x, 396, 22},
                 .shape = {{0, 6}, {1, 6}},
                 .skin = STEEL,
                 .both = true});  // jacks that let it down
    ring(r, {.at = {277, 305, 0},
             .axis = {1, -1, 0},
             .radius = 17,
             .wide = 6,
             .deep = 8,
             .sides = 10,
             .skin = IRON});
    part(r, "emitter", "head", {268, 300, 0});
    drum(r, {.from = {270, 312, 0},
             .to = {280, 302, 0},
             .shape = {{0, 14}, {0.6, 14}, {1, 9}},
             .sides = 10,
             .glow = 0xFFB070});
    pair(r, "lid_r", "lid_l", "head", {283, 299, 9});  // two shutters, a slit between them
    // The beam climbs along (1, 1), at right angles to the lens axis (1, -1), so the shutter lies
    // flat across the lens. It is 15.4 wide around z 9.6, which puts its inner edge at 1.9 and
    // leaves a slit of 3.8 until lid z17 draws the two apart.
    beam(r, {.from = {270.6f, 286.6f, 9.6f},
             .to = {295.4f, 311.4f, 9.6f},
             .shape = {{0, 9, 4}, {0.25, 15.4f, 4}, {0.75, 15.4f, 4}, {1, 9, 4}},
             .skin = TRIM});

    part(r, "core", "chassis", {-18, 262, 0});
    for (int i = 0; i < 8; ++i) {  // a dish of panes that look down
        float w = i * 0.7853982f;
        // Position and yaw take the same step of 45 degrees, one in radians and one in degrees:
        // for i = 2 the pane sits at z 25 with yaw 270. The f in 180.f makes the sum a float,
        // since braces refuse to narrow an int that is not constant.
        lamp(r, {.at = {-18 + 25 * cosine(w), 263, 25 * sine(w)},
                 .wide = 17,
                 .high = 24,
                 .glow = 0xFF1219,
                 .yaw = i * 45 + 180.f,
                 .nod = -48,
                 .frame = 1.5});
    }
    part(r, "pulse", "core", {-18, 268, 0});
    drum(r, {.from = {-18, 280, 0},
             .to = {-18, 244, 0},
             .shape = {{0, 8}, {0.25, 17}, {0.5, 20}, {0.75, 17}, {1, 8}},
             .glow = 0xFFD0B0});

    arch_leg(r, "f", 1);
    arch_leg(r, "b", -1);
    for (float z : {-48.f, 48.f}) {  // cables in long bows
        rope(r, {.part = "chassis",
                 .at = {-108, 258, z},
                 .length = 96,
                 .links = 8,
                 .thick = 3,
                 .to = "chassis",
                 .end = {-64, 258, z}});
        rope(r, {.part = "chassis",
                 .at = {92, 258, z},
                 .length = 92,
                 .links = 8,
                 .thick = 3,
                 .to = "chassis",
                 .end = {36, 258, z}});
        // The ends are about 21 apart at rest. The rest of the 88 is slack for the head, which
        // drops by 28 in braced and by 52 in wreck.
        rope(r, {.part = "chassis",
                 .at = {196, 312, z * 0.5f},
                 .length = 88,
                 .links = 8,
                 .thick = 3.4,
                 .to = "head",
                 .end = {216, 306, z * 0.4f}});
        rope(r, {.part = "chassis",
                 .at = {-190, 300, z},
                 .length = 150,
                 .links = 9,
                 .thick = 3,
                 .to = z > 0 ? "leg_br" : "leg_bl",
                 .end = {-120, 214, z > 0 ? 50.f : -50.f}});
    }
}

// Poses and rows are text: a part, then its offsets from rest. A name without its side, such as
// lid or leg_f, stands for both twins. Offsets on one part add up, so pushed, built on braced, has
// the chassis at x 4 - 13 = -9, y -14 + 3 = -11 and nod -8 + 4 = -4.
static void arch_clips(Rig& r) {
    pose(r, "braced", "chassis x4 y-14 nod-8; head y-28 nod7; lid z17; cooler y56; turret nod-4");
    pose(r, "pushed", "braced; chassis x-13 y3 nod4; head nod1");
    pose(r, "knelt",
         "chassis x20 y-110 nod-17; head y-24 nod-8; turret nod-8; leg_f roll50; leg_b roll-20");
    pose(r, "wreck",
         "chassis x8 y-170 nod-4 roll2; head y-52 nod-12 roll5; cooler y18 roll5; turret nod-14 "
         "yaw30 roll-6; leg_f roll88; leg_b roll-88");

    // The first and last rows are alike, so the loop closes without a jump, and equal neighbours
    // such as 0 and 0.9 hold the turret still. The waves run on top in whole cycles, which keeps
    // them closed as well.
    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .rows = {{0, "turret yaw-35; head yaw-6"},
                      {0.9, "turret yaw-35; head yaw-6"},
                      {1.7, "turret yaw40; head yaw8", SETTLE},
                      {2.9, "turret yaw40; head yaw8"},
                      {3.7, "turret yaw-35; head yaw-6", SETTLE}},
             .waves = {{"chassis y-3", 2},
                       {"chassis z5 roll0.8"},
                       {"chassis nod0.5", 1, 0.25},
                       {"head y-2", 2, 0.2}}});
    // The feet start a quarter of the loop apart, 7.2 / 4 = 1.8 seconds, which is also the spacing
    // of the step events. A foot is up for 1 - 0.78 = 0.22 of the loop, less than that quarter, so
    // at least three piers carry the bridge at any time. ground and stride hold the same 160 and
    // have to change together. The row lowers the chassis by 9 because the nearly straight legs
    // would have little reach otherwise.
    clip(
        r,
        {.name = "walk",
         .seconds = 7.2,
         .loop = true,
         .keys = 60,
         .rows = {{0, "chassis y-9"}},
         .waves = {{"chassis y2.4", 4, 0.55},
                   {"chassis z-5 roll-1.2", 1, 0.1},
                   {"chassis nod1", 2, 0.15},
                   {"head y-4 nod1.5", 4, 0.3},
                   {"turret yaw-14"}},
         .events = {{0, "step"}, {1.8, "step"}, {3.6, "step"}, {5.4, "step"}},
         .gait = {.ground = 160,
                  .planted = 0.78,
                  .lift = 42,
                  .toe = 5,
                  .feet = {{"foot_fr", 0}, {"foot_bl", 0.25}, {"foot_fl", 0.5}, {"foot_br", 0.75}}},
         .stride = 160});
    // An empty row is the rest pose. A row starts from rest, not from the row before it, so pushed
    // is repeated all through the shake, and the small offsets change sign around it every 0.3
    // seconds.
    clip(r, {.name = "beam",
             .seconds = 4,
             .keys = 60,
             .rows = {{0, ""},
                      {0.6, "chassis y4 nod2; head y-8; cooler y5; turret nod-2"},
                      {1.2, "braced", SETTLE},
                      {1.5, "braced; chassis y-1"},
                      {1.62, "pushed", BRAKE},
                      {1.9, "pushed; chassis x-1 y1; head nod1"},
                      {2.2, "pushed; chassis x1 y-1; head nod-1"},
                      {2.5, "pushed; chassis x-2 y1; head nod1"},
                      {2.8, "pushed; chassis x1 y-1; head nod-1"},
                      {3.1, "pushed; chassis x-2 y1; head nod1"},
                      {3.5, "pushed; chassis x-1"},
                      {4, "", GLIDE}}});
    clip(r, {.name = "hurt",
             .seconds = 1,
             .keys = 14,
             .rows = {{0, ""},
                      {0.1, "core y7 roll6 nod-5; turret nod12 yaw14 roll-6", BRAKE},
                      {0.35, "core y-3 roll-4; turret nod-6 yaw-8 roll4"},
                      {0.6, "core y1.5; turret nod3 yaw3"},
                      {1, ""}}});
    // The thud belongs to the row at 3.4, where wreck is first reached, and has to move with it.
    // The row at 3.58 lifts the chassis from -170 to -165 and the next drops it back, a short
    // bounce.
    clip(r,
         {.name = "die",
          .seconds = 4,
          .keys = 56,
          .rows = {{0, ""},
                   {0.5, "chassis x-8 y3 nod5 roll-2; head y-10 nod8; turret nod12 yaw-20", BRAKE},
                   {1.7, "knelt", STRIKE},
                   {1.95, "knelt; chassis y5 nod2; head nod5", BRAKE},
                   {2.4, "knelt; chassis roll-3"},
                   {3.4, "wreck", STRIKE},
                   {3.58, "wreck; chassis y5 nod1; head y6", BRAKE},
                   {3.85, "wreck", STRIKE}},
          .events = {{3.4, "thud"}}});
}

static Rig titan_arch() {
    // The named fields must keep the order in which the kit declares them, or C++ rejects the
    // list. The same holds for the shapes and clips above.
    Rig r{.name = "titan_arch",
          .hull = 0x3E4248,
          .clean = 0x525A64,
          .texture = 256,
          .finest = 0.9,
          .rust = 0.5};
    arch_frame(r);
    arch_clips(r);
    return r;
}

void make_titan_arch(Maker& make) {
    make("titan_arch", titan_arch());
}
