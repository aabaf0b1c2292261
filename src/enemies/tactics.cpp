#include "enemies/tactics.h"

std::optional<size_t> tactic_flank_point(const TacticContext&, Vec2) {
    return {};
}

std::optional<size_t> tactic_firing_point(const TacticContext&) {
    return {};
}

std::optional<PeekSpot> tactic_peek_cover(const TacticContext&) {
    return {};
}

std::optional<PeekSpot> tactic_fallback_cover(const TacticContext&) {
    return {};
}

void tactic_request_step(Game&) {}

void machine_start_tactic(Machine&, TacticMode, float) {}
