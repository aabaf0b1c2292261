#include "game/gaze.h"

void eyes_step(Game&) {}

void sections_step(Game&) {}

void cell_sets_step(Game&) {}

bool eye_sees_point(const Game&, size_t, Vec3) {
    return {};
}

void eye_beam_step(Game&, size_t, float) {}

void eye_take_hit(Game&, size_t, int, Vec3) {}

std::optional<RespawnPoint> door_front_spot(const Game&, size_t) {
    return {};
}
