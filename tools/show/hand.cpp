/*
 * Plays the real app without a window, driven by lines of text and a clock of its own. A line is
 * cut at its commas, and the steps become held keys and mouse movement over frames of equal
 * length. Time passes only in those frames, so the game stands still while the next line is
 * awaited. HandRun carries the app, the renderer and the clock from step to step. After the steps
 * of a line a picture is saved, and its path and the seconds played so far are printed.
 */
#include <fmt/format.h>

#include <cmath>
#include <filesystem>
#include <iostream>
#include <map>
#include <sstream>

#include "app/play.h"
#include "base/text.h"
#include "gfx/gfx_between.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

// The whole game for somebody who sees still pictures and has all the time in the world. Each line
// of the input is a list of steps with commas between them; it gives one line with the pictures
// saved.

namespace {

constexpr uint32_t WIDTH = 1280;
constexpr uint32_t HEIGHT = 800;
constexpr uint32_t ROWS = 270;
// The length of a frame in game time, however long the computer needs for it.
constexpr double STEP = 1.0 / 30;

const std::map<std::string_view, Key> KEYS{
    {"w",     Key::w         },
    {"a",     Key::a         },
    {"s",     Key::s         },
    {"d",     Key::d         },
    {"e",     Key::e         },
    {"f",     Key::f         },
    {"q",     Key::q         },
    {"r",     Key::r         },
    {"space", Key::space     },
    {"tab",   Key::tab       },
    {"enter", Key::enter     },
    {"esc",   Key::escape    },
    {"up",    Key::up        },
    {"down",  Key::down      },
    {"fire",  Key::mouse_left},
    {"1",     Key::digit_1   },
    {"2",     Key::digit_2   },
    {"3",     Key::digit_3   },
    {"4",     Key::digit_4   },
    {"5",     Key::digit_5   },
    {"6",     Key::digit_6   },
    {"7",     Key::digit_7   },
    {"8",     Key::digit_8   },
};

struct HandRun {
    App app{};
    Offscreen screen{};
    std::string folder{};
    Instant now{};
    double seconds = 0;
    int pictures = 0;
};

// One picture of the game, as a window would show it.
void hand_frame(HandRun& run, FrameInput input) {
    // Callers set just the mouse and the keys; the window's size and its being active are the same
    // for all frames.
    input.width = WIDTH;
    input.height = HEIGHT;
    input.active = true;
    // The app is given this made-up time, so it must move on by the same STEP as the seconds that
    // are printed.
    run.now = instant_after(run.now, STEP);
    run.seconds += STEP;
    frame_step(run.app, std::move(input), run.now);
}

void hand_fill(HandRun& run) {
    Offscreen& screen = run.screen;
    // Shows the game between two ticks, by the blend that the last frame left in the view. The
    // shape from renderer_begin_frame is needed by frame_fill, hence the order.
    game_shown_between(run.app.game, run.app.view.tick_blend, [&](const Game& shown) {
        const FrameShape shape = renderer_begin_frame(screen.renderer, run.app.look.look.light);
        frame_fill(screen.frame, screen.memory, run.app.view, shown, run.app.look, shape);
    });
}

void hand_picture(HandRun& run) {
    Offscreen& screen = run.screen;
    // Filled anew for the drawing, whatever hand_hold has filled before. The pixels can be read
    // only after the draw.
    hand_fill(run);
    offscreen_renew_shadows(screen.renderer);
    renderer_draw_frame(screen.renderer, screen.frame);
    // The number goes up with each picture of the run: 0000.png, 0001.png and so on. A new run in
    // the same folder starts at 0000 again.
    const std::string path = fmt::format("{}/{:04}.png", run.folder, run.pictures++);
    png_write(path, offscreen_read(screen), WIDTH, HEIGHT);
    fmt::print("{}  ", path);
}

// Lets time run with these keys held and the mouse moving evenly.
void hand_hold(HandRun& run, const KeySet& keys, double seconds, float right = 0, float down = 0) {
    // At least one frame, so that even a time of 0 presses the keys. Half a second is 15 frames,
    // and a turn of 120 is then spread as 8 in each.
    const int frames = std::max(1, int(std::lround(seconds / STEP)));
    for (int i = 0; i < frames; ++i) {
        hand_frame(
            run,
            {.mouse_dx = right / float(frames), .mouse_dy = down / float(frames), .actions = keys});
        // Frames are filled without being drawn when less than UNSEEN_TIME is left, this frame
        // included; the earlier ones of a long hold skip that work.
        if (float(frames - i) * float(STEP) < UNSEEN_TIME) hand_fill(run);
    }
}

// Keys by name, with "+" between them. Nothing when one is not known.
std::optional<KeySet> keys_read(const std::string& names) {
    // An empty text gives an empty set, not a failure: "turn" without keys relies on it. A single
    // unknown name discards the whole set.
    KeySet keys{};
    std::istringstream parts(names);
    for (std::string name; std::getline(parts, name, '+');) {
        const auto key = KEYS.find(name);
        if (key == KEYS.end()) return {};
        keys[size_t(key->second)] = true;
    }
    return keys;
}

// "w+fire 0.5", "turn 120 -30", "turn 120 -30 w+fire", "wait 1" or "picture".
bool hand_step(HandRun& run, const std::string& line) {
    std::istringstream words(line);
    std::string verb, names;
    // Reading by words skips the blanks that follow a comma.
    words >> verb;
    if (verb == "picture") {
        hand_picture(run);
        return true;
    }
    if (verb == "turn") {
        float right = 0, down = 0;
        if (!(words >> right >> down)) return false;
        words >> names;
        const auto keys = keys_read(names);
        // Larger turns take longer: "turn 120 -30" lasts 0.1 + 150 / 4000 = 0.1375 seconds, which
        // makes 4 frames of 30 to the right and -7.5 down.
        if (keys)
            hand_hold(run, *keys, 0.1 + (std::abs(right) + std::abs(down)) / 4000, right, down);
        return keys.has_value();
    }
    double seconds = 0.1;
    // With no number after the keys the 0.1 stays, which is 3 frames. A word that is no number
    // turns it into 0, and hand_hold makes one frame of that.
    words >> seconds;
    const auto keys = verb == "wait" ? KeySet{} : keys_read(verb);
    if (!keys) return false;
    // At most a minute in one step, so a mistyped number can't keep the run busy for long.
    hand_hold(run, *keys, std::min(seconds, 60.0));
    return true;
}

int hand_show(Words words) {
    // Without a second word the sector is 0; the value is missing only when the word can't be read
    // as a number.
    const auto sector = words.size() == 2 ? text_number<uint32_t>(words[1]) : 0;
    if (words.empty() || words.size() > 2 || !sector) {
        fmt::print(stderr, "it takes a folder, and the number of a sector\n");
        return 1;
    }
    std::filesystem::create_directories(words[0]);
    HandRun run{.app = app_new({.sector = sector}, {}),
                .screen = offscreen_open(WIDTH, HEIGHT, ROWS),
                .folder = words[0]};
    run.app.has_card = true;
    // The clock starts from the app's own last frame, so the first frame is exactly one STEP long.
    run.now = run.app.last_frame;
    for (std::string line; std::getline(std::cin, line);) {
        std::istringstream steps(line);
        // An empty line has no steps and just saves a picture. An unknown step is reported, and
        // the rest of the line still runs.
        for (std::string step; std::getline(steps, step, ',');)
            if (!hand_step(run, step)) fmt::print("unknown: {}  ", step);
        hand_picture(run);
        fmt::print("after {:.1f} s\n", run.seconds);
        // Whoever reads through a pipe needs the answer before sending the next line, so it can't
        // wait in the buffer.
        std::fflush(stdout);
    }
    return 0;
}

const bool added = show_add(
    {"hand", "FOLDER [SECTOR]", "play in still pictures; tools/hand tells how", hand_show});

}  // namespace
