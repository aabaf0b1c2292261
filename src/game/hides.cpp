#include "game/hides.h"

void doors_step(Game&) {}

void closets_step(Game&) {}

void fuse_message_step(Game&) {}

void lifts_step(Game&) {}

void lifts_call_step(Game&) {}

void lifts_and_gates_step(Game&, size_t) {}
