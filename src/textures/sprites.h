#pragma once

#include <vector>

#include "textures/texture.h"

// Pictures of things, with transparent texels round them.

enum class Sprite : uint8_t {
    grey_figure,
    robot_figure,
    beast_figure,
    bullet,
    shell,
    health,
    armour,
    shells,
    nails,
    rockets,
    cells,
    fuse,
};

// Made of simple shapes.
Texture texture_build_sprite(Sprite sprite);
Texture texture_build_marine_sprite(uint32_t colour);

Texture texture_build_plasma_ball();
Texture texture_build_lamp_glow();
Texture texture_build_planet();
Texture texture_build_vortex();

// Seven pictures of a blast, the first one the smallest.
std::vector<Texture> texture_build_explosion();
