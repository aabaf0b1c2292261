/*
 * Reads one nested text in full, then checks that malformed texts are refused with line and
 * column.
 */
#include "base/json.h"

#include <gtest/gtest.h>

TEST(Json, IsReadOrRefusedWithItsPlace) {
    const auto json =
        json_read(R"( {"a": [1, -2.5e3, "x\u00e9\n"], "b": {"c": 18446744073709551615}} )");
    ASSERT_TRUE(json);
    EXPECT_EQ(std::get<std::string>((*json_list(*json_member(*json, "a")))[2].value), "x\u00e9\n");
    // The largest 64-bit number would be rounded if it passed through a double.
    EXPECT_EQ(json_whole(*json_member(*json, "b"), "c"), UINT64_MAX);
    for (const std::string_view wrong :
         {"", "{", "[1,]", "[1 2]", "{\"a\"}", "\"a", "tru", "1 2", "[\"\\x\"]", "nan"})
        EXPECT_FALSE(json_read(wrong)) << wrong;
    EXPECT_EQ(json_read("[1,\n  ?]").error(), "line 2, column 3: a value is missing");
    // Deep nesting must end in an error, not in an exhausted stack.
    EXPECT_FALSE(json_read(std::string(100000, '[')));
}
