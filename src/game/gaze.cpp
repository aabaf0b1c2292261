/*
 * Runs the citadel's eyes, which sweep a cone of light, lock on to a marine, charge and fire a
 * beam. Each tick eyes_step takes every eye through its state: sweep, track, charge, fire and back
 * to track, or back to sweep when the target has been out of sight too long. The first lock wakes
 * the eye's section. Hits from outside come in through eye_take_hit, which can shut an eye for a
 * time, after which it sweeps again with full health. The last function finds a free spot before a
 * guarded door and is apart from the eyes.
 */
#include "game/gaze.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/sectors.h"
#include "game/shots.h"
#include "levels/world.h"

namespace {

constexpr int EYE_HEALTH = 12;
constexpr float SPOT_FADE = 0.45f;  // a second; it takes a second to grow
constexpr float TRACK_TIME = 1.4f;  // of a target in sight, until the eye charges
constexpr float FIRE_TIME = 0.7f;
constexpr float MEMORY = 2.5f;  // seconds without sight until it gives up
// Times the range: an eye that finds marines up to 1000 away follows and burns up to 1150, so a
// target at the edge is not lost at once.
constexpr float FOLLOW_REACH = 1.15f;

// Radians a second.
constexpr float SWEEP_TURN = 1.1f;
constexpr float TRACK_TURN = 0.85f;
constexpr float FIRE_TURN = 0.51f;

void eye_enter(Eye& eye, EyeState state) {
    eye.state = state;
    eye.timer = 0;
}

// 255 stands for no target. lost_time is left as it is, and eye_sweep clears it at the next lock.
void eye_rest(Eye& eye) {
    eye_enter(eye, EyeState::sweep);
    eye.spot = 0;
    eye.target = 255;
}

void eye_turn(Eye& eye, float yaw, float pitch, float rate) {
    const float step = rate * TICK;
    // The difference is wrapped, so the eye turns the short way round, and aim_yaw itself may grow
    // past a full turn. Pitch has no such seam and needs no wrap.
    eye.aim_yaw += clamp(angle_wrap(yaw - eye.aim_yaw), -step, step);
    eye.aim_pitch += clamp(pitch - eye.aim_pitch, -step, step);
}

void eye_swing(Eye& eye) {
    constexpr float ON_COURSE = 0.03f;
    // The more it suspects, the slower it swings: at spot 0.5 it runs at 0.55 of its pace, at 1 at
    // a tenth. The marine then has less luck in slipping out of the light.
    eye.phase = std::fmod(eye.phase + TICK * (1 - 0.9f * std::min(eye.spot, 1.0f)), eye.period);
    const float turn = eye.phase / eye.period * TAU;
    // A sweep of PI or more means turning round and round. Below that it swings by that angle to
    // either side of its yaw: 0.5 goes from -0.5 to 0.5.
    const float yaw = eye.yaw + (eye.sweep >= PI ? turn : eye.sweep * sine(turn));
    // After a chase the eye points elsewhere, so it turns back at a limited rate instead of
    // jumping. The phase runs on meanwhile, and the aim closes in on a moving course until it is
    // within 0.03.
    if (std::max(std::abs(angle_wrap(yaw - eye.aim_yaw)), std::abs(eye.pitch - eye.aim_pitch)) >
        ON_COURSE)
        return eye_turn(eye, yaw, eye.pitch, SWEEP_TURN);
    eye.aim_yaw = yaw;
    eye.aim_pitch = eye.pitch;
}

// The way in which it looks.
Vec3 eye_direction(const Eye& eye) {
    // aim_pitch grows downwards, as eye_follow computes it, so its sign is turned for the view.
    return view_direction(eye.aim_yaw, -eye.aim_pitch);
}

// What it looks for of a marine.
Vec3 eye_mark(const Player& marine) {
    return raised(marine.pos, -16);
}

// Whether nothing stands between them.
bool eye_sees_point(const Game& game, size_t index, Vec3 point) {
    constexpr float BODY = 32;  // the ray begins outside of it
    constexpr float SLACK = 6;
    const Vec3 eye = game.level.eyes[index].pos;
    const float distance = std::max(length(point - eye), 1.0f);
    // Too close for a ray that starts 32 out.
    if (distance <= BODY + 4) return true;
    const Vec3 direction = (point - eye) * (1 / distance);
    const float reach = distance - BODY;
    // At a distance of 100 the ray starts at 32 and has 68 to go; reaching 62 is enough. The slack
    // forgives a ray that ends just short of the point.
    return world_ray_march(game.level, eye + direction * BODY, direction, reach).distance >=
           reach - SLACK;
}

const Player* eye_find_marine(const Game& game, size_t index) {
    const Eye& eye = game.level.eyes[index];
    const auto distance = [&](const Player* marine) {
        return length(ground(marine->pos - eye.pos));
    };
    const Player* nearest = nullptr;
    for (const Player& marine : game.players) {
        // The light and the distance are tested first, as the ray through the level is the dearest
        // of the tests. A nearer marine behind cover does not hide a farther one in plain sight.
        if (!marine.alive || !eye_lights(eye, marine)) continue;
        if (nearest && distance(&marine) >= distance(nearest)) continue;
        if (eye_sees_point(game, index, eye_mark(marine))) nearest = &marine;
    }
    return nearest;
}

void section_wake(Game& game, size_t number, Vec2 at) {
    // Sections are numbered from 1 and 0 means none, so number 1 is the first entry.
    if (number == 0 || number > game.level.sections.size()) return;
    Section& section = game.level.sections[number - 1];
    // A section wakes from sleep alone. Other eyes that lock on later neither reset its count nor
    // send the message again.
    if (section.state != SectionState::dormant) return;
    section.state = SectionState::active;
    section.timer = 0;
    section.spawned = 0;
    section.machine_ids.clear();
    section.trigger = at;
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("THE CITADEL SEES YOU - {} IS SEALED", section_name(game, section)), 3.5f);
}

void eye_sweep(Game& game, size_t index) {
    Eye& eye = game.level.eyes[index];
    eye_swing(eye);
    const Player* marine = eye_find_marine(game, index);
    if (!marine) {
        // Suspicion fades at less than half the rate at which it grows: a spot of 0.9 takes 2
        // seconds to vanish. It belongs to the eye and not to a marine, so a second one who steps
        // into the light carries on where the first left off.
        eye.spot = std::max(eye.spot - SPOT_FADE * TICK, 0.0f);
        return;
    }
    eye.spot += TICK;
    if (eye.spot < 1) return;
    eye_enter(eye, EyeState::track);
    eye.spot = 1;
    eye.target = marine->id;
    eye.lost_time = 0;
    section_wake(game, eye.section, ground(marine->pos));
}

// Turns after its target, as long as it sees it.
bool eye_follow(Game& game, size_t index) {
    Eye& eye = game.level.eyes[index];
    // The target is held by id, since the list of players can change between ticks. The cone is
    // not asked here: once locked, reach and a free line are enough, even while the eye still
    // turns.
    const auto marine = std::ranges::find_if(game.players, [&](const Player& each) {
        return each.id == eye.target && each.alive &&
               length(eye_mark(each) - eye.pos) < FOLLOW_REACH * eye.range &&
               eye_sees_point(game, index, eye_mark(each));
    });
    if (marine == game.players.end()) {
        // The time adds up without sight and goes back to 0 at the first glimpse, so the eye gives
        // up after one unbroken spell. It does not turn meanwhile.
        eye.lost_time += TICK;
        return false;
    }
    eye.lost_time = 0;
    const Vec3 way = eye_mark(*marine) - eye.pos;
    // A target below gives a positive pitch: 30 down and 30 along is 45 degrees. The least length
    // of 1 keeps the angle defined for one straight above or below.
    eye_turn(eye, heading_of(ground(way)), arc_tangent(-way.y, std::max(length(ground(way)), 1.0f)),
             eye.state == EyeState::fire ? FIRE_TURN : TRACK_TURN);
    return true;
}

bool beam_burns(const Player& marine, Vec3 origin, Vec3 direction, float reach) {
    const Vec3 feet = raised(marine.pos, -EYE_HEIGHT);
    // Finds the point of the beam closest to the marine's middle, 30 above the feet, held between
    // the beam's two ends. The marine burns if that point is less than 22 away on the ground and
    // between 6 below and 62 above the feet.
    const float along = clamp(dot(raised(feet, 30) - origin, direction), 0, reach);
    const Vec3 point = origin + direction * along;
    return marine.alive && length(ground(point - feet)) < 22 && feet.y - 6 < point.y &&
           point.y < feet.y + 62;
}

// `charge` from 0; at 1 and above the eye fires.
void eye_beam_step(Game& game, size_t index, float charge) {
    constexpr uint32_t BURN_PERIOD = 5;  // ticks
    const Eye& eye = game.level.eyes[index];
    const Vec3 direction = eye_direction(eye);
    const Vec3 origin = eye.pos + direction * 18;
    // The beam ends at the first solid, and that distance also bounds who burns, so cover
    // protects.
    const SolidHit hit = ray_meet_solids(game, origin, direction, FOLLOW_REACH * eye.range);
    const Vec3 end = origin + direction * hit.distance;
    const bool fires = charge >= 1;
    game.beams.push_back({.start = origin,
                          .end = end,
                          .strength = charge,
                          .style = fires ? BeamStyle::obelisk : BeamStyle::rail_sight,
                          .hostile = true});
    if (!fires) return;

    // Lives until the function returns, and so spans the damage calls below.
    const Acting acting(game, {.machine = MachineKind::obelisk, .thing = "CITADEL EYE"});
    for (size_t i = 0; i < game.players.size(); ++i)
        if (beam_burns(game.players[i], origin, direction, hit.distance))
            player_take_damage(game, i, 12);
    // The clock is a sum of float steps, so it is rounded to a whole tick before the division. The
    // damage above falls in each tick, the burn mark in every fifth.
    if (round_to<uint32_t>(game.clock * 60) % BURN_PERIOD == 0)
        game_push_sound_event(game, end, hit.normal, EventKind::obelisk_burn);
}

void eye_step(Game& game, size_t index) {
    Eye& eye = game.level.eyes[index];
    eye.timer += TICK;
    if (eye.state == EyeState::sweep) return eye_sweep(game, index);
    if (eye.state == EyeState::closed) {
        // eye_take_hit set the timer to 0 when it shut the eye, so it measures the time since
        // then.
        if (eye.timer < EYE_SHUT_TIME) return;
        eye_rest(eye);
        eye.hp = EYE_HEALTH;
        return;
    }
    const bool sees = eye_follow(game, index);
    // Holds for track, charge and fire alike. Up to then a charge or a shot goes on without sight,
    // along the way the eye last looked.
    if (eye.lost_time > MEMORY) return eye_rest(eye);

    // Kept because eye_enter sets the timer to 0. Otherwise the beam in the last tick of the
    // charge would drop back to its weakest.
    const float time = eye.timer;
    switch (eye.state) {
        case EyeState::track:
            // The timer runs without sight too, so a marine who comes out of cover after 1.4
            // seconds is charged at once.
            if (sees && time >= TRACK_TIME) eye_enter(eye, EyeState::charge);
            return;
        case EyeState::charge:
            if (time >= EYE_CHARGE_TIME) eye_enter(eye, EyeState::fire);
            // Grows from 0.12 to 0.45, with 0.285 halfway. It stays below 1, so the beam warns in
            // this state and does not burn.
            return eye_beam_step(game, index,
                                 0.12f + 0.33f * std::min(time / EYE_CHARGE_TIME, 1.0f));
        case EyeState::fire:
            // Back to track and not to charge, so another full TRACK_TIME lies between two shots.
            if (time >= FIRE_TIME) eye_enter(eye, EyeState::track);
            return eye_beam_step(game, index, 1);
        case EyeState::sweep:
        case EyeState::closed:
            return;
    }
}

}  // namespace

void eyes_step(Game& game) {
    for (size_t i = 0; i < game.level.eyes.size(); ++i) eye_step(game, i);
}

bool eye_lights(const Eye& eye, const Player& marine) {
    const Vec3 way = eye_mark(marine) - eye.pos;
    const float distance = length(way);
    // The lower bound also keeps the division sound. dot over distance is the cosine of the angle
    // off the axis, which falls as the angle grows, so cone is the half width of the light.
    return 1 <= distance && distance <= eye.range &&
           dot(eye_direction(eye), way) / distance >= cosine(eye.cone);
}

void eye_take_hit(Game& game, size_t index, int damage, Vec3 point) {
    if (index >= game.level.eyes.size()) return;
    Eye& eye = game.level.eyes[index];
    const Vec3 way = point - eye.pos;
    const Vec3 outward = way * (1 / std::max(length(way), 1.0f));
    // A shut eye just throws sparks; hits do not lengthen its time.
    if (eye.state == EyeState::closed)
        return game_push_sound_event(game, point, outward, EventKind::part_spark);
    game_push_sound_event(game, point, outward, EventKind::spark_burst);
    particles_burst(game, point, 10, 0xB8E0FF, 190, 1.4f);
    // A predicted game shows the hit, but leaves the health to the one that decides.
    if (game.is_predicted) return;
    // A hit takes at least 1, even if its damage was 0.
    eye.hp -= std::max(damage, 1);
    if (eye.hp > 0) return;
    eye.hp = 0;
    eye.timer = eye.spot = 0;
    eye.target = 255;
    eye.state = EyeState::closed;
    // exchange returns the old value and sets the flag, so the message comes the first time each
    // eye is shut and not again.
    if (!std::exchange(eye.is_known_to_shut, true))
        game_post_hud_message(game, EVERYBODY, "EYE SHUT - 20 SECONDS", 2);
}

std::optional<RespawnPoint> door_front_spot(const Game& game, size_t index) {
    constexpr float DISTANCE = 1.5f * CELL_SIZE;
    if (index >= game.level.doors.size()) return {};
    const Door& door = game.level.doors[index];
    // The first warden tells which side is the front. Without one, or without a spot for it, there
    // is no answer.
    const auto guard =
        door.wardens.empty() ? std::nullopt : warden_spot(game.level, door.wardens.front());
    if (!guard) return {};
    const Vec2 centre = door_centre(door);
    const float side = heading_of(*guard - centre);
    const Vec2 spot = centre + heading_direction(side) * DISTANCE;
    const float floor = level_floor_at(game.level, spot);
    // The spot must have room for a marine at the height of its own floor, or nothing is returned.
    if (!world_circle_fits(game.level, spot, MARINE_RADIUS, floor, false)) return {};
    // side points from the door to the guard, so half a turn more faces the door.
    return RespawnPoint{spot, angle_wrap(side + PI)};
}
