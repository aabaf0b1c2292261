/*
 * Moves each downed marine towards rising or dying, and brings back dead ones whose players ask
 * for it. The counters `revive` and `bleed_out` decide which end a downed marine meets, and
 * `dead_time` when a dead one may return. crew.downed_announced holds whose fall has been told: an
 * id enters it with the message and leaves on rising or dying, so that a later fall is told again.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/lists.h"
#include "game/downed.h"
#include "game/game_messages.h"
#include "game/scores.h"

// How marines come back: on their feet with the help of a mate, or from the dead.

namespace {

constexpr float REVIVE_STEP = 1.0f / 150;  // a tick: 2.5 s in all; it falls half as fast
constexpr float REVIVED_PROTECTION = 2;
constexpr ScreenFlash DOWN_FLASH{0.6f, 0.9f, 0.1f, 0.1f, 2.2f};
constexpr ScreenFlash BACK_FLASH{0.5f, 0.75f, 0.95f, 1, 2.2f};

bool stands(const Player& marine) {
    return marine.alive && !marine_is_downed(marine);
}

bool is_local(const Game& game, size_t marine) {
    return marine == game.local_index;
}

bool asks_to_return(const Game& game, size_t marine, const LocalInput& local,
                    std::span<const TaggedInput> inputs) {
    // The marine of this process is asked through `local` alone. Others are found by seat, which
    // is compared with the marine's id, not with its place in the list.
    if (is_local(game, marine)) return local.restart;
    return std::ranges::any_of(inputs, [&](const TaggedInput& tagged) {
        return tagged.seat == game.players[marine].id && tagged.input.restart;
    });
}

// A fresh marine, but with the weapons and rounds of the old one.
Player marine_reborn(const Game& game, const Player& old) {
    Player marine = player_reset_spawn(game, old.id);
    marine.input.seq = old.input.seq;  // its player counts on
    marine.gear.owned |= old.gear.owned;
    if (marine_owns(marine, old.gear.weapon))
        marine.gear.weapon = marine.gear.weapon_wanted = old.gear.weapon;
    // The larger count wins: with 50 rounds at spawn, 12 old ones become 50 and 80 stay 80.
    for (size_t pool = 0; pool < AMMO_POOLS; ++pool)
        marine.gear.ammo[pool] = std::max(marine.gear.ammo[pool], old.gear.ammo[pool]);
    return marine;
}

void marine_return(Game& game, size_t index) {
    Player& marine = game.players[index];
    // The new marine is complete before it overwrites the old one it is made from. It keeps the
    // same place in the list.
    marine = marine_reborn(game, marine);
    stats_add_counter(game, marine.id, MarineStats::returns);
    if (game.crew.entry_wait) marine_hold(marine, ARRIVING_SHORT);
    if (!is_local(game, index)) return;
    game_set_hud_text(game, "BACK IN THE FIGHT", 2);
    screen_flash(game, BACK_FLASH);
}

void tell_mates(Game& game, uint8_t marine_id, std::string_view text, float seconds) {
    for (const Player& mate : game.players) {
        if (mate.id != marine_id) game_post_hud_message(game, mate.id, text, seconds);
    }
}

void downed_announce(Game& game, size_t index) {
    const uint8_t id = game.players[index].id;
    // Called on every tick that the marine is down; this lets the messages out once a fall.
    if (list_has(game.crew.downed_announced, id)) return;
    game.crew.downed_announced.push_back(id);
    tell_mates(game, id, fmt::format("{} IS DOWN - HELP HIM", marine_name(game, id)), 4);
    game_post_hud_message(game, id, "YOU ARE DOWN - HOLD ON, FIGHT, HELP IS COMING", 4);
    if (is_local(game, index)) screen_flash(game, DOWN_FLASH);
}

// Standing near is enough, no button is needed. Downed marines cannot help each other, and the
// height test keeps out a mate on another floor.
bool has_help(const Game& game, const Player& marine) {
    return std::ranges::any_of(game.players, [&](const Player& mate) {
        return &mate != &marine && stands(mate) &&
               length(ground(mate.pos - marine.pos)) < REVIVE_RADIUS &&
               std::abs(mate.pos.y - marine.pos.y) < REVIVE_HEIGHT;
    });
}

void marine_get_up(Game& game, Player& marine) {
    marine.bleed_out = marine.revive = 0;
    marine.health = std::max(marine.health, REVIVED_HEALTH);
    // Uses the cooldown of marine_hit as a shield, so it stops ordinary hits but not hazards or
    // the marines' own blasts.
    marine.hit_cooldown = REVIVED_PROTECTION;
    std::erase(game.crew.downed_announced, marine.id);
    stats_add_counter(game, marine.id, MarineStats::returns);
    tell_mates(game, marine.id, fmt::format("{} IS BACK UP", marine_name(game, marine.id)), 2.5f);
    game_post_hud_message(game, marine.id, "BACK ON YOUR FEET", 2);
}

void marine_bleed_to_death(Game& game, size_t index) {
    Player& marine = game.players[index];
    // The wait of RESPAWN_TIME counts from here, so old dead time must not remain.
    marine.revive = marine.bleed_out = marine.dead_time = 0;
    marine.health = 0;
    marine.alive = false;
    std::erase(game.crew.downed_announced, marine.id);
    tell_mates(game, marine.id, fmt::format("{} DIED", marine_name(game, marine.id)), 3);
    game_post_hud_message(game, marine.id, "YOU BLED OUT", 3);
    if (is_local(game, index)) game.hud.shake = 1;
}

void downed_marine_step(Game& game, size_t index) {
    Player& marine = game.players[index];
    downed_announce(game, index);
    // Bleeding stands still while help is near. 75 ticks of help bring `revive` to 0.5; 75 ticks
    // alone then lower it to 0.25. During the ending an unhelped marine neither bleeds nor loses
    // progress.
    if (has_help(game, marine)) {
        marine.revive += REVIVE_STEP;
    } else if (!game.ending) {  // after the victory nobody dies
        marine.revive = std::max(marine.revive - REVIVE_STEP / 2, 0.0f);
        marine.bleed_out -= TICK;
    }
    // Must come first and return: marine_get_up sets `bleed_out` to 0, which the next test would
    // take for death.
    if (marine.revive >= 1) return marine_get_up(game, marine);
    if (marine.bleed_out <= 0) marine_bleed_to_death(game, index);
}

}  // namespace

void respawn_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs) {
    // The dead return only while somebody stands; downed marines do not count.
    if (std::ranges::none_of(game.players, stands)) return;
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        if (marine.alive || marine.dead_time < RESPAWN_TIME) continue;
        if (asks_to_return(game, i, local, inputs)) marine_return(game, i);
    }
}

void downed_step(Game& game) {
    for (size_t i = 0; i < game.players.size(); ++i) {
        const Player& marine = game.players[i];
        // Catches those who died in some other way than by bleeding, which has already removed the
        // id.
        if (!marine.alive) std::erase(game.crew.downed_announced, marine.id);
        if (marine_is_downed(marine)) downed_marine_step(game, i);
    }
}
