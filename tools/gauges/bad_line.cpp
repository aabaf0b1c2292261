/*
 * Passes bytes between a game and a server over loopback sockets, holds each piece back for a
 * delay, and can fall silent or drop its connections on request. A single thread does the
 * carrying: run() wakes about every 2 ms and calls bytes_carry under `at_work`. fail() and mend()
 * take the same lock, since they change the state that the thread reads.
 */
#include "bad_line.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>

namespace {

sockaddr_in loopback(uint16_t port) {
    return {.sin_family = AF_INET,
            .sin_port = htons(port),
            .sin_addr = {htonl(INADDR_LOOPBACK)},
            .sin_zero = {}};
}

// False when there is nothing more to come.
bool bytes_send(int to, const std::vector<char>& bytes) {
    // send() may take only a part, so it goes on from there. An empty piece marks the end of a
    // direction and gives false.
    for (size_t sent = 0; sent < bytes.size();) {
        const ssize_t more = send(to, &bytes[sent], bytes.size() - sent, MSG_NOSIGNAL);
        if (more <= 0) return false;
        sent += size_t(more);
    }
    return !bytes.empty();
}

// Seconds from the failure to the first try after `silence`: each pause is twice the one before.
double next_try(double silence, double delay) {
    // Without delay the tries come at 0.2, 0.6 and 1.4 seconds. After a silence of 1 second the
    // answer is 1.4.
    double pause = 0.2 + 2 * delay;
    double at = pause;
    while (at < silence) at += pause *= 2;
    return at;
}

}  // namespace

BadLine::BadLine(uint16_t server, double seconds) : server_port(server), delay(seconds) {
    // Port 0 lets the system choose a free one, which address() asks for.
    const sockaddr_in any = loopback(0);
    listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bind(listener, reinterpret_cast<const sockaddr*>(&any), sizeof any);
    listen(listener, 64);
    thread = std::thread([this] { run(); });
}

BadLine::~BadLine() {
    // The thread must have ended before the sockets it uses are closed.
    ends = true;
    thread.join();
    connections_close();
    close(listener);
}

std::string BadLine::address() const {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    getsockname(listener, reinterpret_cast<sockaddr*>(&own), &size);
    return fmt::format("http://127.0.0.1:{}", ntohs(own.sin_port));
}

void BadLine::fail() {
    const std::lock_guard lock(at_work);
    has_failed = true;
    failed_at = instant_now();
}

void BadLine::mend(bool loses_connections) {
    const std::lock_guard lock(at_work);
    if (loses_connections) connections_close();
    has_failed = false;
    const double silence = seconds_between(failed_at, instant_now());
    for (Connection& connection : connections) {
        // Counted from the failure, not from now, so the old connections stay still until that
        // try.
        connection.held_until = instant_after(failed_at, next_try(silence, delay));
        for (Way& way : connection.ways) way.is_late = true;
    }
}

void BadLine::connections_close() {
    // Each socket is the `from` of one way and the `to` of the other, so closing `from` alone
    // closes both once.
    for (const Connection& connection : connections)
        for (const Way& way : connection.ways) close(way.from);
    connections.clear();
}

void BadLine::connection_take() {
    const sockaddr_in place = loopback(server_port);
    const int game = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    const int server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    connect(server, reinterpret_cast<const sockaddr*>(&place), sizeof place);  // or it ends at once
    connections.push_back({
        .ways = {Way{game, server}, Way{server, game}}
    });
}

void BadLine::bytes_take(Way& way, Instant now) const {
    constexpr size_t AT_FIRST = 300;  // bytes in 2 ms
    std::array<char, 65536> bytes;
    const size_t most = way.is_late ? AT_FIRST : bytes.size();
    // An end and an error both become a count of 0. The empty piece then waits its turn behind the
    // bytes before it.
    const auto count = size_t(std::max<ssize_t>(recv(way.from, bytes.data(), most, 0), 0));
    // Less than asked for means that the backlog is gone, and full reads come back.
    if (count < most) way.is_late = false;
    way.pieces.push_back({
        instant_after(now, delay), {bytes.begin(), bytes.begin() + count}
    });
}

void BadLine::bytes_carry() {
    const Instant now = instant_now();
    std::vector<pollfd> waits{
        {listener, POLLIN, 0}
    };
    // Connection i has the entries 1 + 2 * i and 2 + 2 * i.
    for (const Connection& connection : connections)
        for (const Way& way : connection.ways) waits.push_back({way.from, POLLIN, 0});
    poll(waits.data(), waits.size(), 0);
    const auto is_over = [&](Way& way) {
        while (!way.pieces.empty() && way.pieces.front().due <= now) {
            if (!bytes_send(way.to, way.pieces.front().bytes)) return true;
            way.pieces.pop_front();
        }
        return false;
    };
    // Backwards, so that erasing one leaves the indices of those still to come in step with
    // `waits`.
    for (size_t i = connections.size(); i-- > 0;) {
        Connection& connection = connections[i];
        if (now < connection.held_until) continue;
        for (size_t side = 0; side < 2; ++side)
            if (waits[1 + 2 * i + side].revents) bytes_take(connection.ways[side], now);
        if (std::ranges::none_of(connection.ways, is_over)) continue;
        for (const Way& way : connection.ways) close(way.from);
        connections.erase(connections.begin() + long(i));
    }
    // Last, because a new connection has no entry in `waits`.
    if (waits[0].revents) connection_take();
}

void BadLine::run() {
    while (!ends) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        const std::lock_guard lock(at_work);
        // During a failure nothing is read or closed, so bytes wait in the sockets and neither
        // side hears of it.
        if (!has_failed) bytes_carry();
    }
}
