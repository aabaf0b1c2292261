#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "hud/menu.h"

// What the game keeps from one run to the next, besides the look settings. A file that is missing
// or spoilt counts as empty.
struct SavedFiles {
    std::optional<std::string> name{};
    uint32_t progress = 0;
    MapZoom zoom{};
};
SavedFiles saved_files_read();

constexpr std::string_view NAME_FILE = "name.txt";
constexpr std::string_view ZOOM_FILE = "zoom.txt";

// Replaces one of them. When the disk refuses, the console says so, the old one
// stays and the game goes on.
void small_file_write(std::string_view name, std::string_view text);

// Keeps the furthest sector reached, also by another game that is open at the same time.
void progress_save(uint32_t progress);
