/*
 * Stages the throw of a lasher's hook and pictures it at set moments, a row for each. The fight is
 * opened anew for every row, stepped until the lasher is in the wanted state, and then a few ticks
 * further. Both marines' views are taken from the same tick, so the two pictures in a row show one
 * moment from two sides.
 */
#include <array>

#include "base/numbers.h"
#include "game/game_tick.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int ZOOM = 2;

// The line of a lasher so many ticks after it has come into a state.
struct Moment {
    LashState state;
    int ticks;
};
constexpr auto MOMENTS = std::to_array<Moment>({
    {LashState::thrown,     3 },
    {LashState::thrown,     12},
    {LashState::caught,     3 },
    {LashState::caught,     16},
    {LashState::reeling_in, 4 },
    {LashState::reeling_in, 16},
});

// The first marine is caught, the second one looks on.
ModelStage fight_open(float aside) {
    ModelStage stage = stage_open();
    Game& game = stage.game;
    stage_add_machine(stage, "lasher", {300, -170}, "", 0);
    game.machines[0].anim = {};
    game.machines[0].awake = true;
    // Copied before the first marine is moved, so the watcher keeps the place where the stage had
    // put it.
    Player watcher = game.players[0];
    watcher.id = 1;
    game.players.push_back(watcher);
    game.players[0].pos += Vec3{300, 0, aside};
    game.players[0].yaw = -0.5f * PI;
    return stage;
}

void play_until(Game& game, LashState state) {
    const auto& lash = game.machines[0].attack;
    // Returns at once when the state is already there, and gives up after 900 ticks, 15 seconds at
    // 60 a second.
    for (int tick = 0; tick < 900 && lash.lash_state != state; ++tick) game_step(game, {}, {});
}

void play_to(Game& game, const Moment& moment) {
    play_until(game, LashState::thrown);
    const bool is_missed = moment.state == LashState::reeling_in;
    // Moved aside once the hook is in the air, so that it misses and is reeled in empty.
    if (is_missed) game.players[0].pos.x += 90;
    // For a thrown line this second wait does nothing, as the first has already reached that
    // state.
    play_until(game, moment.state);
    for (int tick = 0; tick < moment.ticks; ++tick) game_step(game, {}, {});
}

int line_show(Words words) {
    if (words.size() != 1) return 1;
    StudioPicture sheet =
        picture_new(2 * ZOOM * STAGE_WIDTH, int(MOMENTS.size()) * ZOOM * STAGE_HEIGHT);
    for (int row = 0; row < int(MOMENTS.size()); ++row) {
        ModelStage stage = fight_open(170);
        play_to(stage.game, MOMENTS[size_t(row)]);
        for (const uint8_t marine : {1, 0}) {
            // Makes the picture that marine's own view without running a tick. The watcher, 1,
            // goes into the left column and the caught one, 0, into the right.
            stage.game.local_index = stage.game.local_id = marine;
            picture_paste(sheet, stage_picture_bare(stage), (1 - marine) * ZOOM * STAGE_WIDTH,
                          row * ZOOM * STAGE_HEIGHT, ZOOM);
        }
    }
    picture_save(sheet, words[0]);
    return 0;
}

const bool added =
    show_add({"line", "FILE", "a lasher throws its hook: seen from aside, and by whom it catches",
              line_show});

}  // namespace
