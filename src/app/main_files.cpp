#include "app/main_files.h"

#include <algorithm>

#include "base/text.h"
#include "net/peers.h"
#include "platform/files.h"

namespace {

std::string small_file_read(std::string_view name) {
    const auto folder = data_folder_path();
    const auto text = folder ? file_read(*folder / name) : std::nullopt;
    return text && text_is_utf8(*text) ? *text : "";
}

}  // namespace

SavedFiles saved_files_read() {
    SavedFiles saved;
    const std::string name = small_file_read(NAME_FILE);
    if (!text_trim(name).empty()) saved.name = player_name_clean(name);
    saved.progress =
        std::min(progress_text_parse(small_file_read(PROGRESS_FILE)), HIGHEST_PROGRESS);
    saved.zoom = zoom_text_parse(small_file_read(ZOOM_FILE));
    return saved;
}

void small_file_write(std::string_view name, std::string_view text) {
    if (const auto folder = data_folder_path()) (void)file_write(*folder / name, text);
}
