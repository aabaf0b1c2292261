
/*
 * Shows blows of machines as strips of pictures, two rows for each machine: the upper with smear,
 * the lower without. For a row, a machine is set beside one marine and the game runs until it
 * attacks at close range; then the view passes to a second marine who stands apart. Each row plays
 * its game anew from the start.
 */
#include "enemies/enemies.h"
#include "enemies/kinds.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int PICTURES = 6;                   // of a blow, every second tick
constexpr int SHOWN_WIDTH = STAGE_WIDTH / 2;  // the middle of what the marine sees
constexpr int ZOOM = 2;

// Until the machine strikes, for at most ten seconds.
void play_to_blow(Game& game) {
    // When ten seconds pass without such an attack, this returns all the same and the pictures
    // show whatever goes on then.
    const Machine& machine = game.machines[0];
    for (int tick = 0; tick < 600; ++tick) {
        const bool is_near = machine_current_attack(machine).kind == AttackKind::melee ||
                             machine_current_attack(machine).kind == AttackKind::sweep ||
                             machine_current_attack(machine).kind == AttackKind::spear;
        if (machine.state == MachineState::attack && is_near) return;
        game_step(game, {}, {});
    }
}

// A machine strikes a marine; another one looks on and sees 60 pictures a second.
void blow_paste(StudioPicture& sheet, const std::string& rig, int y, float smear) {
    ModelStage stage = stage_open();
    Game& game = stage.game;
    stage.screen.look.look.light[LOOK_SMEAR] = smear;
    stage_add_machine(stage, rig, {170, 15}, "", 0);
    // Drops the clip that stage_add_machine has just set, so the machine doesn't start out in a
    // posed one.
    game.machines[0].anim = {};
    game.machines[0].awake = true;
    // Copied before the first marine is moved, so the watcher keeps the old place and looks along
    // x at the fight.
    Player watcher = game.players[0];
    watcher.id = 1;
    game.players.push_back(watcher);
    // The machine stands at (170, 15) from the old place, so the marine is now 60 away from it in
    // z.
    game.players[0].pos += Vec3{170, 0, -45};
    play_to_blow(game);
    game.local_index = game.local_id = 1;
    for (int tick = 0; tick < 6; ++tick) game_step(game, {}, {});
    for (int i = 0; i < PICTURES; ++i) {
        // Both ticks are drawn though only the second is kept, so the frame before each picture is
        // one tick old, not two. The pictures show ticks 8, 10 and so on up to 18 after the attack
        // began.
        for (int tick = 0; tick < 2; ++tick) {
            game_step(game, {}, {});
            offscreen_draw(stage.screen, game);
        }
        StudioPicture middle = picture_new(SHOWN_WIDTH, STAGE_HEIGHT);
        // The negative x cuts off the left quarter: of a stage 400 wide, columns 100 to 299
        // remain.
        picture_paste(middle, stage_picture(stage), -SHOWN_WIDTH / 2, 0);
        picture_paste(sheet, middle, i * ZOOM * SHOWN_WIDTH, y, ZOOM);
    }
}

int smear_show(Words words) {
    if (words.size() < 2) return 1;
    const int rows = 2 * int(words.size() - 1);
    StudioPicture sheet = picture_new(PICTURES * ZOOM * SHOWN_WIDTH, rows * ZOOM * STAGE_HEIGHT);
    // Row 3 takes words[2], the second machine, and has no smear.
    for (int row = 0; row < rows; ++row)
        blow_paste(sheet, words[size_t(1 + row / 2)], row * ZOOM * STAGE_HEIGHT,
                   row % 2 == 0 ? 1 : 0);
    picture_save(sheet, words[0]);
    return 0;
}

const bool added =
    show_add({"smear", "FILE MACHINE ...",
              "blows of machines at 60 pictures a second, with and without smear", smear_show});

}  // namespace
