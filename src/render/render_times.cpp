/*
 * Measures a frame twice: the processor's stages by a running mark, the card's passes by stamps
 * that come back some frames later. A timed frame takes a free slot in pass_stamps_begin, ticks
 * off its passes in pass_stamps_of, has the stamps copied in pass_stamps_collect and asks for them
 * in pass_stamps_request. A later pass_stamps_read adds them to the times and frees the slot. The
 * calls must come in this order; where no slot was taken, the middle three do nothing.
 */
#include "render/render_times.h"

#include <algorithm>
#include <cstring>

#include "render/render_resources.h"

namespace {

using gpu::BufferUsage;

// In the order of the enum, which is how stages_tell pairs name and time. The check below compares
// only the counts, not the order.
constexpr auto STAGE_NAMES = std::to_array<std::string_view>(
    {"PREP", "SCENE", "UPLOAD", "HUD", "SHADOWS", "ACQUIRE", "ENCODE", "SUBMIT"});
constexpr auto PASS_NAMES = std::to_array<std::string_view>(
    {"G LAMPS", "G SUN", "G SURF", "G SCENE", "G GRADE", "G SCREEN"});
static_assert(STAGE_NAMES.size() == STAGE_COUNT && PASS_NAMES.size() == PASS_COUNT);
// A pair fills just 16 of these bytes, two stamps of 8 each.
constexpr size_t PAIR_STEP = 256;  // bytes from one pass to the next, as the card wants it
constexpr size_t SLOT_SIZE = PASS_COUNT * PAIR_STEP;
constexpr double WRAPPED = 1000;  // ms; a counter that began anew

double milliseconds(const std::byte* pair) {
    std::array<uint64_t, 2> stamps;  // nanoseconds
    std::memcpy(stamps.data(), pair, sizeof stamps);
    // Stamps that run backwards would wrap round to a huge number when subtracted unsigned, so
    // they count as 0. A gap of 2,500,000 gives 2.5 ms.
    return stamps[1] > stamps[0] ? double(stamps[1] - stamps[0]) * 1e-6 : 0;
}

void slot_add(const StampSlot& slot, const std::byte* bytes, StageTimes& times) {
    for (size_t pass = 0; pass < PASS_COUNT; ++pass) {
        // A pass that did not run was not resolved for this frame, so its bytes mean nothing here.
        // Its last time stays as it was.
        if (!slot.passes[pass]) continue;
        const double ms = milliseconds(bytes + pass * PAIR_STEP);
        if (ms >= WRAPPED) continue;
        times.card[pass] = ms;
        times.sums[pass] += ms;
    }
    // Once for each slot, even if some of its passes were skipped above.
    ++times.timed_frames;
}

}  // namespace

void stage_end(StageTimes& times, Stage stage) {
    const Instant now = instant_now();
    // Whatever happened since the stage before is charged to this one, so the stages have to end
    // in the order in which they run.
    times.cpu[size_t(stage)] = std::chrono::duration<double, std::milli>(now - times.mark).count();
    times.mark = now;
}

void stages_tell(const StageTimes& times, std::vector<StageTime>& out) {
    for (size_t i = 0; i < STAGE_COUNT; ++i) out.emplace_back(STAGE_NAMES[i], times.cpu[i]);
    for (size_t i = 0; i < PASS_COUNT; ++i) out.emplace_back(PASS_NAMES[i], times.card[i]);
}

PassStamps pass_stamps_make(const RenderDevice& card) {
    PassStamps out;
    if (!card.stamps) return out;
    out.queries = gpu::device_create_query_set(
        card.device,
        {.label = "passes", .type = gpu::QueryType::timestamp, .count = 2 * PASS_COUNT});
    out.resolved =
        gpu_buffer_make(card.device, BufferUsage::query_resolve | BufferUsage::copy_src, SLOT_SIZE);
    for (uint32_t i = 0; i < PASS_COUNT; ++i)
        out.writes[i] = {nullptr, out.queries, 2 * i, 2 * i + 1};
    for (StampSlot& slot : out.slots) {
        slot.buffer =
            gpu_buffer_make(card.device, BufferUsage::copy_dst | BufferUsage::map_read, SLOT_SIZE);
    }
    return out;
}

void pass_stamps_read(PassStamps& stamps, const RenderDevice& card, StageTimes& times) {
    if (!stamps.queries) return;
    // Lets requests that have been answered come to their end; without it a buffer might never
    // appear as mapped.
    gpu::instance_process_events(card.instance);
    for (StampSlot& slot : stamps.slots) {
        if (!slot.waiting) continue;
        const void* bytes = gpu::buffer_get_const_mapped_range(slot.buffer, 0, SLOT_SIZE);
        if (!bytes) continue;  // not yet
        slot_add(slot, static_cast<const std::byte*>(bytes), times);
        // The card cannot copy into a buffer that is still mapped, so this comes before the slot
        // is free again.
        gpu::buffer_unmap(slot.buffer);
        slot.waiting = false;
    }
}

void pass_stamps_begin(PassStamps& stamps) {
    const auto free = std::ranges::find(stamps.slots, false, &StampSlot::waiting);
    // With all slots waiting the frame goes untimed. The pointer leads into stamps.slots, so
    // `stamps` must stay where it is until pass_stamps_request.
    stamps.taken = stamps.queries && free != stamps.slots.end() ? &*free : nullptr;
    if (stamps.taken) stamps.taken->passes = {};
}

const gpu::PassTimestampWrites* pass_stamps_of(PassStamps& stamps, GpuPass pass) {
    if (!stamps.taken) return nullptr;
    // To ask is to promise that the pass runs: its two queries will be resolved.
    stamps.taken->passes[size_t(pass)] = true;
    return &stamps.writes[size_t(pass)];
}

void pass_stamps_collect(PassStamps& stamps, gpu::CommandEncoder encoder) {
    if (!stamps.taken) return;
    for (uint32_t pass = 0; pass < PASS_COUNT; ++pass) {
        if (stamps.taken->passes[pass])
            gpu::encoder_resolve_query_set(encoder, stamps.queries, 2 * pass, 2, stamps.resolved,
                                           pass * PAIR_STEP);
    }
    gpu::encoder_copy_buffer_to_buffer(encoder, stamps.resolved, 0, stamps.taken->buffer, 0,
                                       SLOT_SIZE);
}

void pass_stamps_request(PassStamps& stamps) {
    if (!stamps.taken) return;
    // Whoever reads looks for himself whether the buffer is there.
    const auto answer = [](gpu::MapAsyncStatus, gpu::Text, void*, void*) {};
    // Only after the submission, since a buffer with a pending request may not be used by
    // submitted work.
    gpu::buffer_map_async(stamps.taken->buffer, gpu::MapMode::read, 0, SLOT_SIZE,
                          {.callback = answer});
    stamps.taken->waiting = true;
    stamps.taken = nullptr;
}
