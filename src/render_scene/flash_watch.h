#pragma once

#include <cstdint>
#include <map>

#include "render_scene/render_scene.h"

struct Game;

// Machines that fall or lose a part, and blasts, flash the whole picture in two tones for a moment.

struct FlashWatch {
    struct Seen {
        bool alive = false;
        uint32_t damage = 0;  // a bit for each part that is gone
    };
    std::map<uint8_t, Seen> machines{};  // by id
    uint64_t sector = 0;                 // the entry of the last frame
    float clock = 0;                     // of it
    float start = -1e9f;                 // of the last flash
    float strength = 0;                  // of it, 0 to 1
};

// Looks for what has happened since the last frame. At least `pause` seconds lie between flashes.
void flash_watch_step(FlashWatch& watch, const Game& game, const SceneView& view, float pause);

// How much of the picture is two-toned now, 0 to 1.
float flash_watch_level(const FlashWatch& watch, float clock);
