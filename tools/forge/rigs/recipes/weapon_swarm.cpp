/*
 * Builds the rig of a launcher with four tubes and hands it to the maker. Lids and sight are parts
 * of their own under the chassis, so clips can swing them while the block stays whole. The charge
 * clip ends with lids open and sight up, and the fire clip starts from that state, so the two
 * share the text that describes it. A row has to repeat this text for as long as the lids stay
 * open.
 */
#include "hands.h"

// The swarm: a square block of four tubes with four lids, a sight that folds up before the eye.
static Rig weapon_swarm() {
    Rig r{.name = "weapon_swarm", .hull = 0x66604E, .finest = 4, .rust = 0};
    const uint32_t glow = 0x5C3018;
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.side = {{-6, 0},
                      {-6.2, 1.4},
                      {-3.8, 2.4},
                      {5, 3.2},
                      {9, 3.2},
                      {9, 0.4},
                      {3, -1.6},
                      {-2.4, -1}},
             .across = {-2, 2},
             .bevel = 0.7,
             .skin = TRIM});                                                // receiver
    box(r, {.x = {7, 18}, .y = {1.8, 9}, .z = {-3.6, 3.6}, .bevel = 0.8});  // block
    // The centres lie 3.4 apart and the tubes are 3 thick, which leaves 0.4 between them. They run
    // past the block at both ends.
    for (float y : {3.7f, 7.1f})
        for (float z : {-1.7f, 1.7f})
            drum(r, {.from = {5, y, z},
                     .to = {19.6, y, z},
                     .shape = {{0, 1.1}, {0.08, 1.5}, {1, 1.5}},
                     .sides = 6,
                     .skin = STEEL});  // tubes
    drum(r, {.from = {13, 0.8, 0},
             .to = {18.6, 0.8, 0},
             .shape = {{0, 0.8}, {1, 1}},
             .sides = 4});  // torch
    grip(r);
    // One muzzle serves four tubes: y 5.4 is halfway between the rows at 3.7 and 7.1.
    part(r, "muzzle", "chassis", {20, 5.4, 0});

    for (float y : {7.1f, 3.7f}) {
        const std::string n = y > 5 ? "lid0" : "lid1";
        // The pivot lies on the outer edge of the lid at z 3.5, so it opens like a door. Only the
        // right one is shaped below; the left is its mirror picture.
        pair(r, n + "_r", n + "_l", "chassis", {19.8, y, 3.5});
        box(r, {.x = {19.4, 20.4}, .y = {y - 1.6f, y + 1.6f}, .z = {0.1, 3.5}, .skin = AMBER});
    }
    // Drawn lying flat behind its pivot, so a negative nod lifts it up before the eye.
    part(r, "sight", "chassis", {0.8, 3, -0.6});
    ring(r, {.at = {-1.2, 3.2, -0.6},
             .axis = {0, 1, 0},
             .radius = 1.8,
             .wide = 0.5,
             .deep = 0.7,
             .sides = 6,
             .skin = STEEL});
    beam(r, {.from = {-3, 3.3, -0.6},
             .to = {-1.6, 3.3, -0.6},
             .shape = {{0, 0.5}, {1, 0.5}},
             .glow = glow});
    beam(r, {.from = {-1.2, 3.3, -2.3},
             .to = {-1.2, 3.3, 1.1},
             .shape = {{0, 0.45}, {1, 0.45}},
             .glow = glow});

    left_hand(r, {11, -2.6, -2.4});
    right_hand(r);

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"chassis y0.12"},
                       {"chassis x0.08 nod0.3", 1, 0.5},
                       {"sight nod-4"},
                       {"sight nod-1.5", 4}},
             .floor = FREE});
    const std::string up = "; sight nod-80";
    // One more lid opens every 0.2 seconds from 0.4 on, round the square: upper left, upper right,
    // lower right, lower left. A name without a side moves both, with the sign of the right one,
    // so lid0 yaw95 keeps the left lid at its -95.
    clip(r, {.name = "charge",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, ""},
                      {0.2, "chassis x-0.2" + up, SETTLE},
                      {0.4, "chassis x-0.3; lid0_l yaw-95" + up, BRAKE},
                      {0.6, "chassis x-0.4; lid0 yaw95" + up, BRAKE},
                      {0.8, "chassis x-0.5; lid0 yaw95; lid1_r yaw95" + up, BRAKE},
                      {1, "chassis x-0.6 nod0.5; lid0 yaw95; lid1 yaw95" + up, BRAKE}},
             .floor = FREE});
    const std::string open = "; lid0 yaw95; lid1 yaw95" + up;
    // Four shots, at 0, 0.1, 0.2 and 0.3, each kicking harder than the last (nod 2.2, 2.7, 3.2,
    // 3.8) and rolling to the other side. The lids shut by 1, together with the event.
    clip(r, {.name = "fire",
             .seconds = 1.3,
             .keys = 39,
             .rows = {{0, "chassis x-1.2 y-0.6 nod2.2 roll2; index nod-30" + open},
                      {0.08, "chassis x-0.7 y-0.6 nod1.4" + open},
                      {0.1, "chassis x-1.4 y-0.8 nod2.7 roll-2" + open, BRAKE},
                      {0.18, "chassis x-0.9 y-0.8 nod1.8" + open},
                      {0.2, "chassis x-1.6 y-1 nod3.2 roll2" + open, BRAKE},
                      {0.28, "chassis x-1 y-1 nod2" + open},
                      {0.3, "chassis x-1.7 y-1 nod3.8 roll-2" + open, BRAKE},
                      {0.6, "chassis x-0.2 nod-0.6" + open},
                      {0.85, "chassis roll-3" + open},
                      {1, "chassis x0.4 nod-1", STRIKE},
                      {1.3, "", SETTLE}},
             .events = {{1, "lock"}},
             .floor = FREE});
    drawn(r);
    const std::string looked = "chassis x-1 y-1.6 roll-20 yaw5 nod3";
    clip(r, {.name = "inspect",
             .seconds = 1.6,
             .keys = 16,
             .rows = {{0, ""},
                      {0.35, looked},
                      {0.55, looked + "; lid0_l yaw-95; lid1_l yaw-95", BRAKE},
                      {1, looked + "; lid0_l yaw-95; lid1_l yaw-95; chassis roll-2"},
                      {1.12, looked, STRIKE},
                      {1.6, "", BRAKE}},
             .floor = FREE});
    return r;
}

void make_weapon_swarm(Maker& make) {
    make("weapon_swarm", weapon_swarm());
}
