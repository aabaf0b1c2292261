/*
 * Builds a second machine in three ranks the same way: gardener() makes the frame, then adds
 * plates, crest or clips, which find the frame's parts by name. The body leans on a fixed root and
 * carries everything that moves: head, cannon, two pods, two pumps and a jointed arm. The clips
 * form three chains, one for the cannon, one for the pods and one for the shears. Within a chain
 * each clip starts on the very row the one before it ended on, so the two rows must be changed
 * together.
 */
#include "../kit.h"
// GARDENER, a street lamp in a tub: two buds on branches, a lamp cannon on top, one long arm with
// shears, pumps behind.
static void gardener_frame(Rig& r) {
    part(r, "chassis", "-", {0, 6, 0});
    // The stations at 0.72 and 0.73 make the step under the rim. It lies at 0.1 + 0.72 * 19.9 =
    // 14.4, which is where the paint below begins; change one and the other has to follow.
    drum(r, {.from = {0, 0.1, 0},
             .to = {0, 20, 0},
             .shape = {{0, 17.4}, {0.72, 21}, {0.73, 23.6}, {1, 23.6}},
             .skin = TRIM});  // tub
    paint(r, {.skin = HULL, .y = {14.4, 20.4}});
    drum(r, {.from = {0, 17, 0},
             .to = {0, 23.4, 0},
             .shape = {{0, 19}, {1, 11}},
             .sides = 6,
             .skin = RUST});  // earth
    beam(r, {.from = {0, 18, 0},
             .to = {-1, 47, 0},
             .shape = {{0, 16, 16}, {0.34, 8, 8}, {1, 7, 7}},
             .skin = IRON});  // root

    // Pivots and solids share the coordinates of the whole rig at rest and are not relative to the
    // parent. The joint lies across the pivot at 48, so the body leans around it while the root, a
    // solid of the chassis, stays put.
    part(r, "body", "chassis", {0, 48, 0});
    drum(r, {.from = {-1, 48, -7},
             .to = {-1, 48, 7},
             .shape = {{0, 6}, {1, 6}},
             .sides = 6,
             .skin = IRON});  // joint
    beam(r, {.from = {-1, 48, 0},
             .to = {-4, 71, 0},
             .shape = {{0, 8, 7}, {0.4, 13, 10}, {1, 8, 7}},
             .cut = 0.4});  // stalk, bent like a lamp post
    beam(r, {.from = {-4, 69, 0},
             .to = {1, 93, 0},
             .shape = {{0, 7, 6}, {0.35, 9, 8}, {1, 7.4, 7.4}},
             .skin = TRIM});
    beam(r, {.from = {-4, 83, 0},
             .to = {-2, 84, 14},
             .shape = {{0, 6, 6}, {1, 4.4, 4.4}},
             .skin = IRON,
             .both = true});  // branches
    beam(r, {.from = {-3, 47, 3},
             .to = {-6, 40, 14},
             .shape = {{0, 5, 5}, {1, 4, 5}},
             .skin = IRON,
             .both = true});
    drum(r, {.from = {-6, 26, 18},
             .to = {-6, 46.6, 18},
             .shape = {{0, 4.6}, {0.3, 8.6}, {1, 8.2}},
             .sides = 6,
             .skin = TRIM,
             .both = true});  // pump housings
    beam(r, {.from = {-3, 60, 3},
             .to = {10, 58, 12},
             .shape = {{0, 7, 7}, {1, 6, 6}},
             .skin = IRON});  // shoulder of the arm, on the right alone

    part(r, "head", "body", {6, 70, 0}, 0.06);
    beam(r, {.from = {-5, 70, 0}, .to = {9, 72, -1}, .shape = {{0, 4}, {1, 4}}, .skin = RUBBER});
    drum(r, {.from = {4, 72.4, -1},
             .to = {14, 71.4, -1},
             .shape = {{0, 3.4}, {0.66, 9}, {1, 8.2}},
             .sides = 7,
             .skin = TRIM});  // sprinkler rose
    for (float y : {76.2f, 71.6f, 67.f})
        lamp(r, {.at = {14.2f, y, -1.4f},
                 .wide = 4.4,
                 .high = 3,
                 .glow = 0xFF5A38,
                 .nod = -6,
                 .frame = 0});  // its eyes in a row

    part(r, "cannon", "body", {1, 92, 0}, 0.05);
    slab(r,
         {.side = {{-6, 93}, {-4, 100}, {4, 103}, {17, 101.6}, {25, 97.6}, {25, 91.4}, {6, 89.4}},
          .across = {-7, 7},
          .bevel = 1.5,
          .slope = 2});  // lamp cannon
    drum(r, {.from = {21, 94.6, 0},
             .to = {25.5, 94.6, 0},
             .shape = {{0, 3.4}, {1, 3.4}},
             .sides = 6,
             .glow = 0xFFC060});
    // The front lip hangs before the mouth of the cannon. It is a part of its own so that the pose
    // lit can swing it up by nod84; a positive nod lifts the front end, here and in the other
    // parts.
    part(r, "hood", "cannon", {16, 99, 0});
    slab(r, {.side = {{12, 104},
                      {21, 103},
                      {30, 97.4},
                      {30, 88.6},
                      {27.6, 88.6},
                      {27.6, 96},
                      {20, 100.4},
                      {12, 101.6}},
             .across = {-8.4, 8.4},
             .skin = TRIM});
    paint(r, {.skin = AMBER, .y = {88, 91}});
    // Hangs on the cannon and not on the hood, so it stays in line when the hood opens.
    part(r, "muzzle_beam", "cannon", {26, 96, 0});
    // Long enough to bridge the lift: when the cannon goes up by 8 the foot of the rod rises from
    // 78 to 86, still below the top of the stalk at 93.
    part(r, "ram", "cannon", {1, 88, 0});  // lifts the lamp
    drum(r, {.from = {0.4, 78, 0},
             .to = {1, 94, 0},
             .shape = {{0, 2.4}, {1, 2.4}},
             .sides = 5,
             .skin = STEEL});

    // One call makes both sides; the first name takes the side given here, the second its mirror
    // image across z. No part is called plain pod, leaf or lip: in the clips those words move both
    // sides, while pod1 and pod-1 move one.
    pair(r, "pod1", "pod-1", "body", {-2.6f, 83.6f, 9}, 0.05);
    drum(r, {.from = {-9, 84, 20},
             .to = {8.6, 84, 20},
             .shape = {{0, 5}, {1, 5.8}},
             .sides = 6,
             .skin = BRASS});  // seeds
    pair(r, "muzzle_pod_r", "muzzle_pod_l", "pod1", {13, 84, 20});
    pair(r, "leaf_r", "leaf_l", "pod1", {-7, 87, 20});
    beam(r, {.from = {-10, 86.6, 20},
             .to = {17, 84.6, 20},
             .shape = {{0, 8, 6}, {0.35, 19, 14}, {0.7, 14, 11}, {1, 1.6, 1.6}},
             .cut = 0.5});
    // Leaf and lip are both hinged at the back, x -7, above and below the seeds, so opposite nods
    // open the bud at the front.
    pair(r, "lip_r", "lip_l", "pod1", {-7, 81, 20});
    beam(r, {.from = {-9.6, 81, 20},
             .to = {15, 82.6, 20},
             .shape = {{0, 8, 4}, {0.4, 16, 10}, {1, 2, 2}},
             .skin = TRIM});

    // The first name goes with z -18, so plain weak is the one at +18. At rest the glowing band,
    // 39 to 45.4, is hidden in the pump housing, which ends at 46.6.
    pair(r, "weak_2", "weak", "body", {-6, 38, -18});
    drum(r, {.from = {-6, 31, -18},
             .to = {-6, 40, -18},
             .shape = {{0, 4}, {1, 4}},
             .sides = 5,
             .skin = BRASS});
    drum(r, {.from = {-6, 39, -18},
             .to = {-6, 45.4f, -18},
             .shape = {{0, 6.6}, {1, 6}},
             .sides = 6,
             .glow = 0xFF9A28});  // its band

    // A chain of boom, reach, wrist and blade. Each beam ends exactly on the pivot of the next
    // part, as at 42, 92, 12; move such a point in both places or the arm comes apart when it
    // bends.
    part(r, "boom", "body", {10, 58, 12});
    beam(r,
         {.from = {8, 56, 12}, .to = {42, 92, 12}, .shape = {{0, 5, 6}, {0.3, 6, 9}, {1, 4, 5}}});
    part(r, "reach", "boom", {42, 92, 12});
    box(r, {.x = {37.6, 46}, .y = {88, 96.6}, .z = {8.4, 15.6}, .skin = IRON});
    beam(r, {.from = {39, 95, 12},
             .to = {76, 58, 12},
             .shape = {{0, 5, 6}, {0.25, 5.6, 8}, {1, 3.6, 4}},
             .skin = TRIM});
    part(r, "wrist", "reach", {76, 58, 12});
    box(r, {.x = {72, 79}, .y = {54.4, 61.6}, .z = {8.8, 15.2}, .skin = IRON});
    slab(r, {.side = {{74, 61}, {84, 66}, {98, 64}, {113, 55}, {97, 58}, {84, 58.4}, {76, 55}},
             .across = {11.6, 14.4},
             .skin = STEEL});  // shears
    paint(r, {.skin = AMBER, .x = {76, 84}});
    // The second blade lies beside the first, overlapping it by 0.6 in z, and turns alone to open
    // and shut the shears.
    part(r, "blade", "wrist", {78, 57, 12});
    slab(r, {.side = {{75, 60}, {84, 57.6}, {98, 56.4}, {111, 53}, {97, 49}, {84, 49}, {74, 54}},
             .across = {9.4, 12.2},
             .skin = STEEL});

    for (float z : {-1.f, 1.f}) {  // hoses from the pumps, one loose on the arm
        // Longer than the gap, so that it sags: the ends are about 21.5 apart and the hose is 24.
        // Both ends are on the body, so no pose can stretch it.
        rope(r, {.part = "body",
                 .at = {-9, 45, 14 * z},
                 .length = 24,
                 .to = "body",
                 .end = {-8, 64, 4 * z}});
        rope(r, {.part = "body",
                 .at = {-2, 45.6f, 17 * z},
                 .length = 23,
                 .to = "body",
                 .end = {-2, 55, 5 * z}});
    }
    rope(r, {.part = "boom", .at = {26, 73, 12}, .length = 14, .links = 4});
    rope(r, {.part = "reach", .at = {58, 75, 12}, .length = 14, .links = 4});
}

// Armoured: the tub in four fields, a breast plate on the stalk, shells behind the buds.
static void gardener_plates(Rig& r) {
    r.hull = 0x667A5A;
    // The four tub plates share one outline, wider at the top like the tub. They hang on the
    // chassis and don't lean with the body.
    part(r, "plate0", "chassis", {14, 10, 0});
    slab(r,
         {.face = {{-10, 2}, {-14, 24}, {14, 24}, {10, 2}}, .across = {21.4, 26.6}, .bevel = 1.5});
    paint(r, {.skin = HAZARD, .y = {18, 25}});
    part(r, "plate1", "chassis", {-14, 10, 0});
    slab(
        r,
        {.face = {{-10, 2}, {-14, 24}, {14, 24}, {10, 2}}, .across = {-26.6, -21.4}, .bevel = 1.5});
    pair(r, "plate2", "plate3", "chassis", {0, 10, 14});
    slab(r,
         {.side = {{-10, 2}, {-14, 24}, {14, 24}, {10, 2}}, .across = {21.4, 26.6}, .bevel = 1.5});
    part(r, "plate4", "body", {0, 58, 0});
    // An outline seen from above, drawn up from 44 to 65: a front wall with two wings, open at the
    // back, so that it wraps the stalk.
    slab(r, {.plan = {{-4, -10}, {7, -9}, {7, 9}, {-4, 10}, {-4, 8}, {4, 6.6}, {4, -6.6}, {-4, -8}},
             .across = {44, 65}});
    pair(r, "plate5", "plate6", "pod1", {0, 84, 24});
    slab(r, {.side = {{-12, 78}, {-10, 93}, {4, 95}, {12, 87}, {6, 75}},
             .across = {27.6, 32.6},
             .bevel = 1.5});
}

// Champion: a crown of leaves round the lamp, an amber eye in the rose.
static void gardener_crest(Rig& r) {
    r.hull = 0x607254;
    r.rust = 0.1;
    // Hung on the cannon, so the crown rises with the lamp.
    part(r, "crown", "cannon", {4, 98, 0});
    for (int i = 0; i < 6; ++i) {
        // Half a step of turn leaves no leaf straight ahead, where the cannon points. The centre
        // also shifts from x 3 at the foot to -1 at the tip, tilting the crown back: the first
        // leaf runs from 8.2, 97, 3 to 17.2, 118, 10.5.
        float c = cosine(i * 1.0472f + 0.5236f), s = sine(i * 1.0472f + 0.5236f);
        beam(r, {.from = {3 + 6 * c, 97, 6 * s},
                 .to = {-1 + 21 * c, 118, 21 * s},
                 .shape = {{0, 6, 6}, {0.5, 12, 4}, {1, 2, 2}},
                 .skin = TRIM});
    }
    paint(r, {.skin = AMBER, .y = {111.6, 118}});
    part(r, "bead", "head", {8, 72, -8});
    drum(r, {.from = {6, 72, -10},
             .to = {13, 72, -11},
             .shape = {{0, 2.6}, {1, 4}},
             .sides = 5,
             .skin = TRIM});
    lamp(r, {.at = {13.2f, 72, -11}, .wide = 3.6, .high = 3.6, .glow = 0xFFB040, .frame = 0});
}

static void gardener_clips(Rig& r) {
    // the arm by its three bones: out, up over the stalk, down before the tub
    pose(r, "drawn",
         "body y-14; boom nod-8 yaw147; reach nod-12 yaw-149; wrist nod62 yaw-88 roll-11; blade "
         "nod-50");
    // Stretches the arm out nearly straight. Nods add up along the chain: the boom, at rest about
    // 47 degrees up, comes to -7, and the reach, at rest 45 down, gets -54 + 92 = 38 and comes to
    // -7 as well.
    pose(r, "thrust", "boom nod-54 yaw-6; reach nod92; wrist nod-40");
    pose(r, "bowed", "boom nod-88 yaw10; reach nod120; wrist nod-34");
    pose(r, "folded", "boom nod30; reach nod-40; wrist nod30; blade nod-12");
    // Built on bowed, so a change to that pose also moves the arm while the lamp burns.
    pose(r, "lit", "bowed; cannon y8; hood nod84; head y-2; pod nod-16");
    pose(r, "bloom",
         "pod nod40 y4 z6; leaf nod34; lip nod-34; boom nod-20 yaw14; reach nod20; head nod-6");
    // The lift of 7.6 brings the lower edge of the glowing band from 39 to 46.6, just level with
    // the top of the housing, so the whole band shows.
    pose(r, "bled", "weak y7.6; body nod-6; head nod10");
    pose(r, "buckled",
         "body nod-112 roll6; head nod-14; boom nod38 yaw10; reach nod116; wrist nod-32; pod1 "
         "nod16; pod-1 nod26; hood nod24");

    // The shears open slowly and snap shut: the blade is left out of the STRIKE rows, which
    // returns it to rest in 0.08 s. The growing offsets in the waves let the sway travel from body
    // to boom, reach and pods.
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 30,
             .rows = {{0, "head yaw-18; wrist nod-6"},
                      {0.5, "head yaw-18; blade nod-26; wrist nod4"},
                      {0.58, "head yaw-4; wrist nod4", STRIKE},
                      {0.7, "head yaw16; blade nod-22; wrist nod8", BRAKE},
                      {0.78, "head yaw16; wrist nod8", STRIKE},
                      {1.6, "head yaw16; wrist nod-2"}},
             .waves = {{"body nod1.2 roll0.8"},
                       {"boom nod3 yaw5", 1, 0.15},
                       {"reach nod-5", 1, 0.3},
                       {"pod nod5", 1, 0.4},
                       {"leaf nod2; lip nod-2", 2}}});
    clip(r, {.name = "alert",
             .seconds = 0.5,
             .keys = 10,
             .rows = {{0, "head yaw-18"},
                      {0.22, "folded; body nod5; pod nod14; cannon nod4", SETTLE},
                      {0.5, "folded; pod nod4"}}});
    // The last two rows are the same, which holds the pose for 0.3 s after the lock.
    clip(r, {.name = "deploy",
             .seconds = 1.2,
             .rows = {{0, ""},
                      {0.2, "folded; body nod3"},
                      {0.6, "bowed; body nod-4", SETTLE},
                      {0.9, "bowed; cannon y8; pod nod-16", SETTLE},
                      {1.2, "bowed; cannon y8; pod nod-16"}},
             .events = {{0.9, "lock"}}});
    clip(r, {.name = "aim",
             .seconds = 0.9,
             .rows = {{0, "bowed; cannon y8; pod nod-16"},
                      {0.3, "lit", SETTLE},
                      {0.9, "lit; cannon y0.8"}}});
    // The recoil is over in 0.1 s and then eases slowly. Cannon and pods shake at different
    // counts, 9 and 11, so they don't move in step.
    clip(r, {.name = "beam",
             .seconds = 1.4,
             .keys = 28,
             .rows = {{0, "lit; cannon y0.8"},
                      {0.1, "lit; body nod6; cannon x-4", BRAKE},
                      {1.25, "lit; body nod5; cannon x-3"},
                      {1.4, "bowed; cannon y6; hood nod50"}},
             .waves = {{"cannon z0.4 nod0.6", 9}, {"pod nod1.4", 11}, {"reach nod0.8", 9, 0.3}}});
    // The pumps stay out through the rows with bled, while the arm unbends from bowed. They drop
    // back in the STRIKE row at 1.4, the time of the lock event.
    clip(r, {.name = "reload_laser",
             .seconds = 1.6,
             .rows = {{0, "bowed; cannon y6; hood nod50"},
                      {0.35, "bowed; bled; cannon y-1", SETTLE},
                      {0.8, "bled; boom nod-60 yaw10; reach nod90; wrist nod-30; weak y0.6"},
                      {1.2, "bled; boom nod-30; reach nod40; wrist nod-10; weak y-0.4"},
                      {1.4, "boom nod-10; reach nod14", STRIKE},
                      {1.6, "", SETTLE}},
             .events = {{1.4, "lock"}}});
    clip(r, {.name = "windup_pods",
             .seconds = 0.9,
             .rows = {{0, ""},
                      {0.14, "pod nod-14; leaf nod-3"},
                      {0.4, "bloom", SETTLE},
                      {0.9, "bloom; pod nod3; leaf nod3"}}});
    // Four shots 0.18 s apart, from pod1 and pod-1 in turn, with the body twisting by 5 to match.
    // Each launch has the time of its kick row, 0.135 for the first; shift a row and its event has
    // to go with it.
    clip(r,
         {.name = "attack_pods",
          .seconds = 0.9,
          .keys = 40,
          .rows = {{0, "bloom; pod nod3; leaf nod3"},
                   {0.1, "bloom"},
                   {0.135, "bloom; pod1 x-6 nod16; body yaw5", BRAKE},
                   {0.28, "bloom; pod1 nod2"},
                   {0.315, "bloom; pod-1 x-6 nod16; body yaw-5", BRAKE},
                   {0.46, "bloom; pod-1 nod2"},
                   {0.495, "bloom; pod1 x-6 nod16; body yaw5", BRAKE},
                   {0.64, "bloom; pod1 nod2"},
                   {0.675, "bloom; pod-1 x-6 nod16; body yaw-5", BRAKE},
                   {0.9, "bloom; pod nod-12; leaf nod-8; lip nod8"}},
          .events = {{0.135, "launch"}, {0.315, "launch"}, {0.495, "launch"}, {0.675, "launch"}}});
    clip(r, {.name = "reload_pods",
             .seconds = 1.4,
             .rows = {{0, "bloom; pod nod-12; leaf nod-8; lip nod8"},
                      {0.3, "bled; pod nod-20", SETTLE},
                      {0.7, "bled; pod nod-24; leaf nod4; weak y0.6"},
                      {0.95, "bled; pod nod-20"},
                      {1.1, "pod nod-4; body nod-3", STRIKE},
                      {1.4, "", SETTLE}},
             .events = {{1.1, "lock"}}});
    clip(r, {.name = "windup_claw",
             .seconds = 0.5,
             .keys = 20,
             .rows = {{0, ""},
                      {0.2, "drawn; body nod20", BRAKE},
                      {0.5, "drawn; body nod22; blade nod-4"}}});
    // The hit falls at the end of the thrust, 0.13 s after the arm starts. It ends in folded and
    // not at rest.
    clip(r, {.name = "attack_claw",
             .seconds = 0.6,
             .keys = 30,
             .rows = {{0, "drawn; body nod22; blade nod-4"},
                      {0.05, "drawn; body nod21"},
                      {0.18, "thrust; body nod-5 yaw-2", STRIKE},
                      {0.26, "thrust; body nod-3; reach nod3", BRAKE},
                      {0.6, "folded"}},
             .events = {{0.18, "hit"}}});
    hurt(r, 0.7);
    // The body goes over by 112 degrees, past level, bounces a little at 1 and drops back into
    // buckled at 1.15.
    clip(r, {.name = "death",
             .seconds = 1.3,
             .keys = 26,
             .rows = {{0, ""},
                      {0.2, "body nod12 roll-6; head nod12; boom nod20; pod nod20", BRAKE},
                      {0.4, "body nod-6 roll6; boom nod-40; reach nod20; pod nod-10"},
                      {0.9, "buckled", STRIKE},
                      {1, "buckled; body nod7; head nod8", BRAKE},
                      {1.15, "buckled", STRIKE}}});
}

// The frame must come first, as the additions name its parts. Only the common rank is given clips.
static Rig gardener(Rank rank) {
    Rig r{.name = "gardener", .hull = 0x687C5C, .rust = 0.35};
    gardener_frame(r);
    if (rank == ARMOURED) gardener_plates(r);
    if (rank == CHAMPION) gardener_crest(r);
    if (rank == COMMON) gardener_clips(r);
    return r;
}

// Each rig is built anew, so the colours one rank sets don't carry over to the next.
void make_gardener(Maker& make) {
    make("gardener", gardener(COMMON));
    make("gardener_armoured", gardener(ARMOURED));
    make("gardener_champion", gardener(CHAMPION));
}
