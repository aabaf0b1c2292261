/*
 * Opens the WebGPU library at run time and gives the program typed access to it. gpu_load must
 * succeed first, since it fills the function pointers of the namespace gpu that the surface,
 * waiting and release functions call through. gpu_take_software_driver touches only the
 * environment and has to run before the instance it is meant for is made. gpu_surface ties an
 * instance to a window, gpu_wait drives the instance's events until an answer arrives, and the
 * release overloads let gpu::Held give back its handle.
 */
#include "platform/gpu.h"

#include <dlfcn.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "platform/files.h"

namespace {

// The manifest of SwiftShader, a Vulkan driver that runs on the processor. No other place is
// looked at.
constexpr auto SOFTWARE_DRIVER = "/usr/lib/chromium/vk_swiftshader_icd.json";

// Gives the name of a function that the library lacks, if there is one.
const char* functions_load(void* library) {
    // A miss does not end the search, and each one overwrites the one before, so the last missing
    // name in the list is given: without wgpuAdapterRelease and wgpuQueueRelease, it is
    // wgpuQueueRelease. The pointers that were found are set all the same.
    const char* missing = nullptr;
    const auto load = [&](const char* name, auto*& function) {
        // dlsym gives an untyped address. The cast takes its type from the variable passed in, so
        // each pointer gets the signature of its own declaration.
        function =
            reinterpret_cast<std::remove_reference_t<decltype(function)>>(dlsym(library, name));
        if (!function) missing = name;
    };
    // Text and variable must belong together on each line. The compiler cannot check the pair: a
    // mismatch would load without complaint and then call a function with the wrong arguments.
    load("wgpuCreateInstance", gpu::create_instance);
    load("wgpuAdapterGetInfo", gpu::adapter_get_info);
    load("wgpuAdapterGetLimits", gpu::adapter_get_limits);
    load("wgpuAdapterHasFeature", gpu::adapter_has_feature);
    load("wgpuAdapterRequestDevice", gpu::adapter_request_device);
    load("wgpuAdapterRelease", gpu::adapter_release);
    load("wgpuAdapterInfoFreeMembers", gpu::adapter_info_free_members);
    load("wgpuBindGroupRelease", gpu::bind_group_release);
    load("wgpuBindGroupLayoutRelease", gpu::bind_group_layout_release);
    load("wgpuBufferDestroy", gpu::buffer_destroy);
    load("wgpuBufferGetConstMappedRange", gpu::buffer_get_const_mapped_range);
    load("wgpuBufferGetMappedRange", gpu::buffer_get_mapped_range);
    load("wgpuBufferMapAsync", gpu::buffer_map_async);
    load("wgpuBufferUnmap", gpu::buffer_unmap);
    load("wgpuBufferRelease", gpu::buffer_release);
    load("wgpuCommandBufferRelease", gpu::command_buffer_release);
    load("wgpuCommandEncoderBeginRenderPass", gpu::encoder_begin_render_pass);
    load("wgpuCommandEncoderCopyBufferToBuffer", gpu::encoder_copy_buffer_to_buffer);
    load("wgpuCommandEncoderCopyBufferToTexture", gpu::encoder_copy_buffer_to_texture);
    load("wgpuCommandEncoderCopyTextureToBuffer", gpu::encoder_copy_texture_to_buffer);
    load("wgpuCommandEncoderCopyTextureToTexture", gpu::encoder_copy_texture_to_texture);
    load("wgpuCommandEncoderFinish", gpu::encoder_finish);
    load("wgpuCommandEncoderResolveQuerySet", gpu::encoder_resolve_query_set);
    load("wgpuCommandEncoderWriteTimestamp", gpu::encoder_write_timestamp);
    load("wgpuCommandEncoderRelease", gpu::encoder_release);
    load("wgpuDeviceCreateBindGroup", gpu::device_create_bind_group);
    load("wgpuDeviceCreateBindGroupLayout", gpu::device_create_bind_group_layout);
    load("wgpuDeviceCreateBuffer", gpu::device_create_buffer);
    load("wgpuDeviceCreateCommandEncoder", gpu::device_create_command_encoder);
    load("wgpuDeviceCreatePipelineLayout", gpu::device_create_pipeline_layout);
    load("wgpuDeviceCreateQuerySet", gpu::device_create_query_set);
    load("wgpuDeviceCreateRenderPipeline", gpu::device_create_render_pipeline);
    load("wgpuDeviceCreateRenderPipelineAsync", gpu::device_create_render_pipeline_async);
    load("wgpuDeviceCreateSampler", gpu::device_create_sampler);
    load("wgpuDeviceCreateShaderModule", gpu::device_create_shader_module);
    load("wgpuDeviceCreateTexture", gpu::device_create_texture);
    load("wgpuDeviceForceLoss", gpu::device_force_loss);
    load("wgpuDeviceGetLimits", gpu::device_get_limits);
    load("wgpuDeviceGetQueue", gpu::device_get_queue);
    load("wgpuDeviceHasFeature", gpu::device_has_feature);
    load("wgpuDeviceRelease", gpu::device_release);
    load("wgpuInstanceCreateSurface", gpu::instance_create_surface);
    load("wgpuInstanceProcessEvents", gpu::instance_process_events);
    load("wgpuInstanceRequestAdapter", gpu::instance_request_adapter);
    load("wgpuInstanceRelease", gpu::instance_release);
    load("wgpuPipelineLayoutRelease", gpu::pipeline_layout_release);
    load("wgpuQuerySetDestroy", gpu::query_set_destroy);
    load("wgpuQuerySetRelease", gpu::query_set_release);
    load("wgpuQueueOnSubmittedWorkDone", gpu::queue_on_submitted_work_done);
    load("wgpuQueueSubmit", gpu::queue_submit);
    load("wgpuQueueWriteBuffer", gpu::queue_write_buffer);
    load("wgpuQueueWriteTexture", gpu::queue_write_texture);
    load("wgpuQueueRelease", gpu::queue_release);
    load("wgpuRenderPassEncoderDraw", gpu::pass_draw);
    load("wgpuRenderPassEncoderDrawIndexed", gpu::pass_draw_indexed);
    load("wgpuRenderPassEncoderEnd", gpu::pass_end);
    load("wgpuRenderPassEncoderSetBindGroup", gpu::pass_set_bind_group);
    load("wgpuRenderPassEncoderSetBlendConstant", gpu::pass_set_blend_constant);
    load("wgpuRenderPassEncoderSetIndexBuffer", gpu::pass_set_index_buffer);
    load("wgpuRenderPassEncoderSetPipeline", gpu::pass_set_pipeline);
    load("wgpuRenderPassEncoderSetScissorRect", gpu::pass_set_scissor_rect);
    load("wgpuRenderPassEncoderSetVertexBuffer", gpu::pass_set_vertex_buffer);
    load("wgpuRenderPassEncoderSetViewport", gpu::pass_set_viewport);
    load("wgpuRenderPassEncoderRelease", gpu::pass_release);
    load("wgpuRenderPipelineRelease", gpu::render_pipeline_release);
    load("wgpuSamplerRelease", gpu::sampler_release);
    load("wgpuShaderModuleRelease", gpu::shader_module_release);
    load("wgpuSurfaceConfigure", gpu::surface_configure);
    load("wgpuSurfaceGetCapabilities", gpu::surface_get_capabilities);
    load("wgpuSurfaceGetCurrentTexture", gpu::surface_get_current_texture);
    load("wgpuSurfacePresent", gpu::surface_present);
    load("wgpuSurfaceUnconfigure", gpu::surface_unconfigure);
    load("wgpuSurfaceRelease", gpu::surface_release);
    load("wgpuSurfaceCapabilitiesFreeMembers", gpu::surface_capabilities_free_members);
    load("wgpuTextureCreateView", gpu::texture_create_view);
    load("wgpuTextureDestroy", gpu::texture_destroy);
    load("wgpuTextureRelease", gpu::texture_release);
    load("wgpuTextureViewRelease", gpu::texture_view_release);
    return missing;
}

}  // namespace

// After a success, later calls return at once. After a failure the flag stays false, so the next
// call tries the whole load again.
std::expected<void, std::string> gpu_load() {
    static bool loaded = false;
    if (loaded) return {};
    // Nothing is linked against it: it carries copies of other libraries that would clash with
    // ours.
    const std::filesystem::path path = program_folder().value_or("") / "libwebgpu_wrapper.so";
    // With the program's folder unknown, the path is the bare file name, and dlopen then searches
    // the system's library folders. RTLD_LOCAL keeps the library's symbols from being used by
    // libraries loaded later.
    void* library = dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (!library) return std::unexpected(dlerror());
    // One lacking function fails the whole load, so after a success callers need not test the
    // pointers before use.
    if (const char* missing = functions_load(library))
        return std::unexpected(path.string() + " lacks " + missing);
    loaded = true;
    return {};
}

// The Vulkan loader reads VK_ICD_FILENAMES to find its drivers. A value already there wins, even
// an empty one. A second call therefore gives false, since the first has set the variable.
bool gpu_take_software_driver() {
    if (std::getenv("VK_ICD_FILENAMES") || !std::filesystem::exists(SOFTWARE_DRIVER)) return false;
    return setenv("VK_ICD_FILENAMES", SOFTWARE_DRIVER, 0) == 0;
}

std::expected<gpu::Held<gpu::Surface>, std::string> gpu_surface(gpu::Instance instance,
                                                                const GameWindow& window) {
    const auto native = window_native(window);
    if (!native) return std::unexpected("the underlying handle is not available");
    // Both descriptions are filled, but only the one chosen below is passed on, so the fields for
    // the other window system do not matter. They are locals and last until the call returns.
    const gpu::SurfaceSourceXlibWindow x11{.display = native->display, .window = native->window};
    const gpu::SurfaceSourceWaylandSurface wayland{.display = native->display,
                                                   .surface = native->surface};
    gpu::Held<gpu::Surface> surface = gpu::instance_create_surface(
        instance, {.next = native->wayland ? &wayland.chain : &x11.chain});
    // A null handle makes an empty Held, which this test catches. There is nothing to release
    // then.
    if (!surface) return std::unexpected("the GPU library knows no such window");
    return surface;
}

// Handles events at least once, even with a limit of zero. False cancels nothing: the answer may
// still come in a later round of events, so the flag and whatever else its callback writes to must
// live on.
bool gpu_wait(gpu::Instance instance, const std::atomic<bool>& done, double limit) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(limit);
    while (true) {
        gpu::instance_process_events(instance);
        // Tested before the clock, so an answer from the last round counts even when the limit has
        // just passed.
        if (done) return true;
        if (std::chrono::steady_clock::now() > end) return false;
        // Leaves the processor free between rounds. A limit of 0.01 seconds allows about 100
        // rounds at most.
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
}

namespace gpu {

// Held calls release with its handle, and the handle's type picks the overload, so a new handle
// type needs its own overload as well as its line in functions_load. Held skips a null handle
// before it gets here.
void release(Adapter adapter) {
    adapter_release(adapter);
}
void release(BindGroup group) {
    bind_group_release(group);
}
void release(BindGroupLayout layout) {
    bind_group_layout_release(layout);
}
// Gives up one reference. buffer_destroy is the separate call that ends the buffer's memory.
void release(Buffer buffer) {
    buffer_release(buffer);
}
// Submitting commands does not release them, so the handle still has to be given back.
void release(CommandBuffer commands) {
    command_buffer_release(commands);
}
void release(CommandEncoder encoder) {
    encoder_release(encoder);
}
void release(Device device) {
    device_release(device);
}
void release(Instance instance) {
    instance_release(instance);
}
void release(PipelineLayout layout) {
    pipeline_layout_release(layout);
}
void release(QuerySet queries) {
    query_set_release(queries);
}
// device_get_queue hands out a reference of its own, so a queue is released apart from its device.
void release(Queue queue) {
    queue_release(queue);
}
// pass_end only closes the recording; the handle is given back here.
void release(RenderPassEncoder pass) {
    pass_release(pass);
}
void release(RenderPipeline pipeline) {
    render_pipeline_release(pipeline);
}
void release(Sampler sampler) {
    sampler_release(sampler);
}
void release(ShaderModule shader) {
    shader_module_release(shader);
}
void release(Surface surface) {
    surface_release(surface);
}
void release(Texture texture) {
    texture_release(texture);
}
void release(TextureView view) {
    texture_view_release(view);
}

}  // namespace gpu
