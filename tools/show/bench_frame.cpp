/*
 * Draws a walk and a fight offscreen and shows where the time of a frame goes. bench_run steps the
 * game and has frame_measure draw and time each picture; the figures gather in FrameFigures, one
 * value a frame, and are printed at the end, mostly as medians. The first frames are measured like
 * the others and then thrown away. The card is made to finish within each frame, so its work
 * cannot spill over into the next one's time.
 */
#include <fmt/format.h>
#include <time.h>

#include <algorithm>
#include <numeric>
#include <vector>

#include "base/fatal.h"
#include "full_fight.h"
#include "game/sectors.h"
#include "offscreen.h"
#include "show.h"

// What a frame costs: the processor, stage by stage, and the card, pass by pass.

namespace {

constexpr uint32_t WIDTH = 1280;
constexpr uint32_t HEIGHT = 800;
constexpr uint32_t ROWS = 270;
constexpr int WARM_UP = 150;  // skins are painted one a frame
constexpr int FRAMES = 60;

double clock_ms(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

// Figures of one kind, a frame each.
struct Figures {
    std::vector<double> values{};

    // The value that such a share of the others lies below: 0 is the smallest, 0.5 the median. Of
    // 60 values the median is number 29, as 0.5 * 59 is rounded down. Sorts the values in place,
    // so their order in time is lost; without values it gives 0.
    double at(double share) {
        if (values.empty()) return 0;
        std::ranges::sort(values);
        return values[size_t(share * double(values.size() - 1))];
    }
    // Needs at least one value, since it divides by their number.
    double mean() const {
        return std::accumulate(values.begin(), values.end(), 0.0) / double(values.size());
    }
};

struct FrameFigures {
    Figures whole{};       // with the card's time
    Figures processors{};  // of the whole process
    Figures own{};         // of the thread that draws
    std::array<Figures, STAGE_COUNT> stages{};
    std::array<Figures, PASS_COUNT> passes{};
};

// A pixel can be read only when the card has drawn it, so this waits for the frame. If it cannot
// be read, the program ends, as the times would mean nothing.
void card_finish(const Renderer& renderer) {
    if (const auto pixel =
            gpu_texture_read(renderer.card, renderer.targets.offscreen->texture, 1, 1);
        !pixel)
        fatal(pixel.error());
}

void frame_measure(Offscreen& screen, Game& game, FrameFigures& out) {
    // Three clocks begin together and end at different points: the thread's own stops once the
    // frame is handed over, the other two after the card is done. What is spent in card_finish is
    // therefore in `whole` and `processors`, but not in `own`.
    const double start = clock_ms(CLOCK_MONOTONIC), used = clock_ms(CLOCK_PROCESS_CPUTIME_ID);
    const double own = clock_ms(CLOCK_THREAD_CPUTIME_ID);
    offscreen_draw(screen, game);
    out.own.values.push_back(clock_ms(CLOCK_THREAD_CPUTIME_ID) - own);
    card_finish(screen.renderer);
    out.whole.values.push_back(clock_ms(CLOCK_MONOTONIC) - start);
    out.processors.values.push_back(clock_ms(CLOCK_PROCESS_CPUTIME_ID) - used);
    const StageTimes& times = screen.renderer.times;
    for (size_t i = 0; i < STAGE_COUNT; ++i) out.stages[i].values.push_back(times.cpu[i]);
    for (size_t i = 0; i < PASS_COUNT; ++i) out.passes[i].values.push_back(times.card[i]);
}

template <size_t N>
void row_print(std::string_view title, const std::array<std::string_view, N>& names,
               std::array<Figures, N>& figures) {
    fmt::print("  {:<10}", title);
    // Medians, so one slow frame does not colour the row. They are taken stage by stage and need
    // not add up to the median of the frame.
    for (size_t i = 0; i < N; ++i) fmt::print(" {} {:.2f} ", names[i], figures[i].at(0.5));
    fmt::print("ms\n");
}

void figures_print(std::string_view name, const Renderer& renderer, FrameFigures& figures) {
    // These counts are of the last frame drawn, while the times below cover all the measured ones.
    const StageTimes& times = renderer.times;
    fmt::print("{}: {} models, {} lights, {} shadow faces, {} corners of sprites\n", name,
               times.draws, times.lights, times.shadow_faces, times.sprite_vertices);
    fmt::print(
        "  a frame    best {:.1f} ms, median {:.1f} ms; all processors {:.1f} ms, mean {:.1f} ms, "
        "own {:.2f} ms\n",
        figures.whole.at(0), figures.whole.at(0.5), figures.processors.at(0.5),
        figures.processors.mean(), figures.own.at(0.5));
    // Names go with figures by their place alone, so a new or moved stage needs its name at the
    // same place here. The same holds for the passes.
    row_print<STAGE_COUNT>(
        "processor", {"prep", "scene", "upload", "hud", "shadows", "acquire", "encode", "submit"},
        figures.stages);
    row_print<PASS_COUNT>("card", {"lamps", "sun", "surfaces", "scene", "grade", "present"},
                          figures.passes);
}

// --- What is pictured ---

Game walk_new() {
    Game game = game_new(0);
    sector_enter(game, level_build(0), false);
    game.players[0].state = IN_PLAY;
    return game;
}

void walk_step(Game& game) {
    game_step(game, {.forward = 0.3f, .yaw_change = 0.01f}, {});
}

// A game to begin with, and what moves it on by one tick.
struct FrameBench {
    std::string_view name;
    Game (*begin)();
    void (*step)(Game& game);
};
constexpr auto FRAME_BENCHES = std::to_array<FrameBench>({
    {"walk",  walk_new,       walk_step      },
    {"fight", full_fight_new, full_fight_step},
});

void bench_run(const FrameBench& bench) {
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    screen.renderer.stamps_wanted = true;
    Game game = bench.begin();
    FrameFigures figures;
    for (int i = 0; i < WARM_UP + FRAMES; ++i) {
        // At frame 150 everything gathered so far is dropped, which leaves the 60 frames that
        // follow.
        if (i == WARM_UP) figures = {};
        // Two ticks to a picture, outside the clocks of frame_measure, so the game's own rules are
        // not in the figures.
        bench.step(game);
        bench.step(game);
        frame_measure(screen, game, figures);
    }
    figures_print(bench.name, screen.renderer, figures);
}

int frames_show(Words words) {
    for (const FrameBench& bench : FRAME_BENCHES)
        if (words.empty() || std::ranges::count(words, bench.name)) bench_run(bench);
    return 0;
}

const bool added =
    show_add({"frames", "[walk fight]",
              "what a frame costs the processor and the card, part by part", frames_show});

}  // namespace
