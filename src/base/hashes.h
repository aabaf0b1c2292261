#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string_view>

// Numbers that look random but follow from what they are made of.

// FNV-1a. A longer text can come in pieces: the last result is the next start.
constexpr uint32_t FNV_START_32 = 2166136261;
constexpr uint64_t FNV_START_64 = 0xcbf29ce484222325;

constexpr uint32_t fnv_32(std::string_view bytes, uint32_t hash = FNV_START_32) {
    for (const char byte : bytes) hash = (hash ^ uint8_t(byte)) * 16777619;
    return hash;
}

constexpr uint64_t fnv_64(std::string_view bytes, uint64_t hash = FNV_START_64) {
    for (const char byte : bytes) hash = (hash ^ uint8_t(byte)) * 0x100000001b3;
    return hash;
}

// For places of the grid: start with FNV_START_32, add one value after the other, finish, and take
// the result as a number from 0 to 1.
constexpr uint32_t grid_hash(uint32_t hash, uint32_t value) {
    hash = (hash ^ value) * 16777619;
    return hash ^ hash >> 13;
}
constexpr uint32_t grid_hash_finish(uint32_t hash) {
    hash *= 0x85ebca6b;
    return hash ^ hash >> 16;
}
constexpr float grid_hash_unit(uint32_t hash) {
    return float((hash & 0xffff) ^ hash >> 16) / 65535;
}

// For the points of a noise: 24 bits from a place and a key. A noise's seed gives its key.
constexpr uint32_t noise_key(uint32_t seed) {
    return seed * 0x9e3779b9;
}
constexpr uint32_t noise_hash_finish(uint32_t hash) {
    hash = (hash ^ hash >> 15) * 739982445;
    hash = (hash ^ hash >> 12) * 695872825;
    return hash >> 8 ^ hash >> 23;
}
constexpr uint32_t noise_hash(int32_t i, int32_t j, uint32_t key) {
    return noise_hash_finish((uint32_t(i) * 668265261 ^ key) ^ uint32_t(j) * 374761393);
}

// What a drop or a prop holds: two values that name it, such as its place in the list and its kind.
constexpr uint32_t loot_hash(uint32_t a, uint32_t b) {
    const uint32_t hash = a * 0x85ebca6b ^ b * 0x9e3779b9;
    return (hash ^ hash >> 15) * 0x2545f491;
}

// SipHash-1-3 with a key of zeros.
uint64_t stable_hash_bytes(std::string_view bytes);

// The bytes of one field of `stable_hash`: numbers as they lie in memory, texts closed by 0xff,
// arrays behind their length.
template <class T>
size_t stable_field(char* out, const T& field) {
    static_assert(std::is_arithmetic_v<T>);
    std::memcpy(out, &field, sizeof field);
    return sizeof field;
}
inline size_t stable_field(char* out, std::string_view text) {
    std::memcpy(out, text.data(), text.size());
    out[text.size()] = char(0xff);
    return text.size() + 1;
}
template <class T, size_t N>
size_t stable_field(char* out, const std::array<T, N>& values) {
    const size_t length = stable_field(out, uint64_t(N));
    std::memcpy(out + length, values.data(), sizeof values);
    return length + sizeof values;
}

// stable_hash(marine.id, std::string_view("gun"), step). The types count: 1 as a byte and as a word
// differ. At most 256 bytes in all.
template <class... Fields>
uint64_t stable_hash(const Fields&... fields) {
    char bytes[256];
    size_t length = 0;
    ((length += stable_field(bytes + length, fields)), ...);
    return stable_hash_bytes({bytes, length});
}
