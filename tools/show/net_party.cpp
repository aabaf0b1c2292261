/*
 * Runs a host and its guests in one process, joined by a simulated line instead of sockets. The
 * members share one NetLine: a link puts datagrams on it with the tick at which they are due, and
 * the receiver's link takes them off from then on. net_party_step moves time on, then lets the
 * members hear, compare, play and send, one after the other. The host must be made first, because
 * guests look for it at port 1.
 */
#include "net_party.h"

#include <fmt/format.h>

#include <algorithm>
#include <deque>
#include <utility>

#include "base/random.h"
#include "net/predict.h"
#include "net_pair.h"

struct NetLine {
    struct Datagram {
        size_t due = 0;  // tick
        SocketAddress from{};
        SocketAddress to{};
        std::vector<uint8_t> bytes{};
    };
    LineQuality quality{};
    std::deque<Datagram> datagrams{};
    size_t tick = 0;
    uint16_t last_port = 0;
    // A fixed seed, so that losses don't depend on chance from outside.
    uint32_t random = 1;
};

namespace {

class PartyLink : public Link {
public:
    explicit PartyLink(std::shared_ptr<NetLine> wire) : line(std::move(wire)) {
        // Ports are handed out in order from 1 and not used again, so a new member can't get the
        // datagrams of one that crashed.
        address.port = ++line->last_port;
    }

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        auto& datagrams = line->datagrams;
        // Takes the first datagram for this address that is due, in the order of sending. One that
        // is not due yet is passed over, so a later one with a shorter delay can overtake it.
        const auto next = std::ranges::find_if(datagrams, [&](const NetLine::Datagram& datagram) {
            return datagram.to == address && datagram.due <= line->tick;
        });
        if (next == datagrams.end()) return NOBODY;
        buffer = std::move(next->bytes);
        const PeerAddr from = next->from;
        datagrams.erase(next);
        return from;
    }
    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override {
        const auto& [delay, losses] = line->quality;
        // Losses of 50 drop about one in twenty; 0 drops none and 1000 all.
        if (random_bits(line->random) % 1000 < losses) return;
        // With a delay of 3, what is sent in tick 10 can be read from tick 13.
        line->datagrams.push_back(
            {line->tick + delay, address, std::get<SocketAddress>(to), bytes});
    }

private:
    std::shared_ptr<NetLine> line;
    SocketAddress address{};
};

// A host steps the real game with the inputs of its peers. A guest only predicts, and keeps the
// input that came of it for net_send_step.
void member_play(PartyMember& member, const LocalInput& keys) {
    if (NetHost* host = net_host(member.net))
        game_step(member.game, keys, host_take_tick_inputs(host->peers));
    else
        member.last_input = predict_step(member.game, keys);
}

void member_compare(PartyMember& member, size_t tick) {
    if (!member.net.last_snapshot) return;
    // Taking the snapshot out makes sure that it is compared once. Only the first difference is
    // kept, as later ones may just follow from it.
    const Snapshot heard = *std::exchange(member.net.last_snapshot, {});
    const std::string difference = guest_difference(member.game, heard);
    if (member.difference.empty() && !difference.empty())
        member.difference = fmt::format("tick {}: {}", tick, difference);
}

PartyMember& member_add(NetParty& party, std::string_view name) {
    // Members are held by pointer, so the reference returned here stays valid when the list grows,
    // until that member crashes.
    PartyMember& member = *party.members.emplace_back(std::make_unique<PartyMember>());
    member.net.name = name;
    member.net.build = "29-same";
    member.net.started = party.now;
    return member;
}

}  // namespace

NetParty net_party_new(Game game, const LineQuality& quality) {
    NetParty party{.line = std::make_shared<NetLine>(NetLine{.quality = quality})};
    PartyMember& member = member_add(party, "HOST");
    member.game = std::move(game);
    NetHost host = net_host_new(member.net.name, member.net.build);
    host.links.push_back(std::make_unique<PartyLink>(party.line));
    member.net.role = std::move(host);
    return party;
}

PartyMember& net_party_join(NetParty& party, std::string_view name) {
    PartyMember& member = member_add(party, name);
    member.game = game_new(0);
    // The guest starts with a game of its own and no state from the host.
    member.game.is_predicted = true;
    member.game.predict.has_state = false;
    NetClient client = net_client_new(std::make_unique<PartyLink>(party.line),
                                      SocketAddress{.port = 1}, name, member.net.build);
    client.join_sent_at = client.heard_at = client.received_at =
        party.now - std::chrono::seconds(1);
    member.net.role = std::move(client);
    return member;
}

// Removes all members of that name, so names should differ. References to them are dead
// afterwards.
void net_party_crash(NetParty& party, std::string_view name) {
    std::erase_if(party.members, [&](const auto& member) { return member->net.name == name; });
}

void net_party_step(NetParty& party, const std::function<LocalInput(const PartyMember&)>& keys) {
    party.now = instant_after(party.now, double(TICK));
    // Moved before anybody acts, so that members share one tick. They act in the order of joining:
    // with no delay a guest can read in the same tick what the host sent, but its answer waits for
    // the next.
    ++party.line->tick;
    for (const auto& member : party.members) {
        net_tick(member->net, member->game, party.now, TICK);
        // Has to come before the play, which would move the guest's world past the snapshot that
        // it is compared with.
        member_compare(*member, party.line->tick);
        member_play(*member, keys(*member));
        net_send_step(member->net, member->game, member->last_input, party.now);
    }
}
