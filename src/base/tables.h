#pragma once

#include <array>
#include <cstddef>
#include <string_view>
#include <utility>

// Kinds are rows: a table has a row for each value of an enumeration, in its order, and each row
// begins with its value. With the check below it, a new value without a row does not compile:
//
//     constexpr auto PICKUP_RIGS = std::to_array<PickupRig>({
//         {PickupKind::health, "item_health"},
//         {PickupKind::armour, "item_armor" },
//     });
//     static_assert(table_is_complete(PICKUP_RIGS, &PickupRig::kind));

namespace tables_detail {

// The compiler calls a value "EventKind::fist_hit", and what is none "(EventKind)38".
template <auto Value>
constexpr std::string_view value_text() {
    constexpr std::string_view START = "Value = ";
    std::string_view text = __PRETTY_FUNCTION__;
    text.remove_prefix(text.find(START) + START.size());
    return text.substr(0, text.find_first_of(";]"));
}

template <class Enum, size_t Count = 0>
constexpr size_t count_values() {
    if constexpr (value_text<Enum(Count)>()[0] != '(')
        return count_values<Enum, Count + 1>();
    else
        return Count;
}

template <class Enum, size_t... I>
constexpr auto value_names(std::index_sequence<I...>) {
    return std::to_array<std::string_view>(
        {value_text<Enum(I)>().substr(value_text<Enum(I)>().rfind(':') + 1)...});
}

}  // namespace tables_detail

// How many values the enumeration has, from 0 on without a gap.
template <class Enum>
constexpr size_t ENUM_SIZE = tables_detail::count_values<Enum>();

// What the code calls them: "fist_hit", "pellet_hit" ...
template <class Enum>
constexpr auto ENUM_NAMES =
    tables_detail::value_names<Enum>(std::make_index_sequence<ENUM_SIZE<Enum>>());

// Hand in how many rows there are where the last values are no kinds, like MachineKind::none.
template <class Row, size_t N, class Kind>
constexpr bool table_is_complete(const std::array<Row, N>& rows, Kind Row::*kind,
                                 size_t count = ENUM_SIZE<Kind>) {
    for (size_t i = 0; i < N; ++i)
        if (size_t(rows[i].*kind) != i) return false;
    return N == count;
}
