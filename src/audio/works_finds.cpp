/*
 * Turns changes in pickups, drops, fuses and the boss's defeat into sounds by holding the game
 * against what ears.memory kept from the call before. The steps that remember something write the
 * new state back, so that a change sounds once. Kits go another way: their clip events near the
 * listener are looked up in a table of notes. One call a tick is assumed, since drops_heard takes
 * a single TICK off each remembered life.
 */
#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "audio/ears.h"
#include "audio/notes.h"
#include "audio/works.h"
#include "game/hides.h"
#include "game/kit_clips.h"
#include "levels/world.h"

namespace {

constexpr uint32_t PORTAL_EMITTER = 0x5000010;
constexpr float KIT_RANGE = 1900;

Vec3 place_of(const Level& level, const Pickup& pickup) {
    return at_height(pickup.pos, level_floor_at(level, pickup.pos) + 12);
}

// --- What lies in the sector

void own_pickups_heard(EarsState& ears, const Game& game) {
    std::vector<bool>& taken = ears.memory.pickups;
    // Flags and pickups are matched by index, so the shortest of the three bounds the loop and
    // neither list is read past its end.
    const size_t count = std::min({taken.size(), game.level_pickup_count, game.pickups.size()});
    for (size_t i = 0; i < count; ++i) {
        const Pickup& pickup = game.pickups[i];
        if (pickup.taken == taken[i]) continue;
        taken[i] = pickup.taken;
        const Vec3 place = place_of(game.level, pickup);
        // An untaken pickup sounds if its index is listed for respawning; otherwise its flag
        // changes back in silence.
        const bool comes_back =
            std::ranges::count(game.respawn_pickups, i, &RespawnPickup::pickup) > 0;
        if (pickup.taken)
            ears_pickup_sound(ears, game, pickup.kind, place);
        else if (comes_back)
            ears_emit(ears, game, Sound::respawn, place, {.gain = 0.48f, .pitch = 1.35f});
    }
}

// A drop that is gone was taken, unless its time had run out.
void drops_heard(EarsState& ears, const Game& game) {
    constexpr float FADING = 1.5f;  // seconds left
    const auto lies_there = [&](uint8_t id) {
        return std::ranges::any_of(game.pickups, [&](const Pickup& pickup) {
            return pickup.drop_id == id && !pickup.taken;
        });
    };
    std::vector<DropMemory>& drops = ears.memory.drops;
    // A drop remembered with 1.2 seconds left vanishes silently; one with 20 left that is missing
    // now sounds as taken, at its remembered point.
    for (const DropMemory& drop : drops)
        if (drop.life - TICK > FADING && !lies_there(drop.id))
            ears_pickup_sound(ears, game, drop.kind, drop.point);
    // Rebuilt after the comparison, which needs the old list. A drop_id of 0 marks a pickup that
    // is no drop.
    drops.clear();
    for (const Pickup& pickup : game.pickups)
        if (pickup.drop_id && !pickup.taken)
            drops.push_back(
                {place_of(game.level, pickup), pickup.life, pickup.kind, pickup.drop_id});
}

void fuses_heard(EarsState& ears, const Game& game) {
    if (game.fuses > ears.memory.fuses) {
        ears_emit_own(ears, Sound::fuse_insert, {.delay = 0.55f});
        const bool is_last = game.fuses >= FUSES_NEEDED;
        ears_emit_own(ears, is_last ? Sound::quest_step : Sound::quest_item, {.delay = 0.15f});
    }
    // Follows a fall in the count too, so that the next rise is heard again.
    ears.memory.fuses = game.fuses;
}

// --- Machinery at work

struct KitEventSound {
    std::string_view event;
    SoundNote note;
};
constexpr auto KIT_EVENT_SOUNDS = std::to_array<KitEventSound>({
    {"thud",  {Sound::land_heavy, 0.42f, 0.78f}},
    {"hiss",  {Sound::vent_cool, 0.32f, 1.1f}  },
    {"stop",  {Sound::lift_stop, 0.45f, 0.9f}  },
    {"spark", {Sound::spark, 0.5f}             },
    {"clank", {Sound::hit_metal, 0.3f, 0.7f}   },
    {"start", {Sound::lift_start, 0.45f, 0.9f} },
    {"servo", {Sound::servo_heavy, 0.45f, 0.8f}},
});

void kits_heard(EarsState& ears, const Game& game) {
    if (!ears.listener.valid) return;
    prop_clip_events_near(ears.clip_events, ears.kit_clips, game, ground(ears.listener.pos),
                          KIT_RANGE);
    // An event whose name has no row in the table stays silent.
    for (const ClipEvent& event : ears.clip_events)
        for (const auto& [name, note] : KIT_EVENT_SOUNDS)
            if (name == event.name) notes_emit(ears, game, event.point, {note});
}

// --- The way out

void portal_heard(EarsState& ears, const Game& game) {
    // Stores the new state while handing back the old one, so that opens holds for a single call.
    const bool was_open = std::exchange(ears.memory.boss_down, game.boss_down);
    const bool opens = game.boss_down && !was_open;
    if (game.boss_down && game.level.exit) {
        const Vec3 place = raised(*game.level.exit, 50);
        if (opens) ears_emit(ears, game, Sound::portal_open, place, {.delay = 1.2f});
        ears_loop_candidate(ears, game, PORTAL_EMITTER, Sound::portal, place);
    }
    // Outside the check for an exit, so a sector without one still announces the defeat.
    if (opens) ears_emit_own(ears, Sound::boss_defeated, {.delay = 0.25f});
}

}  // namespace

void finds_heard(EarsState& ears, const Game& game) {
    own_pickups_heard(ears, game);
    drops_heard(ears, game);
    fuses_heard(ears, game);
    kits_heard(ears, game);
    portal_heard(ears, game);
}
