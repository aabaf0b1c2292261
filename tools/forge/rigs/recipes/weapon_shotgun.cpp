/*
 * Builds the rig of a pump shotgun and hands it to the maker. Shapes go to the part that was named
 * last: nearly all of the gun to the chassis, the wooden-looking grip of the pump to the slide.
 * The slide hangs from the chassis, so it shares each kick and can still run back alone, as the
 * fire clip needs. Clips come last, since they move the parts by name.
 */
#include "hands.h"

// The shotgun: two thick tubes, a receiver that falls toward the eye, shells at hand on the side
// that the player sees.
static Rig weapon_shotgun() {
    Rig r{.name = "weapon_shotgun", .hull = 0x525E68, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    // The radius jumps from 1.9 to 2.6 between 0.86 and 0.87 of the length, about x 23.2 to 23.5,
    // which makes a collar round the mouth.
    drum(r, {.from = {0, 4.6, 0},
             .to = {27, 4.6, 0},
             .shape = {{0, 1.9}, {0.86, 1.9}, {0.87, 2.6}, {1, 2.6}},
             .skin = STEEL});                                                      // barrel
    // Starts 0.1 behind the mouth at x 27, so the end of the tube falls in the range and hardly
    // any of its side.
    paint(r, {.skin = SOOT, .x = {26.9, 28}, .y = {2.9, 6.3}, .z = {-1.6, 1.6}});  // bore
    drum(r, {.from = {2, 0.9, 0},
             .to = {24.6, 0.9, 0},
             .shape = {{0, 1.7}, {0.93, 1.7}, {1, 1.1}},
             .sides = 6,
             .skin = STEEL});  // magazine
    box(r, {.x = {20.4, 22}, .y = {-0.8, 5.4}, .z = {-1.8, 1.8}, .skin = IRON});
    slab(r, {.side = {{-5.4, 0.6},
                      {-5.6, 2.6},
                      {-3.6, 4},
                      {0.6, 6},
                      {2.4, 5.6},
                      {5.4, -1},
                      {2.6, -1.6},
                      {-2.4, -1}},
             .across = {-2.3, 2.3},
             .bevel = 0.7});                                                   // receiver
    paint(r, {.skin = TRIM, .x = {-6, 8}, .y = {-2, 1.2}, .z = {-2.4, 2.4}});  // its lower half
    box(r, {.x = {24.4, 25.8},
            .y = {6.6, 8.2},
            .z = {-0.4, 0.4},
            .top = {.x = {24.4, 25}},
            .skin = AMBER});  // bead
    slab(r, {.side = {{-4.4, 1.8}, {-8, 0.6}, {-8.2, -1.4}, {-6.8, -1.6}, {-4.4, -0.4}},
             .across = {-1.7, 1.7},
             .bevel = 0.5,
             .skin = RUST});  // short stock
    box(r, {.x = {-1.6, 1.6}, .y = {-2, 3.8}, .z = {-3, -2.2}, .skin = SOOT});
    // Set 2 apart and at most 1.9 thick, so 0.1 stays free between neighbours.
    for (float y : {2.9f, 0.9f, -1.1f})
        drum(r, {.from = {-2.6, y, -3.4},
                 .to = {2.2, y, -3.4},
                 .shape = {{0, 0.95}, {1, 0.8}},
                 .sides = 6,
                 .skin = BRASS});                                           // shells
    box(r, {.x = {0.6, 5}, .y = {1.6, 3.4}, .z = {2, 2.6}, .skin = SOOT});  // port
    drum(r, {.from = {18, -1.6, 0},
             .to = {22.4, -1.6, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    part(r, "muzzle", "chassis", {27, 4.6, 0});

    part(r, "slide", "chassis", {11, 0.8, 0});
    slab(r, {.side = {{7.6, 2}, {8.6, 3.2}, {16, 3.2}, {17, 1.8}, {16.2, -1.8}, {8, -1.8}},
             .across = {-3, 3},
             .bevel = 0.9,
             .skin = RUST});

    left_hand(r, {12.4, -3.4, -1.6}, "slide");
    right_hand(r);

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"chassis y0.12"}, {"chassis x0.08 nod0.3", 1, 0.5}},
             .floor = FREE});
    // The first row is already kicked back, so the shot has no run-up. The slide reaches x-5 at
    // 0.24, just after the event at 0.22, stays there to 0.3 and is home at 0.4, where the row no
    // longer names it.
    clip(r, {.name = "fire",
             .seconds = 0.62,
             .keys = 31,
             .rows = {{0, "chassis x-1.6 nod3.5; index nod-30"},
                      {0.05, "chassis x-1.95 y0.3 nod5; index nod-30", BRAKE},
                      {0.17, "chassis x-0.5 nod3"},
                      {0.24, "chassis x-0.6 nod4 roll-7; slide x-5", BRAKE},
                      {0.3, "chassis x-0.4 nod3 roll-8; slide x-5"},  // pump back
                      {0.4, "chassis x0.4 nod-1.5 roll-2", STRIKE},
                      {0.62, "", SETTLE}},  // and forward
             .events = {{0.22, "mag_out"}},
             .floor = FREE});
    drawn(r);
    return r;
}

void make_weapon_shotgun(Maker& make) {
    make("weapon_shotgun", weapon_shotgun());
}
