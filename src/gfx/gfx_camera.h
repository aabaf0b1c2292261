#pragma once

#include <cstddef>
#include <optional>

#include "game/game.h"
#include "gfx/view.h"

// From where a picture is drawn.

// Turns the camera.
void camera_look(FrameCamera& camera, float yaw, float pitch);

// The eyes of a marine, with the bob of its steps and the shake of heavy things near it, into the
// view's camera.
void frame_setup_camera(View& view, const Game& game, size_t marine);

// Circles the marines at the end of a cycle; none before.
std::optional<CameraOverride> flyby_camera_pose(const View& view, const Game& game);

// Beside the local marine while it arrives; none once it plays.
std::optional<CameraOverride> detached_camera_pose(View& view, const Game& game);

// Marines look out of their own eyes, except while they arrive and in the pictures of the end.
bool marine_is_seen(const Game& game, size_t index, Vec3 eye);

// How many pixels of the view's canvas one unit at a distance of one fills, for the player's field
// of view.
float camera_focal(const View& view);
