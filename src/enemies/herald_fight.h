#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "enemies/titan_fight.h"
#include "game/game.h"

// THE HERALD, the last boss: it splits twice and fights on.

// How to hurt it, by splits.
constexpr std::array<std::string_view, 3> HERALD_HINTS{
    "IMMUNE - SHOOT ITS EYE WHILE IT CHARGES",
    "IMMUNE - SHOOT THE CORE BETWEEN THE ORBITING PLATES",
    "IMMUNE - SHOOT THE BARE CORE - JUMP ITS SHOCKWAVES",
};

void herald_step(Game& game, size_t titan, const TitanTarget& target, bool sees,
                 std::vector<FightEvent>& events);
void herald_event(Game& game, size_t titan, const FightEvent& event);
void herald_rings_step(Game& game);
