/*
 * Draws what falls or breaks in a level out of plain boxes and ropes. Meteors and rubble are
 * worked out anew in each frame from a number and a time, so they keep no state here. A cable is
 * either drawn straight between its ends or handed over as two loose ropes, which are known from
 * frame to frame by their numbers.
 */
#include <algorithm>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/hazards.h"
#include "levels/world.h"
#include "render_scene/scene_dynamic.h"

// Meteors, the cables of raised slabs, and heaps of rubble that burst.

namespace {

// Only its last second is seen. Three boxes that cross look like a rock.
void meteor_draw(ScenePass& pass, const StormRing& ring) {
    // Runs from 1 down to 0 at the impact; below that the meteor has landed and is no longer
    // drawn.
    const float left = METEOR_WARNING - ring.time;
    if (left < 0 || left > 1) return;
    const Vec3 place = meteor_rock(ring);
    // The id sets rings apart, so that they do not turn alike.
    const Vec3 turn = Vec3{1, 0.7f, 0.4f} * (float(ring.id) + 7 * pass.game.clock);
    for (int lump = 0; lump < 3; ++lump) {
        const Vec3 half = Vec3{15, 11 - 1.5f * float(lump), 13} * ring.size;
        const Vec3 angles = turn + Vec3{1, 1.3f, 0.6f} * (0.9f * float(lump));
        scene_draw_box(pass, place, half, angles, 0x201814).tint = {1.3f, 0.42f, 0.12f};
    }
}

// The cable by which a prop holds up a slab, as taut as the light on it wants it. When the prop has
// fallen it is parted, and either end hangs.
void span_cable_draw(ScenePass& pass, const SpanStrut& span) {
    const Level& level = pass.game.level;
    constexpr RopeStyle CABLE{.link = 8, .thickness = 5, .colour = 0x403830};
    // A length of 100 gives 12.5, thus 13 links. At least two are needed so that each end has one
    // after the cable parts.
    const size_t links =
        std::max(ceil_to<size_t>(length(span.free_end - span.strut) / CABLE.link), size_t{2});
    if (level.props[span.prop].standing)
        return scene_draw_rope(pass, CABLE, points_between(span.strut, span.free_end, links), 0);

    // It parts a quarter of the way from the strut: of 13 links 3 stay here and 10 go to the other
    // end.
    LooseRope cable{.owner = RopeOwner::span,
                    .number = 2 * span.prop,
                    .style = CABLE,
                    .links = std::max(links / 4, size_t{1}),
                    .start = span.strut,
                    .end = mix(span.strut, span.free_end, 0.25f),
                    .floor = level_floor_at(level, ground(span.strut))};
    scene_swing_rope(pass, cable);
    cable.start = span.free_end;
    cable.links = links - cable.links;
    // Each prop owns two numbers, 6 and 7 for prop 3, so the halves do not share one swing.
    cable.number += 1;
    scene_swing_rope(pass, cable);
}

// --- Rubble

constexpr float BURST_TIME = 1.7f;  // seconds, then nothing is left of it
constexpr size_t CHUNKS = 9;        // a cell, in three layers

// Holds only a reference to the cells, so it must not outlive them.
struct Heap {
    const CellSet& cells;
    uint64_t number = 0;
    Vec2 middle{};
};

// It rests in the heap; once that bursts it flies out, turns and shrinks away.
void chunk_draw(ScenePass& pass, const Heap& heap, size_t cell_number, size_t number) {
    // The same chunk gets the same hash in every frame. Otherwise its size, place and path would
    // flicker.
    const uint64_t hash = stable_hash(heap.number, std::string_view("rubble"),
                                      uint64_t(cell_number), uint64_t(number));
    // Eight bits from `bit` on, as 0 to 1. Starts less than eight apart overlap, so those shares
    // are not independent.
    const auto share = [hash](int bit) { return float(hash >> bit & 255) / 255; };
    const Cell cell = heap.cells.cells[cell_number];
    const float floor = world_floor_at(pass.game.level, cell);
    // From 13 to 30 for the first chunk; the ninth is 6.4 smaller. Higher numbers also lie higher,
    // in layers 34 apart.
    float size = 13 + 17 * share(0) - 0.8f * float(number);
    Vec3 place{(float(cell.x) + 0.2f + 0.6f * share(8)) * CELL_SIZE,
               floor + 0.8f * size + 34 * float(number / 3) + 8 * share(16),
               (float(cell.z) + 0.2f + 0.6f * share(24)) * CELL_SIZE};
    Vec3 angles{0.8f * share(20), 6.28f * share(12), 0.8f * share(4)};
    const float time = std::max(heap.cells.state, 0.0f);
    if (time > 0) {
        const Vec2 away =
            Vec2{60 * share(2) - 30, 60 * share(10) - 30} + ground(place) - heap.middle;
        // The division leaves only the direction, so speed is 180 to 440 whatever the distance.
        // The lower bound of 1 avoids dividing by zero.
        const Vec2 way = away * ((180 + 260 * share(6)) * time / std::max(length(away), 1.0f));
        // At the slowest start of 260 it peaks after about 0.29 seconds, some 38 up.
        const float rise = (260 + 300 * share(14)) * time - 450 * time * time;
        place += at_height(way, rise);
        place.y = std::max(place.y, floor + 0.3f * size);
        angles += Vec3{1, 1, 1} * ((4 + 6 * share(18)) * time);
        // Shrinks slowly at first: at half the burst time 0.75 of the size is left, at its end
        // nothing.
        size *= 1 - time / BURST_TIME * (time / BURST_TIME);
    }
    // At most 24 is added to each colour byte, too little to carry into the next.
    const uint32_t grey = truncate_to<uint32_t>(24 * share(22));
    scene_draw_box(pass, place, Vec3{1, 0.75f, 0.9f} * size, angles, 0x483C30 + grey * 0x010101,
                   stable_hash(hash, truncate_to<uint32_t>(60 * time)), 1.4f * size);
}

void rubble_draw(ScenePass& pass, const CellSet& cells, uint64_t number) {
    // The small slack lets a state that stops just short of the end by rounding count as gone.
    const bool is_gone = cells.state >= BURST_TIME - 0.001f;
    if (cells.kind != CellSetKind::rubble || is_gone || cells.cells.empty()) return;
    Heap heap{.cells = cells, .number = number};
    for (const Cell cell : cells.cells)
        heap.middle += cell_centre(cell) * (1 / float(cells.cells.size()));
    for (size_t cell = 0; cell < cells.cells.size(); ++cell)
        for (size_t chunk = 0; chunk < CHUNKS; ++chunk) chunk_draw(pass, heap, cell, chunk);
}

}  // namespace

void scene_falling(ScenePass& pass) {
    const Level& level = pass.game.level;
    if (level.meteors)
        for (const StormRing& ring : level.meteors->rings) meteor_draw(pass, ring);
    for (const SpanStrut& span : level_span_points(level)) span_cable_draw(pass, span);
    // The index seeds the hashes, so a heap keeps its look only while its place in the list stays
    // the same.
    for (size_t i = 0; i < level.cell_sets.size(); ++i) rubble_draw(pass, level.cell_sets[i], i);
}
