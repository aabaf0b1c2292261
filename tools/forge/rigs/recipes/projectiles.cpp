/*
 * Builds three small projectile models and hands them to a Maker by name. Each builder starts a
 * fresh Rig, opens one root part at the origin and adds shapes in the rig's own coordinates, so
 * the three share no state. No clips are added; what is built here stands still.
 */
#include "../kit.h"

// Things that fly. Their fire, spin and smoke are not geometry.

// Blunt nose, a ring of amber, four fins; the fire burns at x -12.
static Rig missile() {
    Rig r{.name = "proj_missile", .hull = 0x747A78, .texture = 64, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    // A shape pair is a fraction of the way from .from to .to, then a radius. Over 28 units, 0.14
    // puts the full radius 4 at x -8.08 and 0.66 ends it at 6.48, so the amber ring lies on the
    // straight stretch.
    drum(r, {.from = {-12, 0, 0},
             .to = {16, 0, 0},
             .shape = {{0, 2.6}, {0.1, 3.2}, {0.14, 4}, {0.66, 4}, {0.86, 3.2}, {1, 1.2}},
             .sides = 8,
             .skin = HULL});
    paint(r, {.skin = SOOT, .x = {-12.5, -9}});
    drum(r, {.from = {1.6, 0, 0},
             .to = {6, 0, 0},
             .shape = {{0, 4.5}, {1, 4.5}},
             .sides = 8,
             .skin = AMBER});
    for (float side : {-1.f, 1.f}) {
        slab(r, {.side = {{-3, side * 3}, {-7, side * 8}, {-12, side * 8}, {-10, side * 3}},
                 .across = {-0.6, 0.6},
                 .skin = IRON});
        slab(r, {.plan = {{-3, side * 3}, {-7, side * 8}, {-12, side * 8}, {-10, side * 3}},
                 .across = {-0.6, 0.6},
                 .skin = IRON});
    }
    return r;
}

// A ball with two rings of studs and a glowing belt: the same from all sides.
static Rig mine() {
    Rig r{.name = "proj_mine", .hull = 0x545C60, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {-6.3, 0, 0},
             .to = {6.3, 0, 0},
             .shape = {{0, 2.6}, {0.2, 5.2}, {0.42, 6.3}, {0.58, 6.3}, {0.8, 5.2}, {1, 2.6}},
             .sides = 8,
             .skin = HULL});
    drum(r, {.from = {-0.9, 0, 0},
             .to = {0.9, 0, 0},
             .shape = {{0, 6.7}, {1, 6.7}},
             .sides = 8,
             .glow = 0xFF5030});
    for (float x : {-1.f, 1.f})
        for (int i = 0; i < 4; ++i) {
            // The ring at x > 0 is turned by 45 degrees, so its studs fall between those of the
            // other ring. The factor turns degrees into radians.
            const float a = (i * 90 + (x > 0 ? 45 : 0)) * 0.0174533f;
            // 0.6 and 0.8 make a vector of length 1, so 5 and 8.4 below are distances from the
            // centre: rooted inside the ball of 6.3, tip 2.1 outside.
            const Vec out{x * 0.6f, 0.8f * cosine(a), 0.8f * sine(a)};
            drum(r, {.from = out * 5,
                     .to = out * 8.4f,
                     .shape = {{0, 1.5}, {1, 0.9}},
                     .sides = 4,
                     .skin = AMBER});
        }
    return r;
}

// A strapped box with cut corners, a red light on two sides.
static Rig grenade() {
    Rig r{.name = "proj_grenade", .hull = 0x5E5A48, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-9, 9}, .y = {-7, 7}, .z = {-7, 7}, .bevel = 2.4});
    box(r, {.x = {-5.4, -2.6}, .y = {-7.8, 7.8}, .z = {-7.8, 7.8}, .skin = RUBBER});
    box(r, {.x = {2.6, 5.4}, .y = {-7.8, 7.8}, .z = {-7.8, 7.8}, .skin = RUBBER});
    // The loop value is the yaw and also picks the side: 0 gives the lamp at x 8.9, 180 the one at
    // -8.9.
    for (float x : {0.f, 180.f})
        lamp(r, {.at = {x > 0 ? -8.9f : 8.9f, 0, 0},
                 .wide = 6,
                 .high = 6,
                 .glow = 0xFF3828,
                 .yaw = x,
                 .frame = 1});
    return r;
}

void make_projectiles(Maker& make) {
    make("proj_missile", missile());
    make("proj_mine", mine());
    make("proj_grenade", grenade());
}
