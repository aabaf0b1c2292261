#include "render_scene/scene_dynamic.h"

void scene_pads(ScenePass&) {}
