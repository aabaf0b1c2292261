#pragma once

#include <string>

#include "kit.h"

// The clip as lines of a rig text: its keys, for all parts that leave their rest. Moves are written
// with so many decimals.
std::string clip_text(const Rig& rig, const Clip& clip, int decimals);
