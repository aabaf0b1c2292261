/*
 * Resamples a decoded recording to a given speed, one piece at a time. `playback_read` decodes as
 * many samples as the piece will pass and draws a cubic curve through them. The last four samples
 * and the fraction stay in Playback, so the next piece goes on without a jump.
 */
#include "audio/playback.h"

#include <algorithm>

namespace {

constexpr float FASTEST = 3.9f;
// Room for the longest piece at the highest speed, with two to spare for the carried fraction and
// rounding.
constexpr size_t MOST_SAMPLES = size_t(FASTEST * float(BUS_FRAMES)) + 2;

// A smooth curve through s[1] and s[2], for t from 0 to 1.
float between(const float* s, float t) {
    const float slope = 0.5f * (s[2] - s[0]);
    const float bend = s[0] - 2.5f * s[1] + 2 * s[2] - 0.5f * s[3];
    const float twist = 1.5f * (s[1] - s[2]) + 0.5f * (s[3] - s[0]);
    return s[1] + t * (slope + t * (bend + t * twist));
}

}  // namespace

uint32_t playback_speed(float speed) {
    return uint32_t(clamp(speed, 0.05f, FASTEST) * 65536);
}

void playback_read(Playback& playback, uint32_t speed, std::span<float> out) {
    // At 1.5 (98304), two frames from fraction 0 end at 196608: three fresh samples and no
    // fraction left.
    const uint32_t end = playback.fraction + speed * uint32_t(out.size());
    const size_t fresh = end >> 16;
    std::array<float, 4 + MOST_SAMPLES> samples;  // filled as far as it is read
    std::ranges::copy(playback.around, samples.begin());
    block_decode(playback.source, std::span(samples).subspan(4, fresh));
    uint32_t place = playback.fraction;
    for (float& value : out) {
        value = between(&samples[place >> 16], float(place & 0xffff) * 0x1p-16f);
        place += speed;
    }
    std::copy_n(&samples[fresh], 4, playback.around.begin());
    playback.fraction = end & 0xffff;
}

bool playback_ended(const Playback& playback) {
    return playback.source.position >= playback.source.total &&
           std::ranges::count(playback.around, 0.0f) == 4;
}
