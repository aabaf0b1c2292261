#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <expected>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "render/auto_quality.h"
#include "render/render_device.h"
#include "render/render_frame.h"
#include "render/render_level.h"
#include "render/render_meshes.h"
#include "render/render_palettes.h"
#include "render/render_pipelines.h"
#include "render/render_resources.h"
#include "render/render_targets.h"
#include "render/render_times.h"
#include "render_scene/frame.h"

// The renderer draws frames through the graphics card. Main thread only.

// What a weak card can do without.
struct Knobs {
    size_t lamp_faces = 40;     // windows of lamps whose shadows are drawn anew in a frame
    uint32_t sun_divisor = 1;   // the sun's shadows are new in every n-th frame, up to SUN_PARTS
    uint32_t relief_steps = 0;  // 0 for all
    size_t moving_shadows = 2;  // lights that throw shadows besides lamps and the torch
    bool lamp_shadows = true;
    bool sun_shadow = true;
    bool simple_lamp_shadows = false;

    bool operator==(const Knobs&) const = default;
};
constexpr Knobs KNOBS_FULL{};
constexpr Knobs KNOBS_LIGHT{.lamp_faces = 12, .sun_divisor = 2, .simple_lamp_shadows = true};
// For a processor that draws for want of a card.
constexpr Knobs KNOBS_SOFTWARE{
    .lamp_faces = 3, .sun_divisor = SUN_PARTS, .moving_shadows = 0, .simple_lamp_shadows = true};
// The same with fewer, larger pixels.
constexpr Knobs KNOBS_SOFTWARE_LIGHT{
    .lamp_faces = 2, .sun_divisor = SUN_PARTS, .moving_shadows = 0, .simple_lamp_shadows = true};

// The sun's shadows around the eye. A card draws them whole, some only in every n-th frame. A
// processor draws a part of them in each frame, into a second map that then takes the place of the
// first.
struct SunCaster {
    Mat4 matrix{};        // of the map that is shown
    Mat4 next{};          // of the one that is drawn
    uint32_t shown = 0;   // which of the two maps
    uint32_t drawn = 0;   // same
    uint32_t age = 0;     // frames since a map was complete
    uint32_t sector = 0;  // whose shadows are shown, 0 none
    Vec3 eye{};           // when the map that is drawn was begun
};

// What has this member can be moved to a new place, but not over another that lives.
struct NeverAssigned {
    NeverAssigned() = default;
    NeverAssigned(NeverAssigned&&) = default;
    NeverAssigned& operator=(NeverAssigned&&) = delete;
};

struct Renderer {
    NeverAssigned never_assigned{};  // an old card would still tell its loss to a slot that is gone
    RenderDevice card{};
    RenderPipelines pipelines{};
    RenderResources resources{};
    MeshCache meshes{};
    std::span<const NamedRig> rigs{};  // a rig's place is its mesh and its skin
    gpu::SurfaceConfiguration surface_settings{};
    RenderTargets targets{};
    std::optional<LevelGpu> level{};

    uint32_t picture_rows = 0;  // 0 for a smooth picture of the window's size
    Knobs knobs{};
    bool knobs_held = false;  // by the benchmark
    AutoQuality quality{};
    bool stamps_wanted = false;

    std::array<std::optional<PaletteState>, 2> palettes{};  // of the light and the dark set

    Drawing drawing{};
    SunCaster sun{};
    float flow = 0;  // of the running colours, up to 8
    float flow_clock = 0;
    StageTimes times{};
    PassStamps stamps{};
    uint64_t frames = 0;  // that were shown
};

// Opens the card and makes everything that outlives a sector. `rows` of the picture: 0 for a smooth
// one. The error says why the processor has to draw.
std::expected<Renderer, std::string> renderer_create_for_window(const GameWindow& window, int width,
                                                                int height, uint32_t rows);

// Draws into a picture of that size instead of a window.
std::expected<Renderer, std::string> renderer_create(uint32_t width, uint32_t height,
                                                     uint32_t rows);

// Before each frame, with the window's size.
void renderer_resize_if_needed(Renderer& renderer, int width, int height);

// Before each frame is filled: takes over the settings, and tells what the frame has to fit.
FrameShape renderer_begin_frame(Renderer& renderer, const LookValues& settings);

// Draws the frame and shows it. Does nothing once the card is lost.
void renderer_draw_frame(Renderer& renderer, Frame& frame);

// Waits until the card has drawn what was sent, so many seconds at most.
void renderer_finish(const Renderer& renderer, double limit);

// Whether pictures wait for the screen. Without a window nothing happens.
void renderer_set_vertical_sync(Renderer& renderer, bool on);

// Why the card cannot be used any more; the renderer then has to be made anew.
std::optional<std::string> renderer_lost_reason(const Renderer& renderer);

// "full", "light", "auto-light" or "auto-full", for reports.
std::string_view renderer_quality_mode_name(const Renderer& renderer, const LookValues& settings);
