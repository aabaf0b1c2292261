#include "game/drains.h"

void pools_step(Game&) {
    // not written yet
}

void pools_contact_step(Game&) {
    // not written yet
}

void pools_steam_step(Game&, float) {
    // not written yet
}

void pool_mark_flooded_cells(Game&, size_t) {
    // not written yet
}
