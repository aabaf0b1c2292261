/*
 * Checks how a command line and the environment become launch options. Each row of a table is a
 * line as one would type it, split into words and read from scratch, so rows do not affect each
 * other. The environment belongs to the whole process, which is why the tests that set variables
 * remove them at the end.
 */
#include "app/main_options.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <functional>

#include "base/text.h"

namespace {

// Splits at blanks, so no value in a table can contain one.
LaunchOptions options_of(std::string_view line) {
    return options_read(text_words(line));
}

}  // namespace

TEST(Options, EachWordTakesWhatBelongsToIt) {
    // Numbers out of range are moved to the nearest limit: 0.001 seconds become 0.1, and 20 rows
    // become 90. What a bad value does depends on the word: a second sector that cannot be read
    // takes back the first, while a bad speed leaves the earlier one. Without a number --sim means
    // 60 seconds and leaves the next word alone, but --headless takes --mute as its value, so
    // neither has an effect. Words count only in lower case and with their dashes.
    const std::pair<const char*, std::function<bool(const LaunchOptions&)>> cases[] = {
        {"",                          [](auto& o) { return o.speed == 1 && !o.cpu && o.cpu_scale == 2 && !o.sector; }},
        {"--sim",                     [](auto& o) { return o.sim_secs == 60 && o.scripted_input; }                   },
        {"--sim 5 --idle",            [](auto& o) { return o.sim_secs == 5 && !o.scripted_input; }                   },
        {"--sim --mute",              [](auto& o) { return o.sim_secs == 60 && o.mute; }                             },
        {"--sim 0.001",               [](auto& o) { return o.sim_secs == 0.1; }                                      },
        {"--headless 5 --headless x", [](auto& o) { return !o.headless_secs; }                                       },
        {"--headless --mute",         [](auto& o) { return !o.headless_secs && !o.mute; }                            },
        {"--bench 1",                 [](auto& o) { return o.bench_secs == 2; }                                      },
        {"--bench-size 640x400",      [](auto& o) { return o.bench_size->height == 400; }                            },
        {"--bench-size 640x400x3",    [](auto& o) { return !o.bench_size; }                                          },
        {"--sector 4 --sector x",     [](auto& o) { return !o.sector; }                                              },
        {"--sector +4",               [](auto& o) { return o.sector == 4u; }                                         },
        {"--sector -4",               [](auto& o) { return !o.sector; }                                              },
        {"--speed 0 --speed fast",    [](auto& o) { return o.speed == 0.02f; }                                       },
        {"--pixels 20",               [](auto& o) { return o.pixel_rows == 90u; }                                    },
        {"--pixels 9000 --smooth",    [](auto& o) { return o.pixel_rows == 0u; }                                     },
        {"--smooth --pixels",         [](auto& o) { return !o.pixel_rows; }                                          },
        {"--low",                     [](auto& o) { return o.cpu && o.cpu_scale == 1; }                              },
        {"--res 320x200",             [](auto& o) { return !o.cpu && o.cpu_scale == 1; }                             },
        {"--low --res 1080",          [](auto& o) { return o.cpu && o.cpu_scale == 2; }                              },
        {"--name red&blue",           [](auto& o) { return o.name_given && o.player_name == "REDBLUE"; }             },
        {"MUTE --Mute mute",          [](auto& o) { return !o.mute; }                                                },
    };
    for (const auto& [line, holds] : cases) EXPECT_TRUE(holds(options_of(line))) << line;
}

TEST(Options, TheRoleFollowsFromAllWordsTogether) {
    // Joining goes before hosting, and hosting before solo, wherever the words stand. A word
    // without effect does not count: 70000 is no port, so that address is dropped and --solo
    // decides, while --port swallows the --solo behind it and the game stays online. A later port
    // that cannot be read leaves 4000 in place. A later --lobby replaces the earlier list, even
    // with an empty one.
    const std::tuple<const char*, NetMode, const char*> cases[] = {
        {"",                                     NetMode::online, ""                 },
        {"--speed 1",                            NetMode::online, ""                 },
        {"--speed 1.5",                          NetMode::solo,   ""                 },
        {"--arena",                              NetMode::solo,   ""                 },
        {"--port --solo",                        NetMode::online, ""                 },
        {"--port 4000 --host --solo --port 1e9", NetMode::host,   "4000"             },
        {"--host --join 10.0.0.5",               NetMode::client, "10.0.0.5:27777"   },
        {"--join 10.0.0.5:4000",                 NetMode::client, "10.0.0.5:4000"    },
        {"--join [::1]:4000",                    NetMode::client, "[::1]:4000"       },
        {"--join ::1",                           NetMode::client, "[::1]:27777"      },
        {"--join nowhere",                       NetMode::online, ""                 },
        {"--join 10.0.0.5:70000 --solo",         NetMode::solo,   ""                 },
        {"--lobby http://a,,http://b",           NetMode::online, "http://a http://b"},
        {"--lobby http://a --lobby ,",           NetMode::online, ""                 },
    };
    for (const auto& [line, mode, detail] : cases) {
        const NetRole role = options_of(line).role;
        EXPECT_EQ(role.mode, mode) << line;
        // Brings what belongs to the mode into one text to compare. The lobbies are added in every
        // mode, so a host, client or solo row also shows that it has none.
        std::string text;
        if (role.mode == NetMode::host) text = std::to_string(role.port);
        if (role.mode == NetMode::client) text = address_text(role.address);
        for (const std::string& lobby : role.lobbies) text += (text.empty() ? "" : " ") + lobby;
        EXPECT_EQ(text, detail) << line;
    }
}

TEST(Options, TheEnvironmentSlowsAConnection) {
    // The first number is the round trip, the second the jitter, and a third is ignored. Negative
    // values become 0 and 1e9 is cut to 60000. If the first cannot be read the second is not used
    // either, as in abc,40.
    const std::tuple<const char*, float, float> cases[] = {
        {"120",      120,   0 },
        {" 100, 30", 100,   30},
        {"0,40,9",   0,     40},
        {"-50,x",    0,     0 },
        {"abc,40",   0,     0 },
        {"1e9",      60000, 0 },
    };
    for (const auto& [text, round_trip, jitter] : cases) {
        // The 1 lets each row replace the value of the one before. The switches have to be read
        // anew on each call for this to work.
        setenv("VANTRELL_NET_LAG", text, 1);
        const NetLag lag = switches_read().lag;
        EXPECT_EQ(std::pair(lag.round_trip, lag.jitter), std::pair(round_trip, jitter)) << text;
    }
    unsetenv("VANTRELL_NET_LAG");
}

TEST(Options, TheNameComesFromTheEnvironmentAtLast) {
    // Set to a fixed value, so that the name expected below does not hang on who runs the test.
    setenv("USERNAME", "abc", 1);
    // A name of blanks counts as none, and the marine gets a made-up one.
    setenv("VANTRELL_NAME", "  ", 1);
    EXPECT_EQ(options_of("").player_name, "MARINE-531");
    setenv("VANTRELL_NAME", "ann-marie o'neil 2", 1);
    // Letters become capitals, blanks and the apostrophe go, the dash stays, and the rest is cut
    // after twelve characters, which loses the end of the last name.
    EXPECT_EQ(options_of("").player_name, "ANN-MARIEONE");
    unsetenv("VANTRELL_NAME");
    unsetenv("USERNAME");
}
