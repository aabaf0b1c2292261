#pragma once

#include <cstdint>
#include <span>
#include <string>

// Saves a picture of 0x00RRGGBB, row by row from the top. Ends the program when the disk refuses.
void png_write(const std::string& path, std::span<const uint32_t> pixels, int width, int height);
