#pragma once

#include <string>

// The window's icon from its letter picture: 64 x 64 words 0xAARRGGBB, lowest byte first.
std::string icon_pixels(const std::string& path);
