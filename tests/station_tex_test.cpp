/*
 * Decodes the station's texture pack for several looks and checks the glow and the colours of its
 * layers. The texels in colours are places in a palette, so a tint can change the palette alone.
 * Layers are known here by number only: below 30 nothing glows, and 32 and 33 are the liquids.
 */
#include "textures/station_tex.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Mean light of a layer, 0 to 255.
float brightness(const StationTexture& texture) {
    float sum = 0;
    for (const uint8_t place : texture.colours) {
        const Vec3& colour = texture.palette[place];
        // The weights add up to 1, so white stays at 255.
        sum += 0.3f * colour.x + 0.59f * colour.y + 0.11f * colour.z;
    }
    return sum / float(texture.colours.size());
}

}  // namespace

// A glow tells the player to shoot or to run: no wall, floor or ceiling may have one.
TEST(StationTextures, GlowOnlyOnDoorsLiquidsAndHatches) {
    const auto textures = station_pack_decode(0);
    ASSERT_EQ(textures.size(), 38);
    for (size_t layer = 0; layer < textures.size(); ++layer) {
        const auto& glow = textures[layer].glow;
        const auto lit =
            size_t(std::ranges::count_if(glow, [](uint8_t texel) { return texel > 127; }));
        const bool is_liquid = layer == 32 || layer == 33;
        // Liquids may glow all over, the other layers from 30 on at one texel in a hundred. The
        // division rounds down: of 4096 texels, 40 may be lit.
        const size_t most = is_liquid ? glow.size() : layer < 30 ? 0 : glow.size() / 100;
        EXPECT_LE(lit, most) << layer;
        EXPECT_EQ(lit > 0, layer >= 30) << layer;
    }
}

TEST(StationTextures, TakeTheTintOfTheirSector) {
    struct Case {
        uint32_t look;
        uint32_t same_as;
    };
    const auto painted = station_pack_decode(0);
    for (auto [look, same_as] : {
             Case{2,  0},
             Case{10, 0},
             Case{90, 0},
             Case{13, 1},
             Case{6,  7},
             Case{9,  3}
    }) {
        const auto textures = station_pack_decode(look);
        const auto others = station_pack_decode(same_as);
        for (size_t layer = 0; layer < textures.size(); ++layer) {
            EXPECT_EQ(textures[layer].palette, others[layer].palette) << look;
            // A tint may change the hue but not the light, which has to stay within half a step of
            // 255.
            EXPECT_NEAR(brightness(textures[layer]), brightness(painted[layer]), 0.5f) << look;
        }
        EXPECT_EQ(textures[32].palette, painted[32].palette);
    }
    // Without this, a decoder that ignored the look would pass everything above.
    EXPECT_NE(station_pack_decode(1)[3].palette, painted[3].palette);
}
