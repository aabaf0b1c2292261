#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "enemies/machine.h"
#include "enemies/titans.h"
#include "game/inputs.h"
#include "game/player.h"
#include "game/records.h"
#include "levels/levels.h"
#include "rigs/mesh.h"
#include "rigs/ragdoll.h"
#include "rigs/rig.h"

constexpr float TICK = 1.0f / 60;
constexpr float USUAL_PACE = 0.7f;  // factor of all movement; who plays alone may choose another

enum class EndState : uint8_t { running, all_down, cleared };

struct SkyStar {
    Vec3 dir{};
    uint32_t colour = 0;
};

struct RespawnPickup {
    size_t pickup = 0;
    float seconds = 0;
};

struct MarineLoadout {
    uint8_t id = 0;
    WeaponSet owned = 0;
};

struct RosterEntry {
    uint8_t id = 0;
    std::string name{};
    bool operator==(const RosterEntry&) const = default;
};

// Who plays, and how marines come and go.
struct Crew {
    std::vector<MarineLoadout> loadout{};  // weapons kept over sectors
    std::vector<RosterEntry> roster{};     // the first is the host
    std::array<bool, 4> use_latches{};
    std::optional<RespawnPoint> respawn_point{};
    float local_dead_time = 0;
    bool entry_wait = false;  // marines come in through an arriving state
    uint8_t entry_state = 0;
    std::vector<uint8_t> downed_announced{};
};

// What the machines of the sector share.
struct Squad {
    uint8_t last_machine_id = 0;
    uint32_t machines_tick = 0;
    std::vector<uint8_t> machine_targets{};  // a marine for each machine, by position; 255 none
    std::array<MarineWatch, 4> marine_watch{};
    std::vector<SquadAlert> alerts{};  // at most 6
    uint8_t alert_seq = 0;
    std::vector<AlertPosition> alert_positions{};
    std::vector<CoverPoint> cover_points{};
    std::vector<float> cell_light{};
};

struct RingHit {
    uint8_t titan = 0;
    uint8_t ring = 0;
    uint8_t marine = 0;
};

struct RingPropHit {
    uint8_t titan = 0;
    uint8_t ring = 0;
    size_t prop = 0;
};

struct TitanFight {
    std::vector<Titan> list{};
    std::vector<std::optional<TitanRig>> rigs{};   // by TitanKind, once made
    std::vector<std::vector<PartMatrix>> poses{};  // a list a titan, like the next
    std::vector<std::vector<TitanColumn>> columns{};
    size_t players_seen = 0;
    std::vector<uint8_t> attacking_flags{};
    std::vector<RingHit> ring_hits{};
    std::vector<RingPropHit> ring_prop_hits{};
};

struct ImmunePing {
    uint8_t id = 0;
    float time = 0;
};

// Who does damage at the moment, and how; the rules of damage read it.
struct HarmSource {
    uint8_t actor = 255;  // marine
    uint8_t actor_weapon = 255;
    uint16_t actor_input_seq = 0;
    MachineKind attacker_kind = MachineKind::none;  // that hurts marines now
    std::string_view thing{};                       // that does it of its own: "METEOR"
    bool load_crush = false;
    std::array<int, MACHINE_KINDS> damage_by_kind{};
    std::vector<ImmunePing> immune_pings{};
    float last_immune_message = -100;
};

struct HudLine {
    std::string text{};
    float seconds = 0;
};

struct HudState {
    std::string text{};
    float seconds = 0;
    std::optional<HudLine> hidden{};                // comes back after the next message
    std::optional<MessageLogEntry> next_message{};  // waits until the text has run its time
    std::vector<MessageLogEntry> message_log{};     // at most 4
    std::vector<float> message_ages{};
    uint16_t message_seq = 0;
    Banner banner{};
    uint32_t announced_cycle = 0;
    std::string fate{};  // what the marine fell by last: "WARRIOR GOT YOU"
    std::optional<BossBar> boss_bar{};
    std::map<uint8_t, int> boss_health{};
    HintState hints{};
    float shake = 0;  // 0..1, falls by 2.2 a second
    ScreenFlash flash{};
};

struct Cheats {
    bool no_harm = false;
    bool door_pass = false;
    bool used = false;
    uint8_t map_reveal = 0;  // 0..2
    size_t arena_spawned = 0;
};

// A tick that a client has played, and what it has left behind. The host plays the same one later.
struct ForeseenTick {
    PlayerInput input{};
    bool second = false;         // the jump, as it counted
    Vec3 push{};                 // change of velocity by what the marine fired
    Player marine{};             // after the tick, like the next two
    std::vector<float> doors{};  // how far they are open
    std::vector<float> lifts{};  // how far they have come
};

// The time at which a client sees what its host moves, in ticks.
struct NewsClock {
    uint32_t number = 0;  // of the last snapshot
    float ticks = 0;      // from the one before it; 0 when there was none
    float age = 0;        // of the last one
    float lead = 0;       // by which the host plays the next own input later than what is seen now
};

// A client plays its own marine ahead of the host.
struct PredictState {
    bool enabled = true;
    bool log = false;
    bool has_state = true;  // worth showing
    bool seat_confirmed = true;
    bool level_from_snapshot = false;
    bool host_lost = false;
    std::deque<ForeseenTick> inputs{};  // that the host has not confirmed yet, at most 120
    ForeseenTick confirmed{};           // the last one that it has
    std::vector<uint64_t> impact_notes{};
    uint32_t input_counter = 0;
    Vec3 previous_position{};
    Vec3 visual_offset{};
    NewsClock news{};
    float since_snapshot = 0;
    uint32_t reconciled = 0;
    uint32_t corrections = 0;
    float largest_correction = 0;
    float correction_sum = 0;
    uint32_t snaps = 0;
    bool own_position = false;
    size_t weapon = 1;
};

// Which sector this is, for those who follow the game: pictures, panels, sounds. No number is ever
// given twice, so that a restart and another game are told apart as well. No rule reads them.
struct SectorVisit {
    uint64_t entry = 0;
    uint64_t map = 0;  // the same after a restart
};

// The whole running game. It is moved, never copied.
struct Game {
    Level level{};
    // The content of the process, shared by every game.
    std::span<const Model> models{};  // 0..3 marines, 4..43 ten groups of four frames, 44..50
                                      // props, 51..55 weapons
    std::span<const NamedRig> rigs{};
    std::vector<SkyStar> stars{};

    std::vector<Player> players{};  // at most 4
    size_t local_index = 0;
    uint8_t local_id = 0;
    std::vector<Machine> machines{};
    std::vector<Projectile> projectiles{};
    std::vector<Pickup> pickups{};  // the sector's own first
    size_t level_pickup_count = 0;
    uint8_t last_drop_id = 0;
    std::vector<RespawnPickup> respawn_pickups{};
    std::vector<Beam> beams{};
    std::vector<MachineHitMark> machine_hits{};  // at most 12
    std::vector<BurningPool> burning_pools{};    // at most 14
    std::vector<GameEvent> events{};
    uint16_t event_counter = 0;
    std::vector<uint64_t> own_sound_notes{};
    std::vector<Particle> particles{};
    uint32_t particle_counter = 0;
    std::vector<Ragdoll> ragdolls{};
    std::vector<PowerCut> power_cuts{};
    std::vector<Thud> thuds{};  // of this tick, at most 16
    PreviousState previous{};

    float clock = 0;
    float pace = USUAL_PACE;
    uint32_t cycle = 1;
    int kills = 0;  // of the sector, like the next two
    int machines_spawned = 0;
    uint32_t fuses = 0;
    SectorVisit visit{};
    uint8_t sector_entry = 0;  // tells guests of a new one; wraps
    bool boss_down = false;    // the portal is open
    EndState end_state = EndState::running;
    float all_down_grace = 0;
    ReadyUp ready_up{};
    std::vector<uint8_t> restart_holders{};
    bool restart_armed = false;
    float restart_armed_time = 0;
    bool restart_asked = false;  // also by a press that came too early
    bool shoulder_weapons_on = true;
    RunTotals run{};
    Stats stats{};
    std::optional<Ending> ending{};
    uint32_t rng = 0;  // xorshift32

    Fog fog{};
    bool is_predicted = false;  // a client's game
    PredictState predict{};

    Crew crew{};
    Squad squad{};
    TitanFight titan{};
    HarmSource harm{};
    HudState hud{};
    Cheats cheat{};
};

// The marine who is played on this machine, if there is one.
inline auto* local_marine(auto& game) {
    return game.local_index < game.players.size() ? &game.players[game.local_index] : nullptr;
}

// Has a sector begun since the last call with the same `entry`? Whoever keeps things from picture
// to picture asks this, and drops them.
inline bool sector_is_new(uint64_t& entry, const Game& game) {
    return std::exchange(entry, game.visit.entry) != game.visit.entry;
}

// Called at the end of each tick with the finished game: music and hearing lie above the
// simulation.
using AfterTick = std::function<void(const Game&)>;

// A new run in sector 0 with one marine of that id.
Game game_new(uint8_t local_id);

// One tick of 1/60 s. It depends on nothing but the game and the inputs.
void game_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs,
               const AfterTick& after = {});
