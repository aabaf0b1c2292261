/*
 * Walks a titan between a few points, one tick at a time. titan_move_step builds a route when
 * there is none, then turns toward the chosen point, steps along its own heading, and has
 * route_choose pick another point on arrival or after being blocked too long. The route, the point
 * and the blocked time stay in the titan between ticks. Phase changes and the limits of turning
 * and aiming are kept here as well.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/titan_fight.h"
#include "levels/world.h"

// Titans are slow: they walk from point to point, turn on the spot and aim ahead of them.

namespace {

bool titan_can_stand(const Level& level, Vec2 at, float radius, float y) {
    return world_circle_fits(level, at, radius, y, false) &&
           !world_cell_is_wet(level, world_cell_at(at));
}

// Who has no way of its own walks in a ring, the widest that has room.
std::vector<Vec2> patrol_route(const Level& level, Vec2 around) {
    std::vector<Vec2> route;
    for (const float radius : {6 * CELL_SIZE, 4 * CELL_SIZE, 2.5f * CELL_SIZE}) {
        // Four points are enough. If the widest ring has two and the next adds three, the route
        // holds five and the narrowest is left out.
        if (route.size() > 3) break;
        for (int i = 0; i < 8; ++i) {
            const Vec2 point = around + heading_direction(float(i) * PI / 4) * radius;
            // Asks for a radius of 60 where a step asks for 40, so a point has some room to spare.
            if (titan_can_stand(level, point, 60, level_floor_at(level, point) + 20))
                route.push_back(point);
        }
    }
    // An empty route would make titan_move_step build it again on each tick.
    if (route.empty()) route.push_back(around);
    return route;
}

// To the point nearest to its target, or to the second one: by turns, so that it does not stand.
void route_choose(Titan& titan, const Player* target) {
    titan.stuck_time = 0;
    std::vector<size_t> others;
    // The point it has just reached or given up is left out. On a new route route_at is past the
    // end, so nothing is.
    for (size_t i = 0; i < titan.route.size(); ++i)
        if (i != titan.route_at) others.push_back(i);
    if (target)
        std::ranges::stable_sort(others, {}, [&](size_t point) {
            return length(titan.route[point] - ground(target->pos));
        });
    // An even step count takes the first, an odd one the second if there is one. Without a target
    // that is by route order.
    titan.route_at =
        others.empty() ? 0 : others[std::min<size_t>(titan.steps % 2, others.size() - 1)];
}

}  // namespace

void titan_enter_phase(Titan& titan, TitanPhase phase) {
    // The pose fades from prev_phase by phase_time, so a phase set without these two would jump.
    titan.prev_phase = titan.phase;
    titan.phase = phase;
    titan.phase_time = 0;
}

void titan_turn_toward(Titan& titan, Vec2 at, float rate) {
    // The wrap picks the shorter way round: from yaw 3.0 to heading -3.0 it is about 0.28 forward,
    // not 6 back.
    const float to_go = angle_wrap(heading_of(at - ground(titan.pos)) - titan.yaw);
    titan.yaw = angle_wrap(titan.yaw + clamp(to_go, -rate * TICK, rate * TICK));
}

Vec3 titan_aim_direction(float yaw, TitanKind kind, Vec3 direction) {
    constexpr float WIDEST = 1.3f;
    const Vec2 level = ground(direction);
    const float pitch = std::max(arc_tangent(direction.y, std::max(length(level), 0.0001f)),
                                 TITAN_STATS[size_t(kind)].min_pitch);
    // A target behind the titan gives a direction 1.3 radians to the nearer side, not a shot
    // through its own back.
    const float aside = clamp(angle_wrap(heading_of(level) - yaw), -WIDEST, WIDEST);
    return view_direction(yaw + aside, pitch);
}

void titan_move_step(const TitanTurn& turn) {
    Titan& titan = turn.titan;
    const Level& level = turn.game.level;
    if (titan.route.empty()) {
        titan.route = patrol_route(level, ground(titan.pos));
        titan.route_at = titan.route.size();
        return route_choose(titan, turn.target);
    }
    if (titan.route_at >= titan.route.size()) return;
    const Vec2 goal = titan.route[titan.route_at];
    const Vec2 way = goal - ground(titan.pos);
    if (length(way) < 70 || titan.stuck_time > 2) return route_choose(titan, turn.target);

    const float haste = titan_haste(turn.game);
    const float off = std::abs(angle_wrap(heading_of(way) - titan.yaw));
    // 1 when it faces the point, 0.75 at 0.3 radians off, and 0 from 1.2 on, where it turns
    // without walking.
    const float facing = clamp(1 - off / 1.2f, 0, 1);
    titan_turn_toward(titan, goal, TITAN_STATS[size_t(titan.kind)].turn_rate * haste);
    const TitanRig& form = *turn.form.form;
    // The legs run at 0.45 of their pace even when it turns on the spot. Facing the point they run
    // at full pace, and one clip covers one stride length.
    titan.walk_time =
        std::fmod(titan.walk_time + (0.45f + 0.55f * facing) * haste * TICK, form.walk_len);
    const float step = form.stride_length / form.walk_len * facing * haste * TICK;
    const Vec2 to = ground(titan.pos) + heading_direction(titan.yaw) * step;
    // A blocked step adds to the stuck time only if the titan was trying to walk. The time adds up
    // over the whole way to the point, as route_choose is what clears it here.
    if (titan_can_stand(level, to, 40, titan.pos.y + 20))
        titan.pos = at_height(to, approach(titan.pos.y, level_floor_at(level, to), 1));
    else if (facing > 0)
        titan.stuck_time += TICK;
}
