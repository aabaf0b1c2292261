/*
 * Builds and sends the reports of a run: one at the start, one when cards were lost, performance
 * samples between pictures and one at the end. They share the reporter in `Reports`, which
 * `reports_begin` has to start before the others use it. Payload values are ready JSON, so texts
 * are quoted here while numbers and truth values go in bare.
 */
#include "app/reports.h"

#include <fmt/format.h>

#include "base/build_id.h"
#include "base/json.h"
#include "platform/system.h"

namespace {

std::string card_name(const Display& display) {
    return display.renderer ? display.renderer->card.names.card : "CPU";
}

std::string size_text(uint32_t width, uint32_t height) {
    return json_quoted(fmt::format("{}x{}", width, height));
}

void boot_send(Reports& reports, const App& app, const Display& display) {
    const WindowInput& size = window_input(*display.screen.window);
    const std::string_view mode = net_host(app.net)       ? "Host"
                                  : net_is_guest(app.net) ? "Client"
                                                          : "Solo";
    PulsePayload payload;
    payload["platform"] = json_quoted("linux");
    payload["build"] = json_quoted(build_id());
    payload["gpu"] = json_quoted(card_name(display));
    payload["res"] = size_text(uint32_t(size.width), uint32_t(size.height));
    payload["mode"] = json_quoted(mode);
    payload["arena"] = app.arena ? "true" : "false";
    pulse_send_event(reports.reporter, "boot", payload);
}

void lost_card_send(Reports& reports, const Display& display) {
    PulsePayload payload;
    payload["why"] = json_quoted(display.lost_reason);
    payload["n"] = std::to_string(display.lost_cards);
    payload["gpu"] = json_quoted(display.lost_name);
    payload["build"] = json_quoted(build_id());
    pulse_send_event(reports.reporter, "gpu_reset", payload);
}

}  // namespace

void reports_begin(Reports& reports, const LaunchOptions& options, const App& app,
                   const Display& display) {
    const ReportSwitches& switches = GAME_SWITCHES.reports;
    // A muted run reports only if the switches allow that too; `no_pulse` turns reports off in
    // either case.
    pulse_start(reports.reporter, switches,
                !options.no_pulse && (!options.mute || switches.also_muted));
    pulse_report_failures(reports.reporter);
    boot_send(reports, app, display);
}

void reports_follow_card(Reports& reports, const App& app, const Display& display,
                         const FrameCost& cost) {
    // Comes before the test for a renderer, so that a loss is told even while there is none.
    // Counts are compared, so two losses between two calls make one report, with the total so far
    // as its `n`.
    if (display.lost_cards != reports.lost_cards) lost_card_send(reports, display);
    reports.lost_cards = display.lost_cards;
    if (!display.renderer || !reports.reporter.is_on()) return;
    const Renderer& renderer = *display.renderer;
    const Level& level = app.game.level;
    // The sample gathers in `reports` from call to call, and an empty answer means that there is
    // nothing to send this time.
    auto payload =
        perf_detail_sample(reports.sample, level.index, level.outdoor, cost, renderer.times);
    if (!payload) return;
    // Written by key after the sample, so a fact would replace a sampled value of the same name.
    for (const auto& [key, value] : machine_facts(renderer)) (*payload)[key] = value;
    (*payload)["fullscreen"] = display.screen.fullscreen ? "true" : "false";
    (*payload)["menu"] = app.menu.open ? "true" : "false";
    (*payload)["quality"] = json_quoted(renderer_quality_mode_name(renderer, app.look.look.light));
    (*payload)["players"] = std::to_string(app.game.players.size());
    pulse_send_event(reports.reporter, "perf_detail", *payload);
}

void reports_end(Reports& reports) {
    // The last report needs the reporter still running, so it goes out before the stop.
    pulse_send_quit(reports.watch, reports.reporter);
    pulse_stop(reports.reporter);
}

PulsePayload machine_facts(const Renderer& renderer) {
    const CardNames& names = renderer.card.names;
    const RenderTargets& targets = renderer.targets;
    PulsePayload facts;
    facts["build"] = json_quoted(build_id());
    facts["gpu"] = json_quoted(names.card);
    facts["gpu_type"] = json_quoted(names.kind);
    facts["backend"] = json_quoted("Vulkan");
    facts["driver"] = json_quoted(names.driver);
    facts["cpu"] = json_quoted(processor_name());
    facts["threads"] = std::to_string(processor_count());
    facts["window"] = size_text(targets.width, targets.height);
    facts["picture"] = size_text(targets.picture_width, targets.picture_height);
    return facts;
}
