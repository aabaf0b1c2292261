#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "bad_line.h"
#include "game/game.h"
#include "lobby_server/lobby_server.h"
#include "net/net.h"

// Marines of one process that find each other through a lobby, in real time.

// Its whole program, but for the window. It ends without a goodbye when its line has failed.
struct OnlineMarine {
    BadLine line;
    Net net{};
    Game game = game_new(0);

    OnlineMarine(uint16_t lobby, const std::string& name, double delay = 0);
    SessionState state() const { return net.session->state; }
};
using OnlineParty = std::vector<std::unique_ptr<OnlineMarine>>;

// Everybody plays until it is so. False when the seconds are over first.
bool online_play_until(const OnlineParty& party, double seconds, const std::function<bool()>& done);

// The first is the host, the others are in its game. Empty when they do not find each other. Their
// lines have that delay, in seconds each way.
OnlineParty online_party_new(const LobbyServer& lobby, size_t marines, double delay = 0);

// One of them hosts all the others.
bool online_is_one_game(const OnlineParty& party);

// The first has brought the others to a later sector, with weapons and scores. All know of it.
void online_run_begin(const OnlineParty& party);

// What the marine misses of that run; nothing when it has it still.
std::string online_run_loss(const OnlineMarine& marine);

// The host's program ends after so many seconds of a fight, without a goodbye. Says what the others
// lose by that; nothing when the game goes on with all marines and no machine is healed.
std::string online_lost_host_check(size_t marines, double after);
