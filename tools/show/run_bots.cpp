#include <fmt/format.h>

#include <algorithm>
#include <string>
#include <vector>

#include "base/text.h"
#include "bot_run.h"
#include "levels/levels_texts.h"
#include "levels/world.h"
#include "run_bots.h"

namespace {

constexpr uint32_t CAMPAIGN = 11;  // sectors

struct RunOptions {
    std::vector<uint32_t> sectors{};
    size_t bots = 1;
    uint32_t first_seed = 1;
    uint32_t seeds = 1;
    float minutes = 25;
    bool tells = false;  // each new goal
    bool unhurt = false;
};

std::optional<RunOptions> run_options(Words words) {
    RunOptions options;
    const auto number = [&](size_t i) {
        return i < words.size() ? text_number<uint32_t>(words[i]) : std::nullopt;
    };
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string& word = words[i];
        if (word == "--bot") continue;
        if (word == "--tell") {
            options.tells = true;
        } else if (word == "--unhurt") {
            options.unhurt = true;
        } else if (word == "all") {
            for (uint32_t sector = 0; sector < CAMPAIGN; ++sector)
                options.sectors.push_back(sector);
        } else if (const auto sector = number(i)) {
            options.sectors.push_back(*sector);
        } else if (const auto value = number(++i)) {
            if (word == "--bots") options.bots = std::clamp(*value, 1u, 4u);
            if (word == "--seed") options.first_seed = *value;
            if (word == "--seeds") options.seeds = *value;
            if (word == "--minutes") options.minutes = float(*value);
        } else {
            return {};
        }
    }
    return options;
}

void state_print(const BotRun& run) {
    const Player& marine = run.game.players[0];
    fmt::print("  {:5.0f} s  {:<44} health {:3} + {:3}  {:<9} {:<16} kills {:2} fuses {}\n",
               run.time, bot_run_aim(run, 0), marine.health, marine.armour,
               WEAPON_AMMO_TABLE[marine.gear.weapon].name,
               fmt::to_string(fmt::join(marine.gear.ammo, " ")), run.game.kills, run.game.fuses);
}

bool bots_play(const RunOptions& options, uint32_t sector, uint32_t seed) {
    BotRun run = bot_run_new(sector, options.bots, seed);
    BotGoal told{};
    bool was_alive = true;
    while (!run.won && run.time < options.minutes * 60) {
        run.game.cheat.no_harm = options.unhurt;
        bot_run_step(run);
        if (!options.tells || run.won) continue;
        const bool alive = run.game.players[0].alive;
        const BotGoal& goal = run.bots[0].goal;
        if (was_alive != alive) fmt::print("  {:5.0f} s  {}\n", run.time, alive ? "again" : "dead");
        if (goal.kind != told.kind || (goal.pos != told.pos && goal.kind != GoalKind::machine))
            state_print(run);
        told = goal;
        was_alive = alive;
    }
    fmt::print(
        "{:2} {:<16} seed {:2}  {}  {:4.1f} min  kills {:3}  deaths {:2}  idle {:3.0f} s ({}){}\n",
        sector, sector_display_name(sector), seed, run.won ? "won " : "LOST", run.time / 60,
        run.kills, run.deaths, run.longest_idle_time, run.longest_idle,
        run.left_world ? "  OUT OF THE WORLD" : "");
    std::fflush(stdout);
    return run.won && !run.left_world;
}

}  // namespace

int bots_show(Words words) {
    const auto options = run_options(words);
    if (!options) return 1;
    bool good = true;
    for (const uint32_t sector : options->sectors)
        for (uint32_t i = 0; i < options->seeds; ++i)
            good &= bots_play(*options, sector, options->first_seed + i);
    return good ? 0 : 1;
}
