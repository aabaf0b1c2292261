#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "render/render_device.h"

// What a draw does with its vertices, by the entry points of the shader.
enum class Pipeline : uint8_t {
    world,
    pools,  // the same in sectors whose acid can be drained
    model,
    icon,
    glow,
    smoke,
    flat,
    sky,
    warp,
    grade,
    present,
    hud,
    world_shadow,
    model_shadow,
    clear,  // resets a tile of the shadow atlas
};
constexpr size_t PIPELINE_COUNT = 15;

struct RenderPipelines {
    // Groups of resources as the shader binds them.
    gpu::Held<gpu::BindGroupLayout> scene{};
    gpu::Held<gpu::BindGroupLayout> present{};
    gpu::Held<gpu::BindGroupLayout> grade{};
    gpu::Held<gpu::BindGroupLayout> shadow{};
    gpu::Held<gpu::BindGroupLayout> caster{};
    std::array<gpu::Held<gpu::RenderPipeline>, PIPELINE_COUNT> all{};

    gpu::RenderPipeline operator[](Pipeline which) const { return all[size_t(which)]; }
};

// `samples` is 4 for a smooth picture, 1 for one of large pixels. A mistake in the shader is told
// by the device's lost reason.
RenderPipelines render_pipelines_make(const RenderDevice& card, uint32_t samples);
