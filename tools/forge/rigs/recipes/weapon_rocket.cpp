#include "hands.h"

// The rocket launcher: one wide tube with a flared end, the next rocket in a tray on the left
// flank.
static Rig weapon_rocket() {
    Rig r{.name = "weapon_rocket", .hull = 0x6A5E4A, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {4, 5.2, 0},
             .to = {26, 5.2, 0},
             .shape = {{0, 1.5}, {0.1, 2.5}, {0.62, 2.5}, {0.72, 3.6}, {1, 4.6}},
             .sides = 9,
             .skin = HULL});                                                     // tube
    paint(r, {.skin = SOOT, .x = {25.9, 27}, .y = {2.4, 8}, .z = {-2.8, 2.8}});  // bore
    paint(r, {.skin = AMBER, .x = {18.6, 20.6}});
    slab(r, {.side = {{-6, 0},
                      {-6.2, 1.4},
                      {-2.6, 2.6},
                      {3.6, 3.6},
                      {8, 3.6},
                      {8, -0.4},
                      {3, -1.6},
                      {-2.4, -1}},
             .across = {-2.4, 2.4},
             .bevel = 0.8,
             .skin = TRIM});  // receiver
    box(r, {.x = {-1, 7},
            .y = {-0.8, 1},
            .z = {-5.4, -1.6},
            .top = {.x = {-2.6, 7.4}}});  // magazine under the tray
    paint(r, {.skin = SOOT, .x = {3.8, 4.1}, .y = {3.6, 6.8}, .z = {-1.6, 1.6}});
    gauge(r, {-4.4, 2, 0}, 0x5A3014, 2, 1.6, 65);
    drum(r, {.from = {14, 2.2, 0},
             .to = {19.4, 2.2, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 5});  // torch
    grip(r);
    part(r, "muzzle", "chassis", {26, 5.2, 0});

    part(r, "latch", "chassis", {12.6, 7.6, 0});
    slab(r, {.side = {{6.4, 7}, {6.2, 8}, {7.4, 8.6}, {13, 8.2}, {13.2, 7}},
             .across = {-1, 1},
             .bevel = 0.5,
             .skin = STEEL});  // breech latch
    part(r, "rocket", "chassis", {2, 2, -4});
    drum(r, {.from = {-2, 2.2, -4},
             .to = {7.6, 2.2, -4},
             .shape = {{0, 0.9}, {0.14, 1.8}, {0.62, 1.7}, {0.66, 1.4}, {0.85, 1.2}, {1, 0.3}},
             .sides = 8,
             .skin = STEEL});
    for (const bool level : {false, true})
        box(r, {.x = {-1.8, 0.8},
                .y = level ? Span{2, 2.4} : Span{-0.6, 5},
                .z = level ? Span{-6.8, -1.2} : Span{-4.2, -3.8},
                .skin = AMBER});                  // fins
    paint(r, {.skin = SOOT, .x = {-2.2, -1.9}});  // nozzle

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
    clip(r, {.name = "fire",
             .seconds = 0.85,
             .keys = 17,
             .rows = {{0, "chassis x-1.6 y-0.8 nod3.6; index nod-30"},
                      {0.05, "chassis x-1.8 y-0.8 nod4.4; index nod-30", BRAKE},
                      {0.2, "chassis x-0.5 nod2; latch nod-32", BRAKE},
                      {0.32, "chassis x-0.4 nod2 roll-8; latch nod-34; rocket x-1"},
                      {0.45, "chassis x0.4 nod-1 roll-3; latch nod-34; rocket x5 y3 z4", STRIKE},
                      {0.52, "chassis x0.2 roll-2; latch; rocket x5 y-1 z4", STRIKE},
                      {0.6, "rocket x1 y-3", GLIDE},
                      {0.75, "", BRAKE},
                      {0.85, ""}},
             .events = {{0.45, "mag_in"}},
             .floor = FREE});
    drawn(r);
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
