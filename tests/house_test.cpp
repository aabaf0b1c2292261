#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <set>
#include <string>
#include <vector>

#include "platform/files.h"
#include "temporary_folder.h"

namespace fs = std::filesystem;

namespace {

// A folder includes headers of its own row and of the rows before it. The layer to the outside
// stands apart: what simulates the game must not see it.
// clang-format off
const std::vector<std::set<std::string>> ROWS = {
    {"base"},
    {"levels", "rigs", "textures"},
    {"game", "enemies", "levelgen", "bot"},
    {"gfx", "scene", "lobby_server"},
    {"hud"},
    {"render_scene", "audio", "net", "online"},
    {"plain", "render", "report"},
    {"app"},
};
// clang-format on
constexpr size_t PLATFORM_ROW = 3;

// Who draws a frame knows no game, not even its records.
const std::set<std::string> SIMULATION = ROWS[2];

// Headers with nothing but shared records are open to everybody.
const std::set<std::string> RECORDS = {
    "levels/levels.h", "game/player.h",    "enemies/machine.h", "game/records.h",
    "game/game.h",     "game/inputs.h",    "game/snapshot.h",   "game/settings.h",
    "enemies/spine.h", "enemies/titans.h", "enemies/kinds.h",
};

size_t row_of(const std::string& folder) {
    for (size_t row = 0; row < ROWS.size(); ++row)
        if (ROWS[row].contains(folder)) return row;
    ADD_FAILURE() << "src/" << folder << " has no place in the house yet";
    return 0;
}

bool may_include(const std::string& folder, const std::string& header) {
    const std::string other = header.substr(0, header.find('/'));
    if (folder == "render" && SIMULATION.contains(other)) return false;
    if (folder == other || RECORDS.contains(header)) return true;
    if (folder == "platform") return other == "base";
    return (other == "platform" ? PLATFORM_ROW : row_of(other)) <= row_of(folder);
}

}  // namespace

TEST(House, IncludesPointDownwards) {
    const fs::path source = program_folder()->parent_path().parent_path() / "src";
    int includes = 0;
    for (const auto& file : fs::recursive_directory_iterator(source)) {
        if (!file.is_regular_file()) continue;
        const std::string folder = *fs::relative(file, source).begin();
        std::ifstream text(file.path());
        for (std::string line; std::getline(text, line);) {
            if (!line.starts_with("#include \"")) continue;
            const std::string header = line.substr(10, line.find('"', 10) - 10);
            EXPECT_TRUE(may_include(folder, header)) << file.path() << " includes " << header;
            ++includes;
        }
    }
    EXPECT_GT(includes, 0);
}

// What a copied build folder was configured for is the old house. A link to the house is the house.
TEST(House, IsConfiguredAfreshWhereItHasMovedTo) {
    const TemporaryFolder house;
    const fs::path build = house.path / "build/release";
    const fs::path tools = program_folder()->parent_path().parent_path() / "tools";
    fs::create_directories(build);
    fs::create_directory_symlink(house.path, house.path / "link");
    std::ofstream(build / "build.ninja") << "\n";
    std::ofstream(house.path / "script") << fmt::format(
        "house='{}'; . '{}/house.sh'; cmake() {{ [ $1 != --fresh ] || exit 7; }}; build",
        house.path.string(), tools.string());
    const std::string command = fmt::format("bash '{}/script'", house.path.string());
    const auto configured_for = [&](const fs::path& old) {
        std::ofstream(build / "CMakeCache.txt")
            << "CMAKE_HOME_DIRECTORY:INTERNAL=" << old.string() << "\n";
        return WEXITSTATUS(std::system(command.c_str()));
    };
    EXPECT_EQ(configured_for(house.path), 0);
    EXPECT_EQ(configured_for(house.path / "link"), 0);
    EXPECT_EQ(configured_for(house.path / "gone"), 7);
    EXPECT_EQ(configured_for(build), 7);
}
