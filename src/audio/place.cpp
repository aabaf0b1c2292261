/*
 * Finds the surface of a cell and the sound of an attack in constant tables. Surfaces go by the
 * style of the cell; attacks go by their kind, except that blows depend on the machine and shots
 * on the projectile. The attack and blow tables are indexed by enum value, so each row must stand
 * at the place of its kind. attack_release_sounds then emits the sound for the moments of the
 * attack that lie in the given span of time.
 */
#include "audio/place.h"

#include <algorithm>
#include <array>
#include <optional>

#include "audio/ears.h"
#include "base/tables.h"
#include "enemies/enemies.h"
#include "game/player.h"
#include "levels/world.h"

namespace {

// By the style of a cell. Further styles are metal.
struct StyleSurfaces {
    Surface floor;
    Surface wall;
};
constexpr auto STYLE_SURFACES = [] {
    using enum Surface;
    return std::to_array<StyleSurfaces>({
        {plate,    plate   },
        {grate,    plate   },
        {concrete, concrete},
        {plate,    plate   },
        {concrete, concrete},
        {concrete, plate   },
        {dirt,     plate   },
        {rock,     rock    },
        {dirt,     rock    },
    });
}();

StyleSurfaces surfaces_at(const Level& level, Cell cell) {
    // The nine rows serve styles 0 to 8. Style 12 takes row 0, and so does a cell outside the
    // level.
    const size_t style = world_has_cell(level, cell) ? level.style[world_index(level, cell)] : 0;
    return STYLE_SURFACES[style < STYLE_SURFACES.size() ? style : 0];
}

// --- Attacks

// Heavy machines have deeper shots than others.
struct ReleaseSounds {
    std::optional<Sound> light{};
    // Defaults to the light sound, so a row with one sound serves both and an empty row leaves
    // both silent.
    std::optional<Sound> heavy = light;
};

struct AttackSounds {
    AttackKind kind;
    ReleaseSounds sounds;
};
// clang-format off
constexpr auto ATTACK_SOUNDS = [] {
    using enum AttackKind;
    using S = Sound;
    // Empty rows make no sound at release, unless release_sound finds one elsewhere as it does for
    // melee and shots.
    return std::to_array<AttackSounds>({
        {melee,   {}},  // by the machine, see below
        {shot,    {}},  // by what it shoots
        {volley,  {S::missile_fire}},
        {brood,   {S::brood_release}},
        {sweep,   {}},
        {spear,   {S::spear_thrust}},
        {beam,    {}},
        {throw_,  {S::crate_throw}},
        {lob,     {S::acid_fire, S::acid_spray}},
        {slam,    {S::boss_slam}},
        {mend,    {}},
        {pods,    {S::missile_fire}},
        {strikes, {S::missile_fire}},
        {rail,    {S::rail_fire}},
        {cannon,  {}},
        {arc,     {S::lightning_start}},
        {lash,    {S::spear_thrust}},
    });
}();

struct BlowSound {
    MachineKind kind;
    std::optional<Sound> sound{};
};
constexpr auto BLOW_SOUNDS = [] {
    using enum MachineKind;
    using S = Sound;
    // A kind without a sound keeps its row, because leaving it out would shift all that follow.
    return std::to_array<BlowSound>({
        {grey},
        {warrior},
        {brute,            S::piston_punch},
        {spitter,          S::shears_snap},
        {stalker,          S::shears_snap},
        {wraith},
        {warlock,          S::piston_punch},
        {boss_overlord,    S::boss_slam},
        {boss_broodmother, S::boss_slam},
        {boss_voidtyrant,  S::boss_slam},
        {loader,           S::piston_punch},
        {gardener,         S::shears_snap},
        {driller,          S::piston_punch},
        {siege,            S::piston_punch},
        {arsenal,          S::boss_slam},
        {obelisk,          S::piston_punch},
        {lasher,           S::shears_snap},
        {coil,             S::shears_snap},
        {serpent,          S::boss_slam},
        {turret,           S::piston_punch},
    });
}();
// clang-format on
static_assert(table_is_complete(ATTACK_SOUNDS, &AttackSounds::kind));
static_assert(table_is_complete(BLOW_SOUNDS, &BlowSound::kind, MACHINE_KINDS));

// A case with one sound serves light and heavy shooters alike. Types without a case sound like
// plasma, so a new one is heard before it gets its own.
ReleaseSounds shot_sounds(ProjectileType type) {
    switch (type) {
        case ProjectileType::acid:
            return {Sound::acid_fire, Sound::acid_spray};
        case ProjectileType::void_orb:
            return {Sound::void_fire, Sound::void_heavy};
        case ProjectileType::rivet:
            return {Sound::rivet_fire};
        case ProjectileType::bullet:  // one long burst: it goes on as a loop
            return {};
        case ProjectileType::siege_shell:
            return {Sound::missile_fire};
        case ProjectileType::breath:
            return {Sound::acid_spray};
        default:
            return {Sound::plasma_fire, Sound::plasma_heavy};
    }
}

bool shoots_heavily(MachineKind kind) {
    using enum MachineKind;
    return is_boss_kind(kind) || kind == siege || kind == obelisk || kind == gardener;
}

std::optional<Sound> release_sound(const MachineAttack& attack, MachineKind kind) {
    // Blows and the driller's shots are settled before the light or heavy choice, so
    // shoots_heavily does not matter for them.
    if (attack.kind == AttackKind::melee) return BLOW_SOUNDS[size_t(kind)].sound;
    const bool is_shot = attack.kind == AttackKind::shot;
    if (is_shot && kind == MachineKind::driller) return Sound::spike_burst;
    const ReleaseSounds sounds =
        is_shot ? shot_sounds(attack.projectile) : ATTACK_SOUNDS[size_t(attack.kind)].sounds;
    // An acid shot from a gardener is acid_spray; from a kind that shoots lightly it is acid_fire.
    return shoots_heavily(kind) ? sounds.heavy : sounds.light;
}

}  // namespace

Surface floor_surface(const Level& level, Cell cell) {
    return surfaces_at(level, cell).floor;
}

Surface wall_surface(const Level& level, Cell cell) {
    return surfaces_at(level, cell).wall;
}

Surface footstep_surface(const Level& level, const Player& marine) {
    const Cell cell = world_cell_at(ground(marine.pos));
    // Feet up to 6 above the floor still count as on it, so small gaps do not turn the steps into
    // plate.
    const bool is_above = marine_feet(marine).y > world_floor_at(level, cell) + 6;
    if (is_above || world_lift_at(level, cell)) return Surface::plate;
    return floor_surface(level, cell);
}

void attack_release_sounds(EarsState& ears, const Game& game, const Machine& machine, size_t attack,
                           AttackMoments moments, Vec3 source, float pitch) {
    const auto attacks = machine_attack_list(machine.kind, machine.form);
    // An index past the end takes the last attack. The list must not be empty, as its size minus
    // one would wrap around.
    const MachineAttack& row = attacks[std::min(attack, attacks.size() - 1)];
    const auto sound = release_sound(row, machine.kind);
    if (!sound) return;
    for (const float moment : row.event_times)
        if (moment > moments.from && moment <= moments.to)
            ears_emit(ears, game, *sound, source, {.pitch = pitch});
}
