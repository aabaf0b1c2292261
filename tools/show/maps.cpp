/*
 * Draws the radar and the sector map as they look in the middle of a game. A pilot first walks
 * towards the goal for some seconds, and map_goal_route is called after each step so that the map
 * state in the view grows as it would in play. Mates and a boss are put in only after that walk,
 * so they can't disturb it. The drawing then uses the same view and the goal found in the last
 * step.
 */
#include <algorithm>
#include <optional>
#include <vector>

#include "base/text.h"
#include "enemies/kinds.h"
#include "game/game.h"
#include "game/sectors.h"
#include "gfx/gfx_goal.h"
#include "hud/map.h"
#include "levels/world.h"
#include "page.h"
#include "pilot.h"
#include "show.h"

namespace {

// A marine on its way to the goal, and what its map remembers.
struct Walk {
    Game game = game_new(0);
    View view = view_new();
    Pilot pilot{};
    std::optional<MapGoal> goal{};
    std::vector<Vec3> steps{};  // where it was, once a second
};

// The goal found in the last tick steers this one, and the route is worked out anew once the
// marine has moved. Without a goal the marine is sent to where it already stands.
void walk_step(Walk& walk, int tick) {
    Game& game = walk.game;
    if (tick % 60 == 0) walk.steps.push_back(game.players[0].pos);
    const Vec2 to = walk.goal ? walk.goal->pos : ground(game.players[0].pos);
    game_step(game, pilot_input(walk.pilot, game, to), {});
    walk.goal = map_goal_route(walk.view.map_radar, game);
}

// Three mates on the way behind: one stands, one bleeds, one is dead.
void mates_join(Walk& walk) {
    Game& game = walk.game;
    game.crew.roster = {
        {0, "ANNA"  },
        {1, "BORIS" },
        {2, "CLARA" },
        {3, "DMITRI"}
    };
    // Mates stand at 3/5, 2/5 and 1/5 of the recorded way: with 20 steps these are steps 12, 8 and
    // 4. Tick 0 records a step, so the list is never empty here.
    for (uint8_t id = 1; id < 4; ++id) {
        Player mate = game.players[0];
        mate.id = id;
        mate.pos = walk.steps[walk.steps.size() * (4 - id) / 5];
        mate.bleed_out = id == 2 ? 9.0f : 0.0f;
        mate.alive = id != 3;
        game.players.push_back(mate);
    }
}

// A boss stands on the way to the goal, and has just hit the marine.
void boss_attack(Walk& walk) {
    // With no machine or no route the picture simply has no boss. If the sector lacks a boss kind,
    // its first machine is turned into one.
    Game& game = walk.game;
    const auto& route = walk.view.map_radar.route;
    if (game.machines.empty() || route.empty()) return;
    const auto giant = std::ranges::find_if(
        game.machines, [](const Machine& machine) { return is_boss_kind(machine.kind); });
    Machine& boss = giant == game.machines.end() ? game.machines[0] : *giant;
    if (giant == game.machines.end()) boss.kind = MachineKind::boss_overlord;
    // The seventh cell of the route, or the last of a shorter one. It is copied, because
    // map_goal_route below gets the state that holds the route and may change it.
    const RouteCell cell = route[std::min<size_t>(6, route.size() - 1)];
    boss.pos = at_height(cell_centre({cell.x, cell.z}), game.players[0].pos.y);
    boss.alive = boss.awake = true;
    boss.health = boss.max_health * 2 / 3;
    // The route is worked out before and after the blow, so that the map state meets both healths,
    // with the clock moved on between.
    map_goal_route(walk.view.map_radar, game);
    game.players[0].health -= 10;
    game.clock += 0.4f;
    map_goal_route(walk.view.map_radar, game);
    game.clock += 0.4f;
}

int maps_show(Words words) {
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    const auto number = [&](size_t word, int otherwise) {
        return words.size() > word ? text_number<int>(words[word]).value_or(otherwise) : otherwise;
    };
    Walk walk;
    Game& game = walk.game;
    sector_enter(game, level_build(*sector), false);
    game.cheat.no_harm = true;
    walk.goal = map_goal_route(walk.view.map_radar, game);
    for (int tick = 0; tick < 60 * std::max(number(2, 20), 1); ++tick) walk_step(walk, tick);
    mates_join(walk);
    boss_attack(walk);

    const int map = number(4, 1);
    // Set after the walk, so that it can't alter what was explored on the way.
    game.cheat.map_reveal = map == 2;
    View& view = walk.view;
    view.radar_zoom = view.map_zoom = uint8_t(number(3, 2));
    const auto width = size_t(std::max(number(5, 1280), 1));
    // From 960 pixels up the page is 16:9, so 1280 gives 720 rows; narrower ones are 8:5, so 640
    // gives 400.
    Canvas page = page_clear(width, width >= 960 ? width * 9 / 16 : width * 5 / 8);
    const MapGoal* goal = walk.goal ? &*walk.goal : nullptr;
    hud_draw_radar(page, view, game, goal);
    if (map) hud_draw_sector_map(page, view, game, goal);
    page_save(page, words[1]);
    return 0;
}

const bool added = show_add(
    {"maps", "SECTOR PNG [SECONDS ZOOM MAP WIDTH]",
     "radar and map on the way to the goal, with mates and a boss. MAP: 0 none, 1 as explored, "
     "2 the whole sector",
     maps_show});

}  // namespace
