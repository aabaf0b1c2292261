#include "net/net.h"

#include <fmt/format.h>

#include <algorithm>
#include <string_view>

#include "base/build_id.h"
#include "base/lists.h"
#include "game/fog.h"
#include "game/game_messages.h"
#include "game/hints.h"
#include "net/net_client.h"
#include "net/net_datagrams.h"
#include "net/net_host.h"
#include "net/net_marines.h"
#include "net/net_snapshots.h"
#include "net/predict.h"
#include "platform/system.h"

namespace {

constexpr float UNTIL_FURTHER_NOTICE = 1e6f;  // seconds

// --- The host ---

void host_tick(Net& net, NetHost& host, Game& game, Instant now, float seconds) {
    const auto events = host_receive(host, now);
    host_tell_roster(host, now);
    marines_come_and_go(net, game, events, now);
    host.traffic.seconds += double(seconds) * double(host.peers.size());
}

// --- A guest ---

// The marine of this process is the one in the seat that the host gave.
void seat_take(Game& game, uint8_t seat) {
    if (game.local_id != seat) {
        game.local_id = seat;
        game.predict.has_state = game.predict.own_position = false;
    }
    const auto own = std::ranges::find(game.players, seat, &Player::id);
    if (own != game.players.end()) {
        game.local_index = size_t(own - game.players.begin());
    } else if (game.local_index >= game.players.size()) {
        game.local_index = std::max<size_t>(game.players.size(), 1) - 1;
    }
}

// Whoever leaves may come back when this marine has become the host. The host tells it before it
// takes the marine out of the world.
void absent_keep(Net& net, const NetClient& client, const Game& game) {
    for (const RosterEntry& row : net.roster) {
        const auto marine = std::ranges::find(game.players, row.id, &Player::id);
        const bool has_left = row.id != game.local_id && !list_has(client.roster, row);
        if (has_left && marine != game.players.end())
            host_keep_departed_marine(net.departed, marine_remember(game, row.name, *marine));
    }
}

void snapshot_take(Net& net, Game& game, Snapshot snapshot, float seconds) {
    predict_apply_snapshot(game, snapshot);
    fog_apply_chunk(game, snapshot.fog_chunk);
    cycle_banner_step(game);
    boss_bar_step(game, seconds);
    hints_pick_objective_hint(game);
    hints_pick_citadel_hint(game);
    hints_pick_hazard_hint(game);
    net.last_snapshot = std::move(snapshot);
}

// Who plays through the lobby is led on to another host instead. The others go on asking for
// theirs, and the world stands until it is back.
void host_left_show(Net& net, const NetClient& client, Game& game) {
    if (client.welcomed) net.host_left_shown = false;
    if (net.session || !client.host_gone || net.host_left_shown) return;
    net.host_left_shown = true;
    game_set_hud_text(game, "HOST LEFT THE GAME", UNTIL_FURTHER_NOTICE);
}

void refusal_show(const HostNotice& notice, Game& game) {
    const std::string_view text =
        notice.code == NoticeCode::no_seat ? "THE GAME IS FULL" : "THE HOST PLAYS ANOTHER VERSION";
    console_line(text);
    game_set_hud_text(game, text, UNTIL_FURTHER_NOTICE);
}

void client_tick(Net& net, NetClient& client, Game& game, Instant now, float seconds) {
    const bool was_refused = client.notice.has_value();
    auto snapshot = client_receive(client, now);
    if (client.notice && !was_refused && !net.session) refusal_show(*client.notice, game);
    if (client.welcomed) seat_take(game, client.seat);
    absent_keep(net, client, game);
    if (snapshot) snapshot_take(net, game, std::move(*snapshot), seconds);
    game.predict.host_lost = client.host_gone && !client.welcomed;
    // When the host answers again it may play another game, in which nothing is broken yet.
    if (game.predict.host_lost && !net.session) game.predict.level_from_snapshot = false;
    host_left_show(net, client, game);
}

// --- Everybody ---

std::vector<RosterEntry> roster_now(const Net& net) {
    if (const NetHost* host = net_host(net)) return host_roster(*host);
    if (const NetClient* client = net_client(net)) return client->roster;
    return {};
}

// Names everybody who is in the first list alone, but for the own marine.
void difference_show(Game& game, const std::vector<RosterEntry>& names,
                     const std::vector<RosterEntry>& others, std::string_view what) {
    for (const RosterEntry& entry : names) {
        if (entry.id == game.local_id || list_has(others, entry)) continue;
        game_set_hud_text(game, fmt::format("{} {}", entry.name, what), 3);
    }
}

void roster_show(Net& net, Game& game) {
    auto roster = roster_now(net);
    if (roster == net.roster) return;
    if (!net.quiet) {
        difference_show(game, roster, net.roster, "JOINED");
        difference_show(game, net.roster, roster, "LEFT");
    }
    net.quiet = roster.empty();
    net.roster = std::move(roster);
    game.crew.roster = net.roster;
}

}  // namespace

std::string net_build_label() {
    return fmt::format("{}-{}", NET_PROTOCOL, build_id());
}

void net_tick(Net& net, Game& game, Instant now, float seconds) {
    if (NetHost* host = net_host(net)) host_tick(net, *host, game, now, seconds);
    if (NetClient* client = net_client(net)) client_tick(net, *client, game, now, seconds);
    net.quiet |= session_tick(net, game, now, seconds);
    const NetClient* client = net_client(net);
    game.predict.seat_confirmed = client ? client->welcomed : !net_is_guest(net);
    voices_hear(net, game.local_id, now);
    roster_show(net, game);
}

void net_send_step(Net& net, Game& game, const PlayerInput& input, Instant now) {
    if (NetClient* client = net_client(net)) {
        const auto pending = predict_pending_inputs(game);
        client_send_inputs(*client, pending.empty() ? std::vector{input} : pending, now);
    }
    NetHost* host = net_host(net);
    if (host && !host->peers.empty()) host_send_snapshot(net, *host, game, now);
    talk_step(net, game, now);
}
