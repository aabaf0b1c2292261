/*
 * Turns a marine's trigger into shots, one tick at a time. player_weapon_step looks up the step of
 * the weapon in hand; that step checks hands and cooldown, takes ammunition, then casts a ray or
 * adds a projectile. What has to last between ticks sits in MarineGear: cooldown, charge, lock and
 * the rest of a salvo. The Acting comes before the step because projectiles and scatter read
 * game.harm. A step that lacks ammunition asks for a lower weapon instead of firing.
 */
#include "game/weapons.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "enemies/parts.h"
#include "game/acting.h"
#include "game/game_messages.h"
#include "game/scores.h"
#include "game/shots.h"

namespace {

constexpr float SLUG_MIN_CHARGE = 0.25f;

// The hands hold the weapon that the marine wants.
bool weapon_is_up(const Player& marine) {
    // The weapon can already be the wanted one while the hands are still drawing it, so both are
    // checked.
    const MarineGear& gear = marine.gear;
    return marine.alive && gear.weapon == gear.weapon_wanted &&
           gear.hands != ViewmodelState::holster && gear.hands != ViewmodelState::draw;
}

bool weapon_is_ready(const Player& marine) {
    return weapon_is_up(marine) && marine.gear.fire_cooldown <= 0;
}

// The cooldown set here is what weapon_is_ready waits for, and its rise is how player_weapon_step
// tells that a shot went.
void hands_fire(MarineGear& gear) {
    gear.fire_cooldown = WEAPON_AMMO_TABLE[gear.weapon].interval;
    gear.flash_time = MUZZLE_FLASH_TIME;
    hands_enter(gear, ViewmodelState::fire);
}

// The animation follows the charge and not the clock: at a charge of 0.5 the hands stand at half
// of hands_length.
void hands_charge(MarineGear& gear) {
    hands_enter(gear, ViewmodelState::charge);
    gear.hands_time = gear.hands_length * gear.charge;
}

// Out of ammunition: the next lower weapon that still shoots.
void weapon_fall_back(Player& marine) {
    MarineGear& gear = marine.gear;
    // The search starts one below the weapon in hand and stops at the fist without testing it, so
    // it ends even when nothing else is usable.
    size_t slot = gear.weapon > FIST ? gear.weapon - 1 : size_t(FIST);
    while (slot > FIST && !weapon_is_usable(marine, slot)) --slot;
    // The fist is handed out if the marine lacks it, so that there is something to fall back to.
    if (slot == FIST) gear.owned |= weapon_bit(FIST);
    // A downed marine goes on wanting the same weapon unless only the fist is left.
    if (slot == FIST || !marine_is_downed(marine)) gear.weapon_wanted = slot;
}

// The common start of a shot: takes its ammunition and starts the interval. False when none goes.
bool weapon_try_fire(Player& marine) {
    MarineGear& gear = marine.gear;
    if (!weapon_is_ready(marine) || marine.state != IN_PLAY) return false;
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[gear.weapon];
    if (gear.ammo[weapon.pool] < weapon.per_shot) {
        weapon_fall_back(marine);
        return false;
    }
    // From here on the shot is paid for, so a caller that gets true has to fire.
    gear.ammo[weapon.pool] -= weapon.per_shot;
    hands_fire(gear);
    return true;
}

// Scatter drawn from the input that fires, so that a client sees the pellets of its host.
struct Scatter {
    uint32_t state;

    // The seed hangs on the input number and the marine alone, so running the same input again
    // gives the same scatter. Adding 1 to the id lets marine 0 take part in the mix, and the
    // lowest bit is set so that the state does not start at zero.
    Scatter(const Game& game, const Player& marine)
        : state((game.harm.actor_input_seq * 0x85EBCA6Bu ^ (marine.id + 1u) * 0x9E3779B9u) | 1) {
        random_bits(state);
        random_bits(state);
    }
    // Within half of the width to either side.
    float draw(float width) { return (random_unit(state) - 0.5f) * width; }
};

void projectile_fire(Game& game, const Player& marine, ProjectileType type, float ahead,
                     Vec3 direction) {
    const Vec3 start = shot_eye(marine) + direction * ahead;
    game.projectiles.push_back(marine_projectile(game, marine, type, start, direction));
}

void casing_eject(Game& game, const Player& marine) {
    // With the particle list full the casing is dropped; the shot itself has already gone.
    if (game.particles.size() >= MAX_PARTICLES) return;
    const Vec2 ahead = heading_direction(marine.yaw);
    const Vec2 right{-ahead.z, ahead.x};
    const Vec2 speed = ahead * 12 + right * 55;
    const float height = shot_eye(marine).y - 8;
    game.particles.push_back({
        .pos = {marine.pos.x + 10 * right.x, height, marine.pos.z + 10 * right.z},
        .vel = at_height(speed, 45),
        .size = 1.6f,
        .life = 1.4f,
        .colour = 0xD8B050
    });
}

// A blow does not scatter; the unused parameter gives it the signature that plain_step asks for.
void fist_strike(Game& game, size_t index, Scatter) {
    const Player& marine = game.players[index];
    player_hitscan(game, index, marine.yaw, marine.pitch, 22, 72);
}

void shotgun_fire(Game& game, size_t index, Scatter scatter) {
    const Player& marine = game.players[index];
    for (int pellet = 0; pellet < 6; ++pellet) {
        // A width of 0.22 means at most 0.11 radians to either side. Each pellet draws anew, yaw
        // before pitch, and changing that order would change the pattern.
        const float yaw = marine.yaw + scatter.draw(0.22f);
        const float pitch = marine.pitch + scatter.draw(0.1f);
        player_hitscan(game, index, yaw, pitch, 4, 900);
    }
    casing_eject(game, marine);
}

void nail_fire(Game& game, size_t index, Scatter scatter) {
    const Player& marine = game.players[index];
    const float yaw = marine.yaw + scatter.draw(0.03f);
    projectile_fire(game, marine, ProjectileType::nail, 18, view_direction(yaw, marine.pitch));
}

void rocket_fire(Game& game, size_t index, Scatter scatter) {
    Player& marine = game.players[index];
    const Vec3 direction = view_direction(marine.yaw + scatter.draw(0.01f), marine.pitch);
    projectile_fire(game, marine, ProjectileType::rocket, 20, direction);
    // The kick follows the scattered direction, the one in which the rocket really leaves.
    marine_recoil(marine, direction, 14);
}

void lightning_fire(Game& game, size_t index, Scatter scatter) {
    const Player& marine = game.players[index];
    const float yaw = marine.yaw + scatter.draw(0.012f);
    // The ray starts at the eye, where the marine aims, but the beam is drawn from the muzzle.
    // Both use the same scattered yaw, so the beam ends where the ray did.
    const float distance = player_hitscan(game, index, yaw, marine.pitch, 9, 950);
    game.beams.push_back({.start = shot_muzzle(marine),
                          .end = shot_eye(marine) + view_direction(yaw, marine.pitch) * distance,
                          .strength = 1,
                          .time_left = 0.1f,
                          .duration = 0.1f,
                          .style = BeamStyle::lightning,
                          .owner = marine.id});
}

// For weapons that fire at once when the trigger is pulled.
template <void (&SHOT)(Game&, size_t, Scatter)>
void plain_step(Game& game, size_t index, bool fire) {
    Player& marine = game.players[index];
    // A trigger that stays down fires again in the first tick in which the cooldown has run out.
    if (!fire || !weapon_try_fire(marine)) return;
    if (marine.gear.weapon != FIST) weapon_noise(game, index);
    SHOT(game, index, Scatter(game, marine));
}

// Takes a slug without looking: railgun_step has already checked the hands, the state and the
// ammunition.
void slug_fire(Game& game, size_t index, float charge) {
    Player& marine = game.players[index];
    marine.gear.ammo[SLUGS] -= 1;
    hands_fire(marine.gear);
    const Vec3 direction = view_direction(marine.yaw, marine.pitch);
    // The kick is level, whatever the pitch.
    const float level = std::max(length(ground(direction)), 0.2f);
    // marine_recoil uses only the level part of the direction, so dividing by its length keeps the
    // push equal as the view tilts; the least value of 0.2 bounds it when the view is nearly
    // upright. A full charge pushes with 190, a charge of 0.25 with about 97.
    marine_recoil(marine, direction, (0.65f * charge + 0.35f) * 190 / level);
    railgun_fire(game, index, shot_eye(marine), direction, shot_muzzle(marine),
                 truncate_to<int>(55 + 115 * charge), marine.id);
}

void short_click_explain(Game& game, size_t index) {
    if (index == game.local_index) game_set_hud_text(game, "RAILGUN - HOLD TO SHOOT", 1.2f);
}

// Charges while the trigger is held; fires when it is let go, or by itself at the full charge.
void railgun_step(Game& game, size_t index, bool fire) {
    Player& marine = game.players[index];
    MarineGear& gear = marine.gear;
    if (fire && weapon_is_ready(marine) && gear.ammo[SLUGS] <= 0) weapon_fall_back(marine);
    if (fire && weapon_is_ready(marine) && gear.ammo[SLUGS] > 0) {
        // The charge counts the seconds held, up to one. In the tick that fills it control runs on
        // below and fires without waiting for the release.
        gear.charge = std::min(gear.charge + TICK, 1.0f);
        hands_charge(gear);
        if (gear.charge < 1) return;
    }
    if (gear.charge <= 0) return;
    // Cleared before the checks, so every way out below leaves no charge behind. Putting the
    // weapon away in mid-charge loses the charge but no slug.
    const float charge = std::exchange(gear.charge, 0.0f);
    if (gear.hands == ViewmodelState::charge) hands_enter(gear, ViewmodelState::idle);
    if (!weapon_is_ready(marine) || marine.state != IN_PLAY) return;
    if (charge < SLUG_MIN_CHARGE) return short_click_explain(game, index);
    if (gear.ammo[SLUGS] <= 0) return weapon_fall_back(marine);
    slug_fire(game, index, charge);
}

// The machine nearest to the middle of the view.
const Machine* swarm_target(const Game& game, const Player& marine, Vec3 eye) {
    const Machine* best = nullptr;
    // The widest error that still counts as aiming at a machine.
    float best_error = 0.2f;
    for (const Machine& machine : game.machines) {
        if (!machine_can_be_hit(machine)) continue;
        const Vec3 point = machine_aim_point(machine);
        const float distance = length(ground(point - eye));
        if (distance >= 1000) continue;
        // The error is the angle to the aim point less half the apparent width, so it is 0
        // anywhere over the body. A radius of 20 at a distance of 200 takes off about 0.1 radians,
        // so that machine can be picked from just under 0.3 radians off its middle.
        const float radius = stats_of(machine.kind).radius * machine_scale(machine);
        const float width = arc_tangent(radius / std::max(distance, 1.0f));
        const float error = std::max(aim_error(marine, eye, point) - width, 0.0f);
        // Of two equal errors the machine that comes first in the list wins.
        if (error >= best_error) continue;
        best = &machine;
        best_error = error;
    }
    return best;
}

// The lock fills in about 30 ticks on one machine and drains as fast while no target is in sight.
// The id is kept until the drain reaches 0, so a machine hidden for 10 ticks costs a third of the
// lock and no more. A different target starts from 0 at once.
void swarm_lock_step(const Game& game, Player& marine) {
    constexpr float RATE = 1.0f / 30;
    MarineGear& gear = marine.gear;
    const Vec3 eye = shot_eye(marine);
    const Machine* const target = weapon_is_up(marine) ? swarm_target(game, marine, eye) : nullptr;
    if (!target || !world_line_clear(game.level, eye, machine_aim_point(*target))) {
        gear.lock = std::max(gear.lock - RATE, 0.0f);
        if (gear.lock == 0) gear.locked_id = 0;
    } else if (target->id == gear.locked_id) {
        gear.lock = std::min(gear.lock + RATE, 1.0f);
    } else {
        gear.locked_id = target->id;
        gear.lock = 0;
    }
}

void swarm_missile_launch(Game& game, Player& marine) {
    MarineGear& gear = marine.gear;
    // As salvo_left goes from 4 to 1 this gives -1.5, -0.5, 0.5 and 1.5, a fan from -0.18 to 0.18
    // radians around the view. It has to be read before the count goes down.
    const float place = float(SWARM_SALVO - gear.salvo_left) - 1.5f;
    gear.salvo_left -= 1;
    gear.salvo_timer = SWARM_INTERVAL;
    gear.flash_time = MUZZLE_FLASH_TIME;
    stats_add_shot(game, marine.id);
    const Vec3 direction = view_direction(marine.yaw + place * 0.12f, marine.pitch + 0.06f);
    const Vec3 start = shot_eye(marine) + direction * 16;
    Projectile missile = marine_projectile(game, marine, ProjectileType::seeker, start, direction);
    missile.damage = 8;
    // Each seeker looks at the lock as it leaves, so a lock completed during the salvo still
    // serves the later ones.
    if (gear.lock >= 1) missile.target_id = gear.locked_id;
    game.projectiles.push_back(missile);
}

void swarm_step(Game& game, size_t index, bool fire) {
    Player& marine = game.players[index];
    MarineGear& gear = marine.gear;
    swarm_lock_step(game, marine);
    // The whole salvo is paid for here. With the timer at 0 the first missile leaves in this same
    // tick; the others follow by the timer, whether or not the trigger is still held.
    if (fire && weapon_try_fire(marine)) {
        gear.salvo_left = SWARM_SALVO;
        gear.salvo_timer = 0;
        weapon_noise(game, index);
    }
    if (!marine.alive) gear.salvo_left = 0;
    gear.salvo_timer -= TICK;
    if (gear.salvo_left > 0 && gear.salvo_timer <= 0) swarm_missile_launch(game, marine);
}

void imploder_launch(Game& game, size_t index) {
    Player& marine = game.players[index];
    const Vec3 direction = view_direction(marine.yaw, marine.pitch);
    projectile_fire(game, marine, ProjectileType::implosion, 22, direction);
    weapon_noise(game, index);
    marine_recoil(marine, direction, 70);
}

// Once begun the charge goes on by itself.
void imploder_step(Game& game, size_t index, bool fire) {
    constexpr float RATE = 1.0f / 27;
    Player& marine = game.players[index];
    MarineGear& gear = marine.gear;
    // Starting to switch weapons in mid-charge throws the charge away; no ammunition has been
    // taken by then.
    if (!weapon_is_ready(marine) || !weapon_is_usable(marine, IMPLODER)) {
        gear.charge = 0;
        if (fire && weapon_is_ready(marine)) weapon_fall_back(marine);
        return;
    }
    if (!fire && gear.charge <= 0) return;
    gear.charge = std::min(gear.charge + RATE, 1.0f);
    if (gear.charge < 1) return hands_charge(gear);
    // Emptied before the attempt, so a refused launch has to charge from the start again.
    gear.charge = 0;
    if (weapon_try_fire(marine)) imploder_launch(game, index);
}

// What each weapon does in a tick in which it is in hand.
struct WeaponStep {
    WeaponSlot slot;
    void (&step)(Game& game, size_t marine, bool fire);
};
// player_weapon_step uses the slot as the index, so the rows have to stand in the order of the
// slots.
constexpr auto WEAPON_STEPS = std::to_array<WeaponStep>({
    {FIST,            plain_step<fist_strike>   },
    {SHOTGUN,         plain_step<shotgun_fire>  },
    {NAILGUN,         plain_step<nail_fire>     },
    {ROCKET_LAUNCHER, plain_step<rocket_fire>   },
    {LIGHTNING,       plain_step<lightning_fire>},
    {RAILGUN,         railgun_step              },
    {SWARM,           swarm_step                },
    {IMPLODER,        imploder_step             },
});
static_assert(table_is_complete(WEAPON_STEPS, &WeaponStep::slot, WEAPONS));

}  // namespace

Vec3 shot_eye(const Player& marine) {
    // The position of a marine is at eye height; one that is down shoots from 28 lower.
    return raised(marine.pos, -(marine_is_downed(marine) ? 28.0f : 0.0f));
}

Vec3 shot_muzzle(const Player& marine) {
    const Vec2 ahead = heading_direction(marine.yaw);
    const Vec3 right{-ahead.z, 0, ahead.x};
    return raised(marine.pos, -6) + view_direction(marine.yaw, marine.pitch) * 16 + right * 5;
}

float aim_error(const Player& marine, Vec3 eye, Vec3 point) {
    const Vec3 offset = point - eye;
    // The wrap matters where the angles jump: headings of 3.1 and -3.1 are about 0.08 apart, not
    // 6.2.
    const float yaw = angle_wrap(heading_of(ground(offset)) - marine.yaw);
    const float pitch = arc_tangent(offset.y, length(ground(offset))) - marine.pitch;
    return length(Vec2{yaw, pitch});
}

Projectile marine_projectile(const Game& game, const Player& marine, ProjectileType type,
                             Vec3 start, Vec3 direction) {
    return {.pos = start,
            .dir = direction,
            .life = type == ProjectileType::implosion ? 1.6f : 5,
            .input_seq = game.harm.actor_input_seq,
            .owner = marine.id,
            .weapon = game.harm.actor_weapon,
            .type = type,
            .from_marine = true,
            .predicted = game.is_predicted};
}

void marine_recoil(Player& marine, Vec3 direction, float strength) {
    if (marine.state != IN_PLAY) return;
    // Height is left alone, so a shot at the floor does not lift the marine.
    marine.velocity.x -= strength * direction.x;
    marine.velocity.z -= strength * direction.z;
}

void weapon_noise(Game& game, size_t index) {
    constexpr float NEAR = 460;
    constexpr float FAR = 1100;
    if (game.is_predicted) return;
    const Vec2 here = ground(game.players[index].pos);
    for (Machine& machine : game.machines) {
        if (!machine.alive || machine.sealed) continue;
        const float distance = length(ground(machine.pos) - here);
        // Distance is measured on the level. At 300 a machine is alerted outright; at 800 one that
        // is not awake only gets a point to look at for 2.6 seconds, and one already awake is left
        // as it is.
        if (distance < NEAR) {
            machine_alert_toward(machine, here);
        } else if (distance < FAR && !machine.awake) {
            machine.sight.noise_point = here;
            machine.sight.noise_look_time = 2.6f;
        }
    }
}

void weapon_load(Player& marine, size_t slot) {
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
    int& rounds = marine.gear.ammo[weapon.pool];
    // Rounds beyond the cap are lost: 90 held and 20 found under a cap of 100 would leave 100.
    rounds = std::min(rounds + weapon.found, AMMO_CAP[weapon.pool]);
    marine.gear.owned |= weapon_bit(slot);
}

void player_weapon_step(Game& game, size_t index, bool fire) {
    const Player& marine = game.players[index];
    const size_t weapon = marine.gear.weapon;
    // Read before the step, because a shot shows only as a rise from this value to the interval of
    // the weapon.
    const float cooldown = marine.gear.fire_cooldown;
    const Acting acting(
        game,
        {.marine = marine.id, .weapon = uint8_t(weapon), .input_seq = game.harm.actor_input_seq});
    WEAPON_STEPS[weapon].step(game, index, fire);
    // Missiles of the swarm are counted as they leave.
    const bool fired = marine.gear.fire_cooldown > cooldown && weapon != SWARM;
    if (fired) stats_add_shot(game, marine.id);
}
