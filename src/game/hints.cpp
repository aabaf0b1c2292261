#include "game/hints.h"

void hints_pick_objective_hint(Game&) {
    // not written yet
}

void hints_pick_citadel_hint(Game&) {
    // not written yet
}

void hints_pick_hazard_hint(Game&) {
    // not written yet
}
