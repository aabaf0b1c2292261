#include "render_scene/scene_dynamic.h"

void scene_snakes(ScenePass&) {
    // not written yet
}
