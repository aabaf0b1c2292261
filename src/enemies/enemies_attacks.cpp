/*
 * Holds the attacks of the machine kinds as constant tables and finds the right one for a machine.
 * machine_attack_list picks a list by kind and, for warriors and one overlord, by form;
 * machine_current_attack then takes the entry at machine.attack.index. The place of an entry in
 * its list is therefore its index, and moving entries changes what a stored index means. Fields
 * that an entry leaves out keep the defaults of MachineAttack. An event time is a share of
 * attack_time, so the seconds in the comments below are that product, before any factor on attack
 * speed.
 */
#include <algorithm>
#include <array>

#include "enemies/enemies.h"

namespace {

using enum AttackKind;
using enum ProjectileType;

// clang-format off
constexpr MachineAttack WARRIOR_BLOW{.windup_clip = "melee", .attack_clip = "melee",
    .event_times = {0.3f}, .kind = melee, .damage = 12, .reach = 72, .lunge_speed = 110,
    .max_range = 56, .windup_time = 0.4f, .attack_time = 0.55f, .cooldown = 0.15f,
    .same_level = true, .shared_clip = true};
// Used in both overlord lists, so a change here reaches both. The claw starts at targets under 92
// units away but reaches 108, which leaves 16 units for a target that backs off. It has no lunge,
// so that margin is all it gets.
constexpr MachineAttack OVERLORD_CLAW{.windup_clip = "windup_claw", .attack_clip = "attack_claw",
    .event_times = {0.26f}, .kind = melee, .damage = 32, .reach = 108, .max_range = 92,
    .windup_time = 0.7f, .attack_time = 0.75f, .cooldown = 0.1f, .same_level = true,
    .guarded = true};
// Six events, 0.14 of the attack apart. As the attack lasts one second, they come from 0.06 to
// 0.76 seconds after the wind-up. Without same_level it may also be aimed at a target on another
// level.
constexpr MachineAttack OVERLORD_STRIKES{.event_times = {0.06f, 0.2f, 0.34f, 0.48f, 0.62f, 0.76f},
    .kind = strikes, .projectile = falling_shell, .min_range = 220, .max_range = 1100,
    .windup_time = 1.1f, .attack_time = 1, .cooldown = 0.5f, .slot_cooldown = 10, .gun_part = true};
// Stands in four lists: both overlords, the broodmother and the voidtyrant. A change here changes
// them all. It takes effect 0.17 seconds into the attack, after a wind-up of 0.75, and its reach
// exceeds the starting range by only 10 units.
constexpr MachineAttack BOSS_SLAM{.windup_clip = "windup_claw", .attack_clip = "attack_claw",
    .event_times = {0.24f}, .kind = slam, .damage = 18, .reach = 175, .max_range = 165,
    .windup_time = 0.75f, .attack_time = 0.7f, .cooldown = 0.15f, .slot_cooldown = 5,
    .same_level = true, .needs_aim = true, .guarded = true};

// A single blow, 0.13 seconds into the attack, and no gun. Starting under 52 with a reach of 64
// leaves 12 units of margin, besides what the lunge covers.
constexpr auto GREY = std::to_array<MachineAttack>({
    {.event_times = {0.26f}, .kind = melee, .damage = 9, .reach = 64, .lunge_speed = 130,
     .max_range = 52, .windup_time = 0.3f, .attack_time = 0.5f, .cooldown = 0.12f,
     .same_level = true},
});

// The list for a warrior whose form has none of its own. The shot is entry 0 and the blow entry 1.
// The other warrior lists keep the same order, so index 1 is the blow in each of them. Four
// attacks of one bolt each come before a reload.
constexpr auto WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.15f}, .kind = shot, .shots = 1, .projectile = bolt, .max_range = 700,
     .windup_time = 0.45f, .attack_time = 0.32f, .lead = 1, .cooldown = 0.38f,
     .cooldown_jitter = 0.4f, .reload_time = 1.2f, .reload_mark = 4, .gun_part = true},
    WARRIOR_BLOW,
});

constexpr auto BRUTE = std::to_array<MachineAttack>({
    {.event_times = {0.3f}, .kind = melee, .damage = 22, .reach = 78, .lunge_speed = 70,
     .max_range = 62, .windup_time = 0.6f, .attack_time = 0.7f, .cooldown = 0.1f,
     .same_level = true},
    {.event_times = {0.3f}, .kind = slam, .damage = 16, .reach = 170, .min_range = 66,
     .max_range = 145, .windup_time = 0.65f, .attack_time = 0.7f, .cooldown = 0.3f,
     .slot_cooldown = 3.5f, .same_level = true},
});

// The bite takes effect twice, at 0.16 and 0.52 seconds, and a reload follows each bite. The lob
// may go to another level, while bite and acid need the target on the same one. Losing the gun
// leaves only the bite.
constexpr auto SPITTER = std::to_array<MachineAttack>({
    {.windup_clip = "windup_bite", .attack_clip = "attack_bite", .event_times = {0.2f, 0.65f},
     .kind = melee, .damage = 8, .reach = 92, .lunge_speed = 150, .max_range = 72,
     .windup_time = 0.38f, .attack_time = 0.8f, .cooldown = 0.3f, .reload_time = 0.6f,
     .slot_cooldown = 1.2f, .reload_mark = 1, .same_level = true},
    {.event_times = {0.3f}, .kind = lob, .shots = 1, .min_range = 130, .max_range = 620,
     .windup_time = 0.65f, .attack_time = 0.3f, .cooldown = 0.5f, .cooldown_jitter = 0.4f,
     .slot_cooldown = 6.5f, .gun_part = true},
    {.event_times = {0.15f}, .kind = shot, .shots = 1, .projectile = acid, .max_range = 660,
     .windup_time = 0.6f, .attack_time = 0.5f, .lead = 0.8f, .cooldown = 0.3f,
     .cooldown_jitter = 0.5f, .reload_time = 1.4f, .reload_mark = 4, .same_level = true,
     .gun_part = true},
});

// Two quick hits, at 0.07 and 0.42 seconds. The second comes late in the attack, so a shorter
// attack_time moves both and narrows the gap between them.
constexpr auto STALKER = std::to_array<MachineAttack>({
    {.event_times = {0.14f, 0.84f}, .kind = melee, .damage = 5, .reach = 64, .lunge_speed = 200,
     .max_range = 50, .windup_time = 0.22f, .attack_time = 0.5f, .cooldown = 0.2f,
     .same_level = true},
});

// Its only attack has no min_range, so it also serves at close quarters. It is not marked
// gun_part, so it does not depend on a gun. Five orbs are fired before a reload.
constexpr auto WRAITH = std::to_array<MachineAttack>({
    {.event_times = {0.15f}, .kind = shot, .shots = 1, .projectile = void_orb, .max_range = 640,
     .windup_time = 0.4f, .attack_time = 0.4f, .lead = 1, .cooldown = 0.12f,
     .cooldown_jitter = 0.3f, .reload_time = 1.25f, .reload_mark = 5, .same_level = true},
});

// The mend has no event times, so it cannot be driven by events like the others. The orbs leave
// one by one at 0.15, 0.4 and 0.65 seconds. With one shot in each event, the fan adds nothing to
// attack_aim_tolerance.
constexpr auto WARLOCK = std::to_array<MachineAttack>({
    {.windup_clip = "windup_mend", .attack_clip = "attack_mend", .kind = mend, .max_range = 2000,
     .windup_time = 0.6f, .attack_time = 2, .cooldown = 0.4f, .slot_cooldown = 8, .gun_part = true},
    {.event_times = {0.15f, 0.4f, 0.65f}, .kind = shot, .shots = 1, .projectile = void_orb,
     .fan = 0.16f, .max_range = 780, .windup_time = 0.6f, .attack_time = 1, .lead = 1,
     .cooldown = 0.1f, .cooldown_jitter = 0.25f, .reload_time = 1.2f, .reload_mark = 3,
     .same_level = true, .gun_part = true},
    {.windup_clip = "melee", .attack_clip = "melee", .event_times = {0.3f}, .kind = melee,
     .damage = 18, .reach = 78, .lunge_speed = 90, .max_range = 60, .windup_time = 0.45f,
     .attack_time = 0.6f, .cooldown = 0.15f, .same_level = true, .shared_clip = true},
});

// Claw and slam cover close range, the others what lies further off. The claw, the slam and the
// gun are guarded; the strikes and the volley are not. GUN_OVERLORD keeps the same five places, so
// an index has the same role in both lists.
constexpr auto OVERLORD = std::to_array<MachineAttack>({
    OVERLORD_CLAW,
    OVERLORD_STRIKES,
    {.event_times = {0.15f, 0.35f, 0.55f, 0.75f}, .kind = volley, .min_range = 170,
     .max_range = 1000, .windup_time = 1, .attack_time = 0.9f, .cooldown = 0.5f, .slot_cooldown = 8,
     .gun_part = true},
    BOSS_SLAM,
    {.windup_clip = "windup_gun", .attack_clip = "attack_gun", .event_times = {0.15f}, .kind = shot,
     .shots = 3, .projectile = bolt, .fan = 0.16f, .max_range = 840, .windup_time = 0.4f,
     .attack_time = 0.32f, .lead = 0.8f, .cooldown = 0.08f, .cooldown_jitter = 0.25f,
     .reload_time = 0.9f, .reload_mark = 6, .same_level = true, .guarded = true},
});

// The brood is tied to zones 0 and 1 by 0b11 and stays usable while one of them holds. The seven
// strikes fall in a line, 0.156 seconds apart. Strikes, lob and shot share the same gun clips, so
// a change to those clips shows in all three.
constexpr auto BROODMOTHER = std::to_array<MachineAttack>({
    {.windup_clip = "windup_claw", .attack_clip = "attack_claw", .event_times = {0.26f},
     .kind = melee, .damage = 36, .reach = 116, .max_range = 100, .windup_time = 0.75f,
     .attack_time = 0.75f, .cooldown = 0.12f, .same_level = true, .guarded = true},
    {.event_times = {0.3f, 0.55f}, .kind = brood, .min_range = 170, .max_range = 1200,
     .windup_time = 1.2f, .attack_time = 0.7f, .cooldown = 0.6f, .slot_cooldown = 13,
     .lost_with = 0b11},
    {.windup_clip = "windup_gun", .attack_clip = "attack_gun",
     .event_times = {0.06f, 0.19f, 0.32f, 0.45f, 0.58f, 0.71f, 0.84f}, .kind = strikes,
     .projectile = falling_acid, .in_line = true, .min_range = 230, .max_range = 1000,
     .windup_time = 1, .attack_time = 1.2f, .cooldown = 0.5f, .slot_cooldown = 12},
    BOSS_SLAM,
    {.windup_clip = "windup_gun", .attack_clip = "attack_gun", .event_times = {0.3f}, .kind = lob,
     .shots = 3, .min_range = 200, .max_range = 620, .windup_time = 0.65f, .attack_time = 0.3f,
     .cooldown = 0.5f, .cooldown_jitter = 0.4f, .slot_cooldown = 11},
    {.windup_clip = "windup_gun", .attack_clip = "attack_gun", .event_times = {0.15f}, .kind = shot,
     .shots = 5, .projectile = acid, .fan = 0.16f, .max_range = 800, .windup_time = 0.5f,
     .attack_time = 0.3f, .lead = 0.8f, .cooldown = 0.25f, .cooldown_jitter = 0.3f,
     .reload_time = 1, .reload_mark = 5, .same_level = true, .guarded = true},
});

// The beam reaches 1100 but starts only below 900, so a target that runs while it builds up is
// still within reach. The rail winds up for 1.7 seconds, the longest in this list, and then takes
// effect after 0.02. The five orbs span 4 * 0.16 = 0.64 radians.
constexpr auto VOIDTYRANT = std::to_array<MachineAttack>({
    {.windup_clip = "windup_claw", .attack_clip = "attack_claw", .event_times = {0.26f},
     .kind = melee, .damage = 40, .reach = 122, .max_range = 106, .windup_time = 0.75f,
     .attack_time = 0.75f, .cooldown = 0.12f, .same_level = true, .guarded = true},
    {.event_times = {0.26f}, .kind = beam, .damage = 15, .reach = 1100, .min_range = 190,
     .max_range = 900, .windup_time = 0.3f, .attack_time = 0.5f, .cooldown = 0.4f, .reload_time = 1,
     .slot_cooldown = 11, .reload_mark = 1},
    {.event_times = {0.05f}, .kind = rail, .damage = 26, .min_range = 260, .max_range = 1500,
     .windup_time = 1.7f, .attack_time = 0.4f, .cooldown = 0.6f, .slot_cooldown = 10},
    BOSS_SLAM,
    {.event_times = {0.15f}, .kind = shot, .shots = 5, .projectile = void_orb, .fan = 0.16f,
     .max_range = 920, .windup_time = 0.35f, .attack_time = 0.3f, .lead = 0.9f, .cooldown = 0.08f,
     .cooldown_jitter = 0.2f, .reload_time = 1.2f, .reload_mark = 6, .same_level = true,
     .guarded = true},
});

// Claw and rivet ranges meet at 76 without overlapping, because max_range is exclusive. Change
// both together, or a gap or an overlap appears. The throw needs no gun, so it remains, with the
// claw, when the gun is lost.
constexpr auto LOADER = std::to_array<MachineAttack>({
    {.windup_clip = "windup_claw", .attack_clip = "attack_claw", .event_times = {0.28f},
     .kind = melee, .damage = 20, .reach = 94, .lunge_speed = 60, .max_range = 76,
     .windup_time = 0.5f, .attack_time = 0.62f, .cooldown = 0.2f, .same_level = true},
    {.windup_clip = "windup_throw", .attack_clip = "attack_throw", .event_times = {0.25f},
     .kind = throw_, .min_range = 170, .max_range = 620, .windup_time = 0.85f, .attack_time = 0.9f,
     .cooldown = 0.1f, .slot_cooldown = 7},
    {.event_times = {0.15f}, .kind = shot, .shots = 1, .projectile = rivet, .min_range = 76,
     .max_range = 620, .windup_time = 0.35f, .attack_time = 0.3f, .lead = 1, .cooldown = 0.1f,
     .cooldown_jitter = 0.3f, .reload_time = 1.6f, .reload_mark = 6, .gun_part = true},
});

// Four events of three make twelve pods in an attack. They need zone 3 or 4, from 0b11000, and the
// beam needs zone 0, from 0b1. Both also need the gun. The lead of the pods does not turn the
// machine ahead of its target, since lead_seconds gives 0 for that kind.
constexpr auto GARDENER = std::to_array<MachineAttack>({
    {.windup_clip = "windup_claw", .attack_clip = "attack_claw", .event_times = {0.3f},
     .kind = melee, .damage = 22, .reach = 140, .max_range = 124, .windup_time = 0.5f,
     .attack_time = 0.6f, .cooldown = 0.25f, .same_level = true},
    {.windup_clip = "windup_pods", .attack_clip = "attack_pods", .recover_clip = "reload_pods",
     .event_times = {0.15f, 0.35f, 0.55f, 0.75f}, .kind = pods, .shots = 3, .projectile = pod,
     .fan = 0.09f, .min_range = 180, .max_range = 1100, .windup_time = 0.9f, .attack_time = 0.9f,
     .lead = 0.7f, .cooldown = 0.4f, .reload_time = 1.4f, .slot_cooldown = 7.5f, .reload_mark = 1,
     .gun_part = true, .lost_with = 0b11000},
    {.windup_clip = "deploy", .attack_clip = "beam", .recover_clip = "reload_laser",
     .event_times = {0.26f}, .kind = beam, .damage = 12, .reach = 1000, .min_range = 140,
     .max_range = 850, .windup_time = 0.3f, .attack_time = 0.5f, .cooldown = 0.4f,
     .reload_time = 1.6f, .slot_cooldown = 5.5f, .reload_mark = 1, .gun_part = true,
     .lost_with = 0b1},
});

// Seven rivets at once span 6 * 0.2 = 1.2 radians and add 0.48 to the aim tolerance. The lead is
// left at 0, but attack_lead_trust turns that into a factor of 0.8, so the driller still aims
// ahead. With a reload_mark of 2 it reloads after every second attack.
constexpr auto DRILLER = std::to_array<MachineAttack>({
    {.event_times = {0.3f}, .kind = shot, .shots = 7, .projectile = rivet, .fan = 0.2f,
     .max_range = 900, .windup_time = 0.5f, .attack_time = 0.3f, .cooldown = 0.25f,
     .reload_time = 1, .reload_mark = 2},
});

// The shell starts only at 420, while the beam covers 130 to 780, so both are possible between
// those two distances. Beam and shell need the gun, and without it only the claw is left.
constexpr auto SIEGE = std::to_array<MachineAttack>({
    {.windup_clip = "windup_claw", .attack_clip = "attack_claw", .event_times = {0.3f},
     .kind = melee, .damage = 16, .reach = 92, .max_range = 78, .windup_time = 0.6f,
     .attack_time = 0.65f, .cooldown = 0.3f, .same_level = true},
    {.event_times = {0.26f}, .kind = beam, .damage = 15, .reach = 1000, .min_range = 130,
     .max_range = 780, .windup_time = 0.3f, .attack_time = 0.5f, .cooldown = 0.3f,
     .reload_time = 1.6f, .slot_cooldown = 4, .reload_mark = 1, .gun_part = true},
    {.event_times = {0.3f}, .kind = shot, .shots = 1, .projectile = siege_shell,
     .min_range = 420, .max_range = 1000, .windup_time = 1, .attack_time = 0.5f, .lead = 0.5f,
     .cooldown = 0.5f, .cooldown_jitter = 0.4f, .reload_time = 0.9f, .slot_cooldown = 8,
     .reload_mark = 1, .gun_part = true},
});

// Each attack has a recover clip for the weapon it uses. The cannon has no event times:
// cannon_fire_window opens it from 0.12 to 1.38 seconds of its 1.5. The last entry fires 16 times
// three bullets, 48 in an attack and 240 before a reload, with rounds 0.066 seconds apart. The
// spear has to be aimed within 0.09 radians, the narrowest fixed tolerance.
constexpr auto ARSENAL = std::to_array<MachineAttack>({
    {.windup_clip = "windup_saw", .attack_clip = "attack_saw", .recover_clip = "equip_saw",
     .event_times = {0.25f}, .kind = sweep, .damage = 24, .reach = 215, .max_range = 205,
     .windup_time = 0.8f, .attack_time = 1, .cooldown = 0.3f, .reload_time = 0.7f,
     .slot_cooldown = 5, .same_level = true},
    {.windup_clip = "windup_spear", .attack_clip = "attack_spear", .recover_clip = "equip_spear",
     .event_times = {0.35f}, .kind = spear, .damage = 32, .reach = 420, .max_range = 390,
     .windup_time = 1, .attack_time = 0.6f, .cooldown = 0.3f, .reload_time = 0.7f,
     .slot_cooldown = 6, .same_level = true},
    {.windup_clip = "windup_cannon", .attack_clip = "attack_cannon", .recover_clip = "equip_cannon",
     .kind = cannon, .damage = 22, .reach = 1500, .min_range = 260, .max_range = 1150,
     .windup_time = 1.3f, .attack_time = 1.5f, .cooldown = 0.4f, .reload_time = 0.7f,
     .slot_cooldown = 11},
    {.windup_clip = "windup_launcher", .attack_clip = "attack_launcher",
     .recover_clip = "equip_launcher", .event_times = {0.15f, 0.32f, 0.49f, 0.66f, 0.83f},
     .kind = volley, .min_range = 200, .max_range = 1600, .windup_time = 0.9f, .attack_time = 1,
     .cooldown = 0.3f, .reload_time = 0.7f, .slot_cooldown = 8},
    {.windup_clip = "windup_cannon", .attack_clip = "attack_cannon", .recover_clip = "equip_cannon",
     .event_times = {0.04f, 0.1f, 0.16f, 0.22f, 0.28f, 0.34f, 0.4f, 0.46f,
                     0.52f, 0.58f, 0.64f, 0.7f, 0.76f, 0.82f, 0.88f, 0.94f},
     .kind = shot, .shots = 3, .projectile = bullet, .fan = 0.035f, .max_range = 1600,
     .windup_time = 0.7f, .attack_time = 1.1f, .lead = 1, .cooldown = 0.1f,
     .cooldown_jitter = 0.15f, .reload_time = 0.7f, .reload_mark = 5},
});

// Two events of two shots give four plasma shots in an attack and twelve before a reload. The beam
// starts on the side that aim_begin chooses. It names no cooldown, so that stays 0, and a reload
// follows each beam.
constexpr auto OBELISK = std::to_array<MachineAttack>({
    {.event_times = {0.2f, 0.55f}, .kind = shot, .shots = 2, .projectile = plasma,
     .fan = 0.08f, .max_range = 1200, .windup_time = 0.5f, .attack_time = 0.4f, .lead = 1,
     .cooldown = 0.38f, .cooldown_jitter = 0.4f, .reload_time = 1.3f, .reload_mark = 3},
    {.event_times = {0.26f}, .kind = beam, .damage = 14, .reach = 1100, .max_range = 900,
     .windup_time = 0.3f, .attack_time = 0.5f, .reload_time = 1.4f, .reload_mark = 1},
});

// The rope is 640 long but is thrown only at targets below 576, which leaves 64 units for one that
// moves away. The blow covers what is under 58, and between 58 and 176 neither attack starts.
// lead_seconds caps the lead of the lash at 0.9 seconds.
constexpr auto LASHER = std::to_array<MachineAttack>({
    {.windup_clip = "strike", .attack_clip = "strike", .recover_clip = "idle",
     .event_times = {0.3f}, .kind = melee, .damage = 28, .reach = 72, .lunge_speed = 80,
     .max_range = 58, .windup_time = 0.34f, .attack_time = 0.5f, .cooldown = 0.3f,
     .same_level = true},
    {.windup_clip = "spin", .attack_clip = "throw", .recover_clip = "pull", .event_times = {0.4f},
     .kind = lash, .rope = 640, .min_range = 176, .max_range = 576, .windup_time = 0.8f,
     .attack_time = 0.5f, .lead = 0.35f, .cooldown = 0.4f, .cooldown_jitter = 0.5f,
     .reload_time = 0.9f, .slot_cooldown = 3.2f, .same_level = true},
});

// The bite reaches only 30 units but starts from up to 140, so it lives by its lunge: at 420 units
// a second, the 0.26 seconds before the event cover about 109, and 109 + 30 is just under 140.
// Range, lunge speed and event time have to change together.
constexpr auto COIL = std::to_array<MachineAttack>({
    {.windup_clip = "rear", .attack_clip = "bite", .recover_clip = "slither",
     .event_times = {0.62f}, .kind = melee, .damage = 8, .reach = 30, .lunge_speed = 420,
     .max_range = 140, .windup_time = 0.55f, .attack_time = 0.42f, .cooldown = 0.55f,
     .cooldown_jitter = 0.5f, .same_level = true},
});

// The breath is thirteen single shots, 0.119 seconds apart. The drill depends on its lunge: 620
// units a second for 0.3 seconds covers about 188, and with a reach of 120 that makes 308. The
// sweep asks for the idle clip throughout and, unlike the drill, may start at a target on another
// level.
constexpr auto SERPENT = std::to_array<MachineAttack>({
    {.windup_clip = "open", .attack_clip = "breathe", .recover_clip = "close",
     .event_times = {0.04f, 0.11f, 0.18f, 0.25f, 0.32f, 0.39f, 0.46f,
                     0.53f, 0.6f, 0.67f, 0.74f, 0.81f, 0.88f},
     .kind = shot, .shots = 1, .projectile = breath, .min_range = 140, .max_range = 1150,
     .windup_time = 1.25f, .attack_time = 1.7f, .lead = 0.5f, .cooldown = 0.4f,
     .reload_time = 0.75f, .slot_cooldown = 6.5f},
    {.windup_clip = "drill", .attack_clip = "drill", .recover_clip = "idle", .event_times = {0.55f},
     .kind = melee, .damage = 30, .reach = 120, .lunge_speed = 620, .max_range = 330,
     .windup_time = 0.85f, .attack_time = 0.55f, .cooldown = 0.3f, .reload_time = 0.4f,
     .slot_cooldown = 4, .same_level = true},
    {.windup_clip = "idle", .attack_clip = "idle", .recover_clip = "idle", .event_times = {0.05f},
     .kind = sweep, .damage = 24, .reach = 330, .max_range = 360, .windup_time = 0.95f,
     .attack_time = 0.6f, .cooldown = 0.3f, .reload_time = 0.4f, .slot_cooldown = 5},
});

// Both attacks need the gun, so a turret without it has nothing left to use. Neither has a
// min_range or asks for the same level. The burst fires six single bullets 0.135 seconds apart and
// reloads after each attack.
constexpr auto TURRET = std::to_array<MachineAttack>({
    {.event_times = {0.05f}, .kind = rail, .damage = 22, .max_range = 1500, .windup_time = 1.5f,
     .attack_time = 0.5f, .cooldown = 0.7f, .cooldown_jitter = 0.4f, .reload_time = 1.2f,
     .slot_cooldown = 4.5f, .reload_mark = 1, .gun_part = true},
    {.event_times = {0.1f, 0.25f, 0.4f, 0.55f, 0.7f, 0.85f}, .kind = shot, .shots = 1,
     .projectile = bullet, .fan = 0.04f, .max_range = 1400, .windup_time = 1,
     .attack_time = 0.9f, .lead = 0.8f, .cooldown = 0.6f, .cooldown_jitter = 0.4f,
     .reload_time = 1.6f, .reload_mark = 1, .gun_part = true},
});

// The list of an overlord in form 3. The gun's 17 event times fill the field to its capacity, so
// another event needs a larger Few in MachineAttack. With two bullets each they make 34 in an
// attack. The last event comes 0.03 after the one before, the others 0.06.
constexpr auto GUN_OVERLORD = std::to_array<MachineAttack>({
    OVERLORD_CLAW,
    OVERLORD_STRIKES,
    {.event_times = {0.2f, 0.6f}, .kind = pods, .shots = 1, .projectile = splitter,
     .min_range = 170, .max_range = 1000, .windup_time = 1, .attack_time = 0.9f, .lead = 0.6f,
     .cooldown = 0.5f, .slot_cooldown = 7, .gun_part = true},
    BOSS_SLAM,
    {.windup_clip = "windup_gun", .attack_clip = "attack_gun",
     .event_times = {0.04f, 0.1f, 0.16f, 0.22f, 0.28f, 0.34f, 0.4f, 0.46f,
                     0.52f, 0.58f, 0.64f, 0.7f, 0.76f, 0.82f, 0.88f, 0.94f, 0.97f},
     .kind = shot, .shots = 2, .projectile = bullet, .fan = 0.05f, .max_range = 840,
     .windup_time = 0.8f, .attack_time = 1.2f, .lead = 0.8f, .cooldown = 0.2f,
     .cooldown_jitter = 0.3f, .reload_time = 1, .reload_mark = 4, .same_level = true,
     .guarded = true},
});

// Fires twice in an attack, at 0.05 and 0.2 seconds, and so eight times before a reload. Like the
// other warrior guns it is a gun_part, so the shared blow is what remains once the gun is gone.
constexpr auto PLASMA_WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.12f, 0.5f}, .kind = shot, .shots = 1, .projectile = plasma,
     .max_range = 700, .windup_time = 0.45f, .attack_time = 0.4f, .lead = 1, .cooldown = 0.38f,
     .cooldown_jitter = 0.4f, .reload_time = 1.2f, .reload_mark = 4, .gun_part = true},
    WARRIOR_BLOW,
});

// Ten bullets, 0.09 seconds apart, and twenty before a reload. The wind-up of 0.8 seconds is twice
// that of the blow.
constexpr auto GUN_WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.05f, 0.14f, 0.23f, 0.32f, 0.41f, 0.5f, 0.59f, 0.68f, 0.77f, 0.86f},
     .kind = shot, .shots = 1, .projectile = bullet, .max_range = 700, .windup_time = 0.8f,
     .attack_time = 1, .lead = 1, .cooldown = 0.38f, .cooldown_jitter = 0.4f, .reload_time = 1.6f,
     .reload_mark = 2, .gun_part = true},
    WARRIOR_BLOW,
});

// Two rockets, at 0.07 and 0.3 seconds, and then a reload. They start from 150 units, while the
// blow ends at 56, so between those distances neither attack starts.
constexpr auto ROCKET_WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.12f, 0.5f}, .kind = pods, .shots = 1, .projectile = machine_rocket,
     .min_range = 150, .max_range = 950, .windup_time = 0.95f, .attack_time = 0.6f, .lead = 0.6f,
     .cooldown = 0.5f, .cooldown_jitter = 0.5f, .reload_time = 1.45f, .slot_cooldown = 2.2f,
     .reload_mark = 1, .gun_part = true},
    WARRIOR_BLOW,
});

constexpr auto RAIL_WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.05f}, .kind = rail, .damage = 34, .min_range = 160, .max_range = 1400,
     .windup_time = 1.25f, .attack_time = 0.4f, .cooldown = 0.6f, .cooldown_jitter = 0.5f,
     .reload_time = 1.45f, .slot_cooldown = 2, .reload_mark = 1, .gun_part = true},
    WARRIOR_BLOW,
});

// The arc reaches 600 but starts below 520, which leaves 80 units for a target that moves off.
// attack_aim_tolerance allows it 1.4 radians, so it need only face the target roughly. It has no
// min_range and so overlaps the blow.
constexpr auto TESLA_WARRIOR = std::to_array<MachineAttack>({
    {.event_times = {0.3f}, .kind = arc, .damage = 20, .reach = 600, .max_range = 520,
     .windup_time = 1, .attack_time = 0.5f, .cooldown = 0.6f, .cooldown_jitter = 0.5f,
     .reload_time = 1.45f, .slot_cooldown = 1.2f, .reload_mark = 2, .gun_part = true},
    WARRIOR_BLOW,
});
// clang-format on

struct AttackList {
    MachineKind kind;
    // Only a view. The lists it points to are constants that last as long as the program, so
    // copies of the span stay valid.
    std::span<const MachineAttack> attacks;
};
// Built in a lambda that runs at once, so the names of MachineKind stay inside it and do not mix
// with the attack and projectile names used above.
constexpr auto ATTACKS = [] {
    using enum MachineKind;
    return std::to_array<AttackList>({
        {grey,             GREY       },
        {warrior,          WARRIOR    },
        {brute,            BRUTE      },
        {spitter,          SPITTER    },
        {stalker,          STALKER    },
        {wraith,           WRAITH     },
        {warlock,          WARLOCK    },
        {boss_overlord,    OVERLORD   },
        {boss_broodmother, BROODMOTHER},
        {boss_voidtyrant,  VOIDTYRANT },
        {loader,           LOADER     },
        {gardener,         GARDENER   },
        {driller,          DRILLER    },
        {siege,            SIEGE      },
        {arsenal,          ARSENAL    },
        {obelisk,          OBELISK    },
        {lasher,           LASHER     },
        {coil,             COIL       },
        {serpent,          SERPENT    },
        {turret,           TURRET     },
    });
}();
// machine_attack_list takes a row by the number of its kind without searching, so the table has to
// hold the kinds in full. This check stops the build when it does not.
static_assert(table_is_complete(ATTACKS, &AttackList::kind, MACHINE_KINDS));

}  // namespace

std::span<const MachineAttack> machine_attack_list(MachineKind kind, uint8_t form) {
    // Tested before the table, whose overlord row serves the other forms.
    if (kind == MachineKind::boss_overlord && form == 3) return GUN_OVERLORD;
    // Only warriors go on to the switch. For other kinds the form is ignored here.
    if (kind != MachineKind::warrior) return ATTACKS[size_t(kind)].attacks;
    switch (form) {
        case 1:
            return PLASMA_WARRIOR;
        case 2:
            return GUN_WARRIOR;
        case 4:
            return ROCKET_WARRIOR;
        case 5:
            return RAIL_WARRIOR;
        case 6:
            return TESLA_WARRIOR;
        // Takes form 0, form 3 and anything above 6, so an unknown form still gets a usable list.
        default:
            return WARRIOR;
    }
}

const MachineAttack& machine_current_attack(const Machine& machine) {
    const auto attacks = machine_attack_list(machine.kind, machine.form);
    // An index past the end gives the last entry: index 7 in a warrior's list of two becomes 1.
    // This also covers an index kept from a longer list. It needs a list with at least one entry,
    // since size() - 1 would wrap around on an empty one. The reference points into a constant
    // table and outlives the machine.
    return attacks[std::min(size_t(machine.attack.index), attacks.size() - 1)];
}
