#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "base/few.h"
#include "words.h"

// A surface while it is painted: every texel knows what it is made of, how light it is and how deep
// it lies. Colours come last.
struct Texel {
    int ramp = 0;      // its material, one of the six of the picture
    float tone = 7;    // 0 dark to 15 light
    float depth = 0;   // texels below the surface
    float relief = 0;  // texels; bends the light but sinks nothing
    bool glows = false;
};

// A picture joins itself on all four sides: places beyond an edge lie at the opposite one.
struct Picture {
    int width = 128;
    int height = 128;
    std::array<std::string_view, 6> ramps;
    std::vector<Texel> texels;

    Texel& at(int x, int y) { return texels[index(x, y)]; }
    const Texel& at(int x, int y) const { return texels[index(x, y)]; }
    // Both sides are powers of two.
    size_t index(int x, int y) const {
        return size_t((y & (height - 1)) * width + (x & (width - 1)));
    }
};

struct Area {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
};

inline Area whole_picture(const Picture& picture) {
    return {0, 0, picture.width, picture.height};
}

// paint(texel, i, j), counted from the corner of the area.
template <class Paint>
void each_texel(Picture& picture, const Area& area, Paint paint) {
    for (int j = 0; j < area.height; ++j)
        for (int i = 0; i < area.width; ++i) paint(picture.at(area.x + i, area.y + j), i, j);
}

// Smooth randomness from 0 to 1 that joins itself like the picture. The first octave has cells of
// the given size in texels, each further one cells half as large and a little more than half the
// weight.
class Noise {
public:
    Noise(const Picture& picture, float cell_width, float cell_height, int octaves, int seed);
    float operator()(float x, float y) const;

private:
    struct Octave {
        int columns;
        int rows;
        float weight;
        uint32_t key;
    };
    float width;
    float height;
    Few<Octave, 5> octaves;
};

// A random number from 0 to 1 that belongs to two whole numbers and a seed.
float chance(int i, int j, int seed);

// One kind of stroke; it reads its own words. assets/textures/README.md lists them all.
struct Brush {
    std::string_view name;
    void (*paint)(Picture&, Words&);
};
extern const std::vector<Brush> BUILT_BRUSHES;  // what people made
extern const std::vector<Brush> WORN_BRUSHES;   // what nature and time did

// Words that every brush needs.
Area area_word(Words& words);
int ramp_word(const Picture& picture, Words& words);
