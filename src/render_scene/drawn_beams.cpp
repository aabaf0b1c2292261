/*
 * Queues lines of light in `beams` and turns them into glow quads that face the eye. Shots and
 * floor arcs only add to the queue; drawing walks it once, cuts each line into pieces for `glows`
 * and puts a flat star at the start of some strong ones. So whatever queues lines comes before
 * `drawn_beams`, and joining the drawings comes after it.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/hashes.h"
#include "base/numbers.h"
#include "game/event_kinds.h"
#include "levels/world.h"
#include "render_scene/sprites_build.h"

namespace {

// By BeamStyle.
constexpr auto BEAM_FLASH = [] {
    using enum EventKind;
    return std::to_array<EventKind>({
        arc_hit,
        slug_hit,
        siege_burn,
        obelisk_burn,
        tyrant_burn,
        siege_burn,
        siege_burn,
        rail_hit,
        heavy_beam_hit,
        heavy_beam_hit,
        heavy_beam_hit,
    });
}();
// Catches a missing entry but not a wrong order: a new style needs its row at its own place.
static_assert(BEAM_FLASH.size() == BEAM_STYLES);

bool is_of_local_marine(const Game& game, const Beam& beam) {
    return !beam.hostile && game.local_index < game.players.size() &&
           game.players[game.local_index].id == beam.owner;
}

SceneBeam shot_beam(const Game& game, const Beam& beam) {
    // At strength 1 a titan beam is 5.5 * 2.8 = 15.4 wide. Power passes the flash limit of 0.95
    // above strength 0.9 if hostile, above about 0.93 if not.
    const float t = beam.strength;
    return {
        .start = beam.start,
        .end = beam.end,
        .colour = colour_of(BEAM_COLOURS[size_t(beam.style)].colour),
        .width = (1 + 4.5f * t) * (beam.style == BeamStyle::titan ? 1 + 1.8f * t : 1),
        .power = beam.hostile ? 0.5f + 0.5f * t : 0.25f + 0.75f * t,
        .flash = BEAM_FLASH[size_t(beam.style)],
        .jagged = beam.style == BeamStyle::lightning,
        .from_hand = is_of_local_marine(game, beam),
    };
}

// --- Drawing ---

struct Ribbon {
    const SceneBeam& beam;
    Vec3 start{};
    Vec3 way{};  // to its end
    float length = 0;
    int pieces = 4;
    uint32_t seed = 0;
};

// The pieces grow longer away from the start.
float piece_start(const Ribbon& ribbon, int i) {
    // Four pieces start at 0, 1/16, 1/4 and 9/16 of the length.
    const float share = float(i) / float(ribbon.pieces);
    return share * share;
}

// Lightning jumps aside between its ends, another way in each strand.
Vec3 ribbon_point(const Ribbon& ribbon, uint32_t strand, int i) {
    const float share = piece_start(ribbon, i);
    const Vec3 point = ribbon.start + ribbon.way * share;
    // Both ends stay put, so the strands meet there.
    if (!ribbon.beam.jagged || i == 0 || i == ribbon.pieces) return point;
    const uint64_t hash = stable_hash(ribbon.seed, strand, uint32_t(i));
    const float a = float(hash & 255) / 127.5f - 1, b = float(hash >> 8 & 255) / 127.5f - 1;
    const Vec3 along = ribbon.way * (1 / ribbon.length);
    // The small z keeps the cross product from vanishing when the lightning runs straight up or
    // down.
    const Vec3 aside = unit(cross(along, {0, 1, 0.01f}));
    // A tenth of the distance from the start, but at most 5 units in the first strand and 9 in the
    // second.
    const float reach = std::min(0.1f * ribbon.length * share, float(4 * strand + 5));
    return point + (aside * a + cross(along, aside) * b) * reach;
}

void strand_push(SpriteBuilder& out, const Ribbon& ribbon, uint32_t strand) {
    const float width = ribbon.beam.width * (strand == 0 ? 1 : 0.5f);
    const float power = ribbon.beam.power * (strand == 0 ? 1.6f : 0.96f);
    Vec3 from = ribbon_point(ribbon, strand, 0);
    for (int i = 0; i < ribbon.pieces; ++i) {
        const Vec3 to = ribbon_point(ribbon, strand, i + 1);
        const Vec3 centre = (from + to) * 0.5f, along = (to - from) * 0.5f;
        const Vec3 view = centre - out.view.eye;
        // Closer than 130 units the ribbon narrows with the distance, down to a tenth of its
        // width.
        const float near = clamp(::length(view) / 130, 0.1f, 1);
        sprite_quad_push(out.glows, centre, along, unit(cross(along, view)) * (width * near),
                         lit(ribbon.beam.colour, power), sprite_kind(SpriteShape::beam, MARK_SOFT));
        // u counts world units along the whole beam.
        const float u0 = piece_start(ribbon, i), u1 = piece_start(ribbon, i + 1);
        // Relies on `sprite_quad_push` having just added six vertices at the end. With a length of
        // 160 the second of four pieces runs from 10 to 40.
        for (SpriteVert& corner : std::span(out.glows).last(6))
            corner.u = ribbon.length * mix(u0, u1, corner.u);
        from = to;
    }
}

void beam_draw(SpritePass& pass, const SceneBeam& beam) {
    constexpr float SHORTEST = 1;
    const float clock = pass.game.clock;
    const Vec3 start = beam.from_hand ? pass.moving.muzzle.value_or(beam.start) : beam.start;
    const Vec3 way = beam.end - start;
    const float length = ::length(way);
    // Also keeps `ribbon_point` from dividing by a length of zero.
    if (length < SHORTEST) return;
    if (!beam.from_hand && !beam.jagged && beam.power > 0.95f) {
        const EventLook& flash = event_look(beam.flash);
        flat_drawing_push(pass.out, SpriteShape::star, start, flash.flash_size, flash.colour, 0,
                          std::floor(clock * 15) * 37);
    }
    // One piece to 22 units: lightning 220 long gets 10. The seed below changes 20 times a second,
    // and the shape holds in between.
    const int pieces = beam.jagged ? truncate_to<int>(clamp(length / 22, 3, 28)) : 4;
    const Ribbon ribbon{beam, start, way, length, pieces, truncate_to<uint32_t>(clock * 20)};
    strand_push(pass.out, ribbon, 0);
    if (beam.jagged) strand_push(pass.out, ribbon, 1);
}

}  // namespace

void floor_arc_push(SpriteBuilder& out, const Level& level, Vec2 centre, float radius,
                    float heading, float half, float lift, const SceneBeam& beam) {
    // One piece to 90 units of arc: radius 500 and `half` 1 give 1000 / 90, rounded up to 12.
    const int pieces = clamp(ceil_to<int>(radius * 2 * half / 90), 6, 40);
    const auto point = [&](int i) {
        const float angle = heading - half + 2 * half * float(i) / float(pieces);
        const float x = centre.x + radius * std::cos(angle);
        const float z = centre.z + radius * std::sin(angle);
        return Vec3{x, level_floor_at(level, {x, z}) + lift, z};
    };
    for (int i = 0; i < pieces; ++i) {
        // `beam` must not be an element of `out.beams`, because the growing list may move its
        // elements.
        out.beams.push_back(beam);
        out.beams.back().start = point(i);
        out.beams.back().end = point(i + 1);
    }
}

void drawn_shot_beams(SpritePass& pass) {
    for (const Beam& beam : pass.game.beams) pass.out.beams.push_back(shot_beam(pass.game, beam));
}

void drawn_beams(SpritePass& pass) {
    // Drawing a beam must not add to `beams`, which would upset this walk; it writes to `glows`
    // and the drawings.
    for (const SceneBeam& beam : pass.out.beams) beam_draw(pass, beam);
}
