/*
 * Adds flashes for new shots and smoke behind rockets. Nothing announces a new shot here, so the
 * current projectiles and the marines' hands are compared with the lists that the state kept from
 * the last call. Each of the two lists is rewritten right after its comparison; done earlier,
 * everything would look old. The smoke needs no memory and follows from speed and time alone.
 */
#include <algorithm>

#include "base/numbers.h"
#include "game/event_kinds.h"
#include "game/shots.h"
#include "levels/world.h"
#include "render_scene/particles.h"
#include "render_scene/shot_looks.h"

namespace {

// --- Machines' shots that were not there in the last frame ---

bool was_there(const FxState& state, const Projectile& shot, float reach) {
    // A shot is known again by its type and its nearness to an old position, the two things that
    // the list keeps.
    return std::ranges::any_of(state.shots, [&](const FxState::Shot& old) {
        return old.type == shot.type && length(old.pos - shot.pos) < reach;
    });
}

void birth_flashes(FxState& state, const Game& game, float seconds) {
    for (const Projectile& shot : game.projectiles) {
        const EventLook& look = event_look(projectile_event(shot));
        if (shot.from_marine || look.flash_size == 0) continue;
        const float speed = projectile_speed(shot);
        // The reach is 1.7 times the way flown in a frame or a tick, whichever is longer, plus 5.
        // At speed 300 and a step of 0.05 the shot flies 15 and is looked for within 30.5.
        if (was_there(state, shot, speed * std::max(seconds, TICK) * 1.7f + 5)) continue;
        // Goes back to where the shot began, but by no more than one frame of flight: speed 300
        // and age 0.01 give 3 units.
        const Vec3 start = shot.pos - shot.dir * (speed * std::min(shot.age, seconds));
        fx_flash(state, start, look.flash_size, look.colour, 0.13f, shot.dir);
    }
    state.shots.clear();
    for (const Projectile& shot : game.projectiles)
        if (!shot.from_marine) state.shots.push_back({shot.type, shot.pos});
}

// --- The other marines' weapons ---

bool has_just_fired(const FxState& state, const Player& marine) {
    if (marine.gear.hands != ViewmodelState::fire) return false;
    const auto old = std::ranges::find(state.weapons, marine.id, &FxState::Weapon::marine);
    // A shot is new if the marine was not known, was not firing, or if the time of the hands has
    // jumped back: from 0.12 to 0.02 is a new shot, from 0.12 to 0.14 the same one.
    return old == state.weapons.end() || !old->fires || marine.gear.hands_time < old->time - 0.001f;
}

void muzzle_flashes(FxState& state, const Game& game, std::span<const MarineAimRay> aim_rays) {
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        if (i == game.local_index || !marine.alive || marine.gear.weapon == FIST) continue;
        if (!has_just_fired(state, marine)) continue;
        // The colour is that of the impact which the weapon's ammunition makes.
        const EventLook& look = event_look(WEAPON_AMMO_TABLE[marine.gear.weapon].impact);
        const MarineAimRay aim = marine_aim(aim_rays, marine);
        // The lower limit of 4 gives a flash even to a weapon whose impact look has none.
        fx_flash(state, aim.origin, std::max(look.flash_size, 4.0f), look.colour, 0.12f,
                 aim.direction);
    }
    // Skipped marines are stored as well, so that the next call has an earlier state for everyone
    // still in the game.
    state.weapons.clear();
    for (const Player& marine : game.players)
        state.weapons.push_back(
            {marine.id, marine.gear.hands == ViewmodelState::fire, marine.gear.hands_time});
}

// --- Smoke behind machines' rockets ---

struct Trail {
    ProjectileType type;
    float grey;
    float life;
    float size;
    // Units of flight for each puff.
    float spacing;
    bool sparks;  // with every puff
};
// A type that is not in this table leaves no smoke.
constexpr Trail TRAILS[] = {
    {ProjectileType::seeker,        0.12f, 1.1f, 3.4f, 11, false},
    {ProjectileType::siege_shell,   0.2f,  2.2f, 7,    7,  true },
    {ProjectileType::pod,           0.12f, 0.8f, 2.2f, 12, false},
    {ProjectileType::splitter,      0.15f, 1.4f, 4.5f, 9,  false},
    {ProjectileType::falling_shell, 0.1f,  1.2f, 4,    10, true },
    {ProjectileType::falling_acid,  0.1f,  1.2f, 4,    10, false},
};

void puff_push(FxState& state, const Trail& trail, Vec3 point, Vec3 way) {
    const float size = trail.size * (0.8f + 0.4f * fx_draw(state));
    fx_soot(state, point, fx_scatter(state, {0, 1, 0}, 1) * 8, size, trail.life);
    // Recolours the soot just pushed, so this must come before the spark. Less green and blue make
    // the grey a little warm.
    state.particles.back().colour = {trail.grey, 0.96f * trail.grey, 0.92f * trail.grey};
    // Without the flag, about four puffs in ten still throw a spark.
    if (!trail.sparks && fx_draw(state) >= 0.4f) return;
    const bool is_acid = trail.type == ProjectileType::falling_acid;
    const Vec3 colour = is_acid ? Vec3{0.6f, 1, 0.2f} : Vec3{1, 0.62f, 0.22f};
    const Vec3 back = fx_scatter(state, -way, 0.6f);
    fx_spark(state, point, back * (60 + 80 * fx_draw(state)), colour, 0.25f);
}

void trails(FxState& state, const Game& game, float seconds) {
    for (const Projectile& shot : game.projectiles) {
        const auto* trail = std::ranges::find(TRAILS, shot.type, &Trail::type);
        if (shot.from_marine || trail == std::end(TRAILS)) continue;
        if (shot_waits_in_sky(game.level, shot)) continue;
        const float flown = projectile_speed(shot) * seconds;
        // The random part before the cut keeps the average right: 4 units flown at a spacing of 10
        // give a puff in about two frames of five. The limit of 6 holds down long frames.
        const int puffs = std::min(truncate_to<int>(fx_draw(state) + flown / trail->spacing), 6);
        for (int i = 0; i < puffs; ++i) {
            // Spreads the puffs over the way flown in this frame: 30 units and 3 puffs put them 6,
            // 16 and 26 behind the shot.
            const float behind = flown * float(i) / float(puffs) + 6;
            puff_push(state, *trail, shot.pos - shot.dir * behind, shot.dir);
        }
    }
}

}  // namespace

void fx_shots(FxState& state, const Game& game, std::span<const MarineAimRay> aim_rays,
              float seconds) {
    birth_flashes(state, game, seconds);
    muzzle_flashes(state, game, aim_rays);
    trails(state, game, seconds);
}
