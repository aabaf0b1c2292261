#include "hands.h"

// Side 1 is the right hand, -1 the left.
static Span across(Vec at, float side, float a, float b) {
    return side > 0 ? Span{at.z + a, at.z + b} : Span{at.z - b, at.z - a};
}

// A clenched hand, and knuckles of steel that a ram along its back drives out.
static void clenched(Rig& r, const std::string& name, Vec at, float side) {
    auto p = [&](float x, float y) { return Spot{at.x + x, at.y + y}; };
    auto v = [&](float x, float y, float z) { return Vec{at.x + x, at.y + y, at.z + z * side}; };
    constexpr float FINGERS[] = {-2.7f, -0.9f, 0.9f, 2.7f};
    part(r, name, "chassis", at);
    slab(r, {.side = {p(-4, -2.6), p(-3.4, 1.6), p(1.6, 2.4), p(3.4, 1), p(2.8, -3), p(-1, -3.6)},
             .across = across(at, side, -3, 3),
             .bevel = 0.9,
             .skin = RUST});
    for (float z : FINGERS)
        beam(r, {.from = v(2, 2.2, z),
                 .to = v(5, -2, z),
                 .shape = {{0, 1.3, 2}, {0.3, 1.4, 2.6}, {1, 1.2, 2}},
                 .skin = RUST});
    beam(r, {.from = v(-2.6, 0.4, -2.6),
             .to = v(1.6, -1.4, -3.7),
             .shape = {{0, 2.2}, {1, 2}},
             .skin = RUST});  // thumb
    beam(r, {.from = v(1, -1.2, -3.6),
             .to = v(4.6, -1.6, -2.8),
             .shape = {{0, 2}, {1, 1.5}},
             .skin = PALE});
    slab(r, {.side = {p(-4.2, 1), p(-3.8, 2.4), p(-0.4, 3.2), p(0.6, 2.2), p(-0.6, 1.4)},
             .across = across(at, side, -2.8, 2.8),
             .bevel = 0.6,
             .skin = PALE});  // plate
    part(r, name + "_ram", name, v(-1, 3.4, 0.4));
    drum(r, {.from = v(-4, 3.2, 0.4),
             .to = v(2.4, 3.5, 0.4),
             .shape = {{0, 0.9}, {1, 0.9}},
             .sides = 6,
             .skin = STEEL});
    for (float z : FINGERS)
        box(r, {.x = {at.x + 1.4f, at.x + 5.4f},
                .y = {at.y + 1.6f, at.y + 4.4f},
                .z = across(at, side, z - 0.66f, z + 0.66f),
                .top = {.x = {at.x + 2, at.x + 4.4f}},
                .skin = AMBER});
}

// A gauntlet: the hand bent up, so that its back is seen, and a plated forearm out of which the
// sleeve runs when it strikes.
static void gauntlet(Rig& r, const std::string& name, Vec at, Vec elbow, float side) {
    const Vec wrist{at.x - 4, at.y - 1, at.z};
    placed(
        r, [&] { clenched(r, name, at, side); },
        [&](Vec p) {
            const float c = cosine(0.5f), s = sine(0.5f), x = p.x - wrist.x, y = p.y - wrist.y;
            return Vec{wrist.x + c * x - s * y, wrist.y + s * x + c * y, p.z};
        });
    part(r, name + "_guard", name, wrist);
    beam(r, {.from = mix(wrist, elbow, -0.02),
             .to = mix(wrist, elbow, 0.17),
             .shape = {{0, 5.4, 5}, {0.3, 6.8, 6.4}, {1, 7.2, 6.8}},
             .cut = 0.45,
             .skin = PALE});
    beam(r, {.from = mix(wrist, elbow, 0.14),
             .to = mix(wrist, elbow, 0.62),
             .shape = {{0, 5.8, 5.6}, {1, 6.8, 6.6}},
             .cut = 0.45,
             .skin = CLOTH});
    const Vec up = unit(cross(elbow - wrist, {0, 0, -1})) * -1;
    drum(r, {.from = mix(wrist, elbow, 0.44) + up * 3.4f,
             .to = mix(wrist, elbow, 0.03) + up * 3.4f,
             .shape = {{0, 0.9}, {0.1, 1.5}, {0.9, 1.5}, {1, 1}},
             .sides = 6,
             .skin = HULL});  // cylinder
    part(r, name + "_sleeve", name, wrist);
    beam(r, {.from = mix(wrist, elbow, 0.02),
             .to = elbow,
             .shape = {{0, 5}, {0.5, 6}, {1, 7.4}},
             .cut = 0.45,
             .skin = CLOTH});
}

static Rig weapon_fist() {
    Rig r{.name = "weapon_fist", .hull = 0x525E68, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    gauntlet(r, "hand_r", {3, 1, 0}, {-14, -17, 6}, 1);
    gauntlet(r, "hand_l", {3, -5, -30}, {-12.6, -20, -36}, -1);
    part(r, "muzzle", "chassis", {14, 2, 0});

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"hand_r y0.3"},
                       {"hand_r nod1", 1, 0.5},
                       {"hand_l y0.4", 1, 0.5},
                       {"hand_r_ram x0.15", 2}},
             .floor = FREE});
    clip(r,
         {.name = "fire",
          .seconds = 0.36,
          .keys = 18,
          .rows = {{0, "hand_r x3 z-1 roll-10; hand_r_ram x-1; hand_l x-2 y-1"},
                   {0.08,
                    "hand_r x9 y2.6 z-8.4 nod-16 yaw-10 roll-24; hand_r_ram x3.4; hand_r_sleeve "
                    "x-6 y-8 z3; hand_l x-4 y-3",
                    STRIKE},
                   {0.13,
                    "hand_r x8.6 y2.4 z-8 nod-16 yaw-10 roll-22; hand_r_ram x3; hand_r_sleeve x-6 "
                    "y-8 z3; hand_l x-4 y-3"},
                   {0.2,
                    "hand_r x6 y0 z-3 nod-6 roll-14; hand_r_ram x-1.6; hand_r_sleeve x-4 y-4 "
                    "z1.7; hand_l x-2 y-1"},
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
