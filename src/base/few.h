#pragma once

#include <array>
#include <cstddef>
#include <initializer_list>

// Up to N entries in place, for constant tables where a vector cannot stand.
template <class T, size_t N>
struct Few {
    std::array<T, N> entries{};
    size_t count = 0;

    constexpr Few() = default;
    constexpr Few(std::initializer_list<T> list) {
        for (const T& entry : list) entries[count++] = entry;
    }
    constexpr const T* begin() const { return entries.data(); }
    constexpr const T* end() const { return entries.data() + count; }
    constexpr size_t size() const { return count; }
    constexpr bool empty() const { return count == 0; }
    constexpr const T& operator[](size_t i) const { return entries[i]; }
};
