/*
 * Gives the table of results its clicks as rows and awards appear. In each tick it works out from
 * the table's time how many of them are on the screen, and sounds when there are more than a tick
 * ago. Nothing else is remembered, so a closed table counts as 0 and the next one clicks from its
 * first row again.
 */
#include <algorithm>
#include <span>
#include <vector>

#include "audio/ears.h"
#include "game/ending.h"
#include "game/scores.h"
#include "hud/results.h"

namespace {

// The table of results that is on the screen.
struct OpenResults {
    std::span<const MarineStats> list{};
    // Stays at -1 while no table is open, so that no row is due.
    float time = -1;  // since it began to fill
};
OpenResults results_open(const Game& game) {
    const bool is_between = game.ready_up.state == 1;
    const auto& last = game.stats.last_sector;
    // The table of the whole run starts 7.5 seconds into the ending: a timer of 9 gives 1.5.
    if (ending_is_shown(game) && !is_between) return {game.stats.run, game.ending->timer - 7.5f};
    if (!game.ending && is_between && last && last->index < game.level.index)
        return {last->list, game.ready_up.timer};
    return {};
}

size_t awards_count(const Game& game, std::span<const MarineStats> list) {
    std::vector<MarineStats> entries;
    for (const Player& marine : game.players) {
        const auto entry = std::ranges::find(list, marine.id, &MarineStats::id);
        // Marines without an entry take part with empty stats, so that each player is weighed for
        // the titles.
        entries.push_back(entry != list.end() ? *entry : MarineStats{.id = marine.id});
    }
    return awards_pick_titles(entries).size();
}

struct ResultsShown {
    size_t rows = 0;
    size_t awards = 0;
};
ResultsShown results_shown(const Game& game) {
    const auto [list, time] = results_open(game);
    if (time < results_row_time(0)) return {};
    const size_t marines = game.players.size();
    ResultsShown shown;
    while (shown.rows < marines && time >= results_row_time(shown.rows)) ++shown.rows;
    // The awards follow the last row, and until then there is no need to gather the entries.
    if (time < results_award_time(marines, 0)) return shown;
    const size_t awards = awards_count(game, list);
    while (shown.awards < awards && time >= results_award_time(marines, shown.awards))
        ++shown.awards;
    return shown;
}

}  // namespace

void results_heard(EarsState& ears, const Game& game) {
    const auto [rows, awards] = results_shown(game);
    // One click a tick, even if several rows come at once. The third row has a pitch of 1.07.
    if (rows > ears.rows_shown)
        ears_emit_own(ears, Sound::lock_click, {.pitch = 0.92f + 0.05f * float(rows)});
    if (awards > ears.lines_shown) ears_emit_own(ears, Sound::mag_in);
    ears.rows_shown = rows;
    ears.lines_shown = awards;
}
