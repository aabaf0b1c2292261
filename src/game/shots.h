#pragma once

#include <array>
#include <optional>

#include "game/game.h"
#include "levels/world.h"

// Shots that fly, and shots that strike at once. Directions are unit vectors.

// A radius of 0 is no blast.
struct ShotBlast {
    int amount = 0;
    int marine_amount = 0;
    float radius = 0;
};

// Seekers of marines and what falls from the sky have a speed of their own: see projectile_speed.
struct ShotRow {
    ProjectileType type;
    float speed;                // units a second, before the projectile's own factor
    float radius;               // how near it has to come
    int toughness;              // what it takes to shoot one of a machine down; 0: it cannot be hit
    EventKind event;            // that it raises when it ends
    int damage;                 // to whom it strikes
    ShotBlast blast{};          // of marines
    ShotBlast machine_blast{};  // of machines
};
// clang-format off
constexpr auto SHOTS = [] {
    using enum ProjectileType;
    return std::to_array<ShotRow>({
        {bolt,            330, 14, 0,  EventKind::bolt_hit,             10, {},             {}            },
        {nail,            720, 8,  0,  EventKind::nail_hit,             9,  {},             {}            },
        {rocket,          470, 16, 0,  EventKind::rocket_blast,         90, {85, 40, 115},  {85, 40, 115} },
        {acid,            290, 15, 0,  EventKind::acid_hit,             14, {},             {}            },
        {void_orb,        360, 14, 0,  EventKind::void_hit,             16, {},             {}            },
        {seeker,          230, 11, 8,  EventKind::seeker_blast,         8,  {50, 14, 90},   {25, 26, 75}  },
        {mine,            0,   12, 10, EventKind::mine_blast,           8,  {70, 20, 100},  {25, 34, 100} },
        {rivet,           520, 9,  0,  EventKind::rivet_hit,            8,  {},             {}            },
        {thrown_load,     400, 15, 18, EventKind::load_blast,           8,  {12, 30, 80},   {12, 30, 80}  },
        {implosion,       230, 18, 0,  EventKind::implosion,            30, {},             {}            },
        {implosion_field, 0,   30, 0,  EventKind::implosion_blast,      0,  {190, 45, 170}, {190, 45, 170}},
        {plasma,          470, 8,  0,  EventKind::plasma_hit,           5,  {},             {}            },
        {bullet,          900, 6,  0,  EventKind::bullet_hit,           2,  {},             {}            },
        {siege_shell,     190, 16, 14, EventKind::siege_blast,          8,  {30, 34, 130},  {30, 34, 130} },
        {pod,             430, 9,  0,  EventKind::pod_blast,            3,  {8, 11, 55},    {8, 11, 55}   },
        {splitter,        270, 13, 10, EventKind::machine_seeker_blast, 8,  {14, 16, 70},   {14, 16, 70}  },
        {fragment,        300, 8,  0,  EventKind::fragment_blast,       3,  {8, 10, 50},    {8, 10, 50}   },
        {falling_shell,   720, 12, 0,  EventKind::shell_blast,          0,  {0, 28, 72},    {0, 28, 72}   },
        {falling_acid,    720, 12, 0,  EventKind::acid_blast,           0,  {0, 14, 60},    {0, 14, 60}   },
        {machine_rocket,  330, 11, 6,  EventKind::pod_blast,            4,  {6, 17, 85},    {6, 17, 85}   },
        {hook,            820, 9,  1,  EventKind::part_spark,           6,  {},             {}            },
        {breath,          340, 15, 0,  EventKind::breath_hit,           10, {},             {}            },
    });
}();
// clang-format on
static_assert(table_is_complete(SHOTS, &ShotRow::type));

constexpr const ShotRow& shot_row(ProjectileType type) {
    return SHOTS[size_t(type)];
}

// Shots that come down from the sky wait there at first. They strike so many seconds after launch.
constexpr float SKY_SHOT_WARNING = 1.3f;
constexpr bool comes_from_sky(ProjectileType type) {
    return type == ProjectileType::falling_shell || type == ProjectileType::falling_acid;
}

// The height at which it waits: under the ceiling, and under what hangs from it.
float sky_shot_start(const Level& level, Vec2 at);

// How soon such a shot strikes the floor at that height: 0 just launched .. 1 now.
float sky_shot_closeness(const Projectile& shot, float floor);

// Whether it comes down already.
bool sky_shot_falls(const Projectile& shot, float floor);

// Of shots that fall, in units a second squared.
constexpr float SHOT_GRAVITY = 620;

// The velocity with which a shot that falls comes from one point to another in that time.
constexpr Vec3 lob_velocity(Vec3 from, Vec3 to, float seconds) {
    return (to - from) * (1 / seconds) + Vec3{0, 0.5f * SHOT_GRAVITY * seconds, 0};
}

// Units a second at the moment; 0 while a falling shot still waits above.
float projectile_speed(const Projectile& shot);

// What it raises when it ends; it also colours the flash where it starts.
EventKind projectile_event(const Projectile& shot);

// All projectiles: they home, fly, strike and burst.
void projectiles_step(Game& game);

// One of them; whether it is over and has left the list. The last one then has its place.
bool projectile_tick(Game& game, size_t projectile);

void projectile_home(Game& game, size_t projectile);

// Where a shot ends, and the way in which its effect faces.
struct ImpactPoint {
    Vec3 point{};
    Vec3 direction{};
};

// How far a projectile has come in this tick.
struct ProjectileMove {
    bool finished = false;
    std::optional<ImpactPoint> impact{};  // none where it has only run out
};
ProjectileMove projectile_move(Game& game, size_t projectile);

struct TitanHit {
    size_t titan = 0;
    TitanRayHit hit{};
};

// What a projectile touches, at most one of each; by position in their lists.
struct ProjectileHits {
    std::optional<size_t> projectile{};
    std::optional<size_t> machine{};
    std::optional<size_t> marine{};
    std::optional<size_t> prop{};
    std::optional<size_t> eye{};
    std::optional<uint64_t> support{};  // a support_id, like in HangingHit
    std::optional<TitanHit> titan{};
};
// A touch finishes its flight and gives it an impact.
ProjectileHits projectile_collide(const Game& game, size_t projectile, ProjectileMove& move);

// Drags machines, dead bodies and debris toward the point for one tick. `in_flight`: the shot
// itself pulls, not yet the field that it leaves.
void implosion_pull_step(Game& game, Vec3 point, float radius, float strength, bool in_flight);

// One ray from the marine's eye. Gives the distance at which it ended.
float player_hitscan(Game& game, size_t marine, float yaw, float pitch, int damage, float reach);

// The slug goes through machines. It starts at the eye and is seen from the muzzle.
void railgun_fire(Game& game, size_t marine, Vec3 eye, Vec3 direction, Vec3 muzzle, int damage,
                  uint8_t marine_id);

struct SolidHit {
    float distance = 0;
    Vec3 normal{};
    std::optional<size_t> prop{};  // that stands there
};
// Where a ray ends before it meets machines: at a wall, a titan or a prop.
SolidHit ray_meet_solids(const Game& game, Vec3 origin, Vec3 direction, float length);

// A shot at a wall that is a secret door opens it.
void secret_door_shot(Game& game, Vec3 point, Vec3 normal);
