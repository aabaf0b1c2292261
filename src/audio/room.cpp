/*
 * Turns the sound sent to a room into early echoes and a late reverb. `room_follow` takes over the
 * estimated room: it begins a crossfade to other echoes and tunes or changes the reverb.
 * `room_render` then filters the send, writes it into a ring buffer from which the echoes are
 * read, and feeds both reverbs. The fades, the ring buffer and the count of silent frames in
 * RoomSound link one piece to the next.
 */
#include "audio/room.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace {

constexpr float FADE_FRAMES = 5760;  // from old to new echoes: 120 ms
// A longer delay would reach into the part of the ring that the newest piece has just overwritten.
constexpr size_t LONGEST_DELAY = ECHO_MEMORY - BUS_FRAMES - 1;

Echo echo_of(const RoomTap& tap) {
    // Pans with equal power: 0 gives 0.707 on both sides, and 1 gives 0.08 left and 0.997 right,
    // so the far ear still hears a little.
    const float angle = (clamp(tap.pan, -1, 1) * 0.9f + 1) * PI / 4;
    const auto delay = truncate_to<uint32_t>(tap.delay * float(SOUND_RATE));
    return {.delay = clamp<size_t>(delay, 1, LONGEST_DELAY),
            .left = tap.gain * std::cos(angle),
            .right = tap.gain * std::sin(angle)};
}

EchoGroup echo_group(std::span<const RoomTap> taps) {
    EchoGroup group;
    std::ranges::transform(taps, group.echoes.begin(), echo_of);
    float gains = 0;
    float frequencies = 0;
    for (const RoomTap& tap : taps) {
        gains += tap.gain;
        frequencies += tap.gain * tap.cutoff;
    }
    // The mean cutoff, weighted by gain, so that loud echoes decide how dull the group is. The
    // lower bound avoids a division by zero when all taps are silent.
    const float frequency = frequencies / std::max(gains, 0.000001f) + 50;
    group.share = 1 - std::exp(-TAU * frequency / float(SOUND_RATE));
    return group;
}

bool sounds_alike(const Echo& a, const Echo& b) {
    const size_t apart = std::max(a.delay, b.delay) - std::min(a.delay, b.delay);
    return apart <= 39 && std::abs(a.left - b.left) + std::abs(a.right - b.right) < 0.02f;
}

void echoes_follow(RoomSound& room, std::array<RoomTap, 8> taps) {
    // There is room for one old set only, so a change during a crossfade waits until it is done.
    if (room.echoes_fade < 1) return;
    // Sorted, near and far echoes get a filter each, and sets can be compared pair by pair
    // whichever wall gave the echo.
    std::ranges::sort(taps, {}, &RoomTap::delay);
    const EchoSet wanted = {echo_group(std::span(taps).first(4)),
                            echo_group(std::span(taps).last(4))};
    const auto alike = [](const EchoGroup& a, const EchoGroup& b) {
        return std::ranges::equal(a.echoes, b.echoes, sounds_alike);
    };
    if (std::ranges::equal(wanted, room.echoes, alike)) return;
    // The old set takes its filter states along and fades out without a click.
    room.old_echoes = std::exchange(room.echoes, wanted);
    room.echoes_fade = 0;
}

void echoes_add(EchoSet& set, const RoomSound& room, Ramp fade, StereoBus& mix) {
    for (EchoGroup& group : set) {
        StereoBus sum;
        for (const Echo& echo : group.echoes) {
            const size_t start = room.position + ECHO_MEMORY - echo.delay;
            for (size_t i = 0; i < BUS_FRAMES; ++i) {
                const float value = room.memory[(start + i) % ECHO_MEMORY];
                sum.left[i] += echo.left * value;
                sum.right[i] += echo.right * value;
            }
        }
        for (size_t i = 0; i < BUS_FRAMES; ++i) {
            mix.left[i] += fade[i] * lowpass(group.left, sum.left[i], group.share);
            mix.right[i] += fade[i] * lowpass(group.right, sum.right[i], group.share);
        }
    }
}

void echoes_render(RoomSound& room, const MonoBus& send, StereoBus& mix) {
    // Written before the echoes are read, since a delay shorter than the piece reads from this
    // same piece. Silence is written too, or old sound would come round again.
    for (size_t i = 0; i < BUS_FRAMES; ++i)
        room.memory[(room.position + i) % ECHO_MEMORY] = send[i];
    if (room.silence < ECHO_MEMORY) {
        const float old_fade = room.echoes_fade;
        room.echoes_fade = std::min(old_fade + float(BUS_FRAMES) / FADE_FRAMES, 1.0f);
        echoes_add(room.echoes, room, Ramp(old_fade, room.echoes_fade), mix);
        if (old_fade < 1)
            echoes_add(room.old_echoes, room, Ramp(1 - old_fade, 1 - room.echoes_fade), mix);
    }
    room.position = (room.position + BUS_FRAMES) % ECHO_MEMORY;
}

// Stays with the reverb while the room is about the same. Another one begins in the place of the
// last, once that is silent.
void reverb_follow(RoomSound& room, const Room& wanted) {
    // While the other one still rings, the present one stays as it is, even if it no longer fits.
    Reverb& other = room.reverbs[1 - room.reverb];
    if (reverb_fits(room.reverbs[room.reverb], wanted)) {
        reverb_tune(room.reverbs[room.reverb], wanted);
    } else if (other.loudness <= 0.0003f) {
        reverb_build(other, wanted);
        room.reverb = 1 - room.reverb;
    }
}

// Takes away what lies below 130 Hz: it would only boom.
void send_condition(RoomSound& room, MonoBus& send, float strength) {
    for (float& value : send) {
        value = (value - lowpass(room.rumble, value, 0.016873f)) * strength;
        // The filter state would shrink for a long time without reaching zero. Set to zero, it
        // lets the send become exactly zero, which `is_silent` tests for.
        if (std::abs(room.rumble) < 1e-12f) room.rumble = 0;
    }
}

bool is_silent(const MonoBus& send) {
    return std::ranges::all_of(send, [](float value) { return value == 0; });
}

}  // namespace

void room_follow(RoomSound& room, const Room& wanted) {
    if (!wanted.valid) return;
    echoes_follow(room, wanted.taps);
    reverb_follow(room, wanted);
}

void room_render(RoomSound& room, MonoBus& send, float strength, StereoBus& mix) {
    // Nothing moves on here: positions, fades and tails stay as they are until the strength is
    // above zero.
    if (strength <= 0) return;
    send_condition(room, send, strength);
    const bool silent = is_silent(send);
    room.silence = silent ? std::min(room.silence + BUS_FRAMES, ECHO_MEMORY) : 0;
    echoes_render(room, send, mix);
    for (size_t i = 0; i < room.reverbs.size(); ++i)
        reverb_render(room.reverbs[i], send, i == room.reverb ? 1 : 0, mix);
}
