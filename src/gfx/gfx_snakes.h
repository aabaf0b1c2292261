#pragma once

#include <cstddef>
#include <vector>

#include "game/game.h"
#include "rigs/rig.h"

// The links of coils and serpents as they are seen, in both pictures.

// Not once it has sunk into the floor.
bool chain_is_seen(const Machine& machine);

// Whether some of the link shows above the floor.
bool serpent_segment_shown(const Game& game, const ChainBody& body, size_t segment);

// Between two ticks; a dying body shakes.
std::vector<SegmentFrame> serpent_segment_points_shaken(const Machine& machine, float tick_blend);

// A broken vent has lost its core, a head that was hit its plate.
std::vector<size_t> link_parts_lost(const Machine& machine, size_t segment, const Rig& link);

// How far a dying machine has shaken off its place.
Vec3 machine_death_shake(const Machine& machine);
