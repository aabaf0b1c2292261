#include "rig_files.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

#include "base/embedded.h"

// The program finds its content linked in. This tool runs before there is such a program, so here
// the same functions look into the folder where the forge has put the rigs.

namespace {

struct RigFile {
    std::string name;
    std::string bytes;
};

std::vector<RigFile>& rig_files() {
    static std::vector<RigFile> files;
    return files;
}

}  // namespace

void rig_files_open(const std::string& folder) {
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        std::ifstream file(entry.path(), std::ios::binary);
        rig_files().push_back({
            entry.path().filename(), {std::istreambuf_iterator<char>(file), {}}
        });
    }
}

std::string_view embedded_file(std::string_view, std::string_view name) {
    const auto found = std::ranges::find(rig_files(), name, &RigFile::name);
    return found == rig_files().end() ? std::string_view{} : found->bytes;
}

std::span<const EmbeddedFile> embedded_files(std::string_view) {
    return {};
}
