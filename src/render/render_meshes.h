#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "render/render_device.h"
#include "render_scene/render_scene.h"

// Models that stay on the card from frame to frame.

struct GpuMesh {
    gpu::Held<gpu::Buffer> vertices{};  // each different one once
    gpu::Held<gpu::Buffer> order{};     // three for each face
    uint32_t count = 0;                 // of the order
    // For shadows, which show neither colour nor relief: corners that lie together are one joint.
    gpu::Held<gpu::Buffer> joints{};
    gpu::Held<gpu::Buffer> joint_order{};
};

struct MeshCache {
    std::array<std::vector<GpuMesh>, 2> meshes{};  // by MeshKind and number, of the kinds that stay
};

// The rigs by their place in the list, and the box.
void meshes_upload_fixed(MeshCache& cache, const RenderDevice& card,
                         std::span<const NamedRig> rigs);

// Draws one item with the pipeline and the groups that are set. A mesh that does not exist draws
// nothing. `dynamic` holds the frame's own vertices.
void mesh_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
               const DrawItem& item);

// The same shape for a shadow, for a quarter of the work.
void mesh_shadow_draw(const MeshCache& cache, gpu::Buffer dynamic, gpu::RenderPassEncoder pass,
                      const DrawItem& item);
