#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct Net;

// Play through the lobby, where games find their players.

enum class SessionState : uint8_t {
    looking,
    out_of_reach,
    joining,
    registering,
    hosting,
    client,
    rejoining,
    offline,
};
std::string_view session_state_name(SessionState state);

struct Session {
    SessionState state = SessionState::looking;
    std::string name{};
    std::string build{};
    bool join_others = true;  // else the own game stays open and waits
};

// Starts to look for games. An empty list of lobbies stands for the built-in ones.
Session online_session_new(const std::vector<std::string>& lobbies, std::string_view name,
                           std::string_view build, bool join_others);

// Ends all play with others: they are told, and the lobby forgets the game.
void session_leave(Net& net);
