/*
 * Builds a gun whose coils slide along a glowing core, and the clips that slide them. What stays
 * still is made on the chassis before the muzzle is opened. Each coil is then a part of its own,
 * named by its number, and the clips push the coils apart through those names.
 */
#include "hands.h"

// The lightning gun: a bright core in a stack of coils, three claws round its end, a cable to the
// grip.
static Rig weapon_lightning() {
    Rig r{.name = "weapon_lightning", .hull = 0x4E6070, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {-6.6, 0.6, 0},
             .to = {4.6, 1.2, 0},
             .shape = {{0, 1.2}, {0.14, 1.8}, {0.8, 2.1}, {1, 1.5}},
             .sides = 8,
             .skin = HULL});  // bottle
    slab(r, {.side = {{-4, 0.4}, {5, 1.4}, {15, -0.6}, {14, -2}, {3, -1.8}, {-2.6, -1.2}},
             .across = {-1.2, 1.2},
             .skin = IRON});  // spine
    struct Shell {
        float from, radius;
        uint32_t glow;
    };
    // The thinner a shell, the further back it starts, so from behind each shows as a brighter
    // disc within the next. Only the widest, 1.9, passes the 1.8 test and runs to 19; the other
    // two end at 3, already inside it.
    for (const auto& [from, radius, colour] :
         {Shell{2, 1.9f, 0x123A50}, Shell{1.3f, 1.4f, 0x1E6C88}, Shell{0.6f, 0.8f, 0x9CC8CC}})
        drum(r, {.from = {from, 3.3, 0},
                 .to = {radius > 1.8f ? 19 : 3.f, 4, 0},
                 .shape = {{0, radius}, {1, radius}},
                 .sides = 6,
                 .glow = colour});             // core, hotter toward its middle
    for (float turn : {60.f, 180.f, 300.f}) {  // claws round the muzzle: two above, one below
        const float c = cosine(turn * 0.0174533f), s = sine(turn * 0.0174533f);
        // Height comes from the cosine. At 60 and 300 degrees it is 0.5, so a tip 3.4 out stands
        // at y 5.7; at 180 it is -1, which puts the third tip at y 0.6.
        auto at = [&](float x, float out) { return Vec{x, 4 + out * c, out * s}; };
        beam(r, {.from = at(16.8f, 2.8f),
                 .to = at(24, 3.4f),
                 .shape = {{0, 1.5}, {0.6, 1.3}, {1, 0.5}},
                 .skin = STEEL});
    }
    hose(r, {.along = {{3, 0.8, -2}, {0, -0.6, -2.8}, {-2, -4, -1.2}},
             .radius = 0.6,
             .sides = 5,
             .skin = BRASS});  // cable to the grip
    drum(r, {.from = {13, -2, 0},
             .to = {17, -2, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    part(r, "muzzle", "chassis", {23, 4, 0});

    // The coils stand at x 5, 9, 13 and 17 and widen from 2.4 to 2.85, so they all sit outside the
    // core's 1.9.
    for (int i = 0; i < 4; ++i) {
        const float x = 5.f + 4 * float(i), wide = 2.4f + 0.15f * float(i);
        part(r, "coil" + std::to_string(i), "chassis", {x, 4, 0});
        drum(r, {.from = {x, 4, 0},
                 .to = {x + 0.8f, 4, 0},
                 .shape = {{0, wide}, {1, wide}},
                 .sides = 7,
                 .skin = i == 3 ? STEEL : BRASS});
    }

    left_hand(r, {11.6, -3, -2});
    right_hand(r);

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"chassis y0.12"},
                       {"chassis x0.08 nod0.3", 1, 0.5},
                       {"coil1 x0.15; coil2 x0.2", 2}},
             .floor = FREE});
    // Coil 0 goes back and the others forward by growing amounts, so each gap of 4 opens to 4.6 or
    // 4.7. Both rows keep index at nod-30, so the finger stays bent from one shot to the next.
    clip(r, {.name = "fire",
             .seconds = 0.08,
             .keys = 4,
             .rows = {{0,
                       "chassis x-0.4 nod0.5 roll0.6; coil0 x-0.2; coil1 x0.5; coil2 x1.1; coil3 "
                       "x1.8; index nod-30"},
                      {0.08, "index nod-30", BRAKE}},
             .floor = FREE});
    drawn(r);
    // pulled is built on looked, so the coils move while the gun holds its pose; the later row
    // with looked alone snaps them back.
    const std::string looked = "chassis x-1 y-1 roll-25 yaw6 nod4",
                      pulled = looked + "; coil1 x0.6; coil2 x1.2; coil3 x2";
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 16,
             .rows = {{0, ""},
                      {0.35, looked},
                      {0.6, pulled, BRAKE},
                      {1, pulled + "; chassis roll-2"},
                      {1.15, looked, STRIKE},
                      {1.6, "", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_lightning(Maker& make) {
    make("weapon_lightning", weapon_lightning());
}
