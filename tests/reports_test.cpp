/*
 * Checks the figures of a bench phase, the sampling of play, and that a Reporter delivers its
 * events only where it can verify the certificate. Frames gather in a BenchAccumulator until a
 * report is built, a PerfSample carries its clock and phase from call to call, and the last test
 * sends events to a local LobbyServer.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "base/json.h"
#include "lobby_server/lobby_server.h"
#include "report/bench.h"
#include "report/watch.h"
#include "temporary_folder.h"

TEST(Reports, BenchFiguresOfAPhase) {
    BenchAccumulator phase{.sector = 3, .start = {.timed_frames = 1}};
    // The mean is 25 ms, so 1000 / 25 gives 40 fps; p50 takes the upper of the two middle frames,
    // and the slowest gives 1000 / 40 = 25. Of 4 timed frames the one counted before the phase is
    // taken off.
    for (const double ms : {10, 20, 30, 40})
        bench_add_frame(phase, {.frame = ms, .game = 1}, StageTimes{.timed_frames = 4});
    PulsePayload report = bench_build_report(phase);
    for (const auto& [key, value] : std::initializer_list<std::pair<std::string, std::string>>{
             {"phase",       "\"s3_full\""},
             {"ms",          "25.0"       },
             {"fps",         "40.0"       },
             {"p50",         "30.0"       },
             {"p90",         "40.0"       },
             {"low1_fps",    "25.0"       },
             {"game_ms",     "1.0"        },
             {"gpu_samples", "3"          }
    })
        EXPECT_EQ(report[key], value) << key;
    // The count falls from 4 to 3, as a new renderer starts its own; taking the old start of 1 off
    // it would give 2.
    bench_add_frame(phase, {}, StageTimes{.timed_frames = 3});
    EXPECT_EQ(bench_build_report(phase)["gpu_samples"], "3") << "of the renderer made anew";
    report = bench_build_report({});
    EXPECT_EQ(report["ms"], "null");
    EXPECT_EQ(report["low1_fps"], "100000.0");
}

TEST(Reports, AMinuteOfPlayGivesOneSample) {
    PerfSample sample;
    int reports = 0;
    // Each frame of 2000 ms counts as 0.25 s, so 700 of them make 175 s; at full length they would
    // make 1400 s.
    for (int frame = 0; frame < 700; ++frame)  // two minutes and a half
        reports += perf_detail_sample(sample, 2, false, {.frame = 2000}, {}).has_value();
    EXPECT_EQ(reports, 2) << "a long frame counts as a quarter of a second";
    sample.clock = 60;
    perf_detail_sample(sample, 2, false, {.frame = 10}, {});
    ASSERT_TRUE(sample.phase);
    EXPECT_FALSE(perf_detail_sample(sample, 3, false, {.frame = 10}, {}));
    EXPECT_FALSE(sample.phase) << "it ends with its sector";
}

// Certificates are checked: nobody reports to a server that only claims the name.
TEST(Reports, GoToTheNamedServerAlone) {
    const TemporaryFolder folder;
    const auto file = [&](std::string_view name) { return (folder.path / name).string(); };
    const std::string make = fmt::format(
        "openssl req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=localhost "
        "-addext subjectAltName=DNS:localhost -keyout {} -out {} 2>/dev/null",
        file("key"), file("cert"));
    ASSERT_EQ(std::system(make.c_str()), 0);
    const LobbyServer server({.certificate = file("cert"), .key = file("key")});
    const ReportSwitches switches{.host = fmt::format("localhost:{}", server.port())};

    // The first look at the new game gives sector_start, the look after the marine's end gives
    // death, and quitting closes the sector before it gives quit.
    const auto report = [&] {
        Reporter reporter;
        pulse_start(reporter, switches, true);
        WatchState watch;
        Game game = game_new(0);
        pulse_watch_game(watch, reporter, game, TICK);
        game.players[0].alive = false;
        pulse_watch_game(watch, reporter, game, TICK);
        pulse_send_quit(watch, reporter);
        pulse_stop(reporter);
    };
    report();
    EXPECT_TRUE(server.reports().empty()) << "nobody vouches for the server";
    // OpenSSL takes its roots from this file, so the self-signed certificate now vouches for
    // itself. The one report counted below comes from this second run.
    setenv("SSL_CERT_FILE", file("cert").c_str(), 1);
    report();
    unsetenv("SSL_CERT_FILE");
    ASSERT_EQ(server.reports().size(), 1u);
    const auto batch = json_read(server.reports()[0]);
    ASSERT_TRUE(batch);
    std::string names;
    for (const Json& event : *json_list(*json_member(*batch, "ev")))
        names += *json_text(event, "n") + " ";
    EXPECT_EQ(names, "sector_start death sector_end quit ");
}
