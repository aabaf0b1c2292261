/*
 * Picks one entry from a lobby list for a marine who wants to join, follows a lost game, or thinks
 * of leaving its own. The ranking searches hand choose a test and an order, and choose keeps the
 * best entry in one pass. The tests build on each other: has_room, then suits with version and
 * skipped ids, then is_joinable against the whole list. Nothing is kept between calls, and the
 * result is empty when no entry passes.
 */
#include "online/choose.h"

#include <algorithm>
#include <tuple>

#include "base/lists.h"

namespace {

bool has_room(const LobbyEntry& entry) {
    return entry.open && entry.players < entry.most && entry.phase != "ended";
}

bool suits(const LobbyEntry& entry, const Chooser& chooser) {
    return has_room(entry) && entry.version == chooser.version &&
           !list_has(chooser.skipped, entry.id);
}

// Nobody goes to a lone marine whose game another one continues, nor to any but the first
// continuation. Where several play there is a game, whatever others say of it.
bool is_joinable(const LobbyEntry& entry, std::span<const LobbyEntry> list,
                 const Chooser& chooser) {
    // With lone games A, B and C, where B (seat 1) and C (seat 2) both continue A, A is outdone by
    // either and C by B, so only B is joinable.
    const auto outdoes = [&](const LobbyEntry& other) {
        if (other.after == entry.id) return true;
        return !entry.after.empty() && other.after == entry.after && other.seat < entry.seat;
    };
    return suits(entry, chooser) && (entry.players > 1 || std::ranges::none_of(list, outdoes));
}

// The first of those that suit and that no other is better than.
std::optional<LobbyEntry> choose(std::span<const LobbyEntry> list, auto suited, auto is_better) {
    // An equal entry does not replace the best, so the earlier one in the list wins.
    std::optional<LobbyEntry> best;
    for (const LobbyEntry& entry : list)
        if (suited(entry) && (!best || is_better(entry, *best))) best = entry;
    return best;
}

}  // namespace

std::optional<LobbyEntry> best_game_to_join(std::span<const LobbyEntry> list,
                                            const Chooser& chooser) {
    return choose(
        list, [&](const LobbyEntry& entry) { return is_joinable(entry, list, chooser); },
        [](const LobbyEntry& a, const LobbyEntry& b) {
            return a.players != b.players ? a.players > b.players : a.age < b.age;
        });
}

std::optional<LobbyEntry> lobby_find_successor(std::span<const LobbyEntry> list,
                                               std::string_view continued, int highest_seat,
                                               const Chooser& chooser) {
    // Games that continue nothing have an empty `after` and would all match.
    if (continued.empty()) return {};
    return choose(
        list,
        [&](const LobbyEntry& entry) {
            return suits(entry, chooser) && entry.after == continued && entry.seat <= highest_seat;
        },
        [](const LobbyEntry& a, const LobbyEntry& b) {
            // The ages stand crosswise: after the lowest seat the older game wins, and then the
            // smaller id.
            return std::tie(a.seat, b.age, a.id) < std::tie(b.seat, a.age, b.id);
        });
}

std::optional<LobbyEntry> lobby_find_game(std::span<const LobbyEntry> list, std::string_view id,
                                          const Chooser& chooser) {
    const auto game = std::ranges::find(list, id, &LobbyEntry::id);
    if (game == list.end() || !suits(*game, chooser)) return {};
    return *game;
}

std::optional<LobbyEntry> lobby_find_friends(std::span<const LobbyEntry> list,
                                             std::string_view lost, int highest_seat,
                                             const Chooser& chooser) {
    // The successor goes first: a lost game may still be listed when its marines have moved on.
    const auto heir = lobby_find_successor(list, lost, highest_seat, chooser);
    return heir ? heir : lobby_find_game(list, lost, chooser);
}

bool stays(const LobbyEntry& game) {
    constexpr uint64_t WAITS = 20;  // seconds; who wants to go elsewhere has done so by then
    return game.players > 1 || game.age > WAITS || !game.after.empty();
}

std::optional<LobbyEntry> older_game_to_move_to(std::span<const LobbyEntry> list,
                                                std::string_view own, const Chooser& chooser) {
    const auto mine = std::ranges::find(list, own, &LobbyEntry::id);
    if (mine == list.end()) return {};
    return choose(
        list,
        [&](const LobbyEntry& entry) {
            // Ids settle equal ages, so of two hosts who see the same list only one finds the
            // other older, and they do not swap places.
            const bool is_older = entry.age != mine->age ? entry.age > mine->age : entry.id < own;
            return entry.id != own && is_older && is_joinable(entry, list, chooser);
        },
        [](const LobbyEntry& a, const LobbyEntry& b) {
            return a.players != b.players ? a.players > b.players : a.age > b.age;
        });
}

std::optional<LobbyEntry> company_to_move_to(std::span<const LobbyEntry> list, std::string_view own,
                                             const Chooser& chooser) {
    std::vector<LobbyEntry> others(list.begin(), list.end());
    // The own game must be out before is_joinable looks at the list, or it could outdo the very
    // one to move to.
    std::erase_if(others, [&](const LobbyEntry& entry) { return entry.id == own; });
    return choose(
        others,
        [&](const LobbyEntry& entry) {
            return stays(entry) && is_joinable(entry, others, chooser);
        },
        [](const LobbyEntry& a, const LobbyEntry& b) { return a.players > b.players; });
}

size_t count_other_versions(std::span<const LobbyEntry> list, std::string_view version) {
    return size_t(std::ranges::count_if(list, [&](const LobbyEntry& entry) {
        return has_room(entry) && entry.version != version;
    }));
}
