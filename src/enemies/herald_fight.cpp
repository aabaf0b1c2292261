/*
 * Steps a boss titan whose attacks change as its split count goes through 0, 1 and 2. herald_step
 * advances the timers and the phase by one tick and queues bursts, shells and summons as
 * FightEvents, which herald_event then carries out on the Game. Waves take another path: a phase
 * stores kind, origin, heading and time of one ring in the titan, and herald_rings_step tests
 * marines and props against its growing radius. The attack counter links it all, since it picks
 * the next attack, varies the patterns and labels the hits of a ring.
 */
#include "enemies/herald_fight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/hazards.h"
#include "levels/world.h"

namespace {

using enum TitanPhase;

constexpr float TURN_RATE = TITAN_STATS[size_t(TitanKind::herald)].turn_rate;

// Its three forms: a bud with an eye, a core between circling plates, a bare core on legs.
size_t form_of(const Titan& titan) {
    // More than two splits still count as form 2, which keeps the result a valid index into
    // three-entry tables such as PAUSE.
    return std::min<size_t>(titan.splits, 2);
}

// Who fights it alone gets more time.
float calm(const Game& game) {
    // A factor on waiting times, so haste divides it. At haste 1 a lone marine gets 1.2, and at
    // haste 1.5 two marines get about 0.67.
    return (titan_marines_alive(game) > 1 ? 1 : 1.2f) / titan_haste(game);
}

void attack_end(const Game& game, Titan& titan) {
    constexpr std::array<float, 3> PAUSE{4.2f, 3.6f, 2.6f};
    titan_enter_phase(titan, idle);
    titan.attack_cooldown = PAUSE[form_of(titan)] * calm(game);
}

// Reads the counter before attack_begin raises it, so the first attack has turn 0. In form 1 turns
// 0 and 1 give a shockwave within 1150, anything else a charge. In form 2 turn 0 is a slam within
// 1050 and a barrage beyond, turn 1 a charge, turn 2 a barrage.
TitanPhase attack_choose(const Titan& titan, float distance) {
    const int turn = titan.attacks % 3;
    switch (form_of(titan)) {
        case 0:
            return charge;
        case 1:
            return distance > 1150 || turn == 2 ? charge : shockwave;
        default:
            if (turn == 1) return charge;
            return turn == 0 && distance < 1050 ? slam : barrage;
    }
}

void attack_begin(const TitanTurn& turn, float distance) {
    Titan& titan = turn.titan;
    const TitanPhase attack = attack_choose(titan, distance);
    // Raised before the ring starts, so that hits of the new ring carry another number than those
    // of the last one.
    ++titan.attacks;
    titan_enter_phase(titan, attack);
    if (attack == charge) titan_aim_begin(turn);
    if (attack != shockwave) return;
    // Uses the counter after the increment: 1 gives kind 1, 2 and 3 give kind 2, 4 and 5 give kind
    // 1 again.
    titan.ring_kind = titan.attacks & 2 ? 2 : 1;  // a tall wave or a low one
    // A negative time makes herald_ring return null, so a ring still running from an earlier
    // attack ends here and the new one does no harm during the windup.
    titan.ring_time = -9;                         // it comes with the blow
}

// Idle and walk share this step. It turns to the target, attacks when it can, and otherwise
// settles which of the two phases fits.
void rove_step(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    // Without a target the distance stays at its maximum, so form 2 keeps walking.
    float distance = std::numeric_limits<float>::max();
    if (turn.target) {
        const Vec2 way = ground(turn.target->pos) - ground(titan.pos);
        const float off = std::abs(angle_wrap(heading_of(way) - titan.yaw));
        distance = length(way);
        titan_turn_toward(titan, ground(turn.target->pos),
                          (1 + 0.6f * float(form_of(titan))) * TURN_RATE * titan_haste(turn.game));
        // An attack needs the cooldown run out, a target in sight, no volley under way and a
        // heading within 0.45 radians, about 26 degrees. Returning at once keeps the lines below
        // from replacing the new phase with idle or walk.
        if (titan.attack_cooldown <= 0 && turn.sees && titan.volley == 0 && off < 0.45f)
            return attack_begin(turn, distance);
    }
    const bool walks = form_of(titan) == 2 && distance > 480;
    const TitanPhase next = walks ? walk : idle;
    // Entered only on a change, so a phase that goes on is not started afresh each tick.
    if (titan.phase != next) titan_enter_phase(titan, next);
    if (walks) titan_move_step(turn);
}

void split_step(Titan& titan, const TitanRig& form, std::vector<FightEvent>& events) {
    // With splits at 1 the first stage's times apply, with 2 or more the second's.
    const size_t stage = form_of(titan) == 2 ? 1 : 0;
    if (titan_time_comes(titan, form.stage_event_times[stage]))
        events.push_back({.kind = FightEventKind::split_burst, .index = titan.splits});
    if (titan.phase_time < form.stage_lens[stage]) return;
    titan_enter_phase(titan, idle);
    titan.attack_cooldown = 1.6f;
    titan.route.clear();  // it walks about the place where it has risen
}

// Origin and heading are copied, so the titan can move and turn on without dragging the wave
// along.
void ring_begin(Titan& titan, Vec3 origin) {
    titan.ring_time = 0;
    titan.ring_origin = origin;
    titan.ring_yaw = titan.yaw;
}

// Finds the foot from the current pose and sets the point on the level's floor, so the ring
// spreads from where the foot lands and not from the titan's centre.
void stamp(const Level& level, Titan& titan, const TitanForm& form,
           std::vector<FightEvent>& events) {
    const auto pose = titan_pose_clips(titan, *form.form, *form.rig);
    const Vec3 foot = titan_foot_point(titan, *form.form, pose, *form.rig);
    titan.step_point = at_height(foot, level_floor_at(level, ground(foot)));
    titan.ring_kind = 3;
    ring_begin(titan, titan.step_point);
    ++titan.steps;
    titan.since_step = 0;
    events.push_back({.kind = FightEventKind::footfall, .point = titan.step_point});
    events.push_back({.kind = FightEventKind::slam, .point = titan.step_point});
}

// Charge leads to fire and fire to recover. The cases that break reach attack_end once their time
// is over; those that return choose their next phase themselves or stay as they are.
void phase_step(const TitanTurn& turn, std::vector<FightEvent>& events) {
    Titan& titan = turn.titan;
    const TitanRig& rig = *turn.form.form;
    const float length = titan.phase == recover ? 0.5f : titan_phase_length(rig, titan.phase);
    const bool is_over = titan.phase_time >= length;
    switch (titan.phase) {
        case idle:
        case walk:
            return rove_step(turn);
        case charge:
            if (is_over) titan_enter_phase(titan, fire);
            return;
        case fire:
            if (is_over) titan_enter_phase(titan, recover);
            return;
        case split:
            return split_step(titan, rig, events);
        case shockwave:
            // The ring starts at the moment of the blow within the phase, not when the phase
            // begins.
            if (titan_time_comes(titan, rig.sweep_hit_time)) ring_begin(titan, titan.pos);
            break;
        case slam:
            if (titan_time_comes(titan, rig.slam_hit_time))
                stamp(turn.game.level, titan, turn.form, events);
            break;
        case barrage:
            if (titan_time_comes(titan, rig.salvo_shot_time))
                events.push_back({.kind = FightEventKind::barrage});
            break;
        case recover:
            break;
        case open:
        case salvo:
        case close:
        case dead:
            return;
    }
    if (is_over) attack_end(turn.game, titan);
}

// --- What it causes

void split_burst(Game& game, const Titan& titan, float height) {
    for (int seam = 0; seam < 8; ++seam) {
        // Eight bursts 45 degrees apart, each 120 out from the middle and at 0.45 of the height.
        const Vec2 way = heading_direction(0.2f + float(seam) * PI / 4) * 120;
        particles_burst(game, titan.pos + at_height(way, 0.45f * height), 10, 0xFF7A28, 320, 1.4f);
    }
    particles_burst(game, raised(titan.pos, 20), 40, 0x3A3430, 420, 3.6f);
    debris_blow(game, raised(titan.pos, 0.4f * height), 700, 260, 0);
}

void shells_rain(Game& game, const Titan& titan) {
    std::vector<Vec2> places;
    for (const Player& marine : game.players) {
        if (!marine.alive) continue;
        places.push_back(ground(marine.pos));
        for (int i = 1; i <= 4; ++i) {
            const float angle = float(i) * PI / 2 + 0.9f * float(titan.attacks);
            places.push_back(ground(marine.pos) + heading_direction(angle) * 170);
        }
    }
    for (const Vec2 place : places) titan_drop_shell(game, place);
}

// Marines out of the fight keep their 300 of distance too, as alive is not asked here. The spot
// must also be dry and have room for a circle of radius 30.
bool summon_spot_is_free(const Game& game, Vec2 spot) {
    const bool near_marine = std::ranges::any_of(game.players, [&](const Player& marine) {
        return length(ground(marine.pos) - spot) < 300;
    });
    return !near_marine && !world_cell_is_wet(game.level, world_cell_at(spot)) &&
           world_circle_fits(game.level, spot, 30, level_floor_at(game.level, spot), false);
}

void summon_machine(Game& game, const Titan& titan, MachineKind kind, Vec2 spot) {
    Machine machine = machine_new(kind, spot, game);
    // Cycles 0 and 1 give rank 0, cycle 2 gives 1, and later ones 2. Raising the cycle to at least
    // 1 first keeps the unsigned subtraction from wrapping.
    const auto rank = MachineRank(std::min(std::max(game.cycle, 1u) - 1, 2u));
    machine_set_strength(machine, rank, false, game.cycle);
    // Body and legs get the same heading, toward the titan, so the machine starts without a twist.
    machine.yaw = machine.move_yaw = heading_of(ground(titan.pos) - spot);
    particles_burst(game, raised(machine.pos, 10), 16, 0x3A3430, 220, 2.4f);
    game.machines.push_back(std::move(machine));
    ++game.machines_spawned;
}

// A few at a time, never onto a marine.
void summon(Game& game, const Titan& titan) {
    const auto near = std::ranges::count_if(game.machines, [&](const Machine& machine) {
        return machine.alive && length(ground(machine.pos) - ground(titan.pos)) < 2600;
    });
    // One or two by the number of living marines, but no more than fill up to five nearby: two
    // marines with four machines near get one. The subtraction is signed, so more than five near
    // gives 0 and not a huge size_t.
    const size_t wanted =
        std::min(clamp(titan_marines_alive(game), 1, 2), size_t(std::max<ptrdiff_t>(5 - near, 0)));
    size_t called = 0;
    for (int attempt = 0; attempt < 24 && called < wanted; ++attempt) {
        // Spots follow from the counters without a random draw, at 640, 730 or 820 from the titan.
        // After 24 tries it makes do with what it has placed.
        const float angle = 0.83f * float(5 * titan.attacks + 7 * attempt);
        const float distance = 640 + 90 * float(attempt % 3);
        const Vec2 spot = ground(titan.pos) + heading_direction(angle) * distance;
        if (!summon_spot_is_free(game, spot)) continue;
        // The count goes up only for a free spot, so two machines called together are one of each
        // kind.
        const bool odd = (titan.attacks + called++) % 2;
        summon_machine(game, titan, odd ? MachineKind::stalker : MachineKind::grey, spot);
    }
}

// --- The rings that run over the floor

// Props stop the wave when they stand high enough between its start and the marine.
bool prop_shields(const Game& game, Vec3 from, Vec3 to) {
    const Vec2 way = ground(to) - ground(from);
    return std::ranges::any_of(game.level.props, [&](const Prop& prop) {
        const float top = level_floor_at(game.level, prop.pos) + prop.height;
        if (!prop.standing || top < std::min(from.y, to.y)) return false;
        // How far along the line the prop stands, 0 at the start and 1 at the marine. On a line
        // from (0, 0) to (400, 0), a prop at (100, 20) has share 0.25 and lies 20 off, so a radius
        // of 30 blocks if it is tall enough. The lower bound on the divisor covers a line of no
        // length.
        const float share = dot(prop.pos - ground(from), way) / std::max(dot(way, way), 0.0001f);
        return share > 0.02f && share < 0.98f &&
               length(prop.pos - (ground(from) + way * share)) < prop.radius;
    });
}

bool ring_strikes(const Game& game, const Titan& titan, const HeraldRing& ring,
                  const Player& marine) {
    const Vec2 origin = ground(titan.ring_origin), at = ground(marine.pos);
    // At least 1, because the start point below is found by dividing by it.
    const float distance = std::max(length(at - origin), 1.0f);
    // The wave is a band reaching 44 to either side of its radius, limited in angle by ring.half
    // around the stored heading.
    if (std::abs(distance - herald_ring_radius(titan, ring)) > 44) return false;
    const float aside = std::abs(angle_wrap(heading_of(at - origin) - titan.ring_yaw));
    if (aside > ring.half) return false;

    const float floor = level_floor_at(game.level, at);
    // Kind 2 cannot be jumped: it spares only those within 260 of its origin. The other kinds miss
    // whoever has their feet more than 18 above the floor.
    const bool avoids = titan.ring_kind == 2 ? distance < 260 : marine_feet(marine).y > floor + 18;
    if (avoids) return false;
    const Vec2 start = origin + (at - origin) * (ring.starts_off / distance);
    const Vec3 from = at_height(start, level_floor_at(game.level, start) + ring.clearance);
    const Vec3 to = at_height(at, floor + ring.clearance);
    return world_line_clear(game.level, from, to) && !prop_shields(game, from, to);
}

void ring_hits_marines(Game& game, const Titan& titan, const HeraldRing& ring) {
    auto& hits = game.titan.ring_hits;
    // Keeps only the records of this titan's current attack number. As the band stays over a
    // marine for several ticks, the record is what stops it from hurting them in each one.
    std::erase_if(hits, [&](const RingHit& hit) {
        return hit.titan != titan.id || hit.ring != titan.attacks;
    });
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const bool was_hit = std::ranges::count(hits, marine.id, &RingHit::marine) > 0;
        if (!marine.alive || was_hit || !ring_strikes(game, titan, ring, marine)) continue;
        hits.push_back({titan.id, titan.attacks, marine.id});
        player_take_damage(game, i, ring.damage);
        marine_shove(marine, way_to(ground(titan.ring_origin), ground(marine.pos)), 300, 160);
    }
}

void ring_breaks_props(Game& game, const Titan& titan, const HeraldRing& ring) {
    auto& hits = game.titan.ring_prop_hits;
    std::erase_if(hits, [&](const RingPropHit& hit) {
        return hit.titan != titan.id || hit.ring != titan.attacks;
    });
    for (size_t i = 0; i < game.level.props.size(); ++i) {
        const Prop& prop = game.level.props[i];
        const float distance = length(prop.pos - ground(titan.ring_origin));
        // Neither the heading nor cover counts for props, just the distance, widened by the prop's
        // own radius.
        const bool reaches =
            std::abs(distance - herald_ring_radius(titan, ring)) < prop.radius + 30;
        const bool was_hit = std::ranges::count(hits, i, &RingPropHit::prop) > 0;
        // Pylons are left out, so a stomp does not damage them.
        if (!prop.standing || !reaches || was_hit || list_has(game.level.pylons, i)) continue;
        hits.push_back({titan.id, titan.attacks, i});
        prop_take_hit(game, i, 400);
    }
}

}  // namespace

float herald_ring_radius(const Titan& titan, const HeraldRing& ring) {
    return ring.begins + ring.speed * titan.ring_time;
}

// The ring in progress, or null when the titan is dead, the time is negative or the radius has
// reached its end. Kinds count from 1, with 0 for none, hence the minus one in the table index.
const HeraldRing* herald_ring(const Titan& titan) {
    const bool runs = titan.alive && titan.ring_kind > 0 &&
                      titan.ring_kind <= HERALD_RINGS.size() && titan.ring_time >= 0;
    if (!runs) return nullptr;
    const HeraldRing& ring = HERALD_RINGS[titan.ring_kind - 1];
    return herald_ring_radius(titan, ring) < ring.ends ? &ring : nullptr;
}

void herald_step(const TitanTurn& turn, std::vector<FightEvent>& events) {
    Titan& titan = turn.titan;
    const Game& game = turn.game;
    // Counted down before phase_step, so an attack can begin in the very tick in which the pause
    // runs out.
    titan.attack_cooldown -= TICK;
    if (titan.splits == 0 && titan.phase != split) {
        titan.summon_timer -= TICK;
        // The timer runs on below zero while no target is in sight, so the call comes as soon as
        // one is seen.
        if (titan.summon_timer <= 0 && turn.sees) {
            events.push_back({.kind = FightEventKind::summon});
            titan.summon_timer = 20 * calm(game);
        }
    }
    phase_step(turn, events);

    // Checked after phase_step, so a charge begun in this tick already turns and tracks.
    const bool beams = titan.phase == charge || titan.phase == fire || titan.phase == recover;
    if (beams && turn.target) {
        titan_turn_toward(titan, ground(turn.target->pos), 1.2f * TURN_RATE);
        titan_aim_track(turn, (0.8f + 0.25f * float(form_of(titan))) * titan_haste(game));
    }
    // Volleys run beside the other phases in this form, and rove_step holds back the next attack
    // until they end. A lone marine at haste 1 gets a factor of 1.2 * 1.5 = 1.8.
    if (titan.splits == 1)
        titan_volley_step(turn, calm(game) * (titan_marines_alive(game) > 1 ? 1 : 1.5f), events);
}

void herald_event(Game& game, size_t index, const FightEvent& event) {
    const Titan& titan = game.titan.list[index];
    switch (event.kind) {
        case FightEventKind::split_burst:
            return split_burst(game, titan, titan_form(game, titan).form->rig_height);
        case FightEventKind::slam:
            particles_burst(game, raised(event.point, 6), 36, 0x3A3430, 380, 3.4f);
            return debris_blow(game, event.point, 420, 320, 0);
        case FightEventKind::barrage:
            return shells_rain(game, titan);
        case FightEventKind::summon:
            return summon(game, titan);
        // Other kinds, such as the footfall that stamp queues, have no effect here.
        default:
            return;
    }
}

void herald_rings_step(Game& game) {
    for (const Titan& titan : game.titan.list) {
        const HeraldRing* const ring = herald_ring(titan);
        if (!ring) continue;
        ring_hits_marines(game, titan, *ring);
        // Props come after marines, so one that falls in this tick has still given cover in it.
        // Once it no longer stands, prop_shields passes it over.
        if (titan.ring_kind == 3) ring_breaks_props(game, titan, *ring);
    }
}
