#include "game/fog.h"

void fog_step(Game&) {
    // not written yet
}

void fog_reveal_for_local(Game&, Vec2, float) {
    // not written yet
}

void fog_reveal_for_mate(Game&, uint32_t, Vec2, float) {
    // not written yet
}

void fog_apply_chunk(Game&, std::span<const uint8_t>) {
    // not written yet
}

bool fog_cell_explored(const Fog&, int, int) {
    // not written yet
    return {};
}

bool fog_cell_in_view(const Fog&, int, int) {
    // not written yet
    return {};
}
