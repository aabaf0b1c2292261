/*
 * Carries datagrams over WebSockets, one pipe for each peer. A pipe connects on a thread of its
 * own and hands the socket over through a future; all else happens in the calls of the owner. pump
 * has to run regularly: it takes finished connections, reads messages into `arrived`, answers
 * pings, tries failed pipes again and removes those that ended. recv then takes one datagram at a
 * time from that queue, and take_closed tells which peers pump has removed.
 */
#include "net/pipe_link.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "platform/system.h"

namespace {

constexpr int MOST_MESSAGES = 4096;  // read from a pipe in one frame
constexpr size_t MOST_PIPES = 16;    // more than seats: who only knocks keeps nobody out for long
constexpr double LONGEST_BACKOFF = 8;
constexpr double LONGEST_SILENCE = 20;  // seconds, of a host's pipes
constexpr double PING_INTERVAL = 1;

// Microseconds since the first look.
uint64_t pipe_clock() {
    // The stamp in a ping comes back unchanged in the pong, so both ends of a measurement are read
    // from this one clock and the other machine's time does not matter.
    static const Instant origin = instant_now();
    return uint64_t(seconds_between(origin, instant_now()) * 1e6);
}

// On a thread of its own: names, addresses and handshakes take their time.
PipeOpening connect_begin(const std::string& url) {
    using Result = std::expected<std::unique_ptr<WebSocket>, std::string>;
    // Shared because the thread needs it as long as it runs, and this function needs it if no
    // thread starts. In that case the future still gets an error, and the pipe retries as after
    // any failed connection.
    auto promise = std::make_shared<std::promise<Result>>();
    PipeOpening opening = promise->get_future();
    std::thread thread =
        thread_start("pipe-connect", [promise, url] { promise->set_value(websocket_open(url)); });
    if (thread.joinable())
        thread.detach();
    else
        promise->set_value(std::unexpected("no thread to connect with"));
    return opening;
}

void pipe_fail(RelayPipe& pipe, Instant now, std::string reason) {
    pipe.socket.reset();
    pipe.last_error = std::move(reason);
    // The wait is taken before it is doubled: after a connection that worked, failures in a row
    // wait 1, 2, 4, 8 and then 8 seconds each. The pipe stays in the list, and pipe_pump connects
    // it again.
    pipe.retry_at = instant_after(now, pipe.backoff);
    pipe.backoff = std::min(2 * pipe.backoff, LONGEST_BACKOFF);
}

void pipe_take_result(RelayPipe& pipe, Instant now) {
    // Waits for no time at all, so a slow connection does not hold up the frame.
    if (pipe.opening.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
    // get() leaves the future invalid, which is how the other methods see that no attempt is
    // running.
    auto result = pipe.opening.get();
    if (!result) return pipe_fail(pipe, now, result.error());
    pipe.socket = std::move(*result);
    pipe.backoff = 1;
    pipe.ping_at = now;
}

// The other side learns that it need not wait for more.
void pipe_end(RelayPipe& pipe) {
    // A pipe that is still connecting has nobody to say goodbye to. Its thread is not waited for,
    // and what it brings is dropped.
    if (pipe.socket) pipe.socket->close(std::array{uint8_t(PipeMessage::bye)});
    pipe.socket.reset();
}

// The datagram is cut to what fits.
std::vector<uint8_t> pipe_data_write(std::span<const uint8_t> datagram) {
    const auto kept = datagram.first(std::min(datagram.size(), LONGEST_PIPE_DATA));
    // All bytes start as the kind, then all but the first are overwritten: three bytes of data
    // make a message of four.
    std::vector<uint8_t> message(1 + kept.size(), uint8_t(PipeMessage::data));
    std::ranges::copy(kept, message.begin() + 1);
    return message;
}

std::vector<uint8_t> pipe_stamp_write(PipeMessage kind, uint64_t stamp) {
    std::vector<uint8_t> message{uint8_t(kind)};
    // Lowest byte first, whatever the machine's own order: 0x0102 is written as 2, 1 and six
    // zeros.
    for (int byte = 0; byte < 8; ++byte) message.push_back(uint8_t(stamp >> 8 * byte));
    return message;
}

// None for a message of another kind or length.
std::optional<uint64_t> pipe_stamp_read(std::span<const uint8_t> message) {
    // One byte of kind and eight of stamp. Only the length is looked at here; the caller compares
    // the kind.
    if (message.size() != 9) return {};
    uint64_t stamp = 0;
    // Widened before the shift, since an int has no room for the upper bytes.
    for (int byte = 0; byte < 8; ++byte) stamp |= uint64_t(message[size_t(byte) + 1]) << 8 * byte;
    return stamp;
}

}  // namespace

PipeLink::~PipeLink() {
    for (RelayPipe& pipe : pipes) pipe_end(pipe);
}

RelayPipe* PipeLink::find(const PeerAddr& peer) {
    return const_cast<RelayPipe*>(std::as_const(*this).find(peer));
}

const RelayPipe* PipeLink::find(const PeerAddr& peer) const {
    // Addresses of other sorts of links find nothing, so the methods that use this ignore them.
    const auto* id = std::get_if<PipeId>(&peer);
    if (!id) return nullptr;
    const auto pipe = std::ranges::find(pipes, id->id, &RelayPipe::peer);
    // Points into the vector: it holds only until a pipe is added or removed.
    return pipe == pipes.end() ? nullptr : &*pipe;
}

void PipeLink::open(uint64_t peer, const std::string& url) {
    if (find(PipeId{peer}) || pipes.size() == MOST_PIPES) return;
    const Instant now = instant_now();
    RelayPipe pipe{.peer = peer, .url = url, .opening = connect_begin(url)};
    // Silence counts from the opening, so a host also gives up a pipe that has not connected
    // within 20 seconds.
    pipe.retry_at = pipe.heard_at = pipe.ping_at = now;
    pipes.push_back(std::move(pipe));
}

// Reads what has come and answers it.
std::expected<void, std::string> PipeLink::pipe_talk(RelayPipe& pipe, Instant now) {
    std::vector<uint8_t> message;
    std::vector<uint64_t> pings;
    // The limit keeps one busy peer from holding up the frame; the rest is read in the next one.
    for (int i = 0; i < MOST_MESSAGES; ++i) {
        // Three outcomes: an error, false when nothing more is there for now, true with a message.
        const auto read = pipe.socket->read(message);
        if (!read) return std::unexpected(read.error());
        if (!*read) break;
        // Set before the length is checked, so even a message that is thrown away shows that the
        // peer lives.
        pipe.heard_at = now;
        if (message.empty() || message.size() > LONGEST_PIPE_DATA + 1) continue;
        const auto kind = PipeMessage(message[0]);
        const auto stamp = pipe_stamp_read(message);
        if (kind == PipeMessage::bye) pipe.said_bye = true;
        if (kind == PipeMessage::ping && stamp) pings.push_back(*stamp);
        if (kind == PipeMessage::pong && stamp) {
            const uint64_t clock = pipe_clock();
            // A stamp ahead of the clock counts as 0, as the unsigned difference would wrap to a
            // huge number. Microseconds become milliseconds.
            const float sample = clock < *stamp ? 0 : float(clock - *stamp) / 1000;
            // Smoothed so that one slow answer does not jump out: 100 ms before and a sample of 50
            // give 70 + 15 = 85.
            pipe.rtt = pipe.rtt ? 0.7f * *pipe.rtt + 0.3f * sample : sample;
        }
        if (kind == PipeMessage::data && message.size() > 1)
            arrived.emplace_back(pipe.peer,
                                 std::vector<uint8_t>(message.begin() + 1, message.end()));
    }
    const auto say = [&](PipeMessage kind, uint64_t stamp) {
        return pipe.socket->write(pipe_stamp_write(kind, stamp));
    };
    for (const uint64_t stamp : pings)
        if (const auto sent = say(PipeMessage::pong, stamp); !sent)
            return std::unexpected(sent.error());
    // Only guests ask. One ping each second also keeps a quiet guest well within the silence that
    // a host allows.
    if (side == Side::guest && now >= pipe.ping_at) {
        pipe.ping_at = instant_after(now, PING_INTERVAL);
        if (const auto sent = say(PipeMessage::ping, pipe_clock()); !sent)
            return std::unexpected(sent.error());
    }
    if (const auto flushed = pipe.socket->flush(); !flushed)
        return std::unexpected(flushed.error());
    return {};
}

void PipeLink::pipe_pump(RelayPipe& pipe, Instant now) {
    // A socket that is ready now is used in this same call. A failed attempt sets retry_at ahead,
    // so the last branch does not connect again at once.
    if (pipe.opening.valid()) pipe_take_result(pipe, now);
    if (pipe.socket) {
        const auto talked = pipe_talk(pipe, now);
        // After a goodbye the connection is expected to break: it is no failure to retry, and pump
        // removes the pipe.
        if (!talked && !pipe.said_bye) pipe_fail(pipe, now, talked.error());
    } else if (!pipe.opening.valid() && now >= pipe.retry_at) {
        pipe.opening = connect_begin(pipe.url);
    }
}

void PipeLink::pump() {
    const Instant now = instant_now();
    for (RelayPipe& pipe : pipes) pipe_pump(pipe, now);
    // Runs after all pipes were read, so what a peer sent before its goodbye is already in
    // `arrived` and can still be received.
    std::erase_if(pipes, [&](RelayPipe& pipe) {
        const bool is_silent =
            side == Side::host && seconds_between(pipe.heard_at, now) > LONGEST_SILENCE;
        if (!pipe.said_bye && !is_silent) return false;
        closed.push_back(PipeId{pipe.peer});
        pipe_end(pipe);
        return true;
    });
}

PeerAddr PipeLink::recv(std::vector<uint8_t>& buffer) {
    if (arrived.empty()) return NOBODY;
    const PipeId from{arrived.front().first};
    buffer = std::move(arrived.front().second);
    arrived.pop_front();
    return from;
}

// What a pipe cannot take now is lost, as on any bad line.
void PipeLink::send(const PeerAddr& to, const std::vector<uint8_t>& bytes) {
    RelayPipe* pipe = find(to);
    if (!pipe || !pipe->socket) return;
    const auto sent = pipe->socket->write(pipe_data_write(bytes));
    // A failed write drops the socket; pump connects again when the wait is over.
    if (!sent) pipe_fail(*pipe, instant_now(), sent.error());
}

std::vector<PeerAddr> PipeLink::take_closed() {
    // Empties the list, so each removal is told once.
    return std::exchange(closed, {});
}

void PipeLink::close(const PeerAddr& peer) {
    RelayPipe* pipe = find(peer);
    if (!pipe) return;
    pipe_end(*pipe);
    // The distance from the first element turns the pointer into a position. Unlike in pump, the
    // peer is not added to `closed`, since the caller knows.
    pipes.erase(pipes.begin() + (pipe - pipes.data()));
}

std::optional<float> PipeLink::rtt(const PeerAddr& peer) const {
    const RelayPipe* pipe = find(peer);
    return pipe ? pipe->rtt : std::nullopt;
}

std::string PipeLink::status(const PeerAddr& peer) const {
    if (!std::holds_alternative<PipeId>(peer)) return "";
    const RelayPipe* pipe = find(peer);
    if (!pipe) return "no pipe";
    // Asked before the socket, because a pipe that is connecting has none either and would be
    // called down.
    if (pipe->opening.valid()) return "pipe connecting";
    if (!pipe->socket) return fmt::format("pipe down ({})", pipe->last_error);
    return pipe->rtt ? fmt::format("pipe open, rtt {:.1f} ms", *pipe->rtt) : "pipe open";
}
