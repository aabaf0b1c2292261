#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "online/lobby.h"

// Which of the listed games a marine goes to.

// What the marine brings: its version, and the games that it will not try again.
struct Chooser {
    std::string version{};
    std::vector<std::string> skipped{};
};

// The fullest that still has room, and of these the newest.
std::optional<LobbyEntry> best_game_to_join(std::span<const LobbyEntry> list,
                                            const Chooser& chooser);

// The game that goes on with another one, held by a seat up to `highest_seat`: the lowest seat
// first.
std::optional<LobbyEntry> lobby_find_successor(std::span<const LobbyEntry> list,
                                               std::string_view continued, int highest_seat,
                                               const Chooser& chooser);

// The game with that id, when its host is still heard and has room.
std::optional<LobbyEntry> lobby_find_game(std::span<const LobbyEntry> list, std::string_view id,
                                          const Chooser& chooser);

// Where the marines of a lost game are: in the one that goes on with it, or still in itself, when
// only the own line had failed.
std::optional<LobbyEntry> lobby_find_friends(std::span<const LobbyEntry> list,
                                             std::string_view lost, int highest_seat,
                                             const Chooser& chooser);

// Others have met there, or its host waits for somebody and goes nowhere.
bool stays(const LobbyEntry& game);

// For a host who plays alone: an older game than its own.
std::optional<LobbyEntry> older_game_to_move_to(std::span<const LobbyEntry> list,
                                                std::string_view own, const Chooser& chooser);

// The same when there is none: a game in which others have met, or whose host waits for somebody.
std::optional<LobbyEntry> company_to_move_to(std::span<const LobbyEntry> list, std::string_view own,
                                             const Chooser& chooser);

// Open games that only another version of the program can join.
size_t count_other_versions(std::span<const LobbyEntry> list, std::string_view version);
