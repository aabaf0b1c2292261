/*
 * Holds two commands about playing over a network. One lets bots play over a poor line and prints,
 * for each member of the party, its connection and whether its world parted from the host's. The
 * other measures how evenly host and guest see each other move, for pairs of frame rates over two
 * kinds of line. Both are registered by constants at the end.
 */
#include <fmt/format.h>

#include <array>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "bot_run.h"
#include "evenness.h"
#include "net/net_status.h"
#include "net_party.h"
#include "show.h"

namespace {

constexpr LineQuality BAD_LINE{.delay = 5, .losses = 50};

// A missing word and one that is no number both give the fallback, so a mistyped number goes
// unreported.
uint32_t number_at(Words words, size_t at, uint32_t otherwise) {
    return words.size() > at ? text_number<uint32_t>(words[at]).value_or(otherwise) : otherwise;
}

// Four bots over a bad line. Whoever sees another world than its host tells of what it parted.
int party_show(Words words) {
    const uint32_t sector = number_at(words, 0, 0);
    // The word counts seconds of 60 ticks: the default of 60 seconds makes 3600 ticks.
    const uint32_t ticks = 60 * number_at(words, 1, 60);
    NetParty party = net_party_new(std::move(bot_run_new(sector, 1, 1).game), BAD_LINE);
    for (const std::string_view name : {"ANN", "BOB", "EVE"}) net_party_join(party, name);
    std::array<BotState, SEATS> bots{};
    // The seeds are fixed and differ by seat: seat 0 gets 1, seat 1 gets 2.
    for (size_t seat = 0; seat < SEATS; ++seat) bots[seat].rng = uint32_t(seat) + 1;
    for (uint32_t tick = 0; tick < ticks; ++tick) {
        net_party_step(party, [&](const PartyMember& member) {
            const Game& game = member.game;
            // The bot's memory is found by local_id, but the player it acts for by local_index, so
            // the two must not be swapped. The memory lives outside the loop and carries over from
            // tick to tick.
            return bot_tick(bots[game.local_id], game, game.local_index);
        });
    }
    for (const auto& member : party.members)
        fmt::print("{}\n{}\n", net_status_line(member->net, member->game),
                   member->difference.empty() ? "sees the game of its host" : member->difference);
    return 0;
}

int evenness_show(Words) {
    fmt::print("pictures a second; shares that stand still, and how far speeds are off\n");
    // Each line is tried with each host rate against each guest rate, so three usual rates would
    // print 2 * 3 * 3 = 18 rows.
    for (const auto& [line_name, line] : {
             std::pair{"LAN",  LAN },
             std::pair{"pipe", PIPE}
    })
        for (const NamedFrames& host : USUAL_FRAMES)
            for (const NamedFrames& guest : USUAL_FRAMES) {
                const PartyEvenness seen = party_evenness({host.seconds, guest.seconds}, line);
                fmt::print("{:4}  host {:6}  guest {:6}", line_name, host.name, guest.name);
                for (const auto& [what, each] : {
                         std::pair{"host",     seen.host    },
                         std::pair{"machines", seen.machines},
                         std::pair{"shots",    seen.shots   },
                         std::pair{"guest",    seen.guest   }
                })
                    fmt::print("   {} {:4.1f}% {:.2f}", what, 100 * still_share(each),
                               wobble(each));
                fmt::print("\n");
            }
    return 0;
}

const bool evenness_added =
    show_add({"even", "", "how evenly hosts and guests see each other move, at which frame rates",
              evenness_show});

const bool added = show_add({"party", "SECTOR [SECONDS]",
                             "four bots over a bad line, and what they see otherwise", party_show});

}  // namespace
