/*
 * Computes the tall wall pictures texel by texel from noise and fixed seeds.
 * texture_build_tall_walls takes the rows of TALL_WALL_TABLE in turn and asks wall_colour for each
 * texel. That function paints a head and a foot band itself and hands the rows between them to the
 * colour function of the table row, with a Place that holds position and noise. Plate joints and
 * jitter are laid over the result, so they cross all three parts. Heights are shares of the
 * picture, with 0 at row 0, and a row is 1/128.
 */
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "textures/noise.h"
#include "textures/paint.h"
#include "textures/surfaces.h"

namespace {

constexpr size_t WIDTH = 64;
constexpr size_t HEIGHT = 128;

// A texel: u across and h down the picture, 0 to 1, and the wall's own noise there.
struct Place {
    // The whole column, for grooves that must start on exact texels; `u` is the same column over
    // WIDTH.
    int x;
    float u;
    float h;
    // Comes from wall_colour with the seed of the table row. wall_bed makes its own noise instead.
    float n;
};

float grain(const Place& at, int period, int octaves, uint32_t seed) {
    return texture_value_noise_fbm(at.u, at.h, period, octaves, seed);
}

// 1 at the middle of a round spot, less than 0 outside of it.
float spot(const Place& at, int period, uint32_t seed, float radius) {
    // `h` is doubled because the picture is twice as high as wide, which keeps the spots round.
    // With a radius of 0.12, a noise of 0.06 gives 0.5. The result is not cut at 0, so callers
    // pass on a negative share outside of a spot.
    return 1 - texture_cell_noise(at.u, 2 * at.h, period, seed) / radius;
}

uint32_t steps(float n, float r, float g, float b, float base_r, float base_g, float base_b) {
    // The noise part is cut to a whole number before the base is added, which gives flat steps of
    // colour: 18 * 0.53 is 9.54, so red becomes 9 + 38 = 47.
    return rgb(std::trunc(r * n) + base_r, std::trunc(g * n) + base_g, std::trunc(b * n) + base_b);
}

uint32_t darker(uint32_t colour) {
    return rgb_scaled(colour, 153u);
}

// Plain panels, a blue-grey band, amber hazard stripes.
uint32_t wall_hull(const Place& at) {
    uint32_t colour = steps(at.n, 18, 16, 16, 38, 44, 52);
    if (at.h >= 0.34f && at.h < 0.5f) {
        const float o = grain(at, 20, 2, 37241);
        colour = rgb(36 * o + 46, 42 * o + 78, 44 * o + 96);
    }
    if (at.h < 0.52f || at.h >= 0.62f) return colour;
    // Stripes are two texels wide and move on by 1.25 stripes a row, which makes them slant. In
    // row 67 at the left edge this is 160 * 0.0234 = 3.75, so stripe 3, a dark one. Across the
    // whole width the number grows by 32; an even count is needed for the stripes to meet when the
    // picture is repeated.
    const int stripe = floor_to<int>(32 * at.u + 160 * (at.h - 0.5f));
    if (stripe % 2 != 0) return darker(colour);
    // Held to 0 .. 1 so that red stays between 60 and 170; more noise means a darker amber.
    const float o = clamp(0.8f * grain(at, 24, 3, 3560), 0, 1);
    return rgb(170 - 110 * o, 120 - 80 * o, 30 - 16 * o);
}

// Two pale lines, a blue strip, dark pairs of columns.
uint32_t wall_service(const Place& at) {
    constexpr float REACH = 0.035f;
    constexpr float CORE = 0.006f;
    uint32_t colour = steps(at.n, 14, 15, 16, 30, 33, 40);
    // The lines lie around rows 48 and 60. REACH is about 4.5 rows to each side, so the two do not
    // overlap, and the share of the line falls from 1.6 in its middle to 0 at its rim.
    const float upper = std::abs(at.h - 0.38f);
    const float lower = std::abs(at.h - 0.47f);
    if (upper < REACH)
        colour =
            rgb_mixed(colour, upper < CORE ? 0x697269 : 0x464C46, (REACH - upper) / REACH * 1.6f);
    if (lower < REACH)
        colour =
            rgb_mixed(colour, lower < CORE ? 0x545A63 : 0x383C42, (REACH - lower) / REACH * 1.6f);
    if (at.h >= 0.66f && at.h < 0.7f) {
        const float t = grain(at, 26, 2, 58892);
        // Returns before the dark columns are applied, so the strip runs through unbroken while
        // the pale lines above are crossed by them.
        return rgb(6 * t + 24, 30 * t + 70, 30 * t + 90);
    }
    return at.x % 16 < 2 ? darker(colour) : colour;
}

// Tiles with a warm band.
uint32_t wall_stone(const Place& at) {
    // Tiles are 16 x 16 texels, set like a chessboard, the odd ones 6 brighter.
    const bool odd = (floor_to<int>(8 * at.h) + floor_to<int>(4 * at.u)) % 2 == 1;
    const float d = odd ? 6 : 0;
    uint32_t colour = steps(at.n, 14, 13, 12, d + 66, d + 70, d + 76);
    // One texel is 1/16 of a tile, about 0.06, so 0.03 catches just the first column and the first
    // row of each tile.
    if (fraction(4 * at.u) < 0.03f || fraction(8 * at.h) < 0.03f) colour = darker(colour);
    if (at.h >= 0.28f && at.h < 0.4f)
        colour = rgb_mixed(colour, 0x786040, (1 - std::abs((at.h - 0.34f) / 0.06f)) * 0.5f);
    return colour;
}

// Stains, upright grooves, corrosion.
uint32_t wall_forge(const Place& at) {
    uint32_t colour = steps(at.n, 20, 16, 14, 42, 38, 36);
    const float stain = texture_value_noise_fbm(at.u, fraction(1.5f * at.h), 5, 3, 24462);
    // The share starts from 0 at the threshold, so a stain has no hard rim: 0.65 gives 0.3.
    if (at.h >= 0.3f && at.h < 0.55f && stain > 0.45f)
        colour = rgb_mixed(colour, 0x121010, (stain - 0.45f) * 1.5f);
    if (at.h >= 0.36f && at.h < 0.5f && at.x % 8 < 3)
        colour = rgb_mixed(colour, 0x0C0C0E, 0.7f - 0.3f * grain(at, 30, 2, 4460));
    // `fraction` starts over at half height, so the lower half repeats the rust of the upper one.
    // Being mixed in last, rust covers stains and grooves too.
    const float rust = texture_value_noise_fbm(2 * at.u, fraction(2 * at.h), 6, 3, 32936);
    if (rust > 0.6f) colour = rgb_mixed(colour, 0x542C18, (rust - 0.6f) * 1.8f);
    return colour;
}

// Grooves, moss from above, pale spots.
uint32_t wall_garden(const Place& at) {
    uint32_t colour = steps(at.n, 16, 18, 16, 34, 44, 40);
    if (at.x % 12 < 2) colour = rgb_mixed(colour, 0x141E1A, 0.6f - 0.3f * grain(at, 18, 2, 55664));
    const float moss = texture_value_noise_fbm(at.u, fraction(3 * at.h), 7, 4, 13110);
    if (at.h < 0.55f && moss > 0.52f) {
        // Thick moss counts fully from about 0.85 on, and less the further down it is. A noise of
        // 0.72 at height 0.25 gives 0.6 * 0.65 = 0.39.
        const float share = std::min((moss - 0.52f) * 3, 1.0f) * std::max(1 - 1.4f * at.h, 0.0f);
        colour = rgb_mixed(colour, 0x2E5C28, share);
    }
    return rgb_mixed(colour, 0x8CB4A0, spot(at, 9, 52485, 0.12f) * 0.35f);
}

// Lit panes, insets, grime.
uint32_t wall_store(const Place& at) {
    uint32_t colour = steps(at.n, 16, 14, 12, 62, 58, 50);
    if (at.h >= 0.72f && at.h < 0.78f && at.x % 32 >= 4 && at.x % 32 < 12)
        colour = rgb_mixed(colour, 0xBEA05A, 0.8f - 0.5f * grain(at, 22, 2, 58792));
    if (at.h >= 0.3f && at.h < 0.62f) {
        // Column 23 of one bay and column 0 of the next form a dark seam two texels wide.
        const int column = at.x % 24;
        if (column < 1) colour = rgb_scaled(colour, 128u);
        if (column > 22) colour = darker(colour);
        if (at.h >= 0.34f && at.h < 0.44f && column >= 3 && column < 20)
            colour = rgb_mixed(colour, 0x1E2024, 0.5f);
    }
    // The head band covers all above 0.14, so grime shows in rows 18 to 28 alone.
    const float grime = texture_value_noise_fbm(3 * at.u, fraction(9 * at.h), 12, 3, 1842);
    if (at.h < 0.22f && grime > 0.62f) colour = rgb_mixed(colour, 0x1C1A18, (grime - 0.62f) * 1.6f);
    return colour;
}

// Ribs, red veins, dark blotches, amber lights.
uint32_t wall_bed(const Place& at) {
    const float n = texture_value_noise_fbm(at.u, fraction(2 * at.h), 4, 4, 45325);
    const float wave = std::abs(sine(6 * TAU * at.u + 0.7f * sine(4 * at.h)));
    uint32_t colour = steps(n, 24, 16, 20, 24, 20, 26);
    // The ninth power narrows the wave to thin ribs: 0.9 becomes 0.39, but 0.5 only 0.002.
    colour = rgb_mixed(colour, 0x5C3E46, 0.8f * power(wave, 9));
    // Near 1 where the noise passes through 0.5, which draws lines instead of patches. A noise of
    // 0.46 gives 0.92 and so a share of 0.42.
    const float vein = 1 - std::abs(2 * grain(at, 5, 3, 53015) - 1);
    if (vein > 0.85f) colour = rgb_mixed(colour, 0x801E2A, (vein - 0.85f) * 6);
    colour = rgb_mixed(colour, 0x3C242C, spot(at, 7, 61408, 0.3f) * 0.65f);
    return rgb_mixed(colour, 0xBE6E1E, spot(at, 4, 64775, 0.14f) * 0.8f);
}

struct TallWall {
    uint32_t (*colour)(const Place&);
    uint32_t seed;
    uint32_t head_seed;
    uint32_t foot_seed;
};
// The order is that of TextureSet::tall_walls, which is picked from by a cell's style; moving a
// row changes what cells look like. The first seed of wall_bed has no effect, as that function
// does not read `n`.
constexpr TallWall TALL_WALL_TABLE[] = {
    {wall_hull,    20903, 17299, 64106},
    {wall_service, 31773, 28201, 55248},
    {wall_stone,   41244, 45864, 2769 },
    {wall_forge,   57697, 62293, 19116},
    {wall_garden,  3547,  8175,  42518},
    {wall_store,   23421, 18761, 61616},
    {wall_bed,     0,     41785, 6848 },
};

// Rows 0 to 17 are head and 111 to 127 foot. Whatever a colour function does at those heights is
// not seen.
uint32_t wall_colour(const TallWall& wall, int x, float u, float h) {
    if (h < 0.14f) {
        const float n = 0.8f * texture_value_noise_fbm(u, fraction(9 * h), 10, 3, wall.head_seed);
        return rgb(28 * n + 24, 24 * n + 26, 16 * n + 28);
    }
    if (h > 0.86f) {
        const float n = 0.6f * texture_value_noise_fbm(u, fraction(6 * h), 8, 3, wall.foot_seed);
        return rgb(18 * n + 16, 20 * n + 18, 20 * n + 20);
    }
    return wall.colour({x, u, h, texture_noise_fbm(u, fraction(2 * h), 6, 4, wall.seed)});
}

}  // namespace

std::vector<Texture> texture_build_tall_walls() {
    std::vector<Texture> walls;
    for (const TallWall& wall : TALL_WALL_TABLE) {
        // Made anew for each wall, so that a picture does not depend on how many were painted
        // before it.
        Jitter jitter{334042489, 0.8f, 0.4f};
        walls.push_back(texture_paint(WIDTH, HEIGHT, [&](int x, int y) {
            uint32_t colour =
                wall_colour(wall, x, float(x) / float(WIDTH), float(y) / float(HEIGHT));
            // The joints between two plates, dark and light.
            if (x % 32 == 0) colour = rgb_scaled(colour, 140u);
            if (x % 32 == 1) colour = rgb_scaled(colour, 332u);
            return jitter(colour);
        }));
    }
    return walls;
}
