#pragma once

#include "game/game.h"
#include "game/snapshot.h"

// What a host tells the others of the game after a tick. The fog chunk and the snapshot's number
// are for its sender to fill.
Snapshot snapshot_build(const Game& game);
