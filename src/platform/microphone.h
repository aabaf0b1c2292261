#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// What a microphone hears: 16,000 samples a second.

constexpr int MICROPHONE_RATE = 16000;

struct Microphone;
struct MicrophoneClose {
    void operator()(Microphone* microphone) const;
};
using MicrophoneHandle = std::unique_ptr<Microphone, MicrophoneClose>;

// 0 for the one that the system prefers, then the others in their order. One that cannot be opened
// hears nothing and says why.
MicrophoneHandle microphone_open(uint32_t number);

// A voice made by the program, in place of a device: tells whether talking works.
MicrophoneHandle microphone_open_tone();

// Appends what was heard since the last call, at most half a second.
void microphone_read(Microphone& microphone, std::vector<int16_t>& samples);

// What players are told when it does not work, else empty.
std::string_view microphone_failure(const Microphone& microphone);
