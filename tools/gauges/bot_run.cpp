/*
 * Lets bots play one sector tick by tick and keeps the tally of the run. bot_run_new prepares the
 * game, the weapons and one bot for each marine. Each bot_run_step asks all bots for their keys,
 * moves the game on once and compares it with the state before. note_progress then measures how
 * long nothing has been achieved.
 */
#include "bot_run.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "game/sectors.h"
#include "levels/levels_play.h"
#include "levels/world.h"

namespace {

// In the order of GoalKind, which bot_run_aim uses as the index. The check below compares only the
// number of names.
constexpr auto GOAL_NAMES = std::to_array<std::string_view>({
    "health",
    "armour",
    "ammunition",
    "fuse",
    "vault",
    "machine",
    "prop",
    "guarded door",
    "valve",
    "boss",
    "exit",
    "unexplored",
    "retreat",
    "nothing",
});
static_assert(GOAL_NAMES.size() == ENUM_SIZE<GoalKind>);

// The keys of a marine beside the local one, as they travel.
TaggedInput tagged(const Player& marine, const LocalInput& input) {
    // A negative weapon means no new choice, so the one wanted before stays.
    const size_t weapon = input.weapon < 0 ? marine.gear.weapon_wanted : size_t(input.weapon);
    // Local input holds a change of yaw and a rate of pitch, while this form holds the angles
    // themselves.
    return {
        .seat = marine.id,
        .input = {.yaw = marine.yaw + input.yaw_change,
                  .pitch = marine.pitch + input.pitch_rate * TICK,
                  .forward = input.forward,
                  .strafe = input.strafe,
                  .weapon = uint8_t(weapon),
                  .fire = input.fire,
                  .second = input.second,
                  .restart = input.restart,
                  .use = input.use,
                  .present = true,
                  .shoulder = input.shoulder}
    };
}

// Only grows while somebody gets on.
size_t done_so_far(const BotRun& run) {
    const Game& game = run.game;
    size_t done = size_t(game.kills) + game.fuses;
    for (const BotState& bot : run.bots) done += size_t(std::ranges::count(bot.seen_cells, 1));
    for (const Prop& prop : game.level.props) done += !prop.standing;
    for (const Door& door : game.level.doors) done += !door.locked;
    for (const Player& marine : game.players) done += size_t(std::popcount(marine.gear.owned));
    // A boss counts one step for every 20 health lost: 50 lost are 2 steps.
    for (const Machine& machine : game.machines)
        if (is_boss_kind(machine.kind)) done += size_t(machine.max_health - machine.health) / 20;
    return done;
}

bool is_out_of_world(const Level& level, const Player& marine) {
    const Cell cell = world_cell_at(ground(marine.pos));
    return !is_finite(marine.pos) || !world_cell_is_open(level, cell) ||
           marine.pos.y < world_floor_at(level, cell) - 200;
}

void note_progress(BotRun& run) {
    const size_t done = done_so_far(run);
    // While all marines are dead the idle clock stays at zero.
    const bool fights = std::ranges::any_of(run.game.players, &Player::alive);
    run.idle_time = done > run.done || !fights ? 0 : run.idle_time + TICK;
    // Stored even when it has become smaller. If a restart takes it from 40 to 10, reaching 11
    // counts as progress again.
    run.done = done;
    if (run.idle_time <= run.longest_idle_time) return;
    run.longest_idle_time = run.idle_time;
    run.longest_idle = fmt::format("{:.0f} s: {}", run.time, bot_run_aim(run, 0));
}

// A marine who comes from the first sector brings the weapons of all vaults on the way.
WeaponSet weapons_found_before(uint32_t sector, uint32_t cycle) {
    if (cycle > 1) return ALL_WEAPONS;
    WeaponSet owned = MarineGear{}.owned;
    // Builds every level before this one, so late sectors take longer to set up.
    for (uint32_t i = 0; i < sector; ++i)
        for (const Vault& vault : level_build(i).vaults) owned |= weapon_bit(vault.weapon);
    return owned;
}

}  // namespace

BotRun bot_run_new(uint32_t sector, size_t bots, uint32_t seed, uint32_t cycle) {
    BotRun run{.game = game_new(0), .sector = sector};
    run.game.cycle = cycle;
    const WeaponSet owned = weapons_found_before(sector, cycle);
    run.game.crew.loadout.clear();
    for (size_t i = 0; i < bots; ++i) {
        const auto id = uint8_t(i);
        // The new game already has its first marine.
        if (i > 0) run.game.players.push_back(player_reset_spawn(run.game, id));
        run.game.crew.loadout.push_back({id, owned});
        // Each id gets its own seed. The lowest bit is set, so the state never starts at zero.
        run.bots.push_back({.rng = (seed + id * 7919u) * 2654435769u | 1});
    }
    sector_enter(run.game, level_build(sector), false);
    return run;
}

void bot_run_step(BotRun& run) {
    Game& game = run.game;
    if (run.won) return;
    run.keys = bot_tick(run.bots[0], game, 0);
    std::vector<TaggedInput> others;
    // All bots decide on the same state, before the step changes it.
    for (size_t i = 1; i < game.players.size() && i < run.bots.size(); ++i)
        others.push_back(tagged(game.players[i], bot_tick(run.bots[i], game, i)));
    const std::vector<Player> before = game.players;
    const int kills = game.kills;
    game_step(game, run.keys, others);
    run.time += TICK;
    // The sector is won once the game has moved to another level. The comparisons below would then
    // mix two levels, hence the return.
    run.won = game.level.index != run.sector;
    if (run.won) return;
    // When a restart sets the game's kills back, nothing is taken off: from 12 to 0 adds 0.
    run.kills += std::max(game.kills - kills, 0);
    for (size_t i = 0; i < std::min(before.size(), game.players.size()); ++i) {
        // Counts the tick in which a marine falls, not the time spent dead.
        run.deaths += before[i].alive && !game.players[i].alive;
        run.left_world |= is_out_of_world(game.level, game.players[i]);
    }
    note_progress(run);
}

std::string bot_run_aim(const BotRun& run, size_t bot) {
    const BotGoal& goal = run.bots[bot].goal;
    return fmt::format("{} at {} from {}", GOAL_NAMES[size_t(goal.kind)], cell_text(goal.pos),
                       cell_text(ground(run.game.players[bot].pos)));
}
