/*
 * Draws shadows on the graphics card and reads back which places they cover. The points to ask
 * about go into the buffer of lights, a small pass runs the scene's own shadow function once per
 * point, one pixel each, and the pixels come back as a string of '*' and '.'. The shadows must
 * have been drawn before that question is put, by a whole frame or by the separate shadow calls.
 * Where no renderer can be created, the lamp tests skip.
 */
#include <gtest/gtest.h>

#include "game/sectors.h"
#include "levels/levels_parse.h"
#include "levels/world.h"
#include "offscreen.h"
#include "render/render_lights.h"
#include "render/render_shadows.h"
#include "render/shader_text.h"
#include "small_game.h"

// The shader itself tells which points a lamp reaches.
namespace {

// Must agree with the 100u written in the shader below.
constexpr size_t FIRST_POINT = 100;  // in the buffer of lights, behind those of the frame
// The clip position of a pixel is its centre, so pixel 3 has x = 3.5, which is cut to 3 and reads
// record 103. The normal is left at zero, and light 0 is the lamp asked about.
constexpr std::string_view ASK = R"(
@fragment
fn fs_ask(in: ScreenOut) -> @location(0) vec4f {
    let point = lights[100u + u32(in.clip.x)].pos;
    return vec4f(lamp_shadow(light_of(0u), point, vec3f(0.0), 0.0));
}
)";

// The question is appended to the full scene shader, so it calls the same code that draws the
// game. The layout is the scene's, since the level's bind group is set at index 0. The caller has
// to release the pipeline, which lit does through Held.
gpu::RenderPipeline ask_pipeline(const Renderer& renderer) {
    const std::string code = shader_text(false, false).append(ASK);
    const gpu::ShaderSourceWGSL source{.code = std::string_view(code)};
    const gpu::Device device = renderer.card.device;
    const gpu::Held<gpu::ShaderModule> shader =
        gpu::device_create_shader_module(device, {.next = &source.chain});
    const gpu::BindGroupLayout groups[] = {renderer.pipelines.scene};
    const gpu::Held<gpu::PipelineLayout> layout =
        gpu::device_create_pipeline_layout(device, {.bind_group_layouts = groups});
    const gpu::ColorTargetState target[] = {{.format = renderer.card.colour_format}};
    const gpu::FragmentState fragment{.shader = shader, .entry_point = "fs_ask", .targets = target};
    return gpu::device_create_render_pipeline(
        device, {
                    .layout = layout,
                    .vertex = {.shader = shader, .entry_point = "vs_screen"},
                    .fragment = &fragment
    });
}

void submit(const RenderDevice& card, gpu::CommandEncoder encoder) {
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);
}

// For each point '*' where the light of the first lamp arrives, '.' where it does not.
std::string lit(const Renderer& renderer, const std::vector<Vec3>& points) {
    std::vector<PackedLight> records;
    for (const Vec3 point : points) records.push_back({.pos = point});
    // A queue write takes effect before any work submitted later, so the points are in place when
    // the pass runs.
    gpu::queue_write_buffer(renderer.card.queue, renderer.level->lights,
                            FIRST_POINT * sizeof(PackedLight), records.data(),
                            records.size() * sizeof(PackedLight));
    const uint32_t count = uint32_t(points.size());
    const Picture answer =
        gpu_target_make(renderer.card.device, count, 1, renderer.card.colour_format);
    const gpu::Held<gpu::RenderPipeline> pipeline = ask_pipeline(renderer);
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(renderer.card.device, {});
    const gpu::RenderPassColorAttachment target[] = {
        {.view = answer.view, .load_op = gpu::LoadOp::clear, .store_op = gpu::StoreOp::store}
    };
    const gpu::Held<gpu::RenderPassEncoder> pass =
        gpu::encoder_begin_render_pass(encoder, {.color_attachments = target});
    gpu::pass_set_pipeline(pass, pipeline);
    gpu::pass_set_bind_group(pass, 0, renderer.level->groups[0], 0, nullptr);
    // One triangle covers the whole target, which is as wide as there are points and one pixel
    // high.
    gpu::pass_draw(pass, 3, 1, 0, 0);
    gpu::pass_end(pass);
    submit(renderer.card, encoder);
    const auto pixels = gpu_texture_read(renderer.card, answer.texture, count, 1);
    // The error text takes the place of the answer, so a failed comparison shows why.
    if (!pixels) return pixels.error();
    std::string out;
    // The shader writes the same value to all channels: full light reads as 0xFFFFFF or more and
    // passes, a dark point as 0 and fails.
    for (const uint32_t pixel : *pixels) out += pixel > 0x7FFFFF ? '*' : '.';
    return out;
}

void lamp_hang(Game& game, Vec2 place) {
    game.level.lamps.push_back({.pos = at_height(place, 100), .colour = Vec3{1}, .range = 900});
}

void box_push(SceneBuilder& models, Vec3 centre) {
    // A box that reaches 4 along each axis has its corners sqrt(48), about 6.93, from the centre,
    // so a radius of 7 encloses it.
    const uint32_t inst = scene_push_scaled_instance(models, centre, {4, 4, 4}, {}, 0xFFFFFF);
    models.draws.push_back({.content = inst, .inst = inst, .centre = centre, .radius = 7});
}

}  // namespace

// A box before each window of the lamp, away from its middle: light passes beside it on all sides.
TEST(Shadows, LieBehindWhatThrowsThemThroughAllSixWindows) {
    auto renderer = renderer_create(64, 64, 64);
    if (!renderer) GTEST_SKIP() << renderer.error();
    renderer->knobs = KNOBS_FULL;
    Offscreen screen{.renderer = std::move(*renderer)};
    constexpr std::string_view MAP = "...../...../..M../...../.....";
    Game game = game_from_map(MAP);
    lamp_hang(game, map_spot(MAP, 'M'));
    // A first whole frame loads the level and fills the frame's lights; the boxes are added to
    // that frame afterwards.
    offscreen_draw(screen, game);

    SceneBuilder& models = screen.frame.models;
    const Vec3 lamp = screen.frame.lights[0].pos;
    std::vector<Vec3> points;
    // Without the marine and other models, only the boxes can throw shadows.
    models.draws.clear();
    for (size_t side = 0; side < 6; ++side) {
        // Sides 0 and 1 are +x and -x, then y and z likewise; right and up go to the next two axes
        // in turn. Side 3 gives y = -1, right along z and up along x.
        const auto way = [side](float right, float up) {
            std::array<float, 3> out{};
            out[side / 2] = side % 2 == 0 ? 1 : -1;
            out[(side / 2 + 1) % 3] = right;
            out[(side / 2 + 2) % 3] = up;
            return Vec3{out[0], out[1], out[2]};
        };
        // The box sits at 30 and the points at 50 along their directions, so the first point lies
        // exactly behind it. The others are mirrored or turned, so a window drawn upside down or
        // swapped would darken the wrong one.
        box_push(models, lamp + 30 * way(0.6f, -0.25f));
        for (const Vec3 to :
             {way(0.6f, -0.25f), way(-0.6f, -0.25f), way(0.6f, 0.25f), way(-0.25f, 0.6f)}) {
            points.push_back(lamp + 50 * to);
        }
    }
    // The frame was changed after it was drawn, so it has to be sent again before its shadows are
    // prepared and drawn.
    render_frame_send(screen.renderer, screen.frame);
    render_shadows_prepare(screen.renderer, screen.frame);
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(screen.renderer.card.device, {});
    render_shadows_draw(screen.renderer, encoder, screen.frame);
    submit(screen.renderer.card, encoder);
    EXPECT_EQ(lit(screen.renderer, points), ".***.***.***.***.***.***");
    EXPECT_EQ(renderer_lost_reason(screen.renderer).value_or(""), "");
}

TEST(Shadows, FollowADoorAndAreOnlyDrawnWhenItMoves) {
    auto renderer = renderer_create(64, 64, 64);
    if (!renderer) GTEST_SKIP() << renderer.error();
    renderer->knobs = KNOBS_FULL;
    Offscreen screen{.renderer = std::move(*renderer)};
    constexpr std::string_view MAP = "#######/#..#..#/#.M+..#/#..#..#/#######";
    Game game = game_from_map(MAP);
    const Vec2 lamp = map_spot(MAP, 'M');
    lamp_hang(game, lamp);
    const Vec3 beside{lamp.x, 50, lamp.z + 64};
    const Vec3 behind{lamp.x + 128, 50, lamp.z};
    // The wall beside the door stands in between, so this point stays dark whatever the door does.
    const Vec3 beyond_the_wall{lamp.x + 128, 50, lamp.z + 64};

    const auto shown = [&](float openness) {
        game.level.doors[0].openness = openness;
        offscreen_draw(screen, game);
        return lit(screen.renderer, {beside, behind, beyond_the_wall});
    };
    EXPECT_EQ(shown(0), "*..");
    EXPECT_EQ(shown(1), "**.");
    // The list holds the faces drawn in the latest frame: the door has just moved, so there are
    // some. The same openness again leaves it empty, yet the answer stays right because the old
    // shadows are kept.
    EXPECT_FALSE(screen.renderer.drawing.shadows.faces.empty());
    EXPECT_EQ(shown(1), "**.");
    EXPECT_TRUE(screen.renderer.drawing.shadows.faces.empty());
    EXPECT_EQ(shown(0), "*..");
}

TEST(Shadows, FollowALift) {
    auto renderer = renderer_create(64, 64, 64);
    if (!renderer) GTEST_SKIP() << renderer.error();
    renderer->knobs = KNOBS_FULL;
    Offscreen screen{.renderer = std::move(*renderer)};
    constexpr std::string_view MAP = "......./......./.M...../......./.......";
    Game game = game_from_map(MAP);
    const Vec2 lamp = map_spot(MAP, 'M');
    lamp_hang(game, lamp);
    const Cell cell = world_cell_at({lamp.x + 64, lamp.z});
    // Raised to 140, the lift stands higher than the lamp at 100 and cuts off the point beyond it.
    // Lowered, it leaves the way free.
    game.level.lifts.push_back({.cx = cell.x, .cz = cell.z, .to = 140});
    level_finish(game.level);
    const Vec3 beside{lamp.x, 50, lamp.z + 64};
    const Vec3 behind{lamp.x + 160, 50, lamp.z};
    // The return to 0 shows that the shadow also goes away again.
    for (const auto& [travel, light] : {
             std::pair{0.0f, "**"},
             {1.0f, "*."},
             {0.0f, "**"}
    }) {
        game.level.lifts[0].t = travel;
        offscreen_draw(screen, game);
        EXPECT_EQ(lit(screen.renderer, {beside, behind}), light) << travel;
    }
}

TEST(Shadows, OfTheSunAreTheSameWhenTheyAreDrawnPartByPart) {
    Offscreen screen = offscreen_open(320, 200, 200);
    Game game = game_new(0);
    sector_enter(game, level_build(90), false);
    game.players[0].state = IN_PLAY;
    const auto draw = [&](int frames) {
        for (int i = 0; i < frames; ++i) offscreen_draw(screen, game);
        return offscreen_read(screen);
    };
    draw(30);  // until all skins are painted
    // Forgets the sun's shadows, so that the next single frame is the whole picture the others are
    // measured against.
    screen.renderer.sun = {};
    const auto whole = draw(1);
    for (const uint32_t frames : {SUN_PARTS, 2u, 1u}) {
        screen.renderer.knobs.sun_divisor = frames;
        // With a divisor of n, n frames give each part its turn. Comparing inside EXPECT_TRUE
        // keeps a mismatch from printing both pictures.
        EXPECT_TRUE(whole == draw(int(frames))) << frames;
    }
}
