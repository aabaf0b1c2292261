#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/instants.h"
#include "net/peers.h"

// What a host hears from the others.

// Somebody has taken a seat or left it. A seat that was left is given away in the next frame at the
// earliest: a crowd that comes and goes costs little.
struct SeatEvent {
    uint8_t seat = 0;
    std::string name{};
    bool joined = false;
};

// Takes in all that has arrived: gives seats away, queues controls, passes voices on. Whoever says
// goodbye or is silent for too long loses the seat.
std::vector<SeatEvent> host_receive(NetHost& host, Instant now);

// The host, and the guests that are still heard.
size_t host_marines_present(const NetHost& host, Instant now);

// Once a second, and at once when somebody has come or gone.
void host_tell_roster(NetHost& host, Instant now);
