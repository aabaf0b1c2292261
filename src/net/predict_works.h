#pragma once

#include <vector>

#include "game/game.h"
#include "game/snapshot.h"

// Doors and lifts run ahead with the own marine, who opens and calls them. The host tells of an
// earlier tick: that corrects only what was foreseen otherwise for it.

// As they stand after a tick, and back to how they stood then.
void works_keep(ForeseenTick& tick, const Level& level);
void works_restore(Level& level, const ForeseenTick& tick);

// In a new sector nothing is foreseen any more, but the inputs still count.
void works_forget(Game& game);

void own_works_step(Game& game);

// `last_lifts` is how far the lifts had come in the snapshot before.
void own_works_apply(Game& game, const Snapshot& snap, const std::vector<float>& last_lifts);
