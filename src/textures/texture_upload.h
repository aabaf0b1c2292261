#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "base/vectors.h"
#include "textures/texture.h"

// Pictures as the graphics card wants them.

// The levels of a picture, the largest first and the last a single texel: red, green, blue and
// alpha of a byte each, row by row.
using MipChain = std::vector<std::vector<uint8_t>>;

// `image` holds x red to w alpha from 0 to 255; what lies beyond is cut.
MipChain texture_mips_rgba8(std::vector<Vec4> image, size_t width, size_t height);

// The texture laid side by side until it fills the size. The alpha follows from the colour.
MipChain texture_palette_to_rgba(const Texture& texture, size_t width, size_t height,
                                 uint8_t (*alpha)(uint32_t colour));

// As 16-bit floats, held to 0 .. 60000 and cut instead of rounded; below 2^-14 they are 0.
std::vector<uint16_t> texels_half_float(std::span<const Vec4> texels);
