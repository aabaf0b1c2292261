/*
 * Provides a bare hall with one armed marine, in which machines can be posed or played and
 * pictures taken. stage_open makes the game and its screen together; callers then add machines,
 * step the game and ask for pictures. A picture is drawn twice: first from the game, then again
 * from the frame after its page was emptied. The pixels read back are turned into linear colour
 * for the studio's sheets.
 */
#include "stage.h"

#include <algorithm>
#include <cmath>

#include "base/fatal.h"
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "game/sectors.h"
#include "hud/hud_status.h"
#include "levels/world.h"
#include "render_scene/weapon_sway.h"

namespace {

constexpr Cell MARINE_CELL{20, 8};  // of sector 0
constexpr uint32_t SECTOR = 0;

// Red is in bits 16 to 23, green and blue below it. The power of 2.2 undoes the screen's gamma:
// 128 becomes about 0.22.
StudioPicture picture_read(const Offscreen& screen) {
    const auto pixels = offscreen_read(screen);
    StudioPicture picture = picture_new(STAGE_WIDTH, STAGE_HEIGHT);
    for (size_t i = 0; i < picture.pixels.size(); ++i) {
        auto part = [&](int shift) {
            return std::pow(float(pixels[i] >> shift & 255) / 255, 2.2f);
        };
        picture.pixels[i] = {part(16), part(8), part(0)};
    }
    return picture;
}

void page_clear(Canvas& page) {
    std::ranges::fill(page.pixels, 0xFF000000);  // the top byte is the transparency
}

struct KindAndRank {
    MachineKind kind;
    MachineRank rank;
    bool giant = false;
};

// Finds which machine, and in which of its three ranks, has this model. Giants have a model of
// their own and are sought only after all ranks; they count as champions. An unknown name ends the
// program.
KindAndRank kind_of(std::string_view rig) {
    for (size_t kind = 0; kind < MACHINE_NAMES.size(); ++kind)
        for (size_t rank = 0; rank < 3; ++rank)
            if (MACHINE_NAMES[kind].model[rank] == rig)
                return {MachineKind(kind), MachineRank(rank)};
    for (const MachineNames& names : MACHINE_NAMES)
        if (names.giant_model == rig) return {names.kind, MachineRank::champion, true};
    fatal(std::string(rig) + " is no machine");
}

// The empty hall with a level floor.
Level hall_build() {
    Level level = level_build(SECTOR);
    level.kits.clear();
    // All cells get the floor height of the marine's cell, so machines placed around it stand
    // level with it.
    std::ranges::fill(level.floor, level.floor[world_index(level, MARINE_CELL)]);
    return level;
}

}  // namespace

ModelStage stage_open() {
    ModelStage stage{.game = game_new(0),
                     .screen = offscreen_open(STAGE_WIDTH, STAGE_HEIGHT, STAGE_HEIGHT)};
    Game& game = stage.game;
    sector_enter(game, hall_build(), false);
    // Entering the sector may bring machines of its own; the stage starts without them.
    game.machines.clear();
    Player& marine = game.players[0];
    const Vec2 place = cell_centre(MARINE_CELL);
    marine.state = IN_PLAY;
    marine.pos = at_height(place, marine.pos.y);
    // The height is set from the floor under the new place, replacing the one kept from where the
    // marine entered.
    marine.pos.y = level_floor_at(game.level, place) + EYE_HEIGHT;
    marine.yaw = 0;
    marine.gear.owned = ALL_WEAPONS;
    std::ranges::copy(AMMO_CAP, marine.gear.ammo.begin());
    game.hud = {};
    return stage;
}

void stage_step(ModelStage& stage, const LocalInput& input) {
    game_step(stage.game, input, {});
    // The sway of the weapon is part of the screen's memory, not of the game, so it has to be
    // stepped along with it.
    weapon_sway_step(stage.screen.memory.scene.sway, stage.game, 1);
}

// The place is relative to the marine, and the machine faces it: at (170, 15) its yaw is
// atan2(-15, -170), about -3.05. A turn is added to that.
void stage_add_machine(ModelStage& stage, std::string_view rig, Vec2 place, std::string_view clip,
                       float phase, float turn) {
    Game& game = stage.game;
    const Player& marine = game.players[0];
    const auto [kind, rank, giant] = kind_of(rig);
    Machine machine = machine_new(kind, {marine.pos.x + place.x, marine.pos.z + place.z}, game);
    machine_set_strength(machine, rank, giant, 0);
    // Ids begin at 1, and the size is taken before the machine is added.
    machine.id = uint8_t(game.machines.size() + 1);
    machine.yaw = machine.move_yaw = std::atan2(-place.z, -place.x) + turn;
    if (machine_is_buried(machine)) machine.closed = false;
    machine.anim.clip = {.action = clip, .phase = phase};
    game.machines.push_back(std::move(machine));
    // Forgets what the screen remembered of machines, so nothing from before carries over to the
    // new set.
    stage.screen.memory.scene.machines = {};
}

StudioPicture stage_picture(ModelStage& stage) {
    offscreen_draw(stage.screen, stage.game);
    page_clear(stage.screen.frame.page);
    // Drawn after the page is emptied, so of the whole HUD only the crosshair is left.
    hud_draw_crosshair(stage.screen.frame.page);
    offscreen_draw_again(stage.screen);
    return picture_read(stage.screen);
}

StudioPicture stage_picture_bare(ModelStage& stage) {
    for (int frame = 0; frame < 3; ++frame) {  // until all shadows are those of now
        // Only the clock moves; the game isn't stepped, so machines and marine stay in place. The
        // caller's game is three ticks further on afterwards.
        stage.game.clock += TICK;
        offscreen_draw(stage.screen, stage.game);
    }
    page_clear(stage.screen.frame.page);
    // After the loop, since each offscreen_draw works from the game again and this changes only
    // the frame.
    offscreen_hide_hands(stage.screen.frame);
    offscreen_draw_again(stage.screen);
    return picture_read(stage.screen);
}
