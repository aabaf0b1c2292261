#pragma once

#include <string>
#include <vector>

#include "offscreen.h"

struct Game;

// What a marine sees on its way through a sector, and whether it can see what it fights.
struct RunPictures {
    std::string name{};  // of the files, without time and ending
    float every = 0;     // seconds between two pictures
    Offscreen screen{};
    std::vector<float> greys{};  // of all pictures so far
};

// Pictures go to `folder`, which is made where it is missing.
RunPictures run_pictures_new(const std::string& folder, const std::string& name, float every);

// After each tick. Saves a picture when it is time, and says how bright it is where machines stand:
// the mean grey of its middle band, 0 to 255. The dead, the arriving and the film at the end do not
// count.
void run_pictures_step(RunPictures& pictures, const Game& game, float time);

// The darkest one, and how many are bright enough.
void run_pictures_tell(const RunPictures& pictures);
