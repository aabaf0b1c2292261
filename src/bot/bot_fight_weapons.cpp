/*
 * Picks a weapon by describing the target as a WeaponTask, scoring the slots against it and
 * comparing the winner with the weapon in hand. Two timers in BotState damp the result: one spaces
 * ordinary switches, the other keeps a choice for a while when weapon_hold is set. Both count down
 * by one TICK inside bot_weapon_choice, so it has to run once per game step for them to measure
 * seconds.
 */
#include <algorithm>

#include "bot/bot_aim.h"
#include "bot/bot_fight.h"
#include "bot/bot_goals.h"
#include "bot/bot_sight.h"
#include "enemies/enemies.h"
#include "enemies/titans.h"

namespace {

constexpr int TOUGH_HEALTH = 111;

// What the weapon is for: the titan or the machine that it fights, else whoever comes next.
WeaponTask weapon_task(const BotState& bot, const Game& game, const Player& marine) {
    const auto is_near = [](const ThreatEntry& threat) {
        return threat.noticed && threat.unseen_time < 1;
    };
    WeaponTask task{
        .crowded = std::ranges::count_if(bot.threats, is_near) >= 3, .distance = 320, .size = 16};
    // A titan goes before the focused machine: the early return keeps that machine's values out of
    // the task.
    if (bot.titan_target) {
        const TitanKind kind = game.titan.list[*bot.titan_target].kind;
        task.tough = task.small_spot = true;
        task.soon_shut = TITAN_STATS[size_t(kind)].core_class != TitanCore::always;
        task.distance = bot.titan_distance;
        task.size = 22;
        return task;
    }
    const auto threat = std::ranges::find_if(bot.threats, [&](const ThreatEntry& other) {
        return other.machine_id == bot.focus_id && other.noticed && other.unseen_time < 2;
    });
    const Machine* const machine =
        threat == bot.threats.end() ? nullptr : bot_machine(game, bot.focus_id);
    if (!machine) return task;
    task.tough = machine->health >= TOUGH_HEALTH;
    task.small_spot = task.soon_shut =
        bot_saves_rounds(*machine) || machine->kind == MachineKind::boss_voidtyrant;
    task.distance = length(ground(threat->pos - marine.pos));
    task.size = machine_radius(*machine);
    return task;
}

size_t best_weapon(const Player& marine, const WeaponTask& task) {
    size_t best = FIST;
    // With >= an equal score goes to the later slot.
    for (size_t slot = SHOTGUN; slot < WEAPONS; ++slot)
        if (bot_weapon_score(marine, task, slot) >= bot_weapon_score(marine, task, best))
            best = slot;
    return best;
}

// Keeps what it has chosen for a while, as long as there is ammunition.
bool holds_weapon(BotState& bot, const Player& marine) {
    if (!bot.weapon_hold) return false;
    bot.weapon_hold_time -= TICK;
    const size_t held = marine.gear.weapon_wanted;
    return bot.weapon_hold_time > 0 && held != FIST && weapon_is_usable(marine, held);
}

}  // namespace

std::optional<size_t> bot_weapon_choice(BotState& bot, const Game& game, const Player& marine) {
    const MarineGear& gear = marine.gear;
    const size_t held = gear.weapon_wanted;
    bot.weapon_switch_timer -= TICK;
    if (holds_weapon(bot, marine)) return {};
    const WeaponTask task = weapon_task(bot, game, marine);
    const size_t best = best_weapon(marine, task);
    // No switch in the middle of a charge or a salvo.
    if (best == held || gear.charge > 0 || gear.salvo_left > 0) return {};
    // The margin keeps two nearly equal weapons from taking turns as the distance changes: if the
    // held one scores 60, another needs more than 78.
    const bool is_much_better =
        bot_weapon_score(marine, task, best) > 1.3f * bot_weapon_score(marine, task, held);
    // A held weapon that can no longer be used skips both the timer and the margin, so it is
    // replaced in the same call.
    if (weapon_is_usable(marine, held) && (bot.weapon_switch_timer > 0 || !is_much_better))
        return {};
    bot.weapon_switch_timer = 1.4f;
    if (bot.weapon_hold) bot.weapon_hold_time = 5;
    return best;
}
