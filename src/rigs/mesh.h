#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "base/vectors.h"

struct ModelFace {
    uint32_t colour = 0;
    Vec3 normal{};
    std::array<uint16_t, 3> vertex{};
};

// A rigid body of flat triangles, without parts, texture or clips.
struct Model {
    std::vector<Vec3> vertices{};
    std::vector<ModelFace> faces{};
    std::vector<Vec3> extremes{};  // the outermost vertices, at most 26
    float radius = 0;              // about the origin
    float height = 0;
};

// Never fails: lines that it does not understand are passed over.
Model model_read(std::string_view text);

// All text models, read once in a process: marines by colour, ten machines in four frames each,
// seven props, the weapons.
std::span<const Model> models_shared();
constexpr size_t FIRST_MACHINE_MODEL = 4;
constexpr size_t FIRST_PROP_MODEL = 44;
constexpr size_t FIRST_WEAPON_MODEL = 51;
