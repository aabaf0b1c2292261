/*
 * Lets bots play sector after sector in one game and prints how long each took and how often they
 * died. It stops with 1 at the first sector that is not won within an hour of game time, and says
 * what the first bot was after.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cstdio>

#include "base/text.h"
#include "bot_run.h"
#include "show.h"

namespace {

constexpr float LONGEST_SECTOR = 60 * 60;  // seconds

// The game goes on as it does for players: what a sector leaves them, they bring into the next.
int campaign_show(Words words) {
    // A word that is missing or is not a number gives the default.
    const auto number = [&](size_t word, uint32_t otherwise) {
        return word < words.size() ? text_number<uint32_t>(words[word]).value_or(otherwise)
                                   : otherwise;
    };
    const uint32_t sectors = number(2, 13);
    // Between one and four bots: 0 becomes 1, and 9 becomes 4.
    BotRun run = bot_run_new(0, std::clamp(number(0, 4), 1u, 4u), number(1, 1));
    for (uint32_t i = 0; i < sectors; ++i) {
        // Put into words before the sector is played, because by the time it is won the game may
        // already hold the next level.
        const std::string sector = fmt::format("cycle {} sector {:2} {:24}", run.game.cycle,
                                               run.sector, run.game.level.name);
        while (!run.won && run.time < LONGEST_SECTOR) bot_run_step(run);
        fmt::print("{} {:5.1f} min, {} deaths{}\n", sector, run.time / 60, run.deaths,
                   run.left_world ? ", left the world" : "");
        std::fflush(stdout);
        if (!run.won) {
            fmt::print("not won: {}\n", bot_run_aim(run, 0));
            return 1;
        }
        // Keeps the game and the bots and sets all else back. If `won` stayed true, the next
        // sector would count as won without a step.
        run = {.game = std::move(run.game), .bots = std::move(run.bots)};
        run.sector = run.game.level.index;
    }
    return 0;
}

const bool added =
    show_add({"campaign", "[BOTS SEED SECTORS]",
              "bots play on from sector 0, through the ending into the next cycle", campaign_show});

}  // namespace
