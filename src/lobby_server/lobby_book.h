#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/instants.h"

// What a lobby knows and answers, however it is asked. It keeps little for a stranger, and nothing
// for long.

struct BookedJoin {
    std::string jid{};
    std::string name{};
    std::string token{};    // of the host's side
    std::string address{};  // of who asked, as below
    Instant since{};
};

struct BookedGame {
    std::string key{};      // proves that its host asks
    std::string address{};  // of its host's machine, or of the house that this one is in
    std::string name{};
    std::string version{};
    std::string map{};
    std::string phase{};
    std::string after{};  // the game that it goes on with, and its host's seat in that one
    uint64_t seat = 0;
    uint64_t players = 1;
    uint64_t most = 4;
    Instant since{};
    Instant heard_at{};
    std::vector<BookedJoin> joins{};
};

// One end of a pipe, whatever it runs over.
class PipeEnd {
public:
    virtual ~PipeEnd() = default;
    virtual void send(std::string message) = 0;
    virtual void cut() = 0;
};

// Between a host and one of its guests, in this order.
struct BookedPipe {
    std::array<std::string, 2> tokens{};
    std::array<std::weak_ptr<PipeEnd>, 2> ends{};
    std::string address{};  // of who asked for it
    Instant used_at{};
};

struct LobbyBook {
    Instant begun = instant_now();
    std::map<std::string, BookedGame> games{};
    std::map<std::string, BookedPipe> pipes{};
};

struct LobbyRequest {
    std::string_view method{};
    std::string_view target{};  // path and query
    std::string_view key{};
    std::string_view address{};  // where it comes from
    std::string_view body{};
};
struct LobbyAnswer {
    int status = 404;
    std::string body = "{}";
};
LobbyAnswer lobby_answer(LobbyBook& book, const LobbyRequest& request, Instant now);

// The side of a pipe that somebody with that address may take.
struct PipeSide {
    std::string jid{};
    size_t side = 0;
};
std::optional<PipeSide> pipe_enter(LobbyBook& book, std::string_view target, Instant now);
