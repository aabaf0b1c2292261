#pragma once

#include <cstdint>

#include "app/display.h"
#include "app/main_options.h"
#include "app/play.h"
#include "report/bench.h"
#include "report/pulse.h"
#include "report/watch.h"

// What a run with a window tells the makers.
struct Reports {
    Reporter reporter{};
    WatchState watch{};
    PerfSample sample{};
    uint32_t lost_cards = 0;  // that were told
};

void reports_begin(Reports& reports, const LaunchOptions& options, const App& app,
                   const Display& display);

// After each picture: what the card did in it.
void reports_follow_card(Reports& reports, const App& app, const Display& display,
                         const FrameCost& cost);

void reports_end(Reports& reports);

// The machine and its card, under the names that reports have for them.
PulsePayload machine_facts(const Renderer& renderer);
