/*
 * Keeps on the card what depends on the sector alone: vertices, shadow casters, lights, shadow
 * atlas, textures and probes. A sector with another number is built anew as a whole; while it
 * stays, only vertices that a lift moved and changed probes are sent again. The bind groups come
 * last in the building, since they refer to the buffers and views made before them. Lamps and
 * their shadow tiles share one numbering: window `side` of lamp `lamp` is tile 6 * lamp + side,
 * and the tiles after those of the lamps belong to lights that move.
 */
#include "render/render_level.h"

#include <algorithm>
#include <numeric>

#include "base/parallel.h"
#include "render/render.h"
#include "render/render_lights.h"
#include "textures/station_tex.h"

namespace {

using gpu::BufferUsage;

constexpr size_t MOVING_LIGHTS = 32;  // of a frame, besides the lamps
constexpr size_t LEAST_LIGHTS = 160;
constexpr size_t SPARE_SHADOWS = 3;  // for lights that move
constexpr uint32_t ICON_SIDE = 64;

Picture probes_texture(const RenderDevice& card, gpu::Extent3D size) {
    Picture out;
    // The copy usage is what lets probes_update write the texels later; the texture is made
    // without them.
    out.texture = gpu::device_create_texture(
        card.device, {.usage = gpu::TextureUsage::texture_binding | gpu::TextureUsage::copy_dst,
                      .dimension = gpu::TextureDimension::d3,
                      .size = size,
                      .format = gpu::TextureFormat::rgba16float});
    out.view = gpu::texture_create_view(out.texture, {});
    return out;
}

// --- While the sector stays ---

// The shadows of lamps near a lift that moved have to be drawn again, and those of moving lights.
void lift_shadows_forget(LevelGpu& out, const SectorScene& sector) {
    for (const size_t lamp : sector.lift_lamps)
        for (size_t side = 0; side < 6; ++side) out.tiles[6 * lamp + side].drawn = false;
    // With 10 lamps the tiles 0 to 59 are theirs, and 60 to 77 serve the three spare lights. A
    // moving light may stand near any lift, so all of the spare ones are forgotten.
    for (size_t i = 6 * sector.identity.lamps; i < out.tiles.size(); ++i)
        out.tiles[i].drawn = false;
}

void lifts_update(LevelGpu& out, const RenderDevice& card, const SectorScene& sector) {
    // Right after a sector is built the two are equal, as its vertices went out with these very
    // heights, so nothing is sent twice.
    if (out.lifts == sector.lifts) return;
    out.lifts = sector.lifts;
    for (const size_t cell : sector.lift_cells) {
        const CellMeshRange& range = sector.mesh.cells[cell];
        // Only the vertices from `first` up to `lips` are replaced, in place. Their number and
        // order must stay as they were when the buffer was made, because the index lists of the
        // shadows name them by position.
        gpu::queue_write_buffer(card.queue, out.vertices, range.first * sizeof(WorldVertex),
                                sector.mesh.vertices.data() + range.first,
                                (range.lips - range.first) * sizeof(WorldVertex));
    }
    lift_shadows_forget(out, sector);
}

void probes_update(LevelGpu& out, const RenderDevice& card, const SectorScene& sector) {
    // A sector just built has no count here yet, so its first update fills the texture. After that
    // a new count has to come with each change of the probes, or the card keeps the old ones.
    if (out.probe_changes == sector.probe_changes) return;
    out.probe_changes = sector.probe_changes;
    const gpu::Extent3D size{uint32_t(sector.identity.width), uint32_t(sector.identity.height), 6};
    gpu_texture_write_rgba16f(card, out.probes.texture, size, sector.probes);
}

// --- When a sector is entered ---

// For shadows, which need no more than places: the first of the vertices just before that lies
// where each lies. What a lift moves stays apart.
std::vector<uint32_t> joints_of(const SectorScene& sector) {
    constexpr uint32_t LOOK_BACK = 32;
    const WorldMesh& mesh = sector.mesh;
    std::vector<uint8_t> moves(mesh.cells.size());
    for (const size_t cell : sector.lift_cells) moves[cell] = 1;
    std::vector<uint32_t> out(mesh.vertices.size());
    // At first each vertex stands for itself, and so do to the end those that a lift moves.
    std::iota(out.begin(), out.end(), 0u);
    // The last entry of cells only marks where the vertices of the one before it end.
    for (size_t cell = 0; cell + 1 < mesh.cells.size(); ++cell) {
        // The search never goes back past this start. So no vertex is joined to one of another
        // cell or to one that a lift moves, which would drag its shadow along.
        const uint32_t first = moves[cell] ? mesh.cells[cell].lips : mesh.cells[cell].first;
        for (uint32_t i = first; i < mesh.cells[cell + 1].first; ++i) {
            const Vec3 p = mesh.vertices[i].p;
            // The inner min keeps the unsigned difference from wrapping for the first 32 vertices.
            // The loop below needs no other bound, as it stops at i itself at the latest.
            uint32_t k = std::max(first, i - std::min(i, LOOK_BACK));
            while (length(mesh.vertices[k].p - p) > 0) ++k;
            // Taking out[k] and not k carries a joint further than the 32 looked back. With
            // vertices 0, 20 and 40 of one cell in one place, 40 finds 20, whose entry is already
            // 0, and gets 0 too.
            out[i] = out[k];
        }
    }
    return out;
}

// For each side of each lamp the vertices that can throw a shadow there, all in one list. The feet
// of walls throw none worth drawing.
void casters_make(LevelGpu& out, const RenderDevice& card, const SectorScene& sector) {
    const std::vector<uint32_t> joints = joints_of(sector);
    std::vector<uint32_t> indices;
    out.casters.resize(sector.identity.lamps);
    for (size_t lamp = 0; lamp < sector.identity.lamps; ++lamp) {
        const std::vector<uint8_t>& visible = sector.lamps_of_cells.visibility[lamp];
        for (size_t side = 0; side < 6; ++side) {
            const uint32_t first = uint32_t(indices.size());
            for (size_t cell = 0; cell < visible.size(); ++cell) {
                // A cell is left out if the lamp does not see it at all, or if it lies outside
                // this one of its six windows.
                if (!visible[cell] || !scene_lamp_face_sees_cell(sector.lamp_sources[lamp], side,
                                                                 sector.sight.boxes[cell]))
                    continue;
                const CellMeshRange& range = sector.mesh.cells[cell];
                // The numbers count from the start of the whole vertex buffer, so one list serves
                // all lamps. A cell is copied once for each window that sees it.
                indices.insert(indices.end(), joints.begin() + range.first,
                               joints.begin() + range.rest);
            }
            // A run is kept as its first index and the one after its last. A window without
            // casters gets two equal numbers.
            out.casters[lamp][side] = {first, uint32_t(indices.size())};
        }
    }
    out.joints = gpu_buffer_of<uint32_t>(card, BufferUsage::index, joints);
    out.caster_indices = gpu_buffer_of<uint32_t>(card, BufferUsage::index, indices);
}

// The order is that of the layers that the sprites name.
std::vector<const Texture*> icon_textures(const TextureSet& set) {
    // The vortex is layer 7, the shell layer 10, and the explosion starts at 11. A new picture put
    // in between would shift all that follow. The pointers lead into the set, which has to outlive
    // them.
    std::vector<const Texture*> out{&set.item_icon_1,   &set.item_icon_2, &set.item_icon_3,
                                    &set.item_icon_4,   &set.item_icon_5, &set.item_icon_6,
                                    &set.item_icon_7,   &set.vortex,      &set.plasma_ball,
                                    &set.bullet_sprite, &set.shell_sprite};
    for (const Texture& frame : set.explosion_frames) out.push_back(&frame);
    return out;
}

// The nearest texels for a picture of 64 x 64.
MipChain icon_layer(const Texture& texture) {
    // A picture that is missing still takes up a layer, wholly transparent, so that the later ones
    // keep their numbers. Like the others it has a single level.
    if (texture.width == 0) return {std::vector<uint8_t>(ICON_SIDE * ICON_SIDE * 4)};
    Texture icon{.width = ICON_SIDE};
    // Multiplying before dividing keeps the whole numbers exact enough: in a picture 32 wide,
    // column 63 reads 32 * 63 / 64 = 31, the last one. The row is divided before it is multiplied
    // by the width, so it always begins at the start of a line.
    for (size_t y = 0; y < ICON_SIDE; ++y)
        for (size_t x = 0; x < ICON_SIDE; ++x)
            icon.texels.push_back(texture.texels[texture.height() * y / ICON_SIDE * texture.width +
                                                 texture.width * x / ICON_SIDE]);
    const auto alpha = [](uint32_t colour) { return uint8_t(colour == TRANSPARENT ? 0 : 255); };
    MipChain chain = texture_palette_to_rgba(icon, ICON_SIDE, ICON_SIDE, alpha);
    chain.resize(1);  // seen from afar they are still made of pixels
    return chain;
}

void textures_make(LevelGpu& out, const RenderDevice& card,
                   std::span<const StationTexture> station) {
    std::vector<MipChain> colours(station.size()), reliefs(station.size()), icons;
    // The lists have their full length beforehand and each turn writes only its own places, so the
    // threads need no lock.
    parallel_for(station.size(), [&](size_t i) {
        colours[i] = station_texture_rgba(station[i]);
        reliefs[i] = station_texture_maps_rgba(station[i]);
    });
    const TextureSet set = textures_build_icons();
    for (const Texture* texture : icon_textures(set)) icons.push_back(icon_layer(*texture));
    out.walls = gpu_texture_create_with_mips(card, STATION_WIDTH, STATION_HEIGHT, colours);
    out.wall_relief = gpu_texture_create_with_mips(card, STATION_WIDTH, STATION_HEIGHT, reliefs);
    out.icons = gpu_texture_create_with_mips(card, ICON_SIDE, ICON_SIDE, icons);
}

gpu::BindGroup group_make(const Renderer& renderer, const LevelGpu& level, const Picture& sun_map) {
    const RenderResources& fixed = renderer.resources;
    // The numbers have to agree with the layout of the scene pipeline. A group refers to the very
    // buffers and views given here, so whoever replaces one of them must make the groups again.
    return gpu::device_create_bind_group(
        renderer.card.device,
        {
            .layout = renderer.pipelines.scene,
            .entries = {{.binding = 0, .buffer = fixed.frame},
                        {.binding = 1, .buffer = level.lights},
                        {.binding = 2, .buffer = level.cell_lights},
                        {.binding = 3, .texture_view = level.shadow_atlas.view},
                        {.binding = 4, .sampler = fixed.shadow_sampler},
                        {.binding = 5, .texture_view = sun_map.view},
                        {.binding = 6, .texture_view = level.probes.view},
                        {.binding = 7, .sampler = fixed.smooth_sampler},
                        {.binding = 8, .sampler = fixed.pixel_sampler},
                        {.binding = 9, .texture_view = level.walls.view},
                        {.binding = 10, .texture_view = level.wall_relief.view},
                        {.binding = 11, .texture_view = fixed.skins.view},
                        {.binding = 12, .texture_view = fixed.skin_relief.view},
                        {.binding = 13, .texture_view = level.icons.view},
                        {.binding = 14, .buffer = fixed.insts},
                        {.binding = 15, .buffer = fixed.bones},
                        {.binding = 18, .buffer = level.moving_lights}}
    });
}

void groups_make(LevelGpu& out, const Renderer& renderer) {
    for (size_t i = 0; i < out.groups.size(); ++i)
        out.groups[i] = group_make(renderer, out, renderer.resources.sun_maps[i]);
}

void lights_make(LevelGpu& out, const RenderDevice& card, const SectorScene& sector) {
    out.cell_lights =
        gpu_buffer_of<uint32_t>(card, BufferUsage::storage, sector.lamps_of_cells.lists);
    // 100 lamps give 160, 200 lamps give 232. At least 32 places are thus left for lights that
    // move.
    out.light_limit = std::max(sector.identity.lamps + MOVING_LIGHTS, LEAST_LIGHTS);
    out.lights = gpu_buffer_make(card.device, BufferUsage::storage | BufferUsage::copy_dst,
                                 out.light_limit * sizeof(PackedLight));
    const auto& [key, width, height, lamps] = sector.identity;
    // Enough for the worst case of lights_by_cell: two words for each cell, and one more for each
    // light that is no lamp, should all of them reach it. With 200 lamps and a limit of 232 that
    // makes 34 words a cell.
    const size_t room = card.software ? (2 + out.light_limit - lamps) * width * height : 0;
    out.moving_lights = gpu_buffer_make(card.device, BufferUsage::storage | BufferUsage::copy_dst,
                                        room * sizeof(uint32_t));
}

// Nothing stands in the light of a lamp whose shadows are not drawn yet.
void atlas_clear(const RenderDevice& card, gpu::TextureView atlas) {
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(card.device, {});
    const gpu::RenderPassDepthStencilAttachment depth{.view = atlas,
                                                      .depth_load_op = gpu::LoadOp::clear,
                                                      .depth_store_op = gpu::StoreOp::store,
                                                      .depth_clear_value = 1};
    // The pass draws nothing; beginning it is what clears the atlas to 1, the farthest depth.
    const gpu::Held<gpu::RenderPassEncoder> pass =
        gpu::encoder_begin_render_pass(encoder, {.depth_stencil_attachment = &depth});
    gpu::pass_end(pass);
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);
}

void atlas_make(LevelGpu& out, const RenderDevice& card, size_t lamps) {
    const ShadowAtlasSize size = shadow_atlas_size(lamps);
    out.tile = size.tile;
    out.atlas_height = size.height;
    // The same count as in shadow_atlas_size, or tiles would lie beyond the height. All start as
    // not drawn.
    out.tiles.resize(6 * (lamps + SPARE_SHADOWS));
    out.shadow_atlas = gpu_target_make(card.device, SHADOW_ATLAS_WIDTH, size.height,
                                       gpu::TextureFormat::depth16unorm);
    atlas_clear(card, out.shadow_atlas.view);
}

// The lift heights are noted together with the vertices that were built for them, which
// lifts_update relies on. Probes only get their texture here; their light follows in
// probes_update.
LevelGpu level_gpu_make(const Renderer& renderer, const SectorScene& sector) {
    const RenderDevice& card = renderer.card;
    LevelGpu out{.number = sector.number, .lifts = sector.lifts};
    out.vertices = gpu_buffer_of<WorldVertex>(card, BufferUsage::vertex, sector.mesh.vertices);
    casters_make(out, card, sector);
    lights_make(out, card, sector);
    atlas_make(out, card, sector.identity.lamps);
    textures_make(out, card, sector.surfaces);
    out.probes = probes_texture(
        card, {uint32_t(sector.identity.width), uint32_t(sector.identity.height), 6});
    groups_make(out, renderer);
    return out;
}

}  // namespace

ShadowAtlasSize shadow_atlas_size(size_t lamps) {
    constexpr uint32_t HIGHEST = 4608;
    const uint32_t tiles = uint32_t(6 * (lamps + SPARE_SHADOWS));
    // The rows are rounded up. 21 lamps need 144 tiles, which at 512 fill 9 rows of 16 and just
    // reach 4608. 22 lamps need 150, so 10 rows and 5120, too high; at 256 they take 5 rows of 32,
    // a height of 1280. The smallest size is taken whatever its height, which passes the limit
    // beyond 381 lamps.
    for (const uint32_t tile : {512u, 256u, 128u}) {
        const uint32_t a_row = SHADOW_ATLAS_WIDTH / tile;
        const uint32_t height = (tiles + a_row - 1) / a_row * tile;
        if (height <= HIGHEST || tile == 128) return {tile, height};
    }
    return {};
}

// Makes just what group_make binds from a level, each as small as it can be. There are no
// vertices, casters or shadow tiles to draw with.
LevelGpu level_gpu_bare(const Renderer& renderer) {
    const RenderDevice& card = renderer.card;
    LevelGpu out;
    out.lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(PackedLight));
    out.cell_lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(uint32_t));
    out.moving_lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(uint32_t));
    out.shadow_atlas = gpu_target_make(card.device, 1, 1, gpu::TextureFormat::depth16unorm);
    for (Picture* const picture : {&out.walls, &out.wall_relief, &out.icons})
        *picture = gpu_texture_layers_make(card.device, 1, 1, 1, 1);
    out.probes = probes_texture(card, {1, 1, 1});
    groups_make(out, renderer);
    return out;
}

void render_level_update(Renderer& renderer, const SectorScene& sector) {
    std::optional<LevelGpu>& level = renderer.level;
    // The new sector is complete before the old one is let go, so for a moment the card holds
    // both. The two updates below then run for a new sector as well, and the one for the probes
    // has work to do.
    if (!level || level->number != sector.number) level = level_gpu_make(renderer, sector);
    lifts_update(*level, renderer.card, sector);
    probes_update(*level, renderer.card, sector);
}
