#pragma once

#include "kit.h"

// Chance that is the same on every machine: it follows from whole numbers. 0 up to 1.
float steady_chance(int x, int y, int z, int use = 0);

// Soft lumps, one a unit, another pattern for each use. 0..1.
float lumps(Vec place, int use);
