/*
 * Carries datagrams over a UDP socket that the link owns: `udp_socket_bind` opens it, or passes on
 * the error, and moves it into a new `UdpLink`.
 */
#include "net/link.h"

#include <utility>

namespace {

class UdpLink : public Link {
public:
    explicit UdpLink(UdpHandle opened) : socket(std::move(opened)) {}

    PeerAddr recv(std::vector<uint8_t>& buffer) override {
        const auto sender = udp_receive(*socket, buffer);
        return sender ? PeerAddr(*sender) : NOBODY;
    }

    void send(const PeerAddr& to, const std::vector<uint8_t>& bytes) override {
        // A pipe or nobody has no socket address, so nothing is sent.
        if (const auto* address = std::get_if<SocketAddress>(&to)) {
            udp_send(*socket, *address, bytes);
        }
    }

private:
    UdpHandle socket;
};

}  // namespace

std::expected<BoundLink, std::string> udp_socket_bind(uint16_t port, IpFamily family) {
    auto socket = udp_open(port, family);
    if (!socket) return std::unexpected(socket.error());
    // Asked before the move below, which takes the socket away.
    const uint16_t bound = udp_port(**socket);
    return BoundLink{std::make_unique<UdpLink>(std::move(*socket)), bound};
}
