#pragma once

#include <cstdint>

// Randomness for computed pictures, the same on every machine. All three repeat with a period of 1
// along x and y, where `period` cells lie.

// 0 to 1. Each further octave has cells half as wide and half the weight.
float texture_noise_fbm(float x, float y, int period, int octaves, uint32_t seed);

// The same, but coarser: it has a value at each corner of a cell instead of a slope.
float texture_value_noise_fbm(float x, float y, int period, int octaves, uint32_t seed);

// Distance to the nearest of the points that each cell has one of, in cells.
float texture_cell_noise(float x, float y, int period, uint32_t seed);
