#include "game/hazards.h"

#include "base/trig.h"
#include "levels/world.h"

void sandstorm_step(Game&) {
    // not written yet
}

void drop_loads_step(Game&) {
    // not written yet
}

void meteor_shower_step(Game&) {
    // not written yet
}

std::vector<StormRing> storm_step(MeteorField&) {
    // not written yet
    return {};
}

Vec3 meteor_rock(const StormRing& ring) {
    const float left = METEOR_WARNING - ring.time;
    const float up = 2600 * left * left;
    return {ring.pos.x - 0.7f * up * cosine(ring.turn), ring.pos.y + up + 12,
            ring.pos.z - 0.7f * up * sine(ring.turn)};
}

void drop_loads_land(Game&) {
    // not written yet
}

bool ground_spot_is_open(const Game&, Vec2) {
    // not written yet
    return {};
}

void cell_set_step(Game&, size_t, float) {
    // not written yet
}

void cell_sets_apply_heights(Game&) {
    // not written yet
}

std::vector<size_t> machines_in_abyss(const Game& game) {
    std::vector<size_t> fallen;
    for (size_t i = 0; i < game.machines.size(); ++i) {
        const Machine& machine = game.machines[i];
        if (!machine.alive || machine.state == MachineState::leap) continue;
        const Vec2 place = ground(machine.pos);
        if (world_liquid_at(game.level, place).kind == LiquidKind::abyss &&
            machine.pos.y < level_floor_at(game.level, place) + 900)
            fallen.push_back(i);
    }
    return fallen;
}

BodyContact player_collide_serpent_bodies(Game&, size_t) {
    // not written yet
    return {};
}
