/*
 * Sends and receives datagrams over non-blocking sockets and turns addresses into text and back.
 * SocketAddress is the form that callers see; address_to_system and address_from_system translate
 * it at each system call, with ports swapped between host and network byte order. udp_open binds a
 * socket, whose handle then owns both the descriptor and a receive buffer. udp_receive fills that
 * buffer and copies out just the bytes that came.
 */
#include "platform/udp.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "base/text.h"

// More than the 16-bit length field of UDP can express, so no datagram is cut short.
constexpr size_t LARGEST_DATAGRAM = 65536;

struct UdpSocket {
    int handle = -1;
    // Part of the socket rather than of the stack, and used again for each datagram.
    std::array<uint8_t, LARGEST_DATAGRAM> incoming{};
};

namespace {

// Bounds the loop in udp_receive, so that a stream of refusals cannot hold the caller.
constexpr int REFUSALS_SKIPPED = 64;

// Room for an address of either family, as the system takes it.
struct SystemAddress {
    sockaddr_storage storage{};
    // Receiving calls read this as the room available and overwrite it with the length used.
    socklen_t length = sizeof(sockaddr_storage);

    sockaddr* any() { return reinterpret_cast<sockaddr*>(&storage); }
    sockaddr_in& v4() { return reinterpret_cast<sockaddr_in&>(storage); }
    sockaddr_in6& v6() { return reinterpret_cast<sockaddr_in6&>(storage); }
};

// The length must fit the family, since bind and sendto get it along with the address.
SystemAddress address_to_system(const SocketAddress& address) {
    SystemAddress out;
    if (address.family == IpFamily::v4) {
        out.length = sizeof(sockaddr_in);
        out.v4().sin_family = AF_INET;
        out.v4().sin_port = htons(address.port);
        // Bytes are copied as they stand: both sides keep an IP in network order.
        std::copy_n(address.ip.data(), 4, reinterpret_cast<uint8_t*>(&out.v4().sin_addr));
        return out;
    }
    out.length = sizeof(sockaddr_in6);
    out.v6().sin6_family = AF_INET6;
    out.v6().sin6_port = htons(address.port);
    out.v6().sin6_flowinfo = address.flow;
    out.v6().sin6_scope_id = address.scope;
    std::copy_n(address.ip.data(), 16, out.v6().sin6_addr.s6_addr);
    return out;
}

// By value, because the accessors v4 and v6 are not const. Families other than the two give
// nothing.
std::optional<SocketAddress> address_from_system(SystemAddress from) {
    SocketAddress address;
    switch (from.storage.ss_family) {
        case AF_INET:
            address.port = ntohs(from.v4().sin_port);
            std::copy_n(reinterpret_cast<uint8_t*>(&from.v4().sin_addr), 4, address.ip.data());
            return address;
        case AF_INET6:
            address.family = IpFamily::v6;
            address.port = ntohs(from.v6().sin6_port);
            address.flow = from.v6().sin6_flowinfo;
            address.scope = from.v6().sin6_scope_id;
            std::copy_n(from.v6().sin6_addr.s6_addr, 16, address.ip.data());
            return address;
        default:
            return {};
    }
}

// "fe80::1%eth0" and "fe80::1%2" name a network card, without which such an address leads nowhere.
std::optional<SocketAddress> ip_parse(std::string_view text, uint16_t port) {
    SocketAddress address{.port = port};
    // IPv4 goes first; text with a colon or a percent sign fails here and goes on as IPv6.
    if (inet_pton(AF_INET, std::string(text).c_str(), address.ip.data()) == 1) return address;
    address.family = IpFamily::v6;
    const size_t percent = text.find('%');
    if (percent != text.npos) {
        const std::string card(text.substr(percent + 1));
        // A number is taken as it is, a name is looked up. An unknown name yields 0, as does "%0",
        // and both are refused.
        address.scope = text_number<uint32_t>(card).value_or(if_nametoindex(card.c_str()));
        if (address.scope == 0) return {};
    }
    // Without a percent sign the position is npos, and substr then takes the whole text.
    const std::string ip(text.substr(0, percent));
    if (inet_pton(AF_INET6, ip.c_str(), address.ip.data()) == 1) return address;
    return {};
}

}  // namespace

std::optional<SocketAddress> address_parse(std::string_view text, uint16_t default_port) {
    // Must come before the search for a colon: "::1" would otherwise be split into "::" hmm and
    // port 1.
    if (const auto bare = ip_parse(text, default_port)) return bare;
    const size_t colon = text.rfind(':');
    if (colon == text.npos) return {};
    const auto port = text_number<uint16_t>(text.substr(colon + 1));
    std::string_view ip = text.substr(0, colon);
    // "[::1]:4000" splits at the last colon into "[::1]" and 4000, then loses its brackets.
    const bool in_brackets = ip.starts_with('[') && ip.ends_with(']');
    if (in_brackets) ip = ip.substr(1, ip.size() - 2);
    const auto address = port ? ip_parse(ip, *port) : std::nullopt;
    if (!address || (address->family == IpFamily::v6) != in_brackets) return {};
    return address;
}

std::string address_text(const SocketAddress& address) {
    const bool is_v4 = address.family == IpFamily::v4;
    char ip[INET6_ADDRSTRLEN] = "";
    inet_ntop(is_v4 ? AF_INET : AF_INET6, address.ip.data(), ip, sizeof ip);
    if (is_v4) return fmt::format("{}:{}", ip, address.port);
    if (address.scope == 0) return fmt::format("[{}]:{}", ip, address.port);
    // The card is written as its number, which ip_parse reads back.
    return fmt::format("[{}%{}]:{}", ip, address.scope, address.port);
}

void UdpClose::operator()(UdpSocket* socket) const {
    close(socket->handle);
    delete socket;
}

std::expected<UdpHandle, std::string> udp_open(uint16_t port, IpFamily family) {
    const int kind = SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC;
    const int handle = socket(family == IpFamily::v4 ? AF_INET : AF_INET6, kind, 0);
    if (handle < 0) return std::unexpected(std::strerror(errno));
    // Owned from here on, so a failing bind closes the descriptor too.
    UdpHandle opened(new UdpSocket{handle});
    // The IP stays all zero, which means every local address.
    SystemAddress any = address_to_system({.family = family, .port = port});
    if (bind(handle, any.any(), any.length) != 0) return std::unexpected(std::strerror(errno));
    return opened;
}

uint16_t udp_port(const UdpSocket& socket) {
    // After binding to port 0, this is how the chosen port becomes known.
    SystemAddress bound;
    if (getsockname(socket.handle, bound.any(), &bound.length) != 0) return 0;
    const auto address = address_from_system(bound);
    return address ? address->port : 0;
}

std::optional<SocketAddress> udp_receive(UdpSocket& socket, std::vector<uint8_t>& buffer) {
    auto& incoming = socket.incoming;
    // An earlier datagram that somebody refused may be reported here, before the next one.
    for (int i = 0; i < REFUSALS_SKIPPED; ++i) {
        SystemAddress from;
        const ssize_t size =
            recvfrom(socket.handle, incoming.data(), incoming.size(), 0, from.any(), &from.length);
        if (size >= 0) {
            // An empty datagram is valid: size 0 gives an empty buffer and still a sender.
            buffer.assign(incoming.begin(), incoming.begin() + size);
            return address_from_system(from);
        }
        // An empty queue ends the loop here, as EAGAIN; refusals and interruptions lead to another
        // try.
        if (errno != ECONNREFUSED && errno != EINTR) break;
    }
    buffer.clear();
    return {};
}

void udp_send(UdpSocket& socket, const SocketAddress& address, const std::vector<uint8_t>& bytes) {
    SystemAddress to = address_to_system(address);
    sendto(socket.handle, bytes.data(), bytes.size(), 0, to.any(), to.length);
}
