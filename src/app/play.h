#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "app/main_files.h"
#include "app/main_options.h"
#include "audio/hearing.h"
#include "base/instants.h"
#include "bot/bot.h"
#include "game/game.h"
#include "game/inputs.h"
#include "gfx/view.h"
#include "hud/menu.h"
#include "hud/page.h"
#include "hud/style_panel.h"
#include "net/net.h"
#include "platform/window.h"

// The running game as the window and the benchmark own it, and its work for each picture.

// What the player did since the last picture. Without the keyboard nothing is held or typed.
struct FrameInput {
    std::string typed{};
    float mouse_dx = 0;  // of a captured mouse, in pixels
    float mouse_dy = 0;
    float width = 0;  // of the window
    float height = 0;
    std::optional<Vec2> mouse{};  // where it is, unless it is captured
    float wheel = 0;              // whole notches
    KeySet actions{};
    bool active = false;  // the window has the keyboard
};

inline bool is_held(const FrameInput& input, Key key) {
    return input.actions[size_t(key)];
}

// What the frame loop has to do after a step.
struct FrameOutput {
    std::optional<std::string> title{};
    std::optional<std::string> name{};  // to be saved, like the next two
    std::optional<std::string> zoom{};
    std::optional<uint32_t> progress{};
    bool quit = false;
    bool toggle_fullscreen = false;
};

// What the keys and mouse buttons have done, kept in every frame.
struct KeyLatch {
    KeySet now{};
    KeySet before{};  // in the last frame
    KeySet spent{};   // held since before a panel, a menu or the window opened; until they are let
                      // go, they press nothing there
    std::array<float, KEY_COUNT> seconds{};  // held so far
    float unsure = 0;             // seconds in which a new window may not know yet what is held
    std::optional<Vec2> mouse{};  // in the last frame
    std::optional<Vec2> click{};  // that opened something, where a second one may still follow
    float click_age = 0;
};

struct App {
    Game game{};
    EarsState ears{};  // what the local marine hears
    MusicState music{};
    View view = view_new();
    LookPanel look = look_state_new();  // all settings of the player
    bool has_card = false;              // that draws; without one there is no look panel
    Net net{};
    MenuState menu{};
    NetRole launch_role{};                  // for later runs
    float speed = 1;                        // factor of the game's time
    bool title = false;                     // the run began with the title: there is a menu
    bool arena = false;                     // the proving ground
    std::optional<BotState> demo_bot{};     // plays behind the title until somebody starts a run
    std::optional<uint32_t> demo_sector{};  // else any
    float demo_clock = 0;
    uint32_t demo_random = 0;

    std::string cheat_ring{};  // the last letters and digits typed while playing
    KeyLatch keys{};
    bool enter_is_taken = false;   // by Alt+Enter, until it is let go
    bool buttons_are_off = false;  // until they are let go: a click that closes a menu never fires
    MapZoom zoom{};

    Instant last_frame{};
    double tick_accumulator = 0;  // seconds not played yet
    float pending_turn = 0;       // of frames without a tick
    float pending_tilt = 0;
    int pending_wheel = 0;
    PlayerInput last_input{.weapon = 1, .present = true};  // of the own marine

    double title_clock = 0;  // since the window's title was made
    uint64_t title_ticks = 0;
    uint32_t title_frames = 0;
};

// The key went down in this frame.
inline bool is_pressed(const App& app, const FrameInput& input, Key key) {
    return is_held(input, key) && !app.keys.before[size_t(key)] && !app.keys.spent[size_t(key)];
}

// For whatever opens: what is held now presses nothing there, nor does the rest of a double click.
void keys_spend(App& app);

// The same for a window that takes another's place. It hears of keys only when they repeat.
void keys_spend_for_window(App& app);

// The page that lies over the picture now, and the mouse on it. The processor's picture keeps its
// size in every window.
PageSize page_shown(const App& app, const FrameInput& input);
std::optional<Vec2> page_mouse(const App& app, const FrameInput& input);

// Begins to read what every game needs, on threads of its own. Whoever asks for it first waits.
void content_read_ahead();

// The game that the command line asks for: the title with a bot behind it, or a sector.
App app_new(const LaunchOptions& options, const SavedFiles& saved);

// The network as the role wants it. What cannot be opened is reported on the console, and the run
// is a solo one.
Net net_new(const NetRole& role, std::string_view player_name);

// The game of a run that begins, in sector 0 or the given one. Its marines come in as those do who
// join later. A guest gets its sector from the host.
Game run_game_new(const Net& net, std::optional<uint32_t> sector, uint32_t cycle = 1);

// Starts a run in that sector, as counted by the progress. `join_others`: may move over to the game
// of somebody else.
void app_new_run(App& app, uint32_t progress, bool join_others);

// Shows a bot in some sector of the campaign, with weapons to show. In a sector that is given it is
// the same fight each time, which can be measured.
void demo_restart(App& app);

// Everything that the game does between two pictures: keys, network, and as many ticks as the time
// since the last call asks for. `now` never runs backwards.
FrameOutput frame_step(App& app, FrameInput input, Instant now);
