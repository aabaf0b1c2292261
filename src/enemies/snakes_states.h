#pragma once

#include "enemies/snakes.h"

// What coils and serpents do, state by state.

// What a chained body knows of its target in this tick.
struct ChainSense {
    Vec3 target{};  // its feet
    float yaw = 0;  // from the head to it
    float distance = 0;
    bool sees = false;
};

void serpent_step(Game& game, Machine& machine, const ChainSense& sense);

// Vents open a while after they have come out of the ground.
void serpent_vents_step(Machine& machine, const Level& level);

// Eases toward that pose by a share of the way.
void body_rear(ChainBody& body, float curl, float head_back, float share);

// Later cycles shorten what it takes to strike, but leave time to see it coming.
float chain_windup_length(const Machine& machine, float seconds);

// From the end of an attack to the next one.
float chain_attack_pause(Game& game, const Machine& machine);
