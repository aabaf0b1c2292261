#pragma once

#include <cstdint>

// The local marine's controls for one tick. As it stands it is idle.
struct LocalInput {
    float forward = 0;  // -1..1
    float strafe = 0;
    float yaw_change = 0;  // radians in this tick
    float pitch_rate = 0;  // radians a second
    int weapon = -1;       // slot chosen now, -1 none
    int wheel = 0;         // notches
    bool fire = false;
    bool second = false;  // the jump
    bool restart = false;
    bool use = false;
    bool shoulder = false;
};

// One tick of a marine's controls as it travels.
struct PlayerInput {
    float yaw = 0;
    float pitch = 0;
    float forward = 0;
    float strafe = 0;
    uint32_t sequence = 0;
    uint8_t weapon = 0;
    bool fire = false;
    bool second = false;
    bool restart = false;
    bool use = false;
    bool present = false;
    bool shoulder = false;
};

struct TaggedInput {
    uint8_t seat = 0;
    PlayerInput input{};
};
