/*
 * Checks that equal inputs give equal games, by playing the same ticks twice in one process and
 * comparing two hashes. tape_input works from the tick number alone, so both runs get the same
 * inputs without anything being stored. game_determinism_run encodes a snapshot after each tick
 * and carries the hash on from tick to tick, so the result depends on the whole course of the game
 * and not just on its end.
 */
#include "app/main_check.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "base/hashes.h"
#include "base/instants.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "game/game.h"
#include "game/game_snapshot.h"
#include "net/codec.h"
#include "platform/system.h"

namespace {

struct TimedResult {
    CheckResult result{};
    double seconds = 0;
    double ticks_per_second = 0;
};

TimedResult timed_run(uint64_t ticks, bool scripted) {
    const Instant start = instant_now();
    TimedResult run{.result = game_determinism_run(ticks, scripted)};
    run.seconds = seconds_between(start, instant_now());
    // The lower bound keeps a run too short for the clock from dividing by zero.
    run.ticks_per_second = double(ticks) / std::max(run.seconds, 1e-9);
    return run;
}

void run_print(int number, const TimedResult& run) {
    console_line(fmt::format("run {}: {:8.1f} ms  {:10.0f} ticks/s  hash {:#018x}", number,
                             run.seconds * 1000, run.ticks_per_second, run.result.hash));
}

// What the tape holds for a tick: a marine that runs about, fires and changes weapons.
LocalInput tape_input(uint64_t tick) {
    const float time = float(tick) / 60;
    LocalInput input;
    input.forward = sine(0.7f * time) > 0 ? 1 : -0.75f;
    input.strafe = 0.8f * sine(0.9f * time);
    input.yaw_change = 0.012f * sine(0.6f * time);
    input.pitch_rate = 0.9f * cosine(0.45f * time);
    // Once in ten seconds, halfway through: tick 300 asks for weapon 0, tick 900 for 1, and after
    // 6 it starts again at 0.
    if (tick % 600 == 300) input.weapon = int(tick / 600 % 7);
    // Fires for 40 ticks and rests for 80.
    input.fire = tick / 40 % 3 == 0;
    input.second = tick % 170 == 0;
    input.restart = tick > 0 && tick % 1800 == 0;
    return input;
}

}  // namespace

CheckResult game_determinism_run(uint64_t ticks, bool scripted, const TickWatcher& watcher) {
    Game game = game_new(0);
    CheckResult result{.hash = FNV_START_64};
    std::vector<uint8_t> bytes;
    for (uint64_t tick = 0; tick < ticks; ++tick) {
        game_step(game, scripted ? tape_input(tick) : LocalInput{}, {});
        const Snapshot snapshot = snapshot_build(game);
        if (watcher) watcher(tick, snapshot);
        snapshot_encode(snapshot, bytes);
        const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        // The last hash is the start of the next, so the order of the snapshots counts too. With
        // no ticks the result is FNV_START_64.
        result.hash = fnv_64(text, result.hash);
    }
    // These counts describe only the state after the last tick.
    result.machines_alive = size_t(std::ranges::count(game.machines, true, &Machine::alive));
    result.marines = game.players.size();
    result.kills = game.kills;
    result.machines_spawned = game.machines_spawned;
    return result;
}

int check_run(const LaunchOptions& options) {
    const double seconds = options.sim_secs.value_or(60);
    // Rounded to whole ticks at 60 a second: 0.1 seconds are 6 ticks.
    const auto ticks = round_to<uint64_t>(seconds * 60);
    console_line(
        fmt::format("deterministic run: {} ticks ({:.1f} s of game time), scripted input = {}",
                    ticks, seconds, options.scripted_input));
    const TimedResult first = timed_run(ticks, options.scripted_input);
    const TimedResult second = timed_run(ticks, options.scripted_input);
    run_print(1, first);
    run_print(2, second);

    const CheckResult& world = first.result;
    console_line(fmt::format("world: kills {}/{}, aliens alive {}, players {}", world.kills,
                             world.machines_spawned, world.machines_alive, world.marines));
    // 3600 ticks played in half a second are 7200 a second, so 120 times real time. Game minutes
    // per real minute are the same ratio, which is why one number is printed twice.
    const double budget = first.ticks_per_second / 60;
    console_line(fmt::format(
        "budget: {:.1f}x real time (ceiling for --speed), {:.2f} game minutes per real minute",
        budget, budget));
    if (first.result.hash == second.result.hash) {
        console_line("IDENTICAL: byte-for-byte deterministic");
        return 0;
    }
    console_line("MISMATCH: the same input tape produced different worlds");
    return 2;
}
