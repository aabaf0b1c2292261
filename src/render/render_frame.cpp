/*
 * Turns a filled Frame into what the shader reads: it moves the sun's shadows on, fills the
 * uniform from the frame, the settings and the targets, cuts lists to the room in their buffers
 * and sends them to the card. render_frame_prepare keeps the order: sun_update first, as
 * uniform_fill copies its matrix, then render_frame_send, which removes draws that do not fit
 * before render_shadows_prepare gets the frame. The results stay in renderer.drawing and
 * renderer.sun. Both the uniform and the uploads need renderer.level to be there.
 */
#include "render/render_frame.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/numbers.h"
#include "render/palette.h"
#include "render/render.h"
#include "render/render_lights.h"
#include "render/render_shadows.h"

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
    {{0.088f, 0.056f, 0.118f}, {0.9511418f, 0.17402594f, -0.25503802f}, {2.5f, 1.12f, 0.56f}},
    {{0.096f, 0.06f, 0.038f},  {0.4852007f, 0.6007247f, 0.6353819f},    {2.2f, 1.45f, 0.82f}},
    {{0.078f, 0.056f, 0.052f}, {0.9241591f, 0.22590557f, 0.30805308f},  {2.3f, 1.55f, 1.05f}},
};
const SkyRow& sky_row(const SectorScene& sector) {
    // A sky above 3 falls back to row 0, so the index stays within the four rows.
    return SKY_TABLE[sector.sky <= 3 ? sector.sky : 0];
}

// --- The uniform ---

void place_fill(FrameUniform& out, const SectorScene& sector) {
    const SkyRow& sky = sky_row(sector);
    out.fog = sector.outdoor ? sky.fog : INDOOR_FOG;
    out.outdoor = sector.outdoor;
    out.sun_dir = sky.sun_dir;
    out.sun_on = sector.outdoor;
    out.sun_col = sky.sun_col;
    const float width = float(sector.identity.width), height = float(sector.identity.height);
    // The diagonal of the sector at 32 units a cell, plus 1800, but at least 5200 in the end. 64
    // by 64 cells give about 2896 + 1800 = 4696 and so 5200; 100 by 100 give about 6325.
    const float ridge = 32 * std::sqrt(width * width + height * height) + 1800;
    out.sky = {32 * width, 32 * height, std::max(ridge, 5200.0f), float(sector.sky)};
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
    // Off is 0 for the shades but -1 for the accent, since a grey of 0 is a setting of its own.
    // needs_grade tells them apart by grade.w >= 0.
    out.grade = {v[LOOK_CONTRAST] / 100, v[LOOK_SATURATION] / 100,
                 on(LOOK_SHADES) ? v[LOOK_SHADE_COUNT] : 0,
                 on(LOOK_ACCENT) ? v[LOOK_ACCENT_GREY] / 100 : -1};
    const auto palette = [](const LookValues& set) {
        return set[LOOK_PALETTE] > 0.5f ? set[LOOK_PALETTE_AMOUNT] / 100 : 0;
    };
    out.pal = {palette(look.light), look.light[LOOK_PALETTE_DITHER] / 100, float(LOOKUP_SIDE), 0};
    out.night = {palette(look.dark), look.dark[LOOK_PALETTE_DITHER] / 100, look.dark_share, 0};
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

// The step of the running colours. Another speed goes on from where they are.
float colours_run(Renderer& renderer, float clock, float speed) {
    // A clock that jumps back counts as 0 seconds and a long pause as half a second. At speed 50 a
    // frame of 0.02 s adds 0.09, so a step takes about eleven frames; after step 7 comes 0 again.
    const float seconds = clamp(clock - std::exchange(renderer.flow_clock, clock), 0, 0.5f);
    renderer.flow = std::fmod(renderer.flow + 0.09f * speed * seconds, 8.0f);
    return std::floor(renderer.flow);
}

void uniform_fill(Renderer& renderer, const Frame& frame) {
    FrameUniform& out = renderer.drawing.uniform;
    const RenderTargets& targets = renderer.targets;
    const SectorIdentity& sector = frame.sector.identity;
    out.view_proj = frame.view.view_proj;
    out.inv_view_proj = frame.view.inv_view_proj;
    out.eye = frame.view.eye;
    // Kept below 600, where a float still tells times about 0.00006 s apart.
    out.time = std::fmod(frame.clock, 600.0f);
    place_fill(out, frame.sector);
    look_fill(out, frame.look);
    out.flow.y = colours_run(renderer, frame.clock, frame.look.values[LOOK_FLOW_SPEED]);
    out.pal.w = frame.two_tones;
    out.sun_proj = renderer.sun.matrix;
    out.grid = {uint32_t(sector.width), uint32_t(sector.height), uint32_t(sector.lamps),
                uint32_t(frame.lights.size())};
    out.atlas = {float(SHADOW_ATLAS_WIDTH), float(renderer.level->atlas_height),
                 float(renderer.level->tile), 0};
    render_air_lights_choose(renderer, frame);
    const FrameMood& mood = frame.mood;
    out.flash = mood.flash;
    out.hurt = mood.hurt;
    out.pixel = {float(targets.scale), renderer.picture_rows > 0 ? 1.0f : 0.0f,
                 float(targets.picture_width), float(targets.picture_height)};
    const Vec3 ahead = frame.view.forward;
    out.torch = {ahead.x, ahead.y, ahead.z, float(sector.lamps)};
    const Vec3 accent = palette_accent(frame.sector.look);
    out.accent = {accent.x, accent.y, accent.z, 1};
    const Vec3 rim = palette_rim(frame.sector.look);
    out.rim = {rim.x, rim.y, rim.z, 1};
    out.warp = mood.warp;
    out.quality = {float(renderer.knobs.relief_steps),
                   renderer.knobs.simple_lamp_shadows ? 1.0f : 0.0f, mood.storm.dust,
                   mood.storm.front};
    out.flow.z = mood.storm.wall;
    out.flow.w = mood.storm.heading;
    // Last, as needs_grade reads the edge, grade, palettes, pixel and hurt that are set above.
    renderer.drawing.graded = needs_grade(out);
}

// A map that is drawn part by part lies around the place where the eye will be when it is shown, if
// it goes on as before.
Vec3 eye_ahead(const SunCaster& sun, Vec3 eye) {
    const Vec3 way = eye - sun.eye;
    // sun.eye is where the previous map was begun. If the eye has gone 20 since then, the new map
    // lies 30 ahead: it is shown from about one such stretch later until two, and 1.5 is the
    // middle. A way of 250 or more is taken as a jump, with no guess ahead.
    return length(way) < 250 ? eye + 1.5f * way : eye;
}

void sun_update(Renderer& renderer, const Frame& frame) {
    SunCaster& sun = renderer.sun;
    const Vec3 eye = frame.view.eye;
    // A new sector cannot wait under the old one's shadows, so its map is drawn whole in this
    // frame, by a processor too.
    const bool is_new = sun.sector != frame.sector.number;
    const bool in_parts = renderer.card.software && !is_new;
    const uint32_t frames = renderer.knobs.sun_divisor;
    ++sun.age;
    const bool complete = is_new || sun.age >= frames;
    // A processor begins a map in the first frame after a complete one and goes on with it until
    // age reaches the divisor. A card begins and completes it in the same frame.
    const bool begins = in_parts ? sun.age == 1 : complete;
    if (begins) {
        sun.next =
            sun_caster_matrix(in_parts ? eye_ahead(sun, eye) : eye, sky_row(frame.sector).sun_dir);
        if (in_parts) sun.drawn = 1 - sun.shown;
        sun.eye = eye;
    }
    // Each frame begins at the part where the last one ended, so the division leaves no gap and no
    // overlap. With the divisor at SUN_PARTS, as in both sets for a processor, the frame with age
    // 3 draws from part 2 up to 3, a single one.
    const auto parts_until = [frames](uint32_t age) { return SUN_PARTS * age / frames; };
    renderer.drawing.sun = in_parts ? SunParts(parts_until(sun.age - 1), parts_until(sun.age))
                                    : SunParts(0, complete ? SUN_PARTS : 0);
    if (!complete) return;
    // Only a complete map takes over; until then uniform_fill goes on sending the matrix of the
    // old one.
    sun.matrix = sun.next;
    sun.shown = sun.drawn;
    sun.age = 0;
    sun.sector = frame.sector.number;
}

// --- To the card ---

bool item_fits(const SceneBuilder& models, const DrawItem& item) {
    constexpr uint32_t PARTS = 255;  // that a vertex can add to the first bone
    if (item.inst >= std::min(models.insts.size(), INST_LIMIT)) return false;
    // With a BONE_LIMIT of 1000, mats could be 744 at most: 744 + 255 = 999 is the last place.
    // Subtracting from the limit instead of adding to mats keeps a huge mats from wrapping round.
    if (models.insts[item.inst].mats > BONE_LIMIT - 1 - PARTS) return false;
    const MeshKey& mesh = item.mesh;
    // Widened before the sum, which could pass 32 bits.
    return mesh.kind != MeshKind::dynamic || size_t(mesh.first) + mesh.count <= MODEL_VERTEX_LIMIT;
}

// A trail whose bones have no room is not drawn: the shader does not ask.
void smears_fit(std::vector<Inst>& insts) {
    constexpr uint32_t BONES = 3 * 256;  // for as many parts as a rig can have
    for (Inst& inst : insts)
        if (inst.smear > BONE_LIMIT - BONES) inst.smear = 0;
}

template <class Record>
void list_upload(const RenderDevice& card, gpu::Buffer buffer, const std::vector<Record>& list,
                 size_t limit, size_t offset = 0) {
    // What is over the limit is left out without an error. The offset counts records, not bytes.
    const size_t count = std::min(list.size(), limit);
    if (count == 0) return;
    gpu::queue_write_buffer(card.queue, buffer, offset * sizeof(Record), list.data(),
                            count * sizeof(Record));
}

void lights_by_cell_upload(const Renderer& renderer, const Frame& frame) {
    const LevelGpu& level = *renderer.level;
    const std::span<const Light> lights = frame.lights;
    const auto& [key, width, height, lamps] = frame.sector.identity;
    // Cut to the same limit as the lights in render_frame_send, so that no light is listed that
    // the buffer lacks.
    const std::vector<uint32_t> lists = lights_by_cell(
        lights.first(std::min(lights.size(), level.light_limit)), lamps + 1, width, height);
    list_upload(renderer.card, level.moving_lights, lists, lists.size());
}

void sprites_upload(const Renderer& renderer, const SpriteBuilder& sprites) {
    size_t filled = 0;
    // The lists lie one behind the other in one buffer, and the later ones lose out when it is
    // full. With room for 100 and lists of 60, 30, 20 and 10, they start at 0, 60 and 90; the
    // third keeps 10 and the fourth nothing. filled cannot pass the limit, so the subtraction
    // below does not wrap.
    for (const auto* list : {&sprites.icons, &sprites.smoke, &sprites.flats, &sprites.glows}) {
        list_upload(renderer.card, renderer.resources.sprite_vertices, *list,
                    SPRITE_VERTEX_LIMIT - filled, filled);
        filled = std::min(filled + list->size(), SPRITE_VERTEX_LIMIT);
    }
}

void page_upload(const Renderer& renderer, const Canvas& page) {
    const auto width = uint32_t(page.width);
    const auto height = uint32_t(page.height);
    // A pixel is four bytes. The page has to fit the texture of the targets, whose size
    // renderer_begin_frame gave out as page_width and page_height.
    gpu::queue_write_texture(renderer.card.queue, {.texture = renderer.targets.page.texture},
                             page.pixels.data(), page.pixels.size() * 4,
                             {.bytes_per_row = width * 4, .rows_per_image = height},
                             {width, height, 1});
}

}  // namespace

void render_frame_send(const Renderer& renderer, Frame& frame) {
    const RenderDevice& card = renderer.card;
    const RenderResources& to = renderer.resources;
    const FrameUniform& uniform = renderer.drawing.uniform;
    std::erase_if(frame.models.draws,
                  [&frame](const DrawItem& item) { return !item_fits(frame.models, item); });
    smears_fit(frame.models.insts);
    gpu::queue_write_buffer(card.queue, to.frame, 0, &uniform, sizeof uniform);
    std::vector<PackedLight> lights(frame.lights.size());
    std::ranges::transform(frame.lights, lights.begin(), light_pack);
    list_upload(card, renderer.level->lights, lights, renderer.level->light_limit);
    if (card.software) lights_by_cell_upload(renderer, frame);
    list_upload(card, to.insts, frame.models.insts, INST_LIMIT);
    list_upload(card, to.bones, frame.models.bones, BONE_LIMIT);
    list_upload(card, to.model_vertices, frame.models.vertices, MODEL_VERTEX_LIMIT);
    list_upload(card, to.panel_vertices, frame.panels, PANEL_VERTEX_LIMIT);
    sprites_upload(renderer, frame.sprites);
    page_upload(renderer, frame.page);
}

void render_frame_prepare(Renderer& renderer, Frame& frame) {
    sun_update(renderer, frame);
    uniform_fill(renderer, frame);
    stage_end(renderer.times, Stage::scene);
    render_frame_send(renderer, frame);
    stage_end(renderer.times, Stage::upload);
    render_shadows_prepare(renderer, frame);
    stage_end(renderer.times, Stage::shadows);
}
