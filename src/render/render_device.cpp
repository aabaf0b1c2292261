/*
 * Opens the card step by step: library, instance, surface, adapter, then device and queue, and
 * last a check that the window can be drawn into. The library answers through callbacks, so a
 * request puts an Answer on the stack and waits with gpu_wait until it is filled. Failures on the
 * way come back as error texts. Later ones reach the DeviceLostSlot through the two report
 * callbacks, where the first text stays, and render_device_lost_reason reads it from there.
 */
#include "render/render_device.h"

#include <fmt/format.h>

#include "platform/system.h"

namespace {

constexpr size_t REASON_LENGTH = 400;
constexpr uint32_t INTEL = 0x8086;

// An answer that the library gives later, through a callback.
template <class Handle>
struct Answer {
    gpu::Held<Handle> handle{};
    std::string message{};
    // Set last by answer_take: once the waiting thread sees it, the handle and the message are
    // complete.
    std::atomic<bool> done = false;
};

// Runs when the library answers. The status is not looked at: a failed request shows by its empty
// handle, and the message says why. The text is copied, since the library's own need not outlast
// the callback.
template <class Handle, class Status>
void answer_take(Status, Handle handle, gpu::Text message, void* answer, void*) {
    auto& taken = *static_cast<Answer<Handle>*>(answer);
    taken.handle = handle;
    taken.message = message.view();
    taken.done = true;
}

// Characters, not bytes: what continues one begins with the bits 10.
std::string text_cut(std::string text, size_t characters) {
    size_t seen = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool starts = (text[i] & 0xC0) != 0x80;
        // Counts only bytes that begin a character and cuts in front of the first one too many, so
        // no character is split. "aéb" cut to 2 characters counts a and é, skips the second byte
        // of é and stops at b, byte 3: "aé" is left.
        if (starts && seen++ == characters) return text.substr(0, i);
    }
    return text;
}

void slot_fill(void* slot, const std::string& text) {
    auto& lost = *static_cast<DeviceLostSlot*>(slot);
    const std::lock_guard lock(lost.mutex);
    // The first text stays, because later errors tend to follow from it. The callbacks can come on
    // other threads, hence the lock.
    if (!lost.text) lost.text = text_cut(text, REASON_LENGTH);
}

void report_device_lost(const gpu::Device*, gpu::DeviceLostReason reason, gpu::Text message,
                        void* slot, void*) {
    const bool destroyed = reason == gpu::DeviceLostReason::destroyed;
    slot_fill(slot, fmt::format("device lost ({}): {}", destroyed ? "Destroyed" : "Unknown",
                                message.view()));
}

// An error that nothing else catches lands in the same slot as a loss, so renderer_draw_frame
// draws nothing after one.
void report_gpu_error(const gpu::Device*, gpu::ErrorType type, gpu::Text message, void* slot,
                      void*) {
    const bool memory = type == gpu::ErrorType::out_of_memory;
    slot_fill(slot, memory ? "Out of Memory" : std::string(message.view()));
}

// Instance, surface and adapter.
std::expected<void, std::string> adapter_find(RenderDevice& card, const GameWindow* window) {
    // render_device_open can call this twice, the second time with the software driver. The old
    // surface has to go before the instance it came from is replaced.
    card.surface = {};
    card.instance = gpu::create_instance({});
    if (window) {
        auto surface = gpu_surface(card.instance, *window);
        if (!surface) return std::unexpected(surface.error());
        card.surface = std::move(*surface);
    }
    Answer<gpu::Adapter> answer;
    gpu::instance_request_adapter(
        card.instance,
        {.power_preference = gpu::PowerPreference::high_performance,
         .backend_type = gpu::BackendType::vulkan,
         .compatible_surface = card.surface},
        {.callback = answer_take<gpu::Adapter, gpu::RequestAdapterStatus>, .userdata1 = &answer});
    gpu_wait(card.instance, answer.done);
    if (!answer.handle) return std::unexpected("no GPU adapter: " + answer.message);
    card.adapter = std::move(answer.handle);
    return {};
}

std::string_view kind_name(gpu::AdapterType kind) {
    switch (kind) {
        case gpu::AdapterType::discrete_gpu:
            return "DiscreteGpu";
        case gpu::AdapterType::integrated_gpu:
            return "IntegratedGpu";
        case gpu::AdapterType::cpu:
            return "Cpu";
        default:
            return "Other";
    }
}

void adapter_describe(RenderDevice& card) {
    gpu::AdapterInfo info;
    gpu::adapter_get_info(card.adapter, info);
    card.names = {.card = std::string(info.device.view()),
                  .kind = std::string(kind_name(info.adapter_type)),
                  .driver = std::string(info.vendor.view()),
                  .driver_details = std::string(info.description.view())};
    card.description = fmt::format("{} (Vulkan)", info.device.view());
    card.software = info.adapter_type == gpu::AdapterType::cpu;
    // On cards of this maker reading the times costs more than it tells.
    const bool wanted = info.vendor_id != INTEL || environment("VANTRELL_STAMPS") == "1";
    // VANTRELL_STAMPS set to 1 brings the timing back on that maker's cards; VANTRELL_NO_STAMPS
    // set to 1 turns it off on all. The feature has to be there as well, since device_open then
    // requires it and a request for a missing feature fails.
    card.stamps = wanted && environment("VANTRELL_NO_STAMPS") != "1" &&
                  gpu::adapter_has_feature(card.adapter, gpu::FeatureName::timestamp_query);
    gpu::adapter_info_free_members(info);
}

std::expected<void, std::string> device_open(RenderDevice& card) {
    const gpu::FeatureName stamps[] = {gpu::FeatureName::timestamp_query};
    // The callbacks keep the slot's address for as long as the device lives. The slot is on the
    // heap behind a unique_ptr, so the address still holds when the RenderDevice is moved.
    gpu::DeviceDescriptor wanted{
        .device_lost_callback_info = {.callback = report_device_lost, .userdata1 = card.lost.get()},
        .uncaptured_error_callback_info = {.callback = report_gpu_error,
                                      .userdata1 = card.lost.get()                                }
    };
    if (card.stamps) wanted.required_features = stamps;
    // A processor would ask at every number that the shader reads whether it is there: a fifth of
    // the time. All that the shader counts with is checked before it is sent.
    const char* const unasked[] = {"disable_robustness"};
    const gpu::Toggles toggles{.enabled = unasked};
    if (card.software) wanted.next = &toggles.chain;
    Answer<gpu::Device> answer;
    gpu::adapter_request_device(
        card.adapter, wanted,
        {.callback = answer_take<gpu::Device, gpu::RequestDeviceStatus>, .userdata1 = &answer});
    gpu_wait(card.instance, answer.done);
    if (!answer.handle) return std::unexpected("request_device: " + answer.message);
    card.device = std::move(answer.handle);
    card.queue = gpu::device_get_queue(card.device);
    return {};
}

// The shader writes finished colours: the format must not encode them once more.
gpu::TextureFormat without_srgb(gpu::TextureFormat format) {
    if (format == gpu::TextureFormat::rgba8unorm_srgb) return gpu::TextureFormat::rgba8unorm;
    if (format == gpu::TextureFormat::bgra8unorm_srgb) return gpu::TextureFormat::bgra8unorm;
    return format;
}

std::expected<void, std::string> surface_check(RenderDevice& card) {
    gpu::SurfaceCapabilities offered;
    gpu::surface_get_capabilities(card.surface, card.adapter, offered);
    const bool usable = offered.formats.count > 0 && offered.present_modes.count > 0;
    if (usable) card.colour_format = without_srgb(*offered.formats.begin());
    card.present_modes.assign(offered.present_modes.begin(), offered.present_modes.end());
    gpu::surface_capabilities_free_members(offered);
    // Judged only now, so that the lists are freed on both ways out; the format and the modes were
    // copied before.
    if (!usable) return std::unexpected("the GPU cannot draw into this window");
    return {};
}

}  // namespace

std::expected<RenderDevice, std::string> render_device_open(const GameWindow* window) {
    if (auto loaded = gpu_load(); !loaded) return std::unexpected(loaded.error());
    RenderDevice card{.lost = std::make_unique<DeviceLostSlot>()};
    auto found = adapter_find(card, window);
    if (!found && gpu_take_software_driver()) found = adapter_find(card, window);
    if (!found) return std::unexpected(found.error());
    // Comes before device_open, which picks features and toggles by card.stamps and card.software.
    adapter_describe(card);
    if (auto opened = device_open(card); !opened) return std::unexpected(opened.error());
    if (card.surface) {
        if (auto checked = surface_check(card); !checked) return std::unexpected(checked.error());
    }
    return card;
}

std::optional<std::string> render_device_lost_reason(const RenderDevice& device) {
    const std::lock_guard lock(device.lost->mutex);
    return device.lost->text;
}

void render_device_fail(const RenderDevice& device, const std::string& reason) {
    slot_fill(device.lost.get(), reason);
}
