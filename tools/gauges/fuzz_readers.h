#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Readers that meet bytes from elsewhere, and good examples of what they read. Each round spoils
// one of the examples, always in the same way, and sometimes makes noise instead.
struct FuzzReader {
    std::string_view name;
    std::vector<std::string> examples{};
    bool (*read)(const std::string& bytes);  // whether it was accepted; harm ends the program
};
std::vector<FuzzReader> fuzz_readers();

std::string fuzz_input(const FuzzReader& reader, uint64_t round);
