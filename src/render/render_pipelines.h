#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "render/render_device.h"

// What a draw does with its vertices, by the entry points of the shader.
enum class Pipeline : uint8_t {
    world,
    pools,  // the same in sectors whose acid can be drained
    model,
    light,          // falls on what these three have kept, where a processor draws
    light_indoors,  // the same in sectors without a sky, like grade_indoors
    icon,
    glow,
    smoke,
    flat,
    heap,   // fire and smoke among these, where a processor draws
    space,  // behind the windows of the station; the next four are skies, by the sector's own
    dusk,
    vista,
    dust,
    shattered,
    warp,
    grade,
    grade_indoors,
    grade_unlined,  // where a processor draws, for the parts of the picture without outlines
    present,
    hud,
    world_shadow,
    model_shadow,
    clear,  // resets a tile of the shadow atlas
};
constexpr size_t PIPELINE_COUNT = 24;

// A processor lights each pixel of the picture once, after all surfaces. Until then two pictures of
// this format keep what the pixel shows.
constexpr auto KEPT_FORMAT = gpu::TextureFormat::rgba32uint;

// The library makes them side by side, on threads of its own.
struct PipelineAnswer {
    gpu::RenderPipeline pipeline{};
    std::string message{};
    bool wanted = false;
    std::atomic<bool> done = false;
};
using PipelineAnswers = std::array<PipelineAnswer, PIPELINE_COUNT>;

struct RenderPipelines {
    // Groups of resources as the shader binds them.
    gpu::Held<gpu::BindGroupLayout> scene{};
    gpu::Held<gpu::BindGroupLayout> present{};
    gpu::Held<gpu::BindGroupLayout> grade{};
    gpu::Held<gpu::BindGroupLayout> kept{};
    gpu::Held<gpu::BindGroupLayout> shadow{};
    gpu::Held<gpu::BindGroupLayout> caster{};
    std::array<gpu::Held<gpu::RenderPipeline>, PIPELINE_COUNT> all{};
    std::unique_ptr<PipelineAnswers> answers{};  // until they are finished
    bool light_follows = false;  // the surfaces, instead of falling where they are drawn

    gpu::RenderPipeline operator[](Pipeline which) const { return all[size_t(which)]; }
};

// Makes the groups and begins with the pipelines. `samples` is 4 for a smooth picture, 1 for one of
// large pixels.
RenderPipelines render_pipelines_begin(const RenderDevice& card, uint32_t samples);

// Waits for one of them, or for all that are left. A mistake in the shader is told by the device's
// lost reason.
void render_pipeline_wait(const RenderDevice& card, RenderPipelines& pipelines, Pipeline which);
void render_pipelines_finish(const RenderDevice& card, RenderPipelines& pipelines);
