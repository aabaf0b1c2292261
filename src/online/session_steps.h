#pragma once

#include "game/game.h"
#include "net/net.h"
#include "online/session.h"

// The parts of a session's work.

struct SessionWork {
    Net& net;
    Session& session;
    Game& game;
    Instant now{};
    float seconds = 0;
};

Chooser chooser_of(const Session& session);

// Seconds until the lobby is asked again. Whoever has lost friends is in a hurry.
double retry_time(const Session& session);

void list_start(Session& session, ListPurpose purpose);
GameSummary summary_of(const SessionWork& work, size_t players);
void notice_show(SessionWork& work, std::string text);

// --- The own game in the lobby ---
void register_start(SessionWork& work);
void registered_take(SessionWork& work, const Registered& answer);
void beaten_take(SessionWork& work, const Beaten& answer);
void hosting_step(SessionWork& work);

// A host who plays alone looks where the others are.
void alone_list_take(SessionWork& work, const std::vector<LobbyEntry>& list);

// --- Into another game ---
void join_start(SessionWork& work, const LobbyEntry& entry);
void joined_take(SessionWork& work, const Joined& answer);
bool joining_step(SessionWork& work);  // true when the marine has arrived

// --- Without a host ---
std::string marine_name(const LostHost& lost, uint8_t seat);
bool host_watch(SessionWork& work);  // true when it is gone
bool rejoining_step(SessionWork& work);
void rejoin_list_take(SessionWork& work, const std::vector<LobbyEntry>& list);
void friends_join(SessionWork& work, const LobbyEntry& game);  // they were not lost after all

// This marine goes on with the game of the lost host.
void host_take_over(SessionWork& work);
