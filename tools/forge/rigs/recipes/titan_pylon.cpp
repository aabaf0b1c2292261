/*
 * Builds a walking pylon as a Rig: a tree of named parts, solids drawn on them, ropes between
 * them, then poses and clips that move them. Solids carry no part name, so they belong to the part
 * or pair declared last, and the order of calls decides what moves with what. Positions count from
 * the floor in the space of the whole figure, not from the part's pivot, with positive x ahead.
 * Right limbs are drawn at positive z and pair covers the left. The frame comes before the clips,
 * whose rows call parts by name.
 */
#include "../kit.h"
// PYLON TITAN, a power mast on two stilts: one taper of girders from hip to tip, insulators on its
// yoke, the lens before, the core behind.
static Spot pylon_half(float y) {
    // Here k runs from 0 at height 192 to 1 at 404, so the half widths shrink from 29 by 28 to 13
    // by 13. At 298, k is 0.5 and they are 21 by 20.5. The second member of the Spot is a width
    // along z, though it is called y.
    float k = (y - 192) / 212;
    return {29 - 16 * k, 28 - 15 * k};
}  // half widths of the mast at a height

// The frame is laid at the high end only; the low end rests on the bay or body beneath. Bays that
// touch, as 212 to 256 and 256 to 298, therefore share one frame instead of doubling it.
static void pylon_bay(Rig& r, float low, float high) {  // a frame and crosses on all four sides
    Spot a = pylon_half(low), b = pylon_half(high);
    beam(r, {.from = {-b.x, high, b.y},
             .to = {b.x, high, b.y},
             .shape = {{0, 4.6}, {1, 4.6}},
             .skin = TRIM,
             .both = true});
    for (float s : {1.f, -1.f}) {
        beam(r, {.from = {b.x * s, high, -b.y},
                 .to = {b.x * s, high, b.y},
                 .shape = {{0, 4.6}, {1, 4.6}},
                 .skin = TRIM});
        // Front and back halves of a cross come from the loop and from both: s sends a girder from
        // either corner to the opposite one above, and both repeats it at negative z.
        beam(r, {.from = {a.x * s, low, a.y},
                 .to = {-b.x * s, high, b.y},
                 .shape = {{0, 3}, {1, 3}},
                 .skin = IRON,
                 .both = true});
        // On these sides x keeps its sign and z changes it, so the girder and its copy from both
        // make the cross by themselves.
        beam(r, {.from = {a.x * s, low, a.y},
                 .to = {b.x * s, high, -b.y},
                 .shape = {{0, 3}, {1, 3}},
                 .skin = IRON,
                 .both = true});
    }
}

// The rails stand half to either side of the line in z and close to 0.8 of that at the far end.
// They are deepest at 0.3 of the way: a deep of 13 gives 9.1, then 15.6, then 9.1.
static void pylon_ladder(Rig& r, Vec from, Vec to, float half,
                         float deep) {  // a leg of two rails with crosses between
    const Vec side{0, 0, half};
    for (float s : {1.f, -1.f})
        beam(r, {.from = from + side * s,
                 .to = to + side * (0.8f * s),
                 .shape = {{0, 5, deep * 0.7f}, {0.3, 6, deep * 1.2f}, {1, 5, deep * 0.7f}},
                 .skin = CLEAN});
    // The step of 0.32 matches the gap between the two starts, so the crosses cover 0.18 to 0.5
    // and 0.5 to 0.82 and meet without overlap, leaving the joints at both ends free.
    for (float t : {0.18f, 0.5f}) {
        beam(r, {.from = mix(from, to, t) + side,
                 .to = mix(from, to, t + 0.32f) - side,
                 .shape = {{0, 4, 5}, {1, 4, 5}},
                 .skin = IRON});
        beam(r, {.from = mix(from, to, t) - side,
                 .to = mix(from, to, t + 0.32f) + side,
                 .shape = {{0, 4, 5}, {1, 4, 5}},
                 .skin = IRON});
    }
    beam(r, {.from = mix(from, to, 0.06f),
             .to = mix(from, to, 0.94f),
             .shape = {{0, 5}, {1, 4}},
             .skin = STEEL});  // ram between them
}

// The insulator hangs 5 inside the tip. With y 280, tip 78 and drop 44 it runs from 280 down to
// 236 at z 73. The cables in pylon_frame start from that lower end with the numbers written out,
// so a change to these arguments must be carried over there.
static void pylon_arm(Rig& r, float y, float tip,
                      float drop) {  // a tapering bracket and the insulator under its tip
    beam(r, {.from = {0, y + 5, 8},
             .to = {0, y, tip},
             .shape = {{0, 18, 7}, {1, 6, 5}},
             .skin = CLEAN});
    beam(r, {.from = {0, y - 12, 8},
             .to = {0, y - 1, tip - 4},
             .shape = {{0, 12, 5}, {1, 4, 4}},
             .skin = TRIM});
    std::vector<Station> discs{{0, 2.4}};
    // Four wide discs with narrow necks between. The stations must rise from 0 to 1: the first
    // disc lies at 0.25 / 4.2 = 0.06, the last neck at 3.45 / 4.2 = 0.82, short of the closing
    // station at 1. More discs need a larger divisor.
    for (int i = 0; i < 4; ++i)
        for (auto [t, wide] : {std::pair{0.1f, 8.f}, {0.3f, 3.f}})
            discs.push_back({(i + t + 0.15f) / 4.2f, wide});
    discs.push_back({1, 3});
    drum(r, {.from = {0, y, tip - 5},
             .to = {0, y - drop, tip - 5},
             .shape = discs,
             .sides = 6,
             .skin = STEEL});
}

static void pylon_tower(Rig& r) {
    part(r, "tower", "chassis", {0, 205, 0});
    drum(r, {.from = {0, 200, 0},
             .to = {0, 212, 0},
             .shape = {{0, 22}, {1, 20}},
             .sides = 10,
             .skin = RUBBER});
    for (float s : {1.f, -1.f})
        beam(r, {.from = {29 * s, 206, 28},
                 .to = {13 * s, 406, 13},
                 .shape = {{0, 11}, {1, 7}},
                 .skin = CLEAN,
                 .both = true});  // corner posts
    // The gap from 298 to 362 is left for the lamp house, whose outline fills 302 to 364.
    for (auto [low, high] : {std::pair{212.f, 256.f}, {256.f, 298.f}, {362.f, 402.f}})
        pylon_bay(r, low, high);
    // The outline stays just within the girders fore and aft: at 246 it reaches 24, where
    // pylon_half gives 24.9.
    slab(r, {.side = {{-26, 214}, {-24, 246}, {-16, 254}, {16, 254}, {24, 246}, {26, 214}},
             .across = {-25, 25},
             .bevel = 3,
             .skin = CLEAN});  // engine house
    stencil(r, {.text = "07", .at = {26, 243, 11}, .size = 3, .side = FRONT});
    box(r, {.x = {-36, -24}, .y = {216, 244}, .z = {-17, 17}, .skin = GRILLE});
    drum(r, {.from = {0, 250, 0},
             .to = {0, 404, 0},
             .shape = {{0, 9}, {1, 7}},
             .sides = 8,
             .skin = RUST});  // conduit
    slab(r, {.side = {{-17, 302}, {-17, 354}, {-10, 364}, {12, 364}, {18, 354}, {18, 302}},
             .across = {-18, 18},
             .bevel = 3,
             .skin = CLEAN});  // lamp house
    drum(r, {.from = {10, 345, 0},
             .to = {33, 345, 0},
             .shape = {{0, 15}, {0.5, 17}, {1, 17}},
             .sides = 10,
             .skin = CLEAN});
    // With s at 1 and -1 the bars centre on 347 and 293 in height and on 27 and -27 in z, a square
    // round height 320, where the core has its pivot. They reach back to x -37, past the panes at
    // -30, so the core sits sunk in its frame.
    for (float s : {1.f, -1.f}) {  // frame of the core
        box(r, {.x = {-37, -10},
                .y = {320 + 27 * s - 4, 320 + 27 * s + 4},
                .z = {-31, 31},
                .skin = BRASS});
        box(r, {.x = {-37, -10}, .y = {291, 349}, .z = {27 * s - 4, 27 * s + 4}, .skin = BRASS});
    }
    box(r, {.x = {-25, -12}, .y = {294, 346}, .z = {-26, 26}, .skin = SOOT});
    box(r, {.x = {-13, 13},
            .y = {396, 408},
            .z = {-38, 38},
            .top = {.x = {-9, 9}},
            .skin = TRIM});  // rack of five missiles
    // Tubes stand 16 apart, and the outer ones at 32 still fit on the rack, which ends at 38. The
    // stations 0.5 and 0.52 lie close together to make a sharp step to the thicker head.
    for (float z : {-32.f, -16.f, 0.f, 16.f, 32.f})
        drum(r, {.from = {5, 402, z},
                 .to = {7, 424, z},
                 .shape = {{0, 5}, {0.5, 5}, {0.52, 6.4}, {1, 6.4}},
                 .sides = 6,
                 .skin = SOOT});
}

static void pylon_frame(Rig& r) {
    part(r, "chassis", "-", {0, 195, 0});
    slab(r, {.side = {{-28, 190}, {-24, 204}, {24, 204}, {28, 190}, {14, 180}, {-14, 180}},
             .across = {-23, 23},
             .bevel = 4,
             .skin = TRIM});
    // The tower must be declared before the emitter, lids, core, yoke, boughs and mast that hang
    // from it.
    pylon_tower(r);

    part(r, "emitter", "tower", {30, 345, 0});
    drum(r, {.from = {28, 345, 0},
             .to = {35, 345, 0},
             .shape = {{0, 13}, {0.6, 13}, {1, 8}},
             .sides = 10,
             .glow = 0xFFB070});
    // The lids start 2 above and below the middle, leaving a slit of 4. The pose locked moves them
    // 13 apart either way, which widens it to 30 and bares the emitter behind.
    for (float s : {1.f, -1.f}) {
        part(r, s > 0 ? "lid_1" : "lid_2", "tower", {36, 345 + 8 * s, 0});
        beam(r, {.from = {37, 345 + 2.f * s, 0},
                 .to = {37, 345 + 18 * s, 0},
                 .shape = {{0, 32, 3}, {0.5, 30, 3}, {1, 14, 3}},
                 .skin = TRIM});
    }
    part(r, "core", "tower", {-26, 320, 0});
    // The upper and lower panes tilt by nod and the side ones by yaw, 36 degrees each with the
    // sign of s, so the four lean against one another as a dish.
    for (float s : {1.f, -1.f}) {  // a dish of four panes that look back
        lamp(r, {.at = {-30, 320 + 16 * s, 0},
                 .wide = 27,
                 .high = 16,
                 .glow = 0xFF1219,
                 .yaw = 180,
                 .nod = -36 * s,
                 .frame = 1.2});
        lamp(r, {.at = {-30, 320, 16 * s},
                 .wide = 16,
                 .high = 27,
                 .glow = 0xFF1219,
                 .yaw = 180 + 36 * s,
                 .frame = 1.2});
    }
    part(r, "pulse", "core", {-22, 320, 0});
    drum(r, {.from = {-31, 302, 0},
             .to = {-31, 338, 0},
             .shape = {{0, 4}, {0.2, 8}, {0.8, 8}, {1, 4}},
             .sides = 8,
             .glow = 0xFFD0B0});

    part(r, "yoke", "tower", {0, 277, 0});
    box(r, {.x = {-27, 27}, .y = {270, 284}, .z = {-26, 26}, .skin = TRIM});
    // The arms hang from the yoke and the boughs from the tower, so a jolt of the yoke alone, as
    // in the clip hurt, swings the arms and leaves the boughs still.
    pair(r, "arm_r", "arm_l", "yoke", {0, 277, 24}, 0.08);
    pylon_arm(r, 280, 78, 44);

    pair(r, "bough_r", "bough_l", "tower", {0, 392, 10}, 0.12);
    pylon_arm(r, 394, 56, 34);

    part(r, "mast", "tower", {0, 408, 0}, 0.1);
    beam(r, {.from = {-4, 404, 0}, .to = {-4, 450, 0}, .shape = {{0, 6}, {1, 2.4}}, .skin = STEEL});
    lamp(r, {.at = {-2, 436, 0}, .wide = 7, .high = 7, .glow = 0xFF5030, .frame = 1.4});

    pair(r, "leg_r", "leg_l", "chassis", {0, 195, 30});
    drum(r, {.from = {0, 195, 20}, .to = {0, 195, 50}, .shape = {{0, 15}, {1, 15}}, .sides = 8});
    // The leg goes forward to a knee at x 26 and the shin comes back to 0. The rails end here at
    // 0.8 * 11 = 8.8 from the middle, which is why the shin below starts with 9.
    pylon_ladder(r, {0, 195, 35}, {26, 102, 38}, 11, 13);
    pair(r, "shin_r", "shin_l", "leg_r", {26, 102, 37});
    drum(r, {.from = {26, 102, 22}, .to = {26, 102, 54}, .shape = {{0, 12}, {1, 12}}, .sides = 8});
    pylon_ladder(r, {26, 102, 38}, {0, 17, 44}, 9, 11);
    pair(r, "foot_r", "foot_l", "shin_r", {0, 13, 44});
    // Both blocks centre on z 44, the z of the foot's pivot, and the upper one starts at 9, inside
    // the lower one's 10, so no gap shows.
    box(r, {.x = {-27, 27},
            .y = {0.3, 10},
            .z = {18, 70},
            .top = {.x = {-24, 24}, .z = {21, 67}},
            .skin = AMBER});  // footing
    box(r, {.x = {-22, 22},
            .y = {9, 23},
            .z = {23, 65},
            .top = {.x = {-9, 9}, .z = {34, 54}},
            .skin = TRIM});
    limb(r, "leg_r", "shin_r", "foot_r");

    // Lengths must exceed the span or there is no bow: bough to arm is about 88 for a cable of
    // 118, arm to chassis about 72 for 96. The arms and boughs shift in the clips, so the slack is
    // also their room to move.
    for (float s : {1.f, -1.f}) {  // cables in long bows
        const std::string end = s > 0 ? "_r" : "_l";
        rope(r, {.part = "bough" + end,
                 .at = {0, 360, 51 * s},
                 .length = 118,
                 .links = 8,
                 .thick = 2.4,
                 .to = "arm" + end,
                 .end = {0, 276, 76 * s}});
        rope(r, {.part = "arm" + end,
                 .at = {0, 236, 73 * s},
                 .length = 96,
                 .links = 8,
                 .thick = 2.4,
                 .to = "chassis",
                 .end = {-10, 186, 22 * s}});
        rope(r, {.part = "tower",
                 .at = {-15, 296, 20 * s},
                 .length = 110,
                 .links = 8,
                 .thick = 3,
                 .to = "tower",
                 .end = {-30, 220, 14 * s}});
    }
}

static void pylon_clips(Rig& r) {
    // The rise of 6 nearly straightens the legs. From hip to foot pivot is then 188.5, while leg
    // and shin together measure 189.8; a rise of 8 would need 190.5, more than they have. A plain
    // arm or bough means both sides.
    pose(r, "locked",
         "chassis y6 nod-2; tower nod-3; arm yaw-62 out8; bough out38; lid_1 y13; lid_2 y-13; mast "
         "nod-6");
    pose(r, "pushed", "locked; chassis x-5 nod2; tower nod6; arm yaw6; mast nod-8");
    // Arms are set one by one here so that the wreck does not lie evenly. The drop of 168 brings
    // the chassis underside from 180 to 12.
    pose(r, "heap",
         "chassis x-4 y-168 roll6; tower nod5 roll13; mast nod-125 roll20; arm_r yaw-20 out-24; "
         "arm_l yaw12 out14; leg roll80; foot x16 z22");

    // The mast reaches 360 just before the loop closes at 4. That is the same heading as 0, so the
    // sweep runs on instead of winding back.
    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .rows = {{0, "mast yaw0"}, {3.999, "mast yaw360", EVEN}},
             .waves = {{"chassis y-2", 2},
                       {"chassis z4 roll1"},
                       {"tower roll1.4", 1, 0.1},
                       {"tower nod0.8", 1, 0.35},
                       {"arm out3", 2, 0.2},
                       {"bough out2", 2, 0.3}}});
    // The step events at 0 and 2.2 match the feet, which are half a cycle apart: 0.5 * 4.4 = 2.2.
    // With 0.56 of the cycle planted, the two stances overlap and at least one foot is down at any
    // time. Change the length and the second event and the mast's last row must move too.
    clip(r, {.name = "walk",
             .seconds = 4.4,
             .loop = true,
             .keys = 52,
             .rows = {{0, "chassis y-13 nod-2; tower nod-1; mast yaw0"},
                      {4.399, "chassis y-13 nod-2; tower nod-1; mast yaw360", EVEN}},
             .waves = {{"chassis y4", 2, 0.55},
                       {"chassis z11 roll2.4", 1, 0.98},
                       {"tower roll3 yaw5", 1, 0.04},
                       {"chassis yaw-5", 1, 0.25},
                       {"arm out5", 2, 0.2},
                       {"arm yaw6", 2}},
             .events = {{0, "step"}, {2.2, "step"}},
             .gait = {.ground = 194,
                      .planted = 0.56,
                      .lift = 46,
                      .toe = 14,
                      .feet = {{"foot_r", 0}, {"foot_l", 0.5}}},
             .stride = 194});
    // The lids open on the way to locked at 1.15, before the push at 1.62. From there the tower
    // rocks by one degree every 0.3 seconds around pushed, and the last row is empty to return to
    // rest.
    clip(r, {.name = "beam",
             .seconds = 4,
             .keys = 56,
             .rows = {{0, ""},
                      {0.5, "chassis y-12 nod-3; arm yaw14; tower nod3"},
                      {1.15, "locked", SETTLE},
                      {1.5, "locked; chassis y1"},
                      {1.62, "pushed", BRAKE},
                      {1.95, "pushed; tower nod-1"},
                      {2.25, "pushed; tower nod1 roll0.6"},
                      {2.55, "pushed; tower nod-1"},
                      {2.85, "pushed; tower nod1 roll-0.6"},
                      {3.15, "pushed; tower nod-1"},
                      {3.5, "pushed"},
                      {4, ""}}});
    clip(r, {.name = "hurt",
             .seconds = 1,
             .keys = 14,
             .rows = {{0, ""},
                      {0.1, "yoke yaw12 roll7; mast nod22 roll-14", BRAKE},
                      {0.35, "yoke yaw-8 roll-4; mast nod-14 roll9"},
                      {0.65, "yoke yaw3; mast nod6"},
                      {1, ""}}});
    // The thud shares its time with the first row of heap; move them together. The wreck bounces
    // by 6, falls back at 3.85 and stays down, with no row leading back to rest.
    clip(r, {.name = "die",
             .seconds = 4,
             .keys = 56,
             .rows = {{0, ""},
                      {0.5, "chassis y6 nod3; tower nod7; mast nod14; arm out-12", BRAKE},
                      {1.5, "chassis y-30 roll-5; tower roll-9 nod-3; leg roll20; arm out12"},
                      {2.3, "chassis y-44 roll5 nod-4; tower roll9; leg roll35; mast nod-30"},
                      {3.4, "heap", STRIKE},
                      {3.55, "heap; chassis y6 roll-2; tower roll-4; mast nod20", BRAKE},
                      {3.85, "heap", STRIKE}},
             .events = {{3.4, "thud"}}});
}

static Rig titan_pylon() {
    Rig r{.name = "titan_pylon",
          .hull = 0x3E4248,
          .clean = 0x525A64,
          .texture = 256,
          .finest = 1,
          .rust = 0.5};
    // Clips come last because their rows name parts that pylon_frame declares.
    pylon_frame(r);
    pylon_clips(r);
    return r;
}

void make_titan_pylon(Maker& make) {
    make("titan_pylon", titan_pylon());
}
