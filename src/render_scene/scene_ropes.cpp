#include "render_scene/scene_dynamic.h"

void scene_hang_ropes(ScenePass&, RopeOwner, uint64_t, size_t, uint32_t, float) {
    // not written yet
}

void scene_ropes(ScenePass&) {
    // not written yet
}
