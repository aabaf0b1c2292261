#pragma once

#include <cstdint>

// Draws whose order is part of the behaviour: the same state gives the same game everywhere.

// The generator of the game and of whatever has a random state of 32 bits. The state must not be 0.
constexpr uint32_t random_bits(uint32_t& state) {
    state ^= state << 13;
    state ^= state >> 17;
    state ^= state << 5;
    return state;
}

// The top 24 bits as a number from 0 up to, but not including, 1.
constexpr float unit_of_bits(uint32_t bits) {
    return float(bits >> 8) * 0x1p-24f;
}

constexpr float random_unit(uint32_t& state) {
    return unit_of_bits(random_bits(state));
}

// A plainer generator for what only the eye sees. Any state will do.
constexpr uint32_t effect_bits(uint32_t& state) {
    return state = state * 1664525u + 1013904223u;
}

constexpr float effect_unit(uint32_t& state) {
    return unit_of_bits(effect_bits(state));
}

// Sectors are drawn from 64 bits: SplitMix64.
constexpr uint64_t SPLITMIX_STEP = 0x9e3779b97f4a7c15;

constexpr uint64_t mix64(uint64_t z) {
    z = (z ^ z >> 30) * 0xbf58476d1ce4e5b9;
    z = (z ^ z >> 27) * 0x94d049bb133111eb;
    return z ^ z >> 31;
}

constexpr uint64_t splitmix_once(uint64_t value) {
    return mix64(value + SPLITMIX_STEP);
}

constexpr uint64_t splitmix_draw(uint64_t& state) {
    return mix64(state += SPLITMIX_STEP);
}
