#pragma once

#include <optional>
#include <span>

#include "base/few.h"
#include "game/game.h"

// Cover, flanks and firing points. Cover points are named by position in the squad's list.

struct TacticContext {
    std::span<const CoverPoint> points{};
    Few<size_t, 24> claimed{};  // by other machines
    Few<Vec2, 24> allies{};
    const Game& game;
    Vec3 me{};
    Vec3 target{};  // where it was last seen, on the floor
    float reach = 0;
    bool retreating = false;  // the target is
    Vec2 target_velocity{};
    bool hurt = false;
};

struct PeekSpot {
    size_t point = 0;
    Vec2 spot{};
};
std::optional<size_t> tactic_flank_point(const TacticContext& context, Vec2 anchor);
std::optional<size_t> tactic_firing_point(const TacticContext& context);
std::optional<PeekSpot> tactic_peek_cover(const TacticContext& context);
std::optional<PeekSpot> tactic_fallback_cover(const TacticContext& context);

// Serves one machine that asked for a place.
void tactic_request_step(Game& game);

void machine_start_tactic(Machine& machine, TacticMode mode, float seconds);
