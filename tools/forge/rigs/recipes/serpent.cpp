/*
 * Builds the four rigs of one jointed creature, with their clips, and passes them to the maker in
 * a single call. The plated bodies take their cross-section from one outline, scaled and stretched
 * along x, and the vented segment is the plain one with more parts on top. Shapes go to the part
 * opened last, so the order of calls decides what moves with what. Clips come after the geometry
 * and find parts by name, so renaming a part means changing the poses and rows too.
 */
#include "../kit.h"
// SERPENT, a train of plated drums that swims through the ground: a drill for a head, five furnaces
// on its back, a sickle for a tail.

static std::vector<Spot> hoop(float k, float lift = 0) {  // cross-section: flat back, narrow belly
    std::vector<Spot> o;
    for (Spot p : {Spot{26, 49},
                   {44, 40},
                   {53, 16},
                   {53, -22},
                   {41, -46},
                   {20, -56},
                   {-20, -56},
                   {-41, -46},
                   {-53, -22},
                   {-53, 16},
                   {-44, 40},
                   {-26, 49}})
        o.push_back({p.x * k, p.y * k + lift});
    return o;
}

static void serpent_shell(Rig& r, float k, Span x) {  // a plated drum, dark at its open end
    // Bevel and slope shrink with k so that small drums keep the look of large ones: at 0.56 they
    // are 2.8 and 4.48.
    slab(r, {.face = hoop(k), .across = x, .bevel = 5 * k, .slope = 8 * k, .skin = CLEAN});
    // The dark lining starts 1 behind the shell's rear end and reaches 9 into it. Being slightly
    // smaller than the shell, it stays hidden from the side.
    slab(r, {.face = hoop(k * 0.985f), .across = {x.a - 1, x.a + 9}, .skin = SOOT});
}

// Leaves "ring" as the open part, so a caller that adds more to the drum has to choose a part
// first.
static void serpent_drum(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {14, -2, 0},
             .to = {51, -2, 0},
             .shape = {{0, 50}, {0.5, 50}, {0.56, 45}, {1, 42}},
             .sides = 8,
             .skin = RUBBER});  // neck
    serpent_shell(r, 1, {-57, 2});
    // The outline at k 1 is 53 wide to each side, so this plate is sunk 3 into the shell and
    // stands 3.5 out. .both adds its mirror image on the other side.
    slab(r,
         {.side = {{-54, 20}, {-49, 29}, {-15, 29}, {-6, 18}, {-10, -18}, {-16, -26}, {-54, -20}},
          .across = {50, 56.5},
          .bevel = 2.4,
          .skin = CLEAN,
          .both = true});  // flank
    beam(r, {.from = {-56, -56, 21},
             .to = {-1, -56, 21},
             .shape = {{0, 9, 5}, {1, 9, 5}},
             .skin = STEEL,
             .both = true});  // rails, worn bright
    // A part of its own, so that the idle clip can slide and roll the claws while the drum keeps
    // still. At rest it starts at x -2, 4 units inside the shell's front end.
    part(r, "ring", "chassis", {0, 0, 0});
    slab(r, {.face = hoop(0.93), .across = {-2, 20}, .skin = IRON});
    // Each z follows the ring's outline at that height, so the claws are sunk by about 5 and stand
    // out by about 7. At y 22 the outline is near 46.6 and the claw spans 42 to 54.
    for (auto [y, z] : {std::pair{22.f, 49.f}, {-8.f, 51.f}, {-36.f, 44.f}})
        box(r, {.x = {4, 15},
                .y = {y - 6, y + 6},
                .z = {z - 7, z + 5},
                .out = {.x = {2, 10}, .y = {y - 4, y + 4}},
                .skin = STEEL,
                .both = true});  // claws that dig
}

static void serpent_vent(Rig& r) {
    serpent_drum(r);
    // serpent_drum ended on its ring; without this the chimney would roll with the claws.
    on(r, "chassis");
    // One pass builds an end wall and a side wall about x -23, the x on which the core, the heart
    // and the lids are also hung. For s 1 the end wall spans x -6 to 2, for s -1 it spans -48 to
    // -40.
    for (float s : {1.f, -1.f}) {  // a low chimney round a black floor
        box(r, {.x = {-23 + 21 * s - 4, -23 + 21 * s + 4},
                .y = {44, 56},
                .z = {-25, 25},
                .top = {.x = {-23 + 20 * s - 2, -23 + 20 * s + 2}, .z = {-21, 21}},
                .skin = TRIM});
        box(r, {.x = {-46, 0},
                .y = {44, 55},
                .z = {21 * s - 4, 21 * s + 4},
                .top = {.x = {-44, -2}, .z = {20 * s - 2, 20 * s + 2}},
                .skin = TRIM});
    }
    box(r, {.x = {-42, -4}, .y = {47, 49.5}, .z = {-18, 18}, .skin = SOOT});
    // The core's top is at y 54.6 and the heart's at 54, both just under the lids at 55.4. Raising
    // either part at rest goes straight through a closed lid.
    part(r, "core", "chassis", {-23, 44, 0});
    drum(r, {.from = {-38, 50, 0},
             .to = {-8, 50, 0},
             .shape = {{0, 4.6}, {1, 4.6}},
             .sides = 6,
             .glow = 0xFF4030});
    part(r, "heart", "chassis", {-23, 42, 0});
    drum(r, {.from = {-23, 30, 0},
             .to = {-23, 54, 0},
             .shape = {{0, 8}, {0.35, 13}, {0.7, 12}, {1, 6}},
             .sides = 7,
             .glow = 0xFFD0B0});
    // The stem belongs to the heart and reaches 4 into it. Raised by 24, it spans y 34 to 58, so
    // its foot is still below the floor at 47 and no gap shows.
    beam(r, {.from = {-23, 10, 0},
             .to = {-23, 34, 0},
             .shape = {{0, 13}, {1, 13}},
             .skin = BRASS});  // it rises out of the back on this
    // One lid is described on the +z side and the other is its mirror. Starting at z 0.4 leaves a
    // slit 0.8 wide between them. The pivot at z 17 lies inside the outer edge at 23, so that edge
    // dips as the inner one rises.
    pair(r, "lid_1", "lid_2", "chassis", {-23, 50, 17});
    box(r, {.x = {-45, -1},
            .y = {55.4, 58},
            .z = {0.4, 23},
            .top = {.x = {-42, -4}, .z = {0.4, 20}},
            .skin = TRIM});
    paint(r, {.skin = AMBER, .z = {0, 6}});
}

static void serpent_tail(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {40, -2, 0},
             .to = {69, -2, 0},
             .shape = {{0, 35}, {0.7, 35}, {1, 30}},
             .sides = 8,
             .skin = RUBBER});
    serpent_shell(r, 0.76, {6, 52});
    drum(r, {.from = {-12, -2, 0},
             .to = {12, -2, 0},
             .shape = {{0, 24}, {1, 32}},
             .sides = 8,
             .skin = RUBBER});
    serpent_shell(r, 0.56, {-34, -4});
    // The pivot is inside the rear shell, which ends at x -34, and the sickle's root begins at
    // -26. The overlap keeps the joint covered while the sting sways.
    part(r, "sting", "chassis", {-30, 0, 0});
    slab(r, {.side = {{-26, 17},
                      {-42, 28},
                      {-58, 26},
                      {-69, 14},
                      {-72, -12},
                      {-61, 2},
                      {-50, 4},
                      {-41, -6},
                      {-36, -20},
                      {-26, -18}},
             .across = {-6, 6},
             .bevel = 3.5,
             .skin = STEEL});  // sickle
    slab(r, {.plan = {{-28, 8}, {-30, 24}, {-44, 36}, {-62, 38}, {-50, 24}, {-42, 8}},
             .across = {-4, 4},
             .skin = STEEL,
             .both = true});  // and two barbs
    paint(r, {.skin = AMBER, .x = {-74, -58}});
}

// up and right give the quadrant: turn 0 is +y +z, 1 is +y -z, 2 is -y -z and 3 is -y +z. late is
// 0, 4, 8 or 12 and moves the front ends of the steps, not their rear ends.
static void serpent_jaw(Rig& r, int turn) {  // one quarter of a stepped bit; each begins its steps
                                             // a little later than the one before: a spiral
    const float up = turn < 2 ? 1 : -1, right = turn == 0 || turn == 3 ? 1 : -1, late = turn * 4;
    // Names count from 1 while turn counts from 0. Jaws 1 and 2 are the upper ones, 1 and 4 those
    // on +z, and the signs in the head's poses depend on this.
    part(r, "jaw_" + std::to_string(turn + 1), "bit", {16, 35 * up, 35 * right});
    // Outline of a quarter ring with its outer corner cut at 0.45 of out. Edges stop 1 short of
    // the axes, which leaves a slit 2 wide between neighbours. Where up and right differ in sign
    // the points run round the other way.
    auto quarter = [&](float out, float in) {
        std::vector<Spot> o;
        for (Spot p :
             {Spot{1, out}, {0.45f * out, out}, {out, 0.45f * out}, {out, 1}, {in, 1}, {1, in}})
            o.push_back({p.x * right, p.y * up});
        return o;
    };
    // s picks the edge of the quarter that carries the cutter, and at() puts both ends into the
    // right quadrant whatever signs they came with. For the first step this gives y 51, z -51, y
    // -51 and z 51 for turns 0 to 3, a quarter turn apart.
    auto lip = [&](float x, float out) {  // cutter at the front of a step
        const float s = up * right;       // always on the side towards which it turns
        const Vec a = s > 0 ? Vec{x, out - 4, 5 * right} : Vec{x, 5, out - 4},
                  b = s > 0 ? Vec{x + 10, out - 7, 3 * right} : Vec{x + 10, 3, out - 7};
        auto at = [&](Vec p) { return Vec{p.x, std::fabs(p.y) * up, std::fabs(p.z) * right}; };
        beam(r, {.from = at(a), .to = at(b), .shape = {{0, 13, 13}, {1, 4, 4}}, .skin = STEEL});
    };
    // The three steps overlap in radius and in x, so no hole opens between them: this one is open
    // inside 34 while the next reaches out to 43. Front ends are at 31, 46 and 60 for turn 0 and
    // at 43, 58 and 72 for turn 3.
    slab(
        r,
        {.face = quarter(55, 34), .across = {17, 31 + late}, .bevel = 4, .slope = 7, .skin = TRIM});
    slab(
        r,
        {.face = quarter(43, 24), .across = {24, 46 + late}, .bevel = 4, .slope = 7, .skin = TRIM});
    slab(r, {.face = quarter(31, 1.5f), .across = {40, 60 + late}, .skin = TRIM});
    // These values repeat the front ends of the steps above, so the worn bands have to move with
    // them.
    for (float x : {31.f, 46.f, 60.f}) paint(r, {.skin = STEEL, .x = {x + late - 9, x + late + 1}});
    // Each cutter starts 4 behind the front end of its step and runs 10 forward, so it sticks out
    // by 6.
    lip(27 + late, 55);
    lip(42 + late, 43);
    lip(56 + late, 31);
    // Mirrors a span and swaps its ends to keep the lower one first: {0.8, 21} turns into {-21,
    // -0.8}.
    auto range = [](float s, float a, float b) { return s > 0 ? Span{a, b} : Span{-b, -a}; };
    // late is left out here, so the four tips end level at x 88 and close into one point.
    box(r, {.x = {56, 88},
            .y = range(up, 0.8, 21),
            .z = range(right, 0.8, 21),
            .front = {.y = range(up, 0.4, 2), .z = range(right, 0.4, 2)},
            .skin = STEEL});
}

static void serpent_head(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    serpent_shell(r, 1.14, {-95, -22});
    drum(r, {.from = {-30, 0, 0},
             .to = {-8, 0, 0},
             .shape = {{0, 54}, {1, 54}},
             .sides = 8,
             .skin = SOOT});
    ring(r, {.at = {0, 0, 0},
             .axis = {1, 0, 0},
             .radius = 52,
             .wide = 10,
             .deep = 20,
             .sides = 8,
             .skin = IRON});
    slab(r, {.side = {{-92, 52}, {-84, 58}, {-20, 58}, {10, 50}, {4, 44}, {-30, 46}},
             .across = {-24, 24},
             .bevel = 3,
             .skin = TRIM});  // brow
    beam(r, {.from = {-94, -64, 24},
             .to = {-26, -64, 24},
             .shape = {{0, 10, 6}, {1, 10, 6}},
             .skin = STEEL,
             .both = true});
    // The glowing disc ends at x -4, ahead of the dark drum's front at -8, and so is not buried in
    // it. As its own part it can pulse in "breathe".
    part(r, "furnace", "chassis", {-6, 0, 0});
    drum(r, {.from = {-10, 0, 0},
             .to = {-4, 0, 0},
             .shape = {{0, 28}, {1, 28}},
             .sides = 12,
             .glow = 0xFF8020});
    // The shell is 60.42 wide to each side at this scale, so the plate starts within it and stands
    // out by about 4.6. With the pivot near the front edge, yaw swings mostly the rear edge.
    pair(r, "gill_r", "gill_l", "chassis", {-24, 0, 58}, 0.05);
    slab(r, {.side = {{-80, 14},
                      {-74, 34},
                      {-22, 38},
                      {-10, 22},
                      {-14, -22},
                      {-24, -40},
                      {-72, -34},
                      {-80, -16}},
             .across = {56, 65},
             .bevel = 4,
             .skin = CLEAN});

    // Parent of the four jaws, so it has to exist before the loop below. Rolling it turns the
    // whole drill, while each jaw still opens about its own pivot.
    part(r, "bit", "chassis", {16, 0, 0});
    ring(r, {.at = {15, 0, 0},
             .axis = {1, 0, 0},
             .radius = 50,
             .wide = 13,
             .deep = 9,
             .sides = 8,
             .skin = AMBER});
    for (int i = 0; i < 4; ++i) serpent_jaw(r, i);
}

// Fits both kinds of segment, since both get their "ring" from serpent_drum.
static void serpent_drum_clips(Rig& r) {
    clip(r,
         {.name = "idle", .seconds = 2, .loop = true, .waves = {{"ring x5 roll4"}}, .floor = FREE});
}
static void serpent_vent_clips(Rig& r) {
    // The last row of vent_open and the first of vent_close, so that one clip can follow the other
    // without a jump.
    pose(r, "bared", "lid roll96; heart y24; core y24");
    // The lids go first: at 0.45 they are 8 past their final 96, while heart and core have risen 4
    // of their 24.
    clip(r, {.name = "vent_open",
             .seconds = 0.84,
             .rows = {{0, ""},
                      {0.1, "lid y-1"},
                      {0.45, "lid roll104; heart y4; core y4", BRAKE},
                      {0.84, "bared", SETTLE}},
             .floor = FREE});
    // A part that a row leaves out goes back to rest. Heart and core are therefore down by 0.3,
    // with the lids still at 90, and the lids then fall shut on nothing.
    clip(r, {.name = "vent_close",
             .seconds = 0.84,
             .rows = {{0, "bared"},
                      {0.3, "lid roll90"},
                      {0.6, "", STRIKE},
                      {0.7, "lid roll7", BRAKE},
                      {0.84, "", STRIKE}},
             .floor = FREE});
}
static void serpent_tail_clips(Rig& r) {
    // The two waves are a quarter cycle apart, so the sting rolls most as it passes the middle of
    // its swing.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"sting yaw14"}, {"sting roll6", 1, 0.25}},
             .floor = FREE});
}
static void serpent_head_clips(Rig& r) {
    // Signs follow the quadrants of serpent_jaw: nod is positive for the upper jaws, yaw for those
    // on +z. One wrong sign would drive a jaw inwards.
    pose(r, "spread", "jaw_1 nod1 yaw1; jaw_2 nod1 yaw-1; jaw_3 nod-1 yaw-1; jaw_4 nod-1 yaw1");
    pose(r, "wide",
         "jaw_1 nod30 yaw28; jaw_2 nod30 yaw-28; jaw_3 nod-30 yaw-28; jaw_4 nod-30 yaw28; gill "
         "yaw-16");
    pose(r, "slack",
         "jaw_1 nod9 yaw12; jaw_2 nod14 yaw-10; jaw_3 nod-26 yaw-14; jaw_4 nod-22 yaw19; gill "
         "yaw-22; bit roll14");
    pose(r, "ajar", "jaw_1 nod4 yaw4; jaw_2 nod4 yaw-4; jaw_3 nod-4 yaw-4; jaw_4 nod-4 yaw4");
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"bit roll8"}, {"gill yaw-5", 1, 0.2}, {"spread", 2}},
             .floor = FREE});
    clip(r, {.name = "open",
             .seconds = 1.25,
             .rows = {{0, ""},
                      {0.2, "bit x-4 roll-10; gill yaw4"},
                      {0.8, "wide", SETTLE},
                      {1.25, "wide"}},
             .floor = FREE});
    // The row holds the mouth open and the waves add to it. Delays of 0, 0.1, 0.2 and 0.3 send the
    // pulse from the furnace out to the jaws. Whole cycles keep the loop free of a jump.
    clip(
        r,
        {.name = "breathe",
         .seconds = 1,
         .loop = true,
         .rows = {{0, "wide"}},
         .waves = {{"furnace x5", 3}, {"bit x2", 3, 0.1}, {"gill yaw-8", 3, 0.2}, {"ajar", 3, 0.3}},
         .floor = FREE});
    clip(r, {.name = "close",
             .seconds = 0.75,
             .rows = {{0, "wide"},
                      {0.45, "bit x-3", STRIKE},
                      {0.55, "ajar; bit x1", BRAKE},
                      {0.75, ""}},
             .floor = FREE});
    // A roll of 360 looks the same as 0 and the other values are equal in both rows, so the loop
    // closes unseen. EVEN keeps the turning speed constant.
    clip(r, {.name = "drill",
             .seconds = 1,
             .loop = true,
             .rows = {{0, "bit x3; gill yaw6"}, {0.9999, "bit x3 roll360; gill yaw6", EVEN}},
             .waves = {{"chassis y0.8 z0.8", 6}, {"gill yaw3", 6, 0.2}},
             .floor = FREE});
    clip(r, {.name = "hurt",
             .seconds = 0.35,
             .keys = 7,
             .rows = {{0, ""},
                      {0.05, "chassis x-5 nod5 yaw-7 roll-6; gill yaw-14", BRAKE},
                      {0.2275, "chassis x4 nod-4 yaw6 roll5"},
                      {0.35, ""}},
             .floor = FREE});
    // Values after a pose name add to it. At 3.1 jaw_3 goes from -26 to -18 and jaw_4 from -22 to
    // -16, a bounce of the two lower jaws that is gone by 3.8.
    clip(r, {.name = "die",
             .seconds = 3.8,
             .keys = 38,
             .rows = {{0, ""},
                      {0.4, "wide; bit roll-20; chassis nod6", BRAKE},
                      {0.9, "bit roll10; chassis nod-3 roll4", STRIKE},
                      {1.5, "wide; bit roll-8; chassis nod3 roll-4"},
                      {2.8, "slack; chassis nod-4 roll3", STRIKE},
                      {3.1, "slack; jaw_3 nod8; jaw_4 nod6; chassis nod-3 roll3", BRAKE},
                      {3.8, "slack; chassis nod-4 roll3"}},
             .floor = FREE});
}

// Colours and surface settings are kept here so that the four pieces match; name and joint are
// what differ.
static Rig serpent(const char* name, float joint) {
    return {.name = name,
            .hull = 0x5A4A3E,
            .clean = 0x5E5044,
            .texture = 256,
            .finest = 1.2,
            .rust = 0.4,
            .joint = joint};
}
void make_serpent(Maker& make) {
    Rig seg = serpent("serpent_seg", 80), vent = serpent("serpent_seg_vent", 80),
        tail = serpent("serpent_tail", 120), head = serpent("serpent_head", 150);
    serpent_drum(seg);
    serpent_vent(vent);
    serpent_tail(tail);
    serpent_head(head);
    serpent_drum_clips(seg);
    serpent_drum_clips(vent);
    serpent_vent_clips(vent);
    serpent_tail_clips(tail);
    serpent_head_clips(head);
    make({{seg.name, seg}, {vent.name, vent}, {tail.name, tail}, {head.name, head}});
}
