/*
 * Hands the fatal-error code a note path in the data folder and the build id.
 */
#include "report/crash_note.h"

#include <fmt/format.h>

#include "base/build_id.h"
#include "base/fatal.h"
#include "platform/files.h"

void crash_note_install() {
    const auto folder = data_folder_path();
    fatal_install(folder ? *folder / "crash.txt" : "", fmt::format("build {}", build_id()));
}
