#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "base/instants.h"
#include "base/tables.h"
#include "gfx/view.h"
#include "render/render_device.h"

// How long the stages of a frame take the processor, and its passes the card.

enum class Stage : uint8_t { prep, scene, upload, hud, shadows, acquire, encode, submit };
constexpr size_t STAGE_COUNT = ENUM_SIZE<Stage>;

enum class GpuPass : uint8_t { lamps, sun, surfaces, scene, grade, present };
constexpr size_t PASS_COUNT = ENUM_SIZE<GpuPass>;

// Never set back: readers compare two readings.
struct StageTimes {
    std::array<double, STAGE_COUNT> cpu{};  // ms, of the last frame
    std::array<double, PASS_COUNT> card{};  // ms, of the last frame that the card has timed
    std::array<double, PASS_COUNT> sums{};  // ms, of all of them
    uint64_t timed_frames = 0;
    size_t shadow_faces = 0;  // counts of the last frame
    size_t draws = 0;
    size_t sprite_vertices = 0;
    size_t lights = 0;
    Instant mark{};  // end of the last stage
};

// Gives the time since the last end to that stage.
void stage_end(StageTimes& times, Stage stage);

// Appends all of them by name, first the processor's.
void stages_tell(const StageTimes& times, std::vector<StageTime>& out);

// --- The card's stamps at the begin and end of each pass

struct StampSlot {
    gpu::Held<gpu::Buffer> buffer{};
    std::array<bool, PASS_COUNT> passes{};  // that ran in its frame
    bool waiting = false;                   // for the card
};

struct PassStamps {
    gpu::Held<gpu::QuerySet> queries{};
    gpu::Held<gpu::Buffer> resolved{};
    std::array<gpu::PassTimestampWrites, PASS_COUNT> writes{};
    std::array<StampSlot, 3> slots{};
    StampSlot* taken = nullptr;  // by the frame that is being recorded
};

// Without a set of queries where the card gives no stamps.
PassStamps pass_stamps_make(const RenderDevice& card);

// Adds the times that have come back. Never waits.
void pass_stamps_read(PassStamps& stamps, const RenderDevice& card, StageTimes& times);

// Times the next frame, if a slot is free.
void pass_stamps_begin(PassStamps& stamps);

// For the description of that pass, which runs in this frame; null when it is not timed.
const gpu::PassTimestampWrites* pass_stamps_of(PassStamps& stamps, GpuPass pass);

// After the last pass of the frame, and after its submission.
void pass_stamps_collect(PassStamps& stamps, gpu::CommandEncoder encoder);
void pass_stamps_request(PassStamps& stamps);
