#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "game/inputs.h"
#include "net/peers.h"

// What host and guests tell each other, but for snapshots (codec.h) and voices.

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

using Datagram = std::vector<uint8_t>;

// A guest asks for a seat, again and again until it hears something.
struct JoinRequest {
    std::string build{};
    std::string name{};
};

struct Welcome {
    uint8_t seat = 0;
};

constexpr size_t MOST_INPUTS = 32;  // in a datagram

// A guest's latest ticks, oldest first, numbered one after the other. An input without a number
// travels alone.
struct GuestInputs {
    std::vector<PlayerInput> inputs{};
};

struct Roster {
    std::vector<RosterEntry> entries{};
};

// A host ends the game for all, a guest leaves it.
inline const Datagram GOODBYE{uint8_t(DatagramKind::end)};

// For each record above and for HostNotice. What is read holds only what may be in it: seats that
// exist, clean names, finite numbers. All else is no such datagram.
template <class Record>
Datagram datagram_write(const Record& record);
template <class Record>
std::optional<Record> datagram_read(std::span<const uint8_t> bytes);
