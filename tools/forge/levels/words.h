#pragma once

#include <string_view>

// The words of a line, one after the other. After the first fault all further ones are empty or
// zero, and `ok` tells.
struct Words {
    std::string_view rest;
    bool ok = true;

    std::string_view word();
    int whole();
    bool more();
};

std::string_view trimmed(std::string_view text);

// Takes the text up to the separator off the front of `rest`.
std::string_view piece_before(std::string_view& rest, char separator);
