#include "bot/bot_targets.h"

ObjectSpots bot_object_fire_spots(const Game&, size_t prop) {
    // not written yet
    return {.prop = prop};
}

std::optional<BotTarget> bot_eye_candidate(const Game&, const Player&, const Eye&) {
    // not written yet
    return {};
}

std::optional<BotTarget> bot_nearest_support(const Game&, const Player&) {
    // not written yet
    return {};
}

BotTitanHit bot_ray_titan_hit(const Game&, Vec3, Vec3, float) {
    // not written yet
    return {};
}

std::optional<Vec2> bot_pick_titan_pad(std::span<const Pad>, const Titan&, const Player&, Vec2) {
    // not written yet
    return {};
}
