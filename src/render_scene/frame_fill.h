#pragma once

#include "render_scene/darkness.h"
#include "render_scene/flash_watch.h"
#include "render_scene/footfall.h"
#include "render_scene/frame.h"
#include "render_scene/particles.h"
#include "render_scene/scene_dynamic.h"

// What goes on from frame to frame.
struct FrameMemory {
    SceneCache scene{};
    FxState fx{};
    FootfallState footfall{};
    FlashWatch flash{};
    Darkness darkness{};
};

// Reads from the game all that the next picture shows, with the look panel over it if that is open.
// The view gets its camera, and learns where marines stand and aim.
void frame_fill(Frame& frame, FrameMemory& memory, View& view, const Game& game,
                const LookPanel& panel, const FrameShape& shape);
