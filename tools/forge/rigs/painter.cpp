/*
 * Colours one texture for a group of rigs and gives their faces places on it. rigs_paint looks at
 * the faces, packs a sheet, then paints strips and charts; slim faces borrow a place on a strip,
 * and faces that match another copy its places last. For each texel of a chart, chart_paint finds
 * the height, shade and nearest sharp edge, texel_colour turns these into a skin and a level, and
 * patterned ends in colour_at. The palette grows there as skins turn up, so one Painter goes
 * through all the steps.
 */
#include "painter.h"

#include <algorithm>

#include "charts.h"
#include "noise.h"
#include "parts.h"
#include "skins.h"

namespace {

constexpr size_t MOST_COLOURS = 87;

// 3 x 5 squares a figure, the upper left one in the highest of 15 bits.
constexpr uint16_t FIGURES[10] = {0x7B6F, 0x2C97, 0x73E7, 0x73CF, 0x5BC9,
                                  0x79CF, 0x79EF, 0x7252, 0x7BEF, 0x7BCF};

struct Painter {
    const Rig& rig;  // the first; the others have its colours
    Sheet sheet;
    Texture texture;
    int first_colour[SKINS];  // of each skin in the palette, -1 while it has none
    std::array<std::array<int, RAMP>, SKINS> steel_like{};  // step of bare metal for each of paint
};

// The first use of a skin appends its whole ramp to the palette; later ones only add the step to
// where that ramp begins. Palette order therefore follows the order in which skins are met.
uint8_t colour_at(Painter& painter, int skin, float level) {
    int& first = painter.first_colour[skin];
    std::vector<uint32_t>& palette = painter.texture.palette;
    if (first < 0) {
        first = int(palette.size());
        for (const uint32_t colour : skin_ramp(painter.rig, Skin(skin))) palette.push_back(colour);
        if (palette.size() > MOST_COLOURS) recipe_fault(painter.rig, "too many skins");
    }
    return uint8_t(first + ramp_step(level));
}

// Counts texels of the whole sheet, and callers must keep inside it: with a size of 256, x -1 on
// row 2 gives 511, the last texel of row 1.
uint8_t& texel(Painter& painter, int x, int y) {
    return painter.texture.indices[size_t(y * painter.texture.size + x)];
}

// An edge at which the body bends, on the axes of its face.
struct Edge {
    Spot a{};
    Spot b{};
    float fall = 0;      // -1 an upper edge, 0 a side, 1 a lower one
    float straight = 1;  // less when it runs across the texels
};

// What decides the colour of a texel.
struct Texel {
    Vec place{};
    Spot at{};
    float depth = 0;  // 0 at the top of the face, 1 at its foot
    float shade = 0;
    float edge = 9;  // how far away the next edge is, and how that one lies
    float fall = 0;
    float straight = 1;
};

// True when another face of the same body holds both corners and its normal turns away by more
// than about 37 degrees, where the dot product of unit vectors falls below 0.8. `looks` must list
// the faces of a rig together and in their own order: face 12 with number 112 means that this rig
// starts at 100.
bool edge_is_sharp(const FaceLook& look, std::span<const FaceLook> looks, int a, int b) {
    const size_t first = size_t(look.number - int(look.face - &look.rig->faces[0]));
    for (int g = look.body->first; g < look.body->last; ++g) {
        const FaceLook& other = looks[first + size_t(g)];
        const std::vector<int>& corners = other.face->corners;
        if (&other == &look || dot(other.normal, look.normal) >= 0.8f) continue;
        if (std::ranges::count(corners, a) && std::ranges::count(corners, b)) return true;
    }
    return false;
}

std::vector<Edge> sharp_edges(const Chart& chart, std::span<const FaceLook> looks) {
    const FaceLook& look = *chart.look;
    const std::vector<int>& corners = look.face->corners;
    const size_t count = corners.size();
    auto spot = [&](size_t k) {
        const Vec p = corner_of(look, k) - chart.origin;
        return Spot{dot(p, look.across), dot(p, look.down)};
    };
    Spot middle{};
    for (size_t k = 0; k < count; ++k) {
        middle.x += spot(k).x / float(count);
        middle.y += spot(k).y / float(count);
    }
    const bool level = std::abs(look.normal.y) >= 0.8f;  // then every edge is an upper one
    std::vector<Edge> edges;
    for (size_t k = 0; k < count; ++k) {
        const size_t next = (k + 1) % count;
        if (!edge_is_sharp(look, looks, corners[k], corners[next])) continue;
        const Spot a = spot(k), b = spot(next);
        // The edge turned by a quarter, then flipped if it points towards the middle. In a square
        // of 10 the edge from (0, 0) to (10, 0) gives (0, -10), which points away from (5, 5) and
        // stays; where `down` is straight down its fall is -1, an upper edge.
        Spot out{b.y - a.y, a.x - b.x};
        if (out.x * (a.x - middle.x) + out.y * (a.y - middle.y) < 0) out = {-out.x, -out.y};
        const float far = std::hypot(out.x, out.y) + 1e-6f;
        const float fall = -(look.across.y * out.x + look.down.y * out.y) / far;
        const bool along_texels = std::max(std::abs(out.x), std::abs(out.y)) / far > 0.975f;
        edges.push_back({a, b, level ? -1 : fall, along_texels ? 1 : 0.4f});
    }
    return edges;
}

float distance_to(const Edge& edge, Spot p) {
    const float dx = edge.b.x - edge.a.x, dy = edge.b.y - edge.a.y;
    const float along = (p.x - edge.a.x) * dx + (p.y - edge.a.y) * dy;
    const float t = clamp(along / std::max(dx * dx + dy * dy, 1e-6f), 0, 1);
    return std::hypot(p.x - edge.a.x - dx * t, p.y - edge.a.y - dy * t);
}

// Turns the place into squares of the stencil, four columns a figure with the fourth left blank.
// With a size of 2, a place 9 units along is column 4, the first of the second figure. The text
// may hold digits only, since each character picks an entry of FIGURES.
bool in_stencil(const FaceLook& look, Vec p) {
    for (const Stencil& stencil : look.rig->stencils) {
        if (stencil.part != look.body->part) continue;
        const auto [right, facing] =
            stencil.side == RIGHT   ? std::pair{p.x - stencil.at.x, look.normal.z}
            : stencil.side == FRONT ? std::pair{stencil.at.z - p.z, look.normal.x}
                                    : std::pair{p.z - stencil.at.z, -look.normal.x};
        const int column = floor_to<int>(right / stencil.size);
        const int line = floor_to<int>((stencil.at.y - p.y) / stencil.size);
        if (facing <= 0.6f || line < 0 || line >= 5 || column < 0 || column % 4 == 3) continue;
        if (column / 4 >= int(stencil.text.size())) continue;
        const uint16_t figure = FIGURES[stencil.text[size_t(column / 4)] - '0'];
        if (figure >> (14 - line * 3 - column % 4) & 1) return true;
    }
    return false;
}

// A dark seam with a light one beside it, where the face is long enough for several panels. `axis`
// is 0 across the face and 1 down.
float panel_line(float texels, int body_number, int axis, float at, float whole) {
    // At 1.3 texels a unit or more a panel is about 10 units wide; on coarser sheets it grows, to
    // 20 at 0.65. The count is rounded so that whole panels fill the face: 36 units make 4 of 9,
    // and less than 15 make one, so no seam.
    const float panel = (axis ? 11 : 10) * std::max(1.0f, 1.3f / texels);
    const int count = int(whole / panel + 0.5f);
    if (count < 2) return 0;
    const float cell = whole / float(count), step = 1 / texels;
    if (at <= cell * 0.5f || at >= whole - cell * 0.5f) return 0;
    const int line = int(at / cell + 0.5f);
    // The chance hangs on the line and not on the texel, so a seam is there for its whole length
    // or not at all.
    if (steady_chance(line, axis, body_number, 7) >= 0.6f) return 0;
    const float beyond = at - float(line) * cell;
    if (beyond < 0 || beyond >= 2 * step) return 0;
    return beyond < step ? -1.3f : 0.5f;
}

// Upper rims are rubbed light, lower ones stay dark.
float rim_wear(const Texel& texel, float wear, float worn) {
    if (texel.fall > 0.3f) return texel.straight * -0.7f;
    if (texel.fall < -0.3f) return worn > 0.3f ? texel.straight * wear : 0;
    return worn > 0.45f ? texel.straight * (0.6f * wear) : 0;
}

// Lays the stripes, bands or streaks of a skin over the level. GLASS and the SOOT stripes of
// HAZARD take levels of their own, so what texel_colour worked out for the level does not reach
// them.
uint8_t patterned(Painter& painter, const FaceLook& look, const Texel& texel, int skin, float level,
                  float worn) {
    auto bands = [&](float wide) { return std::fmod(texel.at.y, 2 * wide) < wide; };
    auto colour = [&](int of, float at) { return colour_at(painter, of, at); };
    switch (skin) {
        case HAZARD:
            if (std::fmod(std::abs(texel.at.x + texel.at.y), 5.0f) < 2.5f)
                return colour(SOOT, 1.2f);
            return worn > 0.72f ? colour(IRON, 2.5f) : colour(HAZARD, level);
        case AMBER:
            return worn > 0.70f ? colour(IRON, 2.2f) : colour(AMBER, level);
        case GRILLE:
            return colour(GRILLE, level + (bands(1) ? -1.8f : 0.9f));
        case RUBBER:
            return colour(RUBBER, level + (bands(0.8f) ? -0.5f : 0.5f));
        case GLASS: {
            // Measured in the place on the rig, not on the face, so streaks run on from pane to
            // pane. They repeat every 13 units of z and fill 0.12 of that, about 1.6 units.
            const float slant = (texel.place.z + texel.place.y * 0.6f) / 13;
            const float along = slant - std::floor(slant);
            const float streak = along > 0.3f && along < 0.42f ? 2.2f : 0;
            const float pane = texel.depth < 0.25f ? 2.2f : texel.depth > 0.8f ? 0.2f : 1;
            return colour(GLASS, pane + streak);
        }
        case STEEL:
            if (look.face->skin != STEEL) return colour(STEEL, level);  // bare under worn paint
            return colour(STEEL, level + (steady_chance(int(texel.at.y * 1.5f), look.body_number,
                                                        9) -
                                          0.5f) *
                                             0.7f);  // brushed
        default:
            return colour(skin, level);
    }
}

// The order counts. A stencil hides everything else; then slope, height, shade, dirt and seams add
// up to a level; wear may turn paint to STEEL; rust comes after and tests the changed skin, so
// bared metal stays free of it.
uint8_t texel_colour(Painter& painter, const Chart& chart, const Texel& texel) {
    const FaceLook& look = *chart.look;
    if (in_stencil(look, texel.place)) return colour_at(painter, CLOTH, 5);

    int skin = skin_at(look, texel.place);
    const SkinStats& stats = skin_stats(Skin(skin));
    const bool wall = std::abs(look.normal.y) < 0.7f;
    float level = stats.level + plane_level(look.normal);
    if (wall) level += 1.2f * (0.45f - texel.depth);
    level -= 2.6f * std::max(0.0f, texel.shade - 0.12f);
    level += (lumps(texel.place * 0.13f, 1) - 0.5f) * 0.7f * stats.dirt;
    const float texels = painter.sheet.texels;
    if (stats.plated && chart.wide > 9 && chart.high > 7) {
        level += panel_line(texels, look.body_number, 0, texel.at.x, chart.wide);
        level += panel_line(texels, look.body_number, 1, texel.at.y, chart.high);
    }

    const float worn = lumps(texel.place * 0.4f, 2), step = 1 / texels;
    // Texel centres along a straight rim lie half a texel from it and the next row one and a half,
    // so 0.8 catches a single row.
    const bool rim = texel.edge < step * 0.8f, lower = texel.fall >= 0.3f;
    const bool painted = skin == HULL || skin == CLEAN || skin == AMBER;
    if (rim && !lower && texel.straight > 0.9f && worn > 0.58f && painted) {
        level = float(painter.steel_like[size_t(skin)][size_t(ramp_step(level + 0.6f))]);
        skin = STEEL;
    } else if (rim) {
        level += rim_wear(texel, stats.wear, worn);
    } else if (texel.edge < step * 2 && !lower && worn > 0.72f) {
        level += 0.4f * stats.wear;  // chips
    }
    if (painter.rig.rust > 0 && (skin == HULL || skin == TRIM) && wall) {
        // With a rust of 0.3 the parts from shade, depth and lumps must pass 1.25. At the foot in
        // a shade of 0.5, lumps above 0.4 do it; at the top without shade they cannot, as they end
        // at 1.
        const float rust = 0.5f * texel.shade + 0.6f * texel.depth + lumps(texel.place * 0.3f, 4) -
                           1.4f + 0.5f * painter.rig.rust;
        if (rust > 0) {  // creeps up from lower rims and corners
            skin = RUST;
            level += 0.3f;
        }
    }
    return patterned(painter, look, texel, skin, level, worn);
}

// Puts the corners on the sheet first, then colours texel by texel. Corners are appended to
// face->uv, so a chart must be painted once only.
void chart_paint(Painter& painter, const Chart& chart, std::span<const FaceLook> looks) {
    const FaceLook& look = *chart.look;
    const std::vector<Edge> edges = sharp_edges(chart, looks);
    float top = -1e9f, foot = 1e9f;
    for (size_t k = 0; k < look.face->corners.size(); ++k) {
        const Vec corner = corner_of(look, k), p = corner - chart.origin;
        const float u = dot(p, look.across) / chart.wide * float(chart.columns);
        const float v = dot(p, look.down) / chart.high * float(chart.rows);
        look.face->uv.push_back({std::round(float(chart.x) + u), std::round(float(chart.y) + v)});
        top = std::max(top, corner.y);
        foot = std::min(foot, corner.y);
    }
    for (int y = 0; y < chart.rows; ++y) {
        for (int x = 0; x < chart.columns; ++x) {
            const Spot at{(float(x) + 0.5f) / float(chart.columns) * chart.wide,
                          (float(y) + 0.5f) / float(chart.rows) * chart.high};
            const Vec place = chart.origin + look.across * at.x + look.down * at.y;
            // The floor of 0.5 matters for level faces, where top and foot are equal and the
            // division would be by zero.
            Texel here{.place = place,
                       .at = at,
                       .depth = (top - place.y) / std::max(top - foot, 0.5f),
                       .shade = shade_at(*look.shaders, place, look.normal)};
            for (const Edge& edge : edges) {
                const float away = distance_to(edge, at);
                if (away >= here.edge) continue;
                here.edge = away;
                here.fall = edge.fall;
                here.straight = edge.straight;
            }
            texel(painter, chart.x + x, chart.y + y) = texel_colour(painter, chart, here);
        }
    }
}

// Without a hem that repeats the rim, the relief of the picture draws false notches along each
// edge.
void chart_hem(Painter& painter, const Chart& chart) {
    // Writes a ring one texel wide outside the chart, so the sheet must leave that room and the
    // chart must be painted already. Inside, each texel is copied onto itself.
    for (int y = -1; y <= chart.rows; ++y) {
        for (int x = -1; x <= chart.columns; ++x) {
            const int from_x = clamp(x, 0, chart.columns - 1), from_y = clamp(y, 0, chart.rows - 1);
            texel(painter, chart.x + x, chart.y + y) =
                texel(painter, chart.x + from_x, chart.y + from_y);
        }
    }
}

void strip_paint(Painter& painter, int strip) {
    const int skin = strip / TONES, tone = strip % TONES;
    const SkinStats& stats = skin_stats(Skin(skin));
    const auto [left, top] = strip_place(painter.sheet, strip);
    for (int i = 0; i < STRIP_LENGTH; ++i) {
        const float broken = steady_chance(i / 5, strip, 3) > 0.25f ? 0.3f : -0.2f;
        const float level = stats.level + float(tone - 1) * 1.1f + broken * stats.wear;
        const uint8_t colour = colour_at(painter, skin, level);
        for (int row = 0; row < STRIP_ROWS; ++row) texel(painter, left + i, top + row) = colour;
    }
}

// Slim faces get no texels of their own. They are laid lengthwise on a strip with all corners at
// one height, so their width does not count. A face that would run past the end is held at the
// last texel.
void face_lay_on_strip(const Painter& painter, const Chart& chart) {
    const FaceLook& look = *chart.look;
    const auto [left, top] = strip_place(painter.sheet, strip_of(look));
    const float start = steady_chance(look.number, 1, 2) * 8;
    const Vec line = chart.wide > chart.high ? look.across : look.down;
    for (size_t k = 0; k < look.face->corners.size(); ++k) {
        const float along = dot(corner_of(look, k) - chart.origin, line) * painter.sheet.texels;
        const float at = std::min(start + along, STRIP_LENGTH - 1.0f);
        look.face->uv.push_back({std::round(float(left) + at), float(top) + 1.5f});
    }
}

// `sheet` is moved away in the first line, so the rest reads painter.sheet. -1 marks a skin
// without colours, because 0 is a real index.
Painter painter_new(const Rig& rig, Sheet sheet) {
    Painter painter{.rig = rig, .sheet = std::move(sheet), .texture = {}, .first_colour = {}};
    std::ranges::fill(painter.first_colour, -1);
    painter.texture = {.size = painter.sheet.size, .texels = painter.sheet.texels};
    painter.texture.indices.resize(size_t(painter.sheet.size * painter.sheet.size));
    // The same three skins that texel_colour calls painted; one added there needs its steps here,
    // or it would take step 0 throughout.
    for (const Skin skin : {HULL, CLEAN, AMBER}) {
        const Ramp ramp = skin_ramp(rig, skin);
        for (size_t i = 0; i < RAMP; ++i)
            painter.steel_like[skin][i] = steel_as_light_as(rig, ramp[i]);
    }
    return painter;
}

}  // namespace

// `rigs` must not be empty, as the first one lends its colours. All shaders are made before the
// looks, which point to them.
Texture rigs_paint(std::vector<NamedRig>& rigs) {
    std::vector<Shaders> shaders;
    for (const NamedRig& entry : rigs) shaders.push_back(shaders_of(entry.rig));
    const std::vector<FaceLook> looks = faces_look_at(rigs, shaders);

    Painter painter = painter_new(rigs[0].rig, sheet_pack(looks, rigs[0].rig));
    // Fresh indices are 0, so IRON has to be asked for before any other skin to own that first
    // colour.
    colour_at(painter, IRON, 0);  // what no face covers shows the first colour
    for (const auto& [strip, place] : painter.sheet.strips) strip_paint(painter, strip);
    for (const Chart& chart : painter.sheet.charts) {
        chart_paint(painter, chart, looks);
        chart_hem(painter, chart);
    }
    for (const Chart& chart : painter.sheet.slim) face_lay_on_strip(painter, chart);
    // Must come last: a face that looks like another has no place until that one has got its own.
    // `match` says which corner to copy for each of its own.
    for (const FaceLook& look : looks) {
        for (const size_t k : look.match)
            look.face->uv.push_back(looks[size_t(look.like)].face->uv[k]);
    }
    return std::move(painter.texture);
}
