/*
 * Makes a level's machinery heard: props that break, doors, lifts, weapon vaults and acid pools
 * with their valves. works_heard bundles ears, game and level and passes them to one function for
 * each kind, which walks its list beside the memory of the last call. The old state is swapped for
 * the new one and the difference between them decides which single sounds start. What goes on,
 * such as a running lift or a pool of acid, is offered as a loop in each call, under an emitter
 * number made from its index.
 */
#include "audio/works.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "audio/ears.h"
#include "audio/notes.h"
#include "base/tables.h"
#include "game/drains.h"
#include "game/hides.h"
#include "levels/world.h"

namespace {

// The ranges lie 0x1000 apart, which leaves room for 4096 lifts. Vaults use four numbers each, so
// 1024 of them fit before the pools begin.
constexpr uint32_t FIRST_LIFT_EMITTER = 0x5001000;
constexpr uint32_t FIRST_VAULT_EMITTER = 0x5002000;
constexpr uint32_t FIRST_POOL_EMITTER = 0x5003000;

// Holds references only, so it must not outlive the call of works_heard that builds it.
struct HeardWorks {
    EarsState& ears;
    const Game& game;
    const Level& level;
};

void emit(const HeardWorks& w, Sound sound, Vec3 place, Playing how = {}) {
    ears_emit(w.ears, w.game, sound, place, how);
}

Vec3 above_floor(const Level& level, Vec2 at, float height) {
    return at_height(at, level_floor_at(level, at) + height);
}

// --- Props

struct BreakSounds {
    PropKind kind;
    Notes notes;
};
// clang-format off
constexpr auto BREAK_SOUNDS = [] {
    using enum PropKind;
    using S = Sound;
    // props_heard uses the kind's number as the index, so the rows have to stand in the order of
    // PropKind. A new kind needs its row here.
    return std::to_array<BreakSounds>({
        {crate,   {{S::break_crate}, {S::debris, 0.7f, 1.1f, 0.3f}}},
        {barrel,  {{S::break_barrel}}},
        {console, {{S::break_electronics}}},
        {pipes,   {{S::break_pipes}, {S::debris, 0.7f, 1.1f, 0.3f}}},
        {reactor, {{S::break_barrel}, {S::break_electronics, 1.2f, 0.8f, 0.06f}, {S::vent_cool, 1.3f, 0.62f, 0.35f}}},
        {pod,     {{S::break_glass}}},
        {cocoon,  {{S::break_nest}}},
        {valve,   {{S::break_nest}}},
        {crystal, {{S::break_glass, 1, 0.7f}}},
        {strut,   {{S::break_pipes}}},
        {charge,  {{S::explosion_small}}},
    });
}();
// clang-format on
static_assert(table_is_complete(BREAK_SOUNDS, &BreakSounds::kind));

void props_heard(const HeardWorks& w) {
    // Whether each prop stood at the last call.
    std::vector<bool>& was = w.ears.memory.props;
    for (size_t i = 0; i < std::min(was.size(), w.level.props.size()); ++i) {
        const Prop& prop = w.level.props[i];
        const bool breaks = was[i] && !prop.standing;
        // Stored before the loop moves on, so a break is heard once, and a prop that stands again
        // can be heard to break again.
        was[i] = prop.standing;
        if (!breaks) continue;
        // From the middle of the prop's height rather than from the floor.
        notes_emit(w.ears, w.game, above_floor(w.level, prop.pos, 0.5f * prop.height),
                   BREAK_SOUNDS[size_t(prop.kind)].notes);
        // Reactors, and props that the level lists as pylons, also give the listener a sound of
        // their own, a moment after the break.
        const bool is_aim =
            prop.kind == PropKind::reactor || std::ranges::count(w.level.pylons, i) > 0;
        if (is_aim) ears_emit_own(w.ears, Sound::quest_step, {.delay = 0.45f});
    }
}

// --- Doors

void door_moves_heard(const HeardWorks& w, const Door& door, float was, Vec3 place) {
    // A door that spans several cells sounds heavy even when it isn't locked.
    const bool is_heavy = door.cells.size() > 1 || door.locked;
    // Sounds on the step that crosses the limit: from 0 to 0.015 nothing is heard, from 0.015 to
    // 0.03 the door opens. Tiny movements thus stay quiet, and so does a door that turns round
    // halfway.
    if (was <= 0.02f && door.openness > 0.02f)
        emit(w, is_heavy ? Sound::door_heavy_open : Sound::door_light_open, place);
    if (was >= 0.98f && door.openness < 0.98f)
        emit(w, is_heavy ? Sound::door_heavy_close : Sound::door_light_close, place);
}

void door_lock_heard(const HeardWorks& w, const Door& door, Vec3 place) {
    // Called when the lock changes in either direction. Closets come first because they sound both
    // ways, while other doors are silent when they become locked.
    if (door.closet) {
        emit(w, Sound::door_unlock, place, {.pitch = 0.7f, .delay = 0.9f});
        emit(w, Sound::debris, place, {.gain = 1.2f, .pitch = 0.8f, .delay = 0.3f});
        ears_emit_own(w.ears, Sound::far_rock,
                      {.gain = 0.8f, .pitch = 0.85f, .delay = 0.2f, .reverb = 0.496f});
    } else if (door.locked) {
        return;
    } else if (door.secret) {
        ears_emit_own(w.ears, Sound::secret_found, {.delay = 0.1f});
    } else {
        emit(w, Sound::door_unlock, place, {.delay = 0.9f});
    }
}

// The marine tries a door that is locked.
void rattle_heard(const HeardWorks& w) {
    const Player* marine = local_marine(w.game);
    // `prev_use` limits this to the moment the key goes down, so holding it doesn't repeat the
    // sound.
    if (!w.ears.use || w.ears.prev_use || !marine || !marine->alive) return;
    const auto is_in_reach = [&](Cell cell) {
        return length(cell_centre(cell) - ground(marine->pos)) < DOOR_REACH;
    };
    // One cell in reach is enough, and several such doors still make just one sound.
    const bool rattles = std::ranges::any_of(w.level.doors, [&](const Door& door) {
        return is_blast_door(door) && std::ranges::any_of(door.cells, is_in_reach);
    });
    if (rattles) ears_emit_own(w.ears, Sound::door_locked);
}

void doors_heard(const HeardWorks& w) {
    std::vector<DoorMemory>& doors = w.ears.memory.doors;
    for (size_t i = 0; i < std::min(doors.size(), w.level.doors.size()); ++i) {
        const Door& door = w.level.doors[i];
        const DoorMemory was = std::exchange(doors[i], {door.openness, door.locked});
        const Vec3 place = above_floor(w.level, door_centre(door), 60);
        door_moves_heard(w, door, was.openness, place);
        // Has to use the remembered lock, because the exchange above has already stored the new
        // one.
        if (door.locked != was.locked) door_lock_heard(w, door, place);
    }
    rattle_heard(w);
}

// --- Lifts

void lifts_heard(const HeardWorks& w) {
    std::vector<LiftMemory>& lifts = w.ears.memory.lifts;
    for (size_t i = 0; i < std::min(lifts.size(), w.level.lifts.size()); ++i) {
        const MovingFloor& lift = w.level.lifts[i];
        // Worked out before the exchange overwrites the old position. The small limit keeps
        // rounding from counting as movement.
        const bool moves = std::abs(lift.t - lifts[i].t) > 1e-5f;
        const LiftMemory was = std::exchange(lifts[i], {lift.t, moves});
        const Vec3 place = above_floor(w.level, cell_centre({lift.cx, lift.cz}), 8);
        // With positions of 0.5, 0.5, 0.52 and 0.52 from call to call, the lift starts at the
        // third and stops at the fourth.
        if (moves != was.moving) emit(w, moves ? Sound::lift_start : Sound::lift_stop, place);
        if (moves)
            ears_loop_candidate(w.ears, w.game, FIRST_LIFT_EMITTER + uint32_t(i), Sound::lift_run,
                                place);
    }
}

// --- Vaults

struct VaultJingle {
    WeaponSlot weapon;
    Sound sound;
};
// Indexed by the vault's weapon, so the rows have to keep the order of the weapon slots.
constexpr auto VAULT_JINGLES = std::to_array<VaultJingle>({
    {FIST,            Sound::vault_swarm    },
    {SHOTGUN,         Sound::vault_swarm    },
    {NAILGUN,         Sound::vault_nailgun  },
    {ROCKET_LAUNCHER, Sound::vault_rocket   },
    {LIGHTNING,       Sound::vault_lightning},
    {RAILGUN,         Sound::vault_railgun  },
    {SWARM,           Sound::vault_swarm    },
    {IMPLODER,        Sound::vault_imploder },
});
static_assert(table_is_complete(VAULT_JINGLES, &VaultJingle::weapon, WEAPONS));

void vault_state_begins(const HeardWorks& w, const Vault& vault, VaultState was, Vec3 place) {
    // Belongs to the end of the opening, whichever state comes next, and so asks for the old state
    // and not the new one.
    if (was == VaultState::opening) emit(w, Sound::vault_present, place);
    if (vault.state == VaultState::opening) {
        emit(w, Sound::vault_unlock, place);
        emit(w, VAULT_JINGLES[vault.weapon].sound, place, {.delay = 0.75f});
    }
    if (vault.state == VaultState::emptied) {
        emit(w, Sound::vault_taken, place);
        emit(w, Sound::undeploy, place, {.gain = 0.6f, .pitch = 1.1f, .delay = 0.8f});
    }
}

// Its leaves fold away one after the other, each a little higher. Seconds.
void vault_leaves_heard(const HeardWorks& w, float before, float now, Vec3 place) {
    constexpr auto LEAVES = std::to_array<float>({0.95f, 1.6f, 2.25f, 2.85f, 3.4f});
    for (size_t i = 0; i < LEAVES.size(); ++i) {
        // Takes the times after `before` up to and including `now`, so no leaf is lost or doubled
        // between calls. From 1.58 to 1.62 the second leaf sounds, with a gain of 0.82 and a pitch
        // of 0.94.
        if (LEAVES[i] <= before || LEAVES[i] > now) continue;
        emit(w, Sound::vault_wave, place,
             {.gain = 0.75f + 0.07f * float(i), .pitch = 0.88f + 0.06f * float(i)});
    }
}

void vault_heard(const HeardWorks& w, size_t index, VaultMemory was) {
    const Vault& vault = w.level.vaults[index];
    const Vec3 place = raised(vault.pos, 40);
    const bool begins = vault.state != was.state;
    if (begins) vault_state_begins(w, vault, was.state, place);
    const auto loop = [&](Sound sound, float pitch = 1) {
        // The state is part of the number, so the loops of two states of one vault count as
        // different emitters.
        const auto emitter = FIRST_VAULT_EMITTER + uint32_t(4 * index + size_t(vault.state));
        ears_loop_candidate(w.ears, w.game, emitter, sound, place, 1, pitch);
    };
    switch (vault.state) {
        case VaultState::closed:
            return loop(Sound::vault_doze);
        case VaultState::opening:
            // At the start of the opening the remembered timer belongs to the state before. With
            // -1 instead, a leaf whose time has already come is still heard.
            vault_leaves_heard(w, begins ? -1 : was.timer, vault.timer, place);
            // The motor's pitch climbs from about 0.93 to 1.13 while it runs, and it outlasts the
            // last leaf at 3.4.
            if (vault.timer > 0.4f && vault.timer < 3.75f)
                loop(Sound::vault_motor, 0.9f + 0.0625f * vault.timer);
            return;
        case VaultState::open:
            return loop(Sound::vault_light);
        case VaultState::emptied:
            return;
    }
}

void vaults_heard(const HeardWorks& w) {
    std::vector<VaultMemory>& vaults = w.ears.memory.vaults;
    for (size_t i = 0; i < std::min(vaults.size(), w.level.vaults.size()); ++i) {
        const Vault& vault = w.level.vaults[i];
        vault_heard(w, i, std::exchange(vaults[i], {vault.state, vault.timer}));
    }
}

// --- Pools and their valves

void valve_heard(const HeardWorks& w, const Pool& pool, float was) {
    // `pool.valve` is an index into the level's props, which has to be valid for each pool.
    const float turn = pool.valve_open;
    const Vec3 place = above_floor(w.level, w.level.props[pool.valve].pos, 40);
    if (was <= 0 && turn > 0) {
        emit(w, Sound::drum_turn, place, {.gain = 1.3f, .pitch = 0.72f});
        emit(w, Sound::far_groan, place, {.pitch = 1.3f, .delay = 0.04f});
        emit(w, Sound::servo_heavy, place, {.gain = 1.1f, .pitch = 0.62f, .delay = 0.12f});
    }
    // Clicks when the turn enters another twentieth: from 0.14 to 0.16 goes from 2 to 3. This
    // holds for turning back as well. The ends are left out, as reaching 1 has its own sound.
    if (turn > 0 && turn < 1 && std::floor(20 * turn) != std::floor(20 * was))
        emit(w, Sound::lock_click, place,
             {.gain = 1.2f, .pitch = 0.72f + 0.12f * ears_random(w.ears)});
    if (was < 1 && turn >= 1) emit(w, Sound::anchor_lock, place, {.gain = 1.3f, .pitch = 0.8f});
}

void gurgle_heard(const HeardWorks& w, Vec3 surface, float flow) {
    constexpr auto GURGLES =
        std::to_array<Sound>({Sound::body_liquid, Sound::hit_liquid, Sound::acid_splash});
    // The ears hold a single timer for all pools. Two that drain at once both count it down, and
    // so share the gurgles between them.
    w.ears.gurgle_timer -= TICK;
    if (w.ears.gurgle_timer > 0) return;
    // The stronger the flow, the shorter the wait: a random 0.5 gives 0.5 without flow and 0.25 at
    // a flow of 0.5. Adding 0.5 also prevents a division by 0.
    w.ears.gurgle_timer = (0.1f + 0.3f * ears_random(w.ears)) / (flow + 0.5f);
    // 2.99 instead of 3 keeps the index at 2 even for a random number of 1.
    const Sound gurgle = GURGLES[size_t(2.99f * ears_random(w.ears))];
    emit(w, gurgle, surface,
         {.gain = 0.6f + 0.6f * flow, .pitch = 0.42f + 0.33f * ears_random(w.ears)});
}

void acid_heard(const HeardWorks& w, size_t index, float was) {
    const Pool& pool = w.level.pools[index];
    // Never below the pool's bottom, however far the acid has sunk, and a little above the
    // surface.
    const Vec3 surface = at_height(pool.pos, std::max(pool_surface(pool), pool.bottom) + 4);
    const bool drains = pool.drained > 0;
    if (was <= 0 && drains) {
        emit(w, Sound::vent_cool, surface, {.gain = 1.5f, .pitch = 0.48f});
        emit(w, Sound::far_groan, surface, {.gain = 1.1f, .pitch = 0.72f, .delay = 0.35f});
    }
    // Heard once, by the step that reaches 1. It comes before the return below, which ends the
    // loop and the gurgles of an empty pool.
    if (was < 1 && pool.drained >= 1) {
        ears_emit_own(w.ears, Sound::quest_step, {.delay = 0.3f});
        emit(w, Sound::vent_cool, surface, {.pitch = 0.7f});
    }
    if (pool.drained >= 1) return;
    const float flow = pool_flow(pool);
    // A pool at rest bubbles at a gain of 1. Draining makes it louder, and the pitch sinks from 1
    // without flow to 0.62 at a flow of 1.
    ears_loop_candidate(w.ears, w.game, FIRST_POOL_EMITTER + uint32_t(index), Sound::src_acid,
                        surface, drains ? 1.3f + 1.6f * flow : 1, 0.62f + 0.38f * (1 - flow));
    if (drains) gurgle_heard(w, surface, flow);
}

void pools_heard(const HeardWorks& w) {
    std::vector<PoolMemory>& pools = w.ears.memory.pools;
    for (size_t i = 0; i < std::min(pools.size(), w.level.pools.size()); ++i) {
        const Pool& pool = w.level.pools[i];
        // Both values are remembered in one step, so valve and acid are compared with the same
        // earlier call.
        const PoolMemory was = std::exchange(pools[i], {pool.valve_open, pool.drained});
        valve_heard(w, pool, was.valve_open);
        acid_heard(w, i, was.drained);
    }
}

}  // namespace

// Meant to run once a tick, as gurgle_heard takes one TICK off its timer for each call.
void works_heard(EarsState& ears, const Game& game) {
    const HeardWorks works{ears, game, game.level};
    props_heard(works);
    doors_heard(works);
    lifts_heard(works);
    vaults_heard(works);
    pools_heard(works);
}
