/*
 * Runs several marines in one process, each with its own game, net and line, and checks what they
 * share. online_play_until is the motor: it steps every marine in turn and then asks a condition,
 * so nothing moves while no one calls it. A party is gathered first, then given a run with known
 * weapons, kills and scores, and later each marine's own copy of the game is compared with those.
 * The host's slot is the first one only until that host is lost.
 */
#include "online_party.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <map>
#include <thread>

#include "game/scores.h"
#include "game/sectors.h"
#include "net/predict.h"

namespace {

constexpr std::array NAMES{"ANNA", "BERT", "CARL", "DORA"};
constexpr uint32_t KILLS = 41;  // of the run so far
constexpr uint32_t SECTOR = 3;  // that it has reached

// Walks about and shoots.
LocalInput fighter_keys(const Game& game) {
    // The sign of the sine changes about every 3.14 on the game's clock, so the marine walks as
    // long back as forth.
    const float way = std::sin(game.clock) > 0 ? 1.0f : -1.0f;
    return {.forward = way, .yaw_change = 0.03f, .fire = true};
}

void frame(OnlineMarine& marine) {
    const Instant now = instant_now();
    // The net comes first, so that the step below works with what has just arrived. The sending
    // comes last, since it passes on the result of this step.
    net_tick(marine.net, marine.game, now, TICK);
    PlayerInput input{.weapon = 1, .present = true};
    const LocalInput keys = fighter_keys(marine.game);
    // A guest only predicts its own marine. Any other steps the whole game, with the guests'
    // inputs if it hosts and with none if it is still alone.
    if (net_is_guest(marine.net)) {
        input = predict_step(marine.game, keys);
    } else {
        std::vector<TaggedInput> inputs;
        if (NetHost* host = net_host(marine.net)) inputs = host_take_tick_inputs(host->peers);
        game_step(marine.game, keys, inputs);
    }
    net_send_step(marine.net, marine.game, input, now);
}

// A dead machine counts as 0, so one that comes back to life later shows up as healed.
std::map<uint32_t, float> machine_healths(const Game& game) {
    std::map<uint32_t, float> healths;
    for (const Machine& machine : game.machines)
        healths[machine.id] = machine.alive ? float(machine.health) : 0;
    return healths;
}

// Compares by id and tells only the first healed machine. Those that were not there before are
// passed over, as they have no earlier health.
std::string healed_machine(const std::map<uint32_t, float>& before, const Game& after) {
    for (const auto& [id, health] : machine_healths(after)) {
        const auto known = before.find(id);
        if (known != before.end() && health > known->second)
            return fmt::format("machine {} is healed from {} to {}; ", id, known->second, health);
    }
    return {};
}

// Everybody's begin with another digit, whoever they shoot later.
uint32_t kills_begun(const std::string& name) {
    // ANNA begins with 1000, BERT with 2000, DORA with 4000. The thousands thus tell whose score
    // it is, as long as fewer than 1000 kills are added.
    return 1000 * uint32_t(1 + std::ranges::find(NAMES, name) - NAMES.begin());
}

}  // namespace

OnlineMarine::OnlineMarine(uint16_t lobby, const std::string& name, double delay)
    : line(lobby, delay) {
    net.name = name;
    net.build = "test";
    net.session = online_session_new({line.address()}, name, net.build, true);
}

bool online_play_until(const OnlineParty& party, double seconds,
                       const std::function<bool()>& done) {
    // The condition is asked after each round, never before the first. With zero or negative
    // seconds nobody plays and the answer is false.
    const Instant end = instant_after(instant_now(), seconds);
    while (instant_now() < end) {
        for (const auto& marine : party) frame(*marine);
        if (done()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(16));
    }
    return false;
}

OnlineParty online_party_new(const LobbyServer& lobby, size_t marines, double delay) {
    OnlineParty party;
    // The first must be hosting before the others are made, so that there is a game for them to
    // join.
    party.push_back(std::make_unique<OnlineMarine>(lobby.port(), NAMES[0], delay));
    const auto hosts = [&] { return party[0]->state() == SessionState::hosting; };
    if (!online_play_until(party, 20, hosts)) return {};
    // Each takes the next of the NAMES, so there can be no more marines than the four names.
    while (party.size() < marines)
        party.push_back(std::make_unique<OnlineMarine>(lobby.port(), NAMES[party.size()], delay));
    const auto is_full = [&] {
        return std::ranges::all_of(
            party, [&](const auto& marine) { return marine->game.players.size() == marines; });
    };
    return online_play_until(party, 40, is_full) ? std::move(party) : OnlineParty{};
}

// Counting the players too rules out split games: if four marines make two games of two, there are
// two hosts, and each sees 2 players instead of 4.
bool online_is_one_game(const OnlineParty& party) {
    const auto plays_as = [&](SessionState state) {
        return size_t(std::ranges::count_if(party, [&](const auto& marine) {
            return marine->state() == state && marine->game.players.size() == party.size();
        }));
    };
    return plays_as(SessionState::hosting) == 1 &&
           plays_as(SessionState::client) == party.size() - 1;
}

void online_run_begin(const OnlineParty& party) {
    // Everything is changed in the host's game alone. The guests must learn of it over their
    // lines, which the wait at the end gives them up to ten seconds for.
    Game& game = party[0]->game;
    for (Player& marine : game.players) marine.gear.owned = ALL_WEAPONS;
    sector_enter(game, level_build(SECTOR), true);
    game.run.kills = KILLS;
    for (const auto& marine : party)
        for (uint32_t i = 0; i < kills_begun(marine->net.name); ++i)
            stats_add_counter(game, marine->game.local_id, MarineStats::kills);
    online_play_until(party, 10, [&] {
        return std::ranges::all_of(
            party, [](const auto& marine) { return online_run_loss(*marine).empty(); });
    });
}

// Looks at the marine's own copy of the game and names the first thing that is missing, so an
// empty text means that all the checks have passed.
std::string online_run_loss(const OnlineMarine& marine) {
    const Game& game = marine.game;
    if (game.level.index != SECTOR) return fmt::format("is in sector {}", game.level.index);
    if (game.run.kills < KILLS) return "misses what all have shot";
    const Player* own = local_marine(game);
    if (!own || own->gear.owned != ALL_WEAPONS) return "has lost its weapons";
    const auto scores = std::ranges::find(game.stats.run, own->id, &MarineStats::id);
    const uint32_t kills =
        scores == game.stats.run.end() ? 0 : scores->counters[MarineStats::kills];
    // Only the thousands count: BERT with 2017 kills still has his score, with 17 he has lost it.
    if (kills / 1000 != kills_begun(marine.net.name) / 1000)
        return fmt::format("has {} kills", kills);
    return {};
}

// Needs at least two marines, or nobody is left to take over. Each gets 7 slugs plus its id, so a
// mixed-up seat shows in the ammunition.
std::string online_lost_host_check(size_t marines, double after) {
    const LobbyServer lobby({});
    OnlineParty party = online_party_new(lobby, marines);
    if (party.empty()) return "they do not find each other";
    for (Player& marine : party[0]->game.players) marine.gear.ammo[SLUGS] = 7 + marine.id;
    party[0]->game.run.kills = KILLS;
    online_play_until(party, 10, [&] {
        return std::ranges::all_of(party, [](const auto& marine) {
            const Player* own = local_marine(marine->game);
            return own && own->gear.ammo[SLUGS] == 7 + own->id && marine->game.run.kills >= KILLS;
        });
    });
    online_play_until(party, after, [] { return false; });

    // The map is sorted by seat, so its first entry, once the host is out, is the lowest seat
    // left. That one is expected to become the host.
    std::map<uint8_t, OnlineMarine*> seats;
    for (const auto& marine : party) seats[marine->game.local_id] = marine.get();
    seats.erase(party[0]->game.local_id);
    OnlineMarine& heir = *seats.begin()->second;
    // Taken from the heir's own copy before the host is gone, since that copy is what the game
    // goes on from.
    const auto healths = machine_healths(heir.game);
    // The line must fail before the marine is destroyed, or its end could still reach the others.
    party[0]->line.fail();
    party.erase(party.begin());

    const auto goes_on = [&] {
        return heir.state() == SessionState::hosting &&
               std::ranges::all_of(party, [&](const auto& marine) {
                   return marine->game.players.size() == party.size() &&
                          (marine.get() == &heir || marine->state() == SessionState::client);
               });
    };
    if (!online_play_until(party, 60, goes_on))
        return fmt::format("the game does not go on: {} marines, the heir is {}",
                           heir.game.players.size(), session_state_name(heir.state()));
    std::string lost = healed_machine(healths, heir.game);
    if (heir.game.run.kills < KILLS) lost += "the scores begin anew; ";
    for (const auto& [seat, marine] : seats) {
        // The slugs are compared only for a living marine; a dead one just has to be in its seat.
        const auto own = std::ranges::find(heir.game.players, seat, &Player::id);
        if (marine->game.local_id != seat || own == heir.game.players.end() ||
            (own->alive && own->gear.ammo[SLUGS] != 7 + seat))
            lost += fmt::format("seat {} has lost its marine; ", seat);
    }
    return lost;
}
