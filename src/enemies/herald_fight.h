#pragma once

#include <vector>

#include "enemies/titan_fight.h"
#include "game/game.h"

// THE HERALD, the last boss: it splits twice and fights on.

void herald_step(Game& game, size_t titan, const TitanTarget& target, bool sees,
                 std::vector<FightEvent>& events);
void herald_event(Game& game, size_t titan, const FightEvent& event);
void herald_rings_step(Game& game);
