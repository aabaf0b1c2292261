/*
 * Builds ten pickup models out of simple solids and hands each to a Maker under its item name.
 * Each recipe starts a fresh Rig, opens a single part at the origin, adds its solids and returns
 * the rig by value, so recipes share no state and one can change without touching the rest. Solids
 * are mostly sunk into their neighbours rather than butted together, which keeps seams closed;
 * when moving one, keep that overlap. The recipes are static, so make_items is the way in from
 * outside.
 */
#include "../kit.h"

// Things to take. Each floats and turns, so it is told by its outline alone: 24 high, 11 wide to
// each side, one small light.

// A white case on edge, a cross raised on both sides.
static Rig health() {
    // Rust is set to 0 here and in the armor; the other eight rigs leave it at Rig's default.
    Rig r{.name = "item_health", .hull = 0xB4B4AC, .texture = 64, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    // y is up. Points of a face are (z, y) with across running along x; a plan is (x, z) with
    // across along y; a side is (x, y) with across along z. The case is two such halves meeting at
    // x = 0.
    slab(r, {.face = {{-10.4, 3},
                      {-8, 0.6},
                      {8, 0.6},
                      {10.4, 3},
                      {10.4, 17.6},
                      {8, 20},
                      {-8, 20},
                      {-10.4, 17.6}},
             .across = {-3.4, 0},
             .bevel = 1,
             .slope = 1.2});
    slab(r, {.face = {{-10.4, 3},
                      {-8, 0.6},
                      {8, 0.6},
                      {10.4, 3},
                      {10.4, 17.6},
                      {8, 20},
                      {-8, 20},
                      {-10.4, 17.6}},
             .across = {0, 3.4},
             .bevel = 1,
             .slope = 1.2});
    for (float x : {-1.f, 1.f}) {
        box(r, {.x = {x * 3.6f - 1, x * 3.6f + 1},
                .y = {4, 16.6},
                .z = {-2.1, 2.1},
                .glow = 0xFF4838});
        // The bar reaches x = 4.5 and the upright 4.6, so where they cross their outer faces do
        // not share a plane and flicker. Both are centred on y = 10.3.
        box(r, {.x = {x * 3.5f - 1, x * 3.5f + 1},
                .y = {8.2, 12.4},
                .z = {-6.3, 6.3},
                .glow = 0xFF4838});
    }
    box(r, {.x = {-1.2, 1.2}, .y = {19, 24}, .z = {3, 5}, .skin = IRON, .both = true});
    box(r, {.x = {-1.2, 1.2}, .y = {22, 24}, .z = {-5, 5}, .skin = IRON});  // handle
    return r;
}

// A bent chest plate with two straps.
static Rig armor() {
    Rig r{.name = "item_armor", .hull = 0x5C7284, .texture = 64, .rust = 0};
    part(r, "chassis", "-", {0, 0, 0});
    // The outline starts at x = 4.6 and ends at x = 0.6, both on z = 0, so the half and its twin
    // close along the middle. Moving either point off z = 0 opens a slit or makes the halves
    // overlap.
    slab(r, {.plan = {{4.6, 0}, {1.4, 7.6}, {-4.4, 10.2}, {-6, 7.8}, {-1.6, 5.4}, {0.6, 0}},
             .across = {4, 17},
             .skin = HULL,
             .both = true});  // half a shell, and its twin
    // Starting at z = 1 leaves a gap 2 wide between the twins for the neck. The lower edge at 15
    // sits inside the shell, which ends at 17.
    slab(r, {.face = {{1, 15}, {10, 15}, {9.4, 20.6}, {6, 21.6}, {3.6, 18}, {1, 17.4}},
             .across = {-4, 0.6},
             .bevel = 1,
             .both = true});  // shoulders
    slab(r, {.face = {{-5, 4.6}, {5, 4.6}, {3.4, 0.4}, {-3.4, 0.4}},
             .across = {-1, 3.4},
             .bevel = 0.8,
             .skin = TRIM});
    // Each strap is three straight beams that run past one another at the bends: the second ends
    // at y = 12 and the third starts at 13, so the joint shows no gap.
    beam(r, {.from = {-1, 20.6, 5.8},
             .to = {-7, 22.6, 5.8},
             .shape = {{0, 3, 1.4}, {1, 3, 1.4}},
             .skin = RUBBER,
             .both = true});
    beam(r, {.from = {-6.6, 23.2, 5.8},
             .to = {-7.2, 12, 6.2},
             .shape = {{0, 3, 1.4}, {1, 3, 1.4}},
             .skin = RUBBER,
             .both = true});
    beam(r, {.from = {-7.3, 13, 6.2},
             .to = {-6, 6.4, 6.6},
             .shape = {{0, 3, 1.4}, {1, 3, 1.4}},
             .skin = RUBBER,
             .both = true});
    lamp(r, {.at = {4.9, 12, 0}, .wide = 3.4, .high = 3.4, .glow = 0x58A8FF, .frame = 0.6});
    return r;
}

// An open box, six shells above its rim.
static Rig shells() {
    Rig r{.name = "item_shells", .hull = 0x6A5036, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-6.4, 6.4}, .y = {0, 11.6}, .z = {-9, 9}, .bevel = 1});
    for (float x : {-3.f, 3.f})
        for (float z : {-5.7f, 0.f, 5.7f}) {
            // A shape entry is the fraction of the way along, then the radius. The shells start at
            // y = 9, hidden below the rim at 11.6. Height falls with z, so with its cap the row at
            // -5.7 tops out near 24.1 and the row at 5.7 near 20.7.
            drum(r, {.from = {x, 9, z},
                     .to = {x, 21.4f - z * 0.3f, z * 1.05f},
                     .shape = {{0, 2.5}, {1, 2.5}},
                     .sides = 6,
                     .skin = AMBER});
            drum(r, {.from = {x, 19.6f - z * 0.3f, z * 1.05f},
                     .to = {x, 22.4f - z * 0.3f, z * 1.05f},
                     .shape = {{0, 2.8}, {1, 2.4}},
                     .sides = 6,
                     .skin = BRASS});
        }
    lamp(r, {.at = {6.2, 5.6, 0}, .wide = 2, .high = 5, .glow = 0xFFB040, .frame = 0.6});
    return r;
}

// A round drum magazine, a fan of long nails above it.
static Rig nails() {
    Rig r{.name = "item_nails", .hull = 0x58646C, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    // The widest radius equals the height of the axis, 8.4, which brings the rim down to about y =
    // 0.
    drum(r, {.from = {0, 8.4f, -4.6},
             .to = {0, 8.4f, 4.6},
             .shape = {{0, 6.8}, {0.16, 8.4}, {0.84, 8.4}, {1, 6.8}},
             .sides = 10,
             .skin = HULL});
    drum(r, {.from = {0, 8.4f, -5.8},
             .to = {0, 8.4f, 5.8},
             .shape = {{0, 3}, {1, 3}},
             .sides = 6,
             .skin = AMBER});
    box(r, {.x = {-6, 6}, .y = {12, 16.4f}, .z = {-2.8f, 2.8f}, .skin = TRIM});  // feed
    // Roots are spaced 2.2 apart and tips 4.2, which makes the fan; the square term rounds its
    // top. For x = 2 the nail runs from (4.4, 15) to (8.4, 21.2), while the middle one reaches 24.
    // The roots at 15 are buried in the feed, which ends at 16.4.
    for (float x : {-2.f, -1.f, 0.f, 1.f, 2.f})
        drum(r, {.from = {2.2f * x, 15, 0},
                 .to = {4.2f * x, 24 - 0.7f * x * x, 0},
                 .shape = {{0, 1.5f}, {0.6f, 1.5f}, {1, 0.2f}},
                 .sides = 4,
                 .skin = BRASS});
    // The lamps sit on the flat ends, so yaw is 90 or -90 to face along z. At x = -4.6 and 2 wide
    // they clear the hub of radius 3.
    for (float z : {-1.f, 1.f})
        lamp(r, {.at = {-4.6, 8.4f, z * 4.4f},
                 .wide = 2,
                 .high = 4,
                 .glow = 0xFFB040,
                 .yaw = z * 90,
                 .frame = 0.5});
    return r;
}

// Two thick rockets, strapped, noses up.
static Rig rockets() {
    Rig r{.name = "item_rockets", .hull = 0x6C6650, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    for (float z : {-1.f, 1.f}) {
        // One rocket stands 2.6 higher, its nose at 24 against 21.4. The spacing of 4.7 to each
        // side leaves 0.2 between the brass bands, whose radius is 4.6.
        const float up = z > 0 ? 2.6f : 0;
        drum(r, {.from = {0, 0.4f + up, z * 4.7f},
                 .to = {0, 21.4f + up, z * 4.7f},
                 .shape = {{0, 2.6}, {0.08, 4}, {0.72, 4}, {0.9, 2.8}, {1, 1}},
                 .sides = 8,
                 .skin = HULL});
        drum(r, {.from = {0, 12.4f + up, z * 4.7f},
                 .to = {0, 15.6f + up, z * 4.7f},
                 .shape = {{0, 4.6}, {1, 4.6}},
                 .sides = 8,
                 .skin = BRASS});
        // Fin heights leave out the lift, so both sets reach y = 0. Their inner edge at 2 lies
        // within the tail's smallest radius, 2.6, and so stays joined to the body.
        for (float x : {-1.f, 1.f})
            slab(r, {.side = {{x * 2, 9}, {x * 6.6f, 4.6}, {x * 6.6f, 0}, {x * 2, 3}},
                     .across = {z * 4.7f - 0.7f, z * 4.7f + 0.7f},
                     .skin = IRON});
    }
    box(r, {.x = {-4.8, 4.8}, .y = {8, 11.2}, .z = {-9.4, 9.4}, .skin = RUBBER});  // strap
    // Here x is a yaw in degrees, not a position: 0 puts the lamp on the +x side, 180 on the -x
    // side facing back. The cells, slugs and missiles use the same loop.
    for (float x : {0.f, 180.f})
        lamp(r, {.at = {x > 0 ? -4.6f : 4.6f, 9.6, 0},
                 .wide = 3,
                 .high = 1.8,
                 .glow = 0xFFB040,
                 .yaw = x,
                 .frame = 0.5});
    return r;
}

// A square battery with two poles and a lit window.
static Rig cells() {
    Rig r{.name = "item_cells", .hull = 0x4E6470, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-6, 6}, .y = {2, 18}, .z = {-8, 8}, .bevel = 1.2});
    box(r, {.x = {-6.8, 6.8}, .y = {0, 4}, .z = {-8.6, 8.6}, .skin = IRON});
    box(r, {.x = {-6.8, 6.8}, .y = {14.6, 17}, .z = {-8.6, 8.6}, .skin = IRON});
    // The radius drops from 3 to 1.8 between 0.50 and 0.52 of the length, which reads as a square
    // step at about y = 20.5.
    drum(r, {.from = {0, 17, 4.6},
             .to = {0, 24, 4.6},
             .shape = {{0, 3}, {0.5, 3}, {0.52, 1.8}, {1, 1.8}},
             .sides = 6,
             .skin = BRASS,
             .both = true});
    for (float x : {0.f, 180.f})
        lamp(r, {.at = {x > 0 ? -5.9f : 5.9f, 9.4, 0},
                 .wide = 8,
                 .high = 6,
                 .glow = 0x50D8F0,
                 .yaw = x,
                 .frame = 0.8});
    return r;
}

// A thick glass rod between two heavy caps, with a bow to carry it.
static Rig fuse() {
    Rig r{.name = "item_fuse", .hull = 0x70664A, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 6.4, 0},
             .shape = {{0, 5.4}, {0.24, 6.6}, {0.8, 6.6}, {1, 4.8}},
             .sides = 8,
             .skin = HULL});
    drum(r, {.from = {0, 17, 0},
             .to = {0, 24, 0},
             .shape = {{0, 4.8}, {0.2, 6.6}, {0.74, 6.6}, {1, 4.6}},
             .sides = 8,
             .skin = HULL});
    drum(r, {.from = {0, 5, 0},
             .to = {0, 18.4, 0},
             .shape = {{0, 3.8}, {1, 3.8}},
             .sides = 8,
             .skin = GLASS});
    // At its middle the charge is 4.2 in radius against 3.8 for the glass, so it stands out
    // through the rod and can be seen whatever the glass does.
    drum(r, {.from = {0, 8.6, 0},
             .to = {0, 14.8, 0},
             .shape = {{0, 3.4}, {0.2, 4.2}, {0.8, 4.2}, {1, 3.4}},
             .sides = 8,
             .glow = 0xFFE060});  // the charge
    box(r, {.x = {-1.2, 1.2}, .y = {2, 22}, .z = {8, 10.2}, .skin = IRON});
    // The arms begin at z = 5, inside the caps, and end at 9, inside the upright. Their heights
    // fall where both caps have their full radius of 6.6.
    for (float y : {2.f, 19.6f})
        box(r, {.x = {-1.2, 1.2}, .y = {y, y + 2.4f}, .z = {5, 9}, .skin = IRON});
    return r;
}

// Three long bars in a clip, fanned.
static Rig slugs() {
    Rig r{.name = "item_slugs", .hull = 0x56646A, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    for (float z : {-1.f, 0.f, 1.f}) {
        // Roots lie 2.6 apart inside the clip and tips 8.6 apart. The exact test against 0 holds
        // because z comes straight from the list.
        drum(r, {.from = {0, 2, z * 2.6f},
                 .to = {0, z == 0 ? 24 : 21.6f, z * 8.6f},
                 .shape = {{0, 2}, {0.8, 2}, {1, 0.5}},
                 .sides = 6,
                 .skin = STEEL});
    }
    slab(r,
         {.face = {{-5, 0}, {5, 0}, {8.4, 10}, {-8.4, 10}}, .across = {-2.8, 2.8}, .bevel = 0.8});
    for (float x : {0.f, 180.f})
        lamp(r, {.at = {x > 0 ? -2.6f : 2.6f, 5.6, 0},
                 .wide = 7,
                 .high = 2,
                 .glow = 0x60F0B0,
                 .yaw = x,
                 .frame = 0.6});
    return r;
}

// A tilted slate on a small foot.
static Rig map() {
    Rig r{.name = "item_map", .hull = 0x56645A, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 0, 0},
             .to = {0, 3.4, 0},
             .shape = {{0, 6}, {0.5, 6}, {1, 3.4}},
             .sides = 6,
             .skin = IRON});
    beam(r, {.from = {0, 2, 0}, .to = {-1.6, 10, 0}, .shape = {{0, 3}, {1, 2.4}}, .skin = IRON});
    beam(r, {.from = {3.4, 6, 0},
             .to = {-3.4, 23.4, 0},
             .shape = {{0, 18, 2.8}, {0.08, 20, 2.8}, {0.92, 20, 2.8}, {1, 18, 2.8}}});
    lamp(r, {.at = {1.4, 15.3, 0},
             .wide = 14.6,
             .high = 11.6,
             .glow = 0x58E070,
             .nod = 21.3,
             .frame = 0.7});
    // The slate runs by (-6.8, 17.4), which scaled to length 1 is up, and leans 21.3 degrees, the
    // lamp's nod. The point middle lies about 0.3 in front of the lamp. Change the slate's ends
    // and up, nod, middle and the lamp's place must follow.
    const Vec middle{1.7f, 15.4f, 0}, up{-0.364f, 0.931f, 0};  // ways, dark on the light
    struct Way {
        float z, from, to;
    };
    // Distances from and to are measured along the slate from middle. The first entry must name
    // Way, since the list's type is deduced from it and bare braces give none.
    for (Way w : {Way{-3.6f, -4.6f, 2.2f}, {0.4f, -1.4f, 4.8f}, {4.4f, -4.6f, 0.4f}})
        beam(r, {.from = middle + up * w.from + Vec{0, 0, w.z},
                 .to = middle + up * w.to + Vec{0, 0, w.z},
                 .shape = {{0, 1.6, 1}, {1, 1.6, 1}},
                 .skin = IRON});
    // The cross way at -1.2 spans z from -3.6 to 4.4, the outer two ways, and meets the middle one
    // just above its start at -1.4.
    beam(r, {.from = middle + up * -1.2f + Vec{0, 0, -3.6f},
             .to = middle + up * -1.2f + Vec{0, 0, 4.4f},
             .shape = {{0, 1, 1.6}, {1, 1, 1.6}},
             .skin = IRON});
    return r;
}

// Four small missiles in a square frame.
static Rig missiles() {
    Rig r{.name = "item_missiles", .hull = 0x5E665C, .texture = 64};
    part(r, "chassis", "-", {0, 0, 0});
    for (float x : {-1.f, 1.f})
        for (float z : {-1.f, 1.f})
            drum(r, {.from = {x * 3.6f, 1, z * 3.6f},
                     .to = {x * 3.6f, 24, z * 3.6f},
                     .shape = {{0, 2.2}, {0.7, 2.2}, {1, 0.4}},
                     .sides = 6,
                     .skin = STEEL});
    // The noses begin to taper at y = 17.1, so the amber from 16 up takes in a little of the
    // straight body too. The two boxes added next end below 16.
    paint(r, {.skin = AMBER, .y = {16, 25}});
    box(r, {.x = {-7, 7}, .y = {0, 5}, .z = {-7, 7}, .bevel = 1});
    box(r, {.x = {-7, 7}, .y = {11, 14.4}, .z = {-7, 7}, .skin = TRIM});
    for (float x : {0.f, 180.f})
        lamp(r, {.at = {x > 0 ? -6.8f : 6.8f, 12.7, 0},
                 .wide = 4,
                 .high = 1.6,
                 .glow = 0xFFB040,
                 .yaw = x,
                 .frame = 0.4});
    return r;
}

// The names here repeat the ones inside the recipes and are typed separately, so a rename has to
// touch both. A new recipe also needs its line here to reach the Maker.
void make_items(Maker& make) {
    make("item_health", health());
    make("item_armor", armor());
    make("item_shells", shells());
    make("item_nails", nails());
    make("item_rockets", rockets());
    make("item_cells", cells());
    make("item_fuse", fuse());
    make("item_slugs", slugs());
    make("item_map", map());
    make("item_missiles", missiles());
}
