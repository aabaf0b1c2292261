/*
 * Makes the buffers, textures, samplers and bind groups that outlive a frame, and offers the
 * helpers that create, fill and read back such things. render_resources_make goes in a fixed
 * order: buffers first, then the bind groups that refer to them, then textures and samplers. Most
 * of what it makes starts without content, and queue writes or render passes fill it later. The
 * helpers return raw handles or a Picture, and a raw handle needs a Held to own it.
 * gpu_texture_read goes the other way and blocks until the card has answered.
 */
#include "render/render_resources.h"

#include <algorithm>

#include "render/render_frame.h"
#include "render/render_skins.h"

namespace {

using gpu::BufferUsage;
using gpu::TextureFormat;
using gpu::TextureUsage;

constexpr uint32_t SUN_MAP_SIDE = 2048;
// A pass accepts only pipelines built for the depth format of its attachment, so a change here has
// to be made in the shadow pipelines as well.
constexpr TextureFormat SHADOW_FORMAT = TextureFormat::depth16unorm;

// Integer texels cannot be filtered, so the shader has to load them by whole coordinates. One cube
// takes 40 * 40 * 40 * 4 = 256,000 bytes, and copy_dst lets it be written later.
Picture lookup_make(gpu::Device device) {
    Picture cube;
    cube.texture = gpu::device_create_texture(
        device, {
                    .usage = TextureUsage::texture_binding | TextureUsage::copy_dst,
                    .dimension = gpu::TextureDimension::d3,
                    .size = {LOOKUP_SIDE, LOOKUP_SIDE, LOOKUP_SIDE},
                    .format = TextureFormat::rgba8uint
    });
    cube.view = gpu::texture_create_view(cube.texture, {});
    return cube;
}

// Without `compare` this is an ordinary sampler; with one it becomes a comparison sampler, which
// fits only a layout entry of that kind. Coordinates outside 0 to 1 repeat in u and v.
gpu::Sampler sampler_make(gpu::Device device, gpu::FilterMode filter, gpu::MipmapFilterMode levels,
                          gpu::CompareFunction compare = gpu::CompareFunction::undefined) {
    return gpu::device_create_sampler(device, {.address_mode_u = gpu::AddressMode::repeat,
                                               .address_mode_v = gpu::AddressMode::repeat,
                                               .address_mode_w = gpu::AddressMode::clamp_to_edge,
                                               .mag_filter = filter,
                                               .min_filter = filter,
                                               .mipmap_filter = levels,
                                               .compare = compare});
}

// Sizes come from the limits in the header and never grow, so whoever fills a buffer must cut off
// at the same limit. copy_dst is added to each, since queue writes need it.
void buffers_make(gpu::Device device, RenderResources& out) {
    const auto make = [device](BufferUsage usage, size_t size) {
        return gpu_buffer_make(device, usage | BufferUsage::copy_dst, size);
    };
    out.frame = make(BufferUsage::uniform, sizeof(FrameUniform));
    out.insts = make(BufferUsage::storage, INST_LIMIT * sizeof(Inst));
    out.bones = make(BufferUsage::storage, BONE_LIMIT * sizeof(Bone));
    // 1024 steps of 256 bytes make 262,144, more than WebGPU's default limit for a single uniform
    // binding. The group therefore binds a small window instead of the whole.
    out.casters = make(BufferUsage::uniform, CASTER_LIMIT * CASTER_STEP);
    out.model_vertices = make(BufferUsage::vertex, MODEL_VERTEX_LIMIT * 32);
    out.panel_vertices = make(BufferUsage::vertex, PANEL_VERTEX_LIMIT * 32);
    out.sprite_vertices = make(BufferUsage::vertex, SPRITE_VERTEX_LIMIT * sizeof(SpriteVert));
    out.palette = make(BufferUsage::uniform, PALETTE_LIMIT * sizeof(Vec4));
}

// Needs the buffers of buffers_make, as a bind group refers to existing buffers. If one of them
// were replaced, its group would have to be made again.
void shadow_groups_make(gpu::Device device, const RenderPipelines& pipelines,
                        RenderResources& out) {
    out.shadow_group = gpu::device_create_bind_group(
        device, {
                    .layout = pipelines.shadow,
                    .entries = {{.binding = 14, .buffer = out.insts},
                                {.binding = 15, .buffer = out.bones}}
    });
    // The window is 64 bytes wide, enough for sixteen floats, and starts at 0. A dynamic offset
    // given with each binding moves it to another record.
    out.caster_group = gpu::device_create_bind_group(
        device, {.layout = pipelines.caster,
                 .entries = {{.binding = 0, .buffer = out.casters, .size = 64}}});
}

}  // namespace

RenderResources render_resources_make(const RenderDevice& card, const RenderPipelines& pipelines,
                                      std::span<const NamedRig> rigs) {
    RenderResources out;
    buffers_make(card.device, out);
    shadow_groups_make(card.device, pipelines, out);
    out.lookup = lookup_make(card.device);
    out.lookup_dark = lookup_make(card.device);
    // Elsewhere a single texel fills the second place, so both entries of sun_maps have a view to
    // bind. At full size a map takes 2048 * 2048 * 2 bytes, 8 MiB.
    const uint32_t spare = card.software ? SUN_MAP_SIDE : 1;  // cards make do with one
    out.sun_maps = {gpu_target_make(card.device, SUN_MAP_SIDE, SUN_MAP_SIDE, SHADOW_FORMAT),
                    gpu_target_make(card.device, spare, spare, SHADOW_FORMAT)};
    // Four texels cost a processor more than one, and it breaks the edges into a raster anyway.
    const auto shadow_filter = card.software ? gpu::FilterMode::nearest : gpu::FilterMode::linear;
    // A depth passes when it is no greater than the stored one, so places where the map still has
    // its clear value of 1 count as lit.
    out.shadow_sampler = sampler_make(card.device, shadow_filter, gpu::MipmapFilterMode::nearest,
                                      gpu::CompareFunction::less_equal);
    out.smooth_sampler =
        sampler_make(card.device, gpu::FilterMode::linear, gpu::MipmapFilterMode::linear);
    out.pixel_sampler =
        sampler_make(card.device, gpu::FilterMode::nearest, gpu::MipmapFilterMode::nearest);
    out.texel_sampler = gpu::device_create_sampler(card.device, {});
    skins_make(card, rigs.size(), out);
    return out;
}

// A size of 10 becomes 64, while 100 stays 100. Nothing is rounded to a multiple of four, which
// queue writes demand of their length.
gpu::Buffer gpu_buffer_make(gpu::Device device, BufferUsage usage, size_t size) {
    return gpu::device_create_buffer(device,
                                     {.usage = usage, .size = std::max<uint64_t>(size, 64)});
}

// copy_src is there for gpu_texture_read. That works only with one sample, because a multisampled
// texture cannot be copied to a buffer.
Picture gpu_target_make(gpu::Device device, uint32_t width, uint32_t height, TextureFormat format,
                        uint32_t samples) {
    Picture target;
    target.texture = gpu::device_create_texture(
        device, {
                    .usage = TextureUsage::render_attachment | TextureUsage::texture_binding |
                             TextureUsage::copy_src,
                    .size = {width, height},
                    .format = format,
                    .sample_count = samples
    });
    target.view = gpu::texture_create_view(target.texture, {});
    return target;
}

// Zero layers or levels are raised to one, since a texture without extent is refused.
Picture gpu_texture_layers_make(gpu::Device device, uint32_t width, uint32_t height, size_t layers,
                                size_t levels) {
    Picture out;
    out.texture = gpu::device_create_texture(
        device, {
                    .usage = TextureUsage::texture_binding | TextureUsage::copy_dst,
                    .size = {width, height, std::max(uint32_t(layers), 1u)},
                    .format = TextureFormat::rgba8unorm,
                    .mip_level_count = std::max(uint32_t(levels), 1u)
    });
    // The dimension is spelled out because the default view of a texture with one layer is a plain
    // 2D one, which does not fit an array binding.
    out.view =
        gpu::texture_create_view(out.texture, {.dimension = gpu::TextureViewDimension::d2_array});
    return out;
}

// The chain must not have more levels than the texture, and each level must hold its rows tightly
// packed at four bytes a texel.
void gpu_texture_write_layer(const RenderDevice& card, gpu::Texture texture, uint32_t width,
                             uint32_t height, size_t layer, const MipChain& chain) {
    for (uint32_t level = 0; level < chain.size(); ++level) {
        // Sides halve from level to level but stop at 1: 64 by 16 is 2 by 1 at level 5, where 16
        // >> 5 alone would give 0.
        const uint32_t w = std::max(width >> level, 1u), h = std::max(height >> level, 1u);
        gpu::queue_write_texture(
            card.queue,
            {
                .texture = texture, .mip_level = level, .origin = {0, 0, uint32_t(layer)}
        },
            chain[level].data(), chain[level].size(), {.bytes_per_row = w * 4}, {w, h});
    }
}

// The first layer sets the number of levels for all, so no later chain may be longer. Without
// layers the result is one unfilled layer.
Picture gpu_texture_create_with_mips(const RenderDevice& card, uint32_t width, uint32_t height,
                                     std::span<const MipChain> layers) {
    Picture out = gpu_texture_layers_make(card.device, width, height, layers.size(),
                                          layers.empty() ? 1 : layers[0].size());
    for (size_t layer = 0; layer < layers.size(); ++layer)
        gpu_texture_write_layer(card, out.texture, width, height, layer, layers[layer]);
    return out;
}

// Four halves make 8 bytes a texel. `texels` has to cover the whole extent, slice after slice if
// it has depth.
void gpu_texture_write_rgba16f(const RenderDevice& card, gpu::Texture texture, gpu::Extent3D size,
                               std::span<const Vec4> texels) {
    const std::vector<uint16_t> halves = texels_half_float(texels);
    gpu::queue_write_texture(
        card.queue, {.texture = texture}, halves.data(), halves.size() * sizeof(uint16_t),
        {.bytes_per_row = size.width * 8, .rows_per_image = size.height}, size);
}

std::expected<std::vector<uint32_t>, std::string> gpu_texture_read(const RenderDevice& card,
                                                                   gpu::Texture texture,
                                                                   uint32_t width,
                                                                   uint32_t height) {
    // Copies into a buffer want rows at multiples of 256 bytes: a width of 100 needs 400 and gets
    // 512, while a width of 64 needs exactly 256.
    const uint32_t stride = (width * 4 + 255) / 256 * 256;
    const size_t size = size_t(stride) * height;
    const gpu::Held<gpu::Buffer> buffer =
        gpu_buffer_make(card.device, BufferUsage::copy_dst | BufferUsage::map_read, size);
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(card.device, {});
    gpu::encoder_copy_texture_to_buffer(
        encoder,
        {
            .texture = texture
    },
        {.layout = {.bytes_per_row = stride, .rows_per_image = height}, .buffer = buffer},
        {width, height});
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);

    std::atomic<bool> done = false;
    // The status is ignored here, because a failed mapping shows as a null range further down. The
    // flag lives on this stack frame, so the function must not return before the callback has run.
    const auto answer = [](gpu::MapAsyncStatus, gpu::Text, void* flag, void*) {
        *static_cast<std::atomic<bool>*>(flag) = true;
    };
    gpu::buffer_map_async(buffer, gpu::MapMode::read, 0, size,
                          {.callback = answer, .userdata1 = &done});
    gpu_wait(card.instance, done);
    const auto* rows =
        static_cast<const uint8_t*>(gpu::buffer_get_const_mapped_range(buffer, 0, size));
    if (!rows) return std::unexpected(render_device_lost_reason(card).value_or("no picture"));

    std::vector<uint32_t> pixels;
    pixels.reserve(size_t(width) * height);
    for (uint32_t y = 0; y < height; ++y) {
        const uint8_t* at = rows + size_t(y) * stride;
        for (uint32_t x = 0; x < width; ++x, at += 4) {
            // The bytes 12, 34, 56 in hex become 0x00123456, and the fourth is dropped. This
            // expects four bytes a texel with red first; the padding at the end of a row is never
            // reached, as each row starts from its stride.
            pixels.push_back(uint32_t(at[0]) << 16 | uint32_t(at[1]) << 8 | at[2]);
        }
    }
    return pixels;
}
