/*
 * Builds six weapon vaults, each a rig with the same parts and the same four clips. A table gives
 * name, glow and weapon outlines; vault turns these into solids and clips adds the motion, finding
 * parts by the names vault gave them, so the two must change together. One set of outline points
 * serves twice, large for the weapon in the drum and small for the picture on the panel. The clips
 * join end to end: open finishes in the pose that opened holds and taken starts from, and taken
 * finishes at rest.
 */
#include "../kit.h"

// The vaults: a drum with eight sides under four leaves that turn up and sink down its wall. Inside
// stands the weapon, on its front lies its picture.
static const std::vector<Spot> STOCK = {{-6, 0}, {-6, 2.4},   {5, 3.6},
                                        {5, -1}, {0.2, -6.4}, {-3.4, -6}};
struct Shape {
    std::vector<Spot> side;
    float wide;
};  // what of a weapon lies ahead of its stock

static void gun(Rig& r, const std::vector<Shape>& shapes) {
    part(r, "gun", "chassis", {0, 36, 0});
    auto add = [&](const Shape& s) {
        std::vector<Spot> big, small;
        // Outline point (10, 1) lands at x 0, y 35, on the axis of the drum. The furthest point in
        // the table, x 28, comes to 18 * 0.92 = 16.56, which stays within the wall's inner radius
        // of 17.8.
        for (Spot p : s.side) big.push_back({(p.x - 10) * 0.92f, 35 + (p.y - 1) * 0.92f});
        slab(r, {.side = big, .across = {-s.wide, s.wide}, .skin = STEEL});
    };
    add({STOCK, 2});
    for (const Shape& s : shapes) add(s);
}

static Rig vault(const std::string& name, uint32_t glow, const std::vector<Shape>& shapes) {
    Rig r{.name = name, .hull = 0x5A646A, .texture = 128, .finest = 1.3, .rust = 0.25};
    auto corners = [](float radius) {
        std::vector<Spot> o;
        for (int i = 0; i < 8; ++i)
            o.push_back(
                {radius * cosine(float(i) * 0.78539816f), radius * sine(float(i) * 0.78539816f)});
        return o;
    };
    part(r, "chassis", "-", {0, 0, 0});
    slab(r, {.plan = corners(20.6), .across = {0, 6}, .skin = IRON});  // foot
    drum(r, {.from = {0, 5, 0},
             .to = {0, 43.5, 0},
             .shape = {{0, 19.6}, {1, 19.6}, {1, 17.8}, {0, 17.8}},
             .skin = HULL,
             .open = true});  // wall, up outside and down inside
    box(r, {.x = {15, 20.8}, .y = {28, 40}, .z = {-7.4, 7.4}, .skin = TRIM});  // panel
    auto picture = [&](const std::vector<Spot>& side) {
        std::vector<Spot> o;
        // Shrinks about the same outline point as gun does. The extremes x 28 and x -6 become 7.2
        // and -6.4, so they stay on a panel that reaches 7.4 to either side; a longer weapon needs
        // a smaller factor.
        for (Spot p : side) o.push_back({(p.x - 10) * 0.4f, 33.8f + (p.y - 1) * 0.4f});
        // Starts 0.2 behind the panel's front at 20.8, so the picture is rooted in it and stands
        // out by half a unit.
        slab(r, {.face = o, .across = {20.6, 21.3}, .skin = AMBER});
    };
    picture(STOCK);
    for (const Shape& s : shapes) picture(s.side);
    paint(r, {.skin = IRON, .x = {-3, 3}, .y = {6, 42}});  // rails of the leaves
    paint(r, {.skin = IRON, .y = {6, 42}, .z = {-3, 3}});
    part(r, "latch", "chassis", {0, 42, 0});
    for (float a : {22.5f, 112.5f, 202.5f, 292.5f}) {
        const float c = cosine(a * 0.0174533f), s = sine(a * 0.0174533f);
        // Each bar is 8 long and square to the radius, its middle 18 from the axis. At 22.5
        // degrees it lies halfway between the middle of a leaf and the seam at 45.
        drum(r, {.from = {18 * c - 4 * s, 41.6, 18 * s + 4 * c},
                 .to = {18 * c + 4 * s, 41.6, 18 * s - 4 * c},
                 .shape = {{0, 2.6}, {1, 2.6}},
                 .sides = 3,
                 .skin = AMBER});
    }
    part(r, "cradle", "chassis", {0, 22, 0});
    drum(r, {.from = {0, 20, 0},
             .to = {0, 24, 0},
             .shape = {{0, 17}, {1, 12}},
             .open = true,
             .glow = glow});

    for (int i = 0; i < 4; ++i) {  // leaves: ahead, right, behind, left
        const float a = float(i) * 1.5707963f, c = cosine(a), s = sine(a);
        auto at = [&](float x, float z) { return Spot{x * c - z * s, x * s + z * c}; };
        part(r, "leaf" + std::to_string(i), "chassis", {19.6f * c, 44, 19.6f * s});
        // The inner tip stops 0.3 short of the axis and the side corners just short of 45 degrees.
        // Leaf 0 has a corner at (14, 13.7) and leaf 1 one at (13.7, 14), which leaves a thin seam
        // between them.
        slab(r, {.plan = {at(0.3, 0), at(14, -13.7), at(19.8, 0), at(14, 13.7)},
                 .across = {44, 55},
                 .bevel = 4.6,
                 .slope = 5.5});
    }
    gun(r, shapes);
    return r;
}

static void clips(Rig& r) {
    // Each leaf moves 2.6 outwards along its own side as it turns up, then sinks. Its pivot goes
    // from y 44 to 7, just above the foot's top at 6. The leading semicolon lets these be appended
    // to a pose.
    const std::string up[4] = {"; leaf0 nod-90 x2.6", "; leaf1 roll90 z2.6", "; leaf2 nod90 x-2.6",
                               "; leaf3 roll-90 z-2.6"},
                      down[4] = {"; leaf0 y-37", "; leaf1 y-37", "; leaf2 y-37", "; leaf3 y-37"};
    const float at[4] = {0.95, 1.6, 2.25, 2.85};
    std::string open = "latch yaw22.5";
    std::vector<Row> rows = {{0, ""}, {0.2, "latch yaw25", STRIKE}, {0.3, open}};
    for (int i = 0; i < 4; ++i) {
        // Repeats the pose reached so far, so that a leaf waits for its own time instead of
        // drifting there from the row before. The string then grows by up and down, which keeps
        // earlier leaves open: leaf 0 waits until 0.95, is up at 1.15 and down at 1.3.
        rows.push_back({at[i], open});
        open += up[i], rows.push_back({at[i] + 0.2f, open, BRAKE});
        open += down[i], rows.push_back({at[i] + 0.35f, open, STRIKE});
    }
    const std::string all = open + "; cradle y14; gun y24";
    rows.push_back({3.4, open + "; gun y8"});
    rows.push_back({4, all, SETTLE});
    clip(r, {.name = "closed",
             .seconds = 2,
             .loop = true,
             .keys = 12,
             .waves = {{"latch yaw1"}},
             .floor = FREE});
    clip(r, {.name = "open", .seconds = 4, .keys = 32, .rows = rows, .floor = FREE});
    clip(r, {.name = "opened",
             .seconds = 2,
             .loop = true,
             .rows = {{0, all}},
             .waves = {{"gun y2"}},
             .floor = FREE});
    // Built from the up steps alone, so that in taken all four leaves rise together and then shut,
    // without the one by one order of open.
    const std::string lifted = "latch yaw22.5" + up[0] + up[1] + up[2] + up[3];
    clip(r, {.name = "taken",
             .seconds = 1.5,
             .keys = 20,
             .rows = {{0, all},
                      {0.28, open + "; cradle y4", STRIKE},
                      {0.8, open},
                      {1.05, lifted, BRAKE},
                      {1.3, "latch yaw22.5", STRIKE},
                      {1.5, "", SETTLE}},
             .floor = FREE});
}

void make_vaults(Maker& make) {
    struct {
        const char* name;
        uint32_t glow;
        std::vector<Shape> shapes;
    } list[] = {
        {"vault_nailgun",
         0x1E4A20,
         {{{{3, 0.4}, {3, 7.4}, {22, 7.4}, {22, 0.4}}, 3.4},
          {{{-1, -4}, {-1, 1}, {4, 1}, {4, -4}}, 4}}},
        {"vault_rocket",
         0x5A3014,
         {{{{3, 3.2}, {3, 8}, {19, 8}, {24, 9.4}, {24, 1.8}, {19, 3.2}}, 2.8}}},
        {"vault_lightning",
         0x1C4A5C,
         {{{{3, 3}, {10, 9}, {23, 5.4}, {10, 7}, {10, 1}, {23, 2.6}, {10, -1}}, 2.4}}},
        {"vault_railgun",
         0x2C6450,
         {{{{3, 1}, {3, 8.4}, {28, 7}, {28, 6}, {9, 5}, {28, 4}, {28, 3}}, 2}}},
        {"vault_swarm", 0x5C3018, {{{{7, 1.8}, {7, 9}, {19, 9}, {19, 1.8}}, 3.6}}},
        {"vault_imploder",
         0x5C1C40,
         {{{{4, 0}, {4, 2}, {14, 2}, {14, 0}}, 2},
          {{{13.6, 5}, {17.5, 9.8}, {21.4, 5}, {17.5, 0.2}}, 4}}},
    };
    for (auto& v : list) {
        Rig r = vault(v.name, v.glow, v.shapes);
        clips(r);
        make(v.name, r);
    }
}
