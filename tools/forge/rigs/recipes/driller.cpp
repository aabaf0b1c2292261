/*
 * Builds one machine in three ranks as a tree of named parts with simple solids hung on them.
 * driller() lays down the frame first, since plates, crest and clips refer to its parts by name,
 * then adds what the rank calls for. Parts hang from one another, chassis to body to head to
 * petals, so turning the body carries everything above it. Renaming a part means changing each
 * pose and row that moves it.
 */
#include "../kit.h"
// DRILLER, a nail out of the floor: a screw shaft in broken plates, a drum of spikes, a bit of
// three petals over one eye. One petal of the bit, with two barbs. They stand a third of a step
// higher from petal to petal: together a thread.
static void petal(Rig& r, const std::string& name, Vec pivot, Vec foot, Vec tip, Spot wide,
                  float barb) {
    part(r, name, "head", pivot);
    // Widths shrink from foot to tip by 1 - t^1.5. The added 1 keeps the tip from closing to
    // nothing: at t = 1 both sides are 1, whatever k is.
    auto at = [&](float t, float k) {
        float w = k * (1 - t * std::sqrt(t));
        return Station{t, 1 + wide.x * w, 1 + wide.y * w};
    };
    // A barb is two stations 0.01 apart with k jumping up: with wide.x 19 and barb 0.22 the width
    // goes from 14.6 to 17.9. The second jump comes 0.33 later, so barb must stay above 0 and
    // below 0.66 for t to keep rising.
    beam(r, {.from = foot,
             .to = tip,
             .shape = {at(0, 0.94f), at(barb, 0.8f), at(barb + 0.01f, 1), at(barb + 0.33f, 0.78f),
                       at(barb + 0.34f, 1.04f), at(1, 0)},
             .cut = 0.5,
             .skin = STEEL});
    paint(r, {.skin = HULL, .y = {40, 45.4f}});
}

static void driller_frame(Rig& r) {
    part(r, "chassis", "-", {0, 3, 0});
    drum(r, {.from = {0, 0.1, 0},
             .to = {0, 5, 0},
             .shape = {{0, 14.6}, {1, 11}},
             .sides = 6,
             .skin = SOOT});  // the hole
    const float lift[7] = {8.6f, 5, 10.4f, 6, 8, 5.4f, 11};
    for (int i = 0; i < 7; ++i) {  // floor plates, thrown up
        float c = cosine(i * 0.8976f + 0.45f), s = sine(i * 0.8976f + 0.45f);
        // The inner end sits at its own lift, the outer at 3.2. The smallest lift is 5, so every
        // plate slopes down and outwards.
        beam(r, {.from = {10 * c, lift[i], 10 * s},
                 .to = {20 * c, 3.2f, 20 * s},
                 .shape = {{0, 7, 2.6}, {0.6, 12, 2.8}, {1, 9, 2}},
                 .skin = TRIM});
    }

    part(r, "body", "chassis", {0, 10, 0});
    drum(r, {.from = {0, 2, 0},
             .to = {0, 46, 0},
             .shape = {{0, 5.6}, {1, 6.6}},
             .sides = 6,
             .skin = IRON});  // shaft
    std::vector<Vec> thread;
    // Eight steps of a sixth of a turn: one and a third turns while the line climbs from 4 to 20.
    for (int i = 0; i <= 8; ++i)
        thread.push_back({8.2f * cosine(i * 1.0472f), 4 + i * 2.f, 8.2f * sine(i * 1.0472f)});
    hose(r, {.along = thread, .radius = 2.8, .sides = 4, .skin = STEEL});

    // A part of its own, so it can spin while body and head hold still. Nine sides and nine spikes
    // look the same after every 40 degrees; clips that stop it at 160 or 240 can be followed by
    // one that starts at 0.
    part(r, "drum", "body", {0, 28, 0});
    drum(r, {.from = {0, 20.4, 0},
             .to = {0, 36, 0},
             .shape = {{0, 10}, {0.26, 13.4}, {0.74, 13.4}, {1, 10}},
             .sides = 9,
             .skin = HULL});
    for (int i = 0; i < 9; ++i) {  // spikes in their tubes
        float c = cosine(i * 0.69813f), s = sine(i * 0.69813f);
        beam(r, {.from = {11 * c, 28.2f, 11 * s},
                 .to = {18.4f * c, 28.2f, 18.4f * s},
                 .shape = {{0, 5, 5}, {1, 0.6, 0.6}},
                 .skin = STEEL});
    }
    // No solid, just a point near the spike tips. It hangs on the body so that the drum's spin
    // doesn't carry it round.
    part(r, "muzzle", "body", {18, 28, 0});

    part(r, "head", "body", {0, 44, 0});
    drum(r, {.from = {0, 37, 0},
             .to = {0, 46, 0},
             .shape = {{0, 7}, {0.5, 11}, {1, 10.4}},
             .sides = 6,
             .skin = IRON});  // socket
    part(r, "weak", "head", {0, 44, 0});
    drum(r, {.from = {0.4, 50, 0},
             .to = {9, 50, 0},
             .shape = {{0, 5}, {0.4, 7}, {0.86, 6.8}, {1, 5}},
             .sides = 8,
             .skin = BRASS});
    drum(r, {.from = {7.6, 50, 0},
             .to = {9.6, 50, 0},
             .shape = {{0, 5.6}, {0.5, 5.6}, {1, 3.6}},
             .sides = 8,
             .glow = 0xFF6A28});

    // Barbs start at 0.22, 0.33 and 0.44. One more step of 0.11 gives 0.55, where the second barb
    // of bit_1 sits, so the thread runs on round the bit.
    petal(r, "bit_1", {10, 45, 0}, {11.4f, 42.6f, 0}, {0.9f, 71, 0}, {19, 7}, 0.22f);
    petal(r, "bit_2", {-5, 45, 8}, {-2, 42.6f, 6}, {-0.6f, 70.6f, 0.7f}, {12, 21}, 0.33f);
    petal(r, "bit_3", {-5, 45, -8}, {-2, 42.6f, -6}, {-0.6f, 70.6f, -0.7f}, {12, 21}, 0.44f);
}

// Armoured: a slab on each petal, two round the shaft.
static void driller_plates(Rig& r) {
    r.hull = 0x463C36;
    part(r, "plate0", "bit_1", {12, 50, 0});
    beam(r, {.from = {16.6, 42, 0},
             .to = {7.4, 63, 0},
             .shape = {{0, 19, 4}, {0.5, 20, 4.4}, {1, 9, 3}}});
    for (float side : {1.f, -1.f}) {
        // Hung on the petals to open with them; side picks the petal standing on the same side of
        // z.
        part(r, side > 0 ? "plate1" : "plate2", side > 0 ? "bit_2" : "bit_3", {-5, 50, 9 * side});
        beam(r, {.from = {-5, 42, 13.4f * side},
                 .to = {-3, 62.6f, 7.4f * side},
                 .shape = {{0, 4, 19}, {0.5, 4.4, 20}, {1, 3, 10}}});
    }
    part(r, "plate3", "body", {6, 14, 0});
    slab(r, {.face = {{-10, 7}, {-12, 12}, {-10.6, 19.6}, {10.6, 19.6}, {12, 12}, {10, 7}},
             .across = {8.4, 13},
             .bevel = 1.5});
    paint(r, {.skin = HAZARD, .y = {15.6, 20}});
    part(r, "plate4", "body", {-6, 14, 0});
    slab(r, {.face = {{-10, 7}, {-12, 12}, {-10.6, 19.6}, {10.6, 19.6}, {12, 12}, {10, 7}},
             .across = {-13, -8.4},
             .bevel = 1.5});
}

// Champion: a second ring of short petals, teeth on the drum, a glowing ring in the hole.
static void driller_crest(Rig& r) {
    r.hull = 0x38302A;
    r.rust = 0.1;
    on(r, "head");
    for (int i = 0; i < 6; ++i) {
        // Turned by half a step: the first stands at 30 degrees, leaving bit_1 and the eye in a
        // gap.
        float c = cosine(i * 1.0472f + 0.5236f), s = sine(i * 1.0472f + 0.5236f);
        beam(r, {.from = {8.6f * c, 39, 8.6f * s},
                 .to = {21.4f * c, 57, 21.4f * s},
                 .shape = {{0, 9, 4}, {1, 1, 1}},
                 .skin = TRIM});
    }
    paint(r, {.skin = AMBER, .y = {52, 58}});
    on(r, "chassis");
    ring(r, {.at = {0, 6.4, 0},
             .axis = {0, 1, 0},
             .radius = 10.6,
             .wide = 1.6,
             .deep = 2.4,
             .sides = 6,
             .glow = 0xFFB040});
}

// A part that a row doesn't mention is back at rest there, so a pose to be held, like bare, is
// repeated row after row.
static void driller_clips(Rig& r) {
    pose(r, "bare",
         "bit_1 x2 y-5 nod-134; bit_2 roll62 nod28; bit_3 roll-62 nod28; body nod5; head y1 nod1");
    pose(r, "gape", "bit_1 nod-14; bit_2 roll9 nod5; bit_3 roll-9 nod5");
    pose(r, "bent", "body nod-76 roll12; head nod-14; bit_1 nod-30; bit_2 roll20; bit_3 roll-20");

    // The highest point, the tip of bit_1 at 71, starts at 71 - 78 = -7, under the floor; hence
    // FREE, here and in undeploy. The body ends at yaw 720, two whole turns, which equals rest.
    clip(r, {.name = "deploy",
             .seconds = 0.9,
             .keys = 36,
             .rows = {{0, "chassis y-78"},
                      {0.3, "chassis y-60; body yaw300", EVEN},
                      {0.45, "chassis y-30; body yaw480", EVEN},
                      {0.6, "body y4 yaw640", BRAKE},
                      {0.7, "body y2 yaw690 nod2"},
                      {0.9, "body yaw720", BRAKE}},
             .floor = FREE});
    clip(r, {.name = "idle",
             .seconds = 2,
             .loop = true,
             .rows = {{0, ""}, {2, "drum yaw360", EVEN}},
             .waves = {{"body nod1.4"},
                       {"body roll1.4", 1, 0.25},
                       {"head yaw3", 8},
                       {"bit_1 nod-1.5; bit_2 roll1.5; bit_3 roll-1.5", 4, 0.2}}});
    clip(r, {.name = "alert",
             .seconds = 0.45,
             .keys = 12,
             .rows = {{0, ""},
                      {0.14, "gape; body nod5", BRAKE},
                      {0.24, "gape; body nod4"},
                      {0.34, "bit_1 nod2; body nod-3", STRIKE},
                      {0.45, ""}}});
    clip(r, {.name = "windup",
             .seconds = 0.5,
             .keys = 20,
             .rows = {{0, ""},
                      {0.06, "body nod-5"},
                      {0.2, "bare; drum yaw120", BRAKE},
                      {0.5, "bare; body nod1.4; drum yaw720", EVEN}}});
    // The fire event shares its time, 0.09, with the hardest kick, body nod-16; move both
    // together.
    clip(r, {.name = "attack",
             .seconds = 0.3,
             .keys = 15,
             .rows = {{0, "bare; body nod1.4"},
                      {0.07, "bare; body nod1.4; drum yaw150", EVEN},
                      {0.09, "bare; body nod-16; head nod6; drum yaw160", BRAKE},
                      {0.15, "bare; body nod8; drum yaw160", BRAKE},
                      {0.21, "bare; body nod-4; drum yaw160"},
                      {0.3, "bare; drum yaw160"}},
             .events = {{0.09, "fire"}}});
    // Takes over from the last row of attack. The first two STRIKE rows turn the drum on by 40,
    // one spike each, and mag_in falls on the second.
    clip(r, {.name = "reload",
             .seconds = 1,
             .keys = 20,
             .rows = {{0, "bare; drum yaw160"},
                      {0.2, "bare; drum yaw160; head nod4"},
                      {0.32, "bare; drum yaw200 y-1; body nod-3", STRIKE},
                      {0.55, "bare; drum yaw200"},
                      {0.7, "bare; drum yaw240 y-1; body nod-4", STRIKE},
                      {0.8, "bare; drum yaw240"},
                      {0.95, "bit_1 nod3; body nod-3; drum yaw240", STRIKE},
                      {1, "drum yaw240"}},
             .events = {{0.7, "mag_in"}}});
    clip(r, {.name = "undeploy",
             .seconds = 0.8,
             .keys = 32,
             .rows = {{0, "bare"},
                      {0.18, "bit_1 nod3; chassis y2; body yaw60", STRIKE},
                      {0.3, "chassis y1; body yaw200", EVEN},
                      {0.75, "chassis y-78; body yaw740", STRIKE},
                      {0.8, "chassis y-78; body yaw800"}},
             .floor = FREE});
    hurt(r, 0.9);
    clip(r, {.name = "death",
             .seconds = 1.2,
             .keys = 24,
             .rows = {{0, ""},
                      {0.2, "gape; body nod14 roll-6; drum yaw40", BRAKE},
                      {0.4, "gape; body nod6 roll5; drum yaw70"},
                      {0.8, "bent; drum yaw100", STRIKE},
                      {0.9, "bent; body nod7; bit_1 nod10; drum yaw104", BRAKE},
                      {1.05, "bent; drum yaw108", STRIKE}}});
}

// The rank's function may overwrite the colours set here: the champion's rust drops from 0.35 to
// 0.1, while the armoured rig keeps 0.35.
static Rig driller(Rank rank) {
    Rig r{.name = "driller", .hull = 0x5E5048, .rust = 0.35};
    driller_frame(r);
    if (rank == ARMOURED) driller_plates(r);
    if (rank == CHAMPION) driller_crest(r);
    if (rank == COMMON) driller_clips(r);
    return r;
}

void make_driller(Maker& make) {
    make("driller", driller(COMMON));
    make("driller_armoured", driller(ARMOURED));
    make("driller_champion", driller(CHAMPION));
}
