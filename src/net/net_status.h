#pragma once

#include <string>

#include "net/net.h"

// What the player has to know about the way to the others; empty when all is well.
std::string net_notice_text(const Net& net, Instant now);

// The game and its network in one line of key=value pairs, for the console of a server. Two
// machines with the same `sig` have the same enemies.
std::string net_status_line(const Net& net, const Game& game);
