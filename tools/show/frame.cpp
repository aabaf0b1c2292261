/*
 * Saves what a marine sees in a sector, drawn either by the graphics card or in software, and
 * measures how long that takes. Both commands enter the sector, place the marine and write the
 * picture before they time anything, so the file shows the game before the clock is moved.
 * frame_save and plain_frame_save do the drawing alone, for other commands that bring a game of
 * their own.
 */
#include "frame.h"

#include <fmt/format.h>

#include <chrono>

#include "base/instants.h"
#include "base/text.h"
#include "game/game.h"
#include "game/sectors.h"
#include "game/settings.h"
#include "levels/world.h"
#include "offscreen.h"
#include "plain/plain_frame.h"
#include "png.h"
#include "show.h"

namespace {

constexpr uint32_t WIDTH = 1280;
constexpr uint32_t HEIGHT = 800;
constexpr uint32_t ROWS = 270;
constexpr int TIMED_FRAMES = 4;

// Falls back both when the word is missing and when it is no number, so a word such as - leaves
// that value alone.
float number(Words words, size_t word, float otherwise) {
    return word < words.size() ? text_number<float>(words[word]).value_or(otherwise) : otherwise;
}

// The local marine where the words want it, else at the start of the sector.
void marine_place(Game& game, Words words) {
    if (game.players.empty()) return;
    Player& marine = game.players[game.local_index];
    marine.state = IN_PLAY;
    marine.pos.x = number(words, 2, marine.pos.x);
    marine.pos.z = number(words, 3, marine.pos.z);
    marine.yaw = number(words, 4, marine.yaw);
    marine.pitch = number(words, 5, marine.pitch);
    // Last, because the floor has to be looked up where the words have put the marine.
    marine.pos.y = level_floor_at(game.level, ground(marine.pos)) + EYE_HEIGHT;
}

// Milliseconds a frame, with the card's own time.
double frame_time(Offscreen& screen, Game& game) {
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    for (int i = 0; i < TIMED_FRAMES; ++i) {
        // Only the clock moves, without game_step, so the frames differ just in what follows the
        // clock.
        game.clock += TICK;
        offscreen_draw(screen, game);
    }
    // Reading the pixels back waits for the card; without it the time would cover little more than
    // handing over the work. Its cost is spread over the four frames.
    offscreen_read(screen);
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count() / TIMED_FRAMES;
}

}  // namespace

void frame_save(Game& game, const std::string& file) {
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    offscreen_draw(screen, game);
    png_write(file, offscreen_read(screen), WIDTH, HEIGHT);
}

namespace {

int frame_show(Words words) {
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    marine_place(game, words);
    // Opened here rather than through frame_save, since the same screen is needed again for the
    // timing.
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    offscreen_draw(screen, game);
    png_write(words[1], offscreen_read(screen), WIDTH, HEIGHT);
    fmt::print("{}, {:.1f} ms a frame\n", screen.renderer.card.description,
               frame_time(screen, game));
    if (const auto reason = renderer_lost_reason(screen.renderer)) fmt::print("{}\n", *reason);
    return 0;
}

// Pictures a second, over a whole second.
double plain_rate(View& view, const Game& game) {
    const Instant start = instant_now();
    int pictures = 0;
    // The last picture may run past the second, so the count is divided by the time really taken:
    // 21 pictures in 1.05 seconds give 20.
    for (; seconds_between(start, instant_now()) < 1; ++pictures) software_frame_render(view, game);
    return pictures / seconds_between(start, instant_now());
}

int plain_show(Words words) {
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    marine_place(game, words);
    View view = plain_frame_save(game, words[1]);
    // On for a single picture, to list its stages, and off again before the rate is taken, so that
    // profiling does not slow it.
    view.profiler.on = true;
    software_frame_render(view, game);
    for (const auto& [stage, ms] : view.profiler.stages) fmt::print("{:8} {:.2f} ms\n", stage, ms);
    view.profiler.on = false;
    fmt::print("{:.0f} pictures a second\n", plain_rate(view, game));
    return 0;
}

const bool plain_added = show_add({"plain", "SECTOR FILE [X Z YAW PITCH]",
                                   "the same without a graphics card, and how fast", plain_show});

const bool added = show_add({"frame", "SECTOR FILE [X Z YAW PITCH]",
                             "what a marine sees, and how long the card takes", frame_show});

}  // namespace

View plain_frame_save(const Game& game, const std::string& file) {
    // A global that stays at 1 for the rest of the program, set before the view is made.
    PICTURE_SCALE = 1;
    View view = view_new();
    software_frame_render(view, game);
    png_write(file, view.canvas.pixels, uint32_t(view.canvas.width), uint32_t(view.canvas.height));
    return view;
}
