/*
 * Turns the state of the game into point lights for one frame. The gathering function calls one
 * helper for each source of light, and these read the game without changing it and hand position,
 * colour and radius to the canvas through a single small function. Pulses are worked out from the
 * game's clock, mostly shifted by an index or id, so nothing is remembered from frame to frame.
 * The camera and the aim rays of the view are read on the way and must be set before. Flickering
 * lamps go another way: they are returned as a list and never touch the canvas.
 */
#include "gfx/gfx_lights.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/titan_fight.h"
#include "game/ending.h"
#include "game/event_kinds.h"
#include "game/pools.h"
#include "game/shots.h"
#include "game/vaults.h"
#include "gfx/gfx.h"
#include "gfx/weapon_looks.h"
#include "levels/world.h"

namespace {

// Lifts the sine from -1..1 to 0..1, so that it can blend or scale a colour without turning it
// negative.
float wave(float angle) {
    return 0.5f + 0.5f * sine(angle);
}

void light_add(View& view, Vec3 at, Vec3 colour, float radius) {
    canvas_add_light(view.canvas, {.pos = at, .colour = colour, .radius = radius});
}

// Travels with the view, so that nothing near is ever black.
void view_light(View& view) {
    light_add(view, view.camera.eye - Vec3{0, 4, 0}, {0.34f, 0.36f, 0.42f}, 430);
}

// Falls on the marines who stand in line at the end.
void ending_light(View& view, const Game& game) {
    if (!ending_is_shown(game)) return;
    const Ending& ending = *game.ending;
    const Vec2 outward = heading_direction(ending.angle);
    const Vec2 line = ground(ending.focus) + outward * ending.distance;
    const Vec2 at = line + outward * 130;
    // The floor is measured where the line stands, not under the light, which hangs 130 units
    // further out.
    const float height = level_floor_at(game.level, line) + 95;
    light_add(view, at_height(at, height), {0.62f, 0.64f, 0.72f}, 420);
}

void crystals(View& view, const Game& game) {
    for (size_t i = 0; i < game.level.props.size(); ++i) {
        const Prop& prop = game.level.props[i];
        if (!prop.standing || prop.kind != PropKind::crystal) continue;
        if (length(prop.pos - ground(view.camera.eye)) >= 2400) continue;
        // The index counts all props, also those skipped above, so a crystal keeps its rhythm when
        // another one stands no longer.
        const float t = game.clock + 1.3f * float(i);
        const float breath = sine(2.4f * t);
        // The square keeps the breath within 0..1 and doubles its pace. With the quick shimmer the
        // glow runs from 0.43 to 1.12, and the radius below from about 299 to 361.
        const float glow = 0.55f + 0.45f * breath * breath + 0.12f * sine(9 * t);
        const float hue = wave(0.7f * t);
        const float height = level_floor_at(game.level, prop.pos) + 40 * prop.scale;
        light_add(view, at_height(prop.pos, height),
                  Vec3{0.25f + 0.3f * hue, 0.85f - 0.25f * hue, 1.15f} * glow, 260 + 90 * glow);
    }
}

void muzzle_flashes_of_others(View& view, const Game& game, size_t local) {
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        // Other marines flash by the state of their hands, while hands_time is at most 0.07. The
        // local one is left out here because own_muzzle_flash lights him, and would otherwise
        // shine twice.
        const bool fires = marine.gear.hands == ViewmodelState::fire &&
                           marine.gear.hands_time <= 0.07f && marine.gear.weapon != FIST;
        if (i == local || !marine.alive || !fires) continue;
        light_add(view, marine_aim(view.aim_rays, marine).origin, {1.4f, 1.15f, 0.7f}, 300);
    }
}

void own_muzzle_flash(View& view, const Game& game, size_t local) {
    // An index past the list means that nobody looks through a marine's eyes: then there is no
    // flash of one's own, and the function above skips nobody.
    if (local >= game.players.size()) return;
    const Player& marine = game.players[local];
    if (marine.gear.flash_time <= 0 || !marine.alive || marine.gear.weapon == FIST) return;
    const Vec2 ahead = heading_direction(marine.yaw) * 22;
    // At half of MUZZLE_FLASH_TIME the flash has half its colour; a longer time counts as full
    // strength.
    const float strength = std::min(marine.gear.flash_time / MUZZLE_FLASH_TIME, 1.0f);
    light_add(view, view.camera.eye + at_height(ahead, -6),
              WEAPON_LOOKS[marine.gear.weapon].flash * strength, 300);
}

struct ShotLight {
    ProjectileType type;
    Vec3 colour;
    float radius;
};
// Those without a radius are dark, or have a rule of their own below.
constexpr auto SHOT_LIGHTS = [] {
    using enum ProjectileType;
    return std::to_array<ShotLight>({
        {bolt,            {0.35f, 1, 0.45f},     175},
        {nail,            {0.3f, 0.8f, 0.4f},    80 },
        {rocket,          {1, 0.55f, 0.22f},     220},
        {acid,            {0.55f, 1, 0.25f},     185},
        {void_orb,        {0.68f, 0.32f, 1},     195},
        {seeker,          {1, 0.35f, 0.2f},      150},
        {mine,            {1, 0.35f, 0.2f},      150},
        {rivet,           {0.8f, 0.45f, 0.16f},  80 },
        {thrown_load,     {1, 0.12f, 0.05f},     150},
        {implosion,       {0.62f, 0.12f, 0.36f}, 170},
        {implosion_field, {1, 0.22f, 0.6f},      240},
        {plasma,          {1, 0.18f, 0.12f},     120},
        {bullet,          {0.9f, 0.6f, 0.25f},   60 },
        {siege_shell,     {1, 0.5f, 0.2f},       240},
        {pod,             {1, 0.5f, 0.2f},       140},
        {splitter,        {1, 0.5f, 0.2f},       140},
        {fragment,        {1, 0.4f, 0.15f},      70 },
        {falling_shell,   {1, 0.22f, 0.08f},     0  },
        {falling_acid,    {0.55f, 1, 0.12f},     0  },
        {machine_rocket,  {1, 0.5f, 0.2f},       140},
        {hook,            {0, 0, 0},             0  },
        {breath,          {1, 0.45f, 0.12f},     190},
    });
}();
// shot_light picks the row by the number of the type, so the rows must keep the order of the
// enumeration, with none left out.
static_assert(table_is_complete(SHOT_LIGHTS, &ShotLight::type));

// Grows on the ground where the shot will come down.
void falling_shot_light(View& view, const Game& game, const Projectile& shot, Vec3 colour) {
    const float floor = level_floor_at(game.level, ground(shot.pos));
    // Closeness drives both brightness and pace: at 0 the mark has strength 0.5 and pulses at rate
    // 8, at 1 it has 1.2 and rate 22. The pulse itself swings between 0.5 and 1.
    const float near = sky_shot_closeness(shot, floor);
    const float pulse = 0.25f * sine((14 * near + 8) * game.clock) + 0.75f;
    light_add(view, at_height(shot.pos, floor + 26), colour * ((0.7f * near + 0.5f) * pulse), 170);
    // The mark on the ground is there from the start; the shot gets a second light of its own once
    // it falls.
    if (sky_shot_falls(shot, floor)) light_add(view, shot.pos, {1, 0.55f, 0.2f}, 140);
}

ShotLight shot_light(const Projectile& shot, float clock) {
    // A marine's bolt leaves the table aside and shines blue, where other bolts are green.
    if (shot.type == ProjectileType::bolt && shot.from_marine)
        return {
            .type = shot.type, .colour = {0.3f, 0.85f, 1},
                 .radius = 170
        };
    ShotLight light = SHOT_LIGHTS[size_t(shot.type)];
    const bool blinks = shot.type == ProjectileType::thrown_load;
    // Bright for the first half of each sixth of a unit of the clock, then at a quarter. At clock
    // 0.1 the remainder is 0.6, so it is dim; at 0.2 it is 0.2, so it is bright. All such loads
    // blink together.
    if (blinks && std::fmod(6 * clock, 1.0f) >= 0.5f) light.colour *= 0.25f;
    return light;
}

void shots(View& view, const Game& game) {
    for (const Projectile& shot : game.projectiles) {
        const auto [_, colour, radius] = shot_light(shot, game.clock);
        // What comes from the sky takes just its colour from the table; the radius of 0 there is
        // not used.
        if (comes_from_sky(shot.type))
            falling_shot_light(view, game, shot, colour);
        else
            light_add(view, shot.pos, colour, radius);
    }
}

void burning_pools(View& view, const Game& game) {
    for (const BurningPool& pool : game.burning_pools) {
        const float strength = burning_pool_strength(pool);
        light_add(view, raised(pool.pos, 14), Vec3{0.4f, 0.8f, 0.15f} * strength, 150);
    }
}

void events(View& view, const Game& game) {
    for (const GameEvent& event : game.events) {
        const EventLook& look = event_look(event.kind);
        // Falls from 1 to 0 over the event's life: age 0.5 of life 2 leaves 0.75. The lower bound
        // keeps a life of zero from dividing by zero.
        const float left = 1 - std::min(event.age / std::max(event.life, 0.001f), 1.0f);
        const float out = event.event_class == EventClass::blast ? 12 : 6;
        // The event's own gain widens the light, while the gain of its look brightens it.
        light_add(view, event.pos + event.dir * out, look.colour * (left * look.light_gain),
                  look.light_radius * event.gain);
    }
}

void vaults_and_pads(View& view, const Game& game) {
    // Brightness follows how far the vault is open, so at an openness of 0 the colour is black.
    for (const Vault& vault : game.level.vaults)
        light_add(view, raised(vault.pos, 80), Vec3{0.5f, 0.9f, 1} * (1.6f * vault_openness(vault)),
                  320);
    for (size_t i = 0; i < game.level.pads.size(); ++i) {
        const Pad& pad = game.level.pads[i];
        const float glow = 0.55f + 0.2f * sine(float(i) + 3 * game.clock);
        light_add(view, raised(pad.pos, 30), Vec3{0.25f, 0.8f, 1} * glow, 170);
    }
}

void titan_cores(View& view, const Game& game) {
    const TitanFight& fight = game.titan;
    // Titans and poses belong together by index, so the loop ends with the shorter list.
    for (size_t i = 0; i < fight.list.size() && i < fight.poses.size(); ++i) {
        const Titan& titan = fight.list[i];
        const size_t kind = size_t(titan.kind);
        // The rig is dereferenced and the pose used right below, so a titan that lacks either gets
        // no light.
        if (kind >= fight.rigs.size() || !fight.rigs[kind] || fight.poses[i].empty()) continue;
        const TitanRig& form = *fight.rigs[kind];
        const float exposure = titan_core_exposure(titan, form);
        if (exposure <= 0) continue;
        const Vec3 outward = titan_core_normal(titan, form, fight.poses[i]);
        const Vec3 core = titan_core_point(titan, form, fight.poses[i]);
        const float pulse = 0.75f + 0.25f * sine(float(i) + 4.2f * game.clock);
        // A hit makes the core flare and die down within 0.25: at once the factor flash + 1 is
        // 3.5, after 0.1 it is 2.5, and from 0.25 on it is 1.
        const float flash = std::max(1 - 4 * titan.since_hurt, 0.0f) * 2.5f;
        light_add(view, core + outward * 26,
                  Vec3{1, 0.07f, 0.1f} * ((flash + 1) * exposure * 2.2f * pulse), 260);
    }
}

// A beam shines at its end point alone, not along its length.
void beams(View& view, const Game& game) {
    for (const Beam& beam : game.beams)
        light_add(view, beam.end,
                  colour_of(BEAM_COLOURS[size_t(beam.style)].colour) * (beam.strength * 1.2f), 280);
}

// The beam of light comes down on the spot where a marine will stand, and bursts.
void arrival_light(View& view, const Game& game, const Player& marine) {
    // The state serves as index into the table of arrivals, so call this just for marines that
    // marine_arrives accepts, as arrivals does.
    const Arrival& times = ARRIVALS[marine.state];
    const float grown = clamp((marine.state_time - times.beam_start) / times.beam_length, 0, 1);
    // The square lets the beam start slowly and speed up: after half its time it has come a
    // quarter of the way.
    const float sunk = grown * grown;
    const float since = marine_since_landing(marine);
    // The marine's position is at eye height, so the feet are that much lower.
    const float feet = marine.pos.y - EYE_HEIGHT;
    const float flicker = 0.3f * sine(float(marine.id) + 53 * game.clock) + 0.7f;

    float strength = 1.5f * (0.65f * sunk + 0.35f);
    float height = feet + 34;
    float radius = 380;
    if (since < 0) {
        // The beam starts just below the ceiling, but at most 900 above the feet. With feet at 0,
        // top at 900 and half the time gone, the light is at 900 - 225 + 24 = 699.
        const float ceiling = world_ceiling_at(game.level, world_cell_at(ground(marine.pos))) - 2;
        const float top = std::min(ceiling, feet + 900);
        height = top - sunk * (top - feet) + 24;
    } else {
        const float burst = exponential(-7 * since);
        const float rest = std::max(1 - since / times.beam_fade, 0.0f);
        const float tail = 1.3f * std::max(1 - since / times.spark_fade, 0.0f);
        // Three parts fade at their own pace: the beam by the power 1.5 of what is left, the burst
        // exponentially, the sparks with a flicker. At landing they add up to between 11 and 11.8,
        // and the radius is 680.
        strength = 1.5f * rest * std::sqrt(rest) + 9 * burst + flicker * tail;
        radius += 300 * burst;
    }
    // The burst never quite reaches zero, so this limit ends the light; with beam and sparks gone,
    // that is about 0.87 after landing.
    if (strength <= 0.02f) return;
    light_add(view, at_height(marine.pos, height), Vec3{0.55f, 0.85f, 1} * strength, radius);
}

void arrivals(View& view, const Game& game) {
    for (const Player& marine : game.players)
        if (marine_arrives(marine)) arrival_light(view, game, marine);
}

}  // namespace

// With a full list a later light must be the stronger one, so the order counts.
void frame_gather_lights(View& view, const Game& game, size_t local) {
    view_light(view);
    ending_light(view, game);
    crystals(view, game);
    muzzle_flashes_of_others(view, game, local);
    own_muzzle_flash(view, game, local);
    shots(view, game);
    burning_pools(view, game);
    events(view, game);
    vaults_and_pads(view, game);
    titan_cores(view, game);
    beams(view, game);
    arrivals(view, game);
}

std::vector<CanvasLight> frame_flickering_lamps(const Game& game, Vec3 eye) {
    std::vector<CanvasLight> lights;
    const float t = game.clock;
    for (size_t i = 0; i < game.level.lamps.size(); ++i) {
        const Lamp& lamp = game.level.lamps[i];
        // Distance is measured over the ground, without height: a lamp of range 300 counts up to
        // 1120 units away.
        if (!lamp.flickers || length(ground(lamp.pos - eye)) > lamp.range + 820) continue;
        const float own = 2.399f * float(i);  // no two lamps in step
        const float slow = wave(2.7f * t + own);
        const float fast = wave(11 * t + 1.7f * own);
        // Squaring the fast wave keeps it low for longer, with short peaks. The level stays within
        // 0.2..1; with both waves at 0.5 it is 0.51. So a lamp adds between 0.15 and 0.75 of its
        // colour.
        const float level = 0.2f + 0.8f * (0.55f * slow + 0.45f * fast * fast);
        lights.push_back({.pos = lamp.pos,
                          .colour = lamp.colour * (level * 0.75f),
                          .radius = lamp.range * 0.62f});
    }
    return lights;
}
