#pragma once

#include <array>
#include <string_view>

constexpr size_t PANEL_GLYPH_WIDTH = 5;

// Rows from the top, a '#' for each dot. Empty rows for what the font does not have.
using PanelGlyph = std::array<std::string_view, 8>;
PanelGlyph panel_glyph(char32_t character);
