#pragma once

#include <string_view>
#include <vector>

#include "net_party.h"

// How evenly somebody sees a thing move that moves steadily where it is played.
struct Evenness {
    int pictures = 0;
    int still = 0;        // in which it was seen to make less than a quarter of its way
    double variance = 0;  // of the ways, as shares of the right ones; summed up
};
double still_share(const Evenness& seen);
double wobble(const Evenness& seen);  // 0.1: its speed is mostly off by a tenth

struct PartyEvenness {
    Evenness host{};  // this and the next two as a guest sees them
    Evenness machines{};
    Evenness shots{};
    Evenness guest{};  // as the host sees it
};

// Seconds from picture to picture, in turn.
struct PartyFrames {
    std::vector<double> host{};
    std::vector<double> guest{};
};

// Pictures a second.
struct NamedFrames {
    std::string_view name;
    std::vector<double> seconds;
};
const std::vector<NamedFrames> USUAL_FRAMES{
    {"30",     {1.0 / 30}                                },
    {"50",     {1.0 / 50}                                },
    {"60",     {1.0 / 60}                                },
    {"75",     {1.0 / 75}                                },
    {"144",    {1.0 / 144}                               },
    {"165",    {1.0 / 165}                               },
    {"uneven", {0.017, 0.022, 0.010, 0.017, 0.033, 0.008}},
};
constexpr LineQuality LAN{.delay = 0.05, .jitter = 0.05};
constexpr LineQuality PIPE{.delay = 2, .jitter = 1};  // through the lobby

// Two marines run about for seven seconds, among machines and shots.
PartyEvenness party_evenness(const PartyFrames& frames, const LineQuality& line);
