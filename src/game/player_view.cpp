/*
 * Steps a marine's weapon hands, cooldowns and view by one tick, then calls player_move.
 * hands_enter starts a state, hands_step ends it when its time is up or another weapon is wanted,
 * and hands_animate turns the resulting state into a clip, so it runs after hands_step.
 * player_cycle_weapon only changes weapon_wanted; the swap itself follows in later ticks through
 * holster and draw.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/numbers.h"
#include "game/game.h"
#include "game/player.h"

namespace {

constexpr float SOFT_BLEND = 0.12f;

// Seconds.
float hands_length(ViewmodelState state, size_t weapon) {
    switch (state) {
        case ViewmodelState::idle:
            return 0;
        case ViewmodelState::fire:
            return WEAPON_AMMO_TABLE[weapon].interval;
        case ViewmodelState::charge:
            return weapon == IMPLODER ? 0.45f : 1;
        case ViewmodelState::holster:
            return 0.14f;
        case ViewmodelState::draw:
            return 0.22f;
        case ViewmodelState::inspect:
            return 1.6f;
    }
    return 0;
}

void hands_step(MarineGear& gear) {
    gear.hands_time += TICK;
    const bool over = gear.hands_time >= gear.hands_length;
    const bool wants_other = gear.weapon_wanted != gear.weapon;
    // Holstering goes on only while another weapon is wanted. If the wish returns to the held
    // weapon, it is drawn again at once, without waiting out the 0.14 s.
    if (gear.hands == ViewmodelState::holster) {
        if (!over && wants_other) return;
        gear.weapon = gear.weapon_wanted;
        hands_enter(gear, ViewmodelState::draw);
    } else if (wants_other) {
        // These belong to the weapon being put away and must not carry over to the next one.
        gear.charge = gear.lock = 0;
        gear.salvo_left = 0;
        hands_enter(gear, ViewmodelState::holster);
    } else if (gear.hands != ViewmodelState::idle && over) {
        hands_enter(gear, ViewmodelState::idle);
    }
}

struct HandsClip {
    std::string_view action;
    float phase;
    float blend;
};

HandsClip hands_clip(const MarineGear& gear, float clock) {
    // Idle has length 0, so the test avoids a division by zero. A holster 0.07 s into its 0.14 s
    // gives 0.5.
    const float phase =
        gear.hands_length > 0 ? clamp(gear.hands_time / gear.hands_length, 0, 1) : 0;
    switch (gear.hands) {
        case ViewmodelState::fire:
            return {"fire", phase, 0};
        case ViewmodelState::charge:
            return {"charge", phase, SOFT_BLEND};
        case ViewmodelState::holster:
            return {"holster", phase, SOFT_BLEND};
        case ViewmodelState::draw:
            return {"draw", phase, 0};
        case ViewmodelState::inspect:
            return {"inspect", phase, 0};
        case ViewmodelState::idle:
            break;
    }
    if (gear.weapon == SWARM && gear.lock > 0) return {"charge", gear.lock, SOFT_BLEND};
    return {"idle", std::fmod(clock * 0.5f, 1.0f), SOFT_BLEND};
}

void hands_animate(ActionClips& anim, const MarineGear& gear) {
    // Idle takes two seconds a cycle, so wrapping at 1000 falls on a whole cycle and the pose does
    // not jump.
    anim.anim_clock = std::fmod(anim.anim_clock + TICK, 1000.0f);
    const auto [action, phase, blend] = hands_clip(gear, anim.anim_clock);
    anim.clip_time += TICK;
    if (action != anim.clip.action) {
        // anim.clip still holds the last tick's action and phase here, so this must come before it
        // is overwritten.
        anim.prev_clip = anim.clip;
        anim.clip_time = 0;
        anim.clip_blend = blend;
    }
    anim.clip = {.action = action, .phase = phase};
}

}  // namespace

// The length is looked up by gear.weapon, so a new weapon must be set before the call.
void hands_enter(MarineGear& gear, ViewmodelState state) {
    gear.hands = state;
    gear.hands_time = 0;
    gear.hands_length = hands_length(state, gear.weapon);
}

void player_step_view_and_move(Game& game, Player& marine, float forward, float strafe,
                               float yaw_change, float pitch_rate, bool second) {
    MarineGear& gear = marine.gear;
    marine.hit_cooldown -= TICK;
    gear.fire_cooldown = std::max(gear.fire_cooldown - TICK, 0.0f);
    gear.flash_time = std::max(gear.flash_time - TICK, 0.0f);
    if (marine.alive) {
        hands_step(gear);
        hands_animate(marine.anim, gear);
    }
    if (marine.alive && marine.state == IN_PLAY) {
        marine.yaw += yaw_change;
        // pitch_rate is per second and is scaled by TICK, while yaw_change is already the whole
        // turn for this call.
        marine.pitch = clamp(marine.pitch + pitch_rate * TICK, pitch_lowest(marine), PITCH_HIGHEST);
    }
    player_move(game, marine, forward, strafe, second);
}

void player_cycle_weapon(Player& marine, int steps) {
    if (marine_is_downed(marine)) return;
    const int direction = steps < 0 ? -1 : 1;
    for (int notch = std::min(std::abs(steps), 8); notch > 0; --notch) {
        // Counts from the wanted weapon, not the held one, so quick notches add up during a swap.
        const auto from = int(marine.gear.weapon_wanted);
        int away = 1;
        // With 8 slots, one step forward from slot 7 gives 8, which wraps to 0.
        const auto slot = [&] { return size_t(remainder_of(from + away * direction, WEAPONS)); };
        while (away < int(WEAPONS) && !weapon_is_usable(marine, slot())) ++away;
        if (away == int(WEAPONS)) return;
        marine.gear.weapon_wanted = slot();
    }
}
