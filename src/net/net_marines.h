#pragma once

#include <string_view>
#include <vector>

#include "game/game.h"
#include "net/net_host.h"

struct Net;

// All that belongs to a marine of that name, now that it leaves.
DepartedMarine marine_remember(const Game& game, std::string_view name, const Player& marine);

// Puts a marine who joins into the host's game, and takes out who leaves. Whoever comes back under
// the same name has the old marine again.
void marines_come_and_go(Net& net, Game& game, const std::vector<SeatEvent>& events, Instant now);
