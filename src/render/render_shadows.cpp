/*
 * Draws the depth maps from which shadows are read: tiles of an atlas for lamps and other lights,
 * and a separate map for the sun that can be filled in parts over several frames.
 * render_shadows_prepare has to come first in a frame, since it chooses the faces and uploads one
 * matrix for each, with the sun's after the last. render_shadows_draw then records the passes,
 * which find their matrix by that same order. Both must get the same frame, because the chosen
 * faces refer to its lights and models by index.
 */
#include "render/render_shadows.h"

#include <algorithm>

#include "base/numbers.h"
#include "render/render.h"
#include "render/shadow_faces.h"

namespace {

// The views of all shadows of a frame lie in one buffer; each draw picks its own.
struct alignas(CASTER_STEP) Caster {
    Mat4 view{};
};
// If the contents outgrew the step, the alignment would round the size up to 512, and offsets
// counted in steps of 256 would hit the middle of records.
static_assert(sizeof(Caster) == CASTER_STEP);

// There is no colour attachment, only depth, cleared to the farthest value if `load` asks for it.
// Group 0 stays bound for the whole pass; the caller adds group 1 through caster_set, and has to
// end the pass.
gpu::RenderPassEncoder shadow_begin(Renderer& renderer, gpu::CommandEncoder encoder,
                                    gpu::TextureView map, gpu::LoadOp load, GpuPass which) {
    const gpu::RenderPassDepthStencilAttachment depth{.view = map,
                                                      .depth_load_op = load,
                                                      .depth_store_op = gpu::StoreOp::store,
                                                      .depth_clear_value = 1};
    const gpu::RenderPassEncoder pass = gpu::encoder_begin_render_pass(
        encoder, {.label = "shadow",
                  .depth_stencil_attachment = &depth,
                  .timestamp_writes = pass_stamps_of(renderer.stamps, which)});
    gpu::pass_set_bind_group(pass, 0, renderer.resources.shadow_group, 0, nullptr);
    return pass;
}

// Number 3 gives offset 768. The number must be that of a record written by
// render_shadows_prepare.
void caster_set(const Renderer& renderer, gpu::RenderPassEncoder pass, size_t number) {
    const uint32_t offset = uint32_t(number * CASTER_STEP);
    gpu::pass_set_bind_group(pass, 1, renderer.resources.caster_group, 1, &offset);
}

// Pipeline, vertex buffer and both groups must be set already. The ends of runs are exclusive, so
// a run from 30 to 36 draws two triangles.
void runs_draw(const LevelGpu& level, gpu::RenderPassEncoder pass, std::span<const DrawRun> runs) {
    gpu::pass_set_index_buffer(pass, level.joints, gpu::IndexFormat::uint32, 0, gpu::WHOLE_SIZE);
    for (const DrawRun& run : runs)
        gpu::pass_draw_indexed(pass, run.end - run.first, 1, run.first, 0, 0);
}

// --- Lamps ---

// The cells that a light which moves sees through one window, and that are in sight.
std::vector<DrawRun> world_seen(const SectorScene& sector, const Light& light, size_t side,
                                std::span<const uint8_t> in_sight) {
    // Clamping keeps a light near the rim inside the grid: with 32 cells, -1 becomes 0 and 40
    // becomes 31.
    const auto cell = [](float at, size_t cells) {
        return clamp(floor_to<int>(at / CELL_SIZE), 0, int(cells) - 1);
    };
    const auto& [map, width, height, lamps] = sector.identity;
    std::vector<DrawRun> runs;
    const int x0 = cell(light.pos.x - light.radius, width);
    const int x1 = cell(light.pos.x + light.radius, width);
    const int z1 = cell(light.pos.z + light.radius, height);
    for (int z = cell(light.pos.z - light.radius, height); z <= z1; ++z) {
        for (int x = x0; x <= x1; ++x) {
            const size_t i = size_t(z) * width + size_t(x);
            // An empty span means that no cell is ruled out by sight.
            if (!in_sight.empty() && !in_sight[i]) continue;
            if (scene_lamp_face_sees_cell(light.pos, side, sector.sight.boxes[i]))
                draw_run_push(runs, sector.mesh.cells, i);
        }
    }
    return runs;
}

// Lights are numbered with the sector's lamps first, then the torch, then others. With 10 lamps, 0
// to 9 use runs prepared with the level, while 10 and above gather their cells anew at each
// drawing. Lights after the torch ignore what is in sight, since something unseen may still throw
// a shadow into view.
void world_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame,
                const ShadowFace& face) {
    const LevelGpu& level = *renderer.level;
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::world_shadow]);
    gpu::pass_set_vertex_buffer(pass, 0, level.vertices, 0, gpu::WHOLE_SIZE);
    if (face.light >= frame.sector.identity.lamps) {
        // Whatever stands between the torch and what it lights is itself in sight.
        const bool is_torch = face.light == frame.sector.identity.lamps;
        runs_draw(level, pass,
                  world_seen(frame.sector, frame.lights[face.light], face.side,
                             is_torch ? frame.in_sight : std::span<const uint8_t>{}));
        return;
    }
    const DrawRun& run = level.casters[face.light][face.side];
    gpu::pass_set_index_buffer(pass, level.caster_indices, gpu::IndexFormat::uint32, 0,
                               gpu::WHOLE_SIZE);
    gpu::pass_draw_indexed(pass, run.end - run.first, 1, run.first, 0, 0);
}

// Uses the pipeline that world_draw has left set, but puts its own buffer in vertex slot 0.
// Vertices beyond the limit have no room in that buffer and are cut off.
void panels_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame) {
    const size_t count = std::min(frame.panels.size(), PANEL_VERTEX_LIMIT);
    gpu::pass_set_vertex_buffer(pass, 0, renderer.resources.panel_vertices, 0, gpu::WHOLE_SIZE);
    gpu::pass_draw(pass, uint32_t(count), 1, 0, 0);
}

void face_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame,
               const ShadowFace& face) {
    const uint32_t side = renderer.level->tile, a_row = SHADOW_ATLAS_WIDTH / side;
    // With eight tiles a row, tile 19 lies in column 3 of row 2, and both are then multiplied by
    // the side.
    const uint32_t x = face.tile % a_row * side, y = face.tile / a_row * side;
    gpu::pass_set_viewport(pass, float(x), float(y), float(side), float(side), 0, 1);
    gpu::pass_set_scissor_rect(pass, x, y, side, side);
    // The pass loads the old atlas, so this tile's former depth must be overwritten before
    // anything is drawn. The scissor confines that to the tile and leaves its neighbours alone.
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::clear]);
    gpu::pass_draw(pass, 3, 1, 0, 0);
    world_draw(renderer, pass, frame, face);
    // Has to stay ahead of the switch to the model pipeline, as panels are drawn with the world's.
    if (face.has_panels) panels_draw(renderer, pass, frame);
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::model_shadow]);
    // Faces share one list of casters, and each owns a range of it. The entries are indices into
    // the draws of this frame.
    for (uint32_t i = face.first_caster; i < face.end_caster; ++i) {
        mesh_shadow_draw(renderer.meshes, renderer.resources.model_vertices, pass,
                         frame.models.draws[renderer.drawing.shadows.casters[i]]);
    }
}

// Loading instead of clearing keeps the tiles of faces that are not drawn this time. Their records
// in level.tiles stay as they were too.
void lamps_pass(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame) {
    LevelGpu& level = *renderer.level;
    const gpu::Held<gpu::RenderPassEncoder> pass =
        shadow_begin(renderer, encoder, level.shadow_atlas.view, gpu::LoadOp::load, GpuPass::lamps);
    const std::vector<ShadowFace>& faces = renderer.drawing.shadows.faces;
    for (size_t i = 0; i < faces.size(); ++i) {
        // The place in `faces` is also the number of the matrix, so the list must not be reordered
        // after the upload.
        caster_set(renderer, pass, i);
        face_draw(renderer, pass, frame, faces[i]);
        level.tiles[faces[i].tile] = {
            .drawn = true, .content = faces[i].content, .frame = renderer.frames};
    }
    gpu::pass_end(pass);
}

// --- The sun ---

// The first parts are the station. What moves comes last, so that it is shown while it is new.
constexpr uint32_t STATION_PARTS = 5;

// Of all triangles of the runs together those of some parts of the station.
std::vector<DrawRun> runs_of_parts(std::span<const DrawRun> runs, const SunParts& parts) {
    uint32_t triangles = 0;
    for (const DrawRun& run : runs) triangles += (run.end - run.first) / 3;
    // Dividing before multiplying by 3 keeps triangles whole. 12 triangles are split at 0, 2, 4,
    // 7, 9 and 12, so part 2 covers corners 12 to 21. Parts past the station are capped to its end
    // and get an empty range.
    const auto corner = [triangles](uint32_t part) {
        return 3 * (triangles * std::min(part, STATION_PARTS) / STATION_PARTS);
    };
    std::vector<DrawRun> out;
    uint32_t before = 0;  // corners of the runs so far
    for (const DrawRun& run : runs) {
        const uint32_t end = before + run.end - run.first;
        // Cuts the range to this run and shifts it back to the run's own indices. For corners 12
        // to 21 of the runs 100-118 and 300-318, the first yields 112-118 and the second 300-303.
        // The parts add up to the whole only while the runs stay the same from part to part.
        const uint32_t low = std::max(corner(parts.first), before);
        const uint32_t high = std::min(corner(parts.end), end);
        if (low < high) out.push_back({run.first + low - before, run.first + high - before});
        before = end;
    }
    return out;
}

// Each mesh belongs to one part: no model is forgotten when the list changes from frame to frame.
bool is_in_parts(const MeshKey& mesh, const SunParts& parts) {
    // SUN_PARTS must exceed STATION_PARTS, or this divides by zero. If there were 8 parts, mesh 7
    // would fall into 5 + 7 % 3 = 6.
    const uint32_t part = STATION_PARTS + uint32_t(mesh.index) % (SUN_PARTS - STATION_PARTS);
    return part >= parts.first && part < parts.end;
}

// Only the first part clears the map; later ones add to the depth already there, so the parts have
// to come in order, beginning with 0.
void sun_pass(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame) {
    const LevelGpu& level = *renderer.level;
    const SunCaster& sun = renderer.sun;
    const SunParts& parts = renderer.drawing.sun;
    const gpu::Held<gpu::RenderPassEncoder> pass =
        shadow_begin(renderer, encoder, renderer.resources.sun_maps[sun.drawn].view,
                     parts.first == 0 ? gpu::LoadOp::clear : gpu::LoadOp::load, GpuPass::sun);
    // The sun's matrix follows those of the faces, so their count is its number, even when it is
    // 0.
    caster_set(renderer, pass, renderer.drawing.shadows.faces.size());
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::world_shadow]);
    gpu::pass_set_vertex_buffer(pass, 0, level.vertices, 0, gpu::WHOLE_SIZE);
    // Culling uses the same matrix that was uploaded for drawing, so the two agree on what the map
    // covers.
    const std::vector<DrawRun> runs =
        scene_cull_cell_ranges(sun.next, frame.sector.mesh.cells, frame.sector.sight.boxes);
    runs_draw(level, pass, runs_of_parts(runs, parts));
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::model_shadow]);
    for (const DrawItem& item : frame.models.draws) {
        if (item.radius <= 0 || !is_in_parts(item.mesh, parts)) continue;
        // The ball is tested larger than it is, radius 10 as 24, so that models just outside the
        // view are still drawn.
        if (!scene_ball_is_outside(sun.next, item.centre, 1.6f * item.radius + 8))
            mesh_shadow_draw(renderer.meshes, renderer.resources.model_vertices, pass, item);
    }
    gpu::pass_end(pass);
}

}  // namespace

void render_shadows_prepare(Renderer& renderer, const Frame& frame) {
    renderer.drawing.shadows = shadow_faces_choose(renderer, frame);
    std::vector<Caster> casters;
    for (const ShadowFace& face : renderer.drawing.shadows.faces) {
        const Light& light = frame.lights[face.light];
        casters.push_back(
            {shadow_face_matrix(light.pos, light.radius, face.side, renderer.level->tile)});
    }
    // Added even when no face was chosen. It takes one of the CASTER_LIMIT places, which leaves
    // 1023 for faces.
    casters.push_back({renderer.sun.next});
    // A queue write takes effect before commands submitted after it, not between draws. That is
    // why all matrices go up at once and the draws differ only by offset.
    gpu::queue_write_buffer(renderer.card.queue, renderer.resources.casters, 0, casters.data(),
                            casters.size() * sizeof(Caster));
}

// Sends three vertices through each shadow pipeline. It clears the whole atlas but does not touch
// level.tiles, so it belongs before any tile counts as drawn. What the draws leave behind does no
// harm, since face_draw resets a tile first.
void render_shadows_rehearse(Renderer& renderer, gpu::CommandEncoder encoder) {
    const gpu::Held<gpu::RenderPassEncoder> pass = shadow_begin(
        renderer, encoder, renderer.level->shadow_atlas.view, gpu::LoadOp::clear, GpuPass::lamps);
    caster_set(renderer, pass, 0);
    // The pipelines need some buffer in slot 0; its content does not matter here.
    gpu::pass_set_vertex_buffer(pass, 0, renderer.resources.sprite_vertices, 0, gpu::WHOLE_SIZE);
    for (const Pipeline which : {Pipeline::clear, Pipeline::world_shadow, Pipeline::model_shadow}) {
        gpu::pass_set_pipeline(pass, renderer.pipelines[which]);
        gpu::pass_draw(pass, 3, 1, 0, 0);
    }
    gpu::pass_end(pass);
}

void render_shadows_draw(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame) {
    const Drawing& drawing = renderer.drawing;
    if (!drawing.shadows.faces.empty()) lamps_pass(renderer, encoder, frame);
    // An empty range of parts means there is nothing to add, and the map keeps what it has.
    const bool sun = drawing.uniform.sun_on > 0 && renderer.knobs.sun_shadow &&
                     drawing.sun.first < drawing.sun.end;
    if (sun) sun_pass(renderer, encoder, frame);
}
