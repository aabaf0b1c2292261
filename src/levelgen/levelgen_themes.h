#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "base/few.h"

// The eight kinds of places that sectors are drawn as.

template <size_t N>
using Words = Few<std::string_view, N>;

struct Theme {
    // Surfaces. The first of the rooms' fills the rock around them too.
    Few<uint8_t, 3> room_styles{};
    Few<uint8_t, 3> hall_styles{};
    uint8_t corridor_style = 0;
    uint8_t boss_style = 0;
    uint8_t relief_style = 0;  // walls, pillars and steps within rooms
    uint8_t liquid_style = 0;  // 0: the place is dry

    std::array<std::string_view, 3> lamp_colours{};

    Words<6> machines{};
    Words<5> heavy_machines{};
    std::string_view giant;
    // It has several times the health of the others: no champion, and more supplies in its hall.
    bool giant_is_tough = false;
    Words<6> props{};
    Words<6> kits{};

    Words<7> nouns{};  // of the sector's title
    Words<12> room_names{};
    Words<5> hall_names{};
    Words<3> giant_hall_names{};

    bool outdoor = false;
    bool narrow = false;  // small rooms, low ceilings
};

extern const std::array<Theme, 8> SECTOR_THEMES;
extern const std::array<std::string_view, 20> SECTOR_ADJECTIVES;
