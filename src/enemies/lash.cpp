/*
 * Steps the line of each living lasher through its states, one step a tick, with attack.aim_point
 * as the free end. A thrown line follows its hook, a caught one follows the marine, and one that
 * is reeling in slides back to the anchor and turns idle. lash_hook_end turns the end of a flight
 * into a catch or a return. A catch is recorded twice, as the marine's pull and as the machine's
 * held_marine, and lashes_step first frees marines for whom the two no longer agree.
 */
#include "enemies/lash.h"

#include <algorithm>

#include "base/numbers.h"
#include "enemies/attacks.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/combat.h"
#include "levels/world.h"

namespace {

constexpr uint8_t NOBODY = 255;
constexpr uint8_t STRIKE = 0;        // of its attacks, the one for whom it has dragged in
constexpr float REEL_SPEED = 700;    // units a second, like the next one
constexpr float LINE_FALL = 420;     // of a line that nothing holds
constexpr float LONGEST_DRAG = 2;    // seconds
constexpr uint32_t DUST = 0x4A4E54;  // where the hook bites

// Where the line holds a marine.
Vec3 catch_point(const Player& marine) {
    return raised(marine.pos, -20);
}

// A hook carries its thrower's id in target_id. The result is end() once that machine is dead,
// gone or no longer in the thrown state, so callers must test it. The game parameter is a template
// so that const and mutable games both work.
auto thrower_of(auto& game, const Projectile& hook) {
    return std::ranges::find_if(game.machines, [&](const Machine& machine) {
        return machine.id == hook.target_id && machine.alive &&
               machine.attack.lash_state == LashState::thrown;
    });
}

bool is_dragged_by(const Player& marine, const Machine& machine) {
    return marine.pull.active && marine.pull.machine == machine.id;
}

// It drags the marine in, or strikes it now.
bool holds(const Machine& machine, const Player& marine) {
    const MachineFight& fight = machine.attack;
    // Both records must name each other: a pull left over from an earlier catch does not count.
    if (!machine.alive || !is_dragged_by(marine, machine) ||
        fight.lash_state != LashState::caught || fight.held_marine != marine.id)
        return false;
    const bool attacks =
        machine.state == MachineState::windup || machine.state == MachineState::attack;
    // A windup or attack keeps its grip only for STRIKE; any other attack lets the marine go.
    return machine.state == MachineState::hold || (attacks && fight.index == STRIKE);
}

MarinePull pull_toward(const Machine& machine, const Player& marine) {
    const float stop = machine_scale(machine) * stats_of(machine.kind).radius + 26;
    const float distance = length(ground(machine.pos) - ground(marine.pos));
    return {.active = 1,
            .target = ground(machine.pos),
            .stop = stop,
            .speed = clamp((distance - stop) / 0.6f, 200, 1100),
            .left = LONGEST_DRAG,
            .machine = machine.id};
}

void marine_catch(Game& game, Machine& machine, Player& marine, Vec3 place) {
    marine.pull = pull_toward(machine, marine);
    particles_burst(game, place, 5, DUST, 90, 1.2f);
    MachineFight& fight = machine.attack;
    fight.lash_state = LashState::caught;
    fight.held_marine = marine.id;
    fight.aim_point = place;
    // The cooldown belongs to the attack that threw the hook, so it is set before
    // line_follow_marine chooses STRIKE.
    fight.cooldowns[fight.index] =
        machine_current_attack(machine).slot_cooldown / machine_tier_factor(machine);
    machine_enter_state(machine, MachineState::hold, timings_of(machine.kind).hold_length);
}

void marines_release(Game& game) {
    for (Player& marine : game.players) {
        const auto holds_it = [&](const Machine& machine) { return holds(machine, marine); };
        if (!marine.pull.active || std::ranges::any_of(game.machines, holds_it)) continue;
        marine.pull.active = 0;
        // Only the sideways motion of the drag is dropped; a marine in the air keeps rising or
        // falling.
        marine.velocity = {0, marine.velocity.y, 0};
    }
}

void stray_hooks_remove(Game& game) {
    std::erase_if(game.projectiles, [&](const Projectile& shot) {
        return shot.type == ProjectileType::hook && thrower_of(game, shot) == game.machines.end();
    });
}

// --- The line, by the state of the lasher

void line_follow_hook(const Game& game, Machine& machine) {
    const auto hook = std::ranges::find_if(game.projectiles, [&](const Projectile& shot) {
        return shot.type == ProjectileType::hook && shot.target_id == machine.id;
    });
    // Still thrown, but without a hook in flight: nothing is left to follow.
    if (hook == game.projectiles.end()) return lash_reel_in(machine);
    machine.attack.aim_point = hook->pos;
}

void line_follow_marine(const Game& game, Machine& machine) {
    const auto marine = std::ranges::find_if(game.players, [&](const Player& one) {
        return one.id == machine.attack.held_marine && one.alive;
    });
    if (marine == game.players.end()) return lash_reel_in(machine);
    // Set before the pull is tested, so that a line that has lost its grip returns from where the
    // marine is now.
    machine.attack.aim_point = catch_point(*marine);
    if (!is_dragged_by(*marine, machine)) return lash_reel_in(machine);
    const float distance = length(marine->pull.target - ground(marine->pos));
    // Two units of slack, as the marine need not stop exactly at the edge. The test for the hold
    // state below keeps STRIKE from being chosen again on every tick while it is under way.
    const bool is_in = distance <= marine->pull.stop + 2;
    if (is_in && machine.state == MachineState::hold) machine_choose_attack(machine, STRIKE);
}

// Its end slides over the floor and rises to the winch on the last units.
void line_reel_in(Game& game, size_t index) {
    constexpr float STEP = REEL_SPEED * TICK;
    MachineFight& fight = game.machines[index].attack;
    const Vec3 anchor = lash_anchor_point(game, index);
    const Vec2 way = ground(anchor) - ground(fight.aim_point);
    const float distance = length(way);
    // Ends within one step of the anchor, which also keeps the division by distance below away
    // from zero.
    if (distance <= STEP + 6) {
        fight.lash_state = LashState::idle;
        fight.held_marine = NOBODY;
        return;
    }
    const Vec2 at = ground(fight.aim_point) + way * (STEP / distance);
    const float height =
        std::max(fight.aim_point.y - LINE_FALL * TICK, level_floor_at(game.level, at) + 3);
    // Beyond 70 units the end stays at its falling height, at least 3 above the floor. Nearer, it
    // blends toward the anchor's height: with 35 units left it is halfway up.
    fight.aim_point = at_height(at, mix(height, anchor.y, clamp((70 - distance) / 70, 0, 1)));
}

void line_step(Game& game, size_t index) {
    Machine& machine = game.machines[index];
    switch (machine.attack.lash_state) {
        case LashState::idle:
            return;
        case LashState::thrown:
            return line_follow_hook(game, machine);
        case LashState::caught:
            return line_follow_marine(game, machine);
        case LashState::reeling_in:
            return line_reel_in(game, index);
    }
}

}  // namespace

void lashes_step(Game& game) {
    // Comes before the lines move, so that line_follow_marine sees a freed marine in the same tick
    // and reels in.
    marines_release(game);
    stray_hooks_remove(game);
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (machine.kind == MachineKind::lasher && machine.alive) line_step(game, i);
    }
}

void lash_hook_end(Game& game, const Projectile& hook, std::optional<size_t> index) {
    const auto machine = thrower_of(game, hook);
    if (machine == game.machines.end()) return;
    if (!index) {
        machine->attack.aim_point = hook.pos;
        return lash_reel_in(*machine);
    }
    Player& marine = game.players[*index];
    const bool stands = marine.alive && marine.state == IN_PLAY && !marine_is_downed(marine);
    // For a marine who cannot be held the state stays thrown, and line_follow_hook reels in once
    // the hook is gone.
    if (stands) marine_catch(game, *machine, marine, hook.pos);
}

Vec3 lash_anchor_point(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const Rig* const rig = machine_rig(game, machine);
    // Without a rig, or without a winch in it, the line starts at the default muzzle point.
    const auto winch = rig ? pose_named_point(*rig, machine, "winch") : std::nullopt;
    return machine_point_before_walls(game, machine,
                                      winch.value_or(machine_default_muzzle_point(machine, 1)));
}
