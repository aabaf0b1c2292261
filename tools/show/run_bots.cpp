/*
 * Lets bots play whole sectors and prints one line of result for each game, with more detail if
 * asked. run_bots_show turns the words into RunOptions and calls bots_play for each sector and
 * seed, one after the other. There a loop steps the game until it is won or its minutes are over,
 * and after each step the trail, the pictures and the printers read the state of the same BotRun.
 * They follow the first marine, player 0, however many bots play. The exit code is 1 if a game was
 * lost or a run left the world.
 */
#include <fmt/format.h>

#include <algorithm>
#include <expected>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "base/text.h"
#include "bot_run.h"
#include "enemies/enemies.h"
#include "enemies/titans.h"
#include "levels/levels_play.h"
#include "levels/world.h"
#include "run.h"
#include "run_pictures.h"

namespace {

constexpr uint32_t CAMPAIGN = 11;  // sectors

// No time reaches infinity, so the test for watching fails by itself when no start was given.
constexpr float NEVER = std::numeric_limits<float>::infinity();

// What run_options hands out has at least one sector, 1 to 4 bots and a cycle of at least 1.
struct RunOptions {
    std::vector<uint32_t> sectors{};
    size_t bots = 1;
    uint32_t first_seed = 1;
    uint32_t seeds = 1;
    uint32_t cycle = 1;  // machines and weapons of that round through the sectors
    float minutes = 25;
    float watch_from = NEVER;  // seconds; the next five are told step by step
    bool tells = false;        // each new goal
    bool tells_boss = false;
    bool draws = false;  // a map of the way
    bool calm = false;   // without machines
    bool unhurt = false;
    float pictures_every = 0;  // seconds, 0 for none
    std::string pictures{};    // the folder that they go to
};

// Or what is wrong with the words.
std::expected<RunOptions, std::string> run_options(Words words) {
    RunOptions options;
    const auto number = [&](size_t i) {
        // An index past the end gives nothing, just as a word that is no number does. So a flag
        // that lacks its number at the end of the line is refused instead of read beyond the
        // words.
        return i < words.size() ? text_number<uint32_t>(words[i]) : std::nullopt;
    };
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string& word = words[i];
        // Made before `i` moves on to a flag's number, so the message names the flag itself.
        const auto wrong = std::unexpected(fmt::format("bots do not understand '{}'", word));
        if (word == "--bot") continue;
        if (word == "--tell") {
            options.tells = true;
        } else if (word == "--unhurt") {
            options.unhurt = true;
        } else if (word == "--boss") {
            options.tells_boss = true;
        } else if (word == "--map") {
            options.draws = true;
        } else if (word == "--calm") {
            options.calm = true;
        } else if (word == "all") {
            // Adds sectors 0 to 10. Sectors are not checked for duplicates: "all 3" plays sector 3
            // twice.
            for (uint32_t sector = 0; sector < CAMPAIGN; ++sector)
                options.sectors.push_back(sector);
        } else if (const auto sector = number(i)) {
            // A number on its own is a sector. Those that belong to a flag do not come here,
            // because the next test steps `i` past them.
            options.sectors.push_back(*sector);
        } else if (const auto value = number(++i); !value) {
            return wrong;
        } else if (word == "--pictures" && *value > 0 && ++i < words.size()) {
            // This flag takes two words, as in "--pictures 10 out": the condition has moved `i` on
            // once more, from the number to the folder. With 0 seconds or no folder, the word
            // falls through to the last branch and is refused.
            options.pictures_every = float(*value);
            options.pictures = words[i];
        } else if (word == "--bots") {
            options.bots = std::clamp(*value, 1u, 4u);
        } else if (word == "--seed") {
            options.first_seed = *value;
        } else if (word == "--seeds") {
            options.seeds = *value;
        } else if (word == "--cycle") {
            options.cycle = std::max(*value, 1u);
        } else if (word == "--watch") {
            options.watch_from = float(*value);
        } else if (word == "--minutes") {
            options.minutes = float(*value);
        } else {
            return wrong;
        }
    }
    if (options.sectors.empty()) return std::unexpected("bots need a sector, or 'all'");
    return options;
}

// The last digit of the minute in which the first marine came there last.
struct Trail {
    std::vector<std::string> rows{};

    // A later visit overwrites an earlier one. At 754 seconds the minute is 12, which leaves '2';
    // after ten minutes the digits start again from '0'.
    void mark(const BotRun& run) {
        const Cell cell = world_cell_at(ground(run.game.players[0].pos));
        if (world_has_cell(run.game.level, cell))
            rows[size_t(cell.z)][size_t(cell.x)] = char('0' + int(run.time / 60) % 10);
    }
};

void state_print(const BotRun& run) {
    const Player& marine = run.game.players[0];
    fmt::print("  {:5.0f} s  {:<44} health {:3} + {:3}  {:<9} {:<16} kills {:2} fuses {}\n",
               run.time, bot_run_aim(run, 0), marine.health, marine.armour,
               WEAPON_AMMO_TABLE[marine.gear.weapon].name,
               fmt::to_string(fmt::join(marine.gear.ammo, " ")), run.game.kills, run.game.fuses);
}

// What machines have cost the marine since it came. Titans, falls and its own blasts stand in no
// tally.
void harm_print(const Game& game) {
    fmt::print("  hurt by");
    // Kinds that did no damage are left out, so the line may end after "hurt by".
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind)
        if (const int damage = game.harm.damage_by_kind[kind])
            fmt::print(" {} {}", names_of(MachineKind(kind)).display[0], damage);
    fmt::print("\n");
}

// Ten times a second: how it walks.
void watch_print(const BotRun& run) {
    const Player& marine = run.game.players[0];
    const BotState& bot = run.bots[0];
    // Turns the time back into a count of ticks and lets every sixth through. The added 0.5 rounds
    // to the nearest: a time that sums to slightly less than 0.1 s gives 5.99, which must count as
    // 6.
    if (int(run.time * 60 + 0.5f) % 6 != 0) return;
    const WeaponAmmo& gun = WEAPON_AMMO_TABLE[marine.gear.weapon];
    // A bot without a route shows 0,0 here; "of 0" behind it tells that this is no real point.
    const Vec2 next = bot.route.empty() ? Vec2{} : bot.route[0];
    fmt::print(
        "{:7.1f} s  at {:.0f},{:.0f} feet {:.0f} {} speed {:.0f},{:.0f}  next {:.0f},{:.0f} "
        "of {}  stuck {} {:.1f} s  health {}  {} {} {}  {}\n",
        run.time, marine.pos.x, marine.pos.z, marine.pos.y - EYE_HEIGHT,
        marine.on_ground ? "stands" : "falls", marine.velocity.x, marine.velocity.z, next.x, next.z,
        bot.route.size(), bot.stuck_count, bot.progress_time, marine.health, gun.name,
        marine.gear.ammo[gun.pool], run.keys.fire ? "fires" : "", bot_run_aim(run, 0));
}

void titan_print(const BotRun& run, const Titan& titan) {
    const Player& marine = run.game.players[0];
    fmt::print("  {:5.0f} s  {} {} of {} at {} phase {}  marine at {} {} + {}  {} {}{}\n", run.time,
               TITAN_STATS[size_t(titan.kind)].display, titan.health, titan.max_health,
               cell_text(ground(titan.pos)), int(titan.phase), cell_text(ground(marine.pos)),
               marine.health, marine.armour, WEAPON_AMMO_TABLE[marine.gear.weapon].name,
               fmt::join(marine.gear.ammo, " "), run.keys.fire ? " fires" : "");
}

// Every other second of a fight with a boss.
void boss_print(const BotRun& run) {
    // 120 ticks are two seconds, rounded as in watch_print.
    if (int(run.time * 60 + 0.5f) % 120 != 0) return;
    const Player& marine = run.game.players[0];
    // Bosses come from two lists: titans have their own, and the others stand among the machines.
    // Titans are told while awake, the others from the moment they have first woken.
    for (const Titan& titan : run.game.titan.list)
        if (titan.awake) titan_print(run, titan);
    for (const Machine& boss : run.game.machines) {
        if (!is_boss_kind(boss.kind) || !boss.ever_awake) continue;
        fmt::print(
            "  {:5.0f} s  {} {} of {} at {} state {} broken {:b}  marine at {} {} + {}  {} {}{}\n",
            run.time, machine_display_name(boss), boss.health, boss.max_health,
            cell_text(ground(boss.pos)), int(boss.state), boss.parts.broken_zones,
            cell_text(ground(marine.pos)), marine.health, marine.armour,
            WEAPON_AMMO_TABLE[marine.gear.weapon].name, fmt::join(marine.gear.ammo, " "),
            run.keys.fire ? " fires" : "");
    }
}

// Plays one game and tells whether it was won without leaving the world. Running out of time
// counts as lost.
bool bots_play(const RunOptions& options, uint32_t sector, uint32_t seed) {
    BotRun run = bot_run_new(sector, options.bots, seed, options.cycle);
    if (options.calm) {
        // With the machines gone no boss is left to fall, so it is marked as down by hand.
        run.game.machines.clear();
        run.game.boss_down = true;
    }
    Trail trail{run_map(run.game.level)};
    const std::string name = run.game.level.name;  // a won game stands in the next one
    std::optional<RunPictures> pictures;
    // Sector and seed go into the file names, so games of one call do not overwrite each other's
    // pictures: sector 3 with seed 1 becomes "03-1".
    if (options.pictures_every > 0)
        pictures.emplace(run_pictures_new(options.pictures, fmt::format("{:02}-{}", sector, seed),
                                          options.pictures_every));
    // The goal and the life of the step before. The loop compares with them, so that it prints on
    // a change and not on every tick.
    BotGoal told{};
    bool was_alive = true;
    while (!run.won && run.time < options.minutes * 60) {
        run.game.cheat.no_harm = options.unhurt;
        bot_run_step(run);
        // Must come before the trail and the pictures: a won game already stands in the next
        // sector, whose cells do not belong on this map.
        if (run.won) break;
        trail.mark(run);
        if (pictures) run_pictures_step(*pictures, run.game, run.time);
        if (run.time >= options.watch_from && run.time < options.watch_from + 5) watch_print(run);
        if (options.tells_boss) boss_print(run);
        // Only the telling of goals and deaths follows. What must happen on every step belongs
        // above this line.
        if (!options.tells) continue;
        const bool alive = run.game.players[0].alive;
        const BotGoal& goal = run.bots[0].goal;
        if (was_alive != alive) {
            fmt::print("  {}:\n", alive ? "again" : "dead");
            state_print(run);
            if (!alive) harm_print(run.game);
        }
        // A machine as a goal can move, so its changing position alone is no news; otherwise a
        // chase could print a line on every tick. For other goals a new position is a new goal.
        if (goal.kind != told.kind || (goal.pos != told.pos && goal.kind != GoalKind::machine))
            state_print(run);
        told = goal;
        was_alive = alive;
    }
    fmt::print(
        "{:2} {:<16} seed {:2}  {}  {:4.1f} min  kills {:3}  deaths {:2}  idle {:3.0f} s ({}){}\n",
        sector, name, seed, run.won ? "won " : "LOST", run.time / 60, run.kills, run.deaths,
        run.longest_idle_time, run.longest_idle, run.left_world ? "  OUT OF THE WORLD" : "");
    if (pictures) run_pictures_tell(*pictures);
    if (options.draws) fmt::print("{}\n", fmt::join(trail.rows, "\n"));
    // Output into a file or pipe is held back in a buffer. Flushing shows each result as soon as
    // its game is over.
    std::fflush(stdout);
    return run.won && !run.left_world;
}

}  // namespace

int run_bots_show(Words words) {
    const auto options = run_options(words);
    if (!options) {
        fmt::print("{}\n", options.error());
        return 1;
    }
    bool good = true;
    // `&=` still calls bots_play after a lost game, where `&&` would skip the rest. "--seed 5
    // --seeds 3" plays seeds 5, 6 and 7 in each sector.
    for (const uint32_t sector : options->sectors)
        for (uint32_t i = 0; i < options->seeds; ++i)
            good &= bots_play(*options, sector, options->first_seed + i);
    return good ? 0 : 1;
}
