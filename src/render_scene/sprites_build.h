#pragma once

#include <span>

#include "game/game.h"
#include "render_scene/drawn.h"
#include "render_scene/scene_dynamic.h"

// Everything of a frame that is light, smoke, drawing or mark. It reads the game and what was found
// out while the moving things were posed, and fills the lists of the SpriteBuilder.

// The look settings that it follows. A strength of 0 is off.
struct SpriteLook {
    bool toon = false;      // explosions are drawn by hand
    float toon_rate = 60;   // drawings a second
    float toon_size = 1;    // of the drawings
    float halo_power = 0;   // of lamps
    float shaft_power = 0;  // beams of lamps in the air
    float dust_power = 0;   // motes in the light
};

void scene_build_static(const Game& game, std::span<const FxParticle> particles,
                        const DynamicSceneResult& moving, const SpriteLook& look,
                        SpriteBuilder& out);

// --- For its sections, each in a file of its own

struct SpritePass {
    const Game& game;
    std::span<const FxParticle> particles;
    const DynamicSceneResult& moving;
    const SpriteLook& look;
    SpriteBuilder& out;
};

// A drawing on the floor that lies across several cells. Its age runs from 0 to 1.
struct FloorRing {
    Vec3 centre{};
    float size = 0;
    Vec3 colour{};
    float age = 0;
    uint32_t seed = 0;
};
void floor_ring_push(SpriteBuilder& out, const Level& level, SpriteShape shape,
                     const FloorRing& ring);

void drawn_particles(SpritePass& pass);
void drawn_muzzle_flash(SpritePass& pass);
void drawn_dust(SpritePass& pass);
void drawn_lamps(SpritePass& pass);
void drawn_finds(SpritePass& pass);
void drawn_titan_cores(SpritePass& pass);
void drawn_pads(SpritePass& pass);
void drawn_snakes(SpritePass& pass);
void drawn_pools(SpritePass& pass);
void drawn_warnings(SpritePass& pass);
void drawn_charges(SpritePass& pass);
void drawn_meteors(SpritePass& pass);
void drawn_loads(SpritePass& pass);
void drawn_storm(SpritePass& pass);
void drawn_triggers(SpritePass& pass);  // props that something hangs on
void drawn_shots(SpritePass& pass);
void drawn_events(SpritePass& pass);
void drawn_hits(SpritePass& pass);  // where shots strike machines
void drawn_exit(SpritePass& pass);
void drawn_shot_beams(SpritePass& pass);
void drawn_arrivals(SpritePass& pass);  // light from above on marines who arrive
void drawn_herald(SpritePass& pass);    // its waves, and what warns of them
void drawn_beams(SpritePass& pass);     // draws the beams of all
