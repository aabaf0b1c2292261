#pragma once

#include <cstddef>
#include <cstdint>

#include "base/vectors.h"

// Sparks, smoke, fire and marks that exist only in the picture: nobody is hurt by them, nothing of
// them is sent.

enum class FxKind : uint8_t {
    spark,  // bounces
    smoke,
    dust,
    fireball,
    flash,
    ring,
    implosion,
    splash,  // lies on its surface, like the last three
    chunk,   // ends on the floor
    scorch,
    puddle,
    hole,
};

// What a mark lies on: it goes when the door moves or the prop falls.
struct FxSupport {
    enum Kind : uint8_t { ground, door, prop };

    Kind kind = ground;
    size_t index = 0;
    float openness = 0;  // of the door when the mark was made
};

struct FxParticle {
    FxKind kind = FxKind::spark;
    float opacity = 0;  // of dust
    FxSupport support{};
    Vec3 pos{};
    Vec3 vel{};
    float size = 0;
    Vec3 colour{};
    float age = 0;
    float life = 0;
    Vec3 normal{};  // of the surface, or the way in which an effect faces
};
