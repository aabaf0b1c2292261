/*
 * Reads profiles from a text file, draws each one out along an edge as a row of sections, joins
 * neighbouring sections into triangles and writes all pieces into one byte string. trims_pack
 * walks the family tables and has piece_build choose a builder for each piece. The builders place
 * copies of the profile, let section_vary shift those between the ends and hand the row to
 * sections_join. The random state starts from the piece's name and is passed on by reference, so a
 * draw added or moved changes everything drawn after it in that piece.
 */
#include "trims.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "base/bytes.h"
#include "base/hashes.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "base/vectors.h"
#include "words.h"

namespace {

// The order of these is the one of the pack's numbers.
enum class Kind : uint8_t { lip, foot, post, under, tread };
// The value is an index into MATERIALS, CHANCE_TABLE and each row of Profiles, and goes into the
// pack as a number. A new material needs its entry at the same place in all of them.
enum class Material : uint8_t { rock, steel, stone, torn };
// Indexes SHAPES in piece_name, so both must keep the same order.
enum class Shape : uint8_t { strip, outer, inner, cap, post };
constexpr auto KINDS = std::to_array<std::string_view>({"lip", "foot", "post", "under", "tread"});
constexpr auto MATERIALS = std::to_array<std::string_view>({"rock", "steel", "stone", "torn"});

// x along the edge, y out of the cell, z up; units. Tone 1 leaves the surface as light as it is.
struct Point {
    Vec3 place;
    float tone = 1;
};
using Section = std::vector<Point>;  // from the fixed edge above to the fixed edge below

// Bare steel shines by itself among rust and paint.
constexpr float BARE_TONE = 0.55f;

struct Triangle {
    std::array<Point, 3> corners;
    // Both darkens the tone by BARE_TONE and travels as a byte of its own, see piece_bytes.
    bool bare = false;  // shows bare steel
};

struct Piece {
    // Also the seed of the piece's chance.
    std::string name;
    Kind kind{};
    Material material{};
    Shape shape{};
    int size = 0;
    uint32_t variant = 0;
    std::vector<Triangle> triangles;
};

// How far a piece may leave its profile, and what it must stay within.
struct Chance {
    float along;
    float across;
    float up;
};
// One row for each Material. The row of steel is zero, so its points never move, though their tone
// still varies. Each number is the largest shift to either side.
constexpr auto CHANCE_TABLE = std::to_array<Chance>({
    {2.2f, 1.1f,  0.9f},
    {0,    0,     0   },
    {0,    0.25f, 0.2f},
    {2.6f, 1.5f,  1   },
});

struct Reach {
    // `x` is the lower limit and `z` the upper one, here and in `up`.
    Vec2 across;
    Vec2 up;
};
// One row for each Kind, in the order of the enum.
constexpr auto REACH_TABLE = std::to_array<Reach>({
    {{-10, 6.5f},    {-16, 1}   },
    {{-1.5f, 11.3f}, {-1.6f, 12}},
    {{-8, 3.3f},     {-8, 3.3f} },
    {{-4.5f, 3.15f}, {-7.2f, 4} },
    {{-10, 3.7f},    {-16, 1}   },
});

using Profiles = std::array<std::array<Section, MATERIALS.size()>, KINDS.size()>;

// A line is a kind, a material and then y, z and tone for each point. A pair without a line keeps
// an empty section, from which no triangles come.
Profiles profiles_read(const std::string& path) {
    std::ifstream file(path);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    Profiles profiles;
    for (const std::string_view line : text_lines(text)) {
        Words words{line};
        if (!words.more()) continue;
        // An unknown word gives KINDS.size(), one past the last index, which is refused below
        // before anything is indexed with it.
        const size_t kind = size_t(std::ranges::find(KINDS, words.word()) - KINDS.begin());
        const size_t material =
            size_t(std::ranges::find(MATERIALS, words.word()) - MATERIALS.begin());
        Section section;
        while (words.more()) {
            Point point;
            point.place.y = words.number();
            point.place.z = words.number();
            point.tone = words.number();
            section.push_back(point);
        }
        // One check is enough for the whole line: after a fault more() is false, which also ends
        // the loop above. "lip rock 0 0" fails here because the tone of its point is missing.
        if (!words.ok || kind == KINDS.size() || material == MATERIALS.size()) {
            fmt::print(stderr, "{}: cannot read: {}\n", path, line);
            std::exit(1);
        }
        // A second line for the same pair replaces the first.
        profiles[kind][material] = std::move(section);
    }
    return profiles;
}

Section section_at(const Section& profile, float x) {
    Section section = profile;
    for (Point& point : section) point.place.x = x;
    return section;
}

// Only y and z are held within the reach. x is free, so the spread along the edge must be small
// against the distance between sections.
void point_move(Point& point, Vec3 way, const Reach& reach) {
    point.place.x += way.x;
    point.place.y = clamp(point.place.y + way.y, reach.across.x, reach.across.z);
    point.place.z = clamp(point.place.z + way.z, reach.up.x, reach.up.z);
}

// The first and the last point stay: there the faces of the level are cut.
void section_vary(Section& section, const Piece& piece, uint32_t& random) {
    const auto [along, across, up] = CHANCE_TABLE[size_t(piece.material)];
    const Reach& reach = REACH_TABLE[size_t(piece.kind)];
    const auto draw = [&](float spread) { return spread * (2 * random_unit(random) - 1); };
    // Written as i + 1 < size, because size - 1 would wrap round for an empty section.
    for (size_t i = 1; i + 1 < section.size(); ++i) {
        // Braces evaluate from left to right, which fixes the order of the draws. A spread of 0
        // uses up a random number as well.
        const Vec3 way{draw(along), draw(across), draw(up)};
        point_move(section[i], way, reach);
        section[i].tone += draw(0.1f);
    }
}

// The surface between neighbouring sections. The diagonals alternate, so that light breaks
// unevenly.
void sections_join(Piece& piece, const std::vector<Section>& sections, size_t clamp_at) {
    for (size_t k = 0; k + 1 < sections.size(); ++k) {
        for (size_t i = 0; i + 1 < sections[k].size(); ++i) {
            // The four corners of a field in turn: a and d lie in section k, b and c in the next
            // one. All sections of a piece must therefore have the same number of points.
            const Point& a = sections[k][i];
            const Point& b = sections[k + 1][i];
            const Point& c = sections[k + 1][i + 1];
            const Point& d = sections[k][i + 1];
            // Only the band after section `clamp_at` is bare, and not in its first and last row,
            // which touch the fixed edges. Of the four rows between five points, 1 and 2 are bare.
            const bool bare = k == clamp_at && i > 0 && i + 2 < sections[k].size();
            // Even fields are cut from a to c, odd ones from b to d. All four triangles run in the
            // order a, b, c, d, so that they face the same way.
            if ((k + i) % 2 == 0) {
                piece.triangles.push_back({
                    {a, b, c},
                    bare
                });
                piece.triangles.push_back({
                    {a, c, d},
                    bare
                });
            } else {
                piece.triangles.push_back({
                    {a, b, d},
                    bare
                });
                piece.triangles.push_back({
                    {b, c, d},
                    bare
                });
            }
        }
    }
}

// How many fields a piece has along its edge. The numbers hold for 64 units, and a piece of 32
// gets half: rough ones 8 and 4, stone 4 and 2, steel and treads 2 and 1. With one field there are
// only the two ends, and nothing varies.
int section_steps(const Piece& piece) {
    const bool rough = piece.material == Material::rock || piece.material == Material::torn;
    const int steps = piece.kind == Kind::tread           ? 2
                      : rough                             ? 8
                      : piece.material == Material::stone ? 4
                                                          : 2;
    // Multiplied first: 2 * 32 / 64 is 1, while 32 / 64 alone would be 0 and leave build_strip to
    // divide by zero.
    return steps * piece.size / 64;
}

// A clamp of bare steel, 6 long, round the piece.
void clamp_insert(std::vector<Section>& sections, const Section& profile, const Reach& reach,
                  size_t at, float x) {
    // Four sections in the end: plain and proud at x, then proud and plain at x + 6. The two at
    // the same x make the clamp's side walls.
    std::vector<Section> clamp;
    for (const float end : {x, x + 6}) {
        const Section plain = section_at(profile, end);
        Section proud = plain;
        for (size_t i = 1; i + 1 < proud.size(); ++i) {
            // The direction of the profile at this point, taken from its two neighbours, which
            // must not coincide because the length is divided by below.
            const Vec3 along = profile[i + 1].place - profile[i - 1].place;
            // At right angles to the profile, away from the piece. For a profile that runs
            // straight down, (0, 0, -2) gives (0, 2, 0), and the scaling makes that half a unit
            // outwards.
            const Vec3 out = cross(Vec3{1, 0, 0}, along);
            point_move(proud[i], out * (0.5f / length(out)), reach);
        }
        clamp.push_back(end == x ? plain : proud);
        clamp.push_back(end == x ? proud : plain);
    }
    sections.insert(sections.begin() + ptrdiff_t(at), clamp.begin(), clamp.end());
}

// Beyond every section index, as a piece has at most nine sections, so that no field in
// sections_join becomes bare.
constexpr size_t NO_CLAMP = 1000;

void build_strip(Piece& piece, const Section& profile, uint32_t& random) {
    const int steps = section_steps(piece);
    const float step = float(piece.size) / float(steps);
    std::vector<Section> sections;
    // One section more than there are fields. The first and the last stay exactly as in the
    // profile, or neighbouring pieces would not meet.
    for (int k = 0; k <= steps; ++k) {
        sections.push_back(section_at(profile, step * float(k)));
        if (k > 0 && k < steps) section_vary(sections.back(), piece, random);
    }
    // Of lips and feet in steel or stone, the variants b and d. Posts come through here too but
    // never get a clamp.
    const bool clamped = piece.variant % 2 == 1 &&
                         (piece.kind == Kind::lip || piece.kind == Kind::foot) &&
                         (piece.material == Material::steel || piece.material == Material::stone);
    size_t clamp_at = NO_CLAMP;
    if (clamped) {
        // In the middle half of a field, so that no section lies within it.
        const size_t field = size_t(steps) / 2;
        // Stone of 64 units has fields of 16, and field 2 begins at 32. x then lies between 35.2
        // and 40, and the clamp ends at 46 at the latest, before the next section at 48. This
        // counts on steel and stone having no chance along the edge.
        const float x = step * (float(field) + 0.2f + 0.3f * random_unit(random));
        // Behind the section that opens the field, which has the index `field`. The first proud
        // section is then at field + 2, where the bare band starts.
        clamp_insert(sections, profile, REACH_TABLE[size_t(piece.kind)], field + 1, x);
        clamp_at = field + 2;
    }
    sections_join(piece, sections, clamp_at);
}

// Stands upright: what was along is up, across and up are the two sides of the corner.
void build_post(Piece& piece, const Section& profile, uint32_t& random) {
    build_strip(piece, profile, random);
    // Closes both ends with a fan of triangles round a point inside the post, still in the lying
    // position.
    for (const float end : {0.0f, float(piece.size)}) {
        const Section edge = section_at(profile, end);
        const Point inside{
            {end, -8, -8},
            0.8f
        };
        for (size_t i = 0; i + 1 < edge.size(); ++i) {
            // The two ends look in opposite directions, so the order of the corners is turned
            // round for one of them.
            if (end == 0)
                piece.triangles.push_back({
                    {inside, edge[i], edge[i + 1]},
                    false
                });
            else
                piece.triangles.push_back({
                    {inside, edge[i + 1], edge[i]},
                    false
                });
        }
    }
    // (40, 2, 3) becomes (2, 3, 40). Passing the axes on in a ring mirrors nothing, so the
    // triangles keep their facing. It has to come after the ends, which are built lying down.
    for (Triangle& triangle : piece.triangles)
        for (auto& [place, tone] : triangle.corners) place = {place.y, place.z, place.x};
}

// From the full profile at x = 0 to the plain sharp edge.
void build_cap(Piece& piece, const Section& profile, uint32_t& random) {
    const bool foot = piece.kind == Kind::foot;
    const bool rough = piece.material == Material::rock || piece.material == Material::torn;
    // A foot stops one unit short, where all its points meet in a single one.
    const float size = foot ? 31 : 32;
    std::vector<float> places{0, 0.45f, 0.8f};
    // Rough lips get sections at 0, 14.4, 20, 25.6 and 32 units. The smallest gap of 5.6 is still
    // wider than two torn shifts of 2.6 towards each other.
    if (rough) places.insert(places.begin() + 2, 0.625f);
    if (piece.kind == Kind::tread) places = {0};
    std::vector<Section> sections;
    for (const float place : places) {
        sections.push_back(section_at(profile, size * place));
        // The section at 0 stays plain, because a strip joins there.
        if (place > 0) section_vary(sections.back(), piece, random);
    }
    Section last = section_at(profile, size);
    // The upper half of the points is laid flat at z = 0 and the lower half upright at y = 0. What
    // stood out beyond the edge is drawn back to it: y = 3 in the upper half becomes 0, while z =
    // -5 in the lower half stays.
    for (size_t i = 0; i < last.size(); ++i) {
        Vec3& place = last[i].place;
        if (foot)
            place = {size, -1, -1};
        else if (i < last.size() / 2)
            place = {size, std::min(place.y, 0.0f), 0};
        else
            place = {size, 0, std::min(place.z, 0.0f)};
    }
    sections.push_back(last);
    sections_join(piece, sections, NO_CLAMP);
}

// Round a corner at the origin, along two arms of 32 units.
void build_corner(Piece& piece, const Section& profile, uint32_t& random) {
    const bool rough = piece.material == Material::rock || piece.material == Material::torn;
    // Distances from the corner, in along the first arm and out along the second. The 0 must be
    // the middle entry, as `first_arm` is told by the index.
    std::vector<float> distances{32, 12, 0, 12, 32};
    if (rough) distances = {32, 20, 12, 0, 12, 20, 32};
    if (piece.kind == Kind::tread) distances = {32, 0, 32};
    const bool outer = piece.shape == Shape::outer;
    std::vector<Section> sections;
    for (size_t k = 0; k < distances.size(); ++k) {
        const float distance = distances[k];
        Section section = section_at(profile, 0);
        if (k > 0 && k + 1 < distances.size()) section_vary(section, piece, random);
        for (auto& [place, tone] : section) {
            const float across = place.y;
            // A shift along the edge moves the section on its arm. At the corner itself it is
            // dropped, or the two arms would not meet on the diagonal.
            const float along = distance + (distance == 0 ? 0 : place.x);
            const bool first_arm = k < distances.size() / 2;
            // The mitre: a point 3 out of the edge goes to (3, 3) at an outer corner and to (-3,
            // 3) at an inner one. The first arm comes from negative x, the second leaves towards
            // negative y for outer corners and positive y for inner ones.
            if (distance == 0)
                place = {outer ? across : -across, across, place.z};
            else if (first_arm)
                place = {-along, across, place.z};
            else if (outer)
                place = {across, -along, place.z};
            else
                place = {-across, along, place.z};
        }
        sections.push_back(section);
    }
    sections_join(piece, sections, NO_CLAMP);
}

// The rim of a pit, closed at both ends.
void build_under(Piece& piece, const Section& profile, uint32_t& random) {
    std::vector<Section> sections;
    const int steps = section_steps(piece);
    for (int k = 0; k <= steps; ++k) {
        // Only the ends are changed by the limits: they lie 0.3 within the piece. The length is
        // fixed at 64, like that of the one family of this kind.
        const float x = clamp(64 * float(k) / float(steps), 0.3f, 63.7f);
        Section section = section_at(profile, x);
        // At the ends all points fall together into one behind the edge, which closes the piece.
        if (k > 0 && k < steps)
            section_vary(section, piece, random);
        else
            for (Point& point : section) point.place = {x, -1, -1};
        sections.push_back(section);
    }
    sections_join(piece, sections, NO_CLAMP);
}

struct Family {
    Kind kind;
    Shape shape;
    int size;
    // Each gets its own letter, from a on.
    uint32_t variants;
};

// The order of the pack, for one material after the other.
constexpr auto LIP_FAMILIES = std::to_array<Family>({
    {Kind::lip, Shape::strip, 64, 4},
    {Kind::lip, Shape::strip, 32, 4},
    {Kind::lip, Shape::outer, 32, 2},
    {Kind::lip, Shape::inner, 32, 2},
    {Kind::lip, Shape::cap,   32, 2},
});
constexpr auto FOOT_FAMILIES = std::to_array<Family>({
    {Kind::foot,  Shape::strip, 64, 4},
    {Kind::post,  Shape::post,  64, 3},
    {Kind::tread, Shape::strip, 64, 3},
    {Kind::foot,  Shape::strip, 32, 4},
    {Kind::post,  Shape::post,  32, 3},
    {Kind::tread, Shape::strip, 32, 3},
    {Kind::foot,  Shape::outer, 32, 2},
    {Kind::tread, Shape::outer, 32, 1},
    {Kind::foot,  Shape::inner, 32, 2},
    {Kind::tread, Shape::inner, 32, 1},
    {Kind::foot,  Shape::cap,   32, 2},
    {Kind::tread, Shape::cap,   32, 1},
});
constexpr auto UNDER_FAMILIES = std::to_array<Family>({
    {Kind::under, Shape::strip, 64, 4},
});

// "lroc_s64a"
std::string piece_name(const Piece& piece) {
    // In the order of Shape. Three letters are enough to tell "ste" from "sto".
    constexpr auto SHAPES = std::to_array<std::string_view>({"s", "outer", "inner", "cap", "p"});
    const bool sized = piece.shape == Shape::strip || piece.shape == Shape::post;
    return fmt::format("{}{}_{}{}{}", KINDS[size_t(piece.kind)][0],
                       MATERIALS[size_t(piece.material)].substr(0, 3), SHAPES[size_t(piece.shape)],
                       sized ? fmt::to_string(piece.size) : "", char('a' + piece.variant));
}

Piece piece_build(const Profiles& profiles, const Family& family, Material material,
                  uint32_t variant) {
    Piece piece{"", family.kind, material, family.shape, family.size, variant, {}};
    // Needs all the other fields, so it comes after them and before the seed.
    piece.name = piece_name(piece);
    const Section& profile = profiles[size_t(piece.kind)][size_t(material)];
    // The same name gives the same piece in each run, and another name gives another piece.
    uint32_t random = fnv_32(piece.name);
    // Asked first, because the shape of these is `strip` as well.
    if (piece.kind == Kind::under)
        build_under(piece, profile, random);
    else if (piece.shape == Shape::strip)
        build_strip(piece, profile, random);
    else if (piece.shape == Shape::post)
        build_post(piece, profile, random);
    else if (piece.shape == Shape::cap)
        build_cap(piece, profile, random);
    else
        build_corner(piece, profile, random);
    // Where sections meet in a point or an edge.
    std::erase_if(piece.triangles, [](const Triangle& triangle) {
        const auto& [a, b, c] = triangle.corners;
        // The length of the cross product is twice the area, so triangles under 0.005 square units
        // go.
        return length(cross(b.place - a.place, c.place - a.place)) < 0.01f;
    });
    return piece;
}

void piece_bytes(Writer& bytes, const Piece& piece) {
    // Filled up with zeros to 12 bytes. The longest names, such as "lroc_outera", have 11.
    for (size_t i = 0; i < 12; ++i) bytes.uint8(i < piece.name.size() ? piece.name[i] : 0);
    bytes.uint8(piece.kind);
    bytes.uint8(piece.material);
    bytes.uint8(piece.shape);
    bytes.uint8(piece.size);
    bytes.uint32(piece.variant);
    bytes.uint32(piece.triangles.size());
    for (const auto& [corners, bare] : piece.triangles) {
        for (const auto& [place, tone] : corners) {
            // In steps of 1/128 unit: 64 units become 8192. Negative values keep their 16-bit
            // pattern, and there is room for a little less than 256 units either way.
            for (const float value : {place.x, place.y, place.z})
                bytes.uint16(uint16_t(round_to<int16_t>(128 * value)));
            // Tone 1 becomes 128, or 70 on bare steel. A byte holds tones just below 2.
            bytes.uint8(round_to<int>(128 * tone * (bare ? BARE_TONE : 1)));
            bytes.uint8(bare);
        }
    }
}

}  // namespace

std::string trims_pack(const std::string& path) {
    const Profiles profiles = profiles_read(path);
    std::vector<Piece> pieces;
    // Material runs outermost, then family, then variant. This is the order of the pieces in the
    // pack.
    const auto add = [&](const auto& families, std::initializer_list<Material> materials) {
        for (const Material material : materials) {
            for (const Family& family : families) {
                // Straight feet of steel get a fifth variant, e, in both sizes.
                const bool steel_foot = material == Material::steel && family.kind == Kind::foot &&
                                        family.shape == Shape::strip;
                const uint32_t variants = family.variants + (steel_foot ? 1 : 0);
                for (uint32_t variant = 0; variant < variants; ++variant)
                    pieces.push_back(piece_build(profiles, family, material, variant));
            }
        }
    };
    add(LIP_FAMILIES, {Material::rock, Material::steel, Material::stone, Material::torn});
    add(FOOT_FAMILIES, {Material::rock, Material::steel, Material::stone});
    add(UNDER_FAMILIES, {Material::rock, Material::torn});

    std::vector<uint8_t> buffer;
    Writer bytes(buffer);
    for (const char letter : std::string_view("TRM2")) bytes.uint8(letter);
    // 56 lips, 89 pieces for feet, posts and treads, and 8 rims: 153 with the present tables.
    bytes.uint32(pieces.size());
    for (const Piece& piece : pieces) piece_bytes(bytes, piece);
    return {buffer.begin(), buffer.end()};
}
