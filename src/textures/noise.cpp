/*
 * Makes repeatable noise that tiles after each whole unit of x and y, because lattice indices wrap
 * at the period before they are hashed. Two functions share octaves_sum and differ in what a
 * corner contributes; the third measures the distance to the nearest scattered point.
 */
#include "textures/noise.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/hashes.h"
#include "base/numbers.h"

namespace {

constexpr uint32_t OCTAVE_KEY_STEP = 990598335;

// Relies on hashes below 2^24 to stay under 1: 12582912 gives 0.75.
float unit_hash(int i, int j, uint32_t key) {
    return float(noise_hash(i, j, key)) * 0x1p-24f;
}

// How far a point rises above a corner whose slope has one of eight directions.
float slope_rise(int i, int j, uint32_t key, float x, float y) {
    constexpr float DIRECTIONS[8][2] = {
        {1,        0       },
        {0.7071f,  0.7071f },
        {0,        1       },
        {-0.7071f, 0.7071f },
        {-1,       0       },
        {-0.7071f, -0.7071f},
        {0,        -1      },
        {0.7071f,  -0.7071f}
    };
    // The shift leaves an index of 0 to 7 only while the hash fits in 24 bits.
    const auto& [dx, dy] = DIRECTIONS[noise_hash(i, j, key) >> 21];
    return dx * x + dy * y;
}

// corner(i, j, key, x, y) gives what a corner of a cell adds to a point that far from it; `level`
// makes a number from 0 to 1 of the blend of all four.
template <class Corner, class Level>
float octaves_sum(float x, float y, int period, int octaves, uint32_t seed, Corner corner,
                  Level level) {
    uint32_t key = noise_key(seed);
    float weight = 1;
    float sum = 0;
    float total = 0;
    // At least one octave runs, otherwise the final division would be 0 by 0.
    for (int octave = 0; octave < std::max(octaves, 1); ++octave) {
        const int cells = std::max(period, 1);
        const float u = x * float(cells);
        const float v = y * float(cells);
        const int i = floor_to<int>(u);
        const int j = floor_to<int>(v);
        const float fx = u - std::floor(u);
        const float fy = v - std::floor(v);
        const int i0 = remainder_of(i, cells);
        const int i1 = (i0 + 1) % cells;
        // The last cell borrows the first one's corner: with 4 cells, x = 0.9 gives u = 3.6, i0 =
        // 3 and i1 = 0.
        const int j0 = remainder_of(j, cells);
        const int j1 = (j0 + 1) % cells;
        const float across = smooth(fx);
        const float top = mix(corner(i0, j0, key, fx, fy), corner(i1, j0, key, fx - 1, fy), across);
        const float bottom =
            mix(corner(i0, j1, key, fx, fy - 1), corner(i1, j1, key, fx - 1, fy - 1), across);
        sum += weight * level(mix(top, bottom, smooth(fy)));
        total += weight;
        weight /= 2;
        // Doubling keeps the cell count whole, so finer octaves tile over the same unit.
        period *= 2;
        key += OCTAVE_KEY_STEP;
    }
    // Dividing by the weights, 1.75 for three octaves, keeps the range of `level` for any number
    // of octaves.
    return sum / total;
}

}  // namespace

// A rise of 0 becomes 0.5; the clamp cuts rises beyond -1 and 1 in each octave, before they are
// summed.
float texture_noise_fbm(float x, float y, int period, int octaves, uint32_t seed) {
    const auto level = [](float rise) { return clamp(rise * 0.5f + 0.5f, 0, 1); };
    return octaves_sum(x, y, period, octaves, seed, slope_rise, level);
}

float texture_value_noise_fbm(float x, float y, int period, int octaves, uint32_t seed) {
    const auto value = [](int i, int j, uint32_t key, float, float) {
        return unit_hash(i, j, key);
    };
    return octaves_sum(x, y, period, octaves, seed, value, std::identity{});
}

// Needs a period of at least 1. Each cell holds one point, and two keys make its coordinates
// independent.
float texture_cell_noise(float x, float y, int period, uint32_t seed) {
    const float u = x * float(period);
    const float v = y * float(period);
    const uint32_t key_x = noise_key(seed);
    const uint32_t key_y = noise_key(seed ^ 0x5BD1E995);
    float nearest = 9;
    for (int j = floor_to<int>(v) - 1; j <= floor_to<int>(v) + 1; ++j) {
        for (int i = floor_to<int>(u) - 1; i <= floor_to<int>(u) + 1; ++i) {
            const int a = remainder_of(i, period);
            const int b = remainder_of(j, period);
            // The hash uses the wrapped cell but the position the unwrapped one, so distances stay
            // right across the seam.
            const float to_x = float(i) + unit_hash(a, b, key_x) - u;
            const float to_y = float(j) + unit_hash(a, b, key_y) - v;
            nearest = std::min(nearest, to_x * to_x + to_y * to_y);
        }
    }
    return std::sqrt(nearest);
}
