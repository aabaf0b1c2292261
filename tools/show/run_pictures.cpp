/*
 * Saves pictures of a running game at even intervals and measures how bright their middle is.
 * run_pictures_new opens the screen that all pictures share, run_pictures_step draws on it and
 * collects one grey for each saved picture, and run_pictures_tell sums these up at the end.
 */
#include "run_pictures.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <span>

#include "game/ending.h"
#include "game/game.h"
#include "png.h"

namespace {

constexpr uint32_t WIDTH = 1280;
constexpr uint32_t HEIGHT = 800;
constexpr uint32_t ROWS = 270;

constexpr float BRIGHT_ENOUGH = 45;

// The weights add up to 1, so white gives 255; pure red, 0xff0000, gives 0.3 * 255 = 76.5. The
// span must not be empty, as the sum is divided by its size.
float mean_grey(std::span<const uint32_t> pixels) {
    double sum = 0;
    for (const uint32_t pixel : pixels)
        sum += 0.3 * (pixel >> 16 & 255) + 0.59 * (pixel >> 8 & 255) + 0.11 * (pixel & 255);
    return float(sum / double(pixels.size()));
}

// Between the panels above and the weapon below.
float machines_grey(std::span<const uint32_t> picture) {
    // Rows 280 to 479 of 800, at full width. The picture must have WIDTH * HEIGHT pixels, row
    // after row from the top.
    constexpr uint32_t TOP = HEIGHT * 35 / 100, BOTTOM = HEIGHT * 60 / 100;
    return mean_grey(picture.subspan(TOP * WIDTH, (BOTTOM - TOP) * WIDTH));
}

}  // namespace

RunPictures run_pictures_new(const std::string& folder, const std::string& name, float every) {
    std::filesystem::create_directories(folder);
    return {
        .name = folder + "/" + name, .every = every, .screen = offscreen_open(WIDTH, HEIGHT, ROWS)};
}

void run_pictures_step(RunPictures& pictures, const Game& game, float time) {
    // The time since the last full interval. It is below TICK just after an interval begins: with
    // one every 10 seconds, at 20.01 s it is 0.01.
    const float since = std::fmod(time, pictures.every);
    const bool is_time = since < TICK;
    if (!is_time && since > pictures.every - UNSEEN_TIME) offscreen_fill(pictures.screen, game);
    const Player& marine = game.players[game.local_index];
    // A picture that is skipped here is not made up for later; the next chance comes a whole
    // interval on.
    if (!is_time || !marine.alive || marine.state != IN_PLAY || ending_is_shown(game)) return;
    offscreen_renew_shadows(pictures.screen.renderer);
    offscreen_draw(pictures.screen, game);
    const std::vector<uint32_t> picture = offscreen_read(pictures.screen);
    png_write(fmt::format("{}-{:04.0f}.png", pictures.name, time), picture, WIDTH, HEIGHT);
    pictures.greys.push_back(machines_grey(picture));
    fmt::print("  {:5.0f} s  grey {:3.0f}  at {:5.0f} {:5.0f}  looking {:5.2f}\n", time,
               pictures.greys.back(), marine.pos.x, marine.pos.z, marine.yaw);
}

void run_pictures_tell(const RunPictures& pictures) {
    // The smallest of no values is undefined, and the share would divide by zero.
    if (pictures.greys.empty()) return;
    const auto bright =
        std::ranges::count_if(pictures.greys, [](float grey) { return grey > BRIGHT_ENOUGH; });
    fmt::print("  {} pictures, the darkest {:.0f}, {:.0f} % above {}\n", pictures.greys.size(),
               std::ranges::min(pictures.greys),
               100 * double(bright) / double(pictures.greys.size()), BRIGHT_ENOUGH);
}
