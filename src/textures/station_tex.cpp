/*
 * Unpacks the embedded station.bin into palettes and texel planes, then turns each layer into two
 * mip chains. station_pack_decode reads strictly forwards through take, which shortens the span it
 * is given, so the order of the reads is the file format. The tint is worked into the palette
 * during decoding; the two rgba functions only look values up. The planes are views into the
 * embedded file, not copies.
 */
#include "textures/station_tex.h"

#include <algorithm>
#include <array>

#include "base/embedded.h"
#include "base/fatal.h"
#include "textures/tints.h"

namespace {

constexpr size_t FIRST_UNTINTED = 32;  // liquids and hatches look the same everywhere

std::span<const uint8_t> take(std::span<const uint8_t>& pack, size_t length) {
    if (length > pack.size()) fatal("station.bin ends early");
    const auto piece = pack.first(length);
    pack = pack.subspan(length);
    return piece;
}

// Lowest byte first: 0x2C 0x01 gives 44 + 256 = 300.
size_t take_number(std::span<const uint8_t>& pack, size_t length) {
    size_t value = 0;
    size_t shift = 0;
    for (const uint8_t byte : take(pack, length)) {
        value |= size_t(byte) << shift;
        shift += 8;
    }
    return value;
}

// Nothing for sectors that show the colours as they were painted. Generated ones take turns.
const Mat3* tint_of(uint32_t look) {
    constexpr std::array<const Mat3*, 7> TURNS{&GREEN_TINT,  &VIOLET_TINT, &RUST_TINT, &SAND_TINT,
                                               &VIOLET_TINT, &GREEN_TINT,  &COLD_TINT};
    // Look 0 must leave here, or look - 1 would wrap round below.
    if (look == 0 || look == 2 || look == 10 || look >= 90) return nullptr;
    if (look == 6) return &COLD_TINT;
    if (look == 8 || look == 9) return &RUST_TINT;
    // Look 1 takes the first tint, look 7 the last, and look 11 the fourth, as 10 % 7 is 3.
    return TURNS[(look - 1) % TURNS.size()];
}

// As light as before; most of the painted colour shows through.
Vec3 colour_tint(const Mat3& tint, Vec3 colour) {
    const Vec3 tinted = tint * colour;
    // Brings the tinted colour back to the old luminance; the floor of 1 avoids a division by zero
    // for black.
    const float scale = luminance_of(colour) / std::max(luminance_of(tinted), 1.0f);
    const Vec3 mixed = tinted * (scale * 0.38f) + colour * 0.62f;
    return {std::min(mixed.x, 255.0f), std::min(mixed.y, 255.0f), std::min(mixed.z, 255.0f)};
}

// Texel(place) for the whole layer.
template <class Texel>
MipChain layer_mips(const StationTexture& texture, Texel texel) {
    // Width and height must not be 0. In a 64 by 64 picture, row 70 and column 100 read place 6 *
    // 64 + 36 = 420.
    std::vector<Vec4> image;
    image.reserve(STATION_WIDTH * STATION_HEIGHT);
    for (size_t row = 0; row < STATION_HEIGHT; ++row)
        for (size_t column = 0; column < STATION_WIDTH; ++column)
            image.push_back(texel(row % texture.height * texture.width + column % texture.width));
    return texture_mips_rgba8(std::move(image), STATION_WIDTH, STATION_HEIGHT);
}

float slope_value(uint8_t slope) {
    // -127 becomes 0, 0 becomes 127.5 and 127 becomes 255.
    return (float(int8_t(slope)) / 127 * 0.5f + 0.5f) * 255;
}

}  // namespace

std::vector<StationTexture> station_pack_decode(uint32_t look) {
    const std::string_view file = embedded_file("textures", "station.bin");
    std::span pack(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    take(pack, 4);  // its name
    std::vector<StationTexture> textures(take_number(pack, 4));
    for (size_t layer = 0; layer < textures.size(); ++layer) {
        StationTexture& texture = textures[layer];
        texture.width = take_number(pack, 2);
        texture.height = take_number(pack, 2);
        const size_t colours = take_number(pack, 4);
        const Mat3* tint = layer < FIRST_UNTINTED ? tint_of(look) : nullptr;
        for (size_t i = 0; i < colours; ++i) {
            const auto rgb = take(pack, 3);
            const Vec3 colour{float(rgb[0]), float(rgb[1]), float(rgb[2])};
            texture.palette.push_back(tint ? colour_tint(*tint, colour) : colour);
        }
        // The list is in file order, one byte per texel and plane.
        for (auto* plane : {&texture.colours, &texture.slopes_u, &texture.slopes_v, &texture.glow,
                            &texture.heights})
            *plane = take(pack, texture.width * texture.height);
    }
    return textures;
}

MipChain station_texture_rgba(const StationTexture& texture) {
    return layer_mips(texture, [&](size_t place) -> Vec4 {
        const Vec3& colour = texture.palette[texture.colours[place]];
        return {colour.x, colour.y, colour.z, texture.glow[place] & 128 ? 255.0f : 0.0f};
    });
}

MipChain station_texture_maps_rgba(const StationTexture& texture) {
    return layer_mips(texture, [&](size_t place) -> Vec4 {
        // Drops the glow bit and doubles the rest: 192 gives 64 * 2 = 128.
        return {slope_value(texture.slopes_u[place]), slope_value(texture.slopes_v[place]),
                float(texture.glow[place] % 128 * 2), float(texture.heights[place])};
    });
}
