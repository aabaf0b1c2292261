#pragma once

#include <expected>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Where the game keeps its few small files. Any thread.

// The player's own folder for the game, which need not exist yet. None when the system names no
// place for it.
std::optional<std::filesystem::path> data_folder_path();

// The folder of the running program.
std::optional<std::filesystem::path> program_folder();

// The whole file as it is. None when it is missing or cannot be read.
std::optional<std::string> file_read(const std::filesystem::path& path);

// Replaces the file, with missing folders made, as a whole or not at all: a full disk or a crash
// leaves the old one. Gives the system's reason when it fails.
std::expected<void, std::string> file_write(const std::filesystem::path& path,
                                            std::string_view text);
