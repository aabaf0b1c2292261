/*
 * An empty body: calling it changes nothing in the game.
 */
#include "game/baked_light.h"

void textures_rebuild_and_bake(Game&) {}
