/*
 * Runs SDL windows: opens them, turns events and the state of keyboard and mouse into a
 * WindowInput, and draws pictures into the window surface. Everything goes through window_update,
 * which waits out the interval, empties what belongs to one update, takes the queued events and
 * then reads what is held. window_show ends with such an update when it succeeds, while a caller
 * that draws through window_native has to call window_update itself. The event queue, the keyboard
 * state and the mouse mode belong to SDL as a whole, not to one window, so events are compared
 * with the window's id where that matters.
 */
#include "platform/window.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_syswm.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string_view>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<float>;

// With frequent updates a key held for 400 ms types five times: at 0, 250, 300, 350 and 400 ms.
constexpr auto REPEAT_DELAY = std::chrono::milliseconds(250);
constexpr auto REPEAT_INTERVAL = std::chrono::milliseconds(50);
constexpr int WHEEL_NOTCH = 120;  // fine wheels turn in parts of a notch
constexpr int FRAME_ROOM = 48;    // pixels for a title bar and borders

// A key that types, from its press to its release.
struct TypingKey {
    SDL_Scancode place;
    char letter;
    // The instant from which the next repeat is due.
    Clock::time_point repeats_at;
};

struct HeldKey {
    Key key;
    SDL_Scancode place;
};
// A key may stand here twice, as enter, shift and alt do; held_update then takes it as held when
// either place is down.
constexpr auto HELD_KEYS = std::to_array<HeldKey>({
    {Key::w,         SDL_SCANCODE_W        },
    {Key::a,         SDL_SCANCODE_A        },
    {Key::s,         SDL_SCANCODE_S        },
    {Key::d,         SDL_SCANCODE_D        },
    {Key::up,        SDL_SCANCODE_UP       },
    {Key::down,      SDL_SCANCODE_DOWN     },
    {Key::left,      SDL_SCANCODE_LEFT     },
    {Key::right,     SDL_SCANCODE_RIGHT    },
    {Key::page_up,   SDL_SCANCODE_PAGEUP   },
    {Key::page_down, SDL_SCANCODE_PAGEDOWN },
    {Key::left_ctrl, SDL_SCANCODE_LCTRL    },
    {Key::space,     SDL_SCANCODE_SPACE    },
    {Key::r,         SDL_SCANCODE_R        },
    {Key::n,         SDL_SCANCODE_N        },
    {Key::b,         SDL_SCANCODE_B        },
    {Key::k,         SDL_SCANCODE_K        },
    {Key::e,         SDL_SCANCODE_E        },
    {Key::digit_1,   SDL_SCANCODE_1        },
    {Key::digit_2,   SDL_SCANCODE_2        },
    {Key::digit_3,   SDL_SCANCODE_3        },
    {Key::digit_4,   SDL_SCANCODE_4        },
    {Key::digit_5,   SDL_SCANCODE_5        },
    {Key::digit_6,   SDL_SCANCODE_6        },
    {Key::digit_7,   SDL_SCANCODE_7        },
    {Key::digit_8,   SDL_SCANCODE_8        },
    {Key::f2,        SDL_SCANCODE_F2       },
    {Key::f10,       SDL_SCANCODE_F10      },
    {Key::f11,       SDL_SCANCODE_F11      },
    {Key::enter,     SDL_SCANCODE_RETURN   },
    {Key::enter,     SDL_SCANCODE_KP_ENTER },
    {Key::backspace, SDL_SCANCODE_BACKSPACE},
    {Key::delete_,   SDL_SCANCODE_DELETE   },
    {Key::shift,     SDL_SCANCODE_LSHIFT   },
    {Key::shift,     SDL_SCANCODE_RSHIFT   },
    {Key::alt,       SDL_SCANCODE_LALT     },
    {Key::alt,       SDL_SCANCODE_RALT     },
    {Key::tab,       SDL_SCANCODE_TAB      },
    {Key::escape,    SDL_SCANCODE_ESCAPE   },
    {Key::f,         SDL_SCANCODE_F        },
    {Key::v,         SDL_SCANCODE_V        },
    {Key::q,         SDL_SCANCODE_Q        },
});
// Stops the build when a new Key has no row above. The four exceptions are filled in by
// held_update itself.
static_assert(
    [] {
        KeySet found{};
        for (const HeldKey& held : HELD_KEYS) found[size_t(held.key)] = true;
        return std::ranges::count(found, false) == 4;  // plus, minus and the mouse buttons
    }(),
    "each key needs its place on the keyboard");

}  // namespace

// What lasts from one update to the next. went_down and clicked are emptied at the start of each,
// while typing and wheel_parts carry over.
struct GameWindow {
    SDL_Window* handle = nullptr;
    WindowInput input{};
    std::vector<TypingKey> typing{};
    std::array<bool, SDL_NUM_SCANCODES> went_down{};  // since the last update
    uint32_t clicked = 0;                             // buttons likewise
    // What is left of an unfinished notch, in parts of WHEEL_NOTCH, with the sign of its
    // direction.
    int wheel_parts = 0;
    bool captured = false;
    bool captured_before = false;  // in the last update
    Clock::duration interval{};
    Clock::time_point updated_at{};
};

namespace {

// Without a display SDL falls back to drivers that draw into nothing.
bool display_exists() {
    // The hint also covers SDL's environment variable. Whoever asks for a driver gets it, even one
    // that draws into nothing.
    const char* asked = SDL_GetHint(SDL_HINT_VIDEODRIVER);
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    return asked || (driver != "offscreen" && driver != "dummy");
}

bool video_start() {
    if (SDL_WasInit(SDL_INIT_VIDEO)) return true;
    // An accelerated window surface would replace the native window below the GPU library's feet.
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0");
    if (SDL_Init(SDL_INIT_VIDEO) != 0) return false;
    if (!display_exists()) {
        // Otherwise the next attempt would find video running and skip the check for a display.
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return false;
    }
    SDL_StopTextInput();  // an input method may swallow keys
    return true;
}

// The position may be one of SDL's special values for centring instead of a coordinate.
struct Placing {
    SDL_Rect area;
    uint32_t style;
};

Placing placing_full(const WindowOptions& options) {
    Placing placing{{}, SDL_WINDOW_BORDERLESS};
    SDL_GetDisplayBounds(options.monitor, &placing.area);
    return placing;
}

// What panels leave free of a monitor. With several monitors the desktop may name a strip, or none.
SDL_Rect monitor_room(int monitor) {
    SDL_Rect whole{}, room{};
    SDL_GetDisplayBounds(monitor, &whole);
    const bool is_known = SDL_GetDisplayUsableBounds(monitor, &room) == 0;
    // The free part counts only when it is more than half of the monitor both ways. Of 1920x1080,
    // a room of 1920x1040 is taken, but a strip of 1920x40 is not, and the whole monitor is used.
    return is_known && 2 * room.w > whole.w && 2 * room.h > whole.h ? room : whole;
}

// A window too large for the room opens maximised, since the window manager alone knows the exact
// frame. Its size is what the player gets who makes it smaller.
Placing placing_framed(const WindowOptions& options) {
    const int centred = int(SDL_WINDOWPOS_CENTERED_DISPLAY(options.monitor));
    Placing placing{
        {centred, centred, options.width, options.height},
        SDL_WINDOW_RESIZABLE
    };
    const SDL_Rect room = monitor_room(options.monitor);
    // In a room of 1920x1040 a window of 1280x720 stays as it is. One of 1920x1080 is cut to
    // 1872x992 and opens maximised.
    const int width = std::min(options.width, room.w - FRAME_ROOM);
    const int height = std::min(options.height, room.h - FRAME_ROOM);
    if (width == options.width && height == options.height) return placing;
    return {
        {centred, centred, width, height},
        SDL_WINDOW_RESIZABLE | SDL_WINDOW_MAXIMIZED
    };
}

void icon_set(SDL_Window* handle, std::vector<uint32_t> icon) {
    // The picture is taken as a square: 1024 pixels give a side of 32, and an empty one sets no
    // icon.
    const int side = int(std::sqrt(double(icon.size())));
    if (side == 0) return;
    // The surface only borrows the pixels, so the vector must live until it is freed. SDL keeps a
    // copy of its own for the window.
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(icon.data(), side, side, 32, side * 4,
                                                              SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(handle, surface);
    SDL_FreeSurface(surface);
}

// What a key gives, 0 for nothing that the game knows. Digits keep their place, which many
// keyboards label with something else; letters and signs go by what the key says, and where it says
// none of them by what an American one has there.
char key_letter(SDL_Scancode place) {
    constexpr std::string_view DIGITS = "1234567890";
    // SDL numbers these places from 1 to 9 with 0 after them, the order of DIGITS. The place of 0
    // lies nine further and gives its last character.
    if (place >= SDL_SCANCODE_1 && place <= SDL_SCANCODE_0) return DIGITS[place - SDL_SCANCODE_1];
    if (place >= SDL_SCANCODE_KP_1 && place <= SDL_SCANCODE_KP_0) {
        return DIGITS[place - SDL_SCANCODE_KP_1];
    }
    const SDL_Keycode says = SDL_GetKeyFromScancode(place);
    if (says >= 'a' && says <= 'z') return char(says - 'a' + 'A');
    if (says == '-' || says == '.') return char(says);
    // On an American keyboard plus shares its key with the equals sign, so it counts without shift
    // too.
    if (says == '+' || says == '=') return '+';
    // Reached when the label is no Latin letter, as with a Cyrillic layout.
    if (place >= SDL_SCANCODE_A && place <= SDL_SCANCODE_Z) {
        return char('A' + place - SDL_SCANCODE_A);
    }
    switch (place) {
        case SDL_SCANCODE_EQUALS:
        case SDL_SCANCODE_KP_PLUS:
            return '+';
        case SDL_SCANCODE_MINUS:
        case SDL_SCANCODE_KP_MINUS:
            return '-';
        case SDL_SCANCODE_PERIOD:
        case SDL_SCANCODE_KP_PERIOD:
            return '.';
        // Backspace is typed and repeated like a letter, so whoever reads typed has to expect it.
        case SDL_SCANCODE_BACKSPACE:
            return '\b';
        default:
            return 0;
    }
}

void key_pressed(GameWindow& window, const SDL_KeyboardEvent& event) {
    // SDL's own repeats are dropped, because typing_repeat makes them at a fixed pace.
    if (event.repeat) return;
    // Noted before the letter is looked at, since keys that type nothing can be held as well.
    window.went_down[event.keysym.scancode] = true;
    const char letter = key_letter(event.keysym.scancode);
    if (letter == 0 || letter == '+') return;  // no name and no word has one
    window.input.typed += letter;
    window.typing.push_back({event.keysym.scancode, letter, Clock::now() + REPEAT_DELAY});
}

void key_released(GameWindow& window, SDL_Scancode place) {
    std::erase_if(window.typing, [&](const TypingKey& key) { return key.place == place; });
}

void typing_repeat(GameWindow& window) {
    const auto now = Clock::now();
    for (TypingKey& key : window.typing) {
        if (now < key.repeats_at) continue;
        window.input.typed += key.letter;
        // A late update gives one letter, not a burst. If a repeat was due at 250 ms and the
        // update comes at 400, the next is due at 400 instead of 300.
        key.repeats_at = std::max(key.repeats_at + REPEAT_INTERVAL, now);
    }
}

void event_take(GameWindow& window, const SDL_Event& event) {
    const uint32_t id = SDL_GetWindowID(window.handle);
    switch (event.type) {
        case SDL_QUIT:
            window.input.open = false;
            return;
        case SDL_WINDOWEVENT:
            // SDL_QUIT comes by itself only when the last window closes, so the closing of this
            // one is looked for separately.
            if (event.window.windowID == id && event.window.event == SDL_WINDOWEVENT_CLOSE) {
                window.input.open = false;
            }
            return;
        case SDL_KEYDOWN:
            if (event.key.windowID == id) key_pressed(window, event.key);
            return;
        case SDL_KEYUP:
            // Taken from whatever window it is reported for, since a key whose release is missed
            // would go on typing.
            key_released(window, event.key.keysym.scancode);
            return;
        case SDL_MOUSEBUTTONDOWN:
            // The same mask that SDL_GetMouseState uses, so held_update can join the two.
            if (event.button.windowID == id) window.clicked |= SDL_BUTTON(event.button.button);
            return;
        case SDL_MOUSEMOTION:
            // Several movements may come in one update, so they are added up.
            window.input.moved_x += event.motion.xrel;
            window.input.moved_y += event.motion.yrel;
            return;
        case SDL_MOUSEWHEEL:
            // A fine wheel that reports a quarter of a notch adds 30, and the fourth such event
            // completes the notch.
            window.wheel_parts += int(std::lround(event.wheel.preciseY * WHEEL_NOTCH));
            return;
        default:
            return;
    }
}

// With an interval of 10 ms and an aim at 100, waking at 101 still leaves the next aim at 110. If
// the work lasts until 130, the aim becomes 130 and the missed instants are dropped. The first
// update has updated_at at the clock's epoch, so it does not wait.
void interval_wait(GameWindow& window) {
    // Counted from the instant that was aimed at, so that late wakings do not add up.
    window.updated_at = std::max(window.updated_at + window.interval, Clock::now());
    if (window.interval > Clock::duration{}) std::this_thread::sleep_until(window.updated_at);
}

// A tap shorter than a frame leaves no trace in the state of the keyboard, hence the events.
void held_update(GameWindow& window, uint32_t buttons) {
    KeySet& held = window.input.held;
    held = {};
    // Without the focus nothing is held, whatever the keyboard says.
    if (!window.input.active) return;
    const uint8_t* down = SDL_GetKeyboardState(nullptr);
    const auto is_down = [&](size_t place) { return down[place] || window.went_down[place]; };
    for (auto [key, place] : HELD_KEYS) held[size_t(key)] |= is_down(place);
    // Plus and minus go by the label of a key, not by a fixed place, so every place that is down
    // is asked.
    for (size_t place = 0; place < SDL_NUM_SCANCODES; ++place) {
        if (!is_down(place)) continue;
        const char sign = key_letter(SDL_Scancode(place));
        if (sign == '+') held[size_t(Key::plus)] = true;
        if (sign == '-') held[size_t(Key::minus)] = true;
    }
    buttons |= window.clicked;
    held[size_t(Key::mouse_left)] = buttons & SDL_BUTTON_LMASK;
    held[size_t(Key::mouse_right)] = buttons & SDL_BUTTON_RMASK;
}

void input_update(GameWindow& window) {
    WindowInput& input = window.input;
    // Emptied before the queue is read, because event_take adds to these values.
    input.typed.clear();
    input.moved_x = input.moved_y = 0;
    window.went_down = {};
    window.clicked = 0;
    SDL_Event event;
    while (SDL_PollEvent(&event)) event_take(window, event);

    // Read after the events, as they may have changed the focus and also bring SDL's keyboard
    // state up to date.
    input.active = SDL_GetWindowFlags(window.handle) & SDL_WINDOW_INPUT_FOCUS;
    SDL_GetWindowSizeInPixels(window.handle, &input.width, &input.height);
    held_update(window, SDL_GetMouseState(&input.mouse_x, &input.mouse_y));
    if (input.active) {
        // After the events, so that a key released in the meantime does not repeat once more.
        typing_repeat(window);
    } else {
        // The releases may go to another window from now on, so the keys are forgotten instead of
        // typing on when the focus returns.
        window.typing.clear();
        input.typed.clear();
    }
    // The first movement after the capture is the jump to where the mouse is held.
    if (!window.captured || !window.captured_before) input.moved_x = input.moved_y = 0;
    window.captured_before = input.captured = window.captured;
    // Division rounds towards zero and the remainder keeps its sign: 150 parts give 1 and leave
    // 30, -150 give -1 and leave -30.
    input.wheel = window.wheel_parts / WHEEL_NOTCH;
    window.wheel_parts %= WHEEL_NOTCH;
}

// One pixel of a stretched line: the pixel of the picture that it begins in, and how much of it, in
// parts of 256, lies in the next one.
struct Stretched {
    int from;
    uint32_t next;
    bool operator==(const Stretched&) const = default;
};

// Counts in whole numbers to avoid rounding drift. Two pixels stretched to three give {0, 0}, {0,
// 128} and {1, 0}: the middle one is half of each. next stays below 256, and it is 0 wherever from
// is the last pixel of the picture, so no colour from beyond it is mixed in.
std::vector<Stretched> line_stretch(int length, int shown) {
    std::vector<Stretched> line;
    for (int i = 0; i < shown; ++i) {
        const int from = i * length / shown;
        const int beyond = std::max((i + 1) * length - (from + 1) * shown, 0);
        line.push_back({from, uint32_t(beyond * 256 / length)});
    }
    return line;
}

// Red and blue share one multiplication: a sum is at most 255 * 256, which fits into the 16 bits
// between them. The shift by 8 divides by 256, so 0 and 200 with a part of 128 give 100. The top
// byte becomes 0.
uint32_t colours_mix(uint32_t a, uint32_t b, uint32_t part) {
    constexpr uint32_t RED_BLUE = 0xFF00FF, GREEN = 0x00FF00;
    const uint32_t red_blue = (a & RED_BLUE) * (256 - part) + (b & RED_BLUE) * part;
    const uint32_t green = (a & GREEN) * (256 - part) + (b & GREEN) * part;
    return (red_blue >> 8 & RED_BLUE) | (green >> 8 & GREEN);
}

// Between whole scales pixels are mixed where they meet: letters keep strokes of one width.
void picture_draw(SDL_Surface& target, std::span<const uint32_t> pixels, int width, int height,
                  int stride) {
    // What the picture does not cover stays black.
    SDL_FillRect(&target, nullptr, 0);
    const float scale =
        picture_scale({float(target.w), float(target.h)}, {float(width), float(height)});
    // A picture of 1280x720 on 1920x1200 has the scale 1.5 and is shown as 1920x1080, with 60 free
    // rows above and below. The limit keeps rounding from reaching past the surface.
    const int shown_width = std::min(int(float(width) * scale), target.w);
    const int shown_height = std::min(int(float(height) * scale), target.h);
    const int left = (target.w - shown_width) / 2;
    const int top = (target.h - shown_height) / 2;
    const std::vector<Stretched> columns = line_stretch(width, shown_width);
    const std::vector<Stretched> rows = line_stretch(height, shown_height);
    std::vector<uint32_t> mixed(size_t(width) + 1);  // the last column has a neighbour too
    for (int y = 0; y < shown_height; ++y) {
        // The pitch counts bytes, so the row is found before the pointer turns into one to pixels.
        // The stride of the picture counts pixels.
        auto* row = static_cast<uint8_t*>(target.pixels) + (top + y) * target.pitch;
        auto* to = reinterpret_cast<uint32_t*>(row) + left;
        // When enlarging, many lines repeat: at scale 3 two of three are copied from the line
        // above.
        if (y > 0 && rows[size_t(y)] == rows[size_t(y - 1)]) {
            std::copy_n(reinterpret_cast<uint32_t*>(row - target.pitch) + left, shown_width, to);
            continue;
        }
        const auto [from, next] = rows[size_t(y)];
        const uint32_t* upper = &pixels[size_t(from) * size_t(stride)];
        // With no part of the next row to mix in, there may be no next row, so the same one is
        // read twice.
        const uint32_t* lower = next ? upper + stride : upper;
        for (int x = 0; x < width; ++x) mixed[size_t(x)] = colours_mix(upper[x], lower[x], next);
        for (const Stretched& column : columns) {
            // Rows were mixed first, so only neighbours within one line are left to mix. here[1]
            // is read even when its part is 0, which is why mixed has one element more than the
            // width.
            const uint32_t* here = &mixed[size_t(column.from)];
            *to++ = colours_mix(here[0], here[1], column.next);
        }
    }
}

}  // namespace

WindowHandle window_open(const WindowOptions& options) {
    if (!video_start()) return nullptr;
    const auto [area, style] = options.fullscreen ? placing_full(options) : placing_framed(options);
    SDL_Window* handle =
        SDL_CreateWindow(options.title.c_str(), area.x, area.y, area.w, area.h, style);
    if (!handle) return nullptr;
    // The window has its full size before, since only a window manager would give it that.
    if (options.fullscreen) SDL_SetWindowFullscreen(handle, SDL_WINDOW_FULLSCREEN_DESKTOP);
    icon_set(handle, options.icon);
    SDL_RaiseWindow(handle);
    WindowHandle window(new GameWindow{.handle = handle});
    // Fills in size, focus and mouse, so that window_input has real values before the caller's
    // first update.
    window_update(*window);
    return window;
}

// The mouse mode belongs to SDL and would outlast the window, so it is given back first. Video
// itself stays started for the next window.
void WindowClose::operator()(GameWindow* window) const {
    SDL_SetRelativeMouseMode(SDL_FALSE);
    SDL_DestroyWindow(window->handle);
    delete window;
}

void window_update(GameWindow& window) {
    // Waiting comes first, so that the input is fresh when the caller goes on.
    interval_wait(window);
    input_update(window);
}

// From 2 upwards only whole scales are used: 2.7 becomes 2, while 1.5 and 0.8 stay and fill the
// window one way. The z of a Vec2 is the height here.
float picture_scale(Vec2 window, Vec2 picture) {
    const float fit = std::min(window.x / picture.x, window.z / picture.z);
    return fit >= 2 ? std::floor(fit) : fit;
}

bool window_show(GameWindow& window, std::span<const uint32_t> pixels, int width, int height,
                 int stride) {
    // Asked for each time, since a change of the window's size makes the old surface invalid.
    SDL_Surface* surface = SDL_GetWindowSurface(window.handle);
    // picture_draw writes whole 32-bit pixels and cannot serve another depth.
    if (!surface || surface->format->BytesPerPixel != 4) return false;
    picture_draw(*surface, pixels, width, height, stride);
    if (SDL_UpdateWindowSurface(window.handle) != 0) return false;
    window_update(window);
    return true;
}

const WindowInput& window_input(const GameWindow& window) {
    return window.input;
}

void window_capture_mouse(GameWindow& window, bool on) {
    // Repeating the current state must change nothing, or the reset below would throw away an
    // update's movement.
    if (on == window.captured) return;
    window.captured = on;
    window.captured_before = false;
    SDL_SetRelativeMouseMode(on ? SDL_TRUE : SDL_FALSE);
}

void window_set_title(GameWindow& window, const std::string& title) {
    SDL_SetWindowTitle(window.handle, title.c_str());
}

void window_set_interval(GameWindow& window, float seconds) {
    // An interval of 0 makes interval_wait return without sleeping.
    window.interval = std::chrono::duration_cast<Clock::duration>(Seconds(seconds));
}

std::optional<Monitor> window_monitor(const GameWindow& window) {
    const int number = SDL_GetWindowDisplayIndex(window.handle);
    SDL_Rect area;
    if (number < 0 || SDL_GetDisplayBounds(number, &area) != 0) return {};
    // Zeroed, so that the refresh rate is 0 when SDL cannot tell the mode.
    SDL_DisplayMode mode{};
    SDL_GetCurrentDisplayMode(number, &mode);
    return Monitor{number, area.x, area.y, area.w, area.h, mode.refresh_rate};
}

std::optional<NativeWindow> window_native(const GameWindow& window) {
    SDL_SysWMinfo info;
    // SDL reads the version to know which layout of the structure the caller has, so it must be
    // set before the call.
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window.handle, &info)) return {};
    switch (info.subsystem) {
        case SDL_SYSWM_X11:
            return NativeWindow{.display = info.info.x11.display, .window = info.info.x11.window};
        case SDL_SYSWM_WAYLAND:
            return NativeWindow{
                .wayland = true, .display = info.info.wl.display, .surface = info.info.wl.surface};
        default:
            return {};
    }
}
