#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/embedded.h"
#include "levels/levels_lines.h"
#include "levels/levels_parse.h"
#include "levels/levels_texts.h"

namespace {

// Six by four cells with a pool of acid; `lines` follow the grids.
std::string small_text(std::string_view lines) {
    // Name and size take two lines, and each of the four grids a heading and four rows: 2 + 4 * 5
    // = 22. The floods and drains below count on the liquid being in columns 3 and 4 of rows 1 and
    // 2.
    return fmt::format(
        "name TRY\nsize 6 4\ntiles\n######\n#..~~#\n#..~~#\n######\n"
        "floor\n000000\n000000\n000000\n000000\nceil\naaaaaa\naaaaaa\naaaaaa\naaaaaa\n"
        "style\n999999\n999999\n999999\n999999\n{}",
        lines);
}

// An empty result means that the text was read.
std::string error_of(std::string_view text) {
    const auto level = level_parse(text, 1);
    return level ? "" : level.error();
}

}  // namespace

TEST(LevelText, AllSectorsOfTheProgramAreRead) {
    // This number has to be changed whenever a sector is added or removed.
    EXPECT_EQ(embedded_files("levels").size(), 17);
    for (uint32_t index = 0; index < 96; ++index) {
        const auto text = level_text_by_index(index);
        // Numbers need not follow one another; those without a text are passed over.
        if (!text) continue;
        const auto level = level_parse(*text, index);
        ASSERT_TRUE(level) << index << ": " << level.error();
        EXPECT_TRUE(level->exit) << index;
        EXPECT_FALSE(level->things.empty()) << index;
    }
}

TEST(LevelText, LinesAreReadOrNamed) {
    // The last word of a lamp depends on order: shaft is taken after aim but not before it. Doors
    // test the size of numbers: a single cell at the largest int is read, though it lies beyond
    // the map, and must not overflow a loop counting up to it. A door over about 100,000,000 by
    // 100,000,000 cells is refused before its cells would fill the memory. The hole at 3.5, 1.5 is
    // over liquid, the one at 1.5, 1.5 is not.
    const std::pair<const char*, bool> cases[] = {
        {"spawn arsenal:champion:giant 1.5 1.5",                       true },
        {"spawn grey::giant 1.5 1.5",                                  false},
        {"spawn warrior:common:giant 1.5 1.5",                         false},
        {"cache rockets 1.5 1.5",                                      true },
        {"cache grey 1.5 1.5",                                         false},
        {"vault nailgun 1 1 180",                                      true },
        {"prop chain 1.5 1.5 0 1 breaker",                             false},
        {"prop crate 1.5 1.5 0 1 lamp",                                true },
        {"titan arch 2 2 180 route 1 1 2 2 boss",                      true },
        {"titan arch 2 2 route",                                       false},
        {"zone 1 1 2 2 COLD STORE",                                    true },
        {"zone 1 1 2 2",                                               false},
        {"wave 1 health 1.5 1.5",                                      false},
        {"look 90",                                                    false},
        {"start 1 2",                                                  false},
        {"lamp 1 1 82 FF1808 2.6 640 10 beacon aim 1 -0.2 0 24 shaft", true },
        {"lamp 1 1 82 FF1808 2.6 640 10 shaft aim 1 -0.2 0 24",        false},
        {"lamp 1 1 82 FF1808 2.6 640 10 wire -g2",                     true },
        {"lamp 1 1 82 FF1808 2.6 640 10 wire g",                       false},
        {"door 1 1 1 2 z closet 2 rise",                               true },
        {"door 2147483647 1 2147483647 1 x",                           true }, // beyond the map
        {"door 1 1 1 2 z gate 0",                                      false},
        {"door 0 0 99999999 99999999 z",                               false},
        {"door 1 1 1 2 z guard 4",                                     false},
        {"slab 1 64 5 1 1 1 2",                                        true },
        {"slab 1 64 5 1 1 1",                                          false},
        {"drain 1 hole 3.5 1.5 valve 1.5 1.5 270 secs 7",              true },
        {"drain 1 hole 1.5 1.5 valve 1.5 1.5 270",                     false},
        {"hoist 2 1.5 96 90 4",                                        false},
        {"crane 2 1.5 96 90",                                          true },
        {"crane 3 1.5 96 90",                                          false}, // over the pool
        {"nothing 1 2",                                                false},
    };
    for (const auto& [line, is_read] : cases) {
        const std::string error = error_of(small_text(line));
        EXPECT_EQ(error.empty(), is_read) << line << ": " << error;
        if (!is_read) {
            // The parser must name the appended line even if the fault shows in how it fits the
            // map, as with a drain over dry ground.
            EXPECT_TRUE(error.starts_with("line 23: ")) << error;
        }
    }
}

TEST(LevelText, ASpoiltHeaderSaysWhereItIs) {
    constexpr const char* MISSING = "size or one of the four grids is missing";
    // A row that is too short is reported at its own line, here the fourth, while a text that ends
    // within a grid has no line to name. In the sixth case the size changes after the tiles were
    // read, so that grid no longer counts. Grids are numbered from 0, which makes the floor grid
    // 1.
    const std::pair<const char*, const char*> cases[] = {
        {"size 6",                                                     "line 1: size needs two numbers"},
        {"size 3 1\nsky 300",                                          "line 2: sky needs a number"    },
        {"size 3 2\ntiles\n###\n##",                                   "line 4: row is 2 wide, not 3"  },
        {"size 3 2\ntiles\n###",                                       "grid ends early"               },
        {"size 3 1\ntiles\n###",                                       MISSING                         },
        {"size 2 1\ntiles\n..\nsize 1 1\nfloor\n0\nceil\n0\nstyle\n0", MISSING                         },
        {"size 1 1\ntiles\n.\nfloor\n.\nceil\n0\nstyle\n0",            "bad character in grid 1 at 0,0"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(error_of(text), error);
}

TEST(LevelText, APoolFloodsWhatHangsTogether) {
    // The drain's number is 3, yet its pool is the first in the list, so the two must not be mixed
    // up.
    const auto level = level_parse(small_text("drain 3 hole 3.5 1.5 valve 1.5 1.5 270"), 1);
    ASSERT_TRUE(level);
    const Pool& pool = level->pools.at(0);
    // The hole names a single cell, and the pool spreads from there to the four that touch.
    EXPECT_EQ(pool.cells.size(), 4);
    // The surface is 104 above the bottom, at -56.
    EXPECT_EQ(pool.top, -160 + 104);
    EXPECT_EQ(pool.bottom, -160);
    EXPECT_EQ(level->props.at(pool.valve).kind, PropKind::valve);
}

TEST(LevelText, AnErrorNamesTheWordAndWhatBelongsThere) {
    // The message quotes the whole line, then the first word that does not fit, then the form the
    // line should have.
    EXPECT_EQ(error_of(small_text("pad 1 x 40")),
              "line 23: cannot read: pad 1 x 40 (not \"x\"; it is pad X Z POWER)");
    EXPECT_EQ(error_of(small_text("pad 1 1")),
              "line 23: cannot read: pad 1 1 (a word is missing; it is pad X Z POWER)");
    // Here the words are fine but the place is not, so the reason takes the place of the form. The
    // hole at 1.5, 1.5 is told as cell 1,1.
    EXPECT_EQ(error_of(small_text("drain 1 hole 1.5 1.5 valve 2 2 0")),
              "line 23: cannot read: drain 1 hole 1.5 1.5 valve 2 2 0 (drain 1: no liquid under "
              "its hole at 1,1)");
    // What follows the but is left open, so that new kinds of lines do not break this test.
    EXPECT_TRUE(
        error_of(small_text("pda 1 1 40"))
            .starts_with("line 23: cannot read: pda 1 1 40 (no line begins with \"pda\" but"));
}

// The game reads on, the build refuses.
TEST(LevelText, AuthorsHearOfWordsThatMeanNothing) {
    // Words left over at the end and misspelt ones are both covered. An empty word marks a line
    // that even the strict reader accepts, such as a zone, whose name may be any words.
    const std::pair<const char*, const char*> cases[] = {
        {"door 1 1 1 2 z lokced",            "lokced"  },
        {"door 1 1 1 2 y",                   "y"       },
        {"door 1 1 1 2 z closet 1 up",       "up"      },
        {"door 1 1 1 2 z guard 1.5 1.5 x",   "x"       },
        {"prop crate 1.5 1.5 0 1 braeker 1", "braeker" },
        {"kit kit_lmap 1.5 1.5 0 0 1",       "kit_lmap"},
        {"pad 1 1 40 9",                     "9"       },
        {"zone 1 1 2 2 COLD STORE",          ""        },
        {"kit kit_lamp 1.5 1.5 0 0 1",       ""        },
    };
    for (const auto& [line, word] : cases) {
        const std::string text = small_text(std::string("spawn grey 1.5 1.5\n") + line);
        // The lenient reader has to accept the same text, so that a slip of an author does not
        // keep a level from loading.
        EXPECT_EQ(error_of(text), "") << line;
        const auto level = level_read(text, 1, IdleWords::refuse);
        EXPECT_EQ(level.has_value(), *word == 0) << line;
        if (level) continue;
        EXPECT_EQ(level.error().line, 24) << line;
        EXPECT_NE(level.error().text.find(fmt::format("(not \"{}\"", word)), std::string::npos)
            << level.error().text;
    }
}
