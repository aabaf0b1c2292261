#pragma once

#include <string_view>

#include "blocks.h"

// How a recipe becomes sound.
struct Rendering {
    std::string_view name;  // random draws begin with it
    size_t variant = 0;
    float rate = 0;  // Hz
    size_t samples = 0;
    bool is_loop = false;
    float spread = 0;  // how much the variants differ
};

Signal recipe_render(const Recipe& recipe, const Rendering& how);
