#pragma once

#include "game/game.h"

// A marine or a machine. Events, damage and counters name who acts while they come about.
struct Actor {
    uint8_t marine = 255;  // its id; 255 none
    uint8_t weapon = NO_WEAPON;
    uint16_t input_seq = 0;
    MachineKind machine = MachineKind::none;
    std::string_view thing{};  // names what hurts, when none of them does it with its own hands
};

// The actor acts until the end of the block; then it is again who it was before.
class Acting {
public:
    Acting(Game& game, const Actor& actor);
    ~Acting();
    Acting(const Acting&) = delete;
    Acting& operator=(const Acting&) = delete;

private:
    HarmSource& harm;
    Actor before;
};
