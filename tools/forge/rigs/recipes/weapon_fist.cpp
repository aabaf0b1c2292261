/*
 * Builds two armoured fists and the clips that swing them. weapon_fist opens the chassis and calls
 * gauntlet for each hand, which has clenched make the fist and its ram and then adds the forearm.
 * Shapes are given in the space of the whole model while parts form a tree, so a clip that moves
 * hand_r takes its ram, guard and sleeve along. Clips find parts by name, so the names joined here
 * must match those in the pose strings.
 */
#include "hands.h"

// A fist seen over its back: four fingers bent away from the eye, the thumb across them, an iron
// plate with a steel edge on each knuckle, and the ram that drives the plates. Side 1 is the right
// hand, -1 the left. Made level at the origin, then raised and tipped so that the thumb shows.
static void clenched(Rig& r, const std::string& name, Vec at, float side) {
    struct Finger {
        float across, reach, thick;
    };
    constexpr Finger FINGERS[] = {
        {-2.8f, 0.1f, 1.1f},
        {-0.9f, 0.5f, 1.15f},
        {1, 0.2f, 1.05f},
        {2.7f, -0.6f, 0.9f},
    };
    // Mirrors a point for the left hand. side is a plain factor, so any value but 1 or -1 would
    // also stretch the hand.
    auto v = [&](float x, float y, float z) { return Vec{x, y, z * side}; };
    // Rolls a point about x by some 10 degrees, in the opposite sense for the left hand so that
    // the two stay mirror images, then tips it up about z by some 35. The pair 0.94 and 0.66 has a
    // length of 1.15, so that step also enlarges, and z gets the same 1.15 to keep the
    // proportions.
    auto raised = [&](Vec p) {
        const Vec tipped{p.x, p.y * 0.98f - p.z * side * 0.17f, p.z * 0.98f + p.y * side * 0.17f};
        return at + Vec{tipped.x * 0.94f - tipped.y * 0.66f, tipped.x * 0.66f + tipped.y * 0.94f,
                        tipped.z * 1.15f};
    };
    auto hand = [&] {
        beam(r, {.from = {-4, -0.4f, 0},
                 .to = {3, 0, 0},
                 .shape = {{0, 5.2, 4}, {0.5, 7, 4.6}, {1, 7.2, 4.4}},
                 .cut = 0.6,
                 .skin = LEATHER});
        for (const auto& [z, reach, thick] : FINGERS)
            stalk(r, {.along = {{v(2 + reach, 1.2f, z), thick},
                                {v(4.4f + reach, 0.8f, z), thick * 1.1f},
                                {v(3.6f + reach, -2.4f, z), thick * 0.9f}}});
        stalk(r, {.along = {{v(-2.6f, -0.8f, -2.6f), 1.3f},
                            {v(0.6f, -0.8f, -4.2f), 1.4f},
                            {v(4, -1.6f, -4), 1.2f},
                            {v(5.8f, -2, -1.6f), 0.7f}}});  // thumb
    };
    auto ram = [&] {
        for (const auto& [z, reach, thick] : FINGERS) {
            // Mirrors the middle first and then adds the half width, which keeps the lower bound
            // first for both hands. The first finger with side -1 gives 2.8 - 0.715 to 2.8 +
            // 0.715.
            const Span across{z * side - thick * 0.65f, z * side + thick * 0.65f};
            box(r, {.x = {0.6f + reach, 4.6f + reach},
                    .y = {1.2, 2.7},
                    .z = across,
                    .top = {.x = {1.2f + reach, 4.4f + reach}},
                    .skin = IRON});
            // The top ends at 5 whatever the reach, so the four edges finish in line. 4.2 + reach
            // has to stay below 5; the longest finger gives 4.7.
            box(r, {.x = {4.4f + reach, 5.8f + reach},
                    .y = {0.6, 3.9},
                    .z = across,
                    .top = {.x = {4.2f + reach, 5}},
                    .skin = STEEL});
        }
        drum(r, {.from = {-3.4, 2.6, 0},
                 .to = {1.4, 2.8, 0},
                 .shape = {{0, 1.1}, {0.6, 1.1}, {0.61, 0.7}, {1, 0.7}},
                 .sides = 5,
                 .skin = STEEL});
    };
    part(r, name, "chassis", at);
    placed(r, hand, raised);
    part(r, name + "_ram", name, at);
    placed(r, ram, raised);
}

// A gauntlet: the hand on a narrow wrist, and a plated forearm out of which the sleeve runs.
static void gauntlet(Rig& r, const std::string& name, Vec at, Vec elbow, float side) {
    const Vec wrist = at + Vec{-3, -2.4f, 0};
    clenched(r, name, at, side);
    part(r, name + "_guard", name, wrist);
    beam(r, {.from = mix(wrist, elbow, -0.04),
             .to = mix(wrist, elbow, 0.2),
             .shape = {{0, 5, 4.6}, {1, 5, 4.8}},
             .cut = 0.45,
             .skin = RUBBER});
    beam(r, {.from = mix(wrist, elbow, 0.1),
             .to = mix(wrist, elbow, 0.5),
             .shape = {{0, 5.6, 5.2}, {0.2, 6.4, 6}, {1, 7.2, 6.8}},
             .cut = 0.45,
             .skin = HULL});
    part(r, name + "_sleeve", name, wrist);
    // Starts inside the plate, which runs on to 0.5: at 0.3 the sleeve is 6 wide and the plate
    // about 6.7 by 6.3, so the sleeve's end stays hidden.
    beam(r, {.from = mix(wrist, elbow, 0.3),
             .to = elbow,
             .shape = {{0, 6}, {1, 7.4}},
             .cut = 0.45,
             .skin = CLOTH});
}

static Rig weapon_fist() {
    Rig r{.name = "weapon_fist", .hull = 0x525E68, .finest = 4, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    gauntlet(r, "hand_r", {6, 0, 0}, {-9, -20, 6}, 1);
    gauntlet(r, "hand_l", {6, -5, -30}, {-9, -25, -34}, -1);
    part(r, "muzzle", "chassis", {14, 2, 0});

    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .waves = {{"hand_r y0.3"},
                       {"hand_r nod1", 1, 0.5},
                       {"hand_l y0.4", 1, 0.5},
                       {"hand_r_ram x0.15", 2}},
             .floor = FREE});
    // The ram moves x1 y0.7 because the fist is tipped by 0.66 to 0.94, also a slope of 0.7, so
    // the plates slide along the hand. z-10 takes the right fist a third of the way to the left
    // one at z -30.
    clip(
        r,
        {.name = "fire",
         .seconds = 0.36,
         .keys = 18,
         .rows = {{0, "hand_r x-3 y-4 nod8; hand_l x-2 y-1"},
                  {0.08, "hand_r x-0.6 y1 z-10 nod-8 yaw-8; hand_r_ram x1 y0.7; hand_l x-4 y-3",
                   STRIKE},
                  {0.13, "hand_r x-0.8 y0.8 z-9.8 nod-7 yaw-8; hand_r_ram x1 y0.7; hand_l x-4 y-3"},
                  {0.2, "hand_r x1 y1 z-3 nod-6; hand_r_ram x-0.4 y-0.3; hand_l x-2 y-1"},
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
