/*
 * Plays the same game twice and finds the first tick in which the two runs differ. The first run
 * stores a snapshot for each tick, the second compares its own against them as it goes. The exit
 * code is 0 when they agree and 2 when they part.
 */
#include <fmt/format.h>

#include <string>
#include <vector>

#include "app/main_check.h"
#include "base/text.h"
#include "game/snapshot_diff.h"
#include "show.h"

namespace {

int sim_show(Words words) {
    // A word that is no number also gives 60 seconds, which are 3600 ticks.
    const auto seconds = words.empty() ? 60 : text_number<uint32_t>(words[0]).value_or(60);
    std::vector<Snapshot> first;
    std::string difference;
    uint64_t parted_at = 0;
    game_determinism_run(60 * seconds, true,
                         [&](uint64_t, const Snapshot& snap) { first.push_back(snap); });
    game_determinism_run(60 * seconds, true, [&](uint64_t tick, const Snapshot& snap) {
        // Later ticks are skipped, so parted_at stays at the first difference.
        if (!difference.empty()) return;
        difference = snapshot_difference(first[tick], snap);
        parted_at = tick;
    });
    if (difference.empty()) {
        fmt::print("both games are the same in all of {} ticks\n", first.size());
        return 0;
    }
    fmt::print("the games part in tick {}: {}\n", parted_at, difference);
    return 2;
}

const bool added =
    show_add({"sim", "[SECONDS]", "where two games with the same inputs part", sim_show});

}  // namespace
