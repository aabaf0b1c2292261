/*
 * Draws a sheet with one row for each scene and one column for each moment of a fall. Each row
 * opens a stage of its own, so no scene changes the level of another. scene_open places the marine
 * and lets the scene prepare the level; scene_paste takes the first picture, calls begin, and
 * carries the same game on from moment to moment. SCENES pairs each place with the two functions
 * that suit what stands there.
 */
#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/trig.h"
#include "game/hazards.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "show.h"
#include "stage.h"

namespace {

constexpr int ZOOM = 2;

// Until it gives way.
void support_shoot(Game& game, uint64_t support) {
    // The points are asked for anew in each round, so later hits go by the state that earlier ones
    // left.
    for (int hit = 0; hit < 20; ++hit)
        for (const HangingPoint& hanging : hanging_points(game))
            if (hanging.support == support) drop_load_support_hit(game, support, hanging.point);
}

void load_shoot(Game& game) {
    const DropLoad& load = game.level.loads[0];
    for (int hit = 0; hit < 20; ++hit)
        for (const auto [support, point] : drop_load_support_points(load, game.clock))
            drop_load_support_hit(game, support_id({.owner = 0, .number = support}), point);
}

void load_prop(Game& game) {
    // Takes the first load of the sector, so it fits only scenes whose sector has one.
    DropLoad& load = game.level.loads[0];
    load.kind = LoadKind::propped;
    load.supports = 2;
    load.pos.y = load.floor + 360;
}

void load_chain(Game& game) {
    DropLoad& load = game.level.loads[0];
    load.kind = LoadKind::chained;
    load.supports = 1;
    // The anchor lies 60 to the negative x side of the load and 190 further along z, at the height
    // of the load's floor.
    load.anchor = at_height(ground(load.pos) + Vec2{-60, 190}, load.floor);
}

// The props of slabs and rubble, the first one that has a part in it.
void prop_shoot(Game& game, uint64_t set) {
    // There is no break, so each link with this number is struck, first at its strut and then at
    // the prop itself.
    for (const PropLink& link : game.level.bridge_switches) {
        if (link.number != set) continue;
        support_shoot(game, support_id({.owner = link.prop, .is_strut = true}));
        prop_take_hit(game, link.prop, 1000);
    }
}

// Comes toward the marine, and is so far away.
void storm_bring(Game& game) {
    Storm& storm = *game.level.storm;
    const Vec2 way = ground(game.players[0].pos) - storm.centre;
    // How far the marine is from the centre along the heading, less 1100. As 2530 / 230 is 11, a
    // marine 1330 along it gives a line of 230, and with a reach of 460 the front becomes 11 + 690
    // / 230 = 14.
    const float line = dot(way, heading_direction(storm.heading)) - 1100;
    storm.front = (line + 2530 + storm.reach) / 230;
    // Half a turn from the heading, so the marine faces what comes. This replaces the yaw that
    // scene_open took from the table.
    game.players[0].yaw = storm.heading + PI;
}

void meteors_bring(Game& game) {
    const Player& marine = game.players[0];
    // A quarter turn of ahead: {1, 0} gives {0, 1}. The first ring thus lies 520 - 110 = 410 ahead
    // and 220 to one side, the last 685 ahead and 330 to the other.
    const Vec2 ahead = heading_direction(marine.yaw), aside{-ahead.z, ahead.x};
    uint16_t id = 900;
    for (const float off : {-220.0f, 60.0f, 330.0f}) {
        const Vec2 at = ground(marine.pos) + ahead * (520 + off / 2) + aside * off;
        game.level.meteors->rings.push_back({.pos = at_height(at, level_floor_at(game.level, at)),
                                             .size = 1.2f,
                                             .time = 0.3f * float(id - 900),
                                             .turn = marine.yaw + 0.4f * float(id - 900),
                                             .id = id});
        ++id;
    }
}

// For scenes that need no change, since scene_open calls prepare without asking whether there is
// one.
void load_leave(Game&) {}
void slab_shoot(Game& game) {
    prop_shoot(game, 1);
}
void rubble_shoot(Game& game) {
    prop_shoot(game, 3);
}

struct FallScene {
    std::string_view name;
    uint32_t sector;
    Vec2 eye;  // cells, like the next one
    Vec2 at;   // where the marine looks
    float pitch;
    void (*prepare)(Game& game);
    void (*begin)(Game& game);
};
constexpr FallScene SCENES[] = {
    {"crane",   9,  Vec2{26.5f, 27},    Vec2{29.5f, 24.5f}, 0.35f, load_leave, load_shoot   },
    {"hoist",   7,  Vec2{61.5f, 19.5f}, Vec2{67, 17.5f},    0.25f, load_leave, load_shoot   },
    {"props",   7,  Vec2{61.5f, 19.5f}, Vec2{67, 17.5f},    0.1f,  load_prop,  load_shoot   },
    {"chain",   7,  Vec2{61.5f, 19.5f}, Vec2{67, 17.5f},    0.1f,  load_chain, load_shoot   },
    {"slab",    7,  Vec2{95, 16.5f},    Vec2{99, 20.5f},    0.1f,  load_leave, slab_shoot   },
    {"bridge",  5,  Vec2{61.5f, 22.4f}, Vec2{64.5f, 26},    0,     load_leave, slab_shoot   },
    {"rubble",  7,  Vec2{23, 27.5f},    Vec2{19.5f, 32},    0,     load_leave, rubble_shoot },
    {"storm",   9,  Vec2{60, 84},       Vec2{70, 84},       0.1f,  load_leave, storm_bring  },
    {"meteors", 10, Vec2{40, 62},       Vec2{50, 62},       0.15f, load_leave, meteors_bring},
};
constexpr std::array<float, 4> MOMENTS{0, 0.5f, 1.1f, 2.8f};  // seconds; the first before it begins

ModelStage scene_open(const FallScene& scene) {
    ModelStage stage{.game = game_new(0),
                     .screen = offscreen_open(STAGE_WIDTH, STAGE_HEIGHT, STAGE_HEIGHT)};
    Game& game = stage.game;
    sector_enter(game, level_build(scene.sector), false);
    // Without machines nothing else walks into the picture, and no_harm keeps the marine from
    // being hurt by what comes down.
    game.machines.clear();
    game.cheat.no_harm = true;
    Player& marine = game.players[0];
    marine.state = IN_PLAY;
    const Vec2 eye = scene.eye * CELL_SIZE;
    marine.pos = at_height(eye, level_floor_at(game.level, eye) + EYE_HEIGHT);
    // Cells will do here, as only the direction counts and not the length.
    marine.yaw = heading_of(scene.at - scene.eye);
    marine.pitch = scene.pitch;
    scene.prepare(game);
    return stage;
}

void scene_paste(StudioPicture& sheet, const FallScene& scene, int y) {
    ModelStage stage = scene_open(scene);
    float time = 0;
    for (size_t i = 0; i < MOMENTS.size(); ++i) {
        // Between the first picture and the first step, so column 0 shows the scene untouched. The
        // time is kept from column to column: the third one plays only the 0.6 seconds from 0.5 to
        // 1.1.
        if (i == 1) scene.begin(stage.game);
        for (; time < MOMENTS[i]; time += TICK) game_step(stage.game, {}, {});
        picture_paste(sheet, stage_picture_bare(stage), int(i) * ZOOM * STAGE_WIDTH, y, ZOOM);
    }
}

int falling_show(Words words) {
    if (words.empty()) return 1;
    std::vector<const FallScene*> scenes;
    // Rows keep the order of the table, whatever the order of the words. A name given twice makes
    // one row, and an unknown one makes none.
    for (const FallScene& scene : SCENES)
        if (words.size() == 1 || std::ranges::count(words.subspan(1), scene.name))
            scenes.push_back(&scene);
    // The 4 has to match the size of MOMENTS, as scene_paste fills one column for each.
    StudioPicture sheet =
        picture_new(4 * ZOOM * STAGE_WIDTH, int(scenes.size()) * ZOOM * STAGE_HEIGHT);
    for (size_t i = 0; i < scenes.size(); ++i)
        scene_paste(sheet, *scenes[i], int(i) * ZOOM * STAGE_HEIGHT);
    picture_save(sheet, words[0]);
    return 0;
}

const bool added =
    show_add({"falling", "FILE [crane hoist props chain slab bridge rubble storm meteors]",
              "what comes down on marines: before, meanwhile and afterwards", falling_show});

}  // namespace
