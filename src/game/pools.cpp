#include "game/pools.h"

void burning_pool_add(Game&, Vec3, ProjectileType) {}

void burning_pools_step(Game&) {}
