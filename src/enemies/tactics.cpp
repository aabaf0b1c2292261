/*
 * Chooses where a machine should go to fight, out of the cover points in its context. Each search
 * passes a score function to places_rank, which drops the unfit points and returns a short list,
 * lowest score first. The tests for claims and lines of sight cost more, so they run down that
 * list only until one place passes. A place is returned as an index into context.points, and an
 * empty result means that none would do. The context is only read; claiming the place is left to
 * the caller.
 */
#include "enemies/tactics.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "levels/world.h"

namespace {

// Bounds the line tests that follow. If the first twelve fail, the thirteenth is not tried,
// however good it is.
constexpr size_t MOST_PLACES = 12;
constexpr float PLACE_ROOM = 96;  // between the places of two machines
constexpr int NO_LIMIT = 1000;

// Wrapping keeps headings on both sides of the seam close: 3.1 and -3.1 differ by about 0.08, not
// by 6.2.
float angle_between(float a, float b) {
    return std::abs(angle_wrap(a - b));
}

// The best places by a score, the lowest first. `score_of` gives none for one that will not do.
template <class ScoreOf>
std::vector<size_t> places_rank(const TacticContext& context, ScoreOf score_of) {
    struct Place {
        float score;
        size_t point;
    };
    std::vector<Place> places;
    for (size_t i = 0; i < context.points.size(); ++i)
        if (const std::optional<float> score = score_of(context.points[i]))
            places.push_back({*score, i});
    // Stable, so points of equal score stay in list order.
    std::ranges::stable_sort(places, {}, &Place::score);
    std::vector<size_t> best;
    for (const Place& place : places)
        if (best.size() < MOST_PLACES) best.push_back(place.point);
    return best;
}

bool is_taken(const TacticContext& context, const CoverPoint& point) {
    // Distances are taken on the ground, so a claim on another floor blocks the points above and
    // below it too. Claimed entries are used as indexes without a check and must fit
    // context.points.
    return std::ranges::any_of(context.claimed, [&](size_t other) {
        return length(ground(context.points[other].pos) - ground(point.pos)) < PLACE_ROOM;
    });
}

bool has_line(const TacticContext& context, Vec3 from, float target_height) {
    return world_line_clear_of_props(context.game.level, context.target + Vec3{0, target_height, 0},
                                     from);
}

bool is_hidden(const TacticContext& context, const CoverPoint& point) {
    return !has_line(context, raised(point.pos, 46), 45);
}

// Hidden itself, with a place beside it from which to shoot. Gives up after `most_tests` lines.
std::optional<PeekSpot> peek_find(const TacticContext& context, std::span<const size_t> places,
                                  int most_tests) {
    int tests = 0;
    for (const size_t place : places) {
        const CoverPoint& point = context.points[place];
        // Comes before the line tests and is not counted as one.
        if (is_taken(context, point)) continue;
        ++tests;
        if (!is_hidden(context, point)) continue;
        for (size_t i = 0; i < point.peek_count; ++i) {
            // A peek spot has no height of its own and borrows that of its point.
            const Vec2 spot = point.peek_spots[i];
            ++tests;
            if (has_line(context, at_height(spot, point.pos.y + 38), 39))
                return {
                    {place, spot}
                };
        }
        // Reached only after a hidden place whose peek spots all failed, so the count can pass the
        // limit. With 26 and four spots a place, each costs 5 tests: 25 goes on, 30 gives up.
        if (tests > most_tests) return {};
    }
    return {};
}

// Friends make a wounded machine feel safer.
bool has_ally_near(const TacticContext& context, const CoverPoint& point) {
    return std::ranges::any_of(context.allies,
                               [&](Vec2 ally) { return length(ally - ground(point.pos)) <= 230; });
}

}  // namespace

std::optional<size_t> tactic_flank_point(const TacticContext& context, Vec2 anchor) {
    const Vec2 target = ground(context.target);
    const float anchor_side = heading_of(anchor - target);
    const auto places = places_rank(context, [&](const CoverPoint& point) -> std::optional<float> {
        const Vec2 way = ground(point.pos) - target;
        const float side = heading_of(way);
        // Sides are headings seen from the target. More than 1.2 radians, about 69 degrees, must
        // lie between this point and the anchor.
        const bool fits = length(way) >= 150 && length(way) < 420 &&
                          std::abs(point.pos.y - context.target.y) < 60 &&
                          angle_between(side, anchor_side) > 1.2f;
        if (!fits) return {};
        // Against a retreating target, points ahead of it are cheaper.
        const float off_its_way =
            context.retreating ? angle_between(side, heading_of(context.target_velocity)) : 0;
        // A point 300 from the target, 200 from the machine and 0.5 radians off the retreat scores
        // 60 + 20 + 200 = 280.
        return 120 * off_its_way + 0.5f * std::abs(length(way) - 260) +
               length(ground(point.pos) - ground(context.me));
    });
    for (const size_t place : places)
        if (!is_taken(context, context.points[place]) && is_hidden(context, context.points[place]))
            return place;
    return {};
}

std::optional<size_t> tactic_firing_point(const TacticContext& context) {
    const auto places = places_rank(context, [&](const CoverPoint& point) -> std::optional<float> {
        const float way = length(ground(point.pos) - ground(context.me));
        const float range = length(ground(point.pos) - ground(context.target));
        const bool fits = way < context.reach && range >= 220 && range < 650 &&
                          std::abs(point.pos.y - context.me.y) < 60;
        if (!fits) return {};
        // Openness pays for walking: 100 more of it makes up for 60 units of way.
        return way - 0.6f * point.openness;
    });
    for (const size_t place : places) {
        const CoverPoint& point = context.points[place];
        // Unlike a flank, this place must see the target.
        if (!is_taken(context, point) && has_line(context, raised(point.pos, 60), 30)) return place;
    }
    return {};
}

std::optional<PeekSpot> tactic_peek_cover(const TacticContext& context) {
    const auto places = places_rank(context, [&](const CoverPoint& point) -> std::optional<float> {
        const float way = length(ground(point.pos) - ground(context.me));
        const bool fits = length(ground(point.pos) - ground(context.target)) > 130 && way >= 40 &&
                          way < context.reach && std::abs(point.pos.y - context.me.y) < 60;
        if (!fits) return {};
        // Dark places win: 0.5 less light is worth 130, as much as 260 units of way.
        return 260 * point.cell_light + 0.5f * way;
    });
    return peek_find(context, places, NO_LIMIT);
}

std::optional<PeekSpot> tactic_fallback_cover(const TacticContext& context) {
    const float distance = length(ground(context.target) - ground(context.me));
    const auto places = places_rank(context, [&](const CoverPoint& point) -> std::optional<float> {
        const float way = length(ground(point.pos) - ground(context.me));
        const float range = length(ground(point.pos) - ground(context.target));
        const bool fits =
            way >= 20 && way < context.reach && std::abs(point.pos.y - context.me.y) <= 60;
        if (!fits) return {};
        // Going nearer to the target costs extra. From 500 away, a point 400 from the target and
        // 200 from the machine scores 200 + 150 = 350, or 220 if the machine is hurt and has an
        // ally there. A point within 150 of the target is not ruled out, only put far back by 400.
        return (range < 150 ? 400.0f : 0) + way + 1.5f * std::max(distance - range, 0.0f) -
               (context.hurt && has_ally_near(context, point) ? 130.0f : 0);
    });
    return peek_find(context, places, 26);
}
