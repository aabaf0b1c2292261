#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "levels/levels.h"

// The sectors that people have drawn: 0 to 10 are the campaign, 90 to 95 arenas to try things in.

std::optional<std::string_view> level_text_by_index(uint32_t index);

// As its text gives it.
std::optional<std::string_view> level_name_by_index(uint32_t index);

// The name that players read. Of generated sectors only the level itself knows it.
std::string_view sector_display_name(const Level& level);
std::string_view sector_display_name(uint32_t index);
