#include "render/render_level.h"

#include <algorithm>
#include <array>
#include <bit>

#include "game/game.h"
#include "render/render.h"

namespace {

constexpr size_t SPARE_SLOTS = 3;  // shadows of the torch and of two more lights
constexpr size_t LIGHTS_BESIDE_LAMPS = 32;

// Campaign sectors go by their index; generated ones never share a key with them.
uint32_t level_key(const Level& level) {
    if (!level.seed) return level.index;
    const uint32_t low = uint32_t(level.seed->seed), high = uint32_t(level.seed->seed >> 32);
    return (std::rotl(low, 5) ^ high ^ level.seed->depth << 24 ^ level.index) | 1u << 31;
}

LevelIdentity identity_of(const Level& level) {
    return {level_key(level), level.width, level.height, level.lamps.size()};
}

// The largest tiles with which all windows fit.
void atlas_make(const RenderDevice& card, size_t lamps, LevelGpu& out) {
    constexpr uint32_t HEIGHT_LIMIT = 4608;
    const uint32_t tiles = uint32_t(6 * (lamps + SPARE_SLOTS));
    for (const uint32_t side : {512, 256, 128}) {
        const uint32_t per_row = SHADOW_ATLAS_WIDTH / side;
        out.tile = side;
        out.atlas_height = (tiles + per_row - 1) / per_row * side;
        if (out.atlas_height <= HEIGHT_LIMIT) break;
    }
    out.shadow_atlas = gpu_target_make(card.device, SHADOW_ATLAS_WIDTH, out.atlas_height,
                                       gpu::TextureFormat::depth16unorm);
    out.tiles.assign(tiles, {});
}

Picture plain_layer(const RenderDevice& card, std::array<uint8_t, 4> colour) {
    const std::array<MipChain, 1> layer{MipChain{{colour.begin(), colour.end()}}};
    return gpu_texture_create_with_mips(card, 1, 1, layer);
}

Picture probes_make(const RenderDevice& card, const Level& level) {
    const gpu::Extent3D size{uint32_t(level.width), uint32_t(level.height), 6};
    Picture out;
    out.texture = gpu::device_create_texture(
        card.device, {.usage = gpu::TextureUsage::texture_binding | gpu::TextureUsage::copy_dst,
                      .dimension = gpu::TextureDimension::d3,
                      .size = size,
                      .format = gpu::TextureFormat::rgba16float});
    const std::vector<Vec4> grey(level.width * level.height * 6, {0.2f, 0.2f, 0.2f, 1});
    gpu_texture_write_rgba16f(card, out.texture, size, grey);
    out.view = gpu::texture_create_view(out.texture, {});
    return out;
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
                        {.binding = 15, .buffer = fixed.bones}}
    });
}

LevelGpu level_gpu_make(const Renderer& renderer, const Game& game) {
    const RenderDevice& card = renderer.card;
    const Level& level = game.level;
    LevelGpu out{.identity = identity_of(level)};
    const std::vector<WorldVertex> vertices;
    out.vertices = gpu_buffer_of<WorldVertex>(card, gpu::BufferUsage::vertex, vertices);
    out.light_limit = std::max<size_t>(160, level.lamps.size() + LIGHTS_BESIDE_LAMPS);
    out.lights =
        gpu_buffer_make(card.device, gpu::BufferUsage::storage | gpu::BufferUsage::copy_dst,
                        out.light_limit * sizeof(Light));
    const std::vector<uint32_t> no_lights(level.width * level.height * 2);
    out.cell_lights = gpu_buffer_of<uint32_t>(card, gpu::BufferUsage::storage, no_lights);
    out.walls = plain_layer(card, {150, 150, 150, 0});
    out.wall_relief = plain_layer(card, {128, 128, 60, 255});
    out.icons = plain_layer(card, {255, 255, 255, 255});
    out.probes = probes_make(card, level);
    atlas_make(card, level.lamps.size(), out);
    out.group = group_make(renderer, out);
    return out;
}

}  // namespace

void render_level_update(Renderer& renderer, const Game& game) {
    if (renderer.level && renderer.level->identity == identity_of(game.level)) return;
    renderer.level = level_gpu_make(renderer, game);
}
