#include "fuzz_readers.h"

#include <gtest/gtest.h>

// The short form of `show fuzz`. What does harm ends the program.
TEST(Fuzz, SpoiltBytesDoNoHarm) {
    constexpr uint64_t ROUNDS = 3000;
    for (const FuzzReader& reader : fuzz_readers()) {
        uint64_t accepted = 0;
        for (uint64_t round = 0; round < ROUNDS; ++round)
            accepted += reader.read(fuzz_input(reader, round));
        EXPECT_GT(accepted, ROUNDS / 100) << reader.name << ": spoilt beyond recognition";
        EXPECT_LT(accepted, ROUNDS) << reader.name;
    }
}
