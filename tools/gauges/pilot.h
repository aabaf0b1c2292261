#pragma once

#include <optional>

#include "bot/bot.h"
#include "game/game.h"
#include "game/inputs.h"

// How well somebody plays.
struct PilotSkill {
    float aim_error = 0;  // radians by which the aim wanders about its target
    float turn = 4.5f;    // radians a second
    float footwork = 1;   // share of its speed at which it keeps moving in a fight
    float glance = 0;     // seconds from one look at what it fights to the next
    float habit = 0;      // tells players of the same skill apart
};

// A machine as it stood when the player looked last.
struct Prey {
    Vec3 point{};
    bool is_boss = false;
};

struct Pilot {
    PilotSkill skill{};
    BotState bot{.rng = 1};  // its memory of the way
    std::optional<Prey> prey{};
    float next_glance = 0;  // on the bot's clock
};

// The local marine's keys for the next tick: it walks to the place, and fights what it sees on the
// way like somebody who plays for the first time.
LocalInput pilot_input(Pilot& pilot, const Game& game, Vec2 to);
