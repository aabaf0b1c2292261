#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "game/snapshot.h"

// Snapshots as datagrams. What is too long for its list is cut: the newest events stay, of all else
// the first entries.

// Empties the buffer first.
void snapshot_encode(const Snapshot& snapshot, std::vector<uint8_t>& out);

// The whole datagram, or nothing when anything in it is wrong.
std::optional<Snapshot> snapshot_decode(std::span<const uint8_t> datagram);
