/*
 * Hears what a marine's hands, weapon and shoulder launcher do, from changes against its record.
 * weapon_heard first runs the timers down, then lets a new shot set them again, and only then
 * decides whether a beam goes on or ends. Shots, charging and arming are for everyone near;
 * holstering, clip events, hums, lock and empty clicks are for the listener alone. The shoulder
 * launcher is heard apart, by the moments its clock crosses. The record must still hold the last
 * tick while these run.
 */
#include <algorithm>
#include <array>
#include <string_view>

#include "audio/ears_marines.h"
#include "audio/place.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "game/shoulder.h"
#include "game/weapons.h"
#include "gfx/weapon_looks.h"
#include "rigs/anim.h"

namespace {

// Numbers of the loops of a marine.
constexpr uint32_t LIGHTNING_LOOP = 1;
constexpr uint32_t CHARGE_LOOP = 2;
constexpr uint32_t LIGHTNING_HUM = 3;
constexpr uint32_t RAIL_HUM = 4;
constexpr uint32_t LOCK_LOOP = 5;
// With eight slots this takes 16 to 23, clear of the 9 and 12 that ears_marines.cpp uses.
constexpr uint32_t FIRST_ARMING_LOOP = 16;  // by slot, so that another weapon cuts the last one off

constexpr float LIGHTNING_HOLD = 0.16f;  // seconds after a shot, like the next one
// So long after the last nail the barrels are heard to run down.
constexpr float NAILGUN_HOLD = 0.2f;
constexpr float ARMING_TIME = 1.3f;
constexpr float CLICK_PACE = 0.45f;

struct WeaponSounds {
    WeaponSlot slot;
    Sound shot;
    Sound arming;
};
// The slot is the index, so the rows keep the order of the weapons. For LIGHTNING the shot is only
// the start of the beam; the loop carries it on.
constexpr auto WEAPON_SOUNDS = std::to_array<WeaponSounds>({
    {FIST,            Sound::fist_swing,      Sound::arm_fist     },
    {SHOTGUN,         Sound::shotgun_fire,    Sound::arm_shotgun  },
    {NAILGUN,         Sound::nailgun_fire,    Sound::arm_nailgun  },
    {ROCKET_LAUNCHER, Sound::rocket_fire,     Sound::arm_rocket   },
    {LIGHTNING,       Sound::lightning_start, Sound::arm_lightning},
    {RAILGUN,         Sound::rail_fire,       Sound::arm_railgun  },
    {SWARM,           Sound::swarm_fire,      Sound::arm_swarm    },
    {IMPLODER,        Sound::imploder_fire,   Sound::arm_imploder },
});
static_assert(table_is_complete(WEAPON_SOUNDS, &WeaponSounds::slot, WEAPONS));

// Moments that the weapon's own clips name.
struct HandlingSound {
    WeaponSlot slot;
    std::string_view event;
    Sound sound;
};
// An event that has no row for the weapon in hand stays silent.
constexpr auto HANDLING_SOUNDS = std::to_array<HandlingSound>({
    {SHOTGUN,         "mag_out", Sound::shotgun_pump},
    {ROCKET_LAUNCHER, "mag_in",  Sound::rocket_load },
    {RAILGUN,         "lock",    Sound::lock_click  },
    {SWARM,           "lock",    Sound::swarm_close },
    {IMPLODER,        "vent",    Sound::rail_vent   },
    {IMPLODER,        "lock",    Sound::lock_click  },
});

bool is_new_action(const HeardMarine& m) {
    const MarineGear& gear = m.now.gear;
    // In rapid fire weapon and action stay the same, and only the clock that jumps back shows a
    // new shot, as from 0.09 to 0.01. The margin lets rounding pass.
    return gear.weapon != m.was.weapon || gear.hands != m.was.action ||
           gear.hands_time < m.was.action_time - 0.0001f;
}

// It falls to the floor a while later; soft ground swallows it.
void casing_heard(const HeardMarine& m) {
    const Surface floor = footstep_surface(m.game.level, m.now);
    if (floor == Surface::rock || floor == Surface::dirt) return;
    const float pitch = floor == Surface::concrete ? 0.9f : 1;
    ears_emit_own(m.ears, Sound::casing_drop, {.pitch = pitch, .delay = 0.62f});
}

void shot_heard(const HeardMarine& m) {
    const size_t slot = m.now.gear.weapon;
    // Must be read before the timer is set again below, or even the first shot would seem to go on
    // and the beam would have no start.
    const bool goes_on = slot == LIGHTNING && m.was.lightning_timer > 0;
    if (slot == LIGHTNING) m.was.lightning_timer = LIGHTNING_HOLD;
    if (slot == NAILGUN) m.was.nailgun_timer = NAILGUN_HOLD;
    if (goes_on) return;
    // A salvo is one action, so all its shots are queued now, each delayed by one more interval.
    // For other weapons the loop runs once with no delay.
    const int shots = slot == SWARM ? SWARM_SALVO : 1;
    for (int i = 0; i < shots; ++i)
        marine_emit(m, WEAPON_SOUNDS[slot].shot, shot_muzzle(m.now),
                    {.delay = SWARM_INTERVAL * float(i)});
    if (m.is_own && slot == SHOTGUN) casing_heard(m);
    if (m.is_own && slot == RAILGUN) ears_emit_own(m.ears, Sound::rail_vent, {.delay = 0.32f});
}

// Does the timer run out in this tick?
bool timer_ends(float& timer) {
    // The timer runs on below zero, so this is true in a single tick until someone sets it again.
    const bool was_running = timer > 0;
    timer -= TICK;
    return was_running && timer <= 0;
}

void charge_heard(const HeardMarine& m, Vec3 muzzle) {
    if (m.now.gear.hands != ViewmodelState::charge) return;
    if (m.now.gear.weapon == RAILGUN) marine_loop(m, CHARGE_LOOP, Sound::rail_charge, muzzle);
    if (m.now.gear.weapon == IMPLODER) marine_loop(m, CHARGE_LOOP, Sound::imploder_charge, muzzle);
}

void arming_heard(const HeardMarine& m, bool is_new, Vec3 muzzle) {
    const MarineGear& gear = m.now.gear;
    const bool is_handled =
        gear.hands == ViewmodelState::draw || gear.hands == ViewmodelState::inspect;
    // An arrival has its own moment for it.
    const bool has_just_arrived = m.was.not_in_play && m.now.state == IN_PLAY;
    // Setting the timer on a new draw or inspect, and not in every tick of it, lets the sound end
    // after 1.3 seconds even if the action takes longer.
    if ((gear.weapon != m.was.weapon || (is_new && is_handled)) && !has_just_arrived)
        m.was.arm_timer = ARMING_TIME;
    // Offered as a loop rather than as a one-shot, so that holstering can break it off at once.
    if (m.was.arm_timer <= 0 || gear.hands == ViewmodelState::holster) return;
    marine_loop(m, FIRST_ARMING_LOOP + uint32_t(gear.weapon), weapon_arming_sound(gear.weapon),
                muzzle);
}

// --- What only the marine itself hears

void handling_heard(const HeardMarine& m, bool is_new) {
    const MarineGear& gear = m.now.gear;
    // Clip time at the last tick. A new action starts from 0, or the events of a second shot would
    // seem to be past already.
    const float before = is_new ? 0 : m.was.clip_time;
    const bool is_charge = gear.hands == ViewmodelState::charge;
    if (!is_charge && gear.hands != ViewmodelState::fire) return;
    const Rig* rig = rig_find_loaded(m.game.rigs, WEAPON_LOOKS[gear.weapon].rig);
    if (!rig) return;
    // The clip is stretched over the length of the action, so events are found by clip time and
    // not by seconds. An action without a length stays at the start.
    const float phase =
        gear.hands_length > 0 ? clamp(gear.hands_time / gear.hands_length, 0, 1) : 0;
    const auto moment =
        anim_resolve_action_clip(rig->clips, is_charge ? "charge" : "fire", phase, {});
    if (!moment) return;
    m.was.clip_time = moment->time;
    for (const RigEvent& event : rig->clips[moment->clip].events) {
        // Open at the start and closed at the end, so no event falls between two ticks or sounds
        // twice: from 0.30 to 0.34, one at 0.32 or 0.34 counts, and one at 0.30 was heard before.
        if (event.time <= before || event.time > moment->time) continue;
        for (const auto& [slot, name, sound] : HANDLING_SOUNDS)
            if (slot == gear.weapon && name == event.name) ears_emit_own(m.ears, sound);
    }
}

void hums_heard(const HeardMarine& m) {
    const MarineGear& gear = m.now.gear;
    if (gear.hands == ViewmodelState::holster) return;
    const Playing dry{.reverb = 0};
    // The place can stay empty because weapon_heard lets only the listener's own marine come this
    // far, and own loops have no place.
    if (gear.weapon == LIGHTNING) marine_loop(m, LIGHTNING_HUM, Sound::hum_lightning, {}, dry);
    if (gear.weapon == RAILGUN) marine_loop(m, RAIL_HUM, Sound::hum_rail, {}, dry);
}

void lock_heard(const HeardMarine& m) {
    const float lock = m.now.gear.lock;
    // Only a growing lock is heard. One that is held at 1 no longer grows, so the signal of the
    // full lock comes once.
    if (m.now.gear.weapon != SWARM || lock <= m.was.lock_progress) return;
    if (lock < 1)
        marine_loop(m, LOCK_LOOP, Sound::swarm_lock, {}, {.reverb = 0});
    else
        ears_emit_own(m.ears, Sound::swarm_locked);
}

void empty_click_heard(const HeardMarine& m) {
    const MarineGear& gear = m.now.gear;
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[gear.weapon];
    const bool is_busy = gear.hands == ViewmodelState::fire || gear.hands == ViewmodelState::draw;
    if (!m.ears.fire || is_busy || gear.ammo[weapon.pool] >= weapon.per_shot) return;
    // A fresh pull clicks at once, while a held trigger has to wait out the 0.45 seconds.
    if (m.was.click_timer > 0 && m.ears.prev_fire) return;
    m.was.click_timer = CLICK_PACE;
    ears_emit_own(m.ears, Sound::empty_click);
}

// --- Shoulder

// Seconds of a shot at which the launcher moves; the shots themselves stand in shoulder.h.
constexpr float SHOULDER_RISE = 0.0001f;
constexpr float SHOULDER_REST = 0.8f;

// The first shot of each kind. The second rocket has a moment of its own in shoulder_weapon_heard.
void shoulder_shot_heard(const HeardMarine& m, ShoulderKind kind, Vec3 place) {
    switch (kind) {
        case ShoulderKind::rockets:
            marine_emit(m, Sound::rocket_fire, place, {.pitch = 0.86f});
            return;
        case ShoulderKind::rail:
            marine_emit(m, Sound::rail_fire, place, {.pitch = 0.82f});
            marine_emit(m, Sound::rail_vent, place, {.gain = 0.8f, .pitch = 0.9f, .delay = 0.3f});
            return;
        case ShoulderKind::tesla:
            marine_emit(m, Sound::lightning_start, place, {.pitch = 0.7f});
            marine_emit(m, Sound::lightning_end, place, {.pitch = 0.75f, .delay = 0.28f});
            return;
    }
}

}  // namespace

Sound weapon_arming_sound(size_t slot) {
    // A slot beyond the table gets the last weapon's sound instead of reading past the end.
    return WEAPON_SOUNDS[std::min(slot, WEAPONS - 1)].arming;
}

void weapon_heard(const HeardMarine& m) {
    const bool beam_ends = timer_ends(m.was.lightning_timer);
    const bool nails_end = timer_ends(m.was.nailgun_timer);
    m.was.arm_timer -= TICK;
    m.was.click_timer -= TICK;
    const bool is_new = is_new_action(m);
    const Vec3 muzzle = shot_muzzle(m.now);
    if (is_new && m.now.alive && m.now.gear.hands == ViewmodelState::fire) shot_heard(m);
    // A shot in this tick may have set the timer again after it ran out; then the beam goes on and
    // its end is not heard. The nails below are tested again for the same reason.
    if (m.was.lightning_timer > 0)
        marine_loop(m, LIGHTNING_LOOP, Sound::lightning_loop, muzzle);
    else if (beam_ends)
        marine_emit(m, Sound::lightning_end, muzzle);
    if (nails_end && m.was.nailgun_timer <= 0) marine_emit(m, Sound::nailgun_spin, muzzle);
    // Beam and barrels have had their end above, but nothing that needs living hands may follow.
    if (!m.now.alive) return;  // the weapon itself runs down
    charge_heard(m, muzzle);
    arming_heard(m, is_new, muzzle);
    if (!m.is_own) return;
    if (is_new && m.now.gear.hands == ViewmodelState::holster)
        ears_emit_own(m.ears, Sound::weapon_holster);
    handling_heard(m, is_new);
    hums_heard(m);
    lock_heard(m);
    empty_click_heard(m);
}

void shoulder_weapon_heard(const HeardMarine& m) {
    const auto kind = shoulder_kind(m.game);
    if (!kind) return;
    const float before = m.was.shoulder_time, now = m.now.gear.shoulder_time;
    if (m.now.gear.shoulder_charge >= 1 && m.was.shoulder_charge < 1 && now <= 0) {
        // The marks of the last shot are wiped only when the launcher is charged again, so they
        // hold for as long as its clock can waver.
        m.was.shoulder_events = 0;
        if (m.is_own) ears_emit_own(m.ears, Sound::swarm_locked, {.gain = 0.8f, .pitch = 0.72f});
    }
    if (now <= 0) return;
    const Vec2 ahead = heading_direction(m.now.yaw);
    // The heading turned by a quarter, so the launcher sits 9 units to the side and 2 up: a
    // heading of x = 1, z = 0 gives the offset (0, 2, 9).
    const Vec3 place = m.now.pos + Vec3{-9 * ahead.z, 2, 9 * ahead.x};
    // A guest's clock may step back a little: nothing of a shot is heard twice.
    const auto is_now = [&](uint8_t bit, float moment) {
        // Each moment has its own bit. If the clock goes 0.79, 0.81, 0.79, 0.81, the moment at 0.8
        // is crossed twice, but its bit is already set the second time.
        if (before >= moment || now < moment || m.was.shoulder_events & bit) return false;
        m.was.shoulder_events |= bit;
        return true;
    };
    if (is_now(1, SHOULDER_RISE)) marine_emit(m, Sound::servo_heavy, place, {.pitch = 1.35f});
    if (is_now(2, SHOULDER_FIRST_SHOT)) shoulder_shot_heard(m, *kind, place);
    // The kind is tested first, so the other kinds never mark this bit.
    if (*kind == ShoulderKind::rockets && is_now(4, SHOULDER_SECOND_SHOT))
        marine_emit(m, Sound::rocket_fire, place, {.pitch = 0.92f});
    if (is_now(8, SHOULDER_REST))
        marine_emit(m, Sound::servo_heavy, place, {.gain = 0.8f, .pitch = 1.1f});
}
