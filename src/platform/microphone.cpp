/*
 * Delivers 16-bit mono samples from a recording device or from a computed tone that needs none.
 * Both share one struct: tone_since marks the tone, a nonzero device marks a recording, and with
 * neither a read adds nothing. SDL records into its own queue, from which microphone_read moves
 * samples to the caller's vector.
 */
#include "platform/microphone.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "base/instants.h"
#include "base/numbers.h"
#include "platform/sound.h"

struct Microphone {
    SDL_AudioDeviceID device = 0;
    std::string_view failure{};
    std::optional<Instant> tone_since{};
    uint64_t tone_samples = 0;  // made so far
};

namespace {

// Half a second, the most that one read adds.
constexpr uint64_t MOST_SAMPLES = MICROPHONE_RATE / 2;

// Rises and falls like syllables.
int16_t tone_sample(uint64_t number) {
    const float t = float(number) / MICROPHONE_RATE;
    // Silent at 0, 1/3 and 2/3 of a second, so it swells three times a second.
    const float loudness = std::abs(std::sin(3 * PI * t));
    const float phase = (std::sin(1.3f * t) * 40 + 180) * t;
    const float wave = std::sin(TAU * 4.1f * phase) * 0.25f + std::sin(TAU * phase) * 0.6f;
    // The two waves reach at most 0.85 together, so the peak is 10200, which fits in 16 bits.
    return truncate_to<int16_t>(wave * loudness * 12000);
}

void tone_read(Microphone& microphone, std::vector<int16_t>& samples) {
    const auto now =
        uint64_t(seconds_between(*microphone.tone_since, instant_now()) * MICROPHONE_RATE);
    // After a pause only the newest half second is made: read at 1.0 s and then at 3.0 s, it
    // starts at 2.5 s. The inner min keeps the unsigned subtraction from wrapping early on.
    const uint64_t first = std::max(microphone.tone_samples, now - std::min(now, MOST_SAMPLES));
    for (uint64_t i = first; i < now; ++i) samples.push_back(tone_sample(i));
    microphone.tone_samples = now;
}

}  // namespace

void MicrophoneClose::operator()(Microphone* microphone) const {
    if (microphone->device) SDL_CloseAudioDevice(microphone->device);
    delete microphone;
}

MicrophoneHandle microphone_open(uint32_t number) {
    MicrophoneHandle microphone(new Microphone);
    const int devices = sound_system_start() ? SDL_GetNumAudioDevices(true) : 0;
    // SDL can give -1 when it cannot list the devices; opening is then still tried.
    if (devices == 0) {
        microphone->failure = "NO MICROPHONE FOUND";
        return microphone;
    }
    SDL_AudioSpec wanted{};
    wanted.freq = MICROPHONE_RATE;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 1;
    wanted.samples = MICROPHONE_RATE / 50;
    // Numbers start at 1, SDL's indexes at 0. With two devices, 2 means index 1, while 0 or 3
    // leaves the name null, which asks for the default device.
    const bool is_there = number > 0 && number <= uint32_t(devices);
    const char* name = is_there ? SDL_GetAudioDeviceName(int(number) - 1, true) : nullptr;
    microphone->device = SDL_OpenAudioDevice(name, true, &wanted, nullptr, 0);
    if (microphone->device)
        SDL_PauseAudioDevice(microphone->device, false);
    else
        microphone->failure = "MICROPHONE WOULD NOT OPEN";
    return microphone;
}

MicrophoneHandle microphone_open_tone() {
    return MicrophoneHandle(new Microphone{.tone_since = instant_now()});
}

void microphone_read(Microphone& microphone, std::vector<int16_t>& samples) {
    if (microphone.tone_since) return tone_read(microphone, samples);
    if (!microphone.device) return;
    std::array<int16_t, MOST_SAMPLES> heard;
    const uint32_t bytes = SDL_DequeueAudio(microphone.device, heard.data(), sizeof heard);
    // SDL counts in bytes. What exceeds half a second stays queued for the next read.
    samples.insert(samples.end(), heard.begin(), heard.begin() + bytes / sizeof heard[0]);
}

std::string_view microphone_failure(const Microphone& microphone) {
    return microphone.failure;
}
