/*
 * Holds one state of the game as plain values, with a small record for each marine, machine,
 * projectile, titan, drop and serpent body, all gathered in Snapshot. The records carry no
 * pointers of their own and refer to one another by small ids. Many numbers are narrower than an
 * int, so whoever fills them must keep to their range.
 */
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

#include "base/vectors.h"
#include "enemies/machine.h"
#include "enemies/titans.h"
#include "game/player.h"
#include "game/records.h"

// The game as a host sends it. Fields are named as in the records that they come from.

struct SnapDrop {
    Vec2 pos{};
    float life = 0;
    uint8_t drop_id = 0;
    PickupKind kind = PickupKind::health;
};

// Health and armour have no sign, so a value below zero has to be raised to 0 before it is stored,
// or it would wrap to a large one.
struct SnapMarine {
    MarinePull pull{};
    float state_time = 0;
    uint8_t state = 0;
    Vec3 pos{};
    float yaw = 0;
    float pitch = 0;
    float clip_progress = 0;
    float lock = 0;
    int input_seq = 0;
    Vec3 velocity{};
    float jump_buffer = 0;
    float hover_left = 0;
    // Runs from 0 to 1, while shoulder_time is 0 when idle. Both are needed to carry on a firing
    // sequence where shoulder_timer_step left it.
    float shoulder_charge = 0;
    float shoulder_time = 0;
    float bleed_out = 0;
    float revive = 0;
    uint16_t health = 0;
    uint16_t armour = 0;
    bool alive = false;
    bool on_ground = false;
    bool jump_held = false;
    uint8_t id = 0;
    uint8_t weapon = 0;
    ViewmodelState hands = ViewmodelState::idle;
    WeaponSet owned = 0;
    uint8_t locked_id = 0;
    // One byte for each pool, so 255 is the most that can be told.
    std::array<uint8_t, AMMO_POOLS> ammo{};
};

struct SnapMachine {
    Vec3 pos{};
    float move_yaw = 0;
    uint16_t health = 0;
    float progress = 0;
    // The yaw is got back by adding: a move_yaw of 1.0 and a look_yaw of 0.25 give 1.25.
    float look_yaw = 0;  // yaw - move_yaw
    float pitch = 0;
    float head_yaw = 0;
    Vec3 aim_point{};
    uint16_t max_health = 0;
    uint16_t plates_lost = 0;
    uint8_t id = 0;
    MachineKind kind = MachineKind::none;
    MachineRank rank = MachineRank::common;
    uint8_t form = 0;
    MachineState state = MachineState::ready;
    uint8_t attack_index = 0;
    uint8_t broken_zones = 0;
    LashState lash_state = LashState::idle;
    uint8_t held_marine = 255;
    bool alive = false;
    bool closed = false;
    bool deployed = false;
    bool awake = false;
    bool crouched = false;
    bool giant = false;
    bool exposed = false;
};

// The damage is not among the fields, although ray_hit_projectiles tests it, so it cannot be read
// back from here.
struct SnapProjectile {
    float age = 0;
    Vec3 pos{};
    Vec3 dir{};
    // Narrower than the input_seq of a marine: 65536 is stored as 0, so the two can be compared
    // only by their low 16 bits.
    uint16_t input_seq = 0;
    ProjectileType type = ProjectileType::bolt;
    uint8_t owner = 255;
    bool from_marine = false;
    // Set for rockets from the shoulder, which share their type with other rockets.
    bool shoulder = false;
};

struct SnapTitan {
    Vec3 pos{};
    float yaw = 0;
    float phase_time = 0;
    float walk_time = 0;
    float since_hurt = 0;
    Vec3 step_point{};
    Vec3 aim{};
    float volley_clock = 0;
    float ring_time = 0;
    Vec3 ring_origin{};
    float ring_yaw = 0;
    uint16_t health = 0;
    uint16_t max_health = 0;
    uint8_t id = 0;
    TitanKind kind = TitanKind::arch;
    TitanPhase phase = TitanPhase::idle;
    TitanPhase prev_phase = TitanPhase::idle;
    uint8_t steps = 0;
    uint8_t volley = 0;
    uint8_t volleys = 0;
    uint8_t splits = 0;
    uint8_t ring_kind = 0;
    bool alive = false;
    bool boss = false;
    bool awake = false;
    bool fallen = false;
};

struct SnapBody {
    std::vector<Vec3> joints{};
    std::vector<Surfacing> recent_surfacings{};
    // Empty is not the same as a point at the origin, so test it before use.
    std::optional<Vec3> surface_point{};
    uint8_t machine_id = 0;
    uint8_t vents_open = 0;
};

// The lists own their contents, so a copy stands by itself but costs as much as all of them
// together. A fresh one has only empty lists and zeros.
struct Snapshot {
    std::vector<uint8_t> pickups_taken{};
    std::vector<SnapDrop> drops{};
    std::vector<uint8_t> ending_block{};
    std::vector<uint8_t> stats_block{};
    std::vector<uint8_t> props_standing{};
    std::vector<uint8_t> door_states{};
    std::vector<uint8_t> floor_states{};
    std::vector<uint16_t> vault_states{};
    std::vector<uint16_t> pool_states{};
    // Six bytes for each entry; writer and reader must agree on their order, which the type does
    // not show.
    std::vector<std::array<uint8_t, 6>> eye_states{};
    std::vector<uint8_t> section_states{};
    std::vector<uint8_t> cell_set_states{};
    std::vector<Beam> beams{};
    std::vector<MachineHitMark> machine_hits{};
    std::vector<SquadAlert> squad_alerts{};
    std::vector<MessageLogEntry> messages{};
    std::vector<BurningPool> burning_pools{};
    std::vector<SnapMarine> marines{};
    std::vector<SnapMachine> machines{};
    std::vector<SnapProjectile> projectiles{};
    std::vector<GameEvent> events{};  // the class is not sent
    std::vector<SnapTitan> titans{};
    std::vector<SnapBody> serpent_bodies{};
    std::vector<uint8_t> world_block{};
    std::vector<uint8_t> fog_chunk{};
    uint32_t number = 0;
    uint32_t sector = 0;
    uint16_t kills = 0;
    uint8_t boss_down = 0;
    uint8_t spawned = 0;
    uint8_t end_state = 0;
    uint8_t fuses = 0;
    uint8_t sector_entry = 0;
    uint8_t host_seat = 0;
    uint8_t ready_time = 0;
    uint8_t ready_countdown = 0;
    uint8_t ready_mask = 0;
    // Enough for shoulder_kind to find the weapon again, together with whether shoulder weapons
    // are on, which has no field of its own here.
    uint8_t cycle = 0;
};
