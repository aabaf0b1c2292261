/*
 * Sends snapshots of a game through their encoding and back, and checks what arrives.
 * full_snapshot fills the lists and fields with values that survive exactly, so any difference is
 * a fault of the way. Other tests send too much, unknown kinds, lists spliced in by hand and
 * spoilt bytes. Two go further than the snapshot: the blocks inside it are read with their own
 * readers, and its entries are put into a guest's game, from which a snapshot is built again.
 */
#include "net/codec.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/numbers.h"
#include "base/random.h"
#include "full_fight.h"
#include "game/game_snapshot.h"
#include "game/snapshot_blocks.h"
#include "game/snapshot_diff.h"
#include "game/snapshot_fields.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes encoded(const Snapshot& snapshot) {
    Bytes bytes;
    snapshot_encode(snapshot, bytes);
    return bytes;
}

// value() throws if the decoder refuses, so a test fails here and not on an empty result.
Snapshot sent(const Snapshot& snapshot) {
    return snapshot_decode(encoded(snapshot)).value();
}

// Values that the steps of the wire hit exactly.
constexpr Vec3 POINT{100.25f, -3, 2000.5f};
// A heading has 127 steps to each side of zero in each part, so these are 64, -127 and 1.
constexpr Vec3 HEADING{64.0f / 127, -127.0f / 127, 1.0f / 127};
// A full turn has 65536 steps. Negative ones come back negative, as move_yaw and ring_yaw show.
float turn(int steps) {
    return float(steps) * TAU / 65536;
}
// The coarse angles have 127 steps for half a turn, so one signed byte is enough.
float half_turn(int steps) {
    return float(steps) * PI / 127;
}

// Something in every list and every field that travels.
Snapshot full_snapshot() {
    Snapshot snap;
    // Neighbouring lists get different values, so that two of them swapped on the way would show.
    snap.pickups_taken = {1, 2};
    snap.drops = {
        {.pos = Vec2(64.5f, 32), .life = 20, .drop_id = 9, .kind = PickupKind::map}
    };
    snap.ending_block = {3};
    snap.stats_block = {4, 5, 6};
    snap.props_standing = {7};
    snap.door_states = {8};
    snap.floor_states = {9};
    // The two bytes differ, so a wrong byte order would show.
    snap.vault_states = {0x1234};
    snap.pool_states = {0x5678};
    snap.eye_states = {
        {1, 2, 3, 4, 5, 6}
    };
    snap.section_states = {1};
    snap.cell_set_states = {255};
    snap.beams = {
        {.start = POINT,
         .end = {1, 2, 3},
         .strength = 51.0f / 255,
         .style = BeamStyle::heavy_rail,
         .hostile = true,
         .owner = 7}
    };
    snap.machine_hits = {
        {.point = POINT, .dir = HEADING, .age = 0.5f, .strength = 1, .machine_id = 200}
    };
    snap.squad_alerts = {
        {.age = 0.5f, .seq = 3, .machine = 4, .kind = SquadAlertKind::mending}
    };
    // The text has a letter of two bytes, and 300 is more than one byte holds.
    snap.messages = {
        {.text = "Ж 12", .seconds = 2.5f, .sequence = 300, .target = 2}
    };
    snap.burning_pools = {
        {.pos = Vec3(1, -2, 3), .age = 0.5f, .kind = MachineKind::serpent}
    };

    // The larger or odder numbers below are there to need the full width of their fields. Shares
    // are given as 51 / 255, which is 0.2 on a step of a byte.
    SnapMarine marine{
        .pull = {1, {1, 2}, 3, 4, 5, 6}
    };
    marine.state_time = 2.5f;
    marine.state = ARRIVING_LONG;
    marine.pos.x = 0.1f;
    marine.yaw = 9;
    marine.clip_progress = 1;
    marine.lock = 51.0f / 255;
    marine.input_seq = -1;
    marine.velocity.y = -7;
    marine.hover_left = 0.25f;
    marine.shoulder_charge = 1;
    marine.shoulder_time = 0.5f;
    marine.bleed_out = 12.5f;
    marine.revive = 51.0f / 255;
    marine.health = 1000;
    marine.alive = marine.jump_held = true;
    marine.weapon = IMPLODER;
    marine.hands = ViewmodelState::inspect;
    marine.owned = 255;
    marine.ammo = {1, 2, 3, 4, 5};
    // The second marine is nearly empty. If a field of the first ran over into the next entry, it
    // would be seen there.
    snap.marines = {marine, {.state = IN_PLAY}};

    SnapMachine machine{.pos = Vec3(1, -2, 3), .move_yaw = turn(-700), .health = 5000};
    machine.look_yaw = half_turn(-20);
    machine.head_yaw = half_turn(127);
    machine.aim_point = POINT;
    machine.max_health = 6000;
    // The highest and the lowest of 16 bits, so that neither end may be lost.
    machine.plates_lost = 0x8001;
    machine.id = 231;
    machine.kind = MachineKind::arsenal;
    machine.rank = MachineRank::champion;
    machine.form = 6;
    machine.state = MachineState::charge;
    machine.attack_index = 7;
    // Five bits, all set.
    machine.broken_zones = 31;
    machine.lash_state = LashState::reeling_in;
    machine.held_marine = 3;
    machine.alive = machine.deployed = machine.crouched = machine.exposed = true;
    snap.machines = {
        machine, {.kind = MachineKind::turret, .awake = true}
    };

    SnapProjectile shot{.age = 1.5f, .pos = Vec3(1, 2, 3), .dir = Vec3(1, 0, -1)};
    // More than 32767, so it would come back negative from a signed field of 16 bits.
    shot.input_seq = 40000;
    shot.type = ProjectileType::breath;
    shot.owner = 3;
    shot.from_marine = shot.shoulder = true;
    snap.projectiles = {shot, {.type = ProjectileType::acid}};

    GameEvent event{.gain = 2, .pos = POINT, .dir = HEADING, .age = 0.5f, .life = 1};
    event.seq = 32767;
    event.input_seq = 9;
    event.source = 1;
    event.kind = EventKind::breath_hit;
    snap.events = {event};

    SnapTitan titan{.pos = POINT, .yaw = turn(5), .phase_time = 59, .walk_time = 2};
    titan.since_hurt = 2;
    titan.step_point = POINT;
    titan.aim = HEADING;
    titan.volley_clock = 1;
    // A ring time below zero has a value of its own on the wire, -9, and comes back as just that.
    titan.ring_time = -9;
    titan.ring_origin = POINT;
    titan.ring_yaw = turn(-5);
    titan.health = 3200;
    titan.max_health = 3600;
    titan.id = 8;
    titan.kind = TitanKind::herald;
    titan.phase = TitanPhase::barrage;
    titan.prev_phase = TitanPhase::slam;
    titan.splits = 2;
    titan.ring_kind = 3;
    titan.boss = titan.fallen = true;
    snap.titans = {titan};
    snap.serpent_bodies = {
        {.joints = {POINT, {1, 2, 3}},
         .recent_surfacings = {{POINT, 6}},
         .surface_point = POINT,
         .machine_id = 5,
         .vents_open = 31}
    };
    snap.world_block = {1, 2, 3};
    snap.fog_chunk = {4, 5};
    // More than 65535, so 16 bits wouldn't do.
    snap.number = 70000;
    snap.sector = 12;
    snap.kills = 300;
    snap.boss_down = 1;
    snap.fuses = 3;
    snap.cycle = 2;
    return snap;
}

}  // namespace

TEST(Codec, AFullSnapshotComesBackEqual) {
    // The difference comes as text, so a failure tells where the two part. Empty text means equal.
    EXPECT_EQ(snapshot_difference(full_snapshot(), sent(full_snapshot())), "");
    EXPECT_EQ(snapshot_difference({}, sent({})), "");
    // An empty snapshot still has its fixed fields and the count of each list. If this size
    // changes, the places used in ListsOfTheCitadelAreReadToTheirEnd have to be looked at again.
    EXPECT_EQ(encoded({}).size(), 48u);
}

TEST(Codec, WhatIsTooMuchIsCutOrHeld) {
    Snapshot snap;
    snap.drops.resize(30);
    snap.fog_chunk.resize(267);
    // 70 events where 56 fit. The newest are kept, so the first to arrive is number 70 - 56 = 14.
    for (uint16_t i = 0; i < 70; ++i) snap.events.push_back({.gain = 0, .seq = i});
    snap.marines = {
        {.state = IN_PLAY, .bleed_out = 0.01f}
    };
    snap.machines = {
        {.pos = Vec3(-3, -3), .move_yaw = -0.1f}
    };
    // 95 letters and one of two bytes make 97. The limit cuts the last letter in half, which is
    // read as U+FFFD.
    snap.messages = {{.text = std::string(95, 'a') + "Ж"}};
    snap.titans = {{.ring_time = -0.5f}};
    const Snapshot got = sent(snap);
    EXPECT_EQ(got.drops.size(), 24u);
    // A chunk of fog that is too long is left out whole, not cut like the lists.
    EXPECT_TRUE(got.fog_chunk.empty());
    EXPECT_EQ(got.events.size(), 56u);
    EXPECT_EQ(got.events[0].seq, 14);
    // Small amounts are raised to the first step and don't become 0: a gain of 0 arrives as 1/64,
    // and 0.01 s of bleeding out as 0.1 s.
    EXPECT_EQ(got.events[0].gain, 1.0f / 64);
    EXPECT_EQ(got.marines[0].bleed_out, 0.1f);
    // x can't be negative on the wire and is held at 0, while y has a sign and keeps its -3.
    EXPECT_EQ(got.machines[0].pos.x, 0);
    EXPECT_EQ(got.machines[0].pos.y, -3);
    EXPECT_NEAR(got.machines[0].move_yaw, -0.1f, 0.0001f);
    EXPECT_EQ(got.messages[0].text, std::string(95, 'a') + "\uFFFD");
    EXPECT_EQ(got.titans[0].ring_time, -9);
}

TEST(Codec, UnknownKindsBecomeKnownOnes) {
    Snapshot snap;
    // The size of an enum is one past its last kind, the first number that means nothing.
    snap.drops = {{.kind = PickupKind(ENUM_SIZE<PickupKind>)}};
    snap.machines = {
        {.kind = MachineKind(MACHINE_KINDS), .rank = MachineRank(3), .form = 7}
    };
    snap.projectiles = {{.type = ProjectileType(40)}};
    snap.titans = {
        {.kind = TitanKind(9), .phase = TitanPhase(15), .volley = 5}
    };
    // Each of them arrives as a kind that exists, so who uses it as an index stays within his
    // tables. The rest of the entry is still read.
    const Snapshot got = sent(snap);
    EXPECT_EQ(got.drops[0].kind, PickupKind::health);
    EXPECT_EQ(got.machines[0].kind, MachineKind::grey);
    EXPECT_EQ(got.machines[0].rank, MachineRank::common);
    EXPECT_EQ(got.machines[0].form, 0);
    EXPECT_EQ(got.projectiles[0].type, ProjectileType::bolt);
    EXPECT_EQ(got.titans[0].kind, TitanKind::herald);
    EXPECT_EQ(got.titans[0].phase, TitanPhase::idle);
    EXPECT_EQ(got.titans[0].volley, 0);
}

TEST(Codec, ListsOfTheCitadelAreReadToTheirEnd) {
    Bytes bytes = encoded({});
    // The places of three counts in an empty snapshot. The last comes first, since what is put in
    // behind place 40 moves neither 39 nor 38.
    const std::pair<int, size_t> counts[] = {
        {40, 1},
        {39, 1},
        {38, 6}
    };  // place, entry's length
    for (auto [place, size] : counts) {
        // Says 40 entries and puts their bytes right behind the count. Each byte holds the length
        // of its entry, so the eyes are read as sixes and the other two lists as ones.
        bytes[place] = 40;
        bytes.insert(bytes.begin() + place + 1, 40 * size, uint8_t(size));
    }
    const Snapshot got = snapshot_decode(bytes).value();
    EXPECT_EQ(got.eye_states, (std::vector<std::array<uint8_t, 6>>(40, {6, 6, 6, 6, 6, 6})));
    EXPECT_EQ(got.section_states, Bytes(40, 1));
    EXPECT_EQ(got.cell_set_states, Bytes(40, 1));
    // The titans were none and must stay none. A list that was not read to its end would leave
    // bytes to be taken for something else.
    EXPECT_TRUE(got.titans.empty());
}

TEST(Codec, ItsBlocksAreReadAsTheyWereWritten) {
    Game game;
    game.ending = {.results = {{.score = 70, .id = 2, .deaths = 3}}, .run_time = 99.5f};
    game.ending->timer = -20.5f;
    game.ending->fade = 0.6f;
    game.ending->angle = 3;
    game.ending->distance = 10.2f;
    game.stats.changes = 300;
    game.stats.run = {
        {.id = 3, .counters = {1, 200}}
    };
    // The last counter is too large for 16 bits, and it has to come back through the list of the
    // last sector as well.
    game.stats.run[0].counters[19] = 70000;
    game.stats.last_sector = {.index = 10, .list = game.stats.run};
    game.run.secrets_total = 5;
    game.level.storm = {.heading = PI, .front = -9, .passes = 7};
    game.level.loads = {
        {.timer = 2, .broken = 5, .state = LoadState::falling}
    };
    game.level.meteors = {.rings = {{.pos = Vec3(64, 0, 32), .size = 1.5f, .time = 1, .id = 999}}};
    // A spot of 2 is more than the wire lets through and arrives as 1.
    game.level.eyes = {
        {.timer = 13, .aim_pitch = -PI / 2, .spot = 2, .state = EyeState::closed}
    };
    // These blocks are built from the game itself, unlike the made-up bytes in full_snapshot.
    const Snapshot snap = sent(snapshot_build(game));

    Game got;
    // Each reader takes one block, and the function that wrote it now fills the new game. A record
    // that may be missing has to be made first, hence emplace().
    Reader ending(snap.ending_block);
    ending_bytes(ending, got.ending.emplace());
    EXPECT_EQ(got.ending->timer, -20.5f);
    EXPECT_NEAR(got.ending->fade, 0.6f, 0.01f);
    EXPECT_EQ(got.ending->angle, 31290.0f / 65535 * TAU);  // of 31290.6 steps
    // Distance and run time travel as whole numbers: 10.2 arrives as 10, and 99.5 as 99.
    EXPECT_EQ(got.ending->distance, 10);
    EXPECT_EQ(got.ending->run_time, 99);
    EXPECT_EQ(got.ending->results[0].score, 70);
    Reader stats(snap.stats_block);
    stats_bytes(stats, got.stats, got.run);
    EXPECT_EQ(got.stats.changes, 300);
    EXPECT_EQ(got.stats.last_sector->index, 10u);
    EXPECT_EQ(got.stats.last_sector->list[0].counters, game.stats.run[0].counters);
    EXPECT_EQ(got.run.secrets_total, 5u);
    Reader hazards(snap.world_block);
    hazards_bytes(hazards, got.level.storm, got.level.loads, got.level.meteors);
    EXPECT_EQ(got.level.storm->front, -9);
    EXPECT_FLOAT_EQ(got.level.storm->heading, PI);
    EXPECT_EQ(got.level.loads[0].broken, 5);
    EXPECT_EQ(got.level.loads[0].state, LoadState::falling);
    EXPECT_EQ(got.level.meteors->rings[0].size, 1.5f);
    Reader eye(snap.eye_states[0]);
    eye_bytes(eye, got.level.eyes.emplace_back());
    EXPECT_EQ(got.level.eyes[0].timer, 13);
    EXPECT_FLOAT_EQ(got.level.eyes[0].aim_pitch, -PI / 2);
    EXPECT_EQ(got.level.eyes[0].spot, 1);
    // Asked at the end, as a reader that ran out of bytes on the way says so here.
    EXPECT_TRUE(ending.ok() && stats.ok() && hazards.ok() && eye.ok());
}

// Each entry goes into a new record of a guest's game, and from there into a snapshot again. Only
// what is worked out is not compared.
TEST(Codec, AGuestTakesOverWhatTheHostHas) {
    Game fight = full_fight_new();
    // 100 ticks of a fight, so that the second snapshot holds what a game really brings forth and
    // not just chosen values.
    for (int tick = 0; tick < 100; ++tick) full_fight_step(fight);
    // Within the loop sent is a snapshot and hides the function of that name.
    for (const Snapshot& sent : {full_snapshot(), snapshot_build(fight)}) {
        Game guest;
        for (const SnapMarine& entry : sent.marines)
            marine_fields(entry, guest.players.emplace_back(), into_game);
        for (const SnapMachine& entry : sent.machines)
            machine_fields(entry, guest.machines.emplace_back(), into_game);
        for (const SnapProjectile& entry : sent.projectiles)
            projectile_fields(entry, guest.projectiles.emplace_back(), into_game);
        for (const SnapTitan& entry : sent.titans)
            titan_fields(entry, guest.titan.list.emplace_back(), into_game);
        for (size_t i = 0; i < sent.serpent_bodies.size(); ++i) {
            // Body i goes to machine i, whatever machine it belonged to. That is enough to check
            // its fields, and its machine_id is set right again below.
            guest.machines[i].body = std::make_unique<ChainBody>();
            body_fields(sent.serpent_bodies[i], *guest.machines[i].body, into_game);
        }

        Snapshot got = snapshot_build(guest);
        // From here on, values that the guest works out for himself are taken from what was sent,
        // so that they can't count as a difference. A new field of that sort needs a line here
        // too.
        for (size_t i = 0; i < sent.marines.size(); ++i)
            got.marines[i].clip_progress = sent.marines[i].clip_progress;
        for (size_t i = 0; i < sent.machines.size(); ++i) {
            got.machines[i].progress = sent.machines[i].progress;
            got.machines[i].look_yaw = sent.machines[i].look_yaw;
            got.machines[i].exposed = sent.machines[i].exposed;
            got.machines[i].max_health = sent.machines[i].max_health;
        }
        for (size_t i = 0; i < sent.serpent_bodies.size(); ++i) {
            got.serpent_bodies[i].joints = sent.serpent_bodies[i].joints;
            got.serpent_bodies[i].machine_id = sent.serpent_bodies[i].machine_id;
        }
        // Starts as a copy and changes just the five lists that went through the guest, so the
        // rest can't differ.
        Snapshot all = sent;
        all.marines = got.marines;
        all.machines = got.machines;
        all.projectiles = got.projectiles;
        all.titans = got.titans;
        all.serpent_bodies = got.serpent_bodies;
        EXPECT_EQ(snapshot_difference(sent, all), "");
    }
}

// Whatever arrives, it is refused or gives a snapshot that can be sent again.
TEST(Codec, SpoiltBytesDoNoHarm) {
    const Bytes good = encoded(full_snapshot());
    // Every shorter length has to be refused, even when one last byte is missing.
    for (size_t length = 0; length < good.size(); ++length) {
        EXPECT_FALSE(snapshot_decode(std::span(good).first(length))) << length;
    }
    // A fixed start, so each run spoils the same bytes and a failure can be found again by its i.
    uint32_t random = 1;
    int accepted = 0;
    for (int i = 0; i < 20000; ++i) {
        Bytes bytes = good;
        // n starts at 0 to 3 and runs up to 4, so 1 to 4 bytes are overwritten. Two of them may
        // hit the same place.
        for (uint32_t n = random_bits(random) % 4; n < 4; ++n) {
            bytes[random_bits(random) % bytes.size()] = uint8_t(random_bits(random));
        }
        // Up to 299 more bytes at the end, so a spoilt count can find enough to read and gets past
        // the check of the length.
        bytes.resize(bytes.size() + random_bits(random) % 300, uint8_t(i));
        const auto snapshot = snapshot_decode(bytes);
        if (!snapshot) continue;
        ++accepted;
        // What was accepted has to be fit for sending on. Decoding must therefore have brought its
        // values within the limits of the encoder.
        ASSERT_TRUE(snapshot_decode(encoded(*snapshot))) << i;
    }
    // If nearly everything were refused, the check above would hardly have run.
    EXPECT_GT(accepted, 1000);
}
