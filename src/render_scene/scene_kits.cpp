#include "render_scene/scene_dynamic.h"

void scene_kits(ScenePass&) {}
