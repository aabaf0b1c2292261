#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "render/render_resources.h"

// Everything whose size follows the window. The scene is drawn into a small picture of large
// pixels, or at the window's own size with smooth edges; then it is graded and blown up.
struct RenderTargets {
    Picture scene{};
    Picture depth{};
    std::optional<Picture> smooth{};  // four samples a pixel, resolved into `scene`
    Picture graded{};
    std::array<Picture, 2> kept{};       // what the pixels show, where light follows
    Picture page{};                      // HUD and menus, over the picture
    std::optional<Picture> offscreen{};  // takes the window's place where there is none
    gpu::Held<gpu::BindGroup> grade_group{};
    gpu::Held<gpu::BindGroup> kept_group{};
    gpu::Held<gpu::BindGroup> present_scene_group{};
    gpu::Held<gpu::BindGroup> present_graded_group{};
    uint32_t width = 0;  // of the window
    uint32_t height = 0;
    uint32_t picture_width = 0;
    uint32_t picture_height = 0;
    uint32_t page_width = 0;
    uint32_t page_height = 0;
    uint32_t scale = 1;  // window pixels a picture pixel
};

// `rows` is how many the picture should have; it gets the nearest whole scale. 0: the window's own
// size, with smooth edges.
RenderTargets render_targets_make(const RenderDevice& card, const RenderPipelines& pipelines,
                                  const RenderResources& resources, uint32_t width, uint32_t height,
                                  uint32_t rows);
