/*
 * Makes randomness that repeats with the picture and reads the words brushes share. Noise sets up
 * its octaves once and then only reads them, so one object gives the same value for the same place
 * each time.
 */
#include "picture.h"

#include <algorithm>

#include "base/hashes.h"
#include "base/numbers.h"

Noise::Noise(const Picture& picture, float cell_width, float cell_height, int octave_count,
             int seed)
    : width(float(picture.width)), height(float(picture.height)) {
    float weight = 1;
    float total = 0;
    for (int k = 0; k < octave_count; ++k) {
        // Rounded to a whole number of cells, at least 1, so the pattern closes at the edge: width
        // 128 with cells of 16 gives 8 columns, then 16.
        const int columns = round_to<int>(width / std::max(cell_width, 1.0f));
        const int rows = round_to<int>(height / std::max(cell_height, 1.0f));
        octaves.entries[octaves.count++] = {std::max(columns, 1), std::max(rows, 1), weight,
                                            noise_key(uint32_t(seed + 17 * k))};
        total += weight;
        weight *= 0.55f;
        cell_width /= 2;
        cell_height /= 2;
    }
    // Makes the weights add up to 1, so the sum keeps the range of one octave: two octaves get
    // 0.645 and 0.355.
    for (size_t k = 0; k < octaves.count; ++k) octaves.entries[k].weight /= total;
}

float Noise::operator()(float x, float y) const {
    float sum = 0;
    for (const Octave& octave : octaves) {
        const float u = x / width * float(octave.columns);
        const float v = y / height * float(octave.rows);
        const int i = floor_to<int>(u);
        const int j = floor_to<int>(v);
        const int i0 = remainder_of(i, octave.columns);
        const int j0 = remainder_of(j, octave.rows);
        const int i1 = (i0 + 1) % octave.columns;
        const int j1 = (j0 + 1) % octave.rows;
        const auto corner = [&](int a, int b) {
            return float(noise_hash(a, b, octave.key)) * 0x1p-24f;
        };
        const float along = smooth(u - float(i));
        const float down = smooth(v - float(j));
        const float top = mix(corner(i0, j0), corner(i1, j0), along);
        const float bottom = mix(corner(i0, j1), corner(i1, j1), along);
        sum += octave.weight * mix(top, bottom, down);
    }
    return sum;
}

float chance(int i, int j, int seed) {
    return float(noise_hash(i, j, noise_key(uint32_t(seed)))) * 0x1p-24f;
}

Area area_word(Words& words) {
    Area area;
    for (int* side : {&area.x, &area.y, &area.width, &area.height}) *side = words.whole();
    return area;
}

int ramp_word(const Picture& picture, Words& words) {
    const auto ramp = std::ranges::find(picture.ramps, words.word());
    // An unknown name clears words.ok and gives 0, still a valid index, so the brush can carry on
    // until surface_paint refuses the line.
    words.ok = words.ok && ramp != picture.ramps.end();
    return words.ok ? int(ramp - picture.ramps.begin()) : 0;
}
