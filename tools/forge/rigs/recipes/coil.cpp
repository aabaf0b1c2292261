/*
 * Builds the links of a jointed chain, each a small rig of its own round the origin, with x
 * forward, and hands them over by rank. make_coil drives it: for each rank it makes a head and a
 * disc, then adds that rank's extras to them. The common rank alone also gets a tail and the
 * clips, which is the last step in the loop. The head's clips move jaw_1 and jaw_2 by name, the
 * parts that coil_clamp creates.
 */
#include "../kit.h"

// COIL, vermin as thick as an arm: a chain of discs with a clamp for a head, a ring of light behind
// it.
static void coil_disc(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {-2, 0, 0},
             .to = {4.3, 0, 0},
             .shape = {{0, 4.2}, {1, 4.2}},
             .sides = 6,
             .skin = RUBBER});  // neck
    // The neck starts at x -2, inside this disc, which ends at -0.4, so the two overlap by 1.6 and
    // no gap shows.
    drum(r, {.from = {-5, 0, 0},
             .to = {-0.4, 0, 0},
             .shape = {{0, 5.5}, {0.6, 5.5}, {1, 4.4}},
             .sides = 6,
             .skin = HULL});  // disc
    // The range reaches 0.1 to either side of x -5, the disc's rear face, so it takes that flat
    // end and leaves the flanks. If the disc moves, this must follow; the collar of the clamp does
    // the same round -8.9.
    paint(r, {.skin = SOOT, .x = {-5.1, -4.9}});
}
static void coil_sting(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {5, 0, 0},
             .shape = {{0, 2.8}, {1, 2.8}},
             .sides = 6,
             .skin = RUBBER});
    drum(r, {.from = {-3, 0, 0},
             .to = {3, 0, 0},
             .shape = {{0, 2.4}, {0.5, 3.5}, {1, 2.8}},
             .sides = 6,
             .skin = HULL});
    slab(r, {.side = {{-2, 1.8}, {-9, 4.6}, {-5, 0}, {-2, -1.8}},
             .across = {-0.9, 0.9},
             .skin = STEEL});
}
static void coil_clamp(Rig& r) {
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {-8.9, 0, 0},
             .to = {-5, 0, 0},
             .shape = {{0, 6}, {0.7, 6}, {1, 5}},
             .sides = 6,
             .skin = HULL});  // collar
    paint(r, {.skin = SOOT, .x = {-9, -8.8}});
    drum(r, {.from = {-5.6, 0.6, 0},
             .to = {-2.8, 0.6, 0},
             .shape = {{0, 4.7}, {1, 4.7}},
             .sides = 6,
             .glow = 0xFF5A30});  // eye: a ring of light
    slab(r,
         {.side = {{-3.4, 3}, {-2, 5}, {2, 4.6}, {4, 2}, {4, -2}, {2, -4.6}, {-2, -5}, {-3.4, -3}},
          .across = {-4.8, 4.8},
          .bevel = 1.2});
    for (int s : {1, -1}) {
        // Takes the outline by value, so the flip works on a copy. The point {9, 3.4} stays as it
        // is when s is 1 and becomes {9, -3.4} when s is -1, which also reverses the direction in
        // which the points go round.
        auto half = [&](std::vector<Spot> o) {
            for (Spot& p : o) p.y *= float(s);
            return o;
        };
        part(r, s > 0 ? "jaw_1" : "jaw_2", "chassis", {1, 3.f * s, 0});
        slab(r, {.side = half(
                     {{-1.4, 2.4}, {0, 6.4}, {5, 6.8}, {9, 3.4}, {9, 0.3}, {6.6, 2.8}, {3, 2.8}}),
                 .across = {-2.6, 2.6},
                 .skin = TRIM});  // half of the clamp
        slab(r, {.side = half({{6.2, 3}, {7.4, 5.4}, {10, 3.4}, {9.4, 0.1}}),
                 .across = {-1.4, 1.4},
                 .skin = AMBER});  // its fang
    }
}

// What a rank adds: a cap or a saddle for the armoured one, fins for the champion.
static void coil_cap(Rig& r) {
    part(r, "plate0", "chassis", {-1, 5, 0});
    slab(r, {.side = {{-8.4, 5.4}, {-6, 8}, {1.6, 8}, {5.4, 6.8}, {4, 5.6}, {-1, 4}, {-3.4, 4}},
             .across = {-5.8, 5.8},
             .bevel = 1});
}
static void coil_saddle(Rig& r) {
    part(r, "plate0", "chassis", {-2, 4, 0});
    box(r,
        {.x = {-4.8, 1.4}, .y = {3, 6.6}, .z = {-5.4, 5.4}, .top = {.x = {-4, 0.4}, .z = {-3, 3}}});
}
static void coil_crest(Rig& r) {
    part(r, "plate0", "chassis", {-3, 4, 0});
    // Each tip lies 5 behind its x and 12 + 0.3x high, so the fin at x -5 rises to 10.5 and the
    // one at 0 to 12.
    for (float x : {-5.f, 0.f})
        slab(r, {.side = {{x - 2, 4.4}, {x + 2, 4.4}, {x - 5, 12 + x * 0.3f}},
                 .across = {-0.7, 0.7},
                 .skin = STEEL});
    lamp(r, {.at = {1.6, 1.4, 4.9},
             .wide = 2.8,
             .high = 1.8,
             .glow = 0xFFB040,
             .yaw = 68,
             .frame = 0.5,
             .both = true});
}
static void coil_fin(Rig& r) {
    part(r, "plate0", "chassis", {-2, 4, 0});
    slab(r,
         {.side = {{-3.6, 4.2}, {0.6, 4.2}, {-6.4, 10.4}}, .across = {-0.6, 0.6}, .skin = STEEL});
}

static void coil_disc_clips(Rig& r) {
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"chassis roll14 y0.4"}},
             .floor = FREE});
}
static void coil_head_clips(Rig& r) {
    // The jaws mirror each other in y, so opening them takes opposite signs: plus for jaw_1, minus
    // for jaw_2. The clips below keep to that.
    pose(r, "gape", "jaw_1 nod32; jaw_2 nod-32");
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, ""},
                      {0.9, ""},
                      {1, "jaw_1 nod14; jaw_2 nod-14", BRAKE},
                      {1.1, "", STRIKE},
                      {1.2, "jaw_1 nod9; jaw_2 nod-9", BRAKE},
                      {1.3, "", STRIKE}},
             .waves = {{"chassis yaw6 roll8"}, {"chassis nod4", 2, 0.2}},
             .floor = FREE});
    clip(
        r,
        {.name = "slither",
         .seconds = 1,
         .loop = true,
         .waves = {{"chassis yaw9", 1}, {"chassis roll7", 1, 0.25}, {"jaw_1 nod4; jaw_2 nod-4", 2}},
         .floor = FREE});
    // Stops on the row with which bite begins, gape with nod13 and x-1.4, so the two join without
    // a jump; change both together.
    clip(r, {.name = "rear",
             .seconds = 0.55,
             .rows = {{0, ""},
                      {0.2, "gape; chassis nod10 x-1", BRAKE},
                      {0.55, "gape; chassis nod13 x-1.4"}},
             .floor = FREE});
    clip(r, {.name = "bite",
             .seconds = 0.42,
             .keys = 16,
             .rows = {{0, "gape; chassis nod13 x-1.4"},
                      {0.16, "gape; jaw_1 nod8; jaw_2 nod-8; chassis x1"},
                      {0.26, "chassis x2.4 nod-8", STRIKE},
                      {0.32, "jaw_1 nod5; jaw_2 nod-5; chassis x2", BRAKE},
                      {0.42, ""}},
             .floor = FREE});
    clip(r, {.name = "hurt",
             .seconds = 0.35,
             .keys = 7,
             .rows = {{0, ""},
                      {0.05, "gape; chassis x-1 nod16 yaw-16 roll-12", BRAKE},
                      {0.2275, "chassis x0.6 nod-12 yaw13 roll10"},
                      {0.35, ""}},
             .floor = FREE});
    // The last row is not empty, so the link stays limp: jaw_1 is nearly shut at 4 while jaw_2
    // hangs open at -44.
    clip(r, {.name = "die",
             .seconds = 0.8,
             .rows = {{0, ""},
                      {0.15, "gape; chassis nod18 roll-20", BRAKE},
                      {0.45, "jaw_1 nod10; jaw_2 nod-24; chassis nod-8 roll24", STRIKE},
                      {0.55, "jaw_1 nod6; jaw_2 nod-40; chassis nod-4 roll18"},
                      {0.8, "jaw_1 nod4; jaw_2 nod-44; chassis nod-7 roll22"}},
             .floor = FREE});
}

// The links of one rank; a higher rank adds to head and disc, and borrows their clips and the tail.
void make_coil(Maker& make) {
    for (Rank rank : {COMMON, ARMOURED, CHAMPION}) {
        // Indexed by rank, so COMMON, ARMOURED and CHAMPION have to be 0, 1 and 2. A fourth rank
        // in the loop needs a fourth colour, or the read runs past the end.
        const uint32_t hull[] = {0x484C52, 0x363A40, 0x2E3034};
        auto link = [&](const char* name, float joint) {
            return Rig{.name = name, .hull = hull[rank], .finest = 3, .rust = 0.2, .joint = joint};
        };
        Rig head = link("coil_head", 14), disc = link("coil_seg", 6.5);
        coil_clamp(head);
        coil_disc(disc);
        if (rank == ARMOURED) {
            coil_cap(head);
            coil_saddle(disc);
            make({{"coil_head_armoured", head}, {"coil_seg_armoured", disc}});
        }
        if (rank == CHAMPION) {
            coil_crest(head);
            coil_fin(disc);
            make({{"coil_head_champion", head}, {"coil_seg_champion", disc}});
        }
        // Higher ranks leave here, without a tail and without clips in their rigs. Below, the
        // disc's idle clip serves the tail as well, since it moves nothing but chassis, a part
        // that both have.
        if (rank != COMMON) continue;
        Rig tail = link("coil_tail", 8);
        coil_sting(tail);
        coil_head_clips(head);
        coil_disc_clips(disc);
        coil_disc_clips(tail);
        make({{"coil_head", head}, {"coil_seg", disc}, {"coil_tail", tail}});
    }
}
