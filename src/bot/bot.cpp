/*
 * Turns what a bot knows into one tick of a marine's input. bot_tick first resets sector memory if
 * needed, then refreshes threats and seen cells, and lets act fill a BotSteer with a wish to move,
 * look and fire. Beam and liquid checks may still alter that wish before a damped spring turns the
 * view and keys_of translates the result into keys. BotState carries everything between ticks, so
 * the order of these steps matters: each reads what earlier ones wrote.
 */
#include "bot/bot.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "bot/bot_cover.h"
#include "bot/bot_fight.h"
#include "bot/bot_move.h"
#include "bot/bot_senses.h"
#include "bot/bot_sight.h"
#include "bot/bot_targets.h"
#include "bot/bot_titans.h"

namespace {

// Drops what refers to the old level by cell, index or place. The clock runs on, and last_health
// takes the present health so that the change of sector does not count as a wound.
void begin_sector(BotState& bot, const Game& game, const Player& marine) {
    bot.threats.clear();
    bot.seen_cells.assign(game.level.kind.size(), 0);
    bot.goal = {};
    bot.route.clear();
    bot.banned_cells.clear();
    bot.avoid_cells.clear();
    bot.progress_pos = ground(marine.pos);
    bot.progress_time = 0;
    bot.stuck_count = 0;
    bot.last_health = marine.health;
    bot.since_hurt = 99;
    bot.object_spots.clear();
    for (const auto& list : {game.level.breakers, game.level.bridge_switches})
        for (const PropLink& link : list)
            bot.object_spots.push_back(bot_object_fire_spots(game, link.prop));
}

// Dead, or at the end of a game: after a moment it asks for the next one, once a second, since only
// a new press counts.
LocalInput idle(BotState& bot) {
    bot.idle_time += TICK;
    const bool is_long = bot.idle_time > 1.5f;
    if (is_long) bot.visit = 0;
    // Pressed in the first half of each second and released in the second. The first press
    // therefore comes at 2.0 seconds, not at 1.5, and lasts until 2.5.
    return {.restart = is_long && fraction(bot.idle_time) < 0.5f};
}

// Runs only while the marine lives and the game goes on, so idle_time measures one unbroken wait.
// A gain in health just moves the mark for the next comparison.
void feel(BotState& bot, const Player& marine) {
    bot.idle_time = 0;
    bot.since_hurt = marine.health < bot.last_health ? 0 : bot.since_hurt + TICK;
    bot.last_health = marine.health;
}

void drop_old_notes(BotState& bot) {
    const auto is_old = [&](const auto& note) { return note.until <= bot.clock; };
    std::erase_if(bot.banned_cells, is_old);
    std::erase_if(bot.avoid_cells, is_old);
    std::erase_if(bot.ignored_eyes, is_old);
}

// --- Things to shoot at

// What is shot at whatever else goes on, and how exactly.
struct AimTarget {
    Vec3 point{};
    float cone = 0;
};

// Four fifths of the target's apparent half width, plus a little: radius 26 at distance 260 gives
// about 0.09 radians. The lower limit on the distance avoids a division by zero.
float cone_of(const BotTarget& target, float radius) {
    return arc_tangent(radius / std::max(target.distance, 1.0f)) * 0.8f + 0.01f;
}

// An eye that takes too long is left alone for a while.
std::optional<AimTarget> eye_to_shoot(BotState& bot, const Game& game, const Player& marine) {
    constexpr float PATIENCE = 4.5f;
    std::optional<BotTarget> nearest;
    size_t nearest_eye = 0;
    for (size_t i = 0; i < game.level.eyes.size(); ++i) {
        const Eye& eye = game.level.eyes[i];
        if (eye.state == EyeState::closed) continue;
        if (std::ranges::count(bot.ignored_eyes, i, &IgnoredEye::eye) > 0) continue;
        const auto target = bot_eye_candidate(game, marine, eye);
        if (!target || (nearest && target->distance >= nearest->distance)) continue;
        nearest = target;
        nearest_eye = i;
    }
    const bool is_same = nearest && bot.eye_target == nearest_eye;
    // After 4.5 seconds on the same eye it is left out for 15. No other eye is picked in this
    // tick; the next one chooses afresh.
    if (is_same && bot.clock - bot.eye_since > PATIENCE) {
        bot.ignored_eyes.push_back({nearest_eye, bot.clock + 15});
        nearest.reset();
    }
    if (!nearest) {
        bot.eye_target.reset();
        return {};
    }
    // The patience starts again only when the nearest eye changes or there was none before.
    if (!is_same) bot.eye_since = bot.clock;
    bot.eye_target = nearest_eye;
    return AimTarget{nearest->point, cone_of(*nearest, 26)};
}

std::optional<AimTarget> support_to_shoot(BotState& bot, const Game& game, const Player& marine) {
    constexpr float PATIENCE = 10;
    if (bot.clock < bot.supports_rest_until) return {};
    const auto support = bot_nearest_support(game, marine);
    if (!support) return {};
    // Adds up over all supports, and gaps between them do not reset it. On the tick that uses up
    // the patience a target is still returned; the rest begins with the next.
    bot.support_time += TICK;
    if (bot.support_time > PATIENCE) {
        bot.support_time = 0;
        bot.supports_rest_until = bot.clock + 20;
    }
    return AimTarget{support->point, cone_of(*support, 14)};
}

std::optional<AimTarget> thing_to_shoot(BotState& bot, const Game& game, const Player& marine) {
    if (!bot_has_gun(marine)) return {};
    // Eyes go first, so the time spent on supports counts only while no eye is to be shot.
    if (const auto eye = eye_to_shoot(bot, game, marine)) return eye;
    return support_to_shoot(bot, game, marine);
}

// Leaves steer.move at zero, so the marine stands still, and fires only once the view has come
// within the cone.
void shoot_thing(BotState& bot, const Player& marine, const AimTarget& target, BotSteer& steer) {
    steer.aim = target.point;
    steer.fire = bot_aims_at(marine, target.point, target.cone);
    steer.fighting = true;
    bot.progress_pos = ground(marine.pos);  // standing to shoot is no delay
    bot.progress_time = 0;
}

// --- What to do

bool machine_is_close(const BotState& bot, Vec2 at) {
    return std::ranges::any_of(bot.threats, [&](const ThreatEntry& threat) {
        return threat.noticed && threat.unseen_time < 1 && length(ground(threat.pos) - at) < 700;
    });
}

std::optional<size_t> titan_to_fight(const Game& game, Vec2 at) {
    const std::vector<Titan>& titans = game.titan.list;
    const bool bosses_sleep = bot_pylon_stands(game.level);
    std::optional<size_t> nearest;
    // The range limit and the best distance so far in one: a titan at 2300 units or more is never
    // chosen.
    float best = 2300;
    for (size_t i = 0; i < titans.size(); ++i) {
        const float distance = length(ground(titans[i].pos) - at);
        if (!titans[i].alive || !titans[i].awake || distance >= best) continue;
        if (titans[i].boss && bosses_sleep) continue;
        best = distance;
        nearest = i;
    }
    return nearest;
}

bool can_heal_nearby(const Game& game, Vec2 at) {
    return std::ranges::any_of(game.pickups, [&](const Pickup& pickup) {
        return pickup.kind == PickupKind::health && !pickup.taken && length(pickup.pos - at) < 1800;
    });
}

// The shotgun does nothing to a titan.
bool is_armed(const Player& marine) {
    // Starting here relies on SHOTGUN having a lower slot number than NAILGUN.
    for (size_t slot = NAILGUN; slot < WEAPONS; ++slot)
        if (weapon_is_usable(marine, slot)) return true;
    return false;
}

// Before a titan it looks for rounds every now and then, once it has none.
bool goes_for_rounds(BotState& bot, const Player& marine) {
    if (is_armed(marine)) {
        bot.ammo_timer = 0;
        return false;
    }
    bot.ammo_timer -= TICK;
    // Between the looks, two seconds apart, it keeps going only if the last plan settled on
    // ammunition. The first tick without rounds looks at once, since being armed holds the timer
    // at 0.
    if (bot.ammo_timer > 0) return bot.goal.kind == GoalKind::ammunition;
    bot.ammo_timer = 2;
    bot.replan_timer = 0;
    return true;
}

// Settles one occupation per tick, in order of urgency: eyes and supports, machines close by, then
// a titan. Everything else, healing and fetching rounds included, is left to bot_combat_step.
void act(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    const Vec2 at = ground(marine.pos);
    if (const auto thing = thing_to_shoot(bot, game, marine))
        return shoot_thing(bot, marine, *thing, steer);
    bot.titan_target.reset();
    if (machine_is_close(bot, at)) return bot_combat_step(bot, game, marine, steer);
    const auto titan = bot.clock < bot.titans_rest_until ? std::nullopt : titan_to_fight(game, at);
    const bool is_weak = bot_is_weak(game, marine) && can_heal_nearby(game, at);
    // goes_for_rounds changes timers, so it stands last and runs only when there is a titan to
    // fight and the bot is not off to heal.
    if (!titan || is_weak || goes_for_rounds(bot, marine))
        return bot_combat_step(bot, game, marine, steer);
    bot_titan_fight(bot, game, marine, *titan, steer);
}

// --- How a hand moves a mouse

// Its aim is never quite still.
void jitter_step(BotState& bot, bool fighting) {
    bot.jitter_timer -= TICK;
    if (bot.jitter_timer <= 0) {
        bot.jitter_timer = 0.25f + 0.4f * random_unit(bot.rng);
        const Vec2 way = heading_direction(TAU * random_unit(bot.rng));
        const float strength = 0.5f + 0.5f * random_unit(bot.rng);
        const float kick = strength * (fighting ? 0.012f : 0.02f);
        bot.aim_jitter.yaw += kick * way.x;
        bot.aim_jitter.pitch += 0.6f * kick * way.z;
    }
    // Sheds 3.5 a second at 60 ticks a second: a kick halves in about 12 ticks, so the jitter
    // stays small however many kicks add up.
    constexpr float KEPT = 1 - 3.5f / 60;
    bot.aim_jitter.yaw *= KEPT;
    bot.aim_jitter.pitch *= KEPT;
}

// A damped spring draws the view to where it wants to look.
struct AimSpring {
    // Squared in spring_step, so it is a frequency in radians a second. Damping of twice this
    // value would just prevent overshoot; both springs lie somewhat below, and swing slightly past
    // the target.
    float stiffness;
    float damping;
    float top_speed;  // radians a second; of the pitch 0.6 of it
};
constexpr AimSpring FIGHTING{15, 23.4f, 8};
constexpr AimSpring WALKING{7, 11.9f, 3.6f};

float spring_step(const AimSpring& spring, float rate, float to_go, float top_speed) {
    // With FIGHTING, at rest and 0.1 radians to go, the pull is 0.1 * 225 = 22.5 radians a second
    // squared.
    const float pull = to_go * spring.stiffness * spring.stiffness - spring.damping * rate;
    return clamp(rate + pull * TICK, -top_speed, top_speed);
}

ViewAngles wanted_view(const BotState& bot, const Player& marine, Vec3 aim) {
    // A point straight above, below or at the marine gives no heading. This also covers a tick in
    // which nobody set an aim, since bot_tick starts it at the marine's own place.
    if (length(ground(aim - marine.pos)) < 1) return {.yaw = marine.yaw, .pitch = 0};
    const ViewAngles angles = bot_angles_to(marine, aim);
    return {.yaw = angles.yaw + bot.aim_jitter.yaw,
            .pitch = clamp(angles.pitch + bot.aim_jitter.pitch, -1.1f, 1.1f)};
}

void aim_step(BotState& bot, const Player& marine, const BotSteer& steer) {
    jitter_step(bot, steer.fighting);
    const ViewAngles wanted = wanted_view(bot, marine, steer.aim);
    const AimSpring& spring = steer.fighting ? FIGHTING : WALKING;
    ViewAngles& rate = bot.turn_rate;
    // Wrapped to turn the short way: from 3.1 to -3.1 is 0.08 radians, not -6.2. Pitch has no such
    // seam.
    rate.yaw = spring_step(spring, rate.yaw, angle_wrap(wanted.yaw - marine.yaw), spring.top_speed);
    rate.pitch =
        spring_step(spring, rate.pitch, wanted.pitch - marine.pitch, 0.6f * spring.top_speed);
}

LocalInput keys_of(const BotState& bot, const Player& marine, const BotSteer& steer) {
    const Vec2 ahead = heading_direction(marine.yaw);
    // Splits the wish to move, given over the ground, into parts along the view and across it. At
    // yaw 0 a move along z gives forward 0 and strafe 1.
    return {.forward = dot(ahead, steer.move),
            .strafe = ahead.x * steer.move.z - ahead.z * steer.move.x,
            .yaw_change = bot.turn_rate.yaw * TICK,
            .pitch_rate = bot.turn_rate.pitch,
            .fire = steer.fire,
            .second = (steer.second_button && marine.on_ground) || steer.hold_second_button,
            .shoulder = steer.shoulder};
}

}  // namespace

LocalInput bot_tick(BotState& bot, const Game& game, size_t index) {
    if (index >= game.players.size()) return {};
    const Player& marine = game.players[index];
    bot.clock += TICK;
    // The size check also keeps seen_cells at one entry per cell of the present level.
    if (sector_is_new(bot.visit, game) || bot.seen_cells.size() != game.level.kind.size())
        begin_sector(bot, game, marine);
    if (game.end_state != EndState::running || !marine.alive) return idle(bot);

    feel(bot, marine);
    drop_old_notes(bot);
    bot_track_machines(bot, game, marine);
    bot_see_cells(bot, game.level, marine);
    BotSteer steer{.aim = marine.pos};
    act(bot, game, marine, steer);
    // These come after act so that they have the last word on its wishes.
    bot_evade_beams(game, marine, steer);
    bot_stay_dry(game.level, marine, steer);
    const auto weapon = bot_weapon_choice(bot, game, marine);
    // Needs the finished steer, and must precede keys_of, which reads the turn rates set here.
    aim_step(bot, marine, steer);

    LocalInput input = keys_of(bot, marine, steer);
    // Without a choice the weapon field keeps its default.
    if (weapon) input.weapon = int(*weapon);
    return input;
}
