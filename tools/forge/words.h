#pragma once

#include <string_view>

// The words of a recipe's line, one after the other. After the first fault all further ones are
// empty or zero, and `ok` tells.
struct Words {
    std::string_view rest;
    bool ok = true;
    std::string_view last{};  // the word that was taken last: the wrong one after a fault

    bool more();
    std::string_view word();
    int whole();
    float number();
};
