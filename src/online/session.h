#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/instants.h"
#include "net/peers.h"
#include "online/choose.h"
#include "online/lobby.h"

struct Net;

// Play through the lobby, where games find their players. A marine plays at once, alone; meanwhile
// the session looks for others, joins them or opens the own game to them. When a host goes away,
// one of its guests goes on with the game and the others follow.

enum class SessionState : uint8_t {
    looking,
    out_of_reach,
    joining,
    registering,
    hosting,
    client,
    rejoining,
    offline,  // the lobby does not want this game
};
std::string_view session_state_name(SessionState state);

// The game that is being joined. The own one goes on until the first snapshot is there.
struct JoinTarget {
    LobbyEntry entry{};
    std::optional<NetClient> client{};  // once the lobby has shown the way
    Instant since{};
    double answered = 0;  // seconds later, like the next one
    std::optional<double> welcomed{};
};

// A game without its host.
struct LostHost {
    std::string game{};  // id in the lobby
    std::string name{};
    uint8_t seat = 0;
    std::vector<RosterEntry> marines{};  // the own one too
    std::vector<uint8_t> failed{};       // seats that did not go on with the game in time
    uint8_t candidate = 0;               // the seat that is to go on with it
    Instant candidate_since{};
    Instant next_list{};
};

// The own game in the lobby.
struct OpenGame {
    Registration registration{};
    std::vector<std::string> seen{};  // joiners whose pipes are open already
    Instant next_beat{};
    Instant fast_until{};    // heartbeats follow each other faster at first
    bool beats = false;      // one is on its way
    bool registers = false;  // again, since the lobby has lost it
    Instant next_registering{};
    Instant next_look{};    // for other games, while nobody has come
    double look_pause = 6;  // seconds, doubles
    size_t players = 1;
};

struct Session {
    SessionState state = SessionState::looking;
    std::string name{};
    std::string build{};      // the version that others must have too
    bool join_others = true;  // else the own game stays open and waits
    Lobby lobby{};
    Instant started{};
    Instant retry_at{};      // while the lobby is out of reach
    bool lists = false;      // a list is on its way
    float list_seconds = 0;  // that the last one took
    bool told_unreachable = false;
    std::vector<std::string> skipped{};  // games that are not tried again
    std::string notice{};                // for the player, for a while
    Instant notice_until{};

    std::optional<JoinTarget> target{};
    std::optional<OpenGame> open{};
    std::optional<LostHost> lost{};
    LobbyEntry current{};         // that it plays in
    std::string previous_game{};  // that the own one goes on with
    uint8_t previous_seat = 0;
};

// Starts to look for games in these lobbies.
Session online_session_new(const std::vector<std::string>& lobbies, std::string_view name,
                           std::string_view build, bool join_others);

// Once a frame. May replace the game by that of another host. True when it did, or when the host
// was lost: who comes and goes then is no news.
bool session_tick(Net& net, Game& game, Instant now, float seconds);

// The line that tells the player how the search for others goes; empty when there is nothing to
// say.
std::string session_status_text(const Session& session, Instant now);

// Ends all play with others: they are told, and the lobby forgets the game.
void session_leave(Net& net);
