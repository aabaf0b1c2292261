/*
 * Builds the heavy machinery rigs in code and hands them to a Maker by name. A builder sets up a
 * Rig, opens "chassis" with part() and adds solids; the solids name no part, so they go to the one
 * opened last, and moving a part() call changes what turns with what. Pivots and solids share one
 * set of rig coordinates with y up, even for nested parts. Where a machine moves, clip() comes at
 * the end and refers to parts by the strings given to part(), so the two must agree. The builders
 * are static, and make_kits_heavy() is the way in.
 */
#include "../kit.h"

// Cranes, fans, gears, presses: the machinery that still runs. Nothing here glows.

// Two girders under the ceiling, and the block that the magnet hangs from. Cables, yoke and load
// are drawn by others.
static Rig crane() {
    Rig r{.name = "kit_crane", .hull = 0x8C6A2C, .texture = 128, .rust = 0.6};
    // Height 0 is the ceiling. The solids hang down from it to -157, the underside of the lowest
    // plate.
    part(r, "chassis", "-", {0, 0, 0});
    // x and z are used as signs, so one body gives both sides: girders 12 wide, centred at -28 and
    // 28. Fractional factors on a loop variable carry an f because a double product is a narrowing
    // conversion inside braces, which C++ rejects for a float.
    for (float x : {-1.f, 1.f}) {
        box(r, {.x = {x * 28 - 6, x * 28 + 6}, .y = {-18, 0}, .z = {-70, 70}, .bevel = 1.6});
        for (float z : {-1.f, 1.f})
            box(r, {.x = {x * 28 - 5, x * 28 + 5},
                    .y = {-22, -12},
                    .z = {z * 58.6f - 7, z * 58.6f + 7},
                    .skin = IRON});  // here the cables leave
        // Reaches from 12.2 to 22.6 off the middle and so bites 0.6 into the girder, whose inner
        // face is at 22. Solids overlap like this rather than just touch, which leaves no crack
        // between them.
        box(r, {.x = {x * 17.4f - 5.2f, x * 17.4f + 5.2f},
                .y = {-12, -3},
                .z = {-13, 13},
                .skin = TRIM});
        drum(r, {.from = {x * 16, -14, -6},
                 .to = {x * 16, -14, 6},
                 .shape = {{0, 3.6}, {1, 3.6}},
                 .sides = 6,
                 .skin = STEEL});  // hoist
        // Starts on the hoist's axis at -14 and ends at -144, which is 6 inside the block below,
        // whose top is at -138. A change of the hanging height has to move both, and the cross
        // plate too.
        box(r, {.x = {x * 16 - 0.8f, x * 16 + 0.8f},
                .y = {-144, -14},
                .z = {-0.8, 0.8},
                .skin = IRON});
        // The points of a `face` outline are (z, y) and `across` is its extent in x. Other slabs
        // here use `side`, which is (x, y) with `across` in z, or `plan`, which is (x, z) with
        // `across` in y.
        slab(r, {.face = {{-6.6, -155.6},
                          {6.6, -155.6},
                          {6.6, -146},
                          {2.4, -138},
                          {-2.4, -138},
                          {-6.6, -146}},
                 .across = {x * 16 - 3.4f, x * 16 + 3.4f},
                 .skin = AMBER});
    }
    for (float z : {-58.f, 58.f})
        box(r, {.x = {-24, 24}, .y = {-15, -2}, .z = {z - 5, z + 5}, .skin = TRIM});
    // Joins the two hanging blocks. They reach 19.4 from the middle, so a plate of 20 to either
    // side takes in both.
    box(r, {.x = {-20, 20}, .y = {-157, -150.4}, .z = {-7.6, 7.6}, .skin = IRON});
    return r;
}

// A shrouded ring with five broad blades under a motor.
static Rig fan() {
    Rig r{.name = "kit_fan", .hull = 0x5E666A, .texture = 128, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    ring(r,
         {.at = {0, -40, 0}, .axis = {0, 1, 0}, .radius = 37, .wide = 4, .deep = 22, .sides = 12});
    ring(r, {.at = {0, -52, 0},
             .axis = {0, 1, 0},
             .radius = 37.4,
             .wide = 5,
             .deep = 4,
             .sides = 12,
             .skin = HAZARD});
    for (float x : {-1.f, 1.f})
        for (float z : {-1.f, 1.f})
            beam(r, {.from = {x * 25, -31, z * 25},
                     .to = {x * 14, -2.4f, z * 14},
                     .shape = {{0, 4}, {1, 5}},
                     .skin = IRON});
    // In a drum's shape the first number is the fraction of the way from `from` to `to`, the
    // second the radius there. This one runs downward: it keeps 13 to a depth of 6.8 and has
    // shrunk to 9 at 10.2.
    drum(r, {.from = {0, 0, 0},
             .to = {0, -34, 0},
             .shape = {{0, 13}, {0.2, 13}, {0.3, 9}, {1, 9}},
             .sides = 8,
             .skin = TRIM});
    // What follows turns with the rotor. Its pivot lies on the hub's axis, x = z = 0, so a yaw
    // spins the blades in place instead of swinging them round.
    part(r, "rotor", "chassis", {0, -40, 0});
    drum(r, {.from = {0, -34, 0},
             .to = {0, -50, 0},
             .shape = {{0, 8}, {0.6, 8}, {1, 4}},
             .sides = 8,
             .skin = IRON});
    for (int i = 0; i < 5; ++i) {
        // Gives a corner of blade i by radius and by angle from that blade's own zero, 72 degrees
        // on from the last. For i = 1, at(6, -20) stands at 52 degrees.
        auto at = [&](float radius, float degrees) {
            Vec p = around(radius, 0, i * 72 + degrees);
            return Spot{p.x, p.z};
        };
        slab(r, {.plan = {at(6, -20), at(33.6f, -14), at(34.4f, 6), at(6, 30)},
                 .across = {-44, -42},
                 .skin = STEEL});
        // Shares the heights from -42.6 to -42 with the lower half, and the edge from about 5 to
        // 20 degrees too, so the two flat plates read as one blade.
        slab(r, {.plan = {at(6, 20), at(34.4f, 5), at(33, 24), at(6, 70)},
                 .across = {-42.6, -39},
                 .skin = STEEL});  // the higher half: it looks pitched
    }
    // One whole turn, so the last pose looks like the first and the loop has no jump. EVEN matters
    // as well: a turn that eased in and out would falter once a round. The 12 keys are 30 degrees
    // apart.
    clip(r, {.name = "idle",
             .seconds = 1.2,
             .loop = true,
             .keys = 12,
             .rows = {{0, "rotor yaw0"}, {1.2, "rotor yaw360", EVEN}},
             .floor = FREE});
    return r;
}

// A wall fan in a square frame.
static Rig rotor() {
    Rig r{.name = "kit_rotor", .hull = 0x60666A, .texture = 128, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    // The frame is centred on height 60 with its bars 44 out and 8 thick, so the opening reaches
    // 40 from the centre. The same sign places an upright and a cross bar.
    for (float side : {-1.f, 1.f}) {
        box(r, {.x = {-1, 18}, .y = {12, 108}, .z = {side * 44 - 4, side * 44 + 4}, .bevel = 1.6});
        box(r, {.x = {-1, 17},
                .y = {60 + side * 44 - 4, 60 + side * 44 + 4},
                .z = {-42, 42},
                .skin = HULL});
        // Fills the four corners. The slanted edge runs from (42, 22) to (22, 42) off the centre
        // and comes no nearer to it than 64 / 1.414, about 45.3, so blades of 39.4 pass it.
        // Mirroring by one sign also reverses the order of the corners.
        for (float up : {-1.f, 1.f})
            slab(r, {.face = {{side * 42, 60 + up * 42},
                              {side * 42, 60 + up * 22},
                              {side * 22, 60 + up * 42}},
                     .across = {-1, 14},
                     .skin = TRIM});
    }
    box(r, {.x = {-1, 1}, .y = {18, 102}, .z = {-42, 42}, .skin = SOOT});
    for (float z : {-14.f, 14.f})
        box(r, {.x = {19, 21}, .y = {14, 106}, .z = {z - 1.2f, z + 1.2f}, .skin = IRON});  // guard
    box(r, {.x = {16, 21}, .y = {12, 18}, .z = {-18, 18}, .skin = HAZARD});
    box(r, {.x = {16, 21}, .y = {102, 108}, .z = {-18, 18}, .skin = IRON});
    part(r, "wheel", "chassis", {9, 60, 0});
    // Lies between the back plate, which ends at x = 1, and the guard bars, which begin at 19. The
    // wheel has to stay within that space.
    drum(r, {.from = {2, 60, 0},
             .to = {17, 60, 0},
             .shape = {{0, 9}, {0.7, 9}, {1, 5}},
             .sides = 8,
             .skin = IRON});
    for (int i = 0; i < 6; ++i) {
        // Angle 0 points straight up: p.x is added to the height and p.z goes sideways, in the (z,
        // y) order that `face` wants.
        auto at = [&](float radius, float degrees) {
            Vec p = around(radius, 0, i * 60 + degrees);
            return Spot{p.z, 60 + p.x};
        };
        // The tips reach 39.4 and the frame's opening 40, which leaves 0.6 to turn in. Blades 0
        // and 3 come out STEEL, and since they stand half a turn apart the wheel stays even to the
        // eye.
        slab(r, {.face = {at(6, -26), at(38, -15), at(39.4f, 2), at(38, 18), at(6, 40)},
                 .across = {7, 11},
                 .bevel = 1.2,
                 .skin = i % 3 ? TRIM : STEEL});
    }
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 16,
             .rows = {{0, "wheel roll0"}, {2, "wheel roll360", EVEN}},
             .floor = FREE});
    return r;
}

// One toothed wheel that looks along +x. `first` is where its first tooth stands, in degrees from
// straight up toward +z.
static void gear(Rig& r, const std::string& name, float y, float z, int teeth, float first,
                 Skin skin) {
    // The radius grows with the number of teeth, so wheels of any size have teeth equally far
    // apart and can mesh. 12 teeth give 32.04, 6 give 16.02.
    const float radius = teeth * 2.67f;
    part(r, name, "chassis", {12, y, z});
    // Polar to rig coordinates about this wheel's centre: 0 degrees is up, 90 is toward +z, and x
    // passes through unchanged.
    auto at = [&](float out, float degrees, float x) {
        const Vec p = around(out, 0, degrees);
        return Vec{x, y + p.x, z + p.z};
    };
    // Both halves share the corners at first + 15 and first + 195, so the seam closes. With 12
    // teeth, 15 degrees is half the pitch, and the seam falls between two teeth.
    for (int half = 0; half < 2; ++half) {  // the disc is bolted together from two
        std::vector<Spot> rim;
        const int corners = teeth < 12 ? 4 : 6;
        for (int i = 0; i <= corners; ++i) {
            // Only the height and z of this point are used, so the x given here has no effect; the
            // thickness comes from `across`.
            const Vec p = at(radius - 2.2f, first + 15 + half * 180 + i * 180.f / corners, 0);
            rim.push_back({p.z, p.y});
        }
        slab(r, {.face = rim, .across = {7, 16}, .skin = skin});
    }
    // A tooth starts at radius - 5, well inside the rim's corners at radius - 2.2, since the rim's
    // flat edges cut in between the corners. For the great wheel they come in to about 28.8 and
    // the teeth begin at 27.04. Raising the foot could leave teeth standing loose.
    for (int i = 0; i < teeth; ++i)
        beam(r, {.from = at(radius - 5, first + i * 360.f / teeth, 11.5),
                 .to = at(radius + 2.7f, first + i * 360.f / teeth, 11.5),
                 .shape = {{0, 9}, {1, 5}},
                 .skin = skin});
    drum(r, {.from = {3, y, z},
             .to = {19.6, y, z},
             .shape = {{0, radius * 0.3f}, {1, radius * 0.24f}},
             .sides = 6});
    // Paints dark patches on the front of the disc, which is at x = 16 and so within the 15 to 17
    // given here. Nothing is cut out. The test on teeth leaves wheels of 8 or fewer plain.
    for (int i = 0; i < 3 && teeth > 8; ++i) {
        const Vec p = at(radius * 0.62f, first + 45 + i * 120, 16);
        const float w = radius * 0.13f;
        paint(r, {.skin = SOOT, .x = {15, 17}, .y = {p.y - w, p.y + w}, .z = {p.z - w, p.z + w}});
    }  // holes
}

// Three meshing wheels on a wall. They jerk on by half a round of the great one, stand with a
// clank, and go on.
static Rig gears() {
    Rig r{.name = "kit_gears", .hull = 0x6A5E4C, .texture = 128, .rust = 0.8};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-1, 4}, .y = {4, 108}, .z = {-4, 28}, .bevel = 1.6, .skin = TRIM});
    box(r, {.x = {-1, 3.4}, .y = {4, 74}, .z = {-46, 45}, .bevel = 1.2, .skin = TRIM});
    const float y = 37, z = 12;
    // 48.4 is the distance between centres: the radii 32.04 and 16.02 make 48.06, and 0.34 is left
    // as play. A new number of teeth needs a new distance.
    const Vec up = around(48.4f, 0, 0),
              aside = around(48.4f, 0,
                             -60);  // toward two of its teeth; there the small ones have a gap
    // The great wheel has teeth every 30 degrees from 0, so one points at the upper wheel and one,
    // at -60, at the lower.
    gear(r, "great", y, z, 12, 0, HULL);
    // Seen from a small wheel the great one lies the opposite way, hence the 180. Its teeth are 60
    // degrees apart, so 30 more puts a gap there: the upper has teeth at 150 and 210, and the
    // great wheel's tooth goes in at 180.
    gear(r, "upper", y + up.x, z + up.z, 6, 180 + 30, TRIM);
    gear(r, "lower", y + aside.x, z + aside.z, 6, -60 + 180 + 30, RUST);
    // The small wheels have half the teeth, so they turn twice as far and the other way: 180
    // against -360. Any other ratio would drive the teeth through each other. The rows at 3 and
    // 3.5 are alike, which is the stand after the clank, and 360 and -720 are whole turns, so the
    // loop closes.
    clip(r, {.name = "idle",
             .seconds = 6,
             .loop = true,
             .keys = 60,
             .rows = {{0, ""},
                      {0.5, ""},
                      {3, "great roll180; upper roll-360; lower roll-360"},
                      {3.5, "great roll180; upper roll-360; lower roll-360"},
                      {6, "great roll360; upper roll-720; lower roll-720"}},
             .events = {{0, "clank"}, {3, "clank"}},
             .floor = FREE});
    return r;
}

// Three iron rings about a dark ball, each turning about its own axis.
static Rig gyro() {
    Rig r{.name = "kit_gyro", .hull = 0x565C62, .texture = 128, .rust = 0.3};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 76, 0},
             .shape = {{0, 20}, {0.22, 20}, {0.3, 14}, {0.74, 12}, {0.76, 8}, {1, 8}},
             .sides = 8,
             .skin = HULL});
    for (float z : {-1.f, 1.f})
        slab(r, {.side = {{-6, 12}, {6, 12}, {4, 54}, {-4, 54}},
                 .across = {z * 14 - 3, z * 14 + 3},
                 .skin = TRIM});
    // The parts are nested, outer, middle, inner, and share one pivot, so a ring carries along
    // those within it. The radii 57.6, 46 and 34.4, with a ball of 18 at most, keep them clear of
    // one another at any angle.
    part(r, "outer", "chassis", {0, 136, 0});
    ring(r, {.at = {0, 136, 0},
             .axis = {1, 0, 0},
             .radius = 57.6,
             .wide = 4.8,
             .deep = 12,
             .sides = 14});
    part(r, "middle", "outer", {0, 136, 0});
    ring(r, {.at = {0, 136, 0},
             .axis = {0, 1, 0},
             .radius = 46,
             .wide = 4,
             .deep = 10,
             .sides = 12,
             .skin = STEEL});
    part(r, "inner", "middle", {0, 136, 0});
    ring(r, {.at = {0, 136, 0},
             .axis = {0, 0, 1},
             .radius = 34.4,
             .wide = 3.6,
             .deep = 8,
             .sides = 12,
             .skin = AMBER});
    // The ball is added while "inner" is the open part, so it turns with the smallest ring.
    drum(r, {.from = {0, 118, 0},
             .to = {0, 154, 0},
             .shape = {{0, 7}, {0.22, 15}, {0.5, 18}, {0.78, 15}, {1, 7}},
             .sides = 8,
             .skin = SOOT});
    // Yaw turns about y, roll about x, nod about z. The rings make one, two and three whole turns
    // in the 12 seconds, the last one backward. Keep them whole, or the loop will jump at its end.
    clip(r, {.name = "idle",
             .seconds = 12,
             .loop = true,
             .keys = 96,
             .rows = {{0, "outer yaw0; middle roll0; inner nod0"},
                      {12, "outer yaw360; middle roll720; inner nod-1080", EVEN}},
             .floor = FREE});
    return r;
}

// A forging press: closed cheeks, a ram that falls by 40 and climbs slowly.
static Rig press() {
    Rig r{.name = "kit_press", .hull = 0x5C605C, .texture = 128, .rust = 0.7};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-48, 48},
            .y = {0, 34},
            .z = {-40, 40},
            .top = {.x = {-45, 45}, .z = {-37, 37}},
            .bevel = 2.4,
            .skin = TRIM});
    box(r, {.x = {-24, 24}, .y = {32, 48}, .z = {-28, 28}, .skin = STEEL});  // anvil
    // The outline is mirrored by x. The inner faces stand 28 to 31 from the middle over the ram's
    // way, and the ram with its band takes 26, so a wider ram needs other cheeks.
    for (float x : {-1.f, 1.f})
        slab(r, {.side = {{x * 47, 30},
                          {x * 47, 150},
                          {x * 30, 150},
                          {x * 28, 132},
                          {x * 31, 50},
                          {x * 26, 30}},
                 .across = {-38, 38},
                 .bevel = 2});  // cheeks
    box(r, {.x = {-47, 47},
            .y = {134, 166},
            .z = {-39, 39},
            .top = {.x = {-40, 40}, .z = {-32, 32}},
            .bevel = 2.6});
    for (float z : {-17.f, 17.f})
        drum(r, {.from = {0, 160, z},
                 .to = {0, 180, z},
                 .shape = {{0, 13}, {0.7, 13}, {1, 8}},
                 .skin = IRON});  // cylinders
    // The ram's underside is at 88 and the anvil's top at 48. That is where the stroke of 40 comes
    // from; if either height changes, the -40 in the clip must change too.
    part(r, "ram", "chassis", {0, 88, 0});
    box(r, {.x = {-25, 25}, .y = {88, 120}, .z = {-30, 30}, .bevel = 2.2, .skin = TRIM});
    box(r, {.x = {-26, 26}, .y = {94, 101}, .z = {-31, 31}, .skin = AMBER});
    for (float z : {-17.f, 17.f})
        drum(r, {.from = {0, 118, z},
                 .to = {0, 170, z},
                 .shape = {{0, 6}, {1, 6}},
                 .sides = 6,
                 .skin = STEEL});
    // The ram lifts by 1.6, drops in 0.15 seconds, and bounces twice, by 2.4 and by 0.6, before it
    // lies still until 2.2. The sounds go by the same clock: the thud falls on the first contact
    // at 1 and the servo on the start of the climb, so retiming a row means retiming its event.
    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .keys = 80,
             .rows = {{0, ""},
                      {0.85, "ram y1.6"},
                      {1, "ram y-40", STRIKE},
                      {1.1, "ram y-37.6", BRAKE},
                      {1.2, "ram y-40", STRIKE},
                      {1.25, "ram y-39.4"},
                      {1.3, "ram y-40"},
                      {2.2, "ram y-40"},
                      {3.9, ""}},
             .events = {{1, "thud:ram"}, {1.35, "hiss"}, {2.2, "servo:ram"}},
             .floor = FREE});
    return r;
}

// A belt above the head, on four posts with closed ends. It starts, runs, stops.
static Rig conveyor() {
    Rig r{.name = "kit_conveyor", .hull = 0x6A6850, .texture = 128, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-60, 60}, .y = {72, 76}, .z = {-17, 17}, .skin = RUBBER});  // belt
    // `both` adds the mirror image at -z, so one call makes the rails on both sides of the belt.
    box(r, {.x = {-62, 62}, .y = {58, 78}, .z = {17, 21.4}, .bevel = 1.4, .both = true});
    box(r, {.x = {-50, 50}, .y = {66, 70}, .z = {20.4, 22}, .skin = AMBER, .both = true});
    for (float x : {-57.f, 57.f}) {
        box(r,
            {.x = {x - 3.4f, x + 3.4f}, .y = {0, 60}, .z = {15, 21}, .skin = IRON, .both = true});
        box(r, {.x = {x - 1.4f, x + 1.4f}, .y = {3, 60}, .z = {-16, 16}, .skin = TRIM});
    }
    std::string turn;
    for (int i = 0; i < 5; ++i) {
        // i % 4 is 0 for rolls 0 and 4 alone, the ends at x = -56 and 56. About an axis at height
        // 68, the thin rolls of 4 just touch the belt's underside at 72, and the thick ones of 7.6
        // reach 75.6, into the belt itself.
        const float x = i * 28 - 56.f,
                    wide = i % 4 ? 4.f : 7.6f;  // the two at the ends carry the belt round
        // The same string names the part and goes into the pose text below, so the clip finds the
        // roll it means.
        const std::string name = "roll" + std::to_string(i);
        part(r, name, "chassis", {x, 68, 0});
        drum(r, {.from = {x, 68, -18},
                 .to = {x, 68, 18},
                 .shape = {{0, wide}, {1, wide}},
                 .sides = 6,
                 .skin = i % 4 ? STEEL : RUBBER});
        // Thin rolls turn six times while the thick ones turn three. The radii are 4 and 7.6, so
        // the surfaces run at nearly one speed, 4 x 2 against 7.6. Both are whole turns and end as
        // they began.
        turn += name + (i % 4 ? " nod-2160; " : " nod-1080; ");
    }
    // The text in `turn` is used at 6 and at 8, which keeps the rolls still for two seconds. The
    // clank at 3.1 is halfway between the start at 0.2 and the stop at 6.
    clip(r, {.name = "idle",
             .seconds = 8,
             .loop = true,
             .keys = 120,
             .rows = {{0, ""}, {0.2, ""}, {6, turn}, {8, turn}},
             .events = {{0.2, "start"}, {3.1, "clank"}, {6, "stop"}},
             .floor = FREE});
    return r;
}

// A dish on a mast. It swings to and fro and finds nothing.
static Rig dish() {
    Rig r{.name = "kit_dish", .hull = 0x7C8280, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 100, 0},
             .shape = {{0, 8}, {0.1, 8}, {0.14, 5.4}, {0.9, 4.6}, {0.92, 7}, {1, 7}},
             .sides = 6,
             .skin = IRON});
    part(r, "head", "chassis", {0, 100, 0});
    // `out` is the way the dish looks, about 35 degrees above level, with a length close to 1, so
    // the factors on it below can be read as distances. `back` is where the dish is fixed to the
    // head.
    const Vec out{0.82f, 0.57f, 0}, back{2, 112, 0};
    box(r, {.x = {-9, 6}, .y = {98, 116}, .z = {-6, 6}, .bevel = 1.4, .skin = TRIM});
    box(r, {.x = {-22, -8}, .y = {101, 113}, .z = {-7, 7}, .skin = IRON});  // counterweight
    // The profile goes out along the back to 39, steps in to 37 at the same fraction, and returns
    // along the inside. The doubled 1 makes the rim; the last pair, at 0.2, leaves the floor of
    // the bowl 4.4 from `back`.
    drum(r, {.from = back,
             .to = back + out * 22,
             .shape = {{0, 8}, {0.3, 24}, {1, 39}, {1, 37}, {0.42, 24}, {0.2, 7}},
             .sides = 10,
             .skin = HULL});
    const Vec focus = back + out * 40;
    for (float a : {90.f, 210.f, 330.f}) {
        // p is laid into the plane square to `out`. One direction is {-0.57, 0.82, 0}, whose
        // product with `out` is zero, and the other is z. If `out` changes, this vector has to
        // follow. At 12 along the axis the bowl's wall lies between about 26.8 and 29.3, so a
        // radius of 27 starts the struts in the metal.
        const Vec p = around(27, 0, a);
        beam(r, {.from = back + out * 12 + Vec{-0.57f, 0.82f, 0} * p.z + Vec{0, 0, p.x},
                 .to = focus,
                 .shape = {{0, 1.8}, {1, 1.6}},
                 .skin = IRON});
    }
    // Sits round the point where the struts meet, with its wide end toward the bowl.
    drum(r, {.from = focus + out * 4,
             .to = focus - out * 5,
             .shape = {{0, 3}, {1, 4.4}},
             .sides = 6,
             .skin = AMBER});
    // The rest at the left is split by the loop: 1.4 seconds after the last row and 0.5 before the
    // first swing, 1.9 in all, the same as the rest at the right from 6.6 to 8.5. Both servo
    // sounds fall on the start of a swing.
    clip(r, {.name = "idle",
             .seconds = 16,
             .loop = true,
             .keys = 96,
             .rows = {{0, "head yaw-30"},
                      {0.5, "head yaw-30"},
                      {6.6, "head yaw30"},
                      {8.5, "head yaw30"},
                      {14.6, "head yaw-30"}},
             .events = {{0.5, "servo"}, {8.5, "servo"}},
             .floor = FREE});
    return r;
}

// A mast that ends in an open cage; what looks out of it is light.
static Rig eye() {
    Rig r{.name = "kit_eye", .hull = 0x4E4A50, .texture = 128, .rust = 0.2};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 34, 0},
             .shape = {{0, 16}, {0.3, 16}, {0.62, 10}, {1, 8}},
             .sides = 6,
             .skin = TRIM});
    drum(r, {.from = {0, 30, 0},
             .to = {0, 178, 0},
             .shape = {{0, 6.4}, {0.7, 4.6}, {1, 4}},
             .sides = 6,
             .skin = IRON});
    // The second argument of around() is the height, so the ribs climb from 8 to 172 and lean in
    // from 11.6 to 4.6.
    for (float a : {30.f, 150.f, 270.f})
        beam(r, {.from = around(11.6f, 8, a),
                 .to = around(4.6f, 172, a),
                 .shape = {{0, 6, 7}, {0.5, 4.4, 6}, {1, 2.4, 3}}});  // ribs
    drum(r, {.from = {0, 174, 0},
             .to = {0, 188, 0},
             .shape = {{0, 3.6}, {0.6, 2.6}, {1, 2.6}},
             .sides = 6,
             .skin = STEEL});
    // This ring lies level; the next two stand upright, square to each other. They share a centre
    // at 212 and a radius of 24, so the uprights come down to 188, where the mast ends.
    ring(r, {.at = {0, 212, 0},
             .axis = {0, 1, 0},
             .radius = 24,
             .wide = 2.4,
             .deep = 2.6,
             .sides = 12,
             .skin = STEEL});
    ring(r, {.at = {0, 212, 0},
             .axis = {0.7f, 0, 0.7f},
             .radius = 24,
             .wide = 2.4,
             .deep = 2.6,
             .sides = 12,
             .skin = STEEL});
    ring(r, {.at = {0, 212, 0},
             .axis = {0.7f, 0, -0.7f},
             .radius = 24,
             .wide = 2.4,
             .deep = 2.6,
             .sides = 12,
             .skin = STEEL});
    return r;
}

// A jointed arm that dips, works and looks up again.
static Rig welder() {
    Rig r{.name = "kit_welder", .hull = 0x8A6630, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 70, 0},
             .shape = {{0, 18}, {0.1, 18}, {0.11, 13}, {0.86, 11}, {0.9, 14.6}, {1, 14.6}},
             .sides = 8,
             .skin = TRIM});
    // From here the parts form a chain: turret, upper, fore, hand, torch. A joint moves all that
    // comes after it, and a pivot sits where the limb before it ends, as with the hand at (44,
    // 96). Moving a limb's end means moving the next pivot.
    part(r, "turret", "chassis", {0, 70, 0});
    box(r, {.x = {-13, 9}, .y = {68, 84}, .z = {-10, 10}, .top = {.x = {-10, 7}}, .bevel = 2});
    part(r, "upper", "turret", {0, 78, 0}, 0.05);
    drum(r, {.from = {0, 78, -12}, .to = {0, 78, 12}, .shape = {{0, 6}, {1, 6}}});
    beam(r, {.from = {-1, 76, 0},
             .to = {10, 105, 0},
             .shape = {{0, 9, 9}, {0.3, 11, 12}, {1, 7, 7}},
             .cut = 0.3});
    part(r, "fore", "upper", {10, 104, 0}, 0.05);
    drum(r, {.from = {10, 104, -7}, .to = {10, 104, 7}, .shape = {{0, 5.4}, {1, 5.4}}, .sides = 6});
    beam(r, {.from = {2, 106, 0},
             .to = {44, 96, 0},
             .shape = {{0, 7, 8}, {0.25, 8, 9}, {1, 4.4, 4.4}},
             .cut = 0.3});
    part(r, "hand", "fore", {44, 96, 0});
    drum(r,
         {.from = {44, 96, -4.4}, .to = {44, 96, 4.4}, .shape = {{0, 3.6}, {1, 3.6}}, .sides = 6});
    beam(r, {.from = {45, 97, 0},
             .to = {53, 80, 0},
             .shape = {{0, 5}, {0.6, 4}, {1, 1.6}},
             .skin = STEEL});
    // Has no solids of its own. It marks the tip of the hand, so that "spark:torch" has a place
    // which follows the arm.
    part(r, "torch", "hand", {53, 80, 0});
    // Five rows of the clip start from this pose by name and then list only the joints that
    // differ.
    pose(r, "work", "turret yaw8; upper nod-16; fore nod-6; hand nod14");
    // While the arm works, the turret's figure goes from -3 through -9 to -15, which draws the
    // torch along a seam. The sparks, from 1.2 to 3, lie within that stretch, and the first and
    // last rows are equal to close the loop.
    clip(r, {.name = "idle",
             .seconds = 6,
             .loop = true,
             .keys = 72,
             .rows = {{0, "upper nod6; fore nod10; hand nod30"},
                      {0.4, "upper nod6; fore nod10; hand nod30"},
                      {1.1, "work", SETTLE},
                      {1.6, "work; turret yaw-3"},
                      {2.4, "work; turret yaw-9; hand nod4"},
                      {3.2, "work; turret yaw-15"},
                      {4.2, "work; turret yaw-15; fore nod2"},
                      {5.2, "turret yaw-10; upper nod8; fore nod14; hand nod36", SETTLE},
                      {6, "upper nod6; fore nod10; hand nod30"}},
             .events = {{0.4, "servo"},
                        {1.2, "spark:torch"},
                        {1.5, "spark:torch"},
                        {1.9, "spark:torch"},
                        {2.6, "spark:torch"},
                        {3, "spark:torch"},
                        {4.2, "servo"}},
             .floor = FREE});
    return r;
}

// A burnt-out loader, sunk to its axles: cab, one track, the stump of its mast.
static Rig wreck() {
    Rig r{.name = "kit_wreck", .hull = 0x544238, .texture = 128, .rust = 1};
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-26, 0},
                      {20, 0},
                      {22, 14},
                      {19, 36.4},
                      {6, 38},
                      {-6, 50},
                      {-20, 46.4},
                      {-27, 38},
                      {-28, 18}},
             .across = {-27, 10},
             .bevel = 2.2});
    // Reaches only as far forward as x = -11, so the front of the cab keeps its rust.
    paint(r, {.skin = SOOT, .x = {-30, -11}, .y = {27, 60}, .z = {-30, 12}});  // here it burnt
    // Lies along the slope of the cab, whose edge runs from (6, 38) to (-6, 50). There x + y is
    // 44, and here 44.6 to 45, so the pane stands just proud of the body. z = -8.5 is the middle
    // of the cab's width, -27 to 10.
    beam(r, {.from = {3.6, 41, -8.5},
             .to = {-4.4, 49.4, -8.5},
             .shape = {{0, 29, 1.8}, {1, 26, 1.8}},
             .skin = SOOT});  // where the windscreen was
    beam(r, {.from = {5, 39.8, -7},
             .to = {-6, 50.6, -11},
             .shape = {{0, 3, 3.4}, {1, 3, 3.4}},
             .skin = IRON});
    slab(r, {.side = {{-3, 39}, {-7, 46}, {-17, 43.6}, {-21, 37}, {-19, 31}, {-3, 31}},
             .across = {-28, -25},
             .skin = SOOT});  // side window
    slab(r, {.side = {{-29.8f, 12},
                      {-25, 0},
                      {23, 0},
                      {29.4f, 10},
                      {29.8f, 26},
                      {25, 38},
                      {-24, 41},
                      {-29.8f, 34}},
             .across = {8, 24},
             .skin = GRILLE});  // track
    slab(r, {.side = {{-25, 8}, {24, 6}, {25.6f, 24}, {22, 33}, {-21, 36}, {-25, 29}},
             .across = {22, 25.6},
             .bevel = 1.4,
             .skin = TRIM});
    // The wheels' height falls with x, from 18.08 at the back to 15.92 in front, in keeping with
    // the plate behind them, which drops the same way.
    for (float x : {-18.f, 0.f, 18.f})
        drum(r, {.from = {x, 17 - x * 0.06f, 22},
                 .to = {x, 17 - x * 0.06f, 28},
                 .shape = {{0, 8.4}, {0.8, 8.4}, {1, 5}},
                 .sides = 8,
                 .skin = RUST});
    // The two stumps break off at different heights, 43 for z = -20 and 46.2 for z = -4.
    for (float z : {-20.f, -4.f})
        beam(r, {.from = {17, 20, z},
                 .to = {32, 47 + z * 0.2f, z - 1},
                 .shape = {{0, 6, 8}, {1, 5, 6}},
                 .skin = IRON});  // mast
    beam(
        r,
        {.from = {26.5, 37, -24}, .to = {26.5, 37.6, 0}, .shape = {{0, 6}, {1, 6}}, .skin = AMBER});
    return r;
}

// Builds the rigs one after another and passes them on. The string here repeats the name set
// inside the builder, so a rename has to touch both.
void make_kits_heavy(Maker& make) {
    make("kit_crane", crane());
    make("kit_fan", fan());
    make("kit_rotor", rotor());
    make("kit_gears", gears());
    make("kit_gyro", gyro());
    make("kit_press", press());
    make("kit_conveyor", conveyor());
    make("kit_dish", dish());
    make("kit_eye", eye());
    make("kit_welder", welder());
    make("kit_wreck", wreck());
}
