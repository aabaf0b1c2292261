#include "game/drains.h"

void pools_step(Game&) {}

void pools_contact_step(Game&) {}

void pools_steam_step(Game&, float) {}

void pool_mark_flooded_cells(Game&, size_t) {}
