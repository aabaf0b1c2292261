/*
 * Plays a tape of words with one marine in one sector and prints what comes of it. run_show builds
 * the game and its map, then hands the words one by one to tape_word, which changes a setting,
 * saves a picture or steps the game. All words share one TapeRun, so each starts from the state
 * that the one before it left. Ticks that go through tape_tick mark the way on the map, which is
 * printed at the end. A word without meaning stops the run with exit code 1, before the map is
 * printed.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/lists.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/trig.h"
#include "duties.h"
#include "frame.h"
#include "game/game.h"
#include "game/game_tick.h"
#include "game/sectors.h"
#include "gfx/view.h"
#include "levels/world.h"
#include "pilot.h"
#include "run.h"
#include "show.h"

std::vector<std::string> run_map(const Level& level) {
    // Everything starts as wall and only open cells are overwritten. Rows are indexed by z,
    // letters in them by x. A door is tested before liquid, so a cell with both shows '+'.
    std::vector<std::string> rows(level.height, std::string(level.width, '#'));
    for (int z = 0; z < int(level.height); ++z)
        for (int x = 0; x < int(level.width); ++x)
            if (world_cell_is_open(level, {x, z}))
                rows[size_t(z)][size_t(x)] = world_door_at(level, {x, z})               ? '+'
                                             : level.liquid[world_index(level, {x, z})] ? '~'
                                                                                        : ' ';
    return rows;
}

namespace {

struct TapeButton {
    std::string_view name;
    // Writes into the input that the whole word shares. Buttons that are held ignore the value,
    // which is their time in seconds.
    void (*press)(LocalInput& input, float value);
    bool once;  // lasts one tick; the number is no time
};
// Names are applied in the order of the word, so in "forward+back" the later one wins. The angle
// of "turn" is in degrees: 90 becomes PI / 2. For "look", PI / 3 is 60 * PI / 180: a rate per
// second that comes to the given degrees within one tick of 1/60 s.
constexpr auto TAPE_BUTTONS = std::to_array<TapeButton>({
    {"forward",  [](LocalInput& input, float) { input.forward = 1; },                          false},
    {"back",     [](LocalInput& input, float) { input.forward = -1; },                         false},
    {"right",    [](LocalInput& input, float) { input.strafe = 1; },                           false},
    {"left",     [](LocalInput& input, float) { input.strafe = -1; },                          false},
    {"jump",     [](LocalInput& input, float) { input.second = true; },                        false},
    {"fire",     [](LocalInput& input, float) { input.fire = true; },                          false},
    {"use",      [](LocalInput& input, float) { input.use = true; },                           false},
    {"shoulder", [](LocalInput& input, float) { input.shoulder = true; },                      false},
    {"restart",  [](LocalInput& input, float) { input.restart = true; },                       false},
    {"wait",     [](LocalInput&,       float) {},                                              false},
    {"turn",     [](LocalInput& input, float angle) { input.yaw_change = angle * PI / 180; },  true },
    {"look",     [](LocalInput& input, float angle) { input.pitch_rate = angle * PI / 3; },    true },
    {"weapon",   [](LocalInput& input, float slot) { input.weapon = truncate_to<int>(slot); }, true },
});

// One word of a tape, "forward+fire:2.5": what is pressed, and for how many seconds.
struct TapeStep {
    LocalInput input{};
    uint32_t ticks = 1;
    bool fights = false;  // the marine looks after itself
};

// Gives nothing if one of the joined names is unknown. "fight" counts only when it stands alone
// before the colon, since it is no button in the table.
std::optional<TapeStep> tape_step(std::string_view word) {
    const auto parts = text_split(word, ':');
    const float value = parts.size() > 1 ? text_number<float>(parts[1]).value_or(0) : 0;
    // "forward:2.5" lasts 2.5 * 60 = 150 ticks. A missing or unreadable number counts as 0 and is
    // raised to one tick.
    TapeStep step{.ticks = std::max(round_to<uint32_t>(value * 60), 1u)};
    if (parts[0] == "fight") {
        step.fights = true;
        return step;
    }
    for (const std::string_view name : text_split(parts[0], '+')) {
        const auto button = std::ranges::find(TAPE_BUTTONS, name, &TapeButton::name);
        if (button == TAPE_BUTTONS.end()) return {};
        // All buttons of a word get the same number. One that acts once cuts the whole step to a
        // single tick, so "forward+turn:90" turns by 90 degrees and walks for one tick, not for 90
        // seconds.
        button->press(step.input, value);
        if (button->once) step.ticks = 1;
    }
    return step;
}

void step_print(const std::string& word, const Game& game) {
    const Player& marine = game.players[game.local_index];
    const auto& ammo = marine.gear.ammo;
    // The position is that of the eyes, so EYE_HEIGHT is taken off to tell where the feet are.
    fmt::print(
        "{:<14} {:4.0f} s  x {:6.0f}  z {:6.0f}  feet {:5.0f}  health {:3} + {:3}  {:<9} {:<16} "
        "kills {}  {}\n",
        word, game.clock, marine.pos.x, marine.pos.z, marine.pos.y - EYE_HEIGHT, marine.health,
        marine.armour, WEAPON_AMMO_TABLE[marine.gear.weapon].name,
        fmt::to_string(fmt::join(ammo, " ")), game.kills, game.hud.text);
}

// "to:32,7": walks to that cell, and fights on the way; gives up after two minutes. "face:32,7":
// looks there.
std::optional<Cell> tape_cell(std::string_view word, std::string_view verb) {
    // Another verb and unreadable numbers both give nothing, so that tape_word can go on and try
    // the word as something else.
    if (!word.starts_with(verb)) return {};
    const auto parts = text_split(word.substr(verb.size()), ',');
    const auto x = text_number<int>(parts[0]);
    const auto z = text_number<int>(parts.back());
    return x && z ? std::optional(Cell{*x, *z}) : std::nullopt;
}

// A marine that plays a tape, and what is told of it.
struct TapeRun {
    Game game{};
    // The map from run_map, on which tape_tick draws the way. It must fit the level that the game
    // stands in.
    std::vector<std::string> rows{};
    bool tells_duties = false;  // of the machines, twice a second
    std::string duties{};       // told last
};

void duties_tell(TapeRun& run) {
    std::string duties = duties_text(run.game);
    // Stays silent while the text is the same as the last one told, so the output holds changes
    // only.
    if (duties == run.duties) return;
    fmt::print("{:6.1f} s  {}\n", run.game.clock, duties);
    run.duties = std::move(duties);
}

void tape_tick(TapeRun& run, const LocalInput& input) {
    const Player& marine = run.game.players[run.game.local_index];
    // Taken before the step, so the mark goes where the marine stood when the tick began. `marine`
    // is a reference, so on_ground below already tells how the step ended: 'o' on the ground, '^'
    // in the air.
    const Cell cell = world_cell_at(ground(marine.pos));
    game_step(run.game, input, {});
    // Outside the map there is no row or letter to write to.
    if (world_has_cell(run.game.level, cell))
        run.rows[size_t(cell.z)][size_t(cell.x)] = marine.on_ground ? 'o' : '^';
    if (run.tells_duties && run.game.squad.machines_tick % 30 == 0) duties_tell(run);
}

void marine_go(TapeRun& run, Cell goal) {
    // 7200 ticks, which are 120 seconds at 60 ticks a second.
    constexpr int LIMIT = 2 * 60 * 60;  // ticks
    Pilot pilot;
    for (int tick = 0; tick < LIMIT; ++tick) {
        const Player& marine = run.game.players[run.game.local_index];
        // Tested before each tick, so a marine that is already there does not move at all. Death
        // and the limit end the walk in the same quiet way; the line that tape_word prints
        // afterwards shows where it got to.
        if (!marine.alive || world_cell_at(ground(marine.pos)) == goal) return;
        tape_tick(run, pilot_input(pilot, run.game, cell_centre(goal)));
    }
}

void marine_fight(TapeRun& run, uint32_t ticks) {
    Pilot pilot;
    for (uint32_t tick = 0; tick < ticks; ++tick) {
        // The goal is the cell where the marine stands at that moment, found anew each tick. So
        // the pilot is given no way to walk, and if the marine is moved into another cell, that
        // one becomes the goal.
        const Cell cell = world_cell_at(ground(run.game.players[run.game.local_index].pos));
        tape_tick(run, pilot_input(pilot, run.game, cell_centre(cell)));
    }
}

void marine_face(Game& game, Cell cell) {
    const Player& marine = game.players[game.local_index];
    // The angle from the marine to the middle of the cell, less its present yaw, is the turn to
    // make. For a cell straight along x, atan2 gives 0 and the change is -yaw. The turn takes one
    // tick of the game, which leaves no mark on the map.
    const Vec2 way = cell_centre(cell) - ground(marine.pos);
    game_step(game, {.yaw_change = std::atan2(way.z, way.x) - marine.yaw}, {});
}

// "wreck:12": stands so many cells from the wreck that fell last, where it can be seen, and looks
// there.
void wreck_face(Game& game, float cells) {
    if (game.ragdolls.empty()) return;
    const Vec3 wreck = game.ragdolls.back().bodies[0].position;
    Player& marine = game.players[game.local_index];
    // Tries 64 spots on a circle around the wreck, 360 / 64 = 5.625 degrees apart, and takes the
    // first from which the wreck can be seen. If there is none, the marine stays where it is.
    for (int turn = 0; turn < 64; ++turn) {
        const Vec2 spot =
            ground(wreck) + heading_direction(float(turn) * TAU / 64) * (cells * CELL_SIZE);
        const Vec3 eye = at_height(spot, level_floor_at(game.level, spot) + EYE_HEIGHT);
        if (!game_point_visible_from(game, eye, raised(wreck, 10))) continue;
        // The move must come before marine_face, which measures the turn from where the marine
        // stands.
        marine.pos = eye;
        marine_face(game, world_cell_at(ground(wreck)));
        return;
    }
}

// Whether the word means something.
bool tape_word(TapeRun& run, const std::string& word) {
    // The order of the tests matters: ".plain.png" also ends with ".png" and must be caught first,
    // and tape_step comes last because it takes whatever is left. Settings such as "unhurt" hold
    // from their place in the tape onwards, not for the words before them.
    if (word == "unhurt") {
        run.game.cheat.no_harm = true;
    } else if (word == "--squad") {
        run.tells_duties = true;
    } else if (word.ends_with(".plain.png")) {
        plain_frame_save(run.game, word);
    } else if (word.ends_with(".png")) {
        frame_save(run.game, word);
    } else if (word.starts_with("wreck:")) {
        wreck_face(run.game, text_number<float>(word.substr(6)).value_or(10));
    } else if (const auto cell = tape_cell(word, "face:")) {
        marine_face(run.game, *cell);
    } else if (const auto goal = tape_cell(word, "to:")) {
        marine_go(run, *goal);
        step_print(word, run.game);
    } else if (const auto step = tape_step(word)) {
        // A step is either a fight, steered by the pilot, or an input held for its ticks. The loop
        // below does not run for a fight.
        if (step->fights) marine_fight(run, step->ticks);
        for (uint32_t tick = 0; !step->fights && tick < step->ticks; ++tick)
            tape_tick(run, step->input);
        step_print(word, run.game);
    } else {
        return false;
    }
    return true;
}

int run_show(Words words) {
    if (list_has(words, "--bot")) return run_bots_show(words);
    const auto sector = words.empty() ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) {
        fmt::print("a marine needs a sector first\n");
        return 1;
    }
    TapeRun run{.game = game_new(0)};
    sector_enter(run.game, level_build(*sector), false);
    // Needed before the first word, since tape_tick writes into these rows by cell.
    run.rows = run_map(run.game.level);
    for (const std::string& word : words.subspan(1)) {
        if (tape_word(run, word)) continue;
        fmt::print("'{}' is nothing that a marine does\n", word);
        return 1;
    }
    fmt::print("{}\n", fmt::join(run.rows, "\n"));
    return 0;
}

const bool added = show_add(
    {"run",
     "SECTOR [forward+jump:SECONDS turn:90 to:X,Z face:X,Z wreck:CELLS fight:9 unhurt --squad "
     "FILE.png "
     "FILE.plain.png ...] | "
     "SECTOR|all --bot [--bots 4 --cycle 2 --seeds 3 --seed 1 --minutes 25 --calm --unhurt --tell "
     "--watch SECONDS --map --pictures SECONDS FOLDER]",
     "a marine plays a tape: its way on the map, its ammunition, pictures between, what the "
     "machines do "
     "against it; or bots play, with pictures of what they see and how bright it is",
     run_show});

}  // namespace
