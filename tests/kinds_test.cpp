/*
 * Holds the tables of weapons, machines, titans and shots against the rigs that were really built,
 * and checks that pickups and props reach the screen. The first half compares names alone; the
 * second builds the dynamic scene and counts its draws. A kind added to an enum is covered by the
 * loops without a change here.
 */
#include <gtest/gtest.h>

#include <set>

#include "base/tables.h"
#include "enemies/kinds.h"
#include "enemies/titans.h"
#include "game/loot.h"
#include "gfx/weapon_looks.h"
#include "levels/levels_rooms.h"
#include "render_scene/scene_dynamic.h"
#include "render_scene/shot_looks.h"
#include "small_game.h"

namespace {

// Cache and builder are new for each call, so no draw of an earlier scene is counted.
size_t draws_of(const Game& game) {
    SceneCache cache;
    SceneBuilder drawn;
    scene_build_dynamic(game, rigs_shared(), drawn, {}, {}, 1.0f / 30, cache);
    return drawn.draws.size();
}

}  // namespace

// The compiler sees that every kind has a name for its body, not that the build makes this body.
TEST(Kinds, HaveTheBodiesThatTablesName) {
    // An empty name stands for having no body, so it is accepted along with the built ones.
    std::set<std::string_view> names{""};
    for (const auto& [name, _] : rigs_shared()) names.insert(name);
    for (const WeaponLook& weapon : WEAPON_LOOKS)
        for (const auto name : {weapon.rig, weapon.vault})
            EXPECT_TRUE(names.contains(name)) << name;
    for (const MachineNames& machine : MACHINE_NAMES) {
        const bool is_chain =
            machine.kind == MachineKind::coil || machine.kind == MachineKind::serpent;
        if (is_chain) continue;  // its links have names of their own
        for (const auto name : machine.model) EXPECT_TRUE(names.contains(name)) << name;
    }
    for (const TitanStats& titan : TITAN_STATS)
        EXPECT_TRUE(names.contains(titan.model)) << titan.model;
    for (const ShotLook& shot : SHOT_LOOKS) EXPECT_TRUE(names.contains(shot.rig)) << shot.rig;
}

TEST(Kinds, OfWhatLiesThereAreAllDrawn) {
    Game game = game_from_map("######/#M...#/######");
    const Vec2 place = cell_centre({3, 1});
    // The empty room with its marine already needs some draws; a kind is visible if it adds to
    // this number.
    const size_t before = draws_of(game);
    for (size_t kind = 0; kind < ENUM_SIZE<PickupKind>; ++kind) {
        loot_spawn_pickup(game, PickupKind(kind), place);
        EXPECT_GT(draws_of(game), before) << ENUM_NAMES<PickupKind>[kind];
        // Cleared after each kind, or the one before would hide that the next is not drawn.
        game.pickups.clear();
    }
    for (size_t kind = 0; kind < ENUM_SIZE<PropKind>; ++kind) {
        level_add_prop(game.level, PropKind(kind), 0, 1);
        // The place is set afterwards, so that props stand in the middle of the room like the
        // pickups did.
        game.level.props.back().pos = place;
        EXPECT_GT(draws_of(game), before) << ENUM_NAMES<PropKind>[kind];
        game.level.props.clear();
    }
}
