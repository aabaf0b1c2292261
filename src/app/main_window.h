#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "app/main_options.h"
#include "app/play.h"
#include "platform/window.h"

// The game in a window, until the player leaves it.
void window_run(const LaunchOptions& options);

// The window, and what lasts when it is replaced by one in another style.
struct Screen {
    WindowHandle window{};
    std::string title{};
    int width = 0;  // outside of full screen
    int height = 0;
    bool fullscreen = false;
    float interval = 0;  // seconds between pictures
};

// Paced by its monitor. Ends the program when there is no display.
Screen screen_open(const std::string& title, int width, int height);

// False when the system does not know the monitor: everything stays as it was.
bool screen_toggle_fullscreen(Screen& screen);

FrameInput screen_input(const Screen& screen);

// Shows a picture and waits for the next one's turn.
void screen_show(Screen& screen, std::span<const uint32_t> pixels, size_t width, size_t height);
