/*
 * Builds a gun with two turning groups, the barrels and the nail drum, and its clips. Each group
 * is opened by a part call whose pivot lies on the group's own axis, so a roll in a clip spins it
 * in place. The fixed shapes come before those calls, since a shape joins the part opened last.
 */
#include "hands.h"

// The nailgun: six thin barrels round an air tank, a drum of nails on the side that the player
// sees.
static Rig weapon_nailgun() {
    Rig r{.name = "weapon_nailgun", .hull = 0x5E6A5C, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-6, 0},
                      {-6.2, 1.4},
                      {-4, 2.4},
                      {-0.6, 3},
                      {1.4, 1},
                      {7, 0.4},
                      {6, -1.2},
                      {-2.4, -1.2}},
             .across = {-2.3, 2.3},
             .bevel = 0.8});  // receiver
    gauge(r, {-2.6, 2.7, 0}, 0x1E4A20, 2, 1.8, 78);
    drum(r, {.from = {-1, 2, 0},
             .to = {3, 4, 0},
             .shape = {{0, 0.8}, {1, 0.8}},
             .sides = 4,
             .skin = BRASS});  // air line
    slab(r, {.side = {{6, -1.6}, {6, 0.6}, {17.4, -0.4}, {18, -1}, {16.6, -1.8}},
             .across = {-1.1, 1.1},
             .skin = IRON});  // spine under the barrels
    drum(r, {.from = {13.4, -2.2, 0},
             .to = {18.4, -2.2, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    // Hangs from the chassis and not from the barrels, so this point at their front ends does not
    // turn with them.
    part(r, "muzzle", "chassis", {22, 4, 0});

    part(r, "barrels", "chassis", {12, 4, 0});
    drum(r, {.from = {0, 4, 0},
             .to = {17, 4, 0},
             .shape = {{0, 0.9}, {0.06, 1.6}, {1, 1.6}},
             .sides = 6,
             .skin = AMBER});  // air tank
    // The step is 60 degrees, so six barrels close the circle. They stand 2.2 from the axis with a
    // radius of 1 at the back, so they sink into the tank, which reaches 1.6, and miss each other
    // by 0.2.
    for (int i = 0; i < 6; ++i) {
        const float a = float(i) * 1.0471976f, y = 4 + 2.2f * cosine(a), z = 2.2f * sine(a);
        drum(r, {.from = {1.6, y, z},
                 .to = {22, y, z},
                 .shape = {{0, 1}, {1, 0.95}},
                 .sides = 5,
                 .skin = STEEL});
    }
    // The barrels reach 2.2 + 1 = 3.2 from the axis, so hoops of 3.7 enclose them.
    for (float x : {6.f, 17.f})
        drum(r, {.from = {x, 4, 0},
                 .to = {x + 1.2f, 4, 0},
                 .shape = {{0, 3.7}, {1, 3.7}},
                 .sides = 6,
                 .skin = TRIM});  // hold them together

    // x 1.4 is the middle of the drum, which runs from -1.6 to 4.4; y and z are those of its axis.
    part(r, "drum", "chassis", {1.4, -1, -4});
    drum(r, {.from = {-1.6, -1, -4},
             .to = {4.4, -1, -4},
             .shape = {{0, 2.3}, {0.12, 2.9}, {0.88, 2.9}, {1, 2.3}},
             .sides = 7,
             .skin = TRIM});
    drum(r, {.from = {-2.2, -1, -4},
             .to = {-1, -1, -4},
             .shape = {{0, 1.1}, {1, 1.1}},
             .sides = 5,
             .skin = BRASS});

    left_hand(r, {12.6, -3.4, -2.4});
    right_hand(r);

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"chassis y0.12"},
                       {"chassis x0.08 nod0.3", 1, 0.5},
                       {"barrels roll2.5"},
                       {"drum roll-2", 2}},
             .floor = FREE});
    // One shot turns the barrels by 60 degrees, their spacing, so each ends where its neighbour
    // was and the clip can start again from 0. A change in the number of barrels needs a new angle
    // here. The row at 0.022 falls on the first of five equal steps of 0.11.
    clip(r,
         {.name = "fire",
          .seconds = 0.11,
          .keys = 5,
          .rows = {{0, "chassis x-0.7 nod0.8; index nod-30"},
                   {0.022, "chassis x-0.9 nod1.2; barrels roll12; drum roll6; index nod-30", EVEN},
                   {0.11, "barrels roll60; drum roll45"}},
          .floor = FREE});
    drawn(r);
    // roll360 is repeated up to the last row: a whole turn looks like rest, while a row without it
    // would spin the barrels back.
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 24,
             .rows = {{0, ""},
                      {0.35, "chassis x-1 y-1 roll-24 yaw7 nod5"},
                      {0.5, "chassis x-1 y-1 roll-25 yaw7 nod5"},
                      {0.95, "chassis x-1 y-1 roll-26 yaw8 nod5; barrels roll360", BRAKE},
                      {1.2, "chassis x-1 y-1 roll-24 yaw7 nod5; barrels roll360"},
                      {1.6, "barrels roll360", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_nailgun(Maker& make) {
    make("weapon_nailgun", weapon_nailgun());
}
