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
// comes in datagrams, late or never. Time passes in ticks.

struct LineQuality {
    size_t delay = 0;     // ticks, each way
    uint32_t losses = 0;  // of 1000 datagrams
};

struct NetLine;  // what is on its way

struct PartyMember {
    Net net{};
    Game game{};
    PlayerInput last_input{.weapon = 1, .present = true};
    std::string difference{};  // the first field in which a guest's world parted from what it heard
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

// One tick of everybody. `keys` gives a member's.
void net_party_step(NetParty& party, const std::function<LocalInput(const PartyMember&)>& keys);

// The first field in which the guest's world is another one than it has just heard.
std::string guest_difference(const Game& guest, const Snapshot& heard);
