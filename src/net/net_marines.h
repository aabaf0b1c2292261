#pragma once

#include "game/game.h"
#include "net/net_host.h"

struct Net;

// Puts a marine who joins into the host's game, and takes out who leaves. Whoever comes back under
// the same name has the old marine again.
void marines_come_and_go(Net& net, Game& game, const std::vector<SeatEvent>& events, Instant now);
