#include "game/fog.h"

void fog_step(Game&) {}

void fog_reveal_for_local(Game&, Vec2, float) {}

void fog_reveal_for_mate(Game&, uint32_t, Vec2, float) {}

void fog_apply_chunk(Game&, std::span<const uint8_t>) {}

bool fog_cell_explored(const Fog&, int, int) {
    return {};
}

bool fog_cell_in_view(const Fog&, int, int) {
    return {};
}
