/*
 * Collects the things in a sector that hum and plays them, with the sounds of the place itself,
 * around the listener. ears_reset_for_sector builds a fresh EarsState that keeps the listener and
 * the input, takes a snapshot of the sector and lists the sources from kits, lamps, props and
 * liquid cells. ambience_heard then offers the bed and the nearest sources as loops on each call,
 * since a loop fades once it is no longer offered, and starts far noises and sparks by timers. The
 * order of the sources must stay as it is after the reset, because a source's index gives its
 * emitter and its pitch.
 */
#include <algorithm>
#include <array>
#include <limits>
#include <string_view>
#include <utility>

#include "audio/ears.h"
#include "audio/place.h"
#include "base/numbers.h"
#include "base/trig.h"
#include "game/hazards.h"
#include "levels/world.h"

namespace {

// The bed takes this number and the next. A source puts its index into the low bits of the other,
// so the loops of both never share an emitter.
constexpr uint32_t FIRST_BED_EMITTER = 0x5000000;
constexpr uint32_t FIRST_SOURCE_EMITTER = 0x6000000;

// --- What a sector begins with

struct KitSound {
    std::string_view kit;
    Sound sound;
};
constexpr auto KIT_SOUNDS = std::to_array<KitSound>({
    {"kit_fan",      Sound::src_fan       },
    {"kit_rotor",    Sound::src_fan       },
    {"kit_conveyor", Sound::src_fan       },
    {"kit_tank",     Sound::src_tank      },
    {"kit_gyro",     Sound::src_reactor   },
    {"kit_pipes",    Sound::src_steam     },
    {"kit_press",    Sound::src_steam     },
    {"kit_panel",    Sound::src_console   },
    {"kit_welder",   Sound::src_console   },
    {"kit_beacon",   Sound::src_beacon    },
    {"kit_cables",   Sound::src_lamp_dying},
});

void kits_listed(std::vector<SoundSource>& sources, const Level& level) {
    for (const Kit& kit : level.kits) {
        const auto row = std::ranges::find(KIT_SOUNDS, kit.name, &KitSound::kit);
        // A kit without a row is silent and not listed at all.
        if (row != KIT_SOUNDS.end()) sources.push_back({.point = kit.pos, .sound = row->sound});
    }
}

std::optional<Sound> lamp_hum(LampMode mode) {
    switch (mode) {
        case LampMode::steady:
        case LampMode::pulse:
        case LampMode::beacon:
            return {};
        case LampMode::faulty:
            return Sound::src_lamp;
        case LampMode::dying:
            return Sound::src_lamp_dying;
    }
    return {};
}

void lamps_listed(std::vector<SoundSource>& sources, const Level& level) {
    for (const Lamp& lamp : level.lamps)
        if (const auto hum = lamp_hum(lamp.mode))
            sources.push_back({.point = lamp.pos, .sound = *hum});
}

std::optional<Sound> prop_hum(PropKind kind) {
    if (kind == PropKind::console) return Sound::src_console;
    if (kind == PropKind::reactor) return Sound::src_reactor;
    if (kind == PropKind::pod) return Sound::src_tank;
    return {};
}

void props_listed(std::vector<SoundSource>& sources, const Level& level) {
    for (size_t i = 0; i < level.props.size(); ++i) {
        const Prop& prop = level.props[i];
        // The index of the prop goes along so that is_silent can notice when it falls. Kits, lamps
        // and liquids carry none and hum on.
        if (const auto hum = prop_hum(prop.kind))
            sources.push_back({i, prop_middle(level, prop), *hum});
    }
}

// Pools have sounds of their own, as they drain.
void liquids_listed(std::vector<SoundSource>& sources, const Level& level) {
    for (size_t i = 0; i < level.kind.size(); ++i) {
        // Cells beyond the end of pool_of belong to no pool, just like those marked 0.
        const bool in_pool = i < level.pool_of.size() && level.pool_of[i] != 0;
        if (level.style[i] < FIRST_LIQUID_STYLE || !level.liquid[i] || in_pool) continue;
        // Cells are stored row by row: with a width of 20, index 47 is x 7, z 2.
        const Cell cell{int(i % level.width), int(i / level.width)};
        const bool is_acid = level.style[i] == FIRST_LIQUID_STYLE;
        // Each liquid cell is a source of its own. A wide lake still makes no more than two loops
        // per sound, because sources_heard keeps only the nearest.
        sources.push_back({
            .point = at_height(cell_centre(cell), world_floor_at(level, cell) + 104),
            .sound = is_acid ? Sound::src_acid : Sound::src_melt,
        });
    }
}

SectorMemory sector_remember(const Game& game) {
    // Each list follows the order of the level, so an entry is matched with its object by index.
    const Level& level = game.level;
    SectorMemory memory{.fuses = game.fuses, .boss_down = game.boss_down};
    for (const Prop& prop : level.props) memory.props.push_back(prop.standing);
    for (const Door& door : level.doors) memory.doors.push_back({door.openness, door.locked});
    for (const MovingFloor& lift : level.lifts) memory.lifts.push_back({lift.t, lift.moving});
    for (const Vault& vault : level.vaults) memory.vaults.push_back({vault.state, vault.timer});
    for (const Pool& pool : level.pools) memory.pools.push_back({pool.valve_open, pool.drained});
    // Only the first level_pickup_count pickups are remembered; later ones in the list are left
    // out.
    for (size_t i = 0; i < game.level_pickup_count; ++i)
        memory.pickups.push_back(game.pickups[i].taken);
    for (const Eye& eye : level.eyes) memory.eyes.push_back(eye.state);
    for (const Section& section : level.sections) memory.sections.push_back(section.state);
    for (const Machine& machine : game.machines) memory.machine_ids.push_back(machine.id);
    for (const CellSet& set : level.cell_sets) memory.cell_sets.push_back(set.state);
    for (const DropLoad& load : level.loads) memory.loads.push_back({load.state, load.broken});
    return memory;
}

// --- What goes on in it

struct Ambience {
    Sound bed;
    std::array<Sound, 3> far_noises;
};
// clang-format off
constexpr auto AMBIENCES = [] {
    using enum Sound;
    return std::to_array<Ambience>({
        {amb_dock,    {far_groan, far_clang, far_machine}},
        {amb_acid,    {far_groan, far_clang, far_machine}},
        {amb_mine,    {far_rock, far_rock, far_groan}},
        {amb_wastes,  {far_gust, far_gust, far_machine}},
        {amb_foundry, {far_machine, far_clang, far_groan}},
        {amb_citadel, {far_groan, far_machine, far_rock}},
        {amb_mine,    {far_groan, far_machine, far_rock}},
        {amb_foundry, {far_groan, far_machine, far_rock}},
    });
}();
// clang-format on

// Later sectors repeat the looks of all but the first.
const Ambience& ambience_of(const Level& level) {
    const uint32_t look = level.look.value_or(level.index);
    // Looks 0 to 7 have rows of their own. From 8 on rows 1 to 7 repeat: look 8 takes row 1, look
    // 14 row 7 and look 15 row 1 again.
    return AMBIENCES[look < AMBIENCES.size() ? look : (look - 1) % (AMBIENCES.size() - 1) + 1];
}

// Twice the same, to the left and to the right, a little out of tune so that it is wide. Under a
// roof the wind outside is dull.
void bed_heard(EarsState& ears, const Level& level, Sound bed) {
    const Cell cell = world_cell_at(ground(ears.listener.pos));
    const bool is_dull = level.outdoor && !world_cell_is_under_sky(level, cell);
    // Two sides at 0.707 add up to the power of one sound at full gain. The dull value is half of
    // that amplitude.
    HeardSound side{
        .gain = is_dull ? 0.35355339f : 0.70710678f,
        .pan = -0.8f,
        .cutoff = is_dull ? 1200.0f : 16000.0f,
        .emitter = FIRST_BED_EMITTER,
        .sound = bed,
    };
    ears_loop_offer(ears, side);
    side.pan = 0.8f;
    side.pitch = 0.985f;
    // The right side needs its own number, to be a second loop beside the left one.
    ++side.emitter;
    ears_loop_offer(ears, side);
}

// Counts on the source sounds standing together in the enum, from src_fan to src_steam. A source
// with a sound outside that range would index past the array in sources_heard.
constexpr size_t SOURCE_SOUNDS = size_t(Sound::src_steam) - size_t(Sound::src_fan) + 1;

struct NearSource {
    // The largest float marks a free place, so the first source in range always fits.
    float distance = std::numeric_limits<float>::max();
    size_t source = 0;
};

bool is_silent(const SoundSource& source, const Level& level) {
    // A source without a prop is never silent. One whose prop is no longer in the list is.
    return source.prop &&
           !(*source.prop < level.props.size() && level.props[*source.prop].standing);
}

// Of each kind the two nearest hum.
void sources_heard(EarsState& ears, const Game& game) {
    std::array<std::array<NearSource, 2>, SOURCE_SOUNDS> nearest{};
    for (size_t i = 0; i < ears.sources.size(); ++i) {
        const SoundSource& source = ears.sources[i];
        const float distance = length(source.point - ears.listener.pos);
        if (distance > SOUND_TABLE[size_t(source.sound)].range) continue;
        auto& [first, second] = nearest[size_t(source.sound) - size_t(Sound::src_fan)];
        // A fallen prop is dropped before it takes a place, or it would push out one that still
        // hums.
        if (distance >= second.distance || is_silent(source, game.level)) continue;
        // The new source replaces the farther one and moves ahead if it is nearer. With 300 and
        // 500 held, one at 200 drives out 500 and leaves 200 and 300.
        second = {distance, i};
        if (second.distance < first.distance) std::swap(first, second);
    }
    for (const auto& pair : nearest) {
        for (const auto& [distance, i] : pair) {
            if (distance == NearSource{}.distance) continue;
            const SoundSource& source = ears.sources[i];
            // Made from the index and not by chance, so the pitch holds from tick to tick. Sources
            // 0, 1 and 2 get 0.94, 1.01 and 0.95, and the steps repeat after thirteen.
            const float pitch = 0.94f + 0.01f * float(7 * i % 13);  // no two in tune
            ears_loop_candidate(ears, game, FIRST_SOURCE_EMITTER | uint32_t(i), source.sound,
                                source.point, 1, pitch);
        }
    }
}

// Something happens far away, nobody knows where.
void far_noise_heard(EarsState& ears, const std::array<Sound, 3>& noises) {
    ears.far_timer -= TICK;
    if (ears.far_timer > 0) return;
    ears.far_timer = 13 + 21 * ears_random(ears);
    // The factor stays below 3 so that even a random value of 1 gives the last index, 2. A noise
    // that stands twice in the row comes twice as often.
    const Sound noise = noises[size_t(2.99f * ears_random(ears))];
    const Vec2 way = heading_direction(TAU * ears_random(ears));
    const float gain = 0.55f + 0.45f * ears_random(ears);
    ears.one_shots.push_back({
        .placed = true,
        .pos = ears.listener.pos + at_height(way * 1500, 0),
        .gain = gain,
        .cutoff = 1800 + 5200 * ears_random(ears),
        .reverb = 0.5f * gain,
        .sound = noise,
    });
}

void sparks_heard(EarsState& ears, const Game& game) {
    ears.spark_timer -= TICK;
    if (ears.spark_timer > 0) return;
    // Set before the search, so a sector without a dying lamp is not searched again on the next
    // tick.
    ears.spark_timer = 1.6f + 3.9f * ears_random(ears);
    const SoundSource* nearest = nullptr;
    const auto distance = [&](const SoundSource& source) {
        return length(source.point - ears.listener.pos);
    };
    for (const SoundSource& source : ears.sources) {
        // Cables from the kits share this sound, so they spark as well.
        if (source.sound != Sound::src_lamp_dying) continue;
        if (!nearest || distance(source) < distance(*nearest)) nearest = &source;
    }
    if (nearest) ears_emit(ears, game, Sound::spark, nearest->point, {.gain = 0.8f});
}

}  // namespace

void ears_reset_for_sector(EarsState& ears, const Game& game) {
    // What is not named here starts from its default, which drops the old sources, timers and
    // pending sounds.
    EarsState fresh{
        .listener = ears.listener,
        .sector = ears.sector,
        .map = ears.map,
        .rng = ears.rng,
        .tick = ears.tick,
        .fire = ears.fire,
        .use = ears.use,
        .prev_fire = ears.prev_fire,
        .prev_use = ears.prev_use,
        .memory = sector_remember(game),
    };
    // Events already in the list count as known, so those from before the reset are not heard as
    // new.
    for (const GameEvent& event : game.events) fresh.known_events.push_back(event.seq);
    kits_listed(fresh.sources, game.level);
    lamps_listed(fresh.sources, game.level);
    props_listed(fresh.sources, game.level);
    liquids_listed(fresh.sources, game.level);
    ears = std::move(fresh);
}

void ambience_heard(EarsState& ears, const Game& game) {
    // Without a valid listener there is no place to hear from, and the timers stand still too.
    if (!ears.listener.valid) return;
    const Ambience& ambience = ambience_of(game.level);
    bed_heard(ears, game.level, ambience.bed);
    sources_heard(ears, game);
    far_noise_heard(ears, ambience.far_noises);
    sparks_heard(ears, game);
}
