#include "bad_line.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <chrono>

namespace {

sockaddr_in loopback(uint16_t port) {
    return {.sin_family = AF_INET,
            .sin_port = htons(port),
            .sin_addr = {htonl(INADDR_LOOPBACK)},
            .sin_zero = {}};
}

// False when there is nothing more to come.
bool bytes_pass(int from, int to) {
    std::array<char, 65536> bytes;
    const ssize_t count = recv(from, bytes.data(), bytes.size(), 0);
    for (ssize_t sent = 0; sent < count;) {
        const ssize_t more = send(to, bytes.data() + sent, size_t(count - sent), MSG_NOSIGNAL);
        if (more <= 0) return false;
        sent += more;
    }
    return count > 0;
}

}  // namespace

BadLine::BadLine(uint16_t server) : server_port(server) {
    const sockaddr_in any = loopback(0);
    listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    bind(listener, reinterpret_cast<const sockaddr*>(&any), sizeof any);
    listen(listener, 64);
    thread = std::thread([this] { run(); });
}

BadLine::~BadLine() {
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
}

void BadLine::mend(bool loses_connections) {
    const std::lock_guard lock(at_work);
    if (loses_connections) connections_close();
    has_failed = false;
}

void BadLine::connections_close() {
    for (const auto& [game, server] : connections) {
        close(game);
        close(server);
    }
    connections.clear();
}

void BadLine::connection_take() {
    const sockaddr_in place = loopback(server_port);
    const int game = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
    const int server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    connect(server, reinterpret_cast<const sockaddr*>(&place), sizeof place);  // or it ends at once
    connections.push_back({game, server});
}

void BadLine::bytes_carry() {
    std::vector<pollfd> waits{
        {listener, POLLIN, 0}
    };
    for (const auto& [game, server] : connections) {
        waits.push_back({game, POLLIN, 0});
        waits.push_back({server, POLLIN, 0});
    }
    if (poll(waits.data(), waits.size(), 0) <= 0) return;
    for (size_t i = connections.size(); i-- > 0;) {
        const auto [game, server] = connections[i];
        const bool goes_on = (!waits[2 * i + 1].revents || bytes_pass(game, server)) &&
                             (!waits[2 * i + 2].revents || bytes_pass(server, game));
        if (goes_on) continue;
        close(game);
        close(server);
        connections.erase(connections.begin() + long(i));
    }
    if (waits[0].revents) connection_take();
}

void BadLine::run() {
    while (!ends) {
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        const std::lock_guard lock(at_work);
        if (!has_failed) bytes_carry();
    }
}
