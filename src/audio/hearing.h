#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "audio/sound_table.h"
#include "base/vectors.h"
#include "game/kit_clips.h"
#include "game/records.h"
#include "levels/levels.h"

// What the hearing step and the music director remember from tick to tick. They compare the game
// with it and turn what has changed into sounds; no rule of play reads any of it. Times are
// seconds.

// A sound as the mixer gets it. The marine's own are placed nowhere: they sound at the ear.
struct HeardSound {
    bool placed = false;
    Vec3 pos{};
    float gain = 1;
    float pan = 0;         // -1 left .. 1 right, of sounds that are not placed
    float cutoff = 16000;  // Hz
    float reverb = 0;      // share that goes to the room
    float pitch = 1;
    float delay = 0;       // of one-shots
    uint32_t emitter = 0;  // of loops: the same number from tick to tick
    Sound sound{};
};

constexpr size_t MOST_QUEUED_SOUNDS = 128;  // that wait for the mixer
constexpr size_t MOST_LOOPS = 32;           // that are heard: the best

struct LoopCandidate {
    float score = 0;  // decibels
    HeardSound sound{};
};

struct Listener {
    bool valid = false;
    Vec2 right{};
    Vec3 pos{};
};

// An early echo.
struct RoomTap {
    float delay = 0;
    float gain = 0;
    float pan = 0;
    float cutoff = 0;
};

// The space around the listener.
struct Room {
    bool valid = false;
    std::array<RoomTap, 8> taps{};
    float late_size = 0;  // mean time between two walls
    float decay = 0;
    float damping = 0;  // Hz
    float late_gain = 0;
};

// How a sound comes to the listener.
struct SoundPath {
    bool portal = false;  // round a corner: heard from `point`
    Vec3 point{};
    float extra = 0;  // length of the detour
    float gain = 1;
    float cutoff = 3.4028235e38f;
};

struct CachedPath {
    SoundPath path{};
    uint32_t emitter = 0;
    uint32_t tick = 0;
};

// How sound spreads from the listener over the cells.
struct PropagationField {
    std::vector<uint16_t> parents{};
    std::vector<float> costs{};
    std::vector<uint8_t> closed_doors{};
    std::vector<uint16_t> queue{};
    Cell cell{};
    uint32_t tick = 0;
};

// What floors and walls are made of, as far as it can be heard.
enum class Surface : uint8_t { plate, grate, concrete, rock, dirt, none };

// What a ray from the listener met.
struct ProbeHit {
    float distance = 0;
    Surface surface = Surface::none;
};

// A marine as it was a tick ago.
struct MarineEarRecord {
    size_t weapon = 0;
    Vec3 pos{};
    float airborne_time = 0;
    float highest_y = 0;
    int health = 0;
    int armour = 0;
    float hurt_cooldown = 0;
    float arm_timer = 0;
    float action_time = 0;
    float clip_time = 0;
    float stride = 0;  // ground since the last step
    float lightning_timer = 0;
    float nailgun_timer = 0;
    float lock_progress = 0;
    float click_timer = 0;
    float shoulder_time = 0;
    float shoulder_charge = 0;
    float arrival_time = 0;
    uint8_t id = 0;
    uint8_t shoulder_events = 0;  // bits: sounds of this shot that were heard
    ViewmodelState action{};
    bool alive = false;
    bool downed = false;
    bool grounded = false;
    bool not_in_play = false;
};

// A machine as it was a tick ago.
struct MachineEarRecord {
    std::optional<size_t> clip{};  // of its rig
    float clip_time = 0;
    Vec3 pos{};
    float yaw = 0;
    float progress = 0;  // of the state
    int health = 0;
    float death_time = 0;
    float servo_timer = 0;  // to the next whir
    float pain_timer = 0;   // no cry while above 0
    uint16_t plates_lost = 0;
    uint8_t broken_zones = 0;
    uint8_t id = 0;
    uint8_t attack = 0;
    MachineState state{};
    LashState lash{};
    bool alive = false;
    bool sealed = false;
    bool buried = false;
};

// A shot on its way, known again by its kind and where it must be by now.
struct FlightRecord {
    uint32_t emitter = 0;
    Vec3 pos{};
    Vec3 vel{};
    float distance = 0;
    float timer = 0.8f;  // to the next tick of a mine or beep of a shell
    ProjectileType type{};
    bool from_marine = false;
    bool matched = false;
    bool done = false;  // has whizzed or whistled
};

struct EndedFlight {
    ProjectileType type{};
    Vec3 point{};
};

struct TitanMemory {
    float phase_time = 0;
    uint8_t id = 0;
    uint8_t steps = 0;
    uint8_t volley = 0;
    uint8_t volleys = 0;
    TitanPhase phase{};
    bool alive = false;
    bool fallen = false;
};

// Hits that lie together are one sound.
struct HeardHit {
    Vec3 pos{};
    uint32_t count = 1;
    Sound sound{};
    float pitch = 1;
    bool is_heard = false;  // already: it only keeps others close by silent
};

struct MachineHitMemory {
    uint8_t machine = 0;
    float age = 0;
};

// Something in the sector that always hums, drips or hisses.
struct SoundSource {
    std::optional<size_t> prop{};  // silent once it is broken
    Vec3 point{};
    Sound sound{};
};

struct DoorMemory {
    float openness = 0;
    bool locked = false;
};

struct LiftMemory {
    float t = 0;
    bool moving = false;
};

struct VaultMemory {
    VaultState state{};
    float timer = 0;
};

struct PoolMemory {
    float valve_open = 0;
    float drained = 0;
};

// A pickup that somebody dropped.
struct DropMemory {
    Vec3 point{};
    float life = 0;
    PickupKind kind{};
    uint8_t id = 0;
};

struct LoadMemory {
    LoadState state{};
    uint8_t broken = 0;
};

// The sector as it was a tick ago.
struct SectorMemory {
    std::vector<bool> props{};
    std::vector<DoorMemory> doors{};
    std::vector<LiftMemory> lifts{};
    std::vector<VaultMemory> vaults{};
    std::vector<PoolMemory> pools{};
    std::vector<bool> pickups{};
    std::vector<DropMemory> drops{};
    uint32_t fuses = 0;
    bool boss_down = false;
    std::vector<EyeState> eyes{};
    std::vector<SectionState> sections{};
    std::vector<uint8_t> machine_ids{};
    std::vector<float> cell_sets{};       // their states
    std::optional<uint8_t> storm_pass{};  // whose front was heard
    std::vector<LoadMemory> loads{};
    std::vector<uint16_t> meteors{};  // that have struck
};

struct EarsState {
    std::vector<HeardSound> one_shots{};  // of this tick
    std::vector<HeardSound> loops{};
    std::vector<LoopCandidate> candidates{};
    std::vector<CachedPath> path_cache{};
    PropagationField field{};
    Listener listener{};
    Room room{};
    std::array<ProbeHit, 8> probes{};
    size_t next_probe = 0;
    bool all_probed = false;
    std::vector<MarineEarRecord> marines{};
    std::vector<MachineEarRecord> machines{};
    std::vector<FlightRecord> flights{};
    std::vector<EndedFlight> ended_flights{};
    uint16_t flight_counter = 0;
    std::vector<TitanMemory> titans{};
    uint64_t sector = 0;  // the entry that all this was heard in
    uint64_t map = 0;     // and its map
    uint32_t rng = 0;     // seeded at its first use
    float deafen = 0;     // by a blast of this tick
    float ring_cooldown = 0;
    uint32_t tick = 0;
    bool fire = false;  // the local marine's buttons
    bool use = false;
    bool prev_fire = false;
    bool prev_use = false;
    std::vector<HeardHit> heard_hits{};
    std::vector<MachineHitMemory> hit_memory{};
    std::vector<uint16_t> known_events{};  // they last several ticks and are heard in the first
    std::vector<uint8_t> known_alerts{};   // the same
    std::vector<SoundSource> sources{};
    float far_timer = 9;
    float spark_timer = 3;
    float gurgle_timer = 0;
    KitClipCache kit_clips{};
    std::vector<ClipEvent> clip_events{};  // of this tick
    size_t rows_shown = 0;                 // of the results, each clicks once
    size_t lines_shown = 0;
    SectorMemory memory{};
};

// The track that shall play now.
struct MusicRequest {
    std::optional<size_t> track{};  // none: what plays goes on
    float fade = 1.5f;
    float speed = 1;
    float muffle = 0;
    float gain = 1;
    uint32_t id = 0;  // a new one starts the track again
};

// How far the marines have come in the sector. What changes in it may change the music.
struct MusicProgress {
    std::vector<VaultState> vaults{};
    size_t sealed_doors = 0;
    size_t power_cuts = 0;
    size_t pylons = 0;  // that stand
    uint32_t fuses = 0;
    bool boss_down = false;
};

struct MusicState {
    uint64_t sector = 0;  // the entry that it follows
    std::optional<size_t> explore_track{};
    std::optional<size_t> room{};  // zone
    std::optional<size_t> boss_track{};
    std::optional<size_t> between_track{};
    std::optional<size_t> ending_track{};
    float explore_time = 0;        // of this track
    std::vector<uint8_t> woken{};  // machines that have had their sting
    MusicProgress progress{};
    uint32_t picks = 0;
    uint32_t rng = 0;  // seeded at its first use
    MusicRequest request{};
    std::optional<size_t> sting{};  // of this tick
};
