#pragma once

#include <optional>
#include <vector>

#include "enemies/parts.h"
#include "game/game.h"

// What shots do to coils and serpents.

// As machine_ray_hits, but only these bodies.
std::vector<MachineRayHit> chain_body_ray_hits(const Game& game, Vec3 origin, Vec3 direction,
                                               float length);

void chain_body_take_hit(Game& game, size_t machine, std::optional<Vec3> point, int damage,
                         Vec2 source, Vec2 push);
void chain_body_wound(Game& game, size_t machine, int damage, Vec2 source, Vec3 point);
