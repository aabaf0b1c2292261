#include "enemies/squad.h"

void machines_update(Game&) {}

void machines_give_ids(Game&) {}

void squad_update(Game&) {}

void squad_post_alert(Game&, size_t, SquadAlertKind) {}

void squad_hear_alerts(Game&) {}
