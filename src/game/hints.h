#pragma once

#include "game/game.h"

// What a player may need to be told, on this screen only.
void hints_pick_objective_hint(Game& game);
void hints_pick_citadel_hint(Game& game);
void hints_pick_hazard_hint(Game& game);
