#pragma once

#include <cstdint>
#include <vector>

#include "game/game.h"
#include "report/pulse.h"

// Notices what happens in the game, picture by picture, and reports it. The game knows nothing of
// it.

struct WatchState {
    bool started = false;
    uint32_t sector = 0;
    double sector_seconds = 0;  // of play, without the flight between sectors
    double total_seconds = 0;
    bool warps = false;
    double warp_seconds = 0;
    uint32_t deaths = 0;            // of the local marine, in this sector
    std::vector<uint8_t> bosses{};  // that have woken
    std::vector<float> frame_times{};
    double frames_seconds = 0;

    // As in the last picture.
    float clock = 0;
    bool alive = false;
    bool cleared = false;
    WeaponSet weapons = 0;
    int kills = 0;
    int machines = 0;
    size_t secrets = 0;  // found, and all of them
    size_t all_secrets = 0;
};

void pulse_watch_game(WatchState& watch, Reporter& reporter, const Game& game, double seconds);

// The program ends.
void pulse_send_quit(const WatchState& watch, Reporter& reporter);
