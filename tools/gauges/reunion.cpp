/*
 * Plays a party through planned mishaps and measures how long it takes to be one game again. The
 * party is gathered and given a run, its seats are noted, and then either each line fails in turn
 * or a plan drawn from the seed is carried out by the clock. Both ends go through reunion_note,
 * which waits for a lasting reunion and then checks that nobody has lost the run. The Evening is
 * shared by all steps and collects the story on the way.
 */
#include "reunion.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>

#include "base/random.h"
#include "online_party.h"

namespace {

constexpr double LIMIT = 60;          // seconds
constexpr double LIMIT_IN_TURN = 15;  // for a line that was dead for a moment
constexpr double DELAY_IN_TURN = 0.075;
constexpr double STAY = 10;  // whoever is lost has been missed by then

struct Evening {
    // Optional, so that the lobby can end and begin again in the middle of the game. The port is
    // read once from the first lobby and kept for the next, so this field must stay before it.
    std::optional<LobbyServer> lobby{std::in_place, LobbyOptions{}};
    uint16_t port = lobby->port();
    OnlineParty party{};
    Instant start = instant_now();
    std::map<std::string, std::string> states{};  // by name, as last told
    std::map<std::string, uint8_t> seats{};       // by name, from the beginning
    Reunion reunion{};
};

void tell(Evening& evening, const std::string& what) {
    evening.reunion.story.push_back(
        fmt::format("{:5.1f} {}", seconds_between(evening.start, instant_now()), what));
}

void states_tell(Evening& evening) {
    for (const auto& marine : evening.party) {
        const std::string& name = marine->net.name;
        const std::string state =
            fmt::format("{}: {}, {} marines", name, session_state_name(marine->state()),
                        marine->game.players.size());
        // The exchange stores the new state and gives the old one, so only changes are told,
        // though this runs after every round.
        if (std::exchange(evening.states[name], state) != state) tell(evening, state);
    }
}

void play(Evening& evening, double seconds, const std::function<bool()>& done) {
    online_play_until(evening.party, seconds, [&] {
        states_tell(evening);
        return done();
    });
}

// Gives the seconds until the party became one game and stayed so. Any break starts the count
// afresh. The play lasts STAY longer than the limit, so with a limit of 60 a reunion at 58 can
// still prove itself until 68, while one at 63 is refused.
std::optional<double> reunion_wait(Evening& evening, double limit) {
    const Instant start = instant_now();
    std::optional<Instant> since;
    play(evening, limit + STAY, [&] {
        if (!online_is_one_game(evening.party)) {
            since.reset();
        } else if (!since) {
            since = instant_now();
        }
        return since && seconds_between(*since, instant_now()) > STAY;
    });
    if (!since || seconds_between(start, *since) > limit) return {};
    return seconds_between(start, *since);
}

// Goes through all marines instead of stopping at the first, so the story names everybody who lost
// something. A marine in another seat than at the beginning counts as a loser as well.
bool run_is_kept(Evening& evening) {
    size_t losers = 0;
    for (const auto& marine : evening.party) {
        std::string loss = online_run_loss(*marine);
        const uint8_t seat = marine->game.local_id;
        if (loss.empty() && seat != evening.seats[marine->net.name])
            loss = fmt::format("sits in seat {}", seat);
        if (loss.empty()) continue;
        tell(evening, marine->net.name + " " + loss);
        ++losers;
    }
    return losers == 0;
}

// False when somebody is missing for too long, or has lost something.
bool reunion_note(Evening& evening, double limit) {
    // The wait comes first, as the run can only be judged once the marines had time to get it
    // back. A loss turns even a quick reunion into none.
    auto seconds = reunion_wait(evening, limit);
    if (!run_is_kept(evening)) seconds.reset();
    evening.reunion.seconds.push_back(seconds);
    return seconds.has_value();
}

// --- Mishaps ---

void line_change(Evening& evening, const std::string& name,
                 const std::function<void(BadLine&)>& change) {
    // Does nothing when the marine of that name has been killed and is not back yet.
    for (const auto& marine : evening.party)
        if (marine->net.name == name) change(marine->line);
}

size_t guests_of(const OnlineMarine& marine) {
    const NetHost* host = net_host(marine.net);
    return host ? host->peers.size() : 0;
}

// Whoever has the most guests, or the fewest. Gives the name.
std::string marine_kill(Evening& evening, bool is_host) {
    // Only a host has guests, so the fewest is 0 and belongs to a guest or to somebody between
    // games.
    const auto [guest, host] = std::ranges::minmax_element(
        evening.party, {}, [](const auto& marine) { return guests_of(*marine); });
    const auto killed = is_host ? host : guest;
    // A copy, because erasing the marine destroys the name too.
    const std::string name = (*killed)->net.name;
    tell(evening, name + " is killed");
    (*killed)->line.fail();
    evening.party.erase(killed);
    return name;
}

using Draw = std::function<double(double, double)>;

// One line at a time: the next fails only after the party has come together again. The first
// reunion that fails ends the series, so there can be fewer results than marines.
void lines_fail_in_turn(Evening& evening, const Draw& between) {
    for (const auto& marine : evening.party) {
        const double dead = between(8, 12);
        tell(evening, fmt::format("the line of {} is dead for {:.1f} s", marine->net.name, dead));
        marine->line.fail();
        play(evening, dead, [] { return false; });
        marine->line.mend(false);
        if (!reunion_note(evening, LIMIT_IN_TURN)) return;
    }
}

}  // namespace

Reunion reunion_play(const Mishaps& mishaps, uint32_t seed) {
    Evening evening;
    evening.party = online_party_new(*evening.lobby, mishaps.friends,
                                     mishaps.fails_in_turn ? DELAY_IN_TURN : 0);
    if (evening.party.empty()) return {{std::nullopt}, {"they do not find each other"}};
    online_run_begin(evening.party);
    for (const auto& marine : evening.party)
        evening.seats[marine->net.name] = marine->game.local_id;
    // The clock begins anew here, so the plan's times do not include gathering the party.
    evening.start = instant_now();
    // The last bit is set so that the state is not zero, even for seed 0.
    uint32_t random = seed * 2654435761u | 1;
    const auto between = [&](double low, double high) {
        return low + (high - low) * double(random_unit(random));
    };
    if (mishaps.fails_in_turn) {
        lines_fail_in_turn(evening, between);
        return std::move(evening.reunion);
    }

    // Sorted by time, whatever the order of adding. Everything is drawn before the first mishap
    // happens, so the pace of the real-time play cannot change the draws.
    std::multimap<double, std::function<void()>> plan;  // by seconds from now
    for (int i = 0; i < mishaps.dead_lines; ++i) {
        const std::string name = evening.party[random_bits(random) % mishaps.friends]->net.name;
        const bool loses_connections = random_bits(random) % 2 == 0;
        const double at = between(0, 10);
        plan.emplace(at, [&evening, name] {
            tell(evening, "the line of " + name + " is dead");
            line_change(evening, name, [](BadLine& line) { line.fail(); });
        });
        // Counted from the failure: dead at 4 and drawn 20 means back at 24.
        plan.emplace(at + between(5, 30), [&evening, name, loses_connections] {
            tell(evening, "the line of " + name + " is back");
            line_change(evening, name, [&](BadLine& line) { line.mend(loses_connections); });
        });
    }
    for (const bool is_host : {true, false}) {
        if (!(is_host ? mishaps.kills_host : mishaps.kills_guest)) continue;
        // Who is killed is known only when it happens, so both steps share this text: the first
        // fills it, the second reads it.
        const auto name = std::make_shared<std::string>();
        const double at = between(0, 10);
        plan.emplace(at, [&evening, name, is_host] { *name = marine_kill(evening, is_host); });
        // Drawn even when host_away is given, so the draws after it stay the same for a seed.
        const double pause = between(2, 15);
        plan.emplace(at + (is_host ? mishaps.host_away.value_or(pause) : pause), [&evening, name] {
            tell(evening, *name + " starts again");
            evening.party.push_back(std::make_unique<OnlineMarine>(evening.port, *name));
        });
    }
    if (mishaps.restarts_lobby) {
        const double at = between(0, 10);
        plan.emplace(at, [&] {
            tell(evening, "the lobby ends");
            evening.lobby.reset();
        });
        plan.emplace(at + between(0, 10), [&] {
            tell(evening, "the lobby is back");
            // The same port, since the marines still hold the address from their beginning.
            evening.lobby.emplace(LobbyOptions{.port = evening.port});
        });
    }
    for (const auto& [at, happen] : plan) {
        // If the moment has already passed, the seconds are negative and the mishap happens at
        // once.
        play(evening, at - seconds_between(evening.start, instant_now()), [] { return false; });
        happen();
    }
    // Counts from the last mishap, as the plan is through by now.
    reunion_note(evening, LIMIT);
    return std::move(evening.reunion);
}
