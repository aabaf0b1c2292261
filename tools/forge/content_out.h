#pragma once

#include <string>
#include <string_view>
#include <vector>

struct ContentFile {
    std::string name;  // "grey.txt"
    std::string bytes;
};

// Empty when there is no such file.
std::string file_bytes(const std::string& path);

// Writes the files into `out`/`family` and beside it the assembler source that links them into the
// program. Files that are already as they should be are left alone. Ends the program when the disk
// refuses.
void content_write(const std::string& out, std::string_view family, std::vector<ContentFile> files);
