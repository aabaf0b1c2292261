#include "app/play.h"

#include <fmt/format.h>

#include <utility>

#include "game/downed.h"
#include "game/sectors.h"
#include "platform/system.h"

namespace {

void net_host_start(Net& net, uint16_t port) {
    auto bound = udp_socket_bind(port, IpFamily::v4);
    if (!bound) {
        console_line(fmt::format("cannot host on port {}: {}; starting solo", port, bound.error()));
        return;
    }
    NetHost host = net_host_new(net.name, net.build);
    host.links.push_back(std::move(bound->link));
    net.role = std::move(host);
    net.status_label = fmt::format("HOST :{}", bound->port);
    console_line(fmt::format("hosting on UDP port {}", bound->port));
}

void net_client_start(Net& net, const SocketAddress& address) {
    auto bound = udp_socket_bind(0, address.family);
    if (!bound) {
        console_line(fmt::format("cannot create client socket: {}; starting solo", bound.error()));
        return;
    }
    net.role = net_client_new(std::move(bound->link), address, net.name, net.build);
    net.status_label = address_text(address);
    console_line(fmt::format("joining {}", net.status_label));
}

Game game_for(const Net& net, const LaunchOptions& options) {
    Game game = game_new(0);
    if (net_is_guest(net)) {
        game.predict.has_state = false;  // until the host's first snapshot
        game.is_predicted = true;
        return game;
    }
    if (options.sector) sector_enter(game, level_build(*options.sector), false);
    game.ready_up.enabled = true;
    return game;
}

// Marines come into the sector as those do who join later.
void run_begin(Game& game) {
    game.crew.entry_wait = true;
    for (Player& marine : game.players) {
        if (marine.alive) marine_hold(marine, ARRIVING_LONG);
    }
}

std::string player_name_choose(const LaunchOptions& options, const SavedFiles& saved) {
    return options.name_given ? options.player_name : saved.name.value_or(options.player_name);
}

}  // namespace

Net net_new(const NetRole& role, std::string_view player_name) {
    Net net;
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
            net.session = online_session_new(role.lobbies, net.name, net.build, role.join_others);
            break;
    }
    return net;
}

App app_new(const LaunchOptions& options, const SavedFiles& saved) {
    App app;
    app.menu.name = player_name_choose(options, saved);
    app.menu.progress = saved.progress;
    app.zoom = saved.zoom;
    app.launch_role = options.role;
    app.speed = options.speed;
    app.net = net_new(options.role, app.menu.name);
    app.game = game_for(app.net, options);
    run_begin(app.game);
    app.last_frame = instant_now();
    return app;
}
