#pragma once

#include <array>
#include <cstdint>
#include <expected>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Datagrams between machines. Main thread only, and nothing here ever waits.

enum class IpFamily : uint8_t { v4, v6 };

struct SocketAddress {
    IpFamily family = IpFamily::v4;
    std::array<uint8_t, 16> ip{};  // the first four bytes of an IPv4 address
    uint16_t port = 0;
    uint32_t flow = 0;   // IPv6 only
    uint32_t scope = 0;  // IPv6 only: which network card

    bool operator==(const SocketAddress&) const = default;
};

// 10.0.0.5:4000, [::1]:4000; without a port, 10.0.0.5 and ::1 get the given one.
std::optional<SocketAddress> address_parse(std::string_view text, uint16_t default_port);
std::string address_text(const SocketAddress& address);

struct UdpSocket;
struct UdpClose {
    void operator()(UdpSocket* socket) const;
};
using UdpHandle = std::unique_ptr<UdpSocket, UdpClose>;

// Port 0 takes any free one. The error is the system's text.
std::expected<UdpHandle, std::string> udp_open(uint16_t port, IpFamily family);

// The bound port, 0 when the system does not tell.
uint16_t udp_port(const UdpSocket& socket);

// Puts the next datagram into the buffer and tells who sent it. Empty when nothing waits.
std::optional<SocketAddress> udp_receive(UdpSocket& socket, std::vector<uint8_t>& buffer);

// A datagram that cannot be sent is lost, like any that the network drops.
void udp_send(UdpSocket& socket, const SocketAddress& address, const std::vector<uint8_t>& bytes);
