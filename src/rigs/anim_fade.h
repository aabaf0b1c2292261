#pragma once

#include "base/few.h"
#include "rigs/anim.h"

// What somebody does now; during the fade from one action to the next, both.
Few<ActionRequest, 2> anim_fade(const ActionClips& anim);
