#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// The line between a game and a server of this machine. It can fail.
class BadLine {
public:
    explicit BadLine(uint16_t server);
    ~BadLine();

    // The server's, for the game.
    std::string address() const;

    // From now on nothing passes, and nobody is told.
    void fail();

    // What was sent meanwhile arrives late, or not at all when the connections are lost.
    void mend(bool loses_connections);

private:
    struct Connection {
        int game = -1;
        int server = -1;
    };
    void run();
    void bytes_carry();
    void connection_take();
    void connections_close();

    uint16_t server_port;
    int listener = -1;
    std::vector<Connection> connections{};
    std::mutex at_work{};  // while bytes pass
    bool has_failed = false;
    std::atomic<bool> ends = false;
    std::thread thread{};
};
