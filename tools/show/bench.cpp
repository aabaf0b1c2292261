/*
 * Times parts of the game one after another and prints each figure beside its aim. Most benches
 * set up their own game, then hand a piece of work to best_round, which repeats it and keeps the
 * shortest time. The setup stays outside the clock, but what the work changes is carried from
 * round to round. bench_show runs the table in its order, since the first entry measures the age
 * of the process itself.
 */
#include <fmt/format.h>
#include <time.h>

#include <algorithm>
#include <array>
#include <fstream>
#include <limits>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "allocations.h"
#include "app/play.h"
#include "audio/device.h"
#include "audio/ears.h"
#include "base/text.h"
#include "full_fight.h"
#include "full_mix.h"
#include "game/sectors.h"
#include "game/settings.h"
#include "gfx/gfx_goal.h"
#include "hud/menu.h"
#include "levels/world.h"
#include "offscreen.h"
#include "plain/plain_frame.h"
#include "platform/system.h"
#include "render/render.h"
#include "render_scene/scene_dynamic.h"
#include "show.h"
#include "world_queries.h"

namespace {

// Serves for the time of a thread, of the whole process and since the system started, as the
// caller chooses.
double clock_seconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

// The best of ten rounds, in seconds of this thread's own time: what others do on the machine
// changes it least.
template <class Work>
double best_round(Work work) {
    double best = std::numeric_limits<double>::max();
    for (int round = 0; round < 10; ++round) {
        // The clock counts the calling thread alone: work that is handed to other threads would
        // not show, and neither does time spent asleep.
        const double start = clock_seconds(CLOCK_THREAD_CPUTIME_ID);
        work();
        best = std::min(best, clock_seconds(CLOCK_THREAD_CPUTIME_ID) - start);
    }
    return best;
}

// The aim is text for the reader; nothing is compared with it.
void figure_print(std::string_view name, double value, std::string_view unit,
                  std::string_view aim) {
    fmt::print("{:<44} {:9.3f} {:<8} aim {}\n", name, value, unit, aim);
}

// The system notes a process's start in hundredths of a second since its own.
double process_age() {
    std::ifstream file("/proc/self/stat");
    std::string line;
    std::getline(file, line);
    // The second field is the program's name in brackets, which may itself hold blanks and
    // brackets, so the count begins behind the last one. The first word there is field 3, and word
    // 19 is field 22: the start.
    const auto fields = text_words(std::string_view(line).substr(line.rfind(')') + 1));
    const double start = text_number<double>(fields.at(19)).value_or(0) / 100;
    // The start is counted from the boot with sleep included, and this clock counts in the same
    // way.
    return clock_seconds(CLOCK_BOOTTIME) - start;
}

// Everything up to the first frame of a run, but for the window.
void first_picture() {
    content_read_ahead();
    auto renderer = renderer_create(1280, 720, 270);
    // Without a renderer the reason is printed and the other benches still run.
    if (!renderer) return fmt::print("first picture: {}\n", renderer.error());
    App app = app_new({.sector = 0}, {});
    frame_step(app, {}, instant_now());
    Offscreen screen{.renderer = std::move(*renderer)};
    offscreen_draw(screen, app.game);
    offscreen_read(screen);
    // Taken after the picture has been read, so that the age includes the card's work and not just
    // the orders to it.
    figure_print("start of the process to the first picture", process_age(), "s", "< 2");
    figure_print("  processors' time for it", clock_seconds(CLOCK_PROCESS_CPUTIME_ID), "s", "-");
}

void quiet_tick() {
    constexpr int TICKS = 600;
    Game game = game_new(0);
    // Cleared once, before the clock: the ten rounds go on in the same game, 6000 ticks in all.
    game.machines.clear();
    const double seconds = best_round([&] {
        for (int i = 0; i < TICKS; ++i) game_step(game, {.forward = 1, .yaw_change = 0.02f}, {});
    });
    // A round of 0.03 s would give 0.03 * 1e6 / 600 = 50 us a tick.
    figure_print("tick of a sector without machines", seconds * 1e6 / TICKS, "us", "< 50");
}

void full_fight() {
    constexpr int TICKS = 300;
    Game game = full_fight_new();
    const double seconds = best_round([&] {
        for (int i = 0; i < TICKS; ++i) full_fight_step(game);
    });
    figure_print("full fight", TICKS / seconds, "ticks/s", "> 2000");
}

// The same fight for a host whose three guests get it over a real socket.
void hosting() {
    constexpr int FRAMES = 300;
    Game game = full_fight_new();
    // Port 0 lets the system choose a free one, so a game that is already hosting on this machine
    // is not in the way.
    Net net = net_new({.mode = NetMode::host, .port = 0}, "HOST");
    NetHost& host = *net_host(net);
    // One socket stands for all the guests. It has to stay open while the host sends, though
    // nobody reads from it.
    const auto guests = udp_socket_bind(0, IpFamily::v4).value();
    Instant now = instant_now();
    for (uint8_t seat = 1; seat < SEATS; ++seat) {
        // The guests are written straight into the host's list, without a greeting over the
        // network. Seat 0 is left out, as it is the host's own.
        Peer& peer = host.peers.emplace_back();
        peer.seat = seat;
        peer.address = address_parse("127.0.0.1", guests.port).value();
        // They never send a word. A last sign of life an hour ahead keeps them from seeming silent
        // while `now` moves on through 3000 frames.
        peer.heard_at = instant_after(now, 3600);
    }
    const double seconds = best_round([&] {
        for (int i = 0; i < FRAMES; ++i) {
            // Time is moved by hand, one tick a frame, so the network's clocks keep pace with the
            // game however fast the loop runs.
            now = instant_after(now, TICK);
            net_tick(net, game, now, TICK);
            full_fight_step(game);
            net_send_step(net, game, {}, now);
        }
    });
    const Traffic& traffic = host.traffic;
    // Seconds of work for each second of play: 300 frames that take a quarter of the time they
    // stand for make 25 %.
    figure_print("hosting it for three guests", 100 * seconds / (FRAMES * TICK), "% core", "< 25");
    figure_print("  sent to each of them", double(traffic.sent) / traffic.seconds / 1000, "kB/s",
                 "-");
}

// What the marine of this machine hears, beside the tick itself.
void hearing() {
    constexpr int TICKS = 300;
    Game game = full_fight_new();
    EarsState ears;
    double best = std::numeric_limits<double>::max();
    size_t allocations = 0;
    // Rounds are written out here because best_round would time the whole loop, and the fight's
    // own step must stay out of the figure.
    for (int round = 0; round < 10; ++round) {
        double seconds = 0;
        // Begun anew in each round, so what is printed belongs to the last one, when `ears` has
        // long been in use.
        allocations = 0;
        for (int i = 0; i < TICKS; ++i) {
            full_fight_step(game);
            const size_t before = allocations_counted();
            const double start = clock_seconds(CLOCK_THREAD_CPUTIME_ID);
            ears_build(ears, game);
            seconds += clock_seconds(CLOCK_THREAD_CPUTIME_ID) - start;
            allocations += allocations_counted() - before;
        }
        best = std::min(best, seconds);
    }
    figure_print("hearing in a full fight", best * 1000 / TICKS, "ms/tick", "< 0.2");
    figure_print("  allocations", double(allocations), "", "0");
}

// A dozen of them, each posed anew in every frame.
void machines_in_sight() {
    constexpr int FRAMES = 60;
    Game game = full_fight_new();
    // Lets the fight get under way, so that the machines are not all in their first pose.
    for (int i = 0; i < 120; ++i) full_fight_step(game);
    // Brings the list to exactly twelve, whatever the fight has left. No tick follows, so the
    // number holds for all rounds.
    game.machines.resize(12);
    // Marks every cell as seen, so that no machine is left out for standing behind a wall.
    const std::vector<uint8_t> all_seen(game.level.width * game.level.height, 1);
    const Player& marine = game.players[0];
    const SceneView view{.eye = marine.pos, .visibility = all_seen};
    SceneCache cache;
    SceneBuilder lists;
    const double seconds = best_round([&] {
        for (int i = 0; i < FRAMES; ++i) {
            // Only the clock goes on, not the game: the poses have a new time to follow while the
            // places stay the same.
            game.clock += TICK;
            // Emptied for each frame, or the lists would grow with every picture. The cache is
            // kept, as it would be from frame to frame in play.
            lists = {};
            scene_build_dynamic(game, rigs_shared(), lists, view, {}, TICK, cache);
        }
    });
    figure_print("poses and draw lists of 12 machines", seconds * 1000 / FRAMES, "ms", "< 2");
}

void queries() {
    const Level level = level_build(0);
    const std::vector<WorldLine> lines = world_lines(level, 20000);
    for (const WorldQuery& query : world_queries()) {
        volatile float answer = 0;  // so that no question is left out
        // Counted over all ten rounds together, whereas the time printed is the best round's,
        // shared among the lines.
        const size_t before = allocations_counted();
        const double seconds = best_round([&] {
            for (const auto& [from, to] : lines) answer = query.ask(level, from, to);
        });
        fmt::print("{:<44} {:9.1f} ns       {} allocations\n", query.name,
                   seconds * 1e9 / double(lines.size()), allocations_counted() - before);
    }
}

// A picture in which the map looks for the goal and the way to it anew.
void map_goals() {
    constexpr int TIMES = 20;
    double slowest = 0;
    // Every sector of a cycle is tried, and the slowest is what counts, since the aim has to hold
    // in each.
    for (uint32_t sector = 0; sector < CYCLE_SECTORS; ++sector) {
        Game game = game_new(0);
        sector_enter(game, level_build(sector), false);
        game.players[0].state = IN_PLAY;
        const double seconds = best_round([&] {
            for (int i = 0; i < TIMES; ++i) {
                // A fresh state each time, so that no answer from the last search can be used
                // again.
                MapRadarState radar;
                map_goal_route(radar, game);
            }
        });
        slowest = std::max(slowest, seconds / TIMES);
    }
    figure_print("the map's goal and way, sought anew", slowest * 1000, "ms", "< 1");
}

// The game holds its end of the sounds all the while: a mixer that waits for it would stop here.
void full_mix() {
    constexpr int CHUNKS = 100;
    const std::lock_guard game(AUDIO_SHARED.mutex);
    // The mixing needs a thread of its own, because this one owns the mutex. The lock lasts until
    // after the join, so it is held through the whole measurement.
    std::thread([] {
        FullMix mix = full_mix_new(effect_bank_read());
        // One step ahead of the count, so that what the mixer sets up at its first use is not
        // taken for a cost of every chunk.
        full_mix_step(mix);
        const size_t before = allocations_counted();
        HeardNow heard;
        // Called inside the new thread, as best_round reads the clock of the thread it runs on.
        const double seconds = best_round([&] {
            for (int i = 0; i < CHUNKS; ++i) {
                shared_take(heard);
                full_mix_step(mix);
            }
        });
        const size_t allocations = allocations_counted() - before;
        figure_print(fmt::format("10 ms of sound from {} voices", mixer_voices(mix.mixer)),
                     seconds * 1e6 / CHUNKS, "us", "< 1000");
        fmt::print("  while the game holds its sounds {:>23} allocations\n", allocations);
    }).join();
}

// Somebody looks round where each sector begins.
void plain_pictures() {
    constexpr int FRAMES = 60;
    // A global setting that stays changed afterwards, for whatever else runs in this process.
    PICTURE_SCALE = 1;
    for (uint32_t sector = 0; sector < CYCLE_SECTORS; ++sector) {
        Game game = game_new(0);
        // A new game already stands in sector 0, so only the others have to be entered.
        if (sector != 0) sector_enter(game, level_build(sector), false);
        Player& marine = game.players[0];
        marine.state = IN_PLAY;
        View view = view_new();
        const double seconds = best_round([&] {
            for (int i = 0; i < FRAMES; ++i) {
                // Sixty steps of a sixtieth make one full turn, so each round looks in the same
                // directions and the rounds can be compared.
                marine.yaw += TAU / FRAMES;
                software_frame_render(view, game);
            }
        });
        figure_print(fmt::format("plain picture of sector {}", sector), FRAMES / seconds, "/s",
                     sector == 0 ? "> 400" : "> 200");
    }
}

struct Bench {
    std::string_view name;
    void (*run)();
};
constexpr auto BENCHES = std::to_array<Bench>({
    {"picture",  first_picture    }, // first, or its process would be too old
    {"quiet",    quiet_tick       },
    {"fight",    full_fight       },
    {"hosting",  hosting          },
    {"hearing",  hearing          },
    {"machines", machines_in_sight},
    {"queries",  queries          },
    {"goals",    map_goals        },
    {"sound",    full_mix         },
    {"plain",    plain_pictures   },
});

int bench_show(Words words) {
    memory_take_large_pages();  // as the game does
    // Goes by the table and not by the words: "plain quiet" still runs quiet first, and a name
    // that is not in the table runs nothing.
    for (const Bench& bench : BENCHES)
        if (words.empty() || std::ranges::count(words, bench.name)) bench.run();
    return 0;
}

const bool added =
    show_add({"bench", "[picture quiet fight hosting hearing machines queries goals sound plain]",
              "how fast the game is, to compare before and after a change", bench_show});

}  // namespace
