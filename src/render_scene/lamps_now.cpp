/*
 * Tells how each lamp shines at this moment, from the game's state and clock alone, so the same
 * state gives the same light. Brightness is a product of three factors: the gain of its flicker or
 * of its eye, the power left to it by vaults, doors and power cuts, and the switch it is wired to.
 * light_level replaces the gain by its long mean to stay calm, and light_baked_level drops power
 * and switch as well. An eye that owns a lamp overrules the lamp's own mode and aim.
 */
#include "render_scene/lamps_now.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/game.h"
#include "game/gaze.h"
#include "game/hazards.h"
#include "scene/scene_lights.h"

namespace {

// Flicker, pulse and the moods of a citadel's eye.
struct LampGain {
    float gain = 1;
    float mean = 1;  // over a long time
};

constexpr float VAULT_REACH = 620;  // of their light, on the ground

float half_wave(float angle) {
    return 0.5f + 0.5f * std::sin(angle);
}

float ground_distance(const Lamp& lamp, Vec2 at) {
    return length(ground(lamp.pos) - at);
}

// --- Gain ---

LampGain eye_gain(const Eye& eye, float clock) {
    switch (eye.state) {
        case EyeState::sweep: {
            const float alert = clamp(eye.spot, 0, 1);
            // The trembling sets in above an alert of 0.5 and grows to 0.12 either way, so a fully
            // alert eye swings about a gain of 1.9.
            const float tremble =
                alert > 0.5f ? std::sin(31 * clock) * 0.12f * (alert - 0.5f) * 2 : 0;
            return {1 + 0.9f * alert + tremble, 1};
        }
        case EyeState::track:
            return {1.7f, 1};
        case EyeState::charge:
            return {1.5f + 0.8f * std::min(eye.timer / EYE_CHARGE_TIME, 1.0f), 1};
        case EyeState::fire:
            return {2.6f, 1};
        case EyeState::closed:
            // The mean is 0 here too, so that light_level goes dark with the eye.
            return {0, 0};
    }
    return {};
}

// 0 to 1.
float eye_redness(const Eye& eye) {
    switch (eye.state) {
        case EyeState::sweep: {
            const float alert = clamp(eye.spot, 0, 1);
            return 0.6f * alert * alert;
        }
        case EyeState::track:
            return 0.75f;
        case EyeState::charge:
        case EyeState::fire:
            return 1;
        case EyeState::closed:
            return 0;
    }
    return 0;
}

const Eye* eye_of_lamp(const Level& level, size_t lamp) {
    // The first eye with this lamp counts. The pointer leads into the level's own eyes and must
    // not outlive them.
    const auto eye = std::ranges::find(level.eyes, lamp, &Eye::lamp);
    return eye == level.eyes.end() ? nullptr : &*eye;
}

LampGain mode_gain(const Lamp& lamp, float phase, float clock) {
    switch (lamp.mode) {
        case LampMode::steady:
        case LampMode::beacon:
            // Steady lamps and beacons that flicker share the curve of the faulty ones.
            if (!lamp.flickers) return {};
            [[fallthrough]];
        case LampMode::faulty: {
            const float c = half_wave(1.7f * phase + 11 * clock);
            const float slow = half_wave(2.7f * clock + phase);
            // The mean follows from the curve and must change with it: c * c averages 0.375 and
            // slow 0.5, so 0.22 + 0.78 * (0.169 + 0.275) is about 0.57.
            return {0.22f + 0.78f * (0.45f * c * c + 0.55f * slow), 0.57f};
        }
        case LampMode::pulse: {
            const float c = half_wave(phase + 1.9f * clock);
            return {0.35f + 0.65f * c * c, 0.59f};
        }
        case LampMode::dying: {
            const bool lit =
                fraction(0.45f * clock + phase) < 0.22f && half_wave(phase + 47 * clock) > 0.35f;
            // Lit for 0.22 of the time, and of that for about 0.6 because of the fast wave: 0.05 +
            // 0.85 * 0.13 gives the mean of 0.16.
            return {lit ? 0.9f : 0.05f, 0.16f};
        }
    }
    return {};
}

// --- Power ---

// A vault that wakes draws the light from the lamps around it; once open it gives most of it back.
float vault_dimming(const Vault& vault) {
    // Falls from 1 to 0.06 within 0.8 of the timer.
    if (vault.state == VaultState::opening) return 1 - 0.94f * std::min(vault.timer / 0.8f, 1.0f);
    if (vault.state == VaultState::open) {
        // Starts from the same 0.06 and climbs to about 0.67 by a timer of 3.
        return 1 - 0.94f * (1 - 0.65f * std::min(vault.timer / 3, 1.0f));
    }
    return 1;
}

// Lamps react one after the other: 0 to 1, by their number.
float lag_of(float lamp) {
    // Lamps with neighbouring numbers land far apart: 1 gives 0.618, 2 gives 0.236, 3 gives 0.854.
    return fraction(0.618f * lamp);
}

// The lamps of a room come on with a stutter as its door opens.
float door_light(const Door& door, float lamp) {
    if (door.locked) return 0;
    // The delay is at most 0.6, so d reaches at least 1 at a fully open door and every lamp ends
    // at full light.
    const float d = 1.6f * door.openness - 0.6f * lag_of(lamp);
    if (d <= 0) return 0;
    if (d < 0.5f) return std::sin(19 * d) + std::sin(53 * d + lamp) > 0.3f ? d + 0.35f : 0.03f;
    if (d < 0.62f) return 0.05f;
    return std::min(0.5f + 1.6f * (d - 0.62f), 1.0f);
}

// A flicker, darkness, one flash, then it dies away.
float cut_light(const PowerCut& cut, float lamp) {
    // Each lamp starts up to 0.35 late. Until its turn comes it keeps its full light.
    const float age = cut.age - 0.35f * lag_of(lamp);
    if (age < 0) return 1;
    if (age < 0.75f) {
        return std::sin(23 * age) + std::sin(61 * age + lamp) > 0.1f ? 0.9f - age : 0.06f;
    }
    if (age < 1.05f) return 0.04f;
    if (age < 1.2f) return 0.7f;
    // Reaches 0 about 0.36 after the flash and stays there for as long as the cut is in the game's
    // list.
    return std::max(0.5f - 1.4f * (age - 1.2f), 0.0f);
}

// --- Switches ---

bool gate_is_locked(const Level& level, uint8_t gate) {
    return std::ranges::any_of(
        level.doors, [gate](const Door& door) { return door.gate == gate && door.locked; });
}

float drained_share(const Level& level, uint8_t number) {
    const auto pool = std::ranges::find(level.pools, number, &Pool::number);
    // A number without a pool counts as fully drained.
    return pool == level.pools.end() ? 1 : pool->valve_open;
}

bool relay_stands(const Level& level, uint8_t number) {
    // Breakers are numbered from 1. A number that names none counts as a standing relay, as does a
    // breaker without a valid prop below.
    if (number == 0 || number > level.breakers.size()) return true;
    const uint64_t prop = level.breakers[number - 1].prop;
    return prop >= level.props.size() || level.props[prop].standing;
}

LampGain light_flicker_gain(const Game& game, size_t lamp) {
    if (const Eye* eye = eye_of_lamp(game.level, lamp)) return eye_gain(*eye, game.clock);
    // The factor gives each lamp its own phase, so that lamps of one mode do not flicker together.
    return mode_gain(game.level.lamps[lamp], float(lamp) * 2.399f, game.clock);
}

// 0 to 1: dimmed by a vault, dark until its door opens, gone with the power.
float light_power_factor(const Game& game, size_t index) {
    const Level& level = game.level;
    const Lamp& lamp = level.lamps[index];
    float power = 1;
    for (const Vault& vault : level.vaults) {
        if (ground_distance(lamp, ground(vault.pos)) < VAULT_REACH) power *= vault_dimming(vault);
    }
    // Beacons leave here: vaults dim them, but neither doors nor power cuts touch them.
    if (lamp.mode == LampMode::beacon) return power;
    if (lamp.dark && lamp.warden_door < level.doors.size())
        power *= door_light(level.doors[lamp.warden_door], float(index));
    for (const PowerCut& cut : game.power_cuts) {
        if (power_cut_reaches(cut, ground(lamp.pos))) power *= cut_light(cut, float(index));
    }
    return power;
}

// 0 to 1, for lamps wired to a gate, to fuses, to a drain or to a relay.
float light_is_switched_on(const Game& game, size_t index) {
    const Lamp& lamp = game.level.lamps[index];
    const uint8_t number = lamp.wire_number;
    switch (lamp.wire) {
        case WireKind::none:
            return 1;
        case WireKind::gate:
            // Comparing with wire_direct turns the sense round: without it the lamp burns while a
            // door of the gate is locked, with it once none is.
            return gate_is_locked(game.level, number) != lamp.wire_direct;
        case WireKind::fuses:
            // With a number of 3 and 2 fuses in hand, an indirect lamp is on and a direct one is
            // off.
            return (game.fuses < number) != lamp.wire_direct;
        case WireKind::drain: {
            const float share = drained_share(game.level, number);
            return lamp.wire_direct ? share : 1 - share;
        }
        case WireKind::relay:
            return relay_stands(game.level, number) != lamp.wire_direct;
    }
    return 1;
}

}  // namespace

float light_brightness(const Game& game, size_t lamp) {
    return light_flicker_gain(game, lamp).gain * light_power_factor(game, lamp) *
           light_is_switched_on(game, lamp);
}

Vec3 light_direction(const Game& game, size_t index) {
    const Lamp& lamp = game.level.lamps[index];
    if (const Eye* eye = eye_of_lamp(game.level, index))
        return view_direction(eye->aim_yaw, -eye->aim_pitch);
    const Vec3 aim = lamp.aim;
    if (lamp.mode != LampMode::beacon) return aim;
    // A beacon turns about the vertical, once in about 3 of the clock. Its number shifts the
    // angle, so that beacons do not turn in step.
    const float turn = 2.1f * game.clock + float(index);
    const float c = std::cos(turn), s = std::sin(turn);
    return {aim.x * c - aim.z * s, aim.y, aim.x * s + aim.z * c};
}

Vec3 light_tint(const Game& game, size_t lamp) {
    const Eye* eye = eye_of_lamp(game.level, lamp);
    const float red = eye ? eye_redness(*eye) : 0;
    // White at 0. At full redness it is 1.6, 0.18, 0.14, so red also grows stronger than white.
    return {1 + 0.6f * red, 1 - 0.82f * red, 1 - 0.86f * red};
}

float light_level(const Game& game, size_t lamp) {
    // Only the flicker is averaged. The stutter of doors and power cuts is part of the power
    // factor and still shows.
    return luminance_of(lamp_colour(game.level.lamps[lamp])) * light_flicker_gain(game, lamp).mean *
           light_power_factor(game, lamp) * light_is_switched_on(game, lamp);
}

float light_baked_level(const Level& level, size_t index) {
    const Lamp& lamp = level.lamps[index];
    // Phase and clock can be 0, because the mean depends on neither. An eye counts as 1 even while
    // closed, unlike in light_level.
    const float mean = eye_of_lamp(level, index) ? 1 : mode_gain(lamp, 0, 0).mean;
    return std::max(luminance_of(lamp_colour(lamp)) * mean, 0.0001f);
}
