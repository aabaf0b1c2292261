#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "base/instants.h"

// The line between a game and a server of this machine. It can fail.
class BadLine {
public:
    // `delay`: seconds that all takes, each way.
    explicit BadLine(uint16_t server, double delay = 0);
    ~BadLine();

    // The server's, for the game.
    std::string address() const;

    // From now on nothing passes, and nobody is told.
    void fail();

    // New connections find their way at once. In the old ones both sides wait for their next try,
    // and what they held back comes little by little; or never, when the connections are lost.
    void mend(bool loses_connections);

private:
    struct Piece {
        Instant due{};
        std::vector<char> bytes{};  // none: there is nothing more to come
    };
    struct Way {
        int from = -1;
        int to = -1;
        std::deque<Piece> pieces{};  // on their way
        bool is_late = false;        // more waits than the line can take at first
    };
    struct Connection {
        std::array<Way, 2> ways{};
        Instant held_until{};
    };
    void run();
    void bytes_carry();
    void bytes_take(Way& way, Instant now) const;
    void connection_take();
    void connections_close();

    uint16_t server_port;
    double delay;
    int listener = -1;
    std::vector<Connection> connections{};
    std::mutex at_work{};  // while bytes pass
    bool has_failed = false;
    Instant failed_at{};
    std::atomic<bool> ends = false;
    std::thread thread{};
};
