/*
 * Builds a launcher with two moving parts, the latch over the breech door and the spare rocket on
 * its tray, and the clips that reload it. The tube, breech, receiver and tray belong to the
 * chassis and are made before the muzzle is opened. The latch and rocket are placed in the same
 * space as the tube, so the offsets in fire can be checked against its axis at about y 5, z 0.
 */
#include "hands.h"

// The rocket launcher: one wide tube from the breech door to a flared end, the next rocket beside
// it on the flank that the player sees.
static Rig weapon_rocket() {
    Rig r{.name = "weapon_rocket", .hull = 0x5A5E4A, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {-3.6, 5, 0},
             .to = {26, 5.2, 0},
             .shape = {{0, 2.7}, {0.76, 2.6}, {0.82, 3}, {1, 4.2}},
             .sides = 8,
             .skin = HULL});                                                     // tube
    // Reaches back only to x 25.9 while the tube ends at 26, so just the face of its mouth turns
    // dark.
    paint(r, {.skin = SOOT, .x = {25.9, 27}, .y = {2.4, 8}, .z = {-2.8, 2.8}});  // bore
    drum(r, {.from = {-4.4, 5, 0},
             .to = {-1.6, 5, 0},
             .shape = {{0, 3.1}, {1, 3.2}},
             .sides = 8,
             .skin = TRIM});  // breech
    drum(r, {.from = {-5, 5, 0},
             .to = {-4, 5, 0},
             .shape = {{0, 2}, {1, 2.2}},
             .sides = 8,
             .skin = IRON});  // its door
    drum(r, {.from = {12, 5.1, 0},
             .to = {13.4, 5.1, 0},
             .shape = {{0, 3.1}, {1, 3.1}},
             .sides = 8,
             .skin = IRON});  // band
    slab(r, {.side = {{-4.6, 0}, {-4.4, 2.6}, {8, 3}, {8, -0.4}, {3, -1.6}, {-2.4, -1}},
             .across = {-1.9, 1.9},
             .bevel = 0.7,
             .skin = TRIM});  // receiver
    // The top at y 1.6 carries the warhead, whose underside at its rear end is 3.1 - 1.5 = 1.6.
    box(r, {.x = {-0.6, 8.4},
            .y = {0.4, 1.6},
            .z = {-5.8, -1.6},
            .top = {.x = {-1, 8.8}},
            .skin = IRON});  // tray
    gauge(r, {-4.5, 1.2, 0}, 0x4A2410, 1.2, 0.7, 0);
    drum(r, {.from = {14, 2, 0},
             .to = {19.4, 2, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    part(r, "muzzle", "chassis", {26, 5.2, 0});

    // The hinge is near the front end of the arm, so nod-34 lifts the hook at the rear from y 3 to
    // about 8, above the door, which reaches about y 7.
    part(r, "latch", "chassis", {1.6, 7.8, 0});
    slab(r, {.side = {{-5.9, 3}, {-5.9, 8}, {-4.8, 9}, {2, 8.6}, {2, 7.6}, {-4.6, 7.8}, {-4.8, 3}},
             .across = {-0.7, 0.7},
             .skin = STEEL});  // bolts the door
    part(r, "rocket", "chassis", {3, 3, -4.2});
    drum(r, {.from = {-1.6, 3, -4.2},
             .to = {2, 3.1, -4.2},
             .shape = {{0, 0.7}, {0.3, 1.2}, {1, 1.2}},
             .sides = 6,
             .skin = STEEL});
    drum(r, {.from = {1.4, 3.1, -4.2},
             .to = {10, 3.3, -4.2},
             .shape = {{0, 1.5}, {0.5, 1.5}, {1, 0.2}},
             .sides = 6,
             .skin = BRASS});  // warhead
    // Two thin boxes crossed on the rocket's axis, y 3 and z -4.2, make four fins: one box spans
    // 3.8 in y, the other 3.8 in z.
    for (const bool level : {false, true})
        box(r, {.x = {-1.4, 0.8},
                .y = level ? Span{2.9, 3.1} : Span{1.1, 4.9},
                .z = level ? Span{-6.1, -2.3} : Span{-4.3, -4.1},
                .skin = IRON});  // fins

    left_hand(r, {14, -1.6, -2});
    right_hand(r);

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"chassis y0.12"},
                       {"chassis x0.08 nod0.3", 1, 0.5},
                       {"latch nod2", 2},
                       {"rocket x0.12"}},
             .floor = FREE});
    // One part plays both the rocket that goes in and the one that replaces it. At 0.45, x3 y2 z4
    // puts it at y 5, z -0.2, on the axis of the tube, whose wall hides it, together with the
    // mag_in event. It then drops, is back on the flank below the tray at 0.6, and rises to rest
    // as the next rocket. Moving the tube or the tray means working out these offsets again.
    clip(r, {.name = "fire",
             .seconds = 0.85,
             .keys = 17,
             .rows = {{0, "chassis x-1.6 y-0.8 nod3.6; index nod-30"},
                      {0.05, "chassis x-1.8 y-0.8 nod4.4; index nod-30", BRAKE},
                      {0.2, "chassis x-0.5 nod2; latch nod-32", BRAKE},
                      {0.32, "chassis x-0.4 nod2 roll-8; latch nod-34; rocket x-1"},
                      {0.45, "chassis x0.4 nod-1 roll-3; latch nod-34; rocket x3 y2 z4", STRIKE},
                      {0.52, "chassis x0.2 roll-2; latch; rocket x4 y-2 z4", STRIKE},
                      {0.6, "rocket x1 y-3", GLIDE},
                      {0.75, "", BRAKE},
                      {0.85, ""}},
             .events = {{0.45, "mag_in"}},
             .floor = FREE});
    drawn(r);
    // The latch lifts before the rocket slides back, the same order as in fire, and one STRIKE row
    // returns both.
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 16,
             .rows = {{0, ""},
                      {0.35, "chassis x-1 y-2 roll-22 yaw6 nod4"},
                      {0.55, "chassis x-1 y-2 roll-23 yaw6 nod4; latch nod-34", BRAKE},
                      {0.95, "chassis x-1 y-2 roll-24 yaw7 nod4; latch nod-34; rocket x-1.4"},
                      {1.15, "chassis x-1 y-2 roll-22 yaw6 nod4", STRIKE},
                      {1.6, "", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_rocket(Maker& make) {
    make("weapon_rocket", weapon_rocket());
}
