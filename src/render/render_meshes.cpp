/*
 * Turns models into vertex and index buffers on the card and records the draws that read them. The
 * upload path expands rigs and a box into plain triangle corners, merges the repeated ones twice,
 * first by every attribute and then by place and bind alone, and stores both results in one cache
 * slot. The draw path finds that slot by kind and index and draws the full mesh or, for shadows,
 * the joints. Items of the dynamic kind pass the cache by and draw a range of the buffer that the
 * caller hands in.
 */
#include "render/render_meshes.h"

#include <algorithm>

#include "base/numbers.h"
#include "render/render_resources.h"

namespace {

const GpuMesh* mesh_find(const MeshCache& cache, MeshKind kind, size_t index) {
    // The cache has room for two kinds only, so both callers branch off the dynamic kind before
    // they come here.
    const std::vector<GpuMesh>& meshes = cache.meshes[size_t(kind)];
    // An index past the end gives null. A slot that was made by growing the list but never filled
    // is still returned; its count of 0 makes order_draw skip it.
    return index < meshes.size() ? &meshes[index] : nullptr;
}

void dynamic_draw(gpu::Buffer vertices, gpu::RenderPassEncoder pass, const DrawItem& item) {
    if (item.mesh.count == 0) return;
    gpu::pass_set_vertex_buffer(pass, 0, vertices, 0, gpu::WHOLE_SIZE);
    // One instance is drawn, numbered item.inst, so the vertex shader can tell from its instance
    // index which item it works on.
    gpu::pass_draw(pass, item.mesh.count, 1, item.mesh.first, item.inst);
}

void order_draw(gpu::RenderPassEncoder pass, gpu::Buffer vertices, gpu::Buffer order,
                uint32_t count, uint32_t inst) {
    if (count == 0) return;
    gpu::pass_set_vertex_buffer(pass, 0, vertices, 0, gpu::WHOLE_SIZE);
    gpu::pass_set_index_buffer(pass, order, gpu::IndexFormat::uint32, 0, gpu::WHOLE_SIZE);
    gpu::pass_draw_indexed(pass, count, 1, 0, 0, inst);
}

struct Shape {
    std::vector<ModelVertex> vertices{};
    std::vector<uint32_t> order{};
};

bool lie_together(const ModelVertex& a, const ModelVertex& b) {
    // The comparison is exact: corners that differ by a rounding error stay apart.
    return a.p.x == b.p.x && a.p.y == b.p.y && a.p.z == b.p.z && a.bind == b.bind;
}

bool are_alike(const ModelVertex& a, const ModelVertex& b) {
    return lie_together(a, b) && a.n == b.n && a.u == b.u && a.v == b.v && a.color == b.color;
}

// Neighbours in the list are neighbours in the model: looking back a little way finds most.
Shape shape_of(std::span<const ModelVertex> vertices,
               bool (*are_one)(const ModelVertex& a, const ModelVertex& b)) {
    constexpr size_t LOOK_BACK = 64;
    Shape out;
    for (const ModelVertex& vertex : vertices) {
        // The start of the window: with 10 vertices so far it is 0, with 100 it is 36. A repeat
        // from further back is stored a second time, which costs memory but leaves the shape the
        // same.
        const size_t first = out.vertices.size() - std::min(out.vertices.size(), LOOK_BACK);
        const auto found =
            std::find_if(out.vertices.begin() + ptrdiff_t(first), out.vertices.end(),
                         [&](const ModelVertex& other) { return are_one(other, vertex); });
        // When nothing was found this is the present size, which is just the index that the push
        // below gives the new vertex. The two lines must keep this order.
        out.order.push_back(uint32_t(found - out.vertices.begin()));
        if (found == out.vertices.end()) out.vertices.push_back(vertex);
    }
    return out;
}

uint32_t bind_pack(const RigBinding& binding) {
    // The fraction is cut off: a weight of 0.5 gives 127. With a = 3 and b = 5 the packed number
    // is 0x7F0503.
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
                // Mirroring one axis with the side keeps the corners counter-clockwise from
                // outside on both sides. Without it half of the faces would count as back faces
                // and vanish where those are culled.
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
    // Growing leaves empty slots below the new index, so meshes may be uploaded in any order.
    if (meshes.size() <= key.index) meshes.resize(key.index + 1);
    const Shape shape = shape_of(vertices, are_alike);
    // The second merge works on the result of the first, so its order maps a merged vertex to its
    // joint.
    const Shape joints = shape_of(shape.vertices, lie_together);
    std::vector<uint32_t> joint_order;
    // Chains the two maps: if a corner uses vertex 4 and vertex 4 became joint 2, the corner's
    // entry is 2. Both orders thus have one entry for each input corner, and one count serves
    // both.
    for (const uint32_t i : shape.order) joint_order.push_back(joints.order[i]);
    const auto corners = [&card](const Shape& of) {
        return gpu_buffer_of<ModelVertex>(card, gpu::BufferUsage::vertex, of.vertices);
    };
    const auto numbers = [&card](const std::vector<uint32_t>& order) {
        return gpu_buffer_of<uint32_t>(card, gpu::BufferUsage::index, order);
    };
    meshes[key.index] = {.vertices = corners(shape),
                         .order = numbers(shape.order),
                         .count = uint32_t(vertices.size()),
                         .joints = corners(joints),
                         .joint_order = numbers(joint_order)};
}

// Three vertices for each face of the rig.
std::vector<ModelVertex> rig_vertices(const Rig& rig) {
    std::vector<ModelVertex> out;
    out.reserve(rig.faces.size() * 3);
    for (const RigFace& face : rig.faces) {
        // A fill keeps its low 24 bits and GLOW_BIT and loses the others; a face without a fill
        // carries SKIN_BIT alone.
        const uint32_t colour = face.fill ? *face.fill & (0xFFFFFF | GLOW_BIT) : SKIN_BIT;
        // Places and bindings go by face.vertex, normals by face.corner: faces can share a place
        // and still differ in their normals.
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

// A rig's place in the list becomes its mesh index, so draw items must count rigs in the same
// order.
void meshes_upload_fixed(MeshCache& cache, const RenderDevice& card,
                         std::span<const NamedRig> rigs) {
    for (size_t i = 0; i < rigs.size(); ++i) {
        mesh_upload(cache, card, {.kind = MeshKind::rig, .index = i}, rig_vertices(rigs[i].rig));
    }
    mesh_upload(cache, card, {.kind = MeshKind::box}, box_vertices());
}

void mesh_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
               const DrawItem& item) {
    const MeshKey& key = item.mesh;
    if (key.kind == MeshKind::dynamic) return dynamic_draw(dynamic, pass, item);
    if (const GpuMesh* mesh = mesh_find(cache, key.kind, key.index))
        order_draw(pass, mesh->vertices, mesh->order, mesh->count, item.inst);
}

void mesh_shadow_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
                      const DrawItem& item) {
    const MeshKey& key = item.mesh;
    // Dynamic meshes have no joints, so their shadows are drawn from the full vertices.
    if (key.kind == MeshKind::dynamic) return dynamic_draw(dynamic, pass, item);
    if (const GpuMesh* mesh = mesh_find(cache, key.kind, key.index))
        order_draw(pass, mesh->joints, mesh->joint_order, mesh->count, item.inst);
}
