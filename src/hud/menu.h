#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The texts in which the player's progress and map zoom are kept.

// Progress is one number: the sector within its cycle of eleven, and 11 for each cycle before it.
// 0 is the start of the game.
constexpr uint32_t CYCLE_SECTORS = 11;
constexpr uint32_t HIGHEST_PROGRESS = 998 * CYCLE_SECTORS + 10;  // the last sector of cycle 999

std::string progress_text_write(uint32_t progress);
uint32_t progress_text_parse(std::string_view text);

struct MapZoom {
    uint8_t radar = 0;  // 0..4
    uint8_t map = 0;    // 0..3

    bool operator==(const MapZoom&) const = default;
};
std::string zoom_text_write(MapZoom zoom);
MapZoom zoom_text_parse(std::string_view text);
