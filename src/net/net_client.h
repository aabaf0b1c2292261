#pragma once

#include <optional>
#include <vector>

#include "base/instants.h"
#include "game/inputs.h"
#include "game/snapshot.h"
#include "net/peers.h"

// What a guest and its host tell each other, on the guest's side.

// Takes in all that has arrived, and gives the newest snapshot if there is a new one. Tells in the
// record when the host has gone.
std::optional<Snapshot> client_receive(NetClient& client, Instant now);

// Asks for a seat until the host answers; from then on sends the controls, oldest first. There is
// at least one.
void client_send_inputs(NetClient& client, const std::vector<PlayerInput>& inputs, Instant now);

// This marine leaves the host's game.
void client_leave(NetClient& client);
