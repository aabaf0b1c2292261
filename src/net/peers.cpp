/*
 * Sets up the records of a host and a client, and keeps the lists of reserved seats and departed
 * marines short and free of duplicates. Names are cleaned by one rule wherever they enter here, so
 * that they can be compared letter by letter later. Datagrams to peers leave through host_send,
 * which also counts them.
 */
#include "net/peers.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/text.h"
#include "game/settings.h"
#include "net/net_datagrams.h"
#include "platform/system.h"

namespace {

constexpr size_t LONGEST_NAME = 12;
constexpr size_t MOST_DEPARTED = 16;  // names cost nothing to whoever floods a host with them

// Takes the link over and gives back either the same one or a delaying one that now holds it.
std::unique_ptr<Link> link_as_asked(std::unique_ptr<Link> link) {
    const NetLag& lag = GAME_SWITCHES.lag;
    if (lag.round_trip == 0 && lag.jitter == 0) return link;
    console_line(fmt::format("net: simulated lag {} ms round trip, jitter {} ms (VANTRELL_NET_LAG)",
                             lag.round_trip, lag.jitter));
    return link_delay(std::move(link), lag);
}

}  // namespace

void player_name_type(std::string& name, char c) {
    // Comes before the test, which knows capitals only.
    c = letter_upper(c);
    const bool stays = (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '.';
    if (stays && name.size() < LONGEST_NAME) name += c;
}

std::string player_name_clean(std::string_view text) {
    std::string name;
    // The limit counts letters that stay, not those read: "bob_7!" gives BOB7.
    for (const char c : text) player_name_type(name, c);
    return name.empty() ? "MARINE" : name;
}

NetHost net_host_new(std::string_view name, std::string_view build) {
    NetHost host;
    host.name = player_name_clean(name);
    host.build = build;
    return host;
}

NetClient net_client_new(std::unique_ptr<Link> link, const PeerAddr& host, std::string_view name,
                         std::string_view build) {
    const Instant now = instant_now();
    NetClient client;
    client.name = player_name_clean(name);
    client.build = build;
    client.link = link_as_asked(std::move(link));
    client.host = host;
    client.join_sent_at = now - std::chrono::seconds(1);  // the first one goes out at once
    // Silence is measured from here, so a new client does not at once report that the host is
    // quiet.
    client.heard_at = now;
    client.received_at = now;
    return client;
}

std::vector<RosterEntry> host_roster(const NetHost& host) {
    std::vector<RosterEntry> roster{
        {host.seat, host.name}
    };
    for (const Peer& peer : host.peers) roster.push_back({peer.seat, peer.name});
    return roster;
}

void host_reserve_seat(NetHost& host, std::string_view name, uint8_t seat) {
    if (seat >= SEATS || seat == host.seat) return;
    const std::string clean = player_name_clean(name);
    // Both the name's former seat and the seat's former name go. With ANN on 1 and BOB on 2,
    // reserving 2 for ANN leaves only ANN on 2.
    std::erase_if(host.reserved_seats, [&](const RosterEntry& entry) {
        return entry.name == clean || entry.id == seat;
    });
    host.reserved_seats.push_back({seat, clean});
}

void host_keep_departed_marine(std::vector<DepartedMarine>& departed, DepartedMarine marine) {
    std::erase_if(departed, [&](const DepartedMarine& old) {
        return old.name == marine.name && old.player.id == marine.player.id;
    });
    // Comes after the erase, so replacing an entry in a full list pushes nobody else out. The last
    // one is the oldest.
    if (departed.size() == MOST_DEPARTED) departed.pop_back();
    departed.insert(departed.begin(), std::move(marine));
}

void host_send(NetHost& host, const Peer& peer, const std::vector<uint8_t>& bytes) {
    // peer.link is a position, so the order of host.links must not change while peers refer to it.
    host.links[peer.link]->send(peer.address, bytes);
    host.traffic.sent += bytes.size();
}

void host_broadcast_end(NetHost& host) {
    // The peers are needed for sending and so are cleared last; the pumps in between get the
    // goodbyes on their way.
    for (const Peer& peer : host.peers) host_send(host, peer, GOODBYE);
    // Twice: a link may need one round to take the datagram and one to pass it on.
    for (int round = 0; round < 2; ++round) {
        for (const auto& link : host.links) link->pump();
    }
    host.peers.clear();
}
