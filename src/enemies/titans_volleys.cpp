/*
 * Runs the volleys of titans: choice, warning, shots and rest. titan_volley_step advances the
 * clock of one titan and changes nothing in the game itself; it reports due shots as events that
 * carry a number and a kind. titan_volley_shot makes projectiles or a stomp from such a number and
 * kind, and titan_volley_lines draws the warning while the windup lasts. In the titan, volley is 0
 * for none and otherwise the kind plus one. Spread comes from the titan id and shot number, not
 * from chance.
 */
#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/tables.h"
#include "base/trig.h"
#include "enemies/titan_fight.h"
#include "game/combat.h"
#include "game/game_events.h"
#include "game/player.h"
#include "levels/world.h"

// What titans fire between their main attacks.

namespace {

struct VolleyRow {
    VolleyKind kind;
    float windup;    // seconds before the first shot
    float spacing;   // between two shots
    float span;      // from the first shot to the end
    float cooldown;  // before another volley
    bool warns;      // with lines of light
};
// Rows must stand in the order of the kinds, as volley_of finds them by number. Spacing and span
// set the count of shots: bolts have 22, from 0 to 1.47 seconds, seekers 5, and a stomp 1, because
// its spacing is longer than its span.
constexpr auto VOLLEYS = std::to_array<VolleyRow>({
    {VolleyKind::bolts,   1,    0.07f, 1.5f, 7,  true },
    {VolleyKind::shells,  0.3f, 0.3f,  1.2f, 10, false},
    {VolleyKind::seekers, 0.6f, 0.25f, 1,    9,  false},
    {VolleyKind::stomp,   0.9f, 10,    0.1f, 6,  true },
});
static_assert(table_is_complete(VOLLEYS, &VolleyRow::kind));

// Shared by the choice of the stomp, its blast and its warning ring, so that the ring shows the
// true reach.
constexpr float STOMP_REACH = 300;

// THE HERALD has none but between its two splits.
std::span<const VolleyKind> volley_pattern(const Titan& titan) {
    // Static, because the span returned points to it after the call is over.
    static constexpr VolleyKind SPLIT[] = {VolleyKind::seekers};
    if (titan.kind == TitanKind::herald && titan.splits == 1) return SPLIT;
    return TITAN_STATS[size_t(titan.kind)].pattern;
}

bool volley_reaches(const Titan& titan, const TitanForm& form, VolleyKind volley, Vec2 target) {
    const float distance = length(target - ground(titan.pos));
    // At a distance of 400 seekers and most bolts are possible, but shells are too near and a
    // stomp too far.
    switch (volley) {
        case VolleyKind::bolts: {
            if (titan.kind != TitanKind::arch) return distance < 650;
            // They rain from its belly.
            const auto pose = titan_pose_clips(titan, *form.form, *form.rig);
            // Poses the titan anew, so the form must have a rig here.
            return length(target - ground(titan_core_point(titan, *form.form, pose))) < 330;
        }
        case VolleyKind::shells:
            return distance > 450;
        case VolleyKind::seekers:
            return titan.kind != TitanKind::bastion || distance > 300;
        case VolleyKind::stomp:
            return distance < STOMP_REACH;
    }
    return false;
}

void volley_begin(Titan& titan, const TitanForm& form, Vec2 target) {
    const auto pattern = volley_pattern(titan);
    for (size_t i = 0; i < pattern.size(); ++i) {
        // Starts where the last choice left off and goes round once: in a pattern of three from
        // place 2 it tries 2, 0, 1. The remainder also covers a place left over from a longer
        // pattern. If nothing reaches, the titan is unchanged and can try again on the next tick.
        const size_t at = (titan.pattern_at + i) % pattern.size();
        if (!volley_reaches(titan, form, pattern[at], target)) continue;
        titan.volley = uint8_t(size_t(pattern[at]) + 1);
        titan.volley_clock = 0;
        titan.pattern_at = (at + 1) % pattern.size();
        return;
    }
}

const VolleyRow& volley_of(const Titan& titan) {
    // There must be a volley: 0 would index before the table.
    return VOLLEYS[titan.volley - 1];
}

// The one it fights, else the first that lives.
const Player* aimed_marine(const Game& game, const Titan& titan) {
    const auto target = std::ranges::find_if(game.players, [&](const Player& marine) {
        return marine.alive && marine.id == titan.target;
    });
    if (target != game.players.end()) return &*target;
    // The target may have died since it was chosen. Null means nobody lives, and callers then do
    // nothing.
    const auto living = std::ranges::find(game.players, true, &Player::alive);
    return living == game.players.end() ? nullptr : &*living;
}

Vec2 around(Vec2 middle, float angle, float distance) {
    return middle + heading_direction(angle) * distance;
}

void bolt_fire(Game& game, const Titan& titan, Vec3 muzzle, const Player& marine, uint8_t shot) {
    // Between 30 and 70 from the marine; the first shot lands at 50. With the angle moving on by
    // 0.55 a shot, the bolts wander round the marine instead of hitting the same place.
    const float spread = (0.5f * sine(0.37f * float(shot)) + 0.5f) * 40 + 30;
    const Vec2 at = around(ground(marine.pos), float(titan.id) + 0.55f * float(shot), spread);
    const Vec3 way = at_height(at, marine_feet(marine).y + 10) - muzzle;
    game.projectiles.push_back({
        .pos = muzzle,
        .dir = length(way) > 1e-6f ? unit_vector(way) : Vec3{0, 1, 0},
        .life = 5,
        .type = ProjectileType::bullet
    });
}

void seeker_fire(Game& game, const Titan& titan, Vec3 muzzle, uint8_t shot) {
    // Even shots leave to one side and odd ones to the other, half a radian off its heading, and
    // all of them climb at first.
    const Vec2 aside = heading_direction(titan.yaw + (shot % 2 ? -0.5f : 0.5f));
    game.projectiles.push_back({.pos = muzzle,
                                .dir = unit_vector(at_height(aside, 0.7f)),
                                .life = 6,
                                .damage = 8,
                                .target_id = titan.target,
                                .type = ProjectileType::seeker});
}

void stomp(Game& game, Vec3 foot) {
    explosion_apply_damage(game, foot,
                           {
                               .marine_amount = 30,
                               .radius = STOMP_REACH,
                               .gain = 2,
                               .event_kind = EventKind::siege_blast
    },
                           ImpactPoint{foot, {0, 1, 0}});
    particles_burst(game, raised(foot, 4), 24, 0x3A3430, 300, 3);
}

void line_push(Game& game, size_t index, Vec3 from, Vec3 to, float strength) {
    game.beams.push_back({.start = from,
                          .end = to,
                          .strength = strength,
                          .style = BeamStyle::sight,
                          .hostile = true,
                          .owner = uint8_t(FIRST_TITAN_BAR + index)});
}

Vec3 titan_volley_muzzle(const Game& game, size_t index, VolleyKind volley, Vec2 target) {
    const Titan& titan = game.titan.list[index];
    const auto& poses = game.titan.poses;
    const TitanForm form = titan_form(game, titan);
    // Before the titan has a pose, shots come from a fixed height above it.
    if (!form.rig || index >= poses.size() || poses[index].empty()) return raised(titan.pos, 200);
    const Vec3 core = titan_core_point(titan, *form.form, poses[index]);
    const float height = form.form->rig_height;
    switch (volley) {
        case VolleyKind::bolts: {
            if (titan.kind != TitanKind::bastion) return raised(core, -10);
            const auto feet = titan_part_world_points(titan, form.form->foot_parts, poses[index],
                                                      form.rig->part_centres);
            const auto distance = [&](Vec3 foot) { return length(ground(foot) - target); };
            // The bolts of the bastion come from above the foot nearest to the target, or from the
            // core if there are no feet.
            return feet.empty() ? core : raised(std::ranges::min(feet, {}, distance), 90);
        }
        case VolleyKind::shells:
            // Given in the titan's own space, so it turns with the titan. The points straight
            // above its position need no turn.
            if (titan.kind == TitanKind::forge) return titan_world_point(titan, {-55, height, 0});
            return raised(titan.pos, height + 4);
        case VolleyKind::seekers:
            if (titan.kind == TitanKind::pylon) return raised(titan.pos, height - 30);
            return raised(core, 90);
        case VolleyKind::stomp:
            return raised(titan.pos, 4);
    }
    return core;
}

void volley_lines_push(Game& game, size_t index) {
    const Titan& titan = game.titan.list[index];
    const Player* const marine = aimed_marine(game, titan);
    if (!titan.alive || titan.volley == 0 || !marine) return;
    const VolleyRow& volley = volley_of(titan);
    // The lines end with the windup, when the first shot is due.
    if (!volley.warns || titan.volley_clock >= volley.windup) return;
    // Grows from 0.15 to 0.5 over the windup, so the lines brighten as the shot comes near.
    const float strength = 0.15f + 0.35f * std::min(titan.volley_clock / volley.windup, 1.0f);
    const float turn = 0.8f * titan.volley_clock;
    const Vec2 target = ground(marine->pos);
    const Vec3 muzzle = titan_volley_muzzle(game, index, volley.kind, target);
    const auto on_floor = [&](Vec2 at) {
        return at_height(at, level_floor_at(game.level, at) + 2);
    };
    if (volley.kind == VolleyKind::stomp) {
        const auto corner = [&](int i) {
            const float angle = float(i) * TAU / 12 + 0.3f * turn;
            return on_floor(around(ground(muzzle), angle, STOMP_REACH));
        };
        // Corner 12 is a full turn from corner 0, so the last line closes the ring.
        for (int i = 0; i < 12; ++i) line_push(game, index, corner(i), corner(i + 1), strength);
    } else if (titan.kind == TitanKind::arch) {
        // The circle of 70 about the marine is the widest spread in bolt_fire.
        for (int i = 0; i < 6; ++i)
            line_push(game, index, muzzle, on_floor(around(target, float(i) * TAU / 6 + turn, 70)),
                      strength);
    } else {
        line_push(game, index, muzzle, raised(marine->pos, -18), strength);
    }
}

}  // namespace

void titan_volley_step(const TitanTurn& turn, float rest, std::vector<FightEvent>& events) {
    Titan& titan = turn.titan;
    if (titan.volley == 0) {
        // The rest runs down only between volleys. It goes on below zero while the titan is busy
        // or sees nobody, so a volley can start as soon as it is free.
        titan.volley_cooldown -= TICK;
        const bool is_free = titan.phase == TitanPhase::idle || titan.phase == TitanPhase::walk;
        // A titan that sees must have a target, since it is read without a check.
        if (turn.sees && is_free && titan.volley_cooldown <= 0)
            volley_begin(titan, turn.form, ground(turn.target->pos));
        return;
    }
    const VolleyRow& volley = volley_of(titan);
    // Time since the first shot was due, negative during the windup.
    const float before = titan.volley_clock - volley.windup;
    titan.volley_clock += TICK;
    const float now = titan.volley_clock - volley.windup;
    // Reports the shots that came due in this tick. For bolts from 0.13 to 0.15 seconds it starts
    // at int(0.13 / 0.07) + 1 = 2, and 2 * 0.07 = 0.14 is due, while 0.21 is not. A tick longer
    // than the spacing reports several.
    for (int i = before < 0 ? 0 : int(before / volley.spacing) + 1;
         float(i) * volley.spacing <= std::min(now, volley.span); ++i) {
        // Counted at the first shot, so a volley broken off in its windup does not count.
        if (i == 0) ++titan.volleys;
        events.push_back(
            {.kind = FightEventKind::volley_shot, .index = uint8_t(i), .volley = volley.kind});
    }
    if (now < volley.span) return;
    titan.volley = 0;
    titan.volley_clock = 0;
    // A rest of 0.5 turns the 7 seconds after bolts into 3.5.
    titan.volley_cooldown = volley.cooldown * rest;
}

void titan_volley_shot(Game& game, size_t index, uint8_t shot, VolleyKind volley) {
    const Titan& titan = game.titan.list[index];
    // Looked up at each shot, so the aim follows the marine and moves to another if that one dies
    // during the volley.
    const Player* const marine = aimed_marine(game, titan);
    if (!marine) return;
    const Vec2 target = ground(marine->pos);
    const Vec3 muzzle = titan_volley_muzzle(game, index, volley, target);
    switch (volley) {
        case VolleyKind::bolts:
            bolt_fire(game, titan, muzzle, *marine, shot);
            break;
        case VolleyKind::shells:  // the first on the marine, the others round it
            // Later shells fall 150 from the marine, a quarter turn apart, which leaves gaps to
            // run through.
            titan_drop_shell(
                game,
                shot == 0 ? target : around(target, float(titan.id) + float(shot) * PI / 2, 150));
            break;
        case VolleyKind::seekers:
            seeker_fire(game, titan, muzzle, shot);
            break;
        case VolleyKind::stomp:
            // Leaves before the muzzle flash that the other kinds share.
            return stomp(game, muzzle);
    }
    game_append_event(game, EventClass::flash, EventKind::attack_flash, raised(muzzle, 6),
                      {0, 1, 0}, 1.4f, 0.25f);
}

void titan_volley_lines(Game& game) {
    for (size_t i = 0; i < game.titan.list.size(); ++i) volley_lines_push(game, i);
}

void titan_drop_shell(Game& game, Vec2 at) {
    const Cell cell = world_cell_at(at);
    // A shell meant for a blocked or wet cell is left out, not moved, so a volley may drop fewer
    // than it has shots.
    if (!world_cell_is_free(game.level, cell) || world_cell_is_wet(game.level, cell)) return;
    const float floor = world_floor_at(game.level, cell);
    const float height = sky_shot_start(game.level, at);
    // The wait and the fall together last as long as the warning: if that were 2 seconds, a fall
    // of 600 at speed 400 takes 1.5 and waits 0.5. A fall longer than the warning starts at once.
    const float speed = shot_row(ProjectileType::falling_shell).speed;
    game.projectiles.push_back({
        .pos = at_height(at, height),
        .dir = Vec3{0, -1, 0},
        .life = 2.3f,
        .fall_delay = std::max(SKY_SHOT_WARNING - (height - floor) / speed, 0.0f),
        .type = ProjectileType::falling_shell
    });
}
