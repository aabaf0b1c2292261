/*
 * Fills a Frame for one picture from the game, in an order where later stages read what earlier
 * ones left. The camera comes first, then the sector with its darkness and look, then sight, the
 * lists of lights, models and sprites, and last the page. What must carry on between frames lives
 * in FrameMemory. The View passes through as well and gains its camera, aim rays and label anchors
 * on the way.
 */
#include "render_scene/frame_fill.h"

#include <algorithm>
#include <utility>

#include "base/instants.h"
#include "game/game.h"
#include "gfx/frame_camera.h"
#include "gfx/gfx_visible.h"
#include "hud/hud_page.h"
#include "hud/style_panel_draw.h"
#include "render_scene/render_scene_crossings.h"
#include "render_scene/render_scene_doors.h"
#include "render_scene/render_scene_pools.h"
#include "render_scene/scene_view.h"
#include "render_scene/sprites_build.h"
#include "render_scene/weapon_sway.h"

namespace {

constexpr uint32_t CLEAR = 0xFF000000;  // the top byte is the transparency

void camera_place(View& view, const Game& game, float aspect) {
    view.canvas.lights.clear();
    view.visible_cells.clear();
    view.aspect = aspect;
    // With no players the camera stays where it was, but the lights and visible cells are already
    // emptied.
    if (!game.players.empty()) frame_camera_choose(view, game);
}

// The sector as it is now, and the look that follows from how dark it is there.
void surroundings_fill(Frame& frame, Darkness& darkness, const Game& game, const LookPanel& panel) {
    sector_scene_follow(frame.sector, game);
    // darkness.share must be brought up to date before frame_look_choose turns it into a look.
    darkness_follow(darkness, game, frame.sector, panel.look.light[LOOK_GLOOM_AT]);
    frame.look = frame_look_choose(panel, darkness.share);
}

void sight_fill(Frame& frame, const View& view) {
    frame.view = scene_view_of(view);
    frame.visible_cells = view.visible_cells;
    frame.in_sight = scene_cells_in_sight(
        frame.sector.sight,
        {.eye = view.camera.eye, .yaw = view.camera.yaw, .half_angle = camera_half_fan(view)});
}

void lists_clear(Frame& frame) {
    frame.models.insts.clear();
    // One default bone is left at index 0, so bones appended later start at 1.
    frame.models.bones.assign(1, Bone{});
    frame.models.draws.clear();
    frame.models.vertices.clear();
    frame.panels.clear();
    sprites_clear(frame.sprites, frame.view);
}

// Everything that moves or is posed.
DynamicSceneResult models_fill(Frame& frame, SceneCache& cache, const Game& game) {
    const LookValues& look = frame.look.values;
    // The sway is a percentage in the look: 50 becomes 0.5.
    const float seconds = weapon_sway_step(cache.sway, game, look[LOOK_SWAY] / 100);
    const SceneLook scene_look{
        .steps = look[LOOK_TWOS] > 0.5f,
        .step_rate = look[LOOK_TWOS_RATE],
        .steps_place = look[LOOK_TWOS_PLACE] / 100,
        .smear = look[LOOK_SMEAR] > 0.5f ? look[LOOK_SMEAR_LENGTH] / 100 : 0,
    };
    return scene_build_dynamic(game, rigs_shared(), frame.models, frame.view, scene_look, seconds,
                               cache);
}

// Many models stand in other rooms or behind the camera.
void models_hide(Frame& frame) {
    for (DrawItem& item : frame.models.draws) {
        // Items with no radius keep the in_sight they were built with.
        if (item.radius > 0)
            item.in_sight = scene_model_in_sight(frame.sector.sight, frame.in_sight,
                                                 frame.view.view_proj, item.centre, item.radius);
    }
}

void panels_fill(std::vector<WorldVertex>& panels, const Level& level) {
    scene_build_doors(level, LEVEL_LAYER_BASES, panels);
    scene_build_crossings(level, LEVEL_LAYER_BASES, panels);
    scene_build_pool_surfaces(level, LEVEL_LAYER_BASES, panels);
}

void particles_step(FrameMemory& memory, const Game& game, std::span<const MarineAimRay> aim_rays) {
    fx_step(memory.fx, game, aim_rays);
    // The feet are read from the poses in memory.scene, so models_fill must have run for this
    // frame. The dust joins after fx_step, so that step does not act on it.
    for (const DustRequest& dust :
         footfall_step(memory.footfall, game, rigs_shared(), memory.scene.machines)) {
        fx_dust(memory.fx, dust);
    }
}

// Light, smoke, drawings and marks.
void sprites_fill(Frame& frame, const FxState& fx, const Game& game,
                  const DynamicSceneResult& moving) {
    const LookValues& look = frame.look.values;
    // Switches are numbers too, on above 0.5. A power of 80 gives 0.8 when its switch is on, and 0
    // when it is off.
    const auto power = [&look](LookIndex toggle, LookIndex number) {
        return look[toggle] > 0.5f ? look[number] / 100 : 0;
    };
    const bool toon = look[LOOK_TOON] > 0.5f;
    const SpriteLook sprite_look{
        .toon = toon,
        .toon_rate = toon ? look[LOOK_TOON_RATE] : 60,
        .toon_size = toon ? look[LOOK_TOON_SIZE] / 100 : 1,
        .halo_power = power(LOOK_AIR, LOOK_AIR_POWER),
        .shaft_power = power(LOOK_SHAFTS, LOOK_SHAFT_POWER),
        .dust_power = power(LOOK_DUST, LOOK_DUST_POWER),
    };
    scene_build_static(game, fx.particles, moving, sprite_look, frame.sprites);
}

float two_tones(const Frame& frame, FlashWatch& flash, const Game& game) {
    const LookValues& look = frame.look.values;
    // Runs even while flashes are switched off, so the watch's clock and its record of the
    // machines stay current.
    flash_watch_step(flash, game, frame.view, look[LOOK_FLASH_PAUSE]);
    if (look[LOOK_FLASH] <= 0.5f) return 0;
    return flash_watch_level(flash, game.clock) * look[LOOK_FLASH_POWER] / 100;
}

void lists_fill(Frame& frame, FrameMemory& memory, View& view, const Game& game,
                size_t moving_shadows) {
    // These lights are chosen before models_fill gives new aim rays, so other marines' torches
    // follow the rays already in frame.view.
    frame.lights = frame_lights(game, frame.view, view.canvas.lights, moving_shadows);
    lists_clear(frame);
    const DynamicSceneResult moving = models_fill(frame, memory.scene, game);
    models_hide(frame);
    // The rays must be in the view before particles_step takes them from there, and the label
    // anchors before hud_draw_page gets the view.
    view.aim_rays = moving.aim_rays;
    frame.view.aim_rays = view.aim_rays;
    view.label_anchors = moving.label_anchors;
    panels_fill(frame.panels, game.level);
    particles_step(memory, game, view.aim_rays);
    sprites_fill(frame, memory.fx, game, moving);
}

void page_fill(Frame& frame, View& view, const Game& game, const LookPanel& panel,
               const FrameShape& shape) {
    Canvas& page = frame.page;
    // The canvas is kept between frames and made anew only when the size changes, so its old
    // pixels must be cleared each time.
    if (page.width != shape.page_width || page.height != shape.page_height)
        page = canvas_new(shape.page_width, shape.page_height);
    std::ranges::fill(page.pixels, CLEAR);
    hud_draw_page(page, view, game);
    if (panel.open) look_panel_draw(page, panel, frame.look.dark_share);
}

// Since the last call.
double milliseconds(Instant& mark) {
    // The mark moves on to now, so calls in a row measure adjoining spans with no gap between
    // them.
    const Instant before = std::exchange(mark, instant_now());
    return 1000 * seconds_between(before, mark);
}

}  // namespace

void frame_fill(Frame& frame, FrameMemory& memory, View& view, const Game& game,
                const LookPanel& panel, const FrameShape& shape) {
    Instant mark = instant_now();
    frame.clock = game.clock;
    camera_place(view, game, shape.aspect);
    surroundings_fill(frame, memory.darkness, game, panel);
    frame.times.sector = milliseconds(mark);
    sight_fill(frame, view);
    lists_fill(frame, memory, view, game, shape.moving_shadows);
    frame.mood = frame_mood(game);
    frame.two_tones = two_tones(frame, memory.flash, game);
    frame.times.lists = milliseconds(mark);
    page_fill(frame, view, game, panel, shape);
    frame.times.page = milliseconds(mark);
}
