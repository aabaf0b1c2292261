#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/few.h"
#include "base/tables.h"
#include "base/vectors.h"
#include "game/records.h"
#include "levels/levels.h"
#include "rigs/rig.h"

struct Game;

enum class TitanPhase : uint8_t {
    idle,
    walk,
    charge,
    fire,
    recover,
    open,
    salvo,
    close,
    dead,
    split,
    shockwave,
    slam,
    barrage
};
enum class VolleyKind : uint8_t { bolts, shells, seekers, stomp };

constexpr size_t TITAN_KINDS = ENUM_SIZE<TitanKind>;

// When the core can be hit.
enum class TitanCore : uint8_t { always, around_beam, while_open, herald };

struct TitanStats {
    TitanKind kind;
    std::string_view id{};       // in a level text
    std::string_view display{};  // on the screen
    std::string_view model{};    // its rig
    std::string_view hint{};     // how to hurt it
    Few<VolleyKind, 2> pattern;
    uint32_t health;
    float core_facing_min;  // a ray meets the core only against its normal by at least this
    float core_rise_max;    // and rises by at most this
    float turn_rate;
    float footfall_weight;
    float min_pitch;
    float attack_cooldown_base;
    TitanCore core_class{};
    bool walks;
    bool turns_fast;  // 1.5 times as fast while it waits to face a target
};
// clang-format off
constexpr auto TITAN_STATS = std::to_array<TitanStats>({
    {TitanKind::arch, "arch", "ARCH TITAN", "titan_arch",
     "IMMUNE - GET UNDER IT AND SHOOT UP INTO THE GLOWING CORE",
     {VolleyKind::bolts, VolleyKind::shells},
     3200, 0.45f, 1, 0.22f, 1, -0.45f, 7, TitanCore::always, true, true},
    {TitanKind::pylon, "pylon", "PYLON TITAN", "titan_pylon",
     "IMMUNE - TAKE A JUMP PAD, HOLD JUMP TO HOVER, SHOOT THE CORE ON ITS BACK",
     {VolleyKind::seekers},
     1250, 0.62f, 0.17f, 0.24f, 0.85f, -0.9f, 6.5f, TitanCore::always, true, false},
    {TitanKind::forge, "forge", "FORGE TITAN", "titan_forge",
     "IMMUNE - ITS CHEST OPENS WHEN IT FIRES: SHOOT THE CORE THEN",
     {VolleyKind::shells, VolleyKind::stomp},
     2100, 0.3f, 1, 0.3f, 0.9f, -0.9f, 5.5f, TitanCore::around_beam, true, true},
    {TitanKind::bastion, "bastion", "BASTION", "titan_bastion",
     "IMMUNE - WAIT FOR IT TO OPEN, THEN SHOOT THE CORE INSIDE",
     {VolleyKind::seekers, VolleyKind::bolts},
     2000, 0.3f, 1, 0.12f, 1.2f, -0.9f, 5.5f, TitanCore::while_open, false, true},
    {TitanKind::herald, "herald", "THE HERALD", "herald",
     "IMMUNE - SHOOT ITS EYE WHILE IT CHARGES",
     {},
     3600, -1, 1, 0.2f, 1.5f, -0.9f, 6, TitanCore::herald, false, true},
});
// clang-format on
static_assert(table_is_complete(TITAN_STATS, &TitanStats::kind));

// A titan in the sector. Titan n is entry n of the list.
struct Titan {
    std::vector<Vec2> route{};
    size_t route_at = 0;
    size_t pattern_at = 0;
    Vec3 pos{};
    Course course{};  // clients only
    float yaw = 0;
    int health = 0;
    int max_health = 0;
    float phase_time = 0;
    float walk_time = 0;
    float since_hurt = 99;
    float since_step = 99;
    Vec3 step_point{};
    float since_fall = 99;
    Vec3 aim{};
    float attack_cooldown = 0;
    float volley_clock = 0;
    float volley_cooldown = 3;
    float stuck_time = 0;
    float ring_time = 99;
    Vec3 ring_origin{};
    float ring_yaw = 0;
    float summon_timer = 8;
    bool alive = true;
    bool boss = false;
    bool awake = false;
    bool fallen = false;
    TitanKind kind = TitanKind::arch;
    TitanPhase phase = TitanPhase::idle;
    TitanPhase prev_phase = TitanPhase::idle;
    uint8_t id = 0;  // position + 1
    uint8_t steps = 0;
    uint8_t target = 255;
    uint8_t volley = 0;  // VolleyKind + 1, 0 none
    uint8_t volleys = 0;
    uint8_t splits = 0;     // of the herald, 0..2
    uint8_t ring_kind = 0;  // 0 none, 1 and 2 shockwave, 3 slam
    uint8_t attacks = 0;
};

struct Triangle {
    std::array<Vec3, 3> corners{};
};

// A box of a titan's rig, in the rest space of its part.
struct TitanHitBox {
    std::vector<Triangle> triangles{};
    size_t part = 0;
    Vec3 min{};
    Vec3 max{};
};

// What the fight needs to know of a titan's rig. Clips and parts by position, lengths in seconds.
struct TitanRig {
    std::optional<size_t> emitter_part{};  // where the beam starts; the herald's eye
    std::optional<size_t> idle_clip{};
    std::optional<size_t> walk_clip{};
    std::optional<size_t> beam_clip{};
    std::optional<size_t> hurt_clip{};
    std::optional<size_t> die_clip{};
    std::optional<size_t> open_clip{};
    std::optional<size_t> fire_clip{};
    std::optional<size_t> close_clip{};
    std::optional<size_t> shift_clip{};
    std::array<std::optional<size_t>, 3> form_idle_clips{};  // the herald's idle by splits
    std::array<std::optional<size_t>, 2> stage_clips{};      // its first and second split
    std::optional<size_t> sweep_clip{};
    std::optional<size_t> slam_clip{};
    std::optional<size_t> salvo_clip{};
    std::optional<size_t> shock_part{};  // the herald's upper body
    std::vector<TitanHitBox> hit_boxes{};
    std::vector<size_t> core_parts{};
    std::vector<size_t> foot_parts{};
    std::vector<float> walk_step_times{};
    std::vector<float> shift_step_times{};
    std::vector<float> fire_shot_times{};
    size_t core_part = 0;
    std::array<float, 2> stage_lens{};
    std::array<float, 2> stage_event_times{};
    Vec3 core_centre{};  // in rest space
    float core_radius = 0;
    Vec3 core_normal{};
    float walk_len = 0;
    float beam_len = 0;
    float die_len = 0;
    float hurt_len = 0;
    float open_len = 0;
    float fire_len = 0;
    float close_len = 0;
    float shift_len = 0;
    float die_thud_time = 0;
    float open_event_time = 0;
    float stride_length = 0;  // ground distance of one walk cycle
    float rig_height = 0;
    float rig_radius = 0;
    Vec3 emitter_centre{};
    float emitter_radius = 0;
    float beam_shot_time = 0;
    float sweep_len = 0;
    float sweep_hit_time = 0;
    float slam_len = 0;
    float slam_hit_time = 0;
    float salvo_len = 0;
    float salvo_shot_time = 0;
};

// An upright cylinder in place of a low part of a posed titan; marines cannot walk through it.
struct TitanColumn {
    Vec2 pos{};
    float radius = 0;
    float bottom = 0;
    float top = 0;
};

// What a ray meets of a titan.
enum class TitanRayKind : uint8_t { body, core, nothing };
struct TitanRayHit {
    float distance = 0;
    Vec3 normal{};
    TitanRayKind kind = TitanRayKind::nothing;
};

// Reads what the fight needs out of the rigs of the sector's titans, once for each kind.
void titan_rigs_ensure(Game& game);

// The middles of some parts of the posed titan in the world.
std::vector<Vec3> titan_part_world_points(const Titan& titan, std::span<const size_t> parts,
                                          std::span<const PartMatrix> pose,
                                          std::span<const Vec3> part_centres);

// Under the planted foot of THE HERALD.
Vec3 titan_foot_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                      const Rig& rig);
