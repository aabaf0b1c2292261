#include "game/vaults.h"

void vaults_step(Game&) {}

void weapon_grant(Game&, Player&, size_t) {}
