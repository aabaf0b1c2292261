/*
 * Runs the vaults and the weapons that lie open in a sector. A vault goes from closed through
 * opening and open to emptied, and the step, the doors and the rig all go by its state and timer,
 * which vault_enter sets together. Vaults and gun spots both end in weapon_grant, which does
 * nothing for an owner, so they can offer the weapon on each step.
 */
#include "game/vaults.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "game/game_messages.h"
#include "game/weapons.h"
#include "levels/world.h"

namespace {

constexpr float NOTICE_RADIUS = 190;
constexpr float GRANT_RADIUS = 62;
constexpr float REACH_HEIGHT = 40;
constexpr float SIGHT_HEIGHT = 50;     // of the point that has to be seen
// Matches the 0.5 a second in vault_action, so wrapping the timer at 2 causes no jump.
constexpr float CLOSED_CLIP_TIME = 2;  // the clip goes round
// Has to stay above the 1.5 seconds that vault_action needs for "taken", or that clip would not
// reach its end.
constexpr float TIMER_LIMIT = 8;

// Distance counts on the ground. pos.y is at the eyes, so EYE_HEIGHT comes off before the heights
// are compared.
bool is_in_reach(const Player& marine, Vec3 place, float radius) {
    return marine.alive && length(ground(marine.pos - place)) < radius &&
           std::abs(marine.pos.y - EYE_HEIGHT - place.y) < REACH_HEIGHT;
}

bool vault_is_noticed(const Game& game, const Vault& vault) {
    const Vec3 place = vault.pos;
    return std::ranges::any_of(game.players, [&](const Player& marine) {
        return is_in_reach(marine, place, NOTICE_RADIUS) &&
               world_line_clear(game.level, marine.pos, place + Vec3{0, SIGHT_HEIGHT, 0});
    });
}

void vault_enter(Vault& vault, VaultState state) {
    vault.state = state;
    vault.timer = 0;
}

void hand_out(Game& game, Vec3 place, size_t weapon) {
    for (Player& marine : game.players)
        if (is_in_reach(marine, place, GRANT_RADIUS)) weapon_grant(game, marine, weapon);
}

void vault_hand_out(Game& game, Vault& vault) {
    vault.timer = std::min(vault.timer, TIMER_LIMIT);
    hand_out(game, vault.pos, vault.weapon);
}

// The dead count too, so a vault stays open until they have the weapon. With no players this is
// true.
bool everybody_owns(const Game& game, size_t weapon) {
    return std::ranges::all_of(game.players,
                               [&](const Player& marine) { return marine_owns(marine, weapon); });
}

void vault_step(Game& game, Vault& vault) {
    vault.timer += TICK;
    switch (vault.state) {
        case VaultState::closed:
            vault.timer = std::fmod(vault.timer, CLOSED_CLIP_TIME);
            if (!vault_is_noticed(game, vault)) return;
            vault_enter(vault, VaultState::opening);
            game_post_hud_message(
                game, EVERYBODY,
                fmt::format("VAULT OPENING - {}", WEAPON_AMMO_TABLE[vault.weapon].name), 3);
            return;
        case VaultState::opening:
            if (vault.timer < VAULT_OPENING_TIME) return;
            vault_enter(vault, VaultState::open);
            // The weapon is handed out in the same step in which the doors finish opening.
            [[fallthrough]];
        case VaultState::open:
            vault_hand_out(game, vault);
            // Asked after handing out, so the step that serves the last marine also empties the
            // vault.
            if (everybody_owns(game, vault.weapon)) vault_enter(vault, VaultState::emptied);
            return;
        case VaultState::emptied:
            vault_hand_out(game, vault);  // to marines who join later
            return;
    }
}

void marine_take_in_hand(Player& marine, size_t slot) {
    MarineGear& gear = marine.gear;
    // Both are set so that no other weapon stays wanted.
    gear.weapon = gear.weapon_wanted = slot;
    gear.salvo_left = 0;
    gear.charge = gear.lock = 0;
    hands_enter(gear, ViewmodelState::inspect);
}

}  // namespace

void weapon_acquired_banner(Game& game, size_t slot, bool armed) {
    constexpr auto AMMO_WORDS =
        std::to_array<std::string_view>({"SHELLS", "NAILS", "ROCKETS", "CELLS", "SLUGS"});
    static_assert(AMMO_WORDS.size() == AMMO_POOLS);
    const WeaponAmmo& weapon = WEAPON_AMMO_TABLE[slot];
    // Keeps the index in range; without a local marine the banner shows 0 rounds.
    const bool has_rounds = slot != FIST && game.local_index < game.players.size();
    const int rounds = has_rounds ? game.players[game.local_index].gear.ammo[weapon.pool] : 0;
    game.hud.banner = {
        .title = fmt::format("{} {}", weapon.name, armed ? "ARMED" : "ACQUIRED"),
        .subtitle = fmt::format("{}KEY {}   {} {}", slot == RAILGUN ? "HOLD TO SHOOT   " : "",
                                slot + 1, slot == FIST ? "MELEE" : AMMO_WORDS[weapon.pool], rounds),
        .time = 3.6f,
    };
}

void vaults_step(Game& game) {
    for (Vault& vault : game.level.vaults) vault_step(game, vault);
    for (const GunSpot& gun : game.level.guns) hand_out(game, gun.pos, gun.weapon);
}

void weapon_grant(Game& game, Player& marine, size_t slot) {
    if (marine_owns(marine, slot)) return;
    // Comes before the banner, which reads the marine's rounds.
    weapon_load(marine, slot);
    // A higher slot is the better weapon. This has to be asked before the new one is in hand, as
    // that changes gear.weapon.
    const bool is_better = slot > marine.gear.weapon;
    if (is_better) marine_take_in_hand(marine, slot);
    // Compared by address, so `marine` has to be the element of game.players and not a copy.
    if (&marine == game.players.data() + game.local_index)
        weapon_acquired_banner(game, slot, is_better);
}

float vault_openness(const Vault& vault) {
    switch (vault.state) {
        case VaultState::closed:
            return 0;
        case VaultState::opening:
            // The doors wait at first: 1.4 seconds give 0, 2.7 give 0.5 and 4 give 1. The 0.25 is
            // 1 / VAULT_OPENING_TIME and has to change with it.
            return clamp((0.25f * vault.timer - 0.35f) / 0.65f, 0, 1);
        case VaultState::open:
            return 1;
        case VaultState::emptied:
            return 1 - std::min(vault.timer, 1.0f);
    }
    return 0;
}

ActionRequest vault_action(const Vault& vault) {
    const float t = vault.timer;
    switch (vault.state) {
        case VaultState::closed:
            return {.action = "closed", .phase = std::fmod(0.5f * t, 1.0f)};
        case VaultState::opening:
            return {.action = "open", .phase = clamp(t / VAULT_OPENING_TIME, 0, 1)};
        case VaultState::open:
            return {.action = "opened", .phase = std::fmod(0.5f * t, 1.0f)};
        case VaultState::emptied:
            return {.action = "taken", .phase = std::min(t / 1.5f, 1.0f)};
    }
    return {};
}
