#pragma once

#include <expected>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/gpu.h"

// The first thing that went wrong on the card. The library writes it on threads of its own.
struct DeviceLostSlot {
    std::mutex mutex;
    std::optional<std::string> text;
};

// What the card calls itself, for reports.
struct CardNames {
    std::string card{};
    std::string kind{};  // "DiscreteGpu"
    std::string driver{};
    std::string driver_details{};
};

// The graphics card, opened for drawing.
struct RenderDevice {
    std::unique_ptr<DeviceLostSlot> lost{};  // dropped last: the others may still report
    gpu::Held<gpu::Instance> instance{};
    gpu::Held<gpu::Adapter> adapter{};
    gpu::Held<gpu::Device> device{};
    gpu::Held<gpu::Queue> queue{};
    gpu::Held<gpu::Surface> surface{};  // of the window, if there is one; gone before its device
    CardNames names{};
    std::string description{};          // "GeForce 9 (Vulkan)"
    bool software = false;              // a processor draws for want of a card
    bool stamps = false;                // passes can be timed
    gpu::TextureFormat colour_format = gpu::TextureFormat::rgba8unorm;  // of all colour targets
    std::vector<gpu::PresentMode> present_modes{};                      // that the window offers
};

// Without a window the pictures stay on the card. The error says why there is no renderer.
std::expected<RenderDevice, std::string> render_device_open(const GameWindow* window);

// A mistake in the use of the card is one too. The text stays for as long as the device.
std::optional<std::string> render_device_lost_reason(const RenderDevice& device);

// Notes it as lost, unless something went wrong before.
void render_device_fail(const RenderDevice& device, const std::string& reason);
