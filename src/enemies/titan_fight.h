#pragma once

#include <optional>
#include <span>
#include <vector>

#include "enemies/titans.h"
#include "game/game.h"

// How titans are posed, hit, and fight. Directions are unit vectors.

constexpr float TITAN_SIGHT = 2400;  // also the reach of their beams

// The rig of a titan's kind and what the fight has read out of it. Null when it has none.
struct TitanForm {
    const TitanRig* form = nullptr;
    const Rig* rig = nullptr;
};
TitanForm titan_form(const Game& game, const Titan& titan);

// From the space of its rig into the world; a direction is only turned.
Vec3 titan_world_point(const Titan& titan, Vec3 point);
Vec3 titan_turned(const Titan& titan, Vec3 way);

// All titans for one tick.
void titan_fight_tick(Game& game);

// A hit on the core hurts; any other only sparks.
void titan_take_damage(Game& game, size_t titan, bool core, Vec3 point, Vec3 direction, int damage);

// How much faster this cycle makes them.
float titan_haste(const Game& game);

size_t titan_marines_alive(const Game& game);

// For as many marines as there are, in this cycle.
int titan_full_health(const Game& game, TitanKind kind);

// How to hurt it, in the form that it has now.
std::string_view titan_hint(const Titan& titan);

// Its fall is the end of the last sector.
bool titan_ends_campaign(const Game& game, const Titan& titan);

// Poses and columns of every titan.
void titan_rigs_pose(Game& game);
std::vector<PartMatrix> titan_pose_clips(const Titan& titan, const TitanRig& form, const Rig& rig);
Vec3 titan_falling_foot_point(const Titan& titan, const TitanRig& form, const Rig& rig, float time);
std::vector<Vec3> titan_foot_points_at(const Titan& titan, const TitanRig& form, const Rig& rig,
                                       float time);

// Whether shots at the core count now.
bool titan_core_is_open(const Titan& titan, const TitanRig& form);

// Whether the point lies in its armour, or not farther from it than the margin.
bool titan_armour_holds(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                        Vec3 point, float margin);

// How open the core looks.
float titan_core_exposure(const Titan& titan, const TitanRig& form);  // 0..1
Vec3 titan_core_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose);
float titan_core_radius(const Titan& titan, const TitanRig& form);

// The way in which the core looks.
Vec3 titan_core_normal(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose);

Vec3 titan_emitter_point(const Titan& titan, const TitanRig& form, std::span<const PartMatrix> pose,
                         std::span<const Vec3> part_centres);
Vec3 titan_emitter_point_of(const Game& game, size_t titan);

// How far along the ray the triangle lies, below 0 behind its origin.
std::optional<float> triangle_distance(const Triangle& triangle, Vec3 origin, Vec3 direction);

struct TitansRayHit {
    size_t titan = 0;
    TitanRayHit hit{};
};
// The nearest over all titans, but for one that may be left out.
TitansRayHit titans_ray_hit(const Game& game, Vec3 origin, Vec3 direction, float limit,
                            std::optional<size_t> without = {});

// The name of the sector's boss.
std::string_view sector_giant_display_name(const Game& game);

// What a titan goes by in its tick.
struct TitanTurn {
    Game& game;
    Titan& titan;
    TitanForm form;
    const Player* target = nullptr;  // whom it fights, if anybody lives
    bool sees = false;               // its target
};

enum class FightEventKind : uint8_t {
    footfall = 0,
    woke = 1,
    shell = 3,
    volley_shot = 4,
    fell = 5,
    split_burst = 7,
    slam = 9,
    barrage = 10,
    summon = 11
};
struct FightEvent {
    FightEventKind kind = FightEventKind::footfall;
    uint8_t index = 0;
    VolleyKind volley = VolleyKind::bolts;
    Vec3 point{};
};

void titan_enter_phase(Titan& titan, TitanPhase phase);

// Seconds that a phase of an attack lasts; 0 for the others.
float titan_phase_length(const TitanRig& form, TitanPhase phase);

// All that count how long ago something was.
void titan_clocks_step(Titan& titan);

// Whether that time of its phase has come in this tick.
bool titan_time_comes(const Titan& titan, float time);

// The beam first looks where the target is, then follows it; not at all for a haste of 0.
void titan_aim_begin(const TitanTurn& turn);
void titan_aim_track(const TitanTurn& turn, float haste);
void titan_beams_step(Game& game);
void titan_shell_burst(Game& game, size_t titan);  // the great shot of a fortress

// To the points of its route, toward its target or on patrol.
void titan_move_step(const TitanTurn& turn);
void titan_turn_toward(Titan& titan, Vec2 at, float rate);
Vec3 titan_aim_direction(float yaw, TitanKind kind, Vec3 direction);

// `rest` is a factor of the time between two volleys.
void titan_volley_step(const TitanTurn& turn, float rest, std::vector<FightEvent>& events);
void titan_volley_shot(Game& game, size_t titan, uint8_t shot, VolleyKind volley);
void titan_volley_lines(Game& game);
void titan_drop_shell(Game& game, Vec2 at);
