#pragma once

#include <span>
#include <string_view>

#include "game/game.h"

constexpr float BLEED_OUT_TIME = 15;  // seconds until a downed marine dies
constexpr float RESPAWN_TIME = 15;    // seconds until a dead one comes back
constexpr float REVIVE_RADIUS = 72;   // of who helps a downed marine up
constexpr float REVIVE_HEIGHT = 48;
constexpr int REVIVED_HEALTH = 30;

// Armour takes its share; without health left the marine goes down, or dies.
void player_take_damage(Game& game, size_t marine, int amount);

// By an explosion that marines have made: neither armour nor a hit before protects. `share` is how
// near it was, 0..1.
void player_take_own_blast(Game& game, size_t marine, int amount, float share);

// What the marine of this process feels of it: `lost` of the damage has gone through its armour.
void pain_show(Game& game, int damage, int lost);

// Acid, melt and fire: armour does not help.
void player_take_hazard_damage(Game& game, size_t marine, int amount);

// The living marine nearest to a point; one who is down counts as twice as far away. May be null.
const Player* nearest_marine(const Game& game, Vec3 point);

// The same on the ground, and whoever lives counts alike.
const Player* nearest_living_marine(const Game& game, Vec2 spot);

// The marine of this process has died there without being down first: what it fell into kills at
// once.
void fall_death_show(Game& game, Vec3 place);

// Whether the message says what has felled its marine. Guests hear it from their host.
bool tells_fate(std::string_view message);

// What it has left in the next sector: the others take along who is down, and help it up.
int health_taken_along(const Player& marine);

// Puts a marine into one of the arriving states: it stands still and lets go of everything.
void marine_hold(Player& marine, uint8_t state);

// The dead come back.
void respawn_step(Game& game, const LocalInput& local, std::span<const TaggedInput> inputs);

// Downed marines bleed, or are helped up by who stands beside them.
void downed_step(Game& game);
