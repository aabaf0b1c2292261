/*
 * Builds one triangle mesh out of posed rigs and prints it as text. All frames share one face
 * list, so a vertex has the same number in each frame, and whatever drops or renumbers must treat
 * all frames alike. `mesh_add` may run several times to join rigs; `mesh_tidy` then thins the
 * result, and `model_text` writes one frame with the common faces.
 */
#include "mesh.h"

#include <fmt/format.h>

#include <algorithm>
#include <numeric>

#include "base/numbers.h"
#include "base/trig.h"

namespace {

// The mean of the texels under a face, as light adds up.
uint32_t face_colour(const Rig& rig, const RigFace& face) {
    if (face.fill) return *face.fill & 0xffffff;
    constexpr int STEPS = 8;
    std::array<float, 3> sum{};
    float count = 0;
    // Takes 45 evenly spread points, corners and edges among them, with weights that add up to 1.
    // The mean is taken of linear light: half black and half white gives 186 rather than 128.
    for (int i = 0; i <= STEPS; ++i) {
        for (int j = 0; i + j <= STEPS; ++j) {
            const float b = float(i) / STEPS, c = float(j) / STEPS, a = 1 - b - c;
            const auto& [p, q, r] = face.uv;
            const int side = int(rig.tex_size);
            const int x = remainder_of(floor_to<int>(p.u * a + q.u * b + r.u * c), side);
            const int y = remainder_of(floor_to<int>(p.v * a + q.v * b + r.v * c), side);
            const uint32_t texel = rig.texels[size_t(y * side + x)];
            for (size_t k = 0; k < 3; ++k)
                sum[k] += power(float(texel >> (16 - 8 * k) & 255) / 255, 2.2f);
            ++count;
        }
    }
    uint32_t colour = 0;
    for (const float part : sum)
        colour = colour << 8 | round_to<uint32_t>(power(part / count, 1 / 2.2f) * 255);
    return colour;
}

bool part_is_hand(const Rig& rig, size_t part) {
    const std::string& name = rig.parts[part].name;
    return name == "index" || name.starts_with("hand");
}

// The cross product's length is twice the area, so the limit of 0.001 in `mesh_tidy` stands for an
// area of 0.0005.
float face_size(const std::vector<Vec3>& places, const MeshFace& face) {
    const Vec3 a = places[face.vertex[0]];
    return length(cross(places[face.vertex[1]] - a, places[face.vertex[2]] - a));
}

// Vertices that faces join are one piece; each gets the number of its piece's first one.
std::vector<size_t> pieces_of(const Mesh& mesh) {
    std::vector<size_t> piece(mesh.frames[0].size());
    std::iota(piece.begin(), piece.end(), 0);
    auto root = [&](size_t v) {
        while (piece[v] != v) v = piece[v] = piece[piece[v]];
        return v;
    };
    for (const MeshFace& face : mesh.faces) {
        for (const size_t v : face.vertex) {
            // The lower root takes over the higher one, so a root is the lowest vertex of its
            // piece. Faces 0 1 2 and 2 3 4 share vertex 2, and all five end with 0.
            const auto [low, high] = std::minmax({root(v), root(face.vertex[0])});
            piece[high] = low;
        }
    }
    for (size_t v = 0; v < piece.size(); ++v) piece[v] = root(v);
    return piece;
}

void smallest_pieces_drop(Mesh& mesh, size_t most_faces) {
    struct Piece {
        float area = 0;
        size_t faces = 0;
        bool dropped = false;
    };
    const std::vector<size_t> piece = pieces_of(mesh);
    std::vector<Piece> pieces(piece.size());
    for (const MeshFace& face : mesh.faces) {
        pieces[piece[face.vertex[0]]].area += face_size(mesh.frames[0], face);
        ++pieces[piece[face.vertex[0]]].faces;
    }
    std::vector<size_t> order(pieces.size());
    std::iota(order.begin(), order.end(), 0);
    // Entries that are no piece's first vertex have no area and no faces; dropping them takes
    // nothing off `left`. Pieces go whole: with 50, 180 and 970 faces in order of area and a limit
    // of 1000, the first two go and 970 stay.
    std::ranges::stable_sort(order, {}, [&](size_t i) { return pieces[i].area; });
    size_t left = mesh.faces.size();
    for (const size_t i : order) {
        if (left <= most_faces) break;
        left -= pieces[i].faces;
        pieces[i].dropped = true;
    }
    std::erase_if(mesh.faces,
                  [&](const MeshFace& face) { return pieces[piece[face.vertex[0]]].dropped; });
}

void bare_vertices_drop(Mesh& mesh) {
    constexpr size_t NONE = -1;
    std::vector<size_t> number(mesh.frames[0].size(), NONE);
    for (const MeshFace& face : mesh.faces)
        for (const size_t v : face.vertex) number[v] = 0;
    size_t next = 0;
    for (size_t v = 0; v < number.size(); ++v) {
        if (number[v] == NONE) continue;
        // `next` never runs ahead of `v`, so moving places down in the same vector overwrites none
        // that is still to be read.
        for (std::vector<Vec3>& places : mesh.frames) places[next] = places[v];
        number[v] = next++;
    }
    for (std::vector<Vec3>& places : mesh.frames) places.resize(next);
    for (MeshFace& face : mesh.faces)
        for (size_t& v : face.vertex) v = number[v];
}

// A colour of digits alone would be read as the number of a corner.
std::string colour_text(uint32_t colour) {
    std::string text = fmt::format("{:06X}", colour);
    const bool digits = text.find_first_of("ABCDEF") == text.npos;
    // 012345 reads as 12345 and becomes 01234A, while 808080 is above the limit and stays.
    if (digits && std::stoi(text) <= 65535) text.back() = 'A';
    return text;
}

}  // namespace

void mesh_add(Mesh& mesh, const Rig& rig, const std::vector<MeshPose>& poses, bool with_hands) {
    mesh.frames.resize(poses.size());
    const size_t first = mesh.frames[0].size();
    std::vector<Vec3> places, normals;
    for (size_t i = 0; i < poses.size(); ++i) {
        rig_skin_vertices(rig, poses[i].layers, {}, places, normals);
        for (const Vec3 place : places) mesh.frames[i].push_back(poses[i].seat * place);
    }
    for (const RigFace& face : rig.faces) {
        const auto [a, b, c] = face.vertex;
        // Decided by the first corner alone. The vertices of a skipped hand stay until
        // `mesh_tidy`, so adding `first` is enough to number the corners.
        if (!with_hands && part_is_hand(rig, rig.bindings[a].a)) continue;
        mesh.faces.push_back({
            {first + a, first + b, first + c},
            face_colour(rig, face)
        });
    }
}

void mesh_tidy(Mesh& mesh, size_t most_faces) {
    // A face that collapses in one frame goes from all. These go first, so they neither count
    // against the limit nor join pieces; vertices come last, since the steps before leave bare
    // ones.
    for (const std::vector<Vec3>& places : mesh.frames)
        std::erase_if(mesh.faces,
                      [&](const MeshFace& face) { return face_size(places, face) < 0.001f; });
    smallest_pieces_drop(mesh, most_faces);
    bare_vertices_drop(mesh);
}

std::string model_text(const Mesh& mesh, size_t frame) {
    std::string text = "# vantrell model\n";
    for (const Vec3 p : mesh.frames[frame])
        text += fmt::format("v {:.2f} {:.2f} {:.2f}\n", p.x, p.y, p.z);
    for (const MeshFace& face : mesh.faces)
        text += fmt::format("f {} {}\n", fmt::join(face.vertex, " "), colour_text(face.colour));
    return text;
}
