/*
 * Collects a frame's effects by running the drawing sections in a row over one shared SpritePass.
 * They all read the same game, particles, posed results and look, and the joining step comes last,
 * once every section has run. A helper for the sections lays ring drawings on the floor.
 */
#include "render_scene/sprites_build.h"

#include "base/numbers.h"
#include "levels/world.h"

void floor_ring_push(SpriteBuilder& out, const Level& level, SpriteShape shape,
                     const FloorRing& ring) {
    constexpr uint32_t SEEDS = 997;
    const float lift = clamp(ring.centre.y - level_floor_at(level, ground(ring.centre)), 0.5f, 2);
    // Half the size, held between 24 and 110: a size of 100 gives 50, one of 400 gives 110.
    const auto raster = truncate_to<uint32_t>(clamp(ring.size / 2, 24, 110));
    // The seed part is at most 996 << 1 = 1992, so it stays below bit 16 and cannot touch the
    // raster.
    floor_drawing_push(out, level, ring.centre, ring.size, lift, lit(ring.colour, ring.age),
                       sprite_kind(shape, MARK_DRAWN, raster << 16 | ring.seed % SEEDS << 1),
                       view_depth(out.view, ring.centre) + ring.size);
}

void scene_build_static(const Game& game, std::span<const FxParticle> particles,
                        const DynamicSceneResult& moving, const SpriteLook& look,
                        SpriteBuilder& out) {
    SpritePass pass{game, particles, moving, look, out};
    drawn_particles(pass);
    drawn_muzzle_flash(pass);
    drawn_dust(pass);
    drawn_lamps(pass);
    drawn_finds(pass);
    drawn_titan_cores(pass);
    drawn_pads(pass);
    drawn_snakes(pass);
    drawn_pools(pass);
    drawn_warnings(pass);
    drawn_charges(pass);
    drawn_meteors(pass);
    drawn_loads(pass);
    drawn_storm(pass);
    drawn_triggers(pass);
    drawn_shots(pass);
    drawn_events(pass);
    drawn_hits(pass);
    drawn_exit(pass);
    drawn_shot_beams(pass);
    drawn_arrivals(pass);
    drawn_herald(pass);
    drawn_beams(pass);
    sprites_join_drawings(out);
}
