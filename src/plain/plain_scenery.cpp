/*
 * Puts the things that stand about in the sector, and the lights that mark them, on the software
 * canvas. Both entry points work in two steps: shared list functions fill a builder that lives for
 * one call, then loops here walk its lists and draw. A draw item carries an index into the
 * builder's instances, and an instance the start of its bones, so the builder must outlast the
 * drawing. Items pass a test of sight before rigs and boxes go their own ways, while ropes bring
 * finished triangles. Of the signals, halos and beams are drawn.
 */
#include "plain/plain_scenery.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "plain/plain_models.h"
#include "render_scene/scene_dynamic.h"
#include "render_scene/sprites_build.h"

namespace {

// Measured along the ground from the eye; height does not count.
constexpr float SIGHT = 2600;
constexpr float LARGE = 120;  // shows where its own cell does not

// Rows without their last column turn a direction.
Vec3 way_turned(const auto& rows, Vec3 way) {
    const auto along = [&](const Vec4& row) {
        return row.x * way.x + row.y * way.y + row.z * way.z;
    };
    return {along(rows.r0), along(rows.r1), along(rows.r2)};
}

// The posed skin around the middle of the item.
void rig_draw(View& view, const SceneBuilder& lists, const DrawItem& item, const Rig& rig) {
    const Inst& inst = lists.insts[item.inst];
    // The items share one list of bones, and `mats` is where those of this one begin.
    const auto bone = [&](size_t part) -> const Bone& { return lists.bones[inst.mats + part]; };
    // This skin belongs to the canvas and is filled anew for each rig, so what it holds is good
    // until the next one.
    RigSkin& skin = view.canvas.scratch_skin;
    skin.positions.clear();
    skin.normals.clear();
    for (size_t i = 0; i < rig.positions.size(); ++i) {
        // `weight` is the share of the second bone. At 0 that bone is not looked up.
        const auto [a, b, weight] = rig.bindings[i];
        Vec3 place = bone_point(bone(a), rig.positions[i]);
        if (weight > 0) place = mix(place, bone_point(bone(b), rig.positions[i]), weight);
        skin.positions.push_back(inst_point(inst, place) - item.centre);
    }
    // An upright unit vector comes out as long as the instance is scaled: at scale 2 the normals
    // are multiplied by 0.5 to be of length 1 again. This needs a scale that is the same along all
    // axes.
    const float scale = length(way_turned(inst, {0, 1, 0}));
    for (const RigCorner& corner : rig.corners) {
        // Normals go by corner, not by vertex, and follow the first bone alone, even where the
        // place is blended from two.
        const Vec3 normal = way_turned(bone(rig.bindings[corner.vertex].a), corner.normal);
        skin.normals.push_back(way_turned(inst, normal) * (1 / scale));
    }
    canvas_draw_skinned_rig(view.canvas, view.camera, rig, skin,
                            {.pos = item.centre,
                             .light = 1 + 0.5f * std::max(inst.glow, 0.0f),
                             .darkness = inst_darkness(inst)});
}

// The lamps are asked once, at the middle; each face then takes its light from the cube by the way
// it looks.
void box_draw(View& view, const SceneBuilder& lists, const DrawItem& item) {
    const Inst& inst = lists.insts[item.inst];
    const LightCube cube = canvas_light_cube(view.canvas, item.centre);
    std::array<ViewVertex, 8> corners;
    for (size_t i = 0; i < corners.size(); ++i) {
        vertex_to_view(view.camera, inst_point(inst, box_corner(i)), corners[i]);
    }
    // The clamp keeps a channel from running over into its neighbour: 1.5 gives 255, and 0.5 gives
    // 127.
    const auto byte = [](float share) { return uint32_t(clamp(share, 0, 1) * 255); };
    const uint32_t colour = byte(inst.color.x) << 16 | byte(inst.color.y) << 8 | byte(inst.color.z);
    for (const BoxFace& face : BOX_FACES) {
        // A box may be stretched unevenly, as the slabs are, so the turned normal is brought back
        // to length 1 first.
        const Vec3 light =
            light_cube_at(cube, unit_vector(way_turned(inst, face.normal))) + inst.tint;
        for (ViewVertex& corner : corners) corner.c = light;
        const auto [a, b, c, d] = face.corners;
        canvas_draw_flat_triangle(view.canvas, view.camera, {corners[a], corners[b], corners[c]},
                                  colour);
        canvas_draw_flat_triangle(view.canvas, view.camera, {corners[a], corners[c], corners[d]},
                                  colour);
    }
}

// A small item counts as 30: it is looked for up to 2630 away, as a ball of 48. The cell is asked
// last, and not at all for a radius above 120, since so large a thing can stick out of a hidden
// cell.
bool is_seen(const View& view, const Game& game, const DrawItem& item) {
    const float radius = std::max(item.radius, 30.0f);
    if (length(ground(item.centre - view.camera.eye)) > SIGHT + radius) return false;
    if (!ball_in_picture(view.canvas, view.camera, item.centre, 1.6f * radius)) return false;
    return radius > LARGE || near_visible_cell(view.visibility, game.level, ground(item.centre));
}

// An item whose mesh is neither a rig nor a box is left out.
void item_draw(View& view, const Game& game, const SceneBuilder& lists, const DrawItem& item) {
    if (!is_seen(view, game, item)) return;
    if (item.mesh.kind == MeshKind::rig)
        rig_draw(view, lists, item, game.rigs[item.mesh.index].rig);
    else if (item.mesh.kind == MeshKind::box)
        box_draw(view, lists, item);
}

void rope_draw(View& view, const Game& game, const RopeCache& ropes, const RopeDraw& rope) {
    const std::span triangles = std::span(ropes.rope_vertices).subspan(rope.first, rope.count);
    // `back` needs at least one vertex.
    if (triangles.empty()) return;
    const Vec3 start = rope.position, end = triangles.back().position;
    const auto is_near = [&](Vec3 place) {
        return length(ground(place - view.camera.eye)) < SIGHT &&
               near_visible_cell(view.visibility, game.level, ground(place));
    };
    // One end in sight is enough for the whole rope to be drawn.
    if (!is_near(start) && !is_near(end)) return;
    const LightCube cube = canvas_light_cube(view.canvas, mix(start, end, 0.5f));
    std::array<ViewVertex, 3> corners;
    for (size_t i = 0; i < triangles.size(); ++i) {
        // Three vertices in a row make a triangle. It is drawn once the third is in place, in the
        // colour of that one.
        vertex_to_view(view.camera, triangles[i].position, corners[i % 3]);
        corners[i % 3].c = light_cube_at(cube, triangles[i].normal);
        if (i % 3 == 2)
            canvas_draw_flat_triangle(view.canvas, view.camera, corners, triangles[i].colour);
    }
}

// Those that stand until they are shot down, and while they fall. Then they are floor.
void slabs_list(ScenePass& pass) {
    constexpr float HALF_WIDTH = 29, HALF_DEPTH = 12;
    for (const CellSet& set : pass.game.level.cell_sets) {
        const auto pose = set.kind == CellSetKind::slab ? slab_pose(set) : std::nullopt;
        if (!pose || set.state >= SLAB_FALL_TIME) continue;
        // Half the length: a slab of 4 cells reaches 2 cells to either side of its middle.
        const float half = float(set.cells.size()) * CELL_SIZE / 2;
        // The hinge is level with the upper face, so the middle sinks by half the thickness.
        const Vec3 middle = pose->hinge + pose->ahead * half - pose->up * HALF_DEPTH;
        Inst& slab = scene_draw_box(pass, middle, {1, 1, 1}, {}, 0x2C3030, 0, half);
        inst_turn(slab, pose->ahead * half, pose->up * HALF_DEPTH, pose->aside * HALF_WIDTH);
    }
}

// A halo is a square of two triangles; its first and third corner lie opposite.
void halo_draw(View& view, std::span<const SpriteVert, 6> halo) {
    // The first corner speaks for the whole halo, and strength above 1 adds nothing.
    const auto& [r, g, b, strength] = halo[0].light;
    canvas_draw_glow(view.canvas, view.camera, (halo[0].p + halo[2].p) * 0.5f,
                     length(halo[1].p - halo[0].p), Vec3{r, g, b} * std::min(strength, 1.0f));
}

}  // namespace

void frame_draw_scenery(View& view, const Game& game) {
    SceneBuilder lists;
    SceneCache cache;
    cache.ropes.swings = false;
    cache.ropes.view_point = view.camera.eye;
    const SceneView eye{
        .eye = view.camera.eye, .tick_blend = view.tick_blend, .visibility = view.visibility};
    ScenePass pass{game, game.rigs, lists, eye, {}, 0, cache};
    for (const auto list : {scene_titans, scene_kits, scene_loads, scene_falling, scene_pads,
                            scene_vaults, scene_triggers, scene_ragdolls, slabs_list})
        list(pass);
    for (const DrawItem& item : lists.draws) item_draw(view, game, lists, item);
    for (const RopeDraw& rope : cache.ropes.rope_draws) rope_draw(view, game, cache.ropes, rope);
}

void frame_draw_signals(View& view, const Game& game) {
    SpriteBuilder sprites;
    // The axes are laid level and up is straight up, so the sprites do not lean when the camera
    // tilts.
    sprites_clear(sprites, {
                               .eye = view.camera.eye,
                               .right = at_height(view.camera.right, 0),
                               .up = {0, 1, 0},
                               .forward = at_height(view.camera.forward, 0)
    });
    const DynamicSceneResult moving;
    const SpriteLook look;
    SpritePass pass{game, {}, moving, look, sprites};
    for (const auto list : {drawn_finds, drawn_loads, drawn_triggers, drawn_charges,
                            drawn_titan_cores, drawn_herald, drawn_snakes, drawn_pads})
        list(pass);
    const std::span<const SpriteVert> glows = sprites.glows;
    // Six vertices make a sprite; a shorter rest is not touched, as `first<6>` needs all six. The
    // shape is in the low byte, and the bits above it are masked off.
    for (size_t i = 0; i + 6 <= glows.size(); i += 6)
        if ((glows[i].kind.shape & 0xFF) == uint32_t(SpriteShape::halo))
            halo_draw(view, glows.subspan(i).first<6>());
    // A beam of width 0 is still drawn with 2, and one of width 1 with 5.
    for (const SceneBeam& beam : sprites.beams)
        canvas_draw_light_line(view.canvas, view.camera, beam.start, beam.end, 3 * beam.width + 2,
                               beam.colour * beam.power);
}
