#pragma once

#include "audio/hearing.h"
#include "game/game.h"

// Props, doors, lifts, vaults and pools; pickups, fuses, kits at work and the portal.
void works_heard(EarsState& ears, const Game& game);
void finds_heard(EarsState& ears, const Game& game);
