/*
 * Pushes hit events onto the surfaces that a marine sees, lets their effects age for a given time
 * and saves one picture. Without a kind all of them are laid out in a grid; with one, three copies
 * are placed above each other. No game step runs: just the effects, the clock and the events move
 * on, so nothing else in the sector acts meanwhile.
 */
#include <fmt/format.h>

#include "base/text.h"
#include "base/trig.h"
#include "game/game.h"
#include "game/game_events.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

constexpr uint32_t WIDTH = 1400;
constexpr uint32_t HEIGHT = 800;
constexpr uint32_t ROWS = 400;
constexpr size_t COLUMNS = 10;

// On whatever the marine sees that way.
void hit_place(Game& game, const Player& marine, EventKind kind, float yaw, float pitch) {
    const Vec3 eye = marine.pos;
    // The angles are added to the marine's own view, so the marks stay in the picture whichever
    // way it looks.
    const Vec3 way = view_direction(marine.yaw + yaw, marine.pitch + pitch);
    const RayHit hit = world_ray_march(game.level, eye, way, 2000);
    game_push_sound_event(game, eye + way * hit.distance, hit.normal, kind);
}

// All kinds, row by row.
void hits_place(Game& game, const Player& marine) {
    // Columns are 0.15 radians apart around the middle, rows 0.2 apart from the top down. Kind 13
    // is in column 3 of row 1, at yaw 0.15 * (3 - 4.5) = -0.225 and pitch 0.26 - 0.2 = 0.06.
    for (size_t i = 0; i < EVENT_KINDS; ++i)
        hit_place(game, marine, EventKind(i), 0.15f * (float(i % COLUMNS) - 4.5f),
                  0.26f - 0.2f * float(i / COLUMNS));
}

int hits_show(Words words) {
    const auto seconds = words.size() < 2 ? std::nullopt : text_number<float>(words[1]);
    const auto sector = words.size() < 3 ? 0 : text_number<uint32_t>(words[2]);
    // The seconds have to be given and readable; the sector may be left out and is then 0.
    if (!seconds || !sector) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    Player& marine = game.players[0];
    marine.state = IN_PLAY;
    if (words.size() > 3) marine.yaw = text_number<float>(words[3]).value_or(0);
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, ROWS);
    fx_step(screen.memory.fx, game);
    // The remainder keeps a number that is too large within the known kinds.
    if (const auto kind = words.size() > 4 ? text_number<uint8_t>(words[4]) : std::nullopt)
        for (const float pitch : {-0.3f, 0.0f, 0.3f})
            hit_place(game, marine, EventKind(*kind % EVENT_KINDS), -0.2f, pitch);
    else
        hits_place(game, marine);
    for (float passed = 0; passed < *seconds; passed += TICK) {
        fx_step(screen.memory.fx, game);
        game.clock += TICK;
        events_step(game);
    }
    marine.gear.flash_time = 0.08f;
    offscreen_draw(screen, game);
    png_write(words[0], offscreen_read(screen), WIDTH, HEIGHT);
    return 0;
}

const bool added =
    show_add({"hits", "FILE SECONDS [SECTOR YAW KIND]",
              "what hits leave after that time: one of each kind, or three", hits_show});

}  // namespace
