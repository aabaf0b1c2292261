#pragma once

#include "game/game.h"
#include "offscreen.h"
#include "studio.h"

// A lit hall of the station without machines, seen by a marine: what stands in it is pictured as
// players see it.
struct ModelStage {
    Game game{};
    Offscreen screen{};
};
constexpr int STAGE_WIDTH = 320;
constexpr int STAGE_HEIGHT = 200;

ModelStage stage_open();

// A tick of the game, and of what the picture makes of it.
void stage_step(ModelStage& stage, const LocalInput& input = {});

// A machine that looks at the marine, so far ahead and to the right, in that moment of a clip.
// `turn` turns it away, to its left.
void stage_add_machine(ModelStage& stage, std::string_view rig, Vec2 place, std::string_view clip,
                       float phase, float turn = 0);

// What the marine sees, without what is written on it.
StudioPicture stage_picture(ModelStage& stage);

// The same without hands and crosshair.
StudioPicture stage_picture_bare(ModelStage& stage);
