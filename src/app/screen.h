#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "app/play.h"
#include "platform/window.h"

// The window, and what lasts when one in another style takes its place.
struct Screen {
    WindowHandle window{};
    std::string title{};
    int width = 0;  // outside of full screen
    int height = 0;
    bool fullscreen = false;
};

// Ends the program when there is no display.
Screen screen_open(const std::string& title, int width, int height);

// Drop whatever draws into the window before. Without a known monitor everything stays as it is.
void screen_toggle_fullscreen(Screen& screen);

// As many pictures a second as the monitor shows. So every window begins.
void screen_pace_by_monitor(Screen& screen);

FrameInput screen_input(const Screen& screen);

// Shows a picture and waits for the next one's turn.
void screen_show(Screen& screen, std::span<const uint32_t> pixels, size_t width, size_t height);
