/*
 * Builds the arsenal in three ranks. arsenal() starts with arsenal_frame, which lays down the
 * parts, and then adds plates, a crest or the clips according to the rank. Plates and crest hang
 * on parts of the frame by name, so the frame has to come first. Poses and clips are texts that
 * move the same names, so renaming a part means changing them too. x runs ahead, y up and z to the
 * right, and shapes are given where they stand at rest.
 */
#include "../kit.h"

// ARSENAL, a tower bolted to the floor: a plinth, a ring on which four tools ride round a pillar, a
// shield before its one eye.
static void arsenal_frame(Rig& r) {
    // The chassis has no parent and carries everything else. Each part() makes its part the
    // current one, so the calls below cannot change places freely.
    part(r, "chassis", "-", {0, 4, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 36, 0},
             .shape = {{0, 31}, {0.2, 31}, {0.3, 26}, {0.82, 22}, {1, 17}},
             .sides = 8,
             .skin = HULL});
    for (float x : {-23.f, 23.f}) {  // anchors
        beam(r, {.from = {x * 0.62f, 29, 14},
                 .to = {x * 1.1f, 5, 25},
                 .shape = {{0, 7, 7}, {0.7, 9, 9}, {1, 12, 9}},
                 .skin = TRIM,
                 .both = true});
        drum(r, {.from = {x * 1.12f, 0, 26},
                 .to = {x * 1.12f, 11, 26},
                 .shape = {{0, 5}, {1, 4}},
                 .sides = 6,
                 .skin = STEEL,
                 .both = true});
    }
    // Two figures of three squares with a gap between are 7 squares, at a size of 2 that is 14
    // units, and -7 is half of it. Five lines reach from y 24 down to 14. The painter can draw
    // digits only.
    stencil(r, {.text = "04", .at = {-7, 24, 23}, .size = 2});

    part(r, "body", "chassis", {0, 40, 0});
    drum(r, {.from = {0, 33, 0},
             .to = {0, 60, 0},
             .shape = {{0, 15}, {1, 13}},
             .sides = 10,
             .skin = RUBBER});

    // The four elbows, the head, the shield and weak all hang on race, so one word for it turns
    // the whole upper half while chassis and body stay put.
    part(r, "race", "body", {0, 66, 0});
    drum(r, {.from = {0, 55, 0},
             .to = {0, 69, 0},
             .shape = {{0, 19}, {0.3, 25.6}, {0.8, 25.6}, {1, 23}},
             .sides = 12,
             .skin = TRIM});  // ring on which the arms ride
    slab(r,
         {.plan =
              {{-15, -10}, {-15, 10}, {-9, 15}, {9, 15}, {15, 10}, {15, -10}, {9, -15}, {-9, -15}},
          .across = {64, 107},
          .bevel = 3,
          .slope = 4});
    box(r,
        {.x = {-20, -13}, .y = {70, 98}, .z = {-9, 9}, .top = {.x = {-17, -12}}, .skin = GRILLE});
    beam(r, {.from = {0, 100, 13},
             .to = {0, 100, 19},
             .shape = {{0, 18, 10}, {1, 12, 6}},
             .skin = IRON,
             .both = true});

    part(r, "weak", "race", {14, 85, 0});
    drum(r, {.from = {14, 85, 0},
             .to = {29, 85, 0},
             .shape = {{0, 9.6}, {0.7, 9.6}, {1, 7.4}},
             .sides = 8,
             .skin = BRASS});
    drum(r, {.from = {27, 85, 0},
             .to = {31, 85, 0},
             .shape = {{0, 6.6}, {0.6, 6.6}, {1, 3}},
             .sides = 8,
             .glow = 0xFF8A20});
    drum(r, {.from = {30, 85, 0},
             .to = {31.4, 85, 0},
             .shape = {{0, 2.8}, {1, 2.4}},
             .sides = 6,
             .glow = 0xFFF0D0});
    // Poses call the two halves armor. Only the right one is described, as pair leaves it the
    // current part; its plans keep z at 0.5 or more, half a unit off the middle.
    pair(r, "armor_r", "armor_l", "race", {14, 96, 8});
    slab(
        r,
        {.plan =
             {{34, 0.5}, {34, 7}, {26, 19}, {9, 27.5}, {6, 25}, {22, 16}, {31.4, 5.6}, {31.4, 0.5}},
         .across = {87, 114},
         .bevel = 2});  // half of the face shield: brow
    slab(
        r,
        {.plan =
             {{34, 0.5}, {34, 6}, {25, 17}, {13, 22}, {11, 19}, {22, 14}, {31.4, 4.6}, {31.4, 0.5}},
         .across = {77.6, 85.4},
         .skin = STEEL});  // and jaw, a slit between them
    beam(r, {.from = {10, 100, 1},
             .to = {14, 100, 21},
             .shape = {{0, 5, 8}, {1, 5, 8}},
             .skin = IRON});  // the arm it swings on
    paint(r, {.skin = TRIM, .y = {87, 91}});

    part(r, "head", "race", {6, 108, 0}, 0.06);
    drum(r, {.from = {5, 104, 0},
             .to = {5, 111, 0},
             .shape = {{0, 6}, {1, 5}},
             .sides = 6,
             .skin = RUBBER});
    slab(r, {.side = {{-1, 109}, {0, 119}, {4, 122.6}, {11, 121}, {16, 115}, {15, 109}},
             .across = {-6.4, 6.4},
             .bevel = 1.6,
             .slope = 2});

    part(r, "elbow_cannon", "race", {16, 70, 0});
    drum(r, {.from = {16, 70, -8}, .to = {16, 70, 8}, .shape = {{0, 6}, {1, 6}}, .sides = 6});
    beam(r, {.from = {14, 71, 0},
             .to = {36, 57, 0},
             .shape = {{0, 9, 8}, {0.5, 13, 11}, {1, 10, 8}},
             .cut = 0.3,
             .skin = TRIM});
    part(r, "hand_cannon", "elbow_cannon", {34, 58, 0});
    slab(r, {.side = {{27, 52}, {26, 62}, {31, 68}, {42, 68}, {46, 64}, {46, 53}, {40, 50}},
             .across = {-7.4, 7.4},
             .bevel = 1.6});
    drum(r, {.from = {36, 51, 0},
             .to = {36, 42, 0},
             .shape = {{0, 6}, {1, 6}},
             .sides = 8,
             .skin = TRIM});  // drum of shells
    // The pivot lies on the axis round which the barrels stand, y 60 and z 0, so a roll spins them
    // in place.
    part(r, "barrels", "hand_cannon", {44, 60, 0});
    for (int i = 0; i < 3; ++i) {
        // 2.0944 is a third of a turn: the barrels stand 3.6 from the axis, the first at y 63.6,
        // the others at y 58.2 and z 3.1 to either side.
        const float y = 60 + 3.6f * cosine(2.0944f * i), z = 3.6f * sine(2.0944f * i);
        drum(r, {.from = {44, y, z},
                 .to = {66, y, z},
                 .shape = {{0, 2.4}, {1, 2.4}},
                 .sides = 5,
                 .skin = STEEL});
    }
    drum(r, {.from = {56, 60, 0},
             .to = {59, 60, 0},
             .shape = {{0, 6.6}, {1, 6.6}},
             .sides = 8,
             .skin = AMBER});
    // No shape, just a place where the barrels end. It hangs on the hand and not on barrels, or it
    // would go round with them.
    part(r, "muzzle", "hand_cannon", {66, 60, 0});

    part(r, "elbow_saw", "race", {0, 78, -26});
    drum(r, {.from = {0, 78, -18}, .to = {0, 78, -33}, .shape = {{0, 9}, {1, 8}}, .sides = 8});
    beam(r, {.from = {-1, 75, -31},
             .to = {11, 98, -40},
             .shape = {{0, 10, 9}, {0.4, 13, 13}, {1, 9, 8}},
             .cut = 0.3});
    part(r, "hand_saw", "elbow_saw", {10, 96, -42});
    drum(r, {.from = {10, 96, -35}, .to = {10, 96, -48}, .shape = {{0, 6}, {1, 6}}, .sides = 6});
    beam(r, {.from = {6, 100, -42},
             .to = {30, 74, -42},
             .shape = {{0, 7, 8}, {0.4, 9, 11}, {1, 7, 7}},
             .cut = 0.3});
    // saw() counts from this pivot: a change of the 30, 74 and -42 here must be made there too.
    part(r, "rail_saw", "hand_saw", {30, 74, -42});
    // Runs 40.4 back and 44.4 up and is 60 long, so one unit along it is -0.673 in x and 0.74 in
    // y, the factors used in saw().
    beam(r, {.from = {33, 70.7, -49},
             .to = {-7.4, 115.1, -49},
             .shape = {{0, 4, 5}, {1, 4, 5}},
             .skin = IRON});  // rail, folded back along the arm
    beam(r, {.from = {30, 74, -41}, .to = {30, 74, -50}, .shape = {{0, 6}, {1, 6}}, .skin = TRIM});
    part(r, "rail_2", "rail_saw", {30, 74, -49});
    beam(r, {.from = {30, 74, -49},
             .to = {-19.8, 128.8, -49},
             .shape = {{0, 2.4, 3}, {1, 2.4, 3}},
             .skin = STEEL});
    part(r, "blade", "rail_saw", {30, 74, -44});
    std::vector<Spot> teeth;
    // 24 corners 15 degrees apart, outer and inner by turns, make 12 teeth. The outer ones are
    // pushed on by 0.12, about 7 degrees, which gives the teeth their slant.
    for (int i = 0; i < 24; ++i) {
        const float a = 0.2618f * i, far = i % 2 ? 20 : 16.4f;
        teeth.push_back(
            {30 + far * cosine(a + (i % 2) * 0.12f), 74 + far * sine(a + (i % 2) * 0.12f)});
    }
    slab(r, {.side = teeth, .across = {-54, -52.6}, .skin = STEEL});
    drum(r, {.from = {30, 74, -48},
             .to = {30, 74, -56},
             .shape = {{0, 5}, {1, 4}},
             .sides = 6,
             .skin = AMBER});

    part(r, "elbow_spear", "race", {0, 78, 26});
    drum(r, {.from = {0, 78, 18}, .to = {0, 78, 33}, .shape = {{0, 9}, {1, 8}}, .sides = 8});
    beam(r, {.from = {1, 74, 29},
             .to = {-9, 100, 36},
             .shape = {{0, 10, 9}, {0.4, 12, 12}, {1, 8, 8}},
             .cut = 0.3});
    part(r, "hand_spear", "elbow_spear", {-8, 98, 38});
    box(r, {.x = {-18, 14},
            .y = {93, 103},
            .z = {34.5, 45.5},
            .front = {.y = {94.6, 101.4}, .z = {36, 44}},
            .bevel = 1.4});
    // Three poles with radii of 3, 2.3 and 1.6, one inside the other and each the child of the one
    // before: their moves along x add up, so the blade on the last goes farthest.
    part(r, "pole", "hand_spear", {-8, 98, 38});
    drum(r, {.from = {-68, 98, 40},
             .to = {52, 98, 40},
             .shape = {{0, 3}, {0.96, 3}, {0.965, 4}, {1, 4}},
             .sides = 6,
             .skin = IRON});
    part(r, "pole_2", "pole", {-8, 98, 38});
    drum(r, {.from = {-66, 98, 40},
             .to = {53, 98, 40},
             .shape = {{0, 2.3}, {1, 2.3}},
             .sides = 5,
             .skin = STEEL});
    part(r, "pole_3", "pole_2", {-8, 98, 38});
    drum(r, {.from = {-64, 98, 40},
             .to = {55, 98, 40},
             .shape = {{0, 1.6}, {1, 1.6}},
             .sides = 5,
             .skin = TRIM});
    slab(r, {.side = {{53, 95.4}, {52, 98}, {53, 100.6}, {62, 101.6}, {80, 98}, {62, 94.4}},
             .across = {38.6, 41.4},
             .skin = STEEL});  // its blade
    paint(r, {.skin = AMBER, .x = {50, 60}});

    part(r, "elbow_launcher", "race", {-16, 84, 0});
    drum(r, {.from = {-16, 84, -9}, .to = {-16, 84, 9}, .shape = {{0, 6}, {1, 6}}, .sides = 6});
    beam(r, {.from = {-16, 82, 0},
             .to = {-27, 110, 0},
             .shape = {{0, 12, 8}, {0.4, 14, 11}, {1, 10, 8}},
             .cut = 0.3});
    part(r, "hand_launcher", "elbow_launcher", {-26, 108, 0});
    drum(r, {.from = {-26, 108, -9}, .to = {-26, 108, 9}, .shape = {{0, 7}, {1, 7}}, .sides = 6});
    box(r, {.x = {-44, -7},
            .y = {111, 134},
            .z = {-13, 13},
            .front = {.y = {112, 133}, .z = {-12.4, 12.4}},
            .bevel = 2,
            .skin = TRIM});
    box(r, {.x = {-13, -6}, .y = {110.4, 134.6}, .z = {-13.6, 13.6}, .bevel = 1.2});
    for (int i = 0; i < 5; ++i) {  // three tubes over two, a lid before each
        const float y = i < 3 ? 128.2f : 117.6f, z = i < 3 ? 8.2f * (i - 1) : 8.2f * (i - 3.5f);
        // part() below makes the lid the current part, so each round has to come back to the
        // launcher before it adds the next tube.
        on(r, "hand_launcher");
        drum(r, {.from = {-8, y, z},
                 .to = {-5.8, y, z},
                 .shape = {{0, 3.4}, {1, 3}},
                 .sides = 6,
                 .glow = 0xFF9A28});
        part(r, "lid_" + std::to_string(i + 1), "hand_launcher", {-5, y + 3.6f, z});
        box(r,
            {.x = {-5.7, -4}, .y = {y - 3.8f, y + 3.8f}, .z = {z - 3.6f, z + 3.6f}, .skin = TRIM});
    }
    pair(r, "muzzle_pod_r", "muzzle_pod_l", "hand_launcher", {-4, 124, 7});

    // With race as its frame the limb gets no mirrored copy. The poses move its two ends,
    // elbow_saw and rail_saw, and never name hand_saw between them.
    limb(r, "elbow_saw", "hand_saw", "rail_saw", "race");
    for (float z : {-16.f, 16.f}) {
        rope(r, {.part = "race",
                 .at = {-14, 70, z},
                 .length = 40,
                 .colour = 0x1C1E1E,
                 .to = z < 0 ? "elbow_saw" : "elbow_spear",
                 .end = {z < 0 ? 6.f : -6.f, 90, z < 0 ? -38.f : 34.f}});
        rope(r, {.part = "race",
                 .at = {-12, 72, z / 2},
                 .length = 34,
                 .colour = 0x1C1E1E,
                 .to = "elbow_launcher",
                 .end = {-26, 102, z / 4}});
    }
}

// Armoured: the plinth in four fields, the pillar all round, helm and forearms.
static void arsenal_plates(Rig& r) {
    r.hull = 0x504C48;
    int n = 0;
    // Names the plates plate0, plate1 and so on in the order of the calls, up to plate13, so
    // moving a call renames others. The new plate is also the current part for the shape that
    // follows.
    auto next = [&](const std::string& parent, Vec pivot) {
        part(r, "plate" + std::to_string(n++), parent, pivot);
    };
    for (float s : {1.f, -1.f}) {
        next("chassis", {20 * s, 20, 0});
        // Both ends are written out for each side so that the range still runs from low to high;
        // 23 and 32 times -1 would give -23 to -32.
        slab(r, {.face = {{-10, 33}, {10, 33}, {13, 8}, {-13, 8}},
                 .across = {s > 0 ? 23.f : -32.f, s > 0 ? 32.f : -23.f},
                 .bevel = 1.6});
    }
    for (float s : {1.f, -1.f}) {
        next("chassis", {0, 20, 20 * s});
        box(r, {.x = {-13, 13},
                .y = {8, 33},
                .z = {s > 0 ? 23.f : -32.f, s > 0 ? 32.f : -23.f},
                .top = {.x = {-10, 10}, .z = {s > 0 ? 21.f : -26.f, s > 0 ? 26.f : -21.f}}});
    }
    for (float s : {1.f, -1.f}) {
        next("race", {0, 110, 16 * s});
        box(r, {.x = {-14, 11},
                .y = {103, 121},
                .z = {s > 0 ? 13.f : -36.f, s > 0 ? 36.f : -13.f},
                .top = {.x = {-11, 8},
                        .z = {s > 0 ? 12.f : -27.f,
                              s > 0 ? 27.f : -12.f}}});  // boards over the shoulders
    }
    next("race", {-14, 92, 0});
    box(r,
        {.x = {-25, -15}, .y = {72, 104}, .z = {-12, 12}, .top = {.x = {-22, -14}}, .bevel = 1.4});
    next("race", {10, 106, 0});
    beam(r, {.from = {12, 109, 0}, .to = {25, 101, 0}, .shape = {{0, 22, 4}, {1, 14, 4}}});
    next("race", {20, 66, 0});
    slab(r, {.plan = {{22, -19}, {22, 19}, {14, 27}, {30, 14}, {30, -14}, {14, -27}},
             .across = {56, 68}});
    paint(r, {.skin = HAZARD, .y = {63, 69}});
    next("head", {8, 118, 0});
    slab(r, {.side = {{-4, 112},
                      {-3, 122},
                      {4, 126},
                      {13, 124},
                      {19, 116},
                      {16, 115},
                      {10, 121},
                      {-1, 120}},
             .across = {-8, 8}});
    next("hand_cannon", {34, 64, 0});
    slab(r, {.side = {{25, 62}, {30, 71}, {44, 71}, {48, 66}, {44, 66.6}, {30, 66}},
             .across = {-9.4, 9.4}});
    next("hand_saw", {18, 88, -42});
    beam(r, {.from = {10, 102, -38}, .to = {30, 80, -38}, .shape = {{0, 16, 5}, {1, 12, 5}}});
    next("hand_spear", {0, 102, 40});
    box(r,
        {.x = {-22, 12}, .y = {100, 106}, .z = {33, 47}, .top = {.x = {-20, 10}, .z = {35, 45}}});
    next("hand_launcher", {-26, 132, 0});
    box(r, {.x = {-42, -15},
            .y = {132, 138},
            .z = {-15, 15},
            .top = {.x = {-39, -18}, .z = {-12, 12}}});
}

// Champion, also the giant: blades for a crown, a second disc on the saw's shaft, a band of light
// in the ring.
static void arsenal_crest(Rig& r) {
    r.hull = 0x403E3A;
    // Less than the 0.3 set in arsenal(). The painter adds half of it, so shade, depth and lumps
    // must now pass 1.35 instead of 1.25.
    r.rust = 0.1;
    r.finest = 2;
    part(r, "crown", "head", {3, 120, 0});
    beam(r, {.from = {5, 118, 0},
             .to = {-5, 148, 0},
             .shape = {{0, 10, 3}, {0.5, 9, 3}, {1, 2, 1.4}},
             .skin = STEEL});
    beam(r, {.from = {4, 117, 4},
             .to = {-4, 142, 15},
             .shape = {{0, 9, 3}, {0.5, 8, 3}, {1, 2, 1.4}},
             .skin = STEEL,
             .both = true});
    beam(r, {.from = {4, 114, 5},
             .to = {-2, 131, 25},
             .shape = {{0, 8, 3}, {0.5, 7, 3}, {1, 2, 1.4}},
             .skin = STEEL,
             .both = true});
    paint(r, {.skin = AMBER, .y = {130, 150}});
    // Hung on blade and centred on the same axis, so whatever spins the blade spins this disc too.
    part(r, "disc", "blade", {30, 74, -58});
    std::vector<Spot> teeth;
    for (int i = 0; i < 16; ++i) {
        const float a = 0.3927f * i, far = i % 2 ? 14 : 11;
        teeth.push_back(
            {30 + far * cosine(a + (i % 2) * 0.2f), 74 + far * sine(a + (i % 2) * 0.2f)});
    }
    slab(r, {.side = teeth, .across = {-59, -57.6}, .skin = STEEL});
    on(r, "race");
    for (float yaw : {-26.f, 26.f})
        lamp(r, {.at = {25 * cosine(yaw * 0.01745f), 62, 25 * sine(yaw * 0.01745f)},
                 .wide = 9,
                 .high = 2.4,
                 .glow = 0xFFB040,
                 .yaw = yaw,
                 .frame = 0});
}

// The saw arm where it rides the ring at `angle` (0 ahead, 90 right): its wrist `out` from the axis
// and `high`, the disc run `far` along the rail.
static std::string saw(float angle, float out, float high, float far, float spin) {
    // Gives moves from rest, where the elbow is at z -26 and the rail at 30, 74, -42. At angle 0
    // the elbow gets x26 z26 and ends up straight ahead; at -90 it does not move. What the disc
    // runs beyond 73 also pushes out the second rail: far 125 leaves 52, so the blade gets x-84.1
    // y92.5 and rail_2 x-35 y38.5.
    const float a = angle * 0.0174533f, c = cosine(a), s = sine(a), on = std::fmax(far - 73, 0.f);
    auto n = [](float v) { return std::to_string(v); };
    // The text ends in a semicolon, so callers can put more pieces straight after it.
    return "elbow_saw x" + n(26 * c) + " z" + n(26 * s + 26) + "; rail_saw x" + n(out * c - 30) +
           " y" + n(high - 74) + " z" + n(out * s + 42) + " nod-148 yaw" + n(angle) + " roll-58" +
           "; blade x" + n(-0.673f * far) + " y" + n(0.74f * far) + " nod" + n(-spin) +
           "; rail_2 x" + n(-0.673f * on) + " y" + n(0.74f * on) + "; ";
}

// Rows hold whole poses and not changes: what a text leaves out is at rest. The named poses join
// the clips of each tool, since a windup starts on the ready pose its equip ends on, and an attack
// starts on the told pose its windup ends on.
static void arsenal_clips(Rig& r) {
    // The word armor means both halves: z and yaw turn round for the left one, so they open away
    // from each other.
    pose(r, "parted", "armor x-6 z13 yaw42");
    // The hand undoes the nod of the elbow, so the spear is lifted and still level.
    pose(r, "spear_up", "elbow_spear nod-18; hand_spear nod18 y6");
    pose(r, "spear_back", "elbow_spear nod30; hand_spear nod10 y2; pole x-14");
    pose(r, "box_back", "elbow_launcher nod16; hand_launcher nod-8");
    pose(r, "folded",
         "head y-13; armor x-2 z-1; elbow_cannon nod-22; hand_cannon nod-66 x-6; elbow_spear "
         "nod-150 z-2; hand_spear nod-120; elbow_launcher nod-14; hand_launcher nod14 x4 y-3; "
         "elbow_saw roll-10; rail_saw x-22 y-14 z8 nod-44");
    pose(r, "saw_ready",
         saw(-40, 62, 72, 20, 0) +
             "parted; spear_up; box_back; elbow_cannon nod-14; hand_cannon nod-6");
    // Words for one part add up: rail_saw already has yaw -115 and roll -58 from saw(), so roll50
    // yaw55 leaves -60 and -8. attack_saw counts its spin on from the 1400 given here.
    pose(r, "saw_told",
         saw(-115, 46, 72, 20, 1400) +
             "rail_saw roll50 yaw55; parted; race x-20 y-28 nod24 roll-4; spear_up; box_back; "
             "elbow_cannon nod-40 yaw50; hand_cannon nod-50");
    pose(r, "spear_ready",
         "parted; race y-8; elbow_spear nod-120 z4; hand_spear nod120; box_back; elbow_cannon "
         "nod-10; rail_saw x-16 y8 z-8 nod30");
    // pole x-52 draws the whole spear back. attack_spear adds to it, so its x130 comes to 78.
    pose(r, "spear_told",
         "parted; race x-20 y-28 nod24 yaw28; elbow_spear nod-176 z2; hand_spear nod160 y14 z-14 "
         "yaw36; pole x-52; box_back; elbow_cannon nod-40 yaw-50; hand_cannon nod-50; rail_saw "
         "x-34 y22 z-14 nod64");
    pose(r, "cannon_ready", "parted; spear_back; box_back; rail_saw x-26 y14 z-10 nod50");
    pose(r, "cannon_told",
         "parted; race x-8 y-20 nod14; elbow_cannon nod28; hand_cannon x5 y-3 nod-42; elbow_spear "
         "nod24 roll40; hand_spear nod64 roll-20; box_back; elbow_launcher nod10; rail_saw x-34 "
         "y34 z-16 nod96");
    pose(r, "box_ready",
         "parted; head y-12; elbow_launcher nod-28; hand_launcher nod16; elbow_cannon nod-24; "
         "hand_cannon nod-10; spear_up");
    pose(r, "box_told",
         "parted; race y-6; head y-10; elbow_launcher nod-6; hand_launcher nod50; elbow_cannon "
         "nod-34; hand_cannon nod-20; elbow_spear nod-140 roll20; hand_spear nod110 roll-10; "
         "rail_saw x-14 y-30 z-8 nod-30");
    pose(r, "lids", "lid_1 nod118; lid_2 nod118; lid_3 nod118; lid_4 nod118; lid_5 nod118");
    // armor_l names the left half alone and comes on top of parted: its z goes to -23, 13 from
    // parted and 10 more, while the right half stays at 13.
    pose(r, "dropped",
         "race nod-17 roll7 y-8 x4; head nod-34 y-4; parted; armor_l z10 roll30; elbow_cannon "
         "nod-42; hand_cannon nod-36; elbow_spear nod-150 roll14; hand_spear nod138; "
         "elbow_launcher nod30; hand_launcher nod30; rail_saw x-8 y-40 z4 nod-50; lids");

    clip(r, {.name = "closed", .seconds = 1, .loop = true, .keys = 2, .rows = {{0, "folded"}}});
    // Opens in turn: head and launcher, then shield and spear, then the saw arm, last the cannon.
    // Up to 0.3 the rows take folded and cancel some of it, as head y13 does with its y-13; later
    // ones repeat its words for the parts still shut. The empty last row is rest.
    clip(r, {.name = "deploy",
             .seconds = 1.4,
             .keys = 22,
             .rows = {{0, "folded"},
                      {0.18, "folded; race y-3; head y6"},
                      {0.3, "folded; head y13; elbow_launcher nod14; hand_launcher nod-14 x-4 y3",
                       SETTLE},
                      {0.62,
                       "elbow_cannon nod-22; hand_cannon nod-66 x-6; elbow_saw roll-10; rail_saw "
                       "x-22 y-14 z8 nod-44; elbow_spear nod-6",
                       SETTLE},
                      {0.88, "elbow_cannon nod-22; hand_cannon nod-66 x-6; rail_saw y4", SETTLE},
                      {1.1, "hand_cannon x2 nod4", STRIKE},
                      {1.4, ""}},
             .events = {{0.3, "lock"}, {1.1, "lock"}}});
    // Made to join up at the end: the blade turns twice, and 120 brings each of the three barrels
    // to the place of the next.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, ""}, {2, "blade nod-720; barrels roll120", EVEN}},
             .waves = {{"race yaw4"},
                       {"head yaw9", 1, 0.15},
                       {"elbow_spear nod3; hand_spear nod-5", 1, 0.3},
                       {"hand_cannon nod3", 2, 0.2},
                       {"elbow_launcher nod2", 1, 0.4},
                       {"rail_saw y2 x1", 1, 0.6}}});
    // Goes past its end and comes back: elbow_spear nods 14 at 0.2 and 10 at 0.45. The clip ends
    // raised, not at rest.
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .keys = 10,
             .rows = {{0, ""},
                      {0.2,
                       "race y3; head y3; elbow_spear nod14 roll26; hand_spear nod20 yaw16; "
                       "rail_saw x-10 y14 z-12 nod26; elbow_launcher nod10; hand_cannon nod12",
                       SETTLE},
                      {0.45,
                       "race y2; head y2; elbow_spear nod10 roll20; hand_spear nod14 yaw12; "
                       "rail_saw x-8 y10 z-9 nod20; elbow_launcher nod8; hand_cannon nod8"}}});

    clip(r, {.name = "equip_saw",
             .seconds = 0.7,
             .keys = 14,
             .rows = {{0, ""},
                      {0.16, "race y-3 yaw6; armor x-3 z6 yaw18; rail_saw x-10 y14"},
                      {0.5, "saw_ready", SETTLE},
                      {0.7, "saw_ready"}},
             .events = {{0.5, "lock"}}});
    // The blade turns one way all through. saw_told holds nod -1400, so adding 1050 makes it -350
    // at 0.35, on the way from 0 to -1400.
    clip(r, {.name = "windup_saw",
             .seconds = 0.8,
             .keys = 28,
             .rows = {{0, "saw_ready"},
                      {0.35, "saw_told; blade nod1050", BRAKE},
                      {0.8, "saw_told", EVEN}}});
    // Starts where the windup ended. By 0.25 the race is up again from y -28 to -4 and the disc is
    // 125 out, behind on the left.
    std::vector<Row> sweep{
        {0, "saw_told"},
        {0.25,
         saw(-115, 66, 62, 125, 1900) +
             "parted; race y-4; spear_up; box_back; elbow_cannon nod-18; hand_cannon nod-10"}};
    // 230 degrees in 12 steps over 0.65 seconds: step 6 is angle 0 at 0.575 with a spin of 2560.
    // Each step asks saw() again, so every one of these rows has the wrist 66 from the axis; the
    // two end rows alone would say nothing of the circle between them.
    for (int i = 1; i <= 12; ++i)
        sweep.push_back(
            {0.25f + 0.65f * i / 12,
             saw(-115 + 230.f * i / 12, 66, 62, 125, 1900 + 110.f * i) +
                 "parted; race y-4; spear_up; box_back; elbow_cannon nod-18; hand_cannon nod-10",
             EVEN});
    // Runs on by 3 degrees and takes the disc back from 125 to 90. The spin of 3300 lies past the
    // 3220 of step 12, so the blade does not turn back.
    sweep.push_back(
        {1,
         saw(118, 64, 66, 90, 3300) +
             "parted; race y-2; spear_up; box_back; elbow_cannon nod-14; hand_cannon nod-6",
         BRAKE});
    clip(
        r,
        {.name = "attack_saw", .seconds = 1, .keys = 36, .rows = sweep, .events = {{0.25, "hit"}}});

    clip(r, {.name = "equip_spear",
             .seconds = 0.7,
             .rows = {{0, ""},
                      {0.14, "race y2; elbow_spear nod12; hand_spear nod-12"},
                      {0.5, "spear_ready", SETTLE},
                      {0.7, "spear_ready"}},
             .events = {{0.5, "lock"}}});
    // Draws back to 4 short of spear_told, goes the last bit by 0.6 and then holds still until the
    // thrust.
    clip(r, {.name = "windup_spear",
             .seconds = 1,
             .keys = 18,
             .rows = {{0, "spear_ready"},
                      {0.4, "spear_told; pole x4", SETTLE},
                      {0.6, "spear_told"},
                      {1, "spear_told"}}});
    // The poles shoot out one after the other, 0.07 apart, and the hit falls on the row where the
    // last is out. There the moves add up to -52 + 136 + 116 + 122, so 322 along the pole, and the
    // race brings 9 more.
    clip(r, {.name = "attack_spear",
             .seconds = 0.6,
             .keys = 30,
             .rows = {{0, "spear_told"},
                      {0.07, "spear_told; race x2; pole x130", STRIKE},
                      {0.14, "spear_told; race x5; pole x136; pole_2 x116", EVEN},
                      {0.21, "spear_told; race x9; pole x136; pole_2 x116; pole_3 x122", EVEN},
                      {0.27, "spear_told; race x8; pole x135; pole_2 x115; pole_3 x120"},
                      {0.5, "spear_ready; pole x6"},
                      {0.6, "spear_ready", SETTLE}},
             .events = {{0.21, "hit"}}});

    clip(r, {.name = "equip_cannon",
             .seconds = 0.7,
             .rows = {{0, ""},
                      {0.15, "elbow_cannon nod-20; hand_cannon nod-34; armor x-3 z6 yaw18", BRAKE},
                      {0.34, "elbow_cannon nod-12; hand_cannon nod-44; parted; spear_back"},
                      {0.5, "cannon_ready; hand_cannon x1", SETTLE},
                      {0.7, "cannon_ready"}},
             .events = {{0.15, "mag_out"}, {0.5, "mag_in"}}});
    // Ends on a roll of 1540, four turns and 100 degrees, and attack_cannon starts at 100, so the
    // barrels do not jump. Change one and the other has to follow.
    clip(r, {.name = "windup_cannon",
             .seconds = 1.3,
             .keys = 30,
             .rows = {{0, "cannon_ready"},
                      {0.4, "cannon_told; barrels roll180", SETTLE},
                      {1.3, "cannon_told; barrels roll1540"}}});
    clip(r, {.name = "attack_cannon",
             .seconds = 1.5,
             .keys = 36,
             .rows = {{0, "cannon_told; barrels roll100"},
                      {0.12, "cannon_told; barrels roll180; hand_cannon x-4; race nod4", BRAKE},
                      {1.38, "cannon_told; barrels roll2600; hand_cannon x-4; race nod4", EVEN},
                      {1.5, "cannon_told; barrels roll2720"}},
             .waves = {{"race yaw0.8 y0.5", 13},
                       {"hand_cannon x0.8 nod0.6", 11, 0.2},
                       {"elbow_spear nod2; elbow_launcher nod1.4", 9}}});

    clip(r, {.name = "equip_launcher",
             .seconds = 0.7,
             .rows = {{0, ""},
                      {0.16, "elbow_launcher nod14; head y-6"},
                      {0.5, "box_ready", SETTLE},
                      {0.7, "box_ready"}},
             .events = {{0.5, "mag_in"}}});
    // From 0.28 on a lid opens every 0.06 seconds. Each row names the open ones again, because a
    // lid left out would be shut in that row.
    clip(r, {.name = "windup_launcher",
             .seconds = 0.9,
             .keys = 18,
             .rows = {{0, "box_ready"},
                      {0.22, "box_told", SETTLE},
                      {0.28, "box_told; lid_1 nod118"},
                      {0.34, "box_told; lid_1 nod118; lid_2 nod118"},
                      {0.4, "box_told; lid_1 nod118; lid_2 nod118; lid_3 nod118"},
                      {0.46, "box_told; lid_1 nod118; lid_2 nod118; lid_3 nod118; lid_4 nod118"},
                      {0.52, "box_told; lids"},
                      {0.9, "box_told; lids; race y-1"}}});
    std::vector<Row> salvo{{0, "box_told; lids; race y-1"}};
    // Shot i kicks at 0.15 + 0.17 * i, so from 0.15 to 0.83, and the launch events below repeat
    // these five times by hand; they must change together. The yaw swaps sides with each shot. The
    // launcher comes back 0.11 after a shot, except after the fifth, where the closing row does
    // it.
    for (int i = 0; i < 5; ++i) {
        const std::string side = i % 2 ? "-" : "";
        salvo.push_back({0.15f + 0.17f * i,
                         "box_told; lids; race y-2 nod3 yaw" + side +
                             "5; hand_launcher x-6 y-3 nod7 yaw" + side + "6",
                         STRIKE});
        if (i < 4)
            salvo.push_back({0.26f + 0.17f * i, "box_told; lids; race nod1; hand_launcher x-1"});
    }
    salvo.push_back({1, "box_told; lids", SETTLE});
    clip(r, {.name = "attack_launcher",
             .seconds = 1,
             .keys = 30,
             .rows = salvo,
             .events = {{0.15, "launch"},
                        {0.32, "launch"},
                        {0.49, "launch"},
                        {0.66, "launch"},
                        {0.83, "launch"}}});

    // Has the times of hurt() in parts.cpp, but that one would move the chassis: here the race
    // takes the blow and the plinth stays where it is.
    clip(r, {.name = "hurt",
             .seconds = 0.35,
             .keys = 7,
             .rows = {
                 {0, ""},
                 {0.05,
                  "race x-2 nod8 yaw-10 roll-5; head nod12 yaw-10; elbow_launcher nod9; "
                  "elbow_spear nod10",
                  BRAKE},
                 {0.2275,
                  "race x2 nod-7 yaw8 roll5; head nod-10; elbow_launcher nod-7; elbow_spear nod-8"},
                 {0.35, ""}}});
    // The arms give way in turn: cannon at 0.6, spear at 1, saw rail, launcher and lids at 1.4. At
    // 1.85 all is in dropped; then it bounces once, the race from nod -17 to -13, and from 2.15 no
    // row moves it again.
    clip(
        r,
        {.name = "death",
         .seconds = 2.4,
         .keys = 34,
         .rows = {{0, ""},
                  {0.25,
                   "race nod8 roll-5 y2; head nod20 y3; elbow_spear nod20 roll20; hand_cannon "
                   "nod20; parted",
                   BRAKE},
                  {0.6,
                   "race nod4 roll-6; parted; elbow_cannon nod-42; hand_cannon nod-36; head nod8",
                   STRIKE},
                  {1,
                   "race nod2 roll8; parted; elbow_cannon nod-42; hand_cannon nod-36; elbow_spear "
                   "nod-150 roll14; hand_spear nod130; head nod8",
                   STRIKE},
                  {1.4,
                   "race nod4 roll-5; parted; elbow_cannon nod-42; hand_cannon nod-36; elbow_spear "
                   "nod-150 roll14; hand_spear nod130; rail_saw x-8 y-40 z4 nod-50; elbow_launcher "
                   "nod30; hand_launcher nod20; lids",
                   STRIKE},
                  {1.85, "dropped", STRIKE},
                  {1.97, "dropped; race nod4 y1; head nod10", BRAKE},
                  {2.15, "dropped", STRIKE}},
         .floor = FREE});
}

// The values set first may be replaced: plates change the hull, the crest also rust and finest.
// COMMON alone gets clips here; the other two ranks add only parts and looks.
static Rig arsenal(Rank rank) {
    Rig r{.name = "arsenal",
          .hull = 0x6C6860,
          .texture = 256,
          .finest = 1.25,
          .rust = 0.3,
          .smooth = 28};
    arsenal_frame(r);
    if (rank == ARMOURED) arsenal_plates(r);
    if (rank == CHAMPION) arsenal_crest(r);
    if (rank == COMMON) arsenal_clips(r);
    return r;
}

// Builds the rig anew for each rank, so nothing done for one reaches another. The rest of the
// functions here are static, so RECIPES reaches them through this one alone.
void make_arsenal(Maker& make) {
    make("arsenal", arsenal(COMMON));
    make("arsenal_armoured", arsenal(ARMOURED));
    make("arsenal_champion", arsenal(CHAMPION));
}
