#pragma once

#include "gfx/view.h"

// Small shapes with smooth edges, for maps. Places are pixels: x across, z down. Colours are
// 0x00RRGGBB; where a shape covers the page, that becomes less transparent.

// Nothing is drawn outside of it. The right and lower ends are not part of it.
struct ClipRect {
    int x0 = 0;
    int y0 = 0;
    int x1 = 0;
    int y1 = 0;
};

// A dark plate with a frame; `corner` is the width of bright marks at its corners, 0 none.
void canvas_draw_panel(Canvas& canvas, int x, int y, int width, int height, int corner,
                       uint8_t transparency);

struct ShapePlace {
    Canvas& canvas;
    ClipRect clip{};
    Vec2 centre{};
};

void canvas_draw_disc(const ShapePlace& at, float radius, uint32_t colour, float opacity = 1);
void canvas_draw_ring(const ShapePlace& at, float radius, float width, uint32_t colour,
                      float opacity = 1);

// The ring, clockwise from straight up, as far as that fraction of it.
void canvas_draw_arc(const ShapePlace& at, float radius, float width, uint32_t colour,
                     float opacity, float fraction);

// All of the clip within that distance of the centre.
void canvas_draw_fill(const ShapePlace& at, float size, uint32_t colour, float opacity);

// By half their size.
void canvas_draw_square(const ShapePlace& at, float size, uint32_t colour);
void canvas_draw_diamond(const ShapePlace& at, float size, uint32_t colour);
void canvas_draw_cross(const ShapePlace& at, float arm, uint32_t colour, float opacity = 1);

// An arrowhead along the angle, wider all around by `growth`.
void canvas_draw_arrow(const ShapePlace& at, float angle, float size, uint32_t colour,
                       float opacity = 1, float growth = 0);

// Points at what lies beyond the edge.
void canvas_draw_edge_arrow(const ShapePlace& at, float angle, float size, uint32_t colour,
                            float opacity = 1);

constexpr uint32_t BOSS_COLOUR = 0xFF2A60;
void canvas_draw_boss_icon(const ShapePlace& at, float size, float opacity = 1);

// A circle's sector around the angle that fades outward, `half` radians to either side.
void canvas_draw_cone(const ShapePlace& at, float angle, float half, float radius, uint32_t colour,
                      float opacity);
