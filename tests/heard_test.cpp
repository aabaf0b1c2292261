#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "audio/ears.h"
#include "enemies/enemies.h"
#include "enemies/squad.h"
#include "small_game.h"

namespace {

std::string_view name_of(const HeardSound& heard) {
    return SOUND_TABLE[size_t(heard.sound)].name;
}

using Deed = void (*)(Game& game);
void nothing(Game&) {}

// The names of what begins in the tick of the deed. In the next one all has to be silent.
std::string heard(std::string_view map, Deed deed, Deed given = nothing) {
    Game game = game_from_map(map);
    given(game);
    EarsState ears;
    ears_build(ears, game);
    deed(game);
    ears.use = true;
    ears_build(ears, game);
    std::vector<std::string_view> names;
    for (const HeardSound& sound : ears.one_shots) names.push_back(name_of(sound));
    game.squad.alerts.clear();  // they are new for one tick
    ears_build(ears, game);
    if (!ears.one_shots.empty()) names.push_back("and again");
    return fmt::to_string(fmt::join(names, " "));
}

// Before the marine, who looks along x.
Vec3 ahead(const Game& game, float way, float height = 40) {
    return raised(marine_feet(game.players[0]), height) + Vec3{way};
}

void blast_add(Game& game, Vec3 place) {
    game.events.push_back({.pos = place,
                           .life = 1,
                           .event_class = EventClass::blast,
                           .kind = EventKind::rocket_blast});
}

void pellet_add(Game& game, Vec3 place, Vec3 facing = {-1}) {
    game.events.push_back({.pos = place,
                           .dir = facing,
                           .life = 1,
                           .event_class = EventClass::flash,
                           .kind = EventKind::pellet_hit});
}

}  // namespace

TEST(Heard, HitsAndBlasts) {
    EXPECT_EQ(heard("M.gB+V", nothing), "");
    EXPECT_EQ(heard("M.......", [](Game& game) { blast_add(game, ahead(game, 300)); }),
              "explosion_near debris");
    EXPECT_EQ(heard("M.......", [](Game& game) { blast_add(game, ahead(game, 90)); }),
              "explosion_near ear_ring debris");
    const Deed three_pellets = [](Game& game) {
        for (const float height : {20.0f, 40.0f, 60.0f}) pellet_add(game, ahead(game, 159, height));
    };
    EXPECT_EQ(heard("M..#", three_pellets), "hit_metal");
    EXPECT_EQ(heard("M.~",
                    [](Game& game) {
                        pellet_add(game, ahead(game, 128, 0), {0, 1, 0});
                    }),
              "hit_liquid");
    EXPECT_EQ(heard("M.g", [](Game& game) { pellet_add(game, ahead(game, 115)); }), "hit_armor");
    const Deed weak_spot = [](Game& game) {
        pellet_add(game, ahead(game, 115));
        game.machine_hits.push_back({.point = ahead(game, 115), .strength = 1, .machine_id = 1});
    };
    EXPECT_EQ(heard("M.g", weak_spot), "hit_weak");
}

TEST(Heard, MachinesAndTitans) {
    static constexpr auto enters = [](Game& game, MachineState state) {
        machine_enter_state(game.machines[0], state, 1);
    };
    EXPECT_EQ(heard("M.g", [](Game& game) { game.machines[0].health -= 5; }), "pain_light");
    EXPECT_EQ(heard("M.g", [](Game& game) { game.machines[0].alive = false; }), "death_light");
    EXPECT_EQ(heard("M.b", [](Game& game) { game.machines[0].parts.broken_zones = 1; }),
              "part_off spark");
    EXPECT_EQ(heard("M.b", [](Game& game) { enters(game, MachineState::charge); }), "alert_brute");
    EXPECT_EQ(heard(
                  "M.b", [](Game& game) { enters(game, MachineState::deploy); },
                  [](Game& game) { game.machines[0].kind = MachineKind::loader; }),
              "deploy_loader alert_loader");
    EXPECT_EQ(heard(
                  "M.g", [](Game& game) { game.machines[0].sealed = false; },
                  [](Game& game) { game.machines[0].sealed = true; }),
              "boss_wake alert_grey");
    EXPECT_EQ(
        heard("M.s", [](Game& game) { squad_post_alert(game, 0, SquadAlertKind::falling_back); }),
        "alert_spitter");
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { game.titan.list[0].phase = TitanPhase::open; },
                  [](Game& game) {
                      game.titan.list = {
                          {.pos = ahead(game, 200), .id = 1}
                      };
                  }),
              "windup_boss deploy_arsenal");
}

TEST(Heard, WorksAndFinds) {
    EXPECT_EQ(heard("M.B", [](Game& game) { game.level.props[0].standing = false; }),
              "break_barrel");
    EXPECT_EQ(heard("M.+", [](Game& game) { game.level.doors[0].openness = 0.5f; }),
              "door_light_open");
    const Deed locked = [](Game& game) { game.level.doors[0].locked = true; };
    EXPECT_EQ(heard("M+", nothing, locked), "door_locked");
    EXPECT_EQ(heard(
                  "M..+", [](Game& game) { game.level.doors[0].locked = false; }, locked),
              "door_unlock");
    const Deed hidden = [](Game& game) {
        game.level.doors[0].locked = game.level.doors[0].secret = true;
    };
    EXPECT_EQ(heard(
                  "M..+", [](Game& game) { game.level.doors[0].locked = false; }, hidden),
              "secret_found");
    const Deed valve_turns = [](Game& game) { game.level.pools[0].valve_open = 0.01f; };
    EXPECT_EQ(heard("M.B", valve_turns, [](Game& game) { game.level.pools.resize(1); }),
              "drum_turn far_groan servo_heavy");
    const Deed vault_opens = [](Game& game) {
        game.level.vaults[0].state = VaultState::opening;
        game.level.vaults[0].timer = 1.7f;
    };
    EXPECT_EQ(heard("M.V", vault_opens), "vault_unlock vault_swarm vault_wave vault_wave");
    EXPECT_EQ(heard("M..F", [](Game& game) { game.pickups[0].taken = true; }), "pick_fuse");
    EXPECT_EQ(heard("M", [](Game& game) { game.fuses = 1; }), "fuse_insert quest_item");
    EXPECT_EQ(heard("M", [](Game& game) { game.fuses = 3; }), "fuse_insert quest_step");
    const Deed portal_opens = [](Game& game) {
        game.level.exit = ahead(game, 100, 0);
        game.boss_down = true;
    };
    EXPECT_EQ(heard("M..", portal_opens), "portal_open boss_defeated");
}

// Whoever listens can step aside: no blow comes out of silence.
TEST(Heard, EachBlowOfAMachineIsAnnouncedByASound) {
    constexpr const char* HALL =
        "################/#..............#/#..............#/#..............#/#.M............#/"
        "#..............#/#..............#/#..............#/################";
    const auto warns = [](const HeardSound& heard) {
        static constexpr auto OTHERS = std::to_array<std::string_view>(
            {"capacitor", "rail_charge", "lock_click", "deploy_tyrant", "aim_rise"});
        return name_of(heard).starts_with("windup_") || std::ranges::count(OTHERS, name_of(heard));
    };
    for (const auto& [kind, form] : fighters()) {
        const std::string name = fmt::format("{} {}", stats_of(kind).id, form);
        Game game = game_from_map(HALL);
        const Vec2 marine = ground(game.players[0].pos);
        game.machines.push_back(machine_new(kind, marine + Vec2{280, 0}, game));
        game.machines[0].form = form;
        game.machines[0].id = 1;
        game.cheat.no_harm = true;
        EarsState ears;
        int blows = 0;
        bool is_warned = false;
        MachineState before = MachineState::ready;
        for (int tick = 0; tick < 1800; ++tick) {
            game_step(game, {}, {});
            ears_build(ears, game);
            is_warned |= std::ranges::any_of(ears.one_shots, warns) ||
                         std::ranges::any_of(ears.loops, warns);
            const MachineState state = game.machines[0].state;
            const bool strikes = state == MachineState::attack || state == MachineState::beam;
            if (strikes && state != before) {
                EXPECT_TRUE(is_warned)
                    << name << " with attack " << int(game.machines[0].attack.index);
                ++blows;
            }
            if (strikes) is_warned = false;
            before = state;
        }
        EXPECT_GT(blows, 2) << name;
    }
}
