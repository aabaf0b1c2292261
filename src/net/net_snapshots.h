#pragma once

#include "net/net.h"

// Sends the game to all peers.
void host_send_snapshot(Net& net, NetHost& host, const Game& game, Instant now);

// The next snapshots tell again what is otherwise only told when it changes: somebody new listens.
void rare_news_again(Net& net, Instant now);
