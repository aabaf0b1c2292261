/*
 * Turns the command line into LaunchOptions and the environment into GameSwitches. options_read
 * goes through the words from left to right, and the reader found in COMMAND_WORDS takes its own
 * values off the front of Reading::rest, so the loop goes on behind them. Unknown words are passed
 * over. What is said about the network is only gathered in Reading; role_choose weighs it after
 * the last word, so the order of those words does not matter.
 */
#include "app/main_options.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/hashes.h"
#include "base/text.h"
#include "net/peers.h"
#include "platform/system.h"

namespace {

// What has been understood so far, and the words that are still to come.
struct Reading {
    LaunchOptions options{};
    std::span<const std::string_view> rest{};
    bool host = false;
    bool solo = false;
    uint16_t port = DEFAULT_PORT;
    std::optional<SocketAddress> join{};
    std::vector<std::string> lobbies{};
};

std::optional<std::string_view> word_take(Reading& in) {
    if (in.rest.empty()) return {};
    const std::string_view word = in.rest.front();
    // Only the view moves on; the words themselves belong to the caller and have to stay alive
    // while they are read.
    in.rest = in.rest.subspan(1);
    return word;
}

// The next word as a number. It is used up even when it is none.
template <class Number>
std::optional<Number> number_take(Reading& in) {
    const auto word = word_take(in);
    return word ? text_number<Number>(*word) : std::nullopt;
}

// Seconds that may be left out: a next word that is no number is a word of its own.
double seconds_take(Reading& in, double usual, double lowest, double highest) {
    // Looks at the next word without taking it. "--bench --mute" gives the usual 12 seconds and
    // leaves --mute to the loop, while "--bench 1" takes the 1 and raises it to 2.
    const auto given = in.rest.empty() ? std::nullopt : text_number<double>(in.rest.front());
    if (given) word_take(in);
    return std::clamp(given.value_or(usual), lowest, highest);
}

void server_read(Reading& in) {
    // Without a number this stays empty, and then no server is started. Otherwise it is held
    // between one second and a day.
    in.options.headless_secs = number_take<double>(in);
    if (auto& seconds = in.options.headless_secs) *seconds = std::clamp(*seconds, 1.0, 86400.0);
}

void bench_size_read(Reading& in) {
    const auto sides = text_split(word_take(in).value_or(""), 'x', 2);
    const auto width = text_number<size_t>(sides[0]);
    // "1920x1080" gives both sides; "1920" alone has no second piece to look at, so no size is
    // set.
    const auto height = sides.size() == 2 ? text_number<size_t>(sides[1]) : std::nullopt;
    // Cleared first, so a size that cannot be read also drops an earlier one.
    in.options.bench_size.reset();
    if (width && height) in.options.bench_size = PictureSize{*width, *height};
}

void join_read(Reading& in) {
    const auto address = address_parse(word_take(in).value_or(""), DEFAULT_PORT);
    // An address that cannot be read changes nothing: an earlier one stays, and without one the
    // role is chosen as if --join had not been given.
    if (address) in.join = address;
}

void speed_read(Reading& in) {
    const auto speed = number_take<float>(in);
    if (speed) in.options.speed = std::clamp(*speed, 0.02f, 10000.0f);
}

void lobbies_read(Reading& in) {
    // A second --lobby replaces the first list. Empty pieces are dropped, so "a, ,b" gives two
    // lobbies.
    in.lobbies.clear();
    for (std::string_view piece : text_split(word_take(in).value_or(""), ',')) {
        piece = text_trim(piece);
        if (!piece.empty()) in.lobbies.emplace_back(piece);
    }
}

void name_read(Reading& in) {
    const auto name = word_take(in);
    // Stays false when --name is the last word, and options_read then makes up a name.
    in.options.name_given = name.has_value();
    in.options.player_name = name ? player_name_clean(*name) : "";
}

void style_read(Reading& in) {
    const auto path = word_take(in);
    in.options.style_path.reset();
    if (path) in.options.style_path = *path;
}

void picture_read(Reading& in, size_t scale) {
    // These words choose the processor along with its scale, whereas --res sets the scale alone.
    in.options.cpu = true;
    in.options.cpu_scale = scale;
}

void resolution_read(Reading& in) {
    const std::string_view size = word_take(in).value_or("");
    // "320x200" and "low" give 1; everything else, a missing word too, gives 2.
    in.options.cpu_scale = size.starts_with("320") || size == "low" ? 1 : 2;
}

void rows_read(Reading& in) {
    in.options.pixel_rows = number_take<uint32_t>(in);
    // A 0 given here becomes 90. Only --smooth sets the rows to 0.
    if (auto& rows = in.options.pixel_rows) *rows = std::clamp(*rows, 90u, 540u);
}

struct CommandWord {
    std::string_view word;
    void (*read)(Reading& in);
};
// Each entry is a plain function without captures, so the table can be constant. Entries that set
// the same field overwrite each other: "--low --hd" ends with scale 2.
constexpr auto COMMAND_WORDS = std::to_array<CommandWord>({
    {"--sim",        [](Reading& in) { in.options.sim_secs = seconds_take(in, 60, 0.1, 86400); }},
    {"--idle",       [](Reading& in) { in.options.scripted_input = false; }                     },
    {"--headless",   server_read                                                                },
    {"--bench",      [](Reading& in) { in.options.bench_secs = seconds_take(in, 12, 2, 600); }  },
    {"--bench-size", bench_size_read                                                            },
    {"--offscreen",  [](Reading& in) { in.options.offscreen = true; }                           },
    {"--host",       [](Reading& in) { in.host = true; }                                        },
    {"--port",       [](Reading& in) { in.port = number_take<uint16_t>(in).value_or(in.port); } },
    {"--join",       join_read                                                                  },
    {"--solo",       [](Reading& in) { in.solo = true; }                                        },
    {"--lobby",      lobbies_read                                                               },
    {"--name",       name_read                                                                  },
    {"--arena",      [](Reading& in) { in.options.arena = true; }                               },
    {"--sector",     [](Reading& in) { in.options.sector = number_take<uint32_t>(in); }         },
    {"--speed",      speed_read                                                                 },
    {"--bot",        [](Reading& in) { in.options.bot = true; }                                 },
    {"--style",      style_read                                                                 },
    {"--mute",       [](Reading& in) { in.options.mute = true; }                                },
    {"--no-pulse",   [](Reading& in) { in.options.no_pulse = true; }                            },
    {"--no-vsync",   [](Reading& in) { in.options.no_vsync = true; }                            },
    {"--cpu",        [](Reading& in) { in.options.cpu = true; }                                 },
    {"--low",        [](Reading& in) { picture_read(in, 1); }                                   },
    {"--320",        [](Reading& in) { picture_read(in, 1); }                                   },
    {"--lowres",     [](Reading& in) { picture_read(in, 1); }                                   },
    {"--640",        [](Reading& in) { picture_read(in, 2); }                                   },
    {"--hd",         [](Reading& in) { picture_read(in, 2); }                                   },
    {"--res",        resolution_read                                                            },
    {"--pixels",     rows_read                                                                  },
    {"--smooth",     [](Reading& in) { in.options.pixel_rows = 0; }                             },
});

NetRole role_choose(const Reading& in) {
    // Joining goes before hosting, and hosting before playing alone, so "--solo --host" hosts.
    // Arena and a speed other than 1 keep a game from going online but do not stop a host.
    if (in.join) return {.mode = NetMode::client, .address = *in.join};
    if (in.host) return {.mode = NetMode::host, .port = in.port};
    if (in.solo || in.options.arena || in.options.speed != 1) return {};
    return {.mode = NetMode::online, .lobbies = in.lobbies};
}

std::string default_name() {
    const auto name = environment("VANTRELL_NAME");
    if (name && !text_trim(*name).empty()) return player_name_clean(*name);
    const auto user = environment("USERNAME");
    const std::string login = user ? *user : environment("USER").value_or("");
    // The remainder is 0 to 899, so the number always has three digits: 37 becomes MARINE-137. The
    // same login gives the same name at each start, and an empty login still gives one.
    return fmt::format("MARINE-{}", fnv_32(login) % 900 + 100);
}

// "100, 30": the round trip and what it varies by. Without the first there is neither.
NetLag lag_read(std::string_view text) {
    constexpr float LONGEST = 60000;
    const auto pieces = text_split(text, ',');
    const auto milliseconds = [&](size_t piece) -> std::optional<float> {
        // A missing second piece is no error: "100" means 100 ms that do not vary. A negative
        // number becomes 0, and a large one stops at a minute.
        if (piece >= pieces.size()) return {};
        const auto number = text_number<float>(text_trim(pieces[piece]));
        return number ? std::optional(std::clamp(*number, 0.0f, LONGEST)) : std::nullopt;
    };
    const auto round_trip = milliseconds(0);
    if (!round_trip) return {};
    return {.round_trip = *round_trip, .jitter = milliseconds(1).value_or(0)};
}

}  // namespace

LaunchOptions options_read(std::span<const std::string_view> words) {
    Reading in{.rest = words};
    while (const auto word = word_take(in)) {
        const auto known = std::ranges::find(COMMAND_WORDS, *word, &CommandWord::word);
        if (known != COMMAND_WORDS.end()) known->read(in);
    }
    in.options.role = role_choose(in);
    // Done after all words are read, so the environment is asked only when no name was given.
    if (!in.options.name_given) in.options.player_name = default_name();
    return in.options;
}

GameSwitches switches_read() {
    const auto value = [](const char* name) { return environment(name).value_or(""); };
    // A variable that is missing reads as "0" here, so these switches are off by default. The ones
    // compared through value are the other way round where they test for "0": missing means on.
    const auto is_set = [](const char* name) { return environment(name).value_or("0") != "0"; };
    return {
        .predict = value("VANTRELL_PREDICT") != "0",
        .predict_log = is_set("VANTRELL_PRED_LOG"),
        .titans = !is_set("VANTRELL_NO_TITANS"),
        .voice_is_a_tone = value("VANTRELL_VOICE_FEED") == "tone",
        .lag = lag_read(value("VANTRELL_NET_LAG")),
        .reports = {.host = value("VANTRELL_PULSE_HOST"),
                    .allowed = value("VANTRELL_PULSE") != "0",
                    .also_muted = value("VANTRELL_PULSE") == "1",
                    .from_a_maker = value("VANTRELL_PULSE_ME") == "1"},
    };
}
