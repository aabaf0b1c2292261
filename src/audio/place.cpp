#include "audio/place.h"

void ears_reset_for_sector(EarsState&, const Game&) {
    // not written yet
}

void ambience_heard(EarsState&, const Game&) {
    // not written yet
}

Surface footstep_surface(const Level&, const Player&) {
    // not written yet
    return {};
}

void attack_release_sounds(EarsState&, const Game&, const Machine&, size_t, AttackMoments, Vec3,
                           float) {
    // not written yet
}
