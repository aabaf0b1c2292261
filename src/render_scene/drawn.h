#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/vectors.h"
#include "game/records.h"
#include "render_scene/fx_particle.h"
#include "render_scene/render_scene.h"

struct Level;

// Everything of the picture that is no mesh: light, smoke, fire, marks and pictures on flat quads.

enum class SpriteShape : uint8_t {
    picture,  // one of the icons
    halo,
    beam,
    puff,
    speck,  // even light
    shaft,  // of a spot lamp in dusty air
    fire,
    smoke,
    star,
    chip,  // one flat colour
    ring,
    inrush,
    splash,  // lies on a floor or wall, like all after it but the orb
    scorch,
    drip,
    orb,
    hole,
    target,  // from here on they are wide
    fall,
    crater,
};

// Layers of the pictures.
constexpr uint32_t EXIT_PICTURE = 7;
constexpr uint32_t PLASMA_PICTURE = 8;
constexpr uint32_t FIRST_BLAST_PICTURE = 11;

// How the grade treats a sprite: above MARK_SOFT it is something that matters and takes the accent
// colour of the sector.
constexpr uint8_t MARK_NONE = 0;
constexpr uint8_t MARK_SOFT = 63;  // keeps its colour in a greyed picture
constexpr uint8_t MARK_DRAWN = 127;
constexpr uint8_t MARK_FULL = 255;

struct SpriteKind {
    uint32_t shape = 0;   // and mark, a byte each
    uint32_t detail = 0;  // layer of a picture; of smoke and drawings the seed, and their raster
};
constexpr SpriteKind sprite_kind(SpriteShape shape, uint8_t mark = MARK_NONE, uint32_t detail = 0) {
    return {uint32_t(shape) | uint32_t(mark) << 8, detail};
}

// A corner of a sprite's triangle, 44 bytes.
struct SpriteVert {
    Vec3 p{};
    float u = 0;  // 0 to 1 across the picture
    float v = 0;
    Vec4 light{};  // colour and strength; of a drawing its age from 0 to 1
    SpriteKind kind{};
};
static_assert(sizeof(SpriteVert) == 44);
constexpr size_t SPRITE_VERTEX_LIMIT = 49'152;  // of all four lists

// A drawing of flat colours, a range of `drawn`.
struct FlatDrawing {
    float depth = 0;  // from the eye
    size_t first = 0;
    size_t count = 0;
};

// A line of light.
struct SceneBeam {
    Vec3 start{};
    Vec3 end{};
    Vec3 colour{};
    float width = 0;
    float power = 0;                          // above 0.95 it flashes at its start
    EventKind flash = EventKind::siege_burn;  // whose muzzle flash that is
    bool jagged = false;                      // lightning
    bool from_hand = false;                   // starts at the muzzle of the weapon in hand
};

struct PuffPlace {
    float depth = 0;
    uint32_t particle = 0;
};

// Filled anew by each frame. The first four lists are drawn, in this order; the drawings end up in
// `flats`, far to near.
struct SpriteBuilder {
    std::vector<SpriteVert> icons{};
    std::vector<SpriteVert> smoke{};
    std::vector<SpriteVert> flats{};
    std::vector<SpriteVert> glows{};

    SceneView view{};
    std::vector<FlatDrawing> drawings{};
    std::vector<SpriteVert> drawn{};
    std::vector<PuffPlace> puffs{};
    std::vector<SceneBeam> beams{};
};

void sprites_clear(SpriteBuilder& out, const SceneView& view);

// Sorts the drawings into `flats`. The farthest are left out when there is no room for all.
void sprites_join_drawings(SpriteBuilder& out);

// --- Places

// Length 1, or less for next to nothing.
Vec3 unit(Vec3 a);

// Along the view.
float view_depth(const SceneView& view, Vec3 point);

// 0 to 1: a glow of that size fades before the eye is inside.
float near_fade(const SceneView& view, Vec3 point, float size);

constexpr Vec4 lit(Vec3 colour, float strength) {
    return {colour.x, colour.y, colour.z, strength};
}

// --- Sprites. Sizes are half a side.

// u runs along `across`, v against `up`.
void sprite_quad_push(std::vector<SpriteVert>& out, Vec3 centre, Vec3 across, Vec3 up, Vec4 light,
                      SpriteKind kind);

// Looks at the eye.
void sprite_push(std::vector<SpriteVert>& out, const SceneView& view, Vec3 centre, float size,
                 Vec4 light, SpriteKind kind);

// A halo that fades near the eye.
void glow_push(SpriteBuilder& out, Vec3 centre, float size, Vec3 colour, float strength,
               uint8_t mark = MARK_SOFT);

// --- Drawings. Their age runs from 0 to 1; the seed tells them apart.

// Looks at the eye, and stands a little before its place so that no surface cuts it.
void flat_drawing_push(SpriteBuilder& out, SpriteShape shape, Vec3 point, float size, Vec3 colour,
                       float age, float seed);

// Lies on the surface of the particle.
void flat_mark_push(SpriteBuilder& out, SpriteShape shape, const FxParticle& particle, float size,
                    float age, float seed);

// A square that lies `lift` above the floor and follows its steps.
void floor_drawing_push(SpriteBuilder& out, const Level& level, Vec3 centre, float radius,
                        float lift, Vec4 light, SpriteKind kind, float depth);

// A beam that runs along the floor, `lift` above it: the part of a circle that lies `half` to both
// sides of `heading`.
void floor_arc_push(SpriteBuilder& out, const Level& level, Vec2 centre, float radius,
                    float heading, float half, float lift, const SceneBeam& beam);
