#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "render/render_times.h"
#include "report/pulse.h"

// How fast the card's path runs: the figures of one phase, for the benchmark's report and for the
// short samples that are taken while somebody plays.

// What a phase changes in the picture, by number.
constexpr auto BENCH_VARIANTS = std::to_array<std::string_view>(
    {"full", "no_lamp_shadows", "no_sun_shadow", "raw_look", "rows_200", "relief_7",
     "simple_shadows", "faces_12", "sun_half", "weak"});

// Where the time of a frame went, in ms.
struct FrameCost {
    double frame = 0;  // all of it
    double game = 0;
    double picture = 0;
    double window = 0;
};

struct BenchAccumulator {
    uint32_t sector = 0;
    bool outdoor = false;
    size_t variant = 0;

    std::vector<float> frame_times{};  // ms
    FrameCost cost{};                  // of all frames
    StageTimes start{};                // when the phase began
    StageTimes latest{};
    std::array<double, STAGE_COUNT> stages{};  // ms, of all frames
    std::array<double, 4> counters{};          // same
    uint64_t skipped = 0;                      // frames that the card did not draw
    uint64_t resets = 0;                       // cards that failed
};

void bench_add_frame(BenchAccumulator& phase, const FrameCost& cost, const StageTimes& times);

PulsePayload bench_build_report(const BenchAccumulator& phase);

// The report file of that run, in a folder that exists. None where the game can keep no files.
std::optional<std::filesystem::path> bench_report_path(std::string_view run);

// Five seconds of every minute of play are measured.
struct PerfSample {
    double clock = 0;  // seconds since the last sample, or of the present one
    std::optional<BenchAccumulator> phase{};
};

// Once for each frame. Gives the figures when a sample is complete; one that another sector
// interrupts is dropped.
std::optional<PulsePayload> perf_detail_sample(PerfSample& sample, uint32_t sector, bool outdoor,
                                               FrameCost cost, const StageTimes& times);
