/*
 * Tries the text helpers on spaces, separators, numbers and UTF-8, mostly at the edges where they
 * have to refuse or stop.
 */
#include "base/text.h"

#include <gtest/gtest.h>

#include <cstdint>

using Pieces = std::vector<std::string_view>;

TEST(Text, FallsIntoPieces) {
    EXPECT_EQ(text_trim(" \t a\u00a0b \u3000\r\n"), "a\u00a0b");
    EXPECT_EQ(text_trim(" \n"), "");
    EXPECT_EQ(text_words("  lamp 3\t4\u20054.5 "), (Pieces{"lamp", "3", "4", "4.5"}));
    // At most three pieces: the last one keeps its commas.
    EXPECT_EQ(text_split("1,,2,3", ',', 3), (Pieces{"1", "", "2,3"}));
    // An empty line counts, but the line end at the close starts no new one.
    EXPECT_EQ(text_lines("a\r\n\nb\n"), (Pieces{"a", "", "b"}));
    EXPECT_EQ(text_lines(""), Pieces{});
}

TEST(Text, NumbersAreReadWholeOrNotAtAll) {
    EXPECT_EQ(text_number<uint8_t>("+255"), 255);
    // One sign at most, no spaces, and nothing beyond the type: 256 does not fit into eight bits.
    for (const char* wrong : {"", "+", "-1", "256", "7 ", " 7", "7x", "+-7", "0x7"})
        EXPECT_FALSE(text_number<uint8_t>(wrong)) << wrong;
    EXPECT_EQ(text_number<int32_t>("-12"), -12);
    EXPECT_EQ(text_number<uint32_t>("fF8000", 16), 0xff8000);
    EXPECT_EQ(text_number<float>("-1.5e2"), -150.0f);
    for (const char* wrong : {"", ".", "inf", "nan", "1e99", "1,5", "+-1"})
        EXPECT_FALSE(text_number<float>(wrong)) << wrong;
}

TEST(Text, BrokenCharactersAreSeen) {
    EXPECT_TRUE(text_is_utf8("ПРИВЕТ \U0001f680 \ufffd"));
    // In turn: a byte that never occurs, an overlong zero, half a surrogate pair, a character cut
    // short and a stray second byte.
    for (const char* broken : {"\xff", "\xc0\x80", "\xed\xa0\x80", "\xd0", "a\x80"})
        EXPECT_FALSE(text_is_utf8(broken)) << broken;
    std::string_view text = "\xd0\x96z";
    EXPECT_EQ(text_take_character(text), U'Ж');
    EXPECT_EQ(text, "z");
    EXPECT_EQ(text_cut("Жук", 2), "Жу");
    EXPECT_EQ(text_cut("a\xff", 9), "a\xff");
}
