/*
 * Carries speech from the game's thread to the audio thread and mixes it over the finished sound.
 * voice_chat_write resamples a seat's samples to three times their rate and puts them into that
 * seat's ring of frames. voice_chat_mix takes a chunk from each ring that has enough, adds them up
 * and turns the game down meanwhile. The only state the two threads share for a ring is its frames
 * and two counts: the writer moves `written`, the reader `played`, and each publishes its count
 * after it is done with the frames.
 */
#include "audio/voice_chat.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "base/numbers.h"

namespace {

constexpr uint32_t READY = 3840;    // frames that wait before a voice begins: 80 ms
// 400 ms. Has to be less than the length of a ring, or frames_waiting would never skip ahead.
constexpr uint32_t LATEST = 19200;  // more than this is too old to be heard
constexpr uint32_t HOLD = 24000;    // frames for which the game stays quiet after the last word

// Between the game and the audio thread. Each side moves its own count alone.
struct VoiceQueue {
    // The counts run on and wrap at 2^32. As 32768 divides that, the remainder still finds the
    // right slot after a wrap.
    std::array<float, 32768> frames{};
    std::atomic<uint32_t> written = 0;
    std::atomic<uint32_t> played = 0;
    bool sounds = false;  // the audio thread's
};
std::array<VoiceQueue, VOICE_SEATS> queues;

// --- From 16,000 samples a second to the loudspeakers' rate: the game's side ---

constexpr int REACH = 13;         // samples to either side that count for a new one
constexpr int KERNEL_STEPS = 64;  // a sample

// A low-pass below half of the speech's rate, under a window.
const std::array<float, REACH* KERNEL_STEPS + 2> KERNEL = [] {
    // In samples. The window reaches 0 here, so the rest of the table stays 0, and REACH goes one
    // further.
    constexpr double EDGE = 12;
    constexpr double CUT = 0.9;
    constexpr double PI_64 = std::numbers::pi;
    std::array<float, REACH * KERNEL_STEPS + 2> kernel{};
    for (size_t i = 0; i < kernel.size(); ++i) {
        const double u = double(i) / KERNEL_STEPS;
        if (u >= EDGE) break;
        const double window =
            0.42 + 0.5 * std::cos(PI_64 * u / EDGE) + 0.08 * std::cos(2 * PI_64 * u / EDGE);
        const double x = CUT * PI_64 * u;
        // At 0 the quotient would be 0 / 0, so its limit of 1 stands in.
        kernel[i] = float(window * CUT * (i == 0 ? 1 : std::sin(x) / x));
    }
    return kernel;
}();

// Interpolates between two table entries: a distance of 0.51 is step 32.64, so 0.64 of the way
// from entry 32 to 33. The distance must not be negative, because it is cast to an unsigned index.
float kernel_at(double distance) {
    const double at = distance * KERNEL_STEPS;
    const auto step = size_t(at);
    if (step + 1 >= KERNEL.size()) return 0;
    return mix(KERNEL[step], KERNEL[step + 1], float(at - double(step)));
}

struct Resampler {
    // Silence in front of the first sample, so that the filter has a past to look at. The position
    // starts on that first sample.
    std::vector<float> heard = std::vector<float>(REACH, 0.0f);
    double position = REACH;
    std::vector<float> out{};
};
std::array<Resampler, VOICE_SEATS> resamplers;

void resample(Resampler& seat, std::span<const float> samples) {
    seat.heard.insert(seat.heard.end(), samples.begin(), samples.end());
    seat.out.clear();
    // Goes on only while the REACH samples after the centre are there. What is left waits for the
    // next call, so the output lags a little but has no seam between calls.
    for (; REACH + size_t(seat.position) < seat.heard.size(); seat.position += 1.0 / 3) {
        const auto centre = ptrdiff_t(seat.position);
        float sum = 0;
        for (ptrdiff_t i = std::max<ptrdiff_t>(centre - REACH + 1, 0); i <= centre + REACH; ++i)
            sum += seat.heard[size_t(i)] * kernel_at(std::abs(seat.position - double(i)));
        seat.out.push_back(sum);
    }
    // Drops samples that no later frame can reach. If the position ends in sample 200, 186 go and
    // it moves to 14, with its fraction kept so that the thirds go on evenly.
    const auto done = ptrdiff_t(seat.position) - REACH - 1;
    if (done <= 0) return;
    seat.heard.erase(seat.heard.begin(), seat.heard.begin() + done);
    seat.position -= double(done);
}

// --- The audio thread's side ---

uint32_t frames_waiting(VoiceQueue& queue) {
    // The acquire pairs with the release in voice_chat_write, so frames up to this count can be
    // read. `played` is this thread's own and needs no order.
    const uint32_t written = queue.written.load(std::memory_order_acquire);
    uint32_t played = queue.played.load(std::memory_order_relaxed);
    // Unsigned, so the difference holds across a wrap. A reader that fell behind jumps forward
    // until just READY frames wait.
    if (written - played > LATEST) {
        played = written - READY;
        queue.played.store(played, std::memory_order_release);
    }
    return written - played;
}

using VoiceSum = std::array<float, SOUND_CHUNK>;

// A voice that is silent waits for READY frames. One that sounds goes on with whatever is there,
// and a chunk it can't fill is its last until READY have gathered again.
bool voice_add(VoiceQueue& queue, VoiceSum& sum) {
    const uint32_t waiting = frames_waiting(queue);
    if (!queue.sounds && waiting < READY) return false;
    const uint32_t taken = std::min(waiting, uint32_t(SOUND_CHUNK));
    const uint32_t played = queue.played.load(std::memory_order_relaxed);
    for (uint32_t i = 0; i < taken; ++i) sum[i] += queue.frames[(played + i) % queue.frames.size()];
    // Only after the frames were read, as this lets the writer reuse their slots.
    queue.played.store(played + taken, std::memory_order_release);
    queue.sounds = taken == SOUND_CHUNK;
    return true;
}

// Down within a chunk, up again in steps.
float duck_now(bool somebody_talks) {
    static uint32_t quiet = HOLD;
    // Frames since the last speech, capped at HOLD so that the count can't overflow. It also
    // starts there, which leaves the game at full loudness until somebody talks.
    quiet = somebody_talks ? 0 : std::min(quiet + uint32_t(SOUND_CHUNK), HOLD);
    const float before = VOICE_DUCK;
    // After the hold the loudness climbs with each chunk: 0.5, 0.62, 0.74, 0.86, 0.98, 1.
    return quiet < HOLD ? 0.5f : std::min(before + 0.12f, 1.0f);
}

int16_t frame_of(float value) {
    return truncate_to<int16_t>(value);
}

}  // namespace

// `seat` has to be below VOICE_SEATS. Resampling comes before the check for room, so the filter's
// past stays unbroken even when the frames are dropped.
void voice_chat_write(size_t seat, std::span<const float> samples) {
    resample(resamplers[seat], samples);
    VoiceQueue& queue = queues[seat];
    const std::vector<float>& frames = resamplers[seat].out;
    const uint32_t written = queue.written.load(std::memory_order_relaxed);
    const uint32_t waiting = written - queue.played.load(std::memory_order_acquire);
    // Drops the new frames as a whole rather than overwrite some that the audio thread may be
    // reading.
    if (waiting + frames.size() > queue.frames.size()) return;  // nobody listens
    for (size_t i = 0; i < frames.size(); ++i)
        queue.frames[(written + i) % queue.frames.size()] = frames[i];
    queue.written.store(written + uint32_t(frames.size()), std::memory_order_release);
}

void voice_chat_mix(std::span<SoundFrame, SOUND_CHUNK> chunk) {
    VoiceSum sum{};
    bool somebody_talks = false;
    // With |= voice_add runs for each queue, even after one has answered true. A || would leave
    // the other queues unplayed.
    for (VoiceQueue& queue : queues) somebody_talks |= voice_add(queue, sum);
    const float before = VOICE_DUCK;
    const float after = duck_now(somebody_talks);
    // Loses no speech, since somebody talking always makes `after` 0.5.
    if (before == 1 && after == 1) return;
    for (size_t i = 0; i < chunk.size(); ++i) {
        // Slides over the chunk from the old loudness to the new, which avoids a click. Only the
        // game is turned down, not the voices.
        const float duck = mix(before, after, float(i) / float(chunk.size()));
        const float voice = sum[i] * 32768;
        chunk[i] = {frame_of(voice + duck * float(chunk[i].left)),
                    frame_of(voice + duck * float(chunk[i].right))};
    }
    VOICE_DUCK = after;
}
