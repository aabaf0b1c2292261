#pragma once

#include "audio/ears.h"
#include "audio/foes_voices.h"

// One machine in one tick, and what it was like a tick ago.
struct HeardMachine {
    EarsState& ears;
    const Game& game;
    const Machine& now;
    MachineEarRecord& was;
    const MachineVoice& voice;
    const MachineAttack& attack;
};

constexpr float FEET_HEIGHT = 8;

// From the middle of its body, and from its feet.
void machine_emit(const HeardMachine& m, Sound sound, Playing how = {});
void machine_emit_low(const HeardMachine& m, Sound sound, Playing how = {});

// Each machine may have one of each at a time.
enum class MachineLoop : uint8_t { aim = 1, charge, attack, shield, hover, burrow, engine };
void machine_loop(const HeardMachine& m, MachineLoop loop, Sound sound, Vec3 place, float gain = 1,
                  float pitch = 1);

// Whether it has entered its state in this tick, perhaps the same one once more.
bool state_begins(const HeardMachine& m);

// What it does: states, blows and their wind-ups.
void machine_actions_heard(const HeardMachine& m);

// How it moves: steps, servos, engines.
void machine_drives_heard(const HeardMachine& m);
