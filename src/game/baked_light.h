#pragma once

#include "game/game.h"

// Lamp light on the surfaces of the software picture.
void textures_rebuild_and_bake(Game& game);
