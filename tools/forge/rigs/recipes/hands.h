#pragma once
#include "../kit.h"

// The player's hands, the same on all weapons: leather gloves, pale plates on the back of the hand
// and round the wrist.
inline void sleeve(Rig& r, const std::string& hand, Vec wrist, Vec elbow) {
    part(r, hand + "_sleeve", hand, wrist);
    beam(r, {.from = mix(wrist, elbow, -0.08),
             .to = mix(wrist, elbow, 0.13),
             .shape = {{0, 5, 4.8}, {1, 6.2, 6}},
             .cut = 0.45,
             .skin = PALE});  // cuff
    drum(r, {.from = mix(wrist, elbow, 0.1),
             .to = elbow,
             .shape = {{0, 2.7}, {1, 3.8}},
             .sides = 6,
             .skin = CLOTH});
}

// Bends at one joint and ends in a round tip.
inline void finger(Rig& r, Vec root, Vec joint, Vec tip, float radius = 0.95f) {
    stalk(r, {.along = {{root, radius * 0.9f}, {joint, radius * 1.1f}, {tip, radius * 0.7f}}});
}

// The right one holds the grip below the origin; its thumb lies on the left flank.
inline void right_hand(Rig& r, const std::string& parent = "chassis") {
    part(r, "hand_r", parent, {-0.8, -2.8, 0});
    beam(r, {.from = {-5.6, -5.6, 2.4},
             .to = {-1, -2.4, 1.2},
             .shape = {{0, 3.6, 3.4}, {1, 4.2, 4.4}},
             .skin = LEATHER});
    slab(r, {.side = {{-4.6, -3.4}, {-1.8, -0.6}, {2, -1.2}, {2, -5}, {-2.4, -5.6}},
             .across = {2.6, 3.9},
             .bevel = 0.5,
             .skin = PALE});
    beam(r, {.from = {-5.6, -3.2, 1.7},
             .to = {-2.9, -1.3, 0.9},
             .shape = {{0, 2.6, 1.2}, {1, 2.4, 1}},
             .skin = PALE});  // on its back, toward the eye
    for (float y : {-2.4f, -4.1f, -5.7f})
        finger(r, {1.4f, y, 2.6f}, {2, y, -1}, {-0.4f, y + 0.1f, -2.7f}, 0.86f);
    finger(r, {-4, -2.4f, 0.4f}, {-2.2f, -1.2f, -2.2f}, {1.8f, -1, -2.9f}, 1.05f);  // thumb
    sleeve(r, "hand_r", {-5.4, -5.8, 2.2}, {-15, -18, 9});
    part(r, "index", parent, {0.5, -0.9, 2});
    beam(r, {.from = {0.6, -1, 2.5},
             .to = {3.2, -1, 1.2},
             .shape = {{0, 1.6}, {1, 1.2}},
             .skin = LEATHER});
}

// The left one holds a grip that hangs at `at`: four fingers go round it from the left, the thumb
// lies across it.
inline void left_hand(Rig& r, Vec at, const std::string& parent = "chassis",
                      Vec elbow = {-6, -20, -15}) {
    auto v = [&](float x, float y, float z) { return at + Vec{x, y, z}; };
    on(r, parent);
    drum(r, {.from = v(0, 4.4f, 0),
             .to = v(-0.6f, -4.4f, 0),
             .shape = {{0, 1.3}, {1, 1.6}},
             .sides = 4,
             .skin = IRON});
    part(r, "hand_l", parent, at);
    box(r, {.x = {at.x - 2.8f, at.x + 1.2f},
            .y = {at.y - 3.8f, at.y + 3.3f},
            .z = {at.z - 2.7f, at.z - 0.8f},
            .skin = RUBBER});  // shows between the fingers
    for (float y : {-3.f, -1.f, 1.f, 3.f})
        finger(r, v(-3.2f, y * 0.9f - 0.4f, -1.8f), v(0.2f, y, -3.6f), v(2.6f, y * 0.95f, 0.4f),
               1.02f);
    finger(r, v(-3.4f, -0.4f, -1.8f), v(-2.6f, 1.8f, 0), v(-0.6f, 2.8f, 2), 1.15f);  // thumb
    sleeve(r, "hand_l", v(-3.2f, -3.4f, -2.4f), elbow);
}

// The grip itself and the bow before the trigger.
inline void grip(Rig& r) {
    slab(r, {.side = {{-2.8, 0.4}, {1.6, 0.4}, {0.2, -6.6}, {-3.4, -6}},
             .across = {-1.4, 1.4},
             .bevel = 0.5,
             .skin = RUBBER});
    slab(r, {.side = {{1, -1.8}, {4, -1.8}, {4.6, 0.4}, {5.4, 0.4}, {4.6, -2.6}, {1, -2.6}},
             .across = {-0.6, 0.6},
             .skin = IRON});
}

// Out of the dark below the picture into the hand.
inline void drawn(Rig& r) {
    clip(r, {.name = "draw",
             .seconds = 0.22,
             .keys = 8,
             .rows = {{0, "chassis x-3 y-16 nod-40 roll14"},
                      {0.16, "chassis y0.6 nod2", BRAKE},
                      {0.22, ""}},
             .floor = FREE});
}

// A pane in the weapon's own colour on the slope toward the eye: dark at rest, it burns when the
// weapon charges and fires.
inline void gauge(Rig& r, Vec at, uint32_t glow, float wide = 1.8, float high = 1.8,
                  float nod = 50) {
    lamp(r, {.at = at,
             .wide = wide,
             .high = high,
             .glow = glow,
             .yaw = 180,
             .nod = nod,
             .frame = 0.45});
}
