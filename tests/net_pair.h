#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "game/game.h"
#include "game/inputs.h"

// A host and its guest in one process. What they send each other are bytes that arrive late.
struct NetPair {
    Game host{};
    Game guest{};
    size_t delay = 0;  // ticks, each way
    std::deque<std::vector<uint8_t>> snapshots{};
    std::deque<PlayerInput> inputs{};
    std::string
        difference{};  // the first field in which the guest's world parted from what it heard
    uint32_t tick = 0;
};

// The guest plays seat 1 of the host's game, which may have begun long ago.
NetPair net_pair_new(Game host, size_t delay);

// One tick of both.
void net_pair_step(NetPair& pair, const LocalInput& host, const LocalInput& guest);
