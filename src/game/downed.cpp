/*
 * Takes health and armour from marines and turns the loss into falls, deaths, messages and screen
 * effects. The three ways of taking damage note whether the marine stood before, apply the hit,
 * and compare afterwards, so a fate is told at the moment of falling and not again while it is
 * down. `game.harm` must already describe the source by then, since tallies and the attacker's
 * name are read from it. Shake and flash are kept for the marine of this process.
 */
#include "game/downed.h"

#include <fmt/format.h>

#include <algorithm>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "enemies/kinds.h"
#include "enemies/titans.h"
#include "game/combat.h"
#include "game/ending.h"
#include "game/game_messages.h"
#include "game/scores.h"
#include "levels/world.h"

namespace {

constexpr float HIT_COOLDOWN = 0.32f;
// tells_fate recognises messages by this ending, so both must go on using the same text.
constexpr std::string_view GOT_YOU = " GOT YOU";
constexpr std::string_view UNKNOWN_DEATH = "YOU DIED";
constexpr std::string_view ACID_DEATH = "DISSOLVED IN ACID";
constexpr float BLEED_BY_DAMAGE = 0.05f;  // seconds a point
constexpr ScreenFlash DEATH_FLASH{0.75f, 0.9f, 0.1f, 0.1f, 2.2f};

// The first value grows with the loss: 10 points give 0.5, and from 19 points on it stays at 0.62.
ScreenFlash pain_flash(int amount) {
    return {std::min(0.36f + 0.014f * float(amount), 0.62f), 0.78f, 0.04f, 0.02f, 7};
}

bool can_be_hurt(const Game& game, const Player& marine) {
    return marine.alive && marine.state == IN_PLAY && !marine.no_harm && !cycle_is_won(game);
}

// 20 points cost one second. The floor above zero means a hit never ends the bleeding itself; the
// death is left to downed_step. Negative amounts count as nothing.
void bleed_faster(Player& marine, int amount) {
    marine.bleed_out =
        std::max(marine.bleed_out - BLEED_BY_DAMAGE * float(std::max(amount, 0)), 0.01f);
}

// Machines hit harder in each cycle.
int damage_of_cycle(int amount, uint32_t cycle) {
    // Taking the maximum before subtracting keeps an unsigned cycle 0 from wrapping round. Growth
    // stops at cycle 5: 20 points become 26 in cycle 3 and 32 from cycle 5 on.
    const float grown = float(std::min(std::max(cycle, 1u) - 1, 4u));
    return round_to<int>(float(amount) * (1 + 0.15f * grown));
}

// Out of health: down while others can help, else dead.
void marine_fall(Player& marine) {
    if (!marine.can_be_downed) {
        marine.health = 0;
        marine.alive = false;
        return;
    }
    // One point, not zero, is what a downed marine keeps. Callers that compare health before and
    // after therefore never count the part of a hit that went beyond it.
    marine.health = 1;
    marine.bleed_out = BLEED_OUT_TIME;
    marine.revive = 0;
    marine.velocity.x = marine.velocity.z = 0;
    marine.hover_left = 0;
    marine.pull = {};
    // Drops a change of weapon that was still wanted.
    marine.gear.weapon_wanted = marine.gear.weapon;
}

// A hit during the cooldown is dropped whole, even a harder one. Otherwise the cooldown starts
// anew, also for a downed marine, who pays in bleeding time and not in health or armour.
void marine_hit(Player& marine, int amount) {
    if (marine.hit_cooldown > 0) return;
    marine.hit_cooldown = HIT_COOLDOWN;
    if (marine_is_downed(marine)) return bleed_faster(marine, amount);
    // Armour takes three fifths, rounded down, but no more than is left. A hit of 25 on 100 armour
    // costs 15 armour and 10 health; a hit of 50 on 20 armour costs 20 and 30.
    const int absorbed = marine.armour > 0 ? std::min(amount * 3 / 5, marine.armour) : 0;
    marine.armour -= absorbed;
    marine.health -= amount - absorbed;
    if (marine.health <= 0) marine_fall(marine);
}

// Neither armour nor a hit just before keep anything off.
void marine_hurt_unprotected(Game& game, Player& marine, int amount) {
    if (!can_be_hurt(game, marine)) return;
    if (marine_is_downed(marine)) return bleed_faster(marine, amount);
    const int health = marine.health;
    marine.health -= amount;
    if (marine.health <= 0) marine_fall(marine);
    // Going down with 1 health ends at 1 again, so there may be no loss to count. The test also
    // keeps a negative difference out of the unsigned cast.
    if (health > marine.health)
        stats_add_damage_taken(game, marine.id, uint32_t(health - marine.health));
}

// Null when the kind has no slot in the array, so callers must test it.
int* damage_tally(HarmSource& harm) {
    const auto kind = size_t(harm.attacker_kind);
    return kind < harm.damage_by_kind.size() ? &harm.damage_by_kind[kind] : nullptr;
}

// Compares addresses: the marine must be the one inside game.players, as a copy would never match.
bool is_local(const Game& game, const Player& marine) {
    return &marine == game.players.data() + game.local_index;
}

bool stands(const Player& marine) {
    return marine.alive && !marine_is_downed(marine);
}

// Height is ignored. Without titans the name is empty, which fate_by_attacker turns into the
// unknown death.
std::string_view nearest_titan_name(const Game& game, Vec3 point) {
    const auto distance = [&](const Titan& titan) { return length(ground(titan.pos - point)); };
    const auto titan = std::ranges::min_element(game.titan.list, {}, distance);
    return titan == game.titan.list.end() ? "" : TITAN_STATS[size_t(titan->kind)].display;
}

// Who hurts the marine at the moment. What nobody else does is the work of titans.
std::string_view attacker_name(const Game& game, const Player& marine) {
    // From the most exact to the vaguest: a named thing, the kind of machine, then the marine who
    // acted. An actor of 255 means that no marine did.
    const HarmSource& harm = game.harm;
    if (!harm.thing.empty()) return harm.thing;
    if (harm.attacker_kind != MachineKind::none) return names_of(harm.attacker_kind).display[0];
    if (harm.actor == marine.id) return "YOUR OWN BLAST";
    if (harm.actor != 255) return "A MATE'S BLAST";
    return nearest_titan_name(game, marine.pos);
}

std::string fate_by_attacker(const Game& game, const Player& marine) {
    const std::string_view name = attacker_name(game, marine);
    return name.empty() ? std::string(UNKNOWN_DEATH) : fmt::format("{}{}", name, GOT_YOU);
}

// To whoever plays the marine that has just fallen.
void fate_tell(Game& game, const Player& marine, std::string_view fate) {
    if (is_local(game, marine)) game.hud.fate = fate;
    game_post_hud_message(game, marine.id, fate, 3);
}

struct FallDeath {
    std::string_view text;
    uint32_t spray = 0;  // colour, 0 none
};

FallDeath fall_death(LiquidKind liquid, bool outdoor) {
    switch (liquid) {
        case LiquidKind::chasm:
            return {"FELL INTO CHASM"};
        case LiquidKind::acid:
            return {ACID_DEATH, 0x60D030};
        case LiquidKind::melt:
            return {"BURNT IN THE MELT", 0xFF7018};
        case LiquidKind::abyss:
            return {outdoor ? "FELL INTO THE ABYSS" : "LOST IN SPACE"};
        case LiquidKind::none:
            break;
    }
    return {UNKNOWN_DEATH};
}

}  // namespace

// Distances are squared, so a factor of 4 doubles them: a downed marine 100 away counts as 200 and
// loses to a standing one at 150. On a tie the earlier in the list stays. The pointer leads into
// game.players.
const Player* nearest_marine(const Game& game, Vec3 point) {
    const Player* nearest = nullptr;
    float best = 0;
    for (const Player& marine : game.players) {
        const Vec3 way = marine.pos - point;
        const float distance = dot(way, way) * (marine_is_downed(marine) ? 4 : 1);
        if (!marine.alive || (nearest && distance >= best)) continue;
        nearest = &marine;
        best = distance;
    }
    return nearest;
}

const Player* nearest_living_marine(const Game& game, Vec2 spot) {
    const Player* nearest = nullptr;
    float distance = 0;
    for (const Player& marine : game.players) {
        const float away = length(ground(marine.pos) - spot);
        if (!marine.alive || (nearest && away >= distance)) continue;
        nearest = &marine;
        distance = away;
    }
    return nearest;
}

// Only this way of taking damage grows with the cycle; blasts and hazards pass their amount on as
// it is.
void player_take_damage(Game& game, size_t index, int amount) {
    Player& marine = game.players[index];
    if (!can_be_hurt(game, marine)) return;
    const int damage = damage_of_cycle(amount, game.cycle);
    // A copy, because marine_hit changes the marine in place and both the losses and the fall are
    // read from the difference.
    const Player before = marine;
    marine_hit(marine, damage);

    // Health really lost: someone with 10 health and no armour, hit for 50 and downed, has lost 9.
    // The tally counts this alone, while the stats add the armour.
    const int lost = before.health - marine.health;
    const int lost_in_all = before.armour - marine.armour + lost;
    if (int* tally = damage_tally(game.harm)) *tally += lost;
    if (lost_in_all > 0) stats_add_damage_taken(game, marine.id, uint32_t(lost_in_all));
    if (stands(before) && !stands(marine)) fate_tell(game, marine, fate_by_attacker(game, marine));
    particles_burst(game, raised(marine.pos, -24), 3, 0x4A4E54, 120, 1.2f);

    if (!is_local(game, marine)) return;
    pain_show(game, damage, lost);
    if (!marine.alive) screen_flash(game, DEATH_FLASH);
}

void pain_show(Game& game, int damage, int lost) {
    // The whole damage shakes, even if armour or the cooldown kept it off: 10 points give 0.27,
    // and 0.5 is the most. A stronger shake under way is not weakened.
    game.hud.shake = std::max(game.hud.shake, std::min(0.15f + 0.012f * float(damage), 0.5f));
    if (lost > 0) screen_flash(game, pain_flash(lost));
}

// With an amount of 0 nothing but the shake is left, from 0.2 up to 0.75 by `share`.
void player_take_own_blast(Game& game, size_t index, int amount, float share) {
    if (game.is_predicted) amount = 0;  // the host tells what it has cost
    Player& marine = game.players[index];
    const bool stood = stands(marine);
    if (amount > 0) marine_hurt_unprotected(game, marine, amount);
    if (stood && !stands(marine)) fate_tell(game, marine, fate_by_attacker(game, marine));
    if (!is_local(game, marine)) return;
    game.hud.shake = std::max(game.hud.shake, 0.2f + 0.55f * share);
    if (amount > 0) screen_flash(game, pain_flash(amount));
}

void player_take_hazard_damage(Game& game, size_t index, int amount) {
    Player& marine = game.players[index];
    const bool stood = stands(marine);
    // Harm without an attacking machine is taken for acid; with one, the fate names the attacker
    // as usual.
    const bool is_acid = game.harm.attacker_kind == MachineKind::none;
    marine_hurt_unprotected(game, marine, amount);
    if (stood && !stands(marine))
        fate_tell(game, marine, is_acid ? ACID_DEATH : fate_by_attacker(game, marine));
    if (int* tally = damage_tally(game.harm)) *tally += amount;

    if (!is_local(game, marine)) return;
    game.hud.shake = std::max(game.hud.shake, 0.18f);
    screen_flash(game, pain_flash(amount));
}

void fall_death_show(Game& game, Vec3 place) {
    const Liquid liquid = world_liquid_at(game.level, ground(place));
    const auto [text, spray] = fall_death(liquid.kind, game.level.outdoor);
    if (spray) particles_burst(game, at_height(place, liquid.surface), 26, spray, 250, 2.4f);
    game.hud.shake = 1;
    // Without a liquid there, the text is still shown but the fate already noted stays.
    if (liquid.kind != LiquidKind::none) game.hud.fate = text;
    game_set_hud_text(game, text, 3);
}

// Covers whatever fate_tell is given in this file. A new kind of fate must be added here too.
bool tells_fate(std::string_view message) {
    return message.ends_with(GOT_YOU) || message == ACID_DEATH || message == UNKNOWN_DEATH;
}

// Someone downed with 1 health goes on with 30, while one standing with 12 keeps 12.
int health_taken_along(const Player& marine) {
    return marine_is_downed(marine) ? std::max(marine.health, REVIVED_HEALTH) : marine.health;
}

void marine_hold(Player& marine, uint8_t state) {
    marine.state = state;
    marine.state_time = 0;
    marine.velocity.x = marine.velocity.z = 0;
    marine.pull = {};
    marine.input.buttons = 0xFF;
    marine.input.button_latch = true;
    // What was begun before the hold, a charge, a lock or a salvo, must not go on after it.
    marine.gear.charge = 0;
    marine.gear.lock = 0;
    marine.gear.salvo_left = 0;
}
