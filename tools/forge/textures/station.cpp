/*
 * Turns a text recipe into finished surfaces and packs them. The whole recipe file is read first,
 * so that each layer can then be painted on its own and in parallel. For a layer, brush lines
 * change the texels of a Picture in the order they stand; its finish line then turns depth and
 * tone into byte planes and a palette. The ramps line must come before brushes that name a ramp
 * and before finish, because both look ramps up by their place in that line.
 */
#include "station.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "base/numbers.h"
#include "base/parallel.h"
#include "base/text.h"
#include "base/trig.h"
#include "picture.h"

namespace {

constexpr int SHADES = 16;         // colours of a ramp
constexpr float DEEPEST = 12;      // texels that the game can show a surface sunk
constexpr float DEEPEST_DOOR = 4;  // less on doors and hatches, which are seen from close by
constexpr size_t FIRST_LIQUID = 32;
constexpr size_t FIRST_DOOR = 30;

struct Ramp {
    std::string_view name;
    uint32_t dark = 0;
    uint32_t middle = 0;
    uint32_t light = 0;
    float gloss = 0;
};

struct Line {
    int number = 0;
    std::string_view text;
};

// The lines of one layer.
struct Recipe {
    size_t layer = 0;
    std::string name;
    int height = 0;
    std::vector<Line> lines;
};

// The lines are views into text, so it has to stay unchanged while they are used.
struct Recipes {
    std::string path;
    std::string text;
    std::vector<Ramp> ramps;
    std::vector<Recipe> layers;
};

[[noreturn]] void recipe_refuse(const Recipes& recipes, const Line& line) {
    fmt::print(stderr, "{}:{}: cannot read: {}\n", recipes.path, line.number, text_trim(line.text));
    std::exit(1);
}

// A bad colour clears words.ok and reads as 0, so the caller can test once at the end of the line.
uint32_t colour_word(Words& words) {
    const auto colour = text_number<uint32_t>(words.word(), 16);
    words.ok = words.ok && colour;
    return colour.value_or(0);
}

Recipes recipes_read(const std::string& path) {
    std::ifstream file(path);
    Recipes recipes;
    recipes.path = path;
    recipes.text.assign(std::istreambuf_iterator<char>(file), {});
    Line line;
    for (const std::string_view text : text_lines(recipes.text)) {
        line = {line.number + 1, text};
        Words words{text};
        if (!words.more()) continue;
        const std::string_view keyword = words.word();
        if (keyword == "ramp") {
            Ramp ramp{.name = words.word()};
            ramp.dark = colour_word(words);
            ramp.middle = colour_word(words);
            ramp.light = colour_word(words);
            ramp.gloss = words.number();
            recipes.ramps.push_back(ramp);
        } else if (keyword == "layer") {
            Recipe recipe;
            recipe.layer = size_t(words.whole());
            recipe.name = words.word();
            recipe.height = words.whole();
            // Layers have to be numbered 0, 1, 2 without gaps or repeats, so that a layer's number
            // is also its index here and in the pack.
            if (recipe.layer != recipes.layers.size()) recipe_refuse(recipes, line);
            recipes.layers.push_back(std::move(recipe));
        } else if (!recipes.layers.empty()) {
            // Kept unread until surface_paint, when all ramps are known, so a ramp may be defined
            // below the layer that uses it.
            recipes.layers.back().lines.push_back(line);
        } else {
            words.ok = false;
        }
        if (!words.ok) recipe_refuse(recipes, line);
    }
    return recipes;
}

// Light gathers on what stands out and leaves what lies deep.
void shade_by_depth(Picture& picture, bool wall) {
    std::vector<float> change(picture.texels.size());
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            float mean = 0;
            for (int j = -3; j <= 3; ++j)
                for (int i = -3; i <= 3; ++i) mean += picture.at(x + i, y + j).depth / 49;
            const float depth = picture.at(x, y).depth;
            const float sunk = depth - mean;
            float& tone = change[picture.index(x, y)];
            // Hollows darken and bumps lighten: 3 texels below the mean gives -1.5, from 5 on it
            // stays at -2.5; 1 texel above gives +0.6, from 2 on +1.2.
            tone = sunk > 0 ? -std::min(0.5f * sunk, 2.5f) : std::min(-0.6f * sunk, 1.2f);
            // A wall is lit from above: where the row above lies 2 texels deeper, a top edge gains
            // 0.7; where it lies 2 higher, the texel under it loses 0.7.
            if (wall) tone += clamp(0.35f * (picture.at(x, y - 1).depth - depth), -1, 1);
        }
    }
    for (size_t i = 0; i < change.size(); ++i)
        if (!picture.texels[i].glows) picture.texels[i].tone += change[i];
}

// Where two tones meet they mix in this pattern, -0.5 to 0.5.
float raster(int x, int y) {
    constexpr int ORDER[4][4] = {
        {0,  8,  2,  10},
        {12, 4,  14, 6 },
        {3,  11, 1,  9 },
        {15, 7,  13, 5 },
    };
    return (float(ORDER[y & 3][x & 3]) + 0.5f) / 16 - 0.5f;
}

void write_planes(Surface& surface, const Picture& picture, const std::vector<Ramp>& ramps,
                  float deepest) {
    const auto height = [&](int x, int y) {
        const Texel& texel = picture.at(x, y);
        return texel.relief - std::min(texel.depth, deepest);
    };
    // Negated so that ground falling away gives a positive slope: a drop of 1 texel between the
    // two neighbours gives 30. The limit of 110, reached at about 3.7 texels, fits int8_t.
    const auto slope = [](float rise) {
        return int8_t(round_to<int>(clamp(-30 * rise, -110, 110)));
    };
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) {
            const Texel& texel = picture.at(x, y);
            // A tone between two shades is split by the pattern: 7.4 becomes 8 in 5 of 16 texels
            // and 7 in the rest. The clamp keeps the shade inside its own ramp.
            const int shade = clamp(round_to<int>(texel.tone + 0.5f * raster(x, y)), 0, SHADES - 1);
            surface.colours.push_back(uint8_t(SHADES * texel.ramp + shade));
            surface.slopes_u.push_back(slope(height(x + 1, y) - height(x - 1, y)));
            surface.slopes_v.push_back(slope(height(x, y + 1) - height(x, y - 1)));
            const float gloss = ramps[size_t(texel.ramp)].gloss *
                                (0.6f + 0.05f * clamp(texel.tone, 0, 15)) *
                                (texel.depth > 3 ? 0.4f : 1);
            // Gloss is held to 127, seven bits, so it cannot reach the glow bit.
            surface.glow.push_back(
                uint8_t(round_to<int>(127 * clamp(gloss, 0, 1)) | (texel.glows ? 128 : 0)));
            // Depth is stored as a share of deepest: 3 texels give 191 where the limit is 12 and
            // 64 where it is 4.
            const float sunk = clamp(texel.depth / deepest, 0, 1);
            surface.heights.push_back(uint8_t(round_to<int>(255 * (1 - sunk))));
        }
    }
}

// Brightness as light adds up, 0 to 1.
float linear(float stored) {
    return power(clamp(stored / 255, 0, 1), 2.2f);
}

using LinearColour = std::array<float, 3>;

// Straight steps from dark over middle to light.
LinearColour ramp_shade(const Ramp& ramp, int shade) {
    const float place = float(shade) / float(SHADES - 1) * 2;
    LinearColour colour;
    for (size_t channel = 0; channel < 3; ++channel) {
        const auto part = [&](uint32_t rgb) { return float(rgb >> (16 - 8 * channel) & 0xff); };
        const float stored = place < 1 ? mix(part(ramp.dark), part(ramp.middle), place)
                                       : mix(part(ramp.middle), part(ramp.light), place - 1);
        colour[channel] = linear(stored);
    }
    return colour;
}

// The ramps, all made brighter or darker by one factor so that the layer has its brightness.
void write_palette(Surface& surface, const std::vector<Ramp>& ramps, float brightness) {
    std::vector<LinearColour> colours;
    // Filled ramp by ramp in the order of ramps, so that a place written by write_planes finds its
    // colour here.
    for (const Ramp& ramp : ramps)
        for (int shade = 0; shade < SHADES; ++shade) colours.push_back(ramp_shade(ramp, shade));
    float sum = 0;
    // Summed over texels, not over the palette, so a colour counts as often as it is seen.
    for (const uint8_t place : surface.colours) {
        const auto& [r, g, b] = colours[place];
        sum += 0.3f * r + 0.59f * g + 0.11f * b;
    }
    // The wanted brightness divided by the mean: 0.2 over a mean of 0.1 doubles the light. Colours
    // pushed past 1 are cut off, which leaves the layer darker than asked.
    const float factor = brightness * float(surface.colours.size()) / sum;
    const auto stored = [&](float light) {
        return uint8_t(round_to<int>(255 * power(clamp(light * factor, 0, 1), 1 / 2.2f)));
    };
    for (const auto& [r, g, b] : colours)
        surface.palette.push_back({stored(r), stored(g), stored(b)});
}

Surface surface_paint(const Recipes& recipes, const Recipe& recipe) {
    Picture picture;
    picture.height = recipe.height;
    picture.texels.resize(size_t(picture.width * picture.height));
    std::vector<Ramp> ramps;
    Surface surface;
    surface.name = recipe.name;
    surface.width = picture.width;
    surface.height = picture.height;
    for (const Line& line : recipe.lines) {
        Words words{line.text};
        const std::string_view keyword = words.word();
        const auto is_it = [&](const Brush& brush) { return brush.name == keyword; };
        const auto built = std::ranges::find_if(BUILT_BRUSHES, is_it);
        const auto worn = std::ranges::find_if(WORN_BRUSHES, is_it);
        if (built != BUILT_BRUSHES.end()) {
            built->paint(picture, words);
        } else if (worn != WORN_BRUSHES.end()) {
            worn->paint(picture, words);
        } else if (keyword == "ramps") {
            // The names go to the picture for ramp_word and the ramps to a vector in the same
            // order, so texel.ramp is an index into both.
            for (std::string_view& name : picture.ramps) {
                name = words.word();
                const auto ramp = std::ranges::find(recipes.ramps, name, &Ramp::name);
                if (ramp == recipes.ramps.end()) recipe_refuse(recipes, line);
                ramps.push_back(*ramp);
            }
        } else if (keyword == "finish") {
            // The order matters: shading changes the tones that write_planes turns into shades,
            // and write_palette weighs the colours by the places written there.
            shade_by_depth(picture, words.word() == "wall");
            // Layers 30, 31 and from 34 on are shallow; dividing by 2 takes out the pair 32 and
            // 33, the liquids.
            const bool shallow = recipe.layer >= FIRST_DOOR && recipe.layer / 2 != FIRST_LIQUID / 2;
            write_planes(surface, picture, ramps, shallow ? DEEPEST_DOOR : DEEPEST);
            write_palette(surface, ramps, words.number());
        } else {
            words.ok = false;
        }
        // Words left over count as a fault too, so a brush has to read all of its own.
        if (!words.ok || words.more()) recipe_refuse(recipes, line);
    }
    return surface;
}

void append_bytes(std::string& out, const auto& plane) {
    out.append(reinterpret_cast<const char*>(plane.data()), plane.size() * sizeof plane[0]);
}

void append_number(std::string& out, uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) out += char(value >> 8 * i);
}

}  // namespace

std::vector<Surface> station_surfaces(const std::string& path) {
    const Recipes recipes = recipes_read(path);
    std::vector<Surface> surfaces(recipes.layers.size());
    // Each call writes only its own slot and just reads the shared recipes, so no lock is needed
    // and the order stays that of the recipe.
    parallel_for(surfaces.size(),
                 [&](size_t i) { surfaces[i] = surface_paint(recipes, recipes.layers[i]); });
    return surfaces;
}

// The planes carry no length of their own: each has width * height bytes, so a reader must take
// them in this order. With six ramps, a 128 x 128 layer takes 8 + 288 + 5 * 16384 = 82216 bytes.
std::string station_pack(const std::vector<Surface>& surfaces) {
    std::string pack = "STX2";
    append_number(pack, uint32_t(surfaces.size()), 4);
    for (const Surface& surface : surfaces) {
        append_number(pack, uint32_t(surface.width), 2);
        append_number(pack, uint32_t(surface.height), 2);
        append_number(pack, uint32_t(surface.palette.size()), 4);
        append_bytes(pack, surface.palette);
        append_bytes(pack, surface.colours);
        append_bytes(pack, surface.slopes_u);
        append_bytes(pack, surface.slopes_v);
        append_bytes(pack, surface.glow);
        append_bytes(pack, surface.heights);
    }
    return pack;
}

std::string surface_pictures(const std::vector<Surface>& surfaces) {
    std::string text = "# surface pictures made for this project, 64x64 RGB\r\n";
    constexpr std::string_view NAMES[] = {"forge-floor",  "hull-floor",    "forge-ceiling",
                                          "garden-floor", "service-floor", "store-floor",
                                          "bed-floor"};
    for (const std::string_view name : NAMES) {
        const Surface& surface = *std::ranges::find(surfaces, name, &Surface::name);
        text += name;
        char separator = ' ';
        for (int y = 0; y < 128; y += 2) {
            for (int x = 0; x < 128; x += 2) {
                std::array<int, 3> sum{};
                // Offsets of a 2 x 2 block, 128 being one row down, so 128 x 128 texels shrink to
                // 64 x 64.
                for (const int texel : {0, 1, 128, 129}) {
                    const Colour& colour = surface.palette[surface.colours[y * 128 + x + texel]];
                    sum = {sum[0] + colour.r, sum[1] + colour.g, sum[2] + colour.b};
                }
                for (const int channel : sum) {
                    text += fmt::format("{}{}", separator, (channel + 2) / 4);
                    separator = ',';
                }
            }
        }
        text += "\r\n";
    }
    return text;
}
