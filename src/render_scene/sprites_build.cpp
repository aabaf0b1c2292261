#include "render_scene/sprites_build.h"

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
