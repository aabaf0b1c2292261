/*
 * Measures how long frames take while a bot plays, and reports it phase by phase. A phase is one
 * sector drawn with one variant of the picture; phases_first plays the sectors in full, and
 * phases_of_slowest picks from those results what is played again with parts changed. phase_run
 * sets up the game, look and knobs, lets a warm-up pass and adds up the frames of frame_run.
 * Everything shared lives in Bench, whose renderer may be replaced in the middle of a phase. After
 * each finished phase the report is written anew and sent.
 */
#include "app/main_bench.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <chrono>
#include <utility>
#include <vector>

#include "app/display.h"
#include "app/reports.h"
#include "base/json.h"
#include "gfx/gfx_between.h"
#include "hud/menu.h"
#include "platform/files.h"
#include "platform/system.h"

namespace {

constexpr uint32_t USUAL_ROWS = 270;
constexpr PictureSize USUAL_SIZE{1920, 1080};
constexpr double WARM_UP = 3;             // seconds before a phase is measured
constexpr double LONGEST_CARD_FRAME = 1;  // seconds
constexpr auto SECTORS = CYCLE_SECTORS;

// The numbers of BENCH_VARIANTS that change more than the knobs.
enum : size_t { FULL = 0, RAW_LOOK = 3, ROWS_200 = 4 };

// The place in this list is the variant's number, so the order has to match BENCH_VARIANTS. The
// empty entries 3 and 4 keep the usual knobs, because phase_begin makes their difference in the
// look.
constexpr std::array<Knobs, BENCH_VARIANTS.size()> VARIANT_KNOBS{
    {{},
     {.lamp_shadows = false},
     {.sun_shadow = false},
     {},
     {},
     {.relief_steps = 7},
     {.simple_lamp_shadows = true},
     {.lamp_faces = 12},
     {.sun_divisor = 2},
     KNOBS_LIGHT}
};

struct BenchPhase {
    uint32_t sector = 0;
    size_t variant = FULL;
};

struct Bench {
    // Only a reference, so the options have to outlive the bench.
    const LaunchOptions& options;
    App app{};
    Screen screen{};  // no window when the pictures stay on the card
    // Declared after the screen, so it is destroyed before the window it draws into.
    std::optional<Renderer> renderer{};
    Frame frame{};
    FrameMemory memory{};
    Reporter reporter{};
    uint32_t lost_cards = 0;

    std::string run{};  // names the report
    std::optional<std::filesystem::path> path{};
    PulsePayload hardware{};
    std::vector<BenchAccumulator> results{};
};

uint32_t rows_wanted(const LaunchOptions& options) {
    // A missing value and the 0 of --smooth both give 270, so the bench has a definite number of
    // rows; 400 stays 400.
    const uint32_t rows = options.pixel_rows.value_or(0);
    return rows == 0 ? USUAL_ROWS : rows;
}

// --- The picture

void window_open(Bench& bench) {
    const auto& size = bench.options.bench_size;
    const PictureSize first = size.value_or(PictureSize{640, 360});
    bench.screen = screen_open("VANTRELL bench", int(first.width), int(first.height));
    // Without a size asked for, 640 by 360 is only the start on the way to fullscreen. This
    // happens before the renderer is opened, since the change replaces the window.
    if (!size) screen_toggle_fullscreen(bench.screen);
}

void pace_free(Bench& bench) {
    Renderer& renderer = *bench.renderer;
    // These settings live in the renderer and are gone with it, so renderer_open calls this for
    // each new one.
    renderer.knobs_held = true;
    renderer.stamps_wanted = true;
    if (!bench.screen.window) return;
    window_set_interval(*bench.screen.window, 0);
    // The window itself no longer waits, which leaves the waiting to the card. It stays on unless
    // --no-vsync was given.
    renderer_set_vertical_sync(renderer, !bench.options.no_vsync);
}

std::optional<Renderer> windowless_renderer(const LaunchOptions& options) {
    const PictureSize size = options.bench_size.value_or(USUAL_SIZE);
    auto renderer =
        renderer_create(uint32_t(size.width), uint32_t(size.height), rows_wanted(options));
    if (renderer) return std::move(*renderer);
    console_line(fmt::format("bench: no GPU ({})", renderer.error()));
    return {};
}

bool renderer_open(Bench& bench) {
    // The old renderer goes first, so that two never share the window. If no new one can be made,
    // bench.renderer stays empty and the caller has to stop.
    bench.renderer.reset();
    auto renderer = bench.screen.window
                        ? renderer_for_window(*bench.screen.window, rows_wanted(bench.options))
                        : windowless_renderer(bench.options);
    if (!renderer) return false;
    bench.renderer.emplace(std::move(*renderer));
    pace_free(bench);
    return true;
}

void picture_draw(Bench& bench) {
    Renderer& renderer = *bench.renderer;
    if (bench.screen.window) {
        const WindowInput& size = window_input(*bench.screen.window);
        renderer_resize_if_needed(renderer, size.width, size.height);
    }
    const FrameShape shape = renderer_begin_frame(renderer, bench.app.look.look.light);
    // The frame is filled from the state that tick_blend places between two ticks, so it has to be
    // done inside this call, with shown and not with app.game.
    game_shown_between(bench.app.game, bench.app.view.tick_blend, [&](const Game& shown) {
        frame_fill(bench.frame, bench.memory, bench.app.view, shown, bench.app.look, shape);
    });
    renderer_draw_frame(renderer, bench.frame);
    // Without a window no presenting holds the loop back. Waiting here, for at most a second,
    // brings the card's work into the measured picture time.
    if (!bench.screen.window) renderer_finish(renderer, LONGEST_CARD_FRAME);
}

// False when no card is left that could go on.
bool lost_card_replace(Bench& bench, const Knobs& knobs) {
    const auto reason = renderer_lost_reason(*bench.renderer);
    if (!reason) return true;
    console_line(fmt::format("bench: the graphics card failed ({})", *reason));
    // The count runs through all phases. Three losses are made good; the fourth ends the run
    // without trying to open another renderer.
    if (++bench.lost_cards > MOST_LOST_CARDS || !renderer_open(bench)) return false;
    // The new renderer knows nothing of the variant. Without this the rest of the phase would be
    // measured with other knobs.
    bench.renderer->knobs = knobs;
    return true;
}

// --- One phase

void phase_begin(Bench& bench, const BenchPhase& phase) {
    App& app = bench.app;
    // The sector has to be set before demo_restart starts the bot's game.
    app.demo_sector = phase.sector;
    app.menu.open = false;
    demo_restart(app);
    Look& look = app.look.look;
    look_default_sets(look);
    if (phase.variant == RAW_LOOK) look.light = look.dark = look_bare_values();
    const uint32_t rows = phase.variant == ROWS_200 ? 200 : rows_wanted(bench.options);
    // Only the light set gets the rows, since that is the one picture_draw hands to
    // renderer_begin_frame.
    look_set_value(look.light, LOOK_ROWS, float(rows));
    bench.renderer->knobs = VARIANT_KNOBS[phase.variant];
}

FrameInput nobodys_input(const Bench& bench) {
    // Nothing is pressed and active is set whatever state the window is in, so the bot's play does
    // not depend on who sits at the machine.
    if (!bench.screen.window) return {.width = 1, .height = 1, .active = true};
    const WindowInput& size = window_input(*bench.screen.window);
    return {.width = float(size.width), .height = float(size.height), .active = true};
}

struct FrameRun {
    FrameCost cost{};
    bool drawn = false;
    bool quits = false;
};

// One frame, from the end of the last one on. None when no card is left to draw it.
std::optional<FrameRun> frame_run(Bench& bench, const Knobs& knobs, Instant& last) {
    const Instant begun = instant_now();
    const bool quits = frame_step(bench.app, nobodys_input(bench), begun).quit;
    const Instant stepped = instant_now();
    const uint64_t frames = bench.renderer->frames;
    picture_draw(bench);
    // The counter moves only when a picture was really drawn. It is compared before
    // lost_card_replace, because a new renderer brings a counter of its own.
    const bool is_drawn = bench.renderer->frames != frames;
    if (!lost_card_replace(bench, knobs)) return {};
    const Instant drawn = instant_now();
    if (bench.screen.window) window_update(*bench.screen.window);
    // The frame is timed from the end of the last one, so work between frames counts too. With
    // ends at 100 and 116 ms and marks at 101, 103 and 110, the frame is 16 ms: game 2, picture 7,
    // window 6, and 1 that belongs to none of them.
    const Instant start = std::exchange(last, instant_now());
    return FrameRun{
        .cost = {.frame = seconds_between(start, last) * 1000,
                 .game = seconds_between(begun, stepped) * 1000,
                 .picture = seconds_between(stepped, drawn) * 1000,
                 .window = seconds_between(drawn, last) * 1000},
        .drawn = is_drawn,
        .quits = quits
    };
}

// Draws until the time is over. None when the whole run has to end.
std::optional<BenchAccumulator> phase_run(Bench& bench, const BenchPhase& phase) {
    phase_begin(bench, phase);
    // Read after phase_begin, when the level of this phase is in place.
    BenchAccumulator measured{
        .sector = phase.sector, .outdoor = bench.app.game.level.outdoor, .variant = phase.variant};
    const uint32_t lost_before = bench.lost_cards;
    const Instant start = instant_now();
    Instant last = start;
    bool measures = false;
    // With 12 seconds asked for, the phase lasts 15, the first 3 of them unmeasured.
    while (seconds_between(start, last) < *bench.options.bench_secs + WARM_UP) {
        if (bench.screen.window && !window_input(*bench.screen.window).open) return {};
        const auto frame = frame_run(bench, VARIANT_KNOBS[phase.variant], last);
        if (!frame) return {};
        // Fetched anew after each frame, since frame_run may have put another renderer in place.
        const StageTimes& times = bench.renderer->times;
        if (measures && frame->drawn) {
            bench_add_frame(measured, frame->cost, times);
        } else if (measures) {
            ++measured.skipped;
        } else if (seconds_between(start, last) >= WARM_UP) {
            // The first frame to end after the warm-up only gives the starting times. With frames
            // ending at 2.99, 3.01 and 3.03 seconds, the one at 3.01 sets the start and the one at
            // 3.03 is the first to be measured.
            measures = true;
            measured.start = measured.latest = times;
        }
        // A quit from the game ends this phase but keeps its numbers; a closed window or a lost
        // last card gives none and ends the run.
        if (frame->quits) break;
    }
    measured.resets = bench.lost_cards - lost_before;
    return measured;
}

// --- All phases

std::vector<BenchPhase> phases_first(const LaunchOptions& options) {
    // A sector beyond the last one is taken as the last.
    if (options.sector) return {{std::min(*options.sector, SECTORS - 1)}};
    std::vector<BenchPhase> phases;
    for (uint32_t sector = 0; sector < SECTORS; ++sector) phases.push_back({sector});
    return phases;
}

// The sector whose frames took longest.
std::optional<uint32_t> slowest(const std::vector<BenchAccumulator>& results, bool outdoor) {
    std::optional<uint32_t> sector;
    double longest = 0;
    for (const BenchAccumulator& result : results) {
        if (outdoor && !result.outdoor) continue;
        // A sector without a single measured frame counts as the slowest of all, which also avoids
        // dividing by zero.
        const double mean = result.frame_times.empty()
                                ? std::numeric_limits<double>::max()
                                : result.cost.frame / double(result.frame_times.size());
        // Equal means let the later one win: of 14, 20 and 20 ms the third is chosen.
        if (sector && mean < longest) continue;
        sector = result.sector;
        longest = mean;
    }
    return sector;
}

std::vector<BenchPhase> phases_of_slowest(const std::vector<BenchAccumulator>& results) {
    std::vector<BenchPhase> phases;
    const auto add = [&](uint32_t sector, std::initializer_list<size_t> variants) {
        for (const size_t variant : variants) phases.push_back({sector, variant});
    };
    const auto any = slowest(results, false);
    const auto outside = slowest(results, true);
    // The sun variants 2 and 8 are kept for an outdoor sector. If the slowest sector is outdoors,
    // it gets all nine; otherwise the slowest outdoor one gets four of its own, with the full
    // picture again to compare with, which makes eleven phases.
    if (any) add(*any, {1, 3, 4, 5, 6, 7, 9});
    if (outside && outside == any) add(*outside, {2, 8});
    if (outside && outside != any) add(*outside, {0, 2, 8, 9});
    return phases;
}

std::string report_text(const Bench& bench, bool done) {
    std::vector<std::string> phases;
    for (const BenchAccumulator& result : bench.results)
        phases.push_back(pulse_object(bench_build_report(result)));
    PulsePayload report;
    // The values of a payload are finished JSON text, so true stands bare here while strings
    // elsewhere go through json_quoted.
    report["done"] = done ? "true" : "false";
    report["hardware"] = pulse_object(bench.hardware);
    report["phases"] = fmt::format("[{}]", fmt::join(phases, ","));
    return json_spread(pulse_object(report));
}

void report_save(const Bench& bench, bool done) {
    if (bench.path) (void)file_write(*bench.path, report_text(bench, done));
}

void phase_tell(Bench& bench) {
    PulsePayload report = bench_build_report(bench.results.back());
    console_line(fmt::format("bench {}", pulse_object(report)));
    // Saved after each phase, so a run that is cut short leaves the finished phases on disk,
    // marked as not done.
    report_save(bench, false);
    // The machine's facts join only the report that is sent; in the file they stand once for all
    // phases.
    for (const auto& [key, value] : bench.hardware) report[key] = value;
    report["run"] = json_quoted(bench.run);
    pulse_send_now(bench.reporter, "bench", report, 5000);
}

// False when the run has to end.
bool phases_run(Bench& bench, const std::vector<BenchPhase>& phases) {
    for (const BenchPhase& phase : phases) {
        auto result = phase_run(bench, phase);
        // A phase that was cut short leaves no result.
        if (!result) return false;
        bench.results.push_back(std::move(*result));
        phase_tell(bench);
    }
    return true;
}

void hardware_learn(Bench& bench) {
    const LaunchOptions& options = bench.options;
    const Renderer& renderer = *bench.renderer;
    bench.hardware = machine_facts(renderer);
    bench.hardware["driver_info"] = json_quoted(renderer.card.names.driver_details);
    bench.hardware["offscreen"] = options.offscreen ? "true" : "false";
    bench.hardware["phase_s"] = pulse_number(*options.bench_secs);
    bench.hardware["timestamps"] = renderer.stamps.queries ? "true" : "false";
    console_line(fmt::format("bench on {}", pulse_object(bench.hardware)));
}

std::string run_name() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::to_string(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

}  // namespace

void bench_run(const LaunchOptions& options) {
    content_read_ahead();
    Bench bench{.options = options};
    bench.app = app_new({.player_name = options.player_name, .name_given = true}, {});
    if (!options.offscreen) window_open(bench);
    if (!renderer_open(bench)) {
        // An offscreen run has already been told by windowless_renderer.
        if (!options.offscreen) console_line("bench: no GPU renderer");
        return;
    }
    pulse_start(bench.reporter, GAME_SWITCHES.reports, !options.no_pulse);
    pulse_report_failures(bench.reporter);
    hardware_learn(bench);
    bench.run = run_name();
    bench.path = bench_report_path(bench.run);
    // The slowest sectors can be chosen only when the first round is complete, so the second is
    // left out after an early end.
    if (phases_run(bench, phases_first(options)))
        phases_run(bench, phases_of_slowest(bench.results));
    report_save(bench, true);
    fmt::print("{}\n", report_text(bench, true));
    console_line(fmt::format("bench report: {}", bench.path ? bench.path->string() : "not saved"));
    pulse_stop(bench.reporter);
}
