#pragma once

#include <atomic>
#include <expected>
#include <string>

#include "platform/webgpu.h"
#include "platform/window.h"

// The graphics library, opened while the program runs: without it, or without a card, the game
// still draws, with the processor. Its own functions do the rest: gpu::create_instance and so on.

namespace gpu {

void release(Adapter adapter);
void release(BindGroup group);
void release(BindGroupLayout layout);
void release(Buffer buffer);
void release(CommandBuffer commands);
void release(CommandEncoder encoder);
void release(Device device);
void release(Instance instance);
void release(PipelineLayout layout);
void release(QuerySet queries);
void release(Queue queue);
void release(RenderPassEncoder pass);
void release(RenderPipeline pipeline);
void release(Sampler sampler);
void release(ShaderModule shader);
void release(Surface surface);
void release(Texture texture);
void release(TextureView view);

// A handle that is released when dropped, and otherwise used like the handle itself.
template <class Handle>
class Held {
public:
    Held(Handle handle = nullptr) : handle_(handle) {}
    Held(Held&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}
    Held& operator=(Held&& other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~Held() {
        if (handle_) release(handle_);
    }
    operator Handle() const& { return handle_; }
    operator Handle() && = delete;  // it would be released before its use

private:
    Handle handle_;
};

}  // namespace gpu

// Fills the functions of the namespace gpu. The error is the system's text.
std::expected<void, std::string> gpu_load();

// Makes the next instance find the software driver, where one is installed and no driver was
// chosen from outside. False: there is none.
bool gpu_take_software_driver();

// What the library draws into to fill a window. Drop it before the window.
std::expected<gpu::Held<gpu::Surface>, std::string> gpu_surface(gpu::Instance instance,
                                                                const GameWindow& window);

// Handles the library's events until one of them sets the flag. False: the limit, in seconds, was
// over first. Most answers always come in the end.
constexpr double GPU_WAITS = 86400;
bool gpu_wait(gpu::Instance instance, const std::atomic<bool>& done, double limit = GPU_WAITS);
