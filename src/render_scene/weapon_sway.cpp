/*
 * Moves the held weapon with six damped springs, one for each component of its offset. Each frame
 * first turns events into pushes or jumps (a shot, a landing, a new weapon), then derives rest
 * positions from turning and running, then lets the springs run towards them. Events are found by
 * comparing the marine with what the last frame left in WeaponSway, so those values are stored
 * only at the end.
 */
#include "render_scene/weapon_sway.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "gfx/weapon_looks.h"

namespace {

constexpr float LONGEST_STEP = 0.004f;  // beyond it the springs shake themselves apart

// By component: right, up, forward, yaw, pitch, roll.
constexpr std::array<float, 6> STIFFNESS{170, 170, 170, 150, 150, 150};
constexpr std::array<float, 6> DAMPING{17, 17, 17, 14, 14, 14};

// Where the weapon comes from when the marine enters play.
constexpr std::array<float, 6> ENTRY{5.5f, 8, -2.5f, -0.35f, 1.05f, 0.45f};

// A flash time that has risen since the last frame means a new shot. The sine of the clock varies
// the sideways push and the roll from shot to shot.
void sway_kick(WeaponSway& sway, const Player& marine, float clock) {
    if (marine.gear.flash_time <= sway.flash_time + 0.01f) return;
    const float k = WEAPON_LOOKS[marine.gear.weapon].kick;
    const float side = std::sin(37 * clock);
    sway.speed[0] += 2.5f * k * side;
    sway.speed[2] -= 26 * k;
    sway.speed[4] += 1.5f * k;
    sway.speed[5] += 0.7f * k * side;
}

void sway_land(WeaponSway& sway, const Player& marine) {
    // `vspeed` is the last frame's and is 0 on the ground, so one landing counts once. A fall at
    // -200 adds -6 to the upward speed.
    if (!marine.on_ground || sway.vspeed >= -90) return;
    sway.speed[1] += 0.03f * sway.vspeed;
    sway.speed[4] += 0.0016f * sway.vspeed;
}

void sway_change(WeaponSway& sway, const Player& marine) {
    // Entering play goes before a change of weapon, so that a marine who returns with another
    // weapon gets the whole entry movement.
    if (sway.was_away && marine.state == IN_PLAY) {
        sway.offset = ENTRY;
        sway.speed = {};
    } else if (marine.gear.weapon != sway.weapon) {
        sway.offset[1] = -7;  // out of the view, from where it springs back
        sway.offset[4] = -0.55f;
    }
    sway.weapon = marine.gear.weapon;
}

std::array<float, 6> sway_targets(const Player& marine, float yaw_rate, float pitch_rate,
                                  float clock) {
    const float c = std::cos(marine.yaw), s = std::sin(marine.yaw);
    // The velocity along the marine's right and forward axes, as a share of RUN_SPEED.
    const float aside = (c * marine.velocity.z - s * marine.velocity.x) / RUN_SPEED;
    const float ahead = (c * marine.velocity.x + s * marine.velocity.z) / RUN_SPEED;
    const float breath = std::sin(1.7f * clock);
    return {
        clamp(-0.22f * yaw_rate, -0.9f, 0.9f) - 0.35f * aside,
        clamp(-0.2f * pitch_rate, -0.7f, 0.7f) + 0.05f * breath,
        -0.35f * ahead,
        clamp(-0.022f * yaw_rate, -0.1f, 0.1f),
        clamp(-0.02f * pitch_rate, -0.08f, 0.08f) + 0.003f * breath,
        clamp(0.012f * yaw_rate, -0.06f, 0.06f) + 0.075f * aside,
    };
}

void springs_step(WeaponSway& sway, const std::array<float, 6>& targets, float seconds) {
    // A frame of 1/60 s is cut into 5 steps of about 0.0033 s, which keeps each below
    // LONGEST_STEP.
    const int steps = std::max(1, ceil_to<int>(seconds / LONGEST_STEP));
    const float step = seconds / float(steps);
    for (int n = 0; n < steps; ++n) {
        for (size_t i = 0; i < targets.size(); ++i) {
            const float pull = STIFFNESS[i] * (targets[i] - sway.offset[i]);
            sway.speed[i] += step * (pull - DAMPING[i] * sway.speed[i]);
            // Uses the speed just updated, not the old one; this order keeps the springs steadier.
            sway.offset[i] += step * sway.speed[i];
        }
    }
}

}  // namespace

float weapon_sway_step(WeaponSway& sway, const Game& game, float share) {
    const float seconds = game.clock - sway.clock;
    sway.clock = game.clock;
    sway.share = share;
    if (game.local_index >= game.players.size()) return clamp(seconds, 0, 0.1f);

    const Player& marine = game.players[game.local_index];
    // A shorter gap would blow up the rates, which divide by it; a longer one, or a clock that
    // went back, is no movement to follow. The values below are stored all the same, so the next
    // frame does not see a false jump.
    if (seconds >= 0.0005f && seconds < 0.2f) {
        sway_kick(sway, marine, game.clock);
        sway_land(sway, marine);
        sway_change(sway, marine);
        // Wrapped, so that crossing the ends of the angle's range does not look like a full turn.
        const float yaw_rate = angle_wrap(marine.yaw - sway.yaw) / seconds;
        const float pitch_rate = (marine.pitch - sway.pitch) / seconds;
        springs_step(sway, sway_targets(marine, yaw_rate, pitch_rate, game.clock), seconds);
    }
    sway.yaw = marine.yaw;
    sway.pitch = marine.pitch;
    sway.flash_time = marine.gear.flash_time;
    sway.vspeed = marine.on_ground ? 0 : marine.velocity.y;
    sway.was_away = marine.state != IN_PLAY;
    return clamp(seconds, 0, 0.1f);
}
