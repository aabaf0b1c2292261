#pragma once

#include <string>

#include "gfx/view.h"

// The page that lies over the game's picture, 1280 x 720.
Canvas page_clear();

// Over a grey picture.
void page_save(Canvas& page, const std::string& path);
