#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "bot/bot.h"
#include "game/game.h"

// Bots play a sector as fast as the machine goes.

struct BotRun {
    Game game{};
    std::vector<BotState> bots{};  // one a marine
    LocalInput keys{};             // of the first one in the last tick
    uint32_t sector = 0;
    float time = 0;  // seconds, restarts included
    int kills = 0;   // like the next one: of all attempts
    int deaths = 0;
    bool won = false;
    bool left_world = false;  // somebody was where nobody can be

    // Progress is a cell that nobody has seen or a thing that has changed for good.
    size_t done = 0;
    float idle_time = 0;  // seconds since the last progress
    float longest_idle_time = 0;
    std::string longest_idle{};  // where, and after what
};

BotRun bot_run_new(uint32_t sector, size_t bots, uint32_t seed, uint32_t cycle = 1);

// One tick. Nothing after the sector is won.
void bot_run_step(BotRun& run);

// What the bot is after, and where it stands: "fuse at 12,30 from 4,7".
std::string bot_run_aim(const BotRun& run, size_t bot);
