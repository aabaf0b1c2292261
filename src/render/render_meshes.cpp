#include "render/render_meshes.h"

#include <algorithm>

#include "base/numbers.h"
#include "render/render_resources.h"

namespace {

// What a key draws: a mesh or else the frame's own vertices, and the first and last of them.
struct MeshRange {
    const GpuMesh* mesh = nullptr;
    uint32_t first = 0;
    uint32_t end = 0;
};

const GpuMesh* mesh_find(const MeshCache& cache, MeshKind kind, size_t index) {
    const std::vector<GpuMesh>& meshes = cache.meshes[size_t(kind)];
    return index < meshes.size() ? &meshes[index] : nullptr;
}

MeshRange mesh_range(const MeshCache& cache, const MeshKey& key) {
    if (key.kind == MeshKind::dynamic) return {nullptr, key.first, key.first + key.count};
    const GpuMesh* mesh = mesh_find(cache, key.kind, key.index);
    return mesh ? MeshRange{mesh, 0, mesh->count} : MeshRange{};
}

struct Joints {
    std::vector<ModelVertex> joints{};
    std::vector<uint32_t> order{};
};

// Neighbours in the list are neighbours in the model: looking back a little way finds most.
Joints joints_of(std::span<const ModelVertex> vertices) {
    constexpr size_t LOOK_BACK = 64;
    Joints out;
    for (const ModelVertex& vertex : vertices) {
        const size_t first = out.joints.size() - std::min(out.joints.size(), LOOK_BACK);
        const auto found =
            std::find_if(out.joints.begin() + ptrdiff_t(first), out.joints.end(),
                         [&vertex](const ModelVertex& joint) {
                             return joint.p.x == vertex.p.x && joint.p.y == vertex.p.y &&
                                    joint.p.z == vertex.p.z && joint.bind == vertex.bind;
                         });
        out.order.push_back(uint32_t(found - out.joints.begin()));
        if (found == out.joints.end()) out.joints.push_back(vertex);
    }
    return out;
}

uint32_t bind_pack(const RigBinding& binding) {
    const uint32_t weight = truncate_to<uint8_t>(binding.weight * 255);
    return binding.a | uint32_t(binding.b) << 8 | weight << 16;
}

std::vector<ModelVertex> box_vertices() {
    // The four corners of a side, as seen from outside, along its two other axes.
    constexpr std::array<std::array<float, 2>, 6> CORNERS{
        {{-1, -1}, {1, -1}, {1, 1}, {-1, -1}, {1, 1}, {-1, 1}}
    };
    std::vector<ModelVertex> out;
    for (size_t axis = 0; axis < 3; ++axis) {
        for (const float side : {-1.0f, 1.0f}) {
            for (const auto& [b, c] : CORNERS) {
                std::array<float, 3> p{}, n{};
                p[axis] = n[axis] = side;
                p[(axis + 1) % 3] = b * side;
                p[(axis + 2) % 3] = c;
                out.push_back({
                    .p = {p[0], p[1], p[2]},
                    .n = normal_pack({n[0], n[1], n[2]}
                      ),
                    .color = 0xFFFFFF
                });
            }
        }
    }
    return out;
}

// Replaces the mesh under that key.
void mesh_upload(MeshCache& cache, const RenderDevice& card, const MeshKey& key,
                 std::span<const ModelVertex> vertices) {
    std::vector<GpuMesh>& meshes = cache.meshes[size_t(key.kind)];
    if (meshes.size() <= key.index) meshes.resize(key.index + 1);
    const Joints shape = joints_of(vertices);
    meshes[key.index] = {gpu_buffer_of(card, gpu::BufferUsage::vertex, vertices),
                         uint32_t(vertices.size()),
                         gpu_buffer_of<ModelVertex>(card, gpu::BufferUsage::vertex, shape.joints),
                         gpu_buffer_of<uint32_t>(card, gpu::BufferUsage::index, shape.order)};
}

// Three vertices for each face of the rig.
std::vector<ModelVertex> rig_vertices(const Rig& rig) {
    std::vector<ModelVertex> out;
    out.reserve(rig.faces.size() * 3);
    for (const RigFace& face : rig.faces) {
        const uint32_t colour = face.fill ? *face.fill & (0xFFFFFF | GLOW_BIT) : SKIN_BIT;
        for (size_t i = 0; i < 3; ++i) {
            out.push_back({.p = rig.positions[face.vertex[i]],
                           .n = normal_pack(rig.corners[face.corner[i]].normal),
                           .u = face.uv[i].u,
                           .v = face.uv[i].v,
                           .bind = bind_pack(rig.bindings[face.vertex[i]]),
                           .color = colour});
        }
    }
    return out;
}

}  // namespace

void meshes_upload_fixed(MeshCache& cache, const RenderDevice& card,
                         std::span<const NamedRig> rigs) {
    for (size_t i = 0; i < rigs.size(); ++i) {
        mesh_upload(cache, card, {.kind = MeshKind::rig, .index = i}, rig_vertices(rigs[i].rig));
    }
    mesh_upload(cache, card, {.kind = MeshKind::box}, box_vertices());
}

void mesh_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
               const DrawItem& item) {
    const auto [mesh, first, end] = mesh_range(cache, item.mesh);
    if (first >= end) return;
    gpu::pass_set_vertex_buffer(pass, 0, mesh ? gpu::Buffer(mesh->vertices) : dynamic, 0,
                                gpu::WHOLE_SIZE);
    gpu::pass_draw(pass, end - first, 1, first, item.inst);
}

void mesh_shadow_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
                      const DrawItem& item) {
    const auto [mesh, first, end] = mesh_range(cache, item.mesh);
    if (!mesh) return mesh_draw(cache, dynamic, pass, item);
    if (first >= end) return;
    gpu::pass_set_vertex_buffer(pass, 0, mesh->joints, 0, gpu::WHOLE_SIZE);
    gpu::pass_set_index_buffer(pass, mesh->order, gpu::IndexFormat::uint32, 0, gpu::WHOLE_SIZE);
    gpu::pass_draw_indexed(pass, end - first, 1, first, 0, item.inst);
}
