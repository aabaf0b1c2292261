/*
 * Puts weapons through the same short scene and lays the pictures out as a sheet, a row for each
 * weapon and a column for each moment. All weapons are played one after another on a single stage,
 * whose ticks go on from row to row. A moment is reached by stepping the stage with the fitting
 * input, except for one pose that is set by hand. From each picture just the lower right part is
 * kept.
 */
#include <fmt/format.h>

#include <algorithm>

#include "gfx/weapon_looks.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int SHOWN_WIDTH = 220;  // the lower right part of the picture, with the crosshair
constexpr int SHOWN_HEIGHT = 130;

StudioPicture cut_out(const StudioPicture& whole) {
    StudioPicture part = picture_new(SHOWN_WIDTH, SHOWN_HEIGHT);
    // The offsets are negative when the whole picture is larger, which lines up the lower right
    // corners: a width of 320 is pasted at -100 and loses its left 100 columns.
    picture_paste(part, whole, SHOWN_WIDTH - whole.width, SHOWN_HEIGHT - whole.height);
    return part;
}

void steps(ModelStage& stage, int ticks, const LocalInput& input = {}) {
    for (int tick = 0; tick < ticks; ++tick) stage_step(stage, input);
}

// Holds the trigger until the weapon has fired.
void fire(ModelStage& stage) {
    const MarineGear& gear = stage.game.players[0].gear;
    // Stops on the very tick in which the hands come into the firing state, so later steps count
    // from the shot. After 90 ticks without a shot it gives up quietly.
    for (int tick = 0; tick < 90; ++tick) {
        stage_step(stage, {.fire = true});
        if (gear.hands == ViewmodelState::fire) return;
    }
}

// Half raised, at rest, ready to burst; then the first tick of the shot, the kick, the mechanism.
std::vector<StudioPicture> weapon_pictures(ModelStage& stage, size_t slot) {
    Player& marine = stage.game.players[0];
    std::vector<StudioPicture> pictures;
    auto shoot = [&] { pictures.push_back(cut_out(stage_picture(stage))); };
    // Starting from the next weapon, and from the first one after the last, makes the choice of
    // this slot a real change.
    marine.gear.weapon = (slot + 1) % WEAPONS;  // to be put away first
    steps(stage, 16, {.weapon = int(slot)});
    shoot();
    steps(stage, 100);
    shoot();
    if (slot == RAILGUN || slot == IMPLODER) {
        steps(stage, 12, {.fire = true});  // as long as a short click
        shoot();
    } else {
        // The pose is put in for one picture, without a tick, and then taken back, so that the
        // shot starts from the state the stage had reached.
        const ActionClips resting = marine.anim;
        marine.anim = {
            .clip = {.action = slot == SWARM ? "charge" : "inspect", .phase = 0.6f}
        };
        shoot();
        marine.anim = resting;
    }
    fire(stage);
    shoot();
    steps(stage, 3);
    shoot();
    steps(stage, 6);
    shoot();
    return pictures;
}

int hands_show(Words words) {
    if (words.empty()) return 1;
    std::vector<size_t> slots;
    // Words are matched with the end of the rig's name, and one word may choose several weapons.
    // Rows follow the order of the slots, not of the words.
    for (size_t slot = 0; slot < WEAPONS; ++slot)
        if (words.size() == 1 || std::ranges::any_of(words.subspan(1), [&](const auto& word) {
                return WEAPON_LOOKS[slot].rig.ends_with(word);
            }))
            slots.push_back(slot);
    ModelStage stage = stage_open();
    steps(stage, 30);
    std::vector<std::vector<StudioPicture>> rows;
    for (const size_t slot : slots) rows.push_back(weapon_pictures(stage, slot));
    if (rows.empty()) return 1;
    const int zoom = rows.size() > 4 ? 1 : 2;
    // Each row holds six pictures on either branch of weapon_pictures, so the first one can speak
    // for all.
    const int columns = int(rows[0].size());
    StudioPicture sheet =
        picture_new(columns * SHOWN_WIDTH * zoom, int(rows.size()) * SHOWN_HEIGHT * zoom);
    for (int row = 0; row < int(rows.size()); ++row)
        for (int column = 0; column < columns; ++column)
            picture_paste(sheet, rows[size_t(row)][size_t(column)], column * SHOWN_WIDTH * zoom,
                          row * SHOWN_HEIGHT * zoom, zoom);
    picture_save(sheet, words[0]);
    return 0;
}

const bool added =
    show_add({"hands", "FILE [WEAPON ...]",
              "each weapon in the hand: raised, held, charged or looked at, fired", hands_show});

}  // namespace
