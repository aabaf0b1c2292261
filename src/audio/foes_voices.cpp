/*
 * Answers which sounds a machine makes and at what pitch. machine_voice gives the row of a kind,
 * and the build in that row leads on to build_sounds for what a whole build shares. windup_sound
 * joins the tables: blows of the body take the strain of the build, shots go through shot_windup,
 * the rest are looked up in WINDUPS. Pitches are computed from height or weight and clamped.
 * Nothing here keeps state, so calls may come in any order.
 */
#include "audio/foes_voices.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace {

// Found by the value of Build, so the rows must stand in its order.
constexpr auto BUILDS = std::to_array<BuildSounds>({
    {Build::light, Sound::pain_light, 0.5f, 1,     Sound::servo_light, 1.1f, Sound::windup_claw  },
    {Build::heavy, Sound::pain_heavy, 0.9f, 1.08f, Sound::servo_heavy, 1.2f, Sound::windup_piston},
    {Build::boss,  Sound::pain_boss,  2.2f, 1,     Sound::servo_boss,  1.9f, Sound::windup_boss  },
});
static_assert(table_is_complete(BUILDS, &BuildSounds::build));

// clang-format off
constexpr auto VOICES = [] {
    using enum MachineKind;
    using B = Build;
    using G = Gait;
    using S = Sound;
    // Found by the value of MachineKind, so a new kind needs its row at the same place. Some kinds
    // borrow a cry: lasher has that of warrior, coil that of stalker, serpent and turret those of
    // driller and siege. Engines belong to boss builds alone.
    return std::to_array<MachineVoice>({
        // kind, build, pitch, alert, death, reload, engine, gait, anchored, deploy
        {grey,             B::light, 1,     S::alert_grey,        S::death_light,  {},             {},                     G::by_weight, false, {}},
        {warrior,          B::light, 1,     S::alert_warrior,     S::death_medium, {},             {},                     G::by_weight, false, {}},
        {brute,            B::heavy, 1,     S::alert_brute,       S::death_heavy,  {},             {},                     G::by_weight, false, {}},
        {spitter,          B::light, 1,     S::alert_spitter,     S::death_medium, S::pump_tank,   {},                     G::by_weight, false, {}},
        {stalker,          B::light, 1,     S::alert_stalker,     S::death_light,  {},             {},                     G::patter,    false, {}},
        {wraith,           B::light, 1,     S::alert_wraith,      S::death_void,   S::capacitor,   {},                     G::none,      false, {}},
        {warlock,          B::heavy, 1,     S::alert_warlock,     S::death_void,   S::capacitor,   {},                     G::by_weight, false, {}},
        {boss_overlord,    B::boss,  1,     S::alert_overlord,    S::death_boss,   S::vent_cool,   S::engine_overlord,     G::boss,      true,  {}},
        {boss_broodmother, B::boss,  0.92f, S::alert_broodmother, S::death_boss,   S::pump_tank,   S::engine_broodmother,  G::boss,      true,  {}},
        {boss_voidtyrant,  B::boss,  0.82f, S::alert_voidtyrant,  S::death_boss,   S::vent_cool,   S::engine_voidtyrant,   G::boss,      true,  {{S::deploy_tyrant}}},
        {loader,           B::heavy, 1,     S::alert_loader,      S::death_heavy,  {},             {},                     G::by_weight, true,  {{S::deploy_loader}, {S::alert_loader, 1, 1, 0.95f}}},
        {gardener,         B::heavy, 1,     S::alert_gardener,    S::death_heavy,  S::pump_tank,   {},                     G::none,      false, {{S::deploy_siege}}},
        {driller,          B::heavy, 1,     S::alert_driller,     S::death_heavy,  S::drum_turn,   {},                     G::none,      false, {}},
        {siege,            B::heavy, 1,     S::alert_siege,       S::death_heavy,  S::vent_cool,   {},                     G::siege,     true,  {{S::deploy_siege}}},
        {arsenal,          B::boss,  0.88f, S::alert_arsenal,     S::death_boss,   S::tool_change, S::engine_arsenal,      G::none,      true,  {{S::deploy_arsenal}, {S::alert_arsenal, 1, 1, 0.9f}}},
        {obelisk,          B::heavy, 1,     S::alert_obelisk,     S::death_heavy,  S::vent_cool,   {},                     G::none,      true,  {{S::deploy_obelisk}}},
        {lasher,           B::light, 1,     S::alert_warrior,     S::death_medium, S::drum_turn,   {},                     G::by_weight, false, {}},
        {coil,             B::light, 1,     S::alert_stalker,     S::death_light,  {},             {},                     G::none,      false, {}},
        {serpent,          B::boss,  1,     S::alert_driller,     S::death_boss,   S::vent_cool,   S::engine_arsenal,      G::none,      true,  {{S::alert_driller, 1.3f}, {S::boss_wake, 0.8f, 1, 0.5f}}},
        {turret,           B::heavy, 1,     S::alert_siege,       S::death_heavy,  S::vent_cool,   {},                     G::none,      false, {}},
    });
}();

struct Windup {
    AttackKind kind;
    // Empty for two reasons: melee and shot are answered before the table is read, while a beam
    // has no windup at all.
    std::optional<Sound> sound;
};
constexpr auto WINDUPS = [] {
    using enum AttackKind;
    using S = Sound;
    return std::to_array<Windup>({
        {melee,   {}},  // by the build
        {shot,    {}},  // by what it shoots
        {volley,  S::windup_pods  },
        {brood,   S::windup_brood },
        {sweep,   S::windup_saw   },
        {spear,   S::windup_spear },
        {beam,    {}},
        {throw_,  S::windup_throw },
        {lob,     S::windup_acid  },
        {slam,    S::windup_piston},
        {mend,    S::capacitor    },
        {pods,    S::windup_pods  },
        {strikes, S::windup_pods  },
        {rail,    S::rail_charge  },
        {cannon,  S::rail_charge  },
        {arc,     S::capacitor    },
        {lash,    S::windup_drum  },
    });
}();
// clang-format on
static_assert(table_is_complete(VOICES, &MachineVoice::kind, MACHINE_KINDS));
static_assert(table_is_complete(WINDUPS, &Windup::kind));

Sound shot_windup(ProjectileType type, MachineKind kind) {
    switch (type) {
        case ProjectileType::acid:
            return Sound::windup_acid;
        case ProjectileType::void_orb:
            return Sound::windup_void;
        case ProjectileType::rivet:
            // The rivets of a driller wind up like bullets, those of others only click.
            return kind == MachineKind::driller ? Sound::windup_drum : Sound::lock_click;
        case ProjectileType::bullet:
            return Sound::windup_drum;
        case ProjectileType::siege_shell:
            return Sound::windup_pods;
        case ProjectileType::breath:
            return Sound::deploy_tyrant;
        // A projectile type with no case of its own sounds like plasma.
        default:
            return Sound::windup_plasma;
    }
}

}  // namespace

const BuildSounds& build_sounds(Build build) {
    // No range check: the value must be one of the table. The reference stays valid for the whole
    // run.
    return BUILDS[size_t(build)];
}

const MachineVoice& machine_voice(MachineKind kind) {
    return VOICES[size_t(kind)];
}

float size_pitch(const Machine& machine) {
    const float height = stats_of(machine.kind).height * machine_scale(machine);
    // Falls by 0.0042 for each unit above a height of 46: a machine 100 tall gets about 0.89.
    // Below 46 it stays at 1.12, and from about 132 on at 0.76.
    return clamp(1.12f - 0.0042f * (height - 46), 0.76f, 1.12f);
}

float body_pitch(const Machine& machine) {
    const MachineVoice& voice = machine_voice(machine.kind);
    // A boss keeps the pitch of its row at any scale, such as 0.82 for boss_voidtyrant.
    return voice.build == Build::boss ? voice.pitch : size_pitch(machine);
}

float weight_pitch(float weight) {
    // The max keeps the logarithm away from zero and below. A weight of 1 gives 1.1 and a weight
    // of 4 about 0.84; light bodies stop at 1.16, heavy ones at 0.78.
    return clamp(1.1f - 0.19f * std::log(std::max(weight, 0.4f)), 0.78f, 1.16f);
}

Sound body_sound(float weight) {
    // The limits belong to the heavier side: 1.1 is medium, 1.6 heavy.
    if (weight < 1.1f) return Sound::body_light;
    return weight < 1.6f ? Sound::body_medium : Sound::body_heavy;
}

std::optional<Sound> windup_sound(const Machine& machine, const MachineAttack& attack) {
    const Build build = machine_voice(machine.kind).build;
    // A slam is a blow of the body only for a boss; from other builds it takes windup_piston from
    // the table.
    const bool is_body_blow = attack.kind == AttackKind::melee ||
                              (attack.kind == AttackKind::slam && build == Build::boss);
    if (is_body_blow) return build_sounds(build).strain;
    // Must come before the table, where the row of shot is empty and would make the attack silent.
    if (attack.kind == AttackKind::shot) return shot_windup(attack.projectile, machine.kind);
    return WINDUPS[size_t(attack.kind)].sound;
}
