#include "render_scene/scene_dynamic.h"

void scene_falling(ScenePass&) {
    // not written yet
}
