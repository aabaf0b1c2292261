#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/game.h"
#include "gfx/view.h"

// What the HUD writes over places of the world. Points are pixels of the game's canvas.

// None for what lies behind the camera or far away.
std::optional<Vec2> canvas_point(const Canvas& canvas, const FrameCamera& camera, Vec3 point);

// A name over a marine's head.
struct WorldLabel {
    std::string text{};
    float x = 0;
    float y = 0;
    uint8_t id = 0;  // marine, for the colour
};
std::vector<WorldLabel> hud_collect_world_labels(const Canvas& canvas, const View& view,
                                                 const Game& game);
void hud_draw_world_labels(Canvas& canvas, std::span<const WorldLabel> labels);

// Rises from where a hit did no harm.
struct HintMarker {
    float x = 0;
    float y = 0;
    float fade = 0;  // 1 is gone
};
std::vector<HintMarker> hud_collect_immune_tags(const Canvas& canvas, const View& view,
                                                const Game& game);
void hud_draw_immune_tags(Canvas& canvas, std::span<const HintMarker> tags);

// Where a mate lies who needs help.
struct DownedMateMarker {
    std::string name{};
    float x = 0;
    float y = 0;
    float angle = 0;  // of the arrow toward a mate out of view, clockwise from the right
    int distance = 0;
    float revive = 0;     // 0..1
    float bleed_out = 0;  // seconds left
    bool on_screen = false;
};
std::vector<DownedMateMarker> hud_collect_downed_mate_markers(const Canvas& canvas,
                                                              const View& view, const Game& game,
                                                              size_t marine);
void hud_draw_downed_mate_markers(Canvas& canvas, std::span<const DownedMateMarker> markers,
                                  float clock);
