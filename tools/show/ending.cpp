/*
 * Plays a won game up to a chosen moment of its ending and saves that picture. game_won sets up
 * the crew, statistics and totals by hand, then lets game_step bring about the ending. ending_show
 * steps on until the ending's timer reaches the wanted time, so both loops rely on game_step to
 * make progress.
 */
#include <algorithm>

#include "base/text.h"
#include "enemies/titan_fight.h"
#include "frame.h"
#include "game/game.h"
#include "game/sectors.h"
#include "gfx/view.h"
#include "show.h"

namespace {

// So many marines have won the last sector, each a little better than the one before.
Game game_won(size_t marines) {
    Game game = game_new(0);
    sector_enter(game, level_build(LAST_SECTOR), false);
    while (game.players.size() < marines) {
        const auto id = uint8_t(game.players.size());
        game.players.push_back(player_reset_spawn(game, id));
        game.players.back().id = id;
    }
    for (const Player& marine : game.players) {
        MarineStats stats{.id = marine.id};
        // The numbers differ by counter and by marine: the third counter is 3 * 7 = 21 for marine
        // 0 and 3 * 8 = 24 for marine 1.
        for (size_t i = 0; i < stats.counters.size(); ++i)
            stats.counters[i] = uint32_t(i + 1) * (7 + marine.id);
        game.stats.run.push_back(stats);
    }
    game.run.time = 3725;
    game.run.kills = 412;
    // Leaves only once the ending exists, which ending_show needs because it reads the timer
    // straight away.
    while (!game.ending) {
        titan_take_damage(game, 0, true, {}, {0, 1, 0}, 1000);
        game_step(game, {}, {});
    }
    return game;
}

int ending_show(Words words) {
    const auto marines = words.size() < 3 ? std::nullopt : text_number<size_t>(words[0]);
    const auto time = words.size() < 3 ? std::nullopt : text_number<float>(words[1]);
    if (!marines || !time) return 1;
    Game game = game_won(std::clamp<size_t>(*marines, 1, 4));
    while (game.ending->timer < *time) game_step(game, {}, {});
    if (words.size() > 3)
        plain_frame_save(game, words[2]);
    else
        frame_save(game, words[2]);
    return 0;
}

const bool added = show_add(
    {"ending", "MARINES SECONDS FILE.png [plain]",
     "the end of a cycle, so long after the results have come up (from -17)", ending_show});

}  // namespace
