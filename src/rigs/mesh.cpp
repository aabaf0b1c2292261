/*
 * Parses text into models of flat triangles. Vertices and faces are gathered line by line; faces
 * are checked only when the whole text is read, and the sizes and outermost vertices then come
 * from the vertices. The embedded models are read in parallel on the first request and kept, in
 * the order of the embedded files, for the rest of the process.
 */
#include "rigs/mesh.h"

#include <algorithm>

#include "base/embedded.h"
#include "base/parallel.h"
#include "base/text.h"

namespace {

// Faces hold 16-bit indices, so every vertex kept must have one that fits.
constexpr size_t MOST_VERTICES = 65535;
constexpr uint32_t PLAIN = 0x808080;  // of a face without a colour

void vertex_read(Model& model, std::span<const std::string_view> words) {
    if (words.size() < 3 || model.vertices.size() == MOST_VERTICES) return;
    const auto x = text_number<float>(words[0]), y = text_number<float>(words[1]);
    const auto z = text_number<float>(words[2]);
    if (x && y && z) model.vertices.push_back({*x, *y, *z});
}

// Corners and colour, in any order: what is no number of a corner may be a colour.
void face_read(Model& model, std::span<const std::string_view> words) {
    std::vector<uint16_t> corners;
    uint32_t colour = PLAIN;
    for (const std::string_view word : words) {
        if (const auto corner = text_number<uint16_t>(word))
            corners.push_back(*corner);
        else if (const auto value = text_number<uint32_t>(word, 16))
            colour = *value & 0xffffff;
    }
    // A fan round the first corner: 4 5 6 7 gives 4 5 6 and 4 6 7. Fewer than three corners give
    // no face.
    for (size_t k = 2; k < corners.size(); ++k)
        model.faces.push_back({
            colour, {          },
             { corners[0], corners[k - 1], corners[k]}
        });
}

// False when the face names missing vertices or has no area.
bool face_finish(const Model& model, ModelFace& face) {
    const size_t count = model.vertices.size();
    const auto [a, b, c] = face.vertex;
    if (a >= count || b >= count || c >= count) return false;
    const Vec3 first = model.vertices[a];
    // At right angles to the face, and as long as twice its area, so one product serves both the
    // test and the normal.
    const Vec3 area = cross(model.vertices[b] - first, model.vertices[c] - first);
    const float size = length(area);
    if (size < 1e-6f) return false;
    face.normal = area * (1 / size);
    return true;
}

void extremes_find(Model& model) {
    auto known = [&](Vec3 p) {
        return std::ranges::any_of(model.extremes, [&](Vec3 q) {
            return std::abs(p.x - q.x) < 0.01f && std::abs(p.y - q.y) < 0.01f &&
                   std::abs(p.z - q.z) < 0.01f;
        });
    };
    // The three base-3 digits of i, less 1, are the direction: 5 is 0 1 2 and gives -1, 0, 1.
    for (int i = 0; i < 27; ++i) {
        if (i == 13) continue;  // no direction at all
        const Vec3 toward{float(i / 9 - 1), float(i / 3 % 3 - 1), float(i % 3 - 1)};
        const Vec3 direction = toward * (1 / length(toward));
        const Vec3 farthest =
            std::ranges::max(model.vertices, {}, [&](Vec3 p) { return dot(p, direction); });
        // One vertex is often the farthest in several directions.
        if (!known(farthest)) model.extremes.push_back(farthest);
    }
}

std::vector<Model> models_load_all() {
    const std::span<const EmbeddedFile> files = embedded_files("models");
    std::vector<Model> models(files.size());
    // Each task writes only its own slot, so no lock is needed.
    parallel_for(files.size(), [&](size_t i) { models[i] = model_read(files[i].bytes); });
    return models;
}

}  // namespace

Model model_read(std::string_view text) {
    Model model;
    for (const std::string_view line : text_lines(text)) {
        const std::vector<std::string_view> words = text_words(line);
        if (words.empty()) continue;
        if (words[0] == "v") vertex_read(model, std::span(words).subspan(1));
        if (words[0] == "f") face_read(model, std::span(words).subspan(1));
    }
    // Waits for the last line, as a face may stand before its vertices. The test also sets the
    // normal.
    std::erase_if(model.faces, [&](ModelFace& face) { return !face_finish(model, face); });
    for (const Vec3 p : model.vertices) {
        model.radius = std::max(model.radius, length(p));
        model.height = std::max(model.height, p.y);
    }
    // The search for a maximum needs at least one vertex.
    if (!model.vertices.empty()) extremes_find(model);
    return model;
}

std::span<const Model> models_shared() {
    static const std::vector<Model> models = models_load_all();
    return models;
}
