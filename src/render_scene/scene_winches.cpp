#include "render_scene/scene_dynamic.h"

void scene_winches(ScenePass&) {
    // not written yet
}
