/*
 * Steers a marine bot through one tick of a titan fight. It gathers a Duel, picks a place to stand
 * for that kind of titan, turns it into a direction to walk, then lays foot dodging, threats and
 * the trigger over it in `steer`. BotState carries the side, timers and distance from call to
 * call, so the distance and side must be brought up to date before a stand is chosen. When there
 * is no duel, or no way to a stand, `bot_combat_step` takes over.
 */
#include "bot/bot_titans.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "bot/bot_aim.h"
#include "bot/bot_cover.h"
#include "bot/bot_fight.h"
#include "bot/bot_move.h"
#include "bot/bot_sight.h"
#include "bot/bot_targets.h"
#include "bot/bot_threats.h"
#include "enemies/herald_fight.h"
#include "enemies/titan_fight.h"
#include "levels/world.h"

namespace {

// A titan whose rig is there, and the marine that fights it.
struct Duel {
    // The references and the span point into the game, so a Duel is built anew on each call and
    // must not be kept.
    const Game& game;
    const Player& marine;
    const Titan& titan;
    const Rig& rig;
    const TitanRig& form;
    std::span<const PartMatrix> pose;
    Vec2 at{};  // where the marine stands, and the titan
    Vec2 foe{};
    Vec3 core{};
    bool is_threatened = false;  // the titan is about to fire at this marine, or does
};

// The list may name a phase once or more; an empty list matches nothing.
bool is_in(TitanPhase phase, std::initializer_list<TitanPhase> phases) {
    return std::ranges::count(phases, phase) > 0;
}

std::optional<Duel> duel_with(const Game& game, const Player& marine, size_t index) {
    using enum TitanPhase;
    // `index` must lie within the titan list. Only the pose list is checked below, as it may be
    // shorter or hold an empty pose.
    const Titan& titan = game.titan.list[index];
    const auto& poses = game.titan.poses;
    const auto [form, rig] = titan_form(game, titan);
    if (!rig || !form || index >= poses.size() || poses[index].empty()) return {};
    const bool is_threatened =
        titan.target == marine.id && is_in(titan.phase, {charge, fire, open, salvo});
    return Duel{.game = game,
                .marine = marine,
                .titan = titan,
                .rig = *rig,
                .form = *form,
                .pose = poses[index],
                .at = ground(marine.pos),
                .foe = ground(titan.pos),
                .core = titan_core_point(titan, *form, poses[index]),
                .is_threatened = is_threatened};
}

// --- Where to stand

bool is_wet(const Level& level, Vec2 at) {
    return world_cell_is_wet(level, world_cell_at(at));
}

// Dry that far around, too.
bool is_good_stand(const Level& level, Vec2 at, float body_radius, float dry_radius) {
    // The middle must be dry, and so must eight points an eighth of a turn apart on the circle of
    // `dry_radius`. A radius of 0 skips the circle and leaves only the middle.
    if (is_wet(level, at)) return false;
    for (int i = 0; i < 8 && dry_radius > 0; ++i)
        if (is_wet(level, at + heading_direction(TAU * float(i) / 8) * dry_radius)) return false;
    return world_circle_fits(level, at, body_radius, level_floor_at(level, at), false);
}

// A place on a ring around the titan.
struct Ring {
    float radius = 0;
    float angle = 0;  // at which the search begins; it goes back, against the way round
    int tries = 0;
    float body_radius = 0;
    float dry_radius = 0;
};
Vec2 ring_stand(const Duel& duel, const Ring& ring, float side) {
    const auto place = [&](int i) {
        // Each try goes back 0.2 radians. Starting 0.9 ahead of the marine on side 1, the tries
        // are 0.9, 0.7, 0.5 and so on, and the fourteenth is 1.7 behind it.
        return duel.foe + heading_direction(ring.angle - 0.2f * float(i) * side) * ring.radius;
    };
    for (int i = 0; i < ring.tries; ++i)
        if (is_good_stand(duel.game.level, place(i), ring.body_radius, ring.dry_radius))
            return place(i);
    // With no good place the first one is returned, good or not, so a ring always yields a stand
    // and it is left to the path finding to refuse it.
    return place(0);
}

// None where nothing leads to the core.
std::optional<Vec2> stand_point(const Duel& duel, float side, bool is_open) {
    const Titan& titan = duel.titan;
    const float bearing = heading_of(duel.at - duel.foe);
    // `volley` holds the kind plus one, so 0 matches no kind.
    const auto fires = [&](VolleyKind volley) { return titan.volley == uint8_t(volley) + 1; };
    switch (titan.kind) {
        case TitanKind::arch: {
            // Measured from the core on the line to the marine, so here the marine only closes in
            // or backs off and does not circle.
            const float distance = fires(VolleyKind::bolts) ? 410 : 190;
            return ground(duel.core) + way_to(ground(duel.core), duel.at) * distance;
        }
        case TitanKind::pylon:
            return bot_pick_titan_pad(duel.game.level.pads, titan, duel.marine,
                                      -heading_direction(titan.yaw));
        case TitanKind::forge:
        case TitanKind::bastion: {
            const float radius = fires(VolleyKind::stomp) ? 420 : is_open ? 560 : 720;
            // The bearing is taken afresh each tick, so the stand keeps running ahead of the
            // marine and leads it round. At radius 720, 0.3 radians is 216 along the ring and 0.9
            // is 648, which keeps a threatened marine on the move.
            const float ahead = duel.is_threatened ? 0.9f : 0.3f;
            return ring_stand(duel, {radius, bearing + ahead * side, 14, 16, 110}, side);
        }
        case TitanKind::herald: {
            const float radius = titan.splits == 0 ? 600 : titan.splits == 1 ? 680 : 720;
            // Before the first split the stand hangs on where the titan faces, 0.45 radians off
            // its front. Later it hangs on the marine's own bearing and so moves on round the
            // titan.
            const float angle =
                titan.splits == 0 ? titan.yaw + 0.45f * side : bearing + 0.3f * side;
            return ring_stand(duel, {radius, angle, 16, 20, 0}, side);
        }
    }
    return {};
}

// None when the place cannot be reached and the titan is far away.
std::optional<Vec2> way_to_stand(BotState& bot, const Duel& duel, Vec2 stand) {
    const Vec2 to_foe = way_to(duel.at, duel.foe);
    const Vec2 round = Vec2{-to_foe.z, to_foe.x} * bot.titan_side;
    const float distance = length(stand - duel.at);
    // Arrived: it drifts sideways instead of standing still. This return also keeps a zero
    // distance out of the division below.
    if (distance < 10) return round * 0.3f;
    const Vec2 ahead = (stand - duel.at) * (1 / distance);
    const bool is_near = bot.titan_distance < 1100;  // else a shut gate may lie between
    // Only the next 60 are tested, not the whole way, since the test is made again each tick. The
    // last 50 are walked ever slower: with 25 to go the speed is half.
    if (is_near && path_segment_walkable(duel.game.level, duel.at, duel.at + ahead * 60))
        return ahead * std::min(distance / 50, 1.0f);
    if (const auto way = bot_chase_replan(bot, duel.game, duel.at, stand)) return way;
    // A near titan is circled when no path is found; a far one gives no way, which ends the fight
    // for now.
    return is_near ? std::optional(round * 0.8f) : std::nullopt;
}

// Thrown up by a pad, the marine hovers to behind the titan, where the core is.
Vec2 hover_way(const Duel& duel) {
    const Vec2 behind = duel.foe - heading_direction(duel.titan.yaw) * 380;
    return length(behind - duel.at) > 60 ? way_to(duel.at, behind) * 0.6f : Vec2{};
}

bool is_thrown_up(const Player& marine) {
    // A marine that falls with no hover left does not count, so it goes back to looking for a pad.
    return !marine.on_ground && (marine.hover_left > 0 || marine.velocity.y >= 0);
}

// Whether the fight goes on.
bool stand_step(BotState& bot, const Duel& duel, bool is_open, BotSteer& steer) {
    if (duel.titan.kind == TitanKind::pylon && is_thrown_up(duel.marine)) {
        steer.move = hover_way(duel);
        steer.hold_second_button = true;
        return true;
    }
    const std::optional<Vec2> stand = stand_point(duel, bot.titan_side, is_open);
    // No stand is not a reason to give up: the marine stays where it is and can still aim and
    // fire. Only a missing way ends the fight.
    if (!stand) return true;
    const std::optional<Vec2> way = way_to_stand(bot, duel, *stand);
    steer.move = way.value_or(Vec2{});
    return way.has_value();
}

// --- What the titan does

void side_step(BotState& bot, const Duel& duel) {
    bot.strafe_timer -= TICK;
    // The timer runs on under threat, but the side is kept until the threat is over, as turning
    // back then would lead into the fire. If the timer has run out meanwhile, the side changes at
    // once afterwards.
    if (duel.is_threatened || bot.strafe_timer > 0) return;
    bot.strafe_timer = 1.6f + 1.6f * random_unit(bot.rng);
    bot.titan_side = -bot.titan_side;
}

// Away from feet that come down.
Vec2 foot_push(const Duel& duel) {
    constexpr float BERTH = 120;
    Vec2 push;
    for (const Vec3 foot : titan_part_world_points(duel.titan, duel.form.foot_parts, duel.pose,
                                                   duel.rig.part_centres)) {
        const Vec2 way = duel.at - ground(foot);
        const float distance = length(way);
        // A unit direction weighted by nearness: at 30 from a foot it is 0.75, at 60 it is 0.5,
        // and at 120 nothing. Pushes from several feet add up. The lower bound avoids dividing by
        // zero.
        if (distance > 1 && distance < BERTH) push += way * ((1 - distance / BERTH) / distance);
    }
    return push * 1.5f;
}

// The wave that reaches who jumps as well: it only stops at a corner.
bool tall_wave_comes(const Titan& titan) {
    return titan.kind == TitanKind::herald && titan.phase == TitanPhase::shockwave &&
           titan.ring_kind == 2;
}

// A wave that is at the marine in a moment.
bool ring_comes(const Duel& duel) {
    const Titan& titan = duel.titan;
    const HeraldRing* ring = herald_ring(titan);
    if (!ring || !duel.marine.on_ground) return false;
    const Vec2 way = duel.at - ground(titan.ring_origin);
    const float to_go = length(way) - herald_ring_radius(titan, *ring);
    const float aside = std::abs(angle_wrap(heading_of(way) - titan.ring_yaw));
    // The wave counts from 130 before the marine to 10 past it, and only within its half angle.
    // With the marine 400 from the origin and the wave at 300, 100 is left, so it comes.
    return aside <= ring->half && to_go >= -10 && to_go < 130;
}

bool core_is_exposed(const Duel& duel, size_t index) {
    const Vec3 gun = duel.marine.pos;
    const float distance = std::max(length(duel.core - gun), 1.0f);
    const Vec3 way = (duel.core - gun) * (1 / distance);
    // The ray goes 40 beyond the core point, so that it does not end just short of the surface.
    // The core of this very titan must be what it meets.
    const auto [titan, kind] = bot_ray_titan_hit(duel.game, gun, way, distance + 40);
    return titan == index && kind == TitanRayKind::core;
}

// Where nothing lets it through it steps aside, as on any other way.
void free_itself(BotState& bot, const Duel& duel, Vec2 wanted, BotSteer& steer) {
    // The probe answers with no move at all when everything is blocked; a wish of 0.4 or less is
    // too weak to count as being stuck.
    const bool is_held_up = length(wanted) > 0.4f && steer.move == Vec2{};
    // Once `unstick_timer` runs, the unsticking goes on even if the probe finds a way again.
    // Otherwise the progress mark is set to here, so a later hold-up is measured from a fresh
    // start.
    if (!is_held_up && bot.unstick_timer <= 0) {
        bot.progress_pos = duel.at;
        bot.progress_time = 0;
        return;
    }
    steer.move = wanted;
    bot_unstick_step(bot, duel.game, duel.at, steer);
}

}  // namespace

void bot_titan_fight(BotState& bot, const Game& game, const Player& marine, size_t index,
                     BotSteer& steer) {
    const std::optional<Duel> duel = duel_with(game, marine, index);
    if (!duel) return bot_combat_step(bot, game, marine, steer);
    bot.titan_target = index;
    // Read by `way_to_stand` and the aim tolerance below, which divides by it; hence at least 1.
    bot.titan_distance = std::max(length(duel->core - marine.pos), 1.0f);
    side_step(bot, *duel);

    const bool is_open = duel->titan.alive && titan_core_is_open(duel->titan, duel->form);
    // Replaces the whole steer, so whatever it held before is gone.
    steer = {.aim = duel->core, .fighting = true};
    if (!stand_step(bot, *duel, is_open, steer)) {
        bot.titans_rest_until = bot.clock + 5;
        return bot_combat_step(bot, game, marine, steer);
    }
    constexpr float WAVE = 110;  // it runs over the floor: low walls stop it
    if (tall_wave_comes(duel->titan))
        bot_hide(game, marine, raised(duel->titan.pos, WAVE), 0, steer);
    // Added before the probe, so that the push is checked against walls too.
    steer.move += foot_push(*duel);
    const Vec2 wanted = steer.move;
    steer.move = bot_steer_probe(game.level, marine, wanted);
    steer.second_button = ring_comes(*duel);
    free_itself(bot, *duel, wanted, steer);
    if (marine.on_ground) bot_read_threats(bot, game, marine, steer);
    const bool is_exposed = is_open && core_is_exposed(*duel, index);
    // The tolerance shrinks with distance: 0.15 at 400, 0.09 at 1000.
    const bool on_target = bot_aims_at(marine, duel->core, 40 / bot.titan_distance + 0.05f);
    steer.fire = is_exposed && bot_pulls_trigger(marine, on_target);
    steer.shoulder = is_exposed && on_target;
    // Incoming shots are dealt with only while the core cannot be hit.
    const auto shot = is_exposed ? std::nullopt : bot_dangerous_shot(game, marine);
    if (shot) bot_shoot_down(marine, *shot, steer);
}
