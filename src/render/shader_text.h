#pragma once

#include <cstdint>
#include <string>

// Where a processor draws, the picture is worked through in squares of this many pixels a side.
constexpr uint32_t PICTURE_TILE = 16;

// The shader, behind all constants that it shares with the program. SOFTWARE: a processor draws for
// want of a card. SMOOTH: the picture has the window's size instead of large pixels.
std::string shader_text(bool software, bool smooth);
