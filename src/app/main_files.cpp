/*
 * Keeps the player's name, progress and map zoom as small text files in the data folder. Reading
 * has no failure to report: without a folder, a file or proper UTF-8 the parsers simply get an
 * empty text.
 */
#include "app/main_files.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "net/peers.h"
#include "platform/files.h"
#include "platform/system.h"

namespace {

constexpr std::string_view PROGRESS_FILE = "progress.txt";

std::string small_file_read(std::string_view name) {
    const auto folder = data_folder_path();
    const auto text = folder ? file_read(*folder / name) : std::nullopt;
    return text && text_is_utf8(*text) ? *text : "";
}

uint32_t progress_read() {
    // A number in the file that is too high is cut to the highest there is.
    return std::min(progress_text_parse(small_file_read(PROGRESS_FILE)), HIGHEST_PROGRESS);
}

}  // namespace

SavedFiles saved_files_read() {
    SavedFiles saved;
    const std::string name = small_file_read(NAME_FILE);
    if (!text_trim(name).empty()) saved.name = player_name_clean(name);
    saved.progress = progress_read();
    saved.zoom = zoom_text_parse(small_file_read(ZOOM_FILE));
    return saved;
}

void small_file_write(std::string_view name, std::string_view text) {
    const auto folder = data_folder_path();
    if (!folder) return;
    const auto written = file_write(*folder / name, text);
    if (!written) console_line(fmt::format("cannot write {}: {}", name, written.error()));
}

void progress_save(uint32_t progress) {
    // Compares with the file as it is now, not as it was at the start, so a lower or equal sector
    // never replaces a further one.
    if (progress > progress_read()) small_file_write(PROGRESS_FILE, progress_text_write(progress));
}
