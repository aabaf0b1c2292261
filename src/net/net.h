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
#include "game/snapshot.h"
#include "net/net_fog.h"
#include "net/peers.h"
#include "net/talk.h"
#include "online/session.h"

// Playing together: one machine hosts the game, the others send it their controls and get back what
// became of them.

struct Solo {};
struct Between {};  // the host is gone and no other has taken over yet

// When all marines' scores were last sent.
struct ScoreSync {
    uint16_t changes = 0;  // as counted by the game
    std::optional<Instant> at{};
};

// The last snapshot: the game's clock in it, and when it was made.
struct SnapshotMade {
    float clock = -1;
    std::optional<Instant> at{};
};

// Some snapshots carry more than others. One may get lost, so the next one carries the same again.
struct RareNews {
    FogSync fog{};
    std::vector<uint8_t> fog_chunk{};
    bool fog_again = false;
    ScoreSync scores{};
    bool scores_again = false;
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
    bool quiet = false;                 // the next change of the roster is not told
    bool host_left_shown = false;
    std::optional<Snapshot> last_snapshot{};  // of a host that may get lost
    SnapshotMade last_made{};
    RareNews news{};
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

// The inputs that a host plays in its next tick: usually one of each peer, and more when they pile
// up. When none has arrived the last one comes again, but not `present`: the marine waits. What is
// late will still be played, and a step more than its player has made would pull that one about.
// Only who is silent for longer goes on blindly.
std::vector<TaggedInput> host_take_tick_inputs(std::span<Peer> peers);

// Once a frame, after its ticks. `input` is the last one of the own marine.
void net_send_step(Net& net, Game& game, const PlayerInput& input, Instant now);
