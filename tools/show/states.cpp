/*
 * Saves pictures of what the screen shows at turning points of play, such as a fall or a win. For
 * each state asked for, `states_show` starts a game in the given sector, runs it for four seconds,
 * hands it to the state's function from `STATES` and saves the frame that results. Those functions
 * set up a cause and then let `play` run the game's ticks, so the seconds they play decide which
 * moment of the outcome is pictured.
 */
#include <fmt/format.h>

#include <algorithm>
#include <string>

#include "base/text.h"
#include "frame.h"
#include "game/acting.h"
#include "game/downed.h"
#include "game/game.h"
#include "game/sectors.h"
#include "game/vaults.h"
#include "levels/world.h"
#include "show.h"

namespace {

// Sixty ticks make a second and a part of a tick is dropped: 0.5 gives 30. The same input is held
// through all of them.
void play(Game& game, float seconds, const LocalInput& input = {}) {
    for (int tick = 0; tick < int(seconds * 60); ++tick) game_step(game, input, {});
}

// A second marine, so far ahead of the first and to its right.
void mate_join(Game& game, float ahead, float aside) {
    const Player own = game.players[0];
    Player mate = player_reset_spawn(game, 1);
    // `way` points ahead and (-way.z, way.x) to the right: at yaw 0, 60 ahead and 10 aside add 60
    // to x and 10 to z.
    const Vec2 way{std::cos(own.yaw), std::sin(own.yaw)};
    mate.pos.x = own.pos.x + way.x * ahead - way.z * aside;
    mate.pos.z = own.pos.z + way.z * ahead + way.x * aside;
    mate.pos.y = level_floor_at(game.level, ground(mate.pos)) + EYE_HEIGHT;
    // About 149 degrees round, so the two look in nearly opposite directions.
    mate.yaw = own.yaw + 2.6f;
    game.players.push_back(mate);
    game.crew.roster = {
        {0, "ANNA" },
        {1, "BORIS"}
    };
    play(game, 0.5f);
}

// --- What befalls marines, each brought about by the game's own rules

void arrive(Game& game) {
    game.crew.entry_state = ARRIVING_LONG;
    sector_enter(game, level_build(game.level.index), true);
    play(game, 2);
}

void find_weapon(Game& game) {
    weapon_grant(game, game.players[0], RAILGUN);
    play(game, 1);
}

void blow_strike(Game& game, size_t marine) {
    // Named, so that it lives until the damage is done; a temporary would be gone before the next
    // line.
    const Acting acting(game, {.machine = MachineKind::siege});
    player_take_damage(game, marine, 500);
}

void fall_alone(Game& game) {
    blow_strike(game, 0);
    play(game, 2);
}

// The marine or its mate, who stands there, falls; then so many seconds pass.
void fall_together(Game& game, size_t marine, float ahead, float aside, float seconds) {
    mate_join(game, ahead, aside);
    blow_strike(game, marine);
    play(game, seconds);
}

void win(Game& game) {
    // A level without an exit falls back to the origin.
    const Vec3 exit = game.level.exit.value_or(Vec3{});
    game.players[0].pos = at_height(exit, game.players[0].pos.y);
    game.players[0].pos.y = exit.y + EYE_HEIGHT;
    game.boss_down = true;
    play(game, 7.1f);
}

void go_on(Game& game) {
    win(game);
    // Fire is held for 6 ticks, then let go for the three seconds that follow.
    play(game, 0.1f, {.fire = true});
    play(game, 3);
}

void win_together(Game& game) {
    // Joins before `win` moves the first marine, so the mate is placed by the old spot and not by
    // the exit.
    mate_join(game, 60, 20);
    MarineStats own{
        0, {14, 2, 0, 3, 4210, 160, 1, 0, 210, 96, 1, 0, 900, 2400, 910}
    };
    MarineStats mate{
        1, {19, 1, 1, 5, 12650, 340, 0, 0, 160, 101, 0, 0, 4000, 0, 0, 8650}
    };
    // Set after the half second that `mate_join` plays, so these numbers replace whatever it
    // counted.
    game.stats.sector = {own, mate};
    game.stats.run = {own, mate};
    win(game);
}

// What a beaten cycle leads to: the card of its first sector, then its first moments.
void next_cycle_comes(Game& game) {
    game_start_next_cycle(game);
    play(game, 8);
}

void next_cycle_begins(Game& game) {
    next_cycle_comes(game);
    play(game, 0.1f, {.fire = true});
    play(game, 4);
}

struct State {
    std::string_view name;
    void (*reach)(Game& game);
};
// The numbers after the marine are ahead, aside and seconds: `dead` and `may-return` differ only
// in the wait, 18 against 31.
constexpr State STATES[] = {
    {"arrival",      arrive                                                  },
    {"weapon",       find_weapon                                             },
    {"down",         [](Game& game) { fall_together(game, 0, 300, 60, 4); }  },
    {"helped",       [](Game& game) { fall_together(game, 0, 60, 10, 1.4f); }},
    {"mate-down",    [](Game& game) { fall_together(game, 1, 220, -40, 4); } },
    {"mate-behind",  [](Game& game) { fall_together(game, 1, -40, 90, 4); }  },
    {"dead",         [](Game& game) { fall_together(game, 0, 220, 20, 18); } },
    {"may-return",   [](Game& game) { fall_together(game, 0, 220, 20, 31); } },
    {"lost",         fall_alone                                              },
    {"won",          win                                                     },
    {"goes-on",      go_on                                                   },
    {"won-together", win_together                                            },
    {"next-cycle",   next_cycle_comes                                        },
    {"cycle-begins", next_cycle_begins                                       },
};

int states_show(Words words) {
    const auto sector = words.size() < 2 ? std::nullopt : text_number<uint32_t>(words[0]);
    if (!sector) return 1;
    for (const State& state : STATES) {
        // With just a sector and a file prefix, every state is drawn.
        if (words.size() > 2 && !std::ranges::count(words.subspan(2), state.name)) continue;
        // A new game for each state, so nothing carries over from the one before.
        Game game = game_new(0);
        game.ready_up.enabled = true;
        game.crew.entry_wait = true;
        sector_enter(game, level_build(*sector), false);
        play(game, 4);
        state.reach(game);
        const std::string file = fmt::format("{}-{}.png", words[1], state.name);
        frame_save(game, file);
        fmt::print("{}\n", file);
    }
    return 0;
}

const bool added = show_add({"states", "SECTOR FILES [STATE ...]",
                             "what a marine reads when it arrives, falls, wins ...", states_show});

}  // namespace
