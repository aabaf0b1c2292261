/*
 * Declares the binary interface through which the program drives the graphics card. An instance
 * gives an adapter, the adapter a device, and the device makes buffers, textures and pipelines
 * from descriptors. An encoder records passes and copies, encoder_finish turns them into a command
 * buffer, and the queue runs it. Slow requests answer through callbacks, which by default run
 * inside instance_process_events, so that must be called regularly. The function pointers are
 * shared by the whole program and null until gpu_load has filled them.
 */
#pragma once

// The C interface of the graphics library: numbers, records and functions of WebGPU in our own
// spelling. The library reads this memory, so numbers, order and types of fields must stay. Fields
// that are left out of an initialiser hold what WebGPU takes by default.

#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <ranges>
#include <string_view>
#include <utility>

namespace gpu {

// Handles. Whoever gets one from the library releases it: see Held in gpu.h.

using Adapter = struct AdapterObject*;
using BindGroup = struct BindGroupObject*;
using BindGroupLayout = struct BindGroupLayoutObject*;
using Buffer = struct BufferObject*;
using CommandBuffer = struct CommandBufferObject*;
using CommandEncoder = struct CommandEncoderObject*;
using Device = struct DeviceObject*;
using Instance = struct InstanceObject*;
using PipelineLayout = struct PipelineLayoutObject*;
using QuerySet = struct QuerySetObject*;
using Queue = struct QueueObject*;
using RenderPassEncoder = struct RenderPassEncoderObject*;
using RenderPipeline = struct RenderPipelineObject*;
using Sampler = struct SamplerObject*;
using ShaderModule = struct ShaderModuleObject*;
using Surface = struct SurfaceObject*;
using Texture = struct TextureObject*;
using TextureView = struct TextureViewObject*;

using Bool = uint32_t;

// Elsewhere it says that a value was not given, as for a depth slice or a row length. As a sample
// mask it has all 32 bits set.
constexpr uint32_t ALL = 0xFFFFFFFF;  // all remaining levels, layers; any limit
// The 64-bit counterpart: a binding that reaches from its offset to the end of the buffer, or a
// limit left open.
constexpr uint64_t WHOLE_SIZE = UINT64_MAX;

// Borrowed characters, not necessarily terminated. It crosses the interface by value, so it must
// stay trivially copyable: a destructor or a copy constructor of its own would change how it is
// passed.
struct Text {
    const char* data = nullptr;
    // With null data this means absent, which differs from an empty text of length 0: an absent
    // entry point lets the library take the single one that fits the stage. With data set, it
    // means that the text runs to its terminator.
    size_t length = SIZE_MAX;  // of no text

    constexpr Text() = default;
    // Nothing is copied, so the characters must outlive the call that reads the record.
    constexpr Text(std::string_view text) : data(text.data()), length(text.size()) {}
    // The text is measured up to its terminator, so null is not allowed here; {} stands for no
    // text.
    constexpr Text(const char* text) : Text(std::string_view(text)) {}
    // Resolves the three forms that a message may have. Data "ab" with SIZE_MAX is measured and
    // gives 2 characters; null data gives an empty view whatever the length.
    constexpr std::string_view view() const {
        return !data                ? ""
               : length == SIZE_MAX ? std::string_view(data)
                                    : std::string_view(data, length);
    }
};

// Records that lie elsewhere. A list in braces lives only until the end of the statement.
template <class T>
struct List {
    // Count before pointer, as the C records have them side by side. Swapped, the library would
    // take an address for a count.
    size_t count = 0;
    const T* items = nullptr;

    constexpr List() = default;
    // Points into the temporary array behind the braces. For a record that is kept in a variable,
    // give the items a named array and use the constructor below.
    constexpr List(std::initializer_list<T> list) : count(list.size()), items(std::data(list)) {}
    // Takes arrays, vectors and spans alike without copying. A vector that grows afterwards leaves
    // the list pointing at freed memory.
    template <std::ranges::contiguous_range Range>
    constexpr List(const Range& range) : count(std::size(range)), items(std::data(range)) {}
    // Together with end this allows range-for over lists that the library filled, such as the
    // formats of a surface. An empty list yields two equal pointers.
    constexpr const T* begin() const { return items; }
    constexpr const T* end() const { return items + count; }
};

// Flags, to be joined with |.

enum class BufferUsage : uint64_t {
    none = 0x0,
    // WebGPU by default lets map_read be joined with copy_dst alone, and map_write with copy_src
    // alone. Results in a storage or render resource therefore have to be copied into a separate
    // buffer before the program can read them.
    map_read = 0x1,
    map_write = 0x2,
    copy_src = 0x4,
    copy_dst = 0x8,
    index = 0x10,
    vertex = 0x20,
    uniform = 0x40,
    storage = 0x80,
    indirect = 0x100,
    // Needed by the destination of encoder_resolve_query_set.
    query_resolve = 0x200
};
enum class ColorWriteMask : uint64_t {
    none = 0x0,
    red = 0x1,
    green = 0x2,
    blue = 0x4,
    alpha = 0x8,
    // The four channels together: 1 + 2 + 4 + 8 = 15.
    all = 0xf
};
// Must agree with the usage of the buffer: read needs map_read, write needs map_write.
enum class MapMode : uint64_t { none = 0x0, read = 0x1, write = 0x2 };
// The stages that may see a binding. One used by vertex and fragment shaders has vertex | fragment
// = 0x3.
enum class ShaderStage : uint64_t { none = 0x0, vertex = 0x1, fragment = 0x2, compute = 0x4 };
enum class TextureUsage : uint64_t {
    none = 0x0,
    copy_src = 0x1,
    // Needed for queue_write_texture as well as for copies by an encoder.
    copy_dst = 0x2,
    texture_binding = 0x4,
    storage_binding = 0x8,
    render_attachment = 0x10
};

// Flags are told from ordinary enumerations by their 64-bit type, so joining two values of a
// 32-bit one does not compile. A new set of flags needs uint64_t to take part.
template <class Flags>
requires std::is_same_v<std::underlying_type_t<Flags>, uint64_t>
constexpr Flags operator|(Flags a, Flags b) {
    // For instance copy_dst | uniform is 0x8 | 0x40 = 0x48.
    return Flags(std::to_underlying(a) | std::to_underlying(b));
}

// There is no name for 0 here, so a record that has not been filled yet holds none of these
// values.
enum class AdapterType : uint32_t { discrete_gpu = 1, integrated_gpu = 2, cpu = 3, unknown = 4 };

// In enumerations like this one, undefined is 0, so a field set to {} leaves the choice to the
// library: here clamp_to_edge.
enum class AddressMode : uint32_t {
    undefined = 0,
    clamp_to_edge = 1,
    repeat = 2,
    mirror_repeat = 3
};

// In a request, undefined accepts any backend. The one named null draws nothing and needs no
// graphics card.
enum class BackendType : uint32_t {
    undefined = 0,
    null = 1,
    webgpu = 2,
    d3d11 = 3,
    d3d12 = 4,
    metal = 5,
    vulkan = 6,
    opengl = 7,
    opengl_es = 8
};

enum class BlendFactor : uint32_t {
    undefined = 0,
    zero = 1,
    one = 2,
    src = 3,
    one_minus_src = 4,
    src_alpha = 5,
    one_minus_src_alpha = 6,
    dst = 7,
    one_minus_dst = 8,
    dst_alpha = 9,
    one_minus_dst_alpha = 10,
    src_alpha_saturated = 11,
    // The constant is the colour last given to pass_set_blend_constant, black and transparent at
    // the start of a pass.
    constant = 12,
    one_minus_constant = 13
};

// With min and max WebGPU demands that both factors be one.
enum class BlendOperation : uint32_t {
    undefined = 0,
    add = 1,
    subtract = 2,
    reverse_subtract = 3,
    min = 4,
    max = 5
};

// Here 0 is not undefined but binding_not_used. A layout entry relies on this: the kinds of
// binding that it leaves at {} count as absent.
enum class BufferBindingType : uint32_t {
    binding_not_used = 0,
    undefined = 1,
    uniform = 2,
    storage = 3,
    read_only_storage = 4
};

// Decides where a callback may run. With allow_process_events that is inside
// instance_process_events; with allow_spontaneous it can be at any moment, even on another thread,
// so such a callback must guard what it shares.
enum class CallbackMode : uint32_t {
    wait_any_only = 1,
    allow_process_events = 2,
    allow_spontaneous = 3
};

// The new value stands on the left: less passes when the incoming depth is smaller than the stored
// one.
enum class CompareFunction : uint32_t {
    undefined = 0,
    never = 1,
    less = 2,
    equal = 3,
    less_equal = 4,
    greater = 5,
    not_equal = 6,
    greater_equal = 7,
    always = 8
};

enum class CompositeAlphaMode : uint32_t {
    // The underscore avoids the C++ keyword, as in false_, true_ and float_.
    auto_ = 0,
    opaque = 1,
    premultiplied = 2,
    unpremultiplied = 3,
    inherit = 4
};

// A validation_error lies in the descriptor or shader and will come again; the same request after
// internal_error may fare differently on another device.
enum class CreatePipelineAsyncStatus : uint32_t {
    success = 1,
    callback_cancelled = 2,
    validation_error = 3,
    internal_error = 4
};

enum class CullMode : uint32_t { undefined = 0, none = 1, front = 2, back = 3 };

// Not every loss is an accident: destroyed follows when the program gives up its device, and
// failed_creation when the request for one did not succeed.
enum class DeviceLostReason : uint32_t {
    unknown = 1,
    destroyed = 2,
    callback_cancelled = 3,
    failed_creation = 4
};

enum class ErrorType : uint32_t {
    no_error = 1,
    validation = 2,
    out_of_memory = 3,
    internal = 4,
    unknown = 5
};

enum class FeatureLevel : uint32_t { undefined = 0, compatibility = 1, core = 2 };

// A device has timestamps only if this stood in its required_features, and asking for it fails on
// an adapter without it. Ask adapter_has_feature first.
enum class FeatureName : uint32_t { timestamp_query = 3 };

enum class FilterMode : uint32_t { undefined = 0, nearest = 1, linear = 2 };

enum class FrontFace : uint32_t { undefined = 0, ccw = 1, cw = 2 };

// Indexes of 16 bits reach 65,535 at most; base_vertex in pass_draw_indexed shifts that range.
enum class IndexFormat : uint32_t { undefined = 0, uint16 = 1, uint32 = 2 };

enum class InstanceFeatureName : uint32_t {
    timed_wait_any_enable = 1,
    shader_source_spirv = 2,
    multiple_devices_per_adapter = 3
};

// Load keeps what the attachment held, clear fills it with the clear value. An attachment in use
// needs one of them, as undefined is refused.
enum class LoadOp : uint32_t { undefined = 0, load = 1, clear = 2 };

enum class MapAsyncStatus : uint32_t {
    success = 1,
    callback_cancelled = 2,
    error = 3,
    // The buffer was unmapped or destroyed before the mapping was ready.
    aborted = 4
};

enum class MipmapFilterMode : uint32_t { undefined = 0, nearest = 1, linear = 2 };

// Unlike in most enumerations here, undefined is 2, so {} means false_.
enum class OptionalBool : uint32_t { false_ = 0, true_ = 1, undefined = 2 };

enum class PowerPreference : uint32_t { undefined = 0, low_power = 1, high_performance = 2 };

// Fifo shows each image in turn at the pace of the screen and is available everywhere. Mailbox
// replaces a waiting image by a newer one, immediate may tear. Others than fifo must be looked up
// in the capabilities of the surface.
enum class PresentMode : uint32_t {
    undefined = 0,
    fifo = 1,
    fifo_relaxed = 2,
    immediate = 3,
    mailbox = 4
};

enum class PrimitiveTopology : uint32_t {
    undefined = 0,
    point_list = 1,
    line_list = 2,
    line_strip = 3,
    triangle_list = 4,
    triangle_strip = 5
};

enum class QueryType : uint32_t { occlusion = 1, timestamp = 2 };

enum class QueueWorkDoneStatus : uint32_t { success = 1, callback_cancelled = 2, error = 3 };

enum class RequestAdapterStatus : uint32_t {
    success = 1,
    callback_cancelled = 2,
    unavailable = 3,
    error = 4
};

enum class RequestDeviceStatus : uint32_t { success = 1, callback_cancelled = 2, error = 3 };

// Tells the library which record a chain link belongs to. With a wrong tag it would read the
// memory as another type.
enum class SType : uint32_t {
    shader_source_wgsl = 2,
    surface_source_xlib_window = 6,
    surface_source_wayland_surface = 7,
    toggles = 0x5000A
};

enum class SamplerBindingType : uint32_t {
    binding_not_used = 0,
    undefined = 1,
    // Must match the sampler and the texture: filtering goes with float_ textures, comparison with
    // depth ones.
    filtering = 2,
    non_filtering = 3,
    comparison = 4
};

enum class Status : uint32_t { success = 1, error = 2 };

enum class StencilOperation : uint32_t {
    undefined = 0,
    keep = 1,
    zero = 2,
    replace = 3,
    invert = 4,
    increment_clamp = 5,
    decrement_clamp = 6,
    increment_wrap = 7,
    decrement_wrap = 8
};

enum class StorageTextureAccess : uint32_t {
    binding_not_used = 0,
    undefined = 1,
    write_only = 2,
    read_only = 3,
    read_write = 4
};

// Discard lets the contents go after the pass, which suits depth and multisampled images that
// nobody reads later.
enum class StoreOp : uint32_t { undefined = 0, store = 1, discard = 2 };

// A texture comes with the first two values alone. After outdated the surface must be configured
// again, after lost it must be created again, and after timeout a later frame may succeed.
enum class SurfaceGetCurrentTextureStatus : uint32_t {
    success_optimal = 1,
    success_suboptimal = 2,
    timeout = 3,
    outdated = 4,
    lost = 5,
    error = 6
};

enum class TextureAspect : uint32_t { undefined = 0, all = 1, stencil_only = 2, depth_only = 3 };

enum class TextureDimension : uint32_t { undefined = 0, d1 = 1, d2 = 2, d3 = 3 };

// Sizes matter for copies: a texel takes 4 bytes in the rgba8 and bgra8 formats, 8 in rgba16float
// and 16 in rgba32uint. The srgb variants hold the same bytes but convert to linear values when
// read and back when written.
enum class TextureFormat : uint32_t {
    undefined = 0,
    rgba8unorm = 18,
    rgba8unorm_srgb = 19,
    rgba8uint = 21,
    bgra8unorm = 23,
    bgra8unorm_srgb = 24,
    rgba16float = 34,
    rgba32uint = 36,
    depth16unorm = 39,
    depth32float = 42
};

enum class TextureSampleType : uint32_t {
    binding_not_used = 0,
    undefined = 1,
    float_ = 2,
    // For float values that must not be filtered, such as depth read as plain numbers.
    unfilterable_float = 3,
    depth = 4,
    sint = 5,
    uint = 6
};

// A cube view needs exactly six layers, a cube array a multiple of six.
enum class TextureViewDimension : uint32_t {
    undefined = 0,
    d1 = 1,
    d2 = 2,
    d2_array = 3,
    cube = 4,
    cube_array = 5,
    d3 = 6
};

// The formats differ in size: snorm8x4 has 4 bytes and turns -127 to 127 into -1 to 1, float32x3
// has 12. Offsets and strides must follow from these sizes.
enum class VertexFormat : uint32_t {
    snorm8x4 = 12,
    float32x2 = 29,
    float32x3 = 30,
    float32x4 = 31,
    uint32 = 32,
    uint32x2 = 33
};

// Per vertex or per instance: with instance, all vertices of one instance read the same element.
enum class VertexStepMode : uint32_t { undefined = 0, vertex = 1, instance = 2 };

// What the callbacks answer.

using BufferMapCallback = void (*)(MapAsyncStatus status, Text message, void* userdata1,
                                   void* userdata2);
using DeviceLostCallback = void (*)(const Device* device, DeviceLostReason reason, Text message,
                                    void* userdata1, void* userdata2);
using QueueWorkDoneCallback = void (*)(QueueWorkDoneStatus status, Text message, void* userdata1,
                                       void* userdata2);
using RequestAdapterCallback = void (*)(RequestAdapterStatus status, Adapter adapter, Text message,
                                        void* userdata1, void* userdata2);
using CreateRenderPipelineAsyncCallback = void (*)(CreatePipelineAsyncStatus status,
                                                   RenderPipeline pipeline, Text message,
                                                   void* userdata1, void* userdata2);
using RequestDeviceCallback = void (*)(RequestDeviceStatus status, Device device, Text message,
                                       void* userdata1, void* userdata2);
using UncapturedErrorCallback = void (*)(const Device* device, ErrorType type, Text message,
                                         void* userdata1, void* userdata2);

// Extends a record without changing its layout. An extension has this as its first field, so the
// address of the link is the address of the whole extension; the library finds the type by the tag
// and follows next until null.
struct ChainedStruct {
    const ChainedStruct* next = nullptr;
    SType s_type{};
};

// Filled by adapter_get_info. The texts belong to the library until adapter_info_free_members, so
// copy what is to be kept before that call.
struct AdapterInfo {
    const ChainedStruct* next = nullptr;
    Text vendor{};
    Text architecture{};
    Text device{};
    Text description{};
    BackendType backend_type{};
    AdapterType adapter_type{};
    uint32_t vendor_id = 0;
    uint32_t device_id = 0;
    uint32_t subgroup_min_size = 0;
    uint32_t subgroup_max_size = 0;
};

// One resource for one binding number: exactly one of buffer, sampler and texture_view is set, and
// offset and size count for a buffer alone.
struct BindGroupEntry {
    const ChainedStruct* next = nullptr;
    uint32_t binding = 0;
    Buffer buffer = nullptr;
    uint64_t offset = 0;
    uint64_t size = WHOLE_SIZE;
    Sampler sampler = nullptr;
    TextureView texture_view = nullptr;
};

struct BindGroupDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    BindGroupLayout layout = nullptr;
    // Must match the entries of the layout, binding for binding.
    List<BindGroupEntry> entries{};
};

struct BufferBindingLayout {
    const ChainedStruct* next = nullptr;
    BufferBindingType type{};
    // When set, the offset of each draw comes from pass_set_bind_group, and one group can serve
    // many pieces of a buffer.
    Bool has_dynamic_offset = 0;
    // With 0 the size is checked at each draw instead of once when the group is made.
    uint64_t min_binding_size = 0;
};

struct SamplerBindingLayout {
    const ChainedStruct* next = nullptr;
    SamplerBindingType type{};
};

struct TextureBindingLayout {
    const ChainedStruct* next = nullptr;
    TextureSampleType sample_type{};
    TextureViewDimension view_dimension{};
    Bool multisampled = 0;
};

struct StorageTextureBindingLayout {
    const ChainedStruct* next = nullptr;
    StorageTextureAccess access{};
    TextureFormat format{};
    TextureViewDimension view_dimension{};
};

// Describes one binding. Fill one of the four kinds and leave the others at {}, which reads as
// binding_not_used in each of them.
struct BindGroupLayoutEntry {
    const ChainedStruct* next = nullptr;
    uint32_t binding = 0;
    ShaderStage visibility{};
    // Stays 0 for a single binding that is not an array.
    uint32_t binding_array_size = 0;
    BufferBindingLayout buffer{};
    SamplerBindingLayout sampler{};
    TextureBindingLayout texture{};
    StorageTextureBindingLayout storage_texture{};
};

struct BindGroupLayoutDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    List<BindGroupLayoutEntry> entries{};
};

// The result is source times src_factor, joined by the operation with target times dst_factor. The
// defaults give source * 1 + target * 0, a plain overwrite. For transparency take src_alpha and
// one_minus_src_alpha: source 0.8 with alpha 0.25 over 0.4 gives 0.2 + 0.3 = 0.5.
struct BlendComponent {
    BlendOperation operation = BlendOperation::add;
    BlendFactor src_factor = BlendFactor::one;
    BlendFactor dst_factor = BlendFactor::zero;
};

struct BlendState {
    BlendComponent color{};
    BlendComponent alpha{};
};

struct BufferDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    BufferUsage usage{};
    uint64_t size = 0;
    // Lets the program fill the buffer straight away, even without map_write. The size must then
    // be a multiple of 4, and buffer_unmap must come before the queue uses it.
    Bool mapped_at_creation = 0;
};

struct BufferMapCallbackInfo {
    const ChainedStruct* next = nullptr;
    CallbackMode mode = CallbackMode::allow_process_events;
    BufferMapCallback callback = nullptr;
    // Both pointers are handed to the callback untouched, so what they point at must live until it
    // has run.
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

struct Color {
    double r = 0;
    double g = 0;
    double b = 0;
    double a = 0;
};

struct ColorTargetState {
    const ChainedStruct* next = nullptr;
    TextureFormat format{};
    // Null overwrites the target without blending. Otherwise the record must stay alive until the
    // pipeline call returns.
    const BlendState* blend = nullptr;
    ColorWriteMask write_mask = ColorWriteMask::all;
};

struct CommandBufferDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
};

struct CommandEncoderDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
};

struct ConstantEntry {
    const ChainedStruct* next = nullptr;
    // The name of an override constant in the shader, or its number as text if it was declared
    // with one.
    Text key{};
    double value = 0;
};

struct CreateRenderPipelineAsyncCallbackInfo {
    const ChainedStruct* next = nullptr;
    CallbackMode mode = CallbackMode::allow_process_events;
    CreateRenderPipelineAsyncCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

// Left at {} throughout, the stencil test passes and changes nothing.
struct StencilFaceState {
    CompareFunction compare{};
    StencilOperation fail_op{};
    StencilOperation depth_fail_op{};
    StencilOperation pass_op{};
};

struct DepthStencilState {
    const ChainedStruct* next = nullptr;
    // Must equal the format of the depth attachment in each pass that uses the pipeline.
    TextureFormat format{};
    OptionalBool depth_write_enabled{};
    CompareFunction depth_compare{};
    StencilFaceState stencil_front{};
    StencilFaceState stencil_back{};
    uint32_t stencil_read_mask = 0;
    uint32_t stencil_write_mask = 0;
    // Counted in the smallest steps of the depth format, while the slope scale grows with the tilt
    // of the triangle. Both serve to keep surfaces from shadowing themselves.
    int32_t depth_bias = 0;
    float depth_bias_slope_scale = 0;
    float depth_bias_clamp = 0;
};

// Serves both ways: adapter_get_limits fills it with what is possible, and a device request reads
// from it what is needed. A field left open gets the default of WebGPU, not the best of the
// adapter, so larger needs must be stated; beyond the adapter's own limit the request fails.
struct Limits {
    const ChainedStruct* next = nullptr;
    uint32_t max_texture_dimension_1d = ALL;
    uint32_t max_texture_dimension_2d = ALL;
    uint32_t max_texture_dimension_3d = ALL;
    uint32_t max_texture_array_layers = ALL;
    uint32_t max_bind_groups = ALL;
    uint32_t max_bind_groups_plus_vertex_buffers = ALL;
    uint32_t max_bindings_per_bind_group = ALL;
    uint32_t max_dynamic_uniform_buffers_per_pipeline_layout = ALL;
    uint32_t max_dynamic_storage_buffers_per_pipeline_layout = ALL;
    uint32_t max_sampled_textures_per_shader_stage = ALL;
    uint32_t max_samplers_per_shader_stage = ALL;
    uint32_t max_storage_buffers_per_shader_stage = ALL;
    uint32_t max_storage_textures_per_shader_stage = ALL;
    uint32_t max_uniform_buffers_per_shader_stage = ALL;
    uint64_t max_uniform_buffer_binding_size = WHOLE_SIZE;
    uint64_t max_storage_buffer_binding_size = WHOLE_SIZE;
    // Here smaller is better, unlike the maxima. With an alignment of 256, records of 80 bytes
    // that are picked by dynamic offset must start at 0, 256, 512 and so on.
    uint32_t min_uniform_buffer_offset_alignment = ALL;
    uint32_t min_storage_buffer_offset_alignment = ALL;
    uint32_t max_vertex_buffers = ALL;
    uint64_t max_buffer_size = WHOLE_SIZE;
    uint32_t max_vertex_attributes = ALL;
    uint32_t max_vertex_buffer_array_stride = ALL;
    uint32_t max_inter_stage_shader_variables = ALL;
    uint32_t max_color_attachments = ALL;
    uint32_t max_color_attachment_bytes_per_sample = ALL;
    uint32_t max_compute_workgroup_storage_size = ALL;
    uint32_t max_compute_invocations_per_workgroup = ALL;
    uint32_t max_compute_workgroup_size_x = ALL;
    uint32_t max_compute_workgroup_size_y = ALL;
    uint32_t max_compute_workgroup_size_z = ALL;
    uint32_t max_compute_workgroups_per_dimension = ALL;
    uint32_t max_immediate_size = ALL;
};

struct QueueDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
};

struct DeviceLostCallbackInfo {
    const ChainedStruct* next = nullptr;
    // Unlike the other callback records, this does not wait for instance_process_events, so the
    // callback may come at any point.
    CallbackMode mode = CallbackMode::allow_spontaneous;
    DeviceLostCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

// Has no mode, since it answers no single request: it may be called many times during the life of
// the device, and the userdata must last as long.
struct UncapturedErrorCallbackInfo {
    const ChainedStruct* next = nullptr;
    UncapturedErrorCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

struct DeviceDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    List<FeatureName> required_features{};
    // Null asks for the default limits.
    const Limits* required_limits = nullptr;
    QueueDescriptor default_queue{};
    DeviceLostCallbackInfo device_lost_callback_info{};
    UncapturedErrorCallbackInfo uncaptured_error_callback_info{};
};

// By name, what the library does in another way than usual.
struct Toggles {
    // Must stay first. Its address goes into next of the descriptor that it extends.
    ChainedStruct chain = {.s_type = SType::toggles};
    // Terminated C strings here, not Text.
    List<const char*> enabled{};
    List<const char*> disabled{};
};

struct Extent3D {
    uint32_t width = 1;
    uint32_t height = 1;
    // Depth for a 3D texture, number of layers for a 2D one.
    uint32_t depth_or_array_layers = 1;
};

struct FragmentState {
    const ChainedStruct* next = nullptr;
    ShaderModule shader = nullptr;
    Text entry_point{};
    List<ConstantEntry> constants{};
    // In the order of the colour attachments: the shader output at location 0 goes to the first.
    List<ColorTargetState> targets{};
};

// Names a pending request. Where the callback is enough, it can be ignored.
struct Future {
    uint64_t id = 0;
};

struct InstanceLimits {
    const ChainedStruct* next = nullptr;
    // Concerns timed waits, which also need timed_wait_any_enable among the features.
    size_t timed_wait_any_max_count = 0;
};

struct InstanceDescriptor {
    const ChainedStruct* next = nullptr;
    List<InstanceFeatureName> required_features{};
    const InstanceLimits* required_limits = nullptr;
};

struct MultisampleState {
    const ChainedStruct* next = nullptr;
    // WebGPU knows 1 and 4. Pipeline and attachments of a pass must agree on it.
    uint32_t count = 1;
    uint32_t mask = ALL;
    Bool alpha_to_coverage_enabled = 0;
};

struct Origin3D {
    uint32_t x = 0;
    uint32_t y = 0;
    // Selects the layer in a 2D array and the slice in a 3D texture.
    uint32_t z = 0;
};

// The slots for the time at the start and at the end, which must differ. With 0 and 1, the pass
// took the value in slot 1 minus that in slot 0, in nanoseconds.
struct PassTimestampWrites {
    const ChainedStruct* next = nullptr;
    QuerySet query_set = nullptr;
    uint32_t beginning_of_pass_write_index = 0;
    uint32_t end_of_pass_write_index = 0;
};

struct PipelineLayoutDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    // The place in the list is the group number in the shader and in pass_set_bind_group.
    List<BindGroupLayout> bind_group_layouts{};
    uint32_t immediate_size = 0;
};

struct PrimitiveState {
    const ChainedStruct* next = nullptr;
    PrimitiveTopology topology = PrimitiveTopology::triangle_list;
    // For indexed strips alone, where the highest index value starts a new strip; lists leave it
    // undefined.
    IndexFormat strip_index_format{};
    FrontFace front_face = FrontFace::ccw;
    CullMode cull_mode = CullMode::none;
    Bool unclipped_depth = 0;
};

struct QuerySetDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    QueryType type{};
    // Each slot takes 8 bytes when resolved, so 16 slots need 128.
    uint32_t count = 0;
};

struct QueueWorkDoneCallbackInfo {
    const ChainedStruct* next = nullptr;
    CallbackMode mode = CallbackMode::allow_process_events;
    QueueWorkDoneCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

struct RenderPassColorAttachment {
    const ChainedStruct* next = nullptr;
    TextureView view = nullptr;
    // Stays ALL for 2D views; a 3D view needs the number of the slice to draw into.
    uint32_t depth_slice = ALL;
    // With a multisampled view, receives the averaged picture at the end of the pass.
    TextureView resolve_target = nullptr;
    LoadOp load_op{};
    StoreOp store_op{};
    Color clear_value{};
};

struct RenderPassDepthStencilAttachment {
    const ChainedStruct* next = nullptr;
    TextureView view = nullptr;
    LoadOp depth_load_op{};
    StoreOp depth_store_op{};
    float depth_clear_value = 0;
    // When set, the load and store operations for depth must stay undefined, and the same texture
    // can be sampled in the pass.
    Bool depth_read_only = 0;
    // A format without stencil, like the two depth formats above, needs both stencil operations
    // left undefined.
    LoadOp stencil_load_op{};
    StoreOp stencil_store_op{};
    uint32_t stencil_clear_value = 0;
    Bool stencil_read_only = 0;
};

struct RenderPassDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    List<RenderPassColorAttachment> color_attachments{};
    // Null for a pass without depth. Pipelines used in it must then have no depth state either.
    const RenderPassDepthStencilAttachment* depth_stencil_attachment = nullptr;
    QuerySet occlusion_query_set = nullptr;
    const PassTimestampWrites* timestamp_writes = nullptr;
};

struct VertexAttribute {
    const ChainedStruct* next = nullptr;
    VertexFormat format{};
    // From the start of the vertex. A float32x3 position at 0 followed by a snorm8x4 normal at 12
    // makes a stride of 16.
    uint64_t offset = 0;
    uint32_t shader_location = 0;
};

struct VertexBufferLayout {
    const ChainedStruct* next = nullptr;
    VertexStepMode step_mode = VertexStepMode::vertex;
    // A multiple of 4. With 0 each vertex reads the same element.
    uint64_t array_stride = 0;
    List<VertexAttribute> attributes{};
};

struct VertexState {
    const ChainedStruct* next = nullptr;
    ShaderModule shader = nullptr;
    Text entry_point{};
    List<ConstantEntry> constants{};
    List<VertexBufferLayout> buffers{};
};

// Joins all fixed state, checked once here instead of at each draw. Formats and sample count must
// match the passes in which the pipeline is used.
struct RenderPipelineDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    PipelineLayout layout = nullptr;
    VertexState vertex{};
    PrimitiveState primitive{};
    const DepthStencilState* depth_stencil = nullptr;
    MultisampleState multisample{};
    // Null draws depth alone, as for a shadow map.
    const FragmentState* fragment = nullptr;
};

struct RequestAdapterCallbackInfo {
    const ChainedStruct* next = nullptr;
    CallbackMode mode = CallbackMode::allow_process_events;
    RequestAdapterCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

struct RequestAdapterOptions {
    const ChainedStruct* next = nullptr;
    FeatureLevel feature_level = FeatureLevel::core;
    PowerPreference power_preference{};
    Bool force_fallback_adapter = 0;
    BackendType backend_type{};
    // When a window is to be drawn to, name its surface here, or the adapter found may be unable
    // to show anything on it.
    Surface compatible_surface = nullptr;
};

struct RequestDeviceCallbackInfo {
    const ChainedStruct* next = nullptr;
    CallbackMode mode = CallbackMode::allow_process_events;
    RequestDeviceCallback callback = nullptr;
    void* userdata1 = nullptr;
    void* userdata2 = nullptr;
};

// Left undefined, the address modes clamp to the edge and the filters take the nearest texel.
struct SamplerDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    AddressMode address_mode_u{};
    AddressMode address_mode_v{};
    AddressMode address_mode_w{};
    FilterMode mag_filter{};
    FilterMode min_filter{};
    MipmapFilterMode mipmap_filter{};
    float lod_min_clamp = 0;
    float lod_max_clamp = 32;
    // Any value but undefined makes a comparison sampler, which fits bindings of that type alone.
    CompareFunction compare{};
    // Above 1, all three filters must be linear.
    uint16_t max_anisotropy = 1;
};

struct ShaderModuleDescriptor {
    // The source itself hangs here, for instance the chain field of a ShaderSourceWGSL; the
    // descriptor alone has no code.
    const ChainedStruct* next = nullptr;
    Text label{};
};

struct ShaderSourceWGSL {
    ChainedStruct chain = {.s_type = SType::shader_source_wgsl};
    Text code{};
};

// Filled by surface_get_capabilities with lists that the library owns. They must not be read after
// surface_capabilities_free_members. The first format is the preferred one.
struct SurfaceCapabilities {
    const ChainedStruct* next = nullptr;
    TextureUsage usages{};
    List<TextureFormat> formats{};
    List<PresentMode> present_modes{};
    List<CompositeAlphaMode> alpha_modes{};
};

// Has to be given again when the window changes its size. Width and height must not be 0, so a
// minimised window needs to be left out.
struct SurfaceConfiguration {
    const ChainedStruct* next = nullptr;
    Device device = nullptr;
    TextureFormat format{};
    TextureUsage usage = TextureUsage::render_attachment;
    uint32_t width = 0;
    uint32_t height = 0;
    List<TextureFormat> view_formats{};
    CompositeAlphaMode alpha_mode{};
    // Undefined amounts to fifo.
    PresentMode present_mode{};
};

struct SurfaceDescriptor {
    // Needs one of the two window records below, matching the window system in use.
    const ChainedStruct* next = nullptr;
    Text label{};
};

struct SurfaceSourceWaylandSurface {
    ChainedStruct chain = {.s_type = SType::surface_source_wayland_surface};
    // The wl_display and wl_surface pointers of the window, which must outlive the surface made
    // from them.
    void* display = nullptr;
    void* surface = nullptr;
};

struct SurfaceSourceXlibWindow {
    ChainedStruct chain = {.s_type = SType::surface_source_xlib_window};
    void* display = nullptr;
    // The number of the X11 window, not a pointer.
    uint64_t window = 0;
};

struct SurfaceTexture {
    const ChainedStruct* next = nullptr;
    // Whoever asked for it releases it. Check the status first, since there is none after a
    // failure.
    Texture texture = nullptr;
    SurfaceGetCurrentTextureStatus status{};
};

struct TexelCopyBufferLayout {
    uint64_t offset = 0;
    // For copies by an encoder a multiple of 256: 100 texels of 4 bytes are 400, so rows lie 512
    // apart. Writes through the queue are free of this. ALL will do when there is just one row.
    uint32_t bytes_per_row = ALL;
    uint32_t rows_per_image = ALL;
};

struct TexelCopyBufferInfo {
    TexelCopyBufferLayout layout{};
    Buffer buffer = nullptr;
};

struct TexelCopyTextureInfo {
    Texture texture = nullptr;
    uint32_t mip_level = 0;
    Origin3D origin{};
    TextureAspect aspect = TextureAspect::all;
};

struct TextureDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    TextureUsage usage{};
    TextureDimension dimension = TextureDimension::d2;
    Extent3D size{};
    TextureFormat format{};
    // A full chain for 256 by 256 has 9 levels, from 256 down to 1. Multisampled textures have
    // one.
    uint32_t mip_level_count = 1;
    uint32_t sample_count = 1;
    // Formats other than its own in which views may read the texture, such as the srgb twin of
    // rgba8unorm.
    List<TextureFormat> view_formats{};
};

struct TextureViewDescriptor {
    const ChainedStruct* next = nullptr;
    Text label{};
    TextureFormat format{};
    // Undefined derives it from the texture; a cube must be asked for.
    TextureViewDimension dimension{};
    uint32_t base_mip_level = 0;
    uint32_t mip_level_count = ALL;
    uint32_t base_array_layer = 0;
    uint32_t array_layer_count = ALL;
    TextureAspect aspect = TextureAspect::all;
    TextureUsage usage{};
};

// The functions, filled by gpu_load. Descriptors that may be left out are {}.

inline Instance (*create_instance)(const InstanceDescriptor& descriptor);

inline Status (*adapter_get_info)(Adapter adapter, AdapterInfo& info);
inline Status (*adapter_get_limits)(Adapter adapter, Limits& limits);
inline Bool (*adapter_has_feature)(Adapter adapter, FeatureName feature);
// The device arrives in the callback and has to be released by the receiver. Limits and features
// are fixed from then on.
inline Future (*adapter_request_device)(Adapter adapter, const DeviceDescriptor& descriptor,
                                        RequestDeviceCallbackInfo callback_info);
inline void (*adapter_release)(Adapter adapter);
inline void (*adapter_info_free_members)(AdapterInfo adapter_info);

inline void (*bind_group_release)(BindGroup bind_group);
inline void (*bind_group_layout_release)(BindGroupLayout bind_group_layout);

// Gives back the memory without waiting for the last reference, whereas release just drops one
// reference. The handle still needs its release afterwards.
inline void (*buffer_destroy)(Buffer buffer);
// For reading after a mapping with MapMode::read. Null when the range is not mapped.
inline const void* (*buffer_get_const_mapped_range)(Buffer buffer, size_t offset, size_t size);
inline void* (*buffer_get_mapped_range)(Buffer buffer, size_t offset, size_t size);
// The offset must be a multiple of 8 and the size one of 4. The memory may be touched once the
// callback has reported success.
inline Future (*buffer_map_async)(Buffer buffer, MapMode mode, size_t offset, size_t size,
                                  BufferMapCallbackInfo callback_info);
// Makes the pointers into the mapped range invalid and gives the buffer back to the queue.
inline void (*buffer_unmap)(Buffer buffer);
inline void (*buffer_release)(Buffer buffer);

inline void (*command_buffer_release)(CommandBuffer command_buffer);
// Until pass_end, the encoder accepts no other command.
inline RenderPassEncoder (*encoder_begin_render_pass)(CommandEncoder encoder,
                                                      const RenderPassDescriptor& descriptor);
// Offsets and size are multiples of 4, and source and destination must be different buffers.
inline void (*encoder_copy_buffer_to_buffer)(CommandEncoder encoder, Buffer source,
                                             uint64_t source_offset, Buffer destination,
                                             uint64_t destination_offset, uint64_t size);
inline void (*encoder_copy_buffer_to_texture)(CommandEncoder encoder,
                                              const TexelCopyBufferInfo& source,
                                              const TexelCopyTextureInfo& destination,
                                              const Extent3D& copy_size);
inline void (*encoder_copy_texture_to_buffer)(CommandEncoder encoder,
                                              const TexelCopyTextureInfo& source,
                                              const TexelCopyBufferInfo& destination,
                                              const Extent3D& copy_size);
inline void (*encoder_copy_texture_to_texture)(CommandEncoder encoder,
                                               const TexelCopyTextureInfo& source,
                                               const TexelCopyTextureInfo& destination,
                                               const Extent3D& copy_size);
// Ends the recording. The encoder takes no more commands but must still be released.
inline CommandBuffer (*encoder_finish)(CommandEncoder encoder,
                                       const CommandBufferDescriptor& descriptor);
// Writes 8 bytes for each query. The destination offset must be a multiple of 256.
inline void (*encoder_resolve_query_set)(CommandEncoder encoder, QuerySet query_set,
                                         uint32_t first_query, uint32_t query_count,
                                         Buffer destination, uint64_t destination_offset);
inline void (*encoder_write_timestamp)(CommandEncoder encoder, QuerySet query_set,
                                       uint32_t query_index);
inline void (*encoder_release)(CommandEncoder encoder);

inline BindGroup (*device_create_bind_group)(Device device, const BindGroupDescriptor& descriptor);
inline BindGroupLayout (*device_create_bind_group_layout)(
    Device device, const BindGroupLayoutDescriptor& descriptor);
inline Buffer (*device_create_buffer)(Device device, const BufferDescriptor& descriptor);
inline CommandEncoder (*device_create_command_encoder)(Device device,
                                                       const CommandEncoderDescriptor& descriptor);
inline PipelineLayout (*device_create_pipeline_layout)(Device device,
                                                       const PipelineLayoutDescriptor& descriptor);
inline QuerySet (*device_create_query_set)(Device device, const QuerySetDescriptor& descriptor);
inline RenderPipeline (*device_create_render_pipeline)(Device device,
                                                       const RenderPipelineDescriptor& descriptor);
// Compiles without holding up the caller, where the plain call may leave the wait to its first
// use.
inline Future (*device_create_render_pipeline_async)(
    Device device, const RenderPipelineDescriptor& descriptor,
    CreateRenderPipelineAsyncCallbackInfo callback_info);
inline Sampler (*device_create_sampler)(Device device, const SamplerDescriptor& descriptor);
inline ShaderModule (*device_create_shader_module)(Device device,
                                                   const ShaderModuleDescriptor& descriptor);
inline Texture (*device_create_texture)(Device device, const TextureDescriptor& descriptor);
// As if the driver had begun anew, for trials.
inline void (*device_force_loss)(Device device, DeviceLostReason reason, Text message);
inline Status (*device_get_limits)(Device device, Limits& limits);
inline Queue (*device_get_queue)(Device device);
inline Bool (*device_has_feature)(Device device, FeatureName feature);
inline void (*device_release)(Device device);

inline Surface (*instance_create_surface)(Instance instance, const SurfaceDescriptor& descriptor);
// Runs callbacks that are due on the calling thread. Without it, mappings and other requests in
// the default mode do not report back.
inline void (*instance_process_events)(Instance instance);
inline Future (*instance_request_adapter)(Instance instance, const RequestAdapterOptions& options,
                                          RequestAdapterCallbackInfo callback_info);
inline void (*instance_release)(Instance instance);

inline void (*pipeline_layout_release)(PipelineLayout pipeline_layout);

inline void (*query_set_destroy)(QuerySet query_set);
inline void (*query_set_release)(QuerySet query_set);

inline Future (*queue_on_submitted_work_done)(Queue queue, QueueWorkDoneCallbackInfo callback_info);
// A command buffer can be submitted once. Its handle is still to be released.
inline void (*queue_submit)(Queue queue, size_t command_count, const CommandBuffer* commands);
// Copies the data before it returns, and the write comes before the commands of later submits.
// Offset and size must be multiples of 4.
inline void (*queue_write_buffer)(Queue queue, Buffer buffer, uint64_t buffer_offset,
                                  const void* data, size_t size);
inline void (*queue_write_texture)(Queue queue, const TexelCopyTextureInfo& destination,
                                   const void* data, size_t data_size,
                                   const TexelCopyBufferLayout& data_layout,
                                   const Extent3D& write_size);
inline void (*queue_release)(Queue queue);

inline void (*pass_draw)(RenderPassEncoder pass, uint32_t vertex_count, uint32_t instance_count,
                         uint32_t first_vertex, uint32_t first_instance);
// The base is added to each index: index 5 with base 100 reads vertex 105. Several meshes can thus
// share one buffer with indexes that start at 0.
inline void (*pass_draw_indexed)(RenderPassEncoder pass, uint32_t index_count,
                                 uint32_t instance_count, uint32_t first_index, int32_t base_vertex,
                                 uint32_t first_instance);
// Must come before encoder_finish; the pass is released separately.
inline void (*pass_end)(RenderPassEncoder pass);
// One offset for each binding with has_dynamic_offset, in the order of their binding numbers.
inline void (*pass_set_bind_group)(RenderPassEncoder pass, uint32_t group_index, BindGroup group,
                                   size_t dynamic_offset_count, const uint32_t* dynamic_offsets);
inline void (*pass_set_blend_constant)(RenderPassEncoder pass, const Color& color);
inline void (*pass_set_index_buffer)(RenderPassEncoder pass, Buffer buffer, IndexFormat format,
                                     uint64_t offset, uint64_t size);
inline void (*pass_set_pipeline)(RenderPassEncoder pass, RenderPipeline pipeline);
// In pixels, and wholly inside the attachment, or the pass becomes invalid.
inline void (*pass_set_scissor_rect)(RenderPassEncoder pass, uint32_t x, uint32_t y, uint32_t width,
                                     uint32_t height);
inline void (*pass_set_vertex_buffer)(RenderPassEncoder pass, uint32_t slot, Buffer buffer,
                                      uint64_t offset, uint64_t size);
// The depths lie between 0 and 1, the minimum not above the maximum.
inline void (*pass_set_viewport)(RenderPassEncoder pass, float x, float y, float width,
                                 float height, float min_depth, float max_depth);
inline void (*pass_release)(RenderPassEncoder pass);
inline void (*render_pipeline_release)(RenderPipeline render_pipeline);

inline void (*sampler_release)(Sampler sampler);

inline void (*shader_module_release)(ShaderModule shader_module);

inline void (*surface_configure)(Surface surface, const SurfaceConfiguration& config);
inline Status (*surface_get_capabilities)(Surface surface, Adapter adapter,
                                          SurfaceCapabilities& capabilities);
// The texture is good for one frame, until surface_present.
inline void (*surface_get_current_texture)(Surface surface, SurfaceTexture& surface_texture);
// Comes after the submit that draws into the current texture.
inline Status (*surface_present)(Surface surface);
inline void (*surface_unconfigure)(Surface surface);
inline void (*surface_release)(Surface surface);
inline void (*surface_capabilities_free_members)(SurfaceCapabilities surface_capabilities);

// With {} the view covers the whole texture in its own format.
inline TextureView (*texture_create_view)(Texture texture, const TextureViewDescriptor& descriptor);
inline void (*texture_destroy)(Texture texture);
inline void (*texture_release)(Texture texture);
inline void (*texture_view_release)(TextureView texture_view);

}  // namespace gpu
