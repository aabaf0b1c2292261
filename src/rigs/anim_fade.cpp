/*
 * Returns the current action, preceded during a cross-fade by the previous one at its own weight.
 */
#include "rigs/anim_fade.h"

Few<ActionRequest, 2> anim_fade(const ActionClips& anim) {
    // Also catches a blend of 0 before the division.
    if (anim.clip_time >= anim.clip_blend) return {anim.clip};
    ActionRequest coming = anim.clip;
    coming.weight = anim.clip_time / anim.clip_blend;
    return {anim.prev_clip, coming};
}
