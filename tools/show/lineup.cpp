/*
 * Shows machines the way players meet them, through three commands that share the model stage. One
 * lines up machines at rest or the moments of their clips, one shows a single pose large, and one
 * compares the wind-up of attacks with rest. Each clears the stage's machines or starts with a new
 * stage, adds what it needs, takes a picture and pastes it into a sheet. Poses are set directly,
 * so no ticks pass.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"
#include "enemies/enemies.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr float QUARTER = 1.5707964f;
constexpr float ASIDE = 1.1f;  // shows a flank, but still the front
constexpr int ZOOM = 2;
// Two views of the stage, and to their left a column half a row wide for the outlines.
constexpr int ROW_WIDTH = ZOOM * (2 * STAGE_WIDTH + STAGE_HEIGHT / 2);
constexpr int ROW_HEIGHT = ZOOM * STAGE_HEIGHT;
constexpr size_t POSES = 6;    // of a clip
constexpr int STRIP_TOP = 50;  // the rows of the picture in which they stand
constexpr int STRIP_HEIGHT = 104;

// Close by, at half the usual distance, and at the usual one of 20 paces.
constexpr auto PLACES = std::to_array<Vec2>({
    {110, -45},
    {210, 10 },
    {420, -50}
});

// As high as a machine far away, enlarged: from ahead and from its right.
void outlines_paste(StudioPicture& sheet, const Rig& rig, int y) {
    constexpr int ROWS = 30;
    // It serves as the offset downward: the two square outlines stand one above the other, each
    // half a row high.
    int x = 0;
    for (const float yaw : {2 * QUARTER, QUARTER}) {
        picture_paste(sheet,
                      studio_outline({figure_of(rig, {}, yaw)}, camera_flat(rig), ROWS, ROWS), 0,
                      y + x, ROW_HEIGHT / 2 / ROWS);
        x += ROW_HEIGHT / 2;
    }
}

void looks_paste(StudioPicture& sheet, ModelStage& stage, const NamedRig& entry, int y) {
    outlines_paste(sheet, entry.rig, y);
    // Starts right after the column of the outlines.
    int x = ZOOM * STAGE_HEIGHT / 2;
    for (const float turn : {0.0f, ASIDE}) {
        stage.game.machines.clear();
        for (const Vec2 place : PLACES)
            stage_add_machine(stage, entry.name, place, "idle", 0, turn);
        picture_paste(sheet, stage_picture_bare(stage), x, y, ZOOM);
        x += ZOOM * STAGE_WIDTH;
    }
}

// The clip's moments from the left to the right, once from ahead and once from aside.
void clip_paste(StudioPicture& sheet, ModelStage& stage, const NamedRig& entry, const RigClip& clip,
                int y) {
    float reach = 17;  // to its side
    // Widens the spacing for rigs that reach farther than 17 to the side, so that neighbours don't
    // overlap.
    for (const Vec3 p : entry.rig.positions) reach = std::max(reach, p.z);
    const float step = 2.3f * reach;  // from one to the next
    int x = 0;
    for (const float turn : {0.0f, ASIDE}) {
        stage.game.machines.clear();
        for (size_t i = 0; i < POSES; ++i) {
            // A looping clip ends where it starts, so its six phases go from 0 to 5/6; any other
            // is shown up to its end, in steps of 1/5.
            const float phase = float(i) / float(clip.looping ? POSES : POSES - 1);
            const float aside = (float(i) - 0.5f * float(POSES - 1)) * step;
            // The distance grows with the spacing, so small and large machines fill about the same
            // width. A reach of 20 gives a step of 46: they stand from -115 to 115 aside, 239.2
            // away.
            stage_add_machine(stage, entry.name, {5.2f * step, aside}, clip.name, phase, turn);
        }
        StudioPicture strip = picture_new(STAGE_WIDTH, STRIP_HEIGHT);
        // Pasting 50 rows higher cuts off the empty top, and the height of the strip cuts off what
        // is below.
        picture_paste(strip, stage_picture_bare(stage), 0, -STRIP_TOP);
        picture_paste(sheet, strip, x, y, ZOOM);
        x += ZOOM * STAGE_WIDTH;
    }
}

bool named(Words words, std::string_view name) {
    return std::ranges::find(words, name) != words.end();
}

struct LineupRow {
    // Both pointers lead into what rigs_shared() gives; the row owns nothing.
    const NamedRig* rig = nullptr;
    const RigClip* clip = nullptr;  // none: how it looks at rest
};

std::vector<LineupRow> lineup_rows(Words words) {
    std::vector<LineupRow> rows;
    for (const NamedRig& entry : rigs_shared()) {
        if (!named(words, entry.name)) continue;
        // Tells after the loop whether a word has named a clip of this machine; if none did, it
        // gets one row at rest. Clip words hold for all the machines named, and machines come in
        // the order of the shared rigs.
        const size_t before = rows.size();
        for (const RigClip& clip : entry.rig.clips)
            if (named(words, clip.name) || named(words, "clips")) rows.push_back({&entry, &clip});
        if (rows.size() == before) rows.push_back({&entry});
    }
    return rows;
}

int lineup_show(Words words) {
    if (words.size() < 2) return 1;
    const std::vector<LineupRow> rows = lineup_rows(words.subspan(1));
    if (rows.empty()) return 1;
    ModelStage stage = stage_open();
    const int strips =
        int(std::ranges::count_if(rows, [](const LineupRow& row) { return row.clip; }));
    // With clips alone there are no outlines, so the sheet can do without their column.
    const bool no_looks = strips == int(rows.size());
    StudioPicture sheet =
        picture_new(no_looks ? 2 * ZOOM * STAGE_WIDTH : ROW_WIDTH,
                    (int(rows.size()) - strips) * ROW_HEIGHT + strips * ZOOM * STRIP_HEIGHT);
    int y = 0;
    for (const auto& [rig, clip] : rows) {
        if (clip)
            clip_paste(sheet, stage, *rig, *clip, y);
        else
            looks_paste(sheet, stage, *rig, y);
        fmt::print("{} {}\n", rig->name, clip ? clip->name : "");
        // The two sorts of rows differ in height. These steps have to add up to the height given
        // to the sheet above.
        y += clip ? ZOOM * STRIP_HEIGHT : ROW_HEIGHT;
    }
    picture_save(sheet, words[0]);
    return 0;
}

// One machine in one moment: 110 units away is close, 420 the usual distance.
int pose_show(Words words) {
    if (words.size() < 3) return 1;
    // A word that is missing or can't be read falls back to the given value, so the optional ones
    // can be left out from the end.
    auto number = [&](size_t word, float otherwise) {
        return word < words.size() ? text_number<float>(words[word]).value_or(otherwise)
                                   : otherwise;
    };
    const float phase = number(3, 0), distance = number(4, 210), turn = number(5, 0);
    ModelStage stage = stage_open();
    // The turn is typed in degrees: 90 becomes half of PI.
    stage_add_machine(stage, words[1], {distance, 0}, words[2], phase, turn * PI / 180);
    StudioPicture large = picture_new(3 * STAGE_WIDTH, 3 * STAGE_HEIGHT);
    picture_paste(large, stage_picture_bare(stage), 0, 0, 3);
    picture_save(large, words[0]);
    return 0;
}

// A machine that looks at the marine, in the midst of that attack's wind-up.
void stage_threaten(ModelStage& stage, std::string_view name, uint8_t attack, float distance) {
    constexpr float HELD = 0.7f;  // by then it has taken its pose
    stage.game.machines.clear();
    stage_add_machine(stage, name, {distance, 0}, "idle", 0);
    Machine& machine = stage.game.machines[0];
    // Has to come before the attack is asked for its kind: beams are announced by aiming, all
    // others by a wind-up.
    machine_choose_attack(machine, attack);
    const bool beam = machine_current_attack(machine).kind == AttackKind::beam;
    machine_enter_state(machine, beam ? MachineState::aim : MachineState::windup, 1);
    // Set after the state is entered, to place the machine 0.7 into it without any ticks.
    machine.state_time = HELD;
    const Vec3 feet = marine_feet(stage.game.players[0]);
    machine_pitch_toward(machine, {.target = feet, .ground_distance = distance}, 1);
    // Takes the whole tilt at once, as no ticks follow in which it could turn there.
    machine.pitch = machine.turn.pitch_target;
    const ClipChoice clip = machine_pick_clip(machine);
    // A clip that brings no phase of its own is shown at 0.7 as well.
    machine.anim.clip = {.action = clip.name, .phase = clip.phase.value_or(HELD)};
}

// At rest on the left, about to strike on the right; enlarged when far away.
StudioPicture threat_compared(ModelStage& stage, std::string_view name, uint8_t attack,
                              float distance) {
    constexpr int HALF = STAGE_WIDTH / 2;
    const int zoom = distance > 250 ? 2 : 1;
    StudioPicture both = picture_new(STAGE_WIDTH, STAGE_HEIGHT);
    for (const int side : {0, 1}) {
        stage_threaten(stage, name, attack, distance);
        // Just the clip is replaced; place and tilt are the same on both sides, so the pose is the
        // difference that shows.
        if (side == 0) stage.game.machines[0].anim.clip = {.action = "idle", .phase = 0};
        StudioPicture half = picture_new(HALF, STAGE_HEIGHT);
        // Keeps the middle of the view in the middle of the half: it lies at zoom * HALF after
        // enlarging and is moved to HALF / 2. The second offset does the same for the height, and
        // is 0 without enlarging.
        picture_paste(half, stage_picture_bare(stage), HALF / 2 - zoom * HALF,
                      (1 - zoom) * STAGE_HEIGHT / 2, zoom);
        picture_paste(both, half, side * HALF, 0);
    }
    return both;
}

// What announces an attack: above for the nearest marine whom it may hit, below for one at the
// usual distance.
int blows_show(Words words) {
    if (words.size() < 2) return 1;
    constexpr float STEP = 12;  // between two who stand as close as they can
    constexpr float USUAL = 420;
    std::vector<std::array<StudioPicture, 2>> pictures;
    ModelStage stage = stage_open();
    for (const std::string_view name : words.subspan(1)) {
        stage.game.machines.clear();
        stage_add_machine(stage, name, {USUAL, 0}, "idle", 0);
        // Two radii and a little room, the closest that a marine can come. An attack with a longer
        // least range is shown from there instead.
        const float nearest = machine_radius(stage.game.machines[0]) + MARINE_RADIUS + STEP;
        const auto attacks = machine_attack_list(stage.game.machines[0].kind, 0);
        for (uint8_t i = 0; i < attacks.size(); ++i) {
            stage_threaten(stage, name, i, std::max(nearest, attacks[i].min_range));
            auto& pair = pictures.emplace_back();
            pair[0] = stage_picture_bare(stage);
            // An attack that doesn't reach 420 is shown at its longest range. Up to 250
            // threat_compared leaves it at normal size.
            pair[1] = threat_compared(stage, name, i, std::min(USUAL, attacks[i].max_range));
            // The clip is that of the right half, which threat_compared stages last.
            fmt::print("{} {}\n", name, stage.game.machines[0].anim.clip.action);
        }
    }
    constexpr int COLUMNS = 5;
    const int rows = (int(pictures.size()) + COLUMNS - 1) / COLUMNS;
    StudioPicture sheet = picture_new(COLUMNS * STAGE_WIDTH, 2 * rows * STAGE_HEIGHT);
    // A pair takes two rows of the sheet, near above far. Pair 6 is in column 1, with its pictures
    // in rows 2 and 3.
    for (int i = 0; i < int(pictures.size()); ++i)
        for (int far = 0; far < 2; ++far)
            picture_paste(sheet, pictures[size_t(i)][size_t(far)], i % COLUMNS * STAGE_WIDTH,
                          (2 * (i / COLUMNS) + far) * STAGE_HEIGHT);
    picture_save(sheet, words[0]);
    return 0;
}

const bool blows_added =
    show_add({"blows", "FILE MACHINE ...",
              "what announces each attack: close by, and at the usual distance", blows_show});

const bool pose_added = show_add({"pose", "FILE MACHINE CLIP [PHASE DISTANCE TURN]",
                                  "a machine as players see it in one moment", pose_show});

const bool added =
    show_add({"lineup", "FILE MACHINE ... [clips | CLIP ...]",
              "machines as players see them, near and far, or pose by pose", lineup_show});

}  // namespace
