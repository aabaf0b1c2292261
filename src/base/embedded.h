#pragma once

#include <span>
#include <string_view>

// A file that the build made and linked into the program.
struct EmbeddedFile {
    std::string_view name;  // without folder, "grey.txt"
    std::string_view bytes;
};

// The files of one family, sorted by name: "levels", "rigs", "models", "textures", "shader",
// "sounds".
std::span<const EmbeddedFile> embedded_files(std::string_view family);

// The bytes of one file, empty when there is none of that name.
std::string_view embedded_file(std::string_view family, std::string_view name);
