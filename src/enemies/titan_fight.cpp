/*
 * Runs one tick of the titan fight. Each titan in turn gets its step, which collects events such
 * as footfalls, shells and its fall; these are applied before the next titan moves, so a later one
 * meets the results of an earlier one. A living titan wakes, chooses a target and then acts: the
 * herald through herald_step, the others through the phases here, from walking or idling through
 * an attack and back. Passes over the whole fight, such as returning pickups and posing rigs, come
 * after all titans have moved.
 */
#include "enemies/titan_fight.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <utility>

#include <fmt/format.h>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/attacks.h"
#include "enemies/herald_fight.h"
#include "game/acting.h"
#include "game/combat.h"
#include "game/downed.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/loot.h"
#include "levels/world.h"

// One tick of all titans: how they wake, whom they fight, and what their attacks do.

namespace {

using enum TitanPhase;

// --- Whom it fights

bool in_clear_sight(const Game& game, Vec3 eye, const Player& marine) {
    // The cheap tests come first, so the line through the level is traced only for living marines
    // in range.
    return marine.alive && length(ground(marine.pos) - ground(eye)) < TITAN_SIGHT &&
           world_line_clear(game.level, eye, marine.pos);
}

// The one it already fights, else the nearest that it sees, else the nearest at all. May be null.
const Player* target_choose(const Game& game, const Titan& titan, Vec3 eye) {
    const Player* seen = nullptr;
    const Player* nearest = nullptr;
    const auto distance = [&](const Player& marine) {
        return length(ground(marine.pos) - ground(titan.pos));
    };
    const auto is_nearer = [&](const Player& marine, const Player* than) {
        // Strictly nearer, so of two marines at the same distance the earlier in the list stays.
        return !than || distance(marine) < distance(*than);
    };
    for (const Player& marine : game.players) {
        if (!marine.alive) continue;
        const bool sees = in_clear_sight(game, eye, marine);
        // A seen current target ends the search even if others are nearer, so the titan does not
        // switch back and forth. Out of sight it loses this advantage.
        if (sees && marine.id == titan.target) return &marine;
        if (sees && is_nearer(marine, seen)) seen = &marine;
        if (is_nearer(marine, nearest)) nearest = &marine;
    }
    return seen ? seen : nearest;
}

// Whether it is awake. Who was woken by a shot needs no announcement.
bool titan_wakes(Titan& titan, const Game& game, Vec3 eye, std::vector<FightEvent>& events) {
    if (titan.awake) return true;
    const float range = titan.kind == TitanKind::herald ? 1000 : 2000;
    const bool sees = std::ranges::any_of(game.players, [&](const Player& marine) {
        return length(ground(marine.pos) - ground(titan.pos)) < range &&
               in_clear_sight(game, eye, marine);
    });
    // Missing health wakes it without a sighting.
    if (!sees && titan.health >= titan.max_health) return false;
    // Sent once for each waking, since an awake titan returns at the top. Standing pylons clear
    // the flag in titan_step, so a boss can be announced again.
    events.push_back({.kind = FightEventKind::woke});
    return titan.awake = true;
}

// --- The attacks of the four that are no herald

const TitanStats& stats_of(const Titan& titan) {
    // The table must keep the order of TitanKind.
    return TITAN_STATS[size_t(titan.kind)];
}

void enter_once(Titan& titan, TitanPhase phase) {
    // Callers ask for the same phase tick after tick; entering it each time would disturb the
    // phase_time that footfalls and the fall are timed by.
    if (titan.phase != phase) titan_enter_phase(titan, phase);
}

void titan_walk(const TitanTurn& turn) {
    enter_once(turn.titan, walk);
    titan_move_step(turn);
}

// Slow ones walk toward who stands beside them, the others turn on the spot with small steps.
void titan_face_target(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    const TitanStats& stats = stats_of(titan);
    if (!stats.turns_fast) return titan_walk(turn);
    titan_turn_toward(titan, ground(turn.target->pos),
                      1.5f * stats.turn_rate * titan_haste(turn.game));
    // One that turns fast but does not walk turns without steps.
    if (!stats.walks) return;
    enter_once(titan, walk);
    // Moves the walk clip on a little while the titan stays in place. footfall_step reads the same
    // clock, so these small steps can land and crush too.
    titan.walk_time = std::fmod(titan.walk_time + 0.01f, turn.form.form->walk_len);
}

void titan_rove(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    if (turn.sees && titan.attack_cooldown <= 0 && titan.volley == 0) {
        const Vec2 way = ground(turn.target->pos) - ground(titan.pos);
        // An attack starts only when the target is within 1 radian, about 57 degrees, of where the
        // titan faces. The target is not null here, because sees is true only with one.
        if (std::abs(angle_wrap(heading_of(way) - titan.yaw)) >= 1) return titan_face_target(turn);
        // The choice sets the whole chain: open, salvo and close for the bastion, charge, fire and
        // recover for the others.
        titan_enter_phase(titan, titan.kind == TitanKind::bastion ? open : charge);
        return titan_aim_begin(turn);
    }
    if (stats_of(titan).walks) return titan_walk(turn);
    // The target is null when no marine lives.
    if (turn.target) titan_turn_toward(titan, ground(turn.target->pos), stats_of(titan).turn_rate);
}

void titan_phase_step(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    // Runs in attack phases as well and goes below zero; that does no harm, since rest sets it
    // afresh when an attack ends.
    titan.attack_cooldown -= TICK;
    const bool is_over = titan.phase_time >= titan_phase_length(*turn.form.form, titan.phase);
    const auto follow = [&](TitanPhase next) {
        if (is_over) titan_enter_phase(titan, next);
    };
    const auto rest = [&](TitanPhase next) {
        // The pause counts from the end of the last phase. A base of 10 at a haste of 1.24 gives
        // about 8.1.
        if (is_over)
            titan.attack_cooldown = stats_of(titan).attack_cooldown_base / titan_haste(turn.game);
        follow(next);
    };
    switch (titan.phase) {
        case idle:
        case walk:
            return titan_rove(turn);
        case charge:
            return follow(fire);
        case fire:
            return follow(recover);
        case recover:
            return rest(walk);
        case open:
            return follow(salvo);
        case salvo:
            return follow(close);
        case close:
            return rest(idle);
        // These phases are not moved on here, and the herald, which has its own step, does not
        // come this way.
        case dead:
        case split:
        case shockwave:
        case slam:
        case barrage:
            return;
    }
}

// Its aim follows slower than a marine runs, and slower still over a distance.
void titan_track(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    // Compares by the order of TitanPhase: the attack phases must stay together from charge to
    // close.
    if (!turn.target || titan.phase < charge || titan.phase > close) return;
    const bool begins = titan.phase == charge || titan.phase == open;
    // Turns faster while the attack is being prepared and at its plain rate once it is under way.
    titan_turn_toward(titan, ground(turn.target->pos),
                      stats_of(titan).turn_rate * (begins ? 1.4f : 1));
    // True in the last second of opening: with an open_len of 3, from a phase_time above 2.
    const bool is_set = titan.phase == open && titan.phase_time > turn.form.form->open_len - 1;
    titan_aim_track(turn, is_set ? 0 : titan_haste(turn.game));
}

void salvo_shells(const TitanTurn& turn, std::vector<FightEvent>& events) {
    if (turn.titan.phase != salvo) return;
    const auto& shots = turn.form.form->fire_shot_times;
    const float now = turn.titan.phase_time;
    // Counts the shot times instead of asking whether there is one, so two that fall into the same
    // tick give two shells.
    const size_t due =
        shots.empty() ? now <= TICK : size_t(std::ranges::count_if(shots, [&](float time) {
            return titan_time_comes(turn.titan, time);
        }));
    events.insert(events.end(), due, {.kind = FightEventKind::shell});
}

// --- Feet

// Whether one of the times lies between two moments of a clip that runs round.
bool clip_passes(std::span<const float> times, float from, float to, float length) {
    if (times.empty() || length <= 0) return false;
    // A step as long as the clip passes all of its times, which the two remainders could not show.
    if (to - from >= length) return true;
    const float a = remainder_of(from, length), b = remainder_of(to, length);
    // The start is excluded and the end included, so that a time on the border belongs to one
    // tick. If the clip has run round, b is below a: from 1.95 to 0.05 in a clip of 2, times above
    // 1.95 or up to 0.05 count.
    return std::ranges::any_of(
        times, [&](float time) { return a <= b ? time > a && time <= b : time > a || time <= b; });
}

void footfall_step(const TitanTurn& turn, float walk_before, std::vector<FightEvent>& events) {
    Titan& titan = turn.titan;
    const TitanRig& form = *turn.form.form;
    // An idle bastion shifts its feet by phase_time; walking titans step by walk_time.
    const bool shifts = titan.kind == TitanKind::bastion && titan.phase == idle;
    if (titan.phase != walk && !shifts) return;
    const float now = shifts ? titan.phase_time : titan.walk_time;
    // walk_before is the clock from before this tick's movement, so a titan whose walk did not
    // advance lands no foot.
    const bool lands = shifts ? clip_passes(form.shift_step_times, now - TICK, now, form.shift_len)
                              : clip_passes(form.walk_step_times, walk_before, now, form.walk_len);
    if (!lands) return;
    ++titan.steps;
    titan.since_step = 0;
    titan.step_point = titan_falling_foot_point(titan, form, *turn.form.rig, now);
    events.push_back({.kind = FightEventKind::footfall, .point = titan.step_point});
}

// --- The dead

void titan_fall_step(const Level& level, Titan& titan, const TitanRig& form,
                     std::vector<FightEvent>& events) {
    enter_once(titan, dead);
    // The flag lets the thud sound in one tick only, though phase_time stays past it.
    if (!titan.fallen && titan.phase_time >= form.die_thud_time) {
        titan.fallen = true;
        titan.since_fall = 0;
        events.push_back(
            {.kind = FightEventKind::fell, .point = raised(titan.pos, 0.2f * form.rig_height)});
    }
    // A fortress sinks into the ground.
    const float sinks_for = titan.phase_time - form.die_len;
    const float floor = level_floor_at(level, ground(titan.pos));
    // Sinking waits for the end of the death clip and stops 2400 below the floor.
    if (titan.kind != TitanKind::bastion || sinks_for <= 0 || titan.pos.y <= floor - 2400) return;
    // The speed grows: one second after the clip it is 60 + 700 = 760.
    titan.pos.y -= (60 + 700 * sinks_for) * TICK;
    // Slides backward, against its facing, as it goes down.
    titan.pos -= view_direction(titan.yaw, 0) * (90 * TICK);
}

// --- One titan

void titan_live_step(Game& game, size_t index, const TitanForm& form,
                     std::vector<FightEvent>& events) {
    Titan& titan = game.titan.list[index];
    const Vec3 eye = raised(titan.pos, 0.8f * form.form->rig_height);
    if (!titan_wakes(titan, game, eye, events)) return;
    // Must be read before the titan acts, because walking changes the clock and footfall_step
    // needs both values.
    const float walk_before = titan.walk_time;
    const Player* const target = target_choose(game, titan, eye);
    // 255 stands for no target. target_choose reads the old value, so it has to run before this.
    titan.target = target ? target->id : 255;
    // Asked again because the chosen one may merely be the nearest, behind a wall.
    const bool sees = target && in_clear_sight(game, eye, *target);
    const TitanTurn turn{game, titan, form, target, sees};
    if (titan.kind == TitanKind::herald) {
        herald_step(turn, events);
    } else {
        // The phase moves first, so shells and aim already go by the phase entered in this tick.
        titan_phase_step(turn);
        salvo_shells(turn, events);
        titan_track(turn);
        // With at most one marine alive the value is half as large again, and haste lowers it: 1.5
        // / 1.12 is about 1.34.
        titan_volley_step(turn, (titan_marines_alive(game) > 1 ? 1 : 1.5f) / titan_haste(game),
                          events);
    }
    footfall_step(turn, walk_before, events);
}

bool titan_is_shielded(const Game& game, const Titan& titan) {
    // A boss is shielded while at least one pylon of the level stands. Pylons are indexes into the
    // props, and those out of range are ignored.
    return titan.alive && titan.boss && std::ranges::any_of(game.level.pylons, [&](uint64_t pylon) {
               return pylon < game.level.props.size() && game.level.props[pylon].standing;
           });
}

void titan_step(Game& game, size_t index, std::vector<FightEvent>& events) {
    Titan& titan = game.titan.list[index];
    if (titan_is_shielded(game, titan)) {
        // Refilled in each tick, so damage does not last while a pylon stands. The titan also
        // sleeps, and has to wake anew once the last one is down.
        titan.health = titan.max_health;
        titan.awake = false;
        return titan_clocks_step(titan);
    }
    const TitanForm form = titan_form(game, titan);
    if (!form.rig) return;
    // Clocks go before the step, because titan_time_comes looks one TICK back from phase_time.
    titan_clocks_step(titan);
    if (titan.alive)
        titan_live_step(game, index, form, events);
    else
        titan_fall_step(game.level, titan, *form.form, events);
}

// --- What they cause

void titan_crush(Game& game, Vec3 foot) {
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        const Vec2 way = ground(marine.pos) - ground(foot);
        const float above = marine_feet(marine).y - foot.y;
        // Hits marines within 58 of the foot whose own feet are from 40 below it to 80 above.
        if (!marine.alive || length(way) > 58 || above < -40 || above > 80) continue;
        player_take_damage(game, i, 34);
        // A marine right under the foot gives no direction, and dividing by that length would
        // fail, so a fixed one is used.
        marine_shove(marine, length(way) > 1 ? way * (1 / length(way)) : Vec2{1, 0}, 360, 170);
    }
    particles_burst(game, raised(foot, 6), 8, 0x463C34, 140, 2.6f);
}

// Six things for who has beaten it, around the wreck.
void titan_leave_drops(Game& game, const Titan& titan) {
    using enum PickupKind;
    const Vec2 middle = ground(titan.pos);
    float angle = 0.4f;
    for (const PickupKind kind : {health, armour, rockets, cells, shells, health}) {
        const Vec2 spot = middle + heading_direction(angle) * 120;
        // A spot that is blocked or wet is replaced by the middle, so no drop is lost. The angle
        // moves on in either case, which keeps the others evenly spread.
        const bool fits =
            world_circle_fits(game.level, spot, 10, level_floor_at(game.level, spot), false) &&
            !world_cell_is_wet(game.level, world_cell_at(spot));
        loot_spawn_pickup(game, kind, fits ? spot : middle);
        angle += TAU / 6;
    }
}

void titan_fell(Game& game, const Titan& titan, Vec3 point) {
    particles_burst(game, point, 30, 0x3A3430, 260, 3.4f);
    // The last titan of a campaign leaves no drops and no flying debris, since this returns before
    // both.
    if (titan_ends_campaign(game, titan))
        return ending_silence_machines(
            game, at_height(titan.pos, level_floor_at(game.level, ground(titan.pos))));
    debris_blow(game, point, 600, 300, 0);
    titan_leave_drops(game, titan);
}

std::string announcement(const Titan& titan) {
    constexpr std::string_view IMMUNE = "IMMUNE - ";
    std::string_view hint = titan_hint(titan);
    // Turns "IMMUNE - SHOOT THE CORE" into "SHOOT THE CORE". The prefix must match the text in
    // titan_hint exactly.
    if (hint.starts_with(IMMUNE)) hint.remove_prefix(IMMUNE.size());
    return fmt::format("{} AWAKE - {}", TITAN_STATS[size_t(titan.kind)].display, hint);
}

void fight_event_apply(Game& game, size_t index, const FightEvent& event) {
    const Titan& titan = game.titan.list[index];
    switch (event.kind) {
        case FightEventKind::footfall:
            return titan_crush(game, event.point);
        case FightEventKind::woke:
            // After a restart it wakes at once, and something else has to be read first.
            return game_post_next_hud_message(game, EVERYBODY, announcement(titan), 4);
        case FightEventKind::shell:
            return titan_shell_burst(game, index);
        case FightEventKind::volley_shot:
            return titan_volley_shot(game, index, event.index, event.volley);
        case FightEventKind::fell:
            return titan_fell(game, titan, event.point);
        case FightEventKind::split_burst:
        case FightEventKind::slam:
        case FightEventKind::barrage:
        case FightEventKind::summon:
            return herald_event(game, index, event);
    }
}

// --- After all of them have moved

// Supplies near a titan come back: after a while, or sooner when it has spent an attack.
void pickups_return(Game& game) {
    TitanFight& fight = game.titan;
    std::vector<uint8_t> attacking;
    std::vector<bool> has_finished;
    for (size_t i = 0; i < fight.list.size(); ++i) {
        const Titan& titan = fight.list[i];
        // Despite the name, this marks the closing phase of an attack, recover or close.
        attacking.push_back(titan.alive && titan.awake &&
                            (titan.phase == recover || titan.phase == close));
        // Titans added since the last tick have no old flag and count as not attacking.
        const bool before = i < fight.attacking_flags.size() && fight.attacking_flags[i];
        // True only in the tick in which the closing phase begins, not while it lasts.
        has_finished.push_back(attacking[i] && !before);
    }
    fight.attacking_flags = std::move(attacking);
    for (auto& [index, seconds] : game.respawn_pickups) {
        if (index >= game.pickups.size()) continue;
        Pickup& pickup = game.pickups[index];
        // Counts how long the pickup has been gone.
        seconds = pickup.taken ? seconds + TICK : 0;
        for (size_t i = 0; i < fight.list.size() && pickup.taken; ++i) {
            const Titan& titan = fight.list[i];
            const bool near = length(ground(titan.pos) - pickup.pos) < 2600;
            // A pickup gone for 20 seconds returns as soon as a titan nearby ends an attack;
            // otherwise it waits for 45 beside a living one. With no titan within 2600 it stays
            // away.
            if (near && ((titan.alive && seconds >= 45) || (has_finished[i] && seconds >= 12)))
                pickup.taken = false;
        }
        if (!pickup.taken) seconds = 0;
    }
}

// 0..4
float cycles_past(const Game& game) {
    // Cycles 0 and 1 both give 0, cycle 3 gives 2, and from 5 on it stays 4. Raising to 1 before
    // subtracting keeps the unsigned number from wrapping round.
    return float(std::min(std::max(game.cycle, 1u) - 1, 4u));
}

// More marines make them stronger, also those who join later.
void titans_scale(Game& game) {
    const size_t marines = std::max<size_t>(game.players.size(), 1);
    // Does the work only when the number of players has changed since the last tick.
    if (std::exchange(game.titan.players_seen, marines) == marines) return;
    for (Titan& titan : game.titan.list) {
        const int health = titan_full_health(game, titan.kind);
        // Also guards the division below against a zero maximum.
        if (!titan.alive || health == titan.max_health || health <= 0 || titan.max_health <= 0)
            continue;
        // Keeps the share and not the amount: 500 of 1000 becomes 800 of 1600 when a second marine
        // joins.
        const float share = float(titan.health) / float(titan.max_health);
        titan.health = round_to<int>(share * float(health));
        titan.max_health = health;
    }
}

}  // namespace

std::string_view titan_hint(const Titan& titan) {
    constexpr std::array<std::string_view, 2> SPLIT{
        "IMMUNE - SHOOT THE CORE BETWEEN THE ORBITING PLATES",
        "IMMUNE - SHOOT THE BARE CORE - JUMP ITS SHOCKWAVES",
    };
    if (titan.splits == 0) return TITAN_STATS[size_t(titan.kind)].hint;
    // One split gives the first text, two or more the second.
    return SPLIT[std::min<size_t>(titan.splits, 2) - 1];
}

float titan_haste(const Game& game) {
    // From 1 up to 1.48.
    return 1 + 0.12f * cycles_past(game);
}

size_t titan_marines_alive(const Game& game) {
    return size_t(std::ranges::count(game.players, true, &Player::alive));
}

int titan_full_health(const Game& game, TitanKind kind) {
    // Counts all players, the dead included. A titan of 1000 against three marines in cycle 2 gets
    // 1000 * 2.2 * 1.15 = 2530.
    const auto mates = float(std::max<size_t>(game.players.size(), 1) - 1);
    return round_to<int>(float(TITAN_STATS[size_t(kind)].health) * (1 + 0.6f * mates) *
                         (1 + 0.15f * cycles_past(game)));
}

float titan_phase_length(const TitanRig& form, TitanPhase phase) {
    using enum TitanPhase;
    switch (phase) {
        case charge:
            return 1.5f;
        case fire:
            return 2;
        case recover:
            // Charge and fire take 3.5 together, so recover fills the rest of the beam clip: 2.5
            // for a clip of 6, and at least 0.4 for a short one.
            return std::max(form.beam_len - 3.5f, 0.4f);
        case open:
            return form.open_len;
        case salvo:
            return std::max(form.fire_len, 2.6f);
        case close:
            return form.close_len;
        case shockwave:
            return form.sweep_len;
        case slam:
            return form.slam_len;
        case barrage:
            return form.salvo_len;
        case idle:
        case walk:
        case dead:
        case split:
            // No length of their own: other conditions end these phases, not the clock.
            return 0;
    }
    return 0;
}

void titan_clocks_step(Titan& titan) {
    for (float* clock : {&titan.phase_time, &titan.since_hurt, &titan.since_step, &titan.since_fall,
                         &titan.ring_time})
        *clock += TICK;
}

bool titan_time_comes(const Titan& titan, float time) {
    // Each tick covers the span after the last phase_time up to the present one, so neighbouring
    // ticks do not report the same time twice. This holds only while phase_time grows by one TICK
    // at a time.
    return titan.phase_time - TICK < time && time <= titan.phase_time;
}

void titan_fight_tick(Game& game) {
    if (game.titan.list.empty()) return;
    const Acting nobody(game, {});
    titans_scale(game);
    // The size is read again in each round, so a titan that an event adds to the list is stepped
    // in this same tick.
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        std::vector<FightEvent> events;
        titan_step(game, i, events);
        for (const FightEvent& event : events) fight_event_apply(game, i, event);
    }
    pickups_return(game);
    titan_rigs_pose(game);
    titan_beams_step(game);
    titan_volley_lines(game);
    herald_rings_step(game);
}
