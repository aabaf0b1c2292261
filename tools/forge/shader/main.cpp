#include <filesystem>
#include <fstream>
#include <iterator>

#include "content_out.h"

// forge_shader OUT ASSETS: the shader goes into the program as it is written.
int main(int, char** words) {
    std::vector<ContentFile> files;
    for (const auto& entry : std::filesystem::directory_iterator(words[2])) {
        if (entry.path().extension() != ".wgsl") continue;
        std::ifstream file(entry.path(), std::ios::binary);
        files.push_back({entry.path().filename(), {std::istreambuf_iterator<char>(file), {}}});
    }
    content_write(words[1], "shader", std::move(files));
}
