/*
 * Draws the profiler's figures as a small panel on the canvas, and nothing while the profiler is
 * off. The ground comes first, its height worked out from the number of stages, and then Lines
 * writes over it from top to bottom, with each call moving its y to the next row. The order of the
 * calls is therefore the layout.
 */
#include "hud/profiler_panel.h"

#include <fmt/format.h>

#include <algorithm>
#include <span>
#include <string>

#include "gfx/gfx.h"
#include "hud/hud.h"

namespace {

constexpr uint32_t GROUND = 0x0A0E14;
constexpr uint32_t FRAME = 0x5A6870;
constexpr uint32_t FAINT = 0x90A0A8;

// In units of text, like all places here.
constexpr int LEFT = 4;
constexpr int TOP = 21;
constexpr int WIDTH = 116;
constexpr int LINE = 6;
// The nine rows besides the stages, and one row's height for the margins: 4 units above the text
// and 2 below.
constexpr int OWN_LINES = 10;

// Writes downwards, a line at a time.
struct Lines {
    Canvas& canvas;
    int y = TOP + 4;

    void text(const std::string& line, uint32_t colour) {
        canvas_draw_text(canvas, LEFT + 4, y, line, colour, 1);
        y += LINE;
    }
    // Two times beside each other, in the colour of the longer one.
    void pair(std::span<const StageTime> times) {
        // Needs one or two times; a lone one fills the left column.
        const double longest =
            times.size() == 2 ? std::max(times[0].second, times[1].second) : times[0].second;
        const uint32_t colour = longest < 0.5 ? 0x88D090
                                : longest < 2 ? 0xD8D070
                                : longest < 5 ? 0xF0A040
                                              : 0xF05040;
        int x = LEFT + 4;
        for (const auto& [name, ms] : times) {
            // Seven places for the name and five for the time make 12 letters of 4 units, 48 in
            // all, which fits the column step of 56.
            canvas_draw_text(canvas, x, y, fmt::format("{:<7}{:>5.2f}", name, ms), colour, 1);
            x += 56;
        }
        y += LINE;
    }
    void pairs(std::span<const StageTime> times) {
        // Five times become rows of 2, 2 and 1; min keeps both cuts within the span when one is
        // left.
        for (; !times.empty(); times = times.subspan(std::min<size_t>(times.size(), 2)))
            pair(times.first(std::min<size_t>(times.size(), 2)));
    }
};

void ground_draw(Canvas& canvas, int lines) {
    // Rectangles are given in pixels, text in units, so only the rectangles are multiplied by the
    // scale.
    const int unit = hud_layout(canvas).scale;
    const int height = lines * LINE * unit;
    canvas_fill_rect(canvas, LEFT * unit, TOP * unit, WIDTH * unit, height, GROUND);
    canvas_outline_rect(canvas, LEFT * unit, TOP * unit, WIDTH * unit, height, FRAME);
}

}  // namespace

void profiler_overlay_draw(Canvas& canvas, const ProfilerStats& stats) {
    if (!stats.on) return;
    const auto& stages = stats.shown_stages;
    // An odd stage takes a row of its own: 5 stages need 3 rows, so the ground is 13 rows or 78
    // units high.
    ground_draw(canvas, OWN_LINES + int((stages.size() + 1) / 2));
    // Bound by position, so the names must follow the order in which the phases are stored; a swap
    // would still compile and show times under wrong names.
    const auto& [audio, input, net, ticks, sends, render, blit, present] = stats.shown_phase_ms;
    Lines out{canvas};
    out.text(fmt::format("PROFILER ON   FPS {:.1f}", stats.rate), HUD_GOLD);
    out.text(fmt::format("FRAME {:.2f} MS  AVG {:.2f}", stats.shown_frame_ms, stats.average),
             HUD_TEXT);
    out.text(fmt::format("PEAK {:.2f}  LOW {:.2f} MS", stats.peak, stats.low), FAINT);
    out.text(fmt::format("SIM {:.2f} MS   TICKS {}", ticks, stats.shown_ticks), HUD_TEXT);
    out.pair(std::array<StageTime, 2>{
        {{"AUDIO", audio}, {"INPUT", input}}
    });
    out.pair(std::array<StageTime, 2>{
        {{"NET", net}, {"SNAP", sends}}
    });
    out.text(fmt::format("RENDER {:.2f} MS", render), HUD_GOLD);
    out.pairs(stages);
    out.pair(std::array<StageTime, 2>{
        {{"BLIT", blit}, {"PRESENT", present}}
    });
    out.text(fmt::format("OTHER {:.2f} MS", stats.shown_remainder), FAINT);
}
