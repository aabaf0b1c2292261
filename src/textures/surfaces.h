#pragma once

#include <vector>

#include "textures/texture.h"

// The surfaces that the processor draws. All are computed, the same ones on every machine.

std::vector<Texture> texture_build_wall_specials();
Texture texture_build_tread_plate();
Texture texture_build_hazard_panel();
std::vector<Texture> texture_build_floors();
std::vector<Texture> texture_build_ceilings();
std::vector<Texture> texture_build_tall_walls();
Texture texture_build_door_panel(bool open);
Texture texture_build_indicator_panel(bool lit);

// Smaller copies of all surfaces of a sector, each half the size of the one before, for those that
// are seen from far away.
void surfaces_add_mips(TextureSet& set);
