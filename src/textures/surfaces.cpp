/*
 * Computes 64 by 64 pictures of walls, floors, ceilings, doors and panels from noise, grids and
 * fixed colours, and shrinks finished ones for use far away. Each painter gives texture_paint a
 * function from place to colour; it runs row by row, so random state captured there advances in
 * that order. Floors and ceilings go through variants, which passes a Spot to each colour function
 * and jitters the result. Door and indicator panels are painted, overlaid by fill and only then
 * jittered. surfaces_add_mips needs textures that are already complete.
 */
#include "textures/surfaces.h"

#include <algorithm>
#include <cstdlib>

#include "base/trig.h"
#include "textures/noise.h"
#include "textures/paint.h"

namespace {

constexpr size_t SIDE = 64;
constexpr uint32_t JITTER_SEED = 334042617;

// A texel's place in the picture, 0 to 1.
float part(int texel) {
    // Reaches 63/64 at most, so the next texel over the edge would be at 1, where the noise starts
    // again and the picture joins up with itself.
    return float(texel) / float(SIDE);
}

float noise(int x, int y, int period, int octaves, uint32_t seed) {
    return texture_noise_fbm(part(x), part(y), period, octaves, seed);
}
float grain(int x, int y, int period, int octaves, uint32_t seed) {
    return texture_value_noise_fbm(part(x), part(y), period, octaves, seed);
}
float cells(int x, int y, int period, uint32_t seed) {
    return texture_cell_noise(part(x), part(y), period, seed);
}

// 1 along thin lines, 0 between them.
float veins(int x, int y, uint32_t seed) {
    // Peaks where the noise crosses one half: 0.5 gives 1, 0.42 or 0.58 gives 0.84, and 0 or 1
    // gives 0. The thresholds of the callers thus set how wide the veins are.
    return 1 - std::abs(2 * noise(x, y, 5, 3, seed) - 1);
}

uint32_t grey(float value, float r, float g, float b) {
    return rgb(r * value, g * value, b * value);
}

// Whole steps over a base colour.
uint32_t steps(float n, float r, float g, float b, float base_r, float base_g, float base_b) {
    // Truncating before the base is added leaves flat bands: n = 0.37 with a range of 20 and a
    // base of 30 gives 7 + 30 = 37.
    return rgb(std::trunc(r * n) + base_r, std::trunc(g * n) + base_g, std::trunc(b * n) + base_b);
}

// --- Walls that are not made of plates ---

Texture metal_panels() {
    Jitter jitter{JITTER_SEED, 0.78f, 0.4f};
    return texture_paint(SIDE, SIDE, [&](int x, int y) {
        const float n = noise(x, y, 8, 4, 20903);
        const int px = x % 32;
        const int py = y % 32;
        // Joint texels return before the jitter and take no random number, so a change in joint
        // width shifts the pattern of all later texels.
        if (px < 2 || py < 2) return rgb_scaled(0x0B0D0F, 0.7f * n + 0.7f);  // a joint
        uint32_t colour = steps(n, 20, 22, 22, 30, 35, 39);
        if (px == 2 || py == 2)
            colour = rgb_scaled(colour, 358u);
        else if (px == 31 || py == 31)
            colour = rgb_scaled(colour, 128u);
        if ((px == 4 || px == 27) && (py == 4 || py == 27)) colour = 0x60686C;  // a rivet
        if (py >= 20 && py <= 24 && grain(x, y, 24, 2, 13226) > 0.46f) {
            const float wear = clamp(0.7f * grain(x, y, 32, 2, 30657), 0, 1);
            colour = rgb(150 - 80 * wear, 96 - 50 * wear, 22 - 6 * wear);
        }
        // Stretching y by 4 makes the patches a quarter as high. The factor must stay a whole
        // number for the noise to meet at the edges.
        const float rust = texture_noise_fbm(part(x), 4 * part(y), 6, 3, 39985);
        // The share starts at 0 on the threshold, so rust has no hard edge; at 0.7 it is 0.1 * 1.9
        // = 0.19.
        if (rust > 0.6f) colour = rgb_mixed(colour, 0x562E18, (rust - 0.6f) * 1.9f);
        return jitter(colour);
    });
}

Texture ribbed_wall() {
    Jitter jitter{JITTER_SEED, 0.82f, 0.4f};
    return texture_paint(SIDE, SIDE, [&](int x, int y) {
        const float n = noise(x, y, 4, 4, 45325);
        // The absolute value folds 7 waves into 14 ribs, and the inner sine bends them sideways on
        // the way down.
        const float rib = std::abs(sine(TAU * 7 * part(x) + 0.8f * sine(5 * part(y))));
        uint32_t colour = steps(n, 26, 18, 22, 22, 18, 24);
        // The high power keeps the light to the crests: a rib value of 0.9 gives a share of about
        // 0.3, and 0.5 almost none.
        colour = rgb_mixed(colour, 0x604248, 0.85f * power(rib, 10));
        if (rib < 0.18f) colour = rgb_scaled(colour, 140u);
        const float stain = cells(x, y, 7, 45325);
        // Strongest at the cell's point and 0 at the limit: a distance of 0.14 gives half of 0.7.
        // The glints further down work the same way and lie on top.
        if (stain < 0.28f) colour = rgb_mixed(colour, 0x40262E, (1 - stain / 0.28f) * 0.7f);
        const float vein = veins(x, y, 32282);
        if (vein > 0.84f) colour = rgb_mixed(colour, 0x80222E, (vein - 0.84f) * 5);
        const float glint = cells(x, y, 4, 19466);
        if (glint < 0.16f) colour = rgb_mixed(colour, 0xC47622, (1 - glint / 0.16f) * 0.9f);
        return jitter(colour);
    });
}

Texture metal_tiles() {
    uint32_t random = JITTER_SEED;
    return texture_paint(SIDE, SIDE, [&](int x, int y) {
        // Drawn before the test for joints, so every texel takes exactly one number and the joints
        // do not shift the sequence.
        const float luck = random_unit(random);
        const int px = x % 16;
        const int py = y % 16;
        if (px == 0 || py == 0) return rgb_scaled(0x101216, 0.8f + 0.3f * luck);
        const float n = noise(x, y, 6, 4, 11134);
        // Adds 0, 3 or 6 to the base. A step right adds 1 and a step down adds 4, which is also 1
        // modulo 3, so adjoining tiles within the picture differ.
        const float tile = float((x / 16 + 4 * (y / 16)) % 3 * 3);
        uint32_t colour = steps(n, 16, 16, 16, tile + 36, tile + 39, tile + 46);
        if (px == 15 || py == 15) colour = rgb_scaled(colour, 140u);
        if (px == 1 || py == 1) colour = rgb_scaled(colour, 345u);
        if (px == 3 && py == 3) colour = 0x686E76;  // a bolt
        if (grain(x, y, 3, 2, 6356) < 0.3f) colour = rgb_scaled(colour, 184u);
        const float rust = texture_noise_fbm(2 * part(x), part(y), 5, 3, 25033);
        if (rust > 0.58f) colour = rgb_mixed(colour, 0x542C18, (rust - 0.58f) * 1.7f);
        if (n > 0.72f) colour = rgb_mixed(colour, 0x16181A, (n - 0.72f) * 2);
        return rgb_scaled(colour, 0.8f + 0.36f * luck);
    });
}

// --- Floors ---

// What a floor or ceiling reads: its place and its own noise.
struct Spot {
    int x;
    int y;
    float n;
    uint32_t seed;  // of the variant
};

// Lines every `step` texels along both axes.
bool on_grid(const Spot& spot, int step, int width = 1) {
    // With a step of 16 and a width of 2, texels 0, 1, 16, 17 and so on are on a line.
    return spot.x % step < width || spot.y % step < width;
}
bool odd_square(const Spot& spot, int size) {
    return (spot.x / size + spot.y / size) % 2 == 1;
}
bool either(int value, int a, int b) {
    return value == a || value == b;
}

uint32_t floor_hull(const Spot& spot) {
    const int px = spot.x % 16;
    const int py = spot.y % 16;
    float s = 18 * spot.n + 36;
    // Halved before the diagonals and bolts are added, so the tread pattern runs across the joints
    // at full strength.
    if (on_grid(spot, 16)) s /= 2;
    // x - y may be negative, but the remainder of a multiple of 8 is still 0, so both diagonals
    // run through the whole picture.
    if ((spot.x + spot.y) % 8 == 0 || (spot.x - spot.y) % 8 == 0) s += 6;
    if (either(px, 3, 13) && either(py, 3, 13)) s += 18;
    return grey(s, 0.95f, 1, 1.06f);
}

uint32_t floor_grating(const Spot& spot) {
    float s = 12 * spot.n + 38;
    if (spot.x % 4 == 0)
        s *= 0.45f;
    else if (spot.x % 4 == 1)
        s += 8;
    // Scales gaps and bars alike, so the cross bars keep the pattern of the columns.
    if (spot.y % 16 == 0) s *= 1.25f;
    return grey(s, 0.82f, 0.92f, 1.05f);
}

uint32_t floor_slabs(const Spot& spot) {
    float s = 12 * spot.n + (odd_square(spot, 16) ? 34 : 44);
    if (on_grid(spot, 16, 2)) s *= 0.48f;
    if (spot.x % 16 == 8 && spot.y % 16 == 8) s += 6;
    return grey(s, 1.08f, 0.96f, 0.86f);
}

// Lamps, wires, fittings and rust are even: they take no turn in the jitter.
constexpr uint32_t EVEN_BIT = 1 << 24;
// The mark lies above the 24 colour bits and variants removes it. A marked colour has to be
// returned as it is: rgb_scaled and rgb_mixed rebuild the word from its three channels and lose
// the mark.
constexpr uint32_t RUST = EVEN_BIT | 0x603A18;

uint32_t floor_plates(const Spot& spot) {
    const int px = spot.x % 32;
    const int py = spot.y % 32;
    // Rows 30, 31, 0, 1 and 2, a band on both sides of the joint. It is tested first, so rust
    // covers joints too.
    if (std::min(py, 32 - py) < 3 && grain(spot.x, spot.y, 24, 2, 4906) > 0.5f) return RUST;
    float s = 22 * spot.n + 32;
    if (on_grid(spot, 32)) s *= 0.45f;
    if (either(px, 4, 27) && either(py, 4, 27)) s += 24;
    return grey(s, 1.04f, 0.92f, 0.86f);
}

uint32_t floor_moss(const Spot& spot) {
    if (cells(spot.x, spot.y, 6, spot.seed) < 0.22f)
        return rgb(8 * spot.n + 22, 12 * spot.n + 38, 8 * spot.n + 30);
    return grey(30 * spot.n + 20, 0.62f, 0.92f, 0.5f);
}

uint32_t floor_store(const Spot& spot) {
    float s = 14 * spot.n + 34;
    if (odd_square(spot, 2)) s += 4;
    if (on_grid(spot, 32)) s *= 0.6f;
    if (noise(spot.x, spot.y, 4, 2, 5124) > 0.62f) s *= 0.72f;
    return grey(s, 1, 0.88f, 0.7f);
}

uint32_t floor_soil(const Spot& spot) {
    uint32_t colour = rgb(22 * spot.n + 26, 14 * spot.n + 18, 22 * spot.n + 30);
    const float stone = cells(spot.x, spot.y, 5, spot.seed);
    // Fades out towards 0.25: a distance of 0.1 gives 0.6 * 0.7 = 0.42.
    if (stone < 0.25f) colour = rgb_mixed(colour, 0x38223E, (1 - 4 * stone) * 0.7f);
    const float vein = veins(spot.x, spot.y, 5195);
    if (vein > 0.82f) colour = rgb_mixed(colour, 0x76223A, (vein - 0.82f) * 4.5f);
    return colour;
}

// --- Ceilings ---

constexpr uint32_t LIGHT_STRIP = EVEN_BIT | 0x76664A;
constexpr uint32_t RED_WIRE = EVEN_BIT | 0x783026;
constexpr uint32_t BLUE_WIRE = EVEN_BIT | 0x2A6070;
constexpr uint32_t BRASS = EVEN_BIT | 0x7E6842;
constexpr uint32_t COPPER = EVEN_BIT | 0x683C1A;
constexpr uint32_t FITTING = EVEN_BIT | 0x7A6A4C;

uint32_t ceiling_hull(const Spot& spot) {
    const int px = spot.x % 32;
    const int py = spot.y % 32;
    if (py >= 14 && py <= 17 && px >= 5 && px <= 26) return LIGHT_STRIP;
    const float s = (14 * spot.n + 28) * (on_grid(spot, 32) ? 0.45f : 1);
    return grey(s, 1, 0.96f, 0.9f);
}

uint32_t ceiling_pipes(const Spot& spot) {
    const int row = spot.y % 8;
    // The wires are single texels on the pipe's upper row, tested first so that its shading does
    // not replace them.
    if (row == 2 && spot.x % 32 == 16) return BLUE_WIRE;
    if (row == 2 && spot.x % 32 == 22) return RED_WIRE;
    float s = 10 * spot.n + 24;
    if (row == 2 || row == 3) s *= 1.35f;
    if (row == 5) s *= 0.5f;
    return grey(s, 0.86f, 0.92f, 1.02f);
}

uint32_t ceiling_coffers(const Spot& spot) {
    // Columns 6 to 9 of every 16. In the first columns x - 6 is negative, and a plain % would give
    // a negative result that passes the test.
    if (spot.y % 32 > 28 && remainder_of(spot.x - 6, 16) < 4) return BRASS;
    float s = 10 * spot.n + 36;
    // The narrow line is tested first, which leaves texels 1 and 2 beside it for the lighter edge.
    if (on_grid(spot, 16))
        s *= 0.45f;
    else if (on_grid(spot, 16, 3))
        s *= 1.18f;
    return grey(s, 1.06f, 0.98f, 0.82f);
}

uint32_t ceiling_ducts(const Spot& spot) {
    const int px = spot.x % 32;
    const int py = spot.y % 32;
    float s = 16 * spot.n + 26;
    if (on_grid(spot, 32, 2)) s *= 0.42f;
    // Slats are counted from the top of the picture, not of the tile: they start at row 6 of the
    // upper vents and at row 7 of the lower ones.
    if (px >= 6 && px <= 15 && py >= 6 && py <= 25)
        s *= spot.y % 3 == 0 ? 0.45f : 0.9f;
    else if (px >= 22 && px <= 26 && py >= 10 && py <= 20)
        return COPPER;
    return grey(s, 1.02f, 0.94f, 0.88f);
}

uint32_t ceiling_moss(const Spot& spot) {
    const float tuft = cells(spot.x, spot.y, 4, spot.seed);
    if (tuft < 0.3f) {
        // Darkest at the middle of a tuft: k grows from 26 there to 62 at its rim.
        const float k = 120 * tuft + 26;
        return rgb(0.5f * k + 10 * spot.n, 18 * spot.n + k, 0.58f * k + 10 * spot.n);
    }
    const float s = (12 * spot.n + 22) * (on_grid(spot, 16) ? 0.42f : 1);
    return grey(s, 0.78f, 1.05f, 0.84f);
}

uint32_t ceiling_store(const Spot& spot) {
    const int px = spot.x % 32 - 16;
    const int py = spot.y % 32 - 16;
    // A disc of radius 4 in the middle of each tile: 4 across gives 16 and counts, 4 across and 1
    // down gives 17 and does not. It covers the crossing of the grid lines.
    if (px * px + py * py < 17) return FITTING;
    const float s = (8 * spot.n + 32) * (on_grid(spot, 16) ? 0.5f : 1);
    return grey(s, 1.02f, 0.94f, 0.82f);
}

uint32_t ceiling_ribs(const Spot& spot) {
    // Eight waves over 64 texels make a rib every 4 columns, with values of about 0, 0.71, 1 and
    // 0.71. Only the first is a groove and only the third gets the light mix, at a share of 0.42.
    const float rib = std::abs(sine(TAU * 8 * part(spot.x)));
    uint32_t colour = rgb(20 * spot.n + 20, 12 * spot.n + 14, 20 * spot.n + 26);
    if (rib < 0.2f)
        colour = rgb_scaled(colour, 133u);
    else if (rib > 0.86f)
        colour = rgb_mixed(colour, 0x5C3A66, (rib - 0.86f) * 3);
    if (cells(spot.x, spot.y, 5, spot.seed) < 0.14f) colour = rgb_mixed(colour, 0x843A80, 0.8f);
    return colour;
}

using SpotColour = uint32_t (*)(const Spot&);

// Results keep the order of the list. Each variant's noise seed is seed_step above the last, so a
// function put in the middle changes the look of those after it, while one added at the end does
// not.
std::vector<Texture> variants(std::initializer_list<SpotColour> colours, uint32_t seed,
                              uint32_t seed_step, int period, Jitter jitter) {
    std::vector<Texture> out;
    for (const SpotColour colour_of : colours) {
        // A fresh copy for each variant, so that its jitter does not depend on how many numbers
        // the earlier ones took.
        Jitter own = jitter;
        out.push_back(texture_paint(SIDE, SIDE, [&](int x, int y) {
            const uint32_t colour = colour_of({x, y, noise(x, y, period, 3, seed), seed});
            // Marked texels lose the mark and skip the jitter, and so take no random number.
            return colour & EVEN_BIT ? colour ^ EVEN_BIT : own(colour);
        }));
        seed += seed_step;
    }
    return out;
}

constexpr float PANEL_BASE = 0.88f;
constexpr float PANEL_SPREAD = 0.24f;
constexpr uint32_t PANEL_SEED = 0xA11E000F;

// Both ends are included, and nothing is clipped. The texture must be SIDE texels wide, as the row
// offset is taken from that.
void fill(Texture& texture, int row, int last_row, int column, int last_column, uint32_t colour) {
    for (int y = row; y <= last_row; ++y)
        for (int x = column; x <= last_column; ++x) texture.texels[size_t(y) * SIDE + x] = colour;
}

// --- Copies for far away ---

Texture halved(const Texture& source) {
    return texture_paint(source.width / 2, source.height() / 2, [&](int x, int y) {
        // Doubles row and column at once: x = 3, y = 1 at a width of 64 gives 134, which is row 2,
        // column 6. An odd last row or column is left out.
        const uint32_t* upper = &source.texels[2 * (size_t(y) * source.width + size_t(x))];
        const uint32_t* lower = upper + source.width;
        uint32_t colour = 0;
        for (const int shift : {16, 8, 0}) {
            const auto channel = [shift](uint32_t texel) { return texel >> shift & 255; };
            const uint32_t sum =
                channel(upper[0]) + channel(upper[1]) + channel(lower[0]) + channel(lower[1]);
            // Averages each channel by itself, rounding down: 10, 11, 12 and 14 give 47 / 4 = 11.
            colour |= sum / 4 << shift;
        }
        return colour;
    });
}

// A side of 64 gives copies of 32, 16, 8 and 4; the picture itself is not among them. One that is
// already under LEAST gives an empty list.
std::vector<Texture> smaller_copies(const Texture& texture) {
    constexpr size_t LEAST = 5;  // texels across, of a picture that gets another copy
    std::vector<Texture> copies;
    const Texture* last = &texture;
    while (last->width >= LEAST && last->height() >= LEAST) {
        copies.push_back(halved(*last));
        // Has to be set again after each push_back, which may move the copies and leave the old
        // pointer dangling.
        last = &copies.back();
    }
    return copies;
}

}  // namespace

std::vector<Texture> texture_build_wall_specials() {
    return {metal_panels(), ribbed_wall(), metal_tiles()};
}

Texture texture_build_tread_plate() {
    Jitter jitter{JITTER_SEED, 0.72f, 0.4f};
    return texture_paint(SIDE, SIDE, [&](int x, int y) {
        const float n = noise(x, y, 8, 4, 19745);
        if (x % 32 < 2 || y % 32 < 2) return rgb_scaled(0x101311, 0.5f * n + 0.75f);
        const bool right = x >= 32;
        // Only two opposite quarters of each 8 by 8 diamond stand out: (5, 5) is raised, while (5,
        // 3) falls in an odd square and is not.
        const bool raised =
            (x / 4 + y / 4) % 2 == 0 && std::abs(x % 8 - 4) + std::abs(y % 8 - 4) <= 3;
        uint32_t colour = raised ? (right ? 0x333733 : 0x2D312D) : (right ? 0x262926 : 0x222522);
        const float rust = texture_noise_fbm(2 * part(x), part(y), 5, 3, 11127);
        if (rust > 0.62f) colour = rgb_mixed(colour, 0x60341A, (rust - 0.62f) * 1.5f);
        if (n > 0.55f) colour = rgb_mixed(colour, 0x141614, (n - 0.55f) * 0.9f);
        const float oil = noise(x, y, 3, 3, 42771);
        if (oil > 0.7f) colour = rgb_mixed(colour, 0x080A0C, (oil - 0.7f) * 2.4f);
        const float blood = grain(x, y, 2, 2, 39185);
        if (blood > 0.7f && (y % 32 > 18 || x % 32 > 18))
            colour = rgb_mixed(colour, 0x3A1012, (blood - 0.7f) * 2.2f);
        if (cells(x, y, 11, 31249) < 0.06f) colour = rgb_scaled(colour, 140u);
        if (cells(x, y, 5, 13141) < 0.14f) colour = rgb_mixed(colour, 0x284A2C, 0.5f);
        return jitter(colour);
    });
}

Texture texture_build_hazard_panel() {
    return texture_paint(SIDE, SIDE, [](int x, int y) -> uint32_t {
        // Diagonal stripes 8 texels wide. They repeat every 16, which divides SIDE, so they go on
        // across the side edges.
        if (y < 6 || y > 57) return (x + y) & 8 ? 0x222226 : 0xBE9628;
        const int px = x % 32;
        const int py = y % 32;
        float s = (x / 4 + y / 4) % 2 == 1 ? 0.505f : 0.48f;
        if (px == 0 || py == 0) s *= 0.55f;
        if (either(py, 3, 29) && (px == 3 || py == 29)) s = 0.82f;
        return grey(s, 150, 160, 176);
    });
}

std::vector<Texture> texture_build_floors() {
    return variants(
        {floor_hull, floor_grating, floor_slabs, floor_plates, floor_moss, floor_store, floor_soil},
        4608, 97, 8, {JITTER_SEED, 0.84f, 0.32f});
}

std::vector<Texture> texture_build_ceilings() {
    return variants({ceiling_hull, ceiling_pipes, ceiling_coffers, ceiling_ducts, ceiling_moss,
                     ceiling_store, ceiling_ribs},
                    30464, 131, 6, {JITTER_SEED, 0.86f, 0.28f});
}

Texture texture_build_door_panel(bool open) {
    Texture texture = texture_paint(SIDE, SIDE, [&](int x, int y) {
        const bool striped = y >= 7 && y <= 57 && x >= 3 && x <= 60;
        // Opening shifts the stripes by 22 texels: at x = 3, y = 7 the closed door has 10 / 8 = 1,
        // a dark band, and the open one 32 / 8 = 4, a painted one.
        if (!striped || (x + y + (open ? 22 : 0)) / 8 % 2 == 1)
            return rgb_scaled(0x1E2024, grain(x, y, 6, 3, 20903) * 0.4f + 0.8f);
        const float wear = clamp(0.7f * grain(x, y, 24, 2, 30657), 0, 1);
        return rgb(150 - 80 * wear, 96 - 50 * wear, 22 - 6 * wear);
    });
    fill(texture, 0, 2, 0, 63, 0x101214);
    fill(texture, 61, 63, 0, 63, 0x101214);
    fill(texture, 0, 63, 31, 32, 0x0E0F10);  // where the leaves meet
    // Filled after the gap between the leaves, so that the lamp lies across it.
    fill(texture, 3, 8, 28, 35, open ? 0x46D25A : 0xD23228);
    // Last, so that the filled parts get the same uneven brightness as the painted ones.
    texture_brightness_jitter(texture, PANEL_SEED, PANEL_BASE, PANEL_SPREAD);
    return texture;
}

Texture texture_build_indicator_panel(bool lit) {
    Texture texture = texture_paint(SIDE, SIDE, [](int x, int y) {
        return rgb_scaled(0x22262A, grain(x, y, 8, 4, 11134) * 0.4f + 0.8f);
    });
    // The fills go from the outside in, each inside the one before, so their order must stay.
    fill(texture, 20, 43, 22, 41, 0x16181C);
    fill(texture, 22, 41, 24, 39, 0x30343A);
    fill(texture, 25, 34, 27, 36, lit ? 0xD29628 : 0x463C1E);
    fill(texture, 27, 32, 29, 34, lit ? 0xFFD25A : 0x6E5A28);
    for (const int row : {21, 40})
        for (const int column : {23, 38}) fill(texture, row, row + 2, column, column + 2, 0x5A6068);
    texture_brightness_jitter(texture, PANEL_SEED, PANEL_BASE, PANEL_SPREAD);
    return texture;
}

// Replaces any earlier copies. They do not follow later changes to a texture, so run this after
// the last one.
void surfaces_add_mips(TextureSet& set) {
    for (auto* list : {&set.wall_specials, &set.tall_walls, &set.floors, &set.ceilings})
        for (Texture& texture : *list) texture.mips = smaller_copies(texture);
    for (Texture* texture : {&set.tread_plate, &set.door_panel_red, &set.hazard_panel})
        texture->mips = smaller_copies(*texture);
}
