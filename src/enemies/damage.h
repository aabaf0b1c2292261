#pragma once

#include <optional>

#include "game/game.h"

// Damage to machines.

struct Hit {
    int damage = 0;
    std::optional<Vec3> point{};  // where; else the middle of the machine
    Vec2 source{};                // where it came from
    Vec2 push{};                  // along the ground, as long as the hit is strong
    bool lens = false;            // a weak spot was struck
};
void machine_take_damage(Game& game, size_t machine, const Hit& hit);

// What such a push does to its wreck. Blasts throw it up, aimed shots hardly.
Vec3 wreck_impulse(const Machine& machine, Vec2 push, bool aimed);

// A hit that does nothing: sparks, and after a while a word why. Whether it was loud: of those that
// follow soon, only the first is.
bool immune_ping(Game& game, Vec3 point, Vec3 direction);
constexpr bool is_loud_ping(const GameEvent& event) {
    return event.kind == EventKind::blocked_hit && event.gain > 0.9f;
}

// The shot that strikes now hurts, though other pellets of it may not: none of its pings is loud.
void immune_pings_hush(Game& game);
