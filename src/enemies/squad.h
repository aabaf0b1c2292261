#pragma once

#include "game/game.h"

// All machines of the sector together.

// Each sees, thinks and acts once; then what they did is carried out.
void machines_update(Game& game);

void machines_give_ids(Game& game);

// Who may shoot, who flanks, who scouts.
void squad_update(Game& game);
constexpr size_t MAX_ALERTS = 6;  // that are remembered
void squad_post_alert(Game& game, size_t machine, SquadAlertKind kind);
void squad_hear_alerts(Game& game);

struct MachineRequest {
    size_t machine = 0;
    size_t target = 0;  // marine
    MachineStepEvent event{};
};
void run_machine_request(Game& game, const MachineRequest& request);
