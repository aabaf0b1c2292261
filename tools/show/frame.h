#pragma once

#include <string>

struct Game;

// Saves what the local marine sees as a PNG file.
void frame_save(Game& game, const std::string& file);
