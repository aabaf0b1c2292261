#include <optional>

#include "base/text.h"
#include "game/game.h"
#include "game/sectors.h"
#include "gfx/gfx_goal.h"
#include "hud/map.h"
#include "page.h"
#include "pilot.h"
#include "show.h"

namespace {

// Somebody follows the map for a while, a mate behind.
int maps_show(Words words) {
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    const auto number = [&](size_t word, int otherwise) {
        return words.size() > word ? text_number<int>(words[word]).value_or(otherwise) : otherwise;
    };
    Game game = game_new(0);
    sector_enter(game, level_build(*sector), false);
    game.cheat.no_harm = true;
    game.crew.roster = {
        {0, "ANNA" },
        {1, "BORIS"}
    };
    Player mate = game.players[0];
    mate.id = 1;
    game.players.push_back(mate);

    View view = view_new();
    Pilot pilot;
    std::optional<MapGoal> goal = map_goal_route(view.map_radar, game);
    for (int tick = 0; tick < 60 * number(2, 20); ++tick) {
        const Vec2 to = goal ? goal->pos : ground(game.players[0].pos);
        game_step(game, pilot_input(pilot, game, to), {});
        goal = map_goal_route(view.map_radar, game);
    }
    view.radar_zoom = view.map_zoom = uint8_t(number(3, 2));
    Canvas page = page_clear();
    hud_draw_radar(page, view, game, goal ? &*goal : nullptr);
    if (number(4, 1)) hud_draw_sector_map(page, view, game, goal ? &*goal : nullptr);
    page_save(page, words[1]);
    return 0;
}

const bool added = show_add({"maps", "SECTOR PNG [SECONDS ZOOM MAP]",
                             "radar and map after a while on the way to the goal", maps_show});

}  // namespace
