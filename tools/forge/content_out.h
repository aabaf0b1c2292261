#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

struct ContentFile {
    std::string name;  // "grey.txt"
    std::string bytes;
};

// Empty when there is no such file.
std::string file_bytes(const std::string& path);

// Leaves a file alone that holds these bytes already, so that nothing is built again that depends
// on it. Ends the program when the disk refuses.
void file_update(const std::filesystem::path& path, std::string_view bytes);

// Writes the files into `out`/`family` and beside it the assembler source that links them into the
// program, each with `file_update`.
void content_write(const std::string& out, std::string_view family, std::vector<ContentFile> files);
