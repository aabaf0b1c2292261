/*
 * Moves marines, machines, shots, debris, doors and lifts of the live game to where they stood
 * between two ticks, lets the picture be drawn, and puts them back. Each mover writes the true
 * values into a PreviousState before it changes them, and things_restore copies them back by
 * index, so the drawing must leave the lists in their order and length. Shots are matched with
 * their old places by distance or traced back along their course; the other lists are matched with
 * game.previous by index.
 */
#include "gfx/gfx_between.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/numbers.h"
#include "game/shots.h"

namespace {

float distance_squared(Vec3 a, Vec3 b) {
    return dot(a - b, a - b);
}

// A longer way than FARTHEST_IN_A_TICK counts as a jump: the thing appears at its new place at
// once instead of sliding there.
Vec3 between(Vec3 before, Vec3 now, float blend) {
    return distance_squared(before, now) > FARTHEST_IN_A_TICK * FARTHEST_IN_A_TICK
               ? now
               : mix(before, now, blend);
}

// --- Marines and machines ---

// A client's own marine runs ahead of the host; corrections fade instead of jumping.
bool is_predicted(const Game& game) {
    return game.is_predicted && game.predict.own_position && game.local_index < game.players.size();
}

void marines_move(Game& game, float blend, PreviousState& saved) {
    const std::vector<Vec3>& before = game.previous.marines;
    const bool predicted = is_predicted(game);
    const bool known = before.size() == game.players.size();
    // Nothing is saved on this way out, so the restore touches no marine. Past it every marine is
    // saved, moved or not, because saved places are matched by index.
    if (!predicted && !known) return;
    for (size_t i = 0; i < game.players.size(); ++i) {
        Player& marine = game.players[i];
        saved.marines.push_back(marine.pos);
        if (predicted && i == game.local_index) {
            const PredictState& own = game.predict;
            marine.pos = between(own.previous_position, marine.pos, blend) + own.visual_offset;
        } else if (known) {
            marine.pos = between(before[i], marine.pos, blend);
        }
    }
}

void machines_move(Game& game, float blend, PreviousState& saved) {
    const std::vector<Vec3>& before = game.previous.machines;
    for (size_t i = 0; i < std::min(before.size(), game.machines.size()); ++i) {
        Machine& machine = game.machines[i];
        saved.machines.push_back(machine.pos);
        machine.pos = between(before[i], machine.pos, blend);
    }
}

// --- Shots: their list changes all the time. The old place is the one within reach that lies
// nearest to where the shot must have been.

float catch_radius_squared(const Projectile& shot) {
    // At a speed of 600 a shot that does not come from the sky finds old places up to 600 / 30 + 8
    // = 28 units away.
    const float speed = projectile_speed(shot);
    const float radius = comes_from_sky(shot.type) ? (speed > 0 ? 32 : 8) : speed / 30 + 8;
    return radius * radius;
}

// Closeness is measured from the expected place, but reach from where the shot is now. A shot with
// no old place in reach gets its own position back and so stands still in the blend.
Vec3 place_before(const std::vector<Vec3>& before, const Projectile& shot) {
    const Vec3 expected = shot.pos - shot.dir * (projectile_speed(shot) * TICK);
    const float reach = catch_radius_squared(shot);
    Vec3 nearest = shot.pos;
    float best = std::numeric_limits<float>::max();
    for (const Vec3 old : before) {
        const float distance = distance_squared(old, expected);
        if (distance >= best || distance_squared(old, shot.pos) > reach) continue;
        best = distance;
        nearest = old;
    }
    return nearest;
}

void shots_move(Game& game, float blend, PreviousState& saved) {
    for (Projectile& shot : game.projectiles) {
        const Vec3 now = shot.pos;
        saved.projectiles.push_back(now);
        if (shot.predicted) {
            // A predicted shot is drawn back along its own course without looking at old places:
            // at speed 600 and blend 0.25 by 600 / 60 * 0.75 = 7.5 units.
            const float back = projectile_speed(shot) / 60 * (1 - blend);
            shot.pos = now - shot.dir * back + shot.draw_offset;
            continue;
        }
        shot.pos = between(place_before(game.previous.projectiles, shot), shot.pos, blend);
    }
}

// --- Debris, doors and lifts ---

float angle_between(float before, float now, float blend) {
    // A step of 3 or more is taken for an angle that wrapped: from 3.1 to -3.1 a plain blend would
    // swing the piece through 0.
    return std::abs(now - before) < 3 ? mix(before, now, blend) : now;
}

void debris_move(Game& game, float blend, PreviousState& saved) {
    const std::vector<ParticlePlace>& before = game.previous.particles;
    for (size_t i = 0; i < std::min(before.size(), game.particles.size()); ++i) {
        Particle& piece = game.particles[i];
        saved.particles.push_back({piece.pos, piece.angles});
        piece.pos = between(before[i].pos, piece.pos, blend);
        piece.angles = {angle_between(before[i].angles.x, piece.angles.x, blend),
                        angle_between(before[i].angles.y, piece.angles.y, blend),
                        angle_between(before[i].angles.z, piece.angles.z, blend)};
    }
}

// A share from 0 to 1 that each thing of a list holds.
void shares_move(auto& things, auto share, const std::vector<float>& before, float blend,
                 std::vector<float>& saved) {
    // Lists of different length cannot be matched; saved then stays empty, and shares_restore
    // skips the list by the same test.
    if (before.size() != things.size()) return;
    for (size_t i = 0; i < before.size(); ++i) {
        float& value = things[i].*share;
        saved.push_back(value);
        value = clamp(mix(before[i], value, blend), 0, 1);
    }
}

void shares_restore(auto& things, auto share, const std::vector<float>& saved) {
    if (saved.size() != things.size()) return;
    for (size_t i = 0; i < saved.size(); ++i) things[i].*share = saved[i];
}

void places_restore(auto& things, const std::vector<Vec3>& saved) {
    for (size_t i = 0; i < saved.size(); ++i) things[i].pos = saved[i];
}

PreviousState things_move(Game& game, float blend) {
    // At the tick itself everything already stands in its true place. A predicting client still
    // has to go on, since visual_offset and draw_offset count at a blend of 1 too.
    const bool at_tick = blend >= 0.999f && !game.is_predicted;
    PreviousState saved;
    if (at_tick) return saved;
    marines_move(game, blend, saved);
    machines_move(game, blend, saved);
    shots_move(game, blend, saved);
    debris_move(game, blend, saved);
    shares_move(game.level.doors, &Door::openness, game.previous.doors, blend, saved.doors);
    shares_move(game.level.lifts, &MovingFloor::t, game.previous.lifts, blend, saved.lifts);
    return saved;
}

void things_restore(Game& game, const PreviousState& saved) {
    places_restore(game.players, saved.marines);
    places_restore(game.machines, saved.machines);
    places_restore(game.projectiles, saved.projectiles);
    for (size_t i = 0; i < saved.particles.size(); ++i) {
        game.particles[i].pos = saved.particles[i].pos;
        game.particles[i].angles = saved.particles[i].angles;
    }
    shares_restore(game.level.doors, &Door::openness, saved.doors);
    shares_restore(game.level.lifts, &MovingFloor::t, saved.lifts);
}

}  // namespace

void game_shown_between(Game& game, float tick_blend,
                        const std::function<void(const Game& shown)>& draw) {
    const PreviousState true_places = things_move(game, clamp(tick_blend, 0, 1));
    draw(game);
    things_restore(game, true_places);
}
