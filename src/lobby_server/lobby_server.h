#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <thread>
#include <vector>

// A lobby and its relay in one small server: for own games, and for tests.

struct LobbyOptions {
    uint16_t port = 0;  // 0: any free one
    bool loopback = true;
    std::string certificate{};  // files; with both the server speaks TLS
    std::string key{};
};

// Everything runs on one thread of its own, until the record goes.
class LobbyServer {
public:
    explicit LobbyServer(const LobbyOptions& options);
    ~LobbyServer();

    uint16_t port() const;
    std::string address() const;

    // What a test may do to its games.
    void answer_next(int status, std::string body);  // in place of the true answer
    void forget_games();
    size_t games() const;

    // What games have reported, a batch each.
    std::vector<std::string> reports() const;

    struct State;

private:
    std::unique_ptr<State> state;
    std::thread thread;
};
