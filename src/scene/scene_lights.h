#pragma once

#include "base/vectors.h"
#include "levels/levels.h"

// How the lamps of a sector reach its cells.

constexpr float LAMP_REACH = 0.72f;    // of a lamp's range
constexpr float LAMP_STRENGTH = 4.6f;  // what it lights up is that much brighter than its colour
constexpr float BEACON_SHARE = 0.12f;  // of a whole turn in which its beam meets a place

// From where up a cell has to be lit: over a pit from the height of a bridge.
float lit_floor(const Level& level, Cell cell);

// Height of the ceiling over a point; outside of the grid 160.
float ceiling_above(const Level& level, Vec2 at);

// Where a lamp's light comes from: a little below the lamp, which itself hangs below the ceiling.
Vec3 lamp_source(const Level& level, const Lamp& lamp);

// Lamps are paler than the colour that the level gives them.
Vec3 lamp_colour(const Lamp& lamp);

// Share of a lamp's light at a distance, as the shader has it: a bright pool at the source, a long
// soft tail, exactly 0 at the radius.
float lamp_falloff(float distance, float radius);
