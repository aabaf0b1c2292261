#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "game/game.h"
#include "small_level.h"

// A game in a level drawn in letters (small_level.h). Beside the ground they stand for
//     M  marine, the first one is the local one, all look along x
//     V  vault with the shotgun      F  fuse      P  jump pad      B  barrel
//     g  grey   w  warrior   s  spitter   b  brute   t  turret   o  obelisk   l  lasher
// Everything stands in the middle of its cell, machines awake.
Game game_from_map(std::string_view map);

// Every way in which a machine fights: each kind, and the forms that have attacks of their own.
struct Fighter {
    MachineKind kind{};
    uint8_t form = 0;
};
std::vector<Fighter> fighters();
