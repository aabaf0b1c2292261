#include "hands.h"

// Side 1 is the right hand, -1 the left.
static Span across(Vec at, float side, float a, float b) {
    return side > 0 ? Span{at.z + a, at.z + b} : Span{at.z - b, at.z - a};
}

// Held up like a boxer's: the eye sees four bent fingers with the thumb across them. Steel sits on
// the knuckles, driven by a ram at the side of the hand.
static void clenched(Rig& r, const std::string& name, Vec at, float side) {
    auto v = [&](float x, float y, float z) { return Vec{at.x + x, at.y + y, at.z + z * side}; };
    constexpr float FINGERS[] = {-2.7f, -0.9f, 0.9f, 2.7f};
    part(r, name, "chassis", at);
    box(r, {.x = {at.x - 2.4f, at.x + 2.6f},
            .y = {at.y - 4, at.y + 3},
            .z = across(at, side, -3.4f, 3.4f),
            .bevel = 0.8,
            .skin = RUBBER});
    for (float z : FINGERS) {
        beam(r, {.from = v(-2.7f, 3.4f, z),
                 .to = v(-2.9f, -1.4f, z),
                 .shape = {{0, 1.5, 1.8}, {0.2, 1.6, 2.4}, {1, 1.4, 1.8}},
                 .skin = LEATHER});
        beam(r, {.from = v(-3.2f, 3, z),
                 .to = v(2.4f, 3.4f, z),
                 .shape = {{0, 1.5, 1.6}, {1, 1.6, 2}},
                 .skin = LEATHER});
    }
    beam(r, {.from = v(-1.4f, -3, 3.6f),
             .to = v(-3.9f, -1.2f, 2.4f),
             .shape = {{0, 2.4}, {1, 2}},
             .skin = LEATHER});  // thumb
    beam(r, {.from = v(-3.8f, -1.4f, 3),
             .to = v(-4.2f, -0.4f, -1.4f),
             .shape = {{0, 2}, {1, 1.5}},
             .skin = LEATHER});
    part(r, name + "_ram", name, v(0, 4, 0));
    for (float z : FINGERS)
        box(r, {.x = {at.x - 2.8f, at.x + 3},
                .y = {at.y + 3, at.y + 5.4f},
                .z = across(at, side, z - 0.75f, z + 0.75f),
                .top = {.x = {at.x - 1.6f, at.x + 2.2f}},
                .skin = STEEL});
    drum(r, {.from = v(0, -2.6f, -4),
             .to = v(0, 4.6f, -4),
             .shape = {{0, 0.9}, {0.5, 0.9}, {0.51, 0.6}, {1, 0.6}},
             .sides = 6,
             .skin = STEEL});
}

// A gauntlet: the hand on a narrow wrist, and a plated forearm out of which the sleeve runs.
static void gauntlet(Rig& r, const std::string& name, Vec at, Vec elbow, float side) {
    const Vec wrist{at.x - 0.4f, at.y - 3.6f, at.z};
    clenched(r, name, at, side);
    part(r, name + "_guard", name, wrist);
    beam(r, {.from = mix(wrist, elbow, -0.02),
             .to = mix(wrist, elbow, 0.2),
             .shape = {{0, 4.4, 4}, {1, 5, 4.8}},
             .cut = 0.45,
             .skin = RUBBER});
    beam(r, {.from = mix(wrist, elbow, 0.13),
             .to = mix(wrist, elbow, 0.5),
             .shape = {{0, 5.4, 5}, {0.2, 6.8, 6.4}, {1, 7.6, 7.2}},
             .cut = 0.45,
             .skin = HULL});
    part(r, name + "_sleeve", name, wrist);
    beam(r, {.from = mix(wrist, elbow, 0.3),
             .to = elbow,
             .shape = {{0, 6}, {1, 7.4}},
             .cut = 0.45,
             .skin = CLOTH});
}

static Rig weapon_fist() {
    Rig r{.name = "weapon_fist", .hull = 0x525E68, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    gauntlet(r, "hand_r", {3, 0, 0}, {-4, -26, 7}, 1);
    gauntlet(r, "hand_l", {3, -6, -30}, {-4, -31, -36}, -1);
    part(r, "muzzle", "chassis", {14, 2, 0});

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"hand_r y0.3"},
                       {"hand_r nod1", 1, 0.5},
                       {"hand_l y0.4", 1, 0.5},
                       {"hand_r_ram y0.15", 2}},
             .floor = FREE});
    clip(r, {.name = "fire",
             .seconds = 0.36,
             .keys = 18,
             .rows = {{0, "hand_r x-1 nod6; hand_l x-2 y-1"},
                      {0.08, "hand_r x10 y2 z-9 nod-52 yaw-12; hand_r_ram y2.2; hand_l x-4 y-3",
                       STRIKE},
                      {0.13, "hand_r x9.6 y1.8 z-8.8 nod-50 yaw-12; hand_r_ram y2; hand_l x-4 y-3"},
                      {0.2, "hand_r x5 y0 z-3 nod-26; hand_r_ram y-0.6; hand_l x-2 y-1"},
                      {0.36, "", SETTLE}},
             .floor = FREE});
    clip(r, {.name = "draw",
             .seconds = 0.22,
             .keys = 8,
             .rows = {{0, "hand_r x-3 y-16 nod-40; hand_l y-14 nod-30"},
                      {0.16, "hand_r y0.6 nod2; hand_l y0.4", BRAKE},
                      {0.22, ""}},
             .floor = FREE});
    return r;
}

void make_weapon_fist(Maker& make) {
    make("weapon_fist", weapon_fist());
}
