/*
 * Builds a gun of two rails that part and close, with four cells and a pair of vents, and the
 * clips that play them as one cycle. In charge the rails part and the cells rise in turn; in fire
 * the rails clap together, the cells sink, and the vents open and shut. The cells are children of
 * the low rail, so its movement carries them, while the rails and vents hang from the chassis.
 */
#include "hands.h"

// The railgun: two long flat rails with an open gap, cells that rise into it one by one, fins that
// open behind it.
static Rig weapon_railgun() {
    Rig r{.name = "weapon_railgun", .hull = 0x626C70, .finest = 4, .rust = 0};
    const uint32_t glow = 0x2C6450;
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-5, 0.2}, {-4.6, 1.6}, {9, 2}, {9, 0}, {3, -1.6}, {-2.4, -1}},
             .across = {-1.9, 1.9},
             .skin = TRIM});  // receiver
    slab(r, {.side = {{-6, 1}, {-6.4, 3}, {-5.6, 4.4}, {-2.4, 5}, {-1.6, 1}},
             .across = {-1.5, 1.5},
             .bevel = 0.6});  // yoke of the rails
    gauge(r, {-5.8, 3.2, 0}, glow, 1.4, 1.6, 20);
    drum(r, {.from = {13, 0.4, 0},
             .to = {18, 0.4, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    part(r, "muzzle", "chassis", {28, 5, 0});

    // The pivot is at the back, so a small nod moves the front most: 0.4 degrees over the 32 from
    // here to the tip lift it by about 0.22.
    part(r, "rail_top", "chassis", {-4, 5, 0});
    slab(r, {.side = {{-5, 4}, {-4.4, 5.2}, {8, 7.6}, {25, 8}, {28, 7.2}, {28, 6.6}, {8, 6.2}},
             .across = {-1.1, 1.1},
             .bevel = 0.4,
             .skin = STEEL});
    box(r, {.x = {8, 9.4}, .y = {1, 6.8}, .z = {-0.6, 0.6}, .skin = IRON});  // its posts
    box(r, {.x = {-4.4, -2.6}, .y = {1, 4.6}, .z = {-0.9, 0.9}, .skin = IRON});
    part(r, "rail_low", "chassis", {-4, 2, 0});
    slab(r, {.side = {{-5, 1}, {-5, 2.2}, {8, 3}, {28, 3.4}, {28, 2.8}, {25, 1.8}, {8, 1.4}},
             .across = {-1.1, 1.1},
             .skin = STEEL});
    for (int i = 0; i < 4; ++i) {
        // Gives x 1, 6.4, 11.8 and 17.2. As the cells ride on the low rail, a cell at y2.5 with
        // rail_low at y-0.7 has risen by 1.8 against the chassis. The 0.05 * x below lets the tops
        // climb toward the front as the rail does.
        const float x = 1.f + 5.4f * float(i);
        part(r, "cell" + std::to_string(i), "rail_low", {x, 3, 0});
        box(r, {.x = {x, x + 3.4f}, .y = {0.4f, 2.7f + 0.05f * x}, .z = {-0.8, 0.8}, .glow = glow});
        // Wider in z than the box round it, 1 against 0.8, so the hot middle shows through on both
        // sides.
        box(r, {.x = {x + 0.8f, x + 2.6f},
                .y = {0.8f, 2.1f + 0.05f * x},
                .z = {-1, 1},
                .glow = 0x84B4A0});  // hotter within
        box(r, {.x = {x - 0.3f, x + 3.7f},
                .y = {2.4f + 0.05f * x, 3.1f + 0.05f * x},
                .z = {-1, 1},
                .skin = IRON});  // its cap
    }
    // The clips pose both fins under the one name vent. The hinge is at x 6.4, the front end of
    // the fin, so a yaw swings the rear end out.
    pair(r, "vent1", "vent-1", "chassis", {6.4, 0.6, 1.6});
    slab(r, {.side = {{-1.6, -0.6}, {-1.4, 1.2}, {6, 1.6}, {6.4, -0.6}},
             .across = {1.5, 2.6},
             .skin = GRILLE});

    left_hand(r, {12, -2.6, -2});
    right_hand(r);

    // Widens the gap by 1.2 + 0.7 = 1.9 at the pivots and slightly more at the front. It begins
    // with a semicolon, so a pose must stand before it.
    const std::string apart = "; rail_top y1.2 nod0.4; rail_low y-0.7 nod-0.4";
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"chassis y0.12"},
                       {"chassis x0.08 nod0.3", 1, 0.5},
                       {"vent yaw4"},
                       {"vent yaw2", 3, 0.5}},
             .floor = FREE});
    // Each row names again the cells that are already up, which holds them there while one more
    // rises every quarter second.
    clip(r,
         {.name = "charge",
          .seconds = 1,
          .keys = 16,
          .rows = {{0, ""},
                   {0.25, "chassis x-0.3" + apart + "; cell0 y2.5", SETTLE},
                   {0.5, "chassis x-0.5" + apart + "; cell0 y2.5; cell1 y2.5", BRAKE},
                   {0.75, "chassis x-0.7" + apart + "; cell0 y2.5; cell1 y2.5; cell2 y2.5", BRAKE},
                   {1,
                    "chassis x-0.9 nod0.5" + apart +
                        "; cell0 y2.5; cell1 y2.5; cell2 y2.5; cell3 y2.5",
                    BRAKE}},
          .events = {{0.25, "lock"}},
          .floor = FREE});
    // The rails now move toward each other by 0.8 each, which halves the gap of 3.2 at their tips.
    // The vents open after the kick, at 0.38, and shut on the lock event at 0.7.
    clip(r,
         {.name = "fire",
          .seconds = 0.9,
          .keys = 18,
          .rows = {{0, "chassis x-1.7 nod4; rail_top y-0.8; rail_low y0.8; index nod-30"},
                   {0.05, "chassis x-1.95 y0.3 nod5.5; rail_top y-0.9; rail_low y0.9; index nod-30",
                    BRAKE},
                   {0.28, "chassis x-0.4 nod2"},
                   {0.38, "chassis x-0.3 nod2 roll-4; vent yaw40", BRAKE},
                   {0.6, "chassis nod1 roll-4; vent yaw42"},
                   {0.7, "chassis x0.2 nod-0.6", STRIKE},
                   {0.9, "", SETTLE}},
          .events = {{0.7, "lock"}},
          .floor = FREE});
    drawn(r);
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 16,
             .rows = {{0, ""},
                      {0.35, "chassis x-1 y-2 roll-22 yaw5 nod3"},
                      {0.6, "chassis x-1 y-2 roll-23 yaw5 nod3; vent yaw40", BRAKE},
                      {1, "chassis x-1 y-2 roll-24 yaw6 nod3; vent yaw42"},
                      {1.12, "chassis x-1 y-2 roll-22 yaw5 nod3", STRIKE},
                      {1.6, "", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_railgun(Maker& make) {
    make("weapon_railgun", weapon_railgun());
}
