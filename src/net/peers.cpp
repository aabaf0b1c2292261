#include "net/peers.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "base/text.h"
#include "net/net.h"

namespace {

constexpr size_t LONGEST_NAME = 12;

}  // namespace

void player_name_type(std::string& name, char c) {
    c = letter_upper(c);
    const bool stays = (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '.';
    if (stays && name.size() < LONGEST_NAME) name += c;
}

std::string player_name_clean(std::string_view text) {
    std::string name;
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
    client.link = std::move(link);
    client.host = host;
    client.join_sent_at = now - std::chrono::seconds(1);  // the first one goes out at once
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
    std::erase_if(host.reserved_seats, [&](const RosterEntry& entry) {
        return entry.name == clean || entry.id == seat;
    });
    host.reserved_seats.push_back({seat, clean});
}

void host_keep_departed_marine(std::vector<DepartedMarine>& departed, DepartedMarine marine) {
    std::erase_if(departed, [&](const DepartedMarine& old) { return old.name == marine.name; });
    departed.push_back(std::move(marine));
}

void host_broadcast_end(NetHost& host) {
    const std::vector<uint8_t> end{uint8_t(DatagramKind::end)};
    for (const Peer& peer : host.peers) host.links[peer.link]->send(peer.address, end);
    // Twice: a link may need one round to take the datagram and one to pass it on.
    for (int round = 0; round < 2; ++round) {
        for (const auto& link : host.links) link->pump();
    }
    host.peers.clear();
}
