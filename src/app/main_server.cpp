/*
 * Plays a game without a window for a set number of seconds. Each pass gives the time that has
 * gone by to the network, plays as many whole ticks as have gathered, and then sends the outcome.
 * One Server value carries the network, the game, the bot and the time left over through all of
 * this. A host mixes the inputs of its peers into the game's step, while a guest only predicts
 * from its own. At the end come the costs, the leaving of the session and a last status line.
 */
#include "app/main_server.h"

#include <fmt/format.h>

#include <algorithm>
#include <ctime>
#include <optional>
#include <thread>
#include <vector>

#include "app/play.h"
#include "game/settings.h"
#include "net/net_status.h"
#include "net/predict.h"
#include "platform/system.h"

namespace {

// After a stall of 2 seconds only 0.25 are played and the rest is dropped, so one slow pass cannot
// pile up ticks that make the next one slower still.
constexpr double LONGEST_PASS = 0.25;  // seconds that are caught up with
constexpr uint32_t BOT_SEED = 1485001743;

struct Server {
    Net net{};
    Game game{};
    std::optional<BotState> bot{};
    PlayerInput last_input{.weapon = 1, .present = true};
    double accumulator = 0;  // seconds not played yet
};

// Nobody sits at a server to leave the results of a cycle: any marine's button does.
bool results_are_left(const Game& game, const std::vector<TaggedInput>& others) {
    // Buttons count only while an ending is there and its timer has not fallen below -17.
    if (!game.ending || game.ending->timer < -17) return false;
    return std::ranges::any_of(others, [](const TaggedInput& other) {
        const PlayerInput& input = other.input;
        return input.fire || input.second || input.restart || input.use;
    });
}

void tick_play(Server& server) {
    Game& game = server.game;
    LocalInput input;
    if (server.bot && !game.players.empty()) input = bot_tick(*server.bot, game, game.local_index);
    // A guest's game is not stepped here. The input that the prediction gives back is kept,
    // because pass_run hands it to net_send_step.
    if (net_is_guest(server.net)) {
        server.last_input = predict_step(game, input);
        return;
    }
    NetHost* host = net_host(server.net);
    const auto others = host ? host_take_tick_inputs(host->peers) : std::vector<TaggedInput>{};
    // With a bot the marine's own input decides. Without one, `use` is pressed in the name of the
    // empty seat.
    if (!server.bot && results_are_left(game, others)) input.use = true;
    game_step(game, input, others);
}

void pass_run(Server& server, Instant now, double seconds) {
    // The network hears of at least one TICK, even when the pass was shorter.
    net_tick(server.net, server.game, now, std::max(float(seconds), TICK));
    server.accumulator += seconds;
    // The cast cuts off the fraction: time worth 2.6 ticks plays 2 and leaves 0.6 for the next
    // pass.
    const auto ticks = uint32_t(server.accumulator / double(TICK));
    for (uint32_t i = 0; i < ticks; ++i) tick_play(server);
    net_send_step(server.net, server.game, server.last_input, now);
    server.accumulator -= ticks * double(TICK);
}

Server server_new(const LaunchOptions& options) {
    Server server{.net = net_new(options.role, options.player_name)};
    // The net must stand first, since a guest gets another game than a host. For the others
    // run_game_new switches ready_up on, so it can only be switched off afterwards.
    server.game = run_game_new(server.net, options.sector);
    server.game.ready_up.enabled = false;  // nobody sits here to get ready
    if (options.bot) server.bot = BotState{.rng = BOT_SEED};
    server.net.talk.held = GAME_SWITCHES.voice_is_a_tone;
    return server;
}

// What it costs to serve: a core's time, and bytes a second for each marine on another machine.
void costs_print(const Net& net, double core_seconds, double seconds) {
    console_line(fmt::format("used {:.1f}% of a core", 100 * core_seconds / seconds));
    const NetHost* host = net_host(net);
    // Without any seconds of traffic the rates below would divide by zero.
    if (!host || host->traffic.seconds == 0) return;
    const auto& [sent, received, marine_seconds] = host->traffic;
    console_line(fmt::format("each guest was sent {:.0f} bytes a second, and sent {:.0f}",
                             double(sent) / marine_seconds, double(received) / marine_seconds));
}

// Counts processor time of the program, not time of day, so sleeping between passes adds next to
// nothing.
double core_time() {
    return double(std::clock()) / CLOCKS_PER_SEC;
}

}  // namespace

void server_run(const LaunchOptions& options) {
    Server server = server_new(options);
    const double length = options.headless_secs.value_or(0);
    console_line(
        fmt::format("headless {:.0f} s as {} ({})", length, server.net.name, server.net.build));
    const Instant start = instant_now();
    const double core_start = core_time();
    Instant before = start;
    Instant next_status = start;
    for (Instant now = start; seconds_between(start, now) < length; now = instant_now()) {
        pass_run(server, now, std::min(seconds_between(before, now), LONGEST_PASS));
        before = now;
        if (now >= next_status) {
            console_line("NET " + net_status_line(server.net, server.game));
            // Counted from when the line was due, not from now, so the lines do not drift. After a
            // long stall the missed ones follow in the next passes.
            next_status = instant_after(next_status, 1);
        }
        // Measured from the start of the pass, so its own work is part of the sixtieth. A pass
        // that took longer does not sleep.
        std::this_thread::sleep_until(instant_after(now, 1.0 / 60));
    }
    // The traffic is read from the host inside the net, so this comes before the session is left.
    costs_print(server.net, core_time() - core_start, length);
    session_leave(server.net);
    console_line("NET end " + net_status_line(server.net, server.game));
}
