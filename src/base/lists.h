#pragma once

#include <algorithm>

// Whether the list has the value.
constexpr bool list_has(const auto& list, const auto& value) {
    return std::ranges::find(list, value) != std::ranges::end(list);
}
