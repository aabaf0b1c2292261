#pragma once

#include <string_view>

#include "game/game.h"
#include "gfx/view.h"
#include "hud/results.h"

// What marines read between two sectors: how they did, and what waits in the next one.

// Of the game's sector, with all that makes it special.
SectorCard sector_card_build(const Game& game);

// Another one every seven seconds.
std::string_view sector_tip(uint32_t level, float time);

struct BetweenSectors {
    const SectorCard& card;
    const ResultsTable* results = nullptr;  // of the sector before, if there was one
    std::string_view tip{};
    float time = 0;        // seconds since it opened
    float opacity = 1;     // 0 to 1
    bool waiting = false;  // the marine is ready, others are not
};
void hud_draw_between_sectors(Canvas& canvas, const BetweenSectors& screen);
