/*
 * Chooses the fighter whose health the boss bar shows, lets the bar run down, and puts up the
 * banner of a new cycle. In each step machines and titans are brought into one form, Fighter, and
 * go through boss_bar_consider, which finds a hit by comparing health with what boss_health
 * remembers from the step before. The trail runs before that and the removal of an old bar after
 * it, and both depend on this order.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/enemies.h"
#include "enemies/titans.h"
#include "game/game_messages.h"

namespace {

// Seconds for which the bar stays after the last loss of health; a dead fighter's goes sooner.
constexpr float HOLD_TIME = 5;
constexpr float HOLD_TIME_DEAD = 2;
constexpr float TRAIL_DELAY = 0.45f;
constexpr float MACHINE_BAR_REACH = 1800;
constexpr float TITAN_BAR_REACH = 2600;

// A boss, a guard or a titan, as the bar sees it.
struct Fighter {
    // Machines and titans share one map by this id, so titans count from FIRST_TITAN_BAR.
    uint8_t id = 0;
    int health = 0;
    int max_health = 0;
    bool may_take_bar = false;
    bool near = false;
    bool alive = false;
};

float health_share(const auto& fighter) {
    // Health below 0 counts as 0, and a maximum of 0 cannot divide by zero.
    return float(std::max(fighter.health, 0)) / float(std::max(fighter.max_health, 1));
}

bool is_called_like(const Machine& a, const Machine& b) {
    return a.kind == b.kind && a.rank == b.rank && a.giant == b.giant;
}

// Of machines with one name the bar is the weakest one's, or it would seem to have healed.
bool has_weaker_namesake(const Game& game, std::span<const uint8_t> guards, const Machine& machine,
                         Vec2 marine) {
    return std::ranges::any_of(game.machines, [&](const Machine& other) {
        return other.alive && is_called_like(other, machine) &&
               (is_boss_kind(other.kind) || list_has(guards, other.id)) &&
               health_share(other) < health_share(machine) &&
               length(ground(other.pos) - marine) < MACHINE_BAR_REACH;
    });
}

// The bar follows the one that it shows, and goes over to another that has just been hurt.
void boss_bar_consider(HudState& hud, const Fighter& fighter, auto name) {
    const float share = health_share(fighter);
    std::optional<BossBar>& bar = hud.boss_bar;
    const auto seen = hud.boss_health.find(fighter.id);
    // A fighter seen for the first time has no entry and does not count as hurt, whatever it has
    // lost before.
    const bool hurt = seen != hud.boss_health.end() && seen->second > fighter.health;
    if (bar && bar->id == fighter.id) {
        // The small margin keeps rounding from passing for a hit. Out of reach the target still
        // follows, but the bar is not held any longer.
        if (fighter.near && bar->target - 0.0001f > share) {
            bar->hold = fighter.alive ? HOLD_TIME : HOLD_TIME_DEAD;
            bar->delay = TRAIL_DELAY;
        }
        bar->target = share;
    } else if (fighter.near && fighter.may_take_bar && hurt) {
        // The name is made only here, when the bar changes hands, and not in every tick.
        bar = BossBar{.name = name(),
                      .target = share,
                      .shown = std::min(share + 0.05f, 1.0f),
                      .hold = HOLD_TIME,
                      .delay = TRAIL_DELAY,
                      .id = fighter.id};
    }
    // Noted for distant fighters as well, or old damage would look like a new hit on coming near.
    hud.boss_health[fighter.id] = fighter.health;
}

void boss_bar_trail(HudState& hud, float seconds) {
    if (!hud.boss_bar) return;
    BossBar& bar = *hud.boss_bar;
    bar.hold -= seconds;
    bar.delay -= seconds;
    // Once the delay is over, each step closes a part of the gap that depends on the seconds
    // passed, so the trail slows down towards the target.
    if (bar.delay <= 0) bar.shown += (1 - exponential(-3 * seconds)) * (bar.target - bar.shown);
}

std::vector<uint8_t> guards_of_shut_doors(const Level& level) {
    std::vector<uint8_t> ids;
    for (const Door& door : level.doors) {
        if (door.locked) ids.insert(ids.end(), door.wardens.begin(), door.wardens.end());
    }
    return ids;
}

}  // namespace

std::string_view shoulder_weapon_name(uint32_t cycle) {
    constexpr auto NAMES =
        std::to_array<std::string_view>({"SHOULDER ROCKETS", "SHOULDER RAIL", "SHOULDER TESLA"});
    // Cycle 2 gives 3 % 3 = 0, the rockets; 3 the rail, 4 the tesla, and 5 the rockets again.
    return NAMES[(cycle + 1) % NAMES.size()];
}

std::string_view cycle_news(uint32_t cycle) {
    return cycle <= 2 ? "THE MACHINES RETURN ONE RANK STRONGER"
                      : "EVERY MACHINE RETURNS A CHAMPION";
}

void cycle_banner_step(Game& game) {
    HudState& hud = game.hud;
    // Leaves announced_cycle alone while players get ready or an ending shows, so the banner is
    // put off and not lost.
    if (game.cycle == hud.announced_cycle || game.ready_up.state != 0 || game.ending) return;
    hud.announced_cycle = game.cycle;
    if (game.cycle < 2) return;
    // Grows up to cycle 5: cycle 3 gives 2, so +24% and +30%, and from 5 on it stays at +48% and
    // +60%. The return above keeps the subtraction from going below 1.
    const uint32_t grown = std::min(game.cycle - 1, 4u);
    std::string news = fmt::format("MACHINES FASTER +{}% - STRONGER +{}%", 12 * grown, 15 * grown);
    if (game.shoulder_weapons_on)
        news += fmt::format("{}{} ONLINE - RIGHT BUTTON OR F", NEWS_BREAK,
                            shoulder_weapon_name(game.cycle));
    hud.banner = {.title = fmt::format("CYCLE {}", game.cycle), .subtitle = news, .time = 6};
    screen_flash(game, {.strength = 0.6f, .r = 1, .g = 0.35f, .b = 0.15f, .fade = 2.2f});
}

float boss_bar_blow(const BossBar& bar) {
    constexpr float SHOWN = 0.18f;  // seconds
    // Measures the time since the hit by the delay that has run off: 1 at 0.45, a half at 0.36 and
    // 0 from 0.27 down.
    return clamp(1 - (TRAIL_DELAY - bar.delay) / SHOWN, 0, 1);
}

void boss_bar_step(Game& game, float seconds) {
    if (game.local_index >= game.players.size()) return;
    const Player& marine = game.players[game.local_index];
    HudState& hud = game.hud;
    // Before the fighters, so that a hit found in this step keeps its full hold and delay.
    boss_bar_trail(hud, seconds);

    const std::vector<uint8_t> guards = guards_of_shut_doors(game.level);
    for (const Machine& machine : game.machines) {
        // A guard that dies opens its door in the same tick, and its bar has yet to run empty.
        const bool has_bar = hud.boss_bar && hud.boss_bar->id == machine.id;
        if (!has_bar && !is_boss_kind(machine.kind) && !list_has(guards, machine.id)) continue;
        const float distance = length(ground(machine.pos - marine.pos));
        const Fighter fighter{
            .id = machine.id,
            .health = machine.health,
            .max_health = machine.max_health,
            .may_take_bar = machine.alive && machine.health < machine.max_health &&
                            !has_weaker_namesake(game, guards, machine, ground(marine.pos)),
            .near = distance < MACHINE_BAR_REACH,
            .alive = machine.alive,
        };
        boss_bar_consider(hud, fighter, [&] { return machine_display_name(machine); });
    }
    for (size_t i = 0; i < game.titan.list.size(); ++i) {
        const Titan& titan = game.titan.list[i];
        const float distance = length(ground(titan.pos - marine.pos));
        const Fighter fighter{
            .id = uint8_t(FIRST_TITAN_BAR + i),
            .health = titan.health,
            .max_health = titan.max_health,
            .may_take_bar = titan.health > 0 && titan.health < titan.max_health,
            .near = distance < TITAN_BAR_REACH,
            .alive = titan.alive,
        };
        boss_bar_consider(hud, fighter, [&] {
            return fmt::format("{} - CORE", TITAN_STATS[size_t(titan.kind)].display);
        });
    }
    // Last, because a hit in this very step may have renewed a hold that had just run out.
    if (hud.boss_bar && hud.boss_bar->hold <= 0) hud.boss_bar.reset();
}
