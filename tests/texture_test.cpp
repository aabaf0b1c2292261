/*
 * Checks the tint of built texture sets, the reading of photo lists and the smaller copies of
 * surfaces. Set 0 is the plain one to compare with, and set 1 has another tint.
 */
#include "textures/texture.h"

#include <gtest/gtest.h>

#include <fmt/format.h>

#include "textures/surfaces.h"

TEST(TextureSet, SurfacesTakeTheTintAndTheRestDoesNot) {
    const TextureSet plain = textures_build_set(0);
    const TextureSet green = textures_build_set(1);
    const auto at = [](const Texture& texture, size_t x, size_t y) {
        return texture.texels[y * texture.width + x];
    };
    EXPECT_EQ(at(plain.hazard_panel, 3, 35), 0x7B8390);
    EXPECT_EQ(at(plain.hazard_panel, 3, 3), 0xBE9628);
    EXPECT_EQ(at(green.hazard_panel, 3, 3), 0xA1A35D);
    EXPECT_EQ(at(plain.ceilings[0], 26, 17), 0x76664A);
    EXPECT_NE(at(green.ceilings[0], 26, 17), 0x76664A);
    EXPECT_EQ(green.item_icon_1.texels, plain.item_icon_1.texels);
    // Sets 6 and 1 share a tint.
    EXPECT_EQ(textures_build_set(6).floors[3].texels, green.floors[3].texels);
    EXPECT_EQ(plain.photo_textures.size(), 7);
}

TEST(TextureSet, APhotoNeedsAllItsTexels) {
    const auto photos = [](size_t numbers, std::string_view first) {
        std::string text = fmt::format("# a list\r\nplate {}", first);
        for (size_t i = 1; i < numbers; ++i) text += ",7";
        return photo_list_parse(text + "\r\n");
    };
    // A photo is 12288 numbers, three to a texel, so 4096 texels. 300 is held to 255, which makes
    // the first texel 0xFF0707. Two numbers too many do no harm, but a negative or missing one
    // drops the photo.
    EXPECT_EQ(photos(12288, "300").at(0).texels[0], 0xFF0707);
    EXPECT_EQ(photos(12290, "+7").size(), 1);
    EXPECT_EQ(photos(12288, "-7").size(), 0);
    EXPECT_EQ(photos(3, "1").size(), 0);
}

TEST(TextureSet, SurfacesHaveSmallerCopies) {
    TextureSet set{
        .floors = {{.texels = std::vector<uint32_t>(25, 0x030507), .width = 5},
                   {.texels = std::vector<uint32_t>(16), .width = 4}}
    };
    set.floors[0].texels[0] = 0xFF0000;
    surfaces_add_mips(set);
    ASSERT_EQ(set.floors[0].mips.size(), 1);
    // Five texels halve to two, so the copy is 2 x 2. Its first texel averages one red and three
    // others, rounded down: (255 + 3 * 3) / 4 = 66 = 0x42. The floor of width 4 gets no copy.
    EXPECT_EQ(set.floors[0].mips[0].texels,
              (std::vector<uint32_t>{0x420305, 0x030507, 0x030507, 0x030507}));
    EXPECT_EQ(set.floors[1].mips.size(), 0);
    EXPECT_EQ(set.ceilings.size(), 0);
}
