/*
 * Brushes for what grew, broke or wore away: stone, rock, sand, cables, rust, dirt, moss, cracks
 * and glowing liquid. Like other brushes they read their words in a fixed order and then change
 * texels, most of them over the whole picture. Shapes come from Noise and from chance(), both fed
 * by a seed, with different offsets so that the draws of one brush do not follow each other. Rust,
 * dirt and growth look at the tone or depth that earlier brushes left, so they belong after them.
 * Places beyond an edge are passed on as they are, and the code counts on the picture to wrap them
 * round.
 */
#include <algorithm>

#include "base/numbers.h"
#include "base/trig.h"
#include "picture.h"

namespace {

float unit(float value) {
    return clamp(value, 0, 1);
}

// 0 up to `from`, 1 beyond `to` and smooth between; the two must differ.
float soft_step(float from, float to, float value) {
    return smooth(unit((value - from) / (to - from)));
}

void paint_grain(Picture& picture, Words& words) {
    const float strength = words.number();
    const float cell_width = words.number();
    const float cell_height = words.number();
    const int octaves = words.whole();
    const Noise noise(picture, cell_width, cell_height, clamp(octaves, 1, 5), words.whole());
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        // Noise around 0.5 leaves the mean tone alone and moves it by up to 1.6 times the
        // strength.
        texel.tone += 3.2f * strength * (noise(float(x), float(y)) - 0.5f);
    });
}

// Flags: cells round scattered points with joints between them.
void paint_stones(Picture& picture, Words& words) {
    const int columns = std::max(words.whole(), 2);
    const int rows = std::max(words.whole(), 2);
    const float joint = words.number();
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float spread = words.number();
    const int seed = words.whole();
    const Noise shift_x(picture, 12, 12, 1, seed);
    const Noise shift_y(picture, 12, 12, 1, seed + 1);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        // Places are counted in cells. The noise shifts them by up to an eighth of a cell, which
        // makes the joints uneven.
        const float u = float(x * columns) / float(picture.width) +
                        0.25f * (shift_x(float(x), float(y)) - 0.5f);
        const float v =
            float(y * rows) / float(picture.height) + 0.25f * (shift_y(float(x), float(y)) - 0.5f);
        // 9 is more than any distance to the points of the 3 by 3 cells searched below, so the
        // first one replaces it.
        float nearest = 9;
        float second = 9;
        float own_chance = 0;
        for (int b = floor_to<int>(v) - 1; b <= floor_to<int>(v) + 1; ++b) {
            for (int a = floor_to<int>(u) - 1; a <= floor_to<int>(u) + 1; ++a) {
                // Only the draw uses the wrapped cell, so that both edges of the picture know the
                // same stones; the distance needs the cell as it is.
                const int i = remainder_of(a, columns);
                const int j = remainder_of(b, rows);
                const float to_x = float(a) + 0.2f + 0.6f * chance(i, j, seed + 2) - u;
                const float to_y = float(b) + 0.2f + 0.6f * chance(i, j, seed + 3) - v;
                const float distance = std::hypot(to_x, to_y);
                // Must come before `nearest` changes. With 0.5 and 0.8 so far, a distance of 0.3
                // makes 0.5 the second and then 0.3 the nearest, while 0.6 would only replace the
                // 0.8.
                second = std::min(second, std::max(distance, nearest));
                if (distance >= nearest) continue;
                nearest = distance;
                own_chance = chance(i, j, seed + 4);
            }
        }
        // 0 where two stones are equally near, and growing towards the middle of a stone.
        const float edge = second - nearest;
        texel.ramp = ramp;
        if (edge < joint) {
            texel.depth = depth;
            texel.tone = tone - 5;
            return;
        }
        // The rounded border of a stone: 1 beside the joint, 0 from 0.25 further in. Half way the
        // depth is an eighth of that of the joint.
        const float slope = 1 - std::min(1.0f, 4 * (edge - joint));
        texel.depth = 0.5f * depth * slope * slope;
        texel.tone = tone + spread * (2 * own_chance - 1);
        texel.relief = 1.2f * (1 - slope);
    });
}

// Broken rock in terraces; a small flatness stretches it into layers.
void paint_rock(Picture& picture, Words& words) {
    const float depth = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float flatness = words.number();
    const int seed = words.whole();
    const Noise shift_x(picture, 32, 32, 1, seed + 8);
    const Noise shift_y(picture, 32, 32, 1, seed + 9);
    const Noise ridges[] = {
        {picture, 40, 40 * flatness, 1, seed    },
        {picture, 20, 20 * flatness, 1, seed + 1},
        {picture, 10, 10 * flatness, 1, seed + 2},
        {picture, 5,  5 * flatness,  1, seed + 3},
    };
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        // Bends the ridges by up to 7 texels, so that they do not follow the grid of the noise.
        const float u = float(x) + 14 * (shift_x(float(x), float(y)) - 0.5f);
        const float v = float(y) + 14 * (shift_y(float(x), float(y)) - 0.5f);
        float height = 0;
        float weight = 1;
        for (const Noise& ridge : ridges) {
            // A ridge is highest where the noise crosses 0.5. The weights 1, 0.5, 0.25 and 0.125
            // add up to 1.875, which keeps the height between 0 and 1.
            height += weight * (1 - std::abs(2 * ridge(u, v) - 1)) / 1.875f;
            weight /= 2;
        }
        const float step = std::floor(7 * height);
        // Seven terraces, flat for the first 55% of each step and rising in the rest: a height of
        // 0.5 is 3.5 steps and stays at 3/7.
        const float terrace = (step + soft_step(0.55f, 1, 7 * height - step)) / 7;
        texel.ramp = ramp;
        // Terraces from 0.85 up lie in front, those at 0.25 or lower have the full depth.
        texel.depth = depth * (1 - unit((terrace - 0.25f) / 0.6f));
        texel.relief = 2 * height;
        texel.tone = tone + 5 * (terrace - 0.55f) + 4 * (height - 0.55f);
    });
}

// Ripples that the wind left.
void paint_dunes(Picture& picture, Words& words) {
    const float strength = words.number();
    const int count = words.whole();
    const int seed = words.whole();
    const Noise bend(picture, 48, 48, 2, seed);
    const Noise patches(picture, 40, 40, 2, seed + 5);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        const float row = float(y) + 20 * (bend(float(x), float(y)) - 0.5f);
        // A whole number of waves fits the height, so the ripples go on from the foot to the top.
        const float phase = TAU * float(count) * row / float(picture.height);
        const float height = clamp(2 * patches(float(x), float(y)) - 0.4f, 0.1f, 1);
        texel.relief += strength * height * sine(phase);
        // The cosine is the slope of the sine above it, so the sides of the ripples that face
        // upwards are lit.
        texel.tone += 1.3f * height * cosine(phase);
    });
}

void pebble(Picture& picture, float centre_x, float centre_y, float radius, float flatness,
            int ramp, float tone) {
    // Leaves room for the shadow and for pebbles that are a little taller than wide.
    const int reach = int(radius) + 2;
    const Area box{int(centre_x) - reach, int(centre_y) - reach, 2 * reach + 1, 2 * reach + 1};
    each_texel(picture, box, [&](Texel& texel, int i, int j) {
        // Uses the place before any wrapping, so a pebble across an edge of the picture keeps its
        // round shape.
        const float u = (float(box.x + i) - centre_x) / radius;
        const float v = (float(box.y + j) - centre_y) / (radius * flatness);
        const float distance = std::hypot(u, v);
        if (distance < 1) {
            const float dome = std::sqrt(1 - distance * distance);
            texel.ramp = ramp;
            texel.tone = tone - 1.4f * (u + v);
            texel.relief = 0.7f * radius * dome;
        } else if (distance < 1 + 1 / radius && u + v > 0) {
            texel.tone -= 1.8f;  // its shadow
        }
    });
}

void paint_pebbles(Picture& picture, Words& words) {
    const int count = words.whole();
    const float size = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const int seed = words.whole();
    for (int c = 0; c < count; ++c) {
        // The second argument of chance() tells the draws of one pebble apart: 0 and 1 place it, 2
        // sizes it, 3 flattens it, 4 sets its tone.
        const float large = chance(c, 2, seed);
        pebble(picture, float(picture.width) * chance(c, 0, seed),
               float(picture.height) * chance(c, 1, seed), size * (0.4f + 1.1f * large * large),
               0.6f + 0.5f * chance(c, 3, seed), ramp, tone + 3 * (chance(c, 4, seed) - 0.5f));
    }
}

// Where a cable passes: for each texel that it comes near the nearest point of its middle line.
struct CableTrace {
    float distance = 99;
    float to_x = 0;  // from the middle line to the texel
    float to_y = 0;
    int step = 0;
};

// Hanging cables begin behind the rail that all walls with cables have here, and the long ones end
// behind it: the next piece of wall goes on below.
constexpr float RAIL = 180;

void cable(Picture& picture, int length, float radius, int ramp, float tone, float hang,
           const Noise& bends, int c, int seed) {
    // The cable is walked first and painted afterwards, so that each texel is coloured once, from
    // the nearest point of the line, and shadows do not add up where steps overlap.
    std::vector<CableTrace> traces(picture.texels.size());
    float x = float(picture.width) * chance(c, 0, seed);
    const float start = hang > 0 ? RAIL : float(picture.height) * chance(c, 1, seed);
    float y = start;
    float heading = TAU * chance(c, 2, seed);
    const int reach = int(radius) + 2;
    // A cable ends after one height of the picture, even if its length is not used up.
    for (int step = 0; step < length && y < start + float(picture.height); ++step) {
        for (int j = int(y) - reach; j <= int(y) + reach; ++j) {
            for (int i = int(x) - reach; i <= int(x) + reach; ++i) {
                CableTrace& trace = traces[picture.index(i, j)];
                const float to_x = float(i) - x;
                const float to_y = float(j) - y;
                const float distance = std::hypot(to_x, to_y);
                if (distance < trace.distance) trace = {distance, to_x, to_y, step};
            }
        }
        const float bend = bends(x, y) - 0.5f;
        // A hanging cable bends away from straight down and returns when the noise does. A lying
        // one adds each bend to its heading and so wanders freely.
        heading = hang > 0 ? PI / 2 + 2.4f * hang * bend : heading + 0.35f * bend;
        // Steps of 0.7 texels are short enough to leave no gaps in the line.
        x += 0.7f * cosine(heading);
        y += 0.7f * sine(heading);
    }
    for (size_t i = 0; i < traces.size(); ++i) {
        const CableTrace& trace = traces[i];
        Texel& texel = picture.texels[i];
        // About 1 at the upper left side of the cable and -1 at the lower right.
        const float lit = -(trace.to_x + trace.to_y) / (radius * 1.41f);
        // Texels that the walk did not come near still hold 99, so they fail this test and the
        // next one.
        if (trace.distance < radius) {
            const float dome = std::sqrt(1 - trace.distance * trace.distance / (radius * radius));
            // Two of 14 steps are darker, which makes a ring every 9.8 texels along the cable.
            const bool ring = trace.step % 14 < 2;
            texel.ramp = ramp;
            texel.tone = tone + 3 * lit - (ring ? 0.8f : 0);
            // Lifts the cable out of joints and recesses, but does not push it back where the
            // surface is nearer.
            texel.depth = std::min(texel.depth, 1.5f);
            texel.relief = 0.8f * radius * dome;
        } else if (trace.distance < radius + 1.5f && lit < 0) {
            texel.tone -= 0.5f;
        }
    }
}

void paint_cables(Picture& picture, Words& words) {
    const int count = words.whole();
    const int length = words.whole();
    const float size = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float hang = words.number();
    const int seed = words.whole();
    for (int c = 0; c < count; ++c) {
        // A seed of its own for each cable, or they would all bend alike at the same place.
        const Noise bends(picture, 14, 14, 1, seed + c);
        const float radius = size * (0.7f + 0.6f * chance(c, 3, seed));
        cable(picture, length, radius, ramp, tone, hang, bends, c, seed);
    }
}

// How much water an edge catches, 0 to 1. On walls it runs down from there, on floors it spreads.
std::vector<float> wet_edges(const Picture& picture, float run, int seed) {
    std::vector<float> wet(picture.texels.size());
    const auto at = [&](int x, int y) -> float& { return wet[picture.index(x, y)]; };
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const float depth = picture.at(x, y).depth;
            // Compared with the texel above and the one to the left; a difference of 2 or more
            // counts as fully wet.
            const float step = std::max(std::abs(depth - picture.at(x, y - 1).depth),
                                        std::abs(depth - picture.at(x - 1, y).depth));
            at(x, y) = unit(step / 2);
        }
    }
    if (run > 0) {
        for (int x = 0; x < picture.width; ++x) {
            const float luck = chance(x, 7, seed);
            // The share handed on to the next row. With a run of 30 it is 0.5 for a luck of 0 and
            // about 0.97 for 1, and the square of the luck makes long streaks rare.
            const float kept = 1 - 1 / (2 + run * luck * luck);
            // Twice round, since the picture goes on at its foot.
            for (int y = 0; y < 2 * picture.height; ++y)
                at(x, y) = std::max(at(x, y), kept * at(x, y - 1));
        }
        return wet;
    }
    for (int round = 0; round < 3; ++round) {
        // Reads from a copy, so that water moves by one texel in each round and not across the
        // picture at once. Three rounds leave 0.75, 0.56 and 0.42 beside an edge.
        const std::vector<float> before = wet;
        const auto old = [&](int x, int y) { return before[picture.index(x, y)]; };
        for (int y = 0; y < picture.height; ++y)
            for (int x = 0; x < picture.width; ++x)
                at(x, y) = std::max(at(x, y), 0.75f * std::max({old(x - 1, y), old(x + 1, y),
                                                                old(x, y - 1), old(x, y + 1)}));
    }
    return wet;
}

void paint_rust(Picture& picture, Words& words) {
    const float amount = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float run = words.number();
    const int seed = words.whole();
    const std::vector<float> wet = wet_edges(picture, run, seed);
    const Noise fine(picture, 24, 24, 4, seed + 1);
    const Noise wide(picture, 64, 64, 2, seed + 2);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        const float spots = fine(float(x), float(y));
        // Wet edges rust first. With both noises at 0.5 and an amount of 0.3, a wet value of 1
        // gives 0.13 and a dry place -0.42.
        const float rust = 0.55f * wet[picture.index(x, y)] + 0.7f * spots +
                           0.5f * wide(float(x), float(y)) + amount - 1.32f;
        // The border is scattered in single texels: at 0.03 about 30% of them rust.
        if (rust <= 0 || (rust <= 0.07f && chance(x, y, seed + 3) >= 10 * rust)) return;
        texel.ramp = ramp;
        // A quarter of the old tone remains, so joints and rivets still show under the rust.
        texel.tone = 0.25f * texel.tone + 0.75f * (tone + 5 * (spots - 0.5f));
    });
}

void paint_dirt(Picture& picture, Words& words) {
    const float amount = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const float from = words.number();  // the row where it begins, -1 for everywhere
    const int seed = words.whole();
    const Noise noise(picture, 28, 40, 4, seed);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        // Grows from 0 at the row `from` to 1 at the foot. Above it the amount has no effect, and
        // only noise beyond 0.8 still leaves dirt.
        const float low =
            from < 0 ? 0.5f : unit((float(y) - from) / (float(picture.height) - from));
        const float dirt = 3 * (amount * low + 0.9f * noise(float(x), float(y)) - 0.72f);
        // The tone changes by up to 70% wherever there is some dirt, while the ramp below changes
        // only where it is thick, so a patch has a soft border.
        texel.tone = mix(texel.tone, tone + 0.4f * (texel.tone - 7), 0.7f * unit(dirt));
        if (dirt < 1 + 0.4f * chance(x, y, seed + 3)) return;
        texel.ramp = ramp;
        texel.tone += 2;
    });
}

// Moss, or whatever else lies on a surface and fills its joints.
void paint_growth(Picture& picture, Words& words) {
    const float amount = words.number();
    const int ramp = ramp_word(picture, words);
    const float tone = words.number();
    const int seed = words.whole();
    const Noise tufts(picture, 8, 8, 2, seed + 7);
    const Noise patches(picture, 36, 36, 4, seed);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        const float tuft = tufts(float(x), float(y));
        const float growth = patches(float(x), float(y)) + 0.25f * (tuft - 0.5f) +
                             std::min(0.05f * texel.depth, 0.18f) + amount - 1;
        // A scattered border as for rust, here with a chance of 48% at 0.03.
        if (growth <= 0 || (growth <= 0.06f && chance(x, y, seed + 3) >= 16 * growth)) return;
        texel.ramp = ramp;
        texel.tone = tone + 7 * (tuft - 0.5f) + 0.25f * (texel.tone - 7);
        // Fills the joints by bringing them forward, and the next line flattens the old relief
        // under the tufts.
        texel.depth *= 0.6f;
        texel.relief = 0.4f * texel.relief + 1.2f * tuft + std::min(3.5f * growth, 0.5f);
    });
}

void paint_cracks(Picture& picture, Words& words) {
    const int count = words.whole();
    const int length = words.whole();
    const float depth = words.number();
    const int seed = words.whole();
    for (int c = 0; c < count; ++c) {
        float x = float(picture.width) * chance(c, 0, seed);
        float y = float(picture.height) * chance(c, 1, seed);
        const float direction = TAU * chance(c, 2, seed);
        for (int i = 0; i < length; ++i) {
            Texel& texel = picture.at(floor_to<int>(x), floor_to<int>(y));
            // Greatest depth and lowest tone, not sums, so cracks that cross are no deeper there.
            texel.depth = std::max(texel.depth, depth);
            texel.tone = std::min(texel.tone, 3.0f);
            // A lit lower lip. If the crack then goes on into this texel, it is darkened again.
            picture.at(floor_to<int>(x), floor_to<int>(y) + 1).tone += 1;
            // A new turn every 6 steps, at most 1.3 either side of a fixed direction. That is less
            // than a right angle, so a crack does not run back.
            const float heading = direction + 2.6f * (chance(c, 10 + i / 6, seed) - 0.5f);
            x += cosine(heading);
            y += sine(heading);
        }
    }
}

void paint_scratches(Picture& picture, Words& words) {
    const int count = words.whole();
    const int seed = words.whole();
    for (int c = 0; c < count; ++c) {
        float x = float(picture.width) * chance(c, 0, seed);
        float y = float(picture.height) * chance(c, 1, seed);
        const float slant = 2 * chance(c, 2, seed) - 1;
        // The cube keeps small slants small: 0.5 becomes 0.19, and the steepest are near 1.5,
        // almost upright.
        const float heading = 1.5f * slant * slant * slant;  // most of them nearly level
        const int length = 4 + int(15 * chance(c, 3, seed));
        for (int i = 0; i < length; ++i) {
            Texel& texel = picture.at(floor_to<int>(x), floor_to<int>(y));
            // Deep places are passed over, as a scratch touches only what lies in front.
            if (texel.depth < 1) texel.tone += 1.5f;
            x += cosine(heading);
            y += sine(heading);
        }
    }
}

// Thin bright veins round dark plates; everything glows.
void paint_liquid(Picture& picture, Words& words) {
    const int plate_ramp = ramp_word(picture, words);
    const int vein_ramp = ramp_word(picture, words);
    const float darkest = words.number();
    const float brightest = words.number();
    const float vein = words.number();
    const int seed = words.whole();
    const Noise shift_x(picture, 64, 64, 1, seed);
    const Noise shift_y(picture, 64, 64, 1, seed + 1);
    const Noise veins(picture, 128, 128, 3, seed + 2);
    const Noise wide(picture, 64, 64, 3, seed + 9);
    each_texel(picture, whole_picture(picture), [&](Texel& texel, int x, int y) {
        const float p = 40 * (shift_x(float(x), float(y)) - 0.5f);
        const float q = 40 * (shift_y(float(x), float(y)) - 0.5f);
        // Bright where the bent noise is near 0.5, which happens along thin winding lines.
        const float ridge = 1 - std::abs(2 * veins(float(x) + p, float(y) + q) - 1);
        const float heat =
            0.75f * ridge * ridge * ridge * ridge * ridge + 0.4f * wide(float(x) - q, float(y) + p);
        texel.ramp = heat > vein ? vein_ramp : plate_ramp;
        // A heat of 0.1 or less gives the darkest tone, 0.9 or more the brightest.
        texel.tone = mix(darkest, brightest, unit(1.25f * (heat - 0.1f)));
        texel.relief = 3 * heat;
        texel.glows = true;
    });
}

}  // namespace

// As the painters are local to this place, the table is their only way out; the name is what
// selects one.
const std::vector<Brush> WORN_BRUSHES{
    {"grain",   paint_grain    },
    {"stones",  paint_stones   },
    {"rock",    paint_rock     },
    {"dunes",   paint_dunes    },
    {"pebbles", paint_pebbles  },
    {"cables",  paint_cables   },
    {"rust",    paint_rust     },
    {"dirt",    paint_dirt     },
    {"growth",  paint_growth   },
    {"cracks",  paint_cracks   },
    {"scratch", paint_scratches},
    {"liquid",  paint_liquid   },
};
