#pragma once

#include <string>
#include <vector>

#include "kit.h"

// At most so many decimals, without zeros that say nothing: "-.5".
std::string number_text(float value, int decimals);
std::string place_text(Vec place, int decimals);

// The texts of rigs that share a texture.
std::vector<std::string> rig_texts(std::vector<NamedRig>& rigs);
