#include "platform/sound.h"

#include <SDL.h>
#include <dlfcn.h>

// Frames that the device takes at once. With fewer, sound servers leave gaps. Whole chunks, since a
// rest in the queue is too little for the next time and lost to whoever fills it late.
constexpr uint16_t DEVICE_FRAMES = 2 * SOUND_CHUNK;

// Chunks between two looks for another device: a second.
constexpr uint32_t SEARCH_INTERVAL = 100;

struct SoundOutput {
    SDL_AudioDeviceID device = 0;
    uint32_t unheard = 0;  // chunks since the device went away
};

namespace {

void alsa_stay_quiet(const char*, int, const char*, int, const char*, ...) {}

// Without a card ALSA prints a page of errors where one line of ours says it all. SDL brings ALSA
// along, if anybody does.
void alsa_silence() {
    using Handler = decltype(&alsa_stay_quiet);
    const auto set_handler =
        reinterpret_cast<int (*)(Handler)>(dlsym(RTLD_DEFAULT, "snd_lib_error_set_handler"));
    if (set_handler) set_handler(alsa_stay_quiet);
}

// 0 when there is none.
SDL_AudioDeviceID device_open() {
    SDL_AudioSpec wanted{};
    wanted.freq = SOUND_RATE;
    wanted.format = AUDIO_S16SYS;
    wanted.channels = 2;
    wanted.samples = DEVICE_FRAMES;
    const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, false, &wanted, nullptr, 0);
    if (device) SDL_PauseAudioDevice(device, false);
    return device;
}

void device_close(SDL_AudioDeviceID device) {
    SDL_ClearQueuedAudio(device);  // or closing would wait for it
    SDL_CloseAudioDevice(device);
}

void device_replace(SoundOutput& output) {
    const SDL_AudioDeviceID device = device_open();
    if (!device) return;
    device_close(output.device);
    output = {.device = device};
}

}  // namespace

// The library's part for sound is started once and kept.
bool sound_system_start() {
    alsa_silence();
    static const bool started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    return started;
}

void SoundClose::operator()(SoundOutput* output) const {
    device_close(output->device);
    delete output;
}

SoundHandle sound_open() {
    if (!sound_system_start()) return {};
    const SDL_AudioDeviceID device = device_open();
    if (!device) return {};
    return SoundHandle(new SoundOutput{.device = device});
}

size_t sound_waiting(const SoundOutput& output) {
    return SDL_GetQueuedAudioSize(output.device) / sizeof(SoundFrame);
}

bool sound_write(SoundOutput& output, std::span<const SoundFrame, SOUND_CHUNK> chunk) {
    const bool lost = SDL_GetAudioDeviceStatus(output.device) == SDL_AUDIO_STOPPED;
    if (lost && ++output.unheard % SEARCH_INTERVAL == 0) device_replace(output);
    return SDL_QueueAudio(output.device, chunk.data(), uint32_t(chunk.size_bytes())) == 0;
}
