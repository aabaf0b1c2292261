#pragma once

#include "bot/bot.h"

// Small questions that every part of a bot asks.

// The heading and the pitch at which a shot of the marine strikes the point.
ViewAngles bot_angles_to(const Player& marine, Vec3 point);

// Does the marine aim there, but for `cone` radians?
bool bot_aims_at(const Player& marine, Vec3 point, float cone);

// A gun with rounds: fists reach nothing that hangs or stands far off.
bool bot_has_gun(const Player& marine);

// So badly hurt that it looks for health first; sooner in later cycles, where machines hit harder.
bool bot_is_weak(const Game& game, const Player& marine);

// How far a point on the ground lies from the middle of the marine's view, in radians.
float bot_angle_off(const Player& marine, Vec2 point);

// The machine of that id, if a shot can hurt it now; else null.
const Machine* bot_machine(const Game& game, uint8_t id);

// Is the way free, but for the last 30 units, which belong to the target?
bool bot_ray_reaches(const Level& level, Vec3 from, Vec3 to);

// Energy pylons keep bosses asleep.
bool bot_pylon_stands(const Level& level);

// The machine strikes that far with all that it strikes with. Gunners only box when they have lost
// their gun.
float bot_striking_reach(const Machine& machine);
