/*
 * Renders the late reverb of a room as a feedback network of eight delay lines at half the sound
 * rate. `reverb_build` clears the memory and sets the delays, `reverb_tune` sets the gains and the
 * damping, and `reverb_render` steps the network and adds it to the mix. A Reverb needs a build
 * before it sounds, since its gain starts at 0; later rooms that pass `reverb_fits` need only the
 * tuning.
 */
#include "audio/reverb.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float RATE = float(SOUND_RATE) / 2;
// One step makes two frames, so an odd BUS_FRAMES would leave the last frame without reverb.
constexpr size_t STEPS = BUS_FRAMES / 2;
constexpr float FADE_FRAMES = 9600;  // 200 ms

// No two delays have a common beat.
constexpr ReverbValues LENGTHS = {0.713f, 0.839f, 0.971f, 1.093f, 1.237f, 1.381f, 1.559f, 1.723f};

bool within_factor(float a, float b, float factor) {
    return a < b * factor && b < a * factor;
}

// Each value becomes a sum of all eight with other signs, as loud in all as before: the
// Walsh-Hadamard transform.
ReverbValues mingle(ReverbValues values) {
    for (size_t apart = 1; apart < REVERB_LINES; apart *= 2) {
        for (size_t i = 0; i < REVERB_LINES; ++i) {
            if (i & apart) continue;
            const float a = values[i];
            const float b = values[i + apart];
            values[i] = a + b;
            values[i + apart] = a - b;
        }
    }
    // One over the root of eight keeps the sum of squares: a single 1 becomes eight values of
    // 0.354, whose squares add up to 1 again. So only the decays take energy out of the loop.
    for (float& value : values) value *= 0.35355338f;
    return values;
}

// Sets `left` and `right`.
void reverb_step(Reverb& reverb, float input) {
    ReverbValues y;
    for (size_t i = 0; i < REVERB_LINES; ++i) {
        // REVERB_MEMORY is added first because the difference of unsigned numbers must not fall
        // below zero.
        const size_t place = reverb.position + REVERB_MEMORY - reverb.lengths[i];
        const float value = reverb.memory[place % REVERB_MEMORY][i];
        y[i] = reverb.decays[i] * lowpass(reverb.damped[i], value, reverb.damping);
    }
    reverb.left = reverb.gain * (y[0] - y[2] + y[4] - y[6]);
    reverb.right = reverb.gain * (y[1] - y[3] + y[5] - y[7]);
    ReverbValues& next = reverb.memory[reverb.position];
    next = mingle(y);
    for (size_t i = 0; i < REVERB_LINES; ++i) next[i] += i % 2 == 0 ? input : -input;
    reverb.position = (reverb.position + 1) % REVERB_MEMORY;
}

}  // namespace

bool reverb_fits(const Reverb& reverb, const Room& room) {
    // Sizes are seconds. Outside these limits `reverb_build` clamps the delays to about the same
    // lengths anyway, so a difference there is no reason to rebuild.
    const auto held = [](float size) { return clamp(size, 0.009f, 0.09f); };
    return within_factor(held(reverb.size), held(room.late_size), 1.45f) &&
           within_factor(reverb.decay, room.decay, 1.6f);
}

void reverb_tune(Reverb& reverb, const Room& room) {
    reverb.decay = room.decay;
    reverb.damping = 1 - std::exp(-TAU * room.damping / RATE);
    float squares = 0;
    for (size_t i = 0; i < REVERB_LINES; ++i) {
        const float time = float(reverb.lengths[i]) / RATE;
        // A thousandth is left after `decay` seconds, however long the line: a delay of 0.1 s with
        // a decay of 1 s gives 10^-0.3, about 0.5 for each pass.
        reverb.decays[i] = std::pow(10.0f, -3 * time / std::max(room.decay, 0.05f));
        squares += reverb.decays[i] * reverb.decays[i];
    }
    // A long decay piles up more energy, so the gain falls with the share lost in a pass. With a
    // mean square of 0.75 a quarter is lost, and the gain is just `late_gain`.
    const float lost = 1 - squares / float(REVERB_LINES);
    reverb.gain = room.late_gain * 2 * std::sqrt(std::max(lost, 0.0001f));
}

void reverb_build(Reverb& reverb, const Room& room) {
    std::ranges::fill(reverb.memory, ReverbValues{});
    reverb.silence = 0;
    reverb.size = room.late_size;
    const float base = clamp(room.late_size * RATE, 210, 2200);
    for (size_t i = 0; i < REVERB_LINES; ++i)
        reverb.lengths[i] = std::min(size_t(base * LENGTHS[i]) | 1, REVERB_MEMORY - 1);
    reverb_tune(reverb, room);
}

void reverb_render(Reverb& reverb, const MonoBus& send, float fade, StereoBus& mix) {
    const float old_fade = reverb.fade;
    reverb.fade = approach(old_fade, fade, float(BUS_FRAMES) / FADE_FRAMES);
    // The fade moves on even at rest, and what is sent to a reverb faded out does not wake it.
    const bool hears = std::max(old_fade, reverb.fade) > 0.0001f;
    if (hears && std::ranges::any_of(send, [](float value) { return value != 0; }))
        reverb.silence = 0;
    reverb.silence = std::min(reverb.silence + STEPS, REVERB_MEMORY + 1);
    if (reverb.silence > REVERB_MEMORY) {
        reverb.loudness = 0;
        reverb.damped = {};
        return;
    }

    const Ramp ramp(old_fade, reverb.fade, STEPS);
    float squares = 0;
    for (size_t i = 0; i < STEPS; ++i) {
        const float old_left = reverb.left;
        const float old_right = reverb.right;
        const float input = (send[2 * i] + send[2 * i + 1]) / 2;
        // The fade scales what goes in, not what comes out, so the tail of the last room rings on.
        reverb_step(reverb, input * ramp[i] * 0.707f);
        squares += reverb.left * reverb.left + reverb.right * reverb.right;
        mix.left[2 * i] += (old_left + reverb.left) / 2;
        mix.right[2 * i] += (old_right + reverb.right) / 2;
        mix.left[2 * i + 1] += reverb.left;
        mix.right[2 * i + 1] += reverb.right;
    }
    reverb.loudness = std::sqrt(squares / float(2 * STEPS));
    if (reverb.loudness > 0.000001f) reverb.silence = 0;
}
