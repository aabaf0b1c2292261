/*
 * Keeps a guest's connection to its host going, with all state in the NetClient record. Once a
 * frame client_receive empties the link, sorts what the host sent by its first byte and then
 * judges whether the host is still there. client_send_inputs reads the outcome: without a welcome
 * it asks for a seat, with one it sends controls. Losing the host clears the welcome, so asking
 * starts again by itself unless a notice stands.
 */
#include "net/net_client.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/lists.h"
#include "net/codec.h"
#include "net/net_datagrams.h"

namespace {

constexpr size_t MOST_VOICES = 32;
constexpr double LONGEST_SILENCE = 12;  // seconds, like all below
constexpr double LONGEST_FRAME = 0.5;   // after a longer one the silence was not the host's
constexpr double JOIN_INTERVAL = 0.3;
constexpr double REPEAT_INTERVAL = 0.05;  // of inputs that are all sent
constexpr size_t LEAST_INPUTS = 8;        // in a datagram, in case that others get lost

using Bytes = std::span<const uint8_t>;

// The snapshot number goes back to 0 because a host that answers again may count from the start,
// and its snapshots would otherwise pass for old ones. Silence ends here; a goodbye or a closed
// connection also sets `ended`.
void host_lose(NetClient& client) {
    client.host_gone = true;
    client.welcomed = false;
    client.snapshot_number = 0;
}

void game_end(NetClient& client) {
    host_lose(client);
    client.ended = true;
}

void welcome_hear(NetClient& client, Bytes bytes, Instant now) {
    const auto welcome = datagram_read<Welcome>(bytes);
    if (!welcome) return;
    client.welcomed = true;
    client.seat = welcome->seat;
    // Without this, a host that was silent for long before its welcome would be lost again by the
    // silence check of the same frame.
    client.heard_at = now;
    client.host_gone = client.ended = false;
}

void roster_hear(NetClient& client, Bytes bytes) {
    if (auto roster = datagram_read<Roster>(bytes)) client.roster = std::move(roster->entries);
}

// One that cannot be read comes from a program that speaks otherwise.
void notice_hear(NetClient& client, Bytes bytes) {
    // The second byte alone decides this, so a full host is understood even when the rest cannot
    // be read. Any notice stops join_send.
    const bool is_full = bytes.size() > 1 && bytes[1] == uint8_t(NoticeCode::no_seat);
    client.notice = is_full ? HostNotice{.code = NoticeCode::no_seat}
                            : datagram_read<HostNotice>(bytes).value_or(HostNotice{});
}

void voice_hear(NetClient& client, Bytes bytes) {
    // Kind and seat take two bytes, so a voice needs at least a third. When the queue is full the
    // oldest one makes room.
    if (bytes.size() < 3) return;
    if (client.voice_queue.size() == MOST_VOICES)
        client.voice_queue.erase(client.voice_queue.begin());
    client.voice_queue.push_back({bytes[1], Datagram(bytes.begin() + 2, bytes.end())});
}

// Two came since the last picture, and only the newer one is looked at.
void rare_news_keep(Snapshot& newer, Snapshot& older) {
    // What the newer one brings itself wins; the older one only fills gaps.
    if (newer.fog_chunk.empty()) newer.fog_chunk = std::move(older.fog_chunk);
    if (newer.stats_block.empty()) newer.stats_block = std::move(older.stats_block);
}

// They may arrive in another order than they were sent.
void snapshot_hear(NetClient& client, Bytes bytes, Instant now, std::optional<Snapshot>& newest) {
    // Set before decoding: even a late or unreadable snapshot shows that the host is alive.
    client.heard_at = now;
    auto snapshot = snapshot_decode(bytes);
    // When 9 has been taken and 8 comes after it, 8 is dropped whole.
    if (!snapshot || snapshot->number <= client.snapshot_number) return;
    client.snapshot_number = snapshot->number;
    if (newest) rare_news_keep(*snapshot, *newest);
    newest = std::move(snapshot);
}

// Needs at least one byte, which client_receive checks. Snapshots and voices still under way after
// a goodbye are ignored until the next welcome, and a late refusal cannot disturb a guest who has
// a seat.
void datagram_hear(NetClient& client, Bytes bytes, Instant now, std::optional<Snapshot>& newest) {
    switch (DatagramKind(bytes[0])) {
        case DatagramKind::welcome:
            return welcome_hear(client, bytes, now);
        case DatagramKind::snapshot:
            if (client.welcomed) snapshot_hear(client, bytes, now, newest);
            return;
        case DatagramKind::end:
            return game_end(client);
        case DatagramKind::roster:
            return roster_hear(client, bytes);
        case DatagramKind::notice:
            if (!client.welcomed) notice_hear(client, bytes);
            return;
        case DatagramKind::voice:
            if (client.welcomed) voice_hear(client, bytes);
            return;
        case DatagramKind::join:
        case DatagramKind::inputs:
            return;
    }
}

void join_send(NetClient& client, Instant now) {
    if (client.notice || seconds_between(client.join_sent_at, now) < JOIN_INTERVAL) return;
    client.join_sent_at = now;
    client.link->send(client.host, datagram_write(JoinRequest{client.build, client.name}));
}

// Holds back repeats, not news: if input 41 went out 0.02 s ago and is still the newest, it waits
// until 0.05 s have passed, while 42 goes at once. Inputs numbered 0 never wait.
bool inputs_wait(const NetClient& client, const PlayerInput& newest, Instant now) {
    if (!client.inputs_sent_at) return false;
    const double age = seconds_between(*client.inputs_sent_at, now);
    const bool are_sent = newest.sequence != 0 && newest.sequence == client.input_sequence;
    return are_sent && age < REPEAT_INTERVAL;
}

}  // namespace

std::optional<Snapshot> client_receive(NetClient& client, Instant now) {
    // After a frame of 3 s, heard_at moves on by 3 s too, so the silence counted is the one from
    // before the pause. It must come before received_at is overwritten.
    if (seconds_between(client.received_at, now) > LONGEST_FRAME)
        client.heard_at += now - client.received_at;
    client.received_at = now;

    std::optional<Snapshot> newest;
    client.link->pump();
    for (int i = 0; i < MOST_DATAGRAMS; ++i) {
        const PeerAddr sender = client.link->recv(client.receive_buffer);
        if (sender == NOBODY) break;
        // A stranger's datagram is skipped but does not end the reading, as the host's may lie
        // behind it.
        if (sender != client.host || client.receive_buffer.empty()) continue;
        datagram_hear(client, client.receive_buffer, now, newest);
    }
    // Judged after the reading, so that what has just arrived counts against the silence.
    if (list_has(client.link->take_closed(), client.host)) {
        game_end(client);
    } else if (client.welcomed && seconds_between(client.heard_at, now) > LONGEST_SILENCE) {
        host_lose(client);
    }
    return newest;
}

void client_send_inputs(NetClient& client, const std::vector<PlayerInput>& inputs, Instant now) {
    if (!client.welcomed) return join_send(client, now);
    if (inputs_wait(client, inputs.back(), now)) return;
    // Must be counted before input_sequence moves on below.
    const auto fresh = std::ranges::count_if(
        inputs, [&](const PlayerInput& input) { return input.sequence > client.input_sequence; });
    // With 20 inputs of which 3 are fresh, the last 8 go out; with 12 fresh, the last 12; a list
    // of 5 goes whole.
    const size_t count =
        std::min({std::max(LEAST_INPUTS, size_t(fresh)), MOST_INPUTS, inputs.size()});
    client.inputs_sent_at = now;
    client.input_sequence = inputs.back().sequence;
    client.link->send(client.host, datagram_write(GuestInputs{
                                       {inputs.end() - long(count), inputs.end()}
    }));
}

void client_leave(NetClient& client) {
    if (!client.welcomed) return;
    client.link->send(client.host, GOODBYE);
    client.link->pump();
    client.welcomed = false;
}
