#pragma once

#include <array>
#include <vector>

#include "base/numbers.h"
#include "enemies/titan_fight.h"
#include "game/game.h"

// THE HERALD, the last boss: it splits twice and fights on.

// A wave that runs over the floor, away from its feet.
struct HeraldRing {
    float begins;  // radius
    float speed;
    float ends;
    float clearance;   // what it passes over
    float starts_off;  // where something can first stop it
    float half;        // how far it reaches to both sides of its heading
    int damage;
};
constexpr std::array<HeraldRing, 3> HERALD_RINGS{
    HeraldRing{260, 850, 1250, 24, 260, 1.9f, 24}, // to jump over
    HeraldRing{260, 850, 1250, 64, 260, 1.9f, 24}, // too tall for that: run to its feet
    HeraldRing{30,  620, 1150, 24, 40,  PI,   22}, // of a stamp
};
float herald_ring_radius(const Titan& titan, const HeraldRing& ring);
const HeraldRing* herald_ring(const Titan& titan);  // null while none runs

void herald_step(const TitanTurn& turn, std::vector<FightEvent>& events);
void herald_event(Game& game, size_t titan, const FightEvent& event);
void herald_rings_step(Game& game);
