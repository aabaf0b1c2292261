/*
 * Builds no ragdoll for any rig, and a step changes nothing.
 */
#include "rigs/ragdoll.h"

std::optional<Ragdoll> ragdoll_build(uint8_t, const Rig&, const RagdollStart&, Vec3,
                                     const RagdollHit&) {
    return {};
}

void ragdoll_step(Ragdoll&, float, const Level&) {}
