#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "game/game.h"

// Storms, falling loads, generators, and props that are shot at.

// Whence the dust comes: "WEST".
std::string_view storm_origin(const Storm& storm);
void sandstorm_step(Game& game);

constexpr float METEOR_BLAST = 118;     // radius, of a rock of size 1
constexpr float METEOR_MARK_LIFE = 50;  // seconds
void meteor_shower_step(Game& game);

// Advances the meteors by a tick and gives those that strike in it.
std::vector<StormRing> storm_step(MeteorField& meteors);
void meteor_debris(Game& game, const StormRing& ring);

// The place where it struck stays scorched for a while. Whether that is news.
bool meteor_leave_mark(MeteorField& meteors, const StormRing& ring);

// Where the rock of that ring is in its last second in the air.
Vec3 meteor_rock(const StormRing& ring);

// Loads whose supports are gone shake, fall and crush what stands below.
void drop_loads_step(Game& game);

// The load's own part of it for a tick. Whether it has just come down.
bool drop_load_fall(DropLoad& load);

// Loads that have come to rest become floor.
void drop_loads_land(Game& game);

// Where it is aimed at, and shines from.
Vec3 prop_middle(const Level& level, const Prop& prop);

// Whether the prop broke.
bool prop_take_hit(Game& game, size_t prop, int damage);
void prop_break_debris(Game& game, size_t prop);

size_t standing_pylons(const Level& level);

struct PropHit {
    float distance = 0;
    size_t prop = 0;
};
std::optional<PropHit> ray_hit_props(const Game& game, Vec3 origin, Vec3 direction, float limit);

// Slabs fall when the prop that holds them up is shot. `support` is a support_id.
struct HangingPoint {
    uint64_t support = 0;
    Vec3 point{};
};
std::vector<HangingPoint> hanging_points(const Game& game);

// How near to its point a shot breaks it: wherever its light is seen.
constexpr float STRUT_RADIUS = 30;
constexpr float support_radius(const DropLoad& load) {
    if (load.supports == 0) return 18;
    return load.kind == LoadKind::hoist ? 14 : 17;
}
void drop_load_support_hit(Game& game, uint64_t support, Vec3 point);

// What opens a gate when it is shot, as the sector calls it: "RELAY" or "BEACON LOCK".
std::string relay_name(const Level& level);

// Whether it is a gate whose relays are all down.
bool gate_is_free(const Level& level, const Door& door);

// Generators that have fallen leave their part of the sector dark. Those that lie there before its
// first tick, after a restart or for who joins late, have done so for long.
void reactors_step(Game& game);
bool power_cut_reaches(const PowerCut& cut, Vec2 place);

// Bridges, slabs and rubble wait until the props that hold them are shot.
void cell_sets_step(Game& game);

// Seconds until all of it has come to rest.
float cell_set_length(const CellSet& set);

// What is seen and heard of it. `previous` is the set's time before this tick.
void cell_set_step(Game& game, size_t set, float previous);
void cell_sets_apply_heights(Game& game);

// Living machines that have fallen into an abyss, acid or melt, by position. Who leaps over it has
// not.
std::vector<size_t> machines_fallen(const Game& game);

// The last chained body that stands in the marine's way; it is pushed out of all.
BodyContact player_collide_serpent_bodies(Game& game, size_t marine);
