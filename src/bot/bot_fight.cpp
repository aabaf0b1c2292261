/*
 * Picks the machine to fight and turns that choice into one tick of moving, aiming and firing.
 * bot_combat_step asks focus_choose for a target among the known threats, and hands the tick to
 * bot_pursue_goal if there is none or if rounds or health are more urgent. Otherwise a dangerous
 * shot in the air or the machine itself decides what to do. The steps write to the same BotSteer
 * and later ones can replace what earlier ones wrote, so their order matters. BotState carries the
 * focus, the strafing side, the stall watch and the timers from tick to tick.
 */
#include "bot/bot_fight.h"

#include <algorithm>
#include <limits>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "bot/bot_aim.h"
#include "bot/bot_goals.h"
#include "bot/bot_move.h"
#include "bot/bot_pursuit.h"
#include "bot/bot_retreat.h"
#include "bot/bot_sight.h"
#include "bot/bot_threats.h"
#include "enemies/enemies.h"
#include "enemies/parts.h"
#include "levels/world.h"

namespace {

// --- Whom to fight

bool is_candidate(const BotState& bot, const ThreatEntry& threat) {
    if (!threat.noticed) return false;
    // Just hurt, it also takes machines out of sight for up to a second, and even those on the
    // ignored list, so that it can answer one that it had given up on.
    if (bot.since_hurt < 1.2f) return threat.unseen_time <= 1;
    return threat.unseen_time < 0.6f &&
           !std::ranges::count(bot.ignored_machines, threat.machine_id, &IgnoredMachine::id);
}

// The lowest is fought: near and wounded machines, and the one that it fights already.
float focus_cost(const BotState& bot, const ThreatEntry& threat, const Machine& machine, Vec2 at) {
    // Measured to where the threat entry has the machine. An unhurt focus at 400 costs 220, so an
    // unhurt newcomer at 230 does not draw the bot away, but one at 150 costs -100 and does.
    const float distance = length(ground(threat.pos) - at);
    const float wounded = 1 - float(machine.health) / float(stats_of(machine.kind).max_health);
    float cost = distance - 220 * wounded;
    if (threat.machine_id == bot.focus_id) cost -= 180;
    if (obelisk_shields(machine, at)) cost += 500;
    if (distance < 160) cost -= 250;
    return cost;
}

// A new target is first aimed at a little beside.
void focus_change(BotState& bot, uint8_t machine_id) {
    bot.focus_id = machine_id;
    const Vec2 way = heading_direction(TAU * random_unit(bot.rng));
    // A draw of 0.5 gives a kick of 0.0525. It is added to the jitter already there, and the pitch
    // gets only 0.6 of it.
    const float kick = 0.07f * (0.5f + 0.5f * random_unit(bot.rng));
    bot.aim_jitter.yaw += kick * way.x;
    bot.aim_jitter.pitch += 0.6f * kick * way.z;
}

// The result refers to an entry of bot.threats and to a machine of the game: neither list may
// change while it is in use.
std::optional<BotFocus> focus_choose(BotState& bot, const Game& game, Vec2 at) {
    std::erase_if(bot.ignored_machines,
                  [&](const IgnoredMachine& ignored) { return ignored.until <= bot.clock; });
    const ThreatEntry* best = nullptr;
    const Machine* best_machine = nullptr;
    float lowest = std::numeric_limits<float>::infinity();
    for (const ThreatEntry& threat : bot.threats) {
        if (!is_candidate(bot, threat)) continue;
        const Machine* machine = bot_machine(game, threat.machine_id);
        if (!machine) continue;
        const float cost = focus_cost(bot, threat, *machine, at);
        // On equal costs the earlier threat stays.
        if (cost >= lowest) continue;
        lowest = cost;
        best = &threat;
        best_machine = machine;
    }
    // The focus_id is left as it is, so a machine that comes back into view is still the old
    // target and brings no new kick.
    if (!best) return {};
    if (best->machine_id != bot.focus_id) focus_change(bot, best->machine_id);
    // At least 1, because keep_distance divides by it.
    const float distance = std::max(length(ground(best_machine->pos) - at), 1.0f);
    return BotFocus{*best, *best_machine, distance};
}

// --- Shots that can be shot down

// From this age on they are worth a shot.
float danger_age(ProjectileType type) {
    using enum ProjectileType;
    if (type == seeker || type == siege_shell || type == splitter) return 0.25f;
    // No age exceeds infinity, so the other types are never taken for dangerous.
    return type == hook ? 0.04f : std::numeric_limits<float>::infinity();
}

// --- Where to stand

// Bosses strike the hardest: they are fought from farther away, a great arsenal from beyond its
// spear.
float wanted_distance(const Player& marine, const Machine& machine) {
    constexpr float SPEAR_BERTH = 620;
    const float distance = weapon_wanted_distance(marine);
    // The fist has to get close, so it ignores every berth below.
    if (marine.gear.weapon == FIST) return distance;
    if (bot_saves_rounds(machine)) return SPEAR_BERTH;
    const float berth = is_boss_kind(machine.kind) ? 1.8f : 1;
    // A weapon best at 200 is used from 360 against a boss. The second value keeps the marine 45
    // outside the machine's reach, however short the weapon's own distance.
    return std::max(distance * berth, bot_striking_reach(machine) + 45);
}

void strafe_timer_step(BotState& bot) {
    bot.strafe_timer -= TICK;
    if (bot.strafe_timer > 0) return;
    // A draw of 0.5 makes the next spell last 1 second. Not every spell ends in a turn, which
    // keeps the strafing uneven.
    bot.strafe_timer = 0.45f + 1.1f * random_unit(bot.rng);
    if (random_unit(bot.rng) < 0.7f) bot.strafe_sign = -bot.strafe_sign;
}

// Round the machine, and nearer or back as the distance asks. At a wall it turns round.
void keep_distance(BotState& bot, const Game& game, const Player& marine, const BotFocus& focus,
                   BotSteer& steer) {
    const Vec2 way = (ground(focus.machine.pos) - ground(marine.pos)) * (1 / focus.distance);
    const Vec2 round{-way.z, way.x};
    const float wanted = wanted_distance(marine, focus.machine);
    // Full speed in or out from 90 units off the wanted distance, less when closer: 45 too far
    // gives 0.5, and too near gives a negative value, which backs away.
    const Vec2 nearer = way * clamp((focus.distance - wanted) / 90, -1, 1);
    steer.move = bot_steer_probe(game.level, marine, nearer + round * (0.9f * bot.strafe_sign));
    if (steer.move != Vec2{}) return;
    bot.strafe_sign = -bot.strafe_sign;
    // The second try goes the other way round with a little more sideways pull. If it fails too,
    // the marine stands still for this tick.
    steer.move = bot_steer_probe(game.level, marine, nearer + round * bot.strafe_sign);
}

// A machine that takes no harm and lets nobody near is left alone for a while.
void stall_step(BotState& bot, const BotFocus& focus) {
    constexpr float PATIENCE = 7, IGNORED = 25;
    const Machine& machine = focus.machine;
    StallWatch& stall = bot.stall;
    // A new target starts a new watch, so patience with one machine is not charged to the next.
    if (stall.id != machine.id) {
        stall = {.id = machine.id, .health = machine.health, .best = focus.distance};
        return;
    }
    // The best distance is moved only on progress, so slow steps add up: from a best of 500 the
    // marine must get below 460, in one go or many.
    if (focus.distance < stall.best - 40 || machine.health < stall.health) {
        stall.best = std::min(focus.distance, stall.best);
        stall.health = machine.health;
        stall.time = 0;
        return;
    }
    stall.time += TICK;
    // A serpent is often out of reach, but one that still sleeps lies behind something.
    if (stall.time <= PATIENCE || (machine.body && machine.awake)) return;
    // The machine is still fought for the rest of this tick; the list is asked on the next choice
    // of a focus.
    bot.ignored_machines.push_back({machine.id, bot.clock + IGNORED});
    stall = {};
}

// Whether the marine is on a way to the machine, which is too far away or behind something.
bool approach(BotState& bot, const Game& game, const Player& marine, const BotFocus& focus,
              BotSteer& steer) {
    const Vec2 at = ground(marine.pos), to = ground(focus.machine.pos);
    const float too_far = focus.distance - wanted_distance(marine, focus.machine);
    if (too_far <= 0) return false;
    // Near enough with open ground between, keep_distance closes the gap by itself and needs no
    // planned way.
    if (too_far <= 220 && path_segment_walkable(game.level, at, to)) return false;
    const std::optional<Vec2> way = bot_chase_replan(bot, game, at, to);
    // This replaces the move that keep_distance chose. Without a way that move stands, and the
    // marine goes on circling.
    if (way) steer.move = *way;
    return way.has_value();
}

// Without a gun it looks for rounds first, if any lie about; before an arsenal without a rocket,
// for rockets: it stays where it is, and nothing hurts it as much.
bool breaks_off_for_rounds(const Game& game, const Player& marine, const Machine& machine) {
    constexpr float FARTHEST = 1600;
    const bool wants_rockets = bot_saves_rounds(machine) && marine.gear.ammo[ROCKETS] == 0 &&
                               marine_owns(marine, ROCKET_LAUNCHER);
    // With a gun in use and no need of rockets there is no reason to leave the fight.
    if (bot_has_gun(marine) && !wants_rockets) return false;
    return std::ranges::any_of(game.pickups, [&](const Pickup& pickup) {
        if (pickup.taken) return false;
        // Rockets count only within 1600 units; other rounds count at any distance, but only for a
        // marine without a gun.
        if (wants_rockets && pickup.kind == PickupKind::rockets)
            return length(pickup.pos - ground(marine.pos)) < FARTHEST;
        return !bot_has_gun(marine) &&
               PICKUP_GOALS[size_t(pickup.kind)].goal == GoalKind::ammunition;
    });
}

bool breaks_off_for_health(const Game& game, const Player& marine, const BotFocus& focus) {
    const auto heals = [](const Pickup& pickup) {
        return pickup.kind == PickupKind::health && !pickup.taken;
    };
    // Within 330 units it fights on however weak it is.
    return bot_is_weak(game, marine) && length(ground(focus.threat.pos - marine.pos)) > 330 &&
           std::ranges::any_of(game.pickups, heals);
}

}  // namespace

std::optional<Vec3> bot_dangerous_shot(const Game& game, const Player& marine) {
    std::optional<Vec3> nearest;
    // Both the limit and the best so far: it starts at 430 and shrinks with each nearer shot, so
    // the nearest one is left at the end.
    float distance = 430;
    for (const Projectile& shot : game.projectiles) {
        if (shot.from_marine || shot.age <= danger_age(shot.type)) continue;
        // Judged a little ahead of where it is now, since the shot moves on while the marine turns
        // to it.
        const Vec3 next = shot.pos + shot.dir * 8;
        const float away = length(ground(next - marine.pos));
        if (away >= distance || bot_angle_off(marine, ground(next)) >= 1.3f) continue;
        if (!world_line_clear(game.level, marine.pos, next)) continue;
        distance = away;
        nearest = next;
    }
    return nearest;
}

void bot_shoot_down(const Player& marine, Vec3 shot, BotSteer& steer) {
    const size_t weapon = marine.gear.weapon;
    // With any other weapon steer is left as it came, and only the sidestep in bot_combat_step
    // helps.
    if (weapon != SHOTGUN && weapon != NAILGUN && weapon != LIGHTNING) return;
    steer.aim = shot;
    steer.fire = bot_aims_at(marine, shot, 0.07f);
}

void bot_combat_step(BotState& bot, const Game& game, const Player& marine, BotSteer& steer) {
    const Vec2 at = ground(marine.pos);
    const std::optional<BotFocus> focus = focus_choose(bot, game, at);
    if (!focus) return bot_pursue_goal(bot, game, marine, steer);
    // Runs down only on ticks with a target, and stops at zero.
    bot.retreat_budget = std::max(bot.retreat_budget - TICK, 0.0f);
    const std::optional<Vec3> shot = bot_dangerous_shot(game, marine);
    // Lack of rounds breaks off the fight even with a shot in the air; lack of health waits until
    // that shot is dealt with.
    if (breaks_off_for_rounds(game, marine, focus->machine) ||
        (!shot && breaks_off_for_health(game, marine, *focus)))
        return bot_pursue_goal(bot, game, marine, steer);

    strafe_timer_step(bot);
    // From here on the fight owns the steering, and whatever the caller had put there is dropped.
    steer = {.aim = marine.pos, .fighting = true};
    bool is_under_way = false;
    if (shot) {
        bot_shoot_down(marine, *shot, steer);
        const Vec2 way = way_to(at, ground(*shot));
        // At right angles to the shot's line, to the side on which it strafes already.
        steer.move = bot_steer_probe(game.level, marine, Vec2{-way.z, way.x} * bot.strafe_sign);
    } else {
        keep_distance(bot, game, marine, *focus, steer);
        bot_aim_at_machine(game, marine, *focus, steer);
        stall_step(bot, *focus);
        // After keep_distance, whose move it may replace, and before the threats and the retreat,
        // which must have the last word on it.
        is_under_way = approach(bot, game, marine, *focus, steer);
        bot_read_threats(bot, game, marine, steer);
        bot_retreat_step(bot, game, marine, focus->machine, steer);
    }
    if (is_under_way) return bot_unstick_step(bot, game, at, steer);
    // Circling in one place is no sign of being stuck, so the progress watch starts afresh here.
    // Otherwise the next way would begin with time already run up.
    bot.progress_pos = at;
    bot.progress_time = 0;
}
