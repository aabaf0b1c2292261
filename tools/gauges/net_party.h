#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"
#include "net/net.h"

// A host and its guests in one process, as they run in several: all that they know of each other
// comes in datagrams, late or never.

struct LineQuality {
    double delay = 0;     // ticks, each way
    uint32_t losses = 0;  // of 1000 datagrams
    double jitter = 0;    // ticks that some are later than others, at most; none overtakes another
};

struct NetLine;  // what is on its way

struct PartyMember {
    Net net{};
    Game game{};
    PlayerInput last_input{.weapon = 1, .present = true};
    std::string difference{};  // the first field in which a guest's world parted from what it heard

    std::vector<double> frames{double(TICK)};  // seconds from picture to picture, in turn
    size_t pictures = 0;                       // so far
    Instant next_picture{};
    double to_play = 0;    // seconds
    float tick_blend = 1;  // where the last picture is between two ticks
};

struct NetParty {
    std::shared_ptr<NetLine> line{};
    std::vector<std::unique_ptr<PartyMember>> members{};  // the host first
    Instant now = instant_now();
};

NetParty net_party_new(Game host, const LineQuality& quality);
PartyMember& net_party_join(NetParty& party, std::string_view name);

// From now on.
void net_party_change_line(NetParty& party, const LineQuality& quality);

// Nobody is told: the program has ended.
void net_party_crash(NetParty& party, std::string_view name);

// A member's for its next tick.
using PartyKeys = std::function<LocalInput(const PartyMember&)>;

// The next picture of whoever comes first.
PartyMember& net_party_frame(NetParty& party, const PartyKeys& keys);

// So many as fall into a tick, which is one of everybody unless their `frames` say otherwise.
void net_party_step(NetParty& party, const PartyKeys& keys);

// The first field in which the guest's world is another one than it has just heard.
std::string guest_difference(const Game& guest, const Snapshot& heard);
