#include "enemies/squad.h"

void squad_update(Game&) {}
