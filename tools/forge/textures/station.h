#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The surfaces of the station: walls, floors, ceilings, doors, liquids and hatches, painted from
// assets/textures/station.txt.

struct Colour {
    uint8_t r = 0;
    uint8_t g = 0;
    uint8_t b = 0;
};

struct Surface {
    std::string name;
    int width = 0;
    int height = 0;
    std::vector<Colour> palette;
    // For each texel:
    std::vector<uint8_t> colours;  // places in the palette
    std::vector<int8_t> slopes_u;  // above 0: falls away to the right
    std::vector<int8_t> slopes_v;  // above 0: falls away downward
    std::vector<uint8_t> glow;     // bit 7 glows, the others how glossy it is
    std::vector<uint8_t> heights;  // 255 at the surface
};

// All layers, in their order. A fault in the recipes ends the program with its line.
std::vector<Surface> station_surfaces(const std::string& path);

// The pack as the game reads it.
std::string station_pack(const std::vector<Surface>& surfaces);

// Seven of them as 64 x 64 pictures in words: a name and the numbers r,g,b of each texel a line.
std::string surface_pictures(const std::vector<Surface>& surfaces);
