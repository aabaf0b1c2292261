/*
 * Carries the program through one frame, from raw input to the state that is drawn. frame_step
 * measures the time, updates the key latch and offers the input to the menu, the cheats, the arena
 * and the look panel before what is left becomes the marine's controls. The time is cut into whole
 * ticks, which a guest predicts and others play for real; the remainder waits in App for the next
 * frame. App also holds the latch, the pending turns and the view, so the order of the steps
 * matters. Requests to the caller, such as quitting or storing progress, leave in FrameOutput.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "app/play.h"
#include "app/play_arena.h"
#include "app/play_cheats.h"
#include "app/play_menu.h"
#include "app/play_panel.h"
#include "app/play_settings.h"
#include "audio/device.h"
#include "audio/ears.h"
#include "audio/music.h"
#include "base/numbers.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/settings.h"
#include "net/net_status.h"
#include "net/predict.h"
#include "report/prof.h"

namespace {

// A longer stall is cut to this, so the game falls behind the clock instead of catching up in one
// burst of ticks.
constexpr double LONGEST_FRAME = 0.25;
constexpr double MOST_TICKS = 4000;    // in one frame
constexpr float LONGEST_DEMO = 150;    // seconds
constexpr float KEY_TURN = 2.4f;       // radians a second
constexpr float MOUSE_TURN = 0.0026f;  // radians a pixel
constexpr int MOST_WHEEL_STEPS = 8;
constexpr float DOUBLE_CLICK = 0.4f;      // seconds between its two clicks
constexpr float DOUBLE_CLICK_REACH = 10;  // pixels that the mouse may move between them
constexpr uint8_t RADAR_ZOOM_LEVELS = 5;
constexpr uint8_t MAP_ZOOM_LEVELS = 4;

// By weapon slot.
constexpr auto WEAPON_KEYS =
    std::to_array({Key::digit_1, Key::digit_2, Key::digit_3, Key::digit_4, Key::digit_5,
                   Key::digit_6, Key::digit_7, Key::digit_8});
static_assert(WEAPON_KEYS.size() == WEAPONS);

// Neither the menu nor the look panel has the keys.
bool game_has_keys(const App& app) {
    return !app.menu.open && !app.look.open;
}

// Who clicks twice to open something means it once.
void double_click_follow(KeyLatch& keys, const FrameInput& input, float seconds) {
    keys.mouse = input.mouse;
    keys.click_age += seconds;
    if (!keys.click) return;
    // While the click is recent and the mouse has stayed near, it stays pending, and keys_follow
    // leaves the left button spent even if it is let go. That swallows the second click, which
    // would otherwise act in whatever the first one opened.
    const bool moves = input.mouse && length(*input.mouse - *keys.click) > DOUBLE_CLICK_REACH;
    if (!moves && keys.click_age <= DOUBLE_CLICK) return;
    keys.click.reset();
    keys.spent[size_t(Key::mouse_left)] = false;  // who still holds it wants to fire
}

// Brings the latch up to this frame and has to run before anything asks for a key press. A spent
// key is freed once it is seen up while the window is active and no unsure time is left; the left
// button also has to wait until no click is pending.
void keys_follow(App& app, const FrameInput& input, double seconds) {
    KeyLatch& keys = app.keys;
    double_click_follow(keys, input, float(seconds));
    keys.before = std::exchange(keys.now, input.actions);
    keys.unsure = std::max(keys.unsure - float(seconds), 0.0f);
    const bool knows = input.active && keys.unsure == 0;
    for (size_t i = 0; i < KEY_COUNT; ++i) {
        const bool may_follow = Key(i) == Key::mouse_left && keys.click;
        if (!keys.now[i] && knows && !may_follow) keys.spent[i] = false;
        // The count starts with the second frame of a hold, so it is 0 in the frame of the press.
        // The look panel derives its key repeats from it.
        keys.seconds[i] = keys.now[i] && keys.before[i] ? keys.seconds[i] + float(seconds) : 0;
    }
}

// Alt+Enter is for the window alone: nobody else sees that Enter until it is let go.
void enter_take(App& app, FrameInput& input) {
    if (is_held(input, Key::alt)) app.enter_is_taken = true;
    // Alt without Enter sets the mark above and loses it again here. It therefore lasts from the
    // moment both are down until Enter goes up, even if Alt is released first.
    if (!is_held(input, Key::enter)) app.enter_is_taken = false;
    if (app.enter_is_taken) input.actions[size_t(Key::enter)] = false;
}

double frame_time(App& app, Instant now) {
    const double seconds = std::min(seconds_between(app.last_frame, now), LONGEST_FRAME);
    app.last_frame = now;
    const float rate = 1 / float(std::max(seconds, 0.000001));
    if (FRAME_RATE > 0) {
        // The weight is twice the frame's length in seconds: at 100 frames a second, each frame
        // moves the figure by 2% of the difference, which smooths it over about half a second. The
        // very first reading has nothing to blend with and is taken whole.
        FRAME_RATE += std::min(2 / rate, 1.0f) * (rate - FRAME_RATE);
    } else {
        FRAME_RATE = rate;
    }
    return seconds;
}

// Both keys have to be down and one of them newly pressed, in whichever order, so holding them
// toggles once and not in every frame.
bool fullscreen_is_asked(const App& app, const FrameInput& input) {
    const bool both = is_held(input, Key::alt) && is_held(input, Key::enter);
    const bool either = is_pressed(app, input, Key::alt) || is_pressed(app, input, Key::enter);
    return is_pressed(app, input, Key::f11) || (both && either);
}

// The slot of the first held digit, or -1 if none is held. With 2 and 5 down together the lower
// one wins and the result is 1.
int weapon_asked(const FrameInput& input) {
    const auto key = std::ranges::find_if(
        WEAPON_KEYS, [&](Key weapon_key) { return is_held(input, weapon_key); });
    return key == WEAPON_KEYS.end() ? -1 : int(key - WEAPON_KEYS.begin());
}

int wheel_steps(const App& app, const FrameInput& input) {
    if (input.wheel != 0) {
        // Fractions are cut off, so 1.7 gives one step and 0.4 gives none. Q is looked at only in
        // a frame in which the wheel did not move at all.
        return clamp(int(input.wheel), -MOST_WHEEL_STEPS, MOST_WHEEL_STEPS);
    }
    return is_pressed(app, input, Key::q) ? 1 : 0;
}

// The buttons stay off after a menu until all of them have been let go once.
void buttons_read(App& app, const FrameInput& input, LocalInput& local) {
    const bool clicks = is_held(input, Key::mouse_left);
    const bool fires = clicks && !app.keys.spent[size_t(Key::mouse_left)];
    const bool fire = fires || is_held(input, Key::left_ctrl);
    const bool use = is_held(input, Key::e) || is_held(input, Key::enter);
    const bool restart = is_held(input, Key::r);
    const bool jump = is_held(input, Key::space);
    // The raw click counts here, even one that is spent and may not fire, so the button that chose
    // something in the menu has to come up before the others work again.
    const bool any = clicks || fire || use || restart || jump || is_held(input, Key::f);
    if (!game_has_keys(app) || !input.active) {
        app.buttons_are_off = true;
    } else if (!any) {
        app.buttons_are_off = false;
    }
    if (app.buttons_are_off) return;
    local.fire = fire;
    local.second = jump;
    local.restart = restart;
    local.use = use;
    local.shoulder = is_held(input, Key::mouse_right) || is_held(input, Key::f);
}

// Radians a pixel, to the right and upwards.
Vec2 mouse_turn(const LookValues& values) {
    // At a sensitivity of 100, moving the mouse by 100 pixels turns the view by 0.26 radians.
    const float turn = MOUSE_TURN * values[LOOK_MOUSE_SENSITIVITY] / 100;
    return {turn, values[LOOK_MOUSE_INVERT] > 0.5f ? turn : -turn};
}

// The own marine's controls for the whole frame. The look panel leaves it walking, but needs the
// arrow keys and the wheel.
LocalInput controls_step(App& app, const FrameInput& input, double seconds) {
    const PhaseClock clock(app.view.profiler, Phase::input);
    const bool has_arrows = !app.look.open;
    app.net.talk.held =
        is_held(input, Key::v) && input.active && game_has_keys(app) && !app.demo_bot;
    LocalInput local;
    buttons_read(app, input, local);
    // Only now, because the steps above must also run behind the menu: they end talking and switch
    // the buttons off.
    if (app.menu.open) return local;
    const auto direction = [&](Key ahead, Key back) {
        return float(is_held(input, ahead) - is_held(input, back));
    };
    const bool ahead = is_held(input, Key::w) || (has_arrows && is_held(input, Key::up));
    const bool back = is_held(input, Key::s) || (has_arrows && is_held(input, Key::down));
    const float arrow_turn = has_arrows ? direction(Key::right, Key::left) : 0;
    const Vec2 turn = mouse_turn(app.look.look.light);
    const float time = float(std::max(seconds, 0.000001));
    local.forward = float(ahead - back);
    local.strafe = direction(Key::d, Key::a);
    // Yaw is an amount for the whole frame, but pitch is a rate. The mouse's part of the pitch is
    // divided by the time here and multiplied by it again in ticks_play: 0.026 radians within 0.01
    // seconds become 2.6 a second. The lower limit on time keeps an empty frame from dividing by
    // zero.
    local.yaw_change = input.mouse_dx * turn.x + KEY_TURN * time * arrow_turn;
    local.pitch_rate =
        input.mouse_dy * turn.z / time + KEY_TURN * direction(Key::page_up, Key::page_down);
    local.weapon = weapon_asked(input);
    if (!app.look.open) local.wheel = wheel_steps(app, input);
    return local;
}

void network_step(App& app, double seconds, Instant now) {
    const PhaseClock clock(app.view.profiler, Phase::net);
    // The network is given at least one tick's length, however short the frame or slow the game.
    net_tick(app.net, app.game, now, std::max(app.speed * float(seconds), TICK));
}

// Nobody else waits for the game, or moves in it.
bool plays_alone(const Net& net, const Game& game) {
    // A host whom nobody has joined still counts as alone, and may pause and choose its pace.
    return !net_is_guest(net) && (!net_host(net) || game.players.size() < 2);
}

// Guests run ahead of their host, and have to move as fast as there.
void pace_choose(App& app) {
    const bool is_free = plays_alone(app.net, app.game);
    app.game.pace = is_free ? app.look.look.light[LOOK_PACE] / 100 : USUAL_PACE;
}

// Behind a menu, unless somebody else waits for the game.
bool is_paused(const App& app) {
    return app.menu.open && !app.demo_bot && plays_alone(app.net, app.game);
}

// Turns the frame's time into whole ticks and keeps the rest: with 2.6 ticks accumulated it
// returns 2 and leaves 0.6, which frame_step then uses to blend the picture between ticks.
uint32_t ticks_due(App& app, double seconds) {
    app.tick_accumulator += double(app.speed) * seconds;
    const double ticks = std::floor(app.tick_accumulator / double(TICK));
    app.tick_accumulator -= ticks * double(TICK);
    if (is_paused(app)) {
        // The time that passes behind the menu is dropped, or it would all be played at once when
        // the menu closes.
        app.tick_accumulator = 0;
        return 0;
    }
    if (ticks <= MOST_TICKS) return uint32_t(ticks);
    app.tick_accumulator = 0;  // the rest of the backlog is lost
    return uint32_t(MOST_TICKS);
}

void tick_play(App& app, LocalInput input) {
    // The bot decides anew for each tick, and its input replaces the player's for the ears as well
    // as for the game.
    if (app.demo_bot) input = bot_tick(*app.demo_bot, app.game, app.game.local_index);
    const auto listen = [&](const Game& game) {
        music_step(app.music, game);
        ears_step(app.ears, game, input);
    };
    if (net_is_guest(app.net)) {
        // Kept for sends_step, which passes it to the network after the frame's ticks.
        app.last_input = predict_step(app.game, input);
        return listen(app.game);
    }
    NetHost* host = net_host(app.net);
    const auto others = host ? host_take_tick_inputs(host->peers) : std::vector<TaggedInput>{};
    game_step(app.game, input, others, listen);
}

// The turn of the view is spread evenly, so that it stays smooth; what the frame's ticks do not
// take waits for the next ones.
void ticks_play(App& app, LocalInput input, double seconds, uint32_t ticks) {
    const PhaseClock clock(app.view.profiler, Phase::ticks);
    // Gathered before the tick count is looked at: a frame too short for a tick adds its turn here
    // and loses nothing.
    app.pending_turn += input.yaw_change * app.speed;
    app.pending_tilt += input.pitch_rate * float(seconds) * app.speed;
    app.pending_wheel = clamp(app.pending_wheel + input.wheel, -MOST_WHEEL_STEPS, MOST_WHEEL_STEPS);
    if (ticks == 0) return;
    // A pending turn of 0.06 shared by three ticks gives 0.02 in each. The tilt is divided by the
    // length of the ticks too, which makes it a rate again.
    input.yaw_change = std::exchange(app.pending_turn, 0.0f) / float(ticks);
    input.pitch_rate = std::exchange(app.pending_tilt, 0.0f) / (float(ticks) * TICK);
    input.wheel = std::exchange(app.pending_wheel, 0);
    for (uint32_t i = 0; i < ticks; ++i) {
        tick_play(app, input);
        // Wheel steps are whole and cannot be shared out, so the first tick takes them all and the
        // others must not repeat them.
        input.wheel = 0;
    }
}

// Sends after the ticks, so that the input passed on is this frame's, and copies the state of the
// voice chat into the view for drawing.
void sends_step(App& app, Instant now) {
    const PhaseClock clock(app.view.profiler, Phase::sends);
    net_send_step(app.net, app.game, app.last_input, now);
    app.view.voice.mic_state = uint8_t(app.net.talk.mic);
    app.view.voice.talkers = talkers_now(app.net.talk, app.game.local_id, now);
    app.view.voice.mutes = VOICE_SETTINGS.read().mutes;
    app.view.voice.status = net_notice_text(app.net, now);
}

void zoom_change(App& app, int change, FrameOutput& out) {
    const bool is_map = app.view.map_open;
    const uint8_t levels = is_map ? MAP_ZOOM_LEVELS : RADAR_ZOOM_LEVELS;
    uint8_t& zoom = is_map ? app.zoom.map : app.zoom.radar;
    const uint8_t before = zoom;
    // Limited while it is still an int, because 0 - 1 would wrap to 255 in a uint8_t. At the last
    // level a further step changes nothing and writes nothing to out, yet the text still shows,
    // for example, RADAR ZOOM 5/5.
    zoom = uint8_t(clamp(zoom + change, 0, levels - 1));
    if (zoom != before) out.zoom = zoom_text_write(app.zoom);
    const std::string_view view = is_map ? "MAP" : "RADAR";
    game_set_hud_text(app.game, fmt::format("{} ZOOM {}/{}", view, zoom + 1, levels), 1.2f);
}

void map_step(App& app, const FrameInput& input, FrameOutput& out) {
    // Set before the zoom keys are read, since zoom_change looks at it to choose between map and
    // radar.
    app.view.map_open = is_held(input, Key::tab) && game_has_keys(app);
    if (game_has_keys(app) && is_pressed(app, input, Key::plus)) zoom_change(app, 1, out);
    if (game_has_keys(app) && is_pressed(app, input, Key::minus)) zoom_change(app, -1, out);
    app.view.radar_zoom = app.zoom.radar;
    app.view.map_zoom = app.zoom.map;
}

std::string client_text(const Net& net, const NetClient& client) {
    if (!client.welcomed) return net.session ? "CONNECTING" : "CONNECTING " + net.status_label;
    if (!net.session) return "LAN CLIENT " + net.status_label;
    // The first in the roster is named as the host; until a roster has arrived the name stays
    // blank.
    const std::string host = client.roster.empty() ? "" : client.roster[0].name;
    const auto round_trip = client.link->rtt(client.host);
    return fmt::format("ONLINE WITH {}{}", host,
                       round_trip ? fmt::format(" {:.0f} MS", *round_trip) : "");
}

std::string net_text(const Net& net, size_t marines) {
    if (const NetClient* client = net_client(net)) return client_text(net, *client);
    // A guest without a client has lost its connection for now. This has to be asked before the
    // host, or such a guest would be shown as SOLO.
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

// Collects frames and ticks until at least a second has passed, then writes their averages: 120
// frames in 1.25 seconds show as 96 FPS. In the frames between, out.title is left alone.
void title_step(App& app, double seconds, uint32_t ticks, FrameOutput& out) {
    app.title_clock += seconds;
    app.title_ticks += ticks;
    ++app.title_frames;
    if (app.title_clock < 1) return;
    out.title = fmt::format(
        "VANTRELL | {} {:.2f}x | {} ({} bufs) | {:.0f} FPS | {:.0f} t/s | "
        "WASD, mouse aim, Space jump, LMB fire, 1-{} weapon",
        net_text(app.net, app.game.players.size()), app.speed, sound_text(), AUDIO_CHUNKS.load(),
        app.title_frames / app.title_clock, double(app.title_ticks) / app.title_clock, WEAPONS);
    app.title_clock = 0;
    app.title_ticks = 0;
    app.title_frames = 0;
}

// None in a generated sector, which no cycle counts.
std::optional<uint32_t> progress_reached(const Game& game) {
    // A won cycle counts like the start of the next one: winning cycle 1 gives CYCLE_SECTORS, and
    // so does sector 0 of cycle 2.
    if (cycle_is_won(game)) return std::min(game.cycle, 999u) * CYCLE_SECTORS;
    if (game.level.index >= CYCLE_SECTORS) return {};
    // Cycle 0 is treated as 1, which keeps the unsigned subtraction from wrapping. Sector 3 of
    // cycle 2 gives CYCLE_SECTORS + 3.
    return std::min(std::max(game.cycle, 1u) - 1, 999u) * CYCLE_SECTORS + game.level.index;
}

void progress_step(App& app, FrameOutput& out) {
    // Neither the arena nor a run with cheats counts. Otherwise progress only rises, so playing an
    // earlier sector again does not lower it.
    if (app.arena || app.game.cheat.used) return;
    const uint32_t reached = progress_reached(app.game).value_or(0);
    if (reached <= app.menu.progress) return;
    app.menu.progress = reached;
    out.progress = reached;
}

// The bot begins anew when its marine has fallen, when it has won, and before it gets boring.
void demo_step(App& app, double seconds) {
    const Game& game = app.game;
    app.demo_clock += float(seconds);
    // A local index beyond the players counts as fallen, and is checked first so that the list is
    // not read out of range.
    const bool is_alive =
        game.local_index < game.players.size() && game.players[game.local_index].alive;
    const bool is_over = game.end_state != EndState::running || app.demo_clock > LONGEST_DEMO;
    if (!is_alive || is_over) demo_restart(app);
}

// Has to run before menu_step. After it, the Escape that had just closed the menu would open it
// again. With the look panel open, Escape is left to look_panel_step.
void escape_step(App& app, const FrameInput& input, FrameOutput& out) {
    if (app.look.open || !is_pressed(app, input, Key::escape)) return;
    if (!app.title) {
        out.quit = true;
    } else if (!app.menu.open) {
        menu_open(app);
    }
}

void profiler_step(App& app, const FrameInput& input) {
    ProfilerStats& stats = app.view.profiler;
    float& setting = app.look.look.light[LOOK_PROFILER];
    if (is_pressed(app, input, Key::f10)) setting = setting > 0.5f ? 0 : 1;
    const bool is_wanted = setting > 0.5f;
    // The setting decides and the profiler follows it, whether F10 or a settings page changed it.
    // This happens before the frame's first PhaseClock starts.
    if (stats.on != is_wanted) profiler_toggle(stats);
    profiler_begin_frame(stats);
}

}  // namespace

// Makes the keys that are down now inert until keys_follow sees them let go. It reads the latch,
// not the input, so keys_follow must have run first.
void keys_spend(App& app) {
    KeyLatch& keys = app.keys;
    for (size_t i = 0; i < KEY_COUNT; ++i) keys.spent[i] |= keys.now[i];
    if (!keys.now[size_t(Key::mouse_left)]) return;
    // Starts the wait for a second click at this spot. If the mouse position is unknown, no click
    // is pending.
    keys.click = keys.mouse;
    keys.click_age = 0;
}

// As keys_spend, but for the next 0.7 seconds a key that is reported as up does not count as let
// go.
void keys_spend_for_window(App& app) {
    constexpr float LONGEST_REPEAT_DELAY = 0.7f;
    keys_spend(app);
    app.keys.unsure = LONGEST_REPEAT_DELAY;
}

PageSize page_shown(const App& app, const FrameInput& input) {
    if (app.has_card) return page_size(uint32_t(input.width), uint32_t(input.height));
    return {uint32_t(app.view.canvas.width), uint32_t(app.view.canvas.height)};
}

// The mouse in the page's own coordinates, from window pixels; nothing if the mouse position is
// unknown.
std::optional<Vec2> page_mouse(const App& app, const FrameInput& input) {
    if (!input.mouse) return {};
    return page_point(page_shown(app, input), {input.width, input.height}, *input.mouse);
}

FrameOutput frame_step(App& app, FrameInput input, Instant now) {
    const double seconds = frame_time(app, now);
    keys_follow(app, input, seconds);
    FrameOutput out;
    // Asked before enter_take, which removes the very Enter that this looks for.
    out.toggle_fullscreen = fullscreen_is_asked(app, input);
    enter_take(app, input);
    escape_step(app, input, out);
    if (app.menu.open && !app.look.open) menu_step(app, input, out);
    if (game_has_keys(app) && input.active && !app.demo_bot) {
        cheats_step(app, input.typed);
    } else {
        app.cheat_ring.clear();
    }
    if (app.arena) arena_step(app, input);
    look_panel_step(app, input, float(seconds));
    profiler_step(app, input);
    // After the menu and the look panel, so that a setting changed in this frame already holds for
    // its controls and ticks.
    settings_hand_on(app.look.look.light);

    const LocalInput controls = controls_step(app, input, seconds);
    network_step(app, seconds, now);
    pace_choose(app);
    const uint32_t ticks = ticks_due(app, seconds);
    ticks_play(app, controls, seconds, ticks);
    if (is_paused(app)) ears_pause();
    sends_step(app, now);

    map_step(app, input, out);
    app.view.tick_blend = float(clamp(app.tick_accumulator / double(TICK), 0, 1));
    app.view.profiler.ticks = ticks;
    title_step(app, seconds, ticks, out);
    if (app.demo_bot) {
        demo_step(app, seconds);
    } else {
        progress_step(app, out);
    }
    // Built last, from the settings as they now stand. The next frame's clicks are matched against
    // this view, because it is the one the player sees.
    app.view.menu_view.reset();
    if (app.menu.open) {
        app.menu.look_values = app.look.look.light;
        app.menu.has_card = app.has_card;
        app.view.menu_view = menu_view(app.menu, app.demo_bot.has_value());
    }
    return out;
}
