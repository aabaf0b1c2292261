#pragma once

#include "base/vectors.h"

// The C library's functions give other last bits on other processors, and players on several
// machines would drift apart. These use only operations that are exact everywhere. Results are the
// nearest float but for a few values in a thousand, which are next to it. Angles are radians.

float sine(float angle);
float cosine(float angle);
float tangent(float angle);

float arc_sine(float value);    // -PI/2 .. PI/2
float arc_cosine(float value);  // 0 .. PI
float arc_tangent(float value);
float arc_tangent(float y, float x);  // the angle of the point (x, y), -PI .. PI

float exponential(float value);
float logarithm(float value);             // natural
float power(float base, float exponent);  // for a base of 0 or more

// A heading on the ground: 0 looks along x, a quarter turn along z.
Vec2 heading_direction(float heading);
float heading_of(Vec2 direction);

// The way in which somebody looks; a pitch above 0 is up.
Vec3 view_direction(float yaw, float pitch);
