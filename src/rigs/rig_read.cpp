/*
 * Reads the line-based text of a rig and builds from it what drawing and posing need. Each line
 * goes by its first word to a reader that adds to one shared `Reading`, and the first fault ends
 * the work. Many lines lean on earlier ones: vertices join the latest part, keys the latest track,
 * tracks the latest clip, and pixels need the palette and texture size. After the last line the
 * rig is checked as a whole, faces without area are dropped, and then normals, sizes, part centres
 * and named parts are derived.
 */
#include <fmt/format.h>

#include <algorithm>
#include <span>

#include "base/numbers.h"
#include "base/text.h"
#include "base/trig.h"
#include "rigs/rig.h"

namespace {

// A binding keeps its parts as `uint8_t`, so this must not exceed 256.
constexpr size_t MOST_PARTS = 250;
// Faces refer to vertices by `uint16_t`; the last index allowed here is 65534.
constexpr size_t MOST_VERTICES = 65535;
// Corner indices are `uint16_t` as well, and 65536 corners use indices 0 to 65535.
constexpr size_t MOST_CORNERS = 65536;
// One colour for each character in `TEXELS`; the two must change together.
constexpr size_t MOST_COLOURS = 87;
constexpr size_t MOST_ROPES = 64;
constexpr size_t MOST_PLATES = 16;  // a machine keeps the health of each

// The place of a character is its palette index: '0' is the first colour, 'a' is index 10.
constexpr std::string_view TEXELS =
    "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_.:;<=>!?@$%&()[]{}~^+/|";

using Words = std::span<const std::string_view>;

// What the line readers share. Palette and smoothing serve only while reading and are not kept in
// the rig.
struct Reading {
    Rig rig;
    std::vector<uint32_t> palette;
    float smoothing = 40;  // degrees
};

// What is wrong with a line, empty when nothing is.
using Fault = std::string_view;

std::optional<float> real(std::string_view word) {
    return text_number<float>(word);
}

// Hexadecimal, with a leading star for glow: "*ff8000" becomes 0x01ff8000. The mask drops higher
// digits, so the glow bit can come from the star alone.
std::optional<uint32_t> colour(std::string_view word) {
    const bool glows = word.starts_with('*');
    const auto value = text_number<uint32_t>(word.substr(glows), 16);
    if (!value) return {};
    return (*value & 0xffffff) | (glows ? GLOW_BIT : 0);
}

// Up to N numbers among the words; others are passed over. `count` tells how many there were.
template <size_t N>
struct Reals {
    std::array<float, N> values{};
    size_t count = 0;

    explicit Reals(Words words) {
        for (const std::string_view word : words) {
            const auto value = real(word);
            if (!value) continue;
            if (count < N) values[count] = *value;
            // Counts on past N, so a caller that compares the count also notices too many numbers.
            ++count;
        }
    }
};

// Needs at least three words; callers check that beforehand.
std::optional<Vec3> place(Words words) {
    const auto x = real(words[0]), y = real(words[1]), z = real(words[2]);
    if (!x || !y || !z) return {};
    return Vec3{*x, *y, *z};
}

// Holds for the whole rig wherever it stands, since normals are made after the last line; a later
// one replaces it.
Fault smooth_read(Reading& in, Words words) {
    const auto angle = words.empty() ? std::nullopt : real(words[0]);
    if (!angle) return "bad angle";
    in.smoothing = *angle;
    return {};
}

Fault tex_read(Reading& in, Words words) {
    const auto size = words.empty() ? std::nullopt : text_number<size_t>(words[0]);
    // A power of two shares no bit with the number below it: 64 & 63 is 0, but 48 & 47 is 32.
    if (!size || *size == 0 || *size > 256 || (*size & (*size - 1)) != 0)
        return "texture size must be a power of two up to 256";
    in.rig.tex_size = *size;
    return {};
}

// Several lines add up to one palette, so the limit is tested on the sum.
Fault pal_read(Reading& in, Words words) {
    for (const std::string_view word : words) {
        const auto value = colour(word);
        if (!value) return "bad colour";
        in.palette.push_back(*value);
    }
    return in.palette.size() > MOST_COLOURS ? "too many palette colours" : Fault{};
}

// The reverse of `TEXELS`. Characters outside it get 255, which is beyond the largest palette, so
// `px_read` refuses them with the same test as unused colours.
constexpr std::array<uint8_t, 256> TEXEL_NUMBERS = [] {
    std::array<uint8_t, 256> numbers{};
    numbers.fill(255);
    for (size_t i = 0; i < TEXELS.size(); ++i) numbers[uint8_t(TEXELS[i])] = uint8_t(i);
    return numbers;
}();

// Rows are appended from first to last, and `whole_fault` checks that there were enough. Colours
// are looked up at once, so texture size and palette must come before.
Fault px_read(Reading& in, Words words) {
    const std::string_view row = words.empty() ? std::string_view{} : words[0];
    if (row.size() != in.rig.tex_size) return "a pixel row must be as wide as the texture";
    for (const char texel : row) {
        const size_t number = TEXEL_NUMBERS[uint8_t(texel)];
        if (number >= in.palette.size()) return "pixel outside the palette";
        in.rig.texels.push_back(in.palette[number]);
    }
    return {};
}

Fault part_read(Reading& in, Words words) {
    if (words.size() < 2) return "part needs a name and a parent";
    const Reals<3> pivot(words.subspan(2));
    const bool known = rig_part(in.rig, words[0]).has_value();
    // Names must be unique, because `rig_part` finds the first match and tracks, vertices and
    // ropes refer to parts by name.
    if (pivot.count != 3 || known || in.rig.parts.size() == MOST_PARTS)
        return "bad pivot or repeated part";
    // Looked up before the new part is added, which keeps parents ahead of their children and
    // rules out loops. Posing in a single pass relies on this.
    const auto parent = rig_part(in.rig, words[1]);
    if (!parent && words[1] != "-") return "parent is not defined yet";
    const auto [x, y, z] = pivot.values;
    in.rig.parts.push_back({
        parent, std::string(words[0]), {x, y, z}
    });
    return {};
}

Fault vertex_read(Reading& in, Words words) {
    const auto position = words.size() < 3 ? std::nullopt : place(words);
    if (!position || in.rig.parts.empty() || in.rig.positions.size() == MOST_VERTICES)
        return "bad vertex";
    // Vertices belong to the part defined last. The cast loses nothing, given `MOST_PARTS`.
    const auto part = uint8_t(in.rig.parts.size() - 1);
    RigBinding binding{part, part, 0};
    // A second part and its share may follow: after the part "hand", "v 0 1 0 arm 0.25" moves
    // three quarters with the hand and a quarter with the arm.
    if (words.size() >= 5) {
        const auto second = rig_part(in.rig, words[3]);
        if (!second) return "unknown part";
        const auto weight = real(words[4]);
        if (!weight) return "bad weight";
        binding.b = uint8_t(*second);
        binding.weight = clamp(*weight, 0, 1);
    }
    in.rig.positions.push_back(*position);
    in.rig.bindings.push_back(binding);
    return {};
}

struct Corner {
    uint16_t vertex = 0;
    TexelSpot uv{};
};

// A polygon as a fan of triangles.
void fan_add(Rig& rig, std::span<const Corner> corners, std::optional<uint32_t> fill) {
    // Corners 0 1 2 3 give the triangles 0 1 2 and 0 2 3, with the winding kept. The corner
    // indices stay zero until `corners_smooth` fills them.
    for (size_t k = 2; k < corners.size(); ++k) {
        const Corner &a = corners[0], &b = corners[k - 1], &c = corners[k];
        rig.faces.push_back({
            fill, {a.uv,      b.uv, c.uv},
             {a.vertex,     b.vertex, c.vertex},
             {}
        });
    }
}

// The last word is the colour, those before it vertex indices counted from 0 over the whole rig:
// "f 0 1 2 3 ff8000" makes two triangles. Words that are no index are passed over, but an index
// not yet defined is a fault.
Fault face_read(Reading& in, Words words) {
    if (words.empty()) return "bad face";
    const auto fill = colour(words.back());
    if (!fill) return "bad colour";
    std::vector<Corner> corners;
    for (const std::string_view word : words.first(words.size() - 1)) {
        const auto vertex = text_number<uint16_t>(word);
        if (!vertex) continue;
        if (*vertex >= in.rig.positions.size()) return "bad face";
        corners.push_back({*vertex, {}});
    }
    if (corners.size() < 3) return "bad face";
    fan_add(in.rig, corners, fill);
    return {};
}

// "12,3.5,8" is vertex 12 at u 3.5, v 8. Anything after a third comma is ignored.
std::optional<Corner> corner(std::string_view word, size_t vertices) {
    const size_t first = word.find(','), second = word.find(',', first + 1);
    if (first == word.npos || second == word.npos) return {};
    const size_t end = word.find(',', second + 1);
    const auto vertex = text_number<uint16_t>(word.substr(0, first));
    const auto u = real(word.substr(first + 1, second - first - 1));
    const auto v = real(word.substr(second + 1, end == word.npos ? end : end - second - 1));
    if (!vertex || *vertex >= vertices || !u || !v) return {};
    return Corner{
        *vertex, {*u, *v}
    };
}

Fault textured_read(Reading& in, Words words) {
    constexpr Fault FAULT = "a textured face is index,u,v per corner";
    std::vector<Corner> corners;
    for (const std::string_view word : words) {
        const auto read = corner(word, in.rig.positions.size());
        if (!read) return FAULT;
        corners.push_back(*read);
    }
    if (corners.size() < 3) return FAULT;
    // The missing fill is what marks these faces as textured.
    fan_add(in.rig, corners, {});
    return {};
}

// Opens a clip, to which the stride, event, track and key lines after it belong. Any last word but
// "loop" gives a clip that plays once.
Fault clip_read(Reading& in, Words words) {
    if (words.size() != 4) return "clip needs name, fps, frames, loop|once";
    const auto fps = real(words[1]);
    if (!fps || *fps <= 0) return "bad fps";
    const auto frames = text_number<size_t>(words[2]);
    if (!frames || *frames == 0) return "bad frames";
    in.rig.clips.push_back({.name = std::string(words[0]),
                            .frames = *frames,
                            .fps = *fps,
                            .looping = words[3] == "loop"});
    return {};
}

Fault stride_read(Reading& in, Words words) {
    const auto stride = words.empty() ? std::nullopt : real(words[0]);
    if (in.rig.clips.empty() || !stride) return "bad stride";
    in.rig.clips.back().stride = *stride;
    return {};
}

Fault event_read(Reading& in, Words words) {
    if (in.rig.clips.empty() || words.size() != 2) return "bad event";
    const auto time = real(words[0]);
    if (!time) return "bad event time";
    in.rig.clips.back().events.push_back({*time, std::string(words[1])});
    return {};
}

// Starts without keys; the key lines that follow fill it. Should a clip name a part twice, the
// later track wins when the clip is blended.
Fault track_read(Reading& in, Words words) {
    const auto part = words.empty() ? std::nullopt : rig_part(in.rig, words[0]);
    if (!part) return "unknown part";
    if (in.rig.clips.empty()) return "track outside a clip";
    in.rig.clips.back().tracks.push_back({.part = *part});
    return {};
}

// With four numbers the translation stays zero. Rotations are scaled to length 1, so "0 0 0 2" is
// stored as 0 0 0 1; those shorter than 0.5 are refused, which also keeps the division away from
// zero.
Fault key_read(Reading& in, Words words) {
    const Reals<7> key(words);
    std::vector<RigClip>& clips = in.rig.clips;
    if (clips.empty() || clips.back().tracks.empty() || (key.count != 4 && key.count != 7))
        return "a key is qx qy qz qw [tx ty tz]";
    const auto [x, y, z, w, tx, ty, tz] = key.values;
    const float size = std::sqrt(x * x + y * y + z * z + w * w);
    if (size < 0.5f) return "quaternion is not a rotation";
    const Quat rotation{x / size, y / size, z / size, w / size};
    clips.back().tracks.back().keys.push_back({
        rotation, {tx, ty, tz}
    });
    return {};
}

// Stricter than `colour`: exactly six characters after an optional star, the first of them no plus
// sign, so neither "fff" nor "+12345" passes.
std::optional<uint32_t> rope_colour(std::string_view word) {
    const size_t digits = word.size() - word.starts_with('*');
    return digits == 6 && word[word.size() - 6] != '+' ? colour(word) : std::nullopt;
}

// Nine words make a rope that hangs free, thirteen one with a fixed end. In "chain hook 0 2 0 3 12
// 0.1 808080" the anchor is 0 2 0, the length 3, with 12 links of thickness 0.1.
Fault rope_read(Reading& in, Words words) {
    if (words.size() < 9) return "rope needs chain|cable PART X Y Z LENGTH LINKS THICK COLOR";
    if (words[0] != "chain" && words[0] != "cable") return "a rope is a chain or a cable";
    const auto part = rig_part(in.rig, words[1]);
    if (!part) return "unknown rope part";
    const auto anchor = place(words.subspan(2));
    const auto length = real(words[5]), thickness = real(words[7]);
    const auto links = text_number<size_t>(words[6]);
    const auto shade = rope_colour(words[8]);
    // Each value is tested for presence before it is dereferenced, so the order within each pair
    // matters.
    if (!anchor || !length || *length <= 0 || !thickness || *thickness <= 0 || !links ||
        *links < 1 || *links > 64 || !shade)
        return "bad rope numbers";
    RigRope rope{.part = *part,
                 .links = *links,
                 .anchor = *anchor,
                 .length = *length,
                 .thickness = *thickness,
                 .colour = *shade,
                 .chain = words[0] == "chain"};
    if (words.size() == 13) {
        const auto end_part = rig_part(in.rig, words[9]);
        if (!end_part) return "unknown rope end part";
        const auto end = place(words.subspan(10));
        if (!end) return "bad rope end";
        rope.end = RigRopeEnd{*end_part, *end};
    } else if (words.size() != 9) {
        return "a rope end is PART2 X2 Y2 Z2";
    }
    if (in.rig.ropes.size() == MOST_ROPES) return "more than 64 ropes";
    in.rig.ropes.push_back(rope);
    return {};
}

struct Keyword {
    std::string_view name;
    Fault (*read)(Reading& in, Words words);
};
constexpr Keyword KEYWORDS[] = {
    {"k",      key_read     }, // nearly all lines are keys
    {"v",      vertex_read  },
    {"t",      textured_read},
    {"f",      face_read    },
    {"px",     px_read      },
    {"track",  track_read   },
    {"pal",    pal_read     },
    {"tex",    tex_read     },
    {"part",   part_read    },
    {"clip",   clip_read    },
    {"rope",   rope_read    },
    {"event",  event_read   },
    {"stride", stride_read  },
    {"smooth", smooth_read  },
};

Fault line_read(Reading& in, Words words) {
    // Blank lines and those whose first word begins with '#' are skipped; a '#' further on is an
    // ordinary word.
    if (words.empty() || words[0].starts_with('#')) return {};
    for (const Keyword& keyword : KEYWORDS)
        if (keyword.name == words[0]) return keyword.read(in, words.subspan(1));
    return "unknown line";
}

// Checks what can be judged only after the last line, and returns an empty string when all is
// well.
std::string whole_fault(const Rig& rig) {
    for (const RigClip& clip : rig.clips) {
        for (const RigTrack& track : clip.tracks) {
            // A clip of 12 frames takes tracks of 1 or 12 keys. `track_at` relies on it, as it
            // takes the length of a track from its keys and not from `frames`.
            if (track.keys.size() == 1 || track.keys.size() == clip.frames) continue;
            return fmt::format("clip {}: part {} has {} keys of {}", clip.name,
                               rig.parts[track.part].name, track.keys.size(), clip.frames);
        }
    }
    if (rig.positions.empty() || rig.faces.empty()) return "no geometry";
    // A size of 64 needs 4096 colours; a rig without a texture passes as 0 and 0.
    if (rig.texels.size() != rig.tex_size * rig.tex_size)
        return fmt::format("texture has {} pixels, expected {} rows", rig.texels.size(),
                           rig.tex_size);
    const bool textured =
        std::ranges::any_of(rig.faces, [](const RigFace& face) { return !face.fill; });
    return textured && rig.tex_size == 0 ? "textured faces without a texture" : "";
}

// The cross product of two edges points along the face's normal and is twice its area long: legs
// of 2 and 3 at a right angle give 6.
Vec3 face_area(const Rig& rig, const RigFace& face) {
    const Vec3 a = rig.positions[face.vertex[0]];
    return cross(rig.positions[face.vertex[1]] - a, rig.positions[face.vertex[2]] - a);
}

// Vertices at the same place and on the same part share their normals, whatever the text calls
// them.
std::vector<uint32_t> vertex_groups(const Rig& rig) {
    struct Spot {
        int64_t x, y, z;
        uint8_t part;
        auto operator<=>(const Spot&) const = default;
    };
    const size_t count = rig.positions.size();
    std::vector<std::pair<Spot, uint32_t>> sorted;
    for (size_t i = 0; i < count; ++i) {
        // Rounds places to a grid of 0.005 units: x of 1.000 and 1.001 both fall on 200, while
        // 1.004 falls on 201. Near neighbours across a cell border thus stay apart.
        const Vec3 p = rig.positions[i] * 200;
        sorted.push_back({
            {round_to<int64_t>(p.x), round_to<int64_t>(p.y), round_to<int64_t>(p.z),
             rig.bindings[i].a},
            uint32_t(i)
        });
    }
    // Brings equal spots together, so that one pass can number the groups from 0 without gaps.
    std::ranges::sort(sorted);
    std::vector<uint32_t> groups(count);
    uint32_t group = 0;
    for (size_t i = 0; i < count; ++i) {
        if (i > 0 && sorted[i].first != sorted[i - 1].first) ++group;
        groups[sorted[i].second] = group;
    }
    return groups;
}

// The faces round each group of vertices, in their order.
struct Rounds {
    std::vector<uint32_t> groups;  // by vertex
    std::vector<uint32_t> first;   // by group: its first entry of `faces`
    std::vector<uint32_t> faces;
};

Rounds faces_round(const Rig& rig) {
    Rounds rounds{.groups = vertex_groups(rig), .first = {}, .faces = {}};
    // There are at most as many groups as vertices; the extra entry marks the end of the last
    // group.
    rounds.first.resize(rig.positions.size() + 1);
    for (const RigFace& face : rig.faces)
        for (const uint16_t vertex : face.vertex) ++rounds.first[rounds.groups[vertex] + 1];
    for (size_t i = 1; i < rounds.first.size(); ++i) rounds.first[i] += rounds.first[i - 1];
    // A copy that moves on as entries are written, while `first` must keep the starts.
    std::vector<uint32_t> next = rounds.first;
    rounds.faces.resize(rounds.first.back());
    for (size_t i = 0; i < rig.faces.size(); ++i)
        for (const uint16_t vertex : rig.faces[i].vertex)
            rounds.faces[next[rounds.groups[vertex]]++] = uint32_t(i);
    return rounds;
}

// Corners with nearly the same normal are one; each vertex keeps a chain of its own.
struct CornerShare {
    struct Known {
        std::array<int32_t, 3> normal;
        uint32_t corner;
        uint32_t next;
    };
    static constexpr uint32_t NONE = ~0u;

    std::vector<uint32_t> first;  // by vertex
    std::vector<Known> known;
};

uint32_t corner_shared(Rig& rig, CornerShare& share, uint16_t vertex, Vec3 normal) {
    // Compared in steps of 0.002, so that small rounding differences make no extra corners. The
    // first normal met is the one kept.
    const std::array<int32_t, 3> rounded{round_to<int32_t>(normal.x * 500),
                                         round_to<int32_t>(normal.y * 500),
                                         round_to<int32_t>(normal.z * 500)};
    for (uint32_t i = share.first[vertex]; i != CornerShare::NONE; i = share.known[i].next)
        if (share.known[i].normal == rounded) return share.known[i].corner;
    const auto corner = uint32_t(rig.corners.size());
    share.known.push_back({rounded, corner, share.first[vertex]});
    share.first[vertex] = uint32_t(share.known.size() - 1);
    rig.corners.push_back({normal, vertex});
    return corner;
}

// Faces that meet at less than the smoothing angle shade as one surface, and large ones count more.
void corners_smooth(Rig& rig, float smoothing) {
    // Faces without area must be gone by now, as their normals would divide by zero.
    const Rounds rounds = faces_round(rig);
    std::vector<Vec3> areas, normals;
    for (const RigFace& face : rig.faces) {
        areas.push_back(face_area(rig, face));
        normals.push_back(areas.back() * (1 / length(areas.back())));
    }
    const float threshold = cosine(smoothing * (PI / 180));
    CornerShare share;
    share.first.resize(rig.positions.size(), CornerShare::NONE);
    for (size_t f = 0; f < rig.faces.size(); ++f) {
        for (size_t k = 0; k < 3; ++k) {
            const uint16_t vertex = rig.faces[f].vertex[k];
            const uint32_t group = rounds.groups[vertex];
            Vec3 sum{};
            for (uint32_t i = rounds.first[group]; i < rounds.first[group + 1]; ++i) {
                const uint32_t g = rounds.faces[i];
                // Judged from face f, not along a chain. At 40 degrees, with three faces each
                // tilted 30 from the last, the first takes in the second but not the third, and
                // the middle one takes in both. Face f itself counts even if rounding puts its dot
                // product below the threshold.
                if (g == f || dot(normals[g], normals[f]) >= threshold) sum += areas[g];
            }
            const float size = length(sum);
            // Where the areas cancel out there is no direction to scale, so the face's own normal
            // is used.
            const Vec3 normal = size > 1e-6f ? sum * (1 / size) : normals[f];
            // The cast may wrap when there are too many corners; `rig_read` refuses such a rig
            // afterwards.
            rig.faces[f].corner[k] = uint16_t(corner_shared(rig, share, vertex, normal));
        }
    }
}

// Measured at rest. Height is the highest y above zero, and stays 0 if no vertex lies above it.
void sizes_measure(Rig& rig) {
    for (const Vec3 p : rig.positions) {
        rig.radius = std::max(rig.radius, length(p));
        rig.height = std::max(rig.height, p.y);
    }
}

// Takes the middle of the bounding box, not the mean of the vertices, so dense detail on one side
// does not shift it. A vertex counts for its first part alone, even when it is shared.
void centres_find(Rig& rig) {
    struct Bounds {
        Vec3 low{INFINITY, INFINITY, INFINITY};
        Vec3 high{-INFINITY, -INFINITY, -INFINITY};
    };
    std::vector<Bounds> bounds(rig.parts.size());
    for (size_t i = 0; i < rig.positions.size(); ++i) {
        const Vec3 p = rig.positions[i];
        auto& [low, high] = bounds[rig.bindings[i].a];
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    for (size_t i = 0; i < rig.parts.size(); ++i) {
        const auto [low, high] = bounds[i];
        // Bounds that no vertex has touched are still inverted, infinity over minus infinity; such
        // a part falls back to its pivot.
        const bool bare = low.x > high.x;
        rig.part_centres.push_back(bare ? rig.parts[i].pivot : (low + high) * 0.5f);
    }
}

void named_parts_find(Rig& rig) {
    rig.body_part = rig_part(rig, "body");
    rig.head_part = rig_part(rig, "head");
    if (!rig.head_part) rig.head_part = rig_part(rig, "eye");
    // The number of plates found so far is the next number sought, so the search ends at the first
    // gap: with plate0, plate1 and plate3, two are listed.
    while (const auto plate = rig_part(rig, fmt::format("plate{}", rig.plates.size())))
        rig.plates.push_back(*plate);
}

}  // namespace

std::optional<size_t> rig_part(const Rig& rig, std::string_view name) {
    const auto found = std::ranges::find(rig.parts, name, &RigPart::name);
    if (found == rig.parts.end()) return {};
    return size_t(found - rig.parts.begin());
}

// Climbs from parent to parent, starting with the part itself. It ends because parents have lower
// indices; `part` must be a valid index.
bool rig_part_hangs_on(const Rig& rig, size_t part, size_t carrier) {
    std::optional<size_t> at = part;
    while (at && *at != carrier) at = rig.parts[*at].parent;
    return at.has_value();
}

std::expected<Rig, std::string> rig_read(std::string_view text) {
    Reading in;
    std::vector<std::string_view> words;
    for (size_t number = 1; !text.empty(); ++number) {
        const size_t end = text.find('\n');
        std::string_view line = text.substr(0, end);
        // The last line may lack a newline, and then the rest of the text is taken.
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
        if (line.ends_with('\r')) line.remove_suffix(1);
        // The words are views into `text`, renewed for each line; names are copied into the rig,
        // so it does not depend on the text afterwards.
        words.clear();
        for (std::string_view rest = line; !rest.empty();)
            if (const auto word = text_take_word(rest); !word.empty()) words.push_back(word);
        const Fault fault = line_read(in, words);
        if (!fault.empty())
            return std::unexpected(fmt::format("line {}: {}: {}", number, line, fault));
    }

    Rig& rig = in.rig;
    // Comes before the derived data, whose steps count on geometry being there.
    if (std::string fault = whole_fault(rig); !fault.empty()) return std::unexpected(fault);
    // Slivers have no usable normal, and `corners_smooth` divides by the length of this vector.
    std::erase_if(rig.faces,
                  [&](const RigFace& face) { return length(face_area(rig, face)) <= 1e-6f; });
    corners_smooth(rig, in.smoothing);
    if (rig.corners.size() > MOST_CORNERS)
        return std::unexpected(
            fmt::format("{} corners, at most {}", rig.corners.size(), MOST_CORNERS));
    sizes_measure(rig);
    centres_find(rig);
    named_parts_find(rig);
    if (rig.plates.size() > MOST_PLATES)
        return std::unexpected(
            fmt::format("{} plates, at most {}", rig.plates.size(), MOST_PLATES));
    // `rig` is a reference into `in`, so without the move the whole rig would be copied.
    return std::move(rig);
}
