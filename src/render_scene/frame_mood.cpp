/*
 * Works out the tints over the picture afresh from the game on each call and remembers nothing
 * between calls. frame_mood gathers four parts that do not depend on one another: a flash, the red
 * of a hurt marine, the tunnel between sectors and the storm. Without a local marine the flash and
 * the red still follow the hud, while the storm keeps its defaults.
 */
#include "render_scene/frame_mood.h"

#include <algorithm>
#include <cmath>

#include "game/game.h"
#include "game/game_ready.h"
#include "levels/world.h"

namespace {

// A marine that arrives is blinded for a moment.
float arrival_flash(const Player& marine) {
    if (!marine_arrives(marine)) return 0;
    const float since = marine_since_landing(marine);
    // Before the landing the time is negative and nothing shows. The flash then starts at 0.8 and
    // is cut about 0.56 later, where the exponential drops below 0.02.
    const float light = since >= 0 ? std::exp(-7 * since) : 0;
    return light > 0.02f ? 0.8f * light : 0;
}

// Below the surface of acid or melt there is little else to see.
Vec4 drowned_flash(const Level& level, const Player& marine) {
    const Liquid liquid = world_liquid_at(level, ground(marine.pos));
    if (marine.pos.y >= liquid.surface + 9) return {};
    if (liquid.kind == LiquidKind::acid) return {0.1f, 0.34f, 0.04f, 0.86f};
    if (liquid.kind == LiquidKind::melt) return {0.95f, 0.24f, 0.02f, 0.88f};
    return {};
}

Vec4 flash_of(const Game& game) {
    const Player* marine = local_marine(game);
    const Vec4 drowned = marine ? drowned_flash(game.level, *marine) : Vec4{};
    // One flash is shown at a time: the liquid goes before the arrival, and both go before the
    // hud's own flash.
    if (drowned.w > 0) return drowned;
    if (const float arrival = marine ? arrival_flash(*marine) : 0; arrival > 0) {
        return {0.85f, 0.95f, 1, arrival};
    }
    const ScreenFlash& flash = game.hud.flash;
    return {flash.r, flash.g, flash.b, std::min(0.35f * flash.strength, 0.3f)};
}

Vec4 hurt_of(const Game& game) {
    const Player* marine = local_marine(game);
    const bool weak = marine && marine->alive && marine->health <= 29;
    return {0.45f, 0.01f, 0.01f, std::max(game.hud.shake, weak ? 0.35f : 0.0f)};
}

// The tunnel of the flight between sectors opens, and rushes past at its end.
Vec4 warp_of(const ReadyUp& ready) {
    if (ready.state != 1) return {};
    const float u = std::min(ready.timer / 4, 1.0f);
    const float w = ready.countdown >= 0 ? std::min(ready.countdown / READY_COUNTDOWN, 1.0f) : 0;
    // The opening grows from 0.08 to 0.28 while the timer runs to 4, and a full countdown adds
    // 1.6. At timer 2 without a countdown it is 0.2 * 0.75 + 0.08 = 0.23.
    return {ready.timer, 0.2f * u * (2 - u) + 0.08f + 1.6f * w * w, w, 1};
}

// Dust at the marine, and the wall of the storm on the horizon.
FrameStorm storm_of(const Game& game) {
    FrameStorm out;
    constexpr float BAND = 2100;  // depth of the wall
    constexpr float FADE = 2760;
    const Player* marine = local_marine(game);
    if (!game.level.storm || !marine) return out;
    const Storm& storm = *game.level.storm;
    const float here = world_storm_exposure_at(game.level, ground(marine->pos)).exposure;
    const float above = 0.3f * storm_exposure_at(storm, ground(marine->pos)).exposure;
    out.dust = here > 0 ? here : above;
    out.heading = storm.heading;
    // Dust and heading are already set here, but the wall keeps its -1 and is not drawn as
    // standing anywhere.
    if (storm.front < 0) return out;
    const float front = storm_front_line(storm);
    // Signed distance past the front, measured along the heading: positive ahead of the wall,
    // negative inside or behind it.
    const float ahead = (marine->pos.x - storm.centre.x) * std::cos(storm.heading) +
                        (marine->pos.z - storm.centre.z) * std::sin(storm.heading) - front;
    // 0 within the band, otherwise the distance to its nearer side: 1380 ahead of the front gives
    // a wall of 0.5, and so does -3480.
    const float outside = std::max({ahead, -BAND - ahead, 0.0f});
    out.front = front;
    out.wall = std::max(1 - outside / FADE, 0.0f);
    return out;
}

}  // namespace

FrameMood frame_mood(const Game& game) {
    return {.flash = flash_of(game),
            .hurt = hurt_of(game),
            .warp = warp_of(game.ready_up),
            .storm = storm_of(game)};
}
