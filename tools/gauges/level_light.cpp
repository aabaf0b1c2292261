/*
 * Reports lamps that hang or are coloured wrongly, then a level that is too dark where one walks.
 * The lamps are judged from the level alone; for the darkness a temporary game is set up around a
 * copy of the level, and its cell light is counted over the cells that the survey's play has
 * reached.
 */
#include "level_light.h"

#include "game/game.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "render/palette.h"

namespace {

// The colour of pickups, eyes and exits stays theirs alone.
bool has_accent(const Lamp& lamp, Vec3 accent) {
    // The cosine between the colours is compared, so brightness plays no part; 0.9995 allows about
    // 1.8 degrees. A black lamp has no direction and never matches.
    const Vec3 light = lamp.colour;
    const float product = length(light) * length(accent);
    return product > 0 && dot(light, accent) / product > 0.9995f;
}

}  // namespace

void check_light(const Survey& survey) {
    const Level& level = survey.level;
    const Vec3 accent = palette_accent(level.index);
    for (const Lamp& lamp : level.lamps) {
        const Cell cell = world_cell_at(ground(lamp.pos));
        const std::string place = cell_text(ground(lamp.pos));
        if (!world_cell_is_open(level, cell) || lamp.pos.y > world_ceiling_at(level, cell) - 4)
            fault(survey, "the lamp at {} hangs in the rock", place);
        const bool tells_something = lamp.wire != WireKind::none;
        if (is_campaign(level) && !tells_something && has_accent(lamp, accent))
            fault(survey, "the lamp at {} has the colour of pickups", place);
    }
    Game game;
    game.level = level;
    sector_map_cover(game);
    size_t lit = 0, walked = 0;
    for (size_t i = 0; i < level.kind.size(); ++i) {
        if (!survey.play.reached[i]) continue;
        ++walked;
        lit += game.squad.cell_light[i] > 0.1f;
    }
    // Of 101 walked cells 50 lit ones are too few and 51 are enough.
    if (lit * 2 < walked) fault(survey, "only {} of {} cells are lit", lit, walked);
}
