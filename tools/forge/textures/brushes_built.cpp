/*
 * Brushes for things that were made: plates, rivets, bars, grates, lamps. Each one reads its
 * settings from the words in a fixed order and then changes the texels of its area, so the order
 * of the reads is the format of the brush. Brushes are meant to follow one another: where one
 * assigns a field it covers what lay below, and where it adds, the earlier work shows through.
 * Light comes from above left, and a greater depth lies further back. BUILT_BRUSHES at the end
 * makes the painters known by name.
 */
#include <algorithm>
#include <cmath>

#include "picture.h"

namespace {

void paint_fill(Picture& picture, Words& words) {
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    // Assigns whole texels, so depth, relief and glow fall back to their defaults and earlier
    // brushes are wiped out.
    for (Texel& texel : picture.texels) texel = {.ramp = ramp, .tone = tone};
}

// Texels between (i, j) and the nearest edge of a rectangle.
int ring_of(int i, int j, int width, int height) {
    // 0 on the outermost texels: (2, 5) in a square of 8 gives the least of 2, 5, 5 and 2, which
    // is 2.
    return std::min({i, j, width - 1 - i, height - 1 - j});
}

// One plate: a dark joint all round, then an edge that is light above and left.
void plate(Picture& picture, const Area& area, int ramp, float tone, float joint_depth) {
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        texel.ramp = ramp;
        texel.relief = 0;
        // Ramp, tone and relief are replaced, but the joint adds its depth to what is there, so
        // plates can lie in a recess.
        texel.tone = tone;
        const int ring = ring_of(i, j, area.width, area.height);
        if (ring == 0) {
            texel.tone -= 4.5f;
            texel.depth += joint_depth;
        } else if (ring == 1) {
            // The top row and left column win at the corners they share with the dark sides.
            texel.tone += i == 1 || j == 1 ? 1.8f : -1.4f;
            texel.relief = -0.45f;
        }
    });
}

void paint_panels(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int columns = words.whole();
    const int rows = words.whole();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float spread = words.number();
    const float joint_depth = words.number();
    const int seed = words.whole();
    for (int b = 0; b < rows; ++b) {
        for (int a = 0; a < columns; ++a) {
            // Multiplied before it is divided, so that the remainder is spread out and plates meet
            // without gaps: 64 texels in 3 columns end at 21, 42 and 64.
            const int left = area.width * a / columns;
            const int right = area.width * (a + 1) / columns;
            const int top = area.height * b / rows;
            const int bottom = area.height * (b + 1) / rows;
            plate(picture, {area.x + left, area.y + top, right - left, bottom - top}, ramp,
                  tone + spread * (2 * chance(a, b, seed) - 1), joint_depth);
        }
    }
}

// A head is lit from above left and throws a small shadow.
void rivet(Picture& picture, int x, int y) {
    constexpr float LIGHT[3][3] = {
        {3.2f,  1.2f,  -2   },
        {0.8f,  -0.8f, -2   },
        {-2.2f, -2.2f, -2.2f},
    };
    for (int j = 0; j < 3; ++j) {
        for (int i = 0; i < 3; ++i) {
            Texel& texel = picture.at(x + i, y + j);
            texel.tone += LIGHT[j][i];
            // The head is the upper left 2 by 2 texels; the remaining column and row are its
            // shadow and stay flat.
            if (i < 2 && j < 2) texel.relief += 1;
        }
    }
}

void paint_rivets(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int step = std::max(words.whole(), 1);
    const int inset = words.whole();
    // The last 2 leave room for the head itself. In a width of 64 with an inset of 3, `across` is
    // 56, the last head covers texels 59 and 60, and 3 stay free on both sides.
    const int across = area.width - 2 * inset - 2;
    const int down = area.height - 2 * inset - 2;
    const int left = area.x + inset;
    const int top = area.y + inset;
    // The step is a wish, rounded to a whole number of gaps: 56 texels with a step of 16 make 4
    // gaps of 14. At least 1 keeps the divisions below valid.
    const int columns = std::max((across + step / 2) / step, 1);
    const int rows = std::max((down + step / 2) / step, 1);
    for (int a = 0; a <= columns; ++a) {
        rivet(picture, left + across * a / columns, top);
        rivet(picture, left + across * a / columns, top + down);
    }
    // Starts at 1 and stops before `rows`, because the corners are done and a rivet adds its
    // light; a second one there would double it.
    for (int b = 1; b < rows; ++b) {
        rivet(picture, left, top + down * b / rows);
        rivet(picture, left + across, top + down * b / rows);
    }
}

// Shaded below its upper and left edge, lit at its lower one.
void paint_recess(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        texel.ramp = ramp;
        texel.relief = 0;
        texel.depth += depth;
        // The shadow fades over four rows, 2.5, 1.7, 0.9 and 0.1, and is gone from the fifth on.
        texel.tone = tone - std::max(0.0f, 2.5f - 0.8f * float(j));
        if (i < 2) texel.tone -= 1.2f;
        if (j == area.height - 1) texel.tone += 1.6f;
    });
}

void paint_bar(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float top = words.number();
    const float roundness = words.number();
    const int clamp_step = words.whole();
    // A bar lies along its longer side; a square counts as lying.
    const bool lies = area.width >= area.height;
    const int thickness = lies ? area.height : area.width;
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        const int across = lies ? j : i;
        const int along = lies ? i : j;
        // Measured at the middle of the texels, so `a` stays between -1 and 1 and the root is
        // valid: a thickness of 4 gives -0.75, -0.25, 0.25 and 0.75.
        const float a = float(2 * across + 1) / float(thickness) - 1;
        const float z = std::sqrt(1 - a * a);
        texel.ramp = ramp;
        texel.relief = 0;
        // Set and not added: the bar stands before the surface at its own depth, whatever was
        // there, and its sides curve away by `roundness`.
        texel.depth = top + roundness * (1 - z);
        // A lying bar is light above and dark below, while a standing one is brightest between its
        // middle and its left side.
        texel.tone = tone + (lies ? -3.2f * a : -1.6f * a + 2.2f * (z - 0.6f));
        // 0 means no clamps and is tested first, since the remainder by 0 is not defined.
        // Otherwise the first 4 texels of each step are a clamp that stands out by 0.8.
        if (clamp_step == 0 || along % clamp_step >= 4) return;
        constexpr float CLAMP_LIGHT[] = {2, -0.6f, -0.6f, -2.5f};
        texel.tone += CLAMP_LIGHT[along % clamp_step];
        texel.depth -= 0.8f;
    });
}

void paint_slots(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int period = std::max(words.whole(), 1);
    const int opening = words.whole();
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    each_texel(picture, area, [&](Texel& texel, int, int j) {
        // With a period of 8 and an opening of 3, rows 0 to 2 are open, row 3 is the lit lip below
        // them and row 7 the darkened edge above the next opening.
        const int row = j % period;
        if (row < opening) {
            texel.ramp = ramp;
            texel.depth += depth;
            texel.tone = row == opening - 1 ? 2.5f : 1.5f;
        } else if (row == opening) {
            texel.tone += 2.4f;
        } else if (row == period - 1) {
            texel.tone -= 1.5f;
        }
    });
}

void paint_grate(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int column_step = std::max(words.whole(), 1);
    const int row_step = std::max(words.whole(), 1);
    const int bar = words.whole();
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        const int column = i % column_step;
        const int row = j % row_step;
        // A hole needs both to be past the bar: steps of 8 with a bar of 2 leave holes of 6 by 6.
        // The bars keep the ramp and tone of earlier brushes and get only lit and dark edges.
        if (column >= bar && row >= bar) {
            texel.ramp = ramp;
            texel.depth += depth;
            texel.tone = 1;
            return;
        }
        if (row == 0) texel.tone += 1.6f;
        if (row == bar - 1) texel.tone -= 1.2f;
        if (column == 0) texel.tone += 0.8f;
    });
}

// Raised lozenges that grip a boot, every second one turned.
void paint_tread(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int period = std::max(words.whole(), 1);
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        const bool turned = (i / period + j / period) % 2 == 1;
        // Changing the sign of u mirrors the lozenge, so neighbours lean to opposite sides like
        // the fields of a chessboard.
        const float u = (float(i % period) + 0.5f - float(period) / 2) * (turned ? -1 : 1);
        const float v = float(j % period) + 0.5f - float(period) / 2;
        // An ellipse along a diagonal, about 3.2 times as long as it is wide, as the weights
        // differ by a factor of 10.
        const float shape = 0.06f * (u + v) * (u + v) + 0.6f * (u - v) * (u - v);
        // Makes the size follow the period; at 8 the factor is 1.
        const float distance = 64 * shape / float(period * period);
        if (distance < 1) {
            texel.tone += v < 0 ? 2 : 0.6f;
            texel.relief += 0.9f * (1 - distance);
        } else if (distance < 2 && v > 0) {
            texel.tone -= 0.9f;
        }
    });
}

void paint_disc(Picture& picture, Words& words) {
    const int x = words.whole();
    const int y = words.whole();
    const int radius = words.whole();
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const Area box{x - radius, y - radius, 2 * radius, 2 * radius};
    each_texel(picture, box, [&](Texel& texel, int i, int j) {
        // The centre lies on the corner between four texels, so a radius of 3 runs evenly from
        // -2.5 to 2.5.
        const float u = float(i - radius) + 0.5f;
        const float v = float(j - radius) + 0.5f;
        const float distance = std::hypot(u, v);
        if (distance > float(radius)) return;
        texel.ramp = ramp;
        texel.relief = 0;
        texel.depth += depth;
        texel.tone = tone;
        // The rim is dark above left and light below right, the reverse of a raised thing, so the
        // disc looks sunk in.
        if (distance > float(radius) - 1.3f) texel.tone += u + v > 0 ? 2.2f : -2.6f;
    });
}

// Old paint: the noise says where it is still there.
void paint_paint(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float worn = words.number();
    const Noise noise(picture, 16, 16, 4, words.whole());
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        // The noise is read at the place in the picture and not in the area, so neighbouring areas
        // wear as one surface.
        float wear = noise(float(area.x + i), float(area.y + j));
        if (ring_of(i, j, area.width, area.height) < 2) wear += 0.12f;
        // Edges and deep places lose their paint first. With `worn` at 0.4 the limit is 0.6: noise
        // of 0.5 keeps its paint in the middle, but at an edge 0.62 is bare.
        if (texel.depth > 0.5f) wear += 0.2f;
        if (wear > 1 - worn) return;
        texel.ramp = ramp;
        // 7 counts as the middle tone, and what differs from it shows through: a texel of 9 under
        // paint of 5 becomes 7.
        texel.tone += tone - 7;
    });
}

void paint_hazard(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int first_ramp = ramp_word(picture, words);
    const float first_tone = words.number();
    const int second_ramp = ramp_word(picture, words);
    const float second_tone = words.number();
    const float worn = words.number();
    const Noise noise(picture, 16, 16, 4, words.whole());
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        const int x = area.x + i;
        const int y = area.y + j;
        if (noise(float(x), float(y)) > 1 - worn) return;
        // Slanting stripes, 8 texels wide along a row. Counted from the corner of the picture,
        // they go on from one area into the next.
        const bool even = (x + y) / 8 % 2 == 0;
        texel.ramp = even ? first_ramp : second_ramp;
        // Half of what the surface differs from the middle tone of 7 remains visible, so 9 below
        // adds 1.
        texel.tone = (even ? first_tone : second_tone) + (texel.tone - 7) / 2;
    });
}

void paint_lamp(Picture& picture, Words& words) {
    const Area area = area_word(words);
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    each_texel(picture, area, [&](Texel& texel, int i, int j) {
        const bool rim = ring_of(i, j, area.width, area.height) == 0;
        // Replaces the whole texel. The depth is held to 1 at most, so a lamp painted into a deep
        // recess still lies near the front.
        texel = {ramp, rim ? tone - 3 : tone, std::min(texel.depth, 1.0f), 0, true};
    });
}

}  // namespace

// The painters are hidden in the unnamed namespace, so a new one can be reached from outside only
// through an entry here.
const std::vector<Brush> BUILT_BRUSHES{
    {"fill",   paint_fill  },
    {"panels", paint_panels},
    {"rivets", paint_rivets},
    {"recess", paint_recess},
    {"bar",    paint_bar   },
    {"slots",  paint_slots },
    {"grate",  paint_grate },
    {"tread",  paint_tread },
    {"disc",   paint_disc  },
    {"paint",  paint_paint },
    {"hazard", paint_hazard},
    {"lamp",   paint_lamp  },
};
