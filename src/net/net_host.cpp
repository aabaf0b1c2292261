#include "net/net_host.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

#include "net/net.h"
#include "net/net_datagrams.h"

namespace {

constexpr int MOST_REFUSALS = 16;    // answered in one frame; who asks again gets one later
constexpr size_t MOST_WAITING = 60;  // inputs of a marine
constexpr size_t MOST_VOICES = 32;
constexpr size_t LONGEST_VOICE = 328;
constexpr double LONGEST_SILENCE = 20;    // seconds
constexpr double LOST_SILENCE = 5;        // after that a namesake may be the same marine
constexpr double DOUBTFUL_SILENCE = 0.5;  // who plays is heard 20 times a second
constexpr double STEADY = 2;              // by then has come what a mended line held back
constexpr double ROSTER_INTERVAL = 1;

struct Sender {
    size_t link = 0;
    PeerAddr address{};
};

// One frame of listening.
struct Hearing {
    NetHost& host;
    Instant now{};
    std::vector<SeatEvent> events{};
    int refusals = 0;
};

using Bytes = std::span<const uint8_t>;

void answer(Hearing& in, const Sender& to, const Datagram& bytes) {
    in.host.links[to.link]->send(to.address, bytes);
}

void refuse(Hearing& in, const Sender& to, NoticeCode code) {
    if (++in.refusals <= MOST_REFUSALS)
        answer(in, to, datagram_write(HostNotice{code, in.host.build}));
}

// --- Seats ---

bool seat_is_free(const Hearing& in, uint8_t seat) {
    return seat != in.host.seat && std::ranges::count(in.host.peers, seat, &Peer::seat) == 0 &&
           std::ranges::count(in.events, seat, &SeatEvent::seat) == 0;
}

// The seat that the marine had before; else one that nobody may come back to; else any.
std::optional<uint8_t> seat_choose(const Hearing& in, std::string_view name) {
    const auto first = [&](auto suits) -> std::optional<uint8_t> {
        for (uint8_t seat = 0; seat < SEATS; ++seat)
            if (seat_is_free(in, seat) && suits(seat)) return seat;
        return {};
    };
    const auto& reserved = in.host.reserved_seats;
    const auto is_own = [&](uint8_t seat) {
        return std::ranges::any_of(reserved, [&](const RosterEntry& entry) {
            return entry.id == seat && entry.name == name;
        });
    };
    const auto is_nobodys = [&](uint8_t seat) {
        return std::ranges::count(reserved, seat, &RosterEntry::id) == 0;
    };
    if (const auto seat = first(is_own)) return seat;
    if (const auto seat = first(is_nobodys)) return seat;
    return first([](uint8_t) { return true; });
}

void seat_give(Hearing& in, const Sender& from, const std::string& name) {
    const auto seat = seat_choose(in, name);
    if (!seat) {
        // One that was left just now is given away in the next frame, to whoever still asks.
        if (in.events.empty()) refuse(in, from, NoticeCode::no_seat);
        return;
    }
    Peer peer;
    peer.name = name;
    peer.seat = *seat;
    peer.link = from.link;
    peer.address = from.address;
    peer.heard_at = peer.heard_since = in.now;
    in.host.peers.push_back(std::move(peer));
    in.events.push_back({*seat, name, true});
    answer(in, from, datagram_write(Welcome{*seat}));
}

void peer_remove(Hearing& in, const Peer& gone) {
    in.events.push_back({gone.seat, gone.name, false});
    in.host.peers.erase(in.host.peers.begin() + (&gone - in.host.peers.data()));
}

// The connection is still there.
void peer_part(Hearing& in, const Peer& gone) {
    in.host.links[gone.link]->close(gone.address);
    peer_remove(in, gone);
}

// --- What arrives ---

void peer_heard(const Hearing& in, Peer& peer) {
    if (seconds_between(peer.heard_at, in.now) > DOUBTFUL_SILENCE) peer.heard_since = in.now;
    peer.heard_at = in.now;
}

// Somebody whose program has broken down and was started anew finds the old marine still waiting
// for it. That one leaves, and who asks again in the next frame comes back as it.
void stranger_join(Hearing& in, const Sender& from, const std::string& name) {
    const auto lost = std::ranges::find_if(in.host.peers, [&](const Peer& peer) {
        return peer.name == name && (seconds_between(peer.heard_at, in.now) > DOUBTFUL_SILENCE ||
                                     seconds_between(peer.heard_since, in.now) < STEADY);
    });
    if (lost != in.host.peers.end()) {
        if (seconds_between(lost->heard_at, in.now) > LOST_SILENCE) peer_part(in, *lost);
        return;  // whoever asks again will know
    }
    // It may have asked several times meanwhile; its own seat is free in the next frame only.
    if (std::ranges::count(in.events, name, &SeatEvent::name) > 0) return;
    seat_give(in, from, name);
}

void join_hear(Hearing& in, const Sender& from, Peer* peer, Bytes bytes) {
    const auto join = datagram_read<JoinRequest>(bytes);
    if (!join || join->build != in.host.build) return refuse(in, from, NoticeCode::other_build);
    if (!peer) return stranger_join(in, from, player_name_clean(join->name));
    peer_heard(in, *peer);
    answer(in, from, datagram_write(Welcome{peer->seat}));  // the first one was lost
}

void input_queue(Peer& peer, const PlayerInput& input) {
    if (input.sequence == 0 && peer.last_queued == 0) {
        peer.last_input = input;
        peer.last_input.present = false;
    }
    if (input.sequence <= peer.last_queued) return;  // sent again, in case it had been lost
    peer.last_queued = input.sequence;
    peer.inputs.push_back(input);
    if (peer.inputs.size() > MOST_WAITING) peer.inputs.pop_front();
}

void inputs_hear(Hearing& in, Peer& peer, Bytes bytes) {
    const auto sent = datagram_read<GuestInputs>(bytes);
    if (!sent) return;
    for (const PlayerInput& input : sent->inputs) input_queue(peer, input);
    peer_heard(in, peer);
}

void voice_hear(Hearing& in, const Peer& speaker, Bytes bytes) {
    if (bytes.size() < 3 || bytes.size() > LONGEST_VOICE) return;
    Datagram datagram(bytes.begin(), bytes.end());
    datagram[1] = speaker.seat;  // whatever it said
    for (const Peer& peer : in.host.peers)
        if (peer.seat != speaker.seat) host_send(in.host, peer, datagram);
    auto& queue = in.host.voice_queue;
    if (queue.size() == MOST_VOICES) queue.erase(queue.begin());
    queue.push_back({speaker.seat, Datagram(bytes.begin() + 2, bytes.end())});
}

void datagram_hear(Hearing& in, const Sender& from, Bytes bytes) {
    if (bytes.empty()) return;
    const auto known = std::ranges::find_if(in.host.peers, [&](const Peer& peer) {
        return peer.link == from.link && peer.address == from.address;
    });
    Peer* peer = known == in.host.peers.end() ? nullptr : &*known;
    const auto kind = DatagramKind(bytes[0]);
    if (kind == DatagramKind::join) return join_hear(in, from, peer, bytes);
    if (!peer) return;
    in.host.traffic.received += bytes.size();
    if (kind == DatagramKind::inputs) inputs_hear(in, *peer, bytes);
    if (kind == DatagramKind::voice) voice_hear(in, *peer, bytes);
    if (kind == DatagramKind::end) peer_part(in, *peer);
}

void link_hear(Hearing& in, size_t index) {
    Link& link = *in.host.links[index];
    link.pump();
    for (int i = 0; i < MOST_DATAGRAMS; ++i) {
        const PeerAddr sender = link.recv(in.host.receive_buffer);
        if (sender == NOBODY) break;
        datagram_hear(in, {index, sender}, in.host.receive_buffer);
    }
    for (const PeerAddr& closed : link.take_closed()) {
        const auto gone = std::ranges::find_if(in.host.peers, [&](const Peer& peer) {
            return peer.link == index && peer.address == closed;
        });
        if (gone != in.host.peers.end()) peer_remove(in, *gone);
    }
}

void silent_peers_part(Hearing& in) {
    while (true) {
        const auto silent = std::ranges::find_if(in.host.peers, [&](const Peer& peer) {
            return seconds_between(peer.heard_at, in.now) > LONGEST_SILENCE;
        });
        if (silent == in.host.peers.end()) return;
        peer_part(in, *silent);
    }
}

// One a tick, however many a slow screen sends at once. Those that always lie there only make the
// marine late: of them one more goes now and then, and a real backlog at once.
size_t inputs_due(Peer& peer) {
    constexpr int WATCHED = 15;  // ticks
    const size_t waiting = peer.inputs.size();
    peer.least_waiting = std::min(peer.least_waiting, waiting);
    if (waiting >= 7) return waiting - 2;
    if (++peer.watched < WATCHED) return std::min<size_t>(waiting, 1);
    peer.watched = 0;
    return std::exchange(peer.least_waiting, waiting) < 3 ? std::min<size_t>(waiting, 1) : 2;
}

// For a tick without news.
PlayerInput input_again(Peer& peer) {
    constexpr int LONGEST_WAIT = 15;  // ticks
    PlayerInput input = peer.last_input;
    if (++peer.missed <= LONGEST_WAIT) input.present = false;
    return input;
}

}  // namespace

std::vector<SeatEvent> host_receive(NetHost& host, Instant now) {
    Hearing in{.host = host, .now = now};
    for (size_t link = 0; link < host.links.size(); ++link) link_hear(in, link);
    silent_peers_part(in);
    if (!in.events.empty()) host.roster_sent_at.reset();
    return std::move(in.events);
}

size_t host_marines_present(const NetHost& host, Instant now) {
    return 1 + size_t(std::ranges::count_if(host.peers, [&](const Peer& peer) {
               return seconds_between(peer.heard_at, now) <= LOST_SILENCE;
           }));
}

void host_tell_roster(NetHost& host, Instant now) {
    if (host.peers.empty()) return;
    if (host.roster_sent_at && seconds_between(*host.roster_sent_at, now) < ROSTER_INTERVAL) return;
    host.roster_sent_at = now;
    const Datagram roster = datagram_write(Roster{host_roster(host)});
    for (const Peer& peer : host.peers) host_send(host, peer, roster);
}

std::vector<TaggedInput> host_take_tick_inputs(std::span<Peer> peers) {
    std::vector<TaggedInput> taken;
    for (Peer& peer : peers) {
        size_t due = inputs_due(peer);
        if (due == 0) taken.push_back({peer.seat, input_again(peer)});
        for (; due > 0; --due) {
            peer.missed = 0;
            peer.last_input = peer.inputs.front();
            peer.inputs.pop_front();
            taken.push_back({peer.seat, peer.last_input});
        }
    }
    return taken;
}
