#pragma once

#include "gfx/view.h"
#include "render_scene/render_scene.h"

// What the window's camera sees, in the picture's own shape.
SceneView scene_view_of(const View& from);
