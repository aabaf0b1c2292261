/*
 * Checks which zones of a machine are open to hits, where they lie, and how its actions and clips
 * pass into each other. The zone tests build a machine by hand and compare the answers with a
 * table or with the parts of a loaded rig. The action tests look at the weights of single
 * requests, then follow one part over a run of ticks to see that it does not leap.
 */
#include "enemies/zones.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "enemies/enemies.h"
#include "enemies/enemies_states.h"
#include "enemies/kinds.h"

TEST(Zones, WeakSpotsOpenWhenTheirCoverFallsOrTheMachineDropsItsGuard) {
    struct Case {
        MachineKind kind;
        size_t zone;
        MachineState state;
        uint8_t attack;
        uint8_t broken;
        bool open;
    };
    using enum MachineKind;
    using enum MachineState;
    // Bit n of `broken` stands for zone n. In the second row 0b01 means that zone 0 itself is
    // lost, so it is closed; in the fourth 0b10 takes zone 1 away and opens zone 2.
    const Case cases[] = {
        {grey,             0, ready,   0, 0b00, true },
        {grey,             0, ready,   0, 0b01, false},
        {grey,             2, attack,  0, 0b00, false},
        {grey,             2, ready,   0, 0b10, true }, // its chest plate is gone
        {brute,            3, land,    0, 0b00, true },
        {boss_broodmother, 2, attack,  3, 0b00, false},
        {boss_broodmother, 2, attack,  4, 0b00, true },
        {boss_voidtyrant,  2, beam,    0, 0b00, false},
        {boss_voidtyrant,  2, recover, 0, 0b00, true },
    };
    for (const auto& [kind, zone, state, attack_index, broken, open] : cases) {
        Machine machine{.kind = kind, .state = state};
        machine.attack.index = attack_index;
        machine.parts.broken_zones = broken;
        EXPECT_EQ(machine_zone_alive(machine, zone), open)
            << MACHINE_STATS[size_t(kind)].id << " zone " << zone;
        machine.parts.exposed_timer = 1;
        // A running timer opens a zone whatever the state, but does not bring a lost one back: in
        // the second row 0b01 >> 0 & 1 is 1, so the zone stays closed.
        EXPECT_EQ(machine_zone_alive(machine, zone), open || !(broken >> zone & 1));
    }
}

// Rules that need no rig use the table's places, all others the parts: both have to agree.
TEST(Zones, LieWhereTheRigsHaveThem) {
    for (size_t kind = 0; kind < MACHINE_KINDS; ++kind) {
        const std::string_view name = MACHINE_NAMES[kind].model[0];
        const Rig* const rig = rig_find_loaded(rigs_shared(), name);
        const std::span<const MachineZone> zones = machine_zones(MachineKind(kind));
        for (size_t i = 0; i < zones.size(); ++i) {
            // Asserted inside the loop, so that a kind without zones needs no rig.
            ASSERT_TRUE(rig) << name;
            // A zone may list parts that this rig lacks; the first one it has stands for the zone.
            const auto carrier = std::ranges::find_if(zones[i].parts, [&](std::string_view part) {
                return rig_part(*rig, part).has_value();
            });
            ASSERT_NE(carrier, zones[i].parts.end()) << name << " zone " << i;
            const Vec3 centre = rig->part_centres[*rig_part(*rig, *carrier)];
            EXPECT_LT(length(centre - zones[i].offset), 4) << name << " " << *carrier;
        }
    }
}

TEST(Zones, ArePlacedByTheRigAndHiddenWhenTheyAreLost) {
    const Rig* const rig = rig_find_loaded(rigs_shared(), "grey_armoured");
    ASSERT_TRUE(rig);
    constexpr float QUARTER = 1.5707964f;
    Machine machine{.pos = Vec3(100, 32, 200), .yaw = QUARTER, .move_yaw = QUARTER};
    const std::vector<ZonePoint> points = machine_zone_points(rig, machine);
    ASSERT_EQ(points.size(), 2);  // the weak spot lies behind the chest plate
    EXPECT_NEAR(points[0].point.x, 100, 3);
    EXPECT_NEAR(points[0].point.y, 32 + 51, 5);
    // After the quarter turn the zone's offset points along z: about 7 units beyond the machine's
    // 200, with x still near 100.
    EXPECT_NEAR(points[0].point.z, 207, 5);

    machine.parts.broken_zones = 0b01;
    const std::vector<uint8_t> hidden = machine_hidden_parts(*rig, machine);
    const std::pair<const char*, int> parts[] = {
        {"head",   1},
        {"plate0", 1},
        {"plate1", 0},
        {"body",   0}
    };
    for (const auto& [part, gone] : parts) EXPECT_EQ(hidden[*rig_part(*rig, part)], gone) << part;
}

TEST(Actions, OfAMachineBlendAndShowItsHurts) {
    Machine machine{.state = MachineState::attack};
    machine.anim.clip = {.action = "attack", .phase = 0.5f};
    machine.anim.prev_clip = {.action = "windup", .phase = 1};
    machine.anim.clip_blend = 0.12f;
    machine.anim.clip_time = 0.03f;
    machine.hurt.time = 0.3f;
    const auto fading = machine_action_requests(machine);
    ASSERT_EQ(fading.size(), 3);
    EXPECT_EQ(fading[0].action, "windup");
    // The new clip has run 0.03 of a blend of 0.12, which makes 0.25. The clip it replaces comes
    // before it in the list, the hurt after both.
    EXPECT_FLOAT_EQ(fading[1].weight, 0.25f);
    EXPECT_NEAR(fading[2].weight, 0.667f, 0.001f);

    machine.crouched = true;
    machine.hurt.time = 0;
    const auto low = machine_action_requests(machine);
    ASSERT_EQ(low.size(), 2);
    EXPECT_EQ(low[0].action, "crouch");
    EXPECT_FLOAT_EQ(low[1].weight, 0.55f);
}

// A machine that has just raised its arms stands for a moment and walks on.
TEST(Actions, FlowIntoEachOtherHoweverFastTheyChange) {
    const Rig* const rig = rig_find_loaded(rigs_shared(), "grey");
    ASSERT_TRUE(rig);
    const size_t part = *rig_part(*rig, "fore1");
    Machine machine{.state = MachineState::alert, .state_time = 0.34f, .state_length = 0.35f};
    const auto hand_after_tick = [&] {
        machine_clip_step(machine);
        return machine_part_points(*rig, machine, {&part, 1})[0];
    };
    // These ticks let the pose settle in the old state, so that the loop below measures the change
    // alone.
    for (int tick = 0; tick < 10; ++tick) hand_after_tick();
    Vec3 last = hand_after_tick();
    machine.state = MachineState::ready;
    for (int tick = 0; tick < 12; ++tick) {
        const Vec3 hand = hand_after_tick();
        // `std::exchange` gives back the place of the tick before while it stores the new one.
        EXPECT_LT(length(hand - std::exchange(last, hand)), 8) << tick;
        // Set after the first measured tick: the machine stands for that one and walks for the
        // other eleven.
        machine.walk.moved = true;
    }
}
