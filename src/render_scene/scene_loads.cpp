#include "render_scene/scene_dynamic.h"

void scene_loads(ScenePass&) {
    // not written yet
}
