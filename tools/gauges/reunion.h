#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What happens to friends in the middle of a game, all within some seconds.
struct Mishaps {
    size_t friends = 4;
    int dead_lines = 0;                 // for 5 to 30 s each
    bool kills_host = false;            // its player starts the game anew
    std::optional<double> host_away{};  // seconds until then, else drawn
    bool kills_guest = false;
    bool restarts_lobby = false;
    bool fails_in_turn = false;  // each line, for 8 to 12 s, and all take 75 ms each way
};

struct Reunion {
    // From the last mishap on, and from each line's return when they fail in turn. None when that
    // is too long, or when somebody has lost the run: a minute is enough, in turn 15 s.
    std::vector<std::optional<double>> seconds{};
    std::vector<std::string> story{};  // who did what, and when
};

// They play in real time until all are in one game again, the one that they had. The seed draws
// when things happen, and to whom.
Reunion reunion_play(const Mishaps& mishaps, uint32_t seed);
