/*
 * Matches each told machine and titan with the one already here, so that its clips, wounds and
 * clocks go on, and builds those that are new. The told place goes into a course and the told
 * angles into a separate record, while what is drawn stays where it was. The told steps then move
 * each one along its course, turn it towards the told angles and run its timers, every tick until
 * the next snapshot. Both halves take their lead over the news from the same clock.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/dying.h"
#include "enemies/enemies.h"
#include "enemies/enemies_move.h"
#include "enemies/enemies_states.h"
#include "enemies/parts.h"
#include "enemies/snakes.h"
#include "enemies/titan_fight.h"
#include "enemies/zones.h"
#include "game/downed.h"
#include "game/snapshot_fields.h"
#include "net/courses.h"
#include "net/snapshot_apply.h"

// Machines and titans that think on another computer. The host tells where they are and what they
// do; how they move their limbs, flinch and fall is worked out here.

namespace {

constexpr float LOOK_RATE = 22;       // shares a second
constexpr float TURNING_RATE = 0.6f;  // radians a second from which on the feet step round
constexpr float STEP_ROUND_TIME = 0.1f;
constexpr float SLOWEST = 0.1f;     // units a tick; less is no walk
constexpr float WALK_PAUSE = 0.1f;  // without a step for so long it stands
constexpr float TELEPORT = 150;     // in one snapshot
constexpr float DEATH_PUSH = 140;

// Of the state that it is in, in seconds; the clips run by it.
float state_length(const Machine& machine) {
    using enum MachineState;
    const MachineTimings& timings = timings_of(machine.kind);
    const MachineMoves& moves = moves_of(machine.kind);
    // A kind without a time of its own for crouching or landing, so with 0, gets 0.6 seconds.
    const auto length_of_leap = [](float seconds) { return seconds > 0 ? seconds : 0.6f; };
    switch (machine.state) {
        case ready:
            return 0;
        case alert:
            return timings.alert_length;
        case windup:
            return machine_current_attack(machine).windup_time;
        case attack:
            return machine_current_attack(machine).attack_time;
        case recover:
            return machine_current_attack(machine).reload_time;
        case deploy:
            return timings.deploy_length;
        case hold:
            return timings.hold_length;
        case aim:
            return timings.aim_length;
        case beam:
            return timings.beam_length;
        case undeploy:
            return timings.undeploy_length;
        case roll:
            return roll_length(machine.kind);
        case crouch:
            return length_of_leap(moves.crouch_time);
        case leap:
            return 0.8f;
        case land:
            return length_of_leap(moves.land_time);
        case dash:
            return 0.2f;
        case charge:
            return 1.5f;
    }
    return 0;
}

Machine machine_of(const Game& game, const SnapMachine& told) {
    Machine machine = machine_new(told.kind, ground(told.pos), game);
    machine_set_strength(machine, told.rank, told.giant, game.cycle);
    // Comes after the strength is set, so that what the host tells has the last word over the
    // values worked out here.
    machine_fields(told, machine, into_game);
    // The look is told relative to the way it walks: 3 and 0.5 make 3.5, which wraps to about
    // -2.78.
    machine.yaw = angle_wrap(told.move_yaw + told.look_yaw);
    machine.told.course.told = told.pos;
    // A machine first seen as a wreck starts at its told age. The follow-up then finds no crossing
    // of the shaking time, so one that fell long ago does not fall again before the guest's eyes.
    if (!told.alive) machine.death_time = told.progress * wreck_time(told.kind);
    return machine;
}

void look_step(Machine& machine) {
    constexpr float SHARE = LOOK_RATE * TICK;
    const MachineTold& told = machine.told;
    // Wrapping the difference takes the short way round: from 3 to -3 it turns by about +0.28, not
    // by -6. Each tick closes the same share of what is left, fast at first and then slower.
    const float turn = angle_wrap(told.move_yaw - machine.move_yaw) * SHARE;
    machine.move_yaw = angle_wrap(machine.move_yaw + turn);
    machine.yaw = angle_wrap(machine.yaw + angle_wrap(told.yaw - machine.yaw) * SHARE);
    machine.head_yaw = mix(machine.head_yaw, told.head_yaw, SHARE);
    machine.pitch = mix(machine.pitch, told.pitch, SHARE);
    MachineWalk& walk = machine.walk;
    // Turning faster than 0.6 radians a second keeps the feet stepping for a while. The stepping
    // flag was set earlier in this tick, so this time shows from the next tick on.
    if (std::abs(turn) > TURNING_RATE * TICK) walk.turn_time = STEP_ROUND_TIME;
    if (walk.stepping) walk.phase += 2.4f * std::abs(turn);
}

void walk_step(Machine& machine, float ahead) {
    const Vec3 from = machine.pos;
    machine.pos = course_step(machine.told.course, ahead);
    const Vec2 way = ground(machine.pos - from);
    const float distance = length(way);
    // Leaves before the division below, which needs a distance above zero, and lets stand_time run
    // on so that the walk can end.
    if (distance < SLOWEST) return;
    MachineWalk& walk = machine.walk;
    walk.stand_time = 0;
    walk.moved = machine.alive;
    walk.move_dir = way * (1 / distance);
    // Moving against the way it faces counts as walking backwards. The yaw is still that of the
    // tick before, since walk_step runs ahead of look_step.
    walk.backing = dot(walk.move_dir, heading_direction(machine.yaw)) < 0;
    // A jump of 150 units or more is no walking, so the legs do not run through it.
    if (distance < TELEPORT) walk_phase_step(machine, ground(from));
}

void hurt_follow(Machine& machine, int health_before) {
    if (machine.health >= health_before) return;
    machine.hurt.stun_time = 0.15f;
    machine_flinch(machine);
}

void parts_follow(Game& game, const Machine& machine, const SnapMachine& before) {
    // Only zones broken since the last snapshot: 0b0011 before and 0b0111 now leave 0b0100, so
    // zone 2 alone falls off. Without the mask, parts would fall again with each snapshot.
    const uint8_t broken = machine.parts.broken_zones & ~before.broken_zones;
    for (size_t zone = 0; zone < machine_zones(machine.kind).size(); ++zone)
        if (broken >> zone & 1) machine_zone_fall_off(game, machine, zone);
    if (machine.parts.plates_lost & ~before.plates_lost)
        particles_gib_burst(game, machine.giant, machine.kind, machine_aim_point(machine),
                            ground(machine.pos));
}

// Away from the marine who has probably shot it.
void wreck_fall(Game& game, const Machine& machine) {
    const Player* const marine = nearest_marine(game, machine.pos);
    // With no marine to be found, it falls along the first axis.
    const Vec2 away = marine ? way_to(ground(marine->pos), ground(machine.pos)) : Vec2{1, 0};
    machine_body_fall(game, machine,
                      {.point = machine_aim_point(machine),
                       .impulse = wreck_impulse(machine, away * DEATH_PUSH, false)});
}

// Small machines fall as they die, large ones when they have shaken for a while.
void wreck_age(Game& game, Machine& machine, bool has_just_died, float death_time) {
    const float shakes = dying_time(machine.kind);
    // The -1 lets a kind that does not shake fall at once: at death both times are 0, and 0 < 0
    // would never hold. A kind that shakes falls in the tick or snapshot in which its age passes
    // the shaking time.
    const float before = has_just_died ? -1 : machine.death_time;
    machine.death_time = death_time;
    if (before < shakes && death_time >= shakes) wreck_fall(game, machine);
}

// Where it stands and looks here it stays: from there it goes on.
void course_follow(const NewsClock& news, Machine& machine, const SnapMachine& told,
                   const SnapMachine& before) {
    machine.told.yaw = angle_wrap(told.move_yaw + told.look_yaw);
    // By now machine_fields has written the told angles into the machine. Each exchange moves one
    // into the told record and puts back the angle shown so far, which look_step then turns
    // towards it.
    machine.told.move_yaw = std::exchange(machine.move_yaw, before.move_yaw);
    machine.told.pitch = std::exchange(machine.pitch, before.pitch);
    machine.told.head_yaw = std::exchange(machine.head_yaw, before.head_yaw);
    machine.pos = before.pos;
    // The place has just been put back, so the course starts from where the machine is drawn and
    // it does not jump.
    course_hear(machine.told.course, told.pos, news, machines_ahead(news), machine.pos);
}

void machine_follow(Game& game, Machine& machine, const SnapMachine& told) {
    SnapMachine before;
    // Has to be taken before the told fields overwrite the machine: the place and angles shown,
    // the health, the broken parts and whether it lived are all compared or restored from it.
    machine_fields(before, machine, into_snapshot);
    machine_fields(told, machine, into_game);
    course_follow(game.predict.news, machine, told, before);
    if (told.max_health > 0) machine.max_health = told.max_health;
    const size_t attacks = machine_attack_list(machine.kind, machine.form).size();
    // An index past the list is brought to its last attack, so 5 with three attacks becomes 2. It
    // has to be set before state_length, which looks up the times of the current attack.
    machine.attack.index = uint8_t(std::min<size_t>(told.attack_index, attacks - 1));
    machine.parts.exposed_timer = told.exposed;
    machine.state_length = state_length(machine);
    // Progress is told as a share of the state: 0.5 of a leap, which lasts 0.8 seconds, is 0.4
    // seconds. This keeps the clip in step with the host.
    machine.state_time = told.progress * machine.state_length;
    // A boss stays sealed as long as at least one pylon stands; other kinds are not sealed.
    machine.sealed =
        is_boss_kind(machine.kind) && std::ranges::any_of(game.level.pylons, [&](uint64_t pylon) {
            return game.level.props[pylon].standing;
        });
    hurt_follow(machine, before.health);
    parts_follow(game, machine, before);
    if (machine.alive) return;
    // For a wreck, progress is a share of the whole wreck time. Its own clock goes on unless it is
    // 0.1 seconds or more off.
    const float time = told.progress * wreck_time(machine.kind);
    wreck_age(game, machine, before.alive, clock_follow(machine.death_time, time, 0.1f));
}

void joints_follow(const NewsClock& news, ChainBody& body, const std::vector<Vec3>& told) {
    Spine& spine = body.spine;
    // Joints are matched by place in the list, so a told body of another length is left out as a
    // whole.
    if (told.size() != spine.joints.size()) return;
    const bool is_known = body.courses.size() == told.size();
    body.courses.resize(told.size());
    for (size_t i = 0; i < told.size(); ++i) {
        // At the first news there is no course to go on from, so joint and course both start at
        // the told place. Later the joint stays where it is drawn and is led from there.
        if (!is_known) body.courses[i].told = spine.joints[i] = told[i];
        course_hear(body.courses[i], told[i], news, machines_ahead(news), spine.joints[i]);
    }
    spine.soft_pos = spine.joints;
    // The trail starts at the second joint. The list must not be empty here, which chain_follow
    // checks before it calls.
    spine.trail.assign(told.begin() + 1, told.end());
}

void chain_follow(const NewsClock& news, Machine& machine, const SnapBody& told) {
    ChainBody& body = *machine.body;
    // Taken before body_fields overwrites the vents. Bits that differ are vents that opened or
    // closed: 0b0101 against 0b0100 leaves bit 0, and only that vent's clock starts again.
    const uint8_t changed = body.vents_open ^ told.vents_open;
    body_fields(told, body, into_game);
    for (size_t vent = 0; vent < body.vent_change_time.size(); ++vent)
        if (changed >> vent & 1) body.vent_change_time[vent] = 0;
    if (machine.alive && !told.joints.empty()) joints_follow(news, body, told.joints);
}

// Machines are drawn on their way from earlier places, which lie in the order of their list.
void places_follow(std::vector<Vec3>& places, std::span<const Machine> machines,
                   std::span<const size_t> was) {
    // A machine may have changed its place in the list: if it was third, it takes the third of the
    // earlier places. A new one has an index past the end and starts from where it stands, so it
    // does not slide in from another's place.
    const std::vector<Vec3> before = std::exchange(places, {});
    for (size_t i = 0; i < machines.size(); ++i)
        places.push_back(was[i] < before.size() ? before[was[i]] : machines[i].pos);
}

void count_down(float& seconds) {
    seconds = std::max(seconds - TICK, 0.0f);
}

void chain_step(Machine& machine, const Level& level, float ahead) {
    ChainBody& body = *machine.body;
    Spine& spine = body.spine;
    // Only the first attack opens the mouth, from windup to recover, which relies on the order of
    // the states. Otherwise the time falls back to 0.
    const bool breathes = machine.attack.index == 0 && machine.state >= MachineState::windup &&
                          machine.state <= MachineState::recover;
    body.mouth_time = breathes ? body.mouth_time + TICK : 0;
    for (float& time : body.vent_change_time) time += TICK;
    body.body_clock += TICK;
    // A dead chain no longer follows the host's joints; its pieces are moved here instead.
    if (!machine.alive) return snake_body_pieces_update(machine, level, TICK);
    // Until joints_follow has given each joint a course, there is nothing to step along.
    if (!spine.pieces.empty() || spine.joints.size() != body.courses.size()) return;
    // Has to be copied before the joints move on, or the two would be the same.
    spine.prev_joints = spine.joints;
    for (size_t i = 0; i < spine.joints.size(); ++i)
        spine.joints[i] = course_step(body.courses[i], ahead);
    spine.soft_pos = spine.joints;
}

void told_machine_step(Game& game, Machine& machine) {
    const float ahead = machines_ahead(game.predict.news);
    MachineWalk& walk = machine.walk;
    count_down(machine.hurt.stun_time);
    count_down(machine.hurt.time);
    count_down(walk.turn_time);
    walk.stand_time += TICK;
    walk.life_clock += TICK;
    // It counts as walking until 0.1 seconds have passed without a step, so a short halt does not
    // break the clip. Only one that stands steps round as it turns. walk_step sets the time back
    // to 0 when it does move.
    walk.moved = machine.alive && walk.stand_time < WALK_PAUSE;
    walk.stepping = machine.alive && !walk.moved && walk.turn_time > 0;
    walk_step(machine, ahead);
    look_step(machine);
    machine.open_time = machine.closed ? 0 : std::min(machine.open_time + TICK, 1.0f);
    // Stops at the end of the state and waits there: the next state comes only from the host.
    machine.state_time = std::min(machine.state_time + TICK, machine.state_length);
    if (!machine.alive) wreck_age(game, machine, false, machine.death_time + TICK);
    if (machine.body) chain_step(machine, game.level, ahead);
    machine_clip_step(machine);
}

Titan titan_of(const SnapTitan& told) {
    Titan titan{.pos = told.pos, .course = {.told = told.pos}};
    titan_fields(told, titan, into_game);
    return titan;
}

void titan_follow(const NewsClock& news, Titan& titan, const SnapTitan& told) {
    const Titan before = titan;
    titan_fields(told, titan, into_game);
    // The told place goes into the course alone. The drawn place is put back, so the titan glides
    // there instead of jumping.
    titan.pos = before.pos;
    course_hear(titan.course, told.pos, news, machines_ahead(news), titan.pos);
    // titan_fields has overwritten these clocks, so the copy supplies their own time. With 1.23
    // here, a told 1.20 keeps 1.23, but a told 1.30 is taken over.
    for (const auto clock :
         {&Titan::phase_time, &Titan::walk_time, &Titan::volley_clock, &Titan::ring_time})
        titan.*clock = clock_follow(before.*clock, titan.*clock, 0.05f);
}

void told_titan_step(const TitanFight& fight, Titan& titan, float ahead) {
    titan_clocks_step(titan);
    titan.pos = course_step(titan.course, ahead);
    if (titan.volley != 0) titan.volley_clock += TICK;
    const auto kind = size_t(titan.kind);
    // Only a walking titan with a rig has a walk to run; the kind is checked against the list
    // before it is used as an index.
    if (titan.phase != TitanPhase::walk || kind >= fight.rigs.size() || !fight.rigs[kind]) return;
    // Goes round with the clip: with a length of 1.2, a time of 1.21 becomes 0.01. The lower bound
    // of 0.1 keeps the divisor from being zero.
    titan.walk_time = std::fmod(titan.walk_time + TICK, std::max(fight.rigs[kind]->walk_len, 0.1f));
}

}  // namespace

void snapshot_apply_machines(Game& game, const Snapshot& snap) {
    // Machines that the snapshot does not name stay in the old list and vanish with it.
    std::vector<Machine> before = std::exchange(game.machines, {});
    std::vector<size_t> was;  // the place of each in the list until now; of a new one its end
    for (const SnapMachine& told : snap.machines) {
        // The id alone is not enough: if kind, rank or size differ, it is built anew instead of
        // taking over clips and wounds that do not fit.
        const auto old = std::ranges::find_if(before, [&](const Machine& machine) {
            return machine.id == told.id && machine.kind == told.kind &&
                   machine.rank == told.rank && machine.giant == told.giant;
        });
        was.push_back(size_t(old - before.begin()));
        if (old == before.end()) {
            game.machines.push_back(machine_of(game, told));
        } else {
            game.machines.push_back(std::move(*old));
            // The old entry has been moved from. Without a kind, it cannot be matched a second
            // time.
            old->kind = MachineKind::none;
        }
        // New machines pass through here as well, since only this sets their state times, told
        // angles and course.
        machine_follow(game, game.machines.back(), told);
    }
    places_follow(game.previous.machines, game.machines, was);
    // Runs after all machines are in the list, because bodies are told apart from them and found
    // by id. One without its machine or chain is skipped.
    for (const SnapBody& told : snap.serpent_bodies) {
        const auto machine = std::ranges::find(game.machines, told.machine_id, &Machine::id);
        if (machine != game.machines.end() && machine->body)
            chain_follow(game.predict.news, *machine, told);
    }
}

void snapshot_apply_titans(Game& game, const Snapshot& snap, bool is_new_sector) {
    std::vector<Titan> before = std::exchange(game.titan.list, {});
    for (const SnapTitan& told : snap.titans) {
        const auto old = std::ranges::find_if(before, [&](const Titan& titan) {
            return titan.id == told.id && titan.kind == told.kind;
        });
        Titan titan = old == before.end() ? titan_of(told) : *old;
        // The ground shakes, but not from what a titan did before the guest came.
        if (!is_new_sector && titan.steps != told.steps) titan.since_step = 0;
        // Compared before titan_follow, which writes the told values over the old ones and would
        // hide the change.
        if (!is_new_sector && !titan.fallen && told.fallen) titan.since_fall = 0;
        titan_follow(game.predict.news, titan, told);
        game.titan.list.push_back(std::move(titan));
    }
    // A titan may have come in with this snapshot, so the rigs are made ready before they are
    // posed.
    titan_rigs_ensure(game);
    titan_rigs_pose(game);
}

void told_machines_step(Game& game) {
    for (Machine& machine : game.machines) told_machine_step(game, machine);
}

void told_titans_step(Game& game) {
    const float ahead = machines_ahead(game.predict.news);
    for (Titan& titan : game.titan.list) told_titan_step(game.titan, titan, ahead);
    // Posed once after all titans have moved, so the rigs fit this tick's places and walk times.
    titan_rigs_pose(game);
}
