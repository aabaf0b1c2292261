#pragma once

#include <string>

#include "net/net.h"

// The game and its network in one line of key=value pairs, for the console of a server. Two
// machines with the same `sig` have the same enemies.
std::string net_status_line(const Net& net, const Game& game);
