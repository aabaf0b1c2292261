/*
 * Turns shots at supports into falling loads. drop_load_support_hit splits the id it gets: a strut
 * passes the hit on to its prop, while a load's support goes through support_weaken, which counts
 * hits and broken supports until load_release sets the load shaking. hanging_points lists the
 * struts that still stand, with ids of the same kind.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <bit>
#include <string_view>

#include "game/combat.h"
#include "game/game_events.h"
#include "game/game_messages.h"
#include "game/hazards.h"
#include "levels/world.h"

// What holds up loads and slabs, and can be shot away.

namespace {

constexpr uint32_t SPARKS = 0xFFC860;

struct LastSupport {
    LoadKind kind;
    std::string_view text;
};
constexpr auto LAST_SUPPORTS = std::to_array<LastSupport>({
    {LoadKind::hoist,   "THE LAST ROPE PARTS - THE LOAD FALLS"  },
    {LoadKind::propped, "THE LAST PROP BUCKLES - THE SLAB FALLS"},
    {LoadKind::chained, "THE ANCHOR BREAKS - THE CHAIN RUNS OUT"},
});
static_assert(table_is_complete(LAST_SUPPORTS, &LastSupport::kind));

void strut_hit(Game& game, size_t prop, Vec3 point) {
    game_push_sound_event(game, point, {0, 1, 0}, EventKind::spark_burst);
    particles_burst(game, point, 10, SPARKS, 190, 1.2f);
    prop_take_hit(game, prop, 10);
}

void load_release(Game& game, DropLoad& load, std::string_view text) {
    load.state = LoadState::shaking;
    load.timer = 0;
    game_post_hud_message(game, EVERYBODY,
                          fmt::format("{} ({})", text, sector_name_at(game, ground(load.pos))),
                          2.6f);
}

void support_weaken(Game& game, DropLoad& load, size_t support) {
    // Compares before it subtracts: a support with 3 hits survives two and breaks at the third,
    // when 1 is read.
    if (load.support_hits[support]-- >= 2) return;
    // One bit for each support, so none is counted twice: with 4 supports and bits 0 and 2 set, 2
    // are left.
    load.broken |= uint8_t(1 << support);
    const int left = load.supports - std::popcount(load.broken);
    if (left <= 0) return load_release(game, load, LAST_SUPPORTS[size_t(load.kind)].text);
    const bool is_propped = load.kind == LoadKind::propped;
    game_post_hud_message(
        game, EVERYBODY,
        fmt::format("{} - {} LEFT", is_propped ? "A PROP BUCKLES" : "A ROPE PARTS", left), 2);
}

}  // namespace

std::vector<HangingPoint> hanging_points(const Game& game) {
    std::vector<HangingPoint> points;
    for (const SpanStrut& span : level_span_points(game.level)) {
        if (game.level.props[span.prop].standing)
            points.push_back({support_id({.owner = span.prop, .is_strut = true}),
                              mix(span.strut, span.free_end, 0.25f)});
    }
    return points;
}

void drop_load_support_hit(Game& game, uint64_t id, Vec3 point) {
    const auto [index, support, is_strut] = support_named(id);
    if (is_strut) return strut_hit(game, index, point);
    if (index >= game.level.loads.size()) return;
    DropLoad& load = game.level.loads[index];
    const auto supports = drop_load_support_points(load, game.clock);
    const auto place = std::ranges::find(supports, support, &SupportPoint::support);
    // A support that is not among the load's present points is ignored, without even a spark.
    if (place == supports.end()) return;

    const Vec3 way = point - place->point;
    // The max avoids a division by zero for a hit right on the support; nearer than 1, the
    // direction just comes out shorter.
    game_push_sound_event(game, point, way * (1 / std::max(length(way), 1.0f)),
                          EventKind::spark_burst);
    particles_burst(game, point, 14, SPARKS, 210, 1.3f);
    // Prediction ends with sound and sparks; the hits and the state of the load stay as they are.
    if (game.is_predicted) return;
    if (load.supports > 0) {
        support_weaken(game, load, support);
    } else {
        load_release(game, load, "CRANE LOCK SHOT - THE LOAD FALLS");
    }
}
