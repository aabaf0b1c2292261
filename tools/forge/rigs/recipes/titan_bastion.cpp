/*
 * Builds a rooted fortress and the clips that open, fire and close it. Turned pieces are drawn
 * straight along x, then moved into place by a function given to placed. The hull brings the
 * chassis, the gun block and the dome; the legs hang on that chassis, so they come after it, and
 * the clips come last. Three clips form a chain: open ends in the poses low and bare, fire starts
 * and ends there, and close leads back to rest.
 */
#include "../kit.h"

// BASTION, a fortress that never leaves its place: a stepped dome that turns open, eight piles with
// a gun at each knee.

// A quarter of the dome: three tiers of plate and a rib along each edge. Angles run along x,
// thickness along z.
static void bastion_shell(Rig& r, float from, float to, float out, bool edge) {
    // Radius and height of a tier's lower edge, then of its upper edge. The tiers overlap in
    // height, from 186 to 200 and from 236 to 246, so no gap shows between them.
    struct Tier {
        float r0, y0, r1, y1;
    };
    for (Tier t : {Tier{101, 146, 100, 200}, Tier{82, 186, 76, 246}, Tier{57, 236, 50, 282}}) {
        float dr = t.r1 - t.r0, dy = t.y1 - t.y0, l = std::hypot(dr, dy);
        // Bends the flat drawing: p.x becomes the angle, p.y the height, and p.z + out the
        // distance from the slope. (dy, -dr) / l is the unit vector at right angles to the slope,
        // so a leaning plate keeps its thickness. In the top tier dr is -7, dy 46 and l about
        // 46.5: a point on the lower edge with z 0 and out 4 lands at radius 57 + 3.95 and height
        // 236 + 0.6.
        auto curve = [=](Vec p) {
            float up = (p.y - t.y0) / dy, away = t.r0 + dr * up + (p.z + out) * dy / l;
            return turned({away, p.y - (p.z + out) * dr / l, 0}, p.x);
        };
        // Taking 0.4 degrees off both ends leaves a slit of 0.8 between neighbouring quarters.
        float mid = (t.y0 + t.y1) / 2, a = from + 0.4f, b = to - 0.4f;
        placed(
            r,
            [&] {
                // The five sections are equal but needed: the curve can only bend the plate where
                // it has points, and with two it would be one flat chord. The 77.2 degrees between
                // the ends make four facets of 19.3.
                beam(r, {.from = {a + 6, mid, -3.5f},
                         .to = {b - 6, mid, -3.5f},
                         .shape = {
                             {0, 7, dy}, {0.25, 7, dy}, {0.5, 7, dy}, {0.75, 7, dy}, {1, 7, dy}}});
                box(r, {.x = {a, a + 6.6f},
                        .y = {t.y0 - 1, t.y1 + 8},
                        .z = {-9, 4},
                        .skin = edge ? BRASS : TRIM});
                box(r, {.x = {b - 6.6f, b}, .y = {t.y0 - 1, t.y1 + 8}, .z = {-9, 4}, .skin = TRIM});
                // Picks the middle tier. The exact comparison works because 82 is copied unchanged
                // from the list above; altering it there would drop the windows. They repeat every
                // 19.3 degrees like the facets, and the first, from a + 13.9 to a + 17.4, is
                // centred on its facet.
                if (t.r0 == 82)
                    for (int i = 0; i < 4; ++i)
                        box(r, {.x = {a + 13.9f + i * 19.3f, a + 17.4f + i * 19.3f},
                                .y = {230, 234},
                                .z = {-2, 0.5f},
                                .skin = GLASS});  // windows, for scale
            },
            curve);
    }
}

static void bastion_hull(Rig& r) {
    part(r, "chassis", "-", {0, 130, 0});
    std::vector<Spot> round;
    // Starting half a step off, at 11.25 degrees, puts the middle of a flat side at 22.5, 67.5 and
    // so on, where the legs come out.
    for (int i = 0; i < 16; ++i) {
        Vec p = around(107, 0, 22.5f * i + 11.25f);
        round.push_back({p.x, p.z});
    }
    slab(r, {.plan = round,
             .across = {116, 148},
             .bevel = 9,
             .slope = 10});  // ring that carries the dome
    drum(r, {.from = {0, 118, 0},
             .to = {0, 84, 0},
             .shape = {{0, 80}, {0.35, 72}, {0.6, 44}, {1, 34}},
             .sides = 12,
             .skin = TRIM});  // what one sees from below
    drum(r, {.from = {0, 88, 0}, .to = {0, 76, 0}, .shape = {{0, 24}, {1, 20}}, .sides = 8});
    for (int i = 0; i < 4; ++i)
        placed(
            r,
            [&] {
                beam(r, {.from = {40, 100, 0},
                         .to = {98, 116, 0},
                         .shape = {{0, 10, 14}, {1, 13, 16}},
                         .skin = IRON,
                         .both = true});
            },
            [=](Vec p) { return turned(p, 45.f * i + 22.5f); });
    drum(r, {.from = {-12, 262, 0},
             .to = {-12, 300, 0},
             .shape = {{0, 23}, {0.55, 23}, {0.56, 29}, {0.9, 29}, {1, 24}},
             .sides = 10,
             .skin = TRIM});  // missile hatch

    part(r, "block", "chassis", {-20, 150, 0});
    // The notch between y 166 and 226 takes the core, which has its centre at 196 and a radius of
    // 30.
    slab(r, {.side = {{-58, 148},
                      {-58, 214},
                      {-32, 262},
                      {8, 268},
                      {22, 258},
                      {16, 232},
                      {2, 226},
                      {2, 166},
                      {16, 148}},
             .across = {-34, 34},
             .bevel = 5,
             .skin = TRIM});
    for (float y : {166.f, 232.f})
        beam(r, {.from = {8, y, -36},
                 .to = {8, y, 36},
                 .shape = {{0, 22, 8}, {1, 22, 8}},
                 .skin = IRON});
    for (float z : {-1.f, 1.f})
        drum(r, {.from = {-14, 150, 42 * z},
                 .to = {-14, 236, 40 * z},
                 .shape = {{0, 11}, {0.8, 11}, {1, 6}},
                 .sides = 7,
                 .skin = BRASS});  // accumulators
    part(r, "core", "chassis", {20, 196, 0});
    drum(r, {.from = {26, 196, 0},
             .to = {13, 196, 0},
             .shape = {{0, 30}, {1, 24}},
             .sides = 12,
             .skin = BRASS,
             .hollow = true});
    // Picks up where the brass ring ends, at x 13 with radius 24, and closes to a point at x 4.
    drum(r, {.from = {13, 196, 0},
             .to = {4, 196, 0},
             .shape = {{0, 24}, {1, 0}},
             .sides = 12,
             .hollow = true,
             .glow = 0xFF1219});
    part(r, "pulse", "core", {14, 196, 0});
    drum(r, {.from = {14, 180, 0},
             .to = {14, 212, 0},
             .shape = {{0, 7}, {0.25, 15}, {0.75, 15}, {1, 7}},
             .glow = 0xFFD8C0});
    part(r, "emitter", "chassis", {24, 244, 0});
    drum(r, {.from = {12, 245, 0},
             .to = {37, 244, 0},
             .shape = {{0, 14}, {0.9, 14}, {1, 12}},
             .sides = 10});
    drum(r, {.from = {34, 244, 0},
             .to = {39, 244, 0},
             .shape = {{0, 10}, {0.7, 10}, {1, 6}},
             .sides = 10,
             .glow = 0xFFB070});

    // The plates are 7 thick. With out 4 the front ones reach from -3 to 4, with -5 the rear ones
    // from -12 to -5, so the front pair turns back over the rear pair with 2 between them. The
    // pivot lies on the dome's axis, so yaw slides a shell round in place.
    pair(r, "shell_1", "shell_4", "chassis", {0, 150, 0});
    bastion_shell(r, 0, 90, 4, true);
    pair(r, "shell_2", "shell_3", "chassis", {0, 150, 0});
    bastion_shell(r, 90, 180, -5, false);
}

// The numbers run round the fortress, so the twin of n is 9 - n: 1 goes with 8, and 4 with 5. From
// n = 5 on, the names would be taken already.
static void bastion_leg(Rig& r, int n) {  // 1 to 4 on the right, each with its twin on the left
    float turn = 22.5f + 45 * (n - 1);
    // The shapes are drawn as if the leg pointed along x. The pivots go through the same turn by
    // hand, because pair is called outside placed.
    auto at = [=](Vec p) { return turned(p, turn); };
    std::string i = std::to_string(n), j = std::to_string(9 - n);
    pair(r, "leg_" + i, "leg_" + j, "chassis", at({90, 130, 0}));
    placed(
        r,
        [&] {
            drum(r, {.from = {96, 130, -17},
                     .to = {96, 130, 17},
                     .shape = {{0, 15}, {1, 15}},
                     .sides = 6});
            beam(r, {.from = {92, 130, 0},
                     .to = {188, 150, 0},
                     .shape = {{0, 18, 20}, {0.25, 28, 33}, {1, 18, 19}},
                     .cut = 0.35});
        },
        at);
    pair(r, "shin_" + i, "shin_" + j, "leg_" + i, at({190, 150, 0}));
    placed(
        r,
        [&] {
            drum(r, {.from = {190, 150, -18},
                     .to = {190, 150, 18},
                     .shape = {{0, 14}, {1, 14}},
                     .sides = 6});
            beam(r, {.from = {191, 30, 0},
                     .to = {191, 188, 0},
                     .shape = {{0, 22, 20}, {0.5, 28, 26}, {0.86, 33, 31}, {1, 22, 20}},
                     .cut = 0.35});  // pile
            beam(r, {.from = {190, 40, 0},
                     .to = {190, 10, 0},
                     .shape = {{0, 14}, {1, 14}},
                     .skin = IRON});
        },
        at);
    pair(r, "gun_" + i, "gun_" + j, "shin_" + i, at({190, 90, 0}));
    placed(
        r,
        [&] {
            box(r, {.x = {198, 216},
                    .y = {81, 99},
                    .z = {-9, 9},
                    .front = {.y = {84, 97}, .z = {-7, 7}},
                    .skin = TRIM});
            drum(r, {.from = {212, 90, 0},
                     .to = {234, 88, 0},
                     .shape = {{0, 4}, {0.6, 4}, {1, 6}},
                     .sides = 6,
                     .skin = STEEL});
        },
        at);
    pair(r, "foot_" + i, "foot_" + j, "shin_" + i, at({190, 12, 0}));
    placed(
        r,
        [&] {
            drum(r, {.from = {190, 0.4f, 0},
                     .to = {190, 22, 0},
                     .shape = {{0, 28}, {0.3, 28}, {1, 14}},
                     .sides = 8,
                     .skin = TRIM});
        },
        at);
    paint(r, {.skin = BRASS, .y = {0, 6.5}});
    limb(r, "leg_" + i, "shin_" + i, "foot_" + i);
    // The ropes are laid for both sides by hand: side flips z and picks the shin of the leg or of
    // its twin. The ends are about 116 apart, which leaves 12 of slack.
    for (float side : {1.f, -1.f}) {
        Vec from = at({70, 104, 0}), to = at({184, 124, 0});
        rope(r, {.part = "chassis",
                 .at = {from.x, from.y, from.z * side},
                 .length = 128,
                 .links = 7,
                 .thick = 3,
                 .to = "shin_" + (side > 0 ? i : j),
                 .end = {to.x, to.y, to.z * side}});
    }
}

static void bastion_clips(Rig& r) {
    // The core and the emitter have the chassis as parent, yet the recoil moves block. This ties
    // them to it, so that kick takes them along.
    carry(r, "core", "block");
    carry(r, "emitter", "block");
    pose(r, "low", "chassis y-10");
    pose(r, "bare", "shell_1 yaw88; shell_4 yaw88");
    pose(r, "kick", "block x-8");
    // Turns one offset into the direction of each leg and gives the same numbers to both twins.
    // For foot 1, x 14 becomes about x12.93 z5.36. The text starts with "; " so that it can be
    // appended to a pose.
    auto feet = [](float x, float z) {  // all feet, along their own direction
        std::string out;
        for (int n = 1; n <= 4; ++n) {
            Vec p = turned({x, 0, z}, 22.5f + 45 * (n - 1));
            for (int side : {n, 9 - n})
                out += "; foot_" + std::to_string(side) + " x" + std::to_string(p.x) + " z" +
                       std::to_string(p.z);
        }
        return out;
    };
    // bare gives both shells 88, so they come to rest unevenly at 74 and 96. The feet slide out by
    // 14 as the chassis sinks by 34.
    pose(r, "fallen", "chassis y-34 nod-4 roll3; bare; shell_1 yaw-14; shell_4 yaw8" + feet(14, 0));

    clip(r, {.name = "idle",
             .seconds = 4,
             .loop = true,
             .keys = 16,
             .waves = {{"shell_1 y1.2; shell_4 y1.2"},
                       {"shell_2 y1.2; shell_3 y1.2", 1, 0.2},
                       {"block y-1.5", 2}}});
    // With ground 0 it steps on the spot. A foot is up for an eighth of the loop and the starts
    // are an eighth apart, so the feet lift one at a time.
    Gait gait{.ground = 0, .planted = 0.875, .lift = 17, .toe = 0};
    // A foot is followed by the one across from it: 1 at 22.5 degrees, then 5 at 202.5.
    int order[8] = {1, 5, 3, 7, 2, 6, 4, 8};
    std::vector<Event> steps;
    for (int i = 0; i < 8; ++i) {
        // The f matters: i / 8 in whole numbers would be 0 for all eight feet. The 0.5 below is an
        // eighth of the 4 seconds of the clip and has to follow if that changes.
        gait.feet.push_back({"foot_" + std::to_string(order[i]), i / 8.f});
        steps.push_back({i * 0.5f, "step"});
    }
    clip(r, {.name = "shift",
             .seconds = 4,
             .loop = true,
             .keys = 40,
             .waves = {{"chassis y1.6", 8, 0.5},
                       {"chassis nod1 z1.5", 1},
                       {"chassis roll1 x1.5", 1, 0.25}},
             .events = steps,
             .gait = gait});
    clip(r, {.name = "open",
             .seconds = 3,
             .keys = 20,
             .rows = {{0, ""},
                      {0.7, "low", SETTLE},
                      {1.1, "low; shell_1 y2; shell_4 y2"},
                      {1.35, "low; shell_1 yaw40; shell_4 yaw40"},
                      {2.4, "low; bare"},
                      {2.55, "low; bare; shell_1 yaw-3; shell_4 yaw-3; chassis nod1", BRAKE},
                      {3, "low; bare"}},
             .events = {{2.46, "open"}}});
    clip(r, {.name = "fire",
             .seconds = 2,
             .keys = 25,
             .rows = {{0, "low; bare"},
                      {0.38, "low; bare; chassis x2 nod-1.5; block x2"},
                      {0.46, "low; bare; kick; chassis x-8 y-4 nod4", BRAKE},
                      {0.7, "low; bare; kick; chassis x-7 nod3"},
                      {1.5, "low; bare", SETTLE},
                      {2, "low; bare"}},
             .events = {{0.4, "shot"}}});
    // The shells go from 88 to 80, 48 and 0, bounce to 3 and are shut at 1.4. After that the
    // chassis rises by the 10 that low had taken.
    clip(r, {.name = "close",
             .seconds = 2,
             .keys = 20,
             .rows = {{0, "low; bare"},
                      {0.5, "low; bare; shell_1 yaw-8; shell_4 yaw-8"},
                      {0.8, "low; shell_1 yaw48; shell_4 yaw48", EVEN},
                      {1.2, "low", STRIKE},
                      {1.28, "low; shell_1 yaw3; shell_4 yaw3", BRAKE},
                      {1.4, "low"},
                      {2, "", SETTLE}}});
    clip(r, {.name = "hurt",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, ""},
                      {0.1, "block x-9 z-3", BRAKE},
                      {0.35, "block x4 z2"},
                      {0.6, "block x-2"},
                      {1, ""}}});
    clip(
        r,
        {.name = "die",
         .seconds = 5,
         .keys = 36,
         .rows = {{0, "low; bare"},
                  {0.4, "low; bare; kick; chassis x-5 nod5; shell_1 yaw-20; shell_4 yaw-30", BRAKE},
                  {1.2, "chassis y-14 nod-3 roll5; bare; shell_1 yaw-10"},
                  {2.1, "chassis y-9 nod4 roll-4; bare; shell_4 yaw-12"},
                  {3.1, "chassis y-19 nod2 roll5; bare; shell_1 yaw-16"},
                  {4.05, "fallen", STRIKE},
                  {4.2, "fallen; chassis y4 nod2; shell_1 yaw6", BRAKE},
                  {4.5, "fallen", STRIKE},
                  {5, "fallen"}},
         .events = {{4.05, "thud"}}});
}

void make_titan_bastion(Maker& make) {
    Rig r{.name = "titan_bastion", .hull = 0x4E5359, .texture = 256, .finest = 1, .rust = 0.5};
    bastion_hull(r);
    for (int n = 1; n <= 4; ++n) bastion_leg(r, n);
    bastion_clips(r);
    make(r.name, r);
}
