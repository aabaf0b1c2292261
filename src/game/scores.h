#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"

// Counters of each marine, for the sector and for the run. Only the host counts: in the game of a
// guest they stay as they are.

void stats_add_shot(Game& game, uint8_t marine);
void stats_add_secret(Game& game, uint8_t marine);
void stats_add_damage_taken(Game& game, uint8_t marine, uint32_t amount);
void stats_add_counter(Game& game, uint8_t marine, MarineStats::Counter counter);

// What the marine who acts now has taken off a foe; shots of one input count as one hit.
void stats_add_damage_dealt(Game& game, int amount);

// The same for a machine, whose kill is shared by all who damaged it.
void stats_add_hit(Game& game, uint8_t machine, int amount);

// Who damaged the machine is forgotten; the entry tells who had a share in the kill.
MachineDamage stats_take_machine_damage(Stats& stats, uint8_t machine);

// The sector is over: its counters are kept as those of the last one. The run's secrets grow by
// its.
void stats_close_sector(Stats& stats, uint32_t sector);
void secrets_count(Game& game);

// Of common machines, champions and bosses.
uint32_t kills_of(const MarineStats& marine);

// Shots that hit, in percent; 0 without any.
uint32_t accuracy_of(const MarineStats& marine);

// A distinction at the end of a sector.
struct AwardLine {
    std::string name{};  // of the marine, where it is shown
    std::string_view title{};
    uint8_t id = 0;
    std::string value{};
};

// The distinctions at the end of a sector, at most six.
std::vector<AwardLine> awards_pick_titles(std::span<const MarineStats> list);

// 1234, 12.3K, 4.5M.
std::string format_count_compact(uint32_t count);
