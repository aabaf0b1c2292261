#pragma once

#include <optional>
#include <span>

#include "bot/bot.h"
#include "enemies/titans.h"

// What a bot shoots at beside machines.

// Up to 12 places from where that prop can be hit, the nearest first.
ObjectSpots bot_object_fire_spots(const Game& game, size_t prop);

struct BotTarget {
    Vec3 point{};
    float distance = 0;  // from the marine's eye
};

// A citadel eye, if it is near enough to matter and can be hit.
std::optional<BotTarget> bot_eye_candidate(const Game& game, const Player& marine, const Eye& eye);

// The nearest support of a load that can be hit.
std::optional<BotTarget> bot_nearest_support(const Game& game, const Player& marine);

// The titan that a ray meets first, and where.
struct BotTitanHit {
    size_t titan = 0;
    TitanRayKind kind = TitanRayKind::nothing;
};
BotTitanHit bot_ray_titan_hit(const Game& game, Vec3 origin, Vec3 direction, float range);

// The jump pad from which the titan is best reached on that side of it.
std::optional<Vec2> bot_pick_titan_pad(std::span<const Pad> pads, const Titan& titan,
                                       const Player& marine, Vec2 side);
