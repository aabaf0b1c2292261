/*
 * Asks for a missing level and expects empty data.
 */
#include "base/embedded.h"

#include <gtest/gtest.h>

TEST(Embedded, AnUnknownFileIsEmpty) {
    EXPECT_TRUE(embedded_file("levels", "no such level").empty());
}
