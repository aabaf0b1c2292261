/*
 * Breaks off a fight by sending the bot to a nearby place out of its enemies' sight. The entry
 * point first checks a time budget, then whether the focus machine is too strong or a heavy attack
 * is coming, and only then looks for cover and steers there. The goal, route, replan timer and
 * budget live in the bot's state, so a retreat carries on from tick to tick.
 */
#include "bot/bot_retreat.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/trig.h"
#include "bot/bot_move.h"
#include "enemies/enemies.h"
#include "levels/world.h"

namespace {

constexpr float LONGEST_RETREAT = 4;  // seconds
constexpr float PAUSE = 9;            // of fighting after such a retreat

bool is_too_weak_for(const Player& marine, const Machine& machine) {
    return marine.health < 35 && machine.health > 25 && !is_boss_kind(machine.kind);
}

// A weapon on the shoulder takes aim at the marine.
bool shoulder_weapon_threatens(const Machine& machine, Vec2 at) {
    if (machine.state != MachineState::windup || machine.form < FIRST_SHOULDER_FORM) return false;
    // The first 15 % of the windup is let pass.
    if (machine_progress(machine) <= 0.15f) return false;
    const MachineAttack& attack = machine_current_attack(machine);
    // A rail is judged by where it points, within 70 of the marine, however far off the machine
    // stands.
    if (attack.kind == AttackKind::rail) return length(ground(machine.attack.aim_point) - at) < 70;
    const float reach = attack.reach * machine_scale(machine) + 60;
    return attack.kind == AttackKind::arc && length(ground(machine.pos) - at) < reach;
}

bool beam_threatens(const Machine& machine, Vec2 at) {
    const bool aims = machine.state == MachineState::aim && machine_progress(machine) > 0.35f;
    // The bearing is relative to the machine's yaw and must be wrapped, or a marine just across
    // the seam of the circle would seem a full turn away.
    const float bearing = heading_of(at - ground(machine.pos)) - machine.yaw;
    return (aims || machine.state == MachineState::beam) && std::abs(angle_wrap(bearing)) < 0.5f;
}

bool heavy_attack_comes(const BotState& bot, const Game& game, Vec2 at) {
    const auto is_noticed = [&](const Machine& machine) {
        return std::ranges::any_of(bot.threats, [&](const ThreatEntry& threat) {
            return threat.machine_id == machine.id && threat.noticed;
        });
    };
    return std::ranges::any_of(game.machines, [&](const Machine& machine) {
        return machine.alive &&
               (shoulder_weapon_threatens(machine, at) || beam_threatens(machine, at)) &&
               is_noticed(machine);
    });
}

// Nobody who was seen lately sees a marine there.
bool is_hidden(const BotState& bot, const Level& level, Cell cell) {
    const Vec3 head = at_height(cell_centre(cell), world_floor_at(level, cell) + 39);
    // With no noticed threat seen in the last 3 seconds, every cell counts as hidden.
    return std::ranges::none_of(bot.threats, [&](const ThreatEntry& threat) {
        return threat.noticed && threat.unseen_time < 3 &&
               world_line_clear(level, threat.pos, head);
    });
}

std::optional<Vec2> nearest_hidden(const BotState& bot, const Level& level,
                                   const DistanceField& field) {
    std::optional<Vec2> found;
    // This is both the search limit and the best distance so far, so a tie keeps the cell found
    // first.
    float nearest = 7;
    for (int z = 0; z < int(level.height); ++z) {
        for (int x = 0; x < int(level.width); ++x) {
            const float distance = field.dist[world_index(level, {x, z})];
            // Values below 0.5 are no retreat. The sight lines are costly and so come last.
            if (distance < 0.5f || distance >= nearest || !is_hidden(bot, level, {x, z})) continue;
            nearest = distance;
            found = cell_centre({x, z});
        }
    }
    return found;
}

void hide(BotState& bot, const Game& game, Vec2 at, BotSteer& steer) {
    bot.replan_timer -= TICK;
    // A standing retreat is planned anew every half second; without one the search runs at once.
    if (bot.goal.kind != GoalKind::retreat || bot.replan_timer <= 0) {
        bot.replan_timer = 0.5f;
        const DistanceField field = bot_distance_field(bot.avoid_cells, game, at);
        const std::optional<Vec2> place = nearest_hidden(bot, game.level, field);
        if (!place) {
            // Only a goal set here is dropped; one of another kind survives a failed search.
            if (bot.goal.kind == GoalKind::retreat) bot.goal.kind = GoalKind::none;
            return;
        }
        bot.goal = {.kind = GoalKind::retreat, .pos = *place};
        bot.route = bot_route_from_field(field, *place);
    }
    steer.move = bot_follow_route(bot, game, at).value_or(steer.move);
}

}  // namespace

void bot_retreat_step(BotState& bot, const Game& game, const Player& marine, const Machine& focus,
                      BotSteer& steer) {
    const Vec2 at = ground(marine.pos);
    if (bot.retreat_budget >= LONGEST_RETREAT) return;
    if (!is_too_weak_for(marine, focus) && !heavy_attack_comes(bot, game, at)) return;
    // The budget falls by a tick in each tick of a fight, and so grows by one in a retreat.
    const float spent = bot.retreat_budget + 2 * TICK;
    // Just under 4, the budget jumps to about 13. At a tick per tick it needs some 9 seconds to
    // sink below 4, and until then the check above refuses a retreat.
    bot.retreat_budget = spent < LONGEST_RETREAT ? spent : bot.retreat_budget + PAUSE;
    hide(bot, game, at, steer);
}
