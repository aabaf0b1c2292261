/*
 * Makes one whole frame on the processor, in the view's canvas. The canvas is cleared, the world
 * is drawn in a fixed row of stages, the screen flashes tint the result, and the page with the HUD
 * is laid over it last, so that the tint does not reach it. Stages talk to each other through the
 * canvas: its depth, its lights, its fog and its ambient light are set before the first of them
 * runs.
 */
#include "plain/plain_frame.h"

#include <algorithm>

#include "base/instants.h"
#include "base/numbers.h"
#include "gfx/frame_camera.h"
#include "gfx/gfx_lights.h"
#include "hud/hud_page.h"
#include "levels/world.h"
#include "plain/baked_light.h"
#include "plain/plain_raster.h"
#include "plain/plain_scenery.h"
#include "plain/plain_shadow.h"
#include "plain/plain_surfaces.h"
#include "plain/plain_things.h"

namespace {

constexpr uint32_t NIGHT = 0x080B14;

// Depth holds 1 / distance, so 0 is endlessly far and the first thing drawn wins. The fog colour
// must be set anew for each frame, because storm_enter mixes dust into whatever stands there.
void canvas_clear(Canvas& canvas, bool outdoor) {
    canvas.fog_colour = outdoor ? Vec3{232, 146, 86} : Vec3{8, 11, 20};
    canvas.ambient = outdoor ? Vec3{0.3f, 0.25f, 0.23f} : Vec3{0.055f, 0.06f, 0.085f};
    std::ranges::fill(canvas.pixels, NIGHT);
    std::ranges::fill(canvas.depth, 0);
    std::ranges::fill(canvas.shadow, 0);
}

// Needs the eye of this frame, so the camera has to be chosen before. The exposure is also kept in
// the canvas, where it makes the fog thicker with distance.
void storm_enter(Canvas& canvas, const Level& level, Vec3 eye) {
    constexpr Vec3 DUST{138, 88, 52};
    canvas.storm = world_storm_exposure_at(level, ground(eye)).exposure;
    canvas.fog_colour = mix(canvas.fog_colour, DUST, canvas.storm);
}

void draw_sky(View& view, const Game& game) {
    frame_draw_sky(view, game.level);
}

void draw_decor(View& view, const Game& game) {
    frame_draw_props(view, game);
    frame_draw_scenery(view, game);
}

void draw_beams(View& view, const Game& game) {
    frame_draw_ground_patches(view, game);
    frame_draw_beams_and_marks(view, game);
    frame_draw_signals(view, game);
}

void draw_hands(View& view, const Game& game) {
    const Player* marine = local_marine(game);
    if (marine && marine->alive && !view.camera_override) frame_draw_weapon(view, game, *marine);
}

struct Stage {
    std::string_view name;
    void (*draw)(View& view, const Game& game);
};
// The order matters where depth is tested but not written, as in canvas_draw_glow: what was drawn
// before can hide such a glow, and what is drawn later can cover it.
constexpr auto STAGES = std::to_array<Stage>({
    {"SKY",     draw_sky             },
    {"FLOOR",   frame_draw_floors    },
    {"WALLS",   frame_draw_walls     },
    {"DOORS",   frame_draw_doors     },
    {"SHADOWS", frame_draw_shadows   },
    {"DECOR",   draw_decor           },
    {"LAMPS",   frame_draw_lamp_glows},
    {"SPRITES", frame_draw_things    },
    {"DEBRIS",  frame_draw_debris    },
    {"BEAM",    draw_beams           },
    {"WEAPON",  draw_hands           },
});

// With the profiler off the clock is not read at all. Times are in milliseconds.
void stage_draw(const Stage& stage, View& view, const Game& game) {
    if (!view.profiler.on) return stage.draw(view, game);
    const Instant start = instant_now();
    stage.draw(view, game);
    view.profiler.stages.emplace_back(stage.name, 1000 * seconds_between(start, instant_now()));
}

// Textures and baked light come first, since the stages draw with them. The storm and the
// flickering lamps depend on the chosen eye, and the lamps must be in the canvas before the
// stages, because surfaces sum up its lights while they are drawn.
void world_draw(View& view, const Game& game) {
    textures_rebuild_and_bake(view, game);
    Canvas& canvas = view.canvas;
    canvas.lights.clear();
    view.aspect = float(canvas.width) / float(canvas.height);
    view.camera.centre_x = float(canvas.width) / 2;
    view.camera.centre_y = float(canvas.height) / 2;
    frame_camera_choose(view, game);
    storm_enter(canvas, game.level, view.camera.eye);
    const auto flickering = frame_flickering_lamps(game, view.camera.eye);
    canvas.lights.insert(canvas.lights.end(), flickering.begin(), flickering.end());

    for (const Stage& stage : STAGES) stage_draw(stage, view, game);
}

// Tints the whole picture: at 1 more than half of it is the colour.
void flash_draw(Canvas& canvas, Vec3 colour, float flash) {
    // At full flash the strength is 0.6 and `left` is 102, so a channel of 200 falls to 79 and a
    // colour of 1 adds 153, which makes 232.
    const float strength = 0.6f * clamp(flash, 0, 1);
    if (strength <= 0.01f) return;
    const Float4 light = Float4{colour.z, colour.y, colour.x, 0} * (255 * strength);
    const auto left = uint32_t((1 - strength) * 256);
    for (uint32_t& pixel : canvas.pixels) {
        // Two channels at once: there is room between them.
        const uint32_t red_blue = ((pixel & 0xFF00FF) * left >> 8) & 0xFF00FF;
        const uint32_t green = ((pixel & 0x00FF00) * left >> 8) & 0x00FF00;
        pixel = colour_add(red_blue | green, light);
    }
}

void flashes_draw(View& view, const Game& game) {
    const ScreenFlash& flash = game.hud.flash;
    flash_draw(view.canvas, {flash.r, flash.g, flash.b}, flash.strength);
    const Player* marine = local_marine(game);
    const bool is_weak = marine && marine->alive && marine->health < 30;
    // Below 30 health the red tint does not sink under 0.18; a stronger shake takes over.
    flash_draw(view.canvas, {0.6f, 0, 0}, std::max(game.hud.shake, is_weak ? 0.18f : 0));
}

// The page's top byte is its transparency.
void page_lay_over(Canvas& canvas, const Canvas& page) {
    // Both canvases must have the same size, which page_draw sees to.
    for (size_t i = 0; i < canvas.pixels.size(); ++i) {
        const uint32_t drawn = page.pixels[i];
        const uint32_t clear = drawn >> 24;
        if (clear == 255) continue;
        uint32_t& pixel = canvas.pixels[i];
        // The weights add up to 256, so even red times its weight fits in 32 bits. With `clear` at
        // 128, 200 over 100 gives 150. The mask then drops the fractions that slid into the gaps
        // between channels.
        const auto blend = [&](uint32_t mask) {
            return ((drawn & mask) * (256 - clear) + (pixel & mask) * clear) >> 8 & mask;
        };
        pixel = clear == 0 ? drawn : blend(0xFF00FF) | blend(0x00FF00);
    }
}

void page_draw(View& view, const Game& game) {
    const Canvas& canvas = view.canvas;
    Canvas& page = view.page;
    if (page.width != canvas.width || page.height != canvas.height)
        page = canvas_new(canvas.width, canvas.height);
    // Wholly transparent: where the HUD draws nothing, the picture beneath stays as it is.
    std::ranges::fill(page.pixels, 0xFF000000);
    hud_draw_page(page, view, game);
    page_lay_over(view.canvas, page);
}

}  // namespace

void software_frame_render(View& view, const Game& game) {
    canvas_clear(view.canvas, game.level.outdoor);
    view.profiler.stages.clear();
    // Without a state or players the world is left out, and flash and HUD go over the plain night
    // colour.
    if (game.predict.has_state && !game.players.empty()) world_draw(view, game);
    stage_draw({"FLASH", flashes_draw}, view, game);
    stage_draw({"HUD", page_draw}, view, game);
}
