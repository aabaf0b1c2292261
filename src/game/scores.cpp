/*
 * Counts what each marine does, for the sector and for the whole run, and picks the award lines
 * from such counts. Marine counters change through stats_change, which keeps both lists in step
 * and bumps `changes`. Damage dealt is credited to the actor in game.harm, so that has to be set
 * before stats_add_hit or stats_add_damage_dealt is called. Predicted games count nothing here,
 * and ids from 8 on have no marine counters. Closing a sector moves its list to last_sector and
 * leaves the run's list as it is.
 */
#include "game/scores.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "base/lists.h"

namespace {

constexpr uint8_t MARINE_IDS = 8;      // others have no counters
constexpr uint32_t FEWEST_SHOTS = 10;  // for an accuracy worth a word

void add_saturated(uint32_t& counter, uint32_t amount) {
    // Adds no more than the room that is left: a counter 5 below the maximum takes 5 of an amount
    // of 10 and then stays there.
    counter += std::min(amount, std::numeric_limits<uint32_t>::max() - counter);
}

// The binary search needs the list sorted by id, and inserting at the place found keeps it so. The
// reference holds only until the next insertion into that list.
MarineStats& stats_entry(std::vector<MarineStats>& list, uint8_t marine) {
    const auto place = std::ranges::lower_bound(list, marine, {}, &MarineStats::id);
    if (place != list.end() && place->id == marine) return *place;
    return *list.insert(place, {.id = marine});
}

// Changes the marine's counters of the sector, then those of the run.
void stats_change(Stats& stats, uint8_t marine, auto change) {
    change(stats_entry(stats.sector, marine).counters);
    change(stats_entry(stats.run, marine).counters);
    stats.changes += 1;
}

// The entry with that id, made when there is none.
template <class Entry>
Entry& entry_of(std::vector<Entry>& list, uint8_t id) {
    const auto entry = std::ranges::find(list, id, &Entry::id);
    if (entry != list.end()) return *entry;
    Entry fresh;
    fresh.id = id;
    return list.emplace_back(fresh);
}

// Whether this shot hurts a machine for the first time.
bool hit_is_new(HitMemory& memory, uint16_t input_seq) {
    // Several hits with one input_seq, such as those of one shot, count as a single hit. The
    // memory is a ring of six: after shots 1 to 6, shot 7 overwrites 1, and a late hit by 1 would
    // count as new.
    if (list_has(memory.seqs, input_seq)) return false;
    memory.seqs[memory.at] = input_seq;
    memory.at = uint8_t((memory.at + 1) % memory.seqs.size());
    return true;
}

// The best by the first value, among equals by the second, then the lower id.
const MarineStats& best_of(std::span<const MarineStats> list, auto first, auto second) {
    // The comparison puts the better marine first, so the minimum is the best. The list must not
    // be empty, as the result is dereferenced. Ending on the id makes the choice independent of
    // the list's order.
    return *std::ranges::min_element(list, [&](const MarineStats& a, const MarineStats& b) {
        if (first(a) != first(b)) return first(a) > first(b);
        if (second(a) != second(b)) return second(a) > second(b);
        return a.id < b.id;
    });
}

auto counter_of(MarineStats::Counter counter) {
    // Signed and 64 bits wide, so that callers can negate it to look for the lowest count.
    return [counter](const MarineStats& marine) { return int64_t(marine.counters[counter]); };
}

std::string deaths_text(uint32_t deaths) {
    if (deaths == 0) return "NEVER FELL";
    return deaths == 1 ? "1 DEATH" : fmt::format("{} DEATHS", deaths);
}

}  // namespace

void stats_add_counter(Game& game, uint8_t marine, MarineStats::Counter counter) {
    if (game.is_predicted || marine >= MARINE_IDS) return;
    stats_change(game.stats, marine, [&](auto& counters) { counters[counter] += 1; });
}

void stats_add_shot(Game& game, uint8_t marine) {
    stats_add_counter(game, marine, MarineStats::shots);
}

void stats_add_secret(Game& game, uint8_t marine) {
    stats_add_counter(game, marine, MarineStats::secrets);
}

void stats_add_damage_taken(Game& game, uint8_t marine, uint32_t amount) {
    if (game.is_predicted || marine >= MARINE_IDS) return;
    stats_change(game.stats, marine, [&](auto& counters) {
        add_saturated(counters[MarineStats::damage_taken], amount);
    });
}

void stats_add_hit(Game& game, uint8_t machine, int amount) {
    if (game.is_predicted) return;
    MachineDamage& ledger = entry_of(game.stats.machine_damage, machine);
    // Ids from 8 on, including 255 for no marine, share the last sum, index 8.
    const uint8_t marine = std::min(game.harm.actor, MARINE_IDS);
    // A negative amount becomes 0 before the cast, which would otherwise turn it into a huge
    // number.
    add_saturated(ledger.sums[marine], uint32_t(std::max(amount, 0)));
    stats_add_damage_dealt(game, amount);
}

void stats_add_damage_dealt(Game& game, int amount) {
    const HarmSource& harm = game.harm;
    if (game.is_predicted || harm.actor >= MARINE_IDS) return;
    const auto damage = uint32_t(std::max(amount, 0));
    // Asked once, outside the change: stats_change runs that twice, and hit_is_new remembers the
    // shot, so the run's list would miss the hit.
    const bool is_new =
        hit_is_new(entry_of(game.stats.hit_memory, harm.actor), harm.actor_input_seq);
    stats_change(game.stats, harm.actor, [&](auto& counters) {
        add_saturated(counters[MarineStats::damage], damage);
        // The shoulder weapon, slot 8, uses the last counter of the array. NO_WEAPON, 255, would
        // lie beyond it and adds to the total damage only.
        if (harm.actor_weapon <= SHOULDER_WEAPON)
            add_saturated(counters[MarineStats::weapon_damage + harm.actor_weapon], damage);
        if (is_new) counters[MarineStats::hits] += 1;
    });
}

MachineDamage stats_take_machine_damage(Stats& stats, uint8_t machine) {
    // A copy, since the entry is erased next. A machine without an entry gets a fresh one, so the
    // caller receives zeros.
    const MachineDamage ledger = entry_of(stats.machine_damage, machine);
    std::erase_if(stats.machine_damage,
                  [&](const MachineDamage& entry) { return entry.id == machine; });
    return ledger;
}

void stats_close_sector(Stats& stats, uint32_t sector) {
    stats.last_sector = LastSector{.index = sector, .list = std::move(stats.sector)};
    // A moved-from vector has no promised content, so it is emptied explicitly.
    stats.sector.clear();
    stats.machine_damage.clear();
    stats.changes += 1;
}

// Adds to the run's totals rather than setting them, so a second call for the same doors counts
// them twice. A secret door counts as found once it is unlocked.
void secrets_count(Game& game) {
    for (const Door& door : game.level.doors) {
        if (!door.secret) continue;
        game.run.secrets_total += 1;
        if (!door.locked) game.run.secrets_found += 1;
    }
}

uint32_t kills_of(const MarineStats& marine) {
    return marine.counters[MarineStats::kills] + marine.counters[MarineStats::champion_kills] +
           marine.counters[MarineStats::boss_kills];
}

uint32_t accuracy_of(const MarineStats& marine) {
    const uint64_t shots = marine.counters[MarineStats::shots];
    const uint64_t hits = marine.counters[MarineStats::hits];
    // Rounds to the nearest percent: 2 hits of 3 shots give (200 + 1) / 3 = 67. Hits are capped at
    // the shots, so the result stays within 100, and 64 bits keep the product from overflowing.
    return shots == 0 ? 0 : uint32_t((std::min(shots, hits) * 100 + shots / 2) / shots);
}

std::vector<AwardLine> awards_pick_titles(std::span<const MarineStats> list) {
    using enum MarineStats::Counter;
    std::vector<AwardLine> awards;
    // With fewer than two marines there is nobody to compare, and best_of needs at least one
    // entry.
    if (list.size() < 2) return awards;
    const auto award = [&](std::string_view title, const MarineStats& marine, std::string value) {
        awards.push_back({.title = title, .id = marine.id, .value = std::move(value)});
    };

    const MarineStats& killer = best_of(list, kills_of, counter_of(damage));
    if (kills_of(killer) > 0)
        award("TOP KILLER", killer, fmt::format("{} KILLS", kills_of(killer)));

    const MarineStats& striker = best_of(list, counter_of(damage), kills_of);
    if (striker.counters[damage] > 0)
        award("MOST DAMAGE", striker, format_count_compact(striker.counters[damage]));

    const auto aim = [](const MarineStats& marine) {
        // Too few shots rank below even 0 percent. If the best is still -1, nobody fired 10 shots
        // and the award is left out.
        return marine.counters[shots] < FEWEST_SHOTS ? -1 : int(accuracy_of(marine));
    };
    const MarineStats& marksman = best_of(list, aim, counter_of(hits));
    if (aim(marksman) >= 0 && marksman.counters[hits] > 0)
        award("SHARPSHOOTER", marksman, fmt::format("{}% HITS", accuracy_of(marksman)));

    const auto is_even = [](const MarineStats& a, const MarineStats& b) {
        return a.counters[deaths] == b.counters[deaths] &&
               a.counters[damage_taken] == b.counters[damage_taken];
    };
    // best_of looks for the highest value, so the counts are negated: fewest deaths first, then
    // least damage taken.
    const MarineStats& survivor = best_of(
        list, [&](const MarineStats& marine) { return -counter_of(deaths)(marine); },
        [&](const MarineStats& marine) { return -counter_of(damage_taken)(marine); });
    const bool somebody_fought = std::ranges::any_of(list, [](const MarineStats& marine) {
        return marine.counters[damage] > 0 || marine.counters[damage_taken] > 0;
    });
    // The count includes the survivor, so 1 means that nobody ties on both values. A tie gives no
    // award here, instead of going to the lower id.
    const bool is_alone = std::ranges::count_if(list, [&](const MarineStats& marine) {
                              return is_even(marine, survivor);
                          }) == 1;
    if (is_alone && somebody_fought)
        award("SURVIVOR", survivor, deaths_text(survivor.counters[deaths]));

    const MarineStats& helper = best_of(list, counter_of(assists), counter_of(damage));
    if (helper.counters[assists] > 0)
        award("TEAM PLAYER", helper, fmt::format("{} ASSISTS", helper.counters[assists]));

    const MarineStats& slayer = best_of(list, counter_of(boss_kills), counter_of(damage));
    if (slayer.counters[boss_kills] > 0) award("GIANT SLAYER", slayer, "THE LAST HIT");
    return awards;
}

// Cuts off instead of rounding: 9999 stays as it is, 12345 gives 12.3K and 999999 gives 999.9K,
// never 1000.0K.
std::string format_count_compact(uint32_t count) {
    if (count < 10'000) return fmt::format("{}", count);
    if (count < 1'000'000) return fmt::format("{}.{}K", count / 1000, count / 100 % 10);
    return fmt::format("{}.{}M", count / 1'000'000, count / 100'000 % 10);
}
