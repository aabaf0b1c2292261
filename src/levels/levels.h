#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/vectors.h"

// A sector: a grid of cells and the lists of what stands, moves and waits in it. The reader of
// level texts fills it; the tick changes what moves. Records name each other by position in these
// lists.

constexpr float CELL_SIZE = 64;

constexpr float OPEN_SKY = 520;            // outdoors a ceiling from here up is none
constexpr uint8_t FIRST_LIQUID_STYLE = 9;  // styles of cells from here on are liquids
constexpr uint8_t ABYSS_STYLE = 11;        // the liquid without a surface
constexpr float ABYSS_DEPTH = 1400;        // below the floor around it

enum class CellKind : uint8_t { open, wall_1, wall_2, wall_3, door };
enum class LiquidKind : uint8_t { chasm, acid, melt, abyss, none };
enum class PropKind : uint8_t {
    crate,
    barrel,
    console,
    pipes,
    reactor,
    pod,
    cocoon,
    valve,
    crystal,
    strut,
    charge
};
constexpr PropKind FIRST_TRIGGER = PropKind::valve;  // it and the later ones set something off
enum class LampBeam : uint8_t { spot, shaft, all_round };
enum class LampMode : uint8_t { steady, faulty, pulse, beacon, dying };
enum class WireKind : uint8_t { none, gate, fuses, drain, relay };
enum class ClosetKind : uint8_t { pickup, step, fuses, relay, drain };
enum class EyeState : uint8_t { sweep, track, charge, fire, closed };
enum class VaultState : uint8_t { closed, opening, open, emptied };
enum class SectionState : uint8_t { dormant, active, cleared };
enum class CellSetKind : uint8_t { bridge, slab, rubble };
enum class LoadState : uint8_t { still, shaking, falling, down };
enum class LoadKind : uint8_t { hoist, propped, chained };
enum class TitanKind : uint8_t { arch, pylon, forge, bastion, herald };

enum class MachineRank : uint8_t { common, armoured, champion };

enum class MachineKind : uint8_t {
    grey,
    warrior,
    brute,
    spitter,
    stalker,
    wraith,
    warlock,
    boss_overlord,
    boss_broodmother,
    boss_voidtyrant,
    loader,
    gardener,
    driller,
    siege,
    arsenal,
    obelisk,
    lasher,
    coil,
    serpent,
    turret,
    none
};
constexpr size_t MACHINE_KINDS = size_t(MachineKind::none);

// What a letter of a level text places. Not the numbering of MachineKind.
enum class SpawnKind : uint8_t {
    grey,
    warrior,
    brute,
    spitter,
    stalker,
    wraith,
    warlock,
    loader,
    gardener,
    driller,
    siege,
    obelisk,
    lasher,
    coil,
    turret,
    overlord,
    broodmother,
    voidtyrant,
    arsenal,
    serpent,
    health,
    armor,
    shells,
    nails,
    rockets,
    cells,
    fuse,
    map,
    none
};

// By MachineKind.
constexpr auto SPAWN_KIND_OF = std::to_array<SpawnKind>({
    SpawnKind::grey,        SpawnKind::warrior,    SpawnKind::brute,   SpawnKind::spitter,
    SpawnKind::stalker,     SpawnKind::wraith,     SpawnKind::warlock, SpawnKind::overlord,
    SpawnKind::broodmother, SpawnKind::voidtyrant, SpawnKind::loader,  SpawnKind::gardener,
    SpawnKind::driller,     SpawnKind::siege,      SpawnKind::arsenal, SpawnKind::obelisk,
    SpawnKind::lasher,      SpawnKind::coil,       SpawnKind::serpent, SpawnKind::turret,
});
static_assert(SPAWN_KIND_OF.size() == MACHINE_KINDS);

// `none` for what is no machine.
constexpr MachineKind machine_kind_of(SpawnKind kind) {
    return MachineKind(std::ranges::find(SPAWN_KIND_OF, kind) - SPAWN_KIND_OF.begin());
}

// These may be giants, have a boss bar, sleep behind energy pylons and open the portal by their
// fall.
constexpr bool is_boss_kind(MachineKind kind) {
    using enum MachineKind;
    return kind == boss_overlord || kind == boss_broodmother || kind == boss_voidtyrant ||
           kind == arsenal || kind == serpent;
}

struct Cell {
    int x = 0;
    int z = 0;

    bool operator==(const Cell&) const = default;
};
constexpr Cell operator+(Cell a, Cell b) {
    return {a.x + b.x, a.z + b.z};
}

// To the cells on its four sides.
constexpr std::array<Cell, 4> CELL_SIDES{
    {{1, 0}, {-1, 0}, {0, 1}, {0, -1}}
};

// Of a rectangle of cells, both ends included.
constexpr bool rect_has(const auto& rect, Cell cell) {
    return rect.x0 <= cell.x && cell.x <= rect.x1 && rect.z0 <= cell.z && cell.z <= rect.z1;
}

// Both ends included.
struct CellRect {
    int x0 = 0;
    int z0 = 0;
    int x1 = 0;
    int z1 = 0;
};

struct Thing {
    Vec2 pos{};
    SpawnKind kind = SpawnKind::none;
    MachineRank rank = MachineRank::common;
};

// A titan has a number of its own in each list of machines' ids: it is the first one + its
// position.
constexpr uint8_t FIRST_TITAN_WARDEN = 232;  // that holds a door
constexpr uint8_t LAST_MACHINE_ID = FIRST_TITAN_WARDEN - 1;
constexpr uint8_t FIRST_TITAN_BAR = 248;    // with its health on the screen
constexpr int FIRST_TITAN_CONTACT = 10000;  // on the radar

// Where the wardens of a door stand at first.
struct DoorGuards {
    std::vector<Vec2> points{};
    size_t line = 0;  // of the level's text, named when nobody stands there
};

struct Door {
    std::vector<Cell> cells{};
    DoorGuards guards{};
    std::vector<uint8_t> wardens{};  // n: the n-th machine thing, or a titan; all must fall
    float openness = 0;              // 0 shut .. 1 open; a rising closet door starts at 1
    float timer = 0;
    bool locked = false;
    bool secret = false;
    bool rise = false;
    uint8_t axis = 0;    // 1: the cells run along z, 0: along x
    uint8_t gate = 0;    // opened by the relay of this number, 0 none
    uint8_t seal = 0;    // shut while this section fights, 0 none
    uint8_t closet = 0;  // opened by the closets of this number, 0 none
};

// A lift: one cell whose floor travels.
struct MovingFloor {
    int cx = 0;
    int cz = 0;
    float from = 0;
    float to = 0;
    float t = 0;           // travel 0..1: the floor is at from + (to - from) * t
    float stand_time = 0;  // seconds a marine has stood on it
    bool to_top = true;    // travels toward `to`
    bool moving = false;
    bool ridden = false;  // the marine on it has started it
};

struct Prop {
    Vec2 pos{};
    float radius = 0;  // 0 once broken
    float height = 0;
    float rotation = 0;
    float scale = 1;
    int hp = 0;
    PropKind kind = PropKind::crate;
    bool standing = true;
};

struct Lamp {
    Vec3 pos{};
    Vec3 colour{};  // times intensity
    float range = 0;
    float size = 0;  // of the halo, 0 or less none
    Vec3 aim{};      // unit vector, for spots and shafts
    float cone = 0;
    LampBeam beam = LampBeam::all_round;
    LampMode mode = LampMode::steady;
    bool flickers = false;  // faulty or dying
    bool dark = false;      // lit only once its warden door is open
    WireKind wire = WireKind::none;
    uint8_t wire_number = 0;
    bool wire_direct = true;    // clear: the wire is inverted
    uint8_t warden_door = 255;  // door of a dark lamp, 255 none
};

struct PropLink {
    uint64_t prop = 0;
    uint8_t number = 0;
};

// A trigger that opens the doors with its closet number.
struct Closet {
    ClosetKind kind = ClosetKind::pickup;
    Vec2 pos{};  // of pickup and step
    float radius = 0;
    uint32_t count = 0;  // fuses
    uint64_t relay = 0;
    uint8_t drain = 0;  // pool number
    uint8_t number = 0;
    bool fired = false;
};

struct Vault {
    uint64_t weapon = 0;  // slot
    Vec3 pos{};
    float yaw = 0;
    float timer = 0;  // seconds in the state
    VaultState state = VaultState::closed;
};

// A weapon that lies in the level.
struct GunSpot {
    uint64_t weapon = 0;  // slot
    Vec3 pos{};
};

struct Zone {
    int x0 = 0;
    int z0 = 0;
    int x1 = 0;
    int z1 = 0;
    std::string name{};
};

// A piece of machinery: a rig that stands in the level and runs its idle clip.
struct Kit {
    std::string name{};
    Vec3 pos{};
    float yaw = 0;
    float scale = 1;
};

struct KitObstacle {
    Vec2 pos{};
    float radius = 0;
    float bottom = 0;
    float top = 0;
    bool rail = false;  // stops bodies; one sees and shoots through it
};

struct TitanSpot {
    std::vector<Vec2> route{};
    Vec2 pos{};
    float yaw = 0;
    bool boss = false;
    TitanKind kind = TitanKind::arch;
};

// A jump pad.
struct Pad {
    Vec3 pos{};
    float power = 0;  // height of the throw
};

// A watching eye of the citadel. It sweeps, tracks whom it sees, and fires.
struct Eye {
    uint64_t lamp = 0;
    Vec3 pos{};
    float yaw = 0;  // of the sweep: its centre, amplitude, seconds, downward tilt
    float sweep = 0;
    float period = 0;
    float pitch = 0;
    float cone = 0;  // half angle of sight
    float range = 0;
    float phase = 0;
    float timer = 0;    // seconds in the state
    float aim_yaw = 0;  // where it looks now; a pitch above 0 is down
    float aim_pitch = 0;
    float spot = 0;  // 0..1, grows while it sees a marine
    int hp = 12;
    float lost_time = 0;   // seconds since it last saw its target
    uint8_t section = 0;   // the section that it wakes, 0 none
    uint8_t target = 255;  // marine id
    EyeState state = EyeState::sweep;
    bool is_known_to_shut = false;  // marines have been told for how long
};

struct WaveMachine {
    Vec2 pos{};
    MachineKind kind = MachineKind::none;
    MachineRank rank = MachineRank::common;
};

// Halls that shut and fight when an eye has seen a marine.
struct Section {
    std::vector<CellRect> halls{};
    std::vector<WaveMachine> wave{};     // machines to come
    std::vector<uint8_t> machine_ids{};  // that came so far
    uint64_t spawned = 0;
    Vec2 trigger{};   // where the seen marine stood
    float timer = 0;  // seconds since it woke
    SectionState state = SectionState::dormant;
};

// Seconds. The cells of a bridge rise one after the other; a slab tips over as a whole.
constexpr float BRIDGE_CELL_DELAY = 0.22f;
constexpr float BRIDGE_CELL_TIME = 1.1f;
constexpr float SLAB_FALL_TIME = 1.05f;

// Cells whose floor comes down, or up, as one: bridges, slabs, rubble.
struct CellSet {
    std::vector<Cell> cells{};
    float height = 0;  // of the floor after the landing
    float state = -1;  // -1 until triggered, then seconds
    CellSetKind kind = CellSetKind::bridge;
    uint8_t style = 0;  // of the cells after the landing
};

// A pool of acid that its valve drains.
struct Pool {
    std::vector<Cell> cells{};
    Vec2 pos{};          // the hole
    uint64_t valve = 0;  // prop
    float top = 0;       // surface when full, when empty
    float bottom = 0;
    float seconds = 0;     // length of the drain
    float valve_open = 0;  // 0 shut .. 1
    float drained = 0;     // 0 full .. 1 empty
    uint8_t number = 0;    // named by drain closets and wires
};

// A load that hangs or leans, and falls when its supports are shot away.
struct DropLoad {
    Cell cell0{};  // the cells that it lies across
    Cell cell1{};
    Vec2 dir{};  // unit axis along it
    Vec3 pos{};  // while it hangs
    float yaw = 0;
    float floor = 0;                    // height where it comes to rest
    float timer = 0;                    // seconds in the state
    std::array<int, 3> support_hits{};  // hits that each support still takes
    Vec3 anchor{};                      // of chained loads
    uint8_t supports = 0;
    uint8_t broken = 0;  // bit i: support i is gone
    LoadState state = LoadState::still;
    LoadKind kind = LoadKind::hoist;
    bool landed = false;
};

struct DangerPoint {
    Vec2 pos{};
    float radius = 0;
};

// The sandstorm: a front that sweeps over the sector again and again.
struct Storm {
    std::vector<DangerPoint> points{};
    Vec2 centre{};
    float reach = 0;
    float heading = 2.5f;
    float front = -9;  // seconds of the sweep, below 0 the pause before it
    uint32_t rng = 23117;
    uint8_t passes = 0;
};

constexpr float METEOR_WARNING = 1.8f;  // seconds

// A warning ring on the ground; the rock strikes after the warning.
struct StormRing {
    Vec3 pos{};
    float size = 0;
    float time = 0;  // seconds since it appeared
    float turn = 0;  // angle of the fall
    uint16_t id = 0;
};

struct StormImpact {
    Vec3 pos{};
    float size = 0;
    float age = 0;
    uint16_t id = 0;
};

// The meteor shower.
struct MeteorField {
    std::vector<DangerPoint> points{};
    std::vector<StormRing> rings{};  // at most 16
    std::vector<StormImpact> impacts{};
    float near_timer = 3;  // to the next ring
    float distant_timer = 1.5f;
    float zone_timer = 2;
    float clock = 0;
    uint16_t ring_counter = 0;
    bool opening_done = false;
};

// What a cell belongs to: positions in the lists + 1, 0 for none. The first one of each list.
struct CellLinks {
    uint16_t lift = 0;
    uint16_t door = 0;
    uint16_t rubble = 0;  // a cell set
};

// Where a generated sector came from.
struct LevelSeed {
    uint64_t seed = 0;
    uint32_t depth = 0;

    bool operator==(const LevelSeed&) const = default;
};

struct Level {
    std::optional<LevelSeed> seed{};

    // One entry a cell, row by row along x.
    std::vector<CellKind> kind{};
    std::vector<uint8_t> style{};  // 0..35
    std::vector<float> floor{};
    std::vector<float> ceil{};
    std::vector<uint8_t> liquid{};   // 1 = liquid
    std::vector<CellLinks> links{};  // by level_finish; without it the queries search the lists

    std::vector<Thing> things{};
    std::vector<Door> doors{};
    std::vector<MovingFloor> lifts{};
    std::vector<Prop> props{};
    std::vector<Lamp> lamps{};
    std::vector<uint64_t> pylons{};    // props that are energy pylons
    std::vector<PropLink> breakers{};  // relays: prop and gate number
    std::vector<Closet> closets{};
    std::vector<uint64_t> giants{};  // things
    std::vector<uint64_t> caches{};  // things
    std::vector<Vault> vaults{};
    std::vector<GunSpot> guns{};
    std::vector<uint8_t>
        secret_of{};  // door that hides the cell, 255 none; may be shorter than the grid
    std::vector<Zone> zones{};
    std::vector<Kit> kits{};
    std::vector<KitObstacle> obstacles{};                 // of the kits
    std::vector<std::vector<uint32_t>> obstacle_cells{};  // per cell; may be shorter than the grid
    std::vector<TitanSpot> titans{};                      // at most 8
    std::vector<Pad> pads{};
    std::vector<Eye> eyes{};
    std::vector<Section> sections{};          // section N is entry N - 1
    std::vector<CellSet> cell_sets{};         // set N is entry N - 1
    std::vector<PropLink> bridge_switches{};  // prop and cell set number
    std::vector<Pool> pools{};
    std::vector<uint8_t> pool_of{};   // per cell 0, or pool position + 1
    std::vector<uint8_t> flood_of{};  // the same for cells that the pool reaches when full
    std::vector<DropLoad> loads{};
    std::optional<Storm> storm{};  // the sandstorm
    std::optional<MeteorField> meteors{};
    std::optional<Vec3> exit{};  // the portal

    std::optional<uint32_t> look{};  // without it the index decides
    std::string brief{};
    std::string name{};
    std::string fuse_word = "FUSE";
    std::string relay_word = "RELAY";
    size_t width = 0;  // cells along x and z
    size_t height = 0;
    Vec2 start{96, 96};
    float start_yaw = 0;
    uint32_t index = 0;
    bool outdoor = false;
    uint8_t variant = 0;
    uint8_t sky = 0;
};
