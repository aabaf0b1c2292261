#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <expected>
#include <span>
#include <string>
#include <vector>

#include "platform/gpu.h"
#include "render/render_device.h"
#include "render/render_pipelines.h"
#include "render_scene/drawn.h"
#include "rigs/rig.h"
#include "textures/texture_upload.h"

// What lies on the card for longer than a frame and does not depend on the sector.

// How much of everything a frame can hold; what is more is left out.
constexpr size_t INST_LIMIT = 1024;
constexpr size_t BONE_LIMIT = 4096;
constexpr size_t CASTER_LIMIT = 1024;  // shadow views, the sun's included
constexpr size_t CASTER_STEP = 256;    // bytes from one to the next
constexpr size_t MODEL_VERTEX_LIMIT = 196'608;
constexpr size_t PANEL_VERTEX_LIMIT = 16'384;  // doors and drains
constexpr uint32_t LOOKUP_SIDE = 40;           // of the palette cubes
constexpr size_t PALETTE_LIMIT = 512;

// A texture with the view that the shader reads or a pass draws into.
struct Picture {
    gpu::Held<gpu::Texture> texture{};
    gpu::Held<gpu::TextureView> view{};
};

struct RenderResources {
    // Filled anew by each frame.
    gpu::Held<gpu::Buffer> frame{};
    gpu::Held<gpu::Buffer> insts{};
    gpu::Held<gpu::Buffer> bones{};
    gpu::Held<gpu::Buffer> casters{};
    gpu::Held<gpu::Buffer> model_vertices{};
    gpu::Held<gpu::Buffer> panel_vertices{};
    gpu::Held<gpu::Buffer> sprite_vertices{};
    // Filled when the look of the picture changes.
    gpu::Held<gpu::Buffer> palette{};
    Picture lookup{};
    Picture lookup_dark{};

    std::array<Picture, 2> sun_maps{};
    Picture skins{};        // a layer a rig
    Picture skin_relief{};  // same
    std::vector<bool> skins_painted{};
    gpu::Held<gpu::Sampler> shadow_sampler{};
    gpu::Held<gpu::Sampler> smooth_sampler{};
    gpu::Held<gpu::Sampler> pixel_sampler{};
    gpu::Held<gpu::Sampler> texel_sampler{};   // the same, without a beginning anew at the rims
    gpu::Held<gpu::BindGroup> shadow_group{};  // instances and bones
    gpu::Held<gpu::BindGroup> caster_group{};
};

RenderResources render_resources_make(const RenderDevice& card, const RenderPipelines& pipelines,
                                      std::span<const NamedRig> rigs);

// At least 64 bytes, so that something can be bound when there is nothing to hold.
gpu::Buffer gpu_buffer_make(gpu::Device device, gpu::BufferUsage usage, size_t size);

// A buffer that holds these records from the start.
template <class Record>
gpu::Buffer gpu_buffer_of(const RenderDevice& card, gpu::BufferUsage usage,
                          std::span<const Record> records) {
    const gpu::Buffer buffer =
        gpu_buffer_make(card.device, usage | gpu::BufferUsage::copy_dst, records.size_bytes());
    gpu::queue_write_buffer(card.queue, buffer, 0, records.data(), records.size_bytes());
    return buffer;
}

// What a pass draws into and later ones read.
Picture gpu_target_make(gpu::Device device, uint32_t width, uint32_t height,
                        gpu::TextureFormat format, uint32_t samples = 1);

// Empty layers of the same size; an array for the shader.
Picture gpu_texture_layers_make(gpu::Device device, uint32_t width, uint32_t height, size_t layers,
                                size_t levels);
void gpu_texture_write_layer(const RenderDevice& card, gpu::Texture texture, uint32_t width,
                             uint32_t height, size_t layer, const MipChain& chain);

// The same, filled.
Picture gpu_texture_create_with_mips(const RenderDevice& card, uint32_t width, uint32_t height,
                                     std::span<const MipChain> layers);

// Fills a texture of 16-bit floats.
void gpu_texture_write_rgba16f(const RenderDevice& card, gpu::Texture texture, gpu::Extent3D size,
                               std::span<const Vec4> texels);

// The texture as 0x00RRGGBB pixels, once the card is done with it. For pictures that are saved.
std::expected<std::vector<uint32_t>, std::string> gpu_texture_read(const RenderDevice& card,
                                                                   gpu::Texture texture,
                                                                   uint32_t width, uint32_t height);
