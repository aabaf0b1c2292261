#pragma once

#include <cstdint>
#include <deque>
#include <expected>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/instants.h"
#include "net/link.h"
#include "platform/websocket.h"

// Datagrams through the relay of the lobby: a pipe for each marine at the far end. The relay hands
// every message on as it is.

// First byte of a message.
enum class PipeMessage : uint8_t {
    data = 0xD1,  // then a datagram
    bye = 0xD4,   // the sender closes the pipe for good
    ping = 0xD6,  // then a stamp of 8 bytes, to be sent back
    pong = 0xD7,
};
constexpr size_t LONGEST_PIPE_DATA = 65535;

using PipeOpening = std::future<std::expected<std::unique_ptr<WebSocket>, std::string>>;

// One connection through the relay. It connects again for as long as it is wanted.
struct RelayPipe {
    uint64_t peer = 0;
    std::string url{};  // holds a secret: never shown
    std::unique_ptr<WebSocket> socket{};
    PipeOpening opening{};
    std::string last_error{};
    std::optional<float> rtt{};  // ms, smoothed
    Instant retry_at{};
    double backoff = 1;  // seconds
    Instant heard_at{};
    Instant ping_at{};
    bool said_bye = false;  // the other side
};

// A host's link waits for orders to open pipes, and forgets a pipe that stays silent. A guest's has
// the one to its host, and measures how long the way is.
class PipeLink : public Link {
public:
    enum class Side : uint8_t { host, guest };
    explicit PipeLink(Side of) : side(of) {}
    ~PipeLink() override;

    // Connects at once. A peer that has a pipe already keeps it.
    void open(uint64_t peer, const std::string& url);

    void pump() override;
    PeerAddr recv(std::vector<uint8_t>& buffer) override;
    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override;
    std::vector<PeerAddr> take_closed() override;
    void close(const PeerAddr& peer) override;
    std::optional<float> rtt(const PeerAddr& peer) const override;
    std::string status(const PeerAddr& peer) const override;

private:
    RelayPipe* find(const PeerAddr& peer);
    const RelayPipe* find(const PeerAddr& peer) const;
    void pipe_pump(RelayPipe& pipe, Instant now);
    std::expected<void, std::string> pipe_talk(RelayPipe& pipe, Instant now);

    Side side;
    std::vector<RelayPipe> pipes{};
    std::deque<std::pair<uint64_t, std::vector<uint8_t>>> arrived{};
    std::vector<PeerAddr> closed{};
};
