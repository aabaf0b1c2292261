#pragma once

#include <string>

struct Game;
struct View;

// Saves what the local marine sees as a PNG file.
void frame_save(Game& game, const std::string& file);

// The same without a graphics card. Gives the view, to draw more with it.
View plain_frame_save(const Game& game, const std::string& file);
