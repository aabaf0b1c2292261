#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "gfx/view.h"
#include "render_scene/drawn.h"
#include "render_scene/frame_lights.h"
#include "render_scene/frame_look.h"
#include "render_scene/frame_mood.h"
#include "render_scene/render_scene.h"
#include "render_scene/sector_scene.h"
#include "scene/scene.h"

// What a picture has to fit.
struct FrameShape {
    float aspect = 1.6f;
    size_t page_width = 640;
    size_t page_height = 400;
    size_t moving_shadows = 2;  // lights that throw shadows besides lamps and the torch
};

// How long it took to fill, in ms.
struct FillTimes {
    double sector = 0;  // and camera, look, darkness
    double lists = 0;
    double page = 0;
};

// All that one picture shows. `frame_fill` reads it from the game; who draws it knows no game.
struct Frame {
    float clock = 0;  // of the game, in seconds
    SectorScene sector{};
    FrameLook look{};
    FrameMood mood{};
    float two_tones = 0;  // 0 to 1: how far a flash leaves only two

    SceneView view{};
    std::vector<VisibleCell> visible_cells{};  // the nearest first
    std::vector<uint8_t> in_sight{};           // by cell, 1 where nothing hides it

    std::vector<Light> lights{};  // the sector's lamps first, then the torch
    SceneBuilder models{};
    std::vector<WorldVertex> panels{};  // doors, drains and the like
    SpriteBuilder sprites{};
    Canvas page{};  // HUD and menus, over the picture

    FillTimes times{};
};
