#pragma once

#include <cstdint>
#include <string>

// Starts an invisible screen of 1280 x 1024 for the windows of this process, once. It ends with the
// process.
void test_display_start();

// Sends keys and mouse movements to that screen: "key a", "mousemove_relative 10 5".
void test_display_do(const std::string& xdotool_words);

// 0x00RRGGBB, as the screen shows it now.
uint32_t test_display_pixel(int x, int y);
