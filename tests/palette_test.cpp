/*
 * Checks the colours of the sectors, the cube that leads from any colour to one of them, and the
 * blending of two looks. A palette holds its colours twice, as shown and as matched. The cube is
 * built from it and packs the index of a colour and a share for mixing into each cell.
 */
#include "render/palette.h"

#include <gtest/gtest.h>

#include "render_scene/frame_look.h"

TEST(Palette, HasTheColoursAskedFor) {
    // The count asked for is kept between 19 and 256, so that an index always fits into eight
    // bits.
    for (auto [asked, given] : {
             std::pair{0,   19 },
             {16,  19 },
             {112, 112},
             {300, 256}
    }) {
        const SectorPalette palette = palette_build(3, size_t(asked), 1);
        EXPECT_EQ(palette.colours.size(), size_t(given)) << asked;
        EXPECT_EQ(palette.lab.size(), size_t(given)) << asked;
        EXPECT_EQ(palette.colours.back(), palette_accent(3));
    }
    EXPECT_EQ(palette_build(11, 64, 1).colours, palette_build(1, 64, 1).colours);
    // The shift moves what is shown, not what is matched.
    EXPECT_EQ(palette_build(0, 64, 0).lab, palette_build(0, 64, 2).lab);
    EXPECT_NE(palette_build(0, 64, 0).colours, palette_build(0, 64, 2).colours);
}

// Has to follow the layout of the cube: 40 steps a channel, with red running fastest. The power
// gives dark colours more cells: 0.1 lands on step 8 instead of 4, and 1 on the last, 39. Channels
// must lie between 0 and 1.
uint32_t cell_of(const std::vector<uint32_t>& cube, Vec3 colour) {
    const auto place = [](float channel) { return size_t(std::pow(channel, 0.7f) * 39 + 0.5f); };
    return cube[(place(colour.z) * 40 + place(colour.y)) * 40 + place(colour.x)];
}

// Each cell of the cube must lead back to a colour near its own, and mix at most half of another
// in.
TEST(Palette, TheCubeFindsEachOfItsColours) {
    const SectorPalette palette = palette_build(5, 112, 0);
    const std::vector<uint32_t> cube = palette_lookup_build(palette);
    int found = 0;
    for (const Vec3& colour : palette.colours) {
        const uint32_t cell = cell_of(cube, colour);
        EXPECT_LE(cell >> 16, 127);
        // The low eight bits are the index of the main colour, and the bits from 16 up are the
        // share of the other.
        const Vec3 shown = palette.colours[cell & 255];
        EXPECT_LT(length(shown - colour), 0.15f);
        found += shown == colour;
    }
    // Not all 112 can be met exactly, since colours close to each other may share a cell.
    EXPECT_GT(found, 80);
}

TEST(Palette, MedkitsAreRedEverywhere) {
    const Vec3 cross{1, 0.28f, 0.2f};
    for (uint32_t sector = 0; sector <= 11; ++sector) {
        const SectorPalette palette = palette_build(sector, 112, 1);
        const uint32_t cell = cell_of(palette_lookup_build(palette), cross);
        EXPECT_LT(length(palette.colours[cell & 255] - cross), 0.1f) << sector;
    }
}

TEST(FrameLook, EffectsOfOneSetFadeIn) {
    LookValues light{};
    LookValues dark{};
    light[LOOK_OUTLINE] = 1;
    light[LOOK_OUTLINE_POWER] = 70;
    light[LOOK_OUTLINE_COLOR] = 80;
    light[LOOK_TWOS] = 1;
    dark[LOOK_PALETTE] = 1;
    dark[LOOK_PALETTE_AMOUNT] = 50;
    dark[LOOK_CONTRAST] = 100;
    dark[LOOK_VOLUME] = 100;
    struct Case {
        LookIndex index;
        float at_30;
        float at_60;
    };
    const LookValues early = look_blend(light, dark, 0.3f);
    const LookValues late = look_blend(light, dark, 0.6f);
    // Amounts run in a line, so an outline of 70 is 49 at 0.3 and 28 at 0.6. An effect that only
    // one side has stays on while its amount fades, and keeps its colour of 80 instead of sliding
    // to 0. Switches without an amount change over in between, and the volume is not taken from
    // the second look at either point.
    for (auto [index, at_30, at_60] : {
             Case{LOOK_OUTLINE,        1,  1 },
             Case{LOOK_OUTLINE_POWER,  49, 28},
             Case{LOOK_OUTLINE_COLOR,  80, 80},
             Case{LOOK_TWOS,           1,  0 },
             Case{LOOK_PALETTE,        1,  1 },
             Case{LOOK_PALETTE_AMOUNT, 15, 30},
             Case{LOOK_CONTRAST,       30, 60},
             Case{LOOK_VOLUME,         0,  0 }
    }) {
        EXPECT_NEAR(early[index], at_30, 0.01f) << index;
        EXPECT_NEAR(late[index], at_60, 0.01f) << index;
    }
}
