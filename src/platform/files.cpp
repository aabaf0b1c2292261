/*
 * Finds the folders the game uses, and reads and writes whole files at given paths. The data
 * folder comes from the environment, the program folder from the link /proc/self/exe. Writing goes
 * to a temporary file first, which is then renamed onto the target.
 */
#include "platform/files.h"

#include <unistd.h>

#include <fstream>
#include <iterator>
#include <system_error>

#include "platform/system.h"

namespace fs = std::filesystem;

namespace {

// An empty variable counts as unset. With only HOME set, to /home/player, this gives
// /home/player/.local/share.
std::optional<fs::path> data_home() {
    for (const char* name : {"LOCALAPPDATA", "XDG_DATA_HOME"})
        if (const auto folder = environment(name); folder && !folder->empty()) return *folder;
    if (const auto home = environment("HOME"); home && !home->empty())
        return fs::path(*home) / ".local" / "share";
    return {};
}

}  // namespace

std::optional<fs::path> data_folder_path() {
    const auto home = data_home();
    if (!home) return {};
    const fs::path folder = *home / "Vantrell";
    const fs::path former = *home / "FrontierHulk";  // its name in early versions
    std::error_code ignored;
    // The move runs only while the new folder is missing. When it fails, a later call tries again.
    if (!fs::exists(folder, ignored) && fs::is_directory(former, ignored))
        fs::rename(former, folder, ignored);
    return folder;
}

std::optional<fs::path> program_folder() {
    std::error_code error;
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    if (error) return {};
    return program.parent_path();
}

std::optional<std::string> file_read(const fs::path& path) {
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored)) return {};  // a device or pipe may never end
    std::ifstream file(path, std::ios::binary);
    if (!file) return {};
    std::string text{std::istreambuf_iterator<char>(file), {}};
    if (file.bad()) return {};
    return text;
}

std::expected<void, std::string> file_write(const fs::path& path, std::string_view text) {
    std::error_code error;
    fs::create_directories(path.parent_path(), error);  // the write tells when this failed

    // Beside the target, or the rename could cross to another disk. The process number keeps two
    // running games apart.
    fs::path fresh = path;
    fresh += ".new" + std::to_string(getpid());
    std::ofstream file(fresh, std::ios::binary);
    file.write(text.data(), std::streamsize(text.size()));
    file.close();
    // A failed stream stays failed, so this one test covers opening, writing and closing. Closing
    // flushes, and a full disk may show only there.
    const bool is_whole = bool(file);
    const int reason = errno;
    if (is_whole) fs::rename(fresh, path, error);
    if (is_whole && !error) return {};

    // Built before the removal below, which reuses the error variable.
    const std::string message =
        is_whole ? error.message() : std::generic_category().message(reason);
    fs::remove(fresh, error);
    return std::unexpected(message);
}
