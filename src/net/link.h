#pragma once

#include <cstdint>
#include <expected>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "game/settings.h"
#include "platform/udp.h"

// The far end of a relay pipe.
struct PipeId {
    uint64_t id = 0;

    bool operator==(const PipeId&) const = default;
};

// Who sent a datagram, or whom it is for. Nobody is the empty one.
using PeerAddr = std::variant<std::monostate, SocketAddress, PipeId>;
constexpr PeerAddr NOBODY{};

// Carries whole datagrams. They may get lost, and no operation waits or reports a failure; one for
// an address of another kind of link does nothing. Main thread only.
class Link {
public:
    virtual ~Link() = default;

    // The link's own work, once a frame.
    virtual void pump() {}

    // Puts the next datagram into the buffer and tells who sent it, or nobody.
    virtual PeerAddr recv(std::vector<uint8_t>& buffer) = 0;
    virtual void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) = 0;

    // Peers whose connection has ended since the last call.
    virtual std::vector<PeerAddr> take_closed() { return {}; }
    virtual void close(const PeerAddr&) {}

    // Round trip in milliseconds.
    virtual std::optional<float> rtt(const PeerAddr&) const { return {}; }

    // For the status line; often empty.
    virtual std::string status(const PeerAddr&) const { return {}; }
};

constexpr int MOST_DATAGRAMS = 4096;  // taken from a link in one frame; the rest waits

// Port 0 takes any free one. `port` of the result tells which.
struct BoundLink {
    std::unique_ptr<Link> link{};
    uint16_t port = 0;
};
std::expected<BoundLink, std::string> udp_socket_bind(uint16_t port, IpFamily family);

// The same link, slower: each datagram is held back for half the round trip, each way, and a random
// share of the jitter. They keep their order.
std::unique_ptr<Link> link_delay(std::unique_ptr<Link> link, const NetLag& lag);
