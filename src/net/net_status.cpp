/*
 * Puts the state of the game and its network into words: a notice for the player and a status line
 * for the console. The status line is joined from small helpers, each of which writes one value or
 * group, mostly with "-" where there is nothing to tell, so that the keys keep their places.
 * Everything is read and nothing changed, so both can be called at any moment between frames.
 */
#include "net/net_status.h"

#include <fmt/format.h>

#include <array>
#include <numeric>
#include <string_view>

#include "base/hashes.h"

namespace {

std::string list_text(const auto& entries, auto text_of) {
    std::string text;
    for (const auto& entry : entries) {
        const std::string piece = text_of(entry);
        // Empty pieces leave no stray comma: "ANN", "" and "BOB" become "ANN,BOB". A filter can
        // thus return "" for what it leaves out, as the list of arriving marines does.
        if (piece.empty()) continue;
        if (!text.empty()) text += ',';
        text += piece;
    }
    return text.empty() ? "-" : text;
}

std::string_view role_name(const Net& net) {
    // The order has to be that of the alternatives of net.role, whose index picks the name.
    constexpr auto NAMES = std::to_array<std::string_view>({"solo", "host", "client", "between"});
    return NAMES[net.role.index()];
}

std::string machines_text(const Game& game) {
    size_t alive = 0;
    int64_t health = 0;
    uint32_t signature = FNV_START_32;
    for (const Machine& machine : game.machines) {
        const char bytes[] = {char(machine.id), char(machine.kind)};
        // Hashed before the dead are skipped, so a kill does not change the signature, while
        // another order of the list does.
        signature = fnv_32({bytes, sizeof bytes}, signature);
        if (!machine.alive) continue;
        ++alive;
        health += machine.health;
    }
    return fmt::format("enemies={} alive={} ehp={} sig={:08x}", game.machines.size(), alive, health,
                       signature);
}

std::string own_marine_text(const Game& game) {
    if (game.local_index >= game.players.size()) return "-";
    const Player& marine = game.players[game.local_index];
    // local_index is 0 when the own marine is missing, so the marine found there may be somebody
    // else's.
    if (marine.id != game.local_id) return "-";
    const auto& ammo = marine.gear.ammo;
    // Health 80, armour 20, the weapon bits 0b11 and 50 rounds over all pools read 80/20/3/50.
    return fmt::format("{}/{}/{}/{}", marine.health, marine.armour, marine.gear.owned,
                       std::accumulate(ammo.begin(), ammo.end(), 0));
}

std::string round_trip_text(const Net& net) {
    const NetClient* client = net_client(net);
    // Only a client has a single host to measure to, and its link may have no measurement yet.
    const auto time = client ? client->link->rtt(client->host) : std::nullopt;
    return time ? fmt::format("{:.1f}", *time) : "-";
}

std::string scores_text(const Stats& stats) {
    uint64_t kills = 0;
    uint64_t deaths = 0;
    uint64_t damage = 0;
    for (const MarineStats& marine : stats.run) {
        const auto& counters = marine.counters;
        // The first operand is widened so that the sum is made in 64 bits. Kills of 5, 2 and 1 in
        // the three counters show as 8.
        kills += uint64_t(counters[MarineStats::kills]) + counters[MarineStats::champion_kills] +
                 counters[MarineStats::boss_kills];
        deaths += counters[MarineStats::deaths];
        damage += counters[MarineStats::damage];
    }
    return fmt::format("{}/{}/{}/{}", stats.changes, kills, deaths, damage);
}

std::string prediction_text(const Net& net, const PredictState& predict) {
    if (!net_client(net)) return {};
    // Three corrections that add up to 4.5 give 1.50; with none the mean is 0 instead of a
    // division by zero.
    const float mean =
        predict.corrections > 0 ? predict.correction_sum / float(predict.corrections) : 0;
    // Begins with a space because the status line puts this directly after the scores; for all but
    // clients the text is empty.
    return fmt::format(" pred={}/{}/{:.1f}/{} fixmean={:.2f} unanswered={}", predict.reconciled,
                       predict.corrections, predict.largest_correction, predict.snaps, mean,
                       predict.inputs.size());
}

}  // namespace

std::string net_notice_text(const Net& net, Instant now) {
    constexpr double SILENCE = 1.5;  // seconds in which the host's machines stand still
    const NetClient* client = net_client(net);
    // Silence goes before the session's text, but not once the host has sent a notice: then no
    // more news is expected. The name is that of the roster's first row, where host_roster puts
    // the host.
    if (client && !client->notice && seconds_between(client->heard_at, now) > SILENCE)
        return fmt::format("NO NEWS FROM {}...",
                           client->roster.empty() ? "THE HOST" : client->roster[0].name);
    return net.session ? session_status_text(*net.session, now) : "";
}

std::string net_status_line(const Net& net, const Game& game) {
    const std::string names =
        list_text(net.roster, [](const RosterEntry& row) { return row.name; });
    const std::string arriving = list_text(game.players, [](const Player& marine) {
        return marine.state == IN_PLAY ? "" : std::to_string(marine.id);
    });
    return fmt::format(
        "t={:.1f} role={} id={} sector={} {} me={} players={} names={} rtt_ms={} flow={} "
        "scores={}{} arriving={} voice={}/{}",
        seconds_between(net.started, instant_now()), role_name(net), game.local_id,
        game.level.index, machines_text(game), own_marine_text(game), game.players.size(), names,
        round_trip_text(net), net.session ? session_state_name(net.session->state) : "off",
        scores_text(game.stats), prediction_text(net, game.predict), arriving, net.talk.sent,
        net.talk.decoded);
}
