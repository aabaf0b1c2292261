/*
 * Starts the program and hands it to one of four runs: the determinism check, the server without a
 * window, the bench or the played window. When the options ask for several, the first in this
 * order wins.
 */
#include <string_view>
#include <vector>

#include "app/main_bench.h"
#include "app/main_check.h"
#include "app/main_options.h"
#include "app/main_server.h"
#include "app/main_window.h"
#include "game/settings.h"
#include "platform/system.h"
#include "report/crash_note.h"

int main(int count, char** arguments) {
    crash_note_install();
    GAME_SWITCHES = switches_read();
    const std::vector<std::string_view> words(arguments + 1, arguments + count);
    const LaunchOptions options = options_read(words);
    if (options.sim_secs) program_end(check_run(options));
    PICTURE_SCALE = options.cpu_scale;
    if (options.headless_secs) {
        server_run(options);
        program_end(0);
    }
    memory_take_large_pages();
    if (options.bench_secs)
        bench_run(options);
    else
        window_run(options);
    program_end(0);
}
