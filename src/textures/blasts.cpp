/*
 * Computes small textures pixel by pixel from the distance to a centre, tiling noise and seeded
 * random numbers. The explosion frames, the ringed glows, the planet and the vortex each hand
 * texture_paint a callable that turns a pixel position into a colour or TRANSPARENT. Random state
 * carries over from pixel to pixel, so an added or skipped draw changes the pixels after it.
 */
#include <array>
#include <cmath>

#include "base/trig.h"
#include "textures/noise.h"
#include "textures/paint.h"
#include "textures/sprites.h"

namespace {

constexpr size_t SIDE = 64;
constexpr uint32_t JITTER_SEED = 334042617;
constexpr uint32_t GLOW_SEED = 1490571161;

// One centre serves both axes: 31.5 is the middle of pixels 0 to 63, and 15.5 of pixels 0 to 31.
float distance_to(int x, int y, float centre) {
    return std::hypot(float(x) - centre, float(y) - centre);
}

// From white over yellow and red to a dark rim; t is 0 in the middle and 1 at the edge.
uint32_t fire_colour(float t, float core) {
    if (t < core) return 0xFFFCE2;
    // Neighbouring bands must agree where they meet: both formulas give 255, 150, 40 at t = 0.62
    // and 170, 58, 16 at t = 0.86.
    if (t < 0.62f) {
        const float s = clamp((t - core) / std::max(0.62f - core, 0.01f), 0, 1);
        return rgb(255, 236 - 86 * s, 150 - 110 * s);
    }
    if (t < 0.86f) {
        const float s = clamp((t - 0.62f) / 0.24f, 0, 1);
        return rgb(255 - 85 * s, 150 - 92 * s, 40 - 24 * s);
    }
    const float s = clamp((t - 0.86f) / 0.14f, 0, 1);
    return rgb(170 - 118 * s, 58 - 24 * s, 16 + 12 * s);
}

// One picture of the blast; age is 0 to 1.
class BlastFrame {
public:
    explicit BlastFrame(int number)
        : age(float(number) / 6), seed(uint32_t(977 * number + 45063)) {}

    uint32_t operator()(int x, int y) {
        const float d = distance_to(x, y, 31.5f);
        const float shape =
            0.38f * noise(x, y, 2, 7, 2, seed ^ 0x51) + 0.62f * noise(x, y, 2, 3, 3, seed);
        // Noise makes the outline ragged while age pushes it outward: a shape of 0.5 gives a
        // radius of 8.64 at age 0 and 24.96 at age 1.
        const float edge = (shape * 1.08f + 0.42f) * (17 * age + 9);
        const float smoke = noise(x, y, 2, 5, 2, seed ^ 0x77);
        return d > edge ? outside(d - edge, smoke) : inside(x, y, d / std::max(edge, 1.0f), smoke);
    }

private:
    float age;
    uint32_t seed;
    uint32_t sparks = JITTER_SEED;

    static float noise(int x, int y, float scale, int period, int octaves, uint32_t key) {
        // The noise repeats after each whole unit, so a scale of 2 shows its pattern twice across
        // the picture.
        return texture_noise_fbm(scale * float(x) / SIDE, scale * float(y) / SIDE, period, octaves,
                                 key);
    }

    uint32_t outside(float d, float smoke) {
        // Smoke starts with frame 4, as frame 3 has an age of exactly 0.5. From then on this test
        // catches every pixel that could be a spark below, so late frames have none.
        if (age > 0.5f && smoke > 0.6f && d < 10) {
            const float density = std::min((smoke - 0.6f) * 1.4f + 0.3f * (1 - age), 0.85f);
            return rgb_scaled(0x342C28, density);
        }
        if (smoke <= 0.66f || d >= 8) return TRANSPARENT;
        // Sparks thin out with age: the threshold is 0.55 in frame 0 and 0.325 in frame 3.
        if (0.55f - 0.45f * age <= random_unit(sparks)) return TRANSPARENT;
        return rgb_scaled(0xFFD678, 0.75f + 0.25f * random_unit(sparks));
    }

    uint32_t inside(int x, int y, float t, float smoke) const {
        const float heat = noise(x, y, 2.5f, 6, 3, seed ^ 0xABCD);
        // The white core shrinks as the blast ages: a heat of 0.5 gives 0.3 at age 0 but 0.015 at
        // age 1.
        const float core = (0.9f * heat + 0.55f) * (1 - 0.95f * age) * 0.3f;
        uint32_t colour = rgb_scaled(fire_colour(t, core), 0.6f * heat + 0.72f);
        const float soot = noise(x, y, 3, 8, 2, seed ^ 0x3C3C);
        if (t > 0.3f && soot > 0.66f)
            colour = rgb_mixed(colour, 0x281A14, std::min((soot - 0.66f) * 3.5f, 0.85f));
        if (age > 0.35f && smoke > 0.62f && t < 0.85f)  // tongues of flame
            colour = rgb_mixed(colour, 0xFF8422, std::min((smoke - 0.62f) * 2.4f, 0.8f));
        if (t > 0.9f) colour = rgb_scaled(colour, 102u);
        // Fading comes last so that it also dims soot and flames; the final frame keeps a factor
        // of 0.595.
        if (age > 0.55f) colour = rgb_scaled(colour, 1 - 0.9f * (age - 0.55f));
        return colour;
    }
};

// Rings of even colour from the middle outward.
struct Ring {
    float radius;
    uint32_t colour;
};
Texture rings_paint(const std::array<Ring, 3>& rings, Jitter jitter) {
    return texture_paint(32, 32, [&](int x, int y) {
        const float d = distance_to(x, y, 15.5f);
        // Radii must ascend, because the first ring that contains the pixel wins.
        for (const auto& [radius, colour] : rings)
            if (d < radius) return jitter(colour);
        return d > rings.back().radius ? TRANSPARENT : jitter(rings.back().colour);
    });
}

}  // namespace

// Frames come in order of age. The count is tied to the divisor 6 in BlastFrame: an eighth frame
// would have an age above 1 and a negative core.
std::vector<Texture> texture_build_explosion() {
    std::vector<Texture> frames;
    for (int number = 0; number < 7; ++number)
        frames.push_back(texture_paint(SIDE, SIDE, BlastFrame(number)));
    return frames;
}

Texture texture_build_plasma_ball() {
    constexpr std::array<Ring, 3> RINGS{
        {{0.35f * 15, 0xD2FFEB}, {0.72f * 15, 0x32DC96}, {15, 0x14785A}}
    };
    return rings_paint(RINGS, {GLOW_SEED, 0.9f, 0.2f});
}

Texture texture_build_lamp_glow() {
    constexpr std::array<Ring, 3> RINGS{
        {{7, 0xFFFCF0}, {10.5f, 0xE4DCC6}, {15.5f, 0x5C5850}}
    };
    return rings_paint(RINGS, {GLOW_SEED, 0.94f, 0.12f});
}

Texture texture_build_planet() {
    uint32_t random = 0xA11E000D;
    Texture texture = texture_paint(SIDE, SIDE, [&](int x, int y) {
        const float d = distance_to(x, y, 32);
        if (d > 29) return TRANSPARENT;
        const int band = std::max(int(22 * sine(0.35f * float(y - 32))), 0);
        // The draw stands before the distance test so that each pixel of the disc uses one number,
        // whether or not it may become a spot.
        const bool spot = random_unit(random) < 0.03f && d < 23;
        const uint32_t colour =
            spot ? 0x463026 : rgb(float(band + 120), float(band / 2 + 78), float(band / 3 + 52));
        return rgb_scaled(colour, (1 - d / 29) * 0.45f + 0.55f);
    });
    // The rim lies just outside the disc of radius 29. Its indices stay within 2 to 62, and 360
    // steps around some 188 pixels leave no gaps. It is drawn before the jitter, which then gets
    // the finished picture.
    for (int degree = 0; degree < 360; ++degree) {
        const float angle = float(degree) * 0.0174533f;
        const int column = int(30 * cosine(angle) + 32);
        const int row = int(30 * sine(angle) + 32);
        texture.texels[size_t(row) * SIDE + size_t(column)] = 0x4696BE;
    }
    texture_brightness_jitter(texture, random, 0.88f, 0.24f);
    return texture;
}

Texture texture_build_vortex() {
    Jitter jitter{JITTER_SEED, 0.82f, 0.36f};
    return texture_paint(SIDE, SIDE, [&](int column, int row) {
        const float x = 2 * (float(column) + 0.5f) / SIDE - 1;
        const float y = 2 * (float(row) + 0.5f) / SIDE - 1;
        const float r = std::hypot(x, y);
        if (r > 0.97f) return TRANSPARENT;
        // Adding part of the radius to the angle winds the noise into a spiral. Angles at both
        // ends of the turn differ by 1, a whole noise period, so no seam shows.
        const float turn = arc_tangent(y, x) / TAU + 0.5f + 0.45f * r;
        const float n = texture_noise_fbm(turn, 2 * r - std::floor(2 * r), 8, 3, 1353121793);
        // The power narrows the bright arms: a middle value of 0.5 drops to about 0.35.
        const float arm = power(0.5f * sine(-3 * n + 10 * r) + 0.5f, 1.5f);
        const float centre = clamp(1 - r / 0.97f, 0, 1);
        const float q = clamp(0.6f * centre + 0.6f * arm, 0, 1);
        const uint32_t colour = rgb(56 + 18 * q, 18 + 196 * q, 100 + 155 * q);
        return jitter(rgb_mixed(colour, 0xEEFAFF, 0.85f * centre * centre));
    });
}
