#pragma once

#include "audio/ears.h"

// One marine in one tick. What it does is heard at the ear when it is the listener, else from its
// place and a little quieter.
struct HeardMarine {
    EarsState& ears;
    const Game& game;
    const Player& now;
    MarineEarRecord& was;
    bool is_own = false;
};

void marine_emit(const HeardMarine& m, Sound sound, Vec3 place, Playing how = {});

// The number tells the marine's loops apart.
void marine_loop(const HeardMarine& m, uint32_t number, Sound sound, Vec3 place, Playing how = {});

// Shots, and all that hands and weapon do between them.
void weapon_heard(const HeardMarine& m);
void shoulder_weapon_heard(const HeardMarine& m);
Sound weapon_arming_sound(size_t slot);
