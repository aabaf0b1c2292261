/*
 * Turns what threatens the marine into a single step aside and perhaps a jump. Machines, shots,
 * meteors, loads and fires each add a weighted push to one shared sum, so several dangers pull
 * together or cancel out. The sum is then blended with the move already planned, and the first
 * passable direction near it replaces that move. The planned move must therefore be in the
 * steering before this runs.
 */
#include "bot/bot_threats.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "base/tables.h"
#include "base/trig.h"
#include "bot/bot_move.h"
#include "bot/bot_sight.h"
#include "enemies/enemies.h"
#include "enemies/enemies_states.h"
#include "game/pools.h"
#include "game/shots.h"
#include "levels/world.h"

namespace {

// What drives the marine from its place.
struct Danger {
    Vec2 at{};             // where it stands
    float feet = 0;        // the height of its feet
    // The line tests multiply by it, so its sign decides the side. It comes from the bot's strafe
    // sign.
    float usual_side = 1;  // 1 or -1: where it goes when either side would do
    // The sum of unit directions times their weights. Its length tells how urgent it is to move.
    Vec2 push{};
    bool jump = false;
};

Vec2 unit_of(Vec2 way) {
    // The lower bound avoids a division by zero; a zero vector stays zero.
    return way * (1 / std::max(length(way), 0.01f));
}

void flee(Danger& danger, Vec2 from, float weight) {
    // On the very spot of the danger there is no direction, and this adds nothing.
    danger.push += unit_of(danger.at - from) * weight;
}

// The same from where something will strike. There is a way out of its very middle too.
void flee_strike(Danger& danger, Vec2 from, float weight) {
    const Vec2 way = danger.at - from;
    // Within 3 units the direction means little, so the usual side is taken, tilted a little to
    // avoid a pure sidestep along one axis.
    danger.push += unit_of(length(way) > 3 ? way : Vec2{danger.usual_side, 0.3f}) * weight;
}

// The direction from a line to the marine. On the line, or as near as that, either side would do.
Vec2 way_off_line(const Danger& danger, Vec2 from, Vec2 along, float near) {
    // This is the line's direction turned by a quarter. For a line along (1, 0) it is (0, 1), so a
    // marine 8 to the negative side has off = -8 and, with near = 4, is pushed to (0, -1), farther
    // from the line.
    const Vec2 across{-along.z, along.x};
    const float off = dot(danger.at - from, across);
    // A negative `near` can't be met, so the usual side is then never used and a marine exactly on
    // the line goes to the positive side.
    const float side = std::abs(off) <= near ? danger.usual_side : off < 0 ? -1.0f : 1.0f;
    return unit_of(across * side);
}

void step_off_line(Danger& danger, Vec2 from, Vec2 along, float near, float weight) {
    danger.push += way_off_line(danger, from, along, near) * weight;
}

bool is_one_of(MachineState state, std::initializer_list<MachineState> states) {
    return std::ranges::count(states, state) > 0;
}

// --- Attacks

// The marine jumps when a blade or beam that sweeps round is this near, in radians.
bool comes_round(float blade, Vec2 to_marine, float near) {
    const float to_go = angle_wrap(heading_of(to_marine) - blade);
    // Only a blade still short of the marine counts. With the marine at 0.9 and a limit of 0.9, a
    // blade at 0.2 has 0.7 to go and calls for a jump; one at 1.0 has passed.
    return to_go > 0 && to_go < near;
}

bool sweep_comes(const Machine& machine, Vec2 to_marine) {
    const float progress = machine_progress(machine);
    // Before the first event time the sweep has not begun, and there is nothing to jump over.
    return progress > machine_current_attack(machine).event_times[0] &&
           comes_round(sweep_yaw(machine, progress), to_marine, 0.9f);
}

bool slam_comes(const Machine& machine, Vec2) {
    // The jump has to come before the first event; after it the blow has fallen.
    return machine_progress(machine) < machine_current_attack(machine).event_times[0];
}

bool cannon_comes(const Machine& machine, Vec2 to_marine) {
    return comes_round(cannon_lead_yaw(machine), to_marine, 0.32f);
}

constexpr float BEAM_SWING = 0.7f;  // radians: a beam does not come farther round

// The last two both step off a line: one runs along the machine's yaw, the other along the strike
// angle stored with its attack.
enum class Flight : uint8_t { away, off_its_line, off_its_aim };

// Added to a reach, infinity makes the distance test below pass for a marine at any distance.
constexpr float ANYWHERE = std::numeric_limits<float>::infinity();

// How a marine evades an attack: while it is announced, and while it strikes.
struct Dodge {
    AttackKind kind;
    float margin = 0;  // it counts that far beyond its reach
    Flight flight = Flight::away;
    // A weight of 0 adds no push, yet the jump is still considered.
    float first_weight = 0;  // of the flight while announced, then while it strikes
    float strike_weight = 0;
    float near = 0;                                     // to the line, as `way_off_line` has it
    // Null means no jump. It is asked only while the attack strikes, not while it is announced.
    bool (*jump)(const Machine&, Vec2 to_marine) = {};  // over what strikes
    float from_progress = 0;                            // of the announcement
};
// Attacks without numbers send something that flies, and that is dodged when it comes.
// clang-format off
constexpr auto DODGES = [] {
    using enum AttackKind;
    using enum Flight;
    // The attack kind is the index into this table, so rows must keep the order of the enum. A row
    // with a kind alone pushes nowhere. The rail pushes only in the last 35 % of its announcement,
    // with 3.5, and no more once it strikes; the cannon calls for nothing but a jump.
    return std::to_array<Dodge>({
        {melee,   40,       away,         2.2f, 2.2f},
        {shot},
        {volley},
        {brood},
        {sweep,   30,       away,         2.5f, 2.5f, 0,  sweep_comes },
        {spear,   60,       off_its_line, 3,    3,    -1},
        {beam,    ANYWHERE, off_its_line, 1.5f, 4,    6},
        {throw_},
        {lob},
        {slam,    30,       away,         2.6f, 2.6f, 0,  slam_comes  },
        {mend},
        {pods},
        {strikes},
        {rail,    ANYWHERE, off_its_aim,  3.5f, 0,    4,  {},          0.65f},
        {cannon,  ANYWHERE, away,         0,    0,    0,  cannon_comes},
        {arc},
        {lash,    0,        off_its_line, 2.6f, 3.5f, 4},
    });
}();
// clang-format on
static_assert(table_is_complete(DODGES, &Dodge::kind));

void attack_dodge(Danger& danger, const Machine& machine) {
    const MachineAttack& attack = machine_current_attack(machine);
    const Dodge& dodge = DODGES[size_t(attack.kind)];
    const bool strikes = is_one_of(machine.state, {MachineState::attack, MachineState::beam});
    const bool is_announced = is_one_of(machine.state, {MachineState::windup, MachineState::aim});
    // The required progress holds back the announcement alone; a strike counts from its start.
    if (!strikes && !(is_announced && machine_progress(machine) >= dodge.from_progress)) return;
    // A serpent sweeps with its tail, and a rope that flies already has its direction.
    if (attack.kind == AttackKind::sweep && machine.body) return;
    if (attack.kind == AttackKind::lash && machine.attack.lash_state != LashState::idle) return;

    const Vec2 from = ground(machine.pos), to_marine = danger.at - from;
    // Whichever is longer counts, the attack's own reach or its rope, and it grows with the
    // machine's size. A melee reach of 100 at scale 1 is ignored from 140 on, with its margin of
    // 40.
    const float reach = std::max(attack.reach, attack.rope) * machine_scale(machine);
    if (length(to_marine) >= reach + dodge.margin) return;
    const float bearing = std::abs(angle_wrap(heading_of(to_marine) - machine.yaw));
    // A beam has no limit of distance, so the angle decides: beyond 0.7 radians to either side it
    // can't come round to the marine.
    if (attack.kind == AttackKind::beam && bearing > BEAM_SWING) return;
    const float weight = strikes ? dodge.strike_weight : dodge.first_weight;
    // The rail follows its strike angle, because the body may face elsewhere.
    const float line =
        dodge.flight == Flight::off_its_aim ? machine.attack.strike_angle : machine.yaw;
    if (dodge.flight == Flight::away)
        flee(danger, from, weight);
    else
        step_off_line(danger, from, heading_direction(line), dodge.near, weight);
    // Jumps from several machines are joined: none of them can take back another's.
    if (strikes && dodge.jump && dodge.jump(machine, to_marine)) danger.jump = true;
}

// --- What the body of a machine does

void charge_dodge(Danger& danger, const Machine& machine) {
    // A crouching brute is treated as if it already charged, which gives the marine a head start.
    const bool prepares =
        machine.kind == MachineKind::brute && machine.state == MachineState::crouch;
    if (machine.state != MachineState::charge && !prepares) return;
    const bool is_near = length(danger.at - ground(machine.pos)) < 260;
    // A distant charge still pushes, but at 1.2 it can be outweighed by nearer dangers.
    step_off_line(danger, ground(machine.pos), heading_direction(machine.yaw), 8,
                  is_near ? 3.5f : 1.2f);
}

void leap_dodge(Danger& danger, const Machine& machine) {
    // The marine flees the landing point and not the machine, which may still be far off.
    const Vec2 landing = machine.walk.leap.landing;
    if (machine.state == MachineState::leap && length(danger.at - landing) < 150)
        flee(danger, landing, 2.5f);
}

void driller_dodge(Danger& danger, const Machine& machine) {
    if (machine.state == MachineState::deploy && length(danger.at - ground(machine.pos)) < 110)
        flee(danger, ground(machine.pos), 3);
}

// Backward and to a side: a coil bites farther than it can turn.
void coil_dodge(Danger& danger, const Machine& machine) {
    const Vec2 from = ground(machine.pos), to_marine = danger.at - from;
    const float distance = length(to_marine);
    if (machine.state != MachineState::windup || distance >= 190) return;
    const Vec2 aside = way_off_line(danger, from, heading_direction(machine.yaw), 3);
    // Both parts have about length 1 and are joined before the weight. Straight ahead of the coil
    // they stand at right angles, so the push is a diagonal of about 2.1 back and 2.1 aside.
    danger.push += unit_of(to_marine * (1 / std::max(distance, 1.0f)) + aside) * 3;
}

// How near to a marine a piece of a serpent may come.
float serpent_berth(SegmentKind kind) {
    switch (kind) {
        case SegmentKind::head:
            return 136;
        case SegmentKind::plain:
        case SegmentKind::vent:
            return 128;
        case SegmentKind::tail:
            return 114;
    }
    // No distance is below 0, so a kind outside the list would never push.
    return 0;
}

void serpent_dodge(Danger& danger, const Machine& machine) {
    constexpr uint8_t LUNGE = 1, TAIL = 2;  // of its attacks
    const Spine& spine = machine.body->spine;
    const bool fights = is_one_of(machine.state, {MachineState::windup, MachineState::attack});
    const Vec2 head = ground(machine.pos);
    if (fights && machine.attack.index == LUNGE && length(danger.at - head) < 520)
        step_off_line(danger, head, heading_direction(machine.yaw), 6, 3.5f);
    if (fights && machine.attack.index == TAIL) {
        // The joint lies a little before the tail's end. The spine must have at least two
        // segments, as the unsigned subtraction would wrap otherwise.
        const Vec2 tail = ground(spine.joints[spine.segment_lengths.size() - 2]);
        if (length(danger.at - tail) < 420) flee(danger, tail, 3.5f);
    }
    // The point is 20 below the eye, and the distance to it counts height too, so a coil arched
    // well overhead does not push.
    const Vec3 waist = at_height(danger.at, danger.feet + EYE_HEIGHT - 20);
    const auto [segment, distance] = spine_nearest_segment(spine, waist);
    // Even outside its attacks the nearest piece keeps the marine off, with a weight below that of
    // lunge and tail.
    if (distance < serpent_berth(machine.body->segment_kinds[segment]))
        flee(danger, ground(spine.joints[segment] + spine.joints[segment + 1]) * 0.5f, 1.8f);
}

void machine_dodge(Danger& danger, const Machine& machine) {
    // The pushes add up, so one machine may count twice, for its attack and for what its body
    // does.
    attack_dodge(danger, machine);
    if (machine.kind == MachineKind::driller) driller_dodge(danger, machine);
    if (machine.kind == MachineKind::coil) coil_dodge(danger, machine);
    if (machine.kind == MachineKind::serpent && machine.body) serpent_dodge(danger, machine);
    leap_dodge(danger, machine);
    charge_dodge(danger, machine);
}

// The ground breaks open where a buried body comes up.
void surfacing_dodge(Danger& danger, const Machine& machine) {
    // This is asked of all machines, noticed or not, since the opening ground gives them away. The
    // hole is used and not the machine's own position.
    if (!machine.alive || machine.state != MachineState::deploy) return;
    if (!machine.body || !machine.body->surface_point) return;
    const Vec2 hole = ground(*machine.body->surface_point);
    if (length(danger.at - hole) < 260) flee_strike(danger, hole, 4);
}

// --- What flies, falls and burns

// A shot from the sky counts the more, the sooner it strikes.
void sky_shot_dodge(Danger& danger, const Level& level, const Projectile& shot) {
    const float radius = shot.type == ProjectileType::falling_shell ? 102 : 90;
    const float floor = level_floor_at(level, ground(shot.pos));
    const float distance = length(danger.at - ground(shot.pos));
    // A marine 60 or more above or below the floor under the shot is taken to be on another level.
    if (distance >= radius || std::abs(danger.feet - floor) >= 60) return;
    // A falling shell 51 away has weight 2.2 * 0.7 = 1.54 at closeness 0 and 3.08 at closeness 1.
    // Near the rim the factor sinks to 0.2, not to 0, so there is still a push out of the circle.
    const float weight = 2.2f * (1.2f - distance / radius) * (1 + sky_shot_closeness(shot, floor));
    flee_strike(danger, ground(shot.pos), weight);
}

// Rockets burst beside who only just steps aside.
void flying_shot_dodge(Danger& danger, const Projectile& shot) {
    const bool is_rocket = shot.type == ProjectileType::machine_rocket;
    const Vec2 way = ground(shot.dir), to_marine = danger.at - ground(shot.pos);
    // This is how far the shot flies in 1.1 or 0.6 seconds: at speed 500 and scale 1, a rocket is
    // dodged from 550 on and another shot from 300.
    const float reach =
        shot_row(shot.type).speed * shot.speed_scale * (is_rocket ? 1.1f : 0.6f);  // of its flight
    const float ahead = dot(to_marine, way);
    const float off = dot(to_marine, Vec2{-way.z, way.x});
    // Shots that have passed, are still too far or will miss by enough are ignored. Rockets get
    // the wider lane of 90.
    if (ahead <= 0 || ahead >= reach || std::abs(off) >= (is_rocket ? 90 : 42)) return;
    step_off_line(danger, ground(shot.pos), way, 4, is_rocket ? 2.4f : 1.4f);
}

void shot_dodge(Danger& danger, const Level& level, const Projectile& shot) {
    // Marines' own shots never push.
    if (shot.from_marine) return;
    if (comes_from_sky(shot.type)) return sky_shot_dodge(danger, level, shot);
    if (shot.type != ProjectileType::mine) return flying_shot_dodge(danger, shot);
    // What remains is a mine, which is given a wide berth of 120.
    if (length(danger.at - ground(shot.pos)) < 120) flee(danger, ground(shot.pos), 2.5f);
}

void meteor_dodge(Danger& danger, const StormRing& ring) {
    // A ring of size 1 is fled within 163: 118 for the ring and 45 to spare.
    const float radius = 118 * ring.size + 45;
    const float distance = length(danger.at - ground(ring.pos));
    // Once the warning time is over the ring no longer pushes.
    if (ring.time >= METEOR_WARNING || distance >= radius) return;
    if (std::abs(danger.feet - ring.pos.y) >= 90) return;
    const float soon = clamp(ring.time / METEOR_WARNING, 0, 1);
    // The weight doubles in the course of the warning. At the rim it runs from 0.96 to 1.92, and
    // in the middle from 4.16 to 8.32.
    flee_strike(danger, ground(ring.pos), 3.2f * (1.3f - distance / radius) * (1 + soon));
}

void load_dodge(Danger& danger, const DropLoad& load) {
    if (load.state != LoadState::shaking && load.state != LoadState::falling) return;
    const Vec2 under = danger.at - ground(load.pos);
    const float across = dot(under, Vec2{-load.dir.z, load.dir.x});
    // The area is longer along the load than across it, so the marine leaves sideways, by the
    // shorter way.
    if (std::abs(dot(under, load.dir)) < 131 && std::abs(across) < 98)
        step_off_line(danger, ground(load.pos), -load.dir, 2, 4.5f);
}

void fire_dodge(Danger& danger, const BurningPool& pool) {
    const float berth = burning_pool_radius(pool) + 26;
    // A fire on a floor 30 or more above or below does not count.
    if (std::abs(danger.feet - pool.pos.y) < 30 && length(danger.at - ground(pool.pos)) < berth)
        flee(danger, ground(pool.pos), 2);
}

Danger danger_of(const BotState& bot, const Game& game, const Player& marine) {
    const Level& level = game.level;
    // The marine's position is at its eyes, so the feet lie an eye height lower.
    Danger danger{
        .at = ground(marine.pos), .feet = marine.pos.y - EYE_HEIGHT, .usual_side = bot.strafe_sign};
    // Machines are dodged only if the bot has noticed them and they can be hit now; shots, loads
    // and fires below need no such notice.
    for (const ThreatEntry& threat : bot.threats)
        if (const Machine* machine =
                threat.noticed ? bot_machine(game, threat.machine_id) : nullptr)
            machine_dodge(danger, *machine);
    for (const Machine& machine : game.machines) surfacing_dodge(danger, machine);
    for (const Projectile& shot : game.projectiles) shot_dodge(danger, level, shot);
    if (level.meteors)
        for (const StormRing& ring : level.meteors->rings) meteor_dodge(danger, ring);
    for (const DropLoad& load : level.loads) load_dodge(danger, load);
    for (const BurningPool& pool : game.burning_pools) fire_dodge(danger, pool);
    return danger;
}

}  // namespace

void bot_read_threats(const BotState& bot, const Game& game, const Player& marine,
                      BotSteer& steer) {
    const Danger danger = danger_of(bot, game, marine);
    // The jump is asked for before the push is judged, so it happens even if the marine stays on
    // course.
    if (danger.jump) steer.second_button = true;
    // A faint push, or several that cancel out, leaves the planned move as it was.
    if (length(danger.push) < 0.3f) return;
    // The planned move has a share of 0.6, so the marine still makes way towards its goal while it
    // dodges. A push of 2.2 straight against a move of length 1 leaves 1.6 and wins.
    const float wanted = heading_of(danger.push + steer.move * 0.6f);
    // The wanted heading comes first, then turns of 0.6 and 1.2 radians to either side. The
    // smallest turn that is passable wins.
    for (const float turn : {0.0f, 0.6f, -0.6f, 1.2f, -1.2f}) {
        const Vec2 way = bot_steer_probe(game.level, marine, heading_direction(wanted + turn));
        // A zero vector means that there is no way in that direction. If all five fail, the
        // planned move stays.
        if (way == Vec2{}) continue;
        steer.move = way;
        return;
    }
}
