#pragma once

#include <cstdint>

#include "levels/levels.h"

// Sectors beyond the last arena: each is drawn from its number alone, by one of five layouts in
// turn, and is the same on every machine.
Level room_layout_build(uint32_t index);

// The state that its random draws start from.
uint32_t room_layout_seed(uint32_t index);
