/*
 * Nothing here changes a machine or the game, and machine_apply_damage returns false for any
 * damage.
 */
#include "game/dying.h"

void machines_contact_step(Game&) {}

void machines_dying_step(Game&) {}

void machines_remove_dead(Game&) {}

bool machine_apply_damage(Machine&, int) {
    return {};
}

void machine_credit_kill(Game&, size_t, const RagdollHit&) {}

void machine_kill(Game&, size_t, const RagdollHit&) {}

void machine_death_effects(Game&, size_t, Vec3, float) {}
