/*
 * Builds the smaller fittings, lamps, wall and ceiling pieces, rails and frames, and hands them to
 * a Maker by name. The rigs have a single part, "chassis", and no clip, so they are still shapes
 * whose solids can be added in any grouping that reads well. Height 0 is the floor for what stands
 * and the ceiling for what hangs, while wall pieces start at x = -1, a little behind the wall's
 * face at 0. The builders are static and reach the outside through make_kits_light().
 */
#include "../kit.h"

// Lamps, panels, cables, frames: what a dead station is hung with. Nothing here glows; a lamp is
// only the shade round its light.

// A flat shade, pale where the light falls, with a slotted back. It hovers.
static Rig lamp_shade() {
    Rig r{.name = "kit_lamp", .hull = 0xB8B4A0, .texture = 64, .rust = 0.3};
    part(r, "chassis", "-", {0, 0, 0});
    // Runs downward, so fraction 1 is the open mouth at height 0. The profile goes down the
    // outside to 10, steps in to 8.6 for the rim, and comes back up the inside to 0.44, a ceiling
    // at about 4.5. Without the returning pairs the shade would be a solid plug.
    drum(r, {.from = {0, 8, 0},
             .to = {0, 0, 0},
             .shape = {{0, 4}, {0.3, 6.4}, {1, 10}, {1, 8.6}, {0.5, 5.6}, {0.44, 2}},
             .sides = 8,
             .skin = HULL});
    drum(r, {.from = {0, 5.6, 0},
             .to = {0, 12, 0},
             .shape = {{0, 6.2}, {0.7, 6.2}, {1, 4}},
             .sides = 8,
             .skin = GRILLE});
    for (float a : {0.f, 90.f, 180.f, 270.f})
        beam(r, {.from = around(5.4f, 11, a),
                 .to = around(8.6f, 2.6f, a),
                 .shape = {{0, 2, 2}, {1, 2, 2}},
                 .skin = IRON});  // clamps
    // Starts at 5, half a unit above the shade's inner ceiling, so the glass is set into it and
    // shows no gap.
    drum(r, {.from = {0, 5, 0},
             .to = {0, 1.6, 0},
             .shape = {{0, 3.4}, {1, 2.6}},
             .sides = 6,
             .skin = GLASS});
    return r;
}

// A deep round hood with cooling fins, open below.
static Rig spot() {
    Rig r{.name = "kit_spot", .hull = 0xACA890, .texture = 64, .rust = 0.3};
    part(r, "chassis", "-", {0, 0, 0});
    // Hollow in the same way as the flat shade: down the outside to the mouth at -2, then back
    // inside to 0.3 of the length, which is height 7.8.
    drum(r,
         {.from = {0, 12, 0},
          .to = {0, -2, 0},
          .shape =
              {{0, 6}, {0.2, 8.6}, {0.8, 9.4}, {1, 12}, {1, 10.4}, {0.8, 8}, {0.34, 6.4}, {0.3, 3}},
          .sides = 8,
          .skin = HULL});
    drum(r, {.from = {0, 4, 0},
             .to = {0, 14, 0},
             .shape = {{0, 9.8}, {0.6, 9.6}, {1, 5}},
             .sides = 8,
             .skin = IRON});
    // Six fins, 60 degrees apart. They lean outward from 8.4 to 10.4 as they go down, following
    // the hood as it widens.
    for (int i = 0; i < 6; ++i)
        beam(r, {.from = around(8.4f, 13, i * 60.f),
                 .to = around(10.4f, 2.4f, i * 60.f),
                 .shape = {{0, 1.6, 1.6}, {1, 2.2, 2.2}},
                 .skin = STEEL});
    // The top at 8 is 0.2 above the hood's inner end at 7.8, which closes the hole of radius 3
    // left there.
    drum(r, {.from = {0, 8, 0},
             .to = {0, 4.6, 0},
             .shape = {{0, 4.6}, {1, 3.4}},
             .sides = 6,
             .skin = GLASS});
    return r;
}

// Three thin bars under a cap; the turning light has free way between them.
static Rig beacon() {
    Rig r{.name = "kit_beacon", .hull = 0x6A7076, .texture = 64, .rust = 0.4};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 3.6, 0},
             .to = {0, 10, 0},
             .shape = {{0, 7.8}, {0.4, 7.8}, {0.66, 5.2}, {1, 5.2}},
             .sides = 6,
             .skin = HULL});
    drum(
        r,
        {.from = {0, 3, 0}, .to = {0, 5, 0}, .shape = {{0, 8}, {1, 8}}, .sides = 6, .skin = AMBER});
    // The bars stand 120 degrees apart and go from 5, inside the cap, down to -7.4, where the ring
    // ties their ends. Thicker or further bars would cut into the light that passes between them.
    for (float a : {60.f, 180.f, 300.f})
        beam(r, {.from = around(7, 5, a),
                 .to = around(7, -7.4f, a),
                 .shape = {{0, 1.5}, {1, 1.5}},
                 .skin = IRON});
    ring(r, {.at = {0, -7.2, 0},
             .axis = {0, 1, 0},
             .radius = 7,
             .wide = 1.5,
             .deep = 1.6,
             .sides = 6,
             .skin = IRON});
    return r;
}

// A tripod with a fire bowl, which holds a beacon just as well.
static Rig stand() {
    Rig r{.name = "kit_stand", .hull = 0x6A7076, .texture = 64, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    drum(r, {.from = {0, 12, 0},
             .to = {0, 40, 0},
             .shape = {{0, 2.4}, {1, 2.4}},
             .sides = 6,
             .skin = STEEL});
    // The legs start near the pole at height 30 and spread to 15 at the floor. They carry the
    // pole, whose own lower end hangs free at 12.
    for (float a : {0.f, 120.f, 240.f})
        beam(r, {.from = around(1.6f, 30, a),
                 .to = around(15, 0.8f, a),
                 .shape = {{0, 2.6}, {1, 2.2}},
                 .skin = IRON});
    // The inside of the bowl comes down to 0.5 of its height, which is 41. The pole ends at 40 and
    // so stays hidden under that floor.
    drum(r, {.from = {0, 36, 0},
             .to = {0, 46, 0},
             .shape = {{0, 3.4}, {0.4, 7}, {1, 9.4}, {1, 8}, {0.6, 5.6}, {0.5, 2}},
             .sides = 8,
             .skin = HULL});
    return r;
}

// A switchboard with a dark display, a lever and a conduit that goes up and down the wall.
static Rig panel() {
    Rig r{.name = "kit_panel", .hull = 0x5A666C, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-1, 6.4}, .y = {-9, 27}, .z = {-23, 13.6}, .bevel = 1.2});
    // `front` gives the size of the face at the far x end, so the frame narrows by 1 on each side
    // toward the room. `top` does the same for the upper end of a box.
    box(r, {.x = {5, 8},
            .y = {9, 24},
            .z = {-20, 4},
            .front = {.y = {10, 23}, .z = {-19, 3}},
            .skin = IRON});
    // Stands 0.5 further out than its frame, which ends at x = 8, so the two faces do not lie in
    // one plane and flicker.
    box(r, {.x = {7, 8.5}, .y = {11, 22}, .z = {-18, 2}, .skin = GLASS});  // display
    // Four breakers at a pitch of 6, each 3.8 wide. Comparing z with -5 is exact here, since z is
    // copied from the list and not computed, and it picks out the third.
    for (float z : {-17.f, -11.f, -5.f, 1.f})
        box(r, {.x = {5, 8},
                .y = {-4, 5},
                .z = {z - 1.9f, z + 1.9f},
                .top = {.x = {5, 7}},
                .skin = z == -5 ? AMBER : TRIM});  // breakers
    box(r, {.x = {5, 7.4}, .y = {-4, 22}, .z = {7, 11}, .skin = SOOT});
    // Rises from 6 to 15 in the middle of the dark slot, which spans z 7 to 11, and leans out from
    // 6.4 to 8.2 so that it clears the slot's face.
    beam(r, {.from = {6.4, 6, 9},
             .to = {8.2, 15, 9},
             .shape = {{0, 2}, {1, 2.8}},
             .skin = AMBER});  // lever
    drum(r, {.from = {3, -13, 19},
             .to = {3, 30, 19},
             .shape = {{0, 3.2}, {1, 3.2}},
             .sides = 6,
             .skin = IRON});
    // Covers both the cabinet's edge at z = 13.6 and the conduit, which spans 15.8 to 22.2, and so
    // joins the two.
    box(r, {.x = {-1, 7}, .y = {2, 16}, .z = {12, 23.4}, .bevel = 1, .skin = TRIM});
    return r;
}

// A junction box torn open; three cables hang out of it.
static Rig cables() {
    Rig r{.name = "kit_cables", .hull = 0x666054, .texture = 64, .rust = 0.7};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-13, 13}, .y = {-13, 0}, .z = {-10, 10}, .bevel = 1.4});
    // A dark plate that comes 1 below the box's underside. It stands for the opening; the box
    // itself is solid.
    box(r, {.x = {-9.6, 9.6}, .y = {-14, -12}, .z = {-7, 7}, .skin = SOOT});
    beam(r, {.from = {11, -13, 0},
             .to = {19, -31, 0},
             .shape = {{0, 19, 1.8}, {1, 19, 1.8}},
             .skin = TRIM});  // its lid, on one hinge
    // A conduit leaves on either side, from z = 9, just inside the box wall at 10, to 38. A strap
    // holds it at 29.
    for (float z : {-1.f, 1.f}) {
        drum(r, {.from = {-4, -5, z * 9},
                 .to = {-4, -5, z * 38},
                 .shape = {{0, 3.4}, {1, 3.4}},
                 .sides = 6,
                 .skin = IRON});
        box(r, {.x = {-9, 1}, .y = {-9.6, 0}, .z = {z * 29 - 2.6f, z * 29 + 2.6f}, .skin = TRIM});
    }
    drum(r, {.from = {-12, -6, 3},
             .to = {-30, -6, 3},
             .shape = {{0, 2.6}, {1, 2.6}},
             .sides = 6,
             .skin = IRON});
    // Begins 2 inside the end of the pipe at x = -30 and tapers to 1.6 at the torn tip.
    beam(r, {.from = {-28, -6, 3},
             .to = {-36, -20, 5},
             .shape = {{0, 3.4}, {0.7, 3.4}, {1, 1.6}},
             .skin = RUBBER});  // torn off
    // The ropes name their part in the call, unlike the solids. This one and the next have one end
    // only and hang straight down from the dark opening.
    rope(r, {.part = "chassis", .at = {-6, -13, -4}, .length = 34, .links = 8, .thick = 1.6});
    rope(r, {.part = "chassis",
             .at = {1, -13, 4},
             .length = 26,
             .links = 8,
             .thick = 1.3,
             .colour = 0x4A2A20});
    // With `to` and `end` the rope is held at both ends. They are about 27.9 apart and the rope is
    // 30 long, so it sags a little; a length below that distance could not reach. The designators
    // must keep the order in which the fields are declared, as C++ demands.
    rope(r, {.part = "chassis",
             .at = {6, -13, -2},
             .length = 30,
             .links = 8,
             .thick = 1.3,
             .to = "chassis",
             .end = {-4, -12, 24}});
    return r;
}

// Three pipes out of a manifold, bending back into the wall at their own heights; the middle one
// leaks at its joint.
static Rig pipes() {
    Rig r{.name = "kit_pipes", .hull = 0x626C6E, .texture = 128, .rust = 0.7};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-1, 19.8},
            .y = {0, 22},
            .z = {-26, 26},
            .top = {.x = {-1, 17}},
            .bevel = 2.4,
            .skin = TRIM});
    // One row of the table below: place along the wall, distance from it, radius, height of the
    // straight run, skin. The order counts, because the rows are filled in by position.
    struct Pipe {
        float z, x, radius, top;
        Skin skin;
    };
    // The first row spells out Pipe because the type of the list is deduced from it; bare braces
    // have no type of their own.
    for (Pipe p : {Pipe{-16, 9.4f, 6.8f, 114, TRIM},
                   {2, 9.8f, 7.8f, 132, RUST},
                   {18.4f, 8, 5.8f, 92, TRIM}}) {
        drum(r, {.from = {p.x, 18, p.z},
                 .to = {p.x, p.top, p.z},
                 .shape = {{0, p.radius}, {1, p.radius}},
                 .sides = 8,
                 .skin = p.skin});
        // The corners of the bend back into the wall. For the first pipe they are (9.4, 112),
        // (6.2, 123) and (-3, 127): it begins 2 below the end of the straight run and finishes
        // behind the wall's face, so no open end shows.
        const Vec bend[3] = {
            {p.x, p.top - 2, p.z}, {p.x * 0.66f, p.top + 9, p.z}, {-3, p.top + 13, p.z}};
        // Two pieces from three corners, so i + 1 stays within the array. The factor 1.1 carries a
        // piece a tenth past its corner, which fills the wedge where two straight drums meet at an
        // angle.
        for (int i = 0; i < 2; ++i)
            drum(r, {.from = bend[i],
                     .to = mix(bend[i], bend[i + 1], 1.1f),
                     .shape = {{0, p.radius * 0.96f}, {1, p.radius * 0.96f}},
                     .sides = 8,
                     .skin = p.skin});
        // Collars 6 high, one where the pipe leaves the manifold, whose top is at 22, and one over
        // the start of the bend. Both values must be floats, or the list's type cannot be deduced.
        for (float y : {20.f, p.top - 5})
            drum(r, {.from = {p.x, y, p.z},
                     .to = {p.x, y + 6, p.z},
                     .shape = {{0, p.radius + 2}, {1, p.radius + 2}},
                     .sides = 6,
                     .skin = IRON});
    }
    // The lower flange of the middle pipe is set askew: its axis drifts by 0.4 in x and 0.8 in z.
    // It ends at 73 and the upper one begins at 75.4, and the gap between them is the leak.
    drum(r, {.from = {9.8f, 68, 2},
             .to = {10.2f, 73, 2.8f},
             .shape = {{0, 10.6}, {1, 10.6}},
             .sides = 8,
             .skin = IRON});  // the joint that leaks
    drum(r, {.from = {10.2f, 75.4f, 2},
             .to = {9.8f, 80, 2},
             .shape = {{0, 10.6}, {1, 10.6}},
             .sides = 8,
             .skin = IRON});
    // Reaches from 64 to 84 and so grips both flanges, which span 68 to 80. Their outer edge is at
    // about x = 20.4, inside the clamp's 17 to 23.
    box(r,
        {.x = {17, 23}, .y = {64, 84}, .z = {-0.6, 4.6}, .skin = AMBER});  // a clamp put on later
    return r;
}

// An upright tank: sight glass in front, ladder at its side.
static Rig tank() {
    Rig r{.name = "kit_tank", .hull = 0x6C7268, .texture = 128, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    // The pairs at 0.06 and 0.065 make a sharp step: a foot ring 5.3 high, then the wall at 13.4.
    // Above 70.4 the shoulder draws in to the neck.
    drum(r,
         {.from = {0, 0, 0},
          .to = {0, 88, 0},
          .shape =
              {{0, 15.6}, {0.06, 15.6}, {0.065, 13.4}, {0.8, 13.4}, {0.93, 9.4}, {0.94, 5}, {1, 5}},
          .sides = 10,
          .skin = HULL});
    for (float y : {22.f, 58.f})
        drum(r, {.from = {0, y, 0},
                 .to = {0, y + 4, 0},
                 .shape = {{0, 14.8}, {1, 14.8}},
                 .sides = 10,
                 .skin = TRIM});
    box(r, {.x = {12, 16}, .y = {28, 56}, .z = {-3.4, 3.4}, .skin = IRON});
    box(r, {.x = {15, 16.6}, .y = {31, 53}, .z = {-1.7, 1.7}, .skin = GLASS});
    // The rungs are not modelled one by one. A single plate with the GRILLE skin stands for them,
    // and the two rails at its sides come 0.8 further out.
    box(r, {.x = {-4, 4}, .y = {2, 78}, .z = {12, 14.6}, .skin = GRILLE});  // rungs
    for (float x : {-4.4f, 4.4f})
        box(r, {.x = {x - 0.8f, x + 0.8f}, .y = {0, 82}, .z = {12, 15.4}, .skin = STEEL});
    beam(r, {.from = {0, 85, 0},
             .to = {-12.4, 80, -5},
             .shape = {{0, 3.6}, {1, 3.6}},
             .skin = IRON});  // a pipe down its back
    // Starts at 81.6, above the 80 where the pipe from the neck ends, so the two beams overlap at
    // the elbow. At (-12.4, -5) its axis is about 13.4 from the middle, the tank's own radius, so
    // it lies half in the wall.
    beam(r, {.from = {-12.4, 81.6, -5},
             .to = {-12.8, 20, -5},
             .shape = {{0, 3.6}, {1, 3.6}},
             .skin = IRON});
    return r;
}

// A guard rail with a closed foot plate.
static Rig rail() {
    Rig r{.name = "kit_rail", .hull = 0x646A6A, .texture = 64, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    for (float x : {-29.f, 0.f, 29.f})
        beam(r, {.from = {x, 0, 0},
                 .to = {x, 34, 0},
                 .shape = {{0, 6, 5}, {0.3, 4.4, 4}, {1, 3.4, 3.4}},
                 .skin = IRON});
    // The bar's axis is level with the tops of the posts, at 34, so they end inside it. It runs 3
    // past the outer posts at either end.
    beam(r, {.from = {-32, 34, 0},
             .to = {32, 34, 0},
             .shape = {{0, 4.4, 4}, {1, 4.4, 4}},
             .cut = 0.4,
             .skin = AMBER});
    beam(r, {.from = {-32, 22, 0},
             .to = {32, 22, 0},
             .shape = {{0, 2.4, 2.6}, {1, 2.4, 2.6}},
             .skin = STEEL});
    box(r, {.x = {-32, 32}, .y = {1, 11}, .z = {-1.4, 1.4}, .skin = HULL});
    return r;
}

// A cage for gas bottles on the wheels of a mine cart: sheet metal to the chest, bars above.
static Rig cage() {
    Rig r{.name = "kit_cage", .hull = 0x3E7286, .texture = 128, .rust = 0.6};
    part(r, "chassis", "-", {0, 0, 0});
    // `top` is wider than the base here, 27.6 against 23 and 22, so the sheet flares upward and
    // meets the corner posts at 27.4.
    box(r, {.x = {-23, 23},
            .y = {15, 60},
            .z = {-22, 22},
            .top = {.x = {-27.6f, 27.6f}, .z = {-27.6f, 27.6f}}});
    box(r, {.x = {-29, 29}, .y = {9, 16}, .z = {-15, 15}, .skin = IRON});
    for (float x : {-1.f, 1.f}) {
        // `both` supplies the wheel at -z, which is why this stands outside the loop over z;
        // inside it the wheels would be doubled. Radius 9 at height 9 sets them on the floor.
        drum(r, {.from = {x * 15, 9, 15},
                 .to = {x * 15, 9, 22},
                 .shape = {{0, 9}, {1, 7.4f}},
                 .sides = 6,
                 .skin = STEEL,
                 .both = true});
        for (float z : {-1.f, 1.f}) {
            box(r, {.x = {x * 27.4f - 2.5f, x * 27.4f + 2.5f},
                    .y = {52, 88},
                    .z = {z * 27.4f - 2.5f, z * 27.4f + 2.5f},
                    .skin = IRON});
            // The bottles begin at 58, 2 below the sheet's upper edge, so their feet are hidden.
            // The sign of x * z is the same for corners that lie diagonally, and that gives two
            // RUST and two BRASS ones, crosswise.
            drum(r, {.from = {x * 12, 58, z * 12},
                     .to = {x * 12, 84, z * 12},
                     .shape = {{0, 7.4}, {0.6, 7.4}, {0.78, 3}, {0.8, 4.6}, {1, 4.6}},
                     .sides = 6,
                     .skin = x * z > 0 ? RUST : BRASS});  // bottles
        }
        // a shifts a bar along a side and x picks the side. The second box swaps the axes and uses
        // x as a sign for z, so the four passes put two bars on each of the four sides. The bands
        // below take turns in the same way.
        for (float a : {-10.f, 10.f}) {
            box(r,
                {.x = {x * 28 - 1, x * 28 + 1}, .y = {58, 87}, .z = {a - 1, a + 1}, .skin = STEEL});
            box(r,
                {.x = {a - 1, a + 1}, .y = {58, 87}, .z = {x * 28 - 1, x * 28 + 1}, .skin = STEEL});
        }
        box(r, {.x = {-27, 27},
                .y = {56, 62},
                .z = {x * 28.4f - 1.4f, x * 28.4f + 1.4f},
                .skin = HAZARD});
        box(r, {.x = {x * 28.4f - 1.4f, x * 28.4f + 1.4f},
                .y = {56, 62},
                .z = {-27, 27},
                .skin = HAZARD});
    }
    // The lid spans 85 to 90, so the bars at 87 and the posts at 88 end within it.
    box(r, {.x = {-29.9, 29.9}, .y = {85, 90}, .z = {-29.9, 29.9}, .bevel = 1.6, .skin = TRIM});
    return r;
}

// A riveted pilaster: plinth, two flanges round a dark web, and a head that can end in the open.
static Rig column() {
    Rig r{.name = "kit_column", .hull = 0x666A68, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-1, 19.8},
            .y = {0, 20},
            .z = {-34, 34},
            .top = {.x = {-1, 16}, .z = {-29, 29}},
            .bevel = 1.6,
            .skin = TRIM});
    box(r, {.x = {-1, 6}, .y = {18, 142}, .z = {-17, 17}, .skin = IRON});  // web
    // One flange, mirrored by `both`. It starts at z = 13 while the web goes to 17, so they
    // overlap by 4.
    box(r, {.x = {-1, 13}, .y = {18, 144}, .z = {13, 25}, .bevel = 1.5, .both = true});
    // Set in the groove between the flanges: it spans x 3 to 11, with its back sunk in the web at
    // 6 and its front behind the flanges at 13.
    drum(r, {.from = {7, 18, 0},
             .to = {7, 142, 0},
             .shape = {{0, 4}, {1, 4}},
             .sides = 6,
             .skin = STEEL});  // a line up into the dark
    // Ties at an even pitch of 36. They reach x = 12, just over the line at 11, and 1 into the
    // flange on either side, so they seem to hold the line in place.
    for (float y : {46.f, 82.f, 118.f})
        box(r, {.x = {-1, 12},
                .y = {y - 4, y + 4},
                .z = {-14, 14},
                .front = {.y = {y - 2, y + 2}},
                .skin = TRIM});  // ties
    // The head begins at 138, below the ends of the web at 142 and the flanges at 144, and so
    // covers them. Its depth of 19.8 matches the plinth.
    slab(r, {.face = {{-26, 138}, {26, 138}, {34, 150}, {34, 160}, {-34, 160}, {-34, 150}},
             .across = {-1, 19.8},
             .bevel = 1.8});
    box(r, {.x = {-1, 15},
            .y = {158, 170},
            .z = {-26, 26},
            .top = {.x = {-1, 10}, .z = {-19, 19}},
            .skin = TRIM});
    return r;
}

// A gate of box girders, its inner edges striped.
static Rig frame() {
    Rig r{.name = "kit_frame", .hull = 0x5E6466, .texture = 128, .rust = 0.5};
    part(r, "chassis", "-", {0, 0, 0});
    // The same outline serves both posts, mirrored by x, which also reverses the order of its
    // corners. The inner edge stands at 51.6 up to 92, then slopes in to 40 at 113 as a bracket
    // under the beam.
    for (float x : {-1.f, 1.f}) {
        slab(r, {.side = {{x * 51.6f, 0},
                          {x * 61, 0},
                          {x * 61, 126},
                          {x * 40, 126},
                          {x * 40, 113},
                          {x * 51.6f, 92}},
                 .across = {-4.4, 4.4},
                 .bevel = 0.9});
        // The feet make the narrowest place on the ground: their inner edge is 49.6 from the
        // middle, so 99.2 is left to pass through.
        box(r, {.x = {x * 56 - 6.4f, x * 56 + 6.4f},
                .y = {0, 12},
                .z = {-6.4, 6.4},
                .top = {.x = {x * 56 - 5.4f, x * 56 + 5.4f}, .z = {-5, 5}},
                .skin = IRON});
        // A thin striped plate that stands 1.1 proud of the post's inner edge. It stops at 76,
        // below the 92 where that edge begins to slope.
        box(r, {.x = {x * 51.4f - 0.9f, x * 51.4f + 0.9f},
                .y = {12, 76},
                .z = {-5, 5},
                .skin = HAZARD});
        beam(r, {.from = {x * 34, 120, 0},
                 .to = {x * 6, 112.6f, 0},
                 .shape = {{0, 5, 3}, {1, 5, 3}},
                 .skin = IRON});
    }
    box(r, {.x = {-61, 61}, .y = {124, 132}, .z = {-6, 6}, .bevel = 1.2});
    box(r, {.x = {-48, 48}, .y = {112, 115.6}, .z = {-4.6, 4.6}, .skin = TRIM});
    // Short struts between the two beams. They start at 114, inside the lower one, and end at 126,
    // inside the upper one.
    for (float x : {-30.f, 0.f, 30.f})
        box(r, {.x = {x - 2, x + 2}, .y = {114, 126}, .z = {-3.4, 3.4}, .skin = IRON});
    return r;
}

// A lattice girder, seen from below.
static Rig truss() {
    Rig r{.name = "kit_truss", .hull = 0x5C6062, .texture = 128, .rust = 0.7};
    part(r, "chassis", "-", {0, 0, 0});
    box(r, {.x = {-60, 60}, .y = {-5, 0}, .z = {3.6, 8}, .both = true});
    box(r, {.x = {-60, 60}, .y = {-40, -34}, .z = {-4, 4}});
    for (int i = 0; i < 6; ++i) {
        // Even diagonals fall toward +x and odd ones toward -x, and neighbours share an end. i = 0
        // goes from -57 to -38, i = 1 from -19 to -38, i = 2 from -19 to 0: a zigzag with its low
        // points at -38, 0 and 38. The step of 19 and the offset of 9.5 belong together.
        const float x = -47.5f + i * 19, to = i % 2 ? x - 9.5f : x + 9.5f,
                    from = i % 2 ? x + 9.5f : x - 9.5f;
        // Leans inward from z = 6 at the upper chord to 2.4 at the lower. The mirrored copy does
        // the same, so the girder is a V in section.
        beam(r, {.from = {from, -3, 6},
                 .to = {to, -37, 2.4},
                 .shape = {{0, 2.6, 3}, {1, 2.6, 3}},
                 .skin = TRIM,
                 .both = true});
    }
    for (float x : {-57.f, -20.f, 20.f, 57.f})
        box(r, {.x = {x - 2, x + 2}, .y = {-4, -1}, .z = {-5, 5}, .skin = IRON});
    // The end plates widen from 4.6 at the bottom to 8 at the top, to cover the single lower chord
    // and the two outer ones above.
    for (float x : {-58.f, 58.f})
        box(r, {.x = {x - 2, x + 2},
                .y = {-39, -1},
                .z = {-4.6, 4.6},
                .top = {.z = {-8, 8}},
                .skin = TRIM});
    return r;
}

// Builds and passes on the rigs in turn. The string is the rig's own name and not the function's,
// which can differ, as with lamp_shade() and "kit_lamp".
void make_kits_light(Maker& make) {
    make("kit_lamp", lamp_shade());
    make("kit_spot", spot());
    make("kit_beacon", beacon());
    make("kit_stand", stand());
    make("kit_panel", panel());
    make("kit_cables", cables());
    make("kit_pipes", pipes());
    make("kit_tank", tank());
    make("kit_rail", rail());
    make("kit_cage", cage());
    make("kit_column", column());
    make("kit_frame", frame());
    make("kit_truss", truss());
}
