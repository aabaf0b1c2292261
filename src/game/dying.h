#pragma once

#include "game/game.h"

// Machines act, then their bodies meet marines, then the dying fall apart.
void machines_contact_step(Game& game);
void machines_dying_step(Game& game);
void machines_remove_dead(Game& game);

// Whether this hit killed it.
bool machine_apply_damage(Machine& machine, int damage);

// The kill is counted for whoever acts. Small machines fall at once, large ones after a while.
void machine_credit_kill(Game& game, size_t machine, const RagdollHit& hit);
void machine_kill(Game& game, size_t machine, const RagdollHit& hit);

void machine_death_effects(Game& game, size_t machine, Vec3 point, float size);
