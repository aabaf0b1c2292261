#pragma once

struct Game;
struct View;

// Sets the camera of the frame: the local marine's eyes, or what is to be seen instead while it
// arrives, while a cycle ends, or while the next sector shows its boss. Marks the cells in view and
// gathers what shines there.
void frame_camera_choose(View& view, const Game& game);
