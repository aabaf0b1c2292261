/*
 * Runs a serpent as a state machine, one state's step per call of serpent_step. On the surface it
 * goes from ready through windup, attack and recover back to ready; a dive takes it through
 * undeploy, hold, deploy and leap to ready again. The steps move the head and set the pose of the
 * front and tail, and report blows and broken ground through step_event. surface_point is shared
 * by the underground states and must be empty when a dive starts and when the search for an exit
 * starts. serpent_vents_step runs beside this, opening vents on segments that are out of the
 * ground and making the body limp at broken ones.
 */
#include <algorithm>
#include <bit>
#include <cmath>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/snakes_states.h"
#include "levels/world.h"

// A serpent roams around its home, dives, comes up near its target, and breathes fire, drills or
// beats with its tail in between.

namespace {

using enum MachineState;

constexpr size_t MOST_SURFACINGS = 4;

// Each broken vent makes it faster.
float broken_vents(const Machine& machine) {
    return float(std::popcount(uint8_t(machine.parts.broken_zones & 0b11111)));
}

float fury(const Machine& machine) {
    // From 1 with no broken vent to 1.45 with five.
    return 1 + 0.09f * broken_vents(machine);
}

float serpent_pace(const Machine& machine) {
    return fury(machine) * machine_tier_factor(machine);
}

bool has_ended(const Machine& machine) {
    return machine.state_time >= machine.state_length;
}

void ease(float& value, float goal, float share) {
    value = mix(value, goal, share);
}

void tail_rest(ChainBody& body, float share) {
    for (float& swing : body.tail_whip) swing *= share;
}

void surfacing_add(ChainBody& body, Vec3 point) {
    auto& surfacings = body.recent_surfacings;
    // The oldest stands first and makes room. serpent_surface_ok refuses places near those that
    // remain.
    if (surfacings.size() >= MOST_SURFACINGS) surfacings.erase(surfacings.begin());
    surfacings.push_back({point});
}

// --- On the surface

// Around the place where it has seen somebody, then straight at whom it hunts.
Vec2 roam_goal(const Machine& machine, const ChainSense& sense) {
    const ChainBody& body = *machine.body;
    // In every 15 seconds of its clock, the last 5 go straight at the target: at 12 seconds, 12 /
    // 5 gives 2.
    if (truncate_to<int>(body.body_clock / 5) % 3 == 2) return ground(sense.target);
    Vec2 goal = machine.sight.last_seen.value_or(ground(sense.target));
    const Vec2 from_home = goal - machine.home;
    // A place far from home is pulled in to 690 from it, so that a circle of 360 around it reaches
    // no further than 1050, short of the leash of 1150.
    if (length(from_home) > 920) goal = machine.home + from_home * (690 / length(from_home));
    // The goal lies on the circle 0.9 radians on from the serpent's own bearing, so it moves ahead
    // as the serpent approaches and leads it round.
    const float angle = heading_of(ground(body.head_point) - goal) + 0.9f * body.side;
    return goal + heading_direction(angle) * 360;
}

void serpent_windup(Machine& machine, uint8_t index, Vec3 target) {
    ChainBody& body = *machine.body;
    // Must be set before the current attack is asked for its times.
    machine.attack.index = index;
    body.lunge_point = target;
    body.struck.clear();
    const float usual = machine_current_attack(machine).windup_time;
    const float shortened = usual / (1 + 0.06f * broken_vents(machine));
    // Broken vents shorten the warning, but it keeps at least 85 percent of the usual time or of
    // 0.9 seconds, whichever is less: a usual 2 seconds can't drop below 0.765.
    machine_enter_state(
        machine, windup,
        std::max(chain_windup_length(machine, shortened), 0.85f * std::min(usual, 0.9f)));
}

// The order of the tests is the order of preference. With the target straight ahead at 200 it
// drills if that has cooled down, else it breathes fire. Empty means that no attack fits now.
std::optional<uint8_t> serpent_pick_attack(const Machine& machine, float distance, float bearing,
                                           const Level& level) {
    const Spine& spine = machine.body->spine;
    const auto& cooldowns = machine.attack.cooldowns;
    const auto& seen = machine.sight.last_seen;
    const float off = std::abs(angle_wrap(bearing - machine.body->head_heading));
    const size_t tail = spine.segment_lengths.size() - 1;
    const bool near_tail = seen && length(*seen - ground(spine.joints[tail])) < 360;
    // The tail strikes only after two vents are broken, and only while its last segment is out of
    // the ground.
    if (near_tail && broken_vents(machine) >= 2 && cooldowns[2] <= 0 &&
        spine_segment_above_floor(spine, tail, level))
        return 2;
    if (off < 0.6f && distance > 120 && distance < 330 && cooldowns[1] <= 0) return 1;
    if (off < 1.3f && distance > 140 && distance < 1150 && cooldowns[0] <= 0) return 0;
    return {};
}

void roam_step(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    body_rear(body, 0, 0, 0.05f);
    // Asleep, it does no more than lower its front.
    if (!machine.awake) return;
    tail_rest(body, 0.92f);
    ease(body.head_pitch, 0, 1.0f / 12);
    // The time on the surface counts only while the segment of the last vent is out, so a serpent
    // still crawling from its hole doesn't use it up.
    if (spine_segment_above_floor(body.spine, vent_segment(SERPENT_VENTS - 1), game.level))
        body.surface_time += TICK;

    // The side changes every 11 seconds, and with it the direction of its circling and of its
    // turns away from obstacles.
    body.side = truncate_to<int>(body.body_clock / 11) % 2 == 0 ? 1 : -1;
    const float pace = serpent_pace(machine);
    const Vec2 way = roam_goal(machine, sense) - ground(body.head_point);
    const float weave = 0.35f * sine(1.3f * body.slither_phase);
    body_turn_toward(body, heading_of(way) + weave, 1.9f * pace);
    serpent_move(machine, game.level, machine_speed(machine) * fury(machine) * game.pace * TICK);

    if (machine.attack.ready_in > 0) return;
    // Tested before the attacks, so a dive that is due isn't put off by a target in view.
    if (body.surface_time > 7 / pace) {
        // dive_step takes an empty point to mean that the head hasn't broken the floor yet.
        body.surface_point.reset();
        machine.tactic.squad_signal = SquadAlertKind::target_lost;
        machine_enter_state(machine, undeploy, 4 * timings_of(machine.kind).undeploy_length);
    } else if (sense.sees) {
        const auto index = serpent_pick_attack(machine, sense.distance, sense.yaw, game.level);
        if (index) serpent_windup(machine, *index, sense.target);
    }
}

void alert_step(Machine& machine, const ChainSense& sense) {
    body_rear(*machine.body, 0.9f, 0.7f, 0.05f);
    body_turn_toward(*machine.body, sense.yaw, 1.2f);
    if (!has_ended(machine)) return;
    machine.attack.ready_in = 0.4f;
    // The short pause set before this keeps it from attacking or diving at once.
    machine_enter_state(machine, ready, 0);
}

// --- Attacks

void breath_step(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    const float progress = machine_progress(machine);
    body.mouth_time += TICK;
    if (machine.state == recover) return body_rear(body, 0.2f, 0.1f, 2.5f * TICK);
    body_rear(body, 0.75f, 0.55f, 0.05f);
    if (machine.state == windup) {
        body.lunge_point = sense.target;
        body_turn_toward(body, sense.yaw, 1);
        // It creeps forward at 0.4 of its speed, slowing to a stop halfway through the windup.
        const float creep = 0.4f * std::max(1 - 2 * progress, 0.0f);
        return serpent_move(machine, game.level, creep * machine_speed(machine) * game.pace * TICK);
    }
    // The aim sweeps across the target during the attack, from 0.35 radians on one side of it to
    // 0.35 on the other.
    body_turn_toward(body, sense.yaw + 0.7f * (progress - 0.5f), 1.4f);
    const auto& times = machine_current_attack(machine).event_times;
    // events_fired moves past every time that has been reached, so no event fires twice.
    while (machine.events_fired < times.size() && progress >= times[machine.events_fired])
        machine.step_event = {.kind = StepEventKind::attack, .index = machine.events_fired++};
}

void drill_step(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    if (machine.state == recover) return body_rear(body, 0, 0, 1.0f / 15);
    if (machine.state == windup) {
        // The point follows the target during the windup only. The charge then heads for where the
        // target last was, and one who steps aside is not followed.
        body.lunge_point = sense.target;
        body_rear(body, 0.6f, 0.75f, 1.0f / 15);
        return body_turn_toward(body, sense.yaw, 2.2f);
    }
    body_rear(body, 0, 0, 1.0f / 6);
    body_turn_toward(body, heading_of(ground(body.lunge_point) - ground(body.head_point)), 1.5f);
    serpent_move(machine, game.level,
                 machine_current_attack(machine).lunge_speed * game.pace * TICK);
    // Reported on every tick of the charge, unlike the timed events of the breath.
    machine.step_event = {.kind = StepEventKind::attack};
}

// It draws the tail back to one side, trembling, and lashes out to the other.
void tail_step(Machine& machine) {
    ChainBody& body = *machine.body;
    const float progress = machine_progress(machine);
    if (machine.state == recover) return tail_rest(body, 0.85f);
    if (machine.state == windup) {
        const float tremble = 0.06f * progress * sine(38 * body.body_clock);
        // The windup ends with the tail at -0.9 to its side and raised by 0.6. The lash starts
        // from that same -0.9 and ends at 1.7, so the tail doesn't jump sideways between the
        // states.
        body.tail_whip = {tremble - 0.9f * progress * body.side, 0.6f * progress};
        return;
    }
    body.tail_whip = {(2.6f * progress - 0.9f) * body.side, 0.6f * (1 - progress) + 0.1f};
    machine.step_event = {.kind = StepEventKind::attack};
}

void attack_advance(Game& game, Machine& machine) {
    const MachineAttack& chosen = machine_current_attack(machine);
    MachineFight& fight = machine.attack;
    if (machine.state == windup) {
        machine.body->struck.clear();
        // Five broken vents shorten the attack to about 83 percent, as the root of 1.45 is 1.2.
        const float haste = attack_speed_factor(machine) / std::sqrt(fury(machine));
        return machine_enter_state(machine, attack, chosen.attack_time * haste);
    }
    if (machine.state == attack) return machine_enter_state(machine, recover, chosen.reload_time);
    // Reached at the end of recover, so the cooldown and the pause count from there and not from
    // the blow.
    fight.cooldowns[fight.index] = chosen.slot_cooldown / fury(machine);
    fight.ready_in = chain_attack_pause(game, machine);
    machine_enter_state(machine, ready, 0);
}

void attack_step(Game& game, Machine& machine, const ChainSense& sense) {
    if (machine.attack.index == 0)
        breath_step(game, machine, sense);
    else if (machine.attack.index == 1)
        drill_step(game, machine, sense);
    else
        tail_step(machine);
    // Comes after the step, so the pose of the state's last tick is still set before the state
    // changes.
    if (has_ended(machine)) attack_advance(game, machine);
}

// --- Under the ground

void dive_step(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    body_rear(body, 0, 0, 1.0f / 15);
    tail_rest(body, 0.9f);
    // The nose tips down gradually, and as the head moves along its view, the path curves into the
    // ground.
    ease(body.head_pitch, -0.95f, 2.2f * TICK);
    Vec3& head = body.head_point;
    const float step = 450 * serpent_pace(machine) * game.pace * TICK;
    head += view_direction(body.head_heading, body.head_pitch) * step;
    machine.walk.moved = true;

    const float floor = level_floor_at(game.level, ground(head));
    // True only once in a dive, since the point is filled here. The hole is also remembered so
    // that the serpent won't come up beside it.
    if (head.y < floor && !body.surface_point) {
        body.surface_point = at_height(head, floor);
        surfacing_add(body, *body.surface_point);
        machine.step_event = {.kind = StepEventKind::broke_through};
    }
    // At its full depth the head levels out and turns to the target, while the body is still being
    // drawn in behind it.
    if (head.y < floor - SERPENT_DEPTH) {
        head.y = floor - SERPENT_DEPTH;
        body.head_pitch = 0;
        body_turn_toward(body, sense.yaw, 1.6f);
    }
    // The dive ends when the last segment is under, however long that takes; the length of the
    // state plays no part here.
    if (!body_all_below_floor(body, game.level)) return;
    machine.closed = true;
    // Emptied so that burrowed_step chooses a new exit instead of going back to this hole.
    body.surface_point.reset();
    body.struck.clear();
    const float length = timings_of(machine.kind).hold_length;
    // Between 0.7 and 1.3 times the usual stay, so its return can't be timed exactly.
    machine_enter_state(machine, hold, (0.7f + 0.6f * random_unit(game.rng)) * length);
}

// Near where it last saw somebody, else somewhere on the way from its home, else there.
Vec2 surface_choose(Game& game, const Machine& machine, Vec2 seen) {
    const auto draw = [&] { return random_unit(game.rng); };
    const auto serves = [&](Vec2 point) {
        return serpent_surface_ok(game, *machine.body, machine.home, point);
    };
    for (int i = 0; i < 12; ++i) {
        const Vec2 direction = heading_direction(draw() * TAU);
        // The first try lies 30 to 80 from the place, the others 85 to 335, each wider than the
        // last.
        const Vec2 point = seen + direction * (i == 0 ? 30 + 50 * draw() : 60 + 25 * float(i));
        if (serves(point)) return point;
    }
    const Vec2 way = seen - machine.home;
    const float reach = std::min(length(way), 977.5f);
    for (int i = 0; i < 24; ++i) {
        const float yaw = heading_of(way) + 1.2f * (draw() - 0.5f);
        // Tries from the far end inward, within 0.6 radians of the direction from home, the last
        // at a 24th of the reach.
        const Vec2 point = machine.home + heading_direction(yaw) * (reach * (1 - float(i) / 24));
        if (serves(point)) return point;
    }
    // Home is taken without the test, so that there is a place in any case.
    return machine.home;
}

float rise_length(const Machine& machine) {
    const float usual = timings_of(machine.kind).deploy_length;
    const float shortened = usual / (1 + 0.06f * broken_vents(machine));
    // At least 1.2 seconds, however many vents are broken, so the stirring ground gives a warning.
    return std::max({chain_windup_length(machine, shortened), 0.85f * std::min(usual, 0.9f), 1.2f});
}

void burrowed_step(Game& game, Machine& machine) {
    ChainBody& body = *machine.body;
    const auto& seen = machine.sight.last_seen;
    // It stays under until its time is over, it is awake and it has seen somebody. The exit is
    // chosen once and then kept.
    if (!body.surface_point && machine.awake && seen && has_ended(machine)) {
        const Vec2 point = surface_choose(game, machine, *seen);
        body.surface_point = at_height(point, level_floor_at(game.level, point));
    }
    if (!body.surface_point) return;
    const Vec2 way = ground(*body.surface_point) - ground(body.head_point);
    const float distance = length(way);
    // Very close to the exit the direction means little, so the heading stays.
    if (distance > 1) body.head_heading = heading_of(way);
    // Limited to the distance left, so that it can't overshoot and swing back.
    const float step = std::min(640 * serpent_pace(machine) * TICK, distance);
    const Vec2 to = ground(body.head_point) + heading_direction(body.head_heading) * step;
    body.head_point = at_height(to, level_floor_at(game.level, to) - SERPENT_DEPTH);
    ease(body.head_pitch, 0, 1.0f / 15);
    machine.walk.moved = true;
    if (distance < 30) machine_enter_state(machine, deploy, rise_length(machine));
}

// The ground stirs; then it bursts out.
void rise_step(Game& game, Machine& machine, const ChainSense& sense) {
    ChainBody& body = *machine.body;
    ease(body.head_pitch, 1.2f, 0.05f);
    if (!has_ended(machine)) return;
    const Vec2 point = ground(body.surface_point.value_or(body.head_point));
    const float floor = level_floor_at(game.level, point);
    // deploy starts as soon as the head is within 30 of the exit, so here it is put exactly
    // beneath it.
    body.head_point = at_height(point, floor - SERPENT_DEPTH);
    // With the target almost on top of the hole, it keeps the heading it came with.
    if (length(ground(sense.target) - point) > 40)
        body.head_heading = heading_of(ground(sense.target) - point);
    body.lunge_point = sense.target;
    surfacing_add(body, at_height(point, floor));
    body.surface_time = 0;
    machine.closed = false;
    machine.step_event = {.kind = StepEventKind::broke_through};
    machine_enter_state(machine, leap, 1.35f / std::sqrt(serpent_pace(machine)));
}

// In a high arc out of the ground and down onto the floor.
void eruption_step(Game& game, Machine& machine) {
    constexpr float REACH = 300;
    ChainBody& body = *machine.body;
    const Vec2 hole = ground(body.surface_point.value_or(body.head_point));
    const float floor = level_floor_at(game.level, hole);
    const float climb = SERPENT_DEPTH + body.spine.thickness;
    const float ceiling = world_ceiling_at(game.level, world_cell_at(hole));
    const float room = ceiling - segment_radius(body.kind, SegmentKind::head) - 30;
    // At half time the sine is 1 and half the climb is done; what remains up to the ceiling is the
    // height left for the arc, held between 60 and 420.
    const float arc = clamp(room - (floor - SERPENT_DEPTH + climb / 2), 60, 420);
    const float time = machine_progress(machine);
    // Grows with the square of time, 75 at half time and 300 at the end, so it leaves the hole
    // steeply.
    Vec2 to = hole + heading_direction(body.head_heading) * (REACH * time * time);
    // A wall stops it: inside it would be stuck.
    if (!world_circle_fits(game.level, to, 53, level_floor_at(game.level, to), false))
        to = ground(body.head_point);
    body.head_point = at_height(to, floor - SERPENT_DEPTH + time * climb + arc * sine(PI * time));
    // The slope of the path, from the rates of change of height and distance. At time 0 the
    // distance doesn't change yet, so the head points straight up.
    body.head_pitch = arc_tangent(climb + PI * arc * cosine(PI * time), 2 * REACH * time);
    if (!has_ended(machine)) return;
    // The floor where it lands may differ from the floor at the hole, which the arc was reckoned
    // from.
    body.head_point.y = level_floor_at(game.level, to) + body.spine.thickness;
    body.surface_point.reset();
    machine.attack.ready_in = 0.6f;
    machine_enter_state(machine, ready, 0);
}

// The body hangs limp around its broken vents.
void limpness_set(const Machine& machine, Spine& spine) {
    // Cleared first, so that the values follow the vents that are broken now.
    std::ranges::fill(spine.limpness, 0.0f);
    for (size_t vent = 0; vent < SERPENT_VENTS; ++vent) {
        if (!(machine.parts.broken_zones >> vent & 1)) continue;
        const size_t segment = vent_segment(vent);
        // The neighbours are set without a test, so a vent must not sit on the first or last
        // segment. Any of these values frees the joints there from the limit in bends_hold.
        spine.limpness[segment - 1] = spine.limpness[segment + 1] = 0.55f;
        spine.limpness[segment] = 0.9f;
    }
}

}  // namespace

void serpent_step(Game& game, Machine& machine, const ChainSense& sense) {
    // A serpent put into ready while underground must not roam there; it goes back to waiting
    // under the floor.
    if (machine.closed && machine.state == ready)
        machine_enter_state(machine, hold, timings_of(machine.kind).hold_length);
    switch (machine.state) {
        case ready:
            return roam_step(game, machine, sense);
        case alert:
            return alert_step(machine, sense);
        case windup:
        case attack:
        case recover:
            return attack_step(game, machine, sense);
        case undeploy:
            return dive_step(game, machine, sense);
        case hold:
            return burrowed_step(game, machine);
        case deploy:
            return rise_step(game, machine, sense);
        case leap:
            return eruption_step(game, machine);
        // A serpent has no step for these states, so it leaves them at once.
        case aim:
        case beam:
        case roll:
        case crouch:
        case land:
        case dash:
        case charge:
            return machine_enter_state(machine, ready, 0);
    }
}

void serpent_vents_step(Machine& machine, const Level& level) {
    ChainBody& body = *machine.body;
    const bool shut = !machine.alive || machine.state == deploy || machine.state == hold ||
                      machine.state == undeploy;
    for (size_t vent = 0; vent < SERPENT_VENTS; ++vent) {
        float& exposure = body.vent_exposure[vent];
        float& since_change = body.vent_change_time[vent];
        const bool is_out = spine_segment_above_floor(body.spine, vent_segment(vent), level);
        // Going under starts the count again, so a vent must be out for 0.9 seconds without a
        // break before it opens.
        exposure = is_out ? exposure + TICK : 0;
        since_change += TICK;
        const bool broken = machine.parts.broken_zones >> vent & 1;
        const bool open = body.vents_open >> vent & 1;
        const bool wants_open = !shut && !broken && exposure > 0.9f;
        // Only opening waits for the time of the last change to pass. Closing happens at once, for
        // instance when it dives or dies.
        if (open == wants_open || (wants_open && since_change <= VENT_MOVE_TIME)) continue;
        // Flips the bit, which is known here to differ from what is wanted.
        body.vents_open ^= uint8_t(1 << vent);
        since_change = 0;
    }
    limpness_set(machine, body.spine);
}
