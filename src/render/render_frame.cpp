#include "render/render_frame.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "game/game.h"
#include "gfx/gfx_visible.h"
#include "levels/world.h"
#include "render/palette.h"
#include "render/render.h"
#include "render/render_lights.h"
#include "render/render_shadows.h"
#include "render_scene/frame_mood.h"
#include "render_scene/render_scene_doors.h"
#include "render_scene/render_scene_pools.h"
#include "render_scene/scene_view.h"
#include "render_scene/sprites_build.h"
#include "render_scene/weapon_sway.h"

namespace {

constexpr Vec3 INDOOR_FOG{0.0035f, 0.0045f, 0.009f};

// By the sky of the level: 1 the titans' country, 2 the graveyard of ships, 3 the shattered planet,
// 0 every other one.
struct SkyRow {
    Vec3 fog;
    Vec3 sun_dir;  // toward it
    Vec3 sun_col;
};
constexpr SkyRow SKY_TABLE[] = {
    {{0.115f, 0.058f, 0.044f}, {0.8093002f, 0.3524372f, 0.46991625f},   {2.5f, 1.12f, 0.56f}},
    {{0.088f, 0.15f, 0.05f},   {0.9511418f, 0.17402594f, -0.25503802f}, {2.5f, 1.12f, 0.56f}},
    {{0.06f, 0.096f, 0.038f},  {0.4852007f, 0.6007247f, 0.6353819f},    {2.2f, 1.45f, 0.82f}},
    {{0.078f, 0.056f, 0.052f}, {0.9241591f, 0.22590557f, 0.30805308f},  {2.3f, 1.55f, 1.05f}},
};
const SkyRow& sky_row(const Level& level) {
    return SKY_TABLE[level.sky <= 3 ? level.sky : 0];
}

// --- The uniform ---

void place_fill(FrameUniform& out, const Level& level) {
    const SkyRow& sky = sky_row(level);
    out.fog = level.outdoor ? sky.fog : INDOOR_FOG;
    out.outdoor = level.outdoor;
    out.sun_dir = sky.sun_dir;
    out.sun_on = level.outdoor;
    out.sun_col = sky.sun_col;
    const float width = float(level.width), height = float(level.height);
    const float ridge = 32 * std::sqrt(width * width + height * height) + 1800;
    out.sky = {32 * width, 32 * height, std::max(ridge, 5200.0f), float(level.sky)};
}

void look_fill(FrameUniform& out, const FrameLook& look) {
    const LookValues& v = look.values;
    const auto on = [&v](LookIndex toggle) { return v[toggle] > 0.5f; };
    const auto power = [&v, on](LookIndex toggle, LookIndex number) {
        return on(toggle) ? v[number] / 100 : 0;
    };
    out.exposure = v[LOOK_EXPOSURE] / 100 * v[LOOK_BRIGHTNESS] / 100;
    out.edge = {power(LOOK_OUTLINE, LOOK_OUTLINE_POWER), v[LOOK_OUTLINE_COLOR] / 100,
                power(LOOK_OUTLINE, LOOK_OUTLINE_EDGE), on(LOOK_OUTLINE_LAMP) ? 1.0f : 0.0f};
    out.grade = {v[LOOK_CONTRAST] / 100, v[LOOK_SATURATION] / 100,
                 on(LOOK_SHADES) ? v[LOOK_SHADE_COUNT] : 0,
                 on(LOOK_ACCENT) ? v[LOOK_ACCENT_GREY] / 100 : -1};
    out.pal = {look.palette.x, look.palette.y, float(LOOKUP_SIDE), 0};
    out.night = {look.palette.z, look.palette.w, look.dark_share, 0};
    out.flow.x = power(LOOK_FLOW, LOOK_FLOW_POWER);
    out.haze = {on(LOOK_LIGHT_STEPS) ? v[LOOK_LIGHT_STEP_COUNT] : 0, v[LOOK_LIGHT_DITHER] / 100,
                power(LOOK_FOG, LOOK_FOG_POWER), power(LOOK_AIR, LOOK_AIR_POWER)};
}

// Whether anything is left for the grade to do with a picture of large pixels. Where a processor
// draws, that includes the red of wounds.
bool needs_grade(const FrameUniform& frame) {
    const float drawn = frame.edge.x + frame.edge.z + frame.grade.z + frame.pal.x + frame.pal.y +
                        frame.pal.w + frame.night.x * frame.night.z;
    const bool toned = frame.grade.x != 1 || frame.grade.y != 1 || frame.grade.w >= 0;
    return frame.pixel.y > 0 && (drawn > 0 || toned || frame.hurt.w > 0);
}

float two_tones(Renderer& renderer, const Game& game, const LookValues& look) {
    flash_watch_step(renderer.flash, game, renderer.frame.view, look[LOOK_FLASH_PAUSE]);
    if (look[LOOK_FLASH] <= 0.5f) return 0;
    return flash_watch_level(renderer.flash, game.clock) * look[LOOK_FLASH_POWER] / 100;
}

// The step of the running colours. Another speed goes on from where they are.
float colours_run(Renderer& renderer, float clock, float speed) {
    const float seconds = std::max(clock - std::exchange(renderer.flow_clock, clock), 0.0f);
    renderer.flow = std::fmod(renderer.flow + 0.09f * speed * seconds, 8.0f);
    return std::floor(renderer.flow);
}

void uniform_fill(Renderer& renderer, const Game& game, const FrameLook& look) {
    RenderFrame& frame = renderer.frame;
    FrameUniform& out = frame.uniform;
    const RenderTargets& targets = renderer.targets;
    const LevelGpu& level = *renderer.level;
    out.view_proj = frame.view.view_proj;
    out.inv_view_proj = frame.view.inv_view_proj;
    out.eye = frame.view.eye;
    out.time = std::fmod(game.clock, 600.0f);
    place_fill(out, game.level);
    look_fill(out, look);
    out.flow.y = colours_run(renderer, game.clock, look.values[LOOK_FLOW_SPEED]);
    out.pal.w = two_tones(renderer, game, look.values);
    out.sun_proj = renderer.sun.matrix;
    out.grid = {uint32_t(game.level.width), uint32_t(game.level.height),
                uint32_t(game.level.lamps.size()), uint32_t(frame.lights.size())};
    out.atlas = {float(SHADOW_ATLAS_WIDTH), float(level.atlas_height), float(level.tile), 0};
    render_air_lights_choose(renderer);
    const FrameMood mood = frame_mood(game);
    out.flash = mood.flash;
    out.hurt = mood.hurt;
    out.pixel = {float(targets.scale), renderer.picture_rows > 0 ? 1.0f : 0.0f,
                 float(targets.picture_width), float(targets.picture_height)};
    const Vec3 ahead = frame.view.forward;
    out.torch = {ahead.x, ahead.y, ahead.z, float(game.level.lamps.size())};
    const Vec3 accent = palette_accent(look_sector(game.level));
    out.accent = {accent.x, accent.y, accent.z, 1};
    out.warp = mood.warp;
    out.quality = {float(renderer.knobs.relief_steps),
                   renderer.knobs.simple_lamp_shadows ? 1.0f : 0.0f, mood.storm.dust,
                   mood.storm.front};
    out.flow.z = mood.storm.wall;
    out.flow.w = mood.storm.heading;
    frame.graded = needs_grade(out);
}

// The sun's shadows may be older than the picture where the card is weak.
void sun_update(Renderer& renderer, const Level& level) {
    SunCaster& sun = renderer.sun;
    renderer.frame.sun_is_new = !sun.valid || ++sun.age >= renderer.knobs.sun_divisor;
    if (!renderer.frame.sun_is_new) return;
    sun = {.matrix = sun_caster_matrix(renderer.frame.view.eye, sky_row(level).sun_dir),
           .valid = level.outdoor};
}

// Everything that moves or is posed.
DynamicSceneResult models_fill(Renderer& renderer, const Game& game, const LookValues& look) {
    const float share = look[LOOK_SWAY] / 100;
    const float seconds = weapon_sway_step(renderer.scene_cache.sway, game, share);
    const SceneLook scene_look{
        .steps = look[LOOK_TWOS] > 0.5f,
        .step_rate = look[LOOK_TWOS_RATE],
        .steps_place = look[LOOK_TWOS_PLACE] / 100,
        .smear = look[LOOK_SMEAR] > 0.5f ? look[LOOK_SMEAR_LENGTH] / 100 : 0,
    };
    return scene_build_dynamic(game, renderer.rigs, renderer.frame.models, renderer.frame.view,
                               scene_look, seconds, renderer.scene_cache);
}

void panels_fill(std::vector<WorldVertex>& panels, const Level& level) {
    panels = scene_build_doors_and_sets(level, LEVEL_LAYER_BASES);
    scene_build_pool_surfaces(level, LEVEL_LAYER_BASES, panels);
}

void particles_step(Renderer& renderer, const Game& game) {
    fx_step(renderer.fx, game, renderer.frame.view.aim_rays);
    for (const DustRequest& dust :
         footfall_step(renderer.footfall, game, renderer.rigs, renderer.scene_cache.machines)) {
        fx_dust(renderer.fx, dust);
    }
}

std::vector<uint8_t> cells_in_sight(const Renderer& renderer, const View& view) {
    return scene_cells_in_sight(
        renderer.level->sight,
        {.eye = view.camera.eye, .yaw = view.camera.yaw, .half_angle = camera_half_fan(view)});
}

// Many models stand in other rooms or behind the camera.
void models_hide(RenderFrame& frame, const SectorSight& sector) {
    for (DrawItem& item : frame.models.draws) {
        if (item.radius > 0)
            item.in_sight = scene_model_in_sight(sector, frame.in_sight, frame.view.view_proj,
                                                 item.centre, item.radius);
    }
}

// Light, smoke, drawings and marks.
void sprites_fill(Renderer& renderer, const Game& game, const LookValues& look,
                  const DynamicSceneResult& moving) {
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
    scene_build_static(game, renderer.fx.particles, moving, sprite_look, renderer.frame.sprites);
}

// --- To the card ---

bool item_fits(const SceneBuilder& models, const DrawItem& item) {
    constexpr uint32_t PARTS = 255;  // that a vertex can add to the first bone
    if (item.inst >= std::min(models.insts.size(), INST_LIMIT)) return false;
    if (models.insts[item.inst].mats > BONE_LIMIT - 1 - PARTS) return false;
    const MeshKey& mesh = item.mesh;
    return mesh.kind != MeshKind::dynamic || size_t(mesh.first) + mesh.count <= MODEL_VERTEX_LIMIT;
}

template <class Record>
void list_upload(const RenderDevice& card, gpu::Buffer buffer, const std::vector<Record>& list,
                 size_t limit, size_t offset = 0) {
    const size_t count = std::min(list.size(), limit);
    if (count == 0) return;
    gpu::queue_write_buffer(card.queue, buffer, offset * sizeof(Record), list.data(),
                            count * sizeof(Record));
}

void lights_by_cell_upload(const Renderer& renderer) {
    const LevelGpu& level = *renderer.level;
    const std::span<const Light> lights = renderer.frame.lights;
    const auto& [key, width, height, lamps] = level.identity;
    const std::vector<uint32_t> lists = lights_by_cell(
        lights.first(std::min(lights.size(), level.light_limit)), lamps + 1, width, height);
    list_upload(renderer.card, level.moving_lights, lists, lists.size());
}

void sprites_upload(Renderer& renderer) {
    const SpriteBuilder& sprites = renderer.frame.sprites;
    size_t filled = 0;
    for (const auto* list : {&sprites.icons, &sprites.smoke, &sprites.flats, &sprites.glows}) {
        list_upload(renderer.card, renderer.resources.sprite_vertices, *list,
                    SPRITE_VERTEX_LIMIT - filled, filled);
        filled = std::min(filled + list->size(), SPRITE_VERTEX_LIMIT);
    }
}

void lists_clear(RenderFrame& frame) {
    frame.models.insts.clear();
    frame.models.bones.assign(1, Bone{});
    frame.models.draws.clear();
    frame.models.vertices.clear();
    frame.panels.clear();
    sprites_clear(frame.sprites, frame.view);
}

}  // namespace

uint32_t look_sector(const Level& level) {
    return level.look.value_or(level.index);
}

void render_frame_send(Renderer& renderer) {
    const RenderDevice& card = renderer.card;
    const RenderResources& to = renderer.resources;
    RenderFrame& frame = renderer.frame;
    std::erase_if(frame.models.draws,
                  [&frame](const DrawItem& item) { return !item_fits(frame.models, item); });
    gpu::queue_write_buffer(card.queue, to.frame, 0, &frame.uniform, sizeof frame.uniform);
    list_upload(card, renderer.level->lights, frame.lights, renderer.level->light_limit);
    if (card.software) lights_by_cell_upload(renderer);
    list_upload(card, to.insts, frame.models.insts, INST_LIMIT);
    list_upload(card, to.bones, frame.models.bones, BONE_LIMIT);
    list_upload(card, to.model_vertices, frame.models.vertices, MODEL_VERTEX_LIMIT);
    list_upload(card, to.panel_vertices, frame.panels, PANEL_VERTEX_LIMIT);
    sprites_upload(renderer);
}

void render_frame_prepare(Renderer& renderer, View& view, const Game& game, const FrameLook& look) {
    renderer.frame.view = scene_view_of(view);
    renderer.frame.in_sight = cells_in_sight(renderer, view);
    renderer.frame.lights =
        frame_lights(game, renderer.frame.view, view.canvas.lights, renderer.knobs.moving_shadows);
    lists_clear(renderer.frame);
    const DynamicSceneResult moving = models_fill(renderer, game, look.values);
    models_hide(renderer.frame, renderer.level->sight);
    view.aim_rays = moving.aim_rays;
    renderer.frame.view.aim_rays = view.aim_rays;
    view.label_anchors = moving.label_anchors;
    panels_fill(renderer.frame.panels, game.level);
    particles_step(renderer, game);
    sprites_fill(renderer, game, look.values, moving);
    sun_update(renderer, game.level);
    uniform_fill(renderer, game, look);
    stage_end(renderer.times, Stage::scene);
    render_frame_send(renderer);
    stage_end(renderer.times, Stage::upload);
    render_shadows_prepare(renderer, view.visible_cells);
    stage_end(renderer.times, Stage::shadows);
}
