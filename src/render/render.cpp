/*
 * Ties the card, the pipelines, the targets and the passes into one renderer and leads each frame
 * through them. renderer_new builds the parts in an order where later steps use earlier ones. A
 * frame then goes through renderer_resize_if_needed, through renderer_begin_frame, which settles
 * quality and rows and returns the shape to fill, and through renderer_draw_frame, which uploads
 * and draws it. A change of size or rows goes through renderer_make_targets, so that surface and
 * targets stay in step. Once the card is lost, new settings and drawing are skipped.
 */
#include "render/render.h"

#include <algorithm>
#include <utility>

#include "base/numbers.h"
#include "render/render_passes.h"
#include "render/render_skins.h"

namespace {

// Never torn where the system can wait for the screen.
gpu::PresentMode present_mode(const RenderDevice& card) {
    // fifo_relaxed waits like fifo, but shows a picture that comes too late at once, with a tear,
    // instead of holding it for the next refresh. fifo needs no search, as a surface has to
    // support it. Without a window the list is empty and the answer is fifo too.
    const auto relaxed = std::ranges::find(card.present_modes, gpu::PresentMode::fifo_relaxed);
    return relaxed == card.present_modes.end() ? gpu::PresentMode::fifo : *relaxed;
}

// Only where a processor draws: cards translate the shader when the pipelines are made.
void renderer_rehearse(Renderer& renderer) {
    if (!renderer.pipelines.light_follows) return;
    renderer.level = level_gpu_bare(renderer);
    render_passes_rehearse(renderer);
}

// A processor that draws for want of a card keeps up with fewer, larger pixels.
uint32_t rows_drawn(const Renderer& renderer) {
    const uint32_t rows = renderer.picture_rows;
    if (!renderer.card.software) return rows;
    // The two sets for a processor are told apart by value and differ only in lamp_faces, 3
    // against 2; made equal, both would get 144 rows. Of 360 rows 200 are drawn, or 144 with the
    // light set, while 120 stay 120. 0 stays 0, so a smooth picture stays smooth.
    return std::min(rows, renderer.knobs == KNOBS_SOFTWARE_LIGHT ? 144u : 200u);
}

// Makes everything anew whose size follows the window or the rows of the picture.
void renderer_make_targets(Renderer& renderer, uint32_t width, uint32_t height) {
    if (renderer.card.surface) {
        renderer.surface_settings.width = width;
        renderer.surface_settings.height = height;
        gpu::surface_configure(renderer.card.surface, renderer.surface_settings);
    }
    renderer.targets = render_targets_make(renderer.card, renderer.pipelines, renderer.resources,
                                           width, height, rows_drawn(renderer));
}

std::expected<Renderer, std::string> renderer_new(const GameWindow* window, uint32_t width,
                                                  uint32_t height, uint32_t rows) {
    auto card = render_device_open(window);
    if (!card) return std::unexpected(card.error());
    Renderer out{.card = std::move(*card), .picture_rows = rows};
    // Four samples a pixel smooth the edges of a picture of the window's size; large pixels take
    // one. The pipelines are built for this number, which is why rows_follow leaves a renderer
    // with 0 rows alone.
    const uint32_t samples = rows == 0 ? 4 : 1;
    out.pipelines = render_pipelines_begin(out.card, samples);
    out.rigs = rigs_shared();
    out.resources = render_resources_make(out.card, out.pipelines, out.rigs);
    out.stamps = pass_stamps_make(out.card);
    meshes_upload_fixed(out.meshes, out.card, out.rigs);
    // All but the size has to be set before renderer_make_targets, which adds width and height and
    // configures the surface with the result.
    out.surface_settings = {.device = out.card.device,
                            .format = out.card.colour_format,
                            .present_mode = present_mode(out.card)};
    renderer_make_targets(out, width, height);
    renderer_rehearse(out);
    render_pipelines_finish(out.card, out.pipelines);
    return out;
}

uint32_t side_of(int size) {
    return uint32_t(std::max(size, 1));
}

const QualityLimits& limits_of(const Renderer& renderer) {
    if (renderer.card.software) return LIMITS_PROCESSOR;
    return renderer.stamps.queries ? LIMITS_TIMED_CARD : LIMITS_CARD;
}

// The player chooses, or leaves it to the time that frames take. The benchmark holds its own.
void knobs_choose(Renderer& renderer, const LookValues& settings) {
    if (renderer.knobs_held) return;
    const auto wanted = round_to<uint32_t>(settings[LOOK_QUALITY]);
    const bool by_itself = wanted == 0;
    renderer.stamps_wanted = by_itself;
    if (by_itself)
        auto_quality_frame(renderer.quality, limits_of(renderer), renderer.times, instant_now());
    const bool light = by_itself ? renderer.quality.light_mode : wanted == 2;
    if (!renderer.card.software) {
        renderer.knobs = light ? KNOBS_LIGHT : KNOBS_FULL;
        return;
    }
    // Taken before the knobs change, because rows_drawn depends on them. From full to light, 360
    // rows go from 200 to 144 and the targets are made anew; 120 rows stay as they are and nothing
    // is rebuilt.
    const uint32_t rows = rows_drawn(renderer);
    renderer.knobs = light ? KNOBS_SOFTWARE_LIGHT : KNOBS_SOFTWARE;
    if (rows_drawn(renderer) != rows)
        renderer_make_targets(renderer, renderer.targets.width, renderer.targets.height);
}

// A smooth picture stays one: its pipelines were made for it.
void rows_follow(Renderer& renderer, const LookValues& settings) {
    const uint32_t rows = truncate_to<uint32_t>(settings[LOOK_ROWS]);
    if (renderer.picture_rows == 0 || renderer.picture_rows == rows) return;
    renderer.picture_rows = rows;
    renderer_make_targets(renderer, renderer.targets.width, renderer.targets.height);
}

// Of a model that is hidden at most the shadow is seen, and that needs no skin.
std::vector<Inst> insts_in_sight(const SceneBuilder& models) {
    std::vector<Inst> insts;
    for (const DrawItem& item : models.draws)
        if (item.in_sight) insts.push_back(models.insts[item.inst]);
    return insts;
}

// Filling the frame is part of the same stages.
void fill_times_add(StageTimes& times, const FillTimes& filled) {
    times.cpu[size_t(Stage::prep)] += filled.sector;
    times.cpu[size_t(Stage::scene)] += filled.lists;
    times.cpu[size_t(Stage::hud)] += filled.page;
}

}  // namespace

std::expected<Renderer, std::string> renderer_create_for_window(const GameWindow& window, int width,
                                                                int height, uint32_t rows) {
    return renderer_new(&window, side_of(width), side_of(height), rows);
}

std::expected<Renderer, std::string> renderer_create(uint32_t width, uint32_t height,
                                                     uint32_t rows) {
    auto renderer = renderer_new(nullptr, std::max(width, 1u), std::max(height, 1u), rows);
    if (!renderer) return renderer;
    // The targets were made while the knobs still had their defaults, but they fit: rows_drawn
    // treats every set except KNOBS_SOFTWARE_LIGHT alike.
    if (renderer->card.software) renderer->knobs = KNOBS_SOFTWARE;
    // Keeps knobs_choose from changing anything from here on; the rows still follow the settings.
    renderer->knobs_held = true;
    return renderer;
}

void renderer_resize_if_needed(Renderer& renderer, int width, int height) {
    const RenderTargets& targets = renderer.targets;
    // Both sides go through side_of: a window of 0 by 0 has targets of 1 by 1, and compared with
    // the raw 0 they would be remade in each frame.
    if (targets.width == side_of(width) && targets.height == side_of(height)) return;
    renderer_make_targets(renderer, side_of(width), side_of(height));
}

void renderer_finish(const Renderer& renderer, double limit) {
    static std::atomic<bool> done;  // outlives this call: the answer may come after the limit
    done = false;
    const auto answer = [](gpu::QueueWorkDoneStatus, gpu::Text, void*, void*) { done = true; };
    gpu::queue_on_submitted_work_done(renderer.card.queue, {.callback = answer});
    gpu_wait(renderer.card.instance, done, limit);
}

void renderer_set_vertical_sync(Renderer& renderer, bool on) {
    if (!renderer.card.surface) return;
    const auto& offered = renderer.card.present_modes;
    const bool is_free = std::ranges::count(offered, gpu::PresentMode::immediate) > 0;
    // Where immediate is not offered, switching off leaves the picture waiting. The mode is kept
    // in surface_settings, so a later resize configures the surface with it again.
    renderer.surface_settings.present_mode =
        on || !is_free ? present_mode(renderer.card) : gpu::PresentMode::immediate;
    gpu::surface_configure(renderer.card.surface, renderer.surface_settings);
}

std::optional<std::string> renderer_lost_reason(const Renderer& renderer) {
    return render_device_lost_reason(renderer.card);
}

std::string_view renderer_quality_mode_name(const Renderer& renderer, const LookValues& settings) {
    switch (round_to<uint32_t>(settings[LOOK_QUALITY])) {
        case 1:
            return "full";
        case 2:
            return "light";
        default:
            return renderer.quality.light_mode ? "auto-light" : "auto-full";
    }
}

FrameShape renderer_begin_frame(Renderer& renderer, const LookValues& settings) {
    if (!renderer_lost_reason(renderer)) {
        if (renderer.stamps_wanted)
            pass_stamps_read(renderer.stamps, renderer.card, renderer.times);
        knobs_choose(renderer, settings);
        rows_follow(renderer, settings);
    }
    const RenderTargets& targets = renderer.targets;
    return {.aspect = float(targets.picture_width) / float(targets.picture_height),
            .page_width = targets.page_width,
            .page_height = targets.page_height,
            .moving_shadows = renderer.knobs.moving_shadows};
}

void renderer_draw_frame(Renderer& renderer, Frame& frame) {
    if (renderer_lost_reason(renderer)) return;
    renderer.times.mark = instant_now();
    // First, because the uniform and the light uploads in render_frame_prepare read the level's
    // atlas, tile and light limit.
    render_level_update(renderer, frame.sector);
    render_palettes_update(renderer, frame.look, frame.sector.look);
    stage_end(renderer.times, Stage::prep);
    render_frame_prepare(renderer, frame);
    // Has to follow render_frame_prepare, which drops draws whose instance index is out of range:
    // insts_in_sight uses that index unchecked.
    skins_paint(renderer.card, renderer.rigs, insts_in_sight(frame.models), renderer.resources);
    stage_end(renderer.times, Stage::hud);
    fill_times_add(renderer.times, frame.times);
    render_passes_draw(renderer, frame);
}
