/*
 * Hangs one projectile for each type and side and one beam for each style before the first marine
 * of a fresh game in sector 0, and draws them once into a PNG. The game isn't stepped between
 * placing and drawing, so the shots stay where they were put, at the age they were given.
 */
#include <fmt/format.h>

#include "game/game.h"
#include "game/sectors.h"
#include "offscreen.h"
#include "png.h"
#include "show.h"

namespace {

constexpr uint32_t WIDTH = 1400;
constexpr uint32_t HEIGHT = 800;

// Machines' shots above, those of marines below, all flying to the right and a little away.
void shots_place(Game& game, Vec3 corner) {
    for (size_t i = 0; i < PROJECTILE_TYPES; ++i) {
        for (const bool from_marine : {false, true}) {
            // Types lie 22 apart in z and even ones hang 20 lower, which staggers neighbours: a
            // marine's type 2 is at corner + (0, -65, 44).
            const Vec3 at = corner + Vec3{0, from_marine ? -45.0f : 0.0f, 0} +
                            Vec3{0, i % 2 ? 0.0f : -20.0f, 22 * float(i)};
            game.projectiles.push_back({
                .pos = at,
                .dir = Vec3{0.4f, 0, 0.9f},
                .age = 1.3f,
                .type = ProjectileType(i),
                .from_marine = from_marine
            });
        }
    }
}

void beams_place(Game& game, Vec3 corner) {
    for (size_t i = 0; i < BEAM_STYLES; ++i) {
        // A beam ends 20 further along z and the next begins at 44, so neighbours don't cross.
        const Vec3 start = corner + Vec3{0, 0, 44 * float(i)};
        game.beams.push_back({
            .start = start,
            .end = start + Vec3{120, -30, 20},
            .strength = 1,
            .style = BeamStyle(i),
            .hostile = true
        });
    }
}

int shots_show(Words words) {
    if (words.size() != 1) return 1;
    Game game = game_new(0);
    sector_enter(game, level_build(0), false);
    Player& marine = game.players[0];
    // Yaw 0 looks along x, so a corner 230 ahead in x is in view.
    marine.yaw = 0;
    const Vec3 eye = marine.pos;
    shots_place(game, eye + Vec3{230, 95, -230});
    beams_place(game, eye + Vec3{230, 0, -230});
    Offscreen screen = offscreen_open(WIDTH, HEIGHT, 0);
    offscreen_draw(screen, game);
    png_write(words[0], offscreen_read(screen), WIDTH, HEIGHT);
    return 0;
}

const bool added = show_add({"shots", "FILE", "every projectile and every beam", shots_show});

}  // namespace
