#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>

#include "audio/bank.h"
#include "audio/bus.h"
#include "audio/hearing.h"
#include "audio/playback.h"

// The music: one track plays, the one before fades out, and a sting may cut in.

struct MusicDeck {
    std::optional<size_t> track{};  // none while the deck rests
    Playback playback{};
    MusicRequest request{};
    float fade = 0;  // 0..1
    float speed = 1;
    float muffle = 0;
    float gain = 1;
    float duck = 1;     // under a sting
    float lowpass = 0;  // state
};

struct Decks {
    MusicDeck playing{};
    std::array<MusicDeck, 3> leaving{};  // more than one when the game changes its mind
    MusicDeck sting{};
    float level = 0.42f;  // lower under loud sounds
};

// Begins what was asked for. Once a chunk.
void decks_follow(Decks& decks, std::span<const MusicTrack> tracks, const MusicRequest& request,
                  std::optional<size_t> sting);

// Adds the next piece. `effects` is how loud the sounds are that it must not cover.
void decks_render(Decks& decks, float volume, float effects, StereoBus& mix);
