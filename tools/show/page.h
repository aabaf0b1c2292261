#pragma once

#include <string>

#include "gfx/view.h"

// The page that lies over the game's picture.
Canvas page_clear(size_t width = 1280, size_t height = 720);

// Over a grey picture.
void page_save(Canvas& page, const std::string& path);
