#pragma once

#include <map>
#include <vector>

#include "looks.h"

// A rectangle of texels that holds one face. A place of the face is origin + across * x + down * y.
struct Chart {
    const FaceLook* look = nullptr;
    Vec origin{};
    float wide = 0;  // in units
    float high = 0;
    int columns = 0;  // in texels
    int rows = 0;
    int x = 0;
    int y = 0;
};

// Bevels, slim faces and covered ones share strips, one for each skin and tone.
constexpr int STRIP_LENGTH = 24;
constexpr int STRIP_ROWS = 3;
constexpr int TONES = 3;  // dark, plain, light

struct Sheet {
    int size = 0;
    float texels = 0;             // a unit
    std::vector<Chart> charts{};  // the highest first
    std::vector<Chart> slim{};    // what lies on strips
    std::map<int, int> strips{};  // place of each, by skin * TONES + tone
};

int strip_of(const FaceLook& look);
// Its upper left texel.
struct TexelPlace {
    int x = 0;
    int y = 0;
};
TexelPlace strip_place(const Sheet& sheet, int strip);

// As fine as everything fits.
Sheet sheet_pack(const std::vector<FaceLook>& looks, const Rig& rig);
