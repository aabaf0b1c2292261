#pragma once

#include <cstdint>

#include "base/numbers.h"
#include "base/random.h"
#include "textures/texture.h"

// Colours as words 0x00RRGGBB.

// Each channel is cut to a whole number from 0 to 255.
inline uint32_t rgb(float r, float g, float b) {
    const auto channel = [](float value) { return uint32_t(truncate_to<uint8_t>(value)); };
    return channel(r) << 16 | channel(g) << 8 | channel(b);
}

// each(channel) for all three, held to 255.
template <class Each>
uint32_t rgb_each(uint32_t colour, Each each) {
    uint32_t out = 0;
    for (const int shift : {16, 8, 0}) {
        const uint32_t channel = each(colour >> shift & 255);
        out |= (channel > 255 ? 255 : channel) << shift;
    }
    return out;
}

// In steps of 1/256.
inline uint32_t rgb_scaled(uint32_t colour, uint32_t scale) {
    return rgb_each(colour, [scale](uint32_t channel) { return channel * scale >> 8; });
}
inline uint32_t rgb_scaled(uint32_t colour, float scale) {
    return rgb_scaled(colour, uint32_t(clamp(scale, 0, 2) * 256));
}

// Towards the other colour, by a share that is held to 0 .. 1.
inline uint32_t rgb_mixed(uint32_t colour, uint32_t other, float share) {
    share = clamp(share, 0, 1);
    const auto channel = [&](int shift) {
        return mix(float(colour >> shift & 255), float(other >> shift & 255), share);
    };
    return rgb(channel(16), channel(8), channel(0));
}

// Uneven brightness: each texel in turn is scaled by a random factor.
struct Jitter {
    uint32_t state;
    float base;
    float spread;

    uint32_t operator()(uint32_t colour) {
        return rgb_scaled(colour, base + spread * random_unit(state));
    }
};

// Texel by texel, row by row from the top.
template <class Texel>
Texture texture_paint(size_t width, size_t height, Texel texel) {
    Texture texture{.width = width};
    texture.texels.reserve(width * height);
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x) texture.texels.push_back(texel(int(x), int(y)));
    return texture;
}

// All texels but the transparent ones.
inline void texture_brightness_jitter(Texture& texture, uint32_t seed, float base, float spread) {
    Jitter jitter{seed, base, spread};
    for (uint32_t& texel : texture.texels)
        if (texel != TRANSPARENT) texel = jitter(texel);
}
