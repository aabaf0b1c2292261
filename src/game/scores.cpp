#include "game/scores.h"

void stats_add_shot(Stats&, uint8_t) {}

void stats_add_secret(Stats&, uint8_t) {}

void stats_add_damage_taken(Stats&, uint8_t, uint32_t) {}

void stats_add_counter(Stats&, uint8_t, MarineStats::Counter) {}

void stats_add_hit(Stats&, uint8_t, uint8_t, uint8_t, int, uint16_t) {}

std::vector<AwardLine> awards_pick_titles(std::span<const MarineStats>) {
    return {};
}

std::string format_count_compact(uint32_t) {
    return {};
}
