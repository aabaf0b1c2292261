/*
 * Makes sounds of what has changed in the eyes, halls, machines and moving floors of a level since
 * the last tick. gaze_heard runs four passes, and each compares the game with its own part of
 * ears.memory and stores the new state there. The lists for eyes, sections and cell sets do not
 * grow here: they must have their size beforehand, and entries beyond the shorter list are passed
 * over. In a level with neither eyes nor cell sets all four passes are skipped, halls and
 * newcomers too.
 */
#include "audio/gaze.h"

#include <algorithm>

#include "audio/notes.h"
#include "base/lists.h"
#include "enemies/enemies.h"
#include "game/gaze.h"
#include "levels/world.h"

namespace {

// The index is added to these, so 256 eyes fit before their numbers would run into those of the
// bridges.
constexpr uint32_t FIRST_EYE_EMITTER = 0x7000000;
constexpr uint32_t FIRST_BRIDGE_EMITTER = 0x7000100;

// clang-format off
constexpr Notes ALARM{{Sound::alert_obelisk, 1.2f, 0.72f}};
constexpr Notes EYE_SHUTS{{Sound::undeploy, 1.1f, 0.62f}, {Sound::servo_heavy, 0.8f, 0.55f, 0.12f}};
constexpr Notes EYE_OPENS{{Sound::deploy_obelisk, 0.9f, 0.8f}};
constexpr Notes ERUPTS{{Sound::erupt, 1, 0.85f}, {Sound::debris, 0.8f, 0.9f, 0.08f}};
constexpr Notes RUBBLE_FALLS{{Sound::explosion_near, 1.5f, 0.8f}, {Sound::far_rock, 1.4f, 0.7f, 0.05f}, {Sound::debris, 1.4f, 0.8f, 0.15f}};
constexpr Notes SLAB_TIPS{{Sound::hit_metal, 1.4f, 0.6f}, {Sound::servo_heavy, 1.2f, 0.45f, 0.1f}, {Sound::far_groan, 1.2f, 0.7f, 0.25f}};
constexpr Notes SLAB_LANDS{{Sound::boss_slam, 1.6f, 0.7f}, {Sound::far_rock, 1.4f, 0.75f, 0.04f}, {Sound::debris, 1.2f, 0.85f, 0.1f}};
// clang-format on

// --- Eyes

// It hums higher and higher, first as it makes sure, then as it gets ready to fire.
void eye_hum_heard(EarsState& ears, const Game& game, size_t index) {
    const Eye& eye = game.level.eyes[index];
    const auto hum = [&](float gain, float pitch) {
        ears_loop_candidate(ears, game, FIRST_EYE_EMITTER + uint32_t(index), Sound::aim_rise,
                            eye.pos, gain, pitch);
    };
    // At a spot of 0.5 the gain is 0.675 and the pitch 1. A full spot reaches pitch 1.3, where the
    // charge takes it up and goes on to 1.8.
    if (eye.state == EyeState::sweep && eye.spot > 0.02f)
        hum(0.35f + 0.65f * eye.spot, 0.7f + 0.6f * eye.spot);
    if (eye.state == EyeState::charge)
        hum(1, 1.3f + 0.5f * std::min(eye.timer / EYE_CHARGE_TIME, 1.0f));
}

void eyes_heard(EarsState& ears, const Game& game) {
    using enum EyeState;
    std::vector<EyeState>& eyes = ears.memory.eyes;
    for (size_t i = 0; i < std::min(eyes.size(), game.level.eyes.size()); ++i) {
        const Eye& eye = game.level.eyes[i];
        // Stores the new state and hands back the old, so each change is heard in one tick only.
        const EyeState was = std::exchange(eyes[i], eye.state);
        eye_hum_heard(ears, game, i);
        const bool is_alarmed = eye.state == track || eye.state == charge;
        // Going on from track to charge does not raise the alarm again.
        if (was == sweep && is_alarmed) notes_emit(ears, game, eye.pos, ALARM);
        if (was != closed && eye.state == closed) notes_emit(ears, game, eye.pos, EYE_SHUTS);
        if (was == closed && eye.state != closed) notes_emit(ears, game, eye.pos, EYE_OPENS);
    }
}

// --- Halls that wake

Vec3 hall_middle(const Level& level, const Section& section) {
    // Without halls the sound is placed at the zero point.
    if (section.halls.empty()) return {};
    const CellRect& hall = section.halls[0];
    const Vec2 middle = (cell_centre({hall.x0, hall.z0}) + cell_centre({hall.x1, hall.z1})) * 0.5f;
    return at_height(middle, level_floor_at(level, middle) + 120);
}

void halls_heard(EarsState& ears, const Game& game) {
    std::vector<SectionState>& sections = ears.memory.sections;
    for (size_t i = 0; i < std::min(sections.size(), game.level.sections.size()); ++i) {
        const Section& section = game.level.sections[i];
        const SectionState was = std::exchange(sections[i], section.state);
        if (was != SectionState::active && section.state == SectionState::active)
            ears_emit(ears, game, Sound::far_groan, hall_middle(game.level, section),
                      {.gain = 1.4f, .pitch = 0.7f});
    }
}

bool comes_from_hall(const Level& level, const Machine& machine) {
    return std::ranges::any_of(level.sections, [&](const Section& section) {
        return section.state == SectionState::active &&
               std::ranges::any_of(section.wave, [&](const WaveMachine& place) {
                   // Close to a starting place of the wave, measured on the ground; a machine that
                   // appears elsewhere makes no eruption.
                   return length(ground(machine.pos) - place.pos) < 24;
               });
    });
}

// They break out of the floor.
void newcomers_heard(EarsState& ears, const Game& game) {
    std::vector<uint8_t>& known = ears.memory.machine_ids;
    for (const Machine& machine : game.machines)
        if (machine.alive && !list_has(known, machine.id) && comes_from_hall(game.level, machine))
            notes_emit(ears, game, machine_aim_point(machine), ERUPTS);
    // Renewed after the check, or the newcomers would already be known. Ids of machines that are
    // gone drop out and count as new when used again.
    known.clear();
    for (const Machine& machine : game.machines) known.push_back(machine.id);
}

// --- Floors that move

struct HeardFloor {
    EarsState& ears;
    const Game& game;
    size_t index = 0;
    const CellSet& set;
    float was = 0;  // its state a tick ago
};

Vec3 cell_place(const CellSet& set, size_t cell) {
    // An empty set has no middle cell and gives the zero point instead of reading past the end.
    return cell < set.cells.size() ? at_height(cell_centre(set.cells[cell]), set.height) : Vec3{};
}

// Cells of a bridge that have come to rest.
size_t cells_risen(const CellSet& bridge, float state) {
    size_t risen = 0;
    // Each cell starts BRIDGE_CELL_DELAY after the one before, so the count can stop at the first
    // that is not up. With a delay of 0.1 and a time of 0.5, say, a state of 0.75 gives 3. The
    // factor 0.999 forgives rounding.
    while (risen < bridge.cells.size() &&
           state - BRIDGE_CELL_DELAY * float(risen) >= 0.999f * BRIDGE_CELL_TIME)
        ++risen;
    return risen;
}

void bridge_heard(const HeardFloor& f) {
    const Vec3 middle = cell_place(f.set, f.set.cells.size() / 2);
    const size_t risen = cells_risen(f.set, f.set.state);
    if (risen < f.set.cells.size())
        ears_loop_candidate(f.ears, f.game, FIRST_BRIDGE_EMITTER + uint32_t(f.index),
                            Sound::lift_run, middle, 1, 0.62f);
    if (f.set.state < 0.2f)
        ears_emit(f.ears, f.game, Sound::far_rock, middle, {.gain = 1.3f, .pitch = 0.8f});
    // One thud a tick, at the last cell to arrive, even if several came to rest together.
    if (risen > cells_risen(f.set, f.was))
        ears_emit(f.ears, f.game, Sound::land_heavy, cell_place(f.set, risen - 1),
                  {.gain = 0.55f, .pitch = 0.8f});
}

void floor_heard(const HeardFloor& f) {
    // A negative state means that the floor has not begun to move, so begins holds in the first
    // tick at zero or above.
    if (f.set.state < 0) return;
    const bool begins = f.was < 0;
    const Vec3 middle = cell_place(f.set, f.set.cells.size() / 2);
    switch (f.set.kind) {
        case CellSetKind::bridge:
            return bridge_heard(f);
        case CellSetKind::slab:
            if (begins) notes_emit(f.ears, f.game, raised(cell_place(f.set, 0), 120), SLAB_TIPS);
            // Passed in this tick, so the landing sounds once.
            if (f.was < SLAB_FALL_TIME && f.set.state >= SLAB_FALL_TIME)
                notes_emit(f.ears, f.game, middle, SLAB_LANDS);
            return;
        case CellSetKind::rubble:
            if (begins) notes_emit(f.ears, f.game, middle, RUBBLE_FALLS);
            return;
    }
}

void floors_heard(EarsState& ears, const Game& game) {
    std::vector<float>& sets = ears.memory.cell_sets;
    for (size_t i = 0; i < std::min(sets.size(), game.level.cell_sets.size()); ++i) {
        const CellSet& set = game.level.cell_sets[i];
        floor_heard({ears, game, i, set, std::exchange(sets[i], set.state)});
    }
}

}  // namespace

void gaze_heard(EarsState& ears, const Game& game) {
    if (game.level.eyes.empty() && game.level.cell_sets.empty()) return;
    eyes_heard(ears, game);
    halls_heard(ears, game);
    newcomers_heard(ears, game);
    floors_heard(ears, game);
}
