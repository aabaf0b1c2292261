/*
 * Marks what can be brought down by shots, and where it will land. A load glows at its supports,
 * or at its lock if it has none, until it is down; once it is no longer still, a ring on the floor
 * shows the danger. Separately, links between props and cell sets get a light and sparks while the
 * set still hangs on its prop. All flicker comes from the game clock and an index, so no state is
 * kept here.
 */
#include <algorithm>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/hazards.h"
#include "levels/world.h"
#include "levels/world_loads.h"
#include "render_scene/sprites_build.h"

// What can be shot down has a light where it gives; where a load will land a ring grows.

namespace {

float share_of(float turns) {
    return turns - std::floor(turns);
}

// Uneven, 0.25 to 1.
float flicker(float clock, float number) {
    const float slow = 0.5f + 0.5f * std::sin(2.6f * clock + 1.7f * number);
    // The sixth power turns the fast wave into short flashes: halfway up, at 0.5, it adds only
    // 0.007, at its peak 0.45. The sum could reach 1.2, so it is capped.
    const float fast = 0.5f + 0.5f * std::sin(9 * clock + 3.1f * number);
    return std::min(1.0f, 0.5f * slow + 0.25f + 0.45f * std::pow(fast, 6.0f));
}

// --- Loads

void supports_push(SpritePass& pass, const DropLoad& load, size_t number) {
    for (const SupportPoint& support : drop_load_support_points(load, pass.game.clock)) {
        // The number shifts the phase, so that the supports of one load do not flicker in step.
        const float light = 0.8f * flicker(pass.game.clock, float(3 * number + support.support));
        glow_push(pass.out, support.point, 20, {1, 0.62f, 0.18f}, light + 0.9f, MARK_FULL);
        glow_push(pass.out, support.point, 7, {1, 0.95f, 0.7f}, light + 1, MARK_FULL);
    }
}

// The lock of a crane's hook glows, with a red light on it that blinks, and fades when it opens.
void lock_push(SpritePass& pass, const DropLoad& load, size_t number, float shaken) {
    const Vec3 lock = raised(load.pos, -149) + at_height(load.dir * 21, 0);
    if (load.state == LoadState::still) {
        const bool blinks = share_of(1.6f * pass.game.clock + 0.3f * float(number)) < 0.5f;
        glow_push(pass.out, lock, 28, {1, 0.62f, 0.16f}, 1.6f, MARK_FULL);
        glow_push(pass.out, lock, 10, {1, 0.9f, 0.6f}, 1.5f, MARK_FULL);
        glow_push(pass.out, raised(lock, 9), 6, {1, 0.16f, 0.06f}, blinks ? 1.8f : 0.63f,
                  MARK_FULL);
    } else {
        glow_push(pass.out, lock, 12, {1, 0.85f, 0.5f}, 1.2f * (1 - 0.5f * shaken), MARK_FULL);
    }
}

void load_push(SpritePass& pass, const DropLoad& load, size_t number) {
    if (load.state == LoadState::down) return;
    // Runs from 0 to 1 while the load shakes and stays at 1 while it falls, so the ring is full
    // before the load comes down. Half shaken, the lock has faded from 1.2 to 0.9. For a still
    // load the value is not used: its lock has its own lights and it gets no ring.
    const float shaken =
        load.state == LoadState::shaking ? std::min(1.0f, load.timer / LOAD_SHAKE_TIME) : 1;
    if (load.supports > 0)
        supports_push(pass, load, number);
    else
        lock_push(pass, load, number, shaken);
    if (load.state == LoadState::still) return;
    floor_ring_push(pass.out, pass.game.level, SpriteShape::fall,
                    {
                        .centre = at_height(load.pos, load.floor + 0.8f),
                        .size = 75.64f,
                        .colour = {1, 0.18f, 0.08f},
                        .age = shaken,
                        .seed = uint32_t(700 + number)
    });
}

// --- Props that hold up slabs or heaps of rubble

struct TriggerLight {
    Vec3 place{};
    Vec3 colour{};
};

// Of a slab on its cable, where a shot parts it.
std::optional<TriggerLight> trigger_light(const Level& level, const PropLink& link) {
    // Numbers count from 1, and 0 means no cell set: number 1 is cell_sets[0]. The prop index is
    // not checked here; the caller has to do that first.
    if (link.number == 0 || link.number > level.cell_sets.size()) return {};
    const CellSet& cells = level.cell_sets[link.number - 1];
    const Prop& prop = level.props[link.prop];
    // A light shows only while the state is negative and the prop stands.
    if (cells.state >= 0 || !prop.standing) return {};
    switch (cells.kind) {
        case CellSetKind::bridge:
            return {};
        case CellSetKind::rubble:
            return TriggerLight{
                prop_middle(level, prop), {1, 0.36f, 0.08f}
            };
        case CellSetKind::slab:
            // The first span held by this prop counts. Its light sits a quarter of the way from
            // the strut to the free end; without such a span there is none.
            for (const SpanStrut& span : level_span_points(level))
                if (span.prop == link.prop)
                    return TriggerLight{
                        mix(span.strut, span.free_end, 0.25f), {1, 0.55f, 0.16f}
                    };
            return {};
    }
    return {};
}

// Jumps off the light three times a second.
void spark_push(SpritePass& pass, Vec3 from, uint64_t number) {
    const float turns = 3 * pass.game.clock + 0.37f * float(number);
    // Only the first 0.3 of each turn shows a spark. At a share of 0.15 the phase is 0.5: the
    // spark is 15 above the light and at half its strength.
    const float phase = share_of(turns) / 0.3f;
    if (phase >= 1) return;
    // Hashing the whole turn keeps the direction fixed during one jump and picks another for the
    // next.
    const uint64_t hash = stable_hash(number, truncate_to<uint32_t>(turns));
    const float angle = float(hash & 1023) / 1023 * TAU;
    const Vec3 place = from + Vec3{10 * std::cos(angle), 6 + 18 * phase, 10 * std::sin(angle)};
    glow_push(pass.out, place, 3, {1, 0.8f, 0.4f}, 1.6f * (1 - phase), MARK_FULL);
}

}  // namespace

void drawn_loads(SpritePass& pass) {
    const auto& loads = pass.game.level.loads;
    for (size_t i = 0; i < loads.size(); ++i) load_push(pass, loads[i], i);
}

void drawn_triggers(SpritePass& pass) {
    for (const PropLink& link : pass.game.level.bridge_switches) {
        // Must come before trigger_light, which indexes the props with this number.
        if (link.prop >= pass.game.level.props.size()) continue;
        const auto light = trigger_light(pass.game.level, link);
        if (!light) continue;
        const float power = 0.9f * flicker(pass.game.clock, float(link.prop));
        glow_push(pass.out, light->place, 30, light->colour, power + 0.7f, MARK_FULL);
        glow_push(pass.out, light->place, 9, {1, 0.92f, 0.7f}, power + 1, MARK_FULL);
        spark_push(pass, light->place, link.prop);
    }
}
