/*
 * Checks which sounds begin when something in the game changes. EarsState remembers what the last
 * ears_build saw, and the next call turns the differences into one_shots, while loops follow the
 * present state. Most tests therefore go through heard(), which builds once to learn the
 * situation, changes the game by hand and builds again. The later ones keep an EarsState over many
 * ticks to follow gains, repeated shots or the warnings before blows.
 */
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
    // `given` has to run before the first ears_build: what it sets up then counts as known and
    // makes no sound of its own. Only the changes made by `deed` are new to the second call.
    Game game = game_from_map(map);
    given(game);
    EarsState ears;
    ears_build(ears, game);
    deed(game);
    // The use key is down in all these cases, but it is heard only where a locked door is within
    // reach, as in the map "M+".
    ears.use = true;
    ears_build(ears, game);
    std::vector<std::string_view> names;
    for (const HeardSound& sound : ears.one_shots) names.push_back(name_of(sound));
    // No game step runs here that would remove old alerts, so they are cleared by hand before the
    // check for silence.
    game.squad.alerts.clear();  // they are new for one tick
    ears_build(ears, game);
    // A sound that repeats shows up as extra words in the result, so the comparison with the
    // expected names fails without a check of its own.
    if (!ears.one_shots.empty()) names.push_back("and again");
    return fmt::to_string(fmt::join(names, " "));
}

// Before the marine, who looks along x.
Vec3 ahead(const Game& game, float way, float height = 40) {
    // The height counts from the feet, not from the eyes, so 0 is a point on the ground.
    return raised(marine_feet(game.players[0]), height) + Vec3{way};
}

void blast_add(Game& game, Vec3 place) {
    game.events.push_back({.pos = place,
                           .life = 1,
                           .event_class = EventClass::blast,
                           .kind = EventKind::rocket_blast});
}

// Unless told otherwise, the surface that was hit faces back along x, towards the marine.
void pellet_add(Game& game, Vec3 place, Vec3 facing = {-1}) {
    game.events.push_back({.pos = place,
                           .dir = facing,
                           .life = 1,
                           .event_class = EventClass::flash,
                           .kind = EventKind::pellet_hit});
}

}  // namespace

TEST(Heard, HitsAndBlasts) {
    // Machines, barrels, doors and vaults that merely stand there make no sound that begins.
    EXPECT_EQ(heard("M.gB+V", nothing), "");
    EXPECT_EQ(heard("M.......", [](Game& game) { blast_add(game, ahead(game, 300)); }),
              "explosion_near debris");
    // The same blast at 90 units instead of 300 also makes the ears ring.
    EXPECT_EQ(heard("M.......", [](Game& game) { blast_add(game, ahead(game, 90)); }),
              "explosion_near ear_ring debris");
    // Three pellets of one tick, 20 units apart in height, are to be heard as a single hit.
    const Deed three_pellets = [](Game& game) {
        for (const float height : {20.0f, 40.0f, 60.0f}) pellet_add(game, ahead(game, 159, height));
    };
    EXPECT_EQ(heard("M..#", three_pellets), "hit_metal");
    EXPECT_EQ(heard("M.~",
                    [](Game& game) {
                        // The hit lies on the ground and faces up, as on the surface of a pool.
                        pellet_add(game, ahead(game, 128, 0), {0, 1, 0});
                    }),
              "hit_liquid");
    EXPECT_EQ(heard("M.g", [](Game& game) { pellet_add(game, ahead(game, 115)); }), "hit_armor");
    // Pellet and place are those of the case above; the entry in machine_hits alone turns the
    // sound from hit_armor into hit_weak, which replaces it and is not added to it.
    const Deed weak_spot = [](Game& game) {
        pellet_add(game, ahead(game, 115));
        game.machine_hits.push_back({.point = ahead(game, 115), .strength = 1, .machine_id = 1});
    };
    EXPECT_EQ(heard("M.g", weak_spot), "hit_weak");
}

TEST(Heard, MachinesAndTitans) {
    // Deeds are plain function pointers, so their lambdas cannot capture anything. Being static
    // and constexpr, this helper can be used inside them all the same.
    static constexpr auto enters = [](Game& game, MachineState state) {
        machine_enter_state(game.machines[0], state, 1);
    };
    EXPECT_EQ(heard("M.g", [](Game& game) { game.machines[0].health -= 5; }), "pain_light");
    EXPECT_EQ(heard("M.g", [](Game& game) { game.machines[0].alive = false; }), "death_light");
    EXPECT_EQ(heard("M.b", [](Game& game) { game.machines[0].parts.broken_zones = 1; }),
              "part_off spark");
    EXPECT_EQ(heard("M.b", [](Game& game) { enters(game, MachineState::charge); }), "alert_brute");
    // The map puts a brute there; its kind is changed in `given`, before the ears first look, so
    // that only the new state is news to them.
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
    // The titan has to be in the list before the first build, since the sounds belong to the
    // change of its phase, not to its appearance.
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
    // Nothing changes here: the held use key beside a locked door is what makes the sound.
    EXPECT_EQ(heard("M+", nothing, locked), "door_locked");
    EXPECT_EQ(heard(
                  "M..+", [](Game& game) { game.level.doors[0].locked = false; }, locked),
              "door_unlock");
    // A secret door is locked too, but when it opens up, secret_found is heard in place of
    // door_unlock.
    const Deed hidden = [](Game& game) {
        game.level.doors[0].locked = game.level.doors[0].secret = true;
    };
    EXPECT_EQ(heard(
                  "M..+", [](Game& game) { game.level.doors[0].locked = false; }, hidden),
              "secret_found");
    // The slightest opening is enough, as the sounds belong to the moment when the valve begins to
    // turn.
    const Deed valve_turns = [](Game& game) { game.level.pools[0].valve_open = 0.01f; };
    EXPECT_EQ(heard("M.B", valve_turns, [](Game& game) { game.level.pools.resize(1); }),
              "drum_turn far_groan servo_heavy");
    const Deed vault_opens = [](Game& game) {
        game.level.vaults[0].state = VaultState::opening;
        game.level.vaults[0].timer = 1.7f;
    };
    EXPECT_EQ(heard("M.V", vault_opens), "vault_unlock vault_swarm vault_wave vault_wave");
    EXPECT_EQ(heard("M..F", [](Game& game) { game.pickups[0].taken = true; }), "pick_fuse");
    // The number reached picks the second sound: 1 gives quest_item, 3 gives quest_step. A jump
    // from 0 to 3 within one tick still makes one fuse_insert.
    EXPECT_EQ(heard("M", [](Game& game) { game.fuses = 1; }), "fuse_insert quest_item");
    EXPECT_EQ(heard("M", [](Game& game) { game.fuses = 3; }), "fuse_insert quest_step");
    const Deed portal_opens = [](Game& game) {
        game.level.exit = ahead(game, 100, 0);
        game.boss_down = true;
    };
    EXPECT_EQ(heard("M..", portal_opens), "portal_open boss_defeated");
}

TEST(Heard, EachShotOnTheSameSpot) {
    Game game = game_from_map("M..#");
    EarsState ears;
    ears_build(ears, game);
    for (uint16_t shot = 1; shot <= 3; ++shot) {
        pellet_add(game, ahead(game, 159));
        // Place, kind and direction are the same for all three, and old events stay in the list.
        // The number is what tells a new shot from one already heard.
        game.events.back().seq = shot;
        ears_build(ears, game);
        // It has to stop here if the list is empty, since the next line reads its first entry.
        ASSERT_FALSE(ears.one_shots.empty()) << shot;
        EXPECT_EQ(name_of(ears.one_shots[0]), "hit_metal");
    }
}

TEST(Heard, AnImplodingOrbLeavesTheHitsBesideItAudible) {
    const Deed both = [](Game& game) {
        pellet_add(game, ahead(game, 159));
        // The implosion goes in front of the pellet, so the ears come upon it first and could let
        // it drown the hit that follows.
        game.events.insert(game.events.begin(), {.pos = ahead(game, 150),
                                                 .life = 1,
                                                 .event_class = EventClass::other,
                                                 .kind = EventKind::implosion});
    };
    EXPECT_EQ(heard("M..#", both), "orb_collapse hit_metal");
}

TEST(Heard, TheBeamOfAFallenMarineRunsDown) {
    Game game = game_from_map("M..");
    Player& marine = game.players[0];
    EarsState ears;
    ears_build(ears, game);
    // Weapon and hands are set directly, and one build lets the ears take note of the running beam
    // before the marine falls.
    marine.gear.weapon = LIGHTNING;
    marine.gear.hands = ViewmodelState::fire;
    ears_build(ears, game);
    // The hands stay in the fire state, as no game step runs to change them. The end of the beam
    // must follow from the death alone.
    marine.alive = false;
    std::string names;
    // All twelve ticks are collected, so a lightning_end that came twice, or a beam that started
    // again, would show in the names.
    for (int tick = 0; tick < 12; ++tick) {
        ears_build(ears, game);
        for (const HeardSound& sound : ears.one_shots) names += fmt::format("{} ", name_of(sound));
    }
    EXPECT_EQ(names, "player_death lightning_end ");
}

TEST(Heard, EyesHallsAndFloorsThatMove) {
    // Gives the level an eye and a section with one spawn place in its wave, all of it known to
    // the ears before the deed.
    static constexpr auto watched = [](Game& game) {
        game.level.eyes = {{.pos = ahead(game, 100)}};
        game.level.sections.resize(1);
        game.level.sections[0].wave.push_back({.pos = ground(ahead(game, 130))});
    };
    static constexpr auto eye_turns = [](Game& game, EyeState state) {
        game.level.eyes[0].state = state;
    };
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { eye_turns(game, EyeState::track); }, watched),
              "alert_obelisk");
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { eye_turns(game, EyeState::closed); }, watched),
              "undeploy servo_heavy");
    const Deed hall_wakes = [](Game& game) {
        game.level.sections[0].state = SectionState::active;
        // With a new id the machine counts as one that has just arrived, which is heard beside the
        // waking of the hall.
        game.machines[0].id = 9;  // another one
    };
    EXPECT_EQ(heard("M.g", hall_wakes, watched), "far_groan erupt debris");

    // The two cells right of the marine form the set; its kind decides what its movement sounds
    // like.
    static constexpr auto set_of = [](Game& game, CellSetKind kind) {
        game.level.cell_sets = {
            {.cells = {{1, 0}, {2, 0}}, .kind = kind}
        };
    };
    static constexpr auto moves = [](Game& game, float state) {
        game.level.cell_sets[0].state = state;
    };
    const Deed bridge = [](Game& game) { set_of(game, CellSetKind::bridge); };
    const Deed slab = [](Game& game) { set_of(game, CellSetKind::slab); };
    const Deed rubble = [](Game& game) { set_of(game, CellSetKind::rubble); };
    // The same field is read differently by kind: a bridge is heard landing at 1.2, slab and
    // rubble are heard when their state drops to 0.
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { moves(game, 1.2f); }, bridge),
              "land_heavy");
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { moves(game, 0); }, slab),
              "hit_metal servo_heavy far_groan");
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { moves(game, 0); }, rubble),
              "explosion_near far_rock debris");
}

TEST(Heard, StormsLoadsAndMeteors) {
    const Deed load = [](Game& game) {
        // Both cases start from a load with two supports: in one it falls as a whole, in the other
        // a support breaks while the load stays up.
        game.level.loads = {
            {.pos = ahead(game, 100, 200), .supports = 2}
        };
    };
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { game.level.loads[0].state = LoadState::falling; }, load),
              "lock_click spark far_groan servo_heavy");
    EXPECT_EQ(heard(
                  "M..", [](Game& game) { game.level.loads[0].broken = 1; }, load),
              "hit_metal spark servo_heavy");
    const Deed strikes = [](Game& game) {
        // A ring whose time has reached METEOR_WARNING strikes now. The optional must already hold
        // a field, which is why `given` emplaces it.
        game.level.meteors->rings = {
            {.pos = ahead(game, 100, 0), .time = METEOR_WARNING}
        };
    };
    EXPECT_EQ(heard("M..", strikes, [](Game& game) { game.level.meteors.emplace(); }),
              "far_rock debris");
    const Deed front_comes = [](Game& game) {
        game.level.storm->front = 10;  // still 230 units away
    };
    EXPECT_EQ(heard("M..", front_comes, [](Game& game) { game.level.storm.emplace(); }),
              "far_gust far_gust");
}

// How loud the loop is in this tick, 0 if it is silent.
static float loop_gain(const EarsState& ears, std::string_view name) {
    // The loops are searched by name through name_of, so the first one of that name is taken if
    // there are several.
    const auto loop = std::ranges::find(ears.loops, name, name_of);
    return loop == ears.loops.end() ? 0 : loop->gain;
}

TEST(Heard, AMeteorByWhomItWillStrikeASecondBefore) {
    Game game = game_from_map("M..");
    game.level.meteors.emplace();
    // The ring lies at the feet of the marine with 0.95 s left until the strike.
    game.level.meteors->rings = {
        {.pos = ahead(game, 0, 0), .time = METEOR_WARNING - 0.95f}
    };
    EarsState ears;
    // One build is enough here: a loop follows from the state as it is, while a one-shot needs a
    // change between two builds.
    ears_build(ears, game);
    EXPECT_GT(loop_gain(ears, "shell_whistle"), 0.8f);
}

TEST(Heard, AWaveOfTheHeraldAsItComesNearer) {
    Game game = game_from_map("M...............");
    const Vec3 feet = ahead(game, 900, 0);
    // The ring starts at the titan, 900 units away, and its yaw of PI sends it back along x to the
    // marine.
    game.titan.list = {
        {.pos = feet,
         .ring_origin = feet,
         .ring_yaw = PI,
         .kind = TitanKind::herald,
         .ring_kind = 1}
    };
    Titan& herald = game.titan.list[0];
    EarsState ears;
    ears_build(ears, game);
    // The time of the ring is set by hand and nothing else moves, so differences in gain come from
    // the wave alone.
    const auto gain_at = [&](float time) {
        herald.ring_time = time;
        ears_build(ears, game);
        return loop_gain(ears, "burrow_loop");
    };
    // Before its start at 0 the wave is silent, and at 2 s it is over. In between, 0.7 s of travel
    // must make it at least half as loud again.
    EXPECT_EQ(gain_at(-1), 0);
    const float far = gain_at(0);
    EXPECT_GT(far, 0.3f);
    EXPECT_GT(gain_at(0.7f), 1.5f * far);
    EXPECT_EQ(gain_at(2), 0);
}

TEST(Heard, ALightMachineMoreLoudlyFromBehind) {
    Game game = game_from_map("M.....g");
    game.cheat.no_harm = true;
    // Two pairs of ears hear the same steps, one with its back to them.
    EarsState facing, turned;
    float before = 0, behind = 0;
    const auto add_steps = [&](EarsState& ears, float& sum) {
        ears_build(ears, game);
        for (const HeardSound& sound : ears.one_shots)
            if (name_of(sound) == "step_claw") sum += sound.gain;
    };
    for (int tick = 0; tick < 240; ++tick) {
        game_step(game, {}, {});
        add_steps(facing, before);
        // The marine turns round just for the second build and back again before the next game
        // step, so the machine behaves as if it had not moved.
        game.players[0].yaw += PI;
        add_steps(turned, behind);
        game.players[0].yaw -= PI;
    }
    EXPECT_GT(before, 0);
    EXPECT_GT(behind, 2 * before);
}

// Whoever listens can step aside: no blow comes out of silence.
TEST(Heard, EachBlowOfAMachineIsAnnouncedByASound) {
    constexpr const char* HALL =
        "################/#..............#/#..............#/#..............#/#.M............#/"
        "#..............#/#..............#/#..............#/################";
    // Besides the sounds named windup_, these few count as a warning too. It takes one-shots and
    // loops alike.
    const auto warns = [](const HeardSound& heard) {
        static constexpr auto OTHERS = std::to_array<std::string_view>(
            {"capacitor", "rail_charge", "lock_click", "deploy_tyrant", "aim_rise"});
        return name_of(heard).starts_with("windup_") || std::ranges::count(OTHERS, name_of(heard));
    };
    for (const auto& [kind, form] : fighters()) {
        const std::string name = fmt::format("{} {}", stats_of(kind).id, form);
        Game game = game_from_map(HALL);
        std::ranges::fill(game.level.ceil, 700.0f);  // serpents go under no low roof
        const Vec2 marine = ground(game.players[0].pos);
        game.machines.push_back(machine_new(kind, marine + Vec2{280, 0}, game));
        game.machines[0].form = form;
        // The machine is added by hand and not by the map, so it gets its number here.
        game.machines[0].id = 1;
        game.cheat.no_harm = true;
        EarsState ears;
        int blows = 0;
        bool is_warned = false;
        MachineState before = MachineState::ready;
        // Thirty seconds for each kind and form, long enough for several blows.
        for (int tick = 0; tick < 1800; ++tick) {
            game_step(game, {}, {});
            ears_build(ears, game);
            // A warning is remembered until the next blow, however long before it came. One that
            // begins in the same tick as the blow still counts, as this runs before the check.
            is_warned |= std::ranges::any_of(ears.one_shots, warns) ||
                         std::ranges::any_of(ears.loops, warns);
            const MachineState state = game.machines[0].state;
            const bool strikes = state == MachineState::attack || state == MachineState::beam;
            // A blow is counted when the state is entered, not while it lasts. Going straight from
            // attack to beam makes a second blow, which needs its own warning.
            if (strikes && state != before) {
                EXPECT_TRUE(is_warned)
                    << name << " with attack " << int(game.machines[0].attack.index);
                ++blows;
            }
            // The warning is used up by the blow and stays so while it lasts, so a sound made
            // during the strike cannot announce the next one.
            if (strikes) is_warned = false;
            before = state;
        }
        // Without this, a machine that did not attack at all would pass unnoticed.
        EXPECT_GT(blows, 2) << name;
    }
}
