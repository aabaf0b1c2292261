#include "bot/bot_cover.h"

#include <cmath>
#include <optional>

#include "base/numbers.h"
#include "base/trig.h"
#include "bot/bot_move.h"
#include "enemies/titan_fight.h"
#include "levels/world.h"

namespace {

constexpr float RUNNING = 210;  // units a second

// The whole body, and also when the head from which the threat looks comes down a little.
bool is_hidden(const Level& level, Vec2 at, Vec3 threat) {
    constexpr float SHOULDER = 20, NOD = 70;
    const Vec2 way = way_to(ground(threat), at);
    const Vec2 across = Vec2{-way.z, way.x} * SHOULDER;
    const float chest = level_floor_at(level, at) + 40;
    for (const Vec2 side : {Vec2{}, across, -across})
        for (const float drop : {0.0f, NOD})
            if (world_line_clear(level, at_height(at + side, chest), raised(threat, -drop)))
                return false;
    return true;
}

// The nearest place that the threat does not see, on the same floor.
std::optional<Vec2> bot_find_cover(const Level& level, Vec2 at, Vec3 threat) {
    constexpr int RINGS = 5, SPOTS = 12;
    const float floor = level_floor_at(level, at);
    for (int i = 0; i < RINGS * SPOTS; ++i) {
        const float radius = 80 * float(1 + i / SPOTS);
        const Vec2 spot = at + heading_direction(TAU * float(i % SPOTS) / SPOTS) * radius;
        if (std::abs(level_floor_at(level, spot) - floor) < 40 &&
            path_segment_walkable(level, at, spot) && is_hidden(level, spot, threat))
            return spot;
    }
    return {};
}

// Seconds until the titan's beam burns this marine; 0 while it does.
std::optional<float> beam_comes(const Game& game, const Titan& titan, const Player& marine) {
    if (!titan.alive || titan.target != marine.id) return {};
    if (titan.phase == TitanPhase::fire || titan.phase == TitanPhase::salvo) return 0;
    const TitanRig* const form = titan_form(game, titan).form;
    if (!form || titan.phase != TitanPhase::charge) return {};
    return titan_phase_length(*form, titan.phase) - titan.phase_time;
}

// Whether the marine is so near that the beam cannot point down at it, or gets there.
bool stay_below(const Game& game, const Player& marine, const Titan& titan, Vec3 eye, float seconds,
                BotSteer& steer) {
    const float steepest = -TITAN_STATS[size_t(titan.kind)].min_pitch;
    const float safe = (eye.y - marine.pos.y) * cosine(steepest) / sine(steepest) - 50;
    const Vec2 at = ground(marine.pos);
    const float to_go = length(ground(eye) - at) - safe;
    if (to_go <= 0) return true;
    if (to_go > RUNNING * (seconds + 0.3f)) return false;
    const Vec2 way = bot_steer_probe(game.level, marine, way_to(at, ground(eye)));
    if (way == Vec2{}) return false;
    steer.move = way;
    return true;
}

// To the side to which the marine runs already: a titan turns too slowly to follow for long.
void cross_beam(const Game& game, const Player& marine, const Titan& titan, BotSteer& steer) {
    const Vec2 along = heading_direction(heading_of(ground(titan.aim)));
    const Vec2 across{-along.z, along.x};
    const Vec2 away = dot(ground(marine.velocity), across) > 0 ? across : -across;
    steer.move = bot_steer_probe(game.level, marine, away);
    if (steer.move == Vec2{}) steer.move = bot_steer_probe(game.level, marine, -away);
}

}  // namespace

bool bot_hide(const Game& game, const Player& marine, Vec3 from, float seconds, BotSteer& steer) {
    const Vec2 at = ground(marine.pos);
    if (is_hidden(game.level, at, from)) {
        if (seconds < 0.4f) steer.move = {};
        return true;
    }
    const std::optional<Vec2> cover = bot_find_cover(game.level, at, from);
    if (!cover) return false;
    const float distance = length(*cover - at);
    if (seconds > distance / RUNNING + 0.15f) return true;
    steer.move = distance > 12 ? way_to(at, *cover) : Vec2{};
    return true;
}

void bot_evade_beams(const Game& game, const Player& marine, BotSteer& steer) {
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        const Titan& titan = game.titan.list[i];
        const std::optional<float> seconds = beam_comes(game, titan, marine);
        if (!seconds) continue;
        steer.hold_second_button = false;  // who hovers is an easy target
        const Vec3 eye = titan_emitter_point_of(game, i);
        // Its core opens now: worth standing there until it burns.
        const bool opens = TITAN_STATS[size_t(titan.kind)].core_class == TitanCore::around_beam;
        if (opens && *seconds > 0) return;
        const bool is_arch = titan.kind == TitanKind::arch;
        if (is_arch && stay_below(game, marine, titan, eye, *seconds, steer)) return;
        if (bot_hide(game, marine, eye, *seconds, steer)) return;
        if (*seconds == 0) cross_beam(game, marine, titan, steer);
        return;
    }
}
