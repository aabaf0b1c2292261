/*
 * Turns the state of a marine into the pose of its rig. marine_anim_update must run first with
 * each step of time: it keeps the smoothed speed, the turn of the legs, the gait's phase and the
 * weights of the moves in MarineAnim. marine_stance only reads these, picks clip layers, blends
 * them into part matrices and bends the trunk until the weapon points at the target. The pose is
 * in units of the rig, so the target is first brought there from the world. Dead, downed and
 * arriving marines take shorter ways through both halves.
 */
#include "render_scene/marines.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string_view>

#include "base/numbers.h"

namespace {

// In radians, about 80 degrees. It limits the legs' turn and also the pitch of the trunk.
constexpr float MOST_TWIST = 1.4f;
constexpr float CLIP_END = 1000;  // a clip that runs once stays at its end

std::optional<size_t> clip_named(const Rig& rig, std::string_view name) {
    const auto found = std::ranges::find(rig.clips, name, &RigClip::name);
    if (found == rig.clips.end()) return {};
    return size_t(found - rig.clips.begin());
}

// --- What is remembered

void velocity_step(MarineAnim& anim, Vec3 feet, float seconds) {
    if (seconds <= 0) return;
    // On the first call there is no previous place, and the way is 0.
    const Vec3 way = feet - anim.previous.value_or(feet);
    if (length(way) > 160) {  // it was put elsewhere
        // A jump in place would otherwise read as a huge speed and set the legs running. The
        // fall's speed is kept.
        anim.velocity = {0, anim.velocity.y, 0};
        return;
    }
    // The exponential makes the smoothing independent of the length of a step: after 0.12 seconds
    // about 63 percent of a change has come through.
    anim.velocity = mix(anim.velocity, way * (1 / seconds), 1 - std::exp(-seconds / 0.12f));
}

struct LegTurn {
    float twist = 0;
    float cost = 0;
};

// Legs stand a little to the right most easily, and turn no farther than the hips allow.
LegTurn leg_turn(float heading) {
    const float twist = clamp(heading, -MOST_TWIST, MOST_TWIST);
    // What the hips cannot turn costs double. A heading of 1.57 gives a twist of 1.4 and a cost of
    // 0.34 + 0.91 = 1.25, while -1.57 costs 2.23.
    return {twist, 2 * std::abs(heading - twist) + std::abs(0.49f - twist)};
}

// The legs follow the way of the marine, forward or backward, whichever turns them less.
void legs_step(MarineAnim& anim, float view_yaw, float seconds) {
    LegTurn turn;
    // When it is slower than this the direction means little, and the legs turn back to a twist of
    // 0.
    if (length(ground(anim.velocity)) > 20) {
        const float heading = angle_wrap(std::atan2(anim.velocity.z, anim.velocity.x) - view_yaw);
        const LegTurn forward = leg_turn(heading), back = leg_turn(angle_wrap(heading + PI));
        // The margin of 0.3 keeps the legs from flipping to and fro where both ways cost about the
        // same. In between, the last choice stands.
        if (forward.cost > back.cost + 0.3f) anim.backward = true;
        if (back.cost > forward.cost + 0.3f) anim.backward = false;
        turn = anim.backward ? back : forward;
    }
    const float share = 1 - std::exp(-seconds / 0.15f);
    // Wrapped, so that the legs take the short way round.
    anim.twist += share * angle_wrap(turn.twist - anim.twist);
    anim.back = mix(anim.back, anim.backward ? 1 : 0, share);
}

void layer_add(std::vector<ClipLayer>& layers, const Rig& rig, std::string_view name, float time,
               float weight) {
    const auto clip = clip_named(rig, name);
    // A rig without the clip simply goes without that layer. Tiny weights are dropped as well,
    // which spares layers_share a division by 0.
    if (clip && weight > 0.001f) layers.push_back({*clip, time, weight});
}

// Walk, run and back with their weights, by how fast it goes.
std::vector<ClipLayer> marine_gait_layers(const MarineAnim& anim, const Rig& rig) {
    const float speed = length(ground(anim.velocity));
    // Moving sets in at a speed of 10 and is full at 60, running goes from 70 to 170. With all
    // three clips present the weights add up to moving, which leaves the rest for idle.
    const float moving = smooth(clamp((speed - 10) / 50, 0, 1));
    const float running = smooth(clamp((speed - 70) / 100, 0, 1));
    std::vector<ClipLayer> layers;
    // The time stays 0 here, since gait_step needs only the weights. standing_layers fills it in.
    layer_add(layers, rig, "walk", 0, (1 - running) * (1 - anim.back) * moving);
    layer_add(layers, rig, "run", 0, running * (1 - anim.back) * moving);
    layer_add(layers, rig, "back", 0, anim.back * moving);
    return layers;
}

// The gaits go round once for each stride of ground.
void gait_step(MarineAnim& anim, const Rig& rig, float seconds) {
    float weights = 0, strides = 0;
    for (const ClipLayer& gait : marine_gait_layers(anim, rig)) {
        const float stride = rig.clips[gait.clip].stride;
        weights += gait.weight;
        strides += gait.weight * (stride > 0 ? stride : 120) * MARINE_SCALE;
    }
    // Standing still keeps the phase, so the next step goes on from there.
    if (weights <= 0) return;
    const float way = length(ground(anim.velocity)) * seconds;
    // Way divided by the mean stride of the gaits in play. With one gait at full weight and a
    // scaled stride of 100, a way of 25 moves the phase on by 0.25.
    anim.gait_phase = std::fmod(anim.gait_phase + way * weights / std::max(strides, 1.0f), 1.0f);
}

void moves_step(MarineAnim& anim, const Player& marine, const Rig& rig, float seconds) {
    const auto move = [seconds](float& weight, bool on, float rise, float fall) {
        // The step is capped at 1, so that a long frame reaches the goal but does not overshoot
        // it.
        weight = mix(weight, on ? 1 : 0, std::min((on ? rise : fall) * seconds, 1.0f));
    };
    anim.arrive_weight = std::max(anim.arrive_weight - seconds / 0.35f, 0.0f);
    anim.idle_clock = std::fmod(anim.idle_clock + seconds, 1000.0f);
    move(anim.jump_weight, !marine.on_ground, 7, 9);
    // Quick to rise and slow to fall, so that a shot shows at once and then fades.
    move(anim.fire_weight, marine.gear.hands == ViewmodelState::fire, 24, 7);
    // The order matters: the legs need the new velocity, and the gait needs both the velocity and
    // the blend to walking back.
    velocity_step(anim, marine_feet(marine), seconds);
    legs_step(anim, marine.yaw, seconds);
    gait_step(anim, rig, seconds);
}

// Whoever arrives, lies or is dead walks nowhere.
void moves_end(MarineAnim& anim) {
    anim.velocity = {};
    anim.jump_weight = anim.fire_weight = anim.twist = anim.back = 0;
}

void fall_step(MarineAnim& anim, const Player& marine, float floor, float seconds) {
    const Vec3 feet = marine_feet(marine);
    if (!anim.fall) {
        // Place and yaw are fixed at the first call after death, and later calls only add time.
        // Whoever dies in the air is put down on the floor at once.
        anim.fall = {
            {feet.x, std::min(feet.y, floor), feet.z},
            marine.yaw + anim.twist
        };
    }
    anim.fall->time += seconds;
}

// --- Layers

struct MarineLayers {
    std::vector<ClipLayer> lower{};  // of the whole body
    std::vector<ClipLayer> upper{};  // of its trunk and all above, laid over them
};

// Layers are blended one after the other. With these weights each keeps its share to the end.
void layers_share(std::vector<ClipLayer>& layers) {
    float sum = 0;
    for (ClipLayer& layer : layers) {
        sum += layer.weight;
        // Each weight is divided by the sum up to and including it: 0.2, 0.3, 0.5 become 1, 0.6,
        // 0.5. The second then leaves the first 0.4, the third halves both, and the shares are
        // 0.2, 0.3, 0.5 again.
        layer.weight /= sum;
    }
}

float arrive_time(const Player& marine) {
    const bool is_short = marine.state == ARRIVING_SHORT;
    const float landed = marine_since_landing(marine);
    // Before the landing the clip waits at its start. A short arrival skips the first 0.55 and
    // plays 1.45 times as fast.
    return is_short ? 0.55f + 1.45f * std::max(landed, 0.0f) : std::max(landed, 0.0f);
}

std::vector<ClipLayer> standing_layers(const MarineAnim& anim, const Rig& rig) {
    std::vector<ClipLayer> gaits = marine_gait_layers(anim, rig), layers;
    float moving = 0;
    for (ClipLayer& gait : gaits) {
        // All gaits share one phase, scaled to the length of each clip, so that their steps stay
        // together while they blend.
        gait.time = anim.gait_phase * clip_length(rig.clips[gait.clip]);
        moving += gait.weight;
    }
    // Idle takes what the gaits leave, also where a gait's clip is missing.
    layer_add(layers, rig, "idle", anim.idle_clock, 1 - moving);
    layers.insert(layers.end(), gaits.begin(), gaits.end());
    layers_share(layers);
    return layers;
}

// Its phase is 0.36 while it rises fast, 0.6 while it falls as fast.
float jump_time(const MarineAnim& anim, const Rig& rig) {
    const auto jump = clip_named(rig, "jump");
    const float phase = 0.48f - 0.12f * clamp(anim.velocity.y / 300, -1, 1);
    return jump ? phase * clip_length(rig.clips[*jump]) : 0;
}

MarineLayers marine_body_layers(const MarineAnim& anim, const Player& marine, const Rig& rig) {
    MarineLayers out;
    // Death goes before all else, then lying downed, then arriving. None of these has an upper
    // layer.
    if (anim.fall) {
        layer_add(out.lower, rig, "die", anim.fall->time, 1);
    } else if (marine_is_downed(marine)) {
        layer_add(out.lower, rig, "die", CLIP_END, 1);
    } else if (marine_arrives(marine)) {
        layer_add(out.lower, rig, "arrive", arrive_time(marine), 1);
    } else {
        const bool fires = marine.gear.hands == ViewmodelState::fire;
        out.lower = standing_layers(anim, rig);
        // Jump and arrival come after the weights have been shared out, so each covers the layers
        // below it by its own weight.
        layer_add(out.lower, rig, "jump", jump_time(anim, rig), anim.jump_weight);
        layer_add(out.lower, rig, "arrive", CLIP_END, anim.arrive_weight);
        // After the shot the clip rests at its end while the weight fades, instead of starting
        // over.
        layer_add(out.upper, rig, "fire", fires ? marine.gear.hands_time : CLIP_END,
                  anim.fire_weight);
    }
    return out;
}

// --- Turns

// 1 for the parts of these names and all that hangs on them.
std::vector<uint8_t> parts_from(const Rig& rig, std::initializer_list<std::string_view> names) {
    std::vector<uint8_t> mask(rig.parts.size());
    for (size_t i = 0; i < mask.size(); ++i) {
        const RigPart& part = rig.parts[i];
        // One pass is enough only if parents stand before their children in the rig. Otherwise a
        // child would look at a mark not yet set.
        mask[i] = std::ranges::count(names, part.name) > 0 || (part.parent && mask[*part.parent]);
    }
    return mask;
}

// Turns the marked parts of a pose about an axis through a point.
void parts_turn(std::span<PartMatrix> pose, std::span<const uint8_t> mask, Vec3 centre, Vec3 axis,
                float angle) {
    const Vec3 half = axis * (std::sin(angle / 2) / std::max(length(axis), 1e-6f));
    const Mat3 turn = rotation_of({half.x, half.y, half.z, std::cos(angle / 2)});
    // The shift keeps the centre where it is, so the parts turn about it and not about the origin.
    const PartMatrix about{turn, centre - turn * centre};
    for (size_t i = 0; i < pose.size(); ++i)
        if (mask[i]) pose[i] = about * pose[i];
}

// Turns a part about its joint, with all that hangs on it.
void rig_rotate_subtree(const Rig& rig, std::span<PartMatrix> pose, std::string_view name,
                        Vec3 axis, float angle) {
    if (const auto part = rig_part(rig, name))
        parts_turn(pose, parts_from(rig, {name}), pose[*part] * rig.parts[*part].pivot, axis,
                   angle);
}

// Raises both arms about the line between the shoulders.
void arms_raise(const Rig& rig, std::span<PartMatrix> pose, float angle) {
    const auto left = rig_part(rig, "arm_l"), right = rig_part(rig, "arm_r");
    if (!left || !right) return;
    const Vec3 from = pose[*left] * rig.parts[*left].pivot;
    const Vec3 to = pose[*right] * rig.parts[*right].pivot;
    // The weapon is named as well as the arms, but a mask marks a part once, so it is not turned
    // twice if it hangs on one of them.
    parts_turn(pose, parts_from(rig, {"arm_l", "arm_r", "weapon"}), from, to - from, angle);
}

std::vector<PartMatrix> marine_pose(const Rig& rig, const MarineLayers& layers,
                                    const PartBends& bends, float arms) {
    std::vector<LocalTransform> locals(rig.parts.size());
    rig_blend_layers(rig, locals, layers.lower);
    // Laid over the trunk and what hangs on it alone, so the legs keep walking while the marine
    // fires.
    rig_blend_layers(rig, locals, layers.upper, parts_from(rig, {"body"}));
    std::vector<PartMatrix> pose = rig_part_matrices(rig, locals, bends);
    arms_raise(rig, pose, arms);
    return pose;
}

// Half sitting, one arm waves for help.
std::vector<PartMatrix> downed_pose(const Rig& rig, const MarineLayers& layers, float time) {
    std::vector<PartMatrix> pose = marine_pose(rig, layers, {}, 0);
    // The trunk leans first, and the arm's turns then start from the shoulder where that has put
    // it.
    rig_rotate_subtree(rig, pose, "body", {0, 0, 1}, -0.85f - 0.04f * std::sin(3.1f * time));
    rig_rotate_subtree(rig, pose, "arm_l", {1, 0, 0}, -1.5f);
    rig_rotate_subtree(rig, pose, "arm_l", {0, 0, 1}, 1);
    // The sine makes 1.6 waves for each second of the downed clock.
    rig_rotate_subtree(rig, pose, "arm_l", {1, 0, 0}, 0.45f * std::sin(1.6f * TAU * time));
    for (PartMatrix& part : pose) part.translation.y -= 2.2f;  // the trunk held it up
    return pose;
}

// Bare fists are held apart, and higher than a weapon.
void fists_raise(const Rig& rig, std::span<PartMatrix> pose) {
    rig_rotate_subtree(rig, pose, "arm_l", {0, 1, 0}, 0.85f);
    arms_raise(rig, pose, 0.35f);
}

// 0 to 1: how far the weapon is down while the hands change it.
float weapon_lowering(const MarineGear& gear) {
    // A quarter of the way through, a holstered weapon is a quarter down and a drawn one still
    // three quarters. The lower bound spares a division by a length of 0.
    const float share = clamp(gear.hands_time / std::max(gear.hands_length, 1e-6f), 0, 1);
    if (gear.hands == ViewmodelState::holster) return share;
    return gear.hands == ViewmodelState::draw ? 1 - share : 0;
}

// Bends the trunk by what the weapon still misses its target by.
void bends_correct(PartBends& bends, const PartMatrix& weapon, Vec3 muzzle, Vec3 target) {
    const Vec3 way = target - weapon * muzzle;
    const Vec3 barrel = weapon.rotation * Vec3{1, 0, 0};
    const auto yaw = [](Vec3 a) { return std::atan2(a.z, a.x); };
    const auto pitch = [](Vec3 a) { return std::atan2(a.y, length(ground(a))); };
    // The error is added to the bend already there, so repeated calls close in on the target. The
    // limits keep the trunk from turning beyond its reach.
    bends.body_yaw = clamp(bends.body_yaw + angle_wrap(yaw(way) - yaw(barrel)), -1.8f, 1.8f);
    bends.body_pitch =
        clamp(bends.body_pitch + pitch(way) - pitch(barrel), -MOST_TWIST, MOST_TWIST);
}

// `target` in units of the rig.
std::vector<PartMatrix> aim_pose(const MarineAnim& anim, const Player& marine, const Rig& rig,
                                 const MarineLayers& layers, Vec3 target, Vec3 muzzle) {
    // Aiming has no say while the marine arrives or falls, and comes back as the arrival fades.
    const float weight = marine_arrives(marine) || anim.fall ? 0 : 1 - anim.arrive_weight;
    const float arms = 0.5f * marine.pitch * weight;
    // The trunk turns back by the twist of the legs, which the stance's yaw includes. The pitch is
    // split: at 0.4 and full weight the arms take 0.2, the trunk 0.2 and the head 0.12.
    PartBends bends{
        .body_yaw = -anim.twist, .body_pitch = marine.pitch - arms, .head_pitch = 0.6f * arms};
    if (const auto mount = rig_weapon_mount(rig); mount && weight > 0) {
        // Bending the trunk also moves the muzzle, so one correction leaves an error. Each pass
        // builds the pose again and measures what remains.
        for (int pass = 0; pass < 3; ++pass) {
            const std::vector<PartMatrix> pose = marine_pose(rig, layers, bends, arms);
            bends_correct(bends, pose[mount->part] * mount->seat, muzzle, target);
        }
    }
    bends = {weight * bends.body_yaw, weight * bends.body_pitch, 0, weight * bends.head_pitch};
    // Applied after the passes, or the trunk would bend to make up for the lowered weapon.
    const float lowering = 0.9f * weight * weapon_lowering(marine.gear);
    std::vector<PartMatrix> pose = marine_pose(rig, layers, bends, arms - lowering);
    if (marine.gear.weapon == FIST && weight > 0) fists_raise(rig, pose);
    return pose;
}

}  // namespace

void marine_anim_update(MarineAnim& anim, const Player& marine, const Rig& rig, float floor,
                        float seconds) {
    anim.downed_clock = marine_is_downed(marine) ? anim.downed_clock + seconds : 0;
    // The fall must be noted before moves_end clears the twist, which its yaw takes up.
    if (marine.alive)
        anim.fall.reset();
    else
        fall_step(anim, marine, floor, seconds);

    // Held at 1 throughout the arrival. moves_step then lets it run out over 0.35 seconds.
    if (marine_arrives(marine)) anim.arrive_weight = 1;
    if (!marine.alive || marine_is_downed(marine) || marine_arrives(marine))
        moves_end(anim);
    else
        moves_step(anim, marine, rig, seconds);
    // Between two ticks it moves while the clock stands: that way counts with the next tick.
    if (seconds > 0 || !anim.previous) anim.previous = marine_feet(marine);
}

std::optional<WeaponMount> rig_weapon_mount(const Rig& rig) {
    const auto origin = rig_part(rig, "weapon");
    const auto ahead = rig_part(rig, "weapon_x"), above = rig_part(rig, "weapon_y");
    if (!origin || !ahead || !above) return {};
    const Vec3 place = rig.parts[*origin].pivot;
    // The marker parts lie along the weapon's axes, and one that is 20 units from the origin gives
    // an axis of length 1. The third axis follows from the other two.
    const Vec3 x = (rig.parts[*ahead].pivot - place) * (1.0f / 20);
    const Vec3 y = (rig.parts[*above].pivot - place) * (1.0f / 20);
    return WeaponMount{
        *origin, {transposed({x, y, cross(x, y)}), place}
    };
}

Vec3 marine_model_point(const MarineStance& stance, Vec3 point) {
    const Vec3 off = (point - stance.position) * (1 / MARINE_SCALE);
    const float c = std::cos(stance.yaw), s = std::sin(stance.yaw);
    // Undoes the stance: shift, scale, then a turn by minus the yaw. At a yaw of 90 degrees a
    // point one unit along z comes out at x = 1, which is straight ahead in the rig.
    return {c * off.x + s * off.z, off.y, c * off.z - s * off.x};
}

MarineStance marine_stance(const MarineAnim& anim, const Player& marine, const Rig& rig,
                           Vec3 target, Vec3 muzzle) {
    MarineStance out{.position = marine_feet(marine), .yaw = marine.yaw + anim.twist};
    // A fallen marine stays where it fell, whatever becomes of the player. This must be set before
    // marine_model_point uses the stance below.
    if (anim.fall) out.position = anim.fall->position, out.yaw = anim.fall->yaw;
    const MarineLayers layers = marine_body_layers(anim, marine, rig);
    out.pose = marine_is_downed(marine)
                   ? downed_pose(rig, layers, anim.downed_clock)
                   : aim_pose(anim, marine, rig, layers, marine_model_point(out, target), muzzle);
    return out;
}
