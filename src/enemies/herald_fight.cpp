#include "enemies/herald_fight.h"

void herald_step(Game&, size_t, const TitanTarget&, bool, std::vector<FightEvent>&) {}

void herald_event(Game&, size_t, const FightEvent&) {}

void herald_rings_step(Game&) {}
