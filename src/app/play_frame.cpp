#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string_view>
#include <utility>

#include "app/play.h"
#include "audio/device.h"
#include "base/numbers.h"
#include "game/settings.h"
#include "net/predict.h"
#include "report/prof.h"

namespace {

constexpr double LONGEST_FRAME = 0.25;
constexpr double MOST_TICKS = 4000;    // in one frame
constexpr float KEY_TURN = 2.4f;       // radians a second
constexpr float MOUSE_TURN = 0.0026f;  // radians a pixel
constexpr int MOST_WHEEL_STEPS = 8;
constexpr uint8_t RADAR_ZOOM_LEVELS = 5;
constexpr uint8_t MAP_ZOOM_LEVELS = 4;

// Order of the profiler's phases.
enum Phase : size_t { PHASE_INPUT = 1, PHASE_NET, PHASE_TICKS, PHASE_SENDS };

bool held(const FrameInput& input, Key key) {
    return input.actions[size_t(key)];
}

bool pressed(const App& app, const FrameInput& input, Key key) {
    return held(input, key) && !app.keys_before[size_t(key)];
}

void hud_message(Game& game, std::string text, float seconds) {
    game.hud.text = std::move(text);
    game.hud.seconds = seconds;
}

// Milliseconds of one phase, while somebody looks at them.
class PhaseClock {
public:
    PhaseClock(Game& measured, Phase of) : game(measured), phase(of) {
        if (game.view.profiler.on) start = instant_now();
    }
    ~PhaseClock() {
        ProfilerStats& stats = game.view.profiler;
        if (stats.on) stats.phase_ms[phase] += 1000 * seconds_between(start, instant_now());
    }

private:
    Game& game;
    Phase phase;
    Instant start{};
};

// Alt+Enter is for the window alone: nobody else sees that Enter until it is let go.
void enter_take(App& app, FrameInput& input) {
    if (held(input, Key::alt)) app.enter_is_taken = true;
    if (!held(input, Key::enter)) app.enter_is_taken = false;
    if (app.enter_is_taken) input.actions[size_t(Key::enter)] = false;
}

double frame_time(App& app, Instant now) {
    const double seconds = std::min(seconds_between(app.last_frame, now), LONGEST_FRAME);
    app.last_frame = now;
    const float rate = 1 / float(std::max(seconds, 0.000001));
    if (FRAME_RATE > 0) {
        FRAME_RATE += std::min(2 / rate, 1.0f) * (rate - FRAME_RATE);
    } else {
        FRAME_RATE = rate;
    }
    return seconds;
}

bool fullscreen_keys(const KeySet& keys) {
    return keys[size_t(Key::f11)] || (keys[size_t(Key::alt)] && keys[size_t(Key::enter)]);
}

int weapon_asked(const FrameInput& input) {
    for (int slot = 0; slot < int(WEAPONS); ++slot) {
        if (input.actions[size_t(Key::digit_1) + size_t(slot)]) return slot;
    }
    return -1;
}

int wheel_steps(const App& app, const FrameInput& input) {
    if (input.wheel != 0) {
        return clamp(int(input.wheel), -MOST_WHEEL_STEPS, MOST_WHEEL_STEPS);
    }
    return pressed(app, input, Key::q) ? 1 : 0;
}

// The buttons stay off after a menu until all of them have been let go once.
void buttons_read(App& app, const FrameInput& input, LocalInput& local) {
    const bool fire = held(input, Key::mouse_left) || held(input, Key::left_ctrl);
    const bool use = held(input, Key::e) || held(input, Key::enter);
    const bool restart = held(input, Key::r);
    const bool jump = held(input, Key::space);
    const bool any = fire || use || restart || jump || held(input, Key::f);
    if (app.menu.open || !input.active) {
        app.buttons_are_off = true;
    } else if (!any) {
        app.buttons_are_off = false;
    }
    if (app.buttons_are_off) return;
    local.fire = fire;
    local.second = jump;
    local.restart = restart;
    local.use = use;
    local.shoulder = held(input, Key::mouse_right) || held(input, Key::f);
}

// The own marine's controls for the whole frame.
LocalInput controls_step(App& app, const FrameInput& input, double seconds) {
    const PhaseClock clock(app.game, PHASE_INPUT);
    app.net.talk.held = held(input, Key::v) && input.active && !app.menu.open;
    LocalInput local;
    buttons_read(app, input, local);
    if (app.menu.open) return local;
    const auto direction = [&](Key ahead, Key back) {
        return float(held(input, ahead) - held(input, back));
    };
    const bool ahead = held(input, Key::w) || held(input, Key::up);
    const bool back = held(input, Key::s) || held(input, Key::down);
    const float time = float(std::max(seconds, 0.000001));
    local.forward = float(ahead - back);
    local.strafe = direction(Key::d, Key::a);
    local.yaw_change =
        input.mouse_dx * MOUSE_TURN + KEY_TURN * time * direction(Key::right, Key::left);
    local.pitch_rate =
        -input.mouse_dy * MOUSE_TURN / time + KEY_TURN * direction(Key::page_up, Key::page_down);
    local.weapon = weapon_asked(input);
    local.wheel = wheel_steps(app, input);
    return local;
}

void network_step(App& app, double seconds, Instant now) {
    const PhaseClock clock(app.game, PHASE_NET);
    net_tick(app.net, app.game, now, std::max(app.speed * float(seconds), TICK));
}

// Nobody else waits for the game.
bool may_pause(const Net& net, const Game& game) {
    return !net_is_guest(net) && (!net_host(net) || game.players.size() < 2);
}

uint32_t ticks_due(App& app, double seconds) {
    app.tick_accumulator += double(app.speed) * seconds;
    const double ticks = std::floor(app.tick_accumulator / double(TICK));
    app.tick_accumulator -= ticks * double(TICK);
    if (app.menu.open && may_pause(app.net, app.game)) {
        app.tick_accumulator = 0;
        return 0;
    }
    if (ticks <= MOST_TICKS) return uint32_t(ticks);
    app.tick_accumulator = 0;  // the rest of the backlog is lost
    return uint32_t(MOST_TICKS);
}

void tick_play(App& app, const LocalInput& input) {
    if (net_is_guest(app.net)) {
        app.last_input = predict_step(app.game, input);
        return;
    }
    NetHost* host = net_host(app.net);
    const auto others = host ? host_take_tick_inputs(host->peers) : std::vector<TaggedInput>{};
    game_step(app.game, input, others);
}

// The turn of the view is spread evenly, so that it stays smooth; what the frame's ticks do not
// take waits for the next ones.
void ticks_play(App& app, LocalInput input, uint32_t ticks) {
    const PhaseClock clock(app.game, PHASE_TICKS);
    app.pending_turn += input.yaw_change * app.speed;
    app.pending_wheel = clamp(app.pending_wheel + input.wheel, -MOST_WHEEL_STEPS, MOST_WHEEL_STEPS);
    if (ticks == 0) return;
    input.yaw_change = std::exchange(app.pending_turn, 0.0f) / float(ticks);
    input.wheel = std::exchange(app.pending_wheel, 0);
    for (uint32_t i = 0; i < ticks; ++i) {
        tick_play(app, input);
        input.wheel = 0;
    }
}

void sends_step(App& app, Instant now) {
    const PhaseClock clock(app.game, PHASE_SENDS);
    net_send_step(app.net, app.game, app.last_input, now);
}

void zoom_change(App& app, int change, FrameOutput& out) {
    const bool is_map = app.game.hud.map_open;
    const uint8_t levels = is_map ? MAP_ZOOM_LEVELS : RADAR_ZOOM_LEVELS;
    uint8_t& zoom = is_map ? app.zoom.map : app.zoom.radar;
    const uint8_t before = zoom;
    zoom = uint8_t(clamp(zoom + change, 0, levels - 1));
    if (zoom != before) out.zoom = zoom_text_write(app.zoom);
    const std::string_view view = is_map ? "MAP" : "RADAR";
    hud_message(app.game, fmt::format("{} ZOOM {}/{}", view, zoom + 1, levels), 1.2f);
}

void map_step(App& app, const FrameInput& input, FrameOutput& out) {
    Game& game = app.game;
    game.hud.map_open = held(input, Key::tab) && !app.menu.open;
    if (!app.menu.open && pressed(app, input, Key::plus)) zoom_change(app, 1, out);
    if (!app.menu.open && pressed(app, input, Key::minus)) zoom_change(app, -1, out);
    game.hud.radar_zoom = app.zoom.radar;
    game.hud.map_zoom = app.zoom.map;
}

std::string client_text(const Net& net, const NetClient& client) {
    if (!client.welcomed) return net.session ? "CONNECTING" : "CONNECTING " + net.status_label;
    if (!net.session) return "LAN CLIENT " + net.status_label;
    const std::string host = client.roster.empty() ? "" : client.roster[0].name;
    const auto round_trip = client.link->rtt(client.host);
    return fmt::format("ONLINE WITH {}{}", host,
                       round_trip ? fmt::format(" {:.0f} MS", *round_trip) : "");
}

std::string net_text(const Net& net, size_t marines) {
    if (const NetClient* client = net_client(net)) return client_text(net, *client);
    if (net_is_guest(net)) return "RECONNECTING";
    if (!net_host(net)) {
        if (!net.session) return "SOLO";
        return fmt::format("SOLO ({})", session_state_name(net.session->state));
    }
    if (net.session) return fmt::format("ONLINE HOST {}/{}", marines, SEATS);
    return fmt::format("LAN {} {}/{}", net.status_label, marines, SEATS);
}

std::string sound_text() {
    if (!AUDIO_LIVE) return "AUDIO OFF";
    return fmt::format("AUDIO {} ms, {} voices", 10 * AUDIO_BUFFERS, AUDIO_VOICES.load());
}

void title_step(App& app, double seconds, uint32_t ticks, FrameOutput& out) {
    app.title_clock += seconds;
    app.title_ticks += ticks;
    ++app.title_frames;
    if (app.title_clock < 1) return;
    out.title = fmt::format(
        "VANTRELL | {} {:.2f}x | {} ({} bufs) | {:.0f} FPS | {:.0f} t/s | "
        "WASD, mouse aim, Space jump, LMB fire, 1-8 weapon",
        net_text(app.net, app.game.players.size()), app.speed, sound_text(), AUDIO_CHUNKS.load(),
        app.title_frames / app.title_clock, double(app.title_ticks) / app.title_clock);
    app.title_clock = 0;
    app.title_ticks = 0;
    app.title_frames = 0;
}

// None in a generated sector, which no cycle counts.
std::optional<uint32_t> progress_reached(const Game& game) {
    const bool cycle_is_won = game.ending && game.ending->timer >= 0;
    if (cycle_is_won) return std::min(game.cycle, 999u) * CYCLE_SECTORS;
    if (game.level.index >= CYCLE_SECTORS) return {};
    return std::min(std::max(game.cycle, 1u) - 1, 999u) * CYCLE_SECTORS + game.level.index;
}

void progress_step(App& app, FrameOutput& out) {
    if (app.arena || app.game.cheat.used) return;
    const uint32_t reached = progress_reached(app.game).value_or(0);
    if (reached <= app.menu.progress) return;
    app.menu.progress = reached;
    out.progress = reached;
}

}  // namespace

FrameOutput frame_step(App& app, FrameInput input, Instant now) {
    const KeySet keys = input.actions;
    FrameOutput out;
    out.toggle_fullscreen = fullscreen_keys(keys) && !fullscreen_keys(app.keys_before);
    out.quit = pressed(app, input, Key::escape);
    enter_take(app, input);

    const double seconds = frame_time(app, now);
    profiler_begin_frame(app.game.view.profiler);
    if (pressed(app, input, Key::f10)) profiler_toggle(app.game.view.profiler);

    const LocalInput controls = controls_step(app, input, seconds);
    network_step(app, seconds, now);
    const uint32_t ticks = ticks_due(app, seconds);
    ticks_play(app, controls, ticks);
    sends_step(app, now);

    map_step(app, input, out);
    app.game.view.tick_blend = float(clamp(app.tick_accumulator / double(TICK), 0, 1));
    app.game.view.profiler.ticks = ticks;
    title_step(app, seconds, ticks, out);
    progress_step(app, out);
    app.keys_before = keys;
    return out;
}
