/*
 * Computes the view during a marine's arrival from the time alone, without stored state: a camera
 * circles the feet, shakes at the landing and then glides into the marine's own eyes. The position
 * on the circle and the point over the shoulder are both passed through the level's camera
 * functions before use. `state` indexes both tables here, so it must be a valid kind of arrival.
 */
#include "rigs/marines.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "game/player.h"
#include "levels/world.h"

namespace {

// How far above the marine the view begins, by the kind of arrival.
constexpr std::array<float, ARRIVALS.size()> LOOK_UP{30, 70};

Vec3 orbit_place(const Level& level, Vec3 feet, float angle, float swing) {
    // Over the swing the camera closes in from 190 to 90 and sinks from 150 to 70 above the feet.
    const float distance = 190 - 100 * swing;
    const Vec3 wanted{feet.x + distance * std::cos(angle), feet.y + 150 - 80 * swing,
                      feet.z + distance * std::sin(angle)};
    return world_follow_camera(level, feet, wanted);
}

Vec3 landing_shake(float time, float since) {
    const float left = since >= 0 ? std::exp(-7 * since) : 0;
    // Ends the shake about 0.66 seconds after the landing; before it, `left` is 0.
    if (left <= 0.01f) return {};
    const float t = 60 * time;
    return {1.6f * std::sin(t) * left,
            1.2f * std::sin(1.3f * t + 1) * left - 7 * std::exp(-24 * since),
            1.6f * std::sin(0.9f * t + 2) * left};
}

MarineView looking_at(Vec3 eye, Vec3 point) {
    const Vec3 to = point - eye;
    return {eye, std::atan2(to.z, to.x), std::atan2(to.y, length(ground(to)))};
}

}  // namespace

MarineView marine_view(const Level& level, float time, uint8_t state, float side, Vec3 feet,
                       float yaw, float pitch, float eye_height) {
    const Arrival& times = ARRIVALS[state];
    const Vec3 own_eye = at_height(feet, eye_height);
    const float swing = smooth(clamp(time / times.view_start, 0, 1));
    const float dropped = clamp((time - times.beam_start) / times.beam_length, 0, 1);
    const float since_landing = time - times.landing;
    // Swings from 58 to 154 degrees off the marine's heading, nearly behind; the sign of `side`
    // mirrors it.
    const float angle = (58 + 96 * swing) * PI / 180 * side + yaw;
    const Vec3 camera = orbit_place(level, feet, angle, swing) + landing_shake(time, since_landing);
    // The squared drop lets the gaze fall ever faster, like a falling body: halfway, three
    // quarters of the extra height are left.
    const float look_up = 24 + 24 * swing + LOOK_UP[state] * (1 - dropped * dropped);
    MarineView view = looking_at(camera, raised(feet, look_up));
    if (since_landing >= 0) view.pitch -= 0.06f * std::exp(-24 * since_landing);

    const float into = clamp((time - times.view_start) / times.view_length, 0, 1);
    const float g = into * into;
    if (g == 0) return view;
    // Over the shoulder into the eyes.
    const float s = std::sin(yaw), c = std::cos(yaw);
    // 26 behind, 14 to the side and 12 above the eyes. `eye_height` is used as a height in the
    // level, not as one above the feet.
    const Vec3 shoulder = world_camera_clip(
        level, own_eye,
        {feet.x - 26 * c - 14 * s * side, eye_height + 12, feet.z + 14 * c * side - 26 * s});
    // The turn is complete at g = 0.85, before the camera arrives.
    const float turned = smooth(std::min(g / 0.85f, 1.0f));
    // A quadratic curve that the shoulder bends without being touched: at g = 0.5 the weights are
    // 0.25, 0.5 and 0.25. At g = 1 only the marine's own eye, yaw and pitch remain, so the change
    // to the normal view shows no jump.
    return {camera * ((1 - g) * (1 - g)) + shoulder * (2 * (1 - g) * g) + own_eye * (g * g),
            view.yaw + turned * angle_wrap(yaw - view.yaw), mix(view.pitch, pitch, turned)};
}
