#pragma once

#include <array>
#include <cstddef>
#include <string_view>

// Kinds are rows: a table has a row for each value of an enumeration, in its order, and each row
// begins with its value. A new value without a row does not compile.

namespace tables_detail {

// The compiler names a value "EventKind::fist_hit", and what is none "(EventKind)38".
template <auto Value>
constexpr bool is_named() {
    constexpr std::string_view START = "Value = ";
    const std::string_view text = __PRETTY_FUNCTION__;
    return text[text.find(START) + START.size()] != '(';
}

template <class Enum, size_t Count = 0>
constexpr size_t count_values() {
    if constexpr (is_named<Enum(Count)>())
        return count_values<Enum, Count + 1>();
    else
        return Count;
}

}  // namespace tables_detail

// How many values the enumeration has, from 0 on without a gap.
template <class Enum>
constexpr size_t ENUM_SIZE = tables_detail::count_values<Enum>();

template <class Row, size_t N, class Kind>
constexpr bool table_is_complete(const std::array<Row, N>& rows, Kind Row::*kind, size_t count) {
    for (size_t i = 0; i < N; ++i)
        if (size_t(rows[i].*kind) != i) return false;
    return N == count;
}
