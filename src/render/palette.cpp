/*
 * Builds the colours of a sector and a cube that finds them again. palette_build picks a theme by
 * sector, shares the colours out among its hue families, shades each in OKLab and adds the signal
 * colours at the end. It fills two lists in step, `colours` to show and `lab` to compare, so that
 * one index serves both. palette_lookup_build reads only `lab` and stores, for each cell of light,
 * two such indices and how far to mix them; a cube therefore belongs to the palette it was built
 * from.
 */
#include "render/palette.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/rotations.h"
#include "render/render_resources.h"

namespace {

// --- OKLab ---

constexpr Mat3 LIGHT_TO_CONES{
    {0.4122214708f, 0.5363325363f, 0.0514459929f},
    {0.2119034982f, 0.6806995451f, 0.1073969566f},
    {0.0883024619f, 0.2817188376f, 0.6299787005f},
};
constexpr Mat3 CONES_TO_LAB{
    {0.2104542553f, 0.7936177850f,  -0.0040720468f},
    {1.9779984951f, -2.4285922050f, 0.4505937099f },
    {0.0259040371f, 0.7827717662f,  -0.8086757660f},
};
constexpr Mat3 LAB_TO_CONES{
    {1, 0.3963377774f,  0.2158037573f },
    {1, -0.1055613458f, -0.0638541728f},
    {1, -0.0894841775f, -1.2914855480f},
};
constexpr Mat3 CONES_TO_LIGHT{
    {4.0767416621f,  -3.3077115913f, 0.2309699292f },
    {-1.2684380046f, 2.6097574011f,  -0.3413193965f},
    {-0.0041960863f, -0.7034186147f, 1.7076147010f },
};

Vec3 lab_of(Vec3 light) {
    // The rows of LIGHT_TO_CONES each add up to 1, so white {1, 1, 1} gives three equal cones, and
    // from them lightness 1 with both hue axes at about 0.
    const Vec3 cones = LIGHT_TO_CONES * light;
    return CONES_TO_LAB * Vec3{std::cbrt(cones.x), std::cbrt(cones.y), std::cbrt(cones.z)};
}

// Undoes lab_of: cubes in place of cube roots, and the inverse matrices in reverse order. Strong
// colours can come out below 0 or above 1; stored_of clamps them.
Vec3 light_of(Vec3 lab) {
    const Vec3 cones = LAB_TO_CONES * lab;
    return CONES_TO_LIGHT * Vec3{cones.x * cones.x * cones.x, cones.y * cones.y * cones.y,
                                 cones.z * cones.z * cones.z};
}

Vec3 power_each(Vec3 colour, float exponent) {
    // Clamped before the power, since a negative base with a broken exponent gives no number.
    const auto channel = [exponent](float value) { return std::pow(clamp(value, 0, 1), exponent); };
    return {channel(colour.x), channel(colour.y), channel(colour.z)};
}
Vec3 stored_of(Vec3 light) {
    return power_each(light, 1 / 2.2f);
}
Vec3 linear_of(Vec3 stored) {
    return power_each(stored, 2.2f);
}

// --- Families ---

// A row of colours of one hue, from dark to light.
struct Family {
    float hue;  // degrees
    float chroma;
    // Lightness of the first shade; `light` is that of the last.
    float dark;
    float light;
    // Counts only against the sum of all weights in the palette, which need not be 100.
    float weight;  // its part of the palette
};

// What sectors have in common. The last five are for fire, shots and light; they show no world.
constexpr auto COMMON_FAMILIES = std::to_array<Family>({
    {26,  0.12f,  0.10f, 0.76f, 8},
    {68,  0.105f, 0.14f, 0.88f, 7},
    {134, 0.105f, 0.12f, 0.86f, 7},
    {302, 0.095f, 0.12f, 0.93f, 9},
    {235, 0.05f,  0.10f, 0.92f, 8},
    {212, 0.12f,  0.40f, 0.96f, 4},
    {64,  0.16f,  0.42f, 0.95f, 5},
    {27,  0.18f,  0.20f, 0.64f, 4},
    {140, 0.18f,  0.34f, 0.90f, 4},
    {303, 0.17f,  0.24f, 0.93f, 4},
});

// One row a theme: its greys, what most of the place is made of, and what stands out from it.
using Theme = std::array<Family, 3>;
// clang-format off
constexpr Theme THEMES[] = {
    {{{80, 0.008f, 0.05f, 0.97f, 14},  {82, 0.055f, 0.12f, 0.90f, 14},  {40, 0.085f, 0.14f, 0.74f, 10}}},
    {{{150, 0.005f, 0.05f, 0.97f, 12}, {130, 0.065f, 0.12f, 0.82f, 13}, {112, 0.09f, 0.16f, 0.86f, 9}}},
    {{{40, 0.012f, 0.05f, 0.97f, 12},  {54, 0.06f, 0.12f, 0.80f, 13},   {308, 0.055f, 0.12f, 0.86f, 10}}},
    {{{40, 0.012f, 0.05f, 0.97f, 11},  {43, 0.14f, 0.14f, 0.80f, 18},   {38, 0.07f, 0.10f, 0.84f, 12}}},
    {{{60, 0.01f, 0.05f, 0.97f, 12},   {74, 0.065f, 0.12f, 0.88f, 13},  {46, 0.135f, 0.16f, 0.80f, 12}}},
    {{{290, 0.014f, 0.04f, 0.97f, 13}, {298, 0.06f, 0.10f, 0.86f, 14},  {336, 0.12f, 0.18f, 0.72f, 7}}},
    {{{236, 0.01f, 0.05f, 0.97f, 13},  {206, 0.048f, 0.11f, 0.90f, 14}, {186, 0.072f, 0.13f, 0.82f, 9}}},
    {{{250, 0.012f, 0.05f, 0.97f, 13}, {252, 0.05f, 0.10f, 0.86f, 15},  {78, 0.08f, 0.16f, 0.86f, 7}}},
    {{{30, 0.014f, 0.05f, 0.97f, 12},  {330, 0.052f, 0.10f, 0.88f, 14}, {48, 0.10f, 0.14f, 0.80f, 10}}},
    {{{62, 0.012f, 0.05f, 0.97f, 12},  {58, 0.07f, 0.12f, 0.90f, 14},   {36, 0.095f, 0.12f, 0.74f, 10}}},
    {{{250, 0.008f, 0.05f, 0.96f, 13}, {45, 0.032f, 0.10f, 0.86f, 13},  {22, 0.075f, 0.12f, 0.72f, 9}}},
};
// clang-format on
constexpr Vec3 SIGNAL_RED{1, 0.27f, 0.14f};
constexpr Vec3 SIGNAL_BLUE{0.26f, 0.92f, 1};

// Also one row a theme. Where the accent is close to what the place is made of, machines are
// outlined in another colour.
struct Signals {
    Vec3 accent;
    Vec3 rim;
};
// Indexed by palette_theme like THEMES, so both tables need a row for every theme.
constexpr auto SIGNALS = std::to_array<Signals>({
    {SIGNAL_RED,           SIGNAL_RED          },
    {{0.74f, 1, 0.16f},    SIGNAL_RED          },
    {SIGNAL_BLUE,          SIGNAL_BLUE         },
    {{0.18f, 0.96f, 0.8f}, {0.18f, 0.96f, 0.8f}},
    {{1, 0.56f, 0.08f},    {1, 0.56f, 0.08f}   },
    {{0.6f, 0.38f, 1},     SIGNAL_RED          },
    {{1, 0.64f, 0.24f},    {1, 0.64f, 0.24f}   },
    {{0.44f, 0.66f, 1},    SIGNAL_RED          },
    {{1, 0.46f, 0.16f},    SIGNAL_BLUE         },
    {{0.3f, 0.86f, 1},     SIGNAL_BLUE         },
    {{1, 0.62f, 0.18f},    SIGNAL_BLUE         },
});

constexpr size_t FAMILY_COUNT = 3 + COMMON_FAMILIES.size();
// The theme's three and the first five common families; what follows in the joined array is light.
// This depends on the order in which families_of joins them.
constexpr size_t WORLD_FAMILIES = 8;
constexpr auto SIGNAL_STRENGTHS = std::to_array<float>({0.38f, 0.68f, 1.0f});
constexpr size_t SIGNAL_SHADES = 2 * SIGNAL_STRENGTHS.size();
// One shade for each of the 13 families and 6 signal shades: 19.
constexpr size_t LEAST_COLOURS = FAMILY_COUNT + SIGNAL_SHADES;

std::array<Family, FAMILY_COUNT> families_of(const Theme& theme) {
    std::array<Family, FAMILY_COUNT> out;
    // The inner copy returns where it stopped, so the common families start at index 3.
    std::ranges::copy(COMMON_FAMILIES, std::ranges::copy(theme, out.begin()).out);
    return out;
}

// One colour each, then always one more for the family that lacks most of its part.
std::array<size_t, FAMILY_COUNT> shade_counts(const std::array<Family, FAMILY_COUNT>& families,
                                              size_t colours) {
    float total = 0;
    for (const Family& family : families) total += family.weight;
    std::array<size_t, FAMILY_COUNT> counts;
    counts.fill(1);
    for (size_t given = FAMILY_COUNT; given < colours; ++given) {
        size_t most = 0;
        float largest = -1e9f;
        for (size_t i = 0; i < FAMILY_COUNT; ++i) {
            // The family's fair part less what it has. With 250 shades and weights adding up to
            // 98, a weight of 14 is due 35.7 shades and one of 4 is due 10.2.
            const float lacks = families[i].weight / total * float(colours) - float(counts[i]);
            // Equal lacks pass, so the later family wins a tie.
            if (lacks < largest) continue;
            largest = lacks;
            most = i;
        }
        ++counts[most];
    }
    return counts;
}

// Strongest a little above the middle. Light of a warm colour turns yellow as it grows.
Vec3 shade_lab(const Family& family, size_t shade, size_t count, bool turns) {
    // A lone shade sits at 0.6, which also avoids dividing by 0.
    const float t = count == 1 ? 0.6f : float(shade) / float(count - 1);
    const float lightness = mix(family.dark, family.light, std::pow(t, 1.1f));
    // Turns by up to 36 degrees, growing with the square: hue 64 ends at 100, but halfway it has
    // only reached 73.
    const float degrees = family.hue + (turns ? 36 * t * t : 0);
    const float hue = degrees * 0.0174533f;
    // The fade is 1 at t = 0.55, and falls to about 0.43 at the dark end and 0.65 at the light
    // end.
    const float fade = 1 - 0.45f * std::pow(std::abs(2 * t - 1.1f), 2.5f);
    const float chroma = family.chroma * std::max(fade, 0.2f);
    return {lightness, chroma * std::cos(hue), chroma * std::sin(hue)};
}

// Shadows lean to cold violet, light greys to warm yellow; neither black nor white does.
Vec3 lab_shifted(Vec3 lab, float shift) {
    const auto& [lightness, a, b] = lab;
    const float strength = 0.04f * shift;
    // Nothing at lightness 0, most at 0.1, nothing again from 0.42 on. With a shift of 1 the most
    // is about 0.03.
    const float dark =
        strength * clamp(1 - lightness / 0.42f, 0, 1) * std::min(lightness / 0.1f, 1.0f);
    // Starts above lightness 0.48 and is gone at 0.97. The middle factor spares colours with a
    // chroma of 0.07 or more, so only greys turn warm.
    const float light = strength * clamp((lightness - 0.48f) / 0.45f, 0, 1) *
                        clamp(1 - std::hypot(a, b) / 0.07f, 0, 1) *
                        clamp((0.97f - lightness) / 0.07f, 0, 1);
    return {lightness, a + 0.5299193f * dark - 0.1045285f * light,
            b - 0.8480481f * dark + 0.9945219f * light};
}

// --- The lookup cube ---

constexpr size_t SIDE = LOOKUP_SIDE;

// Hue counts more than lightness.
constexpr float HUE_WEIGHT = 2.1f;
// Palette and wanted colour must both pass through here, or their distances mean nothing.
Vec3 matched(Vec3 lab) {
    return {lab.x, HUE_WEIGHT * lab.y, HUE_WEIGHT * lab.z};
}

// The colour itself, and the one that mixes best with it: mixing far ones costs something.
uint32_t lookup_cell(const std::vector<Vec3>& colours, Vec3 wanted) {
    const auto square = [](Vec3 v) { return dot(v, v); };
    const auto distance = [&](const Vec3& colour) { return square(wanted - colour); };
    const size_t nearest =
        size_t(std::ranges::min_element(colours, {}, distance) - colours.begin());
    const Vec3 from = colours[nearest];
    float best = distance(from);
    // Stays the nearest with a share of 0 if no mix is better, so mixing the two still gives the
    // plain colour.
    size_t second = nearest;
    float share = 0;
    for (size_t j = 0; j < colours.size(); ++j) {
        const Vec3 way = colours[j] - from;
        const float along = dot(wanted - from, way);
        if (along <= 0) continue;  // it lies on the other side
        const float length_squared = square(way);
        // At most half, so the nearest colour keeps the larger part. The floor guards the division
        // where two colours all but coincide.
        const float part = clamp(along / std::max(length_squared, 1e-9f), 0, 0.5f);
        // What the mix still misses, plus the price of mixing. For colours 1 apart and a wanted
        // one 0.4 along the way, 0.088 beats the unmixed 0.16; at 0.2, 0.044 loses to 0.04.
        const float cost = distance(from + part * way) + 0.22f * part * length_squared;
        if (cost >= best) continue;
        best = cost;
        second = j;
        share = part;
    }
    // Nearest in the lowest byte, second in the next, share in the third, where a half becomes
    // 127. Indices must stay below 256, which palette_build sees to.
    return uint32_t(nearest) | uint32_t(second) << 8 | uint32_t(share * 255) << 16;
}

}  // namespace

size_t palette_theme(uint32_t sector) {
    // Sectors 1 to 10 take themes 1 to 10, and 11 starts again at 1. Sector 0 needs its own case
    // because 0 - 1 wraps around.
    return sector == 0 ? 0 : 1 + (sector - 1) % 10;
}

Vec3 palette_accent(uint32_t sector) {
    return SIGNALS[palette_theme(sector)].accent;
}

Vec3 palette_rim(uint32_t sector) {
    return SIGNALS[palette_theme(sector)].rim;
}

SectorPalette palette_build(uint32_t sector, size_t colours, float shift) {
    const auto families = families_of(THEMES[palette_theme(sector)]);
    // The signals' six places are set aside first, so the families share 13 to 250 and the whole
    // never exceeds 256.
    const auto counts = shade_counts(families, clamp(colours, LEAST_COLOURS, 256) - SIGNAL_SHADES);
    SectorPalette out;
    for (size_t i = 0; i < FAMILY_COUNT; ++i) {
        const bool is_light = i >= WORLD_FAMILIES;
        for (size_t shade = 0; shade < counts[i]; ++shade) {
            const Vec3 lab =
                shade_lab(families[i], shade, counts[i], is_light && families[i].hue < 100);
            // Kept without the shift, so lookups find the same entry however far the shown colour
            // has moved.
            out.lab.push_back(lab);
            out.colours.push_back(stored_of(light_of(is_light ? lab : lab_shifted(lab, shift))));
        }
    }
    // The last six entries are red, then the accent, each from weak to strong. Where the accent is
    // that same red the entries repeat, which keeps their places fixed; lookups then find the
    // first.
    for (const Vec3& signal : {SIGNAL_RED, palette_accent(sector)}) {
        for (const float strength : SIGNAL_STRENGTHS) {
            out.colours.push_back(signal * strength);
            // Signals are given as stored colours, unlike the families, so they must become linear
            // before lab_of.
            out.lab.push_back(lab_of(linear_of(signal * strength)));
        }
    }
    return out;
}

std::vector<uint32_t> palette_lookup_build(const SectorPalette& palette) {
    std::vector<Vec3> colours;
    for (const Vec3& lab : palette.lab) colours.push_back(matched(lab));
    // Dark colours lie denser.
    std::array<float, SIDE> steps{};
    // Steps are linear light, as lab_of expects. The middle of an axis stands for a stored value
    // of about 0.37, so a reader must raise stored colours to the power 0.7 to find their cell.
    for (size_t i = 0; i < SIDE; ++i)
        steps[i] = std::pow(std::pow(float(i) / float(SIDE - 1), 1 / 0.7f), 2.2f);
    std::vector<uint32_t> cube(SIDE * SIDE * SIDE);
    // Each z writes only its own slice and the rest is just read, so no lock is needed. Red runs
    // fastest, then green, then blue.
    parallel_for(SIDE, [&](size_t z) {
        for (size_t y = 0; y < SIDE; ++y)
            for (size_t x = 0; x < SIDE; ++x)
                cube[(z * SIDE + y) * SIDE + x] =
                    lookup_cell(colours, matched(lab_of({steps[x], steps[y], steps[z]})));
    });
    return cube;
}
