#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/numbers.h"
#include "base/tables.h"
#include "base/text.h"
#include "base/vectors.h"

// Packed records. Writer and Reader have the same verbs, so that one function gives a layout for
// both directions:
//
//     void drop_bytes(auto& bytes, auto& drop) {
//         bytes.uint8(drop.id);
//         bytes.scaled16(drop.x, 4);  // steps of a quarter
//     }
//
// Numbers are little-endian. One beyond its limit is held to the limit, written or read. The reader
// stops at its first fault: bytes that are missing, a float that is not finite, an `expect` that
// does not hold. From then on it gives zeros and empty lists; the caller asks `ok` once at the end.
//
//   uint8 uint16 uint32 uint64 int32   whole numbers, flags and enumerations; the first two take
//                                      their highest value
//   float32                            as it is
//   flags                              up to eight flags in a byte, the first one lowest
//   bits                               a byte shared by fields of so many bits, the first one
//                                      lowest:
//                                      `bytes.bits(Widths<5, 3>{}, kind, rank)`
//   snorm8, unorm8                     -1..1 in steps of 1/127, 0..1 in steps of 1/255
//   scaled8, scaled16                  from 0 on, in steps of 1/scale
//   ..._down, ..._up                   the same, but not rounded to the nearest step
//   point                              6 bytes in quarter units: x and z from 0 on, y both ways
//   turn, half_turn                    an angle in 2 bytes, or in 1 from -PI to PI
//   varint                             7 bits a byte, short for small numbers
//   text                               a length byte and at most so many bytes of it
//   block, long_block                  bytes behind a count of 1 or 2 bytes
//   list                               a count byte and entries, each through the given function
//   rest                               all further bytes
//   expect                             what the reader refuses to go on without

inline std::span<const uint8_t> bytes_of(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

namespace bytes_detail {

template <class T>
constexpr int64_t number_of(T value) {
    if constexpr (std::is_enum_v<T>)
        return int64_t(std::to_underlying(value));
    else
        return int64_t(value);
}

// All values of an enumeration have to fit in.
template <class T>
constexpr bool fits(int width) {
    if constexpr (std::is_scoped_enum_v<T>) return ENUM_SIZE<T> <= size_t(1) << width;
    return true;
}

}  // namespace bytes_detail

// How many bits each field has of a byte that they share.
template <int... COUNTS>
struct Widths {};

class Writer {
public:
    static constexpr bool READS = false;

    // Empties the buffer first; its room is used again.
    explicit Writer(std::vector<uint8_t>& buffer) : out(buffer) { out.clear(); }

    void uint8(auto value, int highest = 255) { put(held(value, highest), 1); }
    void uint16(auto value, int highest = 65535) { put(held(value, highest), 2); }
    void uint32(auto value) { put(uint64_t(bytes_detail::number_of(value)), 4); }
    void uint64(uint64_t value) { put(value, 8); }
    void int32(int32_t value) { put(uint32_t(value), 4); }
    void float32(float value) { put(std::bit_cast<uint32_t>(value), 4); }

    void flags(const auto&... fields) {
        int shift = 0;
        int byte = 0;
        ((byte |= int(bool(fields)) << shift++), ...);
        put(byte, 1);
    }
    template <int... COUNTS>
    void bits(Widths<COUNTS...>, const auto&... fields) {
        static_assert((bytes_detail::fits<std::remove_cvref_t<decltype(fields)>>(COUNTS) && ...),
                      "an enumeration has outgrown its bits");
        int shift = 0;
        int64_t byte = 0;
        ((byte |= (bytes_detail::number_of(fields) & ((1 << COUNTS) - 1)) << shift,
          shift += COUNTS),
         ...);
        put(byte, 1);
    }

    void snorm8(float value) { put(round_to<int8_t>(clamp(value, -1, 1) * 127), 1); }
    void unorm8(float value) { put(round_to<uint8_t>(clamp(value, 0, 1) * 255), 1); }
    void unorm8_down(float value) { put(floor_to<uint8_t>(clamp(value, 0, 1) * 255), 1); }
    void scaled8(float value, float scale) { put(round_to<uint8_t>(value * scale), 1); }
    void scaled8_down(float value, float scale) { put(truncate_to<uint8_t>(value * scale), 1); }
    void scaled8_up(float value, float scale) { put(ceil_to<uint8_t>(value * scale), 1); }
    void scaled16(float value, float scale) { put(round_to<uint16_t>(value * scale), 2); }
    void scaled16_down(float value, float scale) { put(truncate_to<uint16_t>(value * scale), 2); }

    void point(Vec3 value) {
        put(round_to<uint16_t>(value.x * 4), 2);
        put(round_to<int16_t>(value.y * 4), 2);
        put(round_to<uint16_t>(value.z * 4), 2);
    }
    void turn(float angle) {
        const float turns = angle / TAU;
        put(round_to<uint32_t>((turns - std::floor(turns)) * 65536), 2);
    }
    void half_turn(float angle) { snorm8(angle / PI); }

    void varint(uint32_t value) {
        for (; value >= 0x80; value >>= 7) put(value | 0x80, 1);
        put(value, 1);
    }

    void text(std::string_view value, size_t most) {
        value = value.substr(0, most);
        put(value.size(), 1);
        out.insert(out.end(), value.begin(), value.end());
    }
    void block(std::span<const uint8_t> value, size_t most = 255) { counted(value, most, 1); }
    void long_block(std::span<const uint8_t> value, size_t most) { counted(value, most, 2); }
    void rest(std::span<const uint8_t> value) { out.insert(out.end(), value.begin(), value.end()); }

    void list(const auto& entries, size_t most, auto each) {
        const size_t count = std::min(entries.size(), most);
        put(count, 1);
        for (size_t i = 0; i < count; ++i) each(entries[i]);
    }

    void expect(bool) {}

private:
    std::vector<uint8_t>& out;

    void put(uint64_t value, int length) {
        for (int i = 0; i < length; ++i) out.push_back(uint8_t(value >> 8 * i));
    }
    int64_t held(auto value, int highest) {
        return clamp(bytes_detail::number_of(value), 0, highest);
    }
    void counted(std::span<const uint8_t> value, size_t most, int length) {
        value = value.first(std::min(value.size(), most));
        put(value.size(), length);
        rest(value);
    }
};

class Reader {
public:
    static constexpr bool READS = true;

    explicit Reader(std::span<const uint8_t> bytes) : left(bytes) {}

    // Nothing was wrong so far.
    bool ok() const { return !failed; }
    size_t bytes_left() const { return left.size(); }

    void uint8(auto& value, int highest = 255) { set(value, std::min<int64_t>(take(1), highest)); }
    void uint16(auto& value, int highest = 65535) {
        set(value, std::min<int64_t>(take(2), highest));
    }
    void uint32(auto& value) { set(value, take(4)); }
    void uint64(uint64_t& value) { value = take(8); }
    void int32(int32_t& value) { value = int32_t(take(4)); }
    void float32(float& value) {
        value = std::bit_cast<float>(uint32_t(take(4)));
        expect(std::isfinite(value));
        if (failed) value = 0;
    }

    void flags(auto&... fields) {
        uint64_t byte = take(1);
        ((set(fields, byte & 1), byte >>= 1), ...);
    }
    template <int... COUNTS>
    void bits(Widths<COUNTS...>, auto&... fields) {
        uint64_t byte = take(1);
        ((set(fields, byte & ((1 << COUNTS) - 1)), byte >>= COUNTS), ...);
    }

    void snorm8(float& value) { value = float(int8_t(take(1))) / 127; }
    void unorm8(float& value) { value = float(take(1)) / 255; }
    void unorm8_down(float& value) { unorm8(value); }
    void scaled8(float& value, float scale) { value = float(take(1)) / scale; }
    void scaled8_down(float& value, float scale) { scaled8(value, scale); }
    void scaled8_up(float& value, float scale) { scaled8(value, scale); }
    void scaled16(float& value, float scale) { value = float(take(2)) / scale; }
    void scaled16_down(float& value, float scale) { scaled16(value, scale); }

    void point(Vec3& value) {
        value.x = float(uint16_t(take(2))) / 4;
        value.y = float(int16_t(take(2))) / 4;
        value.z = float(uint16_t(take(2))) / 4;
    }
    void turn(float& angle) { angle = float(int16_t(take(2))) * TAU / 65536; }
    void half_turn(float& angle) { angle = float(int8_t(take(1))) * PI / 127; }

    void varint(auto& value) {
        uint64_t sum = 0;
        uint64_t byte = 0x80;
        for (int shift = 0; byte & 0x80; shift += 7) {
            expect(shift < 35);
            byte = take(1);
            sum |= (byte & 0x7f) << shift;
        }
        set(value, failed ? 0 : sum);
    }

    // Broken characters are replaced, such as one that the limit cut in two.
    void text(std::string& value, size_t most) {
        const auto piece = take_bytes(std::min<size_t>(take(1), most));
        value = text_repair({reinterpret_cast<const char*>(piece.data()), piece.size()});
    }
    void block(std::vector<uint8_t>& value, size_t most = 255) {
        copy(value, std::min<size_t>(take(1), most));
    }
    // A longer one is a fault: what follows it could not be found.
    void long_block(std::vector<uint8_t>& value, size_t most) {
        const size_t count = take(2);
        expect(count <= most);
        copy(value, failed ? 0 : count);
    }
    void rest(std::vector<uint8_t>& value) { copy(value, left.size()); }

    void list(auto& entries, size_t most, auto each) {
        entries.clear();
        for (size_t count = std::min<size_t>(take(1), most); count > 0; --count) {
            each(entries.emplace_back());
            if (failed) return entries.clear();
        }
    }

    void expect(bool holds) {
        if (holds) return;
        failed = true;
        left = {};
    }

private:
    std::span<const uint8_t> left;
    bool failed = false;

    std::span<const uint8_t> take_bytes(size_t length) {
        expect(length <= left.size());
        if (failed) return {};
        const auto piece = left.first(length);
        left = left.subspan(length);
        return piece;
    }
    uint64_t take(int length) {
        uint64_t value = 0;
        int shift = 0;
        for (const uint8_t byte : take_bytes(length)) {
            value |= uint64_t(byte) << shift;
            shift += 8;
        }
        return value;
    }
    template <class T>
    static void set(T& field, auto value) {
        field = T(value);
    }
    void copy(std::vector<uint8_t>& value, size_t length) {
        const auto piece = take_bytes(length);
        value.assign(piece.begin(), piece.end());
    }
};
