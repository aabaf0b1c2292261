/*
 * Carries shots, beams and events on between snapshots and merges them with what the host tells.
 * Shots of the own marine are simulated here at once and marked as predicted, while told shots fly
 * straight on and hostile beams follow their courses. An impact that the guest has already shown
 * leaves a note, and shots_apply passes over a told shot that matches one. The apply functions
 * rebuild their lists from the snapshot and let the guest's own entries live on where they fit.
 */
#include "net/predict_effects.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "game/game_events.h"
#include "game/shots.h"
#include "game/snapshot_fields.h"
#include "net/courses.h"
#include "net/predict_own.h"

namespace {

constexpr float NEAR_ENOUGH = 3;      // a shot that is so far off stays where it is
constexpr float LONGEST_LEAD = 0.5f;  // seconds
constexpr float BEAM_LIFE = 0.1f;     // without a snapshot

// A zero direction is the mark of a shot at rest. It is compared exactly, since implosion_step
// sets it to exactly zero.
bool sticks(const Projectile& shot) {
    return shot.dir == Vec3{};
}

// Only the host opens the field that an implosion leaves. Until then the charge stays where it
// has struck.
void implosion_step(Game& game, size_t index) {
    ProjectileMove move = projectile_move(game, index);
    projectile_collide(game, index, move);
    if (!move.finished) return;
    Projectile& shot = game.projectiles[index];
    // A move may finish without an impact; then no new place is set here.
    if (move.impact) shot.pos = move.impact->point;
    shot.dir = {};
}

// Tests for no walls. Age grows along with the way flown, so the ages of two copies of a shot tell
// how far one is ahead.
void fly_on(Projectile& shot, float ticks) {
    shot.pos += shot.dir * (projectile_speed(shot) * TICK * ticks);
    shot.age += TICK * ticks;
}

Projectile projectile_of(const Game& game, const SnapProjectile& told) {
    Projectile shot;
    projectile_fields(told, shot, into_game);
    shot.life = 5;  // the host ends it
    shot.damage = shot_row(shot.type).toughness;
    // Cycle 3 gives 1.2, and from cycle 5 on it stays at 1.4.
    if (!shot.from_marine) shot.speed_scale = 1 + 0.1f * float(std::min(game.cycle - 1, 4u));
    return shot;
}

// The host's shot carried on by as much as the guest is ahead. Mostly the guest has it there.
Projectile shot_merged(const Projectile& host, Projectile own) {
    own.damage = host.damage;
    if (sticks(own)) return own;
    // The difference in age is the guest's lead: 0.30 s against the host's 0.18 s gives 0.12 s,
    // which at a speed of 100 puts the expected place 12 units further on.
    const float lead = clamp(own.age - host.age, 0, LONGEST_LEAD);
    const Vec3 place = host.pos + host.dir * (projectile_speed(host) * lead);
    const Vec3 error = own.pos - place;
    if (length(error) <= NEAR_ENOUGH) return own;
    own.pos = place;
    own.dir = host.dir;
    // The shot jumps to its place, but the picture keeps the error as an offset that
    // own_shots_step shrinks tick by tick. A larger error is not hidden.
    if (length(error) < FARTHEST_IN_A_TICK) own.draw_offset += error;
    return own;
}

// Holds across the wrap of 16 bits: 2 against 65534 gives 4 and is newer, 65534 against 2 gives -4
// and is not. The two must be less than 32768 apart.
bool is_newer(uint16_t sequence, uint32_t than) {
    return int16_t(sequence - uint16_t(than)) > 0;
}

// The owner may carry the SHOULDER_BEAM bit beside the id, so that is masked out first. A hostile
// beam does not count even if its owner has the same number.
bool is_own(const Game& game, const Beam& beam) {
    return !beam.hostile && (beam.owner & ~SHOULDER_BEAM) == game.local_id;
}

void beam_follow(const NewsClock& news, Beam& beam, std::vector<Beam>& before) {
    beam.start_course.told = beam.start;
    beam.end_course.told = beam.end;
    const auto old = std::ranges::find_if(before, [&](const Beam& each) {
        return each.hostile && each.owner == beam.owner && each.style == beam.style;
    });
    if (old == before.end()) return;
    // The beam goes on from where it was seen, while its told ends go to course_hear. A beam
    // without a predecessor has returned above and starts at the told ends.
    const Vec3 start = std::exchange(beam.start, old->start);
    const Vec3 end = std::exchange(beam.end, old->end);
    beam.start_course = old->start_course;
    beam.end_course = old->end_course;
    course_hear(beam.start_course, start, news, machines_ahead(news), beam.start);
    course_hear(beam.end_course, end, news, machines_ahead(news), beam.end);
    before.erase(old);  // a titan has several
}

}  // namespace

void own_shots_step(Game& game) {
    for (size_t i = 0; i < game.projectiles.size();) {
        game.projectiles[i].draw_offset *= OFFSET_KEPT;
        // A copy, because projectile_tick may take the shot off the list while the note still
        // needs its type and input. In that case the index stays, as the next shot has moved up to
        // it.
        const Projectile shot = game.projectiles[i];
        if (!shot.predicted || sticks(shot)) {
            ++i;
        } else if (shot.type == ProjectileType::implosion) {
            implosion_step(game, i++);
        } else if (projectile_tick(game, i)) {
            game.predict.impact_notes.push_back(
                shown_note(uint8_t(shot.type), shot.input_seq, game.clock));
        } else {
            ++i;
        }
    }
}

void told_beams_step(Game& game) {
    const float ahead = machines_ahead(game.predict.news);
    for (Beam& beam : game.beams) {
        // Only hostile beams are given a course by beam_follow.
        if (!beam.hostile) continue;
        beam.start = course_step(beam.start_course, ahead);
        beam.end = course_step(beam.end_course, ahead);
    }
}

void told_shots_step(Game& game) {
    // fly_on would carry a shot through walls, so without news it goes on for half a second at
    // most.
    if (game.predict.since_snapshot > LONGEST_LEAD) return;
    for (Projectile& shot : game.projectiles)
        if (!shot.predicted) fly_on(shot, 1);
}

// The host's events stay until it drops them: else a late snapshot would bring them once more.
void told_events_step(Game& game) {
    for (GameEvent& event : game.events) event.age = std::min(event.age + TICK, event.life);
    std::erase_if(game.events, [](const GameEvent& event) {
        // PREDICTED_EVENT is a bit in the number. Events without it leave in events_apply, once a
        // snapshot no longer lists them.
        return event.seq & PREDICTED_EVENT && event.age >= event.life;
    });
    notes_forget(game.own_sound_notes, game.clock);
    notes_forget(game.predict.impact_notes, game.clock);
}

void shots_apply(Game& game, const Snapshot& snap, bool is_ahead) {
    std::vector<Projectile> own = std::exchange(game.projectiles, {});
    // If the own marine does not run ahead, its foreseen shots go and only the told ones are
    // shown.
    std::erase_if(own, [&](const Projectile& shot) { return !shot.predicted || !is_ahead; });
    for (const SnapProjectile& told : snap.projectiles) {
        const Projectile shot = projectile_of(game, told);
        const bool is_mine = is_ahead && shot.from_marine && shot.owner == game.local_id;
        // This shot has struck already on the guest's screen; added again, it would fly and strike
        // twice.
        if (is_mine && is_noted(game.predict.impact_notes, uint8_t(shot.type), shot.input_seq))
            continue;
        // One input can fire from more than one weapon, so type and shoulder have to match as
        // well. A matched shot is erased below and cannot be used twice.
        const auto same = std::ranges::find_if(own, [&](const Projectile& each) {
            return is_mine && each.input_seq == shot.input_seq && each.type == shot.type &&
                   each.shoulder == shot.shoulder;
        });
        if (same == own.end()) {
            game.projectiles.push_back(shot);
            fly_on(game.projectiles.back(), marines_ahead(game.predict.news));
        } else {
            game.projectiles.push_back(shot_merged(shot, *same));
            own.erase(same);
        }
    }
    // The host has not seen the others yet, or has refused them.
    for (const Projectile& shot : own)
        if (is_newer(shot.input_seq, game.predict.confirmed.input.sequence))
            game.projectiles.push_back(shot);
}

// Machines' beams turn as evenly as their machines do, and are seen where they will hurt.
void beams_apply(Game& game, const Snapshot& snap, bool is_ahead) {
    // Copied before the hostile beams are erased: beam_follow reads their seen ends and courses
    // from here.
    std::vector<Beam> before = game.beams;
    std::erase_if(game.beams, [&](const Beam& beam) { return !is_ahead || !is_own(game, beam); });
    for (Beam beam : snap.beams) {
        if (is_ahead && is_own(game, beam)) continue;
        beam.time_left = BEAM_LIFE;
        if (beam.hostile) beam_follow(game.predict.news, beam, before);
        game.beams.push_back(beam);
    }
}

void events_apply(Game& game, const Snapshot& snap) {
    const auto has = [](const std::vector<GameEvent>& events, uint16_t seq) {
        return std::ranges::find(events, seq, &GameEvent::seq) != events.end();
    };
    std::erase_if(game.events, [&](const GameEvent& event) {
        return !(event.seq & PREDICTED_EVENT) && !has(snap.events, event.seq);
    });
    for (GameEvent event : snap.events) {
        const bool is_mine = event.source == game.local_id;
        if (has(game.events, event.seq) ||
            (is_mine && is_noted(game.own_sound_notes, uint8_t(event.kind), event.input_seq)))
            continue;
        event.event_class = event_class_of(event.kind);
        // An event that finds the list full is not stored, so a later snapshot that still lists it
        // can bring it in.
        if (game.events.size() < MAX_EVENTS) game.events.push_back(event);
    }
}
