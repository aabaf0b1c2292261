#include "enemies/herald_fight.h"

void herald_step(Game&, size_t, const TitanTarget&, bool, std::vector<FightEvent>&) {
    // not written yet
}

void herald_event(Game&, size_t, const FightEvent&) {
    // not written yet
}

void herald_rings_step(Game&) {
    // not written yet
}
