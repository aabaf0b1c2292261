/*
 * Works out the colours a skin is painted in. skin_ramp fetches a base colour through skin_colour,
 * takes it into OKLab with lab_of, changes its lightness and tint for each of the six steps and
 * comes back to RGB with colour_of. Colours are packed as 0xRRGGBB throughout. steel_as_light_as
 * builds a whole ramp to search it, while the table of stats is constant and shared by reference.
 */
#include "skins.h"

#include <algorithm>

namespace {

// Rows are picked by the number of the skin, so their order must match that of the Skin values.
// The three rows with colour 0 are the ones for which skin_colour answers from the rig before it
// looks here.
constexpr SkinStats SKIN_STATS[SKINS] = {
    {0,        2.4f, 1.2f, 1.4f, 1,    true }, // HULL
    {0,        2.3f, 1.1f, 0.6f, 0.8f, true }, // TRIM
    {0x343A40, 2.0f, 1.2f, 0.3f, 0.5f, false}, // IRON
    {0x6C7A84, 2.5f, 1.2f, 1.2f, 0.8f, false}, // STEEL
    {0x8E6430, 2.1f, 0.9f, 1.8f, 1,    false}, // AMBER
    {0xC08A28, 3.2f, 0.6f, 1,    1,    false}, // HAZARD
    {0x343A40, 2.2f, 1,    0,    1,    false}, // GRILLE
    {0x543C30, 2.4f, 0.8f, 1,    1,    false}, // RUST
    {0x24201E, 1.6f, 0.8f, 0,    0.5f, false}, // SOOT
    {0x8E6E34, 2.8f, 1.2f, 0.8f, 1,    false}, // BRASS
    {0x22343C, 1.4f, 0,    0,    1,    false}, // GLASS
    {0x202428, 2.0f, 0.7f, 0,    0.5f, false}, // RUBBER
    {0x3A4044, 2.2f, 0.4f, 0.5f, 0.5f, false}, // CLOTH
    {0,        3.0f, 1.2f, 0.6f, 1,    true }, // CLEAN
    {0x5C686E, 1.7f, 0.5f, 0.8f, 1,    false}, // PALE
    {0x423A38, 2.3f, 0.9f, 0.4f, 1,    false}, // LEATHER
};

// Strong hulls look like toys under warm lamps, so plates are greyed.
uint32_t greyed(uint32_t colour, uint32_t grey, float share) {
    uint32_t mixed = 0;
    for (int shift = 16; shift >= 0; shift -= 8) {
        // Channels are mixed as stored and the result is cut down, not rounded: 128 mixed with 86
        // at a share of 0.15 is 108.8 + 12.9 = 121.7, which becomes 121.
        const float from = float(colour >> shift & 255), to = float(grey >> shift & 255);
        mixed = mixed << 8 | uint32_t(from * (1 - share) + to * share);
    }
    return mixed;
}

uint32_t skin_colour(const Rig& rig, Skin skin) {
    if (skin == HULL) return greyed(rig.hull, 0x565654, 0.15f);
    if (skin == TRIM) return greyed(rig.hull, 0x3A4046, 0.62f);
    if (skin == CLEAN) return rig.clean;
    return skin_stats(skin).colour;
}

// OKLab: equal steps look equally large.
struct Lab {
    float light = 0;
    float a = 0;  // green to red
    float b = 0;  // blue to yellow
};

Lab lab_of(uint32_t colour) {
    // A plain power of 2.2 stands in for the display curve. colour_of undoes it with 1 / 2.2, so
    // the two exponents must change together.
    auto linear = [&](int shift) { return power(float(colour >> shift & 255) / 255, 2.2f); };
    auto root = [](float v) { return power(v, 1.0f / 3); };
    const float r = linear(16), g = linear(8), b = linear(0);
    const float l = root(0.41222f * r + 0.53633f * g + 0.05145f * b);
    const float m = root(0.21190f * r + 0.68070f * g + 0.10740f * b);
    const float s = root(0.08830f * r + 0.28172f * g + 0.62998f * b);
    return {0.21045f * l + 0.79362f * m - 0.00407f * s, 1.97800f * l - 2.42859f * m + 0.45059f * s,
            0.02590f * l + 0.78277f * m - 0.80868f * s};
}

uint32_t colour_of(Lab lab) {
    auto cube = [](float v) { return v * v * v; };
    const float l = cube(lab.light + 0.39634f * lab.a + 0.21580f * lab.b);
    const float m = cube(lab.light - 0.10556f * lab.a - 0.06385f * lab.b);
    const float s = cube(lab.light - 0.08948f * lab.a - 1.29149f * lab.b);
    const float linear[] = {4.07674f * l - 3.30771f * m + 0.23097f * s,
                            -1.26844f * l + 2.60976f * m - 0.34132f * s,
                            -0.00420f * l - 0.70342f * m + 1.70761f * s};
    uint32_t colour = 0;
    for (const float part : linear) {
        // A shifted colour can leave the RGB range. Negative parts are raised to 0 first because a
        // fractional power needs a base that isn't negative, and the clamp keeps a bright part
        // from spilling into the next channel.
        const float shown = power(std::max(part, 0.0f), 1 / 2.2f) * 255;
        colour = colour << 8 | uint32_t(clamp(shown + 0.5f, 0, 255));
    }
    return colour;
}

}  // namespace

const SkinStats& skin_stats(Skin skin) {
    return SKIN_STATS[skin];
}

// Shadows lean cold and lights warm, and light takes the colour out of paint.
Ramp skin_ramp(const Rig& rig, Skin skin) {
    struct Step {
        float light;
        float warmth;
        float a;
        float b;
    };
    constexpr Step STEPS[RAMP] = {
        {0.40f, -0.016f, 1,     1    },
        {0.58f, -0.011f, 1,     1    },
        {0.79f, -0.005f, 1,     1    },
        {1,     0,       1,     1    },
        {1.21f, 0.006f,  0.82f, 0.86f},
        {1.44f, 0.010f,  0.66f, 0.72f},
    };
    const Lab base = lab_of(skin_colour(rig, skin));
    Ramp ramp{};
    for (size_t i = 0; i < RAMP; ++i) {
        const Step& step = STEPS[i];
        // The fourth step has neutral factors and gives the base colour back, save for rounding
        // and the cap. With a base light of 0.8 the fifth step reaches 0.968, while the sixth
        // would be 1.152 and is held at 0.97.
        const uint32_t colour =
            colour_of({std::min(base.light * step.light, 0.97f),
                       (base.a - step.warmth * 0.3f) * step.a, (base.b + step.warmth) * step.b});
        ramp[i] = colour == 0xFF00FF ? 0xFE00FE : colour;  // pure magenta is a hole
    }
    return ramp;
}

int steel_as_light_as(const Rig& rig, uint32_t colour) {
    const float wanted = lab_of(colour).light;
    auto off = [&](uint32_t steel) { return std::abs(lab_of(steel).light - wanted); };
    const Ramp ramp = skin_ramp(rig, STEEL);
    // On a tie the first, lower step wins.
    return int(std::ranges::min_element(ramp, {}, off) - ramp.begin());
}

int ramp_step(float level) {
    // Halves go up, so 2.5 gives 3 and 2.4 gives 2; levels off the ramp end on step 0 or 5.
    return int(clamp(std::floor(level + 0.5f), 0, RAMP - 1));
}
