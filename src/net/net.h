#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "base/instants.h"
#include "game/game.h"
#include "game/inputs.h"
#include "net/peers.h"
#include "online/session.h"

// Playing together: one machine hosts the game, the others send it their controls and get back what
// became of them.

constexpr int NET_PROTOCOL = 29;

// First byte of a datagram.
enum class DatagramKind : uint8_t {
    join = 1,
    welcome,
    inputs,
    snapshot,
    end,
    roster,
    notice,
    voice,
};

struct Solo {};
struct Between {};  // the host is gone and no other has taken over yet

// The key to talk, and what follows from it.
struct TalkState {
    bool held = false;
    uint64_t sent = 0;  // packets
};

struct Net {
    std::variant<Solo, NetHost, NetClient, Between> role{};
    std::optional<Session> session{};  // play through the lobby
    std::string name{};
    std::string build{};  // the label that others must have too
    std::string status_label{};
    Instant started{};
    std::vector<DepartedMarine> departed{};
    std::vector<RosterEntry> roster{};  // as last shown
    uint64_t packets_decoded = 0;       // of voice
    TalkState talk{};
};

inline NetHost* net_host(Net& net) {
    return std::get_if<NetHost>(&net.role);
}
inline NetClient* net_client(Net& net) {
    return std::get_if<NetClient>(&net.role);
}
inline const NetHost* net_host(const Net& net) {
    return std::get_if<NetHost>(&net.role);
}
inline const NetClient* net_client(const Net& net) {
    return std::get_if<NetClient>(&net.role);
}

// The game is another machine's, or nobody's: only the own marine is played here, ahead of it.
inline bool net_is_guest(const Net& net) {
    return net_client(net) || std::holds_alternative<Between>(net.role);
}

// "29-" and the build id.
std::string net_build_label();

// Receives what has arrived, and lets the online session go on. May replace the game. `seconds` is
// the time since the last frame, at least a tick.
void net_tick(Net& net, Game& game, Instant now, float seconds);

// The inputs that a host plays in its next tick.
std::vector<TaggedInput> host_take_tick_inputs(std::span<Peer> peers);

// Once a frame, after its ticks. `input` is the last one of the own marine.
void net_send_step(Net& net, Game& game, const PlayerInput& input, Instant now);
