/*
 * Fills a rig with parts and with the paints, stencils, ropes, limbs, poses and clips that go with
 * them. part and pair append to the list and set rig.now, and paint and stencil are bound to
 * whatever part that is. Other parts are found by name, so a part must exist before a call names
 * it, and a wrong name ends the program through recipe_fault.
 */
#include "parts.h"

#include <fmt/format.h>

#include <cstdlib>

void recipe_fault(const Rig& rig, const std::string& fault) {
    fmt::print(stderr, "{}: {}\n", rig.name, fault);
    std::_Exit(1);  // other rigs are still being made
}

int part_find(const Rig& rig, const std::string& name) {
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        if (rig.parts[i].name == name) return int(i);
    }
    return -1;
}

int part_named(const Rig& rig, const std::string& name) {
    const int found = part_find(rig, name);
    if (found < 0) recipe_fault(rig, "no part " + name);
    return found;
}

// A parent of "-" means none. Since the parent must already be listed, its index is lower than
// that of its child. The carrier starts as the parent and stays so until carry changes it.
void part(Rig& rig, const std::string& name, const std::string& parent, Vec pivot, float lag) {
    const int up = parent == "-" ? -1 : part_named(rig, parent);
    rig.now = int(rig.parts.size());
    rig.parts.push_back({.name = name, .parent = up, .carrier = up, .pivot = pivot, .lag = lag});
}

// The left part follows directly after the right one, mirrored in z and hung on the twin of the
// parent if that has one. rig.now stays on the right part, so what follows is given for the right
// side.
void pair(Rig& rig, const std::string& right, const std::string& left, const std::string& parent,
          Vec pivot, float lag) {
    part(rig, right, parent, pivot, lag);
    Part twin = rig.parts.back();
    twin.name = left;
    if (twin.parent >= 0) twin.parent = twin.carrier = part_across(rig, twin.parent);
    twin.pivot = mirrored(pivot);
    twin.twin = rig.now;
    twin.left = true;
    rig.parts.back().twin = rig.now + 1;
    rig.parts.push_back(twin);
}

void carry(Rig& rig, const std::string& name, const std::string& carrier) {
    Part& carried = rig.parts[size_t(part_named(rig, name))];
    carried.carrier = part_named(rig, carrier);
    if (carried.twin < 0) return;
    rig.parts[size_t(carried.twin)].carrier = part_across(rig, carried.carrier);
}

void on(Rig& rig, const std::string& name) {
    rig.now = part_named(rig, name);
}

void paint(Rig& rig, Paint paint) {
    paint.part = rig.now;
    rig.paints.push_back(paint);
}

void stencil(Rig& rig, Stencil stencil) {
    stencil.part = rig.now;
    rig.stencils.push_back(stencil);
}

void rope(Rig& rig, const Rope& rope) {
    rig.ropes.push_back(rope);
}

void limb(Rig& rig, const std::string& upper, const std::string& lower, const std::string& end,
          const std::string& frame, Vec grip, bool level) {
    const Limb right{.upper = part_named(rig, upper),
                     .lower = part_named(rig, lower),
                     .end = part_named(rig, end),
                     .frame = frame == "-" ? -1 : part_named(rig, frame),
                     .level = level,
                     .grip = grip,
                     .fixed = length(grip) > 0};
    rig.limbs.push_back(right);
    // A mirrored limb is added only for the right part of a pair and without a frame: a twin of
    // -1, or one listed earlier, ends it here.
    if (right.frame >= 0 || rig.parts[size_t(right.upper)].twin <= right.upper) return;
    Limb left = right;
    left.upper = part_across(rig, right.upper);
    left.lower = part_across(rig, right.lower);
    left.end = part_across(rig, right.end);
    left.grip = mirrored(grip);
    rig.limbs.push_back(left);
}

void pose(Rig& rig, const std::string& name, const std::string& text) {
    rig.poses[name] = text;
}

void clip(Rig& rig, const Clip& clip) {
    rig.clips.push_back(clip);
}

// A blow from ahead on the right: thrown back, past the middle, and home.
void hurt(Rig& rig, float sway) {
    // The rig needs something named chassis, body and head. With a sway of 1 the body nods by 16,
    // then by 13 the other way at 0.2275, which is 65 % of the clip.
    const std::string thrown = fmt::format(
        "chassis x{:f} z{:f} y{:f}; body nod{:f} yaw{:f} roll{:f}; head nod{:f} yaw{:f}",
        -2.5f * sway, -1 * sway, -1 * sway, 16 * sway, -14 * sway, -9 * sway, 14 * sway,
        -10 * sway);
    const std::string past =
        fmt::format("chassis x{:f} z{:f} y{:f}; body nod{:f} yaw{:f} roll{:f}; head nod{:f}",
                    2 * sway, 1 * sway, -2 * sway, -13 * sway, 11 * sway, 8 * sway, -12 * sway);
    clip(rig, {
                  .name = "hurt",
                  .seconds = 0.35f,
                  .keys = 7,
                  .rows = {{0, ""}, {0.05f, thrown, BRAKE}, {0.2275f, past}, {0.35f, ""}}
    });
}
