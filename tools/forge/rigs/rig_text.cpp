/*
 * Writes rigs as lines of text: texture, parts with their vertices, faces, ropes, clips. The rigs
 * are painted together first, and each text then carries the same texture. A rig holds only the
 * right side of a mirrored body, so the list of drawn faces adds the left pictures, and both
 * vertices and faces are written from this list. Vertices get their numbers as they are written,
 * and the faces that follow refer to those numbers, so the order of these steps matters.
 */
#include "rig_text.h"

#include <fmt/format.h>

#include <algorithm>

#include "bodies.h"
#include "clips.h"
#include "painter.h"
#include "parts.h"

namespace {

// One character stands for one palette index, so 10 is written as a. There are 87 of them, and a
// larger index would read past the end.
constexpr std::string_view TEXELS =
    "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ-_.:;<=>!?@$%&()[]{}~^+/|";

std::string texture_text(const Texture& texture) {
    std::string text = fmt::format("tex {}\npal", texture.size);
    for (const uint32_t colour : texture.palette) text += fmt::format(" {:06X}", colour);
    for (size_t i = 0; i < texture.indices.size(); ++i) {
        // The break comes before each row, so the first one also ends the palette line and the
        // last row is ended by the return.
        if (i % size_t(texture.size) == 0) text += "\npx ";
        text += TEXELS[texture.indices[i]];
    }
    return text + "\n";
}

// A face as it is drawn: itself, or its picture on the left side.
struct DrawnFace {
    // Points into the rig's own list, which must not change while the drawn faces are in use.
    const Face* face;
    bool left;
};

std::vector<DrawnFace> drawn_faces(const Rig& rig) {
    std::vector<DrawnFace> drawn;
    for (const Face& face : rig.faces) {
        if (face.hidden) continue;
        drawn.push_back({&face, false});
        if (body_has_twin(rig, rig.bodies[size_t(face.body)])) drawn.push_back({&face, true});
    }
    return drawn;
}

// Numbers of the vertices in the text, -1 before they are written.
struct Numbers {
    // One vertex of the rig can stand in the text twice, once for each side, so each side has its
    // own numbers. The counter is shared and runs on from part to part.
    std::vector<int> right;
    std::vector<int> left;
    int next = 0;
};

std::string vertex_text(const Rig& rig, const Vertex& vertex, bool left, int decimals) {
    std::string text = "v " + place_text(left ? mirrored(vertex.place) : vertex.place, decimals);
    if (vertex.share > 0) {
        const int into = left ? part_across(rig, vertex.into) : vertex.into;
        text += fmt::format(" {} {}", rig.parts[size_t(into)].name, number_text(vertex.share, 2));
    }
    return text + "\n";
}

std::string part_text(const Rig& rig, size_t number, const std::vector<DrawnFace>& drawn,
                      Numbers& numbers, int decimals) {
    const Part& part = rig.parts[number];
    std::string text = fmt::format("part {} {} {}\n", part.name,
                                   part.parent < 0 ? "-" : rig.parts[size_t(part.parent)].name,
                                   place_text(part.pivot, 2));
    for (const auto& [face, left] : drawn) {
        for (const int corner : face->corners) {
            const Vertex& vertex = rig.vertices[size_t(corner)];
            const int owner = left ? part_across(rig, vertex.part) : vertex.part;
            int& known = (left ? numbers.left : numbers.right)[size_t(corner)];
            // A corner is written under the part that owns it, and once only, however many faces
            // share it. A vertex that no drawn face uses never gets into the text.
            if (owner != int(number) || known >= 0) continue;
            known = numbers.next++;
            text += vertex_text(rig, vertex, left, decimals);
        }
    }
    return text;
}

std::string face_text(const DrawnFace& drawn, const Numbers& numbers) {
    const Face& face = *drawn.face;
    const size_t count = face.corners.size();
    std::string text = face.glow ? "f" : "t";
    for (size_t i = 0; i < count; ++i) {
        const size_t k = drawn.left ? count - 1 - i : i;  // a mirror picture winds the other way
        const size_t corner = size_t(face.corners[k]);
        text += fmt::format(" {}", (drawn.left ? numbers.left : numbers.right)[corner]);
        if (face.glow) continue;
        // Takes the same k as the corner, so the left picture shows the same piece of texture as
        // the right.
        text += fmt::format(",{},{}", number_text(face.uv[k].x, 1), number_text(face.uv[k].y, 1));
    }
    // The lamp sets GLOWS beside the colour; the mask leaves the six digits of the colour.
    if (face.glow) text += fmt::format(" *{:06X}", face.glow & 0xFFFFFF);
    return text + "\n";
}

std::string rope_text(const Rope& rope) {
    std::string text = fmt::format("rope {} {} {} {} {} {} {:06X}", rope.chain ? "chain" : "cable",
                                   rope.part, place_text(rope.at, 1), number_text(rope.length, 1),
                                   rope.links, number_text(rope.thick, 1), rope.colour);
    if (!rope.to.empty()) text += fmt::format(" {} {}", rope.to, place_text(rope.end, 1));
    return text + "\n";
}

std::string rig_text(const Rig& rig, const std::string& name, const std::string& texture) {
    float reach = 0;
    for (const Vertex& vertex : rig.vertices) reach = std::max(reach, length(vertex.place));
    // With a furthest vertex 60 from the origin, places get one decimal and moves still two.
    const int place_decimals = reach < 40 ? 2 : 1;  // what stands near the eye needs two
    const int move_decimals = reach < 120 ? 2 : 1;

    std::string text;
    if (rig.joint > 0) text += fmt::format("# joint {}\n", number_text(rig.joint, 2));
    text += fmt::format("smooth {}\n{}", number_text(rig.smooth, 1), texture);
    const std::vector<DrawnFace> drawn = drawn_faces(rig);
    const std::vector<int> none(rig.vertices.size(), -1);
    Numbers numbers{none, none};
    // All parts go before the first face, because face_text needs the numbers of both sides filled
    // in.
    for (size_t i = 0; i < rig.parts.size(); ++i)
        text += part_text(rig, i, drawn, numbers, place_decimals);
    for (const DrawnFace& face : drawn) text += face_text(face, numbers);
    for (const Rope& rope : rig.ropes) text += rope_text(rope);
    for (const Clip& clip : rig.clips) text += clip_text(rig, clip, move_decimals);
    // A rig that goes by another name than its own points to the clips under its own.
    if (name != rig.name) text += fmt::format("clips {}\n", rig.name);
    return text;
}

}  // namespace

std::string number_text(float value, int decimals) {
    std::string text = fmt::format("{:.{}f}", value, decimals);
    // Without this test a whole number would lose its zeros too, and 10 would become 1.
    if (decimals > 0) {
        while (text.ends_with('0')) text.pop_back();
        if (text.ends_with('.')) text.pop_back();
    }
    // Small negative values end up here: -0.001 with two decimals is -0.00, then -0.
    if (text == "-0") return "0";
    if (text.starts_with("0.")) text.erase(0, 1);
    if (text.starts_with("-0.")) text.erase(1, 1);
    return text;
}

std::string place_text(Vec place, int decimals) {
    return fmt::format("{} {} {}", number_text(place.x, decimals), number_text(place.y, decimals),
                       number_text(place.z, decimals));
}

std::vector<std::string> rig_texts(std::vector<NamedRig>& rigs) {
    // Comes first: the texts below read the places in the texture from the painted faces.
    const std::string texture = texture_text(rigs_paint(rigs));
    std::vector<std::string> texts;
    for (const NamedRig& entry : rigs) texts.push_back(rig_text(entry.rig, entry.name, texture));
    return texts;
}
