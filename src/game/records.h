#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/tables.h"
#include "base/vectors.h"
#include "levels/levels.h"

// What the fight leaves in the world, and what the game counts and says.

enum class ProjectileType : uint8_t {
    bolt,
    nail,
    rocket,
    acid,
    void_orb,
    seeker,
    mine,
    rivet,
    thrown_load,
    implosion,
    implosion_field,
    plasma,
    bullet,
    siege_shell,
    pod,
    splitter,
    fragment,
    falling_shell,
    falling_acid,
    machine_rocket,
    hook,
    breath
};
constexpr size_t PROJECTILE_TYPES = ENUM_SIZE<ProjectileType>;

// Rows of WEAPON_AMMO_TABLE.
enum WeaponSlot : uint8_t {
    FIST,
    SHOTGUN,
    NAILGUN,
    ROCKET_LAUNCHER,
    LIGHTNING,
    RAILGUN,
    SWARM,
    IMPLODER,
    SHOULDER_WEAPON,  // only in statistics and as the acting weapon
    NO_WEAPON = 255
};
constexpr size_t WEAPONS = SHOULDER_WEAPON;

// Weapons that a marine has: bit n = slot n.
using WeaponSet = uint8_t;
constexpr auto ALL_WEAPONS = WeaponSet((1u << WEAPONS) - 1);
static_assert(ALL_WEAPONS >> (WEAPONS - 1) == 1, "WeaponSet needs a bit for each weapon");

constexpr WeaponSet weapon_bit(size_t slot) {
    return WeaponSet(1u << slot);
}

enum class PickupKind : uint8_t { health, armour, shells, nails, rockets, cells, fuse, slugs, map };

enum class BeamStyle : uint8_t {
    lightning,
    slug,
    siege,
    obelisk,
    tyrant,
    sight,
    rail_sight,
    rail,
    cannon,
    heavy_rail,
    titan
};
constexpr size_t BEAM_STYLES = ENUM_SIZE<BeamStyle>;

enum class SquadAlertKind : uint8_t {
    target_spotted,
    target_lost,
    flanking,
    falling_back,
    machine_down,
    unseen_attack,
    mending,
    none
};

enum class EventClass : uint8_t { blast, flash, other };

// Rows of EVENT_KIND_TABLE.
enum class EventKind : uint8_t {
    fist_hit,
    pellet_hit,
    nail_hit,
    rivet_hit,
    arc_hit,
    bolt_hit,
    machine_bolt_hit,
    acid_hit,
    void_hit,
    rocket_blast,
    seeker_blast,
    machine_seeker_blast,
    mine_blast,
    load_blast,
    slug_hit,
    siege_burn,
    obelisk_burn,
    tyrant_burn,
    machine_hurt,
    spark_burst,
    part_spark,
    implosion,
    implosion_blast,
    burst,
    explosion,
    plasma_hit,
    bullet_hit,
    siege_blast,
    pod_blast,
    fragment_blast,
    shell_blast,
    acid_blast,
    rail_hit,
    heavy_beam_hit,
    attack_flash,
    blocked_hit,
    core_hit,
    breath_hit
};
constexpr size_t EVENT_KINDS = ENUM_SIZE<EventKind>;

struct Projectile {
    Vec3 pos{};
    Vec3 dir{};      // of flight; of lobbed shots no unit vector
    float life = 0;  // left
    float age = 0;   // since launch
    int damage = 0;
    float fall_delay = 0;    // of falling shots; of a splitter the time at which it bursts
    float impact_scale = 1;  // of the blast radius
    Vec3 draw_offset{};      // clients only, fades
    float speed_scale = 1;
    uint16_t input_seq = 0;
    MachineKind source_kind = MachineKind::none;
    uint8_t target_id = 255;     // homing target; of a hook its lasher
    uint8_t owner = 255;         // marine id
    uint8_t weapon = NO_WEAPON;  // of the marine, for its counters; guests do not know it
    ProjectileType type = ProjectileType::bolt;
    bool from_marine = false;  // hits machines
    bool gravity = false;
    bool predicted = false;  // made by a client for itself
    bool shoulder = false;   // from a shoulder weapon
};

struct Pickup {
    Vec2 pos{};
    float phase = 0;      // of the bob
    float life = 0;       // seconds left
    uint8_t drop_id = 0;  // 1..255 of a drop, 0 of the sector's own
    PickupKind kind = PickupKind::health;
    bool taken = false;
};

// Something that is seen and heard where it happened.
struct GameEvent {
    float gain = 1;
    Vec3 pos{};
    Vec3 dir{};  // that the effect faces
    float age = 0;
    float life = 0;
    uint16_t seq = 0;  // 1..32767; the top bit marks a client's own prediction
    uint16_t input_seq = 0;
    uint8_t source = 255;  // marine id
    EventClass event_class = EventClass::other;
    EventKind kind = EventKind::fist_hit;
};

// A bit of debris.
struct Particle {
    Vec3 pos{};
    Vec3 vel{};
    Vec3 angles{};
    Vec3 spins{};
    float size = 0;  // half a side
    float life = 0;
    uint32_t colour = 0;
    bool resting = false;
};
constexpr size_t MAX_PARTICLES = 256;

constexpr uint8_t SHOULDER_BEAM = 0x40;  // added to the owner of a shoulder weapon's beam

// How something goes on that another machine moves, until there is news of it.
struct Course {
    Vec3 told{};   // its place in the last news
    Vec3 step{};   // that it takes in a tick
    Vec3 error{};  // from there to where it is seen; fades
};

struct Beam {
    Vec3 start{};
    Vec3 end{};
    float strength = 0;   // share of its life left
    float time_left = 0;  // 0 and 0 last one tick
    float duration = 0;
    BeamStyle style = BeamStyle::lightning;
    bool hostile = false;
    uint8_t owner = 0;      // marine or machine id
    Course start_course{};  // of a machine's that a host has told
    Course end_course{};
};

struct BeamColour {
    BeamStyle style;
    uint32_t colour;
};
constexpr auto BEAM_COLOURS = [] {
    using enum BeamStyle;
    return std::to_array<BeamColour>({
        {lightning,  0x60D0FF},
        {slug,       0x78FFD0},
        {siege,      0xFF6A28},
        {obelisk,    0x40E8FF},
        {tyrant,     0xB050FF},
        {sight,      0xFF3030},
        {rail_sight, 0xFF2414},
        {rail,       0xC868FF},
        {cannon,     0xFF5A1E},
        {heavy_rail, 0xFF8466},
        {titan,      0xFFB070},
    });
}();
static_assert(table_is_complete(BEAM_COLOURS, &BeamColour::style));

// Where a machine was hit, for the glow on its hull.
struct MachineHitMark {
    Vec3 point{};
    Vec3 dir{};
    float age = 0;
    float strength = 0;  // 0..1
    uint8_t machine_id = 0;
};

// Acid or fire that burns on the floor.
struct BurningPool {
    Vec3 pos{};
    float age = 0;
    MachineKind kind = MachineKind::none;  // that shot it; a serpent's burns hotter
};

// What a machine calls out to the others.
constexpr float ALERT_LIFE = 0.6f;  // seconds
struct SquadAlert {
    float age = 0;
    uint8_t seq = 0;
    uint8_t machine = 0;
    SquadAlertKind kind = SquadAlertKind::none;
    bool fresh = false;
};

// A place that machines will hear of.
struct AlertPosition {
    Vec2 point{};
    Vec3 source{};
    float time = 0;
    bool wakes_sleepers = false;
};

// What the machines know of a marine's habits.
struct MarineWatch {
    Vec2 anchor{};
    float anchor_time = 0;
    float approach = 0;
    float fire_memory = 0;
    bool camping = false;
    bool rushing = false;
    bool retreating = false;
};

struct CoverPoint {
    std::array<Vec2, 8> peek_spots{};
    Vec3 pos{};
    float cell_light = 0;  // 0 dark .. 1 lit
    float openness = 0;    // mean free distance around it
    uint8_t peek_count = 0;
};

constexpr float POWER_CUT_RADIUS = 620;

// A generator that is down, and the part of the sector that it leaves in the dark.
struct PowerCut {
    uint64_t prop = 0;
    uint32_t in_zone = 0;  // 1: the cells of the rectangle, else a circle
    int x0 = 0;
    int z0 = 0;
    int x1 = 0;
    int z1 = 0;
    Vec2 pos{};
    float age = 0;
};

struct BlastParams {
    int amount = 0;         // to machines
    int marine_amount = 0;  // to marines
    float radius = 0;
    float gain = 1;
    EventKind event_kind = EventKind::explosion;
    bool by_marine = false;
};

// Counters of one marine.
struct MarineStats {
    enum Counter : uint8_t {
        kills,
        champion_kills,
        boss_kills,
        assists,
        damage,
        damage_taken,
        deaths,
        returns,
        shots,
        hits,
        secrets,
        weapon_damage  // a counter a slot, then the shoulder weapon
    };

    uint8_t id = 0;
    std::array<uint32_t, weapon_damage + WEAPONS + 1> counters{};
};

struct MachineDamage {
    uint8_t id = 0;                  // machine
    std::array<uint32_t, 9> sums{};  // by marine 0..7, then by others
};

struct HitMemory {
    std::array<uint16_t, 6> seqs{0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF};
    uint8_t id = 0;
    uint8_t at = 0;
};

struct LastSector {
    uint32_t index = 0;
    std::vector<MarineStats> list{};
};

struct Stats {
    std::vector<MarineStats> sector{};  // sorted by id, like `run`
    std::vector<MarineStats> run{};
    std::vector<MachineDamage> machine_damage{};  // cleared at each sector, like `hit_memory`
    std::vector<HitMemory> hit_memory{};
    std::optional<LastSector> last_sector{};
    uint16_t changes = 0;  // wraps
};

struct MarineAlive {
    uint8_t id = 0;
    bool alive = false;
};

struct RunTotals {
    std::vector<MarineAlive> previous_alive{};
    float time = 0;
    uint32_t kills = 0;  // credited, titans too
    uint32_t secrets_found = 0;
    uint32_t secrets_total = 0;
};

struct EndingResult {
    int score = 0;
    uint8_t id = 0;
    int deaths = 0;
};

// What follows the fall of the last boss.
struct Ending {
    std::vector<EndingResult> results{};
    float run_time = 0;
    uint32_t kills = 0;
    uint32_t secrets_found = 0;
    uint32_t secrets_total = 0;
    float timer = -21;
    float fade = -1;  // clock of the fade into the next cycle
    Vec3 focus{};
    float angle = 0;  // of the line-up
    float distance = 0;
    bool latch = true;
    uint8_t placed_mask = 0;
};

struct MessageLogEntry {
    std::string text{};
    float seconds = 0;
    uint16_t sequence = 0;
    uint8_t target = 255;  // marine id, 255 everybody
};

struct BossBar {
    std::string name{};
    float target = 0;  // health 0..1
    float shown = 0;   // follows it
    float hold = 0;
    float delay = 0;
    uint8_t id = 0;  // machine, or a titan from FIRST_TITAN_BAR on
};

// Marines get ready between two sectors.
struct ReadyUp {
    uint32_t state = 0;  // 1 while it runs
    float timer = 0;
    float countdown = 0;
    uint8_t ready_mask = 0;
    uint8_t pressed_mask = 0;
    bool enabled = false;
};

struct ScreenFlash {
    float strength = 0;
    float r = 0;
    float g = 0;
    float b = 0;
    float fade = 0;
};

struct Banner {
    std::string title{};
    std::string subtitle{};
    float time = 0;
};

struct RespawnPoint {
    Vec2 pos{};
    float yaw = 0;
};

// What the hints know of the sector, and what they have said already. Another map begins it anew; a
// restart leaves what they know, and all is said again.
struct HintState {
    bool initialised = false;
    WeaponSet prev_weapon_bits = 0;
    size_t prev_open_vaults = 0;
    std::vector<size_t> found_secrets{};       // doors
    std::vector<uint8_t> announced_threats{};  // machines
    size_t prev_generators_down = 0;
    size_t prev_standing_pylons = 0;
    uint32_t prev_fuses = 0;
    uint8_t prev_giant_destroyed = 2;  // 2: no call yet
    size_t prev_held_doors = 0;
    std::map<uint32_t, float> last_shown{};  // clock by hint
    uint8_t titan_hint_mask = 0;
};

constexpr uint16_t NO_ROOM = 0xFFFF;

// The explored part of the sector. A restart leaves it, another map does not.
struct Fog {
    std::vector<uint8_t> explored{};      // per cell
    std::vector<uint32_t> sight_stamp{};  // per cell: the last fan of sight that reached it
    std::vector<uint16_t> room_of_cell{};
    std::vector<uint32_t>
        room_start{};  // room r owns room_cells[room_start[r] .. room_start[r + 1])
    std::vector<uint32_t> room_cells{};
    std::vector<uint8_t> room_revealed{};
    size_t width = 0;
    size_t height = 0;
    uint32_t sight_generation = 0;
    uint32_t reveal_count = 0;
    uint16_t local_room = 0;
};

struct ParticlePlace {
    Vec3 pos{};
    Vec3 angles{};
};

// Where things were a tick ago, to draw them between two ticks.
constexpr float FARTHEST_IN_A_TICK =
    160;  // what moves farther in a tick was put there, it did not travel
struct PreviousState {
    std::vector<Vec3> marines{};
    std::vector<Vec3> machines{};
    std::vector<Vec3> projectiles{};
    std::vector<ParticlePlace> particles{};
    std::vector<float> doors{};
    std::vector<float> lifts{};
};

// A body that has just struck the ground.
struct Thud {
    Vec3 point{};
    float mass = 0;
    float impact = 0;
    bool in_liquid = false;
};
