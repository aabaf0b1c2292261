/*
 * Packs parts of the game state into few bytes and unpacks them again. Both directions make the
 * same calls in the same order, so that order is the format: a call moved or added changes what
 * the other side reads. Bytes::READS marks the steps where a decoded number goes back into its
 * field in the game's own unit. The small helpers for angles, clocks and progress round to fixed
 * steps and the larger functions build on them, so a reader gets rounded values.
 */
#pragma once

#include <algorithm>
#include <cstdint>

#include "base/numbers.h"
#include "game/gaze.h"
#include "game/records.h"
#include "levels/levels.h"

// Layouts of the records that a snapshot carries as bytes. One function serves the Writer and the
// Reader of base/bytes.h.

// Angles from 0 up to a full turn.
template <class Bytes>
void snapshot_angle8(Bytes& bytes, auto& angle) {
    float turns = remainder_of(angle, TAU) / TAU;
    bytes.scaled8(turns, 256);
    if constexpr (Bytes::READS) angle = turns * TAU;
}
template <class Bytes>
void snapshot_angle16(Bytes& bytes, auto& angle) {
    float turns = remainder_of(angle, TAU) / TAU;
    bytes.scaled16(turns, 65535);
    if constexpr (Bytes::READS) angle = turns * TAU;
}

// Seconds that may lie below 0.
template <class Bytes>
void snapshot_clock(Bytes& bytes, auto& seconds, float scale) {
    // The cast to uint16_t keeps the bits of a negative count and the cast back restores the sign:
    // -1.5 seconds at scale 20 are -30 steps, travel as 65506 and read as -30 again.
    auto steps = uint16_t(round_to<int16_t>(seconds * scale));
    bytes.uint16(steps);
    if constexpr (Bytes::READS) seconds = float(int16_t(steps)) / scale;
}

// From 0 to `whole`, and -1 for not begun.
template <class Bytes>
void snapshot_progress(Bytes& bytes, auto& value, float whole) {
    // 0 is kept for not begun, so a begun value takes 1 to 255: with `whole` at 1.2, 0.6 becomes
    // 127 + 1 = 128 and reads as 127 / 254 * 1.2 = 0.6. A value past `whole` arrives as `whole`.
    uint8_t steps =
        value < 0 ? 0 : uint8_t(truncate_to<uint8_t>(std::min(value / whole, 1.0f) * 254) + 1);
    bytes.uint8(steps);
    if constexpr (Bytes::READS) value = steps == 0 ? -1 : float(steps - 1) / 254 * whole;
}

template <class Bytes>
void ending_bytes(Bytes& bytes, auto& ending) {
    // At 10 steps a second 3200 seconds make 32000, which still fits the int16_t of
    // snapshot_clock.
    float timer = clamp(ending.timer, -3200, 3200);
    snapshot_clock(bytes, timer, 10);
    snapshot_progress(bytes, ending.fade, 1.2f);
    bytes.float32(ending.focus.x);
    bytes.float32(ending.focus.y);
    bytes.float32(ending.focus.z);
    float turns = remainder_of(ending.angle, TAU) / TAU;
    bytes.scaled16_down(turns, 65535);
    bytes.scaled16_down(ending.distance, 4);
    auto seconds = truncate_to<uint32_t>(ending.run_time);
    bytes.uint32(seconds);
    if constexpr (Bytes::READS) {
        ending.timer = timer;
        ending.angle = turns * TAU;
        ending.run_time = float(seconds);
    }
    bytes.uint16(ending.kills);
    bytes.uint8(ending.secrets_found);
    bytes.uint8(ending.secrets_total);
    bytes.list(ending.results, 4, [&](auto& result) {
        bytes.uint8(result.id);
        bytes.uint16(result.score);
        bytes.uint16(result.deaths);
    });
}

// The last counters are often 0 and then cost nothing.
void marine_stats_bytes(auto& bytes, auto& stats) {
    constexpr size_t ALWAYS_SENT = 11;
    auto& counters = stats.counters;
    bytes.uint8(stats.id);
    for (size_t i = 0; i < ALWAYS_SENT; ++i) bytes.varint(counters[i]);
    // Bit 0 stands for counter 11, so a counter 13 that is not 0 sets bit 2. A reader takes the
    // mask from the bytes and leaves counters with a clear bit as they are, so its entry has to
    // start with zeros.
    uint32_t mask = 0;
    for (size_t i = ALWAYS_SENT; i < counters.size(); ++i) {
        if (counters[i] != 0) mask |= 1u << (i - ALWAYS_SENT);
    }
    bytes.varint(mask);
    for (size_t i = ALWAYS_SENT; i < counters.size(); ++i) {
        if (mask >> (i - ALWAYS_SENT) & 1) bytes.varint(counters[i]);
    }
}

template <class Bytes>
void stats_bytes(Bytes& bytes, auto& stats, auto& run) {
    constexpr size_t MOST = 8;
    const auto list = [&](auto& marines) {
        // The reader's limit is one above the 8 that the check below accepts, so a ninth entry can
        // come as far as that check.
        bytes.list(marines, Bytes::READS ? MOST + 1 : MOST,
                   [&](auto& marine) { marine_stats_bytes(bytes, marine); });
        bytes.expect(marines.size() <= MOST);
    };
    bytes.uint16(stats.changes);
    bool has_last = stats.last_sector.has_value();
    bytes.flags(has_last);
    list(stats.sector);
    list(stats.run);
    if constexpr (Bytes::READS) {
        // Has to exist before its index and list are read into it.
        if (has_last) stats.last_sector.emplace();
    }
    if (has_last) {
        bytes.varint(stats.last_sector->index);
        list(stats.last_sector->list);
    }
    auto seconds = truncate_to<uint32_t>(run.time);
    bytes.varint(seconds);
    if constexpr (Bytes::READS) run.time = float(seconds);
    bytes.varint(run.kills);
    bytes.varint(run.secrets_found);
    bytes.varint(run.secrets_total);
}

// A closed eye counts down, all others count up.
template <class Bytes>
void eye_bytes(Bytes& bytes, auto& eye) {
    bytes.uint8(eye.state);
    bytes.unorm8_down(eye.spot);
    snapshot_angle16(bytes, eye.aim_yaw);
    float height = (eye.aim_pitch + PI / 2) / PI;
    bytes.unorm8(height);
    if constexpr (Bytes::READS) {
        // Must come before is_closed, which picks the unit of the time. A state past the last one
        // becomes the one with value 0.
        if (eye.state > EyeState::closed) eye.state = EyeState{};
    }
    const bool is_closed = eye.state == EyeState::closed;
    // Closed sends the seconds since it shut, the others twentieths: a timer of 1.5 goes as 30.
    float time = is_closed ? EYE_SHUT_TIME - eye.timer : eye.timer * 20;
    bytes.scaled8_down(time, 1);
    if constexpr (Bytes::READS) {
        eye.aim_pitch = height * PI - PI / 2;
        eye.timer = is_closed ? EYE_SHUT_TIME - time : time / 20;
    }
}

// What moves through the sector: the sandstorm, loads that fall, and the rings of meteors. Only
// these fields of theirs travel.
template <class Bytes>
void hazards_bytes(Bytes& bytes, auto& storm, auto& loads, auto& meteors) {
    bool has_storm = storm.has_value();
    bool has_meteors = meteors.has_value();
    bytes.flags(has_storm, has_meteors);
    if constexpr (Bytes::READS) {
        if (has_storm) storm.emplace();
        if (has_meteors) meteors.emplace();
    }
    if (has_storm) {
        snapshot_clock(bytes, storm->front, 20);
        snapshot_angle8(bytes, storm->heading);
        bytes.uint8(storm->passes);
    }
    bytes.list(loads, 8, [&](auto& load) {
        bytes.bits(Widths<2, 6>{}, load.state, load.broken);
        bytes.scaled8(load.timer, 50);
    });
    if (!has_meteors) return;
    bytes.list(meteors->rings, 16, [&](auto& ring) {
        bytes.uint16(ring.id);
        bytes.scaled16(ring.pos.x, 4);
        bytes.scaled16(ring.pos.z, 4);
        // Sizes are sent from 0.5 up in hundredths: 1.75 goes as 125.
        float size = ring.size - 0.5f;
        bytes.scaled8(size, 100);
        if constexpr (Bytes::READS) ring.size = size + 0.5f;
        bytes.scaled8(ring.time, 30);
        snapshot_angle8(bytes, ring.turn);
    });
}
