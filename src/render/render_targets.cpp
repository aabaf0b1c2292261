/*
 * Makes the set of pictures that a frame passes through, and the groups that bind them for the
 * later passes. The sizes come first, since nearly everything else is made to them; then the
 * pictures, and last the groups, which need the views of finished pictures. The groups hold on to
 * these very views, so a picture cannot be exchanged alone: another window size or number of rows
 * calls for a whole new set.
 */
#include "render/render_targets.h"

#include <algorithm>

#include "base/numbers.h"
#include "hud/page.h"

namespace {

using gpu::TextureFormat;

constexpr uint32_t SMOOTH_SAMPLES = 4;
constexpr uint32_t CLEAR_PIXEL = 0xFF000000;  // the top byte is the transparency

void sizes_set(RenderTargets& out, uint32_t rows) {
    if (rows > 0) {
        // A window 1080 high with 300 rows wanted gives 3.6, so a scale of 4 and in fact 270 rows.
        // More rows than the window has would round to 0, hence the lower bound of 1. Without rows
        // the scale stays at its default of 1.
        out.scale = std::max(round_to<uint32_t>(float(out.height) / float(rows)), 1u);
    }
    // Rounded up, so that the picture covers the whole window: 1366 pixels at a scale of 4 make
    // 342 columns, the last of which is cut off by the edge.
    out.picture_width = (out.width + out.scale - 1) / out.scale;
    out.picture_height = (out.height + out.scale - 1) / out.scale;
    const PageSize page = page_size(out.width, out.height);
    out.page_width = page.width;
    out.page_height = page.height;
}

// Clear as glass, until something is drawn on it.
Picture page_make(const RenderDevice& card, uint32_t width, uint32_t height) {
    Picture page;
    page.texture = gpu::device_create_texture(
        card.device, {
                         .usage = gpu::TextureUsage::texture_binding | gpu::TextureUsage::copy_dst,
                         .size = {width, height},
                         .format = TextureFormat::bgra8unorm
    });
    page.view = gpu::texture_create_view(page.texture, {});
    // Four bytes a pixel, in rows without gaps, as bytes_per_row below tells the card.
    const std::vector<uint32_t> clear(size_t(width) * height, CLEAR_PIXEL);
    gpu::queue_write_texture(card.queue, {.texture = page.texture}, clear.data(), clear.size() * 4,
                             {.bytes_per_row = width * 4}, {width, height});
    return page;
}

// The same layout serves both ways to the screen, straight from the scene or by way of the graded
// picture; only binding 17 differs. The page must have been made before.
gpu::BindGroup present_group(const RenderDevice& card, const RenderPipelines& pipelines,
                             const RenderResources& resources, const RenderTargets& targets,
                             const Picture& picture) {
    return gpu::device_create_bind_group(
        card.device, {
                         .layout = pipelines.present,
                         .entries = {{.binding = 0, .buffer = resources.frame},
                                     {.binding = 8, .sampler = resources.pixel_sampler},
                                     {.binding = 16, .texture_view = targets.page.view},
                                     {.binding = 17, .texture_view = picture.view}}
    });
}

void kept_make(RenderTargets& out, const RenderDevice& card, const RenderPipelines& pipelines,
               const RenderResources& resources) {
    // Both have the size of the picture, not of the window. The group below also binds the depth,
    // so that has to exist by now.
    for (Picture& picture : out.kept)
        picture = gpu_target_make(card.device, out.picture_width, out.picture_height, KEPT_FORMAT);
    out.kept_group = gpu::device_create_bind_group(
        card.device, {
                         .layout = pipelines.kept,
                         .entries = {{.binding = 2, .texture_view = out.depth.view},
                                     {.binding = 6, .texture_view = out.kept[0].view},
                                     {.binding = 7, .texture_view = out.kept[1].view},
                                     {.binding = 8, .sampler = resources.texel_sampler}}
    });
}

}  // namespace

RenderTargets render_targets_make(const RenderDevice& card, const RenderPipelines& pipelines,
                                  const RenderResources& resources, uint32_t width, uint32_t height,
                                  uint32_t rows) {
    RenderTargets out{.width = width, .height = height};
    sizes_set(out, rows);
    const uint32_t w = out.picture_width, h = out.picture_height;
    const TextureFormat colour = card.colour_format;
    const bool smooth = rows == 0;
    // It takes the window's place, so it has the window's size and not the picture's.
    if (!card.surface) out.offscreen = gpu_target_make(card.device, width, height, colour);
    if (smooth) out.smooth = gpu_target_make(card.device, w, h, colour, SMOOTH_SAMPLES);
    out.scene = gpu_target_make(card.device, w, h, colour);
    out.graded = gpu_target_make(card.device, w, h, colour);
    // Depth and colour of one pass must have equally many samples, so the depth follows the smooth
    // picture where there is one.
    out.depth = gpu_target_make(card.device, w, h, TextureFormat::depth32float,
                                smooth ? SMOOTH_SAMPLES : 1);
    out.page = page_make(card, out.page_width, out.page_height);
    // Elsewhere `kept` and its group stay empty, and nothing may bind them.
    if (pipelines.light_follows) kept_make(out, card, pipelines, resources);

    // A depth of several samples cannot be read, so a smooth picture has no grade; something has to
    // be bound all the same.
    Picture no_depth;
    if (smooth) no_depth = gpu_target_make(card.device, 1, 1, TextureFormat::depth32float);
    // Only the grade gets the single pixel; the scene is still drawn with out.depth.
    const Picture& depth = smooth ? no_depth : out.depth;
    out.grade_group = gpu::device_create_bind_group(
        card.device, {
                         .layout = pipelines.grade,
                         .entries = {{.binding = 1, .texture_view = out.scene.view},
                                     {.binding = 2, .texture_view = depth.view},
                                     {.binding = 3, .texture_view = resources.lookup.view},
                                     {.binding = 4, .buffer = resources.palette},
                                     {.binding = 5, .texture_view = resources.lookup_dark.view},
                                     {.binding = 8, .sampler = resources.texel_sampler}}
    });
    // Both are made in either case, so a frame can choose between them without making anything
    // anew.
    out.present_scene_group = present_group(card, pipelines, resources, out, out.scene);
    out.present_graded_group = present_group(card, pipelines, resources, out, out.graded);
    return out;
}
