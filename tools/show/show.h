#pragma once

#include <span>
#include <string>
#include <string_view>

// `show WORD ...` shows developers a part of the game. Each word lives in a file of its own and
// adds itself:
//
//     const bool added = show_add({"map", "LEVEL", "a sector as text", map_show});
//
// A name may have two words, "sound mix".

using Words = std::span<const std::string>;

struct ShowWord {
    std::string_view name;
    std::string_view arguments;  // for the list of words
    std::string_view help;
    int (*run)(Words words);  // what follows the name; gives the exit code
};

bool show_add(const ShowWord& word);
