/*
 * Tests titans in two ways. Some are posed in one phase at one moment and never stepped, so rays
 * and foot points can be measured on a still rig; others stand in built sectors and are played
 * through game_step at 60 ticks a second. The titan under test is in slot 0 of the list. In the
 * played tests the marine starts at full health, so lost health is the sign that something struck
 * him.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "base/numbers.h"
#include "base/trig.h"
#include "enemies/damage.h"
#include "enemies/titan_fight.h"
#include "game/acting.h"
#include "game/sectors.h"
#include "levels/world.h"
#include "small_game.h"

namespace {

// A titan alone, posed in that moment of its fight.
Game titan_posed(TitanKind kind, TitanPhase phase, float time, uint8_t splits = 0) {
    // The list is replaced whole, so this titan is in slot 0. No game_step follows, so its phase
    // and phase_time stay as given.
    Game game = game_from_map("M");
    game.titan.list = {
        Titan{.pos = Vec3{100, 24, -50},
              .yaw = 0.7f,
              .phase_time = time,
              .walk_time = time,
              .kind = kind,
              .phase = phase,
              .prev_phase = phase,
              .splits = splits}
    };
    // The rig has to exist before it is posed, and counting_shots reads game.titan.poses, so both
    // calls come after the list is filled.
    titan_rigs_ensure(game);
    titan_rigs_pose(game);
    return game;
}

// Where marines stand to shoot at a core: a ring sector about the titan, seen from its heading.
struct Stands {
    // Distances on the ground from the titan's place. The angles are added to its yaw, so 0 is
    // straight ahead of it and 180 behind.
    float near;
    float far;
    float from;  // degrees
    float to;
    float eye = 45;
};

// The share of them from which a shot at the core counts, in percent.
int counting_shots(const Game& game, const Stands& stands) {
    // Shoots 27 rays at the core, from 9 angles at each of 3 distances, and asks titans_ray_hit
    // what each one struck. The division drops the fraction: 18 core hits give 66 and 19 give 70,
    // so a limit of 70 asks for at least 19.
    const Titan& titan = game.titan.list[0];
    const TitanForm form = titan_form(game, titan);
    const Vec3 core = titan_core_point(titan, *form.form, game.titan.poses[0]);
    int shots = 0, counting = 0;
    for (const float distance : {stands.near, (stands.near + stands.far) / 2, stands.far}) {
        for (int i = 0; i <= 8; ++i) {
            // i / 8 runs from 0 to 1 with both ends, so BESIDE_ARCH goes through 60, 67.5 and so
            // on to 120 degrees. ALL_AROUND stops at 315, since 360 would be its first direction
            // again.
            const float angle = mix(stands.from, stands.to, float(i) / 8) * PI / 180 + titan.yaw;
            const Vec3 eye = titan.pos + at_height(heading_direction(angle) * distance, stands.eye);
            const Vec3 direction = unit_vector(core - eye);
            ++shots;
            const TitansRayHit hit = titans_ray_hit(game, eye, direction, 3000);
            // Each ray is aimed at the core itself, so it has to strike something. Without this
            // check, rays that met nothing would count as 0 and let the shut cases pass.
            EXPECT_NE(hit.hit.kind, TitanRayKind::nothing);
            counting += hit.hit.kind == TitanRayKind::core;
        }
    }
    return 100 * counting / shots;
}

}  // namespace

TEST(Titans, CoresAreHitFromTheirStandsWhileTheyAreBareAndOnlyThen) {
    using enum TitanPhase;
    struct Case {
        const char* name;
        TitanKind kind;
        Stands stands;
        TitanPhase phase;
        float time;
        bool bare;
        uint8_t splits;
    };
    constexpr Stands BESIDE_ARCH{190, 340, 60, 120}, FAR_OFF{600, 900, 60, 120};
    constexpr Stands HOVERING_BEHIND{200, 500, 150, 210, 300}, BEHIND{150, 500, 150, 210};
    constexpr Stands AHEAD{300, 600, -15, 15}, ALL_AROUND{350, 600, 0, 315};
    const Case cases[] = {
        {"arch from below",            TitanKind::arch,    BESIDE_ARCH,     walk,    2,    true,  0},
        {"arch while it burns",        TitanKind::arch,    BESIDE_ARCH,     fire,    1,    true,  0},
        {"arch from afar",             TitanKind::arch,    FAR_OFF,         walk,    2,    false, 0},
        {"pylon from the air",         TitanKind::pylon,   HOVERING_BEHIND, walk,    1,    true,  0},
        {"pylon from the floor",       TitanKind::pylon,   BEHIND,          walk,    1,    false, 0},
        {"forge with open doors",      TitanKind::forge,   AHEAD,           charge,  1,    true,  0},
        {"forge while it burns",       TitanKind::forge,   AHEAD,           fire,    1,    true,  0},
        {"forge with shut doors",      TitanKind::forge,   AHEAD,           walk,    1,    false, 0},
        {"forge again shut",           TitanKind::forge,   AHEAD,           recover, 0.4f, false, 0},
        {"bastion open",               TitanKind::bastion, AHEAD,           open,    2.5f, true,  0},
        {"bastion while it fires",     TitanKind::bastion, AHEAD,           salvo,   1,    true,  0},
        {"bastion shut",               TitanKind::bastion, AHEAD,           idle,    1,    false, 0},
        {"bastion shutting",           TitanKind::bastion, AHEAD,           close,   1,    false, 0},
        {"the eye while it charges",   TitanKind::herald,  AHEAD,           charge,  1,    true,  0},
        {"the eye shut",               TitanKind::herald,  AHEAD,           idle,    1,    false, 0},
        {"the herald while it splits", TitanKind::herald,  ALL_AROUND,      split,   1,    false, 1},
        {"the herald risen",           TitanKind::herald,  ALL_AROUND,      idle,    1,    true,  2},
    };
    for (const auto& [name, kind, stands, phase, time, bare, splits] : cases) {
        const int share = counting_shots(titan_posed(kind, phase, time, splits), stands);
        // A single ray of the 27 that reached a shut core would already give 3 percent and fail. A
        // bare core may lose up to 8 of the 27.
        if (bare)
            EXPECT_GE(share, 70) << name << ": only legs may be in the way";
        else
            EXPECT_EQ(share, 0) << name;
    }
    // Its plates circle round the core, and stop some shots.
    int share = 0;
    // The eight moments run from 0 to 1.75 seconds and their shares are summed, hence the factor 8
    // in the limits: on average more than 30 and less than 90 percent.
    for (int moment = 0; moment < 8; ++moment)
        share += counting_shots(titan_posed(TitanKind::herald, idle, 0.25f * float(moment), 1),
                                ALL_AROUND);
    EXPECT_GT(share, 8 * 30);
    EXPECT_LT(share, 8 * 90);
}

// One foot at a time comes down where the fight looks for it, and stays there while the others
// walk.
TEST(Titans, FeetStandWhereTheyLand) {
    for (const TitanKind kind : {TitanKind::arch, TitanKind::pylon, TitanKind::forge}) {
        const Game game = titan_posed(kind, TitanPhase::walk, 0);
        const TitanForm form = titan_form(game, game.titan.list[0]);
        ASSERT_GE(form.form->walk_step_times.size(), form.form->foot_parts.size());
        for (const float landing : form.form->walk_step_times) {
            const Titan& titan = game.titan.list[0];
            const Vec3 foot = titan_falling_foot_point(titan, *form.form, *form.rig, landing);
            EXPECT_LT(std::abs(foot.y - titan.pos.y), 6) << int(kind) << " at " << landing;
            const float speed = form.form->stride_length / form.form->walk_len;
            // The body moves on over it.
            const Vec2 moved = heading_direction(titan.yaw) * (speed * 0.3f);
            const auto later = titan_foot_points_at(titan, *form.form, *form.rig, landing + 0.3f);
            // Which foot landed is not known here, so the nearest one counts. The start of 1000 is
            // far above the limit of 4, so an empty list fails.
            float nearest = 1000;
            for (const Vec3 point : later)
                nearest = std::min(nearest, length(ground(point) + moved - ground(foot)));
            EXPECT_LT(nearest, 4) << int(kind) << " at " << landing;
        }
    }
}

namespace {

// A marine who cannot die stands before a titan for a while.
struct Fight {
    bool phases[ENUM_SIZE<TitanPhase>]{};
    // One slot more than there are kinds: 0 stands for no volley, and a kind is stored as its
    // number plus 1, as attack_begin does.
    bool volleys[1 + ENUM_SIZE<VolleyKind>]{};
    int wounds = 0;
};
// Health is filled up before each step and looked at after it, so wounds counts the ticks that
// hurt, not single hits, and no wound carries over to the next tick.
Fight fight_on(Game& game, float seconds) {
    Fight fight;
    for (int tick = 0; tick < int(seconds * 60); ++tick) {
        game.players[0].health = 100;
        game_step(game, {}, {});
        const Titan& titan = game.titan.list[0];
        fight.phases[size_t(titan.phase)] = true;
        fight.volleys[titan.volley] = true;
        fight.wounds += game.players[0].health < 100;
    }
    return fight;
}

Game titan_arena(uint32_t sector, TitanKind kind) {
    Game game = game_new(0);
    Level level = level_build(sector);
    level.titans[0].kind = kind;
    sector_enter(game, std::move(level), false);
    game.machines.clear();
    return game;
}

// Reads the titan's present place and yaw, so call it after those are set, and again once the
// titan has walked. EYE_HEIGHT is added because pos is the marine's eye, not his feet.
void marine_put(Game& game, float distance) {
    const Titan& titan = game.titan.list[0];
    const Vec2 at = ground(titan.pos) + heading_direction(titan.yaw) * distance;
    game.players[0].pos = at_height(at, level_floor_at(game.level, at) + EYE_HEIGHT);
    game.players[0].state = IN_PLAY;
}

void core_hit(Game& game, int damage) {
    const Acting marine(game, {.marine = 0, .weapon = RAILGUN, .input_seq = 1});
    titan_take_damage(game, 0, true, game.titan.list[0].pos, {0, 1, 0}, damage);
}

}  // namespace

TEST(Titans, WakeWalkBurnAndFall) {
    const std::pair<uint32_t, TitanKind> arenas[] = {
        {92, TitanKind::arch   },
        {93, TitanKind::pylon  },
        {94, TitanKind::forge  },
        {95, TitanKind::bastion},
    };
    for (const auto& [sector, kind] : arenas) {
        Game game = titan_arena(sector, kind);
        const Titan& titan = game.titan.list[0];
        EXPECT_FALSE(titan.awake) << sector;
        marine_put(game, kind == TitanKind::arch ? 900 : 500);  // it cannot look down steeply
        const Vec3 before = titan.pos;
        const Fight fight = fight_on(game, 60);
        EXPECT_TRUE(titan.awake) << sector;
        EXPECT_GT(fight.wounds, 3) << sector;
        EXPECT_GT(titan.steps, 4) << sector;
        const bool fortress = kind == TitanKind::bastion;
        EXPECT_TRUE(fight.phases[size_t(fortress ? TitanPhase::salvo : TitanPhase::fire)])
            << sector;
        // One comparison for two rules: the walkers must end more than 50 units from where they
        // began, and the bastion must not.
        EXPECT_EQ(length(titan.pos - before) > 50, !fortress) << sector;
        // Slot 0 is set by ticks without a volley, so it takes a second slot to show that a volley
        // came.
        EXPECT_GT(std::ranges::count(fight.volleys, true), 1) << sector << " has volleys";

        // Armour holds, the core does not.
        titan_take_damage(game, 0, false, titan.pos, {0, 1, 0}, 99999);
        // Nobody shot at the titan during the fight, so its health is still full and any harm
        // through the armour would show.
        EXPECT_EQ(titan.health, titan.max_health);
        const size_t pickups = game.pickups.size();
        core_hit(game, titan.max_health / 2);
        EXPECT_GE(game.pickups.size(), pickups + 4) << "wounds pay";
        core_hit(game, titan.max_health);
        EXPECT_FALSE(titan.alive);
        EXPECT_TRUE(game.boss_down) << sector;
        EXPECT_EQ(game.stats.run.at(0).counters[MarineStats::boss_kills], 1) << sector;
        fight_on(game, 8);
        EXPECT_TRUE(titan.fallen) << sector;
    }
}

TEST(Titans, AreCalledImmuneOnlyByShotsWithoutAnyHarm) {
    struct Case {
        const char* shot;
        std::vector<bool> pellets;  // that strike the core
        bool immune;
    };
    const Case cases[] = {
        {"all on armour",  {false, false}, true },
        {"the last hurts", {false, true},  false},
        {"the first does", {true, false},  false},
    };
    for (const auto& [shot, pellets, immune] : cases) {
        Game game = titan_posed(TitanKind::arch, TitanPhase::walk, 2);
        game.clock = 1;
        const Acting marine(game, {.marine = 0, .weapon = SHOTGUN, .input_seq = 7});
        for (const bool core : pellets) titan_take_damage(game, 0, core, {}, {0, 1, 0}, 4);
        // The ping must be missing when either pellet reached the core, whichever came first:
        // {true, false} covers armour struck after the harm was done.
        EXPECT_EQ(std::ranges::any_of(game.events, is_loud_ping), immune) << shot;
    }
}

TEST(Titans, TheHeraldFightsInThreeForms) {
    using enum TitanPhase;
    Game game = titan_arena(92, TitanKind::herald);
    const Titan& titan = game.titan.list[0];
    // Checks both ways: each of the four attacks must turn up within the 60 seconds if it is
    // listed, and must not if it is left out.
    const auto fights_with = [&](std::initializer_list<TitanPhase> attacks) {
        marine_put(game, 600);
        const Fight fight = fight_on(game, 60);
        for (const TitanPhase phase : {charge, shockwave, slam, barrage})
            EXPECT_EQ(fight.phases[size_t(phase)], std::ranges::count(attacks, phase) > 0)
                << int(phase) << " after " << int(titan.splits) << " splits";
        EXPECT_GT(fight.wounds, 2) << int(titan.splits);
    };
    // The hit is far larger than the health, yet it must stop at the given share and begin the
    // next form. The second hit comes while the split still runs and must not kill; the 4 seconds
    // after it let the split end before the next fight.
    const auto splits_to = [&](int splits, float health) {
        core_hit(game, 99999);
        EXPECT_EQ(titan.splits, splits);
        EXPECT_EQ(titan.health, int(health * float(titan.max_health))) << "no hit goes further";
        core_hit(game, 99999);
        EXPECT_TRUE(titan.alive) << "it is safe while it splits";
        fight_on(game, 4);
    };
    fights_with({charge});
    EXPECT_FALSE(game.machines.empty()) << "it calls others";
    splits_to(1, 0.5f);
    fights_with({charge, shockwave});
    splits_to(2, 0.25f);
    const Vec3 before = titan.pos;
    fights_with({charge, slam, barrage});
    EXPECT_GT(length(titan.pos - before), 30) << "now it walks";
    core_hit(game, 99999);
    EXPECT_FALSE(titan.alive);
}

namespace {

// A volley, or else one of its other attacks: they take turns.
struct Attack {
    TitanKind kind;
    float distance;  // of the marine
    std::optional<VolleyKind> volley;
    uint8_t splits;  // of THE HERALD
    uint8_t turn;
};

// The titan stands there alone, about to attack a marine at that angle. Nothing when it does not
// see the place, or nobody can stand there.
bool attack_begin(Game& game, const Titan& fresh, const Attack& attack, float angle) {
    // Slot 0 gets a fresh copy of the titan, so nothing of the last attack is left over. The scene
    // is changed even when the answer is false, so the caller just tries the next angle.
    game.projectiles.clear();
    game.machines.clear();
    Titan& titan = game.titan.list[0] = fresh;
    titan.awake = true;
    titan.yaw = angle;
    titan.splits = attack.splits;
    titan.attacks = attack.turn;
    // 99 outlasts the 9 seconds that attack_hurts plays, so just the chosen attack starts: a
    // volley by its number, or one of the others by a cooldown of 0.
    titan.attack_cooldown = titan.volley_cooldown = titan.summon_timer = 99;
    if (attack.volley)
        titan.volley = uint8_t(size_t(*attack.volley) + 1);
    else
        titan.attack_cooldown = 0;
    marine_put(game, attack.distance);
    const Vec3 at = game.players[0].pos;
    const float height = titan_form(game, titan).form->rig_height;
    return world_circle_fits(game.level, ground(at), MARINE_RADIUS, at.y - EYE_HEIGHT, false) &&
           world_line_clear(game.level, raised(titan.pos, 0.8f * height), at);
}

// The marine is set back to his place before each tick, so he cannot be carried out of the way.
// Health is not filled up here: the caller sets it to 100, and the first loss, from whatever
// source, counts as a hit.
bool attack_hurts(Game& game) {
    const Vec3 place = game.players[0].pos;
    for (int tick = 0; tick < 9 * 60; ++tick) {
        game.players[0].pos = place;
        game_step(game, {}, {});
        if (game.players[0].health < 100) return true;
    }
    return false;
}

}  // namespace

// Where they stand in the campaign, and in their arenas.
TEST(Titans, EveryAttackHurtsWhoStandsInTheirSight) {
    using enum VolleyKind;
    const Attack attacks[] = {
        {TitanKind::arch,    250, bolts,   0, 0},
        {TitanKind::arch,    800, shells,  0, 0},
        {TitanKind::arch,    800, {},      0, 0},
        {TitanKind::pylon,   800, seekers, 0, 0},
        {TitanKind::pylon,   500, {},      0, 0},
        {TitanKind::forge,   600, shells,  0, 0},
        {TitanKind::forge,   200, stomp,   0, 0},
        {TitanKind::forge,   500, {},      0, 0},
        {TitanKind::bastion, 600, seekers, 0, 0},
        {TitanKind::bastion, 400, bolts,   0, 0},
        {TitanKind::bastion, 600, {},      0, 0},
        {TitanKind::herald,  600, {},      0, 0},
        {TitanKind::herald,  600, seekers, 1, 0},
        {TitanKind::herald,  600, {},      1, 0},
        {TitanKind::herald,  600, {},      2, 0},
        {TitanKind::herald,  600, {},      2, 1},
        {TitanKind::herald,  600, {},      2, 2},
    };
    size_t tried = 0;
    for (const uint32_t sector : {8, 10, 92, 93, 94, 95}) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        game.level.pylons.clear();  // that shield them
        game.level.meteors.reset();
        // A copy, because the body cuts the live list down to one titan and attack_begin
        // overwrites that slot. Walking the live list would lose the others.
        for (const Titan& titan : std::vector(game.titan.list)) {
            game.titan.list.resize(1);
            for (const Attack& attack : attacks) {
                if (attack.kind != titan.kind) continue;
                int seen = 0, hurt = 0;
                for (int side = 0; side < 8; ++side) {
                    game.players[0].health = 100;
                    if (!attack_begin(game, titan, attack, float(side) * TAU / 8)) continue;
                    ++seen;
                    hurt += attack_hurts(game);
                }
                tried += seen > 0;
                // One miss is allowed: if he is seen from all 8 sides, 7 must hurt. With seen at 0
                // this asks for -1 and passes, which is why tried is checked at the end.
                EXPECT_GE(hurt, seen - 1)
                    << TITAN_STATS[size_t(titan.kind)].id << " in sector " << sector << ": "
                    << (attack.volley ? int(*attack.volley) : -1) << " after " << int(attack.splits)
                    << " splits, turn " << int(attack.turn);
            }
        }
    }
    // The table has 3 rows for the arch, 2 for the pylon, 3 for the forge, 3 for the bastion and 6
    // for the herald. So 8 is 3 + 2 + 3, 6 is the herald's share, and 11 is 3 + 2 + 3 + 3. A new
    // row, or another titan in these sectors, changes the sum.
    EXPECT_EQ(tried, 8 + 6 + 11) << "of the march, of the plain, and of the arenas";
}
