#pragma once

#include <span>

#include "audio/mixer.h"

// Which sounds get a voice when more of them want to be heard than the ear can tell apart.

// Single sounds begin, unless the same has just begun or stronger ones need all voices.
void one_shots_start(Mixer& mixer, std::span<const HeardSound> sounds);

// Loops sound for as long as they are in the list, and fade when they leave it.
void loops_follow(Mixer& mixer, std::span<const HeardSound> sounds);
