#pragma once

#include <string>

// The shader, behind all constants that it shares with the program. SOFTWARE: a processor draws for
// want of a card. SMOOTH: the picture has the window's size instead of large pixels.
std::string shader_text(bool software, bool smooth);
