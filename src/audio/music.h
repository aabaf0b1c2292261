#pragma once

#include <span>

#include "audio/bank.h"
#include "audio/hearing.h"
#include "game/game.h"

// The music follows the game: a quiet track while marines explore, a dark one where the power is
// cut, others in front of a boss, between two sectors and at the end.
//
// Tracks are found by name, so that a new one in the listing plays by itself: `explore` and `dark`
// or, for the look 3 alone, `s3_explore` and `s3_dark`; `boss`, or `boss_arsenal` for one kind;
// `ending`; and those that cut in once, `sting_power`, `sting_vault`, `sting_boss_wake` and
// `sting_boss_down`.

// Chooses what shall play and tells the mixer. Once a tick; does nothing while nobody listens.
void music_step(MusicState& music, const Game& game);

// The choice itself, left in the state.
void music_choose(MusicState& music, const Game& game, std::span<const MusicTrack> tracks);
