#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/instants.h"
#include "net/peers.h"
#include "net/voice_clean.h"
#include "net/voice_codec.h"
#include "platform/microphone.h"

// Marines talk to each other while they hold a key.

enum class MicState : uint8_t { idle, opening, sending };

// How a marine's voice comes in.
struct VoiceHeard {
    std::optional<Instant> at{};  // the last packet
    uint16_t sequence = 0;
    float peak = 0;  // lately, full scale at 1
};

struct TalkState {
    bool held = false;  // the key
    bool talks = false;
    MicState mic = MicState::idle;
    uint64_t sent = 0;     // packets
    uint64_t decoded = 0;  // of others

    MicrophoneHandle microphone{};
    uint32_t device = 0;                   // that it was opened for
    std::optional<Instant> released_at{};  // when the key was let go
    std::string failure{};                 // last told
    bool nobody_told = false;              // that nobody else is there
    std::vector<int16_t> captured{};
    uint16_t sequence = 0;
    VoiceClean clean{};
    VoiceCoder coder{};
    std::array<VoiceHeard, SEATS> heard{};
};

struct Net;
struct Game;

// Listens to the microphone while the key is held, and sends what it hears to everybody.
void talk_step(Net& net, Game& game, Instant now);

// Plays what has arrived.
void voices_hear(Net& net, uint8_t own_seat, Instant now);

// Who is being heard now, the own marine too.
std::vector<uint8_t> talkers_now(const TalkState& talk, uint8_t own_seat, Instant now);
