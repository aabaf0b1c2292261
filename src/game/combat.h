#pragma once

#include <optional>

#include "game/game.h"
#include "game/shots.h"

// Blasts, and what they throw about.

// Hurts all that the blast reaches. `impact` moves the event to where the shot struck.
void explosion_apply_damage(Game& game, Vec3 centre, const BlastParams& blast,
                            const std::optional<ImpactPoint>& impact = {});

// The same with flying debris.
void explosion_spawn(Game& game, Vec3 centre, const BlastParams& blast,
                     const std::optional<ImpactPoint>& impact = {});

// Blows debris and dead bodies away from a point, those that lie there the fastest.
void debris_blow(Game& game, Vec3 centre, float reach, float debris_speed, float body_speed);

void particles_burst(Game& game, Vec3 point, size_t count, uint32_t colour, float speed,
                     float size);
