#pragma once

#include <cstdint>
#include <optional>

#include "audio/notes.h"
#include "enemies/enemies.h"

// What tells the voices of machines apart.

// The cry of pain, the drives and the strain before a blow are the same for machines of a build.
enum class Build : uint8_t { light, heavy, boss };
struct BuildSounds {
    Build build;
    Sound pain;
    float pain_pause;  // seconds until it can cry again
    float pain_pitch;
    Sound servo;
    float servo_pause;
    Sound strain;
};
const BuildSounds& build_sounds(Build build);

enum class Gait : uint8_t { none, by_weight, patter, siege, boss };

struct MachineVoice {
    MachineKind kind;
    Build build;
    float pitch;  // of a boss; others sound by their size
    Sound alert;
    Sound death;
    std::optional<Sound> reload;
    std::optional<Sound> engine;  // goes on for as long as it lives
    Gait gait;
    bool is_anchored;  // it locks itself to the ground, others only a weapon
    Notes deploy;
};
const MachineVoice& machine_voice(MachineKind kind);

// Smaller machines sound higher.
float size_pitch(const Machine& machine);
float body_pitch(const Machine& machine);  // the same, but for bosses

float weight_pitch(float weight);
Sound body_sound(float weight);

// What announces the blow, if anything does: a beam has its aiming.
std::optional<Sound> windup_sound(const Machine& machine, const MachineAttack& attack);
