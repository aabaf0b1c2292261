/*
 * Records all passes of a frame into one command encoder, submits it and shows the result. Shadows
 * come first, then the scene, an optional grade and the present pass, each reading what those
 * before it wrote. Where light follows, the scene takes two passes: the first keeps the surfaces
 * and their depth, the second lights them from that. Elsewhere one pass does both. The rehearsal
 * runs the same kinds of pass with tiny draws, so that pipelines get used before the first real
 * frame.
 */
#include "render/render_passes.h"

#include <algorithm>
#include <initializer_list>

#include "render/render.h"
#include "render/render_shadows.h"
#include "render/shader_text.h"

namespace {

using gpu::LoadOp;
using gpu::StoreOp;

constexpr gpu::Color BLACK{0, 0, 0, 1};
constexpr gpu::Color NOTHING{0, 0, 0, 0};

void group_set(gpu::RenderPassEncoder pass, uint32_t number, gpu::BindGroup group) {
    gpu::pass_set_bind_group(pass, number, group, 0, nullptr);
}

void scene_group_set(const Renderer& renderer, gpu::RenderPassEncoder pass) {
    // The level must be in place before any pass that uses the scene group, and the rehearsal is
    // no exception. Of its groups, the one numbered by renderer.sun.shown is taken.
    group_set(pass, 0, renderer.level->groups[renderer.sun.shown]);
}

void vertices_draw(gpu::RenderPassEncoder pass, size_t first, size_t end) {
    // The end is exclusive, and an empty or reversed range draws nothing instead of wrapping round
    // to a huge count.
    if (first < end) gpu::pass_draw(pass, uint32_t(end - first), 1, uint32_t(first), 0);
}

void screen_draw(gpu::RenderPassEncoder pass, gpu::RenderPipeline pipeline) {
    gpu::pass_set_pipeline(pass, pipeline);
    // These pipelines take no vertex buffer: the vertex shader gets along with the vertex number,
    // and a single triangle covers the picture.
    gpu::pass_draw(pass, 3, 1, 0, 0);
}

// Those tiles of the picture in which there is something to do, where a processor draws.
void tiles_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, Pipeline which) {
    // Rounds up, so that a partly filled tile at the edge counts too: with tiles of 32 pixels, 100
    // pixels would need (100 + 31) / 32 = 4.
    const auto tiles = [](uint32_t pixels) { return (pixels + PICTURE_TILE - 1) / PICTURE_TILE; };
    const RenderTargets& targets = renderer.targets;
    gpu::pass_set_pipeline(pass, renderer.pipelines[which]);
    // Six vertices make the two triangles of a tile. A picture of 4 by 3 tiles takes 72 vertices,
    // all from the vertex number.
    gpu::pass_draw(pass, 6 * tiles(targets.picture_width) * tiles(targets.picture_height), 1, 0, 0);
}

// --- The scene ---

void models_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame,
                 bool in_hand) {
    for (const DrawItem& item : frame.models.draws) {
        // The list is walked once for the weapon and once for the rest, because the two need
        // different depth ranges.
        if (item.in_hand != in_hand || !item.in_sight) continue;
        mesh_draw(renderer.meshes, renderer.resources.model_vertices, pass, item);
    }
}

void world_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame) {
    const SectorScene& sector = frame.sector;
    // Panels and the level share a vertex layout, so one pipeline serves both and only the buffer
    // changes between them.
    gpu::pass_set_pipeline(
        pass, renderer.pipelines[sector.has_pools ? Pipeline::pools : Pipeline::world]);
    if (!frame.panels.empty()) {
        gpu::pass_set_vertex_buffer(pass, 0, renderer.resources.panel_vertices, 0, gpu::WHOLE_SIZE);
        // Panel vertices past the limit are not drawn.
        vertices_draw(pass, 0, std::min(frame.panels.size(), PANEL_VERTEX_LIMIT));
    }
    gpu::pass_set_vertex_buffer(pass, 0, renderer.level->vertices, 0, gpu::WHOLE_SIZE);
    std::vector<DrawRun> runs = scene_cull_cell_ranges(frame.view.view_proj, sector.mesh.cells,
                                                       sector.sight.boxes, frame.in_sight);
    // Near ones first: nothing is lit that they cover.
    std::ranges::sort(runs, {}, [&](const DrawRun& run) {
        // The first vertex of a run stands for the whole run, so the order is only roughly right.
        // That affects the cost alone, as the depth test still settles what is seen. A run must
        // have at least one vertex for this lookup.
        return length(sector.mesh.vertices[run.first].p - frame.view.eye);
    });
    for (const DrawRun& run : runs) vertices_draw(pass, run.first, run.end);
}

// A processor has a shorter program for fire and smoke among the flat ones.
Pipeline pipeline_of(const Renderer& renderer, Pipeline list, const SpriteVert& corner) {
    // The heap pipeline is built only where light follows, so everywhere else the list's own
    // pipeline must be returned.
    if (list != Pipeline::flat || !renderer.pipelines.light_follows) return list;
    const SpriteShape shape{uint8_t(corner.kind.shape)};
    const bool is_heap = shape == SpriteShape::fire || shape == SpriteShape::smoke;
    return is_heap ? Pipeline::heap : list;
}

void sprites_draw(const Renderer& renderer, gpu::RenderPassEncoder pass,
                  const SpriteBuilder& sprites) {
    gpu::pass_set_vertex_buffer(pass, 0, renderer.resources.sprite_vertices, 0, gpu::WHOLE_SIZE);
    size_t first = 0;
    const auto draw = [&](const std::vector<SpriteVert>& list, Pipeline pipeline) {
        // The four lists lie one behind the other in a single buffer, and `first` runs on from
        // call to call. With 12 icon corners, smoke starts at 12 and corner 12 is list[0]. The
        // calls below must therefore keep the order in which the buffer is filled. A list that
        // begins at the limit draws nothing.
        const size_t start = first, limit = std::min(start + list.size(), SPRITE_VERTEX_LIMIT);
        while (first < limit) {  // in their order, which hides far ones behind near ones
            // Picks the pipeline for a corner by its place in the buffer; neighbours with the same
            // answer are drawn together, which saves pipeline changes without changing the order.
            const auto which = [&](size_t i) {
                return pipeline_of(renderer, pipeline, list[i - start]);
            };
            size_t end = first + 1;
            while (end < limit && which(end) == which(first)) ++end;
            // Sprites test the depth but do not write it, so among themselves only the order of
            // drawing decides which one covers another.
            gpu::pass_set_pipeline(pass, renderer.pipelines[which(first)]);
            vertices_draw(pass, first, end);
            first = end;
        }
    };
    draw(sprites.icons, Pipeline::icon);
    // The constant stays set for the pass, but only the smoke pipeline's alpha uses it. Smoke with
    // a share of 0.5 over a mark of 1 leaves 0.5 * 0.25 + 1 * 0.5 = 0.625.
    gpu::pass_set_blend_constant(pass, {0.25, 0.25, 0.25, 0.25});  // the mark that smoke leaves
    draw(sprites.smoke, Pipeline::smoke);
    draw(sprites.flats, Pipeline::flat);
    draw(sprites.glows, Pipeline::glow);
}

void depths_set(const Renderer& renderer, gpu::RenderPassEncoder pass, float far, float near) {
    const RenderTargets& targets = renderer.targets;
    // Depth is reversed, 0 being the far end, so the far value goes in as the viewport's minimum.
    // A depth of 0.2 from the shader becomes 0.6 in the range 0.5 to 1, and 0.1 in the range 0 to
    // 0.5.
    gpu::pass_set_viewport(pass, 0, 0, float(targets.picture_width), float(targets.picture_height),
                           far, near);
}

void surfaces_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, const Frame& frame) {
    gpu::pass_set_pipeline(pass, renderer.pipelines[Pipeline::model]);
    // The weapon has the near half of the depth for itself, so that no wall cuts it.
    depths_set(renderer, pass, 0.5f, 1);
    models_draw(renderer, pass, frame, true);
    // This range stays set until the pass ends, so where one pass does everything the sky and the
    // sprites are drawn in the far half as well.
    depths_set(renderer, pass, 0, 0.5f);
    models_draw(renderer, pass, frame, false);
    world_draw(renderer, pass, frame);
}

// The surfaces in a pass of their own, where light follows.
gpu::RenderPassEncoder surfaces_begin(Renderer& renderer, gpu::CommandEncoder encoder) {
    const RenderTargets& targets = renderer.targets;
    const auto kept = [&targets](size_t i) {
        return gpu::RenderPassColorAttachment{
            .view = targets.kept[i].view, .load_op = LoadOp::clear, .store_op = StoreOp::store};
    };
    // Two attachments, to match the two targets of the pipelines that keep surfaces.
    const gpu::RenderPassColorAttachment colours[] = {kept(0), kept(1)};
    const gpu::RenderPassDepthStencilAttachment depth{
        .view = targets.depth.view,
        .depth_load_op = LoadOp::clear,
        .depth_store_op = StoreOp::store,
        .depth_clear_value = 0  // the far end
    };
    // The caller has to hold the returned encoder and end the pass before it begins another one on
    // the same command encoder.
    return gpu::encoder_begin_render_pass(
        encoder, {.label = "surfaces",
                  .color_attachments = colours,
                  .depth_stencil_attachment = &depth,
                  .timestamp_writes = pass_stamps_of(renderer.stamps, GpuPass::surfaces)});
}

void surfaces_pass(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame) {
    const gpu::Held<gpu::RenderPassEncoder> pass = surfaces_begin(renderer, encoder);
    scene_group_set(renderer, pass);
    surfaces_draw(renderer, pass, frame);
    gpu::pass_end(pass);
}

// Indoors nearly all of the picture is covered, and one triangle costs less than many tiles.
void light_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, Pipeline which) {
    // A new pass starts with the full depth range. The range has to be the one that the world was
    // drawn with, or depths would not compare.
    depths_set(renderer, pass, 0, 0.5f);
    // The group stays bound after this call, and the skies drawn in tiles read it too, so the
    // light must come before the sky.
    group_set(pass, 1, renderer.targets.kept_group);
    if (which == Pipeline::light_indoors)
        screen_draw(pass, renderer.pipelines[which]);
    else
        tiles_draw(renderer, pass, which);
}

// Without a sky, where a processor draws.
bool leaves_out_sky(const Renderer& renderer, const SectorScene& sector) {
    // The light and the grade both ask this, so that they agree on whether the shorter indoor
    // programs are used.
    return renderer.pipelines.light_follows && !sector.outdoor;
}

gpu::RenderPassEncoder scene_begin(Renderer& renderer, gpu::CommandEncoder encoder) {
    const RenderTargets& targets = renderer.targets;
    const bool smooth = targets.smooth.has_value();
    // With smoothing, the pass draws into the multisampled picture and resolves it into the plain
    // one at the end. The samples themselves are of no use after that and are discarded.
    const gpu::RenderPassColorAttachment colour[] = {
        {.view = smooth ? targets.smooth->view : targets.scene.view,
         .resolve_target = smooth ? gpu::TextureView(targets.scene.view) : nullptr,
         .load_op = LoadOp::clear,
         .store_op = smooth ? StoreOp::discard : StoreOp::store,
         .clear_value = NOTHING}
    };
    // With smoothing, the depth is discarded as well, since nothing after this pass loads it.
    gpu::RenderPassDepthStencilAttachment depth{
        .view = targets.depth.view,
        .depth_load_op = LoadOp::clear,
        .depth_store_op = smooth ? StoreOp::discard : StoreOp::store,
        .depth_clear_value = 0  // the far end
    };
    // The depth comes from the surfaces pass and must survive. The shaders read it while it is
    // attached, which is allowed only for a read-only attachment, and such a one may carry no load
    // or store operation; hence the whole struct is replaced.
    if (renderer.pipelines.light_follows)  // the sky reads it, too
        depth = {.view = targets.depth.view, .depth_read_only = 1};
    return gpu::encoder_begin_render_pass(
        encoder, {.label = "scene",
                  .color_attachments = colour,
                  .depth_stencil_attachment = &depth,
                  .timestamp_writes = pass_stamps_of(renderer.stamps, GpuPass::scene)});
}

Pipeline sky_of(const SectorScene& sector) {
    constexpr std::array BY_SKY{Pipeline::dusk, Pipeline::vista, Pipeline::dust,
                                Pipeline::shattered};
    if (!sector.outdoor) return Pipeline::space;
    // A sky number without an entry falls back to the first: 2 gives dust, 4 or more gives dusk.
    return BY_SKY[sector.sky < BY_SKY.size() ? sector.sky : 0];
}

void scene_pass(Renderer& renderer, gpu::CommandEncoder encoder, const Frame& frame) {
    const bool light_follows = renderer.pipelines.light_follows;
    // This pass must have ended before the next begins, as an encoder can have one open pass and
    // the light reads what it stored.
    if (light_follows) surfaces_pass(renderer, encoder, frame);
    const gpu::Held<gpu::RenderPassEncoder> pass = scene_begin(renderer, encoder);
    scene_group_set(renderer, pass);
    if (light_follows) {
        light_draw(
            renderer, pass,
            leaves_out_sky(renderer, frame.sector) ? Pipeline::light_indoors : Pipeline::light);
    } else {
        surfaces_draw(renderer, pass, frame);
    }
    const Pipeline sky = sky_of(frame.sector);  // only where nothing else is
    if (light_follows)
        tiles_draw(renderer, pass, sky);
    else
        screen_draw(pass, renderer.pipelines[sky]);
    sprites_draw(renderer, pass, frame.sprites);
    // Comes last and ignores depth, so it lies over surfaces, sky and sprites alike.
    if (renderer.drawing.uniform.warp.w > 0) screen_draw(pass, renderer.pipelines[Pipeline::warp]);
    gpu::pass_end(pass);
}

// --- From the scene to the window ---

gpu::RenderPassEncoder picture_begin(Renderer& renderer, gpu::CommandEncoder encoder,
                                     gpu::TextureView target, GpuPass which) {
    // There is no depth attachment, which fits the pipelines whose depth is none.
    const gpu::RenderPassColorAttachment colour[] = {
        {.view = target,
         .load_op = LoadOp::clear,
         .store_op = StoreOp::store,
         .clear_value = BLACK}
    };
    return gpu::encoder_begin_render_pass(
        encoder, {.label = "present",
                  .color_attachments = colour,
                  .timestamp_writes = pass_stamps_of(renderer.stamps, which)});
}

void grade_pass(Renderer& renderer, gpu::CommandEncoder encoder, Pipeline which) {
    const gpu::Held<gpu::RenderPassEncoder> pass =
        picture_begin(renderer, encoder, renderer.targets.graded.view, GpuPass::grade);
    // The grade's layout has the scene group at 0 and its own at 1, so both must be set.
    scene_group_set(renderer, pass);
    group_set(pass, 1, renderer.targets.grade_group);
    if (renderer.pipelines.light_follows) {
        // Two programs go over the tiles here, one with lines and one without. The second exists
        // only where light follows; elsewhere one triangle does the whole grade.
        tiles_draw(renderer, pass, which);
        tiles_draw(renderer, pass, Pipeline::grade_unlined);
    } else {
        screen_draw(pass, renderer.pipelines[which]);
    }
    gpu::pass_end(pass);
}

void present_pass(Renderer& renderer, gpu::CommandEncoder encoder, gpu::TextureView target) {
    const RenderTargets& targets = renderer.targets;
    const gpu::Held<gpu::RenderPassEncoder> pass =
        picture_begin(renderer, encoder, target, GpuPass::present);
    // Goes by the same flag that decides whether the grade pass runs, so the group read here
    // always belongs to a picture written in this frame.
    group_set(pass, 0,
              renderer.drawing.graded ? targets.present_graded_group : targets.present_scene_group);
    screen_draw(pass, renderer.pipelines[Pipeline::present]);
    gpu::pass_end(pass);
}

// The picture that the window shows next. Nothing when the window cannot take one now.
gpu::Held<gpu::Texture> window_picture(const Renderer& renderer) {
    using enum gpu::SurfaceGetCurrentTextureStatus;
    gpu::SurfaceTexture next;
    gpu::surface_get_current_texture(renderer.card.surface, next);
    // Taken into a holder before the switch, so that it is let go on the paths that return
    // nothing.
    gpu::Held<gpu::Texture> texture = next.texture;
    switch (next.status) {
        case success_optimal:
        case success_suboptimal:
            return texture;
        case outdated:
        case lost:
            // The surface is set up again for a later frame; this one is still skipped.
            gpu::surface_configure(renderer.card.surface, renderer.surface_settings);
            return {};
        // Nothing about the surface has changed, so a later frame may simply try again.
        case timeout:
        case error:
            return {};
    }
    return {};
}

void commands_submit(const RenderDevice& card, gpu::CommandEncoder encoder) {
    // Finishing closes the encoder: everything for the frame must have been recorded by now.
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);
}

// --- The rehearsal ---

void nothing_draw(const Renderer& renderer, gpu::RenderPassEncoder pass, Pipeline which) {
    gpu::pass_set_pipeline(pass, renderer.pipelines[which]);
    gpu::pass_draw(pass, 3, 1, 0, 0);
}

// A corner of the picture is enough, and the sprites' buffer, still empty, serves as vertices.
void rehearsal_prepare(const Renderer& renderer, gpu::RenderPassEncoder pass) {
    // The scissor keeps the three-vertex draws to one pixel, yet each pipeline is truly used.
    gpu::pass_set_scissor_rect(pass, 0, 0, 1, 1);
    gpu::pass_set_vertex_buffer(pass, 0, renderer.resources.sprite_vertices, 0, gpu::WHOLE_SIZE);
}

void surfaces_rehearse(Renderer& renderer, gpu::CommandEncoder encoder) {
    const gpu::Held<gpu::RenderPassEncoder> pass = surfaces_begin(renderer, encoder);
    scene_group_set(renderer, pass);
    rehearsal_prepare(renderer, pass);
    depths_set(renderer, pass, 0, 0.5f);
    for (const Pipeline which : {Pipeline::world, Pipeline::model})
        nothing_draw(renderer, pass, which);
    gpu::pass_end(pass);
}

void scene_rehearse(Renderer& renderer, gpu::CommandEncoder encoder) {
    const gpu::Held<gpu::RenderPassEncoder> pass = scene_begin(renderer, encoder);
    scene_group_set(renderer, pass);
    rehearsal_prepare(renderer, pass);
    // Besides using its own pipeline, this binds the kept group that the space pipeline below
    // needs.
    light_draw(renderer, pass, Pipeline::light_indoors);
    for (const Pipeline which : {Pipeline::space, Pipeline::icon, Pipeline::glow})
        nothing_draw(renderer, pass, which);
    gpu::pass_end(pass);
}

void picture_rehearse(Renderer& renderer, gpu::CommandEncoder encoder) {
    grade_pass(renderer, encoder, Pipeline::grade_indoors);
    // The graded target stands in for the window, so no window picture has to be fetched.
    present_pass(renderer, encoder, renderer.targets.graded.view);
}

// As soon as these are there: the library may still be busy with others.
void rehearse(Renderer& renderer, std::initializer_list<Pipeline> pipelines,
              void (*pass)(Renderer& renderer, gpu::CommandEncoder encoder)) {
    for (const Pipeline which : pipelines)
        render_pipeline_wait(renderer.card, renderer.pipelines, which);
    // Recording stops here if the device was lost, be it during a wait above or earlier.
    if (render_device_lost_reason(renderer.card)) return;
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(renderer.card.device, {});
    // Each group of pipelines gets an encoder and a submission of its own, so the first group can
    // start while later ones are still being built.
    pass(renderer, encoder);
    commands_submit(renderer.card, encoder);
}

void counts_take(Renderer& renderer, const Frame& frame) {
    const SpriteBuilder& sprites = frame.sprites;
    const size_t corners =
        sprites.icons.size() + sprites.smoke.size() + sprites.flats.size() + sprites.glows.size();
    renderer.times.shadow_faces = renderer.drawing.shadows.faces.size();
    renderer.times.draws = frame.models.draws.size();
    // Capped like the draws, so it tells how many corners were drawn and not how many were asked
    // for.
    renderer.times.sprite_vertices = std::min(corners, SPRITE_VERTEX_LIMIT);
    renderer.times.lights = frame.lights.size();
}

}  // namespace

// Meant for where light follows: light_indoors, grade_indoors and grade_unlined are built only
// there. Must run before render_pipelines_finish, because the waits need the answers that it
// throws away.
void render_passes_rehearse(Renderer& renderer) {
    using enum Pipeline;
    rehearse(renderer, {world, model}, surfaces_rehearse);
    rehearse(renderer, {light_indoors, space, icon, glow}, scene_rehearse);
    rehearse(renderer, {grade_indoors, grade_unlined, present}, picture_rehearse);
    rehearse(renderer, {clear, world_shadow, model_shadow}, render_shadows_rehearse);
}

void render_passes_draw(Renderer& renderer, const Frame& frame) {
    const RenderDevice& card = renderer.card;
    // Both are declared out here because the view has to live until the commands are submitted and
    // the texture until it is shown.
    gpu::Held<gpu::Texture> window;
    gpu::Held<gpu::TextureView> window_view;
    if (card.surface) {
        window = window_picture(renderer);
        // Leaves before anything is recorded: the frame number and the counts stay as they were.
        if (!window) return;
        window_view = gpu::texture_create_view(window, {});
    }
    // Without a surface the picture goes to the offscreen target, which must then exist.
    const gpu::TextureView target = card.surface ? window_view : renderer.targets.offscreen->view;
    stage_end(renderer.times, Stage::acquire);

    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(card.device, {});
    if (renderer.stamps_wanted) pass_stamps_begin(renderer.stamps);
    // Shadows go first, since the scene group reads their depth textures.
    render_shadows_draw(renderer, encoder, frame);
    scene_pass(renderer, encoder, frame);
    if (renderer.drawing.graded)
        grade_pass(
            renderer, encoder,
            leaves_out_sky(renderer, frame.sector) ? Pipeline::grade_indoors : Pipeline::grade);
    present_pass(renderer, encoder, target);
    // Takes the encoder, so it has to come before the submission closes it; the request for the
    // results follows once the commands are on their way.
    pass_stamps_collect(renderer.stamps, encoder);
    stage_end(renderer.times, Stage::encode);

    commands_submit(card, encoder);
    // Shown only after the commands that draw into it have been submitted.
    if (card.surface) gpu::surface_present(card.surface);
    ++renderer.frames;
    pass_stamps_request(renderer.stamps);
    stage_end(renderer.times, Stage::submit);
    counts_take(renderer, frame);
}
