#pragma once

#include <span>
#include <vector>

#include "levels/levels.h"
#include "scene/scene.h"

// A line of sight that goes through a wall or the ground, where surfaces do not meet.
struct Slit {
    Vec3 eye{};
    Vec3 way{};
    Vec3 surface{};  // where it should have ended
};

// One for each pixel that somebody at `eye` sees through a slit, all round and down.
std::vector<Slit> mesh_slits(const Level& level, std::span<const WorldVertex> vertices, Vec3 eye);
