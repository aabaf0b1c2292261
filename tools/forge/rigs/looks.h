#pragma once

#include <span>
#include <vector>

#include "kit.h"
#include "shade.h"

constexpr float COVERED = 0.8f;  // shade of what lies under another body

// What the painter knows of a face. Rigs that share a texture are painted as one; their faces and
// bodies are numbered through.
struct FaceLook {
    const Rig* rig = nullptr;
    Face* face = nullptr;
    const Body* body = nullptr;
    const Shaders* shaders = nullptr;
    int number = 0;
    int body_number = 0;

    Vec normal{};
    Vec middle{};
    Vec across{};  // the axes of its texels
    Vec down{};
    float shade = 0;       // at the middle
    bool covered = false;  // most of it lies under other bodies

    std::vector<Spot> outline{};  // corners about the middle, on the axes
    int like = -1;                // an earlier face of the same form, whose texels it uses,
    std::vector<size_t> match{};  // and which corner there answers each of its own
};

inline Vec corner_of(const FaceLook& look, size_t k) {
    return look.rig->vertices[size_t(look.face->corners[k])].place;
}

// Glowing faces are flat, and nobody sees hidden ones.
inline bool wears_skin(const FaceLook& look) {
    return !look.face->hidden && !look.face->glow;
}

// Hides the faces inside other bodies of their part, and looks at all others.
std::vector<FaceLook> faces_look_at(std::vector<NamedRig>& rigs, std::span<const Shaders> shaders);

// The skin at a place of the face, paint included.
Skin skin_at(const FaceLook& look, Vec place);

// How much lighter or darker a plane is for the way it looks.
float plane_level(Vec normal);
