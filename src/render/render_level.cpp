#include "render/render_level.h"

#include <algorithm>
#include <bit>
#include <numeric>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/trig.h"
#include "game/game.h"
#include "render/render.h"
#include "render_scene/lamps_now.h"
#include "scene/scene_lights.h"
#include "textures/station_tex.h"

namespace {

using gpu::BufferUsage;

constexpr uint32_t REBUILD = UINT32_MAX;  // the key of no sector
constexpr size_t MOVING_LIGHTS = 32;      // of a frame, besides the lamps
constexpr size_t LEAST_LIGHTS = 160;
constexpr size_t SPARE_SHADOWS = 3;  // for lights that move
constexpr uint32_t ICON_SIDE = 64;

// Generated sectors are told apart by what they were drawn from.
uint32_t level_key(const Level& level) {
    if (!level.seed) return level.index;
    const auto [seed, depth] = *level.seed;
    return (std::rotl(uint32_t(seed), 5) ^ uint32_t(seed >> 32) ^ depth << 24 ^ level.index) |
           1u << 31;
}

LevelIdentity level_identity(const Level& level) {
    return {level_key(level), level.width, level.height, level.lamps.size()};
}

std::vector<float> lift_travels(const Level& level) {
    std::vector<float> travels;
    for (const MovingFloor& lift : level.lifts) travels.push_back(lift.t);
    return travels;
}

// visit(x, z, cell) for the cells whose mesh changes with a lift: its own and the four beside it.
template <class Visit>
void each_lift_cell(const Level& level, const MovingFloor& lift, Visit visit) {
    constexpr int BESIDE_X[] = {0, 1, -1, 0, 0};
    constexpr int BESIDE_Z[] = {0, 0, 0, 1, -1};
    for (size_t i = 0; i < 5; ++i) {
        const int x = lift.cx + BESIDE_X[i];
        const int z = lift.cz + BESIDE_Z[i];
        if (x < 0 || z < 0 || size_t(x) >= level.width || size_t(z) >= level.height) continue;
        visit(x, z, size_t(z) * level.width + size_t(x));
    }
}

// --- While the sector stays ---

// False: the cell's new mesh does not fit into its place.
bool cell_mesh_again(LevelGpu& out, const RenderDevice& card, const Level& level, int x, int z,
                     size_t cell) {
    const CellMeshRange& range = out.mesh.cells[cell];
    std::vector<WorldVertex> vertices;
    scene_mesh_cell(level, LEVEL_LAYER_BASES, out.mesh.trims, x, z, vertices);
    const size_t room = range.lips - range.first;
    if (vertices.size() > room) return false;
    vertices.resize(room);  // triangles without area
    gpu::queue_write_buffer(card.queue, out.vertices, range.first * sizeof(WorldVertex),
                            vertices.data(), vertices.size() * sizeof(WorldVertex));
    return true;
}

// The shadows of lamps near a lift that moved have to be drawn again, and those of moving lights.
void lift_shadows_forget(LevelGpu& out, const Level& level) {
    for (size_t lamp = 0; lamp < level.lamps.size(); ++lamp) {
        const Lamp& light = level.lamps[lamp];
        const auto is_near = [&](const MovingFloor& lift) {
            const Vec2 centre{(float(lift.cx) + 0.5f) * 64, (float(lift.cz) + 0.5f) * 64};
            return length(centre - ground(light.pos)) < light.range;
        };
        if (!std::ranges::any_of(level.lifts, is_near)) continue;
        for (size_t side = 0; side < 6; ++side) out.tiles[6 * lamp + side].drawn = false;
    }
    for (size_t i = 6 * level.lamps.size(); i < out.tiles.size(); ++i) out.tiles[i].drawn = false;
}

void lifts_update(LevelGpu& out, const RenderDevice& card, const Level& level) {
    const std::vector<float> travels = lift_travels(level);
    if (travels == out.lifts) return;
    out.lifts = travels;
    bool fits = true;
    for (const MovingFloor& lift : level.lifts)
        each_lift_cell(level, lift, [&](int x, int z, size_t cell) {
            fits = fits && cell_mesh_again(out, card, level, x, z, cell);
        });
    if (fits)
        lift_shadows_forget(out, level);
    else
        out.identity.key = REBUILD;
}

// --- When a sector is entered ---

Vec3 linear(Vec3 colour) {
    return {power(colour.x / 255, 2.2f), power(colour.y / 255, 2.2f), power(colour.z / 255, 2.2f)};
}

// As light adds up.
Vec3 mean_colour(const StationTexture& texture) {
    std::vector<Vec3> palette;
    for (const Vec3& colour : texture.palette) palette.push_back(linear(colour));
    Vec3 sum;
    for (const uint8_t place : texture.colours) sum += palette[place];
    return sum * (1 / float(texture.colours.size()));
}

// What the sky adds to the bounced light.
Vec3 sky_light(const Level& level) {
    if (!level.outdoor) return {};
    switch (level.sky) {
        case 1:
            return {0.1f, 0.082f, 0.118f};
        case 2:
            return {0.15f, 0.105f, 0.07f};
        case 3:
            return {0.07f, 0.058f, 0.08f};
        default:
            return {0.115f, 0.085f, 0.105f};
    }
}

// For shadows, which need no more than places: the first of the vertices just before that lies
// where each lies. What a lift moves stays apart.
std::vector<uint32_t> joints_of(const WorldMesh& mesh, const Level& level) {
    constexpr uint32_t LOOK_BACK = 32;
    std::vector<uint8_t> moves(mesh.cells.size());
    for (const MovingFloor& lift : level.lifts)
        each_lift_cell(level, lift, [&](int, int, size_t cell) { moves[cell] = 1; });
    std::vector<uint32_t> out(mesh.vertices.size());
    std::iota(out.begin(), out.end(), 0u);
    for (size_t cell = 0; cell + 1 < mesh.cells.size(); ++cell) {
        const uint32_t first = moves[cell] ? mesh.cells[cell].lips : mesh.cells[cell].first;
        for (uint32_t i = first; i < mesh.cells[cell + 1].first; ++i) {
            const Vec3 p = mesh.vertices[i].p;
            uint32_t k = std::max(first, i - std::min(i, LOOK_BACK));
            while (length(mesh.vertices[k].p - p) > 0) ++k;
            out[i] = out[k];
        }
    }
    return out;
}

// For each side of each lamp the vertices that can throw a shadow there, all in one list. The feet
// of walls throw none worth drawing.
void casters_make(LevelGpu& out, const RenderDevice& card, const Level& level) {
    const std::vector<uint32_t> joints = joints_of(out.mesh, level);
    std::vector<uint32_t> indices;
    out.casters.resize(level.lamps.size());
    for (size_t lamp = 0; lamp < level.lamps.size(); ++lamp) {
        const Vec3 source = lamp_source(level, level.lamps[lamp]);
        const std::vector<uint8_t>& visible = out.lamps_of_cells.visibility[lamp];
        for (size_t side = 0; side < 6; ++side) {
            const uint32_t first = uint32_t(indices.size());
            for (size_t cell = 0; cell < visible.size(); ++cell) {
                if (!visible[cell] ||
                    !scene_lamp_face_sees_cell(source, side, out.sight.boxes[cell]))
                    continue;
                const CellMeshRange& range = out.mesh.cells[cell];
                indices.insert(indices.end(), joints.begin() + range.first,
                               joints.begin() + range.rest);
            }
            out.casters[lamp][side] = {first, uint32_t(indices.size())};
        }
    }
    out.joints = gpu_buffer_of<uint32_t>(card, BufferUsage::index, joints);
    out.caster_indices = gpu_buffer_of<uint32_t>(card, BufferUsage::index, indices);
}

// The order is that of the layers that the sprites name.
std::vector<const Texture*> icon_textures(const TextureSet& set) {
    std::vector<const Texture*> out{&set.item_icon_1,   &set.item_icon_2, &set.item_icon_3,
                                    &set.item_icon_4,   &set.item_icon_5, &set.item_icon_6,
                                    &set.item_icon_7,   &set.vortex,      &set.plasma_ball,
                                    &set.bullet_sprite, &set.shell_sprite};
    for (const Texture& frame : set.explosion_frames) out.push_back(&frame);
    return out;
}

// The nearest texels for a picture of 64 x 64.
MipChain icon_layer(const Texture& texture) {
    if (texture.width == 0) return {std::vector<uint8_t>(ICON_SIDE * ICON_SIDE * 4)};
    Texture icon{.width = ICON_SIDE};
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

Picture probes_texture(const RenderDevice& card, gpu::Extent3D size) {
    Picture out;
    out.texture = gpu::device_create_texture(
        card.device, {.usage = gpu::TextureUsage::texture_binding | gpu::TextureUsage::copy_dst,
                      .dimension = gpu::TextureDimension::d3,
                      .size = size,
                      .format = gpu::TextureFormat::rgba16float});
    out.view = gpu::texture_create_view(out.texture, {});
    return out;
}

void probes_make(LevelGpu& out, const RenderDevice& card, const Level& level) {
    const gpu::Extent3D size{uint32_t(level.width), uint32_t(level.height), 6};
    out.probes = probes_texture(card, size);
    gpu_texture_write_rgba16f(card, out.probes.texture, size, out.baked_probes);
}

gpu::BindGroup group_make(const Renderer& renderer, const LevelGpu& level) {
    const RenderResources& fixed = renderer.resources;
    return gpu::device_create_bind_group(
        renderer.card.device,
        {
            .layout = renderer.pipelines.scene,
            .entries = {{.binding = 0, .buffer = fixed.frame},
                        {.binding = 1, .buffer = level.lights},
                        {.binding = 2, .buffer = level.cell_lights},
                        {.binding = 3, .texture_view = level.shadow_atlas.view},
                        {.binding = 4, .sampler = fixed.shadow_sampler},
                        {.binding = 5, .texture_view = fixed.sun_map.view},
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

void lights_make(LevelGpu& out, const RenderDevice& card, const Level& level) {
    out.cell_lights = gpu_buffer_of<uint32_t>(card, BufferUsage::storage, out.lamps_of_cells.lists);
    out.light_limit = std::max(level.lamps.size() + MOVING_LIGHTS, LEAST_LIGHTS);
    out.lights = gpu_buffer_make(card.device, BufferUsage::storage | BufferUsage::copy_dst,
                                 out.light_limit * sizeof(Light));
    const size_t cells = level.width * level.height;
    const size_t room = card.software ? (2 + out.light_limit - level.lamps.size()) * cells : 0;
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
    const gpu::Held<gpu::RenderPassEncoder> pass =
        gpu::encoder_begin_render_pass(encoder, {.depth_stencil_attachment = &depth});
    gpu::pass_end(pass);
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);
}

void atlas_make(LevelGpu& out, const RenderDevice& card, const Level& level) {
    const ShadowAtlasSize size = shadow_atlas_size(level.lamps.size());
    out.tile = size.tile;
    out.atlas_height = size.height;
    out.tiles.resize(6 * (level.lamps.size() + SPARE_SHADOWS));
    out.shadow_atlas = gpu_target_make(card.device, SHADOW_ATLAS_WIDTH, size.height,
                                       gpu::TextureFormat::depth16unorm);
    atlas_clear(card, out.shadow_atlas.view);
}

std::vector<float> baked_lamp_levels(const Game& game) {
    std::vector<float> levels;
    for (size_t lamp = 0; lamp < game.level.lamps.size(); ++lamp)
        levels.push_back(light_baked_level(game, lamp));
    return levels;
}

LevelGpu level_gpu_make(const Renderer& renderer, const Game& game) {
    const RenderDevice& card = renderer.card;
    const Level& level = game.level;
    const auto station = station_pack_decode(look_sector(level));
    std::vector<Vec3> means;
    for (const StationTexture& texture : station) means.push_back(mean_colour(texture));

    LevelGpu out{.identity = level_identity(level), .has_pools = !level.pools.empty()};
    out.mesh = scene_build_world_mesh(level, LEVEL_LAYER_BASES);
    out.sight = sector_sight(level, out.mesh);
    out.lifts = lift_travels(level);
    out.lamps_of_cells = scene_build_cell_lights(level);
    out.baked_probes =
        scene_bake_probes(level, out.lamps_of_cells, sky_light(level), means, LEVEL_LAYER_BASES);
    out.gloom = gloom_build_map(level, baked_lamp_levels(game), out.baked_probes,
                                out.lamps_of_cells.visibility);
    out.vertices = gpu_buffer_of<WorldVertex>(card, BufferUsage::vertex, out.mesh.vertices);
    casters_make(out, card, level);
    lights_make(out, card, level);
    atlas_make(out, card, level);
    textures_make(out, card, station);
    probes_make(out, card, level);
    out.group = group_make(renderer, out);
    return out;
}

}  // namespace

std::optional<size_t> cell_number_at(const LevelIdentity& level, Vec3 point) {
    const size_t x = truncate_to<uint32_t>(point.x / CELL_SIZE);
    const size_t z = truncate_to<uint32_t>(point.z / CELL_SIZE);
    if (x >= level.width || z >= level.height) return {};
    return z * level.width + x;
}

ShadowAtlasSize shadow_atlas_size(size_t lamps) {
    constexpr uint32_t HIGHEST = 4608;
    const uint32_t tiles = uint32_t(6 * (lamps + SPARE_SHADOWS));
    for (const uint32_t tile : {512u, 256u, 128u}) {
        const uint32_t a_row = SHADOW_ATLAS_WIDTH / tile;
        const uint32_t height = (tiles + a_row - 1) / a_row * tile;
        if (height <= HIGHEST || tile == 128) return {tile, height};
    }
    return {};
}

LevelGpu level_gpu_bare(const Renderer& renderer) {
    const RenderDevice& card = renderer.card;
    LevelGpu out{.identity = {.key = REBUILD}};
    out.lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(Light));
    out.cell_lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(uint32_t));
    out.moving_lights = gpu_buffer_make(card.device, BufferUsage::storage, sizeof(uint32_t));
    out.shadow_atlas = gpu_target_make(card.device, 1, 1, gpu::TextureFormat::depth16unorm);
    for (Picture* const picture : {&out.walls, &out.wall_relief, &out.icons})
        *picture = gpu_texture_layers_make(card.device, 1, 1, 1, 1);
    out.probes = probes_texture(card, {1, 1, 1});
    out.group = group_make(renderer, out);
    return out;
}

void render_level_update(Renderer& renderer, const Game& game) {
    std::optional<LevelGpu>& level = renderer.level;
    const LevelIdentity identity = level_identity(game.level);
    if (level && level->identity == identity) lifts_update(*level, renderer.card, game.level);
    if (level && level->identity == identity) return;
    level = level_gpu_make(renderer, game);
}
