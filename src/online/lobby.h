#pragma once

#include <atomic>
#include <cstdint>
#include <expected>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/json.h"

// The lobby: a service at several addresses that knows which games are open. Each call has a thread
// of its own and answers with a message.

// A game that somebody has open.
struct LobbyEntry {
    std::string id{};
    std::string name{};  // of its host
    std::string map{};
    std::string phase{};
    std::string version{};
    std::string after{};  // id of the game that it goes on with, empty when it is a new one
    uint8_t seat = 255;   // of its host in that game
    uint64_t age = 0;     // seconds
    uint32_t players = 0;
    uint32_t most = 0;
    bool open = false;
};

struct Registration {
    std::string id{};
    std::string key{};   // the lobby wants it back with every later call
    std::string base{};  // the address that took the game
};

// The way to another marine.
struct JoinTicket {
    uint64_t peer = 0;
    std::string jid{};  // the same as a text
    std::string name{};
    std::string host_url{};  // of the pipe, for either side; they hold a secret
    std::string guest_url{};
};

struct LobbyError {
    int status = 0;  // 0: no lobby answered
    std::string reason{};
    std::string text{};
    std::optional<uint32_t> retry_after{};  // seconds
};
std::string lobby_error_text(const LobbyError& error);

template <class T>
using LobbyResult = std::expected<T, LobbyError>;

// What a list of games was asked for.
enum class ListPurpose : uint8_t { look, alone, rejoin };

struct Listed {
    LobbyResult<std::vector<LobbyEntry>> result{};
    ListPurpose purpose = ListPurpose::look;
    float seconds = 0;
};
struct Registered {
    LobbyResult<Registration> result{};
};
struct Beaten {
    LobbyResult<std::vector<JoinTicket>> result{};
};
struct Joined {
    LobbyEntry entry{};
    LobbyResult<JoinTicket> result{};
};
using LobbyMessage = std::variant<Listed, Registered, Beaten, Joined>;

// Shared by the session and the threads that ask for it.
struct LobbyClient {
    std::vector<std::string> bases{};
    std::atomic<size_t> last = 0;  // the one that answered last is asked first
    std::mutex mutex{};
    std::vector<LobbyMessage> messages{};
};
using Lobby = std::shared_ptr<LobbyClient>;

// At least one address.
Lobby lobby_open(std::vector<std::string> bases);

// All answers that have come since the last call.
std::vector<LobbyMessage> lobby_take(LobbyClient& lobby);

// The game as others see it in the list.
struct GameSummary {
    std::string name{};
    std::string version{};
    std::string map{};
    std::string phase{};
    std::string after{};
    uint8_t seat = 0;
    size_t players = 1;
};

void lobby_list(const Lobby& lobby, ListPurpose purpose);

// `key` is that of a game that the lobby has lost: it may have its id again, by which its guests
// know it.
void lobby_register(const Lobby& lobby, const GameSummary& game, const std::string& key);
void lobby_beat(const Lobby& lobby, const Registration& registration, const GameSummary& game);
void lobby_join(const Lobby& lobby, const LobbyEntry& entry, const std::string& name,
                const std::string& version);
void lobby_delete(const Lobby& lobby, const Registration& registration);

// The same, but gives the lobby 1.5 s to answer: for the end of the program.
void lobby_delete_and_wait(const Lobby& lobby, const Registration& registration);

// The answer to a join as it is read.
std::optional<JoinTicket> join_ticket_read(const Json& json, std::string_view base,
                                           std::string_view name);
