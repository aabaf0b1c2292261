/*
 * Turns pictures into the bytes and half floats that are uploaded. texture_palette_to_rgba repeats
 * a texture over a float image and passes it to texture_mips_rgba8, which writes out a level,
 * halves the image and goes on until one texel is left. The image stays in floats throughout, so
 * the rounding to bytes in one level does not add to that of the next.
 */
#include "textures/texture_upload.h"

#include <algorithm>
#include <bit>

#include "base/numbers.h"

namespace {

uint8_t byte_of(float value) {
    // Clamped before the half is added: the most is 255.5, which still fits a byte once cut. 127.5
    // becomes 128.
    return uint8_t(clamp(value, 0, 255) + 0.5f);
}

std::vector<uint8_t> level_bytes(const std::vector<Vec4>& image) {
    std::vector<uint8_t> bytes(image.size() * 4);
    uint8_t* out = bytes.data();
    for (const Vec4& texel : image) {
        *out++ = byte_of(texel.x);
        *out++ = byte_of(texel.y);
        *out++ = byte_of(texel.z);
        *out++ = byte_of(texel.w);
    }
    return bytes;
}

Vec4 average(const Vec4& a, const Vec4& b, const Vec4& c, const Vec4& d) {
    return {0.25f * (a.x + b.x + c.x + d.x), 0.25f * (a.y + b.y + c.y + d.y),
            0.25f * (a.z + b.z + c.z + d.z), 0.25f * (a.w + b.w + c.w + d.w)};
}

// Half as wide and high, in place: a texel is written after all that read it.
void image_halve(std::vector<Vec4>& image, size_t& width, size_t& height) {
    // A side of 1 stays 1 while the other shrinks. With an odd side the last texel is dropped: 5
    // becomes 2, made from texels 0 to 3.
    const size_t w = std::max<size_t>(width / 2, 1);
    const size_t h = std::max<size_t>(height / 2, 1);
    for (size_t y = 0; y < h; ++y) {
        const Vec4* upper = &image[std::min(2 * y, height - 1) * width];
        // With one row left, `2 * y + 1` is held to row 0, which then counts twice. Neither side
        // may be 0, or the subtraction would wrap.
        const Vec4* lower = &image[std::min(2 * y + 1, height - 1) * width];
        for (size_t x = 0; x < w; ++x) {
            const size_t left = std::min(2 * x, width - 1);
            const size_t right = std::min(2 * x + 1, width - 1);
            image[y * w + x] = average(upper[left], upper[right], lower[left], lower[right]);
        }
    }
    // Only now, since the rows of the old size are read until the end of the loop.
    image.resize(w * h);
    width = w;
    height = h;
}

uint16_t half_float(float value) {
    const uint32_t bits = std::bit_cast<uint32_t>(clamp(value, 0, 60000));
    if (bits < 0x38800000) return 0;
    // Adding 0x4000 and masking moves the exponent bias from 127 to 15, and the low ten bits are
    // the mantissa. 1.0 is 0x3F800000, shifted 0x1FC00, with the sum 0x23C00, and gives 0x3C00.
    return uint16_t((((bits >> 13) + 0x4000) & 0xFC00) | ((bits >> 13) & 0x3FF));
}

}  // namespace

MipChain texture_mips_rgba8(std::vector<Vec4> image, size_t width, size_t height) {
    MipChain chain{level_bytes(image)};
    // 64 x 32 gives seven levels, the last steps being 4 x 2, 2 x 1 and 1 x 1.
    while (width > 1 || height > 1) {
        image_halve(image, width, height);
        chain.push_back(level_bytes(image));
    }
    return chain;
}

MipChain texture_palette_to_rgba(const Texture& texture, size_t width, size_t height,
                                 uint8_t (*alpha)(uint32_t colour)) {
    std::vector<Vec4> image(width * height);
    for (size_t i = 0; i < image.size(); ++i) {
        // For a 64 x 64 texture in a width of 128, texel 200 is column 72, so 8, of row 1. The
        // texture needs at least one full row, as its sides are divisors.
        const size_t x = i % width % texture.width;
        const size_t y = i / width % texture.height();
        const uint32_t colour = texture.texels[y * texture.width + x];
        // Alpha is taken from the exact colour before levels are averaged, so smaller levels get
        // partly clear edges.
        image[i] = {float(colour >> 16 & 255), float(colour >> 8 & 255), float(colour & 255),
                    float(alpha(colour))};
    }
    return texture_mips_rgba8(std::move(image), width, height);
}

std::vector<uint16_t> texels_half_float(std::span<const Vec4> texels) {
    std::vector<uint16_t> halves;
    halves.reserve(texels.size() * 4);
    for (const Vec4& texel : texels) {
        for (const float value : {texel.x, texel.y, texel.z, texel.w}) {
            halves.push_back(half_float(value));
        }
    }
    return halves;
}
