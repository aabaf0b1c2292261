/*
 * Decides which close fighters go straight at their target and which circle it, and lets one
 * shooter guide another around the marine. For each rush group the eligible machines are scored,
 * the lowest scores fill a limited number of places, and the rest receive an angle to come from.
 * Role timers feed back into the next scoring, so the places change hands. Both steps rely on
 * targets, sight times and marine habits already being up to date for this tick.
 */
#include "enemies/squad_roles.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"

namespace {

bool fights(const Machine& machine) {
    return machine.alive && machine.awake && !machine.sealed;
}

// The leaps flag does two things: it opens one more place when somebody is out of view, and it
// makes the chosen ones leap together.
struct RushGroup {
    Trait member;
    bool leaps;
    std::array<int, 6> by_sector;
};
constexpr RushGroup LIGHT{
    Trait::light_rusher, true, std::array{2, 2, 3, 3, 3, 3}
};
constexpr RushGroup HEAVY{
    Trait::heavy_rusher, false, std::array{1, 1, 1, 2, 2, 2}
};

bool belongs(const RushGroup& group, const Machine& machine) {
    return has_trait(machine.kind, group.member);
}

bool may_rush(const RushGroup& group, const Machine& machine) {
    return belongs(group, machine) && machine.parent_id == 0 && fights(machine) &&
           machine.sight.unseen_time < 1;
}

bool is_leaping(const Machine& machine) {
    return machine.state == MachineState::crouch || machine.state == MachineState::leap;
}

// The lowest goes first: who is near and unseen, and has not had its turn.
float rush_score(const Game& game, size_t index) {
    const Machine& machine = game.machines[index];
    const size_t target = game.squad.machine_targets[index] % game.players.size();
    const float distance = length(ground(machine.pos) - ground(game.players[target].pos));
    // Being in view costs 1.2 to 2.2, depending on how long the marine has aimed at it; out of
    // view costs nothing.
    const float watched = machine.in_view ? std::min(machine.sight.aimed_at_time, 1.0f) + 1.2f : 0;
    const MachineTactic& tactic = machine.tactic;
    const bool in_its_turn = tactic.rush_role && tactic.role_time < 5;
    // A role held for 5 or longer counts as a turn used up, and so does the rest time still
    // running after a role was lost.
    const bool had_its_turn = tactic.rush_role ? !in_its_turn : tactic.role_time > 0;
    // At distance 240, id 3, in view and aimed at for 0.5, a machine in its turn scores 2 + 0.3 +
    // 1.7 - 1.6 = 2.4. Once the turn is over the same machine scores 7.0 and others pass it.
    return distance / 120 + float(machine.id % 8) * 0.1f + watched + (in_its_turn ? -1.6f : 0) +
           (had_its_turn ? 3.0f : 0);
}

std::vector<size_t> rushers_pick(const Game& game, const RushGroup& group) {
    struct Candidate {
        float score;
        size_t machine;
    };
    std::vector<Candidate> candidates;
    bool unseen = false;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        // The check for no players must stay ahead of rush_score, which takes a remainder by their
        // number.
        if (game.players.empty() || !may_rush(group, game.machines[i])) continue;
        candidates.push_back({rush_score(game, i), i});
        unseen |= game.machines[i].sight.out_of_view_time > 0.8f;
    }
    // Stable, so that equal scores keep the order of the machine list.
    std::ranges::stable_sort(candidates, {}, &Candidate::score);
    // In the first sector with two living marines the light group gets 2 + 1 places, and a fourth
    // if one of its candidates has been out of view for over 0.8. Eight is the limit in any case.
    const int most = std::min(squad_allowance(game, group.by_sector) + (group.leaps && unseen), 8);
    std::vector<size_t> chosen;
    for (const Candidate& candidate : candidates)
        if (int(chosen.size()) < most) chosen.push_back(candidate.machine);
    return chosen;
}

// Ways around the target, the first straight behind its back or where it flees to.
float flank_angle(const Game& game, size_t index, size_t place) {
    constexpr std::array<float, 7> OFFSETS{0, 0.9f, -0.9f, 1.7f, -1.7f, 2.4f, -2.4f};
    const size_t target = game.squad.machine_targets[index];
    // There must be at least one player, or size() - 1 wraps around; rush_roles_step checks that.
    // A machine without a valid target takes the last marine.
    const Player& marine = game.players[std::min(target, game.players.size() - 1)];
    const bool flees = game.squad.marine_watch[std::min<size_t>(target, 3)].retreating;
    const float base = flees ? heading_of(ground(marine.velocity)) : marine.yaw + PI;
    // The third flanker, place 2, comes 0.9 radians to the other side of the second; the eighth
    // starts again at offset 0.
    return angle_wrap(base + OFFSETS[place % OFFSETS.size()]);
}

// role_time has two meanings. With the role it counts up from 0; on losing it, it jumps to 2.5 and
// counts down to 0, which takes 25 calls. It moves by 0.1 per call and not by TICK, so calling
// this more or less often changes the length of turns.
void rush_role_step(MachineTactic& tactic, bool chosen) {
    if (chosen) {
        tactic.role_time = tactic.rush_role ? tactic.role_time + 0.1f : 0;
    } else {
        tactic.role_time = tactic.rush_role ? 2.5f : std::max(tactic.role_time - 0.1f, 0.0f);
    }
    tactic.rush_role = chosen;
}

// When one leaps, the others leap with it.
void rush_join(Machine& machine, size_t index) {
    machine.sight.lead_factor = index % 2 == 0 ? 0.1f : 1;
    // The minimum only ever shortens the wait; a cooldown already below 0.1 stays.
    machine.attack.skill_cooldown = std::min(machine.attack.skill_cooldown, 0.1f);
    machine.attack.skill_check_time = 0;
}

void rush_roles_step(Game& game, const RushGroup& group) {
    // Picked before any role changes below, since the scores read the roles and timers of the last
    // call.
    const std::vector<size_t> rushers = rushers_pick(game, group);
    const bool leaping = group.leaps && std::ranges::any_of(game.machines, [&](const Machine& m) {
                             return may_rush(group, m) && is_leaping(m);
                         });
    size_t flankers = 0;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        Machine& machine = game.machines[i];
        if (!belongs(group, machine)) continue;
        if (!may_rush(group, machine)) {
            // One that cannot rush now, for instance asleep or without sight of its target, keeps
            // the role but takes no place, and its timer stands still.
            machine.tactic.rush_role = true;
            continue;
        }
        const bool chosen = std::ranges::find(rushers, i) != rushers.end();
        rush_role_step(machine.tactic, chosen);
        if (!chosen && !game.players.empty())
            machine.tactic.flank_angle = flank_angle(game, i, flankers++);
        if (chosen && leaping && !is_leaping(machine)) rush_join(machine, i);
    }
}

bool can_spot(const Machine& machine) {
    return has_trait(machine.kind, Trait::takes_cover) && fights(machine) && !machine.closed &&
           !gun_zones_broken(machine.kind, machine.parts.broken_zones);
}

Machine* spotter_find(Game& game) {
    const auto spotter = std::ranges::find_if(game.machines, [](const Machine& machine) {
        return can_spot(machine) && machine.sight.unseen_time < 1 &&
               machine.tactic.mode != TacticMode::to_point;
    });
    return spotter == game.machines.end() ? nullptr : &*spotter;
}

// Nearest first, with 300 added for one that has lost sight: a machine at 500 that sees the target
// beats one at 250 that does not, 500 against 550. The limit of 800 applies to the distance alone.
// Null when nobody is free.
Machine* recruit_find(Game& game, const Machine& spotter) {
    Machine* recruit = nullptr;
    float least = INFINITY;
    for (Machine& machine : game.machines) {
        if (&machine == &spotter || !can_spot(machine)) continue;
        if (machine.tactic.mode != TacticMode::none) continue;
        const float distance = length(ground(machine.pos) - ground(spotter.pos));
        const float score = distance + (machine.sight.unseen_time > 0.5f ? 300.0f : 0);
        if (distance >= 800 || score >= least) continue;
        least = score;
        recruit = &machine;
    }
    return recruit;
}

}  // namespace

int squad_allowance(const Game& game, const std::array<int, 6>& by_sector) {
    const auto living = int(std::ranges::count(game.players, true, &Player::alive));
    // In the eighth sector the sixth number counts. With three living marines 2 is added; with
    // none the maximum keeps the base from shrinking.
    return by_sector[std::min<size_t>(game.level.index, by_sector.size() - 1)] +
           std::max(living - 1, 0);
}

void squad_rush_step(Game& game) {
    rush_roles_step(game, LIGHT);
    rush_roles_step(game, HEAVY);
}

void squad_spotter_step(Game& game) {
    for (Machine& machine : game.machines) machine.tactic.spotter = false;
    Machine* spotter = spotter_find(game);
    if (!spotter) return;
    // The position goes out even if no recruit is found afterwards.
    if (spotter->sight.last_seen)
        game.squad.alert_positions.push_back(
            {.point = *spotter->sight.last_seen, .source = spotter->pos, .time = 0.5f});
    Machine* recruit = recruit_find(game, *spotter);
    if (!recruit) return;
    spotter->tactic.spotter = true;
    const auto on_their_way = std::ranges::count_if(game.machines, [](const Machine& machine) {
        return machine.alive && machine.tactic.mode == TacticMode::to_point;
    });
    // Against a camping target the flag adds 1, so two may be on their way instead of one.
    const bool enough = on_their_way >= 1 + spotter->sight.target_camping;
    const bool idle =
        recruit->tactic.request == TacticRequest::none && recruit->state == MachineState::ready;
    // Called away again and again, it would never get out of its corner.
    const bool comes_closer = recruit->tactic.cooldown > 0 && !recruit->in_view;
    // More than 40 percent of full health, in whole numbers: of 100, 41 passes and 40 does not.
    const bool healthy = 5 * recruit->health > 2 * recruit->max_health;
    if (!enough && idle && healthy && !comes_closer)
        recruit->tactic.request = TacticRequest::flank_point;
}
