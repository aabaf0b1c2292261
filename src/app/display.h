#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/main_options.h"
#include "app/screen.h"
#include "base/instants.h"
#include "gfx/view.h"
#include "render/render.h"
#include "render_scene/frame_fill.h"

constexpr uint32_t MOST_LOST_CARDS = 3;

// The window and what draws into it: a graphics card, or without a renderer the processor.
struct Display {
    Screen screen{};
    std::optional<Renderer> renderer{};  // gone before its window is
    Frame frame{};                       // that the card drew last
    FrameMemory memory{};
    bool cpu = false;     // the player wants no card
    uint32_t rows = 270;  // of the card's picture, until the look tells another
    uint32_t lost_cards = 0;
    std::string lost_name{};  // of the last one, and why it failed
    std::string lost_reason{};
    Instant drawn{};  // the last picture was ready to be shown
};

// The card that draws into a window; without one the console says why.
std::optional<Renderer> renderer_for_window(GameWindow& window, uint32_t rows);

Display display_open(const LaunchOptions& options);

// Another window takes the place of this one, with a renderer of its own.
void display_toggle_fullscreen(Display& display);

// Shows the game, then takes in what the player does. A card that has failed is opened anew, three
// times in a run; after that the processor draws.
void display_draw(Display& display, const LookPanel& look, View& view, const Game& game);
