#pragma once

#include <cstdint>

// The textures of the station lie in one array: where each kind begins.
struct WallLayers {
    int special = 0;
    int wall = 3;
    int floor = 12;
    int ceiling = 21;
    int door1 = 30;
    int door2 = 31;
    int panel = 34;
};
constexpr WallLayers LEVEL_LAYER_BASES{};

constexpr bool layer_is_rock(const WallLayers& layers, int layer) {
    return layer == layers.wall + 7 || layer == layers.wall + 8;
}

// Of a cell: the others are built.
constexpr bool style_is_rock(uint8_t style) {
    return style >= 7;
}

// The side of a step: stone and rock go on, everything else shows the plates under the floor.
constexpr int riser_layer(const WallLayers& layers, uint8_t style) {
    const bool own = style == 2 || style == 7 || style == 8;
    return own ? layers.wall + style : layers.special + 2;
}
