/*
 * Checks the graphics device without a window: that a picture can be painted and read back, that
 * errors are reported, and that the shader builds with its pipelines. The fixture opens a new
 * device for each test and skips the test if none can be had.
 */
#include "render/render_device.h"

#include <gtest/gtest.h>

#include "render/render_resources.h"

namespace {

// The pass draws nothing: clearing on load paints the picture and storing keeps it. The pass must
// end before the encoder is finished.
void picture_clear(const RenderDevice& card, gpu::TextureView view, gpu::Color colour) {
    const gpu::Held<gpu::CommandEncoder> encoder =
        gpu::device_create_command_encoder(card.device, {});
    const gpu::RenderPassColorAttachment target[] = {
        {.view = view,
         .load_op = gpu::LoadOp::clear,
         .store_op = gpu::StoreOp::store,
         .clear_value = colour}
    };
    const gpu::Held<gpu::RenderPassEncoder> pass =
        gpu::encoder_begin_render_pass(encoder, {.color_attachments = target});
    gpu::pass_end(pass);
    const gpu::Held<gpu::CommandBuffer> commands = gpu::encoder_finish(encoder, {});
    const gpu::CommandBuffer list[] = {commands};
    gpu::queue_submit(card.queue, 1, list);
}

class RenderDeviceTest : public testing::Test {
protected:
    void SetUp() override {
        auto opened = render_device_open(nullptr);
        if (!opened) GTEST_SKIP() << opened.error();  // not even the software driver is here
        card = std::move(*opened);
    }

    RenderDevice card{};
};

}  // namespace

TEST_F(RenderDeviceTest, DrawsWithoutAWindow) {
    // A row of 70 pixels has 280 bytes, not a multiple of the 256 that WebGPU asks for in such
    // copies, so padding must not show up among the 140 pixels.
    const Picture picture = gpu_target_make(card.device, 70, 2, card.colour_format);
    picture_clear(card, picture.view, {1, 0.5, 0, 1});
    const auto pixels = gpu_texture_read(card, picture.texture, 70, 2);
    ASSERT_TRUE(pixels) << pixels.error();
    EXPECT_EQ(*pixels, std::vector<uint32_t>(140, 0xFF8000));
    EXPECT_FALSE(render_device_lost_reason(card));
}

TEST_F(RenderDeviceTest, TellsWhatWasWrong) {
    const gpu::Held<gpu::Buffer> buffer =
        gpu_buffer_make(card.device, gpu::BufferUsage::vertex, 64);
    // The buffer was made for vertices only, so writing to it is an error, and the reason must
    // name the usage it lacks.
    gpu::queue_write_buffer(card.queue, buffer, 0, "no target", 8);
    // Events are processed first, so that the error has been delivered when the reason is read.
    gpu::instance_process_events(card.instance);
    EXPECT_NE(render_device_lost_reason(card).value_or("").find("CopyDst"), std::string::npos);
}

TEST_F(RenderDeviceTest, TheShaderFitsItsPipelines) {
    for (const bool software : {false, true}) {
        card.software = software;  // cards have pipelines of their own
        for (const uint32_t samples : {1, 4}) {
            RenderPipelines pipelines = render_pipelines_begin(card, samples);
            render_pipelines_finish(card, pipelines);
            EXPECT_EQ(render_device_lost_reason(card).value_or(""), "") << software << samples;
        }
    }
}
