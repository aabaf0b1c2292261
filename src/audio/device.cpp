/*
 * Runs the thread that renders sound and keeps chunks waiting at the device. `audio_start` clears
 * the flags, starts the thread and sleeps until it answers whether the device works; `audio_stop`
 * raises the stop flag and joins it. Mixer and queue are local to the thread, while settings and
 * sounds to be heard are fetched anew for each chunk.
 */
#include "audio/device.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <thread>

#include "audio/voice_chat.h"
#include "base/numbers.h"
#include "platform/sound.h"
#include "platform/system.h"

namespace {

constexpr uint32_t FEWEST_BUFFERS = 4;
constexpr uint32_t MOST_BUFFERS = 8;

using Chunk = std::array<SoundFrame, SOUND_CHUNK>;

enum class Start : uint8_t { pending, playing, silent };
std::atomic<Start> audio_start_answer;
std::thread audio_thread;

uint32_t random_seed() {
    const auto now = std::chrono::system_clock::now().time_since_epoch().count();
    // The last bit is set so that the seed is never 0.
    return (uint32_t(now / 1'000'000'000) ^ uint32_t(now % 1'000'000'000)) | 1;
}

// Keeps so many chunks waiting in front of the device. One that has taken them all several times
// needs more.
struct Queue {
    SoundHandle output{};
    uint32_t buffers = FEWEST_BUFFERS;
    uint32_t run_dry = 0;  // passes
    AudioSettings settings{};
};

// Music gives way to whoever speaks.
AudioSettings settings_now(Queue& queue) {
    AUDIO_SETTINGS.read_if_free(queue.settings);
    AudioSettings now = queue.settings;
    // Changes a copy, or the music would sink further with every chunk. A `VOICE_DUCK` of 1 leaves
    // it alone, 0.75 gives 0.7 of it, and 0.5 or less gives 0.4.
    now.music *= 1 - 0.6f * clamp((1 - VOICE_DUCK) * 2, 0, 1);
    return now;
}

size_t chunks_waiting(const Queue& queue) {
    // Rounds up, so a chunk that is partly played still counts as waiting.
    return (sound_waiting(*queue.output) + SOUND_CHUNK - 1) / SOUND_CHUNK;
}

// With silence, so that the device has something to play from its first moment on.
bool queue_begin(Queue& queue) {
    queue.output = sound_open();
    if (!queue.output) return false;
    for (size_t i = 0; i < queue.buffers; ++i)
        if (!sound_write(*queue.output, Chunk{})) return false;
    return true;
}

void queue_fill(Queue& queue, Mixer& mixer, HeardNow& heard) {
    const size_t waiting = chunks_waiting(queue);
    // Every third pass that finds the device empty adds a buffer, up to 8. The passes need not
    // follow each other, and the number does not go down again.
    if (waiting == 0 && ++queue.run_dry % 3 == 0)
        queue.buffers = std::min(queue.buffers + 1, MOST_BUFFERS);
    for (size_t i = waiting; i < queue.buffers; ++i) {
        Chunk chunk;
        mixer.settings = settings_now(queue);
        shared_take(heard);
        mixer_render_chunk(mixer, heard, chunk);
        voice_chat_mix(chunk);
        if (!sound_write(*queue.output, chunk)) return;  // again in the next pass
        ++AUDIO_CHUNKS;
    }
}

void start_answer(Start answer) {
    audio_start_answer = answer;
    audio_start_answer.notify_one();
}

void audio_run() {
    const auto mixer = std::make_unique<Mixer>(
        Mixer{.bank = effect_bank_read(), .tracks = music_bank_tracks(), .rng = random_seed()});
    HeardNow heard;
    // Room is made before playing starts, so that copying the shared lists need not allocate in
    // the middle of sound.
    heard.one_shots.reserve(MOST_QUEUED_SOUNDS);
    heard.loops.reserve(MOST_LOOPS);
    Queue queue;
    // Each way out of the start must answer, for `audio_start` waits without a time limit.
    if (!queue_begin(queue)) return start_answer(Start::silent);
    thread_urgent();
    AUDIO_LIVE = true;
    start_answer(Start::playing);
    while (!AUDIO_STOP) {
        queue_fill(queue, *mixer, heard);
        AUDIO_VOICES = mixer_voices(*mixer);
        AUDIO_BUFFERS = queue.buffers;
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
    }
}

}  // namespace

void shared_take(HeardNow& heard) {
    // Never waits for the lock, since a stalled thread would let the device run dry. If it is
    // taken, the last copy serves again after `heard_begun`.
    const std::unique_lock lock(AUDIO_SHARED.mutex, std::try_to_lock);
    if (!lock) return heard_begun(heard);
    heard = AUDIO_SHARED.heard;
    heard_begun(AUDIO_SHARED.heard);
}

bool audio_start() {
    // The window's library ends the program by itself when the display is gone.
    [[maybe_unused]] static const int at_exit = std::atexit(audio_stop);
    AUDIO_STOP = false;
    // Both are reset before the thread exists, or values from an earlier run could end its loop or
    // this wait at once.
    audio_start_answer = Start::pending;
    audio_thread = thread_start("audio", audio_run);
    if (!audio_thread.joinable()) return false;
    audio_start_answer.wait(Start::pending);
    return audio_start_answer == Start::playing;
}

void audio_stop() {
    AUDIO_STOP = true;
    // Joined first, so that the thread cannot set `AUDIO_LIVE` again afterwards. A second call
    // finds nothing to join.
    if (audio_thread.joinable()) audio_thread.join();
    AUDIO_LIVE = false;
}
