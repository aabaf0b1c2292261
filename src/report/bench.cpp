/*
 * Sums the costs of frames in a BenchAccumulator and turns them into a report of averages and
 * percentiles. Processor times and counters are added frame by frame, while the card's times
 * arrive as running totals, of which only the first and the latest are kept and subtracted. The
 * sampler for normal play drives the same two steps: it waits, opens a phase, feeds it frames and
 * hands out the report once enough time is measured.
 */
#include "report/bench.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <system_error>

#include "base/json.h"
#include "platform/files.h"

namespace {

// The names follow the order of `StageTimes::cpu`; the assertion below checks only how many there
// are, so a swapped pair would go unnoticed.
constexpr auto STAGE_KEYS = std::to_array<std::string_view>(
    {"prep", "scene", "upload", "hud", "shadows", "acquire", "encode", "submit"});
constexpr auto PASS_KEYS = std::to_array<std::string_view>(
    {"lamp_shadows", "sun_shadows", "surfaces", "scene", "grade", "screen"});
static_assert(STAGE_KEYS.size() == STAGE_COUNT && PASS_KEYS.size() == PASS_COUNT);
// In the order in which `bench_add_frame` lists its counters.
constexpr std::array<std::string_view, 4> COUNTER_KEYS{"faces", "models", "sprites", "lights"};
constexpr double SAMPLE_PAUSE = 60;  // seconds
constexpr double SAMPLE_LENGTH = 5;
constexpr double LONGEST_FRAME = 250;  // ms

// 16.6666 becomes 16.67. A value that is not finite comes out as null, through `pulse_number`.
std::string hundredths(double value) {
    return pulse_number(std::round(value * 100) / 100);
}

// Divides each sum by `frames`, which must not be 0; callers pass at least 1.
template <size_t COUNT>
std::string object_of(const std::array<std::string_view, COUNT>& keys,
                      const std::array<double, COUNT>& sums, double frames) {
    PulsePayload values;
    for (size_t i = 0; i < COUNT; ++i) values[std::string(keys[i])] = hundredths(sums[i] / frames);
    return pulse_object(values);
}

void rates_tell(const BenchAccumulator& phase, PulsePayload& out) {
    std::vector<float> sorted = phase.frame_times;
    std::ranges::sort(sorted);
    // The nearest entry of the sorted list: with 201 frames, 0.99 gives index 198. The check for
    // an empty list must come first, since size() - 1 would wrap around.
    const auto at = [&](double part) {
        return sorted.empty() ? 0.0 : sorted[size_t(std::round(part * double(sorted.size() - 1)))];
    };
    // Without frames this is 0 / 0, not a number.
    const double mean = phase.cost.frame / double(sorted.size());
    out["frames"] = std::to_string(sorted.size());
    out["fps"] = sorted.empty() ? "0" : hundredths(1000 / mean);
    out["ms"] = hundredths(mean);  // null without frames
    out["p50"] = hundredths(at(0.5));
    out["p90"] = hundredths(at(0.9));
    out["p99"] = hundredths(at(0.99));
    // Taken from the 99th percentile alone: 20 ms there gives 50. The lower bound keeps the
    // division finite.
    out["low1_fps"] = hundredths(1000 / std::max(at(0.99), 0.01));
}

// Averages over the frames that the card has timed, which need not be as many as the frames added.
void card_tell(const BenchAccumulator& phase, PulsePayload& out) {
    const uint64_t timed = phase.latest.timed_frames - phase.start.timed_frames;
    std::array<double, PASS_COUNT> sums;
    std::ranges::transform(phase.latest.sums, phase.start.sums, sums.begin(), std::minus{});
    // At least 1, so that a phase without timed frames does not divide by 0.
    const double frames = double(std::max<uint64_t>(timed, 1));
    out["gpu"] = object_of(PASS_KEYS, sums, frames);
    out["gpu_total_ms"] = hundredths(std::accumulate(sums.begin(), sums.end(), 0.0) / frames);
    out["gpu_samples"] = std::to_string(timed);
}

}  // namespace

// If the count of timed frames falls, the card's figures cover only what came after; the sums of
// the processor's times go on.
void bench_add_frame(BenchAccumulator& phase, const FrameCost& cost, const StageTimes& times) {
    // A renderer that was made anew counts from 0.
    if (times.timed_frames < phase.latest.timed_frames) phase.start = {};
    phase.frame_times.push_back(float(cost.frame));
    phase.cost.frame += cost.frame;
    phase.cost.game += cost.game;
    phase.cost.picture += cost.picture;
    phase.cost.window += cost.window;
    for (size_t i = 0; i < STAGE_COUNT; ++i) phase.stages[i] += times.cpu[i];
    const std::array<size_t, 4> counters{times.shadow_faces, times.draws, times.sprite_vertices,
                                         times.lights};
    for (size_t i = 0; i < counters.size(); ++i) phase.counters[i] += double(counters[i]);
    phase.latest = times;
}

// Each value is stored as finished JSON text, so strings need `json_quoted` and numbers do not.
// `variant` must be a valid index into BENCH_VARIANTS.
PulsePayload bench_build_report(const BenchAccumulator& phase) {
    const std::string_view variant = BENCH_VARIANTS[phase.variant];
    const double frames = double(std::max<size_t>(phase.frame_times.size(), 1));
    PulsePayload out;
    out["phase"] = json_quoted(fmt::format("s{}_{}", phase.sector, variant));
    out["stage"] = std::to_string(phase.sector);
    out["variant"] = json_quoted(variant);
    out["outdoor"] = phase.outdoor ? "true" : "false";
    rates_tell(phase, out);
    out["game_ms"] = hundredths(phase.cost.game / frames);
    out["picture_cpu_ms"] = hundredths(phase.cost.picture / frames);
    out["window_ms"] = hundredths(phase.cost.window / frames);
    out["cpu"] = object_of(STAGE_KEYS, phase.stages, frames);
    card_tell(phase, out);
    out["scene"] = object_of(COUNTER_KEYS, phase.counters, frames);
    out["skipped"] = std::to_string(phase.skipped);
    out["resets"] = std::to_string(phase.resets);
    return out;
}

std::optional<std::filesystem::path> bench_report_path(std::string_view run) {
    const auto folder = data_folder_path();
    if (!folder) return {};
    std::error_code error;
    // With an error code it does not throw on a failed call, and a folder that is already there is
    // no error.
    std::filesystem::create_directories(*folder, error);
    if (error) return {};
    return *folder / fmt::format("bench-{}.json", run);
}

// Alternates between a pause of 60 seconds without a phase and a phase of 5 seconds.
std::optional<PulsePayload> perf_detail_sample(PerfSample& sample, uint32_t sector, bool outdoor,
                                               FrameCost cost, const StageTimes& times) {
    // A stall of 3 seconds counts as 0.25, in the clock as well as in the report, so one hitch
    // cannot use up a sample.
    cost.frame = std::min(cost.frame, LONGEST_FRAME);
    sample.clock += cost.frame / 1000;
    if (!sample.phase) {
        // The frame that ends the pause only opens the phase and is not measured. Its times become
        // the starting point from which the card's totals are subtracted, and the clock starts
        // again at 0.
        if (sample.clock >= SAMPLE_PAUSE)
            sample = {
                .phase = BenchAccumulator{
                                          .sector = sector, .outdoor = outdoor, .start = times, .latest = times}
            };
        return {};
    }
    // Figures of two sectors must not mix. The reset also starts a whole new pause.
    if (sample.phase->sector != sector) {
        sample = {};
        return {};
    }
    bench_add_frame(*sample.phase, cost, times);
    if (sample.clock < SAMPLE_LENGTH) return {};
    const PulsePayload report = bench_build_report(*sample.phase);
    sample = {};
    return report;
}
