/*
 * Plays a party of two over a simulated line and measures how evenly each side sees things move
 * that the other side plays. Where a thing is played, thing_note keeps its true speeds; on the
 * other side, thing_see compares each step between two pictures with the step that this speed
 * would give. Both meet in one Watched for each number, and the results are summed up by sort of
 * thing in PartyEvenness.
 */
#include "evenness.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <map>
#include <optional>
#include <utility>

#include "base/trig.h"
#include "enemies/enemies.h"
#include "game/sectors.h"
#include "gfx/gfx_between.h"
#include "levels/world.h"

namespace {

constexpr uint32_t ARENA = 90;
constexpr size_t STEADY = 12;  // pictures in which a thing must not have changed its speed

// Things by number: machines have 1 to 255.
constexpr uint32_t SHOT = 1000;
constexpr uint32_t HOST = 2000;
// A marine's number is HOST plus its id, so this is the marine with id 1.
constexpr uint32_t GUEST = 2001;

struct Watched {
    Vec3 pos{};  // where it is played, at that time
    float clock = 0;
    std::deque<float> speeds{};  // units a second, in the last pictures
    std::optional<Vec3> seen{};  // in the other's last picture
};

// Everything that moves, with its number.
void each_thing(const Game& game, auto call) {
    for (const Player& marine : game.players) call(HOST + marine.id, marine.pos);
    for (const Machine& machine : game.machines) call(machine.id, machine.pos);
    // All shots share one number, so with two in flight their places would be mixed up.
    if (game.projectiles.size() == 1) call(SHOT, game.projectiles[0].pos);
}

Game arena_new() {
    Game game = game_new(0);
    sector_enter(game, level_build(ARENA), true);
    game.machines.resize(1);
    return game;
}

// Before each tick of the host: a machine runs in a circle, and shots fly across, one at a time.
void arena_step(Game& game) {
    Machine& machine = game.machines[0];
    // The clock serves as the angle: one radian a second at a radius of 200 makes 200 units a
    // second, far above the least speed that thing_see accepts.
    const Vec2 place = cell_centre({36, 28}) + heading_direction(game.clock) * 200;
    machine.pos = at_height(place, machine.pos.y);
    // Set again before each tick, so that a hit in the last one cannot end the run.
    machine.alive = machine.waits = true;
    const Vec3 start = at_height(cell_centre({10, 12}), machine.pos.y + 60);
    if (game.projectiles.empty())
        game.projectiles.push_back({
            .pos = start, .dir = {1, 0, 0},
                 .life = 5
        });
}

void thing_note(Watched& thing, Vec3 pos, float clock) {
    // The exchanges store the new clock and place even if no time has passed. Ten units in 0.05 s
    // are noted as 200 a second; a picture without a new tick adds no speed.
    const float seconds = clock - std::exchange(thing.clock, clock);
    const float way = length(pos - std::exchange(thing.pos, pos));
    if (seconds <= 0) return;
    thing.speeds.push_back(way / seconds);
    if (thing.speeds.size() > STEADY) thing.speeds.pop_front();
}

void thing_see(Watched& thing, Vec3 pos, double seconds, Evenness& seen) {
    // The place is stored before any return, so that the next step is always measured from the
    // picture just before it.
    const auto before = std::exchange(thing.seen, pos);
    if (!before || thing.speeds.size() < STEADY) return;
    const auto [slowest, fastest] = std::ranges::minmax(thing.speeds);
    // Slow or unsteady things are left out: speeds from 190 to 200 pass, from 170 to 200 they
    // don't.
    if (slowest < 20 || slowest < 0.9f * fastest) return;
    // 1 is the right way. At 200 units a second and 1/50 s a thing should go 4 units; if it is
    // seen to go 0.5, the share is 0.125, which counts as still and adds about 0.77 to the
    // variance.
    const double share = double(length(pos - *before)) / (double(fastest) * seconds);
    if (share > 10) return;  // the next shot
    ++seen.pictures;
    seen.still += share < 0.25;
    seen.variance += (share - 1) * (share - 1);
}

Evenness& evenness_of(PartyEvenness& party, uint32_t number) {
    if (number == HOST) return party.host;
    if (number == GUEST) return party.guest;
    return number == SHOT ? party.shots : party.machines;
}

}  // namespace

double still_share(const Evenness& seen) {
    return double(seen.still) / seen.pictures;
}

double wobble(const Evenness& seen) {
    // The root of the mean square distance from 1, not from the mean share, so a thing that is
    // evenly too slow also wobbles.
    return std::sqrt(seen.variance / seen.pictures);
}

PartyEvenness party_evenness(const PartyFrames& frames, const LineQuality& line) {
    NetParty party = net_party_new(arena_new(), line);
    PartyMember& host = *party.members[0];
    host.frames = frames.host;
    net_party_join(party, "ANN").frames = frames.guest;
    const auto keys = [&](const PartyMember& member) {  // they run in circles
        if (&member == &host) arena_step(host.game);
        return LocalInput{.forward = 1, .yaw_change = 0.05f, .fire = member.game.clock < 1};
    };
    while (host.game.players.size() < 2) net_party_frame(party, keys);
    for (Player& marine : host.game.players)  // out of each other's way
        marine.pos = at_height(cell_centre({30, 22 + 11 * marine.id}), marine.pos.y);
    PartyEvenness evenness;
    std::map<uint32_t, Watched> things;
    const Instant start = party.now;
    while (seconds_between(start, party.now) < 7) {
        PartyMember& member = net_party_frame(party, keys);
        const bool is_host = &member == &host;
        // The guest's own marine is played at the guest, everything else at the host. Each number
        // is noted on one side and judged on the other.
        const auto is_played = [&](uint32_t number) { return is_host == (number != GUEST); };
        each_thing(member.game, [&](uint32_t number, Vec3 pos) {
            if (is_played(number)) thing_note(things[number], pos, member.game.clock);
        });
        // The picture times repeat in turn: with six of them, the seventh picture takes the first
        // again.
        const double seconds = member.frames[(member.pictures - 1) % member.frames.size()];
        game_shown_between(member.game, member.tick_blend, [&](const Game& shown) {
            each_thing(shown, [&](uint32_t number, Vec3 pos) {
                // Speeds are noted from the start, but the first three seconds aren't judged,
                // which leaves four.
                if (is_played(number) || seconds_between(start, party.now) < 3) return;
                thing_see(things[number], pos, seconds, evenness_of(evenness, number));
            });
        });
    }
    return evenness;
}
