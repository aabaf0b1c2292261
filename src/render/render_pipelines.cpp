/*
 * Describes the bind groups, vertex layouts, blending and depth rules of the renderer and builds
 * its pipelines from one shader module. A table with one row for each pipeline names the entry
 * points and picks the rest by enum. render_pipelines_begin starts the builds without waiting, and
 * each answer lands in a slot of its own. render_pipeline_wait then collects a single pipeline
 * early, and render_pipelines_finish collects the remainder and drops the slots.
 */
#include "render/render_pipelines.h"

#include <array>
#include <string>

#include "render/shader_text.h"

namespace {

using gpu::BlendFactor;
using gpu::ShaderStage;
using gpu::TextureSampleType;
using gpu::TextureViewDimension;
using gpu::VertexFormat;

// --- What the groups hold ---

constexpr ShaderStage VERTEX = ShaderStage::vertex;
constexpr ShaderStage FRAGMENT = ShaderStage::fragment;

gpu::BindGroupLayoutEntry buffer(uint32_t binding, gpu::BufferBindingType type,
                                 ShaderStage stages) {
    // Only the buffer part is filled in; the parts left at their defaults tell the library that
    // the entry is no texture and no sampler.
    return {.binding = binding, .visibility = stages, .buffer = {.type = type}};
}
gpu::BindGroupLayoutEntry uniform(uint32_t binding, ShaderStage stages) {
    return buffer(binding, gpu::BufferBindingType::uniform, stages);
}
gpu::BindGroupLayoutEntry storage(uint32_t binding, ShaderStage stages) {
    return buffer(binding, gpu::BufferBindingType::read_only_storage, stages);
}
gpu::BindGroupLayoutEntry texture(uint32_t binding, TextureSampleType type,
                                  TextureViewDimension shape) {
    return {
        .binding = binding,
        .visibility = FRAGMENT,
        .texture = {.sample_type = type, .view_dimension = shape}
    };
}
gpu::BindGroupLayoutEntry sampler(uint32_t binding, gpu::SamplerBindingType type) {
    return {.binding = binding, .visibility = FRAGMENT, .sampler = {.type = type}};
}

gpu::BindGroupLayout group_layout(gpu::Device device,
                                  gpu::List<gpu::BindGroupLayoutEntry> entries) {
    return gpu::device_create_bind_group_layout(device, {.entries = entries});
}

void groups_make(gpu::Device device, RenderPipelines& out) {
    constexpr auto PICTURE = TextureSampleType::float_;
    constexpr auto DEPTH = TextureSampleType::depth;
    constexpr auto NUMBERS = TextureSampleType::uint;
    constexpr auto FLAT = TextureViewDimension::d2;
    constexpr auto LAYERS = TextureViewDimension::d2_array;
    constexpr auto SOLID = TextureViewDimension::d3;
    constexpr auto FILTERING = gpu::SamplerBindingType::filtering;
    // The scene, present and shadow groups all sit at group 0 and come from one shader text, so a
    // binding number means the same thing in each. That is why 16 and 17 are left out here: they
    // belong to the present group.
    out.scene = group_layout(
        device,
        {uniform(0, VERTEX | FRAGMENT), storage(1, FRAGMENT), storage(2, FRAGMENT),
         texture(3, DEPTH, FLAT), sampler(4, gpu::SamplerBindingType::comparison),
         texture(5, DEPTH, FLAT), texture(6, PICTURE, SOLID), sampler(7, FILTERING),
         sampler(8, FILTERING), texture(9, PICTURE, LAYERS), texture(10, PICTURE, LAYERS),
         texture(11, PICTURE, LAYERS), texture(12, PICTURE, LAYERS), texture(13, PICTURE, LAYERS),
         storage(14, VERTEX | FRAGMENT), storage(15, VERTEX | FRAGMENT), storage(18, FRAGMENT)});
    // Bindings 0 and 8 repeat the scene's entries, so they must keep the same types as above.
    out.present = group_layout(device, {uniform(0, VERTEX | FRAGMENT), sampler(8, FILTERING),
                                        texture(16, PICTURE, FLAT), texture(17, PICTURE, FLAT)});
    gpu::BindGroupLayoutEntry depth = texture(2, DEPTH, FLAT);
    gpu::BindGroupLayoutEntry texels = sampler(8, gpu::SamplerBindingType::non_filtering);
    // The tile programs' vertex stage may read the depth, so both entries are opened to it. This
    // has to happen before the two lists below copy them.
    depth.visibility = texels.visibility = VERTEX | FRAGMENT;
    // The grade and kept groups both take the place of group 1, where they share bindings 2 and 8
    // and otherwise use different numbers.
    out.grade = group_layout(device, {texture(1, PICTURE, FLAT), depth, texture(3, NUMBERS, SOLID),
                                      uniform(4, FRAGMENT), texture(5, NUMBERS, SOLID), texels});
    out.kept =
        group_layout(device, {depth, texture(6, NUMBERS, FLAT), texture(7, NUMBERS, FLAT), texels});
    // The same bindings 14 and 15 as in the scene, but for the vertex stage alone, as shadow
    // pipelines have no fragment stage.
    out.shadow = group_layout(device, {storage(14, VERTEX), storage(15, VERTEX)});
    gpu::BindGroupLayoutEntry caster = uniform(0, VERTEX);
    // One buffer can hold the data of many casters: the offset is given each time the group is
    // set, without a new group for each.
    caster.buffer.has_dynamic_offset = true;
    out.caster = group_layout(device, {caster});
}

// --- What vertices hold ---

constexpr gpu::VertexAttribute WORLD_FIELDS[] = {
    {.format = VertexFormat::float32x3, .offset = 0,  .shader_location = 0},
    {.format = VertexFormat::float32x2, .offset = 12, .shader_location = 1},
    {.format = VertexFormat::float32x2, .offset = 20, .shader_location = 2},
    {.format = VertexFormat::uint32,    .offset = 28, .shader_location = 3},
};
// Mirrors ModelVertex byte for byte: place 12, packed normal 4, u and v 8, bind 4 and colour 4
// make the stride of 32. A changed field there needs a changed offset here and in the stride.
constexpr gpu::VertexAttribute MODEL_FIELDS[] = {
    {.format = VertexFormat::float32x3, .offset = 0,  .shader_location = 0},
    {.format = VertexFormat::snorm8x4,  .offset = 12, .shader_location = 1},
    {.format = VertexFormat::float32x2, .offset = 16, .shader_location = 2},
    {.format = VertexFormat::uint32,    .offset = 24, .shader_location = 3},
    {.format = VertexFormat::uint32,    .offset = 28, .shader_location = 4},
};
// 12 + 8 + 16 + 8 bytes give the stride of 44.
constexpr gpu::VertexAttribute SPRITE_FIELDS[] = {
    {.format = VertexFormat::float32x3, .offset = 0,  .shader_location = 0},
    {.format = VertexFormat::float32x2, .offset = 12, .shader_location = 1},
    {.format = VertexFormat::float32x4, .offset = 20, .shader_location = 2},
    {.format = VertexFormat::uint32x2,  .offset = 36, .shader_location = 3},
};

// Used as an index into the list below, so both must keep the same order.
enum class Vertices : uint8_t { none, world, model, sprite };
const gpu::VertexBufferLayout VERTEX_LAYOUTS[] = {
    {                           },
    {  .array_stride = 32,  .attributes = WORLD_FIELDS},
    { .array_stride = 32,  .attributes = MODEL_FIELDS},
    { .array_stride = 44, .attributes = SPRITE_FIELDS},
};

// --- How colours and depths are written ---

constexpr gpu::BlendComponent SHARE{.src_factor = BlendFactor::src_alpha,
                                    .dst_factor = BlendFactor::one_minus_src_alpha};
constexpr gpu::BlendComponent SUM{.src_factor = BlendFactor::one, .dst_factor = BlendFactor::one};
// Glows only add light, so their order among themselves does not matter, up to the limit of the
// format.
constexpr gpu::BlendState ADD{.color = SUM, .alpha = SUM};
// Smoke leaves a constant in the mark of the picture, by its share.
constexpr gpu::BlendState SMOKE{
    .color = SHARE,
    .alpha = {.src_factor = BlendFactor::constant, .dst_factor = BlendFactor::one_minus_src_alpha}
};
// Colour is mixed by share, while the mark only fades: a mark of 0.8 under a share of 0.25 becomes
// 0.8 * 0.75 = 0.6.
constexpr gpu::BlendState WARP{
    .color = SHARE,
    .alpha = {.src_factor = BlendFactor::zero, .dst_factor = BlendFactor::one_minus_src_alpha}
};
// Here alpha gathers cover: a share of 0.5 over 0.5 gives 0.5 + 0.5 * 0.5 = 0.75.
constexpr gpu::BlendState HUD{
    .color = SHARE,
    .alpha = {.src_factor = BlendFactor::one, .dst_factor = BlendFactor::one_minus_src_alpha}
};

// An index into DEPTH_STATES, in the same order. With reversed depth, `write` and `test` pass what
// is as near or nearer. `covered` passes only what lies behind the stored depth, so pixels still
// at the cleared 0 are never touched. `shadow_reset` writes whatever was there before, which lets
// a draw wipe a part of a shadow map.
enum class Depth : uint8_t { none, write, test, ignore, covered, shadow, shadow_reset };
gpu::DepthStencilState depth_state(gpu::TextureFormat format, bool write,
                                   gpu::CompareFunction compare) {
    return {.format = format,
            .depth_write_enabled = write ? gpu::OptionalBool::true_ : gpu::OptionalBool::false_,
            .depth_compare = compare};
}
// The scene's depth is reversed, the shadows' is not.
const gpu::DepthStencilState DEPTH_STATES[] = {
    {},
    depth_state(gpu::TextureFormat::depth32float, true, gpu::CompareFunction::greater_equal),
    depth_state(gpu::TextureFormat::depth32float, false, gpu::CompareFunction::greater_equal),
    depth_state(gpu::TextureFormat::depth32float, false, gpu::CompareFunction::always),
    depth_state(gpu::TextureFormat::depth32float, false, gpu::CompareFunction::less),
    depth_state(gpu::TextureFormat::depth16unorm, true, gpu::CompareFunction::less_equal),
    depth_state(gpu::TextureFormat::depth16unorm, true, gpu::CompareFunction::always),
};

// --- The pipelines ---

enum class Groups : uint8_t { scene, shadow, present, grade, kept };

// What sets one pipeline apart from the others; pipeline_start fills in the rest.
struct PipelineRow {
    const char* vertex;
    const char* fragment;  // shadows have none
    Vertices vertices;
    // Also decides the sample count: only rows of the scene group can be multisampled.
    Groups groups;
    // Null means that the new colour replaces the old one.
    const gpu::BlendState* blend;
    Depth depth;
};
// By `Pipeline`.
constexpr PipelineRow PIPELINE_TABLE[PIPELINE_COUNT] = {
    {"vs_world",        "fs_world",         Vertices::world,  Groups::scene,   nullptr, Depth::write       },
    {"vs_world",        "fs_pools",         Vertices::world,  Groups::scene,   nullptr, Depth::write       },
    {"vs_model",        "fs_model",         Vertices::model,  Groups::scene,   nullptr, Depth::write       },
    {"vs_covered",      "fs_light",         Vertices::none,   Groups::kept,    nullptr, Depth::covered     },
    {"vs_screen",       "fs_light",         Vertices::none,   Groups::kept,    nullptr, Depth::covered     },
    {"vs_sprite",       "fs_icon",          Vertices::sprite, Groups::scene,   nullptr, Depth::test        },
    {"vs_sprite",       "fs_glow",          Vertices::sprite, Groups::scene,   &ADD,    Depth::test        },
    {"vs_sprite",       "fs_smoke",         Vertices::sprite, Groups::scene,   &SMOKE,  Depth::test        },
    {"vs_flat",         "fs_flat",          Vertices::sprite, Groups::scene,   nullptr, Depth::test        },
    {"vs_flat",         "fs_heap",          Vertices::sprite, Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_space",         Vertices::none,   Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_dusk",          Vertices::none,   Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_vista",         Vertices::none,   Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_dust",          Vertices::none,   Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_shattered",     Vertices::none,   Groups::scene,   nullptr, Depth::test        },
    {"vs_screen",       "fs_warp",          Vertices::none,   Groups::scene,   &WARP,   Depth::ignore      },
    {"vs_screen",       "fs_grade",         Vertices::none,   Groups::grade,   nullptr, Depth::none        },
    {"vs_screen",       "fs_grade",         Vertices::none,   Groups::grade,   nullptr, Depth::none        },
    {"vs_unlined",      "fs_grade_unlined", Vertices::none,   Groups::grade,   nullptr, Depth::none        },
    {"vs_screen",       "fs_present",       Vertices::none,   Groups::present, nullptr, Depth::none        },
    {"vs_screen",       "fs_hud",           Vertices::none,   Groups::present, &HUD,    Depth::none        },
    {"vs_world_shadow", nullptr,            Vertices::world,  Groups::shadow,  nullptr, Depth::shadow      },
    {"vs_model_shadow", nullptr,            Vertices::model,  Groups::shadow,  nullptr, Depth::shadow      },
    {"vs_clear",        nullptr,            Vertices::none,   Groups::shadow,  nullptr, Depth::shadow_reset},
};

// A processor works through what only skies have even where there is none, unless it is left out.
constexpr bool is_indoors(Pipeline which) {
    return which == Pipeline::light_indoors || which == Pipeline::grade_indoors;
}

constexpr bool is_sky(Pipeline which) {
    // Relies on the skies standing side by side in Pipeline, from space to shattered. A new sky
    // belongs between those two.
    return which >= Pipeline::space && which <= Pipeline::shattered;
}

// The first three where light follows.
constexpr auto KEPT_FRAGMENTS =
    std::to_array<const char*>({"fs_world_kept", "fs_pools_kept", "fs_model_kept"});

// These are built only where light follows. Elsewhere their slots stay empty, so no draw may ask
// for them there.
constexpr bool needs_processor(Pipeline which) {
    return which == Pipeline::light || which == Pipeline::heap || is_indoors(which) ||
           which == Pipeline::grade_unlined;
}

using PipelineLayouts = std::array<gpu::Held<gpu::PipelineLayout>, 5>;  // by Groups

PipelineLayouts layouts_make(gpu::Device device, const RenderPipelines& groups) {
    const auto layout = [device](gpu::List<gpu::BindGroupLayout> list) {
        return gpu::device_create_pipeline_layout(device, {.bind_group_layouts = list});
    };
    // The order follows Groups. Within a list the position is the group number: scene is 0, and
    // grade or kept is 1, which is what the passes bind.
    return {layout({groups.scene}), layout({groups.shadow, groups.caster}),
            layout({groups.present}), layout({groups.scene, groups.grade}),
            layout({groups.scene, groups.kept})};
}

void answer_take(gpu::CreatePipelineAsyncStatus, gpu::RenderPipeline pipeline, gpu::Text message,
                 void* answer, void*) {
    // The slot was handed over as a plain pointer, so it must not move or go away before this has
    // run.
    auto& taken = *static_cast<PipelineAnswer*>(answer);
    taken.pipeline = pipeline;
    taken.message = message.view();
    // Set last, because the waiting side takes it as the sign that the other fields are filled.
    taken.done = true;
}

// Where light follows, skies and the grade are drawn in tiles.
PipelineRow row_of(Pipeline which, bool light_follows) {
    // A copy, so the changes below leave the table as it is.
    PipelineRow row = PIPELINE_TABLE[size_t(which)];
    if (!light_follows) return row;
    // The tile program for skies needs the kept depth, so these rows move to the layout that has
    // the kept group at 1.
    if (is_sky(which)) {
        row.vertex = "vs_open";
        row.groups = Groups::kept;
    }
    if (which == Pipeline::grade || which == Pipeline::grade_indoors) row.vertex = "vs_lined";
    return row;
}

void pipeline_start(gpu::Device device, gpu::ShaderModule shader, Pipeline which,
                    const PipelineRow& row, const PipelineLayouts& layouts,
                    gpu::TextureFormat colour, uint32_t samples, PipelineAnswer& answer) {
    // Grade, present and shadow pipelines draw into single-sampled targets. The kept group is used
    // only where the sample count is 1 anyway.
    const bool in_scene = row.groups == Groups::scene;
    const gpu::ColorTargetState target[] = {
        {.format = colour, .blend = row.blend}
    };
    const gpu::ConstantEntry indoors[] = {
        {.key = "INDOORS", .value = 1}
    };
    // Without a fragment program the name is a mere filler, as the descriptor below then points to
    // no fragment stage at all.
    gpu::FragmentState fragment{
        .shader = shader, .entry_point = row.fragment ? row.fragment : "", .targets = target};
    // Sets an override constant of the shader, which lets one entry point give two programs:
    // fs_light and fs_grade each appear in two rows, with and without it.
    if (is_indoors(which)) fragment.constants = indoors;
    gpu::RenderPipelineDescriptor wanted{
        .label = row.fragment ? row.fragment : row.vertex,
        .layout = layouts[size_t(row.groups)],
        .vertex = {.shader = shader, .entry_point = row.vertex},
        .multisample = {.count = in_scene ? samples : 1               },
        .fragment = row.fragment ? &fragment : nullptr
    };
    const gpu::VertexBufferLayout vertices[] = {VERTEX_LAYOUTS[size_t(row.vertices)]};
    // Programs that work from the vertex number alone must not ask for a buffer, or every draw
    // would need one bound.
    if (row.vertices != Vertices::none) wanted.vertex.buffers = vertices;
    // A pass without a depth attachment accepts only pipelines without a depth state, so none
    // leaves the pointer empty.
    if (row.depth != Depth::none) wanted.depth_stencil = &DEPTH_STATES[size_t(row.depth)];
    gpu::device_create_render_pipeline_async(device, wanted,
                                             {.callback = answer_take, .userdata1 = &answer});
}

// A surface that keeps what it shows. Models are closed: a processor need not see their insides.
void kept_pipeline_start(gpu::Device device, gpu::ShaderModule shader, size_t which,
                         const PipelineLayouts& layouts, PipelineAnswer& answer) {
    // The same number picks the row and the name in KEPT_FRAGMENTS, so world, pools and model must
    // stay the first three pipelines.
    const PipelineRow& row = PIPELINE_TABLE[which];
    // One entry for each colour attachment of the surfaces pass, in the same order.
    const gpu::ColorTargetState targets[] = {{.format = KEPT_FORMAT}, {.format = KEPT_FORMAT}};
    const gpu::FragmentState fragment{
        .shader = shader, .entry_point = KEPT_FRAGMENTS[which], .targets = targets};
    const gpu::VertexBufferLayout vertices[] = {VERTEX_LAYOUTS[size_t(row.vertices)]};
    // Culling depends on faces being wound counter-clockwise from outside. World surfaces can be
    // seen from both sides and are not culled.
    const bool closed = row.vertices == Vertices::model;
    gpu::device_create_render_pipeline_async(
        device,
        {
            .label = KEPT_FRAGMENTS[which],
            .layout = layouts[size_t(row.groups)],
            .vertex = {.shader = shader,     .entry_point = row.vertex, .buffers = vertices},
            .primitive = {.cull_mode = closed ? gpu::CullMode::back : gpu::CullMode::none},
            .depth_stencil = &DEPTH_STATES[size_t(row.depth)],
            .fragment = &fragment
    },
        {.callback = answer_take, .userdata1 = &answer});
}

}  // namespace

// Returns while the builds may still be running. Until a pipeline has been waited for, its place
// in `all` is empty and must not be drawn with.
RenderPipelines render_pipelines_begin(const RenderDevice& card, uint32_t samples) {
    const gpu::Device device = card.device;
    // The source below only views this text, so it has to outlive the making of the module.
    const std::string code = shader_text(card.software, samples > 1);
    const gpu::ShaderSourceWGSL source{.code = std::string_view(code)};
    const gpu::Held<gpu::ShaderModule> shader =
        gpu::device_create_shader_module(device, {.next = &source.chain, .label = "scene"});
    RenderPipelines out;
    groups_make(device, out);
    const PipelineLayouts layouts = layouts_make(device, out);
    // Light follows only for a software card with a single sample. It decides which pipelines are
    // built and, later, how the scene pass is split.
    out.light_follows = card.software && samples == 1;
    // On the heap, so that the slots keep their address when `out` is moved while callbacks still
    // point to them.
    out.answers = std::make_unique<PipelineAnswers>();
    PipelineAnswers& answers = *out.answers;
    for (size_t i = 0; i < PIPELINE_COUNT; ++i) {
        // A pipeline that is passed over keeps `wanted` unset, so a later wait for it returns at
        // once.
        if (needs_processor(Pipeline(i)) && !out.light_follows) continue;
        answers[i].wanted = true;
        // The three surface pipelines write the two kept pictures here instead of a lit colour.
        if (out.light_follows && i < KEPT_FRAGMENTS.size()) {
            kept_pipeline_start(device, shader, i, layouts, answers[i]);
        } else {
            pipeline_start(device, shader, Pipeline(i), row_of(Pipeline(i), out.light_follows),
                           layouts, card.colour_format, samples, answers[i]);
        }
    }
    return out;
}

// May be called again for the same pipeline, as the rehearsal and the finish both do, but not
// after the finish, when the slots are gone.
void render_pipeline_wait(const RenderDevice& card, RenderPipelines& pipelines, Pipeline which) {
    PipelineAnswer& answer = (*pipelines.answers)[size_t(which)];
    if (!answer.wanted) return;
    // Cleared so that a second call neither waits nor reports the same failure twice.
    answer.wanted = false;
    gpu_wait(card.instance, answer.done);
    pipelines.all[size_t(which)] = answer.pipeline;
    // An empty pipeline means that the build failed, and the library's message is passed on as the
    // reason.
    if (!answer.pipeline) render_device_fail(card, answer.message);
}

void render_pipelines_finish(const RenderDevice& card, RenderPipelines& pipelines) {
    // Every wanted answer must have arrived before the slots are freed, since a late callback
    // would write into them.
    for (size_t i = 0; i < PIPELINE_COUNT; ++i) render_pipeline_wait(card, pipelines, Pipeline(i));
    pipelines.answers.reset();
}
