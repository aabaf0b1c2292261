/*
 * Checks the byte and half-float data made from texels for the upload, with values chosen at the
 * edges of what each format can hold.
 */
#include "textures/texture_upload.h"

#include <gtest/gtest.h>

using Bytes = std::vector<uint8_t>;

TEST(TextureUpload, LevelsAreAveragesDownToOneTexel) {
    const std::vector<Vec4> row{
        {0,      10, -0.4f, 300},
        {100,    20, 0,     300},
        {254.5f, 90, 0,     300}
    };
    const MipChain chain = texture_mips_rgba8(row, 3, 1);
    ASSERT_EQ(chain.size(), 2u);
    EXPECT_EQ(chain[0], (Bytes{0, 10, 0, 255, 100, 20, 0, 255, 255, 90, 0, 255}));
    // Only the first two texels are averaged, (0 + 100) / 2 = 50; the odd third one is left out.
    EXPECT_EQ(chain[1], (Bytes{50, 15, 0, 255}));
}

TEST(TextureUpload, SmallPicturesRepeat) {
    const Texture texture{
        .texels = {0x010203, TRANSPARENT},
          .width = 2
    };
    const auto alpha = [](uint32_t colour) -> uint8_t { return colour == TRANSPARENT ? 0 : 255; };
    const MipChain chain = texture_palette_to_rgba(texture, 4, 1, alpha);
    // A transparent texel keeps its colour and gets alpha 0.
    EXPECT_EQ(chain[0], (Bytes{1, 2, 3, 255, 255, 0, 255, 0, 1, 2, 3, 255, 255, 0, 255, 0}));
}

TEST(TextureUpload, HalfFloatsAreCut) {
    const std::vector<Vec4> texels{
        {1, 70000, 0.00001f, -5}
    };
    // 70000 is held to 60000 = 0x7B53, while the tiny and the negative value become 0.
    EXPECT_EQ(texels_half_float(texels), (std::vector<uint16_t>{0x3C00, 0x7B53, 0, 0}));
}
