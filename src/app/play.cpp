/*
 * Builds the network and the game that a run needs and puts both into the App. app_new does so at
 * the start, with a bot's fight behind the title or straight in a sector; app_new_run does it
 * again for each run that the player begins, and demo_restart for each show. The net is made
 * before the game, because a guest's game stays without state until its host sends some. A socket
 * that cannot be opened leaves the net in its solo role.
 */
#include "app/play.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "app/play_arena.h"
#include "app/play_menu.h"
#include "base/random.h"
#include "game/downed.h"
#include "game/sectors.h"
#include "game/weapons.h"
#include "platform/system.h"

namespace {

// On failure the role is not touched, which is what makes the run a solo one.
void net_host_start(Net& net, uint16_t port) {
    auto bound = udp_socket_bind(port, IpFamily::v4);
    if (!bound) {
        console_line(fmt::format("cannot host on port {}: {}; starting solo", port, bound.error()));
        return;
    }
    NetHost host = net_host_new(net.name, net.build);
    host.links.push_back(std::move(bound->link));
    net.role = std::move(host);
    // Only the link was moved out of `bound`. Its port is shown instead of the one asked for, as
    // it is the one in use.
    net.status_label = fmt::format("HOST :{}", bound->port);
    console_line(fmt::format("hosting on UDP port {}", bound->port));
}

void net_client_start(Net& net, const SocketAddress& address) {
    // Port 0 lets the system pick a free one. The family must be that of the host's address, or
    // the socket could not reach it.
    auto bound = udp_socket_bind(0, address.family);
    if (!bound) {
        console_line(fmt::format("cannot create client socket: {}; starting solo", bound.error()));
        return;
    }
    net.role = net_client_new(std::move(bound->link), address, net.name, net.build);
    net.status_label = address_text(address);
    console_line(fmt::format("joining {}", net.status_label));
}

// Only who asks for nothing special gets the title.
bool begins_with_title(const LaunchOptions& options) {
    const NetMode mode = options.role.mode;
    return !options.arena && !options.sector && (mode == NetMode::solo || mode == NetMode::online);
}

// The clock's part below a second, in nanoseconds.
uint32_t random_start() {
    const auto since_1970 = std::chrono::system_clock::now().time_since_epoch();
    // At 12.345678901 seconds this gives 345678901. Less than a thousand million fits into 32
    // bits.
    return uint32_t(std::chrono::nanoseconds(since_1970).count() % 1'000'000'000);
}

// The first thing that somebody without a name sees.
void name_entry_open(MenuState& menu) {
    const auto items = menu_build_items(menu);
    const auto name = std::ranges::find(items, MenuItemKind::name, &MenuItem::kind);
    menu.selection = size_t(name - items.begin());
    menu.name_edit = "";
}

// The command line wins, then the saved name, then whatever name the options hold otherwise.
std::string player_name_choose(const LaunchOptions& options, const SavedFiles& saved) {
    return options.name_given ? options.player_name : saved.name.value_or(options.player_name);
}

// A new game is heard from its beginning: nobody comes from another sector.
void game_begin(App& app, Game game) {
    app.game = std::move(game);
    app.ears = {};
}

}  // namespace

Game run_game_new(const Net& net, std::optional<uint32_t> sector, uint32_t cycle) {
    Game game = game_new(0);
    // A guest leaves here: the sector, the cycle and the waiting at the entry are not set for it.
    if (net_is_guest(net)) {
        game.predict.has_state = false;  // until the host's first snapshot
        game.hud.text.clear();
        game.is_predicted = true;
        return game;
    }
    game.cycle = cycle;
    if (cycle > 1) {
        // Whoever comes so far has found every weapon.
        for (MarineLoadout& carried : game.crew.loadout) carried.owned = ALL_WEAPONS;
    }
    if (sector) sector_enter(game, level_build(*sector), false);
    game.ready_up.enabled = true;
    game.crew.entry_wait = true;
    for (Player& marine : game.players) {
        if (marine.alive) marine_hold(marine, ARRIVING_LONG);
    }
    return game;
}

Net net_new(const NetRole& role, std::string_view player_name) {
    Net net;
    // Name and build are filled in before the switch, since the host, the client and the session
    // are made from them.
    net.name = player_name_clean(player_name);
    net.build = net_build_label();
    net.started = instant_now();
    switch (role.mode) {
        case NetMode::solo:
            break;
        case NetMode::host:
            net_host_start(net, role.port);
            break;
        case NetMode::client:
            net_client_start(net, role.address);
            break;
        case NetMode::online:
            // Without lobbies no session is made and the net stays as in a solo run.
            if (role.lobbies.empty()) break;
            net.session = online_session_new(role.lobbies, net.name, net.build, role.join_others);
            break;
    }
    return net;
}

void content_read_ahead() {
    std::thread reading = thread_start("content", [] {
        models_shared();
        rigs_shared();
    });
    // A joinable thread must be detached before its object goes, or the program is terminated. If
    // none was started, the content is read when first asked for.
    if (reading.joinable()) reading.detach();
}

App app_new(const LaunchOptions& options, const SavedFiles& saved) {
    App app;
    app.menu.name = player_name_choose(options, saved);
    app.menu.progress = saved.progress;
    app.zoom = saved.zoom;
    app.launch_role = options.role;
    // Only an online role without any lobby says no here.
    app.menu.has_lobby = options.role.mode != NetMode::online || !options.role.lobbies.empty();
    app.speed = options.speed;
    app.demo_random = random_start();
    app.last_frame = instant_now();
    if (begins_with_title(options)) {
        app.title = true;
        // Behind the title the net is a solo one whatever the options say. Their role waits in
        // launch_role until app_new_run uses it.
        app.net = net_new({}, app.menu.name);
        demo_restart(app);
        app.keys.now.fill(true);  // the Enter that started the program chooses nothing
        menu_open(app);
        if (!options.name_given && !saved.name) name_entry_open(app.menu);
        return app;
    }
    app.net = net_new(options.role, app.menu.name);
    // A guest never gets the proving ground, because its game comes from the host.
    if (options.arena && !net_is_guest(app.net)) {
        app.arena = true;
        game_begin(app, arena_game(options.sector));
        return app;
    }
    game_begin(app, run_game_new(app.net, options.sector));
    return app;
}

void app_new_run(App& app, uint32_t progress, bool join_others) {
    session_leave(app.net);
    // A copy, so that the choice made for this run does not change launch_role.
    NetRole role = app.launch_role;
    role.join_others = join_others;
    app.net = net_new(role, app.menu.name);
    // Progress counts on through the cycles: 2 * CYCLE_SECTORS + 3 is sector 3 of cycle 3.
    // Progress 0 passes no sector and keeps the game as game_new made it, while CYCLE_SECTORS
    // itself enters sector 0 in cycle 2.
    const std::optional<uint32_t> sector = progress % CYCLE_SECTORS;
    game_begin(app, run_game_new(app.net, progress == 0 ? std::nullopt : sector,
                                 progress / CYCLE_SECTORS + 1));
    app.demo_bot.reset();
    app.menu.open = false;
    app.menu.in_game = true;
}

void demo_restart(App& app) {
    const uint32_t random = effect_bits(app.demo_random);
    const uint32_t sector = app.demo_sector.value_or((random >> 8) % CYCLE_SECTORS);
    game_begin(app, game_new(0));
    if (sector != 0) sector_enter(app.game, level_build(sector), false);
    app.demo_clock = 0;
    // A given sector gets a fixed seed and no extra weapons, so nothing random enters the fight.
    if (app.demo_sector) {
        app.demo_bot = BotState{.rng = 1485001743};
        return;
    }
    for (const size_t weapon : {NAILGUN, ROCKET_LAUNCHER, LIGHTNING, RAILGUN}) {
        if (!app.game.players.empty()) weapon_load(app.game.players[0], weapon);
    }
    // Takes 16 bits of the random number and spreads them by a product that wraps at 32 bits. The
    // lowest bit is cleared and then set by the last constant, so the seed is odd and never 0. For
    // 1 the product is 0x9E3779B9, and the seed becomes 0x953079B9.
    const uint32_t seed = ((random >> 4) % 65536 * 2654435769u & ~1u) ^ 0x0B070001;
    app.demo_bot = BotState{.rng = seed, .weapon_hold = true};
}
