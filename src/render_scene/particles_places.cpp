/*
 * Adds the particles that belong to places in the level: bursts at machinery, glints about
 * crystals and dust from walls in motion. Machinery and crystals are judged by their distance from
 * the local marine, while the walls need no viewer. Glints and dust are drawn by chance in
 * proportion to the time passed, so their number per second hardly depends on the frame rate. The
 * random numbers come from the effects state, which also receives the particles.
 */
#include <cmath>

#include "base/numbers.h"
#include "levels/world.h"
#include "render_scene/particles.h"

namespace {

constexpr Vec3 UP{0, 1, 0};
constexpr float CLIP_SIGHT = 1500;
constexpr float CRYSTAL_SIGHT = 2000;

// --- Machinery ---

void thud_effect(FxState& state, Vec3 point) {
    for (int i = 0; i < 16; ++i) {
        const Vec3 way = fx_scatter(state, {0, 0.25f, 0}, 1);
        // A draw of 0.5 gives a speed factor of 90 + 85 = 175, far above that of the soot below,
        // so the sparks burst out of a slow cloud.
        fx_spark(state, point, way * (90 + 170 * fx_draw(state)), {1, 0.58f, 0.2f}, 0.6f);
    }
    for (int i = 0; i < 5; ++i) {
        const Vec3 way = fx_scatter(state, {0, 0.2f, 0}, 1);
        fx_soot(state, point, way * (18 + 20 * fx_draw(state)), 4, 1.1f);
    }
    fx_flash(state, point, 7, {1, 0.64f, 0.28f}, 0.09f, UP);
}

void torch_effect(FxState& state, Vec3 point) {
    for (int i = 0; i < 7; ++i) {
        const Vec3 way = fx_scatter(state, {0, 0.7f, 0}, 1);
        const float speed = 40 + 110 * fx_draw(state);
        // Drawn anew for each spark, which mixes nearly white ones with orange ones.
        const bool is_hot = fx_draw(state) < 0.5f;
        fx_spark(state, point, way * speed, is_hot ? Vec3{1, 0.92f, 0.78f} : Vec3{1, 0.62f, 0.26f},
                 0.45f);
    }
    fx_flash(state, point, 4.5f, {0.75f, 0.86f, 1}, 0.07f, UP);
}

void machinery(FxState& state, const Game& game, Vec2 viewer) {
    // This call comes first because the loop reads the events from state.clip_events; names other
    // than the two below have no effect.
    prop_clip_events_near(state.clip_events, state.clips, game, viewer, CLIP_SIGHT);
    for (const ClipEvent& event : state.clip_events) {
        if (event.name == "thud") thud_effect(state, event.point);
        if (event.name == "spark") torch_effect(state, event.point);
    }
}

// --- Crystals ---

void glint(FxState& state, const Level& level, const Prop& crystal) {
    // Angle and distance choose a spot in a ring around the crystal, and ring and height both grow
    // with its scale. The tone shifts the colour from cyan at 0 to pale violet at 1.
    const float angle = TAU * fx_draw(state);
    const float away = (4 + 14 * fx_draw(state)) * crystal.scale;
    const float height = (14 + 30 * fx_draw(state)) * crystal.scale;
    const float tone = fx_draw(state);
    // A prop's position is flat, so its height comes from the floor beneath it.
    const Vec3 foot = at_height(crystal.pos, level_floor_at(level, crystal.pos));
    fx_flash(state, foot + Vec3{away * std::cos(angle), height, away * std::sin(angle)},
             2 + 1.6f * fx_draw(state), {0.45f + 0.35f * tone, 0.9f - 0.15f * tone, 1},
             1.4f + 1.2f * fx_draw(state), UP);
    // Sets the speed of the flash just made, which relies on that flash being the last particle;
    // nothing may be pushed in between.
    state.particles.back().vel = {6 * (fx_draw(state) - 0.5f), 16 + 14 * fx_draw(state),
                                  6 * (fx_draw(state) - 0.5f)};
}

void crystals(FxState& state, const Level& level, Vec2 viewer, float seconds) {
    for (const Prop& prop : level.props) {
        if (prop.kind != PropKind::crystal || !prop.standing) continue;
        if (length(prop.pos - viewer) >= CRYSTAL_SIGHT) continue;
        // With a frame of 0.02 the chance is 0.28 per crystal, so about 14 glints a second. One
        // frame adds at most one to each crystal.
        if (fx_draw(state) <= 14 * seconds) glint(state, level, prop);
    }
}

// --- Walls that open ---

void door_dust(FxState& state, Cell cell, float floor) {
    const float angle = TAU * fx_draw(state);
    const float speed = 40 + 60 * fx_draw(state);
    // One grey serves the three channels, so the dust varies in brightness but keeps its warm hue.
    const float grey = 0.05f + 0.03f * fx_draw(state);
    // A draw between 0 and 1 added to the cell's number lands anywhere across the cell.
    const float x = (float(cell.x) + fx_draw(state)) * CELL_SIZE;
    const float z = (float(cell.z) + fx_draw(state)) * CELL_SIZE;
    state.particles.push_back({
        .kind = FxKind::dust,
        .opacity = 0.8f,
        .pos = {x,                       floor + 4 + 10 * fx_draw(state), z                      },
        .vel = {speed * std::cos(angle), 10 + 25 * fx_draw(state),        speed * std::sin(angle)},
        .size = 4 + 5 * fx_draw(state),
        .colour = Vec3(1.3f, 1.1f, 1) * grey,
        .life = 1 + 0.8f * fx_draw(state),
        .normal = UP
    });
}

void moving_walls(FxState& state, const Level& level, float seconds) {
    for (const Door& door : level.doors) {
        // Dust rises just while a closet's wall is moving; at either end of its way it rests and
        // gives none.
        if (!door.closet || door.openness <= 0.01f || door.openness >= 0.99f) continue;
        // The chance is taken for each cell, so a wide wall raises more dust than a narrow one.
        for (const Cell cell : door.cells)
            if (fx_draw(state) <= 9 * seconds) door_dust(state, cell, world_floor_at(level, cell));
    }
}

}  // namespace

void fx_places(FxState& state, const Game& game, float seconds) {
    // Without a local marine there is no viewer to measure from, and only the walls are handled.
    if (game.local_index < game.players.size()) {
        const Vec2 viewer = ground(game.players[game.local_index].pos);
        machinery(state, game, viewer);
        crystals(state, game.level, viewer, seconds);
    }
    moving_walls(state, game.level, seconds);
}
